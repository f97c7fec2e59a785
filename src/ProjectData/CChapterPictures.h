#pragma once

#include <QObject>
#include <QSize>
#include <QThreadPool>
#include <atomic>

class CRZTitleItem;

// Takes the pictures of chapters on a thread of its own: each costs a seek in a film, and no window waits for
// that. Titles and chapters may change or go meanwhile; for a chapter that is gone nothing is done.
class CChapterPictures final : public QObject {
  Q_OBJECT

 public:
  CChapterPictures();
  ~CChapterPictures() override;  // waits for one picture at most. The AV manager must still be there

  // For the chapters that have none yet, of the title as it is now: as edited, stretched to the size, without
  // the borders of the disc (see CRZTitleItem::GetPicturePlace). One that can't be taken stays missing.
  void Complete(const CRZTitleItem& title, QSize size = {640, 480});
  void Wait() { m_thread.waitForDone(); }

 signals:
  void signal_PictureTaken(QString path);  // on the thread that made this object

 private:
  struct Wanted;
  void Take(CRZTitleItem& title, const std::vector<Wanted>& wanted, QSize size);

  std::atomic<bool> m_ending = false;
  QThreadPool m_thread;  // the last member: it waits for the work
};
