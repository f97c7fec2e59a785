/*
 * Reads a source to its end, to an error or to a time limit and keeps what came out in a form that
 * tests can compare. Play turns each picture into a number through look and copies the first
 * channel of the sound, so no frame is needed afterwards. ExpectUnbroken and ExpectConstantRate
 * then check the time stamps of that record.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "KavroBased/service/Exception.h"
#include "platform/IAVSource.h"

// What came out of a timeline, and what must be true of all that comes out of one.
namespace played {

using namespace AVBased;

struct Picture {
  int at;      // on the timeline, ms
  int source;  // what look() said: of fake clips, where in its file it was, ms
  int end;
};

struct Sound {
  double at;  // on the timeline, ms
  unsigned rate, channels;
  std::vector<int16_t> samples;  // of the first channel
};

struct Played {
  std::vector<Picture> pictures;
  std::vector<Sound> sounds;
  // Stays false after an error and also when Play stops at untilMs.
  bool finished = false;
  std::string error;

  double GetSoundEnd() const {
    return sounds.empty() ? 0 : sounds.back().at + sounds.back().samples.size() * 1000.0 / sounds.back().rate;
  }
  std::vector<int16_t> GetSamples() const {
    // Blocks are joined whatever their rates or gaps, so an index gives a time only where the rate
    // is known and nothing is missing.
    std::vector<int16_t> all;
    for (const Sound& sound : sounds) all.insert(all.end(), sound.samples.begin(), sound.samples.end());
    return all;
  }
};

// Reads as an encoder does: whichever kind is behind.
inline Played Play(IAVSource* source, int (*look)(IRawVideoFrame* picture), int untilMs = 1 << 30) {
  Played played;
  DesireType want = dtEither;
  double pictureTime = 0, soundTime = 0;
  while (std::max(pictureTime, soundTime) < untilMs) {
    IRawAudioFrame* audio = nullptr;
    IRawVideoFrame* video = nullptr;
    int flags = 0;
    // Cleared before each read, so that the message kept below can't stem from an earlier one.
    GetKavroException()->Clear();
    if (!source->ReadFrame(&audio, &video, &flags, want)) {
      played.finished = source->Eof();
      played.error = GetKavroException()->GetExceptionMsg();
      break;
    }
    if (video) {
      pictureTime = video->GetTimeStamp();
      played.pictures.push_back({video->GetTimeStamp(), look(video),
                                 video->GetTimeStamp() + static_cast<int>(video->GetDuration())});
    }
    if (audio) {
      unsigned bytes = 0;
      const auto* samples = reinterpret_cast<const int16_t*>(audio->GetBuffer(0, &bytes));
      Sound sound{audio->GetTimeStamp() / 10000.0, audio->GetSampleRate(), audio->GetChannels(), {}};
      for (unsigned i = 0; i < audio->GetSamplesCount(); ++i)
        sound.samples.push_back(samples[i * audio->GetChannels()]);
      soundTime = sound.at;
      played.sounds.push_back(std::move(sound));
    }
    want = pictureTime > soundTime ? dtAudio : dtVideo;
  }
  return played;
}

inline void ExpectUnbroken(const Played& played, double toleranceMs = 0) {
  for (size_t i = 1; i < played.sounds.size(); ++i) {
    const Sound &before = played.sounds[i - 1], &sound = played.sounds[i];
    const double end = before.at + before.samples.size() * 1000.0 / before.rate;
    ASSERT_NEAR(sound.at, end, 1000.0 / before.rate + toleranceMs) << "after " << before.at << " ms";
  }
}

inline void ExpectConstantRate(const Played& played, double fps) {
  int end = 0;
  for (const Picture& picture : played.pictures) {
    ASSERT_EQ(picture.at, end);
    end = picture.end;
    // The end is rounded to a count of pictures and back, so fractions can't add up: at 29.97, 66
    // gives 1.98, then 2, then 66.7, cut to 66.
    ASSERT_EQ(end, static_cast<int>(std::llround(end * fps / 1000) * 1000 / fps));
  }
}

}  // namespace played
