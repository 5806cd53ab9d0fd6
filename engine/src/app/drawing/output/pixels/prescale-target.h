// Prescale target: a picture enlarged by a whole number on the graphics card, so that smoothing it keeps it crisp.
#pragma once

#include <limits>
#include <span>
#include <vector>

#include "app/drawing/output/pixels/tiled-texture.h"
#include "app/drawing/renderer/tiers/scale-filters.h"

namespace zq::app {

// How a picture is scaled. A factor above 1 goes with `prescaled`.
struct CardScale {
  render_policy::ScaleFilter filter = render_policy::ScaleFilter::nearest;
  u32 factor = 1;

  bool prescales() const { return filter == render_policy::ScaleFilter::prescaled && factor > 1; }
};

struct PrescaleTarget {
  static constexpr u64 never = std::numeric_limits<u64>::max();

  render_policy::TileGrid grid;
  std::vector<TextureHandle> tiles;
  u32 limit = 0;
  u64 generation = never;  // of the picture that the tiles hold, at `factor`
  u32 factor = 0;
  ScaledWorldCounts* counts = nullptr;

  // Keeps the tiles while size and limit stay. `restore` is the render target to go back to.
  void ensure(SDL_Renderer* renderer, SDL_Texture* restore, u32 width, u32 height, u32 texture_limit,
              ScaledWorldCounts& counted);
  void destroy();
  bool holds(u32 width, u32 height) const { return !tiles.empty() && grid.width >= width && grid.height >= height; }
};

// The largest whole enlargement up to `scale` that the target has room for.
CardScale accelerated_card_scale(render_policy::ScaleFilter filter, f64 scale, u32 width, u32 height,
                                 const PrescaleTarget& target);

struct SharpPart {
  SDL_FRect source{}, destination{};
};

// Where and by what a picture is drawn. All failures are AccelerationError, with target and clip as they were.
struct ScaledDrawing {
  SDL_Renderer* renderer = nullptr;
  SDL_Texture* restore = nullptr;
  CardScale scale;
  PrescaleTarget& target;
  ScaledWorldCounts& counts;
};
// Parts of one texture. The enlarged copy serves as long as `generation` stays.
void sharp_draw(const ScaledDrawing& drawing, SDL_Texture* source, u32 width, u32 height,
                std::span<const SharpPart> parts, u64 generation);

struct SceneSpan {
  u32 width = 0, height = 0;  // of the scene's texture
  u32 shown_width = 0, shown_height = 0;
};
void draw_scaled_world(const ScaledDrawing& drawing, TiledTexture& scene, const SceneSpan& span,
                       const SDL_FRect& destination, const SDL_Rect& clip);

// Prescaled pixels from `first` to before `end`, as runs of source pixels; at most three.
struct PrescaleRun {
  u32 first_source = 0, source_count = 0;
  u32 first_target = 0, target_length = 0;

  bool operator==(const PrescaleRun&) const = default;
};
std::vector<PrescaleRun> prescale_runs(u32 first, u32 end, u32 factor, u32 visible_first, u32 visible_end);

}  // namespace zq::app
