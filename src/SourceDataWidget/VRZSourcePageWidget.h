#pragma once

#include <QWidget>
#include <memory>

#include "ProjectData/CRZSourceData.h"

class QProgressDialog;
class Ui_VRZSourcePageWidget;
class VRZMainPlayer;
class VRZSlideShowEditDlg;
class VRZSourceDataWidget;
class VRZVideoEditorDlg;

// The first page: the player, and beside it the source list. It asks for imports and shows how far they are,
// and it lets go of what it plays before that changes or goes. The project isn't its own.
class VRZSourcePageWidget final : public QWidget {
  Q_OBJECT
  Q_MOC_INCLUDE("ProjectData/CRZPicGroupItem.h")

 public:
  explicit VRZSourcePageWidget(QWidget* parent = nullptr);
  ~VRZSourcePageWidget();

  void SetImportDialog(QProgressDialog* dialog);  // not owned; before the first import
  void SetAVManager(AVBased::IAVManager* manager);
  void SetSkinPath(const QString& skin);
  void SetSourceData(CRZSourceData* data) { m_data = data; }
  void SetVideoEditDialog(VRZVideoEditorDlg* editor);  // once, not owned; at the latest when it is asked for
  void SetSliderShowEditDlg(VRZSlideShowEditDlg* editor) { m_slideshowEditor = editor; }  // likewise
  VRZSourceDataWidget* GetSourceDataWidget() const;

  static QStringList ChooseFiles(QWidget* parent);  // lets the user choose what to import
  void UpdateAVSourceAfterImport();                 // plays the chosen item as it is now
  void showImportErrMessage();  // names the files that failed since the last time, if any did
  // Moves the paths with this suffix, in whatever case, to the end of the other list.
  static void takeFileListBySuffix(QStringList& from, QStringList& to, QString suffix);

 public slots:
  // What the import manager tells.
  void slot_importMediaQuery(int title);  // the user chooses files for it; below 0: the last one
  void slot_BeforeImportSingleFile(QString path, int count, int number);
  void slot_OnSingleFileImportFinished(QString path);
  void slot_OnSingleFileImportFailed(QString path, QString reason, int code);
  void slot_OnAllFilesImportFinished(bool) { ImportEnded(); }
  void slot_OnImportCancelled() { ImportEnded(); }
  void slot_InitFailed() { ImportEnded(); }
  void slot_sourceDataChanged();
  void slot_BeforeFreePlayOrEditItem();  // lets go of what is playing

 signals:
  void signal_ImportMediaFiles(QStringList files, int title, int position = -1);  // -1: the end
  void signal_CancelImport();
  // The first film or slideshow is to be edited. Editors are made then, so that the window opens at once.
  void signal_EditorNeeded(IRZSourceItem::SourceType type);
  void signal_videoEditDlg_accepted(CRZVideoItem* film, CRZVideoItem* edited);  // the copy stays the editor's
  void signal_videoEditDlg_minimized();
  void signal_videoEditDlg_minimizeToNormal();
  void signal_ApplyPicGroupEditResult(CRZPicGroupItem* edited, CRZPicGroupItem* slideshow);
  void signal_BeforeHideShowEvent(bool& leaves);  // the page is hidden: does another one take its place?

 protected:
  // Files can be dropped anywhere.
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;

 private:
  void slot_TitleimportMedia(int title, QStringList files, int position);
  void slot_showImportDialog();
  void ImportEnded();
  void slot_LastSelectItemChanged(IRZSourceItem* item);
  void slot_SelectItemMouseDClick();
  void slot_SourceItemEditQuery(IRZSourceItem* item);
  void EditFilm(CRZVideoItem* film);
  void slot_videoEditDlg_accepted();
  void slot_videoEditDlg_rejected();
  void EditSlideshow(CRZPicGroupItem* slideshow);
  void ClosePlayer();
  void RestorePlayer();

  const std::unique_ptr<Ui_VRZSourcePageWidget> m_ui;
  CRZSourceData* m_data = nullptr;
  IRZSourceItem* m_pLastSelectItem = nullptr;
  IRZPlaySourceItem* m_pPlayItem = nullptr;
  IRZSourceItem::SourceType m_eSourceType = IRZSourceItem::e_NoSource;
  bool m_bPlayerClosed = false;  // because another page came
  bool m_bAway = false;          // from then on, until that page has had its time to stop

  VRZSlideShowEditDlg* m_slideshowEditor = nullptr;
  VRZVideoEditorDlg* m_videoEditor = nullptr;
  CRZVideoItem* m_pEditVideoItem = nullptr;  // the project's, not the editor's copy

  QProgressDialog* m_importDialog = nullptr;
  int m_imports = 0;  // asked for and not ended yet; the player rests meanwhile
  QStringList m_lstFailedFiles, m_lstProtectedFiles;
};
