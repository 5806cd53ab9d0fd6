// Weapon registry: the weapon types of a match and the slots of a unit.
#include "data/definitions/weapons.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/measures.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::combat_state {

namespace {

// Keeps the weapon definitions of a match and connects them with the slots of units. A weapon
// table is installed record by record, each at the index of its weapon_id, with its damage
// overrides after it. Units then look up their weapons by name and keep pointers into the
// registry, so it has to outlive them and its definitions must not move. Spawning runs in a fixed
// order: bind the names, initialize each slot, ask the host for geometry, then report the longest
// reload.
std::string_view record_name(const WeaponDef& record) { return {record.name, std::ranges::find(record.name, '\0')}; }

// Multiplies before dividing, so that fractions of a second survive the integer division.
i32 milliseconds(i32 ticks) { return ticks * 1000 / ticks_a_second; }

// Needs weapons.bound filled, as the slot takes its definition from there. The upper three bits of
// the flags are kept; the rest is built anew from the weapon and the slot number.
void initialize_slot(UnitWeapons& weapons, u32 slot) {
  WeaponSlot& state = weapons.slots[slot];
  state.definition = weapons.bound[slot];
  state.aim_state = 0;
  const bool armed = state.definition->id != 0;
  state.flags = (state.flags & 0xE0) | (armed ? WeaponSlot::has_weapon : 0) | WeaponSlot::picks_targets |
                static_cast<u8>(slot << WeaponSlot::number_shift);
}

// Only stored games have a use for it: a shot starts at its muzzle, wherever that is.
i32 muzzle_offset(const SlotGeometry& geometry) {
  // First 100 and second 60 give 40 * 1.25 = 50.
  return static_cast<i32>(trunc_i64((static_cast<f64>(geometry.first) - geometry.second) * 1.25, 0));
}

i32 longest_reload(const UnitWeapons& weapons) {
  u16 ticks = 0;
  // Goes by the bound weapons, not by the slots, and an empty slot counts with definition 0.
  for (const WeaponDefinition* definition : weapons.bound) ticks = std::max(ticks, definition->reload_ticks);
  return milliseconds(ticks);
}

}  // namespace

i32 damage_against(const WeaponDefinition& weapon, std::string_view unit_name) {
  // The first match decides. install_damage_override keeps one entry for each name, so the order
  // of the list doesn't matter.
  for (const WeaponDefinition::DamageOverride& entry : weapon.damage_overrides) {
    if (base::same_letters(entry.unit_name, unit_name)) return entry.damage;
  }
  return weapon.default_damage;
}

struct WeaponRegistry::Slots {
  std::array<WeaponDefinition, weapon_type_count> definitions;
  std::array<std::string, weapon_type_count> names;  // side by side, for those who search them
};

WeaponRegistry::WeaponRegistry() : slots_(std::make_unique<Slots>()) {
  u8 id = 0;
  // Index and id start out equal, and id 0 is what marks a slot without a weapon.
  for (WeaponDefinition& none : slots_->definitions) none.id = none.weapon_id = id++;
}

// Copies the definitions into storage of its own. Units bound to the other registry go on pointing
// there.
WeaponRegistry::WeaponRegistry(const WeaponRegistry& other) : slots_(std::make_unique<Slots>(*other.slots_)) {}

// The definitions stay where they are: slots of units point at them.
WeaponRegistry& WeaponRegistry::operator=(const WeaponRegistry& other) {
  if (this != &other) *slots_ = *other.slots_;
  return *this;
}

WeaponRegistry::~WeaponRegistry() = default;

// Replaces whatever stood at this id. The name is stored again beside the definitions because find
// searches that list alone.
void WeaponRegistry::install(const WeaponDef& record, const data::defs::WeaponAssetNames& assets) {
  WeaponDefinition& definition = slots_->definitions[record.weapon_id];
  static_cast<WeaponDef&>(definition) = record;
  definition.assets = {assets.explosion_gaf,       assets.explosion_art, assets.water_explosion_gaf,
                       assets.water_explosion_art, assets.sound_start,   assets.sound_hit,
                       assets.sound_water};
  slots_->names[record.weapon_id] = record_name(record);
}

void WeaponRegistry::install_damage_override(u8 weapon, std::string_view unit_name, i32 damage) {
  auto& overrides = slots_->definitions[weapon].damage_overrides;
  // Stored in lower case, because the search below compares exactly; a name in other letters would
  // become a second entry.
  std::string name = base::lower(unit_name);
  const auto known = std::ranges::find(overrides, name, &WeaponDefinition::DamageOverride::unit_name);
  if (known != overrides.end()) {
    known->damage = damage;
  } else {
    overrides.push_back({std::move(name), damage});
  }
}

const WeaponDefinition* WeaponRegistry::find(std::string_view name) const {
  // Definitions that were never installed have empty names, and an empty request would match the
  // first of them.
  if (name.empty()) return nullptr;
  name = name.substr(0, sizeof WeaponDef::name - 1);  // as much as records keep
  // If two records share a name, the lower id wins.
  for (u32 id = 0; id < weapon_type_count; ++id) {
    if (base::same_letters(slots_->names[id], name)) return &slots_->definitions[id];
  }
  return nullptr;
}

const WeaponDefinition& WeaponRegistry::definition(u8 id) const { return slots_->definitions[id]; }
const WeaponDef& WeaponRegistry::record(u8 id) const { return slots_->definitions[id]; }
std::string_view WeaponRegistry::name(u8 id) const { return slots_->names[id]; }

u32 install_weapon_table(WeaponRegistry& registry, const data::defs::WeaponTable& table) {
  u32 installed = 0;
  for (const data::defs::WeaponSlot& slot : table.slots) {
    if (slot.def.name[0] == '\0') continue;
    registry.install(slot.def, slot.assets);
    // Backwards, because a later install replaces an earlier one: for 10 and then 20 against the
    // same unit, 20 goes in first and 10 stays.
    for (auto damage = slot.damages.rbegin(); damage != slot.damages.rend(); ++damage) {
      registry.install_damage_override(slot.def.weapon_id, damage->unit_name, damage->damage);
    }
    ++installed;
  }
  return installed;
}

BoundWeapons bind_unit_weapons(const WeaponRegistry& registry, const WeaponNames& names) {
  BoundWeapons result;
  for (u32 slot = 0; slot < weapon_slot_count; ++slot) {
    const WeaponDefinition* found = registry.find(names[slot]);
    // An unknown name falls back to definition 0, so bound holds no null pointers and later code
    // can read through them.
    result.weapons.bound[slot] = found ? found : &registry.definition(0);
    result.has_weapon |= found && found->id != 0;
  }
  return result;
}

// Not called by the engine.
i32 initialize_weapon_slots(UnitWeapons& weapons, const std::array<SlotGeometry, weapon_slot_count>& geometry) {
  // The caller has to bind the weapons first; this only fills the slots from them.
  for (u32 slot = 0; slot < weapon_slot_count; ++slot) {
    initialize_slot(weapons, slot);
    weapons.slots[slot].muzzle_offset = muzzle_offset(geometry[slot]);
  }
  return longest_reload(weapons);
}

SpawnCombat initialize_spawn_combat(UnitWeapons& weapons, const WeaponRegistry& registry, const WeaponNames& names,
                                    SpawnGeometryHost& host) {
  const BoundWeapons bound = bind_unit_weapons(registry, names);
  std::ranges::copy(bound.weapons.bound, weapons.bound);
  SpawnCombat result{.has_weapon = bound.has_weapon};
  for (u32 slot = 0; slot < weapon_slot_count; ++slot) {
    initialize_slot(weapons, slot);
    SlotGeometry geometry;
    geometry.first = host.query_weapon_world(slot).z;
    geometry.second = host.aim_from_world(slot).z;
    // Scripts ran meanwhile and may have changed the unit.
    if (!weapons.slots[slot].definition) {
      result.failed = true;
      return result;
    }
    weapons.slots[slot].muzzle_offset = muzzle_offset(geometry);
  }
  result.max_reload_milliseconds = longest_reload(weapons);
  host.set_max_reload_time(result.max_reload_milliseconds);
  return result;
}

}  // namespace zq::sim::combat_state
