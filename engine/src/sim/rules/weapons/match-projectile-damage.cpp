// Projectile damage: what a hit takes from a unit of a match.
#include "data/legacy-defs.h"
#include "sim/match-runtime/combat/health-host.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

// A hit reaches its unit on the way that all damage takes.
using ProjectileDamageHost = TickHost::HealthHost;

// Gives the damage as computed and submitted, which the callers use for the shooter's reaction.
// The scale is 1 for a direct hit; a blast derives it from distance and radius.
i32 apply_projectile_damage(Match& match, Projectile& record, unit_spawn::Slot& target, f32 scale) {
  const WeaponDef* weapon = weapon_execution::projectile_weapon(match.world, record);
  if (!weapon) {
    match.fault.raise("projectile has no weapon definition");
    return 0;
  }
  const combat_state::WeaponDefinition& definition = match.inputs.weapons->definition(weapon->weapon_id);
  const u16 type = target.legacy.type_index;
  // Damage depends on the name of the target's type; a type index beyond the table falls back to
  // the weapon's default damage.
  const i32 base = type < match.state.unit_defs.size()
                       ? combat_state::damage_against(definition, match.state.unit_defs[type].unit_name)
                       : definition.default_damage;
  unit_spawn::Slot* shooter = projectile_source(match, record);
  const i32 damage = unit_health::projectile_damage(base, scale, shooter ? &shooter->legacy : nullptr, match.world,
                                                    match.rules_view());

  // Kept in a variable because its address goes into the next call and must stay good until the
  // damage is submitted.
  const unit_health::UnitType numbers = health_type(match, target);
  unit_health::Unit hit = health_unit(target, &numbers), source;
  if (shooter) source = health_unit(*shooter, nullptr);
  ProjectileDamageHost host(match, target.legacy);
  const u8 kind = weapon->flags & weapon_flag_paralyzer ? unit_health::paralysis : unit_health::weapon_hit;
  // Without a shooter the source is passed as null, not as the empty unit made above. The
  // direction comes from x and z alone.
  unit_health::submit_damage(shooter ? &source : nullptr, hit, damage, kind, host,
                             unit_health::impact_direction(record.position.x, record.position.z, target.legacy));
  return damage;
}

}  // namespace zq::sim::match_runtime
