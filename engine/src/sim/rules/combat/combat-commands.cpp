// Combat commands: the choice among the kinds of order.
#include "sim/rules/combat/combat-commands.h"

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/weapons/ballistics.h"

namespace zq::sim::match_runtime {

namespace {

using Name = std::optional<std::string_view>;
// Turns an attack or move command into the name of an order kind by testing flags in a fixed
// order, where the first match wins. The entry point drops targets that are not in play, then
// attack checks the weapons before it picks a name, and move tries care, loading and guarding
// before plain movement. Nothing is stored between calls. Two answers must be kept apart: an empty
// optional means the unit cannot do it, while this constant gives an optional that holds an empty
// name.
constexpr std::string_view nothing{};

u8 layer_of(u32 state_flags) { return state_flags & unit_state::layer_mask; }
// Compares the whole layer value instead of testing a bit, because the layers are numbered: 2 is
// in the air, and a 3 would not count.
bool airborne(u8 layer) { return layer == unit_state::in_air; }

bool first_is_water_weapon(const CommandSource& source) { return source.weapon0_flags & weapon_flag_water_weapon; }
// The flags of the second weapon count only when its slot holds one.
bool second_is_water_weapon(const CommandSource& source) {
  return (source.weapon1_slot_flags & combat_state::WeaponSlot::has_weapon) &&
         (source.weapon1_flags & weapon_flag_water_weapon);
}

// One ordinary weapon in the second slot is enough to make this false, and so is a first weapon
// with surface fire.
bool only_hits_what_swims(const CommandSource& source) {
  const bool second = source.weapon1_slot_flags & combat_state::WeaponSlot::has_weapon;
  return first_is_water_weapon(source) && !source.surface_fire && (!second || second_is_water_weapon(source));
}
// Height goes from world units to 16.16, so 40 becomes 2,621,440. Any i16 height still fits an i32
// after this.
bool out_of_the_water(const CommandTarget& target, u8 sea_level) {
  return ballistics::leaves_the_water(
      {{0, target.height * 65536, 0}, target.model_height, target.state_flags, target.unit_flags}, sea_level);
}

// A unit with a dropped first weapon never gets here with a flying target, since can_attack
// refuses that pair. Dropping is tested before hovering, so a unit with both flags gets AirStrike.
Name air_attack(const CommandSource& source, bool target_flies) {
  if (target_flies) return "AirToAir";
  if (source.weapon0_flags & weapon_flag_dropped) return "AirStrike";
  return source.unit_flags & unit_flag_hover_attack ? "AirToGroundHover" : "AirToGround";
}

// Movement is tested before the kamikaze flag, so an armed kamikaze unit that can move gets
// Attack_Chase. One that neither flies nor moves, and is no structure or kamikaze, gets the empty
// name.
Name attack_enemy(const CommandSource& source, const CommandTarget& target) {
  if (source.unit_flags & unit_flag_can_fly) return air_attack(source, target.unit_flags & unit_flag_can_fly);
  if (source.has_movement) return "Attack_Chase";
  if (source.state_flags & unit_state::structure) return "Attack_NoMove";
  return source.unit_flags & unit_flag_kamikaze ? "Attack_Kamikaze" : nothing;
}

Name attack_place(const CommandSource& source) {
  if (!(source.unit_flags & unit_flag_can_fly)) return "Suppress";
  return source.weapon0_flags & weapon_flag_dropped ? "AirStrike" : "AirToGround";
}

// Whether the unit's weapons are for that target, or for a place where there is none.
bool can_attack(const CommandSource& source, const CommandTarget* target, u8 sea_level) {
  const bool armed = source.state_flags & unit_state::armed, flies = source.unit_flags & unit_flag_can_fly;
  if (!source.can_attack || (!armed && !(source.unit_flags & unit_flag_kamikaze))) return false;
  // An unarmed kamikaze unit passes here, before the tests of weapon, layer and depth.
  if (!armed) return true;
  const bool to_air = source.weapon0_flags & weapon_flag_to_air_weapon;
  // A missing or allied target counts as a place, which a to-air first weapon cannot attack. This
  // must come before the lines below, which read the target.
  if (!target || target->allied) return !to_air;

  const i32 top = target->height + target->model_height;
  const bool water_weapon = first_is_water_weapon(source) || second_is_water_weapon(source);
  if (to_air && !airborne(layer_of(target->state_flags))) return false;
  // Only a target wholly under water needs a water weapon. With the sea at 50, a top of 49 does
  // and a top of 50 does not.
  if (top < sea_level && !water_weapon) return false;
  if (only_hits_what_swims(source) && out_of_the_water(*target, sea_level)) return false;
  const bool hovers = source.unit_flags & unit_flag_can_hover;
  // Stricter than the test above: a water weapon in either slot is enough to refuse, even beside
  // an ordinary one. With the sea at 50, a top of 50 is refused and 49 passes.
  if (hovers && top >= sea_level && !source.surface_fire && water_weapon) return false;
  const bool bomber = flies && (source.weapon0_flags & weapon_flag_dropped);
  return !bomber || !(target->unit_flags & unit_flag_can_fly);
}

Name attack(const CommandSource& source, const CommandTarget* target, u8 sea_level) {
  if (!can_attack(source, target, sea_level)) return {};
  if (!(source.state_flags & unit_state::armed)) {
    return source.unit_flags & unit_flag_kamikaze ? "Attack_Kamikaze" : nothing;
  }
  return target && !target->allied ? attack_enemy(source, *target) : attack_place(source);
}

// What a builder does for a friend; none when that is not a matter of building.
Name care_for(const CommandSource& source, const CommandTarget& target, u8 sea_level) {
  const bool flies = source.unit_flags & unit_flag_can_fly;
  const bool lands = flies && (target.unit_flags & unit_flag_air_base);
  const RepairEligibility repair{.unit_flags = source.unit_flags,
                                 .abilities = source.abilities,
                                 .waterline = source.waterline,
                                 .health = target.health,
                                 .full_health = target.full_health,
                                 .layer = layer_of(target.state_flags),
                                 .height = target.height,
                                 .model_height = target.model_height,
                                 .sea_level = sea_level};
  // Repair and building help come before landing, so a flying builder sent to a damaged allied air
  // base repairs it. A base at full health fails this test and is landed on.
  if (can_repair_target(repair)) {
    if (target.build_remaining != 0) return flies ? "VTOL_HelpBuild" : "HelpBuild";
    if (target.health < target.full_health) return flies ? "VTOL_RepairUnit" : "RepairUnit";
  }
  return lands ? Name{"VTOL_Landing"} : Name{};
}

Name move_to_unit(const CommandSource& source, const CommandTarget& target, u8 sea_level) {
  const bool flies = source.unit_flags & unit_flag_can_fly;
  if (!target.allied) {
    if (source.abilities & unit_ability_capture) return "Capture";
    if (source.abilities & unit_ability_reclaim) return flies ? "VTOL_ReclaimUnit" : "ReclaimUnit";
  } else if (const Name care = care_for(source, target, sea_level)) {
    return care;
  }
  const LoadEligibility load{.unit_flags = source.unit_flags,
                             .abilities = source.abilities,
                             .transport_capacity = source.transport_capacity,
                             .transport_size = source.transport_size,
                             .loaded = source.loaded,
                             .target_abilities = target.abilities,
                             .has_movement = target.has_movement,
                             .layer = layer_of(target.state_flags),
                             .lift_size = target.lift_size,
                             .lift_class = target.lift_class,
                             .y = target.y,
                             .model_height_fixed = target.model_height_fixed,
                             .build_remaining = target.build_remaining,
                             .sea_level = sea_level};
  // Alliance plays no part in loading, so an enemy that is neither captured nor reclaimed can be
  // picked up too.
  if (can_load_target(load)) return flies ? "VTOL_Pickup" : "Ground_Pickup";
  if (target.allied && (source.abilities & unit_ability_guard)) return flies ? "VTOL_Follow" : "Follow_Ground";
  return flies ? "VTOL_Move" : "Move_Ground";
}

Name move(const CommandSource& source, const CommandTarget* target, u8 sea_level) {
  if (!source.can_move) return {};
  // Comes before the target is looked at, so a unit without movement gets QMove for a unit and a
  // place alike.
  if (!source.has_movement) return "QMove";
  if (target) return move_to_unit(source, *target, sea_level);
  return source.unit_flags & unit_flag_can_fly ? "VTOL_Move" : "Move_Ground";
}

}  // namespace

Name resolve_combat_command(OrderCommand command, const CommandSource& source, const CommandTarget* target,
                            u8 sea_level) {
  // A target out of play gives no order at all, rather than being treated as a place.
  if (target && !(target->state_flags & unit_state::in_play)) return {};
  if (command == OrderCommand::attack) return attack(source, target, sea_level);
  if (command == OrderCommand::move) return move(source, target, sea_level);
  return {};
}

u8 combat_order_kind(std::string_view name) { return data::mission_types::index_for_name(name); }

bool can_repair_target(const RepairEligibility& repair) {
  const i32 top = repair.height + repair.model_height;
  const bool flies = repair.unit_flags & unit_flag_can_fly;
  const bool dives = !flies || (repair.unit_flags & unit_flag_amphibious);
  // The depth limit depends on the builder. With the sea at 50, a waterline of 10 and a top of 42,
  // a ground builder may repair, since 42 is at least 40. A flying one may not, as it needs 50,
  // unless it is amphibious, which lifts the limit.
  return (repair.abilities & unit_ability_reclaim) && repair.health != repair.full_health && !airborne(repair.layer) &&
         (dives || top >= repair.sea_level) && (flies || top >= repair.sea_level - repair.waterline);
}

bool can_load_target(const LoadEligibility& load) {
  const bool flies = load.unit_flags & unit_flag_can_fly;
  // Capacity is a strict limit and size an inclusive one: with a capacity of 4, a fourth unit fits
  // and a fifth does not. A ground transport also needs a negative lift_class. The target's top
  // must be above the sea, so one exactly level with it is refused.
  return !(load.target_abilities & unit_ability_not_transportable) && (load.abilities & unit_ability_load) &&
         load.loaded < load.transport_capacity && load.has_movement && load.transport_size >= load.lift_size &&
         !airborne(load.layer) && (flies || load.lift_class < 0) &&
         load.sea_level * 65536 < load.y + load.model_height_fixed && load.build_remaining == 0;
}

}  // namespace zq::sim::match_runtime
