#pragma once

#include <cstdint>

namespace AVBased {

// What the frames of a photo offer besides, under this name. They all show the same, so what was made of one
// holds for the next, whose pixels nobody needs to ask for.
inline constexpr const char* stillPictureName = "IStillPicture";

struct IStillPicture {
  // The same for frames with the same pixels, and for no others in this process. 0 once the frame's pixels
  // were asked for: they may have been changed.
  virtual uint64_t GetStillID() = 0;

 protected:
  ~IStillPicture() = default;
};

}  // namespace AVBased
