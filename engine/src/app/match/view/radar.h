// The radar picture of the side column: what it shows, and the way from it to the map.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "present/world/radar-picture.h"
#include "sim/match-runtime/legacy-records.h"
#include "ui/display-layout/match-layout.h"
#include "ui/hud/side-layout.h"

namespace zq::app {

class Runtime;

struct RadarState {
  const World* world = nullptr;  // of the match that it was made for
  present::world_renderer::RadarSurfaces surfaces;
  present::SurfaceBuffer square;    // the whole of it, as it is shown
  ui::hud::HudRect place;           // of the map's picture, in that of column and bars
  ui::display_layout::Rect canvas;  // the same in the window
  present::world_renderer::RadarSprites sprites;
  present::GafSprites effects;  // their file

  std::vector<u8> plain_picture;  // as the map has it, while a finer one stands in its place
  std::array<u8, 256> shades{};   // what becomes of colours out of sight

  std::vector<u16> explored;  // by cells of sight: all bits or none
  std::vector<i8> seen;
  std::vector<u8> known_before;  // explored by anyone whose view was shown
  i32 tick = 0;                  // up to which it has followed the match
  i32 sight_stamp = 0;           // of the watched player then: it changes once a second
  bool refresh_pending = false;

  std::vector<present::world_renderer::RadarHotUnit> dots;
  u32 dot_count = 0;
};

bool ensure_radar_surfaces(Runtime&);  // false: the match has no radar picture
void run_radar_ticks(Runtime&);        // catches up with the match
void blit_match_minimap(Runtime&);     // does both, and draws into the picture of column and bars

// After a change of whose view is shown, or of the rules of sight. `clear_explored` forgets what earlier views showed.
void reset_sight_presentation(Runtime&, bool clear_explored);
void enhance_radar_picture(Runtime&);  // after the megamap was switched on or off

bool radar_contains(Runtime&, f32 x, f32 y);
bool radar_viewport_contains(Runtime&, f32 x, f32 y);  // the part that the battlefield shows
std::optional<FixedVec3> radar_world_point(Runtime&, f32 x, f32 y);
u16 pick_radar_unit(Runtime&, f32 x, f32 y);  // 0: none
void center_camera_on_radar_point(Runtime&, f32 x, f32 y);
bool pan_camera_from_radar(Runtime&, f32 x, f32 y);  // false outside the picture

}  // namespace zq::app
