/*
 * Builds the buttons of a menu page: a plain one, and two kinds that carry a child element for
 * what they show. The button class is fixed by the constructor, while function and pictures can
 * change later. A layer given to a button is passed on to its child, so the two move together and
 * take up two neighbouring layers.
 */
#pragma once

#include "ProjectData/menu/CRZMenuButtonPictures.h"
#include "ProjectData/menu/CRZMenuText.h"
#include "ProjectData/menu/CRZMenuThumbnail.h"

enum e_ButtonClass {
  e_NoButtonClass = 0,
  e_TextButtonClass = 1,
  e_ThumbnailButtonClass = 2,
  e_PlainButtonClass = 3,
};

// What the remote control can choose. The plain one turns pages.
class CRZMenuButton : public CRZMenuVisibleElem {
 public:
  CRZMenuButton() : CRZMenuButton(e_Button, e_PlainButtonClass) {}

  e_ButtonClass GetButtonClass() const { return m_class; }
  e_ButtonFunction GetButtonFunction() const { return m_function; }
  void SetButtonFunction(e_ButtonFunction function) { m_function = function; }
  CRZMenuButtonPictures* GetButtonPictures() { return &m_pictures; }
  const CRZMenuButtonPictures* GetButtonPictures() const { return &m_pictures; }

 protected:
  CRZMenuButton(ElemType type, e_ButtonClass ofClass) : CRZMenuVisibleElem(type), m_class(ofClass) {}

 private:
  const e_ButtonClass m_class;
  e_ButtonFunction m_function = e_NoFunction;
  CRZMenuButtonPictures m_pictures;
};

// Only its label is seen.
class CRZMenuTextButton final : public CRZMenuButton {
 public:
  CRZMenuTextButton() : CRZMenuButton(e_TextButton, e_TextButtonClass) { AddChildItem(m_label); }

  CRZMenuText* GetTextItem() const { return m_label; }
  // Given 10, the button takes 10 and the label 11, which keeps the text above its button.
  void SetLayer(int layer) override {
    CRZMenuButton::SetLayer(layer);
    m_label->SetLayer(layer + 1);
  }

 private:
  CRZMenuText* const m_label = new CRZMenuText;  // a child
};

// Shows a title or a chapter in the window of its picture.
class CRZMenuThumbnailButton final : public CRZMenuButton {
 public:
  CRZMenuThumbnailButton() : CRZMenuButton(e_ThumbnailButton, e_ThumbnailButtonClass) {
    AddChildItem(m_thumbnail);
  }

  CRZMenuThumbnail* GetThumbnailItem() const { return m_thumbnail; }
  // The reverse of the text button: given 10, the thumbnail takes 10 and the button 11, since the
  // title is seen through the window in the button's picture.
  void SetLayer(int layer) override {
    m_thumbnail->SetLayer(layer);
    CRZMenuButton::SetLayer(layer + 1);
  }

 private:
  CRZMenuThumbnail* const m_thumbnail = new CRZMenuThumbnail;  // a child
};
