// The view stops where the shown map ends, and what lies beyond that is black.
#include <algorithm>

#include "app/drawing/output/render.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "base/measures.h"
#include "checks/render-tiers/tier-cases.h"
#include "checks/render-tiers/tier-check.h"
#include "formats/tnt.h"

namespace zq::app {
namespace {

// Two lookups lead to a colour: the map pixel picks a tile number out of tile_map, and its place
// within the tile picks a palette index out of tile_pixels. With x = tile_side + 3 and y = 0 that
// is tile_map[1], then pixel 3 of that tile. Nothing is bounds-checked, so x and y must lie within
// the mosaic.
RgbColour map_colour(Runtime& runtime, const formats::tnt::Map& map, i32 x, i32 y) {
  const std::size_t tile =
      map.tile_map[static_cast<std::size_t>(y / tile_side * i64{map.tiles_across} + x / tile_side)];
  const auto within = static_cast<std::size_t>(y % tile_side * tile_side + x % tile_side);
  return palette_rgb(runtime, map.tile_pixels[tile * tile_side * tile_side + within]);
}

struct EndCounts {
  u64 wrong = 0, fill = 0;
};

// Looks at the last shown column and row, and at all behind them.
EndCounts count_end(Runtime& runtime, const formats::tnt::Map& map, const FramePicture& ground, MapPoint camera,
                    MapPoint last) {
  EndCounts counts;
  const u8* pixel = ground.pixels.data();
  for (i32 y = 0; y < static_cast<i32>(ground.height); ++y) {
    for (i32 x = 0; x < static_cast<i32>(ground.width); ++x, pixel += 3) {
      // Pixels before both the last column and the last row are passed over. The loop header moves
      // pixel on, so this continue keeps it in step with x.
      if (x < last.x && y < last.y) continue;
      const bool beyond = x > last.x || y > last.y;
      // The map is asked only for pixels on the last shown column or row. Those beyond may lie
      // outside the mosaic, and a value-initialised colour, black, stands for them.
      const RgbColour expected = beyond ? RgbColour{} : map_colour(runtime, map, camera.x + x, camera.y + y);
      counts.wrong += !std::equal(expected.begin(), expected.end(), pixel);
      counts.fill += (x > last.x) + (y > last.y);
    }
  }
  return counts;
}

}  // namespace

// At zoom 1 a pixel of the fill is a pixel of the map, which lets count_end add the camera to x
// and y without scaling.
void check_map_end(const TierCheck& check) {
  Runtime& runtime = check.runtime;
  check.set_accelerated(false);
  check.resize_window(1280, 960);
  check.set_zoom(1);
  const formats::tnt::Map& map = *selected_map(runtime).terrain;
  const MapSize shown = shown_map_size(runtime), visible = visible_map_size(runtime),
                mosaic{static_cast<i32>(map.tiles_across) * tile_side, static_cast<i32>(map.tiles_down) * tile_side};
  if (shown.width != mosaic.width - 32 || shown.height != mosaic.height - 128)
    fail_render_tiers("the shown map is not the mosaic less the edges the game never shows");

  // Twice the mosaic lies past the end on both axes for a map of any size, so the frame has to
  // pull the camera back.
  match_camera(runtime).position = {2 * mosaic.width, 2 * mosaic.height};
  render(runtime);
  const MapPoint camera = view_camera(runtime);
  // A shown width of 4064 with 1100 visible holds the camera at 2964. A map smaller than the view
  // would give a negative place, so it is held at 0.
  if (camera != MapPoint{std::max(shown.width - visible.width, 0), std::max(shown.height - visible.height, 0)})
    fail_render_tiers("the camera asked past the map's end was not held at the shown map's end");
  const FramePicture& ground = match_pictures(runtime).terrain.surface;
  if (ground.pixels.empty()) fail_render_tiers("the standard tier's frame left no terrain fill");
  // Here the end is turned into the fill's own coordinates: 4064 - 2964 - 1 makes column 1099 the
  // last one.
  const MapPoint last{shown.width - camera.x - 1, shown.height - camera.y - 1};
  // With the last column and row both outside the picture, count_end would skip every pixel and
  // report no difference.
  if (!whole_area(ground).contains(last.x, last.y))
    fail_render_tiers("the terrain fill does not reach the shown map's last column and row");

  const EndCounts counts = count_end(runtime, map, ground, camera, last);
  if (counts.wrong) {
    fail_render_tiers("the terrain fill at the shown map's end differs from the map in " +
                      std::to_string(counts.wrong) + " pixels");
  }
  tell_render_tiers("the view ends at the shown map, ", shown.width, "x", shown.height, " of the ", mosaic.width, "x",
                    mosaic.height, " mosaic, with the camera at ", camera.x, ", ", camera.y, " and ", counts.fill,
                    " fill pixels black past it");
}

}  // namespace zq::app
