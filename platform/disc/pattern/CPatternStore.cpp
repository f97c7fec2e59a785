/*
 * Scans a folder into a fresh set of records and serves pointers into the newest set. SetFolder
 * reads the templates, sorts them and then lists their ids for GetList, while Load searches the
 * same records by folder name. Until the first scan the list is empty and there are no styles.
 */
#include "CPatternStore.h"

#include <QDir>
#include <algorithm>
#include <cstring>

#include "KavroBased/service/Guard.h"
#include "Records.h"

struct FolderScan {
  std::vector<std::unique_ptr<TemplateRecords>> templates;
  std::vector<SinglePatternID> entries;  // one a template
  PatternIDList list;
  std::unique_ptr<StyleRecords> styles;
};

void CPatternStore::SetFolder(const char* path) {
  // Menu pages, the chosen template and the settings hold on to records until the program ends, so no scan
  // is ever freed.
  static auto& everyScan = *new std::vector<std::unique_ptr<FolderScan>>;
  FolderScan& scan = *everyScan.emplace_back(std::make_unique<FolderScan>());
  scan_ = &scan;

  Guard([&] {
    const QDir folder(QString::fromUtf8(NotNull(path)));
    for (const QString& id : folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot)) {
      if (!folder.exists(id + "/template.xml")) continue;
      // A Guard of its own for each template keeps one bad folder from ending the whole scan.
      Guard([&] { scan.templates.push_back(ReadTemplate(folder.filePath(id))); });
    }
    // Compares bytes, so "Zoo" (0x5A) comes before "art" (0x61).
    std::sort(scan.templates.begin(), scan.templates.end(),
              [](const auto& a, const auto& b) { return std::strcmp(a->id.name, b->id.name) < 0; });
    for (const auto& records : scan.templates) scan.entries.push_back(records->id);
    // Taken after the last push_back, because a growing vector moves its entries and would leave
    // this pointer dangling.
    scan.list = {static_cast<unsigned>(scan.entries.size()), scan.entries.data()};

    // Comes last, so the list already stands if the styles are refused.
    if (folder.exists("buttons.xml")) scan.styles = ReadButtonStyles(folder.path());
  });
}

const PatternIDList* CPatternStore::GetList() {
  static const PatternIDList empty;
  return scan_ ? &scan_->list : &empty;
}

const DiscPattern::Buttons* CPatternStore::GetButtonStyles() {
  return scan_ && scan_->styles ? &scan_->styles->styles : nullptr;
}

const PatternInfo* CPatternStore::Load(const char* id) {
  return Guard<const PatternInfo*>(nullptr, [&] {
    NotNull(id);
    if (scan_)
      for (const auto& records : scan_->templates)
        if (!std::strcmp(records->id.id, id)) return static_cast<const PatternInfo*>(&records->info);
    Throw(e_BadParameter, std::string("There is no menu template ") + id);
  });
}
