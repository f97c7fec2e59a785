#include "QtBased/windows/Skin.h"

#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QStyle>
#include <QWidget>

QString ReadSkin(const QString& folder, qreal pixelRatio) {
  const QString path = QDir::fromNativeSeparators(folder);
  QFile file(path + "/skin.css");
  if (!file.open(QIODevice::ReadOnly)) return {};
  QString css = QString::fromLatin1(file.readAll());
  css.replace("%skinpath%", path, Qt::CaseInsensitive);
  if (pixelRatio <= 1) return css;

  static const QRegularExpression picture("qproperty-\\w+:url\\(\"([^\"]+)(\\.[a-z]+)\"\\)");
  QString dense;
  qsizetype copied = 0;
  for (auto it = picture.globalMatch(css); it.hasNext();) {
    const auto match = it.next();
    if (!QFile::exists(match.captured(1) + "@2x" + match.captured(2))) continue;
    dense += css.mid(copied, match.capturedEnd(1) - copied) + "@2x";
    copied = match.capturedEnd(1);
  }
  return dense + css.mid(copied);
}

void Repolish(QWidget* widget) {
  widget->style()->unpolish(widget);
  widget->style()->polish(widget);
  widget->update();
}
