// Movement map: where units of one movement class can go.
#include <algorithm>

#include "sim/orders/map/spatial-state.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::ground_orders {

namespace {

using spatial_state::passage::closed, spatial_state::passage::bad, spatial_state::passage::good;
constexpr u32 rows_in_word = 16;
constexpr u32 parked_ticks = 30;  // after which a standing unit counts as an obstacle

// Raising `now` to 30 first keeps the unsigned difference from wrapping: tick 20 gives 0, tick 100
// gives 70.
u32 threshold_at(u32 now) { return std::max(now, parked_ticks) - parked_ticks; }

// What a row or column of single plots makes of a footprint: its worst plot, and bad when a neighbour is worse than
// good. `plots` begins two places before the first one and ends a footprint after the last.
u8 worst_of(const u8* plots, i32 size) {
  const u8 worst = *std::min_element(plots, plots + size);
  return worst == good && (plots[-1] < good || plots[size] < good) ? bad : worst;
}

}  // namespace

OccupancyRectangle occupancy_rectangle(const zq::Unit& unit) {
  return {unit.footprint_x, unit.footprint_z, unit.footprint_width, unit.footprint_depth};
}

// Each word holds 16 rows of one column, so 40 rows take 3 words a column. Nothing is sampled yet;
// the cells are zero until `rebuild`, `refresh` or `store` fills them.
MovementMap::MovementMap(u32 plots_wide, u32 plots_high, i16 class_width, i16 class_depth,
                         const MovementMapSampler& map_sampler)
    : width(plots_wide),
      height(plots_high),
      footprint_width(class_width),
      footprint_depth(class_depth),
      sampler(&map_sampler),
      cells(std::size_t{plots_wide} * ((plots_high + rows_in_word - 1) / rows_in_word)) {}

u8 MovementMap::cell(i32 x, i32 z) const {
  // A negative coordinate becomes a huge unsigned one, so one comparison covers both edges. Row 20
  // lies in the second band of words, at bit 8.
  const u32 column = static_cast<u32>(x), row = static_cast<u32>(z);
  if (column >= width || row >= height) return closed;
  return cells[column + std::size_t{width} * (row / rows_in_word)] >> (2 * (row % rows_in_word)) & 3;
}

void MovementMap::store(i32 x, i32 z, u8 value) {
  const u32 column = static_cast<u32>(x), row = static_cast<u32>(z), shift = 2 * (row % rows_in_word);
  if (column >= width || row >= height) return;
  u32& word = cells[column + std::size_t{width} * (row / rows_in_word)];
  word = (word & ~(3u << shift)) | (value & 3u) << shift;
}

void MovementMap::refresh(const OccupancyRectangle& r) {
  // Covers each place whose footprint or ring touches the rectangle. With a footprint 2 wide and a
  // rectangle at 10, 3 wide, that is x from 8 to 13.
  const i32 first_x = std::max(r.x - footprint_width, 0),
            last_x = std::min<i32>(r.x + r.width + 1, static_cast<i32>(width));
  const i32 first_z = std::max(r.z - footprint_depth, 0),
            last_z = std::min<i32>(r.z + r.depth + 1, static_cast<i32>(height));
  for (i32 z = first_z; z < last_z; ++z) {
    for (i32 x = first_x; x < last_x; ++x) store(x, z, sampler->classify_cell(x, z));
  }
}

void MovementMap::rebuild() {
  const i32 columns = static_cast<i32>(width), rows = static_cast<i32>(height);
  const i32 across = std::max<i32>(footprint_width, 1), down = std::max<i32>(footprint_depth, 1);
  constexpr i32 border = 2;

  // Plots past the edges read as closed, so a footprint that sticks out is closed and one that
  // touches the edge is at best bad.
  std::vector<u8> line(static_cast<std::size_t>(border + columns + across + 1), closed);
  for (i32 z = 0; z < rows; ++z) {
    for (i32 x = 0; x < columns; ++x) line[static_cast<std::size_t>(border + x)] = sampler->classify_plot(x, z);
    for (i32 x = 0; x < columns; ++x) store(x, z, worst_of(&line[static_cast<std::size_t>(border + x)], across));
  }
  line.assign(static_cast<std::size_t>(border + rows + down + 1), closed);
  for (i32 x = 0; x < columns; ++x) {
    // The column is copied out first, since this pass overwrites cells that the next place still
    // needs as its neighbour.
    for (i32 z = 0; z < rows; ++z) line[static_cast<std::size_t>(border + z)] = cell(x, z);
    for (i32 z = 0; z < rows; ++z) store(x, z, worst_of(&line[static_cast<std::size_t>(border + z)], down));
  }
}

void MovementMap::prepare_search(const OccupancyRectangle& unit, u32& stamp, std::span<const OccupancyChange> changes,
                                 u32 now) {
  const u32 before = threshold, own_stamp = stamp;
  threshold = threshold_at(now);
  stamp = now;  // the unit must not stand in its own way
  // Below the old threshold the unit counted as an obstacle, so its surroundings are sampled again
  // under the borrowed stamp.
  if (own_stamp < before) refresh(unit);
  if (before != threshold) {
    for (const OccupancyChange& change : changes) {
      // Only units whose stamp the threshold has just passed turn from moving to standing. When it
      // goes from 70 to 80, a stamp of 75 counts, while 60 was dealt with before and 80 still
      // moves.
      if (change.valid && change.stamp >= before && change.stamp < threshold) refresh(change.rectangle);
    }
  }
  stamp = own_stamp;
}

bool MovementMap::is_prepared(u32 now) const { return threshold == threshold_at(now); }

void MovementMap::release_unit(const OccupancyRectangle& unit, u32 stamp) {
  // Puts a standing unit back into the map after `prepare_search` took it out for its own search.
  if (stamp < threshold) refresh(unit);
}

}  // namespace zq::sim::ground_orders
