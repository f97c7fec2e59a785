/*
 * A film of the project: its file is probed through an importer, and the user's edits of it are
 * written out as a timeline. The first successful OpenImporter fills m_movie; until then the
 * stream getters answer with nothing and UpdateQvlFile writes nothing. Choosing another stream
 * goes through StreamsChanged, which renews size, length and trim points and marks the source as
 * outdated. Helpers report failure by throwing, and Guard turns that into false for OpenImporter,
 * IsFileTheSame and UpdateAVSource.
 */
#include "ProjectData/CRZVideoItem.h"

#include <QFile>
#include <algorithm>
#include <cmath>
#include <deque>
#include <string_view>
#include <vector>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZVideoItemPicGrapper.h"
#include "ProjectData/CTimelineWriter.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/EffectFilters.h"
#include "QtBased/DevUtils/Formatting.h"
#include "QtBased/DevUtils/Pictures.h"
#include "avsrcutils/CSourceURL.h"

// What the file tells of itself. Copies of the item share it.
struct RZMovie {
  // Reads the first movie of the file. Throws if there is none, if it has no streams or if its
  // longest stream is under a millisecond, so an RZMovie that exists has at least one stream.
  explicit RZMovie(AVBased::IAVImporter* importer) {
    const AVBased::MovieInfo* info = importer->GetMovieCount() ? importer->GetMovieInfo(0) : nullptr;
    if (!info || info->streamCount == 0) Throw(e_MissingStream, "There is neither picture nor sound in it");
    id = info->id;
    double length = 0;  // s
    for (unsigned i = 0; i < info->streamCount; ++i) {
      AVBased::StreamInfo stream = info->streams[i];
      // The importer's codec pointer is replaced by one into our own string. A deque leaves its
      // elements where they are while it grows; a vector would move them and leave earlier
      // pointers dangling. Copying an RZMovie would also leave the pointers in the old object,
      // hence the sharing.
      stream.codec = codecs.emplace_back(stream.codec ? stream.codec : "").c_str();
      streams[Kind(stream.type)].push_back(stream);
      length = std::max(length, stream.duration);
    }
    if (length < 0.001) Throw(e_MissingStream, "It is too short to be played");
    auto* more = static_cast<AVBased::IMovieInfoExt*>(importer->GetInterface("IMovieInfoExt"));
    interlaced = more && more->GetText("is_interlace");
  }

  // To one who cuts it and fits it into a frame. Sound may change its format, and pictures their codec.
  bool IsLike(const RZMovie& other) const {
    // Durations of 10.00 and 10.05 s count as the same, 10.00 and 10.20 s do not.
    const auto same = [](const AVBased::StreamInfo& a, const AVBased::StreamInfo& b) {
      return a.id == b.id && a.width == b.width && a.height == b.height && a.pixelAspect == b.pixelAspect &&
             std::fabs(a.duration - b.duration) < 0.1;  // encoders add a little
    };
    // Compares type by type and in order, so a stream more, a stream less or two streams swapped
    // make the files differ.
    return std::ranges::equal(streams, other.streams,
                              [&](const auto& a, const auto& b) { return std::ranges::equal(a, b, same); });
  }

  // An unknown type lands in the first or last list instead of outside the array. GetStreamCount
  // turns stNone away beforehand, because clamping would give it some list too.
  static int Kind(AVBased::StreamType type) { return std::clamp<int>(type, 0, 3); }

  int id = 0;
  std::vector<AVBased::StreamInfo> streams[4];  // by type
  std::deque<std::string> codecs;
  bool interlaced = false;
};

CRZVideoItem::CRZVideoItem() = default;
CRZVideoItem::~CRZVideoItem() = default;

// Importer and source are not taken over: the copy opens its own. As m_movie is shared, that
// opening skips the probing and keeps the chosen streams and the trim points.
CRZVideoItem::CRZVideoItem(const CRZVideoItem& other)
    : IRZPlaySourceItem(),
      IRZVideoEditInfo(other),
      IRZSourceMetaItem(),
      IRZSourceItem(),
      IRZFrameZoomInfo(),
      m_name(other.m_name),
      m_path(other.m_path),
      m_thumbnail(other.m_thumbnail),
      m_movie(other.m_movie),
      m_curVideo(other.m_curVideo),
      m_curAudio(other.m_curAudio),
      m_manager(other.m_manager) {}

// The casts matter: each base may lie at another address within the object, so the caller has to
// cast the result back to exactly the interface it asked for.
void* CRZVideoItem::GetInterFace(const char* name) {
  const std::string_view wanted = name ? name : "";
  if (wanted == STR_RZ_PLAYSOURCEITEM_INTERFACE_NAME) return static_cast<IRZPlaySourceItem*>(this);
  if (wanted == STR_RZ_VIDEOEDITINFO_INTERFACE_NAME) return static_cast<IRZVideoEditInfo*>(this);
  if (wanted == STR_RZVIDEOZOOMINFO_INTERFACE_NAME) return static_cast<IRZFrameZoomInfo*>(this);
  return nullptr;
}

// May be called repeatedly: an open importer is kept as long as the file exists. m_importer is set
// last, so a failure on the way leaves it as it was.
bool CRZVideoItem::OpenImporter() {
  return Guard(false, [&] {
    if (m_importer && QFile::exists(m_path)) return true;
    Owned<AVBased::IAVImporter> importer(NotNull(m_manager)->CreateImporterByFile(m_path.toUtf8()));
    if (!importer) ThrowPending("Can't open " + m_path.toStdString());
    // Done once per film. Repeating it at a later opening would throw away the user's choice of
    // streams and deinterlacing.
    if (!m_movie) {
      m_movie = std::make_shared<RZMovie>(importer.get());
      // Both indices have to be set before StreamsChanged, which reads them; -1 stands for no such
      // stream.
      m_curVideo = GetStreamCount(AVBased::stVideo) ? 0 : -1;
      m_curAudio = GetStreamCount(AVBased::stAudio) ? 0 : -1;
      SetEnableDeinterlace(m_movie->interlaced);
      StreamsChanged(true);
    }
    m_importer = std::move(importer);
    return true;
  });
}

void CRZVideoItem::CloseImporter() {
  // The source was created by the importer, so it is released first.
  m_source.reset();
  m_importer.reset();
}

// Probes the file afresh with an importer of its own and leaves the open one alone. A file that
// can't be read, or an item that was never opened, gives false.
bool CRZVideoItem::IsFileTheSame() const {
  return Guard(false, [&] {
    const Owned<AVBased::IAVImporter> importer(NotNull(m_manager)->CreateImporterByFile(m_path.toUtf8()));
    return importer && m_movie && RZMovie(importer.get()).IsLike(*m_movie);
  });
}

bool CRZVideoItem::UpdateAVSource() {
  return Guard(false, [&] {
    // The old source goes first, so after a failure there is none rather than one with the former
    // streams.
    FreeAVSource();
    if (!OpenImporter()) return false;
    m_source.reset(
        m_importer->CreateRawSource(GetCurMovieID(), GetCurVideoStreamID(), GetCurAudioStreamID()));
    if (!m_source) ThrowPending("Can't play " + m_path.toStdString());
    m_sourceOutdated = false;
    return true;
  });
}

int CRZVideoItem::GetCurMovieID() const { return m_movie ? m_movie->id : -1; }

int CRZVideoItem::GetCurStreamID(AVBased::StreamType type) const {
  const AVBased::StreamInfo* stream = GetStreamInfo(type, GetCurStreamIndex(type));
  return stream ? stream->id : AVBased::noStream;
}

int CRZVideoItem::GetStreamCount(AVBased::StreamType type) const {
  return m_movie && type != AVBased::stNone ? static_cast<int>(m_movie->streams[RZMovie::Kind(type)].size())
                                            : 0;
}

// Null for any index out of range, including the -1 of a missing stream, so callers can pass the
// current index unchecked. The pointer leads into m_movie.
const AVBased::StreamInfo* CRZVideoItem::GetStreamInfo(AVBased::StreamType type, int index) const {
  return index >= 0 && index < GetStreamCount(type) ? &m_movie->streams[RZMovie::Kind(type)][index] : nullptr;
}

int CRZVideoItem::GetCurStreamIndex(AVBased::StreamType type) const {
  return type == AVBased::stVideo ? m_curVideo : type == AVBased::stAudio ? m_curAudio : -1;
}

// False also means that the stream was already the current one. A stream can't be switched off
// here, since -1 is refused.
bool CRZVideoItem::SetCurStreamIndex(AVBased::StreamType type, int index) {
  if (type != AVBased::stVideo && type != AVBased::stAudio) return false;
  int& current = type == AVBased::stVideo ? m_curVideo : m_curAudio;
  if (index == current || !GetStreamInfo(type, index)) return false;
  current = index;
  StreamsChanged(type == AVBased::stVideo);
  return true;
}

void CRZVideoItem::StreamsChanged(bool newPicture) {
  const AVBased::StreamInfo* video = GetStreamInfo(AVBased::stVideo, m_curVideo);
  const AVBased::StreamInfo* audio = GetStreamInfo(AVBased::stAudio, m_curAudio);
  // Read before SetFilm brings the new length. If the end point was at 60 of 60 s and the new film
  // has 75 s, it moves to 75; an end at 40 s was the user's cut and isn't moved there.
  const CBaseTime before = GetDuration();
  Film film;
  film.duration = std::max(video ? video->duration : 0, audio ? audio->duration : 0);
  if (video) {
    film.width = video->width;
    film.height = video->height;
    film.viewHeight = ViewHeightOf(*video);
  }
  SetFilm(film, newPicture);
  // Whoever kept the film to its end keeps it to the new one.
  if (GetTrimEndPoint() == before) SetTrimEndPoint(film.duration, true);
  SetTrimEndPoint(GetTrimEndPoint());
  SetTrimStartPoint(GetTrimStartPoint());
  m_sourceOutdated = true;
}

// For sound the source's word is enough, but a picture must really deliver a frame. Without a
// source both flags stay false, and ReadFrame isn't reached.
bool CRZVideoItem::CanAdd(const QString& path, AVBased::StreamType needed) const {
  const Owned<AVBased::IAVSource> source(
      m_manager->CreateSource(path.toUtf8(), nullptr, nullptr, nullptr, nullptr, nullptr));
  bool picture = false, sound = false;
  if (source) source->HasAV(&picture, &sound);
  if (needed == AVBased::stAudio) return sound;
  AVBased::IRawAudioFrame* samples = nullptr;
  AVBased::IRawVideoFrame* first = nullptr;  // of a photo that was only copied in part there is none
  return picture && source->ReadFrame(&samples, &first, nullptr, AVBased::dtVideo);
}

RZBorders CRZVideoItem::GetBorders(const RZVideoEdits& edits, bool wide) const {
  const Film film = GetFilm();
  // The ratio turns stored lines into seen ones: 480 lines shown as 540 give 1.125.
  // GetPicturePlace and UpdateQvlFile call this only with a current video stream, as its height is
  // the divisor.
  return BordersForDisc(edits.crop, static_cast<double>(film.viewHeight) / film.height, edits.zoom, wide);
}

// In fractions of the frame with its borders. A crop of 640 x 480 with 60 above and below lies in
// a frame of 640 x 600, which gives 0, 0.1, 1, 0.8.
QRectF CRZVideoItem::GetPicturePlace(bool wide) const {
  if (m_curVideo < 0) return wholeFrame;
  const RZVideoEdits edits = GetEdits();
  const auto [left, top] = GetBorders(edits, wide);
  const double width = edits.crop.right - edits.crop.left, height = edits.crop.bottom - edits.crop.top;
  const double frameWidth = width + 2 * left, frameHeight = height + 2 * top;
  return {left / frameWidth, top / frameHeight, width / frameWidth, height / frameHeight};
}

void CRZVideoItem::UpdateThumbnail() {
  const QString path = m_thumbnail.Path();
  if (m_curVideo < 0) {
    QImage black(discWidth, DiscHeight(false), QImage::Format_RGB32);
    black.fill(Qt::black);
    return SavePicture(black, path);
  }
  const std::unique_ptr<CRZVideoItem> film(Clone());  // whose file is closed again
  // The grabber gets a bare pointer to the copy, so it is declared after it and destroyed before
  // it.
  CRZVideoItemPicGrapper grabber(m_manager, film.get());
  grabber.SetEnableEffect(true);
  grabber.SetEnableImgWatermark(true);
  grabber.SetEnableTextWatermark(true);
  grabber.SetEnableCrop(true);
  if (!grabber.GrapPic(path.toStdString(), e_PNG, 640, 480, true, true))
    ThrowPending("There is no picture in " + m_path.toStdString());
  const QSize zoomed = GetZoomProportions(GetFrameZoomType());
  if (zoomed.isEmpty()) return;
  const QImage picture(path);
  // The size covers the old one: a picture of 640 x 480 at 16:9 becomes 853 x 480. It is stretched
  // to that, not cropped.
  const QSize size = zoomed.scaled(picture.size(), Qt::KeepAspectRatioByExpanding);
  SavePicture(picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation), path);
}

// Without edits the trim points and chosen streams still apply, but crop, borders, volume,
// effects, watermarks and replaced sound are left out.
void CRZVideoItem::UpdateQvlFile(bool edits, bool wide) {
  if (!m_movie) return;
  const RZVideoEdits e = GetEdits();
  CTimelineWriter timeline(m_manager);
  // Comes early because a film without picture uses this file as its source. Guarded, so that a
  // failed thumbnail doesn't keep the timeline from being written.
  if (!QFile::exists(m_thumbnail.Path())) Guard([&] { UpdateThumbnail(); });
  const unsigned start = e.trimStart.ToMillisecond(), end = e.trimEnd.ToMillisecond();

  AVBased::CSourceURL url(m_path.toStdString());
  url.SetParam("movieid", std::to_string(GetCurMovieID()));
  url.SetVideoStreamID(GetCurVideoStreamID());
  url.SetAudioStreamID(GetCurAudioStreamID());
  // SEItemInfo takes bare pointers, so these strings are locals that outlive the call of AddItem.
  const std::string film = url.GetURL(), picture = m_thumbnail.Path().toStdString();
  const std::string replacement = edits && e.audioReplaced ? e.audioPath.toStdString() : "";

  AVBased::SEItemInfo info;
  info.source = film.c_str();
  info.trim_start = start;
  info.trim_end = end;
  if (!replacement.empty()) {
    info.replace_audio_source = replacement.c_str();
    info.replace_audio_loop = e.audioLoop;
  }
  const bool hasPicture = m_curVideo >= 0;
  if (!hasPicture) {
    // Sound alone plays under the item's own picture.
    info.source = picture.c_str();
    info.source_importer = "ImageImporter";
    info.trim_start = 0;
    // The picture runs from 0 for the trimmed length, while the sound keeps its own trim, set
    // after AddItem: 5000 to 20000 ms gives a picture of 0 to 15000.
    info.trim_end = end - start;
    if (replacement.empty()) info.replace_audio_source = film.c_str();
  }
  RZBorders borders;
  if (edits && hasPicture) {
    const Film size = GetFilm();
    borders = GetBorders(e, wide);
    // Two pixels share their colour: a cut between them would shift it against the picture.
    const auto pixels = [](float edge) {
      // 7.4 becomes 6. An edge slightly below 0 is raised to 0 first, as it would wrap to a huge
      // number when unsigned.
      return static_cast<unsigned>(std::max(0L, std::lround(edge))) & ~1u;
    };
    info.crop_left = pixels(e.crop.left);
    info.crop_top = pixels(e.crop.top);
    // The crop holds edges, the item wants amounts to cut off: a right edge at 712 of 720 gives 8.
    info.crop_right = pixels(size.width - e.crop.right);
    info.crop_bottom = pixels(size.height - e.crop.bottom);
    info.pad_left = info.pad_right = borders.horizontal;
    info.pad_top = info.pad_bottom = borders.vertical;
  }
  const int item = timeline.AddItem(info);
  if (!hasPicture && replacement.empty()) timeline->SetItemReplaceAudioTrimStartEnd(item, start, end);
  TellFacts(timeline, item);

  // Outside the picture branch, since it applies to sound alone as well.
  if (edits && std::fabs(e.volume - 1) > 0.0001) timeline->SetItemSoundScale(item, e.volume);
  if (edits && hasPicture) {
    timeline->SetItemDeinterlace(item, e.deinterlace);
    for (const RZFilter& filter : EffectFilters(RZPictureEffects(e)))
      timeline.AddEffect(item, filter.name, filter.parameters);
    AddWatermarks(timeline, item, e, borders);
  }
  timeline.Save(m_qvl.Path());
}

// So that nobody has to probe the file again.
void CRZVideoItem::TellFacts(CTimelineWriter& timeline, int item) const {
  AVBased::SEItemAVInfo facts;
  // The length of the whole film, not of the trimmed part.
  facts.org_duration = GetDuration().ToMillisecond();
  if (const AVBased::StreamInfo* video = GetStreamInfo(AVBased::stVideo, m_curVideo)) {
    facts.org_width = video->width;
    facts.org_height = video->height;
    facts.org_framerate_den = video->rateDen;
    facts.org_framerate_num = video->rateNum;
    facts.org_aspect = static_cast<int>(video->pixelAspect);
  } else {
    // The size of the black picture that UpdateThumbnail makes for sound alone.
    facts.org_width = discWidth;
    facts.org_height = DiscHeight(false);
    facts.org_framerate_num = 25;
    facts.org_framerate_den = 1;
  }
  if (const AVBased::StreamInfo* audio = GetStreamInfo(AVBased::stAudio, m_curAudio)) {
    facts.org_samplerate = audio->sampleRate;
    facts.org_channels = audio->channels;
  }
  timeline->TellMeItemAVInfo(item, &facts);
}

// The image below, the text above it. The disc draws them when the borders are there already.
void CRZVideoItem::AddWatermarks(CTimelineWriter& timeline, int item, const RZVideoEdits& edits,
                                 const RZBorders& borders) const {
  if (edits.imageOn && !edits.imagePath.isEmpty()) {
    AVBased::tagClipInfo clip;
    // The user's position counts from the picture, the clip's from the frame with borders: 20
    // beside a border of 60 becomes 80.
    clip.x = edits.imageX + borders.horizontal;
    clip.y = edits.imageY + borders.vertical;
    clip.width = edits.imageWidth;
    clip.height = edits.imageHeight;
    clip.watermark_item_offset = edits.trimStart.ToMillisecond();  // a film over the film keeps step with it
    timeline.AddWatermark(item, edits.imagePath.toStdString(), "", clip);
  }
  if (edits.textOn && !edits.text.isEmpty()) {
    AVBased::tagClipInfo clip;
    clip.x = edits.textX + borders.horizontal;
    clip.y = edits.textY + borders.vertical;
    timeline.AddWatermark(item, "SimpleHTMLTextImporter://",
                          makeRenderHTML(edits.fontSize, edits.fontColor, edits.face, edits.italic,
                                         edits.bold, edits.underline, edits.strikeline, edits.text),
                          clip);
  }
}
