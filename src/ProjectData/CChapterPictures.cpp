/*
 * Fills in the chapter thumbnails that have no file yet. Complete works on the caller's thread: it
 * lists what is missing and hands the list, with a clone of the title, to the pool. Take goes
 * through the list on the pool's single thread, with one film open for all its pictures, and knows
 * a chapter only by its life token, since the chapter itself may be gone.
 */
#include "ProjectData/CChapterPictures.h"

#include <QFile>

#include "KavroBased/service/Guard.h"
#include "ProjectData/CRZAVBaseGrapPic.h"
#include "ProjectData/CRZTitleItem.h"
#include "ProjectData/CRZVideoItem.h"

struct CChapterPictures::Wanted {
  std::weak_ptr<void> chapter;
  unsigned ms;
  QString path;
};

CChapterPictures::CChapterPictures() { m_thread.setMaxThreadCount(1); }

CChapterPictures::~CChapterPictures() { m_ending = true; }

void CChapterPictures::Complete(const CRZTitleItem& title, QSize size) {
  std::vector<Wanted> wanted;
  for (CRZChapterItem* chapter : title.GetChapters()) {
    const QString path = chapter->GetThumbnailPicPath();
    if (!QFile::exists(path) && chapter->GetStartPoint() == 0)
      chapter->ThumbnailPicCopyFrom(title.GetThumbnailPicPath());
    // Asked again, because the copy above may have failed and left no file.
    if (!QFile::exists(path))
      wanted.push_back(
          {chapter->GetLife(), static_cast<unsigned>(chapter->GetStartPoint().ToMillisecond()), path});
  }
  if (wanted.empty()) return;
  m_thread.start([=, this, copy = std::shared_ptr<CRZTitleItem>(title.Clone())] {
    Guard([&] { Take(*copy, wanted, size); });
  });
}

void CChapterPictures::Take(CRZTitleItem& title, const std::vector<Wanted>& wanted, QSize size) {
  title.SwitchSourceMode(e_DVDFrame);
  title.SetFrameRatio(e_Ratio4x3);  // slideshows stand on that ground in their thumbnails too
  for (IRZSourceItem* child : title.getChildItems())
    if (auto* film = dynamic_cast<CRZVideoItem*>(child)) film->SetFrameZoomType(e_ZoomFull);

  Owned<AVBased::IAVSource> film;  // without its sound, of which a file may be gone
  for (const auto& [chapter, ms, path] : wanted) {
    // An earlier task may have taken the same picture since this list was made, so the file is
    // looked for again.
    if (m_ending || chapter.expired() || QFile::exists(path)) continue;
    if (!film && title.OpenImporter())
      film.reset(title.GetAVImporter()->CreateRawSource(0, 0, AVBased::noStream));
    if (!film) ThrowPending("The title can't be played");
    CRZAVBaseGrapPic grabber(film.get(), false);
    if (!grabber.SetGrapTimePoint(ms) ||
        !grabber.grapPicAndSaveTo(path.toUtf8(), e_PNG, size.width(), size.height()))
      continue;
    // ForgetThumbnail swaps the token before it renews the name, so a picture saved under the old
    // name is noticed here.
    if (chapter.expired())
      QFile::remove(path);  // it went without its file, or shows something else by now
    else
      QMetaObject::invokeMethod(this, [this, path = path] { emit signal_PictureTaken(path); });
  }
}
