/*
 * Brings together the source list, the player, the two editors and the import. m_pPlayItem and
 * m_eSourceType remember what the player should show: ClosePlayer empties only the player, and
 * RestorePlayer puts the remembered item back after editing, an import or a time out of sight.
 * m_imports counts the imports under way; until it is back at zero, selecting a row only remembers
 * its item. The editors and the progress dialog are handed in from outside.
 */
#include "SourceDataWidget/VRZSourcePageWidget.h"

#include <QDropEvent>
#include <QFileDialog>
#include <QMimeData>
#include <QProgressBar>
#include <QProgressDialog>
#include <QTimer>
#include <utility>

#include "Components/FileChoice.h"
#include "EditorWidgets/VRZVideoEditorDlg.h"
#include "Preview/VRZMainPlayer.h"
#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/DevUtils/Paths.h"
#include "SourceDataWidget/ImportReport.h"
#include "SourceDataWidget/VRZSourceDataWidget.h"
#include "SourceDataWidget/VRZSourceTreeWidget.h"
#include "SourceDataWidget/slideshow/VRZSlideShowEditDlg.h"
#include "ui_VRZSourcePageWidget.h"

using namespace std::chrono_literals;

VRZSourcePageWidget::VRZSourcePageWidget(QWidget* parent)
    : QWidget(parent), m_ui(new Ui_VRZSourcePageWidget) {
  m_ui->setupUi(this);
  m_ui->frmMainPlayer->SetEnablePlayer(false);
  setAcceptDrops(true);

  const VRZSourceDataWidget* list = m_ui->wSourceDateList;
  connect(list, &VRZSourceDataWidget::signal_importMediaQuery, this,
          &VRZSourcePageWidget::slot_importMediaQuery);
  connect(list, &VRZSourceDataWidget::signal_TitleimportMedia, this,
          &VRZSourcePageWidget::slot_TitleimportMedia);
  // Qt calls slots in the order of connecting. Connected here, this one and the next run before
  // those that others connect to the list later, so the player has let go of the items before the
  // project drops them.
  connect(list, &VRZSourceDataWidget::signal_clearAllTitles, this,
          &VRZSourcePageWidget::slot_BeforeFreePlayOrEditItem);
  connect(list, &VRZSourceDataWidget::signal_removeSouItems, this,
          &VRZSourcePageWidget::slot_BeforeFreePlayOrEditItem);
  connect(list, &VRZSourceDataWidget::signal_LastSelectItemChanged, this,
          &VRZSourcePageWidget::slot_LastSelectItemChanged);
  connect(list, &VRZSourceDataWidget::signal_SelectItemMouseDClick, this,
          &VRZSourcePageWidget::slot_SelectItemMouseDClick);
  connect(list, &VRZSourceDataWidget::signal_playSourceItem, m_ui->frmMainPlayer, &VRZMainPlayer::Play);
  connect(list, &VRZSourceDataWidget::signal_SourceItemEditQuery, this,
          &VRZSourcePageWidget::slot_SourceItemEditQuery);
}

VRZSourcePageWidget::~VRZSourcePageWidget() = default;

void VRZSourcePageWidget::SetAVManager(AVBased::IAVManager* manager) {
  m_ui->frmMainPlayer->SetAVManager(manager);
}

void VRZSourcePageWidget::SetSkinPath(const QString& skin) { m_ui->frmMainPlayer->SetSkinPath(skin); }

VRZSourceDataWidget* VRZSourcePageWidget::GetSourceDataWidget() const { return m_ui->wSourceDateList; }

// ---- The player shows what was selected last

void VRZSourcePageWidget::ClosePlayer() {
  // m_pPlayItem stays as it is, so that RestorePlayer can bring it back.
  m_ui->frmMainPlayer->SetSourceItem(nullptr, IRZSourceItem::e_NoSource);
}

void VRZSourcePageWidget::RestorePlayer() {
  if (m_bAway) return;  // another page may be playing the same title
  if (auto* title = dynamic_cast<CRZTitleItem*>(m_pPlayItem)) {
    if (title->ChildCount() == 0) return ClosePlayer();  // it has nothing to show, but may get something
    // Set each time before the title goes to the player, since the mode is switched on the title
    // itself and not on the player.
    title->SwitchSourceMode(e_ChildrenAsTheyAre);
  }
  m_ui->frmMainPlayer->SetSourceItem(m_pPlayItem, m_eSourceType);
}

void VRZSourcePageWidget::slot_LastSelectItemChanged(IRZSourceItem* item) {
  m_pLastSelectItem = item;
  // With nothing selected the player keeps what it has; slot_BeforeFreePlayOrEditItem is what
  // takes a vanishing item away.
  if (!item) return;
  // The cast checks nothing: the name asked for has to belong to exactly this type.
  m_pPlayItem = static_cast<IRZPlaySourceItem*>(item->GetInterFace(STR_RZ_PLAYSOURCEITEM_INTERFACE_NAME));
  m_eSourceType = item->GetSourceType();
  // The item is remembered already. During an import the player is left alone, and
  // UpdateAVSourceAfterImport shows the item at the end.
  if (item->ContentItemCount() == 0 || m_imports > 0) return;
  m_ui->frmMainPlayer->Stop();
  RestorePlayer();
}

void VRZSourcePageWidget::slot_SelectItemMouseDClick() {
  ClosePlayer();
  RestorePlayer();
  m_ui->frmMainPlayer->Play();
}

void VRZSourcePageWidget::slot_BeforeFreePlayOrEditItem() {
  // Forgotten first, or a RestorePlayer still waiting on its timer would hand a deleted item to
  // the player.
  m_pPlayItem = nullptr;
  ClosePlayer();
  if (m_videoEditor) m_videoEditor->SetVideoItem(nullptr);
}

// A film of which another stream was chosen plays that one from now on.
void VRZSourcePageWidget::slot_sourceDataChanged() {
  if (m_pPlayItem && m_eSourceType == IRZSourceItem::e_Video && m_imports == 0 && isVisible() &&
      m_pPlayItem->NeedUpdateSource())
    RestorePlayer();
}

void VRZSourcePageWidget::hideEvent(QHideEvent* event) {
  QWidget::hideEvent(event);
  emit signal_BeforeHideShowEvent(m_bPlayerClosed);
  if (!m_bPlayerClosed) return;
  // Set at once, although the player closes only 50 ms later: a RestorePlayer in between must not
  // load anything.
  m_bAway = true;
  QTimer::singleShot(50ms, this, &VRZSourcePageWidget::ClosePlayer);
}

void VRZSourcePageWidget::showEvent(QShowEvent* event) {
  QWidget::showEvent(event);
  if (!m_bPlayerClosed) return;
  // The same delay as in hideEvent keeps the order. Hidden at 0 ms and shown at 30 ms, the player
  // closes at 50 and is restored at 80. If the page is hidden again by then, m_bAway stays true
  // and RestorePlayer does nothing.
  QTimer::singleShot(50ms, this, [this] {
    m_bAway = !isVisible();
    RestorePlayer();
  });
}

// ---- Editing: the player rests meanwhile

void VRZSourcePageWidget::slot_SourceItemEditQuery(IRZSourceItem* item) {
  // A title fits neither cast, so nothing opens for it.
  if (auto* film = dynamic_cast<CRZVideoItem*>(item)) EditFilm(film);
  if (auto* slideshow = dynamic_cast<CRZPicGroupItem*>(item)) EditSlideshow(slideshow);
}

void VRZSourcePageWidget::SetVideoEditDialog(VRZVideoEditorDlg* editor) {
  m_videoEditor = editor;
  connect(editor, &VRZVideoEditorDlg::signal_minimize, this,
          &VRZSourcePageWidget::signal_videoEditDlg_minimized);
  connect(editor, &VRZVideoEditorDlg::signal_minimizetoNormal, this,
          &VRZSourcePageWidget::signal_videoEditDlg_minimizeToNormal);
  connect(editor, &QDialog::accepted, this, &VRZSourcePageWidget::slot_videoEditDlg_accepted);
  connect(editor, &QDialog::rejected, this, &VRZSourcePageWidget::slot_videoEditDlg_rejected);
}

void VRZSourcePageWidget::EditFilm(CRZVideoItem* film) {
  // The editor is made on first use: whoever hears the signal has to call SetVideoEditDialog
  // before it returns. If nobody does, the next check gives up.
  if (!m_videoEditor) emit signal_EditorNeeded(IRZSourceItem::e_Video);
  if (!m_videoEditor) return;
  // Kept because the outcome arrives later, in the slots for accepted and rejected.
  m_pEditVideoItem = film;
  ClosePlayer();
  m_videoEditor->SetVideoItem(film);
  m_videoEditor->ShowDialog();
}

void VRZSourcePageWidget::slot_videoEditDlg_accepted() {
  // The receivers get the film and its edited copy first, so that the player afterwards loads the
  // film with the changes. The film then becomes what is played, even if something else was
  // selected meanwhile.
  emit signal_videoEditDlg_accepted(m_pEditVideoItem, m_videoEditor->GetEditVideoItem());
  m_pPlayItem = m_pEditVideoItem;
  m_eSourceType = IRZSourceItem::e_Video;
  RestorePlayer();
}

void VRZSourcePageWidget::slot_videoEditDlg_rejected() {
  m_ui->frmMainPlayer->SetSourceItem(m_pEditVideoItem, IRZSourceItem::e_Video);
}

void VRZSourcePageWidget::EditSlideshow(CRZPicGroupItem* slideshow) {
  if (!m_slideshowEditor) emit signal_EditorNeeded(IRZSourceItem::e_PicGroup);
  if (!m_slideshowEditor) return;
  ClosePlayer();
  m_slideshowEditor->SetPicGroupItem(slideshow);
  // exec() waits for the user, so the result is handled right here. The player comes back whether
  // the changes were accepted or not.
  if (m_slideshowEditor->exec() == QDialog::Accepted)
    emit signal_ApplyPicGroupEditResult(m_slideshowEditor->GetPicGroupItem(), slideshow);
  RestorePlayer();
}

// ---- Import

QStringList VRZSourcePageWidget::ChooseFiles(QWidget* parent) {
  CAppVariableInfo* settings = CAppVariableInfo::GetInstance();
  const QStringList files = QFileDialog::getOpenFileNames(
      parent, tr("Open", "打开"),
      FolderOrHome(settings->GetInfoValue(VARIABLE_INFO_IMPORTFILE_PATH).toString()),
      InBothCases(CAppFixedInfo::GetInstance()->GetInfoValue(FIXED_INFO_IMPORTFILEFILTER).toString()));
  // Only a real choice changes the remembered folder: after /a/b/c.jpg it is /a/b, after
  // cancelling it stays the same.
  if (!files.isEmpty())
    settings->SetInfoValue(VARIABLE_INFO_IMPORTFILE_PATH, QFileInfo(files.front()).absolutePath());
  return files;
}

void VRZSourcePageWidget::slot_importMediaQuery(int title) {
  // A cancelled choice gives an empty list, which slot_TitleimportMedia drops.
  slot_TitleimportMedia(title, ChooseFiles(this), -1);
}

void VRZSourcePageWidget::dragEnterEvent(QDragEnterEvent* event) {
  event->setDropAction(Qt::CopyAction);
  event->setAccepted(event->mimeData()->hasUrls());
}

void VRZSourcePageWidget::dropEvent(QDropEvent* event) {
  // Stated as a copy, so that the program the files come from does not take them for moved and
  // remove its own.
  event->setDropAction(Qt::CopyAction);
  event->accept();
  m_ui->wSourceDateList->slot_addFiles(LocalFiles(event->mimeData()));
}

void VRZSourcePageWidget::SetImportDialog(QProgressDialog* dialog) {
  // Has to be set before the first import, as the import slots use it without a check.
  m_importDialog = dialog;
  connect(dialog, &QProgressDialog::canceled, this, &VRZSourcePageWidget::signal_CancelImport);
}

void VRZSourcePageWidget::slot_TitleimportMedia(int title, QStringList files, int position) {
  if (files.isEmpty()) return;
  // Counted before the signal, because an import may end while it is still being sent. The count
  // then goes from 0 to 1 and back to 0, and the timer finds nothing to show.
  ++m_imports;
  emit signal_ImportMediaFiles(files, title, position);
  QTimer::singleShot(50ms, this, &VRZSourcePageWidget::slot_showImportDialog);
}

void VRZSourcePageWidget::slot_showImportDialog() {
  if (m_imports > 0) m_importDialog->show();  // else that was quick
}

void VRZSourcePageWidget::slot_BeforeImportSingleFile(QString path, int count, int number) {
  m_importDialog->setLabelText(path);
  // The dialog's own setValue would handle events, the import's next reports among them.
  auto* bar = m_importDialog->findChild<QProgressBar*>();
  // The maximum goes first: a bar ignores a value outside its range, so 5 would be lost while the
  // maximum was still 3 from the last import.
  bar->setMaximum(count);
  bar->setValue(number);
}

// Shows the new rows file by file, while the import goes on.
void VRZSourcePageWidget::slot_OnSingleFileImportFinished(QString) { m_ui->wSourceDateList->refreshData(); }

void VRZSourcePageWidget::slot_OnSingleFileImportFailed(QString path, QString, int code) {
  // Code 2 goes to one list, 0 and 1 to the other; a file with another code is not reported. Both
  // lists grow until the last import has ended, so there is one report for all.
  if (code == 2)
    m_lstProtectedFiles.append(path);
  else if (code == 0 || code == 1)
    m_lstFailedFiles.append(path);
}

void VRZSourcePageWidget::ImportEnded() {
  // Has to be called once for each import started. Of two, the first to end takes the count from 2
  // to 1 and stops here; the second hides the dialog and reports.
  if (--m_imports > 0) return;
  m_importDialog->hide();
  UpdateAVSourceAfterImport();
  showImportErrMessage();
}

void VRZSourcePageWidget::UpdateAVSourceAfterImport() {
  // Closing first makes the player take the item afresh, with what the import has added, or the
  // one selected meanwhile.
  ClosePlayer();
  RestorePlayer();
  if (CRZTitleItem* title = m_data->GetSourceItemTitle(m_pLastSelectItem)) title->updateTitleThumbnaiPic();
}

void VRZSourcePageWidget::showImportErrMessage() {
  // Emptied as they are taken, so that the next import starts with empty lists.
  QStringList failed = std::exchange(m_lstFailedFiles, {}), recordings;
  takeFileListBySuffix(failed, recordings, "tivo");
  ShowImportReport(this, failed, std::exchange(m_lstProtectedFiles, {}), recordings);
}

void VRZSourcePageWidget::takeFileListBySuffix(QStringList& from, QStringList& to, QString suffix) {
  // The suffix is what follows the last dot, in either case: from a.TiVo and b.mp4, a.TiVo goes
  // over and b.mp4 stays. Removing is a second step, as the list must not change while the loop
  // runs through it.
  for (const QString& path : from)
    if (QFileInfo(path).suffix().compare(suffix, Qt::CaseInsensitive) == 0) to.append(path);
  from.removeIf([&](const QString& path) { return to.contains(path); });
}
