#pragma once

#include <QEvent>
#include <QWidget>

// One page of the preferences: shows some settings, and on OK keeps and applies what the user chose.
class VRZPreferencePageWidget : public QWidget {
  Q_OBJECT

 public:
  enum Function { e_NoFunction, e_General, e_Convert, e_Tivo };

  explicit VRZPreferencePageWidget(QWidget* parent = nullptr, Function function = e_NoFunction)
      : QWidget(parent), m_function(function) {}

  virtual void initPageInfo() = 0;  // each time the dialog opens
  virtual void accept() = 0;
  virtual QString GetPageName() const { return {}; }  // in the user's language
  virtual Function GetPageFution() const { return m_function; }
  virtual void Retranslate() {}

 protected:
  bool event(QEvent* event) override {
    if (event->type() == QEvent::LanguageChange) Retranslate();
    return QWidget::event(event);
  }

 private:
  const Function m_function;
};
