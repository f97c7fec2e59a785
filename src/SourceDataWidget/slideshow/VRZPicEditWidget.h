#pragma once

#include <QGraphicsView>

class CRZPicItem;
class VRZMenuBGItem;
class VRZSimplePicEditItem;

// Shows one picture as its slide will, and lets the user drag the caption. A caption that gets a new place is
// pulled inside the picture, which is told; nothing else is written.
class VRZPicEditWidget final : public QGraphicsView {
  Q_OBJECT

 public:
  explicit VRZPicEditWidget(QWidget* parent = nullptr);

  void SetPicItem(CRZPicItem* picture);  // not owned; null: none
  CRZPicItem* GetPicItem() const { return m_picItem; }
  void updatePicShow();                         // after it was turned
  void updateTextShow();                        // after its caption changed
  void CopyCaptionTo(CRZPicItem& other) const;  // the one that is shown; it is pulled inside there, too

 public slots:
  void slot_text_moved();  // the picture takes the caption's place

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  void FitSlide();

  CRZPicItem* m_picItem = nullptr;
  VRZMenuBGItem* m_slide = nullptr;  // the scene's; all on it counts in its pixels
  VRZMenuBGItem* m_bgItem = nullptr;
  VRZSimplePicEditItem* m_textItem = nullptr;
};
