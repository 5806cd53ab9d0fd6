// Weapon slots: what a unit's three weapons aim at, and what they reach.
#include <algorithm>
#include <span>

#include "base/game-math.h"
#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/ballistics.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {

namespace {

using namespace base::game_math;

constexpr i32 lowest_ground_z = -32767;  // one more would mean that the target is a unit

const WeaponDef* slot_weapon(const World& world, const Unit& unit, u32 slot) {
  // Types are stored plus one, and an empty slot has type 0, so callers must be ready for null.
  return base::find_at(std::span(world.weapon_defs, weapon_type_count), unit.weapons[slot].weapon_type - 1);
}

// Drops the fraction of the 16.16 height and leaves whole world units.
i16 whole_height(const UnitDef& def) { return static_cast<i16>(def.model_height >> 16); }

ballistics::WeaponReachParameters reach_of(const World& world, const WeaponDef& weapon, const Rules& rules) {
  // Reach depends on the weapon's own data and also on rules kept under its id, which say what it
  // may fire at.
  const auto& own = rules.weapon(weapon.weapon_id);
  return {.flags = weapon.flags,
          .range = weapon.range,
          .ballistics = {weapon.velocity, weapon.min_barrel_angle, world.gravity, rules->weapons_high_arc_ballistic.on},
          .not_to_air = own.not_to_air,
          .surface_fire = own.surface_fire,
          .not_to_underwater = own.not_to_underwater};
}

ballistics::ReachUnitGeometry geometry_of(const Unit& unit, const UnitDef& def) {
  return {unit.place(), whole_height(def), unit.state_flags, def.unit_flags};
}

}  // namespace

// Not called by the engine.
i32 weapon_muzzle_offset(const Unit& unit, u32 slot) { return unit.weapons[slot].muzzle_offset; }

// Not called by the engine.
void set_weapon_muzzle_offset(Unit& unit, u32 slot, i32 offset) { unit.weapons[slot].muzzle_offset = offset; }

void arm_weapon_slot(UnitWeapon& record, const combat_state::WeaponSlot& slot,
                     const combat_state::WeaponDefinition* definition) {
  // Empties the stockpile and the reload time along with the new weapon. The aim and target fields
  // are not touched here.
  record.weapon_flags = slot.flags;
  // One more than the id, so that a weapon with id 0 differs from an empty slot.
  record.weapon_type = definition ? definition->id + 1u : 0;
  record.stockpile = 0;
  record.reload_left = 0;
  record.muzzle_offset = slot.muzzle_offset;
}

void record_aim_result(UnitWeapon& record, i32 result) {
  // A result of 0 changes nothing, so a slot that is already ready stays ready.
  if (result != 0) record.aim_ready = 1;
}

Unit* slot_target_unit(const World& world, const Unit& unit, u32 slot) {
  const UnitWeapon* const record = base::find_at(unit.weapons, slot);
  // A slot number beyond the unit's weapons gives null, as does a slot with no target unit.
  return record ? unit_of(world, record->target()) : nullptr;
}

void aim_slot_at_unit(Unit& unit, const Unit& target, u32 slot) {
  // The two target fields serve two purposes: with the marker in `target_z` the first holds a
  // unit's index, otherwise they hold x and z of a point. Both must be written together.
  unit.weapons[slot].target_unit = static_cast<i16>(target.index);
  unit.weapons[slot].target_z = no_weapon_target;
  unit.work_flags &= static_cast<u16>(~simulation_state::wake::weapon_events);
}

void aim_slot_at_point(Unit& unit, const FixedVec3& point, u32 slot) {
  unit.weapons[slot].target_unit = static_cast<i16>(point.x >> 16);
  // The floor keeps a point at the very edge from being read as the marker for a unit.
  unit.weapons[slot].target_z = static_cast<i16>(std::max(point.z >> 16, lowest_ground_z));
  unit.work_flags &= static_cast<u16>(~simulation_state::wake::weapon_events);
}

bool slot_reaches_unit(const World& world, const Unit& unit, const Unit& target, u32 slot, const Rules& rules) {
  const WeaponDef* weapon = slot_weapon(world, unit, slot);
  const UnitDef *own = definition_of(world, unit), *other = definition_of(world, target);
  // All three definitions must exist before the geometry is built from them; a missing one counts
  // as out of reach.
  return weapon && own && other &&
         ballistics::weapon_can_reach(reach_of(world, *weapon, rules), geometry_of(unit, *own),
                                      geometry_of(target, *other), static_cast<u8>(world.sea_level));
}

bool slot_reaches_point(const World& world, const Unit& unit, const FixedVec3& point, u32 slot, const Rules& rules) {
  const WeaponDef* weapon = slot_weapon(world, unit, slot);
  const UnitDef* def = definition_of(world, unit);
  // Uses its own test rather than that for units, since a point has no height, state or type flags
  // to judge.
  return weapon && def &&
         ballistics::fire_can_reach(reach_of(world, *weapon, rules), {unit.place(), whole_height(*def)}, point,
                                    static_cast<u8>(world.sea_level));
}

i32 point_distance(const FixedVec3& a, const FixedVec3& b) {
  // Whole world units, with the fraction dropped: offsets of 3, 4 and 0 units give 5.
  return truncated_length(a.x - b.x, a.y - b.y, a.z - b.z) >> 16;
}

Angles bearing_toward(const FixedVec3& from, const FixedVec3& to) {
  // A way of 40000 world units is 2621440000 in fixed point, too much for an i32, while its half
  // fits. The height is halved as well below, so the pitch comes out the same.
  const i32 half_away = static_cast<i32>(distance(from.x - to.x, from.z - to.z) / 2);  // the whole may not fit
  return {static_cast<u16>(direction(from.x - to.x, from.z - to.z)),
          static_cast<u16>(direction((to.y - from.y) / 2, half_away))};
}

bool lead_applies(const WeaponDef& weapon, const Unit& shooter, bool target_has_movement, const Rules& rules) {
  // The test for velocity matters because the lead is worked out by dividing by it.
  return target_has_movement && !(weapon.flags & weapon_flag_cruise) && weapon.velocity != 0 &&
         unit_health::veteran_leads(rules, shooter.type_index, shooter.kill_count);
}

// Four fifths of the way that the target makes while the shot flies.
FixedVec3 veteran_lead_offset(const WeaponDef& weapon, const FixedVec3& shooter, const FixedVec3& target,
                              const FixedVec3& target_velocity) {
  if (weapon.velocity == 0) return {};
  const i64 length = truncated_length(shooter.x - target.x, shooter.y - target.y, shooter.z - target.z);
  // Flight time in ticks as 16.16: 100 world units at 10 per tick give 10 * 65536.
  const i64 flight = length * 65536 / weapon.velocity;
  const i32 velocity[3] = {target_velocity.x, target_velocity.y, target_velocity.z};
  i32 offset[3];
  // 52428 / 65536 is just under four fifths, so those 10 ticks count as almost 8 of the target's
  // movement.
  scale_vector_fixed(offset, velocity, static_cast<i32>(flight * 52428 >> 16));
  return {offset[0], offset[1], offset[2]};
}

// --- Interception ---

i32 find_interceptor_target(const World& world, const Unit& unit, u32 slot) {
  const WeaponDef* interceptor = slot_weapon(world, unit, slot);
  // Without a stockpiled round there is nothing to fire, so no search is made.
  if (!interceptor || unit.weapons[slot].stockpile == 0) return 0;
  const std::span<const Projectile> shots{world.projectiles, static_cast<std::size_t>(world.projectile_count)};
  const u32 reach = static_cast<u32>(interceptor->coverage) * 65536;
  // One unsigned comparison tests both sides. With reach 100, a difference of -80 gives 20 and
  // passes, while -150 gives -50, which wraps to a huge number and fails. Tested on x and z, this
  // covers a square, not a circle.
  const auto covers = [&](i32 own, i32 target) { return static_cast<u32>(own - target) + reach <= reach * 2; };
  for (const Projectile& shot : shots) {
    const WeaponDef* weapon = projectile_weapon(world, shot);
    if (shot.owner == unit.player_id || !weapon || !(weapon->flags & weapon_flag_targetable)) continue;
    // It is where the shot is aimed that must be covered, not where it is now.
    if (!covers(unit.x, shot.target.x) || !covers(unit.z, shot.target.z)) continue;
    const i32 reference = projectile_number(world, shot) + 1;
    const auto chases = [&](const Projectile& other) { return other.intercept == reference; };
    // Takes the first shot in table order that no other chases, so two interceptors do not spend
    // themselves on the same one. The reference is the place plus one, as in `intercept`.
    if (std::ranges::none_of(shots, chases)) return reference;
  }
  return 0;
}

// Returns the place plus one, or 0 if no shot fits.
i32 find_intercept_target_fired_by(const World& world, const FixedVec3& point, UnitRef unit) {
  const i32 count = world.projectile_count;
  for (i32 i = 0; i < count; ++i) {
    const Projectile& shot = world.projectiles[i];
    // The target point must match exactly. Shots of the local player are passed over, and an empty
    // unit reference matches nothing, so shots without a source are not found by it.
    if (shot.owner != world.local_player && shot.target == point && unit && shot.source_unit == unit) return i + 1;
  }
  return 0;
}

}  // namespace zq::sim::weapon_execution
