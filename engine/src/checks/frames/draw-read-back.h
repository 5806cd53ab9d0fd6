// Draw read-back: all of a match that drawing it may touch, so that two ways to draw can be shown to leave the same.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct DrawReadBack {
  std::vector<u8> game_block;
  std::vector<u16> on_screen;
  u64 piece_transforms = 0, world_digest = 0;
};

DrawReadBack match_draw_read_back(Runtime&);
std::optional<std::string_view> draw_read_back_difference(const DrawReadBack& a, const DrawReadBack& b);  // the first

}  // namespace zq::app
