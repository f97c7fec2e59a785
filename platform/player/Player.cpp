/*
 * Answers for a program without a player: both creators throw e_NotOffered within Guard, so
 * callers get null, and the surface functions can be called but do nothing.
 */
#include "KavroBased/service/Guard.h"
#include "platform/IPlayer.h"
#include "platform/IVideoDriver.h"

IPlayer* CreatePlayer() {
  return Guard<IPlayer*>(nullptr, []() -> IPlayer* { Throw(e_NotOffered, "The player is not built yet"); });
}

AVBased::IVideoDriver* CreateVideoDriver(const VideoDriverDesc*) {
  return Guard<AVBased::IVideoDriver*>(
      nullptr, []() -> AVBased::IVideoDriver* { Throw(e_NotOffered, "The player is not built yet"); });
}
void RegisterVideoSurface(QWidget*) {}
void UnregisterVideoSurface(QWidget*) {}
void PaintVideoSurface(QWidget*, QPainter&) {}
