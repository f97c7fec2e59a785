#pragma once

#include <array>
#include <vector>

#include "KavroBased/service/Exception.h"

// In pixels of the disc frame; may reach beyond it.
struct ButtonPlace {
  int left = 0, top = 0, right = 0, bottom = 0;
};

enum Arrow { aUp, aDown, aLeft, aRight };

// The buttons that the arrows of a remote control lead to from one button, by their place in the page's
// order, from 0. An arrow that leads nowhere leads to the button itself.
using ButtonLinks = std::array<int, 4>;

// An arrow leads to the nearest button ahead, where what lies in the same row or column is nearer than what
// lies aslant. However the buttons lie, also upon each other, each is reached from every other.
KAVRO_API std::vector<ButtonLinks> LinkButtons(const std::vector<ButtonPlace>& buttons);

// A player marks all that lies in the place of the chosen button, its last line included. Lines go in pairs:
// each button gets all those that it reaches into. Where one only touches another, which would light up in
// part with it, each gets half of what they share.
KAVRO_API std::vector<ButtonPlace> KeepApart(std::vector<ButtonPlace> buttons);

KAVRO_API bool AreAllReached(const std::vector<ButtonLinks>& links);  // from every button
