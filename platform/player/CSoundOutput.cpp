#include "player/CSoundOutput.h"

#include <SDL.h>

#include <QCoreApplication>
#include <algorithm>
#include <future>
#include <mutex>

namespace {

constexpr int frameBytes = 4;
constexpr int deviceSamples = 1024;

// Started by whoever plays first, for all players until the program ends.
struct SDL {
  SDL() {
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // signals are the program's own business
    SDL_SetHint(SDL_HINT_AUDIO_DEVICE_APP_NAME, QCoreApplication::applicationName().toUtf8());
    started = SDL_InitSubSystem(SDL_INIT_AUDIO) == 0;
  }
  ~SDL() {
    closing = {};
    SDL_Quit();
  }
  bool started;
  std::mutex mutex;           // of opening and closing
  std::future<void> closing;  // of the last device; letting go of it waits
};

SDL& GetSDL() {
  static SDL sdl;
  return sdl;
}

}  // namespace

CSoundOutput::CSoundOutput() {
  SDL& sdl = GetSDL();
  const std::lock_guard lock(sdl.mutex);
  sdl.closing = {};  // some sound cards open only once
  if (!sdl.started) return;
  SDL_AudioSpec format{};
  format.freq = rate;
  format.format = AUDIO_S16SYS;
  format.channels = 2;
  format.samples = deviceSamples;
  device_ = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
}

// Closing sleeps for up to three blocks of sound, which would be added to the wait for whatever plays next.
CSoundOutput::~CSoundOutput() {
  if (device_) {
    SDL_PauseAudioDevice(device_, 1);
    SDL& sdl = GetSDL();
    const std::lock_guard lock(sdl.mutex);
    sdl.closing = std::async(std::launch::async, [device = device_] {
      SDL_CloseAudioDevice(device);
      SDL_TLSCleanup();
    });
  }
  SDL_TLSCleanup();
}

void CSoundOutput::Run() {
  if (device_) SDL_PauseAudioDevice(device_, 0);
  since_ = Clock::now();
  running_ = true;
}

void CSoundOutput::Hold() {
  left_ = GetLeft();
  if (device_) SDL_PauseAudioDevice(device_, 1);
  running_ = false;
}

void CSoundOutput::Clear() {
  if (device_) SDL_ClearQueuedAudio(device_);
  left_ = 0;
}

void CSoundOutput::Write(const int16_t* samples, int count) {
  if (device_) {
    SDL_QueueAudio(device_, samples, static_cast<unsigned>(count * frameBytes));
    return;
  }
  left_ = GetLeft() + count;
  since_ = Clock::now();
}

int64_t CSoundOutput::GetLeft() {
  if (device_) return SDL_GetQueuedAudioSize(device_) / frameBytes;
  if (!running_) return left_;
  const std::chrono::duration<double> gone = Clock::now() - since_;
  return std::max<int64_t>(left_ - static_cast<int64_t>(gone.count() * rate), 0);
}
