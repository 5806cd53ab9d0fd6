// The rules of a match, as they are handed on. Who asks for one of them reads `data/match-rules.h`, and so a new rule
// rebuilds those alone.
#pragma once

#include <cstddef>
#include <span>

#include "base/numbers.h"

namespace zq::data::match_rules {

struct AiRules;
struct MatchRules;
extern const MatchRules baseline_match_rules;  // the game without a mod

constexpr std::size_t veterancy_threshold_limit = 32;

struct AiDifficultyNames {
  bool on = false;
  u8 names[3] = {0, 1, 2};  // by difficulty: 0 Easy, 1 Medium, 2 Hard
};

// What a profile binds to keys of its own in the unit files.
struct UnitTypeRules {
  u16 veterancy_thresholds[veterancy_threshold_limit] = {};
  u8 veterancy_threshold_count = 0;
  bool has_veterancy_thresholds = false;
  u16 veterancy_accuracy_rate = 0;
  bool has_veterancy_accuracy_rate = false;
  u8 build_facings = 0;  // bits 0 to 3: south, east, north, west
};

// The same for weapons.
struct WeaponTypeRules {
  u8 not_to_air = 0;
  u8 surface_fire = 0;
  u8 not_to_underwater = 0;
  u8 no_map_alert = 0;
};

// All rules of one match. What it points to outlives it.
class MatchRulesView {
 public:
  constexpr MatchRulesView() = default;
  constexpr explicit MatchRulesView(const MatchRules* rules, std::span<const UnitTypeRules> units = {},
                                    std::span<const WeaponTypeRules> weapons = {})
      : rules_(rules), units_(units), weapons_(weapons) {}

  constexpr const MatchRules& rules() const { return rules_ ? *rules_ : baseline_match_rules; }
  constexpr const MatchRules* operator->() const { return &rules(); }
  const AiRules& ai() const;
  // Types and weapons beyond the rows have no rules of their own.
  constexpr const UnitTypeRules& unit_type(std::size_t type_id) const {
    return type_id < units_.size() ? units_[type_id] : no_unit_rules;
  }
  constexpr const WeaponTypeRules& weapon(std::size_t weapon_id) const {
    return weapon_id < weapons_.size() ? weapons_[weapon_id] : no_weapon_rules;
  }

 private:
  static constexpr UnitTypeRules no_unit_rules{};
  static constexpr WeaponTypeRules no_weapon_rules{};

  const MatchRules* rules_ = nullptr;
  std::span<const UnitTypeRules> units_;
  std::span<const WeaponTypeRules> weapons_;
};

}  // namespace zq::data::match_rules
