// Combat state: the weapon types of a match, the three weapon slots of a unit, and whom a unit picks as its target.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "data/legacy-defs.h"
#include "data/order-command.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::data::defs {
struct Files;
struct WeaponAssetNames;
struct WeaponTable;
}  // namespace zq::data::defs
namespace zq::data::unit_definitions {
struct UnitTargetCategoryMasks;
}
namespace zq::sim::simulation_state {
struct Player;
}

namespace zq::sim::combat_state {

// Places of a weapon's asset names.
enum WeaponAsset : u8 {
  explosion_sheet,
  explosion_art,
  water_explosion_sheet,
  water_explosion_art,
  start_sound,
  hit_sound,
  water_sound,
  weapon_asset_count,
};

// A weapon type, and what its record has no room for.
struct WeaponDefinition : WeaponDef {
  struct DamageOverride {
    std::string unit_name;  // lower case
    i32 damage = 0;
  };

  u8 id = 0;  // its place in the registry, 0 is no weapon
  std::array<std::string, weapon_asset_count> assets;
  std::vector<DamageOverride> damage_overrides;
};

i32 damage_against(const WeaponDefinition& weapon, std::string_view unit_name);

// All weapon types by their id, 0 to 255. Definition 0 stands for no weapon. Definitions never move.
class WeaponRegistry {
 public:
  WeaponRegistry();
  WeaponRegistry(const WeaponRegistry& other);
  WeaponRegistry& operator=(const WeaponRegistry& other);
  ~WeaponRegistry();

  void install(const WeaponDef& record, const data::defs::WeaponAssetNames& assets);
  void install_damage_override(u8 weapon, std::string_view unit_name, i32 damage);

  // None for an empty or unknown name. Letters match in either case.
  const WeaponDefinition* find(std::string_view name) const;

  const WeaponDefinition& definition(u8 id) const;
  const WeaponDef& record(u8 id) const;
  std::string_view name(u8 id) const;

 private:
  struct Slots;
  std::unique_ptr<Slots> slots_;
};

// Each answers how many weapons were installed.
u32 install_weapon_table(WeaponRegistry& registry, const data::defs::WeaponTable& table);
u32 install_weapon_files(WeaponRegistry& registry, const data::defs::Files& files, bool lava_world);
u32 install_weapon_text(WeaponRegistry& registry, std::string_view text, bool lava_world);

struct WeaponSlot {
  enum Flag : u8 {
    aim_started = weapon_state::aim_started,
    has_weapon = weapon_state::has_weapon,
    number_shift = 2,
    picks_targets = weapon_state::picks_targets
  };

  const WeaponDefinition* definition = nullptr;
  i32 muzzle_offset = 0;
  u8 aim_state = 0;
  u8 flags = 0;
};

// Slots of a unit and the definitions that its type names for them.
struct UnitWeapons {
  WeaponSlot slots[weapon_slot_count];
  const WeaponDefinition* bound[weapon_slot_count] = {};
};

struct SlotGeometry {
  i32 first = 0, second = 0;  // third coordinates of the muzzle and of the piece that aims, 16.16
};

struct SpawnGeometryHost {
  virtual ~SpawnGeometryHost() = default;
  virtual FixedVec3 query_weapon_world(u32 slot) = 0;
  virtual FixedVec3 aim_from_world(u32 slot) = 0;
  virtual void set_max_reload_time(i32 milliseconds) = 0;
};

struct BoundWeapons {
  UnitWeapons weapons;
  bool has_weapon = false;
};
using WeaponNames = std::array<std::string_view, weapon_slot_count>;

BoundWeapons bind_unit_weapons(const WeaponRegistry& registry, const WeaponNames& names);

// The longest reload in milliseconds.
i32 initialize_weapon_slots(UnitWeapons& weapons, const std::array<SlotGeometry, weapon_slot_count>& geometry);

struct SpawnCombat {
  bool has_weapon = false;
  i32 max_reload_milliseconds = 0;
  bool failed = false;  // a geometry call cleared a definition
};
SpawnCombat initialize_spawn_combat(UnitWeapons& weapons, const WeaponRegistry& registry, const WeaponNames& names,
                                    SpawnGeometryHost& host);

// --- Targets ---

struct TargetUnit {
  u32 index = 0;
  const simulation_state::Player* owner = nullptr;
  i32 x = 0, y = 0, z = 0;  // 16.16
  u32 state_flags = 0;
  u8 activation = 0;
  u16 type_index = 0;
  u8 type_flags_high = 0;  // bits 8-15 of the type's flags; bit 7 is "shootme"
};

struct TargetSource : TargetUnit {
  u8 owner_id = 0;
  bool owner_present = false;
  u8 owner_controller = 0;
  u32 unit_flags = 0;
  u8 slot_flags[weapon_slot_count] = {};  // low byte of each weapon's flags
  const data::unit_definitions::UnitTargetCategoryMasks* categories = nullptr;
};

struct TargetSearchRequest {
  u8 slot = 0;
  bool ignore_no_chase = false;  // the search is for the slot's own range
};

struct IntelligenceHost {
  virtual ~IntelligenceHost() = default;
  virtual bool unit_active(u32 unit) = 0;
  virtual const TargetUnit* resolve(u32 unit) = 0;
};

struct TargetSearchHost {
  virtual ~TargetSearchHost() = default;
  virtual u32 search_radius(const TargetSource& source, const TargetSearchRequest& request) = 0;
  virtual std::span<const TargetUnit> gather_nearby(u8 player, const FixedVec3& position, u32 radius) = 0;
  virtual u32 random_bounded(u32 bound) = 0;
  virtual bool weapon_can_reach(const TargetUnit& source, const TargetUnit& target, u32 slot) = 0;
  virtual bool global_target_override() = 0;
  // Whether a straight shot would only hit the ground between them.
  virtual bool shielded(const TargetUnit& /*source*/, const TargetUnit& /*target*/, u32 /*slot*/) { return false; }
};

struct AttackSource {
  UnitRef unit{};
  u32 state_flags = 0;  // bits 18-19 standing move order, 20-21 standing fire order
  FixedVec3 position{};
  // Go with an attack from which the unit returns.
  u16 leash = 0;                   // world units
  i16 anchor_x = 0, anchor_z = 0;  // world units
};

struct AttackOrderRequest {
  u8 kind = 0;  // order kind
  UnitRef target{};
  bool has_point = false;
  FixedVec3 point{};
  u16 leash = 0;
  i16 anchor_x = 0, anchor_z = 0;
};
using AttackOrder = AttackOrderRequest;

using gameplay_input::OrderCommand;

struct AttackHost {
  virtual ~AttackHost() = default;
  virtual u8 resolve_order(OrderCommand command, const AttackSource& source, const TargetUnit* target,
                           const FixedVec3* point) = 0;
  virtual bool commit_orders(const AttackSource& source, std::span<const AttackOrderRequest> orders) = 0;
};

// The chosen unit, or 0. Draws from the match's random source.
u32 select_automatic_target(const TargetSource& source, const TargetSearchRequest& request, TargetSearchHost& host);

// The secondary list is walked only when the primary one adds nothing. `radius` is in world units.
void gather_sightings(std::span<const u16> primary, std::span<const u16> secondary, bool use_secondary,
                      const FixedVec3& centre, u32 radius, IntelligenceHost& host, std::vector<TargetUnit>& out);

// True when orders were committed.
bool issue_attack_order(const AttackSource& source, const TargetUnit& target, bool forced, AttackHost& host);

// --- What a computer player thinks of each unit type ---

struct WeaponSummary {
  u8 present = 0;  // weapon id
  i16 damage = 0;
  i32 range = 0;
};

struct StrategicType {
  u32 unit_flags = 0, abilities = 0;
  u8 makes_metal = 0;
  i16 special = 0;
  i16 radar_distance = 0, sonar_distance = 0;
  f32 build_cost_energy = 0, build_cost_metal = 0;
  f32 energy_make = 0, extracts_metal = 0, energy_use = 0, wind_generator = 0, tidal_generator = 0;
  WeaponSummary weapons[weapon_slot_count]{};
};

struct StrategicRefreshContext {
  u16 reference_count = 0, player_count = 0;
  i32 wind_limit = 0, wind_reference = 5000;
  f32 wind_strength = 0, tidal_strength = 0;
};

struct StrategicScores {
  i8 attack = 0, economy = 0, cost = 0;
};

struct StrategicRefreshState {
  std::vector<i8> classes;
  std::vector<StrategicScores> scores;
  std::vector<i16> counts;  // units in play, by type
};

f32 energy_rate(f32 use, f32 wind, f32 tidal, f32 wind_strength, f32 tidal_strength);
i32 threat_score(bool armed, std::span<const WeaponSummary, weapon_slot_count> weapons);
i32 classify_type(const StrategicType& type, const StrategicRefreshContext& context);
void strategic_refresh(StrategicRefreshState& state, std::span<const StrategicType> types,
                       const StrategicRefreshContext& context);

}  // namespace zq::sim::combat_state
