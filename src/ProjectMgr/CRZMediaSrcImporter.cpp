/*
 * Opens media files into film or picture items on other threads and reports each result by a
 * signal. OpenMediaFile handles one file and turns a failure into a reason text, so several can
 * run at once without one stopping the rest. Execute keeps a short queue of such calls and takes
 * results from its front, so the signals follow the list in whatever order the files get ready.
 */
#include "ProjectMgr/CRZMediaSrcImporter.h"

#include <QFileInfo>
#include <algorithm>
#include <deque>
#include <future>

#include "KavroBased/System.h"
#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZVideoItemPicGrapper.h"
#include "QtBased/DevUtils/Pictures.h"

namespace {

constexpr int ProtectedDVD = 2;

void OpenPicture(AVBased::IAVManager* manager, RZImportedFile& file) {
  auto picture = std::make_unique<CRZPicItem>();
  picture->SetSrcFileFullPath(file.path);
  picture->SetAVManager(manager);
  if (!picture->LoadPicture()) ThrowPending("The picture can't be read");
  file.picture = std::move(picture);
}

// Photos of kinds that only the film importer knows pass for films of one picture.
bool IsPhoto(const CRZVideoItem& film) {
  // Fewer than one and a half frames count as one: at 25 frames a second 0.04 s gives 1 and is a
  // photo, 0.08 s gives 2 and is a film. A lone frame shown for a second or longer stays a film.
  const AVBased::StreamInfo* video = film.GetStreamInfo(AVBased::stVideo, 0);
  return video && !film.GetStreamCount(AVBased::stAudio) &&
         video->duration * video->rateNum < 1.5 * video->rateDen && video->duration < 1;
}

// Decodes one frame for real, since a listed stream may still have no decoder.
bool HasSound(const CRZVideoItem& film) {
  const Owned<AVBased::IAVSource> source(film.GetImporter()->CreateRawSource(
      film.GetCurMovieID(), AVBased::noStream, film.GetCurAudioStreamID()));
  AVBased::IRawAudioFrame* sound = nullptr;
  AVBased::IRawVideoFrame* none = nullptr;
  return source && source->ReadFrame(&sound, &none, nullptr, AVBased::dtAudio);
}

void OpenFilm(AVBased::IAVManager* manager, RZImportedFile& file) {
  auto film = std::make_unique<CRZVideoItem>();
  film->SetAVManager(manager);
  film->SetSrcFileFullPath(file.path);
  film->setName(QFileInfo(file.path).completeBaseName());
  if (!film->OpenImporter()) ThrowPending("The file can't be opened");
  auto* more = static_cast<AVBased::IMovieInfoExt*>(film->GetImporter()->GetInterface("IMovieInfoExt"));
  if (more && more->GetText("is_scrambled")) {
    // Set before the throw, which leaves this function; the caller's file keeps it.
    file.code = ProtectedDVD;
    Throw(e_MissingStream, "The DVD is copy-protected");
  }
  if (more && more->GetText("has_unknown_pictures")) Throw(e_MissingStream, "Not supported video codec");
  if (more && more->GetText("has_unknown_sound")) Throw(e_MissingStream, "Not supported audio codec");

  if (IsPhoto(*film)) return OpenPicture(manager, file);
  if (film->GetStreamCount(AVBased::stVideo)) {
    const std::string thumbnail = film->GetThumbnailPicPath().toStdString();
    if (!GrapVideoItemPic(film.get(), 0, thumbnail, e_PNG, 640, 480, true, true))
      ThrowPending("There is no picture in it");
  } else {
    if (!HasSound(*film))
      Throw(e_MissingStream, "There is neither picture nor sound in it that can be decoded");
    film->UpdateThumbnail();
  }
  film->CloseImporter();  // hundreds of them would use up the open files
  // Handed over last, so a film that failed on the way leaves file.video null, which OpenMediaFile
  // takes for failure.
  file.video = std::move(film);
}

}  // namespace

RZFileState::RZFileState(const QString& path) {
  const QFileInfo file(path);
  size = file.size();
  changed = file.lastModified();
}

RZImportedFile OpenMediaFile(AVBased::IAVManager* manager, const QString& path) {
  RZImportedFile file(path);
  // The reason is read from there below, so no message of an earlier file may remain.
  GetKavroException()->Clear();
  Guard([&] {
    // Whoever opened a pipe would wait for its other end.
    if (!QFileInfo(path).isFile()) Throw(e_FileOperation, "There is no file " + path.toStdString());
    if (CRZPicItem::IsSupported(path))
      OpenPicture(manager, file);
    else
      OpenFilm(manager, file);
  });
  if (!file.video && !file.picture) file.reason = QString::fromUtf8(GetKavroException()->GetExceptionMsg());
  return file;
}

// The thread uses the members, so it must have ended before they go.
CRZMediaSrcImporter::~CRZMediaSrcImporter() {
  Cancel();
  Wait();
}

int CRZMediaSrcImporter::Execute() {
  // A few files are opened ahead, each on a processor of its own; they are told of in their order.
  const int ahead = std::clamp(KavroBased::get_cpu_count() / 2, 1, 4);
  std::deque<std::future<RZImportedFile>> opening;
  int next = 0;
  for (int i = 0; i < m_files.size() && !m_cancelled; ++i) {
    // With 8 processors, files 0 to 3 are begun at i = 0 and file 4 at i = 1. Known files are
    // deferred and cost no thread.
    for (; next < m_files.size() && next < i + ahead; ++next)
      opening.push_back(std::async(m_known[next] ? std::launch::deferred : std::launch::async, [this, next] {
        return m_known[next] ? RZImportedFile(m_files[next]) : OpenMediaFile(m_manager, m_files[next]);
      }));
    emit beforeFile(i);
    // Waits for the front file. It is shared because a queued signal copies its arguments, and the
    // file's unique pointers can't be copied.
    auto file = std::make_shared<RZImportedFile>(opening.front().get());
    opening.pop_front();
    emit fileOpened(file);
  }
  opening.clear();  // waits for those that nobody wants any more
  emit ended(m_cancelled);
  return 0;
}
