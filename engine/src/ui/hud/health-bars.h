// Health bars: the small bars below the player's own units.
#pragma once

#include <optional>

#include "base/geometry.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct WorldView;
}

namespace zq::ui::hud {

bool draws_health_bar(const WorldView& view, const Unit& unit);
bool draws_squad_digit(const WorldView& view, const Unit& unit);
char squad_digit(const Unit& unit);

struct HealthBarSize {  // window pixels
  i32 half_width = 0, half_height = 0;
  i32 lift = 0;  // how far it lies below the unit's own point
};
HealthBarSize health_bar_size(f32 zoom);

// Colours are those of interfaces, 0 to 15. Both rectangles contain their last column and row.
struct HealthBar {
  Rect32 outer, inner;
  u8 background = 0, fill = 0;
};
// None for a unit without health. `definition` may be null.
std::optional<HealthBar> unit_health_bar(const Unit& unit, const UnitDef* definition, i32 x, i32 y,
                                         const HealthBarSize& size);

}  // namespace zq::ui::hud
