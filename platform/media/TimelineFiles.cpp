/*
 * Finds out whether a media URL leads to a certain file, directly or through timelines. In tests
 * the file of one URL and, for a timeline, hands its XML to Below, which calls In again for the
 * URLs it meets; the first match ends the search.
 */
#include "media/TimelineFiles.h"

#include <filesystem>
#include <set>

#include "KavroBased/service/Guard.h"
#include "avsrcutils/CSourceURL.h"
#include "media/Registry.h"
#include "pattern/XmlElement.h"
#include "platform/IAVManager.h"

namespace AVBased {

namespace {

class CSearch {
 public:
  explicit CSearch(const std::function<bool(const SNamedFile&)>& matches) : matches_(matches) {}

  std::string In(const std::string& url) {
    const CSourceURL source(url);
    const std::string& path = source.GetFilePath();
    // A path is looked at once only, which also ends the search in a timeline that contains
    // itself.
    if (path.empty() || !seen_.insert(path).second) return "";
    if (matches_({path, !source.GetProtocol().empty()})) return path;
    std::error_code ignored;
    if (!path.ends_with(".qvl") || !std::filesystem::exists(path, ignored)) return "";
    // What can't be read here fails with its reason when it is played.
    return Guard(std::string(), [&] { return Below(XmlElement::Read(QString::fromStdString(path))); });
  }

 private:
  std::string Below(const XmlElement& element) {
    // Elements of this kind keep their path in "value", others in "source".
    const bool isPath = element.Text("name").startsWith("EffectPropVFPath");
    std::string found = In(element.Text(isPath ? "value" : "source").toStdString());
    if (found.empty()) found = In(element.Text("replace_audio_source").toStdString());
    for (const XmlElement& child : element.children) {
      if (!found.empty()) break;
      found = Below(child);
    }
    return found;
  }

  // Only a reference, so a search must not outlive the caller's function.
  const std::function<bool(const SNamedFile&)>& matches_;
  std::set<std::string> seen_;
};

class CSourceFiles final : public ISourceFiles {
 public:
  bool Reads(const char* url, const char* path) override {
    const auto isIt = [&](const SNamedFile& file) {
      std::error_code missing;
      // Compares the files themselves, so a link or another spelling of the path matches too. With
      // the error code, a missing file gives false instead of a throw.
      return std::filesystem::equivalent(file.path, NotNull(path), missing);
    };
    return Guard(false, [&] { return !FindFileOf(NotNull(url), isIt).empty(); });
  }

  void Release() override { delete this; }
};

const Offer<void> offer("ISourceFiles",
                        [](IAVManager*) -> void* { return static_cast<ISourceFiles*>(new CSourceFiles); });

}  // namespace

std::string FindFileOf(const std::string& url, const std::function<bool(const SNamedFile&)>& matches) {
  return CSearch(matches).In(url);
}

}  // namespace AVBased
