#pragma once

struct IProfile;

// The kind of disc that an encoding profile makes.
struct DiscStandard {
  explicit DiscStandard(IProfile* profile);  // throws when the profile makes no DVD

  const char* Name() const { return isPal ? "pal" : "ntsc"; }  // as dvdauthor and spumux call it
  const char* Aspect() const { return isWide ? "16:9" : "4:3"; }

  static constexpr int width = 720;
  int height = 576;
  double rate = 25;
  bool isPal = true, isWide = false;
};
