#pragma once

#include <map>
#include <string>
#include <string_view>

#include "KavroBased/service/Exception.h"

namespace AVBased {
struct IAVManager;
struct IAVImporter;
struct IExporter;
struct IVideoFilter;
struct IAudioFilter;

// What the AV manager makes by name. Each thing stands in a file of its own, which offers it in one line:
//
//   static const Offer<IVideoFilter> gray("gray", [](IAVManager*) -> IVideoFilter* { return new CGray; });
//
// The maker is called for every request, on the caller's thread, and may throw. The manager given outlives
// what is made. Components of CreateComponent are offered as Offer<void>.
template <class T>
class Offer {
 public:
  using Make = T* (*)(IAVManager* manager);

  Offer(const char* name, Make make) { All().emplace(name, make); }

  static bool Has(std::string_view name) { return All().contains(name); }

  static T* Create(const char* name, IAVManager* manager) {  // throws e_NotOffered for an unknown name
    const auto found = All().find(std::string_view(name ? name : ""));
    if (found == All().end()) Throw(e_NotOffered, std::string("There is no \"") + (name ? name : "") + "\"");
    return found->second(manager);
  }

 private:
  static std::map<std::string, Make, std::less<>>& All() {
    static std::map<std::string, Make, std::less<>> all;
    return all;
  }
};

}  // namespace AVBased
