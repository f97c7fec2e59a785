#pragma once

#include <QHash>
#include <QObject>
#include <QStringList>
#include <memory>
#include <vector>

#include "ProjectData/CChapterPictures.h"
#include "ProjectData/CRZSourceData.h"
#include "QtBased/DevUtils/CBaseTime.h"

class CRZPicGroupItem;
struct RZFileState;
struct RZImportedFile;

// Brings files into the project and makes every other change that the source list and the editors ask for.
// Files are opened on threads of their own; the model is touched on the GUI thread alone, and all signals
// come there. Whoever holds an item lets go of it before the slot that removes it runs.
class CRZMediaSrcMgr : public QObject {
  Q_OBJECT

 public:
  explicit CRZMediaSrcMgr(QObject* parent = nullptr);
  ~CRZMediaSrcMgr() override;  // waits for the files that are being opened

  // Once, before anything is imported. Neither model nor manager is owned.
  void SetAVManager(AVBased::IAVManager* manager) { m_manager = manager; }
  void SetMediaSrcDataStructure(CRZSourceData* data) { m_data = data; }
  void SetPicGroupBGPic(QString path) { m_background = path; }  // for slideshows made here
  void SetPicGroupWideBGPic(QString path) { m_wideBackground = path; }

  // Makes again what was lost of the pictures that titles and chapters show. Those of chapters come later.
  void RestorePictures();

 public slots:
  // Title below 0: the last one. Position below 0: the end. Folders stand for what is in them.
  void slot_ImportMediaFiles(QStringList files, int title, int position);
  void slot_CancelImport();  // after the current file
  void slot_createTitle(bool askForFiles);
  void slot_clearAllTitles();
  void slot_removeSouItems(std::vector<IRZSourceItem*> items);
  void slot_RenameSourceItem(IRZSourceItem* item, QString name);  // a title's name in use is refused silently
  void slot_cloneSourceItem(IRZSourceItem* item);                 // slideshows are left alone
  void slot_move_titles(std::vector<CRZTitleItem*> titles, bool down);
  void slot_move_sourceItems(std::vector<IRZSourceItem*> items, bool down);
  void slot_move_sourceItems_to(QList<IRZSourceItem*> items, IRZSourceItem* target);
  // What an editor was given as a copy comes back here. The copy stays the caller's.
  void slot_changeVideoSourceStream(IRZSourceItem* item, IRZSourceItem* copy);
  void slot_videoEditDlg_accepted(CRZVideoItem* item, CRZVideoItem* edited);
  void slot_ApplyPicGroupEditResult(CRZPicGroupItem* edited, CRZPicGroupItem* item);
  void slot_setTitleChapters(CRZTitleItem* title, CRZChapterItemList_t chapters);  // the same: nothing
  void slot_QuerySourceDuration(CBaseTime& duration);
  void slot_QueryTitleItemByName(CRZTitleItem** title, QString name);

 signals:
  void signal_TitleAdded(QString name);
  void signal_TitleNameChanged(QString before, QString now);
  void signal_TitleRemoved(QString name);  // a title alone
  void signal_TitlesRemoved();             // more than one
  void signal_AllTitleCleared();
  void signal_TitleContentChanged(QString name);
  void signal_TitleChapterChanged(QString name);
  void signal_ChapterPictureTaken(QString path);  // some time after the chapter was announced
  void signal_TitlesOrderChanged();
  void signal_TitleTotalDurationChanged(CBaseTime total);
  void signal_sourceDataChanged();         // after every change of the tree
  void signal_picGroupItemMoveOutTitle();  // a slideshow is about to leave its title

  void signal_importMediaQuery(int title);  // let the user choose files for it
  void signal_InitFailed();                 // there is no such title
  void signal_BeforeImportSingleFile(QString path, int count, int number);
  void signal_OnSingleFileImportFinished(QString path);
  void signal_OnSingleFileImportFailed(QString path, QString reason, int code);  // 2: a protected DVD, else 0
  void signal_OnAllFilesImportFinished(bool);  // this or the next one ends every import
  void signal_OnImportCancelled();

 private:
  class Change;
  struct Import;

  bool IsKnown(const QString& path) const;
  void StartImport(Import* import);
  void TakeFile(Import* import, RZImportedFile& file);
  void EndImport(Import* import, bool cancelled);
  void TreeChanged();
  void ContentEdited(CRZTitleItem* title);
  void Move(Change& change, IRZSourceItem* item, CRZTitleItem* to, int index);
  CRZTitleItem* AsTitle(const IRZSourceItem* item) const;  // null: it is none, or not there any more

  AVBased::IAVManager* m_manager = nullptr;
  CRZSourceData* m_data = nullptr;
  QString m_background, m_wideBackground;
  std::vector<std::unique_ptr<Import>> m_imports;
  QHash<QString, RZFileState> m_states;  // of the library's files, when they were opened
  CChapterPictures m_chapterPictures;
};
