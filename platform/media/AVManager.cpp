extern "C" {
#include <libavutil/log.h>
}

#include <QGuiApplication>
#include <clocale>
#include <cstring>
#include <mutex>

#include "KavroBased/service/Guard.h"
#include "media/AccurateTrim.h"
#include "media/NestedSource.h"
#include "media/Plugins.h"
#include "media/Registry.h"
#include "media/import/Kinds.h"
#include "platform/IAVManager.h"

namespace AVBased {

namespace {

// Gives out importers, exporters, sources and filters by name, with the named properties they
// share. The makers work inside Guard, so an exception reaches the caller as null.
class CAVManager final : public IAVManager {
 public:
  explicit CAVManager(const char* folder) { plugins_.Load(folder ? folder : "", this); }

  void Release() override { delete this; }

  // Plug-ins are asked first, so one that bears the name of a built-in importer takes its place. A
  // null name counts as empty.
  IAVImporter* CreateImporterByName(const char* name) override {
    return Guard<IAVImporter*>(nullptr, [&] {
      if (IAVImporter* importer = plugins_.Create(name ? name : "", this)) return importer;
      return Offer<IAVImporter>::Create(name, this);
    });
  }

  IAVImporter* CreateImporterByFile(const char* path) override {
    return Guard<IAVImporter*>(nullptr, [&] {
      // Opening a timeline can lead back here for the files it names, so the level must be counted
      // before Open. The Check afterwards also fails this level when a deeper one overran and its
      // error was swallowed on the way.
      const CNesting nesting;
      Owned<IAVImporter> importer(CreateImporterByName(ImporterFor(NotNull(path))));
      if (!importer) ThrowPending("Can't create importer for the file");
      if (!importer->Open(path)) ThrowPending("Importer can't deal with this file");
      CNesting::Check();
      // Ownership passes to the caller only here; a throw further up frees the importer.
      return importer.release();
    });
  }

  IExporter* CreateExporter(const char* name) override { return Make<IExporter>(name); }

  IAVSource* CreateSource(const char* url, const char* importer, int* movie, int* video, int* audio,
                          const MovieInfo** info) override {
    return Guard<IAVSource*>(nullptr, [&] {
      const CNesting nesting;
      OpenedSource opened = OpenSourceFromURL(this, NotNull(url), importer ? importer : "");
      CNesting::Check();
      // The results are written only after the check, so a failed call leaves the caller's
      // variables alone. They must also be read before `opened` is moved away. The info stays
      // valid through the importer that the returned source keeps.
      if (movie) *movie = opened.movie->id;
      if (video) *video = opened.video;
      if (audio) *audio = opened.audio;
      if (info) *info = opened.movie;
      return MakeNestedSource(std::move(opened));
    });
  }

  IVideoFilter* CreateVideoFilter(const char* name) override { return Make<IVideoFilter>(name); }
  IAudioFilter* CreateAudioFilter(const char* name) override { return Make<IAudioFilter>(name); }
  void* CreateComponent(const char* name) override { return Make<void>(name); }

  IAccurateTrim* CreateAccurateTrim(const char* path) override {
    return Guard<IAccurateTrim*>(nullptr, [&] { return MakeAccurateTrim(this, NotNull(path)); });
  }

  // Takes pairs such as "a=1;b=2". A piece without an equals sign is skipped, and only the first
  // one splits, so "a=b=c" sets a to "b=c".
  void SetWorkerText(const char* text) override {
    const std::string_view all = text ? text : "";
    for (size_t begin = 0; begin < all.size();) {
      const size_t end = std::min(all.find(';', begin), all.size());
      const std::string pair(all.substr(begin, end - begin));
      if (const size_t equals = pair.find('='); equals != std::string::npos)
        SetProperty(pair.substr(0, equals).c_str(), pair.c_str() + equals + 1);
      begin = end + 1;
    }
  }

  bool SetProperty(const char* name, const char* value) override {
    return Guard(false, [&] {
      // Nothing here can decrypt with the key, so the secret is not kept.
      if (std::strcmp(NotNull(name), optNameTiVoMediaAccessKey) == 0) return true;
      std::lock_guard lock(mutex_);
      properties_[name] = value ? value : "";
      return true;
    });
  }

  // On entry `length` is the room in the buffer, on return the text's size without its final zero.
  // For "abc", a room of 8 receives four bytes with the zero; a room of 3 receives three bytes and
  // no zero, so the caller must compare the two. An unknown name gives an empty text and false.
  bool GetProperty(const char* name, char* buffer, unsigned* length) override {
    return Guard(false, [&] {
      std::lock_guard lock(mutex_);
      const auto found = properties_.find(std::string_view(NotNull(name)));
      const std::string& text = found == properties_.end() ? std::string() : found->second;
      // Must be read before the text's size overwrites it.
      const unsigned room = *NotNull(length);
      *length = static_cast<unsigned>(text.size());
      if (buffer) std::memcpy(buffer, text.c_str(), std::min<size_t>(room, text.size() + 1));
      return found != properties_.end();
    });
  }

  void NotifyJobEnded() override {}

 private:
  template <class T>
  T* Make(const char* name) {
    return Guard<T*>(nullptr, [&] { return Offer<T>::Create(name, this); });
  }

  CPlugins plugins_;
  std::mutex mutex_;  // of the properties
  std::map<std::string, std::string, std::less<>> properties_;
};

void NeedGuiApplication() {
  // Qt allows one application object per process, so one that the host program made is kept.
  if (QCoreApplication::instance()) return;
  // Qt keeps referring to the argument count and array, so they are static and outlive this call.
  // The offscreen platform needs no display.
  static char program[] = "media", option[] = "-platform", platform[] = "offscreen";
  static char* arguments[] = {program, option, platform, nullptr};
  static int count = 3;
  new QGuiApplication(count, arguments);  // for the program's life
  std::setlocale(LC_NUMERIC, "C");        // Qt took the user's, which would change how numbers are written
}

}  // namespace

}  // namespace AVBased

AVBased::IAVManager* CreateAVManager(const char* folder, KavroBased::IMessageHandler*) {
  return Guard<AVBased::IAVManager*>(nullptr, [&] {
    // Comes before the manager, whose constructor already runs plug-in code.
    AVBased::NeedGuiApplication();
    av_log_set_level(AV_LOG_FATAL);  // failures come back as return codes
    return new AVBased::CAVManager(folder);
  });
}
