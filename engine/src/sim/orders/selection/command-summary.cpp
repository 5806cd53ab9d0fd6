/*
 * Condenses the live records of a match into small summaries and picks order kinds from them. One
 * summary describes the unit that acts and another the unit acted upon, each gathered from the
 * unit's record, its definition and the match's side tables. The move choice needs only the first;
 * the repair choice joins both into one eligibility question before it picks a kind. Summaries are
 * filled anew on each call, so one that is kept does not follow later changes to the unit. A kind
 * of 0 means that no order fits.
 */
#include "sim/orders/selection/command-summary.h"

#include "data/definitions/unit-definitions.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::match_runtime {

CommandSource command_source(Match& match, const unit_spawn::Slot& unit) {
  const zq::UnitDef& def = match_unit_def(match, unit.legacy);
  const combat_state::UnitWeapons& weapons = match.arms->unit_weapons.at(unit.index);
  // An empty weapon slot reads as no flags at all, so callers need no test of their own.
  const auto flags = [&](u32 slot) { return weapons.bound[slot] ? weapons.bound[slot]->flags : 0; };
  CommandSource source;
  source.can_move = def.ability_flags & unit_ability_move;
  source.can_attack = def.ability_flags & unit_ability_attack;
  source.has_movement = match.movement->ground_runtimes.at(unit.index) != nullptr;
  source.state_flags = unit.legacy.state_flags;
  source.unit_flags = def.unit_flags;
  source.weapon0_flags = flags(0);
  source.weapon1_flags = flags(1);
  // These flags come from the unit's own weapon slot, while weapon1_flags come from the weapon
  // bound to it.
  source.weapon1_slot_flags = unit.legacy.weapons[1].weapon_flags;
  // The test for a bound weapon must stand first, as the lookup reads its id through the pointer.
  source.surface_fire = weapons.bound[0] && match.rules_view().weapon(weapons.bound[0]->id).surface_fire != 0;
  source.abilities = def.ability_flags;
  source.waterline = def.waterline;
  source.transport_capacity = def.transport_capacity;
  source.transport_size = def.transport_size;
  source.loaded = static_cast<i32>(loaded_child_count(match, unit.legacy));
  return source;
}

CommandTarget command_target(Match& match, const unit_spawn::Slot& unit, const zq::Unit& target) {
  const zq::UnitDef& def = match_unit_def(match, target);
  CommandTarget summary;
  summary.allied = allied(match, unit.legacy.player_id, target.player_id);
  summary.state_flags = target.state_flags;
  summary.unit_flags = def.unit_flags;
  summary.abilities = def.ability_flags;
  // Whole units, rounded down: a y of 18.5 gives 18 and one of -0.5 gives -1. The full 16.16 value
  // is kept in y.
  summary.height = static_cast<i16>(target.y >> 16);
  summary.model_height = static_cast<i16>(def.model_height >> 16);
  summary.has_movement = match.movement->ground_runtimes.at(target.index) != nullptr;
  summary.health = target.health;
  summary.full_health = static_cast<i32>(def.max_damage);
  // Without metadata the lift size and class keep the defaults of CommandTarget.
  if (const auto* where = match.fields(match.slots[target.index]).metadata) {
    summary.lift_size = where->footprint_x;
    summary.lift_class = where->min_water_depth;  // what swims only the air can lift
  }
  summary.y = target.y;
  summary.model_height_fixed = def.model_height;
  summary.build_remaining = target.build_remaining;
  return summary;
}

// A move is resolved without a target unit, hence the null.
u8 move_command_kind(Match& match, const unit_spawn::Slot& unit) {
  const auto name = resolve_combat_command(OrderCommand::move, command_source(match, unit), nullptr,
                                           static_cast<u8>(match.world.sea_level));
  return name ? combat_order_kind(*name) : 0;
}

// Ability, unit flags and waterline come from the builder; health, layer and heights come from the
// unit to be repaired. Whether the two are allied is not passed on.
bool can_repair(Match& match, const unit_spawn::Slot& builder, const simulation_state::Unit& unit) {
  const CommandSource source = command_source(match, builder);
  const CommandTarget target = command_target(match, builder, unit.legacy);
  RepairEligibility repair;
  repair.unit_flags = source.unit_flags;
  repair.abilities = source.abilities;
  repair.waterline = source.waterline;
  repair.health = target.health;
  repair.full_health = target.full_health;
  repair.layer = static_cast<u8>(unit.legacy.state_flags & unit_state::layer_mask);
  repair.height = target.height;
  repair.model_height = target.model_height;
  repair.sea_level = static_cast<u8>(match.world.sea_level);
  return can_repair_target(repair);
}

u8 repair_command_kind(Match& match, const unit_spawn::Slot& builder, const simulation_state::Unit& unit) {
  using namespace data::mission_types;
  // Units out of play are turned away before any summary is built.
  if (!(unit.legacy.state_flags & unit_state::in_play) || !can_repair(match, builder, unit)) return 0;
  const bool flies = match_unit_def(match, builder.legacy).unit_flags & unit_flag_can_fly;
  // What is still being built gets help with building, even if it is damaged too. Whether the
  // flying kind is used depends on the builder, not on the unit it works on.
  if (unit.legacy.build_remaining != 0) return flies ? vtol_help_build : help_build;
  return flies ? vtol_repair_unit : repair_unit;
}

}  // namespace zq::sim::match_runtime
