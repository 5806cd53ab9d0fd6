// What the screens of a match keep beside the world. The simulation reads none of it.
#pragma once

#include "base/numbers.h"

namespace zq {

struct WorldView {
  u16 display_flags = 0, sound_flags = 0, match_flags = 0, menu_flags = 0;
  u16 paused = 0;  // bit 0
};

}  // namespace zq
