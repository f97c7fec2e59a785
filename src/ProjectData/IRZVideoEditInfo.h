#pragma once

#include <QColor>
#include <QString>
#include <mutex>

#include "ProjectData/ItemInterfaces.h"
#include "platform/Geometry.h"

enum EffectType {
  e_NoEffect,
  e_GaussBlur,
  e_LaplacianSharpen,
  e_Gray,
  e_FlipColor,
  e_Invert,
  e_AgedFilm,
};

// All that the video editor can change. Positions count in pixels of the source, those of watermarks from
// the corner of the crop as it is shown, flips included.
struct RZVideoEdits {
  CBaseTime trimStart, trimEnd;
  rect_t crop;
  RZFrameCropZoomType zoom = e_ZoomKeep;

  bool imageOn = false;
  QString imagePath;  // a picture or a film
  short imageX = 0, imageY = 0;
  unsigned short imageWidth = 64, imageHeight = 64;

  bool textOn = false;
  QString text = "Text", face = "Times New Roman";
  short textX = 0, textY = 0;
  int fontSize = 32;
  QColor fontColor = Qt::green;
  bool bold = false, italic = false, underline = false, strikeline = false;

  int brightness = 0, contrast = 0, saturation = 0;  // -100 to 100
  EffectType effect = e_NoEffect;
  bool mirror = false, verReverse = false, deinterlace = false;

  bool audioReplaced = false;
  QString audioPath;
  bool audioLoop = true;
  double volume = 1;

  bool operator==(const RZVideoEdits&) const = default;
};

// The edits of one film. Any thread may read and write them: players read while the user edits.
// Who needs several values that belong together takes GetEdits().
class IRZVideoEditInfo {
 public:
  RZVideoEdits GetEdits() const;
  void SetEdits(const RZVideoEdits& edits);
  bool EditInfoEqualWith(const IRZVideoEditInfo& other) const { return GetEdits() == other.GetEdits(); }

  CBaseTime GetTrimStartPoint() const { return Get(&RZVideoEdits::trimStart); }
  CBaseTime GetTrimEndPoint() const { return Get(&RZVideoEdits::trimEnd); }
  // Kept within the film and on their side of each other, unless raw.
  void SetTrimStartPoint(const CBaseTime& time, bool raw = false);
  void SetTrimEndPoint(const CBaseTime& time, bool raw = false);

  rect_t GetCrop() const { return Get(&RZVideoEdits::crop); }
  static constexpr int SmallestCrop = 32;  // pixels, wide and high; away from the first edges it is 40
  void SetCrop(const rect_t& crop);        // cut to the picture
  void SetCrop(float left, float top, float right, float bottom) { SetCrop({left, top, right, bottom}); }
  // The crop after the flips: what it covers of the flipped picture.
  rect_t GetShownCrop() const;

  bool IsEnableImgWatermark() const { return Get(&RZVideoEdits::imageOn); }
  void SetEnableImgWatermark(bool on) { Set(&RZVideoEdits::imageOn, on); }
  QString GetImgWatermarkFullPath() const { return Get(&RZVideoEdits::imagePath); }
  void SetImgWatermarkFullPath(QString path) { Set(&RZVideoEdits::imagePath, path); }
  short GetImgWatermarkX() const { return Get(&RZVideoEdits::imageX); }
  void SetImgWatermarkX(short x) { Set(&RZVideoEdits::imageX, x); }
  short GetImgWatermarkY() const { return Get(&RZVideoEdits::imageY); }
  void SetImgWatermarkY(short y) { Set(&RZVideoEdits::imageY, y); }
  unsigned short GetImgWatermarkWidth() const { return Get(&RZVideoEdits::imageWidth); }
  void SetImgWatermarkWidth(unsigned short width) { Set(&RZVideoEdits::imageWidth, width); }
  unsigned short GetImgWatermarkHeight() const { return Get(&RZVideoEdits::imageHeight); }
  void SetImgWatermarkHeight(unsigned short height) { Set(&RZVideoEdits::imageHeight, height); }

  bool IsEnableTextWatermark() const { return Get(&RZVideoEdits::textOn); }
  void SetEnableTextWatermark(bool on) { Set(&RZVideoEdits::textOn, on); }
  QString GetTextWatermarkText() const { return Get(&RZVideoEdits::text); }
  void SetTextWatermarkText(QString text) { Set(&RZVideoEdits::text, text); }
  QString GetTextWatermarkFaceName() const { return Get(&RZVideoEdits::face); }
  void SetTextWatermarkFaceName(QString face) { Set(&RZVideoEdits::face, face); }
  short GetTextWatermarkX() const { return Get(&RZVideoEdits::textX); }
  void SetTextWatermarkX(short x) { Set(&RZVideoEdits::textX, x); }
  short GetTextWatermarkY() const { return Get(&RZVideoEdits::textY); }
  void SetTextWatermarkY(short y) { Set(&RZVideoEdits::textY, y); }
  int GetFontSize() const { return Get(&RZVideoEdits::fontSize); }
  void SetFontSize(int size) { Set(&RZVideoEdits::fontSize, size); }
  QColor GetFontColor() const { return Get(&RZVideoEdits::fontColor); }
  void SetFontColor(QColor color) { Set(&RZVideoEdits::fontColor, color); }
  bool GetBold() const { return Get(&RZVideoEdits::bold); }
  void SetBold(bool on) { Set(&RZVideoEdits::bold, on); }
  bool GetItalic() const { return Get(&RZVideoEdits::italic); }
  void SetItalic(bool on) { Set(&RZVideoEdits::italic, on); }
  bool GetUnderline() const { return Get(&RZVideoEdits::underline); }
  void SetUnderline(bool on) { Set(&RZVideoEdits::underline, on); }
  bool GetStrikeline() const { return Get(&RZVideoEdits::strikeline); }
  void SetStrikeline(bool on) { Set(&RZVideoEdits::strikeline, on); }

  int GetBrightness() const { return Get(&RZVideoEdits::brightness); }
  void SetBrightness(int value) { Set(&RZVideoEdits::brightness, value); }
  int GetContrast() const { return Get(&RZVideoEdits::contrast); }
  void SetContrast(int value) { Set(&RZVideoEdits::contrast, value); }
  int GetSaturation() const { return Get(&RZVideoEdits::saturation); }
  void SetSaturation(int value) { Set(&RZVideoEdits::saturation, value); }
  EffectType GetEffectType() const { return Get(&RZVideoEdits::effect); }
  void SetEffectType(EffectType type) { Set(&RZVideoEdits::effect, type); }
  bool IsMirror() const { return Get(&RZVideoEdits::mirror); }
  void SetMirror(bool on) { Set(&RZVideoEdits::mirror, on); }
  bool IsVerReverse() const { return Get(&RZVideoEdits::verReverse); }
  void SetVerReverse(bool on) { Set(&RZVideoEdits::verReverse, on); }
  bool IsEnableDeinterlace() const { return Get(&RZVideoEdits::deinterlace); }
  void SetEnableDeinterlace(bool on) { Set(&RZVideoEdits::deinterlace, on); }

  bool IsEnableAudioReplace() const { return Get(&RZVideoEdits::audioReplaced); }
  void SetEnableAudioReplace(bool on) { Set(&RZVideoEdits::audioReplaced, on); }
  QString GetAudioReplaceFullPath() const { return Get(&RZVideoEdits::audioPath); }
  void SetAudioReplaceFullPath(QString path) { Set(&RZVideoEdits::audioPath, path); }
  bool IsAudioReplaceLoop() const { return Get(&RZVideoEdits::audioLoop); }
  void SetAudioReplaceLoop(bool on) { Set(&RZVideoEdits::audioLoop, on); }
  double GetVolume() const { return Get(&RZVideoEdits::volume); }
  void SetVolume(double factor) { Set(&RZVideoEdits::volume, factor); }

 protected:
  // The film's own facts, which bound its crop and its trims.
  struct Film {
    unsigned width = 0, height = 0;  // pixels
    unsigned viewHeight = 0;         // as displayed at that width
    CBaseTime duration;
  };

  IRZVideoEditInfo() = default;
  IRZVideoEditInfo(const IRZVideoEditInfo& other);
  ~IRZVideoEditInfo() = default;

  Film GetFilm() const;
  void SetFilm(const Film& film, bool newPicture);  // a new picture is cropped nowhere

  template <class T>
  T Get(T RZVideoEdits::*value) const {
    std::lock_guard lock(m_lock);
    return m_edits.*value;
  }
  template <class T>
  void Set(T RZVideoEdits::*value, const T& to) {
    std::lock_guard lock(m_lock);
    m_edits.*value = to;
  }

 private:
  mutable std::mutex m_lock;
  RZVideoEdits m_edits;
  Film m_film;
};

// The item's edits; null: it has none, or there is no item.
inline IRZVideoEditInfo* GetVideoEditInfo(IRZDataItem* item) {
  return item ? static_cast<IRZVideoEditInfo*>(item->GetInterFace(STR_RZ_VIDEOEDITINFO_INTERFACE_NAME))
              : nullptr;
}
