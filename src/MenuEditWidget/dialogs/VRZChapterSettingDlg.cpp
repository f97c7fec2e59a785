/*
 * Edits chapters on copies of the titles and hands them over by signal on OK. SetSourceDataNode
 * comes first, then SetEditTitleItem, which finds or makes the copy of a title and shows it. The
 * previous and next buttons use the same call, so edits survive a switch between titles. Each
 * insertion changes m_title, and showChapters then builds the list and the slider marks anew.
 * Closing the dialog destroys the copies.
 */
#include "MenuEditWidget/dialogs/VRZChapterSettingDlg.h"

#include <QFile>
#include <QShowEvent>
#include <algorithm>

#include "MenuEditWidget/dialogs/VRZChapterItem.h"
#include "ProjectData/DiscFrame.h"
#include "ProjectData/ListHelpers.h"
#include "QtBased/widgets/Form.h"
#include "QtBased/windows/MessageBoxes.h"
#include "platform/IDVDCreator.h"
#include "ui_VRZChapterSettingDlg.h"

using namespace std::chrono_literals;
using AVBased::shortestChapterMs;

VRZChapterSettingDlg::VRZChapterSettingDlg(AVBased::IAVManager* manager, QWidget* parent)
    : VPollingDialog(parent, 233ms),
      m_ui(SetUpForm<Ui_VRZChapterSettingDlg>(this)),
      m_controls(*m_ui, m_ui->sldPlayer),
      m_processors(manager, m_ui->frmContent) {
  AnswerWith(m_ui->btnBox);
  m_ui->frmContent->SetSelfEffect(true);
  m_ui->lstChapters->setItemDelegate(&m_delegate);
  // A row without a picture tries to load it whenever it is drawn, so repainting the viewport is
  // enough to bring in one that was just taken.
  connect(&m_pictures, &CChapterPictures::signal_PictureTaken, m_ui->lstChapters->viewport(),
          qOverload<>(&QWidget::update));
  for (QWidget* button : {m_ui->btnInsertbyFile, m_ui->btnInsertByDuration, m_ui->btnInsertEvenly}) {
    QSizePolicy policy = button->sizePolicy();
    policy.setRetainSizeWhenHidden(true);  // the rows stay where they are
    button->setSizePolicy(policy);
  }
  connect(m_ui->btnAutoInsert, &QButtonGroup::buttonToggled, this, &VRZChapterSettingDlg::updateModeControls);
  // This follows the connect above so that its toggle reaches updateModeControls, which leaves one
  // insert button visible.
  m_ui->rbtnInsertbyFile->setChecked(true);
  m_ui->tEdtDuration->setCurrentSection(QTimeEdit::MinuteSection);
  ReTranslate();
}

VRZChapterSettingDlg::~VRZChapterSettingDlg() { clearData(); }

void VRZChapterSettingDlg::ReTranslate() {
  m_ui->retranslateUi(this);
  setWindowTitle(tr("Create Chapter", "创建章节"));
}

void VRZChapterSettingDlg::showEvent(QShowEvent* event) {
  VPollingDialog::showEvent(event);
  // A show that comes from the window system, such as restoring a minimised window, is spontaneous
  // and keeps what the user entered. Otherwise the fields start again at one minute and three
  // chapters.
  if (event->spontaneous()) return;
  m_ui->tEdtDuration->setTime({0, 1});
  m_ui->spbChapterCount->setValue(3);
}

// ---- Titles

void VRZChapterSettingDlg::SetEditTitleItem(const CRZTitleItem* title) {
  // Titles are matched by name, so one that was shown before comes back with its edits. The vector
  // may move its unique_ptrs as it grows, but the titles stay where they are and m_title remains
  // valid.
  const auto known = std::ranges::find(m_copies, title->Name(), &CRZTitleItem::Name);
  m_title = known != m_copies.end() ? known->get() : m_copies.emplace_back(title->Clone()).get();
  m_title->SwitchSourceMode(e_ChildrenAsTheyAre);
  m_ui->frmContent->SetSourceItem(m_title);
  m_ui->frmContent->GetVideoPlayer()->UpdateVideo();
  m_controls.Refresh();
  showChapters();
  updateSwitchTool();
  WarnWhenShown(findFault());
}

// The preview passes over a film that is gone, and then shows the rest at wrong times.
QString VRZChapterSettingDlg::findFault() const {
  // Children that aren't films are passed by, and only the first missing file is named.
  for (const IRZSourceItem* child : m_title->getChildItems())
    if (auto* film = dynamic_cast<const CRZVideoItem*>(child);
        film && !QFile::exists(film->GetSrcFileFullPath()))
      return tr("The file %1 is missing.", "文件 %1 不存在。").arg(film->GetSrcFileFullPath());
  return {};
}

std::vector<CRZTitleItem*> VRZChapterSettingDlg::GetEditTitles() const { return Pointers(m_copies); }

std::vector<CRZTitleItem*> VRZChapterSettingDlg::getTitles() const {
  std::vector<CRZTitleItem*> titles;
  m_data->GetNoEmptyTitles(titles);
  return titles;
}

int VRZChapterSettingDlg::getTitleIndex() const {
  // m_title is a copy and not in the project, so the project's own title is looked up by name
  // first.
  return m_data->IndexOfNoEmptyTitles(m_data->GetTitleItemByName(m_title->Name()));
}

void VRZChapterSettingDlg::showNeighbour(int step) {
  const std::vector<CRZTitleItem*> titles = getTitles();
  const int index = getTitleIndex(), next = index + step;
  // The index needs its own test: for a title that isn't found, -1 plus a step of 1 gives 0, which
  // looks like a valid neighbour.
  if (index >= 0 && next >= 0 && next < std::ssize(titles)) SetEditTitleItem(titles[next]);
}

void VRZChapterSettingDlg::updateSwitchTool() {
  const auto number = getTitleIndex() + 1, count = static_cast<int>(getTitles().size());
  m_ui->lblSwitch->setText(QString("%1/%2").arg(number).arg(count));
  m_ui->btnPreTitle->setEnabled(number != 1);
  m_ui->btnNextTitle->setEnabled(number != count);
  m_ui->lblTitleName->setText(m_title->Name());
}

// ---- Chapters

void VRZChapterSettingDlg::showChapters() {
  // A row copies the picture path of its chapter once, when it is built, so this comes before the
  // rows.
  m_pictures.Complete(*m_title, {discWidth, DiscHeight(m_title->GetFrameRatio() == e_Ratio16x9)});
  m_ui->lstChapters->scrollToTop();
  m_ui->lstChapters->clear();
  const double length = m_title->GetDuration().ToSeconds();
  QList<double> markers;
  for (const CRZChapterItem* chapter : m_title->GetChapters()) {
    auto* row = new VRZChapterItem;
    row->SetChapterItem(chapter);
    m_ui->lstChapters->addItem(row);
    // The slider takes fractions of the length: a chapter at 30 s in a title of 120 s is marked at
    // 0.25. A title without length would divide by zero and gets 0.
    markers.append(length > 0 ? chapter->GetStartPoint().ToSeconds() / length : 0);
  }
  m_ui->sldPlayer->InsertChapterMarkers(markers);
  m_ui->sldPlayer->update();
}

void VRZChapterSettingDlg::on_btnInsert_clicked() {
  const CBaseTime position = m_controls.GetPosition();
  const auto tooNear = [&](const CBaseTime& time) {
    return std::abs(time.ToMillisecond() - position.ToMillisecond()) < shortestChapterMs;
  };
  // The new chapter needs shortestChapterMs to the end of the title and to every other start,
  // before or after it. A position too near is ignored without a message. The count comes last, so
  // its warning appears only for a position that would otherwise do.
  if (tooNear(m_title->GetDuration()) ||
      std::ranges::any_of(m_title->GetChapters(), tooNear, &CRZChapterItem::GetStartPoint) ||
      !checkCount(m_title->GetChapterCount() + 1))
    return;
  auto* chapter = new CRZChapterItem;
  chapter->SetStartPoint(position);
  m_title->InsertChapterItem(chapter);
  showChapters();
  const CRZChapterItemList_t chapters = m_title->GetChapters();
  // The title decides where the chapter goes, so its row is found by pointer in the list read
  // back. Rows and chapters have the same order.
  m_ui->lstChapters->setCurrentRow(static_cast<int>(std::ranges::find(chapters, chapter) - chapters.begin()));
}

void VRZChapterSettingDlg::updateModeControls() {
  // Changing the mode toggles two buttons and calls this twice. It reads the state of all three,
  // so the order of the calls doesn't matter.
  const bool byLength = m_ui->rbtnInsertByDuration->isChecked(), evenly = m_ui->rbtnInsertEvenly->isChecked();
  m_ui->btnInsertbyFile->setVisible(m_ui->rbtnInsertbyFile->isChecked());
  m_ui->btnInsertByDuration->setVisible(byLength);
  m_ui->tEdtDuration->setEnabled(byLength);
  m_ui->btnInsertEvenly->setVisible(evenly);
  m_ui->spbChapterCount->setEnabled(evenly);
}

bool VRZChapterSettingDlg::confirmReplacing() {
  return ExecWarningMessageBox(
      this, tr("Will remove all existing chapters markers,continue?", "将会删除所有现有的章节标记，继续？"),
      QDialogButtonBox::Yes | QDialogButtonBox::No, QDialogButtonBox::Yes);
}

bool VRZChapterSettingDlg::checkInterval(const CBaseTime& interval) {
  const bool tooShort = interval < CRZTitleItem::shortestEvenChapter;
  // An interval equal to the duration is allowed: it is what one even chapter for the whole title
  // comes to.
  if (!tooShort && interval <= m_title->GetDuration()) return true;
  ExecWarningMessageBox(
      this, tooShort ? tr("The time interval between chapters must be longer than or equal to 1s",
                          "章节之间的时间间隔必须大于或等于1秒")
                     : tr("The time interval between chapters must be shorter than title duration",
                          "章节之间的时间间隔必须比标题持续时间短"));
  return false;
}

bool VRZChapterSettingDlg::checkCount(int chapters) {
  if (chapters <= AVBased::mostDiscChapters) return true;
  ExecWarningMessageBox(this, tr("A title of a DVD holds at most %1 chapters, and this would make %2.",
                                 "DVD 的一个标题最多包含 %1 个章节，而这样将产生 %2 个。")
                                  .arg(AVBased::mostDiscChapters)
                                  .arg(chapters));
  return false;
}

void VRZChapterSettingDlg::on_btnInsertbyFile_clicked() {
  // Both questions come before the change, so a refusal leaves the old chapters as they were.
  if (!confirmReplacing() || !checkCount(m_title->ChildCount())) return;
  m_title->DevideChapterBySource();
  showChapters();
}

void VRZChapterSettingDlg::on_btnInsertByDuration_clicked() {
  m_ui->tEdtDuration->interpretText();  // the button takes no focus from it
  const int seconds = QTime(0, 0).secsTo(m_ui->tEdtDuration->time());
  if (!confirmReplacing() || !checkInterval(seconds)) return;
  // What is left at the end may be too short for a chapter of its own.
  const int count = (m_title->GetDuration().ToMillisecond() - shortestChapterMs) / (seconds * 1000) + 1;
  if (!checkCount(count)) return;
  m_title->DevideChaptersByInterval(seconds);
  // The split can also start a chapter in the short rest. Without that last one, the chapter
  // before it runs to the end.
  if (CRZChapterItemList_t chapters = m_title->GetChapters(); std::ssize(chapters) > count) {
    chapters.pop_back();
    m_title->SetChapterList(chapters);
  }
  showChapters();
}

void VRZChapterSettingDlg::on_btnInsertEvenly_clicked() {
  const int count = m_ui->spbChapterCount->value();
  // The number is judged by the length it leads to: 90 s in three parts makes 30 s each.
  if (!confirmReplacing() || !checkInterval(m_title->GetDuration().ToSeconds() / count)) return;
  m_title->DevideChaptersEvenly(count);
  showChapters();
}

// ---- The end

void VRZChapterSettingDlg::accept() {
  // A title that is no longer in the project is passed over. The lists still belong to the copies,
  // so they are sent before QDialog::accept(), which leads to done() and clears them.
  for (const auto& copy : m_copies)
    if (CRZTitleItem* title = m_data->GetTitleItemByName(copy->Name()))
      emit signal_setTitleChapters(title, copy->GetChapters());
  QDialog::accept();
}

void VRZChapterSettingDlg::done(int result) {
  // Slots on accepted() and finished() run inside this call and can still use the copies. After
  // exec() returns they are gone.
  QDialog::done(result);
  clearData();
}

void VRZChapterSettingDlg::clearData() {
  // The preview points at one of the copies, so it lets go before they are destroyed. After this
  // m_title is null, and SetEditTitleItem has to run before anything else uses it.
  m_ui->frmContent->SetSourceItem(nullptr);
  m_ui->lstChapters->clear();
  m_title = nullptr;
  m_copies.clear();
}
