#pragma once

#include <gmock/gmock.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "KavroBased/service/Exception.h"
#include "platform/IAVManager.h"
#include "platform/Owned.h"

// A file that the ffmpeg program makes once for all tests of this run.
inline std::string MakeClip(const std::string& name, const std::string& arguments) {
  static const std::filesystem::path folder = [] {
    char pattern[] = "/tmp/discloom-clips-XXXXXX";
    return std::filesystem::path(mkdtemp(pattern));
  }();
  struct Cleanup {
    ~Cleanup() { std::filesystem::remove_all(folder); }
  };
  static const Cleanup cleanup;
  const std::string path = folder / name;
  if (std::filesystem::exists(path)) return path;
  const std::string command = "timeout 600 ffmpeg -v error -nostdin -y " + arguments + " '" + path + "'";
  EXPECT_EQ(std::system(command.c_str()), 0) << command;
  return path;
}

// Makes a film as it stands on a copy-protected disc of one that stands on a disc.
inline std::string Protect(const std::string& clear) {
  std::string data(std::filesystem::file_size(clear), '\0');
  std::ifstream(clear, std::ios::binary).read(data.data(), static_cast<std::streamsize>(data.size()));
  for (size_t sector = 0; sector + 2048 <= data.size(); sector += 2048) {
    const size_t packet = sector + 14 + (data[sector + 13] & 7);
    if (static_cast<uint8_t>(data[packet + 3]) == 0xE0) data[packet + 6] |= 0x10;
  }
  const std::string path = std::filesystem::path(clear).parent_path() / "protected.vob";
  std::ofstream(path, std::ios::binary) << data;
  return path;
}

inline AVBased::IAVManager* Manager() {
  static const Owned<AVBased::IAVManager> manager(CreateAVManager(PROGRAM_DIR, nullptr));
  return manager.get();
}

inline Owned<AVBased::IAVSource> OpenSource(const std::string& url, const AVBased::MovieInfo** info = nullptr,
                                            const char* importer = nullptr) {
  Owned<AVBased::IAVSource> source(
      Manager()->CreateSource(url.c_str(), importer, nullptr, nullptr, nullptr, info));
  EXPECT_TRUE(source) << url << ": " << GetKavroException()->GetExceptionMsg();
  return source;
}
