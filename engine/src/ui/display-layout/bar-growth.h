// Bar growth: the two bars of a match grow with the texts of a player who wants large ones, as far as the window is
// wide.
#pragma once

#include "ui/display-layout/match-layout.h"

namespace zq::ui::display_layout {

// `kept_free` canvas pixels stay empty at their right end.
void grow_bars(MatchLayout& layout, i32 text_percent, i32 kept_free);
i32 bars_end(const MatchLayout& layout);     // where what they show ends
f64 panel_scale(const MatchLayout& layout);  // of what lies over the battlefield, and doesn't grow with them

}  // namespace zq::ui::display_layout
