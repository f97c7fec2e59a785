/*
 * Implements the whole of IAVManager with refusals, so that a test can derive from it and override
 * just the calls it needs. Each creator answers null and both property calls answer false.
 */
#pragma once

#include "platform/IAVManager.h"

// An AV manager that offers nothing, for tests that need one thing of it.
struct EmptyManager : AVBased::IAVManager {
  virtual ~EmptyManager() = default;
  // The object frees itself, so it has to be made with new and not be touched after this call.
  void Release() override { delete this; }
  AVBased::IAVImporter* CreateImporterByName(const char*) override { return nullptr; }
  AVBased::IAVImporter* CreateImporterByFile(const char*) override { return nullptr; }
  AVBased::IExporter* CreateExporter(const char*) override { return nullptr; }
  AVBased::IAVSource* CreateSource(const char*, const char*, int*, int*, int*,
                                   const AVBased::MovieInfo**) override {
    return nullptr;
  }
  AVBased::IVideoFilter* CreateVideoFilter(const char*) override { return nullptr; }
  AVBased::IAudioFilter* CreateAudioFilter(const char*) override { return nullptr; }
  void SetWorkerText(const char*) override {}
  bool SetProperty(const char*, const char*) override { return false; }
  // The comma sets the length to 0 before false is returned, so length must not be null.
  bool GetProperty(const char*, char*, unsigned* length) override { return *length = 0, false; }
  AVBased::IAccurateTrim* CreateAccurateTrim(const char*) override { return nullptr; }
  void* CreateComponent(const char*) override { return nullptr; }
  void NotifyJobEnded() override {}
};
