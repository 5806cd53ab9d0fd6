// Match pictures: what the processor draws of a match, each part at its own scale.
#pragma once

#include <optional>

#include "present/world/viewport.h"
#include "ui/hud/health-bars.h"

namespace zq {
struct World;
}

namespace zq::app {

class Runtime;

// The open page of the side column, in rows of the column's picture.
struct SidePageScale {
  i32 x = 0, y = 0;
  i32 content_rows = 0, shown_rows = 0;  // fewer are shown than there are where the window is low
};

// The ground as last drawn. It stays while neither the view nor its scale changes.
struct TerrainPicture {
  present::world_renderer::Surface surface;
  std::vector<u8> indices;  // of the surface's colours in the palette; empty when they aren't known
  i32 x = -1, y = -1;       // -1: draw it anew
  f32 scale = 0;
  u64 box_filter_runs = 0, box_filter_ns = 0;
};

// For which the side column has to have room, measured once for each match.
struct LongestPage {
  const World* world = nullptr;
  i32 rows = 480;
};

struct MatchPictures {
  present::world_renderer::Surface hud;          // column and bars; 640 x 480, or higher for a long page
  present::world_renderer::Surface battlefield;  // of the size that it has on the canvas
  present::world_renderer::Surface scene;        // the world, where it is drawn at another scale than that
  std::optional<f32> scene_scale;                // asked for by a check
  u64 generation = 0;                            // counts the drawings
  bool paint_on_battlefield = false;             // where texts and bars go now
  SidePageScale side_page;
  LongestPage longest_page;
  TerrainPicture terrain;
  std::vector<ui::hud::HealthBar> health_bars;  // on the battlefield's picture

  bool layered = false;  // the last drawing is meant for layers, not for one flat picture
};

MatchPictures& match_pictures(Runtime&);

}  // namespace zq::app
