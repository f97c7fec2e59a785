#pragma once

#include <map>
#include <string>

#include "platform/IAVManager.h"

// Media whose pictures and samples say where in their file they come from, so that tests of cuts can be
// exact.
struct FakeClip {
  int lengthMs = 10000;
  double fps = 25;        // 0: no picture
  unsigned rate = 48000;  // 0: no sound
  unsigned channels = 2;
  int picturesToMs = -1, soundFromMs = 0, soundToMs = -1;  // -1: to the end of the file
  double soundClock = 1;  // seconds by the time stamps that a second of samples takes
  int breaksAtMs = -1;    // reading fails there
};

// Knows the clips it was told about, real timeline files, and nothing else.
class CFakeManager final : public AVBased::IAVManager {
 public:
  std::map<std::string, FakeClip> clips;

  void Release() override {}
  AVBased::IAVImporter* CreateImporterByName(const char* name) override;
  AVBased::IAVImporter* CreateImporterByFile(const char* path) override;
  AVBased::IExporter* CreateExporter(const char*) override { return nullptr; }
  AVBased::IAVSource* CreateSource(const char* url, const char* importer, int* movie, int* video, int* audio,
                                   const AVBased::MovieInfo** info) override;
  AVBased::IVideoFilter* CreateVideoFilter(const char*) override { return nullptr; }
  AVBased::IAudioFilter* CreateAudioFilter(const char*) override { return nullptr; }
  void SetWorkerText(const char*) override {}
  bool SetProperty(const char*, const char*) override { return false; }
  bool GetProperty(const char*, char*, unsigned*) override { return false; }
  AVBased::IAccurateTrim* CreateAccurateTrim(const char*) override { return nullptr; }
  void* CreateComponent(const char*) override { return nullptr; }
  void NotifyJobEnded() override {}
};

// Where in its file a picture of a fake clip was, in ms.
int SourceTime(AVBased::IRawVideoFrame* frame);

// A sample of a fake clip is its number in the file, modulo this, plus 1. Silence is 0.
inline constexpr int fakeSampleCycle = 32000;
