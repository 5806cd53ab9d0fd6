// Lines and rings of equal buildings: where each of them stands.
#pragma once

#include <optional>
#include <vector>

#include "base/numbers.h"

namespace zq::app {

struct BuildSlot {
  u16 x = 0, z = 0;  // its middle, in world units
  bool operator==(const BuildSlot&) const = default;
};

enum class LineKind : u8 { along_x = 1, along_z };

struct BuildLine {
  std::vector<BuildSlot> slots;
  LineKind kind = LineKind::along_x;
};

struct Plots {
  i32 width = 1, depth = 1;
};

struct WorldPoint {
  i32 x = 0, z = 0;  // world units
};

// None for a line of more than 1,000 buildings. `gap`: free plots between neighbours.
std::optional<BuildLine> line_build_slots(WorldPoint first, WorldPoint last, Plots building, i32 gap);

// Around a rectangle of plots, clockwise from its corner. `full` closes the corners of rings of small buildings.
std::vector<BuildSlot> ring_build_slots(WorldPoint corner, Plots inside, Plots building, bool full);

// Builders of a jagged line go back and forth less when the slots around its steps change places.
void optimize_dt_rows(BuildLine& line);

}  // namespace zq::app
