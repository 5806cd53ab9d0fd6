// World bands: the draw list of a frame, painted by several threads, each with its own rows of the picture.
#pragma once

#include <functional>
#include <vector>

#include "app/drawing/scene/world-pixels.h"

namespace zq::platform::job_pool {
class Pool;
}

namespace zq::app {

// What all bands of a frame share.
struct WorldFrameDraw {
  u8* pixels = nullptr;
  const u8* ground = nullptr;  // what the pixels begin as; null: they are ready to be drawn on
  i32 width = 0, height = 0;
  SceneRect scene;
  const present::world_renderer::PaletteBytes* palette = nullptr;
  f32 sprite_scale = 1;
  present::model::RgbBridge* bridge = nullptr;
  present::model::ModelDisplay* display = nullptr;
  const Sprite* shadow_sprite = nullptr;
  Rect32 clip;  // of debris
  i32 line_width = 1, palette_line_width = 1;
};

// What a band can't share with the others.
struct BandTools {
  present::model::ModelRenderer renderer;
  present::model::SupersampleScratch scratch;
  std::vector<FixedVector3> vertices;
};
struct WorldBands {
  std::vector<present::model::BridgeBand> bands;
  std::vector<BandTools> tools;
  u32 most_bands = 0;  // of any frame so far
};

// A renderer with these settings for each band; answers how many bands the work is best cut into.
u32 prepare_band_tools(const present::model::ModelRenderer& renderer, WorldBands& bands,
                       platform::job_pool::Pool* pool);

// Calls band(0) to band(count - 1), on several threads that have the display bound. When some fail the others go on,
// and then it throws std::runtime_error.
void run_scene_bands(platform::job_pool::Pool* pool, u32 count, present::model::ModelDisplay& display,
                     const std::function<void(u32)>& band);

// Throws std::runtime_error when a band failed; the others are then painted.
void draw_world_bands(const WorldDrawList& list, const WorldFrameDraw& frame,
                      const present::model::ModelRenderer& renderer, WorldBands& bands, platform::job_pool::Pool* pool);

}  // namespace zq::app
