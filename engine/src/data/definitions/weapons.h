// Weapon definitions: the weapon files as one table by weapon id.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/legacy-defs.h"
#include "data/match-rules-view.h"

namespace zq::data::defs {

struct Files;

// Keys of its own that a mod binds to weapon rules; an empty one is bound to nothing.
struct WeaponDataKeys {
  std::string not_to_air, surface_fire, not_to_underwater, no_map_alert;
  bool any() const;
};

// The pictures, models and sounds of a weapon, at most 63 characters each.
struct WeaponAssetNames {
  std::string model;
  std::string explosion_gaf, explosion_art;
  std::string water_explosion_gaf, water_explosion_art;  // on lava worlds the explosion on lava
  std::string sound_start, sound_hit, sound_water;
};

struct WeaponDamage {
  std::string unit_name;  // at most 31 characters
  i32 damage = 0;
};

struct WeaponSlot {
  bool valid = false;
  WeaponDef def;
  WeaponAssetNames assets;
  std::vector<WeaponDamage> damages;   // sorted by name, without regard to case
  match_rules::WeaponTypeRules rules;  // from the keys that a mod binds
};

struct WeaponTable {
  std::vector<WeaponSlot> slots;  // 256 when initialised, by weapon id
  u32 skipped = 0;                // definitions whose id is no weapon id
};

struct WeaponLoadOptions {
  bool lava_world = false;
  WeaponDataKeys keys;
};

void weapon_table_init(WeaponTable& table);
void weapon_table_free(WeaponTable& table);

// Reads every weapon file. A file that can't be read is passed over; false when none could.
bool load_weapon_defs(const Files& files, WeaponTable& table, const WeaponLoadOptions& options);
bool load_weapon_text(WeaponTable& table, std::string_view text, const WeaponLoadOptions& options);

// The names of the weapon files, for the headers of units.
struct WeaponTdfSet {
  std::vector<std::string> names;
};
bool load_weapon_tdf_set(const Files& files, WeaponTdfSet& set);
void weapon_tdf_set_free(WeaponTdfSet& set);

// By which a unit names its weapons.
inline constexpr const char* unit_weapon_keys[] = {"weapon1", "weapon2", "weapon3", "explodeas", "selfdestructas"};

// Finds weapons by name and names them by id, whoever keeps them.
struct WeaponLookup {
  const void* context = nullptr;
  u32 (*find)(const void* context, std::string_view name) = nullptr;  // weapon id + 1, 0 for an unknown name
  std::string_view (*name)(const void* context, u32 weapon_id) = nullptr;
};

}  // namespace zq::data::defs
