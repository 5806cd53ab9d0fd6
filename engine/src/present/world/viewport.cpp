/*
 * Draws a piece of a tile map, either as three-byte colours through a palette or as replaced
 * palette indices, and converts places and lengths between screen and map. The render functions
 * make a black surface and reach fill_scaled_viewport, which checks the map's arrays first because
 * the row writers index them without further bounds checks. Both fill functions cut the output
 * into bands of rows for the job pool. Bands share a read-only Terrain and one atomic failure
 * flag, and each writes only its own rows, so their order doesn't matter. After a missing tile the
 * output may be partly written.
 */
#include "present/world/viewport.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>

#include "base/measures.h"
#include "formats/tnt.h"
#include "platform/processes/job-pool.h"

namespace zq::present::world_renderer {
namespace {

using formats::tnt::Map;

constexpr u32 tile_bytes = tile_side * tile_side;
constexpr u32 band_rows = 32;
// At 3 bytes a pixel this caps a surface at 192 MiB.
constexpr u64 most_pixels = 67'108'864;
// The fixed-point value of scale 1: a scale of 1.5 becomes a step of 98,304.
constexpr u32 unscaled = 65'536;

RenderResult failed(RenderCode code, const char* message) { return {{}, RenderFailure{code, message}}; }
RenderFailure missing_tile() { return {RenderCode::bad_map, "TNT tile grid references a missing tile"}; }

// The products are taken in 64 bits so that large declared counts can't wrap and match a short
// array. The tile numbers inside the grid are not looked at here; tile_row tests them one by one.
std::optional<RenderFailure> check(const Map& map) {
  const u64 tiles = u64{map.tiles_across} * map.tiles_down;
  if (map.tile_map.size() == tiles && map.tile_pixels.size() == u64{map.tile_count} * tile_bytes) return {};
  return RenderFailure{RenderCode::bad_map, "TNT arrays do not match the declared tile grid"};
}

Surface black(u32 width, u32 height) { return {width, height, std::vector<u8>(std::size_t{width} * height * 3)}; }

// Steps through the map as the output goes on: `position` moves one on for every `step` / 65,536 output pixels.
struct Walk {
  u64 position;
  // The part of a map pixel already covered, in units of 1 / `step`. It stays below `step` between
  // calls.
  u64 rest;
  u32 step;

  // Jumps straight to an output pixel, so a band can begin anywhere and still agree with a walk
  // from the top. With step 98,304 and output 2, 131,072 / 98,304 gives position 1 and rest
  // 32,768, just as two calls of next() would.
  Walk(u32 start, u32 output, u32 step_)
      : position(start + u64{output} * unscaled / step_), rest(u64{output} * unscaled % step_), step(step_) {}
  bool next() {  // whether the position changed
    rest += unscaled;
    if (rest < step) return false;
    // Below scale 1 this can be more than one: a step of 32,768 moves two map pixels on for each
    // output pixel.
    position += rest / step;
    rest %= step;
    return true;
  }
};

struct Terrain {
  const Map& map;
  std::array<std::array<u8, 4>, 256> colours;  // 4 bytes, so that one store writes a pixel
  u32 column_limit, row_limit;                 // the map is black from there on

  Terrain(const Map& from, const PaletteBytes& palette, u32 width, u32 height)
      : map(from),
        column_limit(std::min(tile_side * map.tiles_across, width)),
        row_limit(std::min(tile_side * map.tiles_down, height)) {
    // Works because the palette's 1,024 bytes have the same layout as 256 entries of 4 bytes.
    std::memcpy(colours.data(), palette.data(), palette.size());
  }

  // The 32 pixels of a tile that lie in one row of the map; null for a tile that isn't there.
  const u8* tile_row(u64 x, u64 y) const {
    // Callers keep x and y below the limits, or this would read past the grid. With 10 tiles
    // across, x = 70 and y = 40 give grid entry 1 * 10 + 2 = 12, and the row starts 8 * 32 = 256
    // bytes into that tile.
    const u32 tile = map.tile_map[y / tile_side * map.tiles_across + x / tile_side];
    return tile < map.tile_count ? &map.tile_pixels[std::size_t{tile} * tile_bytes + y % tile_side * tile_side]
                                 : nullptr;
  }

  // Writes exactly three bytes, so it also suits the last pixel of a row.
  void put(u8*& out, u8 index) const {
    std::memcpy(out, &colours[index], 3);
    out += 3;
  }
  // Writes a fourth byte, too, which the next pixel covers.
  void put_quickly(u8*& out, u8 index) const {
    std::memcpy(out, &colours[index], 4);
    out += 3;
  }

  // One row at scale 1, copied in runs that end at a tile's edge, the row's end or the column
  // limit, so the tile is looked up once a run. From x = 70 the first run has at most 32 - 6 = 26
  // pixels. False means a missing tile, with the row left unfinished.
  bool plain_row(u8* out, u64 x, u64 y, u32 width) const {
    while (width && x < column_limit) {
      const u8* tile = tile_row(x, y);
      if (!tile) return false;
      const u32 run =
          std::min<u32>({static_cast<u32>(tile_side - x % tile_side), width, static_cast<u32>(column_limit - x)});
      const u8* from = tile + x % tile_side;
      for (u32 i = 0; i + 1 < run; ++i) put_quickly(out, from[i]);
      // The last pixel of a run must not spill a fourth byte: at the row's end it would land in
      // the next row, which another band may be drawing, or behind the buffer.
      put(out, from[run - 1]);
      x += run;
      width -= run;
    }
    std::memset(out, 0, std::size_t{width} * 3);
    return true;
  }

  // One row at any other scale. The tile is looked up again only when the walk enters a new one.
  bool scaled_row(u8* out, u32 start, u64 y, u32 width, u32 step) const {
    const u8* const end = out + std::size_t{width} * 3;
    Walk x{start, 0, step};
    // No real tile has this number, so the first pass always looks one up.
    u64 tile_number = UINT64_MAX;
    const u8* tile = nullptr;
    while (out != end && x.position < column_limit) {
      if (x.position / tile_side != tile_number) {
        tile_number = x.position / tile_side;
        if (!(tile = tile_row(x.position, y))) return false;
      }
      const u8 index = tile[x.position % tile_side];
      // Repeats one map pixel until the walk moves on, three times at scale 3. The test for `end`
      // cuts the last pixel short where the row stops in the middle of it.
      do put(out, index);
      while (!x.next() && out != end);
    }
    std::memset(out, 0, static_cast<std::size_t>(end - out));
    return true;
  }
};

i32 saturated(i64 value) { return static_cast<i32>(std::clamp<i64>(value, INT32_MIN, INT32_MAX)); }
f32 scale_of(const BattlefieldViewport& view) { return view.scale == 0 ? 1 : view.scale; }

}  // namespace

std::optional<RenderFailure> fill_scaled_viewport(const Map& map, const PaletteBytes& palette, u32 map_x, u32 map_y,
                                                  u32 source_width, u32 source_height, const ScaledTarget& target,
                                                  f32 scale, platform::job_pool::Pool* pool) {
  if (!target.width || !target.height) return {};
  if (!target.pixels || target.stride < target.width)
    return RenderFailure{RenderCode::over_limit, "scaled viewport destination is empty"};
  if (auto failure = check(map)) return failure;

  // The comparison is false for NaN as well, so NaN, zero and negative scales all draw at scale 1.
  const f64 wanted = scale > 0 ? std::round(f64{scale} * unscaled) : unscaled;
  // Clamped before the cast, as a value outside u32 has no defined conversion. The lower bound of
  // 1 also keeps Walk from dividing by zero.
  const u32 step = static_cast<u32>(std::clamp(wanted, 1.0, 4294967295.0));
  const Terrain terrain{map, palette, source_width, source_height};
  std::atomic<bool> failed = false;
  // Rounded up: 70 rows make 3 bands, the last with 6 rows.
  const u32 bands = (target.height + band_rows - 1) / band_rows;
  platform::job_pool::run_bands(pool, bands, [&](u32 band) {
    // Relaxed order is enough, since the flag only saves useless work and guards no other data.
    if (failed.load(std::memory_order_relaxed)) return;
    const u32 first = band * band_rows, end = std::min(first + band_rows, target.height);
    const std::size_t row_bytes = std::size_t{target.width} * 3;
    Walk y{map_y, first, step};
    // Starts afresh in each band, so that a band never copies from the row above its first, which
    // another band may still be writing.
    u64 drawn = UINT64_MAX;  // which row of the map the output row above shows
    for (u32 row = first; row < end; ++row, y.next()) {
      u8* out = target.pixels + std::size_t{row} * target.stride * 3;
      if (y.position >= terrain.row_limit) {
        std::memset(out, 0, row_bytes);
      } else if (y.position == drawn) {
        // At scale 2 every second row of the map area is such a copy, unless it begins a band.
        // Only `width` pixels are copied, so bytes between the width and the stride stay
        // untouched.
        std::memcpy(out, out - std::size_t{target.stride} * 3, row_bytes);
      } else if (step == unscaled ? terrain.plain_row(out, map_x, y.position, target.width)
                                  : terrain.scaled_row(out, map_x, y.position, target.width, step)) {
        drawn = y.position;
      } else {
        failed.store(true, std::memory_order_relaxed);
        return;
      }
    }
  });
  if (failed) return missing_tile();
  return {};
}

bool fill_viewport_indices(const Map& map, const std::array<u8, 256>& replaced, u8 outside, const Viewport& part,
                           u32 source_width, u32 source_height, u8* out, platform::job_pool::Pool* pool) {
  if (check(map)) return false;
  // The palette can be empty because only the limits and tile_row are used, not the colours.
  const Terrain terrain{map, {}, source_width, source_height};
  std::atomic<bool> failed = false;
  platform::job_pool::run_bands(pool, (part.height + band_rows - 1) / band_rows, [&](u32 band) {
    const u32 end = std::min((band + 1) * band_rows, part.height);
    for (u32 row = band * band_rows; row < end; ++row) {
      u8* to = out + std::size_t{row} * part.width;
      u8* const row_end = to + part.width;
      const u64 y = u64{part.y} + row;
      // Rows below the limit skip this loop and are filled with `outside` from their first byte.
      for (u64 x = part.x; y < terrain.row_limit && x < terrain.column_limit && to != row_end;) {
        const u8* tile = terrain.tile_row(x, y);
        if (!tile) return failed.store(true, std::memory_order_relaxed);
        // From x = 70 this is 64 + 32 = 96, or the column limit if that comes first.
        const u64 tile_end = std::min<u64>(x - x % tile_side + tile_side, terrain.column_limit);
        for (; x < tile_end && to != row_end; ++x) *to++ = replaced[tile[x % tile_side]];
      }
      // `outside` is written as it is, not looked up in `replaced`.
      std::fill(to, row_end, outside);
    }
  });
  return !failed;
}

RenderResult render_viewport(const Map& map, const PaletteBytes& palette, const Viewport& view) {
  if (auto failure = check(map)) return {{}, failure};
  // Refuses a view that leaves the map, where render_scaled_viewport would paint black. The sums
  // are 64 bits wide so that a large x plus a width can't wrap back into range.
  if (u64{view.x} + view.width > u64{tile_side} * map.tiles_across ||
      u64{view.y} + view.height > u64{tile_side} * map.tiles_down)
    return failed(RenderCode::out_of_bounds, "terrain viewport extends beyond the TNT tile mosaic");
  return render_scaled_viewport(map, palette, view.x, view.y, view.width, view.height, 1);
}

RenderResult render_scaled_viewport(const Map& map, const PaletteBytes& palette, u32 map_x, u32 map_y, u32 width,
                                    u32 height, f32 scale) {
  if (!width || !height) return {Surface{width, height, {}}, {}};
  // Tested before the surface is allocated.
  if (u64{width} * height > most_pixels)
    return failed(RenderCode::over_limit, "terrain viewport exceeds the 64 Mi-pixel output limit");
  Surface surface = black(width, height);
  // The largest source limits leave the map's own edge as the only one that counts.
  auto failure = fill_scaled_viewport(map, palette, map_x, map_y, UINT32_MAX, UINT32_MAX,
                                      {surface.pixels.data(), width, width, height}, scale, nullptr);
  if (failure) return {{}, std::move(failure)};
  return {std::move(surface), {}};
}

// Not called by the engine.
RenderResult render_battlefield_viewport(const Map& map, const PaletteBytes& palette, const BattlefieldViewport& view) {
  // The signs are tested first because the casts that follow would turn a negative corner into a
  // huge one.
  if (view.screen_x < 0 || view.screen_y < 0 || u64(view.screen_x) + view.width > view.output_width ||
      u64(view.screen_y) + view.height > view.output_height)
    return failed(RenderCode::out_of_bounds, "battlefield destination extends beyond the output surface");
  if (u64{view.output_width} * view.output_height > most_pixels)
    return failed(RenderCode::over_limit, "battlefield surface exceeds the 64 Mi-pixel output limit");
  if (view.map_x < 0 || view.map_y < 0) return failed(RenderCode::out_of_bounds, "battlefield begins before the map");
  RenderResult terrain = render_viewport(
      map, palette, {static_cast<u32>(view.map_x), static_cast<u32>(view.map_y), view.width, view.height});
  if (!terrain.surface) return terrain;
  Surface output = black(view.output_width, view.output_height);
  const std::size_t row_bytes = std::size_t{view.width} * 3;
  // `row_bytes` ends the loop at width 0, where the terrain has no pixels to take the address of.
  for (std::size_t row = 0; row < view.height && row_bytes; ++row)
    std::memcpy(
        &output.pixels[((std::size_t(view.screen_y) + row) * view.output_width + std::size_t(view.screen_x)) * 3],
        &terrain.surface->pixels[row * row_bytes], row_bytes);
  return {std::move(output), {}};
}

// Not called by the engine.
std::optional<BattlefieldViewport> game_battlefield_viewport(i32 map_x, i32 map_y, u32 output_width,
                                                             u32 output_height) {
  constexpr u32 side_column = 128, bar = 32;
  // An output of 640 x 480 gets a battlefield of 512 x 416 at (128, 32). One of exactly 128 x 64
  // passes too, with a battlefield of no size.
  if (output_width < side_column || output_height < 2 * bar) return {};
  return BattlefieldViewport{
      map_x,         map_y, side_column, bar, output_width - side_column, output_height - 2 * bar, output_width,
      output_height, 1};
}

// Not called by the engine.
ScreenPoint map_pixel_to_screen(const BattlefieldViewport& view, MapPixel point) {
  i64 dx = i64{point.x} - view.map_x, dy = i64{point.y} - view.map_y;
  // Scale 1 stays in whole numbers. At 1.5, a point 3 map pixels right of the corner lands
  // round(4.5) = 5 output pixels from it.
  if (const f32 scale = scale_of(view); scale != 1) {
    dx = trunc_i64(std::round(static_cast<f64>(dx) * scale));
    dy = trunc_i64(std::round(static_cast<f64>(dy) * scale));
  }
  return {saturated(dx + view.screen_x), saturated(dy + view.screen_y)};
}

std::optional<MapPixel> screen_to_map_pixel(const BattlefieldViewport& view, ScreenPoint point, ViewOffset offset) {
  const i64 dx = i64{point.x} - view.screen_x, dy = i64{point.y} - view.screen_y;
  // The right and lower edges are exclusive, so neighbouring areas don't both claim a pixel.
  if (dx < 0 || dy < 0 || dx >= view.width || dy >= view.height) return {};
  const f64 scale = scale_of(view);
  const auto on_map = [scale](i32 start, i64 way, f64 part) {
    // The offset is added before rounding, so it decides which map pixel is chosen: 5 output
    // pixels at scale 1.5 are 3.33, which gives 3 with a part of 0 and 4 with 0.5.
    return start + std::round(static_cast<f64>(way) / scale + std::clamp(part, 0.0, 1.0));
  };
  const f64 x = on_map(view.map_x, dx, offset.x), y = on_map(view.map_y, dy, offset.y);
  // Written as a negation so that NaN, from the scale or the offset, is refused as well.
  if (!(x >= 0 && y >= 0 && x <= UINT32_MAX && y <= UINT32_MAX)) return {};
  return MapPixel{static_cast<u32>(x), static_cast<u32>(y)};
}

i32 screen_span(const BattlefieldViewport& view, i32 length) {
  // A length of 1 at scale 0.25 rounds to 0 and comes out as 1; so do zero and negative lengths at
  // a positive scale.
  const f64 scaled = std::round(f64{static_cast<f64>(length)} * scale_of(view));
  return trunc_i32(std::clamp(scaled, 1.0, 2147483647.0));
}

}  // namespace zq::present::world_renderer
