#include "Components/DiscLabel.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>
#include <QToolButton>
#include <QToolTip>

void SetUpDiscLabel(QLineEdit* field, QToolButton* tip) {
  static const QRegularExpression label("[A-Za-z_0-9 <>]{0,32}");
  field->setValidator(new QRegularExpressionValidator(label, field));
  // Below the button: a tip under the pointer hides at once.
  QObject::connect(tip, &QToolButton::clicked, tip, [=] {
    QToolTip::showText(tip->mapToGlobal(tip->rect().bottomLeft()), tip->toolTip(), tip);
  });
}
