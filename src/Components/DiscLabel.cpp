/*
 * Ties a validator to the field, which owns it: up to 32 letters, digits, underscores, spaces and
 * angle brackets, or nothing.
 */
#include "Components/DiscLabel.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>
#include <QToolButton>

#include "QtBased/widgets/ShowTip.h"

void SetUpDiscLabel(QLineEdit* field, QToolButton* tip) {
  static const QRegularExpression label("[A-Za-z_0-9 <>]{0,32}");
  field->setValidator(new QRegularExpressionValidator(label, field));
  QObject::connect(tip, &QToolButton::clicked, tip, [=] { ShowTipBelow(tip); });
}
