// Strategy: what computer players think each type of unit is worth.
#include <algorithm>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::combat_state {

namespace {

// Rates unit types for computer players from their costs, energy balance and weapons.
// strategic_refresh walks the type table, and for each type it takes the energy rate first, then
// the class, then three scores that lean on both. The results land in the classes and scores of
// the state, at the same index as the type. Energy rates are signed throughout: positive drains,
// negative supplies.
i8 score(f64 value) { return static_cast<i8>(std::clamp(value, 0.0, 100.0)); }

f32 rate_of(const StrategicType& type, const StrategicRefreshContext& context) {
  return energy_rate(type.energy_use, type.wind_generator, type.tidal_generator, context.wind_strength,
                     context.tidal_strength);
}

// Starts from a base, adds bonuses, then multiplies for scarcity, so the order of the steps
// matters. An armed type without special abilities that extracts no metal gets 71 - 50 = 21, and
// 84 while none is owned.
i8 attack_score(const StrategicType& type, const StrategicRefreshContext& context, f32 rate, i32 type_class,
                i32 owned) {
  if ((type.unit_flags & unit_flag_is_feature) || (type.abilities & unit_ability_load)) return 0;
  if (type.wind_generator != 0 && context.wind_limit < context.wind_reference / 2) return 0;

  i32 total = type.abilities & unit_ability_attack ? 71 : 51;
  if ((type.unit_flags & unit_flag_builder) && owned < 3) total += 30;
  if (rate < 0) total += 50;
  if (type.extracts_metal == 0) total -= 50;
  if (type.makes_metal) total += 25;
  if (type.unit_flags & unit_flag_can_fly) total += 40;
  if (type.sonar_distance != 0) total += 15;
  if (type.radar_distance != 0) total += 5;
  total += static_cast<i32>(std::clamp(type.energy_make, 0.0f, 30.0f));

  // The first of a kind is worth most.
  if (owned == 0) total *= 4;
  if (owned == 1) total *= 2;
  if (type.special >= 0) total *= 3;
  // Added after the multipliers, so the class counts once however rare the type is.
  if (context.reference_count / 2 < context.player_count) total += type_class / 2;
  return static_cast<i8>(std::min(total, 100));
}

}  // namespace

// The first source that is set decides: a type with its own use ignores wind and tide. Wind 20 at
// strength 0.5 gives -10, a supply.
f32 energy_rate(f32 use, f32 wind, f32 tidal, f32 wind_strength, f32 tidal_strength) {
  if (use != 0) return use;
  if (wind > 0) return -(wind * wind_strength);
  return tidal > 0 ? -(tidal * tidal_strength) : 0;
}

i32 threat_score(bool armed, std::span<const WeaponSummary, weapon_slot_count> weapons) {
  i32 result = armed ? 11 : 1;
  // Each division drops its remainder: range 450 and damage 100 add 4 + 2 + 5 = 11.
  for (const WeaponSummary& weapon : weapons) {
    if (weapon.present) result += weapon.range / 100 + weapon.damage / 40 + 5;
  }
  return std::clamp(result, -100, 100);
}

i32 classify_type(const StrategicType& type, const StrategicRefreshContext& context) {
  i32 economy = 11;
  if (rate_of(type, context) < 0) economy += 10;
  if (type.extracts_metal == 0) economy -= 10;
  if (type.makes_metal) economy += 10;
  // Truncated before the energy cost joins, so the two fractions can't add up to a whole point.
  i32 worth = trunc_i32(economy + type.build_cost_metal * 0.01);
  worth = trunc_i32(worth + type.build_cost_energy * 0.002);
  return std::clamp(threat_score(type.abilities & unit_ability_attack, type.weapons) + worth, -100, 100);
}

void strategic_refresh(StrategicRefreshState& state, std::span<const StrategicType> types,
                       const StrategicRefreshContext& context) {
  state.classes.assign(types.size(), 0);
  state.scores.assign(types.size(), {});
  // Index 0 stands for no type and keeps its zeros.
  for (std::size_t i = 1; i < types.size(); ++i) {
    const StrategicType& type = types[i];
    const f32 rate = rate_of(type, context);
    const i32 type_class = classify_type(type, context), owned = base::at_or(state.counts, i, 0);
    state.classes[i] = static_cast<i8>(type_class);
    // A supply of 10 with an energy cost of 2000 has a cost score of 50 - 5 = 45; a type that
    // drains energy ends at 0.
    state.scores[i] = {.attack = attack_score(type, context, rate, type_class, owned),
                       .economy = score((type.extracts_metal != 0 ? 100 : 0) - type.build_cost_metal * 0.02 +
                                        (type.makes_metal ? 25 : 0)),
                       .cost = score(rate * -5.0 + type.build_cost_energy * -0.0025)};
  }
}

}  // namespace zq::sim::combat_state
