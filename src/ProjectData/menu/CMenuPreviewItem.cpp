/*
 * Opens the file named in the fields, notes what its first usable video stream is like, and makes
 * sources from it for the player and for single pictures. OpenImporter must succeed before a
 * picture can be saved; UpdateAVSource calls it itself. The trim points and the duration are
 * written straight into the fields that the derived class passed in.
 */
#include "ProjectData/menu/CMenuPreviewItem.h"

#include <QFile>
#include <span>
#include <string_view>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZAVBaseGrapPic.h"
#include "ProjectData/DiscFrame.h"

using namespace AVBased;

namespace {

// The first of several, since that is the one which a page plays.
std::pair<int, StreamInfo> FindVideo(IAVImporter& importer) {
  for (unsigned i = 0; i < importer.GetMovieCount(); ++i) {
    const MovieInfo* movie = NotNull(importer.GetMovieInfo(i));
    for (const StreamInfo& stream : std::span(movie->streams, movie->streamCount))
      if (stream.type == stVideo && stream.width > 0) return {movie->id, stream};
  }
  Throw(e_MissingStream, "No Video StreamInfo");
}

}  // namespace

QString CMenuPreviewItem::GetThumbnailPicPath() const {
  return QFile::exists(m_firstPicture.Path()) ? m_firstPicture.Path() : m_fields.picture;
}

// ---- The file

bool CMenuPreviewItem::OpenImporter() {
  // The importer becomes a member only at the very end, so a failure on the way leaves the file
  // closed and the next call starts over.
  return Guard(false, [&] {
    if (m_fields.file.isEmpty()) return false;
    if (m_importer) return true;
    m_type = e_NothingOpened;
    Owned<IAVImporter> importer(NotNull(NotNull(m_manager)->CreateImporterByFile(m_fields.file.toUtf8())));
    const auto [movie, video] = FindVideo(*importer);
    const std::string_view name = importer->GetImporterInfo()->name;
    auto* more = static_cast<IMovieInfoExt*>(importer->GetInterface("IMovieInfoExt"));

    m_type = name == "ImageImporter" ? e_PictureSource : name == "Tesselin" ? m_timelines : e_VideoSource;
    m_movie = movie;
    m_stream = video.id;
    m_pixels = {video.width, video.height};
    m_viewHeight = ViewHeightOf(video);
    m_interlaced = more && more->GetText("is_interlace");
    m_fields.duration = video.duration;
    // Needs the new duration, set just above, and the longest span: while that is 0, the end falls
    // back to the start. With 30 allowed in a file of 100 seconds, 10 to 60 becomes 10 to 40.
    SetTrim(Rules().Shortened(GetTrim()));
    m_importer = std::move(importer);
    return true;
  });
}

void CMenuPreviewItem::CloseImporter() {
  // The source came from the importer, so it goes first.
  m_playing.reset();
  m_importer.reset();
}

Owned<IAVSource> CMenuPreviewItem::NewSource() const {
  return Owned<IAVSource>(NotNull(NotNull(m_importer.get())->CreateRawSource(m_movie, m_stream, noStream)));
}

bool CMenuPreviewItem::UpdateAVSource() {
  return Guard(false, [&] {
    // Whatever error is found after a false then comes from this call; an empty path leaves none.
    GetKavroException()->Clear();
    FreeAVSource();
    if (!OpenImporter()) return false;
    m_playing = NewSource();
    return true;
  });
}

// ---- The span

void CMenuPreviewItem::SetTrim(const RZTrim& trim) {
  m_fields.trimStart = trim.start;
  m_fields.trimEnd = trim.end;
}

// Only the end moves, and allowing more later doesn't bring back what was cut.
void CMenuPreviewItem::SetMaxTrimLength(const CBaseTime& length) {
  m_longest = length;
  SetTrim(Rules().Shortened(GetTrim()));
}

// ---- Pictures

QSize CMenuPreviewItem::GetSnapshotSize() const {
  // The width in pixels counts as the displayed one, so only the height carries the shape: 1000
  // wide and shown 500 high gives half of discWidth. At least 1, since a very flat picture would
  // round down to 0.
  return m_pixels.isEmpty() ? QSize()
                            : QSize(discWidth, std::max(1, discWidth * m_viewHeight / m_pixels.width()));
}

void CMenuPreviewItem::SavePictureAt(const CBaseTime& time, const QString& path) {
  // Throws if no file is open. Declared before the grabber, which holds its bare pointer, and so
  // destroyed after it.
  const Owned<IAVSource> source = NewSource();
  const QSize size = GetSnapshotSize();
  CRZAVBaseGrapPic grabber(source.get(), static_cast<unsigned>(time.ToMillisecond()), m_interlaced);
  if (!grabber.grapPicAndSaveTo(path.toUtf8(), e_PNG, size.width(), size.height()))
    ThrowPending("Can't write " + path.toStdString());
}

// Taken at the start of the file, not of the trim.
void CMenuPreviewItem::TakeFirstPicture() { SavePictureAt(0, m_firstPicture.Path()); }
