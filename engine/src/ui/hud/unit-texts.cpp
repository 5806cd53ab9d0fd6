/*
 * Formats a unit's kills, costs and movement as text for the interface. Words mostly go through
 * the caller's translate function, numbers are put in as they are, and nothing is kept between
 * calls.
 */
#include "ui/hud/unit-texts.h"

#include <algorithm>
#include <cstdio>

namespace zq::ui::hud {
namespace {

std::string printed(const char* format, f64 value) {
  char text[48];
  std::snprintf(text, sizeof text, format, value);
  return text;
}

// Cuts the fraction instead of rounding: 99.9 gives "99".
std::string whole_text(f32 value) { return std::to_string(static_cast<i64>(value)); }

}  // namespace

std::string kill_count_text(u16 kills, Translate translate) {
  constexpr u16 veteran = 5;
  const std::string text = std::to_string(kills) + " " + translate(kills == 1 ? "kill" : "kills");
  return kills < veteran ? text : text + " - " + translate("Veteran");
}

std::string kill_count_text(u16 kills, u32 level, Translate translate) {
  if (level == 0) return std::to_string(kills) + " " + translate(kills == 1 ? "kill" : "kills");
  return std::to_string(kills) + " " + translate("kills") + " - Vet" + std::to_string(level);
}

// With rising thresholds, the place of the first one above the kills is the count of those
// reached: of 5, 10 and 20, 12 kills reach two. An equal count reaches its threshold, and an empty
// list gives 0.
u32 veterancy_label_level(std::span<const i32> thresholds, u16 kills) {
  const auto above = std::ranges::find_if(thresholds, [kills](i32 threshold) { return threshold > kills; });
  return static_cast<u32>(above - thresholds.begin());
}

// The result may point into `caption`, whose text must then outlive it.
std::string_view shown_unit_caption(std::string_view caption, bool correct) {
  return correct && caption == "Ressurection failed" ? "Resurrection failed" : caption;
}

std::vector<UnitProperty> unit_properties(const UnitDef& definition, i32 ticks_per_second, Translate translate) {
  // At 30 ticks a second a velocity of 65536 gives 0.4 * 30 = 12.0 m/s.
  const f64 metres = 0.4 * ticks_per_second / 65'536;  // a second, from a distance a tick
  const bool moves = definition.bmcode != 0;
  const auto movement = [&](const char* format, f64 value, const char* unit) {
    return moves ? printed(format, value) + " " + translate(unit) : translate("N/A");
  };
  // A full turn is 65536, so a turn rate of 1092 at 30 ticks a second gives 179.96 degrees, shown
  // as 180.
  return {
      {translate("Cost"), {}},
      {translate("Energy"), whole_text(definition.build_cost_energy)},
      {translate("Metal"), whole_text(definition.build_cost_metal)},
      {translate("Build Time"), std::to_string(definition.build_time)},
      {translate("Statistics"), {}},
      {translate("Max Velocity"), movement("%.1f", definition.max_velocity * metres, "m/s")},
      {translate("Acceleration"), movement("%.2f", definition.acceleration * metres, "m/s/s")},
      {translate("Turn Rate"), movement("%.0f", definition.turn_rate * ticks_per_second * 360.0 / 65'536, "deg/s")}};
}

}  // namespace zq::ui::hud
