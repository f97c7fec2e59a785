/*
 * Writes a page's loop and, if it has one, its intro. The constructor restores lost files,
 * prepares the background and collects a row for each clip; WriteLoop and WriteIntro then go
 * through the same rows, at rest or with their entrances. Pictures and timelines made on the way
 * are parts, which the written timelines name by path and which are therefore handed on with them.
 * A file that is gone costs its clip but doesn't stop the work: the first one is remembered, and
 * UpdateQvlFile throws about it at the end.
 */
#include <QAbstractTextDocumentLayout>
#include <QFile>
#include <QPainter>
#include <QTextDocument>
#include <algorithm>

#include "KavroBased/service/Exception.h"
#include "ProjectData/CTimelineWriter.h"
#include "ProjectData/menu/CRZMenuButton.h"
#include "ProjectData/menu/CRZMenuDecoration.h"
#include "ProjectData/menu/CRZMenuItem.h"
#include "QtBased/DevUtils/Pictures.h"
#include "avsrcutils/CSourceURL.h"
#include "platform/StandIn.h"

// How a page becomes timelines: its background is the clip, everything on it a watermark.

namespace {

// 1000 ms / 25 frames. Elements count their times in frames, timelines in milliseconds.
constexpr int msPerFrame = 40;
constexpr int loopMs = CRZMenuItem::loopLength.ToMillisecond();
constexpr int introMs = CRZMenuItem::introLength.ToMillisecond();

class CPageTimelines {
 public:
  // Members are set up in the order of their declaration, not of this list. m_parts and m_missing
  // have to stay declared before m_background, since MakeBackground adds to the one and may write
  // to the other.
  CPageTimelines(CRZMenuItem& page, AVBased::IAVManager* manager, PageParts& parts)
      : m_page(page),
        m_manager(manager),
        m_parts(parts),
        m_missing(page.RestoreFiles()),
        m_background(MakeBackground()) {
    for (const CRZMenuVisibleElem* elem : page.GetVisibleElems(CRZMenuVisibleElem::e_AllElems)) Add(elem);
  }

  void WriteLoop(const QString& path);
  void WriteIntro(const QString& path);
  const QString& GetFirstMissing() const { return m_missing; }

 private:
  // A clip over the background. It rests at `place` and comes in as its element does.
  struct Row {
    QString source;
    int layer;
    QRect place;
    // Gives the entrance. Its rectangle may differ from the place, as with a window or a text.
    const CRZMenuVisibleElem* elem;
    bool inWindow = false;  // of a thumbnail
    QString mask = {};
    // Where the clip stands when the loop begins, in ms: the intro leads up to it.
    int atLoopStart = 0;
    QString standIn = {};  // a picture for the preview, until it has found the film's own
  };
  // What plays behind everything. Pictures have no times; a film whose end nobody knows has none either.
  struct Clip {
    QString path;
    const char* importer = nullptr;
    // In ms. An end that isn't behind the start means that the length is unknown.
    int from = 0, to = 0;
  };

  void Add(const CRZMenuVisibleElem* elem);
  void AddThumbnail(const CRZMenuThumbnail& thumbnail, int layer);
  QString Framed(const QString& picture, const QRectF& place);
  void AddText(const CRZMenuText& text, int layer, const CRZMenuVisibleElem* elem);
  void AddRow(Row row);

  Clip MakeBackground();
  Clip MakePicture(const QImage& picture);
  Clip Repeat(const Clip& film);
  QString Cut(const Clip& film, int times);
  void WriteBackground(CTimelineWriter& timeline, const Clip& clip, int length);
  void WriteRow(CTimelineWriter& timeline, const Row& row, bool intro);
  void WriteMusic(CTimelineWriter& timeline);

  bool IsThere(const QString& path);
  QString NewPart(const char* extension) { return m_parts.emplace_back(extension).Path(); }

  CRZMenuItem& m_page;
  AVBased::IAVManager* const m_manager;
  PageParts& m_parts;
  QString m_missing;
  Clip m_background;
  std::vector<Row> m_rows;
};

constexpr const char* pictures = "ImageImporter";
constexpr const char* timelines = "Tesselin";

// An empty path means that there is nothing to show, and isn't reported; a path without a file is.
bool CPageTimelines::IsThere(const QString& path) {
  if (path.isEmpty()) return false;
  if (QFile::exists(path)) return true;
  if (m_missing.isEmpty()) m_missing = path;
  return false;
}

// ---- The page's elements as rows

void CPageTimelines::Add(const CRZMenuVisibleElem* elem) {
  // Special buttons are asked for before the plain one, whose branch would take them too. What
  // belongs together gets neighbouring layers: for a thumbnail on layer 5 the frame lies on 5 and
  // the content on 6, for a thumbnail button on 4 and 5.
  const int layer = elem->GetLayer();
  const QRect place = elem->GetElemRect();
  if (const auto* text = dynamic_cast<const CRZMenuText*>(elem)) {
    AddText(*text, layer, elem);
  } else if (const auto* button = dynamic_cast<const CRZMenuTextButton*>(elem)) {
    // The text's own entrance counts here, not the button's.
    AddText(*button->GetTextItem(), layer + 1, button->GetTextItem());
  } else if (const auto* button = dynamic_cast<const CRZMenuThumbnailButton*>(elem)) {
    AddRow({button->GetButtonPictures()->GetBGFilePath(), layer - 1, place, elem});
    AddThumbnail(*button->GetThumbnailItem(), layer);
  } else if (const auto* button = dynamic_cast<const CRZMenuButton*>(elem)) {
    AddRow({button->GetButtonPictures()->GetBGFilePath(), layer, place, elem});
  } else if (const auto* thumbnail = dynamic_cast<const CRZMenuThumbnail*>(elem)) {
    AddRow({thumbnail->GetBGFilePath(), layer, place, elem});
    AddThumbnail(*thumbnail, layer + 1);
  } else if (const auto* picture = dynamic_cast<const CRZMenuDecorationPic*>(elem)) {
    AddRow({picture->GetPicFilePath(), layer, place, elem});
    if (const auto* withText = dynamic_cast<const CRZMenuTextPic*>(elem))
      AddText(*withText->GetTextItem(), layer + 1, elem);  // comes in with its picture
  } else if (const auto* video = dynamic_cast<const CRZMenuDecorationVideo*>(elem)) {
    // Only a picture can be a mask.
    const QString mask = video->GetMaskVideoFilePath();
    // A mask that doesn't exist is no film by this test. It stays in the row, so that AddRow
    // reports it.
    const bool isFilm = QFile::exists(mask) && !GetPictureSize(mask).isValid();
    // The last value lets the film reach its end just when the loop begins.
    AddRow({video->GetVideoFilePath(), layer, place, elem, false, isFilm ? QString() : mask,
            video->GetDuration().ToMillisecond()});
  }
}

void CPageTimelines::AddThumbnail(const CRZMenuThumbnail& thumbnail, int layer) {
  // For a single frame of a video the picture taken from it is shown, not the film.
  QString source = thumbnail.GetThumbnailFilePath();
  if (thumbnail.GetThumbnailType() == CRZMenuThumbnail::e_VideoFrame) source = thumbnail.GetTmpPicFilePath();
  if (!IsThere(source)) return;
  // A clip can be repeated but not cut, a timeline can be both.
  if (thumbnail.GetThumbnailType() == CRZMenuThumbnail::e_VideoPortion)
    source = Cut({source, nullptr, thumbnail.GetTrimStartPoint().ToMillisecond(),
                  thumbnail.GetTrimEndPoint().ToMillisecond()},
                 1);
  else if (thumbnail.IsPhoto())
    source = Cut({source, timelines, 0, msPerFrame}, 1);
  const CRZMenuMaskItem& mask = *thumbnail.GetMaskItem();
  // The clip fills the window and not the whole thumbnail, but comes in with the thumbnail.
  Row row{source, layer, mask.WindowIn(thumbnail.GetElemRect()), &thumbnail, true, mask.GetMaskFilePath()};
  if (!thumbnail.IsCustomized())
    row.standIn = Framed(thumbnail.GetThumbnailPicPath(), thumbnail.GetPicturePlace());
  else if (thumbnail.GetThumbnailType() == CRZMenuThumbnail::e_VideoPortion)
    row.standIn = thumbnail.GetThumbnailPicPath();
  AddRow(row);
}

// With the black around it that its title has. A timeline, because that is written much quicker than a
// picture.
QString CPageTimelines::Framed(const QString& picture, const QRectF& place) {
  const QSize size = GetPictureSize(picture);
  if (size.isEmpty()) return {};
  const QRect frame = FrameAround(size, place);
  if (frame.size() == size) return picture;
  // The info takes a bare pointer, so the string has to live until the item is added.
  const std::string path = picture.toStdString();
  AVBased::SEItemInfo info;
  info.source = path.c_str();
  info.source_importer = pictures;
  info.trim_end = msPerFrame;
  // What reaches beyond the picture is padded, what falls short of it is cropped. For a picture of
  // 720 × 400 and a frame of 720 × 540 that begins at -70, the top gets 70 of padding and the
  // bottom 470 - 400 = 70; the sides get 0.
  const auto fit = [](int beyond, auto& pad, auto& crop) { (beyond > 0 ? pad : crop) = std::abs(beyond); };
  fit(-frame.left(), info.pad_left, info.crop_left);
  fit(-frame.top(), info.pad_top, info.crop_top);
  fit(frame.right() + 1 - size.width(), info.pad_right, info.crop_right);
  fit(frame.bottom() + 1 - size.height(), info.pad_bottom, info.crop_bottom);
  CTimelineWriter timeline(m_manager);
  timeline->SetTimeLineMode(AVBased::tmVideoOnly);
  timeline.AddItem(info);
  const QString framed = NewPart(".qvl");
  timeline.Save(framed);
  return framed;
}

// Drawn as the editor draws it, letters that reach out of their lines included.
void CPageTimelines::AddText(const CRZMenuText& text, int layer, const CRZMenuVisibleElem* elem) {
  // A prompt or a text of mere spaces leaves no row.
  if (text.IsPrompt() || text.GetText().trimmed().isEmpty()) return;
  QTextDocument document;
  document.setDefaultFont(text.GetFont());
  document.setPlainText(text.GetText());
  // After the font and the text, which it depends on, and before the size is measured.
  text.SpaceLines(document);
  document.setTextWidth(text.getMaxWidth());
  // A margin for those letters. With a size of 20 it is 10 on each side: the picture grows by 20
  // both ways and is laid 10 further left and up, so the text itself stays where it was.
  const int reach = text.GetFontSize() / 2;
  const QSize size(qCeil(std::max(document.idealWidth(), document.size().width())),
                   qCeil(document.size().height()));
  QImage picture(size + QSize(2 * reach, 2 * reach), QImage::Format_ARGB32_Premultiplied);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.translate(reach, reach);
  QAbstractTextDocumentLayout::PaintContext context;
  context.palette.setColor(QPalette::Text, text.GetColor());
  // Drawn through the layout, because its context can carry the text colour.
  document.documentLayout()->draw(&painter, context);
  painter.end();
  AddRow({MakePicture(picture).path, layer, QRect(text.GetDrawPos() - QPoint(reach, reach), picture.size()),
          elem});
}

// The file is looked for last, so that an element which isn't shown can't report a missing one.
void CPageTimelines::AddRow(Row row) {
  // Without a rectangle the template doesn't show the element.
  if (row.elem->GetElemRect().isEmpty() || row.place.isEmpty() || !IsThere(row.source)) return;
  // With its mask gone the clip is left out, rather than shown as a full rectangle.
  if (!row.mask.isEmpty() && !IsThere(row.mask)) return;
  // The clip has a field of fixed size for this path, with a zero at its end. A longer one would
  // be cut off and name another file, so a copy among the parts takes its place.
  if (row.mask.toUtf8().size() >=
      static_cast<int>(sizeof(AVBased::tagClipInfo::any_shape_watermark_mask_path))) {
    CItemFile& copy = m_parts.emplace_back(".png");
    copy.CopyFrom(row.mask);
    row.mask = copy.Path();
  }
  m_rows.push_back(row);
}

void CPageTimelines::WriteRow(CTimelineWriter& timeline, const Row& row, bool intro) {
  const bool fades = row.elem->GetAppearanceType() == e_GraduallyShow;
  const DiscPattern::GraduallyShow show = row.elem->GetGraduallyShow();
  // The clip's fields have 16 bits. Without the limit a position of 40000 would turn into -25536.
  const auto position = [](int value) { return static_cast<int16_t>(std::clamp(value, -32768, 32767)); };

  AVBased::tagClipInfo clip;
  clip.loop = 1;
  clip.zIndex = row.layer;
  // Beginning and end are the same, so the clip stands still; an intro moves just the beginning.
  clip.x_end = clip.x = position(row.place.left());
  clip.y_end = clip.y = position(row.place.top());
  clip.width = static_cast<uint16_t>(std::min(row.place.width(), 65534));
  clip.height = static_cast<uint16_t>(std::min(row.place.height(), 65534));
  clip.watermark_transparent_begin = clip.watermark_transparent_end = fades ? show.end : 255;
  qstrncpy(clip.any_shape_watermark_mask_path, row.mask.toUtf8(), sizeof clip.any_shape_watermark_mask_path);
  if (intro) {
    // From the resting place back to the start, applied to the clip's own place: if an element
    // comes from -50 to 100, the way is -150, and its window at 120 starts at -30. So parts of one
    // element move together.
    const QPoint way = row.elem->GetElemStartRect().topLeft() - row.elem->GetElemPos();
    // If the intro had 2000 ms, an element that starts at 400 would get 400 + 0 - 2000 = -1600:
    // the film waits for the 1600 ms that are left. With 2500 as its place at the loop's start it
    // gets 900, and reaches 2500 just as the loop begins.
    clip.start = row.elem->GetStartTime() * msPerFrame;
    // Until the loop begins a film stands at its first picture, so that nothing jumps there.
    clip.watermark_item_offset = clip.start + row.atLoopStart - introMs;
    // Without a span the clip appears at its start time, already in place and at its final
    // opacity.
    if (row.elem->GetEndTime() > row.elem->GetStartTime()) {
      clip.run_start_time = clip.start;
      clip.run_end_time = row.elem->GetEndTime() * msPerFrame;
      clip.x = position(row.place.left() + way.x());
      clip.y = position(row.place.top() + way.y());
      if (fades) clip.watermark_transparent_begin = show.begin;
    }
  }
  // Zero from first to last would mean the opposite.
  if (clip.watermark_transparent_begin <= 0 && clip.watermark_transparent_end <= 0) return;
  AVBased::CSourceURL url(row.source.toStdString());
  // The path travels inside a URL, so all but plain characters and the slash are encoded.
  url.SetParam(AVBased::standInParam, row.standIn.toUtf8().toPercentEncoding("/").toStdString());
  timeline.AddWatermark(0, url.GetURL(), "", clip);
  // The effect goes to the watermark added last, hence the count less one: this has to follow
  // AddWatermark directly.
  if (const QByteArray effect = m_page.GetMenuEffectName().toUtf8(); row.inWindow && !effect.isEmpty())
    timeline->InsertItemWaterMarkVideoEffect(0, timeline->GetItemWaterMarksCount(0) - 1, 0, 0,
                                             AVBased::toTheEnd, effect, nullptr, nullptr);
}

// ---- What plays behind them

CPageTimelines::Clip CPageTimelines::MakePicture(const QImage& picture) {
  const QString path = NewPart(".png");
  SavePicture(picture, path);
  return {path, pictures};
}

CPageTimelines::Clip CPageTimelines::MakeBackground() {
  const CRZMenuBGFrame& frame = *m_page.GetBGFrame();
  // These count in the source film. The cut timeline of a portion begins at 0 again: 5000 to 20000
  // becomes 0 to 15000.
  const int from = frame.GetTrimStartPoint().ToMillisecond(), to = frame.GetTrimEndPoint().ToMillisecond();
  const auto picture = [](const QString& path) { return Clip{path, pictures}; };
  Clip clip;
  switch (frame.GetBGMode()) {
    case CRZMenuBGFrame::e_VideoPortion:
      // Cut already, by a timeline that outlives its film.
      if (IsThere(frame.GetSourceFilePath())) clip = {frame.GetQvlFilePath(), timelines, 0, to - from};
      break;
    case CRZMenuBGFrame::e_VideoFrame:
    case CRZMenuBGFrame::e_OwnPicture:
      clip = picture(frame.GetTmpPicFilePath());
      break;
    case CRZMenuBGFrame::e_TemplateDefault:
      clip = frame.GetDefaultBGFileMode() == e_Picture
                 ? picture(frame.GetSourceFilePath())
                 : Clip{frame.GetSourceFilePath(),
                        frame.GetDefaultBGFileMode() == e_TitleTimeline ? timelines : nullptr, from, to};
  }
  // A picture stands as long as it is asked to, a film has to be repeated. Without a usable file
  // the page gets a black background, so there is always an item to lay the rows on.
  if (IsThere(clip.path)) return clip.importer == pictures ? clip : Repeat(clip);
  QImage black(m_page.GetPageSize(), QImage::Format_RGB32);
  black.fill(Qt::black);
  return MakePicture(black);
}

// The film as often as a loop needs it, and once more: it may be shorter than it says. Of one whose length
// nobody knows there is nothing to count.
CPageTimelines::Clip CPageTimelines::Repeat(const Clip& film) {
  if (film.to <= film.from) return {Cut(film, 1), timelines};
  // At least one frame, to keep the count in bounds. A film of 12000 ms in a loop of 30000 would
  // need 41999 / 12000 = 3 rounds, and gets 4.
  const int length = std::max(film.to - film.from, msPerFrame);
  return {Cut(film, (loopMs + length - 1) / length + 1), timelines, 0, loopMs};
}

QString CPageTimelines::Cut(const Clip& film, int times) {
  const std::string path = film.path.toStdString();
  AVBased::SEItemInfo info;
  info.source = path.c_str();
  info.source_importer = film.importer;
  info.trim_start = film.from;
  // With an unknown length the end keeps its preset value.
  if (film.to > film.from) info.trim_end = film.to;
  CTimelineWriter timeline(m_manager);
  timeline->SetTimeLineMode(AVBased::tmVideoOnly);
  for (int i = 0; i < times; ++i) timeline.AddItem(info);
  const QString cut = NewPart(".qvl");
  timeline.Save(cut);
  return cut;
}

void CPageTimelines::WriteBackground(CTimelineWriter& timeline, const Clip& clip, int length) {
  const QSize page = m_page.GetPageSize();
  timeline->SetTimeLineMode(AVBased::tmAudioAndVideo);  // every page has sound, if only silence
  // Full colour: small coloured texts lose theirs only once, on their way to the disc.
  timeline->SetVideoOutputParam(page.width(), page.height(), AVBased::pfBGRA);
  // Has to agree with msPerFrame, by which the entrances are timed.
  timeline->SetFrameRate(25);
  const std::string path = clip.path.toStdString();
  AVBased::SEItemInfo info;
  info.source = path.c_str();
  info.source_importer = clip.importer;
  info.trim_start = clip.from;
  info.trim_end = clip.from + length;
  timeline.AddItem(info);
  if (clip.importer != pictures) return;
  AVBased::SEItemAVInfo facts;
  // A picture brings no length along, so it is told the one that this timeline needs.
  facts.org_duration = length;
  facts.org_width = page.width();
  facts.org_height = page.height();
  timeline->TellMeItemAVInfo(0, &facts);
}

void CPageTimelines::WriteMusic(CTimelineWriter& timeline) {
  const CRZMenuBGMusic& music = *m_page.GetBGMusic();
  // Music that is switched off is not looked for, and so can't be reported as missing.
  if (!music.GetEnabled() || !IsThere(music.GetMusicFilePath())) return;
  CTimelineWriter sound(m_manager);
  // Trimming, fades and volume go into a timeline of its own, which then replaces the sound of the
  // whole loop. The intro gets none.
  sound.AddMusic(music.GetMusicFilePath(), music.GetTrimStartPoint(), music.GetTrimEndPoint(),
                 music.GetFadeIn(), music.GetFadeOut(), music.GetVolume());
  const QString path = NewPart(".qvl");
  sound.Save(path);
  timeline->SetTimeLineReplaceAudio(path.toUtf8(), timelines, music.GetAutoRepeat());
}

// ---- The timelines

void CPageTimelines::WriteLoop(const QString& path) {
  CTimelineWriter timeline(m_manager);
  // The background comes first: it is item 0, to which WriteRow attaches its watermarks.
  WriteBackground(timeline, m_background, loopMs);
  for (const Row& row : m_rows) WriteRow(timeline, row, false);
  WriteMusic(timeline);
  timeline.Save(path);
}

void CPageTimelines::WriteIntro(const QString& path) {
  CTimelineWriter timeline(m_manager);
  const QString film = m_page.GetAnimationFile();
  const e_FileMode mode = m_page.GetOrgAnimationFileMode();
  // The template's film leads up to the template's own background, and to no other.
  const bool isOwn = m_page.GetBGFrame()->GetBGMode() == CRZMenuBGFrame::e_TemplateDefault;
  // Without a film of its own that can be used, the intro plays over the page's background
  // instead.
  if (isOwn && mode != e_TitleTimeline && mode != e_NoFile && IsThere(film)) {
    WriteBackground(timeline, {film, mode == e_Picture ? pictures : nullptr}, introMs);
  } else {
    // The end of the loop leads over to its beginning.
    Clip end = m_background;
    // Only a repeated film ends at loopMs. With a loop of 30000 and an intro of 2000 it would
    // start at 28000. Pictures and films of unknown length start at 0.
    if (end.to == loopMs) end.from = loopMs - introMs;
    WriteBackground(timeline, end, introMs);
  }
  for (const Row& row : m_rows) WriteRow(timeline, row, true);
  timeline.Save(path);
}

}  // namespace

void CRZMenuItem::UpdateQvlFile() {
  // Shared, because loop and intro name the same files: these must last until neither needs them.
  const auto parts = std::make_shared<PageParts>();
  CPageTimelines timelines(*this, m_manager, *parts);
  timelines.WriteLoop(m_movie.GetQvlFilePath());
  // Handed over before the intro is begun: should that throw, the finished loop still has its
  // parts.
  m_movie.Rewritten(parts);  // whatever becomes of the intro
  if (m_animation) {
    timelines.WriteIntro(m_animation->GetQvlFilePath());
    m_animation->Rewritten(parts);
  }
  // Thrown last, so that both timelines are written with whatever could be found.
  if (const QString& missing = timelines.GetFirstMissing(); !missing.isEmpty())
    Throw(e_FileOperation, m_name.toStdString() + " needs a file that is gone: " + missing.toStdString());
}
