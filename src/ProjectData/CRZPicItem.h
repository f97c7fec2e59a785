#pragma once

#include <QColor>
#include <QImage>
#include <QRect>
#include <memory>

#include "ProjectData/CItemFile.h"
#include "ProjectData/ItemInterfaces.h"

enum SlideShowEffectType {
  e_NoTransition,
  e_Fade,
  e_LeftRightMove,
  e_Roll,
  e_Clock,
  e_Turn,
  e_CloseDoor,
  e_Shutter,
};

inline constexpr char STR_SLIDERSHOW_DEFAULT_FONT_NAME[] = "Arial";
inline constexpr Qt::GlobalColor COLOR_DEFAULT_TEXT_COLOR = Qt::green;

// A picture of a slideshow. Loaded on the import thread, from then on the GUI thread's.
class CRZPicItem final : public IRZSourceMetaItem {
 public:
  CRZPicItem() = default;
  CRZPicItem(const CRZPicItem& other);
  CRZPicItem& operator=(const CRZPicItem&) { return *this; }  // takes over nothing
  CRZPicItem* Clone() const { return new CRZPicItem(*this); }
  bool IsSameAs(const CRZPicItem& other) const;  // the same picture with the same edits

  static bool IsSupported(QString path);
  bool LoadPicture();  // makes the working copy. Never throws; false: the last exception says why
  void SetSrcFileFullPath(QString path) override { m_path = path; }
  QString GetSrcFileFullPath() const override { return m_path; }

  // The working copy: upright, no larger than a disc can show. Its copies share it.
  QString GetScaledTmpPicPath() const;
  int width() const { return m_size.width(); }
  int height() const { return m_size.height(); }
  QImage drawPicImageData() const;  // on white; null: it can't be read

  CBaseTime GetDuration() const { return m_duration; }
  void SetDuaration(const CBaseTime& time) { m_duration = time; }
  // The change to the next picture happens within the end of this one's time.
  CBaseTime GetTransitionDuation() const { return m_transitionTime; }
  void SetTransitionDuation(const CBaseTime& time) { m_transitionTime = time; }
  SlideShowEffectType GetTransitionEffect() const { return m_transition; }
  void SetTransitionEffect(SlideShowEffectType effect) { m_transition = effect; }
  QString GetTransitionEffectStr() const;  // the filter's name

  // The caption, from the corner of the picture, in pixels of the background. Without text there is none.
  bool IsEnableTextWatermark() const { return m_textOn; }
  void SetEnableTextWatermark(bool on) { m_textOn = on; }
  QString GetTextWatermarkText() const { return m_text; }
  void SetTextWatermarkText(QString text) { m_text = text; }
  short GetTextWatermarkX() const { return m_textX; }
  void SetTextWatermarkX(short x) { m_textX = x; }
  short GetTextWatermarkY() const { return m_textY; }
  void SetTextWatermarkY(short y) { m_textY = y; }
  int GetFontSize() const { return m_fontSize; }
  void SetFontSize(int size) { m_fontSize = size; }
  QColor GetFontColor() const { return m_fontColor; }
  void SetFontColor(const QColor& color) { m_fontColor = color; }
  bool GetItalic() const { return m_italic; }
  void SetItalic(bool on) { m_italic = on; }
  bool GetBold() const { return m_bold; }
  void SetBold(bool on) { m_bold = on; }
  bool GetUnderline() const { return m_underline; }
  void SetUnderline(bool on) { m_underline = on; }
  bool GetStrikeline() const { return m_strikeline; }
  void SetStrikeline(bool on) { m_strikeline = on; }
  QString GetTextWatermarkFaceName() const { return m_face; }
  void SetTextWatermarkFaceName(QString face) { m_face = face; }
  void SetCaptionOf(const CRZPicItem& other);  // text, style and place

  // Where the turned picture lies in its background, from that one's corner.
  QRect GetImageDataRect() const { return m_pictureRect; }
  void SetBGRect(QRect background);
  QRect GetBGRect() const { return m_background; }
  void SetPicRotationAngle(int angle);  // clockwise, in quarter turns
  int GetPicRotationAngle() const { return m_angle; }
  void updatePicDataRect();
  void calcNewImageDataRect(QRect background, QRect& picture) const;  // the same for another background

  void SetAVManager(AVBased::IAVManager* manager) { m_manager = manager; }
  void UpdateQvlFile(bool wide);  // the turned picture for its time. Throws when that fails
  QString GetQvlFilePath() const { return m_qvl.Path(); }

 private:
  static auto Caption(auto& picture);           // all of its fields
  QSize WriteWorkingCopy(const QString& path);  // its size. Throws when that fails
  // When it was lost. Returns what to play: the file that was imported, where that can't be read any more.
  QString RestoreWorkingCopy();

  QString m_path;
  std::shared_ptr<CItemFile> m_scaled;
  QSize m_size{0, 0};
  CBaseTime m_duration = 4, m_transitionTime = 2;
  SlideShowEffectType m_transition = e_Fade;

  bool m_textOn = false;
  QString m_text = "", m_face = STR_SLIDERSHOW_DEFAULT_FONT_NAME;
  short m_textX = 0, m_textY = 0;
  int m_fontSize = 24;
  QColor m_fontColor = COLOR_DEFAULT_TEXT_COLOR;
  bool m_italic = false, m_bold = false, m_underline = false, m_strikeline = false;

  int m_angle = 0;
  QRect m_background, m_pictureRect;
  CItemFile m_qvl{".qvl"}, m_turnedQvl{".qvl"};
  AVBased::IAVManager* m_manager = nullptr;
};
