// Combat world: a few armed units on bare records, for rules that need no match.
#pragma once

#include <vector>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/orders/units/legacy-views.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::test {

// Units 1 to 4 of type 1 stand 100 world units apart on the x axis: 1 and 2 of player 0, 3 and 4 of player 1.
// Weapon 1 is in slot 0 of each.
struct CombatWorld {
  CombatWorld() : records(5, 2), weapons(256), shots(300) {
    world.weapon_defs = weapons.data();
    world.projectiles = shots.data();
    world.gravity = 8155;
    for (u32 id = 0; id < 256; ++id) weapons[id].weapon_id = static_cast<u8>(id);
    weapon.range = 1000;
    weapon.velocity = 8 * whole;
    def.max_damage = 100;
    def.model_height = 20 * whole;
    def.unit_flags = unit_flag_has_weapons | unit_flag_shoot_me;
    for (u8 player = 0; player < 2; ++player) {
      world.players[player].active = world.players[player].controller = 1;
      world.players[player].player_id = player;
    }
    for (u16 index = 1; index < 5; ++index) {
      zq::Unit& unit = records.units[index];
      unit.index = index;
      unit.type_index = 1;
      unit.def_index = 2;
      unit.player_id = index > 2;
      unit.owner_ref = unit.player_id + 1u;
      unit.state_flags = unit_state::in_play | unit_state::on_ground | 2u << unit_state::fire_order_shift;
      unit.health = 100;
      unit.x = index * 100 * whole;
      unit.weapons[0].weapon_type = 2;
      unit.weapons[0].weapon_flags = 2 | 16;
    }
  }

  sim::unit_spawn::LegacyWorld records;
  std::vector<WeaponDef> weapons;
  std::vector<Projectile> shots;
  zq::World& world = *records.world;
  WeaponDef& weapon = weapons[1];
  UnitDef& def = records.definitions[1];
  zq::Unit& unit(u16 index) { return records.units[index]; }
};

// Gives the numbers of a list, then 0, and keeps the bounds that it was asked for. As the match's own source
// it draws nothing for a bound below 2.
struct ScriptedRandom {
  std::vector<u32> answers;
  std::vector<u32> bounds{};
  u32 draw(u32 bound) {
    if (static_cast<i32>(bound) < 2) return 0;
    bounds.push_back(bound);
    return bounds.size() <= answers.size() ? answers[bounds.size() - 1] : 0;
  }
  sim::weapon_execution::RandomSource source() {
    return {this, [](void* user, u32 bound) { return static_cast<ScriptedRandom*>(user)->draw(bound); }};
  }
};

}  // namespace zq::test
