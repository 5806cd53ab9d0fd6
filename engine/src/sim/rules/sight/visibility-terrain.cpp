// What sight is made from: the ground that hides, the rays that look over it, and the metal beneath.
#include <algorithm>
#include <array>
#include <charconv>
#include <cstdlib>

#include "base/measures.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::sim::visibility_state {

namespace {

// Turns raw ground heights and text tables into the data that sight works on, and checks such data
// before use. `build_altitude_cells` walks the plots column by column, letting each
// `ColumnProjection` widen the range of heights kept in the cells it falls on, and then narrows
// those ranges. `build_altitude_pattern` reads lines of number pairs and turns each line into four
// rays. `sight_context_error` tests the grid first, then the data of the one mode that the flags
// choose, and answers null when all tests pass. Metal is read apart from this, through
// `TerrainGrid::at`.
constexpr i32 longest_side = 32767;
// Four rays come from each line, so 8191 lines give 32764 rays, still within the word limit of
// 32767.
constexpr std::size_t word_limit = 32767, most_lines = 8191, most_masks = 65535;

constexpr const char* bad_integer = "LOS line contains an invalid integer";
constexpr const char* truncated_line = "LOS line coordinate list is truncated";

// The cells that one column of plots looks down on, as a row of it after the other is projected onto the map.
class ColumnProjection {
 public:
  // An odd column falls in one cell and an even one on the border of two: x = 3 gives 1 and 1, x =
  // 4 gives 1 and 2. Column 0 has no left neighbour, hence -1.
  ColumnProjection(std::vector<AltitudeCell>& cells, i32 width, i32 height, i32 x)
      : cells_(cells), width_(width), height_(height), left_(x == 0 ? -1 : (x - 1) / 2), right_(x / 2) {}

  // Height lifts a plot by half its value.
  void add(i32 z, u8 height) {
    // `add` must be called from row 0 downward, because the cells fed by the last plot are still
    // held in `fed_` when the next one arrives.
    const i32 projected = z - (height >> 1);
    if (projected >= 0) {
      // Blends by the place within the 32 units of a cell: at 0 the full height is kept, at 31 it
      // is 31 * height / 62, or half. The quotient cannot exceed `height`, so it fits a byte.
      const u8 altitude = static_cast<u8>((projected | 31) * height / (projected + 31));
      // Done on both sides of `feed`, so that the cells being left and the cells being entered
      // both take in the height at their border.
      widen(altitude);
      feed(projected >> 5);
      widen(altitude);
    }
    // A plot lifted above the map's upper edge feeds no new cells, so its height goes to those fed
    // before, if there are any.
    widen(height);
  }

 private:
  void feed(i32 row) {
    count_ = 0;
    // Below the last row the count stays 0, and `widen` does nothing until a later plot lands on
    // the map again.
    if (row >= height_) return;
    if (left_ >= 0) fed_[count_++] = row * width_ + left_;
    // The second test drops the last plot column of a map with an odd width, which has no cell to
    // its right.
    if (right_ != left_ && right_ < width_) fed_[count_++] = row * width_ + right_;
  }
  void widen(u8 value) {
    for (const i32 place : std::span(fed_).first(count_)) {
      AltitudeCell& cell = cells_[static_cast<std::size_t>(place)];
      cell.seen = std::max(cell.seen, value);
      cell.blocking = std::min(cell.blocking, value);
    }
  }

  std::vector<AltitudeCell>& cells_;
  i32 width_, height_, left_, right_;
  std::array<i32, 2> fed_{};
  u32 count_ = 0;
};

// Fills `numbers` with those between the commas.
bool parse_numbers(std::string_view line, std::vector<i16>& numbers) {
  const char *at = line.data(), *end = at + line.size();
  const auto skip_blanks = [&] {
    while (at != end && (*at == ' ' || *at == '\t' || *at == '\r')) ++at;
  };
  numbers.clear();
  // Blanks are skipped before the end is tested, so an empty line gives no numbers and still
  // succeeds, and a comma at the end is allowed.
  for (skip_blanks(); at != end; skip_blanks()) {
    // `std::from_chars` accepts a minus sign but no plus sign, so the plus is stepped over here.
    if (*at == '+') ++at;
    i32 value = 0;
    const auto [rest, error] = std::from_chars(at, end, value);
    if (error != std::errc{}) return false;
    // Values beyond 16 bits wrap instead of failing: 65535 becomes -1. Values beyond 32 bits have
    // already failed above.
    numbers.push_back(static_cast<i16>(value));
    at = rest;
    skip_blanks();
    if (at != end && *at++ != ',') return false;
  }
  return true;
}

// Reads `context.grid` without a test, so the caller must have found it to be non-null.
const char* altitude_error(const SightContext& context) {
  const AltitudeSight* ground = context.altitude;
  if (!ground) return "altitude sight data is required";
  if (ground->width != context.grid->width || ground->height != context.grid->height) {
    return "altitude and sight grid dimensions differ";
  }
  if (ground->cells.size() < static_cast<std::size_t>(ground->width) * static_cast<std::size_t>(ground->height)) {
    return "altitude sight grid dimensions are invalid";
  }
  if (ground->patterns.size() < 2) return "altitude sight requires at least two table entries";
  if (ground->patterns.size() > word_limit) return "altitude sight pattern count exceeds the signed-word limit";
  return nullptr;
}

const char* mask_error(const SightContext& context) {
  if (context.masks.empty()) return "sight mask table is empty";
  if (context.masks.size() > most_masks) return "sight mask table exceeds the word count";
  for (const SightMask& mask : context.masks) {
    // The width is made a `std::size_t` before the product, so the multiplication is not done in a
    // narrower type.
    if (mask.cells.size() < std::size_t{mask.width} * mask.height) return "sight mask pixels are truncated";
  }
  return nullptr;
}

}  // namespace

std::vector<AltitudeCell> build_altitude_cells(std::span<const u8> heights, i32 columns, i32 rows, u8 floor) {
  // The limit on the sides keeps `row * columns + x` below 2^30, within an i32. Input that does
  // not fit gives an empty vector.
  if (columns > longest_side || rows > longest_side ||
      heights.size() != static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows)) {
    return {};
  }
  const i32 width = columns / 2, height = rows / 2;
  // The range starts inside out, so that the first height sets both ends.
  std::vector<AltitudeCell> cells(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), {0, 255});
  for (i32 x = 0; x < columns; ++x) {
    ColumnProjection column(cells, width, height, x);
    for (i32 row = 0; row < rows; ++row)
      column.add(row * plot_size, heights[static_cast<std::size_t>(row * columns + x)]);
  }
  for (AltitudeCell& cell : cells) {
    // Pulls both ends a third of the way together: seen 90 and blocking 30 become 70 and 50. With
    // a floor of 60 the cell ends as 70 and 60.
    const i32 seen = (cell.blocking + 2 * cell.seen) / 3, blocking = (cell.seen + 2 * cell.blocking) / 3;
    cell = {static_cast<u8>(std::max<i32>(floor, seen)), static_cast<u8>(std::max<i32>(floor, blocking))};
  }
  return cells;
}

// A line holds the rays of one quarter; the others are the same turned.
PatternResult build_altitude_pattern(std::span<const std::string_view> lines) {
  if (lines.size() > most_lines) return {{}, "LOS table line count exceeds signed-word storage"};
  std::vector<std::vector<SightStep>> rays(lines.size() * 4);
  std::vector<i16> numbers;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    if (!parse_numbers(lines[i], numbers)) return {{}, bad_integer};
    // The first number counts the pairs that follow, so a count of 3 needs at least 7 numbers.
    // More are ignored, and an empty line is refused here.
    if (numbers.empty() || numbers[0] < 0 || numbers.size() < std::size_t{2} * static_cast<u16>(numbers[0]) + 1) {
      return {{}, truncated_line};
    }
    for (i32 k = 0; k < numbers[0]; ++k) {
      const i16 a = numbers[static_cast<std::size_t>(2 * k + 1)], b = numbers[static_cast<std::size_t>(2 * k + 2)];
      const i16 left = static_cast<i16>(-a), up = static_cast<i16>(-b);
      const i16 number = static_cast<i16>(k + 1);
      // With a = 1 and b = 2 the four steps are (1, -2), (2, 1), (-1, 2) and (-2, -1), each a
      // quarter turn from the last.
      rays[i].push_back({a, up, number});
      rays[i + lines.size()].push_back({b, a, number});
      rays[i + lines.size() * 2].push_back({left, b, number});
      rays[i + lines.size() * 3].push_back({up, left, number});
    }
  }
  PatternResult result;
  for (const std::vector<SightStep>& ray : rays) {
    // The rays are joined without a separator. The step number starts again at 1 with each ray,
    // which marks where one begins.
    result.pattern.steps.insert(result.pattern.steps.end(), ray.begin(), ray.end());
    for (const SightStep& step : ray) {
      result.pattern.reach = std::max({result.pattern.reach, std::abs(i32{step.column}), std::abs(i32{step.row})});
    }
  }
  return result;
}

const char* sight_context_error(const SightContext& context) {
  if (!context.grid) return "sight context has no grid";
  const PlayerSightGrid& grid = *context.grid;
  const std::size_t cells = static_cast<std::size_t>(grid.width) * static_cast<std::size_t>(grid.height);
  if (grid.mapped.size() < cells) return "player sight grid dimensions are invalid";
  for (const CoverageGrid& coverage : context.coverage) {
    // An empty coverage grid is accepted; one that has cells must cover the whole map.
    if (!coverage.empty() && coverage.size() < cells) return "coverage grid dimensions are invalid";
  }
  return context.flags & sight_flag::altitude ? altitude_error(context) : mask_error(context);
}

// --- Metal ---

const u8* TerrainGrid::at(i32 column, i32 row) const {
  const bool inside = column >= 0 && row >= 0 && column < width && row < height;
  // A place off the map takes the index just past the end, so the one test below handles it
  // together with a grid that has too few cells.
  const std::size_t cell = inside ? static_cast<std::size_t>(row) * width + column : cells.size();
  return cell < cells.size() ? &cells[cell] : nullptr;
}

i32 initialize_terrain_speed(SpeedUnit& unit, const TerrainGrid& grid, SpeedHost* host) {
  // Written as a negation so that NaN is turned away along with zero and negative values. The unit
  // and the host are then left untouched.
  if (!(unit.extracts_metal > 0)) return 0;
  i16 metal = 0;
  for (i32 row = unit.row; row < unit.row + unit.depth; ++row) {
    for (i32 column = unit.column; column < unit.column + unit.width; ++column) {
      // Each cell on the map adds one more than its value, so cells of 0, 0, 5 and 5 make 14.
      // Cells off the map add nothing.
      if (const u8* cell = grid.at(column, row)) metal = static_cast<i16>(metal + *cell + 1);
    }
  }
  unit.metal_extraction = unit.extracts_metal * metal;
  if (host) host->set_speed(metal);
  return metal;
}

}  // namespace zq::sim::visibility_state
