#pragma once

#include <memory>

// Builds a designer form on a widget, so that members made after it can be given its controls.
template <class Form, class Widget>
std::unique_ptr<Form> SetUpForm(Widget* widget) {
  auto form = std::make_unique<Form>();
  form->setupUi(widget);
  return form;
}
