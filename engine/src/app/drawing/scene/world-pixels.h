// World pixels: lines and sprites on a picture of full colours, cut to one thread's rows.
#pragma once

#include "app/drawing/scene/world-draw-list.h"

namespace zq::present::model {
struct ModelDisplay;
}

namespace zq::app {

struct SceneRect {
  i32 x = 0, y = 0, width = 0, height = 0;
};

struct WorldTarget {
  u8* pixels = nullptr;  // rows of `width` pixels, one behind the other
  i32 width = 0, height = 0;
  SceneRect scene;                 // nothing is drawn outside it
  i32 first_row = 0, end_row = 0;  // nor outside these

  // What may be drawn on; the last column and row are outside.
  Rect32 drawn() const;
};

void fill_world_square(const WorldTarget& target, const SquareDraw& square);
void draw_world_line(const WorldTarget& target, const LineDraw& line);

// A sprite at a scale: its own point lies on `at`. `alpha` goes from 0 to 64, which covers all.
struct SpritePlacement {
  const formats::gaf::RenderedFrame* frame = nullptr;
  present::world_renderer::ScreenPoint at;
  f32 scale = 1;
  i32 alpha = 64;

  Rect32 covered() const;  // the last column and row included
};
void draw_world_sprite(const WorldTarget& target, const SpritePlacement& sprite,
                       const present::world_renderer::PaletteBytes& palette);
// Mixes by the display's table; without one it draws nothing.
void draw_blended_sprite(const WorldTarget& target, const SpritePlacement& sprite,
                         const present::model::ModelDisplay& display, present::model::RgbBridge& bridge,
                         present::model::BridgeBand& band);

}  // namespace zq::app
