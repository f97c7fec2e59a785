#include "player/CSoundOutput.h"

#include <SDL.h>

#include <QCoreApplication>
#include <algorithm>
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
  ~SDL() { SDL_Quit(); }
  bool started;
};

}  // namespace

CSoundOutput::CSoundOutput() {
  static std::mutex opening;
  const std::lock_guard lock(opening);
  static const SDL sdl;
  if (!sdl.started) return;
  SDL_AudioSpec format{};
  format.freq = rate;
  format.format = AUDIO_S16SYS;
  format.channels = 2;
  format.samples = deviceSamples;
  device_ = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
}

CSoundOutput::~CSoundOutput() {
  if (device_) SDL_CloseAudioDevice(device_);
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
