/*
 * Holds a slideshow: pictures in order, a background and music. Inserting, taking, moving and
 * clearing pictures go through PicturesChanged, which adds up the duration, limits the music to it
 * and, if the first place is affected, redraws the thumbnail. To play, UpdateAVSource calls
 * OpenImporter, which has UpdateQvlFile write the timeline and then opens it. In that timeline
 * each entry is the background image, and an effect on it draws the picture and the change to the
 * next. GetEffectPlayItem builds a second, small slideshow to preview one transition.
 */
#include "ProjectData/CRZPicGroupItem.h"

#include <QFile>
#include <QPainter>
#include <algorithm>
#include <cmath>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CTimelineWriter.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/ItemHelpers.h"
#include "ProjectData/ListHelpers.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/DevUtils/Pictures.h"

// The importer, the source, the effect preview and the timeline file are not copied; the copy
// makes its own when it needs them.
CRZPicGroupItem::CRZPicGroupItem(const CRZPicGroupItem& other)
    : IRZPlaySourceItem(),
      IRZSourceItem(),
      m_name(other.m_name),
      m_current(other.m_current),
      m_duration(other.m_duration),
      m_musicOn(other.m_musicOn),
      m_music(other.m_music),
      m_backgroundPath(other.m_backgroundPath),
      m_wideBackgroundPath(other.m_wideBackgroundPath),
      m_background(other.m_background),
      m_size(other.m_size),
      m_thumbnail(other.m_thumbnail),
      m_manager(other.m_manager) {
  for (const auto& picture : other.m_pictures) m_pictures.emplace_back(picture->Clone());
}

// The edited item must be another object, since our pictures are cleared before its own are
// cloned. Name, current index, manager and both background paths stay as they are here.
void CRZPicGroupItem::SetPicGroupInfo(const CRZPicGroupItem& edited) {
  m_pictures.clear();
  for (const auto& picture : edited.m_pictures) m_pictures.emplace_back(picture->Clone());
  m_duration = edited.m_duration;
  m_musicOn = edited.m_musicOn;
  m_music = edited.m_music;
  m_background = edited.m_background;
  m_size = edited.m_size;
  // If this copy fails there is no thumbnail, and UpdateQvlFile draws it again.
  m_thumbnail.Follow(edited.m_thumbnail.Path());
}

// The duration needs no comparison, as it follows from the pictures. Name, background and current
// index don't count as a difference.
bool CRZPicGroupItem::IsSameAs(const CRZPicGroupItem& other) const {
  const auto music = [](const CRZPicGroupItem& of) {
    const CRZMusicPlayItem& item = of.m_music;
    return std::tuple(of.m_musicOn, item.GetMusicFile(), item.GetTrimStartPoint(), item.GetTrimEndPoint(),
                      item.GetVolume(), item.GetFadeIn(), item.GetFadeOut(), item.GetAutoRepeat());
  };
  return music(*this) == music(other) &&
         std::ranges::equal(m_pictures, other.m_pictures,
                            [](const auto& a, const auto& b) { return a->IsSameAs(*b); });
}

void* CRZPicGroupItem::GetInterFace(const char* name) {
  const bool player = name && std::string_view(name) == STR_RZ_PLAYSOURCEITEM_INTERFACE_NAME;
  // The cast matters: with two base classes the address of the base can differ from this, and the
  // caller gets a bare void pointer that it must take for an IRZPlaySourceItem.
  return player ? static_cast<IRZPlaySourceItem*>(this) : nullptr;
}

void CRZPicGroupItem::InsertPicItem(CRZPicItem* picture, int index) {
  if (!insert_a_to_b_by_index(index, picture, m_pictures)) return;
  picture->SetBGRect(QRect(QPoint(), m_size));
  // A picture appended with -1 to an empty list comes first too, so the pointer is compared and
  // not the index.
  PicturesChanged(GetPicItem(0) == picture);
}

CRZPicItem* CRZPicGroupItem::takePicItem(int index) {
  // Turned into a real position before it is used to erase: with 3 pictures, -1 becomes 2. The
  // caller owns the picture that is returned.
  if (index < 0) index = GetPicItemsCount() - 1;
  if (!GetPicItem(index)) return nullptr;
  CRZPicItem* picture = m_pictures[index].release();
  m_pictures.erase(m_pictures.begin() + index);
  PicturesChanged(index == 0);
  return picture;
}

bool CRZPicGroupItem::takePicItem(CRZPicItem* picture) {
  const int index = IndexOfPicItem(picture);
  // The picture is released, not deleted, so the caller's pointer stays valid and now owns it.
  return index >= 0 && takePicItem(index);
}

bool CRZPicGroupItem::RemovePicItem(int index) {
  const std::unique_ptr<CRZPicItem> picture(takePicItem(index));
  return picture != nullptr;
}

bool CRZPicGroupItem::MovePicItem(int from, int to) {
  if (std::min(from, to) < 0 || std::max(from, to) >= GetPicItemsCount()) return false;
  std::unique_ptr<CRZPicItem> picture = std::move(m_pictures[from]);
  m_pictures.erase(m_pictures.begin() + from);
  // The target counts in the list without the moved picture, which makes it the final position:
  // moving 0 to 2 in A, B, C leaves B, C after the erase and gives B, C, A.
  m_pictures.insert(m_pictures.begin() + to, std::move(picture));
  PicturesChanged(from == 0 || to == 0);
  return true;
}

CRZPicItem* CRZPicGroupItem::GetPicItem(int index) const { return EntryOrLast(m_pictures, index); }

std::vector<CRZPicItem*> CRZPicGroupItem::GetPicItems() const { return Pointers(m_pictures); }

int CRZPicGroupItem::IndexOfPicItem(const CRZPicItem* picture) const { return IndexOf(m_pictures, picture); }

void CRZPicGroupItem::ClearPicItems() {
  m_pictures.clear();
  PicturesChanged(true);
}

void CRZPicGroupItem::SetCurPicItemIndex(int index) {
  // An index past the end is ignored. A negative one is kept and stands for the last picture when
  // GetPicItem gets it. Taking pictures away doesn't adjust m_current, so its users must expect
  // null.
  if (index < GetPicItemsCount()) m_current = index;
}

void CRZPicGroupItem::PicturesChanged(bool first) {
  UpdateDuration();
  if (first) UpdateThumbnailImgData();
}

void CRZPicGroupItem::UpdateDuration() {
  m_duration = 0;
  for (const auto& picture : m_pictures) m_duration += picture->GetDuration();
  // Music must not outlast the pictures, so each change of the list may also shorten its span.
  m_music.SetMaxTrimLength(m_duration);
}

void CRZPicGroupItem::UpdateThumbnailImgData() {
  if (m_pictures.empty() || m_background.isNull()) return;
  const CRZPicItem& first = *m_pictures.front();
  const QImage picture =
      first.drawPicImageData().transformed(QTransform().rotate(first.GetPicRotationAngle()));
  if (picture.isNull()) return;
  // QImage shares its data until one side is changed, so the painter draws on a copy and
  // m_background stays empty of pictures.
  QImage page = m_background;
  QPainter painter(&page);
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  painter.drawImage(FitIntoBox(picture.size(), page.size()), picture);
  painter.end();
  // A failure to save is dropped here, so that it doesn't stop an edit; UpdateQvlFile tries again
  // while the file is missing.
  Guard([&] { SavePicture(page, m_thumbnail.Path()); });
}

void CRZPicGroupItem::SetBGPicFilePath(QString path) {
  if (path == m_backgroundPath) return;
  if (path.isEmpty()) m_background = QImage();
  const QImage picture(path);
  if (picture.isNull()) return;
  m_backgroundPath = path;
  // QPainter can't draw on images with a colour table, which a background file may have, and the
  // thumbnail is painted on a copy of this one.
  m_background = picture.convertToFormat(QImage::Format_RGB32);
  m_size = picture.size();
  UpdateThumbnailImgData();
}

void CRZPicGroupItem::SetBackGroundMusicFile(QString path) {
  m_music.SetMusicFile(path);
  // Choosing a file turns a limit of 0 into that file's own length, so the slideshow's length is
  // set again, even if it is 0 for want of pictures.
  m_music.SetMaxTrimLength(m_duration);
}

// The result stays ours and is filled anew by the next call, so callers must not delete it or rely
// on its old pictures. Null means there is no current picture.
CRZPicGroupItem* CRZPicGroupItem::GetEffectPlayItem() {
  if (!m_effectPreview) {
    m_effectPreview = std::make_unique<CRZPicGroupItem>();
    m_effectPreview->SetAVManager(m_manager);
    m_effectPreview->SetBGPicFilePath(m_backgroundPath);
  }
  m_effectPreview->ClearPicItems();
  const CRZPicItem* current = GetPicItem(m_current);
  if (!current) return nullptr;
  const auto append = [&](const CRZPicItem* picture, double time) {
    // Works on clones, so the short times don't reach the pictures of the slideshow itself.
    CRZPicItem* copy = picture->Clone();
    copy->SetDuaration(time);
    copy->SetTransitionDuation(time);
    m_effectPreview->InsertPicItem(copy, -1);
  };
  // Picture and transition get the same length, so the preview is nearly all transition. The next
  // picture gets no time of its own: it is there only as what the transition leads to. After the
  // last picture that is the background.
  append(current, 0.8);
  if (const CRZPicItem* next = GetPicItem(IndexOfPicItem(current) + 1)) append(next, 0);
  return m_effectPreview.get();
}

void CRZPicGroupItem::SetAVManager(AVBased::IAVManager* manager) {
  m_manager = manager;
  m_music.SetAVManager(manager);
  if (m_effectPreview) m_effectPreview->SetAVManager(manager);
}

bool CRZPicGroupItem::OpenImporter() {
  return Guard(false, [&] {
    GetKavroException()->Clear();
    // The source came from the importer that is about to open another timeline, so it is released
    // first.
    FreeAVSource();
    UpdateQvlFile(false);
    if (!m_importer) m_importer.reset(m_manager->CreateImporterByName("Tesselin"));
    return NotNull(m_importer.get())->Open(m_qvl.Path().toUtf8());
  });
}

void CRZPicGroupItem::CloseImporter() {
  m_source.reset();
  m_importer.reset();
  m_music.CloseImporter();
  if (m_effectPreview) m_effectPreview->CloseImporter();
}

bool CRZPicGroupItem::UpdateAVSource() {
  return Guard(false, [&] {
    if (!OpenImporter()) return false;
    m_source.reset(m_importer->CreateRawSource(0, 0, 0));
    if (!m_source) ThrowPending("The slideshow can't be played");
    return true;
  });
}

const CRZPicItem* CRZPicGroupItem::GetPicItemAt(const CBaseTime& time) const {
  CBaseTime end;
  const auto shown = std::ranges::find_if(m_pictures, [&](const auto& picture) {
    end += picture->GetDuration();
    // A picture ends just before its end time: with two pictures of 5 s, the time 5 s already
    // belongs to the second. Times past the end give the last picture.
    return end > time;
  });
  return shown != m_pictures.end() ? shown->get() : GetPicItem(-1);
}

// Finds where the whole 4:3 page would lie in the wide frame, in fractions of that frame, from how
// one picture moves between the two. The result may reach beyond the frame, below 0 or above 1.
QRectF CRZPicGroupItem::GetPicturePlace(const CBaseTime& time, bool wide) const {
  if (!wide || m_pictures.empty()) return wholeFrame;
  const CRZPicItem& picture = *GetPicItemAt(time);
  const QSizeF frame(discWidth, DiscHeight(true));
  const QRect before = picture.GetImageDataRect();
  QRect now;
  picture.calcNewImageDataRect(QRect(QPoint(), frame.toSize()), now);
  // Its width and height are divisors below.
  if (before.isEmpty()) return wholeFrame;
  // Frame fraction for one pixel of the page. Say the page is 800 wide with the picture at 100,
  // 600 wide, and in a frame of 1000 it lands at 350, 300 wide: x is 0.0005, the page begins at
  // 0.35 - 0.05 = 0.3 and is 0.4 wide.
  const double x = now.width() / frame.width() / before.width();
  const double y = now.height() / frame.height() / before.height();
  return {now.left() / frame.width() - before.left() * x, now.top() / frame.height() - before.top() * y,
          m_size.width() * x, m_size.height() * y};
}

void CRZPicGroupItem::UpdateQvlFile(bool wide) {
  // Comes first because it may shorten the music's span, which is written to the music's timeline
  // below.
  UpdateDuration();
  // info.source points into this string, so it has to live as long as the items are being added.
  const std::string background = (wide ? m_wideBackgroundPath : m_backgroundPath).toStdString();
  const QSize frame = wide ? QSize(discWidth, DiscHeight(true)) : m_size;
  CTimelineWriter timeline(m_manager);
  // The pictures' own timelines are written first, since the effects below refer to them by path.
  for (const auto& picture : m_pictures) picture->UpdateQvlFile(wide);
  if (!QFile::exists(m_thumbnail.Path())) UpdateThumbnailImgData();

  for (size_t i = 0; i < m_pictures.size(); ++i) {
    const CRZPicItem& picture = *m_pictures[i];
    const int time = picture.GetDuration().ToMillisecond();
    AVBased::SEItemInfo info;
    info.source = background.c_str();
    info.source_importer = "ImageImporter";
    info.trim_end = time;
    const int item = timeline.AddItem(info);
    AVBased::SEItemAVInfo facts;
    facts.org_duration = time;
    facts.org_width = frame.width();
    facts.org_height = frame.height();
    facts.org_framerate_den = 1;
    timeline->TellMeItemAVInfo(item, &facts);

    // A transition draws both pictures. Without one, it never begins.
    const bool changes = picture.GetTransitionEffect() != e_NoTransition;
    const std::string self = picture.GetQvlFilePath().toStdString();
    // Without a transition both paths name the same picture. After the last picture a transition
    // leads to the bare background.
    const std::string next = !changes                    ? self
                             : i + 1 < m_pictures.size() ? m_pictures[i + 1]->GetQvlFilePath().toStdString()
                                                         : background;
    // Counted from the start of this item: a picture of 5000 ms with a transition of 1000 ms
    // begins to change at 4100.
    const int start = changes ? time + 100 - picture.GetTransitionDuation().ToMillisecond() : time;
    const QByteArray effect = changes ? picture.GetTransitionEffectStr().toLatin1() : "EffectNameMkFade";
    timeline.AddEffect(item, effect.constData(),
                       {{"EffectPropSourceDur", std::to_string(time)},
                        {"EffectPropStartTime", std::to_string(start)},
                        {"EffectPropVFPath1", self},
                        {"EffectPropVFPath2", next}});

    if (picture.GetTextWatermarkText().isEmpty()) continue;
    // The caption was placed on the 4:3 background and goes where the picture goes.
    const QRect placed = picture.GetImageDataRect();
    QRect shown = placed;
    if (wide) picture.calcNewImageDataRect(QRect(QPoint(), frame), shown);
    // The caption's position counts from the picture's corner and shrinks or grows with its width.
    // A picture 600 wide shown 300 wide at 350 gives 0.5, so a caption at 40 goes to 350 + 20 =
    // 370 and a font size of 24 becomes 12. A width of 0 leaves the scale at 1.
    const double scale = placed.width() ? static_cast<double>(shown.width()) / placed.width() : 1;
    AVBased::tagClipInfo clip;
    clip.loop = 1;
    clip.x = static_cast<short>(shown.left() + std::lround(picture.GetTextWatermarkX() * scale));
    clip.y = static_cast<short>(shown.top() + std::lround(picture.GetTextWatermarkY() * scale));
    timeline.AddWatermark(
        item, "SimpleHTMLTextImporter://",
        makeRenderHTML(std::lround(picture.GetFontSize() * scale), picture.GetFontColor(),
                       picture.GetTextWatermarkFaceName(), picture.GetItalic(), picture.GetBold(),
                       picture.GetUnderline(), picture.GetStrikeline(), picture.GetTextWatermarkText()),
        clip);
  }

  if (m_musicOn && !m_music.GetMusicFile().isEmpty()) {
    // The music's file must be up to date before it is named here. Repeat is passed along at this
    // point because the music's own timeline doesn't carry it.
    m_music.UpdateQvlFile();
    timeline->SetTimeLineReplaceAudio(m_music.GetQvlFilePath().toUtf8(), "Tesselin", m_music.GetAutoRepeat());
  }
  timeline->SetFrameRate(25);
  // The group's file is touched only here, so an exception further up leaves the earlier timeline
  // in place.
  timeline.Save(m_qvl.Path());
}
