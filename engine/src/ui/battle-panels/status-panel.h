// Status panel: a strip that slides up while the space key is held, with time, units and speed of the match.
#pragma once

#include <array>
#include <string>

#include "sim/match-runtime/legacy-records.h"
#include "ui/hud/unit-texts.h"

namespace zq::ui::hud {

inline constexpr i32 strip_height = 31;  // rows that it rises

struct StatusStrip {
  i32 offset = 0;     // of the strip: 0 while it's hidden, down to -`strip_height`
  u64 next_step = 0;  // milliseconds
};
void status_panel_step(StatusStrip& strip, u64 now, bool show);

std::array<std::string, 3> status_panel_texts(const World& world, Translate translate);

}  // namespace zq::ui::hud
