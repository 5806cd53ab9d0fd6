// Weapon files: the registry filled straight from the texts of the game.
#include "data/definitions/weapons.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::combat_state {

// Not called by the engine.
u32 install_weapon_files(WeaponRegistry& registry, const data::defs::Files& files, bool lava_world) {
  data::defs::WeaponTable table;
  data::defs::weapon_table_init(table);
  data::defs::load_weapon_defs(files, table, {.lava_world = lava_world, .keys = {}});
  return install_weapon_table(registry, table);
}

// Not called by the engine.
u32 install_weapon_text(WeaponRegistry& registry, std::string_view text, bool lava_world) {
  data::defs::WeaponTable table;
  data::defs::weapon_table_init(table);
  data::defs::load_weapon_text(table, text, {.lava_world = lava_world, .keys = {}});
  return install_weapon_table(registry, table);
}

}  // namespace zq::sim::combat_state
