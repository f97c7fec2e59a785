#pragma once

#include <string>
#include <vector>

#include "platform/IAVManager.h"

namespace AVBased {

// The importers that lie as *.zrk files in one folder. A plug-in stays loaded for the program's life.
class CPlugins {
 public:
  void Load(const std::string& folder, IAVManager* manager);  // one that can't be used is only logged
  IAVImporter* Create(const std::string& name, IAVManager* manager) const;  // null: none bears that name

 private:
  using CreateImporter = IAVImporter* (*)(IAVManager*);
  struct Plugin {
    std::string name;
    CreateImporter create;
  };
  std::vector<Plugin> plugins_;
};

}  // namespace AVBased
