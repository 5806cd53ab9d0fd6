// Viewport: a map's terrain as pixels, and the way between a place on the screen and one on the map.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::tnt {
struct Map;
}
namespace zq::platform::job_pool {
class Pool;
}

namespace zq::present::world_renderer {

struct Viewport {  // in map pixels
  u32 x = 0, y = 0, width = 0, height = 0;
};
struct MapPixel {
  u32 x = 0, y = 0;
};
struct ScreenPoint {
  i32 x = 0, y = 0;
};
struct ViewOffset {  // a part of a map pixel, 0 to 1
  f64 x = 0, y = 0;
};

// Where the battlefield lies on the screen and on the map.
struct BattlefieldViewport {
  i32 map_x = 0, map_y = 0;        // the map pixel in its upper left corner
  i32 screen_x = 0, screen_y = 0;  // that corner on the output
  u32 width = 0, height = 0;       // on the output
  u32 output_width = 0, output_height = 0;
  f32 scale = 0;  // output pixels to the map pixel; 0 counts as 1
};

// The battlefield as red, green and blue, width x height x 3 bytes.
struct Surface {
  u32 width = 0, height = 0;
  std::vector<u8> pixels;
};

using PaletteBytes = std::array<u8, 1024>;  // red, green, blue and a byte that is not used, 256 times

enum class RenderCode : i32 { bad_map = 1, out_of_bounds = 2, over_limit = 3 };
struct RenderFailure {
  RenderCode code = RenderCode::bad_map;
  std::string message;
};
struct RenderResult {  // has exactly one of the two
  std::optional<Surface> surface;
  std::optional<RenderFailure> failure;
};

RenderResult render_viewport(const formats::tnt::Map& map, const PaletteBytes& palette, const Viewport& view);
RenderResult render_scaled_viewport(const formats::tnt::Map& map, const PaletteBytes& palette, u32 map_x, u32 map_y,
                                    u32 width, u32 height, f32 scale);
// Black around the battlefield, which isn't scaled.
RenderResult render_battlefield_viewport(const formats::tnt::Map& map, const PaletteBytes& palette,
                                         const BattlefieldViewport& view);

// Where a scaled picture goes: rows of `width` pixels of 3 bytes, `stride` pixels apart.
struct ScaledTarget {
  u8* pixels = nullptr;
  u32 stride = 0;
  u32 width = 0, height = 0;
};
// The map from (map_x, map_y) on; black from source_width and source_height on. `pool` may be null.
std::optional<RenderFailure> fill_scaled_viewport(const formats::tnt::Map& map, const PaletteBytes& palette, u32 map_x,
                                                  u32 map_y, u32 source_width, u32 source_height,
                                                  const ScaledTarget& target, f32 scale,
                                                  platform::job_pool::Pool* pool);

// The same piece of the map at scale 1 as indices, each replaced by that of `replaced`; `outside` beyond the map.
// `out` has `width` x `height` bytes. False when the map lacks a tile.
bool fill_viewport_indices(const formats::tnt::Map& map, const std::array<u8, 256>& replaced, u8 outside,
                           const Viewport& part, u32 source_width, u32 source_height, u8* out,
                           platform::job_pool::Pool* pool);

// The classic screen: a column of 128 pixels on the left, bars of 32 above and below. None on a smaller output.
std::optional<BattlefieldViewport> game_battlefield_viewport(i32 map_x, i32 map_y, u32 output_width, u32 output_height);

ScreenPoint map_pixel_to_screen(const BattlefieldViewport& view, MapPixel point);
// None outside the battlefield.
std::optional<MapPixel> screen_to_map_pixel(const BattlefieldViewport& view, ScreenPoint point, ViewOffset offset = {});
i32 screen_span(const BattlefieldViewport& view, i32 length);  // a length on the map, at least 1 on the screen

}  // namespace zq::present::world_renderer
