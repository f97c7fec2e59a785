/*
 * Builds the messages about files that an import couldn't take and shows them in modal boxes.
 * ShowImportReport turns each list that isn't empty into text, joins the first two into one
 * message and gives the third a box of its own. The texts are HTML, so file names, addresses and
 * paths are escaped on their way in.
 */
#include "SourceDataWidget/ImportReport.h"

#include <QFileInfo>
#include <QUrl>

#include "QtBased/AppConfigure/AppConfigKeys.h"
#include "QtBased/AppConfigure/CAppFixedInfo.h"
#include "QtBased/AppConfigure/CAppVariableInfo.h"
#include "QtBased/windows/VRichMessageBox.h"
#include "SourceDataWidget/VRZSourcePageWidget.h"

namespace {

QString Link(const QString& address, const QString& text) {
  // Both values go into a single arg() call, which doesn't look for placeholders in what it has
  // just inserted: an address containing "%2" stays as it is.
  return QString("<a href=\"%1\">%2</a>").arg(address.toHtmlEscaped(), text.toHtmlEscaped());
}

QString Names(const QStringList& paths) {
  QStringList names;
  for (const QString& path : paths) names.append(QFileInfo(path).fileName().toHtmlEscaped());
  // The separator closes one quotation mark and opens the next; the outermost pair is in the
  // sentence around it. Two names come out as "a.mpg"  ,  "b.mpg".
  return names.join("\"  ,  \"");
}

// Who helps: empty when nobody can be written to.
QString MailLink() {
  const QString address = CAppFixedInfo::GetInstance()->GetInfoValue(FIXED_INFO_SUPPORT_EMAIL).toString();
  return address.isEmpty() ? QString() : Link("mailto:" + address, address);
}

QString UnreadableText(const QStringList& files) {
  QString text =
      VRZSourcePageWidget::tr("Sorry,this program can not import the following %1 files so far : %2\"%3\"%4",
                              "抱歉，本程序目前无法导入以下%1个文件：%2“%3”%4")
          .arg(QString::number(files.size()), "<br>", Names(files), "<br><br>");
  // Here arg() applies only to the added sentence, not to the whole text, so a file name
  // containing "%1" isn't altered.
  if (const QString mail = MailLink(); !mail.isEmpty())
    text += VRZSourcePageWidget::tr("Please contact %1 for help.Please provide the following log file.",
                                    "请联系%1获取帮助，并提供以下日志文件。")
                .arg(mail);
  const QString log = CAppVariableInfo::GetInstance()->GetAppLogPath();
  return text + VRZSourcePageWidget::tr("Log File %1.", "日志文件：%1")
                    .arg(Link(QUrl::fromLocalFile(log).toString(), log));
}

QString LockedText(const QStringList& files) {
  // %2 occurs twice, and the one line break passed for it fills both.
  const QString text =
      VRZSourcePageWidget::tr(
          "The following %1 file(s) are copy-protected or unsupported and cannot be copied/converted/burned "
          ":%2\"%3\".%2",
          "以下%1个文件受版权保护或不受支持，无法复制、转换或刻录：%2“%3”。%2")
          .arg(QString::number(files.size()), "<br>", Names(files));
  const QString mail = MailLink();
  if (mail.isEmpty())
    return text + VRZSourcePageWidget::tr(" Please import non-protected and supported files.",
                                          "请导入未受保护且受支持的文件。");
  return text +
         VRZSourcePageWidget::tr(" Please import non-protected and supported files or contact %1 for help.",
                                 "请导入未受保护且受支持的文件，或联系%1获取帮助。")
             .arg(mail);
}

}  // namespace

void ShowImportReport(QWidget* parent, const QStringList& failed, const QStringList& locked,
                      const QStringList& tivo) {
  QStringList texts;
  if (!failed.isEmpty()) texts.append(UnreadableText(failed));
  if (!locked.isEmpty()) texts.append(LockedText(locked));
  QStringList messages;
  if (!texts.isEmpty()) messages.append(texts.join("<br><br>"));
  // Only whether this list is empty matters; its files aren't named.
  if (!tivo.isEmpty())
    messages.append(VRZSourcePageWidget::tr(
        "Can not import TIVO files, invalid media access key. please visit preference dialog and enter the "
        "correct media access key.",
        "无法导入TIVO文件：媒体访问密钥无效。请在选项对话框中输入正确的媒体访问密钥。"));

  // exec() returns when the box is closed, so a second message appears only after the first. With
  // three empty lists the loop doesn't run.
  for (const QString& message : messages) {
    VRichMessageBox box(parent, QDialogButtonBox::Ok, QMessageBox::NoIcon, VRichMessageBox::e_RichText);
    box.setObjectName("importErrMessageBox");
    box.SetRichText(message);
    box.exec();
  }
}
