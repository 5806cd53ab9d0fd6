// Veterans: what a unit gains with the units that it has destroyed.
#include <algorithm>

#include "data/match-rules.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {

namespace {

// Turns a unit's kills into a level, and kills or level into percentages, a lead, an accuracy
// divisor and a capture level. The rules choose between a level for every five kills and a list of
// thresholds. Damage taken and reload time shrink with the level, while damage dealt grows.
constexpr i32 kills_per_level = 5;

// How words of the rules are numbered.
enum LevelSource : u8 { by_five_kills, by_thresholds };
enum LeadAfter : u8 { after_five_kills, after_first_threshold };
enum CaptureLevel : u8 { capture_by_five_kills, capture_extended };

// Kills at which a type rises: its own, or those of all types.
struct Thresholds {
  Thresholds(const Rules& rules, u16 type) : own(rules.unit_type(type)), model(rules->veterancy_model) {}
  // A type with its own list never falls back to the default one, even when its own count is 0.
  i32 count() const { return own.has_veterancy_thresholds ? own.veterancy_threshold_count : model.threshold_count; }
  i32 operator[](i32 i) const {
    return own.has_veterancy_thresholds ? own.veterancy_thresholds[i] : model.default_thresholds[i];
  }

  const data::match_rules::UnitTypeRules& own;
  const data::match_rules::VeterancyModel& model;
};

i32 counted_kills(const Rules& rules, u16 kills) {
  // Under thresholds the count is read as signed, so 40000 kills become -25536; otherwise it stays
  // 40000.
  return rules->veterancy_model.level_source == by_thresholds ? static_cast<i16>(kills) : kills;
}

i32 less_per_level(i32 per_level, i32 level, i32 cap) {
  // At 6 per level, level 3 and cap 10 this gives 82. A negative cap counts as 0 and leaves 100;
  // the outer limit keeps 30 per level at level 4 from going below 0.
  return 100 - std::min(per_level * std::min(level, std::max(cap, 0)), 100);
}

}  // namespace

i32 veterancy_level(const Rules& rules, u16 type, u16 kills) {
  if (rules->veterancy_model.level_source != by_thresholds) return kills / kills_per_level;
  const Thresholds thresholds(rules, type);
  // Unlike counted_kills this ends unsigned: 40000 kills become 4294941760 and pass every
  // threshold that is not negative.
  const u32 reached = static_cast<u32>(static_cast<i16>(kills));
  i32 level = 0;
  while (level < thresholds.count() && static_cast<u32>(thresholds[level]) <= reached) ++level;
  return level;
}

i32 veteran_damage_taken_percent(const Rules& rules, u16 type, u16 kills) {
  const auto& model = rules->veterancy_model;
  return less_per_level(model.damage_taken_per_level, veterancy_level(rules, type, kills), model.damage_taken_cap);
}

i32 veteran_damage_dealt_percent(const Rules& rules, u16 type, u16 kills) {
  const auto& model = rules->veterancy_model;
  i32 level = veterancy_level(rules, type, kills);
  // The cap limits the level and not the percentage, and only when the rules switch it on.
  if (model.damage_dealt_capped) level = std::min(level, std::max(model.damage_dealt_cap, 0));
  return 100 + level * model.damage_dealt_per_level;
}

i32 veteran_reload_percent(const Rules& rules, u16 type, u16 kills) {
  const auto& model = rules->veterancy_model;
  return less_per_level(model.reload_per_level, veterancy_level(rules, type, kills), model.reload_cap);
}

bool veteran_leads(const Rules& rules, u16 type, u16 kills) {
  // The comparison is strict: 5 kills already give level 1, but it takes 6 to lead.
  if (rules->veterancy_model.lead_after != after_first_threshold) return kills > kills_per_level;
  const Thresholds thresholds(rules, type);
  return thresholds.count() > 0 && counted_kills(rules, kills) > thresholds[0];
}

i32 veteran_accuracy_divisor(const Rules& rules, u16 type, u16 kills) {
  const auto& own = rules.unit_type(type);
  const i32 rate =
      own.has_veterancy_accuracy_rate ? own.veterancy_accuracy_rate : rules->veterancy_model.accuracy_rate_default;
  // Whole steps count, so 11 kills at rate 4 give 2; a rate of 0 or less gives 0 and is never
  // divided by.
  return rate > 0 ? counted_kills(rules, kills) / rate : 0;
}

i32 veteran_capture_level(const Rules& rules, u16 type, u16 kills) {
  if (rules->veterancy_model.capture_level != capture_extended) return kills / kills_per_level;
  const Thresholds thresholds(rules, type);
  const i32 count = thresholds.count(), reached = counted_kills(rules, kills);
  if (count == 0 || reached < thresholds[0]) return 0;
  const i32 last = thresholds[count - 1];
  if (reached <= last) {
    i32 level = 0;
    while (level < count && reached >= thresholds[level]) ++level;
    return level;
  }
  // Beyond the last threshold levels go on in steps as wide as the last one.
  if (count == 1) return last != 0 ? reached / last : 1;
  // With thresholds 3, 8 and 15, 30 kills give a step of 7 and level 3 + 15 / 7 = 5. Two equal
  // last thresholds give step 0, and the level then stays at the count.
  const i32 step = last - thresholds[count - 2];
  return step != 0 ? count + (reached - last) / step : count;
}

}  // namespace zq::sim::unit_health
