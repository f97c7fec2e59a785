/*
 * Loads the whole file, queues it on the default device and leaves closing to a timer, since the
 * sound plays on after the return.
 */
#include "QtBased/windows/NotificationSound.h"

#include <SDL.h>

#include <QTimer>
#include <memory>

void PlayNotificationSound(const QString& path) {
  SDL_AudioSpec format;
  Uint8* samples = nullptr;
  Uint32 size = 0;
  if (!SDL_LoadWAV(path.toUtf8().constData(), &format, &samples, &size)) return;
  const std::unique_ptr<Uint8, decltype(&SDL_FreeWAV)> wave(samples, SDL_FreeWAV);

  if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return;
  const SDL_AudioDeviceID device = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
  if (device) {
    SDL_QueueAudio(device, samples, size);
    SDL_PauseAudioDevice(device, 0);
  }
  // At 44100 Hz, stereo, 16 bits, this is 176400 bytes a second: 88200 bytes last 500 ms, and the
  // device closes after 1000.
  const int bytesPerSecond = format.freq * format.channels * SDL_AUDIO_BITSIZE(format.format) / 8;
  const int length = int(1000 * qint64(size) / bytesPerSecond);
  QTimer::singleShot(length + 500, [device] {
    if (device) SDL_CloseAudioDevice(device);
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  });
}
