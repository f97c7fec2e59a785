/*
 * Takes picture height, rate and shape from an encoding profile, and throws unless it has sound
 * and pictures 720 wide and 576 or 480 high.
 */
#include "disc/author/DiscStandard.h"

#include <string_view>

#include "KavroBased/service/Exception.h"
#include "platform/IProfile.h"

DiscStandard::DiscStandard(IProfile* profile) {
  IVideoParam* video = profile->GetVideoParam();
  if (!video || !profile->GetAudioParam() || video->GetWidth() != width ||
      (video->GetHeight() != 576 && video->GetHeight() != 480))
    Throw(e_BadParameter, "The encoding profile is not one for a DVD");
  height = video->GetHeight();
  isPal = height == 576;
  rate = isPal ? 25 : 30000 / 1001.0;
  // A profile without an aspect counts as 4:3.
  isWide = video->GetAspect() && std::string_view(video->GetAspect()) == "16:9";
}
