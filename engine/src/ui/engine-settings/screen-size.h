// The size that a player chooses for the game's window.
#pragma once

#include "base/numbers.h"

namespace zq::ui::engine_settings {

struct ScreenSize {
  u16 width = 0, height = 0;  // both 0: not chosen, or not known

  bool operator==(const ScreenSize&) const = default;
  explicit operator bool() const { return width || height; }
};

}  // namespace zq::ui::engine_settings
