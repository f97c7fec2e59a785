/*
 * Runs the editing of one film on a clone of it. SetVideoItem makes the clone and hands it to the
 * tabs and the preview; ShowDialog starts the preview and the timer, whose ticks refresh both. A
 * tab's edit reaches the preview at once through signal_Edited. Closing takes the clone away from
 * its users but keeps it for whoever fetches the edits.
 */
#include "EditorWidgets/VRZVideoEditorDlg.h"

#include "Components/FileChoice.h"
#include "EditorWidgets/CAudioTab.h"
#include "EditorWidgets/CCropTab.h"
#include "EditorWidgets/CEditorPreview.h"
#include "EditorWidgets/CEffectTab.h"
#include "EditorWidgets/CImageWatermarkTab.h"
#include "EditorWidgets/CTextWatermarkTab.h"
#include "EditorWidgets/CTrimTab.h"
#include "KavroBased/service/Guard.h"
#include "QtBased/widgets/Form.h"
#include "QtBased/windows/RoomOnScreen.h"
#include "ui_VRZVideoEditorDlg.h"

using namespace std::chrono_literals;

VRZVideoEditorDlg::VRZVideoEditorDlg(QWidget* parent, Qt::WindowFlags flags)
    : QDialog(parent, flags),
      m_ui(SetUpForm<Ui_VRZVideoEditorDlg>(this)),
      m_preview(new CEditorPreview(*m_ui)) {
  setWindowFlags((windowFlags() | Qt::CustomizeWindowHint) & ~Qt::WindowMaximizeButtonHint);
  connect(m_ui->btnBoxFinish, &QDialogButtonBox::accepted, this, &QDialog::accept);
  connect(m_ui->btnBoxFinish, &QDialogButtonBox::rejected, this, &QDialog::reject);
  // The tab's index is cast to the enum, so the pages in the form must stand in the order of
  // RZVideoEditorTabIndex.
  connect(m_ui->tabVideoEdit, &QTabWidget::currentChanged, this, [this](int tab) {
    m_ui->frmOrgPlayer->SetVideoEditWidgetCurPage(static_cast<RZVideoEditorTabIndex>(tab));
  });
  connect(&m_poll, &QTimer::timeout, this, &VRZVideoEditorDlg::slot_videoEdtUpdataTimer);

  // The plain pointer serves to connect a signal that only this tab has; m_tabs then owns the tab.
  auto* trim = new CTrimTab(*m_ui, [this] { return m_preview->GetPosition(); });
  connect(trim, &CTrimTab::signal_PointTyped, m_preview.get(), &CEditorPreview::MoveTo);
  m_tabs.emplace_back(trim);
  m_tabs.emplace_back(new CCropTab(*m_ui));
  m_tabs.emplace_back(new CTextWatermarkTab(*m_ui));
  m_tabs.emplace_back(new CImageWatermarkTab(*m_ui));
  m_tabs.emplace_back(new CEffectTab(*m_ui));
  m_tabs.emplace_back(new CAudioTab(*m_ui));
  for (const auto& tab : m_tabs)
    connect(tab.get(), &CEditorTab::signal_Edited, m_preview.get(), &CEditorPreview::ShowEdits);
}

// Defaulted here because the unique_ptr members need complete types, which the header only
// declares.
VRZVideoEditorDlg::~VRZVideoEditorDlg() = default;

void VRZVideoEditorDlg::SetAVManager(AVBased::IAVManager* manager) { m_preview->SetAVManager(manager); }

void VRZVideoEditorDlg::Load(CRZVideoItem* copy) {
  for (const auto& tab : m_tabs) tab->Load(copy);
  m_preview->Load(copy);
}

bool VRZVideoEditorDlg::SetVideoItem(CRZVideoItem* film) {
  return Guard(false, [&] {
    // Cleared first, so that an exception found after a false result comes from this call.
    GetKavroException()->Clear();
    m_poll.stop();
    // Tabs and preview hold plain pointers to the copy, so they must let go before it is closed or
    // destroyed; the timer is stopped before that.
    Load(nullptr);
    if (m_copy) m_copy->CloseImporter();
    if (!film) return true;

    m_copy.reset();  // should the next line fail, nobody may take the film before for this one
    m_copy.reset(film->Clone());
    // A height of 0 means that there is no picture, so the pages and flips that work on one are
    // disabled.
    const bool hasPicture = m_copy->GetPixelHeight() != 0;
    for (const int tab : {e_CropTab, e_TextWatermarkTab, e_ImageWatermarkTab, e_EffectTab})
      m_ui->tabVideoEdit->setTabEnabled(tab, hasPicture);
    m_ui->btnMirrow->setEnabled(hasPicture);
    m_ui->btnVerReverse->setEnabled(hasPicture);
    Load(m_copy.get());
    return true;
  });
}

void VRZVideoEditorDlg::ShowDialog() {
  m_ui->tabVideoEdit->setCurrentIndex(e_TrimTab);
  m_ui->tabVideoEdit->setFocus();
  FitScreen(this);
  showNormal();
  m_preview->ShowEdits();
  m_preview->Start();
  m_preview->Refresh();
  m_poll.start(133ms);
  // The warning waits for the event loop, so this method returns first. The path is copied, as the
  // film may be replaced by then, and the call is dropped if the dialog is gone.
  if (m_copy && !m_preview->CanPlay())
    QTimer::singleShot(0, this,
                       [this, path = m_copy->GetSrcFileFullPath()] { WarnOfUnreadable(this, path); });
}

void VRZVideoEditorDlg::slot_videoEdtUpdataTimer() {
  for (const auto& tab : m_tabs) tab->Refresh();
  m_preview->Refresh();
}

// The file is closed before QDialog emits accepted() or rejected(), whose receivers still find the
// edits in m_copy.
void VRZVideoEditorDlg::done(int result) {
  SetVideoItem(nullptr);
  QDialog::done(result);
}

void VRZVideoEditorDlg::ReTranslate() { m_ui->retranslateUi(this); }

bool VRZVideoEditorDlg::event(QEvent* event) {
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  // Only going into or out of the minimized state counts; from maximized to normal, both sides are
  // false and nothing is emitted.
  if (event->type() == QEvent::WindowStateChange &&
      static_cast<QWindowStateChangeEvent*>(event)->oldState().testFlag(Qt::WindowMinimized) != isMinimized())
    emit isMinimized() ? signal_minimize() : signal_minimizetoNormal();
  return QDialog::event(event);
}

// What m_fieldKeys does not take goes on to QDialog, where Escape rejects the dialog.
void VRZVideoEditorDlg::keyPressEvent(QKeyEvent* event) {
  if (!m_fieldKeys.Take(*event)) QDialog::keyPressEvent(event);
}
