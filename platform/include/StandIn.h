#pragma once

namespace AVBased {

// The URL of a film that lies over a timeline may name a picture or a timeline here, percent-encoded.
// A player shows its first picture instead of waiting for the film; whoever writes a film or a disc waits.
inline constexpr const char* standInParam = "stand_in";

}  // namespace AVBased
