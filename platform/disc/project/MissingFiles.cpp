#include "disc/project/MissingFiles.h"

#include <filesystem>
#include <set>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "pattern/XmlElement.h"
#include "platform/ISimpleEditTimeLine.h"

namespace {

class CSearch {
 public:
  std::string In(const std::string& url) {
    const AVBased::CSourceURL source(url);
    // Only files have no protocol: the others, such as texts, hold their content themselves.
    const std::string& path = source.GetFilePath();
    if (!source.GetProtocol().empty() || path.empty() || !seen_.insert(path).second) return "";
    std::error_code ignored;
    if (!std::filesystem::exists(path, ignored)) return path;
    if (!path.ends_with(".qvl")) return "";
    // What can't be read here fails with its reason when it is played.
    return Guard(std::string(), [&] { return Below(XmlElement::Read(QString::fromStdString(path))); });
  }

 private:
  std::string Below(const XmlElement& element) {
    const bool isPath = element.Text("name").startsWith("EffectPropVFPath");
    std::string missing = In(element.Text(isPath ? "value" : "source").toStdString());
    const std::string sound = element.Text("replace_audio_source").toStdString();
    if (missing.empty() && AVBased::CSourceURL(sound).GetParam(AVBased::requiredSoundParam) == "1")
      missing = In(sound);
    for (const XmlElement& child : element.children) {
      if (!missing.empty()) break;
      missing = Below(child);
    }
    return missing;
  }

  std::set<std::string> seen_;
};

}  // namespace

std::string FindMissingFile(const std::string& timeline) { return CSearch().In(timeline); }
