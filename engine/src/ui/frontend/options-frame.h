// Options frame: in a match the pages of options open beside their tabs, behind a bar of light that sweeps by.
// Not called by the engine.
#pragma once

#include <array>

#include "ui/frontend/panel.h"

namespace zq::ui::frontend {

// Makes the tabs' panel wider, and gives it the place "PANEL" for a page if it has none.
void options_extend_panel_for_game(Panel& frame);
// The page's controls come into the middle of that place, as many as there is room for.
void options_merge_realtime_panel(Panel& frame, const Panel& page);

struct OptionsLightbar {
  i32 head = 0;    // the end that moves, from the left
  i32 target = 0;  // where the page turns around
  i32 band_bottom = 0, edge = 0;
  bool running = false;
  i32 fade = 0;  // rows by which the head stands higher than the edge
};

struct LightbarStep {
  struct Corner {
    i32 x = 0, y = 0;
    bool operator==(const Corner&) const = default;
  };
  bool visible = false;
  bool crossing = false, finished = false;  // with this step the head passes its target, or arrives
  std::array<Corner, 4> fixed, moving;
};

LightbarStep options_lightbar_step(OptionsLightbar& bar);  // once for each frame

}  // namespace zq::ui::frontend
