#pragma once

#include "platform/IAVImporter.h"

namespace KavroBased {
struct IMessageHandler;
}

namespace AVBased {

struct IAccurateTrim;
struct IAudioFilter;
struct IExporter;
struct IVideoFilter;

inline constexpr const char* optFFmpegVersion = "FFmpegVersion";
inline constexpr const char* optNameTiVoMediaAccessKey = "TiVoMediaAccessKey";  // write-only, never traced

struct ISourceFiles {  // the component "ISourceFiles"
  // Whether playing that media URL reads the file, under whatever name: also as a timeline's clip or sound.
  virtual bool Reads(const char* url, const char* path) = 0;
  virtual void Release() = 0;

 protected:
  ~ISourceFiles() = default;
};

// The door to all media work. Its factory operations may be called from any thread, also while another
// source of it is being read; each object made here is then used by one thread at a time.
// Null means that the last exception tells why; whoever made an object ends it.
struct IAVManager {
  virtual void Release() = 0;
  // Importers: "FFImporter" films and sound, "ImageImporter" pictures, "SimpleHTMLTextImporter" texts,
  // "Tesselin" timelines, and what other plug-ins (*.zrk in the manager's folder) call themselves.
  virtual IAVImporter* CreateImporterByName(const char* name) = 0;
  virtual IAVImporter* CreateImporterByFile(const char* path) = 0;  // comes back open
  virtual IExporter* CreateExporter(const char* name) = 0;          // "FFExporter"
  // A text that names an existing file is a path, whatever it holds; otherwise protocol://path?key=value&…
  // importer may be null or empty: then the protocol decides, else the path. Every out pointer may be null.
  // The movie description lives as long as the source.
  virtual IAVSource* CreateSource(const char* url, const char* importer, int* movie, int* video, int* audio,
                                  const MovieInfo** info) = 0;
  virtual IVideoFilter* CreateVideoFilter(const char* name) = 0;
  virtual IAudioFilter* CreateAudioFilter(const char* name) = 0;
  virtual void SetWorkerText(const char* text) = 0;  // "name=value;name=value", from a worker's command line
  virtual bool SetProperty(const char* name, const char* value) = 0;
  // length: in the buffer's size, out the text's length, 0 when unset. A null buffer only asks for the
  // length.
  virtual bool GetProperty(const char* name, char* buffer, unsigned* length) = 0;
  virtual IAccurateTrim* CreateAccurateTrim(const char* path) = 0;
  virtual void* CreateComponent(const char* name) = 0;  // "IDVDCreator", "ISourceFiles"
  virtual void NotifyJobEnded() = 0;

 protected:
  ~IAVManager() = default;
};

}  // namespace AVBased

// folder: where programs and plug-ins lie. Call it on the main thread: it makes an offscreen
// QGuiApplication when there is none, which texts need. The handler may be null.
extern "C" __attribute__((visibility("default"))) AVBased::IAVManager* CreateAVManager(
    const char* folder, KavroBased::IMessageHandler* handler);
