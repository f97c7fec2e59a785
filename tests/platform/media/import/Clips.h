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

// A film of the same pictures as phones write it that were held otherwise: how to turn them stands in the
// header. Releases of ffmpeg disagree on how they are asked for it.
inline std::string TurnedClip(const std::string& name, const std::string& film, int degrees) {
  const std::string path = MakeClip(name, "-i " + film + " -c copy");
  std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
  const std::string data{std::istreambuf_iterator(file), {}};
  const size_t header = data.find("tkhd", data.rfind("moov"));
  EXPECT_NE(header, data.npos) << path;
  const auto turn = [](int value) { return std::string{value < 0 ? '\xFF' : '\0', char(value), '\0', '\0'}; };
  const int across = degrees == 180 ? -1 : 0, down = degrees == 90 ? 1 : degrees == 270 ? -1 : 0;
  constexpr size_t fromMark = 44;
  file.seekp(static_cast<std::streamoff>(header + fromMark));
  file << turn(across) << turn(down) << turn(0) << turn(-down) << turn(across);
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
