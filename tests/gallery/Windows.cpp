/*
 * Puts pictures of six dialogs into a grid of three rows and two columns. Each dialog is set up as
 * a local of the constructor, shown just long enough for pictureOf to grab it, and gone when the
 * constructor ends. None is run with exec, so nothing waits for an answer and the buttons in the
 * pictures are dead.
 */
#include "gallery/Windows.h"

#include <QApplication>
#include <QGridLayout>
#include <QLabel>

#include "QtBased/windows/AboutDialog.h"
#include "QtBased/windows/VRichMessageBox.h"
#include "QtBased/windows/VWaitingBlockDlg.h"

namespace {

// show returns at once, unlike exec, and processEvents then lets the dialog handle its pending
// events before it is drawn. The label has no parent until the grid takes it.
QWidget* pictureOf(QDialog& dialog) {
  dialog.show();
  QApplication::processEvents();
  auto* picture = new QLabel;
  picture->setPixmap(dialog.grab());
  dialog.hide();
  return picture;
}

}  // namespace

Windows::Windows() {
  setWindowTitle("Windows");
  setAttribute(Qt::WA_StyledBackground);
  setStyleSheet("Windows { background:#16181B }");
  auto* grid = new QGridLayout(this);
  grid->setContentsMargins(32, 32, 32, 32);
  grid->setSpacing(24);

  using Box = VRichMessageBox;
  // The box is a child of this window although it lives on the stack. Its destructor takes it off
  // the list of children, so the window won't delete it again.
  Box question(this, QDialogButtonBox::Yes | QDialogButtonBox::No, QMessageBox::Warning,
               Box::e_Caption | Box::e_CheckBox);
  question.setWindowTitle(tr("Menu Templates", "菜单模板"));
  question.SetDefaultButton(QDialogButtonBox::No);
  question.SetCaption(
      tr("Change Menu Template, the custom menu item will be restored to default values, are you "
         "sure to continue?",
         "更换菜单模板会导致自定义菜单元件恢复至默认值，你确定要继续吗？"));
  grid->addWidget(pictureOf(question), 0, 0, Qt::AlignTop);

  // Takes rich text where the first box has a check box, and is the one box here that is given no
  // default button.
  Box failed(this, QDialogButtonBox::Ok, QMessageBox::Critical, Box::e_Caption | Box::e_RichText);
  failed.setWindowTitle(tr("Import", "导入"));
  failed.SetCaption(tr("These files could not be opened:", "无法打开以下文件："));
  failed.SetRichText(
      "<p>/home/marit/Videos/cabins.mp4</p><p>/home/marit/Videos/ferry.mov<br>"
      "<a href='mailto:help@example.org'>help@example.org</a></p>");
  grid->addWidget(pictureOf(failed), 0, 1, Qt::AlignTop);

  Box asked(this, QDialogButtonBox::Ok | QDialogButtonBox::Cancel, QMessageBox::Question, Box::e_Caption);
  asked.setWindowTitle(tr("Burn", "刻录"));
  asked.SetDefaultButton(QDialogButtonBox::Ok);
  asked.SetCaption(tr("Insert a blank disc.", "请插入空白光盘。"));
  grid->addWidget(pictureOf(asked), 1, 0, Qt::AlignTop);

  Box told(this, QDialogButtonBox::Ok, QMessageBox::Information, Box::e_Caption);
  told.setWindowTitle(tr("Burn", "刻录"));
  told.SetDefaultButton(QDialogButtonBox::Ok);
  told.SetCaption(tr("Your disc is ready.", "光盘已制作完成。"));
  grid->addWidget(pictureOf(told), 1, 1, Qt::AlignTop);

  // Gets its text in the constructor, so it needs no further setup before the picture.
  VWaitingBlockDlg waiting(this, tr("Looking at the disc ...", "正在检查光盘 ..."));
  grid->addWidget(pictureOf(waiting), 2, 0, Qt::AlignTop);
  AboutDialog about(this);
  grid->addWidget(pictureOf(about), 2, 1, Qt::AlignTop);
}
