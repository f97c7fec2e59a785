/*
 * Plays a made-up film whose frames can be checked by content alone. Seek sets the place of
 * pictures and sound, and each ReadFrame then delivers one picture or one block of sound and moves
 * that place on. The public fields let a test shape the film, slow it down, make it fail or count
 * its reads; some are atomic, as a test may touch them while another thread reads. The frames
 * belong to the source and are used again at the next read of their kind.
 */
#pragma once

#include <gmock/gmock.h>

#include <atomic>
#include <chrono>
#include <string_view>
#include <thread>
#include <vector>

#include "avsrcutils/CRawAudioFrame.h"
#include "avsrcutils/CRawVideoFrame.h"
#include "frame/Errand.h"

// A film whose every picture and sample says where it belongs: a picture's brightness is its number modulo
// 250, a sample its place at 44.1 kHz modulo 32000.
class CCountingSource final : public AVBased::IAVSource, public AVBased::IAVSourcePropertySet {
 public:
  int duration = 2000, pictureMs = 40;  // ms
  bool withPictures = true, withSound = true;
  std::chrono::milliseconds decoding{0};  // of a picture
  std::atomic<int> picturesRead = 0, reads = 0;
  std::atomic<bool> gone = false;  // its file
  std::atomic<bool> far = false;   // from its last key picture: reading takes until it is given up

  static int16_t SampleAt(int64_t place) { return static_cast<int16_t>(place % 32000); }

  void* GetInterface(const char* name) override {
    // The cast is needed: the property set is the second base, and its address within the object
    // differs.
    return std::string_view(name) == "IAVSourceSetProperty" ? static_cast<IAVSourcePropertySet*>(this)
                                                            : nullptr;
  }
  int SetProperty(AVBased::T_AVSourcePropertyID id, int value) override {
    // Goes forward only and at most to the last picture: with the defaults 1000 leads to picture
    // 25, and 2000 or more to 49. The place of the sound stays.
    if (id == AVBased::spPassed) picture_ = std::max(picture_, std::min(value, duration - 1) / pictureMs);
    return 1;
  }
  int Seek(unsigned ms) override {
    const Use use(busy_);
    picture_ = static_cast<int>(ms) / pictureMs;
    // Kept so that a picture already under way is stamped with the seek time. Seeking to 1500
    // gives picture 37, which began at 1480, and sample 66150.
    first_ = static_cast<int>(ms);
    sample_ = int64_t{ms} * 441 / 10;
    ended_ = false;
    return 1;
  }
  int NextFrame() override { return 1; }
  int PreFrame() override { return 1; }
  int GetDuration() override { return duration; }
  int GetCurTime() override { return 0; }
  int Eof() override { return ended_; }
  void Free() override {}
  void HasAV(bool* video, bool* audio) override {
    *video = withPictures;
    *audio = withSound;
  }

  int ReadFrame(AVBased::IRawAudioFrame** audio, AVBased::IRawVideoFrame** video, int*,
                AVBased::DesireType want) override {
    const Use use(busy_);
    ++reads;
    *audio = nullptr;
    *video = nullptr;
    // Eof stays false here, so a caller can tell a lost file from the end of the film.
    if (gone) return 0;
    // Waits about 20 s unless the errand is given up; after that the frame is delivered all the
    // same.
    for (int ms = 0; far && ms < 20000; ++ms) {
      if (AVBased::CErrand::IsGivenUp()) far = false;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // Pictures come first unless sound is wanted and some is left. When the wanted kind has run
    // out, the other is delivered, and the end is reached only when both have.
    const bool picture = withPictures && picture_ * pictureMs < duration;
    const bool sound = withSound && sample_ < int64_t{duration} * 441 / 10;
    if (picture && (want != AVBased::dtAudio || !sound))
      *video = ReadPicture();
    else if (sound)
      *audio = ReadSound();
    else
      ended_ = true;
    return !ended_;
  }

 private:
  // Sources are for one thread at a time.
  struct Use {
    // exchange returns the former value: true means that another call is still running. The
    // destructor frees the flag on each way out.
    explicit Use(std::atomic<bool>& flag) : busy(flag) { EXPECT_FALSE(busy.exchange(true)); }
    ~Use() { busy = false; }
    std::atomic<bool>& busy;
  };

  AVBased::IRawVideoFrame* ReadPicture() {
    ++picturesRead;
    std::this_thread::sleep_for(decoding);
    const int start = std::max(picture_ * pictureMs, first_);
    frame_.reset(AVBased::CRawVideoFrame::Allocate(AVBased::pfYUV420P, 16, 16));
    // Only the first plane, the brightness, is filled. Modulo 250 keeps the number within a byte.
    std::fill_n(frame_->GetBuffer(0).data, frame_->GetBuffer(0).stride * 16,
                static_cast<uint8_t>(picture_ % 250));
    ++picture_;
    frame_->SetTimeStamp(start);
    // picture_ has already moved on, so its time is the end of this picture: after a seek to 1500
    // that is 1520 - 1500 = 20 ms.
    frame_->SetDuration(static_cast<unsigned>(picture_ * pictureMs - start));
    return frame_.get();
  }

  AVBased::IRawAudioFrame* ReadSound() {
    const int64_t end = int64_t{duration} * 441 / 10;
    // The last block is shorter: 2000 ms are 88200 samples, so 200 remain after 88 full blocks.
    const auto count = static_cast<size_t>(std::min<int64_t>(1000, end - sample_));
    samples_.resize(count * 2);
    for (size_t i = 0; i < count; ++i) samples_[i * 2] = samples_[i * 2 + 1] = SampleAt(sample_ + int64_t(i));
    // Stamps count ten million to the second: sample 44100 gives 10000000.
    sound_.SetTimeStamp(sample_ * 100000 / 441);
    *sound_.GetBuffer(0) = {reinterpret_cast<uint8_t*>(samples_.data()), static_cast<unsigned>(count * 4)};
    sample_ += int64_t(count);
    return &sound_;
  }

  std::atomic<bool> busy_ = false;
  int picture_ = 0, first_ = 0;
  int64_t sample_ = 0;
  bool ended_ = false;
  Owned<AVBased::CRawVideoFrame> frame_;
  AVBased::CRawAudioFrame sound_{AVBased::sfS16, true, true, 44100, 2, 0, false};
  std::vector<int16_t> samples_;
};
