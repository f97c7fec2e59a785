#pragma once

#include <QColor>
#include <QScrollBar>

// The bar under the editors' previews. Its value is the play position; two handles above it mark the start
// and the end of what is kept, as fractions 0 to 1 of the bar. It is a scroll bar without tracking: a drag
// emits sliderMoved, a click beside the thumb and the end of a drag emit valueChanged. Right, Page Down and
// turning the wheel up go ahead. Moving a trim handle emits nothing until it is let go: owners poll the
// fractions.
//
// Everything on the bar has one scale: that of the thumb's centre.
//
// Everything that is drawn comes from the skin, through the properties below. Of these, videoTrimThumb,
// videoTrimThumbPos and videoTrimBarColor are kept but not drawn. videoTrimPos counts when videoTrimStart is
// set, so it must come first.
class VRZVideoTrimBar : public QScrollBar {
  Q_OBJECT
  Q_PROPERTY(QString videoTrimStart READ getImageStart WRITE setImageStart)
  Q_PROPERTY(QString videoTrimEnd READ getImageEnd WRITE setImageEnd)
  Q_PROPERTY(QString videoTrimGone READ getImageGone WRITE setImageGone)
  Q_PROPERTY(QString videoTrimBg READ getImageBG WRITE setImageBG)
  Q_PROPERTY(QString videoTrimThumb READ getImageThumb WRITE setImageThumb)
  Q_PROPERTY(QString videoTrimSlider READ getImageSlider WRITE setImageSlider)
  Q_PROPERTY(QColor videoLineColor READ getColorLine WRITE setColorLine)
  Q_PROPERTY(int videoTrimPos READ getTrimPos WRITE setTrimPos)
  Q_PROPERTY(int videoTrimBgPos READ getTrimBgPos WRITE setTrimBgPos)
  Q_PROPERTY(int videoTrimLinePos READ getTrimLinePos WRITE setTrimLinePos)
  Q_PROPERTY(int videoTrimLineHeight READ getTrimLineHeight WRITE setTrimLineHeight)
  Q_PROPERTY(int videoTrimThumbPos READ getTrimThumbPos WRITE setTrimThumbPos)
  Q_PROPERTY(QColor videoTrimBarColor READ getTrimBarColor WRITE setTrimBarColor)

 public:
  explicit VRZVideoTrimBar(QWidget* parent = nullptr);
  explicit VRZVideoTrimBar(Qt::Orientation orientation, QWidget* parent = nullptr);

  // The fractions stay ordered: start is held between 0 and end, end between start and 1.
  void SetTrimStartPercent(double fraction);
  void SetTrimEndPercent(double fraction);
  double GetTrimStartPercent() const;
  double GetTrimEndPercent() const;
  void TrimReset();

  bool IsLeftSliderMoved() const { return leftDragged_; }  // true until the release has been handled
  bool IsRightSliderMoved() const { return rightDragged_; }

  // Whether the play position jumps to a handle that was dragged, when it is let go (valueChanged).
  void SetMoveSliderMode(bool left, bool right);

  // Whether the handles and the line between them are there at all.
  void setDrawClip(const bool& draw) { handlesShown_ = draw; }
  bool getDrawClip() const { return handlesShown_; }

  void setSliderPosition(int position);  // moves the thumb without a signal

  // The value that a press there leads to; while something is held, the one to which it is dragged.
  int GetValueAt(const QPointF& pointer) const;

  QRect GetTrimBarRect() const;             // the groove
  double GetLength() const;                 // how far the thumb's centre travels
  double getSliderHandleLenthRate() const;  // thumb / groove, as last painted; 0 before that
  void SetLeftValue(const double& offset);  // places the handle that far along the travel
  void SetRightValue(const double& offset);

  QString getImageStart() const { return imageStart_; }
  void setImageStart(const QString& path);
  QString getImageEnd() const { return imageEnd_; }
  void setImageEnd(const QString& path) { imageEnd_ = path; }
  QString getImageGone() const { return imageGone_; }
  void setImageGone(const QString& path) { imageGone_ = path; }
  QString getImageBG() const { return imageBg_; }
  void setImageBG(const QString& path) { imageBg_ = path; }
  QString getImageThumb() const { return imageThumb_; }
  void setImageThumb(const QString& path) { imageThumb_ = path; }
  QString getImageSlider() const { return imageSlider_; }
  void setImageSlider(const QString& path) { imageSlider_ = path; }
  QColor getColorLine() const { return lineColor_; }
  void setColorLine(const QColor& color) { lineColor_ = color; }
  QColor getTrimBarColor() const { return barColor_; }
  void setTrimBarColor(const QColor& color) { barColor_ = color; }
  int getTrimPos() const { return handleTop_; }
  void setTrimPos(const int& y) { handleTop_ = y; }
  int getTrimBgPos() const { return bandTop_; }
  void setTrimBgPos(const int& y) { bandTop_ = y; }
  int getTrimLinePos() const { return lineTop_; }
  void setTrimLinePos(const int& y) { lineTop_ = y; }
  int getTrimLineHeight() const { return lineHeight_; }
  void setTrimLineHeight(const int& height) { lineHeight_ = height; }
  int getTrimThumbPos() const { return thumbTop_; }
  void setTrimThumbPos(const int& y) { thumbTop_ = y; }

 signals:
  // After it was moved. Its fraction is stored by then; whoever allows less corrects it here, before the play
  // position goes there.
  void signal_HandleReleased(bool left);

 protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;

 private:
  void updateClipRect(const QMouseEvent* event);
  void moveTo(int value);
  void stepBy(int fiftieths);

  QString imageStart_, imageEnd_, imageGone_, imageBg_, imageThumb_, imageSlider_;
  QColor lineColor_ = Qt::blue, barColor_ = Qt::black;
  int handleTop_ = 0, bandTop_ = 0, lineTop_ = 0, lineHeight_ = 0, thumbTop_ = 0;
  double trimStart_ = 0, trimEnd_ = 1;
  QRect left_, right_;  // the trim handles
  QRect thumb_;         // as last painted, its width even
  bool leftDragged_ = false, rightDragged_ = false;
  struct {
    double distance = 0;  // of the pointer from the thumb's middle, or from where a handle's mark is
    double fraction = 0;  // of the handle, before it is moved
    int pointer = 0;
    bool moved = false;
  } grab_;
  int turned_ = 0;  // of the wheel, not yet a whole notch
  bool handlesShown_ = true;
  bool leftMovesThumb_ = true, rightMovesThumb_ = true;
};
