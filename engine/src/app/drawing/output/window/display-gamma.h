// The display's gamma: how bright the player wants everything that the game draws.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::present::world_renderer {
struct Surface;
}

namespace zq::app {

class Runtime;

struct DisplayGamma {
  f32 factor = 1;
  std::array<u8, 256> table{};  // what each channel becomes
  bool identity = true;
};

void set_display_gamma(Runtime&, f32 factor);  // 1 changes nothing
void apply_saved_gamma(Runtime&);
f32 gamma_factor_of_setting(i32 setting);  // as the options have it, 12 for 1

// The table's 256 bytes. Null when each channel stays as it is.
const u8* display_gamma_table(Runtime&);
// `step` bytes from one pixel to the next, of which the first three change.
void apply_gamma_rgb(Runtime&, u8* pixels, std::size_t count, std::size_t step);
present::world_renderer::Surface as_displayed(Runtime&, present::world_renderer::Surface picture);

}  // namespace zq::app
