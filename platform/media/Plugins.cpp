/*
 * Finds importer plug-ins in a folder and makes importers from them by name. Load opens each
 * library, makes one importer on trial to learn its name, and keeps the name with the maker
 * function; Create looks the name up and calls that function.
 */
#include "media/Plugins.h"

#include <dlfcn.h>

#include <algorithm>
#include <filesystem>

#include "KavroBased/service/Exception.h"
#include "platform/Owned.h"

namespace AVBased {

void CPlugins::Load(const std::string& folder, IAVManager* manager) {
  // Set and cleared at once, so a skipped plug-in leaves no pending error behind.
  const auto skip = [](const std::string& why) {
    GetKavroException()->SetException(e_FileOperation, why.c_str(), __LINE__, __FILE__);
    GetKavroException()->Clear();
  };
  std::error_code unreadable;
  std::vector<std::string> files;
  for (const auto& entry : std::filesystem::directory_iterator(folder.empty() ? "." : folder, unreadable))
    if (entry.path().extension() == ".zrk") files.push_back(std::filesystem::absolute(entry.path()));
  if (unreadable) return skip("Can't look for plug-ins in " + folder + ": " + unreadable.message());
  // Directories are listed in no fixed order. Sorted, the first path wins reliably when two
  // plug-ins bear the same name.
  std::sort(files.begin(), files.end());
  for (const std::string& file : files) {
    void* library = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    const auto create =
        library ? reinterpret_cast<CreateImporter>(dlsym(library, "CreateImporter")) : nullptr;
    if (!create) {
      skip(dlerror());
      continue;
    }
    // The trial importer is freed at the end of this pass, so its name is copied into the list.
    const Owned<IAVImporter> importer(create(manager));
    const ImporterInfo* info = importer ? importer->GetImporterInfo() : nullptr;
    if (info && info->name)
      plugins_.push_back({info->name, create});
    else
      skip(file + " names no importer");
  }
}

IAVImporter* CPlugins::Create(const std::string& name, IAVManager* manager) const {
  const auto found = std::find_if(plugins_.begin(), plugins_.end(),
                                  [&](const Plugin& plugin) { return plugin.name == name; });
  if (found == plugins_.end()) return nullptr;
  IAVImporter* importer = found->create(manager);
  if (!importer) ThrowPending("\"" + name + "\" made no importer");
  return importer;
}

}  // namespace AVBased
