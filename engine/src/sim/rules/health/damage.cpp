// Damage: how much a hit hurts, and the event that carries it to the unit and to other machines.
#include <algorithm>
#include <cmath>

#include "base/game-math.h"
#include "data/legacy-defs.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {

namespace {

using activation_bit::armoured;

using game_option::double_shot, game_option::half_shot;
constexpr i32 armour_limit = 29999;  // what hurts more goes through

i64 damage_taken(const Unit& target, i64 amount, const Rules& rules) {
  if (amount <= armour_limit && (target.activation & armoured)) amount = amount * target.type->damage_modifier >> 16;
  return amount * veteran_damage_taken_percent(rules, target.type_index, target.kill_count) / 100;
}

}  // namespace

i32 projectile_damage(i32 base, f32 scale, const zq::Unit* shooter, const World& world, const Rules& rules) {
  i64 damage = trunc_i32(static_cast<f64>(scale) * base);
  const bool shooter_lives = shooter && shooter->type_index != 0;  // of the dead a saved game knows nothing
  if (shooter_lives) {
    damage = damage * veteran_damage_dealt_percent(rules, shooter->type_index, shooter->kill_count) / 100;
  }
  const u16 cheats = damage_cheat_flags(world);
  if (cheats & double_shot) damage <<= 1;
  if (cheats & half_shot) damage /= 2;
  return static_cast<i32>(std::min<i64>(damage, INT32_MAX));
}

// Full at the centre, falling off with the square of the way to the rim.
f32 area_damage_scale(const WeaponDef& weapon, i32 distance, i32 radius) {
  if (distance == 0) return 1;
  const f64 rim = weapon.edge_effectiveness, way = static_cast<f64>(distance) / radius - 1;
  return static_cast<f32>((1 - rim) * (way * way) + rim);
}

u16 impact_direction(i32 x, i32 z, const zq::Unit& unit) {
  return static_cast<u16>(base::game_math::direction(x - unit.x, z - unit.z) - unit.heading);
}

u16 damage_cheat_flags(const World& world) { return world.game_options; }

HealthEvent make_health_event(const Unit* source, const Unit& target, i32 amount, u8 kind, u16 direction,
                              const Rules& rules) {
  if (kind != healing && target.type) {  // 16 bits of it travel, and no unit has more health
    amount = static_cast<i32>(std::clamp<i64>(damage_taken(target, amount, rules), INT16_MIN, INT16_MAX));
  }
  return {.target = {target.index},
          .source = {source ? source->index : u16{0}},
          .amount = static_cast<u16>(amount),
          .direction = static_cast<u8>(direction >> 8),
          .kind = kind};
}

bool submit_damage(const Unit* source, Unit& target, i32 amount, u8 kind, DamageHost& host, u16 direction) {
  if (!target.type) return false;
  const HealthEvent event = make_health_event(source, target, amount, kind, direction, host.rules);
  if (host.target_is_live(target)) {
    if (kind == healing) {
      target.health = healed_health(target.health, event.amount, target.type->max_health);
    } else {
      host.apply_health_event(target, source, event);
    }
  }
  if (kind != unanswered_damage && host.target_owner_present(target) &&
      host.target_owner_status(target) == controller::remote) {
    host.share_health_event(source ? host.source_owner_route(*source) : host.fallback_route(), event);
  }
  return true;
}

i16 healed_health(i16 health, u16 amount, u32 full) {
  return static_cast<i16>(std::min(full, static_cast<u32>(health) + amount));
}

}  // namespace zq::sim::unit_health
