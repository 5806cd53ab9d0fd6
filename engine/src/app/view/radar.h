// The radar picture of the side column: what it shows, and the way from it to the map.
#pragma once

#include <optional>
#include <vector>

#include "formats/gaf.h"
#include "present/world/viewport.h"
#include "sim/match-runtime/legacy-records.h"
#include "ui/display-layout/match-layout.h"
#include "ui/hud/side-layout.h"

namespace zq::app {

class Runtime;

struct RadarState {
  const World* world = nullptr;  // of the match that it was made for
  ui::hud::HudRect place;        // in the picture of column and bars
  present::world_renderer::Surface map, shown;
  i32 tick = -1;  // at which `shown` was drawn

  struct Dot {
    u16 unit = 0;
    i32 x = 0, y = 0;
  };
  std::vector<Dot> dots;

  std::vector<formats::gaf::RenderedFrame> marks, missile_marks;  // by the colours of players
  std::vector<formats::gaf::RenderedFrame> highlight;             // one, or none
  ui::display_layout::Rect canvas;                                // where it lies in the window
};

void draw_match_radar(Runtime&);  // into the picture of column and bars

bool radar_contains(Runtime&, f32 x, f32 y);
bool radar_viewport_contains(Runtime&, f32 x, f32 y);  // the part that the battlefield shows
std::optional<FixedVec3> radar_world_point(Runtime&, f32 x, f32 y);
u16 pick_radar_unit(Runtime&, f32 x, f32 y);  // 0: none
void center_camera_on_radar_point(Runtime&, f32 x, f32 y);
bool pan_camera_from_radar(Runtime&, f32 x, f32 y);  // false outside the picture

}  // namespace zq::app
