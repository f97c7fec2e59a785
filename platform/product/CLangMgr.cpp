/*
 * Finds the languages that have a .qm file and switches the program's texts between them.
 * LoadLanguages has to come before SelectLanguage, which looks for the file in the folder
 * remembered there, installs the translator and then tells the registered items to fetch their
 * texts again.
 */
#include "product/CLangMgr.h"

#include <QCoreApplication>
#include <QDir>
#include <QLocale>
#include <QTranslator>
#include <algorithm>

namespace {

// Forms carry the Chinese text beside the English one, as the translator's comment.
class CTranslator final : public QTranslator {
 public:
  explicit CTranslator(bool chinese) : chinese_(chinese) {}

  // Without a loaded file the base class calls itself empty, and Qt then announces no change of
  // language.
  bool isEmpty() const override { return false; }

  QString translate(const char* context, const char* source, const char* comment, int n) const override {
    const QString text = QTranslator::translate(context, source, comment, n);
    if (!text.isEmpty() || !chinese_ || !comment) return text;
    const QString beside = QString::fromUtf8(comment);
    const auto isHan = [](QChar c) { return c.script() == QChar::Script_Han; };
    // The comment serves as text only if it has a Chinese character in it; other comments are
    // notes for translators.
    return std::any_of(beside.begin(), beside.end(), isHan) ? beside : text;
  }

 private:
  bool chinese_;
};

}  // namespace

CLangMgr::CLangMgr() = default;
CLangMgr::~CLangMgr() = default;

void CLangMgr::RegisterLangItem(IProductLangItem* item) {
  if (item) items_.push_back(item);
}

void CLangMgr::LoadLanguages(QString folder) {
  folder_ = folder;
  codes_.clear();
  // The codes are the file names without ".qm": "zh_CN.qm" gives "zh_CN".
  for (const QString& file : QDir(folder).entryList({"*.qm"}, QDir::Files, QDir::Name))
    codes_.append(file.chopped(3));
}

void CLangMgr::SelectLanguage(QString code) {
  auto translator = std::make_unique<CTranslator>(code.startsWith("zh"));
  // A language without a file is English, the texts' own; Chinese still has its comments.
  [[maybe_unused]] const bool loaded = translator->load(code + ".qm", folder_);
  // This deletes the former translator, which takes itself out of the application.
  translator_ = std::move(translator);
  QCoreApplication::installTranslator(translator_.get());
  for (IProductLangItem* item : items_) item->ReTranslate();
}

QString CLangMgr::GetProposedLanguage() { return QLocale::system().name(); }
