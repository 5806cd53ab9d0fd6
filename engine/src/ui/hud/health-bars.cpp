/*
 * Decides whether a unit gets a health bar and a squad digit, and works out the bar's size,
 * rectangles and colours for whoever draws it. The size depends only on the zoom, so one
 * `HealthBarSize` can serve many units.
 */
#include "ui/hud/health-bars.h"

#include <algorithm>
#include <cmath>

#include "data/legacy-defs.h"
#include "view/world-view.h"

namespace zq::ui::hud {
namespace {

// Bars shrink more slowly than the map: at a sixth of its size they still have a third of theirs.
f32 health_bar_scale(f32 zoom) {
  static const f32 slowness = std::log(3.0f) / std::log(6.0f);
  return std::clamp(std::pow(std::max(zoom, 0.0f), slowness), 1.0f / 3, 1.0f);
}

}  // namespace

bool draws_health_bar(const WorldView& view, const Unit& unit) {
  return (view.display_flags & display_option::damage_bars) && unit.player_id == view.world.viewing_player;
}

bool draws_squad_digit(const WorldView& view, const Unit& unit) {
  return draws_health_bar(view, unit) && unit.squad > 0;
}

// Gives a digit for squads 0 to 9 only.
char squad_digit(const Unit& unit) { return static_cast<char>('0' + unit.squad); }

HealthBarSize health_bar_size(f32 zoom) {
  const f32 scale = health_bar_scale(zoom);
  const auto scaled = [scale](f32 value) { return static_cast<i32>(std::lround(value * scale)); };
  // At a third of full scale this gives 6, 1 and 3; the height never drops to 0.
  return {scaled(17), std::max(scaled(2), 1), scaled(10)};
}

std::optional<HealthBar> unit_health_bar(const Unit& unit, const UnitDef* definition, i32 x, i32 y,
                                         const HealthBarSize& size) {
  constexpr u8 background = 0, good = 10, middle = 14, low = 12;
  // Also keeps the division by `most` below from dividing by zero.
  if (unit.health <= 0 || !definition || definition->max_damage <= 0) return std::nullopt;
  const i32 most = definition->max_damage, health = std::min<i32>(unit.health, most);  // missions may give more
  const i32 width = size.half_width, height = size.half_height;
  HealthBar bar;
  bar.outer = {x - width, y - height, x + width, y + height};
  const i32 left = x - width + 1;
  // With a half width of 17 the inside is 32 wide, so half health fills 16.
  bar.inner = {left, y - height + 1, left + (2 * width - 2) * health / most, y + height - 1};
  bar.background = background;
  // Divides before multiplying: of 100, health from 67 is good, 34 to 66 middle, and up to 33 low.
  bar.fill = health > most / 3 * 2 ? good : health > most / 3 ? middle : low;
  return bar;
}

}  // namespace zq::ui::hud
