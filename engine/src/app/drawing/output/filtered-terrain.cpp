#include "app/drawing/output/filtered-terrain.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "base/measures.h"
#include "formats/tnt.h"
#include "platform/processes/job-pool.h"

namespace zq::app {
namespace {

constexpr u32 tile_bytes = tile_side * tile_side, band_rows = 32;

// Where the source pixels of each output pixel begin, and where the last one's end.
std::vector<u32> boundaries(u32 first, i32 count, f32 scale) {
  const u32 step = std::max<u32>(static_cast<u32>(std::lround(scale * 65536)), 1);
  std::vector<u32> edges(static_cast<std::size_t>(count) + 1, first);
  u64 carried = 0;
  for (std::size_t i = 1; i < edges.size(); ++i) {
    carried += 65536;
    edges[i] = edges[i - 1] + static_cast<u32>(carried / step);
    carried %= step;
  }
  return edges;
}

// Red, green and blue side by side in one word, so that one addition serves all three. There is room for the sum of
// some 8,000 pixels; views are never zoomed out so far.
constexpr u32 lane_bits = 21, most_pixels = (1u << lane_bits) / 255;
constexpr u64 lane_mask = (u64{1} << lane_bits) - 1;

std::array<u64, 256> colour_words(const std::array<u8, 1024>& palette) {
  std::array<u64, 256> words;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const u8* colour = &palette[i * 4];
    words[i] = colour[0] | u64{colour[1]} << lane_bits | u64{colour[2]} << (2 * lane_bits);
  }
  return words;
}

// Means of so many pixels, without a division for each. Columns differ by one pixel at most.
class PixelMean {
 public:
  PixelMean(u32 widest_column, u32 rows) : widest_(widest_column) {
    for (u32 less = 0; less < count_.size(); ++less) {
      count_[less] = std::max((widest_ - std::min(less, widest_)) * rows, 1u);
      factor_[less] = (u64{1} << shift) / count_[less] + 1;
    }
  }
  u8 operator()(u64 sum, u32 column) const {
    const u32 less = widest_ - column;
    return static_cast<u8>((sum + count_[less] / 2) * factor_[less] >> shift);
  }

 private:
  static constexpr u32 shift = 40;  // exact as long as a sum times its pixels stays below that
  u32 widest_;
  std::array<u32, 2> count_{};
  std::array<u64, 2> factor_{};
};

struct Filter {
  const formats::tnt::Map& map;
  std::array<u64, 256> colours;
  std::vector<u32> columns, rows;
  u32 last_column, last_row;  // of the map's pixels that show
  u32 widest_column = 0;

  // Adds one source row to the sums of the map's columns, of which `kept` stays. False for a tile that the map lacks.
  bool add_row(u32 y, std::vector<u64>& sums, u64 kept) const {
    const u16* tiles = &map.tile_map[std::size_t{y / tile_side} * map.tiles_across];
    const u32 row_in_tile = y % tile_side * tile_side, end = std::min(columns.back(), last_column);
    u64* sum = sums.data();
    for (u32 x = columns.front(); x < end;) {
      const u16 tile = tiles[x / tile_side];
      if (tile >= map.tile_count) return false;
      const u8* pixel = &map.tile_pixels[std::size_t{tile} * tile_bytes + row_in_tile + x % tile_side];
      const u32 tile_end = std::min(end, (x / tile_side + 1) * tile_side);
      for (; x < tile_end; ++x, ++sum) *sum = (*sum & kept) + colours[*pixel++];
    }
    return true;
  }

  bool fill(u32 row, std::vector<u64>& sums, u8* out) const {
    const u32 first = rows[row], end = std::min(rows[row + 1], last_row);
    for (u32 y = first; y < end; ++y)
      if (!add_row(y, sums, y == first ? 0 : ~u64{0})) return false;
    if (first >= end) std::fill(sums.begin(), sums.end(), u64{0});
    const PixelMean mean{widest_column, rows[row + 1] - rows[row]};
    const u64* sum = sums.data();
    for (std::size_t i = 1; i < columns.size(); ++i, out += 3) {
      const u32 width = columns[i] - columns[i - 1];
      u64 whole = 0;
      for (u32 x = 0; x < width; ++x) whole += *sum++;
      for (u32 channel = 0; channel < 3; ++channel)
        out[channel] = mean(whole >> (channel * lane_bits) & lane_mask, width);
    }
    return true;
  }
};

}  // namespace

bool box_filter_terrain(const formats::tnt::Map& map, const std::array<u8, 1024>& palette, const TerrainWindow& window,
                        std::vector<u8>& picture, platform::job_pool::Pool* pool) {
  const f32 side = std::ceil(1 / window.scale);  // map pixels along one of the picture's
  if (!(side * side < most_pixels) || window.output_width <= 0 || window.output_height <= 0 ||
      map.tile_map.size() != std::size_t{map.tiles_across} * map.tiles_down ||
      map.tile_pixels.size() != std::size_t{map.tile_count} * tile_bytes) {
    return false;
  }
  Filter filter{map,
                colour_words(palette),
                boundaries(window.column, window.output_width, window.scale),
                boundaries(window.row, window.output_height, window.scale),
                std::min(map.tiles_across * tile_side, window.shown_width),
                std::min(map.tiles_down * tile_side, window.shown_height)};
  for (std::size_t i = 1; i < filter.columns.size(); ++i)
    filter.widest_column = std::max(filter.widest_column, filter.columns[i] - filter.columns[i - 1]);
  const u32 height = static_cast<u32>(window.output_height);
  const std::size_t pitch = static_cast<std::size_t>(window.output_width) * 3;
  picture.resize(pitch * height);
  std::atomic<bool> sound = true;
  platform::job_pool::run_bands(pool, (height + band_rows - 1) / band_rows, [&](u32 band) {
    std::vector<u64> sums(filter.columns.back() - filter.columns.front());
    const u32 end = std::min(height, (band + 1) * band_rows);
    for (u32 row = band * band_rows; row < end && sound; ++row)
      if (!filter.fill(row, sums, picture.data() + row * pitch)) sound = false;
  });
  return sound;
}

}  // namespace zq::app
