/*
 * Computes a SHA-1 over a disc project in which the name of a file of the program's own is
 * replaced by the hash of that file, worked out the same way down the chain.
 */
#include "ProjectMgr/DiscFingerprint.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

#include "platform/StandIn.h"

namespace {

class CFingerprints {
 public:
  explicit CFingerprints(const QString& folder) : m_folder(folder) {}

  // A file that can't be opened counts as empty. A name enters m_known only once its hash is
  // ready, so files mustn't name each other in a circle.
  QByteArray Of(const QString& name) {
    if (const auto known = m_known.constFind(name); known != m_known.constEnd()) return *known;
    QFile file(m_folder + "/" + name);
    QByteArray content = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    if (!name.endsWith(".png")) content = WithoutNames(QString::fromUtf8(content));
    return m_known[name] = QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
  }

 private:
  // The project names timelines, and these name others and pictures: what is in a file takes the place of its
  // name. Stand-ins are for the preview alone.
  QByteArray WithoutNames(const QString& text) {
    static const QRegularExpression named(
        QString("%1=[^\"&]*|(tmpf[0-9a-f]+-[0-9a-f]{16}\\.\\w+)").arg(AVBased::standInParam));
    QByteArray rest;
    qsizetype end = 0;
    for (const QRegularExpressionMatch& match : named.globalMatch(text)) {
      rest += QStringView(text).mid(end, match.capturedStart() - end).toUtf8();
      if (match.hasCaptured(1)) rest += Of(match.captured(1));
      end = match.capturedEnd();
    }
    return rest + QStringView(text).mid(end).toUtf8();
  }

  const QString m_folder;
  QHash<QString, QByteArray> m_known;
};

}  // namespace

QByteArray DiscFingerprint(const QString& projectFile) {
  const QFileInfo project(projectFile);
  return CFingerprints(project.path()).Of(project.fileName());
}
