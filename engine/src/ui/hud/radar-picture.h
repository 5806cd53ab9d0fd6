// Radar picture: the whole map in a small square, and which parts of it a player knows.
#pragma once

#include <array>
#include <span>

#include "formats/tnt.h"
#include "present/world/viewport.h"
#include "ui/hud/side-layout.h"

namespace zq::ui::hud {

using present::world_renderer::Surface;

// Where a map of these proportions lies in a square.
HudRect radar_picture(i32 map_width, i32 map_height, i32 side);

// The map's own small picture where it is large enough, else its ground.
Surface radar_map_picture(const formats::tnt::Map& map, std::span<const u8> palette, i32 width, i32 height);

// A cell of sight is 32 by 32 map pixels.
struct RadarKnowledge {
  i32 columns = 0, rows = 0;
  std::span<const u16> mapped;  // bit k: player k has been there; empty: all is known
  std::span<const i8> seen;     // not 0: the player sees it now; empty: all is seen
  u32 player = 0;
};
// `shown` takes the size of `map`: dark where nobody has been, dim where the player doesn't look.
void draw_radar_knowledge(const Surface& map, const RadarKnowledge& knowledge, Surface& shown);

void draw_radar_ring(Surface& surface, i32 x, i32 y, i32 radius, const u8* colour);

}  // namespace zq::ui::hud
