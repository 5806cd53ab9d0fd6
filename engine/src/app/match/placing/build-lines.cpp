/*
 * Works out where equal buildings stand in a row or around a rectangle. A line is walked in equal
 * steps along its longer side and shifted sideways plot by plot; a ring is made of four runs, one
 * for each side. The reordering works on a finished line and changes only the sequence of its
 * slots, not the places taken.
 */
#include "app/match/placing/build-lines.h"

#include <cstdlib>
#include <utility>

#include "base/measures.h"

namespace zq::app {
namespace {

// Counts steps and not buildings: 999 steps make 1,000 slots.
constexpr i32 longest_line = 999;

BuildSlot slot_at(i32 x, i32 z) { return {static_cast<u16>(x), static_cast<u16>(z)}; }

i32 step_towards(i32 way) { return way > -plot_size ? plot_size : -plot_size; }

}  // namespace

std::optional<BuildLine> line_build_slots(WorldPoint first, WorldPoint last, Plots building, i32 gap) {
  const i32 across = last.x - first.x, down = last.z - first.z;
  const i32 columns = std::abs(across) / plot_size, rows = std::abs(down) / plot_size;
  const bool along_x = rows < columns;
  const i32 pitch = (along_x ? building.width : building.depth) + gap;
  const i32 count = (along_x ? columns : rows) / pitch, sideways = along_x ? rows : columns;
  if (count > longest_line) return {};

  BuildLine line;
  line.kind = along_x ? LineKind::along_x : LineKind::along_z;
  i32 x = first.x, z = first.z, error = -count;
  i32& along = along_x ? x : z;
  i32& aside = along_x ? z : x;
  const i32 along_step = pitch * step_towards(along_x ? across : down),
            aside_step = step_towards(along_x ? down : across);
  for (i32 i = 0; i <= count; ++i) {
    // Ten plots across and two down, with buildings two wide and no gap, give 5 steps. The error
    // starts at -5 and grows by 4, so it reaches 0 or more at slots 1 and 3, and the six slots lie
    // 0, 0, 1, 1, 2, 2 plots aside.
    error += 2 * sideways;
    line.slots.push_back(slot_at(x, z));
    // With no steps, taking off 2 * 0 would never bring the error below 0, hence the test of the
    // count.
    for (; count != 0 && error >= 0; error -= 2 * count) aside += aside_step;
    along += along_step;
  }
  return line;
}

std::vector<BuildSlot> ring_build_slots(WorldPoint corner, Plots inside, Plots building, bool full) {
  const bool closes = full && building.width < 3 && building.depth < 3;
  // The building added to the quotient fills the corner past the side's end. A length of 4 and a
  // size of 2 give 3; a length of 5 gives 3 too, or 4 when the ring closes.
  const auto side = [closes](i32 length, i32 size) { return length / size + 1 + (closes && length % size != 0); };
  const i32 columns = side(inside.width, building.width), rows = side(inside.depth, building.depth);
  const i32 half_width = building.width * plot_size / 2, half_depth = building.depth * plot_size / 2;
  const i32 right = corner.x + inside.width * plot_size, bottom = corner.z + inside.depth * plot_size;

  std::vector<BuildSlot> slots;
  for (i32 i = 0; i < columns; ++i)
    slots.push_back(slot_at(corner.x + half_width + 2 * half_width * i, corner.z - half_depth));
  for (i32 i = 0; i < rows; ++i)
    slots.push_back(slot_at(right + half_width, corner.z + half_depth + 2 * half_depth * i));
  for (i32 i = 0; i < columns; ++i)
    slots.push_back(slot_at(right - half_width - 2 * half_width * i, bottom + half_depth));
  for (i32 i = 0; i < rows; ++i)
    slots.push_back(slot_at(corner.x - half_width, bottom - half_depth - 2 * half_depth * i));
  return slots;
}

void optimize_dt_rows(BuildLine& line) {
  auto& slots = line.slots;
  if (slots.size() <= 3) return;
  const bool along_x = line.kind == LineKind::along_x;
  const auto aside = [&](std::size_t i) { return along_x ? slots[i].z : slots[i].x; };
  const auto swap_along = [&](std::size_t a, std::size_t b) {
    along_x ? std::swap(slots[a].x, slots[b].x) : std::swap(slots[a].z, slots[b].z);
  };
  for (std::size_t i = 1; i + 3 <= slots.size();) {
    // Sideways places are equal here, so swapping the other coordinate swaps whole slots. Six
    // slots at 0, 0, 1, 1, 2, 2 aside come out in the order 0, 1, 3, 2, 4, 5; the first one stays.
    if (aside(i) == aside(i + 2)) {
      swap_along(i, i + 2);
      i += 3;
    } else if (aside(i) == aside(i + 1)) {
      swap_along(i, i + 1);
      i += 2;
    } else {
      ++i;
    }
  }
}

}  // namespace zq::app
