/*
 * Stacks centred labels in the dialog's frame and fills them with text. The three whose words
 * depend on the language are kept as members, and ReTranslate() writes them at the end of the
 * constructor and again at each language change.
 */
#include "QtBased/windows/AboutDialog.h"

#include <QCoreApplication>
#include <QEvent>
#include <QVBoxLayout>

AboutDialog::AboutDialog(QWidget* parent, Qt::WindowFlags flags) : VFloatingDialog(parent, flags) {
  auto* layout = new QVBoxLayout(frame());
  const auto add = [&](const char* name) {
    auto* label = new QLabel;
    label->setObjectName(name);
    label->setAlignment(Qt::AlignCenter);
    label->setWordWrap(true);
    layout->addWidget(label, 0, Qt::AlignHCenter);
    return label;
  };
  add("lblLogo");
  add("lblProduct")->setText(QCoreApplication::applicationName());
  version_ = add("lblVersion");
  purpose_ = add("lblPurpose");
  licence_ = add("lblLicence");
  // Has to come after the three members are set, as it writes through them.
  ReTranslate();
}

void AboutDialog::ReTranslate() {
  version_->setText(tr("Version %1", "版本 %1").arg(QCoreApplication::applicationVersion()));
  purpose_->setText(tr("Your films and photos on a disc that plays in any set-top player.",
                       "把影片和照片制成任何影碟机都能播放的光盘。"));
  licence_->setText(
      tr("Free software under the GNU General Public License, version 3 or later. It comes with "
         "no warranty.",
         "自由软件，遵循 GNU 通用公共许可证第 3 版或更高版本。不提供任何担保。"));
}

bool AboutDialog::event(QEvent* event) {
  // The base gets the event as well, so its own handling still runs.
  if (event->type() == QEvent::LanguageChange) ReTranslate();
  return VFloatingDialog::event(event);
}

void AboutDialog::mousePressEvent(QMouseEvent*) { close(); }
