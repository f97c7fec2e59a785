/*
 * Turns a skin's folder into a style sheet, and the QPalette rules in such a sheet into a palette.
 * On a dense screen ReadSkin() also passes each property's picture through PictureFor().
 */
#include "QtBased/windows/Skin.h"

#include <QDir>
#include <QFileInfo>
#include <QMetaEnum>
#include <QRegularExpression>
#include <QStyle>
#include <QWidget>

QString PictureFor(qreal pixelRatio, const QString& path) {
  const QFileInfo file(path);
  const QString dense = QString("%1/%2@2x.%3").arg(file.path(), file.completeBaseName(), file.suffix());
  return pixelRatio > 1 && QFile::exists(dense) ? dense : path;
}

QString ReadSkin(const QString& folder, qreal pixelRatio) {
  const QString path = QDir::fromNativeSeparators(folder);
  QFile file(path + "/skin.css");
  if (!file.open(QIODevice::ReadOnly)) return {};
  QString css = QString::fromLatin1(file.readAll());
  css.replace("%skinpath%", path, Qt::CaseInsensitive);
  if (pixelRatio <= 1) return css;

  static const QRegularExpression property("(?<=qproperty-)\\w+:url\\(\"([^\"]+)");
  // Matches one at a time, because a replacement may lengthen the text. The old end offset then
  // lies within the new path, so no later property is skipped.
  for (auto at = property.match(css); at.hasMatch(); at = property.match(css, at.capturedEnd(1)))
    css.replace(at.capturedStart(1), at.capturedLength(1), PictureFor(pixelRatio, at.captured(1)));
  return css;
}

QPalette ReadPalette(const QString& css) {
  static const QRegularExpression rule("QPalette(:disabled)? \\{([^}]*)"), colour("(\\w+):(#\\w+)");
  const QMetaEnum roles = QMetaEnum::fromType<QPalette::ColorRole>();
  QPalette palette;
  for (auto rules = rule.globalMatch(css); rules.hasNext();) {
    const auto found = rules.next();
    // A plain rule sets the disabled group too, so QPalette:disabled must follow it in the sheet
    // to have an effect.
    const auto group = found.hasCaptured(1) ? QPalette::Disabled : QPalette::All;
    for (auto colours = colour.globalMatch(found.captured(2)); colours.hasNext();) {
      const auto one = colours.next();
      const int role = roles.keyToValue(one.captured(1).toLatin1());
      // A name that is no colour role gives -1 and is passed over.
      if (role >= 0) palette.setColor(group, static_cast<QPalette::ColorRole>(role), one.captured(2));
    }
  }
  return palette;
}

void Repolish(QWidget* widget) {
  widget->style()->unpolish(widget);
  widget->style()->polish(widget);
  widget->update();
}
