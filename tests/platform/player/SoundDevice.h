#pragma once

#include <unistd.h>

#include <array>
#include <fstream>
#include <thread>
#include <vector>

#include "platform/FrameHelpers.h"
#include "platform/media/import/Clips.h"

using Sound = std::vector<std::array<int16_t, 2>>;  // at 44.1 kHz

// What a disc gets of a timeline, from a time on in ms.
inline Sound ReadSound(const std::string& path, unsigned from) {
  using namespace AVBased;
  const Owned<IAVSource> source = OpenSource(path);
  const Owned<IAudioResampler> resampler(CreateAudioResampler(sfS16, 44100, 2, 0, 0, true, 0));
  Sound all;
  source->Seek(from);
  IRawAudioFrame* sound = nullptr;
  IRawVideoFrame* picture = nullptr;
  int soundMs = 0, pictureMs = 0;
  while (source->ReadFrame(&sound, &picture, nullptr, soundMs <= pictureMs ? dtAudio : dtVideo)) {
    if (picture) pictureMs = picture->GetTimeStamp() + static_cast<int>(picture->GetDuration());
    if (!sound) continue;
    soundMs = static_cast<int>(sound->GetTimeStamp() / audioTicksPerMs);
    unsigned bytes = 0;
    const auto* samples =
        reinterpret_cast<Sound::value_type*>(resampler->Process(sound)->GetBuffer(0, &bytes));
    all.insert(all.end(), samples, samples + bytes / sizeof *samples);
  }
  EXPECT_TRUE(source->Eof());
  return all;
}

// Records what the players of this process sound. Made before the first of them plays.
struct SoundDevice {
  SoundDevice() {
    ::setenv("SDL_AUDIODRIVER", "disk", 1);
    ::setenv("SDL_DISKAUDIOFILE", record.c_str(), 1);
  }
  ~SoundDevice() { std::filesystem::remove(record); }

  // How many of the samples were heard, each once and in order. While it waits for a busy machine the device
  // is silent.
  size_t Follow(const Sound& expected) const {
    size_t next = 0;
    for (int i = 0; i < 500 && next < expected.size(); ++i) {
      if (i > 0) std::this_thread::sleep_for(std::chrono::milliseconds(10));  // it closes on its own time
      next = 0;
      for (const auto& sample : GetHeard()) {
        if (next == expected.size()) break;
        if (sample == expected[next])
          ++next;
        else if (sample != Sound::value_type())
          break;
      }
    }
    return next;
  }

  Sound GetHeard() const {
    std::ifstream file(record, std::ios::binary);
    Sound heard(std::filesystem::file_size(record) / sizeof(Sound::value_type));
    file.read(reinterpret_cast<char*>(heard.data()),
              static_cast<std::streamsize>(heard.size() * sizeof heard[0]));
    return heard;
  }

  const std::string record = testing::TempDir() + "heard-" + std::to_string(::getpid());
};
