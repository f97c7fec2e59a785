/*
 * Turns an imported picture into a scaled PNG working copy, and later into a timeline that shows
 * this copy, turned, for the picture's time. Loading sets the size; the place in the background is
 * worked out from it again whenever the background or the angle changes. Clones share one working
 * copy but write timelines of their own. The manager has to be set before a timeline is written,
 * and without it loading doesn't turn to the film importer.
 */
#include "ProjectData/CRZPicItem.h"

#include <QFile>
#include <QImageReader>
#include <QPainter>
#include <algorithm>
#include <tuple>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZAVBaseGrapPic.h"
#include "ProjectData/CRZVideoItem.h"
#include "ProjectData/CTimelineWriter.h"
#include "ProjectData/Pending.h"
#include "QtBased/DevUtils/Pictures.h"
#include "platform/FrameHelpers.h"

namespace {

// No larger than needed. Only the longer side counts: a wide picture may be as high as its shape asks.
QSize WorkingSize(QSize picture) {
  const double width = picture.width(), height = picture.height();
  if (width <= 1024 && height <= 576) return picture;
  // 4000x3000 becomes 1024x768, and 3000x4000 becomes 432x576.
  const QSize size = width > height ? QSize(1024, static_cast<int>(height * 1024 / width))
                                    : QSize(static_cast<int>(width * 576 / height), 576);
  // A very flat picture would lose a side: 20000x10 gives a height of 10 * 1024 / 20000, cut to 0.
  return size.expandedTo(QSize(1, 1));
}

// A photo that only the film importer knows, with what is transparent in it.
QImage ReadPhoto(AVBased::IAVManager* manager, const QString& path) {
  CRZVideoItem photo;
  photo.SetAVManager(manager);
  photo.SetSrcFileFullPath(path);
  if (!photo.OpenImporter()) ThrowPending("There is no picture in it");
  const Owned<AVBased::IAVSource> source(photo.GetImporter()->CreateRawSource(
      photo.GetCurMovieID(), photo.GetCurVideoStreamID(), AVBased::noStream));
  const Owned<IImageConverter> converter(CreateImageConverterEx(AVBased::pfBGRA, 0, 0, 1));
  AVBased::IRawVideoFrame* frame =
      NotNullOrPending(NotNull(converter.get())->Convert(ReadPictureAt(NotNullOrPending(source.get()), 0)));
  unsigned width = 0, height = 0, stride = 0;
  frame->GetDimension(&width, &height);
  const uint8_t* pixels = frame->GetBuffer(0, nullptr, &stride, nullptr);
  const int shown = 768;  // rows
  // This QImage only borrows the frame's pixels. The conversion gives the result memory of its
  // own, so it outlives the source and the converter. Premultiplied, transparent pixels don't
  // bleed their colour into the edges when scaled. The width follows the view size, as pixels need
  // not be square: 1920x1080 gives 768 * 1920 / 1080 = 1365.
  return QImage(pixels, static_cast<int>(width), static_cast<int>(height), stride, QImage::Format_ARGB32)
      .convertToFormat(QImage::Format_ARGB32_Premultiplied)
      .scaled(shown * static_cast<int>(photo.GetViewWidth()) / std::max<int>(photo.GetViewHeight(), 1), shown,
              Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

// As on paper: a drawing in black would vanish on the disc's background.
QImage OnWhite(const QImage& picture) {
  if (!picture.hasAlphaChannel()) return picture;
  QImage paper(picture.size(), QImage::Format_RGB32);
  paper.fill(Qt::white);
  QPainter(&paper).drawImage(paper.rect(), picture);
  return paper;
}

}  // namespace

// The timeline files are not taken over, so a copy has to write its own before it can play. A new
// field that a clone should keep must be added to this list.
CRZPicItem::CRZPicItem(const CRZPicItem& other)
    : IRZSourceMetaItem(),
      m_path(other.m_path),
      m_scaled(other.m_scaled),
      m_size(other.m_size),
      m_duration(other.m_duration),
      m_transitionTime(other.m_transitionTime),
      m_transition(other.m_transition),
      m_textOn(other.m_textOn),
      m_text(other.m_text),
      m_face(other.m_face),
      m_textX(other.m_textX),
      m_textY(other.m_textY),
      m_fontSize(other.m_fontSize),
      m_fontColor(other.m_fontColor),
      m_italic(other.m_italic),
      m_bold(other.m_bold),
      m_underline(other.m_underline),
      m_strikeline(other.m_strikeline),
      m_angle(other.m_angle),
      m_background(other.m_background),
      m_pictureRect(other.m_pictureRect),
      m_manager(other.m_manager) {}

auto CRZPicItem::Caption(auto& picture) {
  // The tuple holds references, so this one list serves both for assigning in SetCaptionOf and for
  // comparing in IsSameAs.
  return std::tie(picture.m_text, picture.m_face, picture.m_fontSize, picture.m_fontColor, picture.m_bold,
                  picture.m_italic, picture.m_underline, picture.m_strikeline, picture.m_textX,
                  picture.m_textY);
}

void CRZPicItem::SetCaptionOf(const CRZPicItem& other) { Caption(*this) = Caption(other); }

bool CRZPicItem::IsSameAs(const CRZPicItem& other) const {
  const auto slide = [](const CRZPicItem& of) {
    // m_scaled compares as a pointer: clones of one loaded picture match, while the same file
    // loaded twice counts as two pictures.
    return std::tie(of.m_scaled, of.m_duration, of.m_transitionTime, of.m_transition, of.m_angle);
  };
  return slide(*this) == slide(other) && Caption(*this) == Caption(other);
}

bool CRZPicItem::IsSupported(QString path) {
  QImageReader reader(path);
  reader.setDecideFormatFromContent(true);
  return reader.canRead();
}

bool CRZPicItem::LoadPicture() {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    // A new file instead of the old one, which clones may still share. The members change only
    // once it is written, so a failed load leaves the picture as it was.
    auto scaled = std::make_shared<CItemFile>(".png");
    m_size = WriteWorkingCopy(scaled->Path());
    m_scaled = scaled;
    updatePicDataRect();
    return true;
  });
}

QSize CRZPicItem::WriteWorkingCopy(const QString& path) {
  // A file that doesn't exist is left to the ordinary reader, which reports the failure.
  const bool isFilms = m_manager && QFile::exists(m_path) && !IsSupported(m_path);
  const QSize stored = isFilms ? QSize() : GetPictureSize(m_path);
  QImage picture = isFilms ? ReadPhoto(m_manager, m_path)
                           : ReadPicture(m_path, stored.isValid() ? WorkingSize(stored) : QSize());
  // Without a size known beforehand the picture was read as it is, and is brought down to the
  // working size only here.
  if (!stored.isValid())
    picture = picture.scaled(WorkingSize(picture.size()), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
  SavePicture(OnWhite(picture), path);
  return picture.size();
}

QString CRZPicItem::RestoreWorkingCopy() {
  const QString copy = GetScaledTmpPicPath();
  if (copy.isEmpty() || QFile::exists(copy)) return copy;
  const QSize size = Guard(QSize(), [&] { return WriteWorkingCopy(copy); });
  // The import can't be read any more either, so the path itself is handed on.
  if (size.isEmpty()) return m_path;
  // The place in the background and the crops were worked out from m_size, so only a copy of just
  // that size can stand in for the lost one.
  if (size == m_size) return copy;
  // Left there, the copy would be found by the next call and taken for the right one.
  m_scaled->Remove();
  Throw(e_BadParameter, m_path.toStdString() + " is no longer the picture that was imported");
}

QString CRZPicItem::GetScaledTmpPicPath() const { return m_scaled ? m_scaled->Path() : QString(); }

QImage CRZPicItem::drawPicImageData() const {
  return QImage(GetScaledTmpPicPath()).convertToFormat(QImage::Format_ARGB32);
}

QString CRZPicItem::GetTransitionEffectStr() const {
  // Indexed by SlideShowEffectType, so both must keep the same order.
  static constexpr const char* names[] = {"none",
                                          "EffectNameMkFade",
                                          "EffectNameMkLeftRightMove",
                                          "EffectNameMkRoll",
                                          "EffectNameMkClock",
                                          "EffectNameMkTurn",
                                          "EffectNameMkCloseDoor",
                                          "EffectNameMkShutter"};
  return m_transition >= e_NoTransition && m_transition <= e_Shutter ? names[m_transition] : QString();
}

void CRZPicItem::SetBGRect(QRect background) {
  m_background = background;
  updatePicDataRect();
}

void CRZPicItem::SetPicRotationAngle(int angle) {
  // Cuts to whole quarter turns, so that only 0, 90, 180 and 270 remain: 450 becomes 90, and -90
  // stays -90 until the next line makes it 270.
  m_angle = angle / 90 % 4 * 90;
  if (m_angle < 0) m_angle += 360;
  updatePicDataRect();
}

void CRZPicItem::updatePicDataRect() {
  m_pictureRect = FitIntoBox(m_angle % 180 ? m_size.transposed() : m_size, m_background.size());
}

void CRZPicItem::calcNewImageDataRect(QRect background, QRect& picture) const {
  // m_pictureRect already has the shape of the turned picture, so the angle plays no part here. It
  // must have been worked out for a background before.
  picture = FitIntoBox(m_pictureRect.size(), background.size());
}

void CRZPicItem::UpdateQvlFile(bool wide) {
  CTimelineWriter timeline(m_manager);
  // The items take plain char pointers, so both strings have to live until the items are added.
  const std::string scaled = RestoreWorkingCopy().toStdString(), turned = m_turnedQvl.Path().toStdString();
  AVBased::SEItemInfo info;
  info.source = scaled.c_str();
  info.source_importer = "ImageImporter";
  info.trim_end = m_duration.ToMillisecond();
  timeline.AddItem(info);
  // Mirrored both ways is the same as half a turn.
  if (m_angle == 180) timeline.AddEffect(0, "reverse", {{"mirror", "1"}, {"vertical", "1"}});
  if (m_angle % 180) {
    // Turning keeps the size of the frame, so a picture on its side is cut to what it fills of it.
    timeline.AddEffect(0, "EffectNameRotate90X", {{"Rotate90XDerection", m_angle == 90 ? "2" : "1"}});
    // A portrait comes to lie across its frame: it needs a larger one to stay sharp, and on a wide disc no
    // bars of a 4:3 window.
    const bool across = height() > width();
    // A 432x576 portrait gets a frame of 576x768, in which it lies 576 wide without being shrunk.
    // The factor ends at 2, so very narrow pictures don't ask for huge frames.
    const QSize frame = across ? m_size * std::min(1.0 * height() / width(), 2.0) : m_size;
    if (across) timeline->SetVideoOutputParam(frame.width(), frame.height(), AVBased::pfBGRA);
    timeline.Save(m_turnedQvl.Path());
    // The writer is used again for a second timeline, which plays the one just saved and only
    // crops it. The item keeps its trim_end.
    timeline->ClearItems();
    timeline->SetVideoOutputParam(0, 0, AVBased::pfNone);
    info.source = turned.c_str();
    info.source_importer = "Tesselin";
    // The shape to cut to, never narrower than 4:3. At 4:3, a landscape of 1024x576 loses (1024 -
    // 768) / 2 = 128 on the left and right, and the 576x768 frame of a portrait (768 - 432) / 2 =
    // 168 at top and bottom.
    const double shape = std::max(4. / 3, wide ? 1.0 * height() / width() : 0);
    if (width() > height())
      info.crop_left = info.crop_right = std::max(0, (width() - static_cast<int>(height() * shape)) / 2);
    else
      info.crop_top = info.crop_bottom =
          std::max(0, (frame.height() - std::max(static_cast<int>(frame.width() / shape), 2)) / 2);
    timeline.AddItem(info);
  }
  timeline.Save(m_qvl.Path());
}
