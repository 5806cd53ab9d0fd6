/*
 * Keeps a picture of the visible ground and redraws it only when its size, the camera or the scale
 * changes. Ground drawn below natural size is averaged where possible; otherwise a scaled fill
 * supplies the colours. At a scale of exactly 1 a second picture holds palette indices for the
 * same pixels. Both live in the match pictures' terrain, together with the camera and scale they
 * were drawn for.
 */
#include "app/drawing/scene/terrain-picture.h"

#include <algorithm>
#include <stdexcept>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/output/filtered-terrain.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/view/camera/world-scaling.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/maps/selected-map.h"

namespace zq::app {

namespace {

// From afar the ground is the mean of its pixels, not every second or third of them. False when it can't be.
bool filter_ground(Runtime& runtime, const formats::tnt::Map& map, MapPoint camera, const WorldScaling& scaling) {
  // Slightly under 1, so that rounding in the scale doesn't start the filter: 0.99995 counts as
  // natural size, 0.5 is averaged. The negated test also turns away a scale that is not a number.
  constexpr f32 natural_size = 0.9999f;
  if (!(scaling.draw_scale > 0) || scaling.draw_scale >= natural_size) return false;
  const MapSize shown = shown_map_size(runtime);
  const TerrainWindow window{static_cast<u32>(camera.x),
                             static_cast<u32>(camera.y),
                             static_cast<u32>(shown.width),
                             static_cast<u32>(shown.height),
                             scaling.scene_width,
                             scaling.scene_height,
                             scaling.draw_scale};
  TerrainPicture& terrain = match_pictures(runtime).terrain;
  // The time runs until the function returns, so it covers the filter itself. A run is counted
  // even when the filter then reports false.
  const ProfileSpan timed{terrain.box_filter_ns};
  ++terrain.box_filter_runs;
  return box_filter_terrain(map, match_models(runtime).palette_bytes, window, terrain.surface.pixels,
                            draw_pool(runtime));
}

void draw_ground(Runtime& runtime, const formats::tnt::Map& map, MapPoint camera, const WorldScaling& scaling) {
  // When the filter declines or fails, the fill below writes the same surface, so a false result
  // costs time but not the picture.
  if (filter_ground(runtime, map, camera, scaling)) return;
  auto& surface = match_pictures(runtime).terrain.surface;
  const MapSize shown = shown_map_size(runtime);
  const auto failure = present::world_renderer::fill_scaled_viewport(
      map, match_models(runtime).palette_bytes, static_cast<u32>(camera.x), static_cast<u32>(camera.y),
      static_cast<u32>(shown.width), static_cast<u32>(shown.height),
      {surface.pixels.data(), surface.width, surface.width, surface.height}, scaling.draw_scale, draw_pool(runtime));
  if (failure) throw std::runtime_error("cannot render match terrain: " + failure->message);
}

// Units are drawn in the palette's colours, which the ground has too, unless it is filtered.
void index_ground(Runtime& runtime, const formats::tnt::Map& map, MapPoint camera, f32 scale) {
  TerrainPicture& terrain = match_pictures(runtime).terrain;
  const auto& palette = match_models(runtime).palette;
  const auto* black = std::ranges::find_if(
      palette, [](const PaletteEntry& entry) { return !entry.red && !entry.green && !entry.blue; });
  // Emptied before any early return, so indices of an earlier view can't be taken for this one.
  // Empty means that this ground has colours only.
  terrain.indices.clear();
  // Stricter than the filter's limit: at 0.99995 the ground is not averaged, yet it gets no
  // indices either. A palette without pure black gets none at any scale.
  if (scale != 1 || black == palette.end()) return;
  const MapSize shown = shown_map_size(runtime);
  const u32 width = terrain.surface.width, height = terrain.surface.height;
  terrain.indices.resize(std::size_t{width} * height);
  if (!present::world_renderer::fill_viewport_indices(
          map, present::model::first_indices(palette), static_cast<u8>(black - palette.begin()),
          {static_cast<u32>(camera.x), static_cast<u32>(camera.y), width, height}, static_cast<u32>(shown.width),
          static_cast<u32>(shown.height), terrain.indices.data(), draw_pool(runtime))) {
    // A failure here doesn't throw, unlike one in draw_ground: the colour picture is already
    // complete, and half-written indices are discarded.
    terrain.indices.clear();
  }
}

}  // namespace

void refresh_terrain_picture(Runtime& runtime, MapPoint camera, const WorldScaling& scaling) {
  const auto& map = selected_map(runtime).terrain;
  // Without a map the last picture stays untouched.
  if (!map) return;
  TerrainPicture& terrain = match_pictures(runtime).terrain;
  const u32 width = static_cast<u32>(scaling.scene_width), height = static_cast<u32>(scaling.scene_height);
  const bool sized = terrain.surface.width == width && terrain.surface.height == height;
  // Scales are compared exactly, which works because the stored one is a plain copy of an earlier
  // draw_scale. Map and palette take no part in the test.
  if (sized && terrain.x == camera.x && terrain.y == camera.y && terrain.scale == scaling.draw_scale) return;

  terrain.surface.width = width;
  terrain.surface.height = height;
  // Both ways of drawing write straight into these pixels, and index_ground takes its size from
  // the surface, so the sizes are set first. A scene of 640 by 480 takes 921,600 bytes.
  terrain.surface.pixels.resize(std::size_t{width} * height * 3);
  draw_ground(runtime, *map, camera, scaling);
  index_ground(runtime, *map, camera, scaling.draw_scale);
  terrain.x = camera.x;
  terrain.y = camera.y;
  terrain.scale = scaling.draw_scale;
}

}  // namespace zq::app
