/*
 * Lets code that draws palette indices draw over an RGB frame. Opening a rectangle fills the
 * touched tiles of a canvas with the indices nearest to the frame's colours and keeps a reference
 * to compare with; ending writes back the pixels that differ, so the rest of the frame keeps its
 * exact colours. Sampled regions skip the canvas and mix finer pixels into the frame by coverage.
 * bridge_begin comes first for each frame, then bridge_split if bands are wanted, and each opening
 * needs its matching end. Grids of earlier colours and indices save work between frames.
 */
#include "present/model/textures/rgb-bridge.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace zq::present::model {
namespace {

// A whole tile's row is 32 indices or 96 colour bytes, both multiples of the 8 bytes that
// same_words compares at once.
constexpr i32 block_side = 32;
// At most 256 colours go into these slots, so a probe always meets an empty one and ends.
constexpr std::size_t exact_slots = 1024;
constexpr std::size_t cache_slots = 65'536, band_cache_slots = 16'384;  // a band has fewer colours, and there are many
// Lies above the 24 colour bits, so that black, whose value is 0, differs from an empty slot.
constexpr u32 used_slot = 0x1000000;
// On the ground: that was all that the frame showed there when the tile was opened.
enum TileFlag : u8 { tile_mapped = 1, tile_open = 2, tile_bare = 4, tile_on_ground = 8 };

std::size_t at(i32 index) { return static_cast<std::size_t>(index); }
i32 ceiled(f32 value) { return static_cast<i32>(std::ceil(value)); }
// The product wraps, and its high bits are the best mixed. Callers therefore shift down: by 22 for
// 1024 slots.
u32 hash_of(u32 colour) { return colour * 0x9E3779B1u; }
u32 colour_at(const u8* pixel) { return u32{pixel[0]} << 16 | u32{pixel[1]} << 8 | pixel[2]; }

// Either the whole bridge or one band of it.
struct Scope {
  RgbBridge& bridge;
  Surface& canvas;
  ColourCache& cache;
  std::vector<u32>& dirty_tiles;
  u64& mapped_pixels;
  // Ends are exclusive. Canvas rows bound the tiles, frame rows bound what is written back.
  i32 first_row, end_row, frame_first_row, frame_end_row;

  explicit Scope(RgbBridge& whole)
      : bridge(whole),
        canvas(whole.canvas),
        cache(whole.cache),
        dirty_tiles(whole.dirty_tiles),
        mapped_pixels(whole.mapped_pixels),
        first_row(0),
        end_row(whole.canvas.height),
        frame_first_row(0),
        frame_end_row(static_cast<i32>(whole.frame.height)) {}
  // A band without a cache of its own uses the whole bridge's, which lookups write to. Bands that
  // run at the same time therefore each need bridge_band_colours first.
  Scope(RgbBridge& whole, BridgeBand& band)
      : bridge(whole),
        canvas(band.canvas),
        cache(band.cache.keys.empty() ? whole.cache : band.cache),
        dirty_tiles(band.dirty_tiles),
        mapped_pixels(band.mapped_pixels),
        first_row(band.first_row),
        end_row(band.end_row),
        frame_first_row(band.frame_first_row),
        frame_end_row(band.frame_end_row) {}
};

// Of equally near entries the lowest index wins, because only a smaller distance replaces the
// best.
u8 nearest(const Palette& palette, u32 colour) {
  const i32 red = static_cast<i32>(colour >> 16), green = static_cast<i32>(colour >> 8 & 255),
            blue = static_cast<i32>(colour & 255);
  i32 least = INT32_MAX;
  u8 best = 0;
  for (std::size_t i = 0; i < 256; ++i) {
    const i32 dr = palette[i].red - red, dg = palette[i].green - green, db = palette[i].blue - blue;
    const i32 distance = dr * dr + dg * dg + db * db;
    if (distance < least) least = distance, best = static_cast<u8>(i);
  }
  return best;
}

// Probes from the hashed slot up to an empty one. A colour of the palette gives its first index
// without a search; other colours are compared with all 256.
u8 exact_or_nearest(const RgbBridge& bridge, u32 colour) {
  for (u32 slot = hash_of(colour) >> 22; bridge.exact_keys[slot]; slot = (slot + 1) % exact_slots)
    if (bridge.exact_keys[slot] == colour + used_slot) return bridge.exact_values[slot];
  return nearest(bridge.palette, colour);
}

// Each colour has one slot, and a newcomer with the same slot replaces the old one. The mask needs
// a number of slots that is a power of two.
inline u8 index_of(const RgbBridge& bridge, ColourCache& cache, u32 colour) {
  const u32 slot = (hash_of(colour) >> 16) & static_cast<u32>(cache.keys.size() - 1), key = colour + used_slot;
  if (cache.keys[slot] != key) {
    cache.values[slot] = exact_or_nearest(bridge, colour);
    cache.keys[slot] = key;
  }
  return cache.values[slot];
}

// Everything derived from the old palette goes: exact table, cache and canonical indices. Bands
// see the new generation and drop their caches as well.
void learn_palette(RgbBridge& bridge, const Palette& palette) {
  bridge.palette = palette;
  bridge.exact_keys.assign(exact_slots, 0);
  bridge.exact_values.assign(exact_slots, 0);
  bridge.cache.clear();
  // Reads red, green and blue as three bytes in a row.
  const auto colour_of = [&](std::size_t i) { return colour_at(&palette[i].red); };
  for (std::size_t i = 0; i < 256; ++i) {
    const u32 key = colour_of(i) + used_slot;
    u32 slot = hash_of(colour_of(i)) >> 22;
    while (bridge.exact_keys[slot] && bridge.exact_keys[slot] != key) slot = (slot + 1) % exact_slots;
    if (bridge.exact_keys[slot]) continue;  // a colour keeps its first index
    bridge.exact_keys[slot] = key;
    bridge.exact_values[slot] = static_cast<u8>(i);
  }
  // Runs after the exact table is filled, since index_of looks there. If entries 3 and 7 share a
  // colour, canonical[7] becomes 3.
  for (std::size_t i = 0; i < 256; ++i) bridge.canonical[i] = index_of(bridge, bridge.cache, colour_of(i));
  ++bridge.generation;
}

// Which pixel of the frame a canvas row or column reads.
i32 sampled(i32 start, f32 scale, i32 index, i32 first, i32 last) {
  // Takes the frame pixel under the centre of the canvas pixel. With scale 2, index 3 reads start
  // + floor(7.0) = start + 7. The inner max keeps the range of the clamp valid when the rectangle
  // lies outside the frame.
  return std::clamp(start + static_cast<i32>(std::floor(f64{scale} * (index + 0.5))), first, std::max(first, last));
}

// Lists each byte offset once and maps every canvas pixel to its entry. Scale 0.5 from 0 with four
// pixels and step 3 gives offsets {0, 3} and entries {0, 0, 1, 1}. Looking at the last offset is
// enough, because they never decrease.
void lay_out_axis(i32 count, i32 start, f32 scale, i32 last, std::size_t step, std::vector<i32>& entry_of,
                  std::vector<std::size_t>& offsets) {
  entry_of.resize(at(count));
  offsets.clear();
  for (i32 i = 0; i < count; ++i) {
    const std::size_t offset = at(sampled(start, scale, i, std::max(start, 0), last)) * step;
    if (offsets.empty() || offsets.back() != offset) offsets.push_back(offset);
    entry_of[at(i)] = static_cast<i32>(offsets.size()) - 1;
  }
}

void make_layout(RgbBridge& bridge) {
  if (bridge.layout_ready) return;
  const RgbFrame& frame = bridge.frame;
  const i32 last_column = static_cast<i32>(frame.width) - 1, last_row = static_cast<i32>(frame.height) - 1;
  lay_out_axis(bridge.canvas.width, bridge.rect.left, bridge.scale, std::min(bridge.rect.right, last_column), 3,
               bridge.column_of, bridge.column_offsets);
  lay_out_axis(bridge.canvas.height, bridge.rect.top, bridge.scale, std::min(bridge.rect.bottom, last_row),
               frame.stride, bridge.row_of, bridge.row_offsets);
  bridge.column_count = static_cast<i32>(bridge.column_offsets.size());
  bridge.row_count = static_cast<i32>(bridge.row_offsets.size());
  // With columns side by side in the frame, a whole row can be compared at once.
  bridge.contiguous = true;
  for (std::size_t i = 1; i < bridge.column_offsets.size(); ++i)
    bridge.contiguous = bridge.contiguous && bridge.column_offsets[i] == bridge.column_offsets[i - 1] + 3;
  // Exact means that canvas and frame pixels match one to one. A rectangle reaching beyond the
  // frame is not exact even at scale 1, since its outer pixels repeat the edge.
  bridge.exact = bridge.scale == 1 && bridge.rect.left >= 0 && bridge.rect.top >= 0 &&
                 bridge.rect.right <= last_column && bridge.rect.bottom <= last_row;
  const std::size_t size = bridge.column_offsets.size() * bridge.row_offsets.size();
  // The grids only grow, so changing between views does not allocate each time. The colour grid
  // has three bytes for each index.
  if (bridge.index_grid.size() < size) {
    bridge.index_grid.resize(size);
    bridge.rgb_grid.resize(3 * size);
  }
  bridge.layout_ready = true;
}

struct TileArea {
  i32 left, top, right, bottom;  // the last two exclusive
};
// Tiles at the right and bottom are cut off at the canvas edge and may be narrower than 32.
TileArea area_of(const RgbBridge& bridge, u32 tile) {
  const i32 x = static_cast<i32>(tile % bridge.tiles_x) * block_side,
            y = static_cast<i32>(tile / bridge.tiles_x) * block_side;
  return {x, y, std::min(x + block_side, bridge.canvas.width), std::min(y + block_side, bridge.canvas.height)};
}

// Nearly all rows are those of a whole tile. Their size is known, which saves a call for each.
constexpr std::size_t row_indices = block_side, row_colours = 3 * block_side;

void copy_row(u8* to, const u8* from, std::size_t bytes) {
  if (bytes == row_indices) {
    std::memcpy(to, from, row_indices);
  } else if (bytes == row_colours) {
    std::memcpy(to, from, row_colours);
  } else {
    std::memcpy(to, from, bytes);
  }
}

// Gathers all differences without leaving early, which a compiler can do in wide steps. The copies
// allow addresses that are not aligned.
template <std::size_t Bytes>
bool same_words(const u8* a, const u8* b) {
  std::array<u64, Bytes / sizeof(u64)> left, right;
  std::memcpy(left.data(), a, Bytes);
  std::memcpy(right.data(), b, Bytes);
  u64 difference = 0;
  for (std::size_t i = 0; i < left.size(); ++i) difference |= left[i] ^ right[i];
  return !difference;
}
bool same_row(const u8* a, const u8* b, std::size_t bytes) {
  if (bytes == row_indices) return same_words<row_indices>(a, b);
  if (bytes == row_colours) return same_words<row_colours>(a, b);
  return std::memcmp(a, b, bytes) == 0;
}

// The part of a tile's row in the frame, in the grids, and in the known ground if there is one.
struct GridRow {
  const u8* frame;
  const std::size_t* offsets;  // of the columns in the frame's row
  u8 *colours, *indices;
  const u8 *ground_colours, *ground_indices;
  std::size_t count;
};

// Row and columns are entries of the layout, not canvas pixels; when the view is enlarged there
// are fewer of them.
GridRow grid_row(RgbBridge& bridge, i32 row, i32 first, i32 end) {
  const std::size_t start = at(row) * at(bridge.column_count) + at(first), frame_row = bridge.row_offsets[at(row)];
  GridRow out{bridge.frame.data + frame_row,
              &bridge.column_offsets[at(first)],
              &bridge.rgb_grid[3 * start],
              &bridge.index_grid[start],
              nullptr,
              nullptr,
              at(end - first)};
  // The ground is looked up by frame pixel, so it takes part only in an exact layout. With width
  // 640 and stride 1920, row offset 3840 and column offset 30 give pixel 2 * 640 + 10 = 1290.
  if (bridge.exact && bridge.ground.colours) {
    const std::size_t pixel = (frame_row / bridge.frame.stride) * bridge.frame.width + out.offsets[0] / 3;
    out.ground_colours = bridge.ground.colours + 3 * pixel;
    out.ground_indices = bridge.ground.indices + pixel;
  }
  return out;
}

bool same_colour(const u8* a, const u8* b) { return std::memcmp(a, b, 3) == 0; }

// Brings the grids up to date with the frame. `known`: they hold the row as it was once.
void look_up_row(const Scope& scope, const GridRow& row, bool known) {
  // The usual case on open ground: one comparison settles the row, and the grids take over the
  // ground's own indices.
  if (row.ground_colours && same_row(row.frame + row.offsets[0], row.ground_colours, 3 * row.count)) {
    copy_row(row.colours, row.ground_colours, 3 * row.count);
    copy_row(row.indices, row.ground_indices, row.count);
    return;
  }
  // No 24-bit colour has this value, so the first pixel is always looked up.
  u32 last_colour = UINT32_MAX;  // neighbours often share theirs
  u8 last_index = 0;
  for (std::size_t i = 0; i < row.count; ++i) {
    const u8* pixel = row.frame + row.offsets[i];
    u8* colours = row.colours + 3 * i;
    // The grid already holds this colour, and its index is still right because a new palette
    // unmaps all tiles.
    if (known && same_colour(colours, pixel)) continue;
    std::memcpy(colours, pixel, 3);
    // Checked before the lookup, so that ground keeps the index it was given even when another
    // entry is as near.
    if (row.ground_colours && same_colour(row.ground_colours + 3 * i, pixel)) {
      row.indices[i] = row.ground_indices[i];
      continue;
    }
    if (const u32 colour = colour_at(pixel); colour != last_colour) {
      last_colour = colour;
      last_index = index_of(scope.bridge, scope.cache, colour);
    }
    row.indices[i] = last_index;
    ++scope.mapped_pixels;
  }
}

// Fills a tile of the canvas with the colours nearest to the frame's.
void map_tile(const Scope& scope, u32 tile) {
  RgbBridge& bridge = scope.bridge;
  const TileArea area = area_of(bridge, tile);
  const bool known = bridge.tile_flags[tile] & tile_mapped;
  // The entries that the tile's columns read, from the first to one past the last.
  const i32 first = bridge.column_of[at(area.left)], end = bridge.column_of[at(area.right - 1)] + 1;
  const std::size_t width = at(area.right - area.left);
  i32 last_number = -1;
  for (i32 y = area.top; y < area.bottom; ++y) {
    const std::size_t out = at(y) * at(bridge.canvas.width) + at(area.left);
    u8 *canvas = &bridge.canvas_pixels[out], *shadow = &bridge.shadow_pixels[out];
    const i32 number = bridge.row_of[at(y)];
    // The row above lies in the same tile, as last_number starts at -1 for each. It is taken from
    // the shadow copy.
    if (number == last_number) {  // enlarged, rows repeat
      copy_row(shadow, shadow - bridge.canvas.width, width);
      copy_row(canvas, shadow, width);
      continue;
    }
    last_number = number;
    const GridRow row = grid_row(bridge, number, first, end);
    // Needs an earlier mapping, else the grid holds nothing to compare with. A match leaves the
    // row's indices as they are.
    const bool unchanged =
        known && bridge.contiguous && same_row(row.colours, row.frame + row.offsets[0], 3 * row.count);
    if (!unchanged) look_up_row(scope, row, known);
    // As many entries as pixels means one each. Otherwise the view is enlarged or clamped, and
    // neighbours share an entry.
    if (row.count == width) {
      copy_row(shadow, row.indices, width);
    } else {
      for (std::size_t x = 0; x < width; ++x) shadow[x] = row.indices[bridge.column_of[at(area.left) + x] - first];
    }
    // Canvas and shadow are equal from here on, so whatever differs at the end was drawn in
    // between.
    copy_row(canvas, shadow, width);
  }
}

// Only for an exact layout, in which canvas position plus rectangle corner is the frame position.
const u8* ground_indices(const RgbBridge& bridge, i32 x, i32 y) {
  return bridge.ground.indices + at(bridge.rect.top + y) * bridge.frame.width + at(bridge.rect.left + x);
}

// The same where the frame shows nothing but the known ground, which is then what its shadow would hold.
void map_ground(RgbBridge& bridge, u32 tile) {
  const TileArea area = area_of(bridge, tile);
  // The shadow is left alone to save a copy. The tile is flagged as on ground, and write_back then
  // compares with the ground instead.
  for (i32 y = area.top; y < area.bottom; ++y) {
    copy_row(&bridge.canvas_pixels[at(y) * at(bridge.canvas.width) + at(area.left)],
             ground_indices(bridge, area.left, y), at(area.right - area.left));
  }
}

Rect32 on_canvas(const RgbBridge& bridge, const Rect32& rect) {
  return {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, bridge.canvas.width - 1),
          std::min(rect.bottom, bridge.canvas.height - 1)};
}

// Calls visit(tile) for those that the rectangle touches within the scope.
template <class Visit>
void each_tile(const Scope& scope, const Rect32& rect, Visit&& visit) {
  // The rectangle has to be clipped to the canvas already. Bands meet at tile edges, so a tile and
  // its flags belong to one band.
  const i32 top = std::max(rect.top, scope.first_row), bottom = std::min(rect.bottom, scope.end_row - 1);
  if (top > bottom) return;
  for (i32 y = top / block_side; y <= bottom / block_side; ++y)
    for (i32 x = rect.left / block_side; x <= rect.right / block_side; ++x)
      visit(static_cast<u32>(y) * scope.bridge.tiles_x + static_cast<u32>(x));
}

void open(const Scope& scope, const Rect32& rect) {
  const Rect32 part = on_canvas(scope.bridge, rect);
  if (empty(part)) {
    // An empty clip makes drawing that follows leave no mark.
    scope.canvas.clip = {0, 0, -1, -1};
    return;
  }
  make_layout(scope.bridge);
  each_tile(scope, part, [&](u32 tile) {
    u8& flags = scope.bridge.tile_flags[tile];
    // Mapping it again would lose what has been drawn there since it was opened.
    if (flags & tile_open) return;
    if (flags & tile_bare) {
      map_ground(scope.bridge, tile);
      // The grids were not touched, so tile_mapped keeps its value. The bare mark goes, since the
      // tile is about to be drawn on.
      flags = static_cast<u8>((flags & tile_mapped) | tile_open | tile_on_ground);
    } else {
      map_tile(scope, tile);
      flags = tile_mapped | tile_open;
    }
    scope.dirty_tiles.push_back(tile);
  });
  scope.canvas.clip = part;
}

// The pixels of the frame that a range of canvas pixels covers: from the first to the last, both included.
struct Cover {
  i32 first, last;
};
// One range's end is the next one's start, so neighbouring tiles neither overlap nor leave a gap.
// With scale 2 canvas pixel 3 covers frame pixels 6 and 7; with scale 0.5 canvas pixels 2 to 5
// cover 1 and 2.
Cover covered(i32 start, i32 first, i32 end, f32 scale, i32 rect_last, u32 frame_size) {
  return {std::max({start + ceiled(static_cast<f32>(first) * scale), start, 0}),
          std::min({start + ceiled(static_cast<f32>(end) * scale) - 1, rect_last, static_cast<i32>(frame_size) - 1})};
}
// The way back from frame to canvas. At scale 2 frame pixel 7 from start 0 is 3.5, hence canvas
// pixel 3. Callers limit the result, since rounding may step past an edge.
i32 canvas_pixel(i32 frame_pixel, i32 start, f32 scale) {
  return static_cast<i32>(static_cast<f32>(frame_pixel - start) / scale);
}

u64 word_at(const u8* bytes) {
  u64 word = 0;
  std::memcpy(&word, bytes, sizeof word);
  return word;
}
// The highest bit of each byte that is not 0.
constexpr u64 all_bytes = 0x8080808080808080, last_byte = u64{0x80} << 56;
// Adding 0x7F to the low seven bits sets the top bit unless they are 0, and the sum never carries
// into the next byte. The word itself is added for bytes such as 0x80.
u64 drawn_bytes(u64 word) { return (((word & ~all_bytes) + ~all_bytes) | word) & all_bytes; }

// Works on eight indices at a time. An exact layout has one grid entry for each canvas pixel, so
// the same position serves both.
void write_back_exactly(RgbBridge& bridge, const TileArea& area, bool on_ground) {
  constexpr std::size_t at_once = 8;
  const std::size_t width = at(area.right - area.left);
  for (i32 y = area.top; y < area.bottom; ++y) {
    const std::size_t start = at(y) * at(bridge.canvas.width) + at(area.left);
    const u8* canvas = &bridge.canvas_pixels[start];
    const u8* before = on_ground ? ground_indices(bridge, area.left, y) : &bridge.shadow_pixels[start];
    if (same_row(canvas, before, width)) continue;
    u8* out = bridge.frame.data + bridge.row_offsets[at(y)] + bridge.column_offsets[at(area.left)];
    const auto write = [&](std::size_t x) {
      const u8* colour = &bridge.palette[canvas[x]].red;
      std::memcpy(out + 3 * x, colour, 3);
      // With a known ground the grids stay behind, and the next mapping finds the difference by
      // comparing.
      if (bridge.ground.colours) return;
      // The next mapping then finds nothing new here.
      std::memcpy(&bridge.rgb_grid[3 * (start + x)], colour, 3);
      // The canonical index is what a lookup of this colour would give, which need not be the one
      // drawn with.
      bridge.index_grid[start + x] = bridge.canonical[canvas[x]];
    };
    std::size_t x = 0;
    for (; x + at_once <= width; x += at_once) {
      u64 changed = drawn_bytes(word_at(canvas + x) ^ word_at(before + x));
      // Taken only with a known ground, because otherwise each pixel has to update the grids too.
      if (changed == all_bytes && bridge.ground.colours) {
        // Four bytes are written faster than three, and the next pixel covers the fourth.
        for (std::size_t i = x; i + 1 < x + at_once; ++i) std::memcpy(out + 3 * i, &bridge.palette[canvas[i]].red, 4);
        // The eighth pixel is left to the three-byte write, since a fourth byte would fall on a
        // pixel beyond this group.
        changed = last_byte;
      }
      // Takes the lowest marked byte and clears its bit each time. A mark at bit 23 is byte 23 / 8
      // = 2.
      for (; changed != 0; changed &= changed - 1) write(x + static_cast<u32>(std::countr_zero(changed)) / 8);
    }
    // The rest of a tile whose width is not a multiple of eight.
    for (; x < width; ++x)
      if (canvas[x] != before[x]) write(x);
  }
}

void write_back_scaled(const Scope& scope, const TileArea& area) {
  // Kept between tiles, so that its memory is reused; one for each thread.
  thread_local std::vector<i32> columns;
  const RgbBridge& bridge = scope.bridge;
  const Cover across =
      covered(bridge.rect.left, area.left, area.right, bridge.scale, bridge.rect.right, bridge.frame.width);
  Cover down = covered(bridge.rect.top, area.top, area.bottom, bridge.scale, bridge.rect.bottom, bridge.frame.height);
  // A tile at a seam may cover frame rows of the neighbour, which are left to that band.
  down = {std::max(down.first, scope.frame_first_row), std::min(down.last, scope.frame_end_row - 1)};
  columns.clear();
  for (i32 x = across.first; x <= across.last; ++x)
    columns.push_back(std::min(area.right - 1, canvas_pixel(x, bridge.rect.left, bridge.scale)));
  const std::size_t width = at(area.right - area.left);
  i32 decided = -1;
  bool changed = false;
  for (i32 y = down.first; y <= down.last; ++y) {
    const i32 row = std::min(area.bottom - 1, canvas_pixel(y, bridge.rect.top, bridge.scale));
    const std::size_t start = at(row) * at(bridge.canvas.width);
    const u8 *canvas = &bridge.canvas_pixels[start], *shadow = &bridge.shadow_pixels[start];
    // When the view is reduced several frame rows show one canvas row, which is compared once.
    if (row != decided) changed = std::memcmp(canvas + area.left, shadow + area.left, width) != 0;
    decided = row;
    if (!changed) continue;
    u8* out = bridge.frame.data + at(y) * bridge.frame.stride + at(across.first) * 3;
    for (const i32 column : columns) {
      // Undrawn pixels are skipped, so the frame keeps its full detail there and not the nearest
      // palette colour.
      if (canvas[column] != shadow[column]) std::memcpy(out, &bridge.palette[canvas[column]].red, 3);
      out += 3;
    }
  }
}

void write_back(const Scope& scope, u32 tile) {
  u8& flags = scope.bridge.tile_flags[tile];
  // A released tile stays in the list of dirty tiles and may be listed twice once it is opened
  // again. It is written by the first call and passed over by the next.
  if (!(flags & tile_open)) return;
  const TileArea area = area_of(scope.bridge, tile);
  if (scope.bridge.exact) {
    write_back_exactly(scope.bridge, area, (flags & tile_on_ground) != 0);
  } else {
    write_back_scaled(scope, area);
  }
  // Closes the tile but remembers that its grids are filled.
  flags &= tile_mapped;
}

void end(const Scope& scope) {
  for (const u32 tile : scope.dirty_tiles) write_back(scope, tile);
  scope.dirty_tiles.clear();
}

void open_sampled(const Scope& scope, SampledRegion& region, const Rect32& rect, u32 factor) {
  RgbBridge& bridge = scope.bridge;
  const i32 k = static_cast<i32>(std::max(factor, 1u));
  region.factor = static_cast<u32>(k);
  const Rect32 part = on_canvas(bridge, rect);
  // Set to empty first, so that a region used again does not keep its last bounds when nothing is
  // visible.
  region.x0 = region.y0 = 0;
  region.x1 = region.y1 = -1;
  region.surface.flags = 0;
  init_surface(region.surface, 0, 0, 0, nullptr);
  if (empty(part)) return;
  region.x0 = part.left;
  region.y0 = part.top;
  region.x1 = part.right;
  region.y1 = part.bottom;
  const i32 width = part.right - part.left + 1, height = part.bottom - part.top + 1;
  const std::size_t wide = at(width) * at(k), size = wide * at(height) * at(k);
  // The fine pixels keep their largest size so far. The other two buffers are set to the size of
  // this region.
  if (region.pixels.size() < size) region.pixels.resize(size);
  region.base.resize(at(width) * at(height));
  region.as_filled.resize(wide * at(height));
  init_surface(region.surface, width * k, height * k, width * k, region.pixels.data());
  const i32 top = std::max(part.top, scope.first_row), bottom = std::min(part.bottom, scope.end_row - 1);
  // Limits drawing to the band's rows, in fine pixels. For a region from row 60, a band from row
  // 64 and factor 4 it starts at (64 - 60) * 4 = 16.
  if (top != part.top || bottom != part.bottom)
    set_surface_band(region.surface, (top - part.top) * k, std::max(bottom + 1 - part.top, 0) * k);
  // The region lies wholly in other bands. Its surface exists but has no rows to draw on.
  if (top > bottom) return;

  make_layout(bridge);
  bool any_open = false;
  each_tile(scope, part, [&](u32 tile) {
    u8& flags = bridge.tile_flags[tile];
    // Cannot be mapped, as its canvas and shadow are in use. Its pixels are looked up one by one
    // below.
    if (flags & tile_open) {
      any_open = true;
      return;
    }
    map_tile(scope, tile);
    // The canvas only lends its indices here. The tile stays closed and off the dirty list, since
    // nothing on it needs writing back.
    flags = tile_mapped;
  });
  for (i32 y = top; y <= bottom; ++y) {
    const std::size_t row = at(y - part.top), canvas_row = at(y) * at(bridge.canvas.width);
    u8* base = &region.base[row * at(width)];
    std::memcpy(base, &bridge.canvas_pixels[canvas_row + at(part.left)], at(width));
    // An open tile shows what is being drawn there, not the frame.
    const u32 tiles = static_cast<u32>(y / block_side) * bridge.tiles_x;
    for (i32 x = part.left; any_open && x <= part.right; ++x) {
      if (!(bridge.tile_flags[tiles + static_cast<u32>(x / block_side)] & tile_open)) continue;
      // Goes to the frame through the layout, so it reads the same pixel that mapping would have
      // read.
      const u8* pixel = bridge.frame.data + bridge.row_offsets[at(bridge.row_of[at(y)])] +
                        bridge.column_offsets[at(bridge.column_of[at(x)])];
      base[x - part.left] = index_of(bridge, scope.cache, colour_at(pixel));
    }
    u8* filled = &region.as_filled[row * wide];
    // Repeats each index factor times across, then the whole row factor times down. The single
    // filled row is kept to recognise undrawn rows later.
    for (i32 x = 0; x < width; ++x) std::memset(filled + at(x) * at(k), base[x], at(k));
    for (std::size_t sub = 0; sub < at(k); ++sub) std::memcpy(&region.pixels[(row * at(k) + sub) * wide], filled, wide);
  }
}

struct SubpixelSum {
  u32 red = 0, green = 0, blue = 0, count = 0;
};

// What was drawn under one row of canvas pixels. False when nothing was.
bool sum_subpixels(const RgbBridge& bridge, const SampledRegion& region, i32 row, std::vector<SubpixelSum>& sums) {
  // A fine pixel counts as drawn when its index differs from the base below it. One drawn in the
  // base's own index counts as uncovered and leaves the frame's colour.
  const std::size_t k = region.factor, wide = at(region.surface.width), width = wide / k;
  const u8 *filled = &region.as_filled[at(row) * wide], *base = &region.base[at(row) * width];
  bool drawn = false;
  for (std::size_t sub = 0; sub < k; ++sub) {
    const u8* pixels = &region.pixels[(at(row) * k + sub) * wide];
    // One comparison passes over a fine row that nothing touched.
    if (std::memcmp(pixels, filled, wide) == 0) continue;
    // Cleared at the first drawn row only. When the result is false the sums still hold those of
    // an earlier row and must not be read.
    if (!drawn) sums.assign(width, {});
    drawn = true;
    for (std::size_t x = 0; x < width; ++x, pixels += k) {
      for (std::size_t i = 0; i < k; ++i) {
        if (pixels[i] == base[x]) continue;
        const PaletteEntry& colour = bridge.palette[pixels[i]];
        SubpixelSum& sum = sums[x];
        sum = {sum.red + colour.red, sum.green + colour.green, sum.blue + colour.blue, sum.count + 1};
      }
    }
  }
  return drawn;
}

void end_sampled(const RgbBridge& bridge, const SampledRegion& region, i32 first_row, i32 end_row) {
  if (region.x1 < region.x0 || region.y1 < region.y0) return;
  thread_local std::vector<SubpixelSum> sums;
  const Cover across =
      covered(bridge.rect.left, region.x0, region.x1 + 1, bridge.scale, bridge.rect.right, bridge.frame.width);
  Cover down =
      covered(bridge.rect.top, region.y0, region.y1 + 1, bridge.scale, bridge.rect.bottom, bridge.frame.height);
  // Bands share no frame row, so each mixes its own part of a unit that crosses a seam.
  down = {std::max(down.first, first_row), std::min(down.last, end_row - 1)};
  const u32 all = region.factor * region.factor;
  i32 decided = -1;
  bool drawn = false;
  for (i32 y = down.first; y <= down.last; ++y) {
    // Clamped because rounding may name a row just outside the region. A row shared by several
    // frame rows is summed once.
    const i32 row = std::clamp(canvas_pixel(y, bridge.rect.top, bridge.scale), region.y0, region.y1) - region.y0;
    if (row != decided) drawn = sum_subpixels(bridge, region, row, sums);
    decided = row;
    if (!drawn) continue;
    u8* out = bridge.frame.data + at(y) * bridge.frame.stride + at(across.first) * 3;
    for (i32 x = across.first; x <= across.last; ++x, out += 3) {
      const i32 column = std::clamp(canvas_pixel(x, bridge.rect.left, bridge.scale), region.x0, region.x1) - region.x0;
      const SubpixelSum& sum = sums[at(column)];
      if (!sum.count) continue;
      const auto mixed = [&](u32 colour, u8 old) {
        // Averages the drawn colours with the old one for the uncovered share, rounded by all / 2.
        // Factor 4 with 4 of 16 drawn at 200 over 100: (800 + 8 + 12 * 100) / 16 = 125.
        return static_cast<u8>((colour + all / 2 + (all - sum.count) * old) / all);
      };
      out[0] = mixed(sum.red, out[0]);
      out[1] = mixed(sum.green, out[1]);
      out[2] = mixed(sum.blue, out[2]);
    }
  }
}

// Whether bands may meet above canvas row `row`: then each frame row is read and written by one of them only.
bool clean_seam(const RgbBridge& bridge, i32 row) {
  const f32 scale = bridge.scale;
  const i32 top = bridge.rect.top, last = std::min(static_cast<i32>(bridge.frame.height) - 1, bridge.rect.bottom);
  if (row >= bridge.canvas.height) return false;
  // The same formula as in covered and bridge_split, so all three agree on the first frame row
  // below the seam.
  const i32 edge = ceiled(static_cast<f32>(row) * scale), seam = top + edge;
  // Both sides need at least one row of the frame.
  if (seam <= std::max(top, 0) || seam > last) return false;
  const i32 first = std::max(top, 0);
  // Reading: the canvas row above the seam must sample above it, and this row at or below it.
  if (sampled(top, scale, row - 1, first, last) >= seam || sampled(top, scale, row, first, last) < seam) return false;
  // Writing: the seam's frame row must lead back to this canvas row or a later one, and the row
  // before it to an earlier one. With scale 1.5 and row 32 the edge is 48: 48 / 1.5 = 32 and 47 /
  // 1.5 is cut to 31, so bands may meet.
  return static_cast<i32>(static_cast<f32>(edge) / scale) >= row &&
         static_cast<i32>(static_cast<f32>(edge - 1) / scale) < row;
}

}  // namespace

// Also gives an empty cache its size.
void ColourCache::clear() {
  keys.assign(cache_slots, 0);
  values.assign(cache_slots, 0);
}

std::array<u8, 256> first_indices(const Palette& palette) {
  std::array<u8, 256> first;
  for (std::size_t i = 0; i < first.size(); ++i) {
    // Searches only the entries before i, and a search without result ends at i itself. Colours A,
    // B, A give 0, 1, 0.
    const auto* same = std::find_if(palette.begin(), palette.begin() + i, [&](const PaletteEntry& entry) {
      return colour_at(&entry.red) == colour_at(&palette[i].red);
    });
    first[i] = static_cast<u8>(same - palette.begin());
  }
  return first;
}

void bridge_begin(RgbBridge& bridge, const RgbFrame& frame, const Rect32& rect, f32 scale, const Palette& palette,
                  const KnownGround& ground) {
  // Also catches a scale that is not a number.
  if (!(scale > 0)) scale = 1;
  const bool new_palette = bridge.exact_keys.empty() || palette != bridge.palette;
  // The frame's address is not part of this. Another buffer of the same shape may reuse the grids,
  // since mapping compares their colours with the frame anyway.
  const bool same_geometry = !new_palette && frame.width == bridge.frame.width && frame.height == bridge.frame.height &&
                             frame.stride == bridge.frame.stride && rect == bridge.rect && scale == bridge.scale;
  if (new_palette) learn_palette(bridge, palette);
  bridge.frame = frame;
  bridge.ground = ground;
  bridge.rect = rect;
  bridge.scale = scale;
  // Rounded up, so that a partly covered last pixel has a place: 101 frame pixels at scale 2 need
  // 51.
  const auto canvas_size = [scale](i32 length) { return std::max(ceiled(static_cast<f32>(length) / scale), 0); };
  const i32 width = canvas_size(rect.right - rect.left + 1), height = canvas_size(rect.bottom - rect.top + 1);
  // The extra byte keeps the buffers from being empty when the canvas is.
  const std::size_t size = at(width) * at(height) + 1;
  if (bridge.canvas_pixels.size() < size) {
    bridge.canvas_pixels.resize(size);
    bridge.shadow_pixels.resize(size);
  }
  init_surface(bridge.canvas, width, height, width, bridge.canvas_pixels.data());
  bridge.tiles_x = static_cast<u32>((width + block_side - 1) / block_side);
  bridge.tiles_y = static_cast<u32>((height + block_side - 1) / block_side);
  bridge.dirty_tiles.clear();
  const std::size_t tiles = std::size_t{bridge.tiles_x} * bridge.tiles_y;
  if (same_geometry && bridge.tile_flags.size() == tiles) {
    // Tiles start closed and not bare, but what the grids hold from the last frame still counts.
    for (u8& flags : bridge.tile_flags) flags &= tile_mapped;
    return;
  }
  // Grid entries would now belong to other pixels or to another palette, so all tiles start
  // unmapped.
  bridge.tile_flags.assign(tiles, 0);
  bridge.dirty_tiles.reserve(tiles);
  bridge.layout_ready = false;
}

void bridge_open(RgbBridge& bridge, const Rect32& rect) { open(Scope{bridge}, rect); }
void bridge_open(RgbBridge& bridge, BridgeBand& band, const Rect32& rect) { open(Scope{bridge, band}, rect); }
void bridge_end(RgbBridge& bridge) { end(Scope{bridge}); }
void bridge_end(RgbBridge& bridge, BridgeBand& band) { end(Scope{bridge, band}); }

void bridge_show_ground(RgbBridge& bridge, BridgeBand& band) {
  // Bare tiles are filled from the ground by frame position, which needs an exact layout and a
  // known ground. The caller vouches that the frame shows just the ground there.
  if (!bridge.exact || !bridge.ground.colours) return;
  each_tile(Scope{bridge, band}, on_canvas(bridge, {0, 0, INT32_MAX, INT32_MAX}),
            [&](u32 tile) { bridge.tile_flags[tile] |= tile_bare; });
}

// Takes frame pixels, not canvas pixels. It writes back what is waiting below the rectangle and
// takes away the bare mark, so that the frame itself may be changed there.
void bridge_release(RgbBridge& bridge, BridgeBand& band, const Rect32& rect) {
  const auto place = [&](i32 pixel, i32 start) {
    // Rounds down for positions before the rectangle as well, where a cast would round towards 0.
    return static_cast<i32>(std::floor(static_cast<f32>(pixel - start) / bridge.scale));
  };
  // When scaled, a canvas pixel next to the edge may still touch the rectangle, so one more is
  // taken on each side.
  const i32 rounding = bridge.exact ? 0 : 1;
  const Rect32 part = on_canvas(
      bridge, {place(rect.left, bridge.rect.left) - rounding, place(rect.top, bridge.rect.top) - rounding,
               place(rect.right, bridge.rect.left) + rounding, place(rect.bottom, bridge.rect.top) + rounding});
  if (empty(part)) return;
  const Scope scope{bridge, band};
  each_tile(scope, part, [&](u32 tile) {
    write_back(scope, tile);
    bridge.tile_flags[tile] &= static_cast<u8>(~tile_bare);
  });
}

void bridge_open_sampled(RgbBridge& bridge, SampledRegion& region, const Rect32& rect, u32 factor) {
  open_sampled(Scope{bridge}, region, rect, factor);
}
void bridge_open_sampled(RgbBridge& bridge, BridgeBand& band, SampledRegion& region, const Rect32& rect, u32 factor) {
  open_sampled(Scope{bridge, band}, region, rect, factor);
}
void bridge_end_sampled(const RgbBridge& bridge, const SampledRegion& region) {
  end_sampled(bridge, region, 0, static_cast<i32>(bridge.frame.height));
}
void bridge_end_sampled(const RgbBridge& bridge, const BridgeBand& band, const SampledRegion& region) {
  end_sampled(bridge, region, band.frame_first_row, band.frame_end_row);
}

u8 bridge_index(RgbBridge& bridge, u8 red, u8 green, u8 blue) {
  const u8 colour[]{red, green, blue};
  return index_of(bridge, bridge.cache, colour_at(colour));
}
u8 bridge_index(RgbBridge& bridge, BridgeBand& band, u8 red, u8 green, u8 blue) {
  const u8 colour[]{red, green, blue};
  // Scope picks the band's own cache, or the whole bridge's when the band has none.
  return index_of(bridge, Scope{bridge, band}.cache, colour_at(colour));
}

i32 bridge_split(RgbBridge& bridge, i32 requested, std::vector<BridgeBand>& bands) {
  // Done before the bands start, since they share the layout. Their own calls then find it ready
  // and write nothing.
  make_layout(bridge);
  // At least one band, and no more than there are rows of tiles.
  const i32 tile_rows = static_cast<i32>(bridge.tiles_y), count = std::clamp(requested, 1, std::max(tile_rows, 1));
  std::vector<i32> seams{0};
  for (i32 k = 1; k < count; ++k) {
    // Spreads the seams evenly, at least one row of tiles apart. Ten rows and four bands give rows
    // 3, 5 and 8. From there the seam moves down to the first row where bands may meet.
    i32 row = std::max((count / 2 + k * tile_rows) / count, seams.back() / block_side + 1);
    while (row < tile_rows && !clean_seam(bridge, row * block_side)) ++row;
    // If no such row is left the seam is dropped, so there may be fewer bands than requested.
    // Callers go by the returned number.
    if (row < tile_rows) seams.push_back(row * block_side);
  }
  bands.resize(seams.size());
  const auto frame_row = [&](i32 row) { return bridge.rect.top + ceiled(bridge.scale * static_cast<f32>(row)); };
  for (std::size_t i = 0; i < bands.size(); ++i) {
    BridgeBand& band = bands[i];
    const bool last = i + 1 == bands.size();
    band.first_row = seams[i];
    band.end_row = last ? bridge.canvas.height : seams[i + 1];
    // The first and last band also take the frame rows above and below the rectangle, so that no
    // row is without a band.
    band.frame_first_row = i ? frame_row(band.first_row) : 0;
    band.frame_end_row = last ? static_cast<i32>(bridge.frame.height) : frame_row(band.end_row);
    // All bands draw into the same pixels, each held to its own rows. They have to be split anew
    // after bridge_begin, which may move those pixels.
    band.canvas = bridge.canvas;
    set_surface_band(band.canvas, band.first_row, band.end_row);
    band.dirty_tiles.clear();
    band.dirty_tiles.reserve(bridge.tile_flags.size());
    band.mapped_pixels = 0;
    // Its indices belong to an older palette. Until bridge_band_colours is called again the band
    // uses the whole bridge's cache.
    if (!band.cache.keys.empty() && band.generation != bridge.generation) band.cache = {};
  }
  return static_cast<i32>(bands.size());
}

void bridge_band_colours(const RgbBridge& bridge, BridgeBand& band) {
  // Returns at once while the palette is the same, so the cache stays filled from frame to frame.
  if (!band.cache.keys.empty() && band.generation == bridge.generation) return;
  band.cache.keys.assign(band_cache_slots, 0);
  band.cache.values.assign(band_cache_slots, 0);
  band.generation = bridge.generation;
}

void bridge_join_band(RgbBridge& bridge, BridgeBand& band) {
  // Bands count apart, so that threads do not share a counter. Setting it to 0 keeps a second call
  // from adding the same pixels again.
  bridge.mapped_pixels += band.mapped_pixels;
  band.mapped_pixels = 0;
}

}  // namespace zq::present::model
