#pragma once

#include <QDateTime>
#include <QObject>
#include <QStringList>
#include <atomic>
#include <memory>
#include <vector>

#include "KavroBased/CKavroBasedThread.h"
#include "ProjectData/CRZPicItem.h"
#include "ProjectData/CRZVideoItem.h"

// Tells whether a file was written since.
struct RZFileState {
  explicit RZFileState(const QString& path);
  bool operator==(const RZFileState&) const = default;

  qint64 size;
  QDateTime changed;
};

// What became of a file: an item of one kind, or a reason.
struct RZImportedFile {
  explicit RZImportedFile(const QString& file) : path(file), state(file) {}

  QString path;
  RZFileState state;  // before it was opened
  std::unique_ptr<CRZVideoItem> video;
  std::unique_ptr<CRZPicItem> picture;
  QString reason;
  int code = 0;  // 2: a protected DVD, else 0
};

RZImportedFile OpenMediaFile(AVBased::IAVManager* manager, const QString& path);  // any thread

// Opens files, a few at once, and tells of them in their order, on a thread of its own.
class CRZMediaSrcImporter final : public QObject, private KavroBased::CKavroBasedThread {
  Q_OBJECT

 public:
  // Files for which `known` is true are only reported, with neither item nor reason.
  CRZMediaSrcImporter(AVBased::IAVManager* manager, QStringList files, std::vector<bool> known)
      : m_manager(manager), m_files(files), m_known(std::move(known)) {}
  ~CRZMediaSrcImporter() override;

  void Start() { Resume(); }
  void Cancel() { m_cancelled = true; }  // after the current file

 signals:  // from that thread
  void beforeFile(int index);
  void fileOpened(std::shared_ptr<RZImportedFile> file);
  void ended(bool cancelled);

 private:
  int Execute() override;

  AVBased::IAVManager* m_manager;
  const QStringList m_files;
  const std::vector<bool> m_known;
  std::atomic<bool> m_cancelled = false;
};
