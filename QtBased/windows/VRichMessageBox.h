#pragma once

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QMessageBox>
#include <QTextBrowser>

#include "QtBased/windows/VBaseDialog.h"

// The program's message box. It grows with its text, and can be shown again with other parts and buttons.
// Without a title of its own it bears that of the window behind it.
class VRichMessageBox : public VBaseDialog {
  Q_OBJECT
  Q_PROPERTY(QString notificationSound MEMBER sound_)
  Q_PROPERTY(QColor linkColor MEMBER linkColor_)

 public:
  enum ControlElement { e_Caption = 1, e_RichText = 2, e_CheckBox = 4 };
  Q_DECLARE_FLAGS(ControlElements, ControlElement)

  explicit VRichMessageBox(QWidget* parent = nullptr,
                           QDialogButtonBox::StandardButtons buttons = QDialogButtonBox::Ok,
                           QMessageBox::Icon icon = QMessageBox::Information,
                           ControlElements elements = e_Caption);

  void setControlElements(ControlElements elements);  // shows exactly these
  void setIcon(QMessageBox::Icon icon);
  void SetStandardButtons(QDialogButtonBox::StandardButtons buttons);
  void SetDefaultButton(QDialogButtonBox::StandardButton button);  // nothing when the box hasn't got it
  void SetCaption(QString text);                                   // plain text
  void SetRichText(QString html);  // escape what comes from outside; links open outside the program
  void SetMsgBoxWidth(int width);
  void SetMsgBoxHeight(int height);

  QPushButton* button(QDialogButtonBox::StandardButton which) const { return buttons_->button(which); }
  QCheckBox* checkBox() const { return checkBox_; }  // "Do not show this message again."
  bool wasAnswered() const { return answered_; }     // a button closed it, not Escape or the cross

 public slots:
  // Plays the notification sound and runs modally: 1 for OK, Yes and the like, 0 for No, Cancel and closing.
  int exec() override;

 protected:
  bool event(QEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;

 private:
  void fit();
  QPushButton* defaultButton() const;

  QLabel *icon_, *caption_;
  QTextBrowser* richText_;
  QCheckBox* checkBox_;
  QDialogButtonBox* buttons_;
  QString sound_;
  QColor linkColor_;
  int width_ = 0, height_ = 0;  // 0: as the text needs
  bool answered_ = false;
};

Q_DECLARE_OPERATORS_FOR_FLAGS(VRichMessageBox::ControlElements)
