// Weapon execution: from a unit that may fire, over the shot it plans, to the projectile that flies and hits.
#pragma once

#include <array>
#include <optional>

#include "base/numbers.h"
#include "data/match-rules-view.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::combat_state {
struct WeaponDefinition;
struct WeaponSlot;
}  // namespace zq::sim::combat_state

namespace zq::sim::match_runtime {

// A shot as machines tell it to each other: aimed already, so that nobody draws again.
struct ShotEvent {
  FixedVec3 position, target;  // a meteor carries its velocity as target
  u8 weapon = 0;               // weapon id
  u8 interceptor = 0;
  u16 heading = 0, pitch = 0;
  UnitRef target_unit{}, unit{};
  u8 slot = 0;
};

}  // namespace zq::sim::match_runtime

namespace zq::sim::weapon_execution {

using Rules = data::match_rules::MatchRulesView;

// Positions are 16.16 world units, angles 65,536 to the turn. Heading 0 faces -z.
struct Angles {
  u16 heading = 0, pitch = 0;
  bool operator==(const Angles&) const = default;
};

// The match's source of random numbers: 0 to bound - 1, and no draw for a bound below 2.
struct RandomSource {
  void* user = nullptr;
  u32 (*bounded)(void* user, u32 bound) = nullptr;
  u32 operator()(u32 bound) const { return bounded(user, bound); }
};

// --- One tick of a unit's weapons ---

struct WeaponSummary {
  bool has_weapon = false;
  u32 flags = 0;
  u16 reload_ticks = 0;
  i32 range = 0;
  f32 energy_per_shot = 0, metal_per_shot = 0;
};

struct SlotState {
  std::optional<WeaponSummary> weapon;
  UnitWeapon* record = nullptr;
  u8 stockpile = 0;
  u8 weapon_flags = 0;
};

struct UnitState {
  SlotState slots[weapon_slot_count];
  FixedVec3 position;
  u16 kill_count = 0, type_index = 0;
  i16 health = 0;
  u32 full_health = 0;
  u16 work_flags = 0;  // `simulation_state::wake`
};

struct Target {
  FixedVec3 position;
  UnitRef unit{};  // none for a place on the ground
};

struct TurretSlewInput {
  u16 tolerance = 0, pitch_tolerance = 0;
  Angles current, desired;
  bool moving = false;
};

enum TurretState : u8 { turret_no_solution, turret_turning, turret_on_target };

struct Host {
  virtual ~Host() = default;
  virtual bool has_target(u32 slot) = 0;
  virtual Target resolve_target(u32 slot) = 0;  // of a slot that has one
  virtual void ask_target(u32 slot) = 0;        // does all that `resolve_target` does, but works out no place
  virtual FixedVec3 source_position() = 0;
  virtual bool begin_turret_aim(u32 slot, const Target& target) = 0;
  virtual void begin_vlaunch_aim(u32 slot) = 0;
  virtual bool aim_ready(u32 slot) = 0;
  virtual bool aim_lost(u32 slot) = 0;  // what was begun ended without being ready, and may be begun again
  virtual bool can_reach(u32 slot, const FixedVec3& source, const Target& target) = 0;
  virtual TurretState turret_aim(u32 slot, const Target& target) = 0;
  virtual bool fire_projectile(u32 slot, const Target& target) = 0;
  virtual void stockpile_consumed(u32 slot) = 0;
  virtual bool can_pay_shot_cost(f32 energy, f32 metal) = 0;
  virtual void pay_shot_cost(f32 energy, f32 metal) = 0;

  Rules rules;
};

enum class Outcome : u8 { no_weapon, no_target, waiting, out_of_reach, cannot_pay, not_fired, fired, no_health };
std::array<Outcome, 3> tick_weapons(UnitState& unit, Host& host);

enum class FireMode : u8 { none, line, vertical, dropped, turret };
FireMode select_fire_mode(u32 weapon_flags, bool vlaunch_before_turret);

enum class ProjectileRoute : u8 { none, ballistic, line };
ProjectileRoute projectile_route(u32 weapon_flags);

bool turret_within_tolerance(const TurretSlewInput& input);
u16 reload_ticks_after_shot(u16 reload, u16 kills, i16 health, u32 full_health, const Rules& rules, u16 type);

struct BurstFire {
  bool fired = false, pending = false;
  u16 shots_left = 0;
  u32 shot_tick = 0, due_tick = 0;
};
BurstFire burst_fire_step(u16 shots_left, u32 interval, u32 last_shot_tick, u32 now);

// --- The three slots of a unit ---

i32 weapon_muzzle_offset(const Unit& unit, u32 slot);
void set_weapon_muzzle_offset(Unit& unit, u32 slot, i32 offset);
void arm_weapon_slot(UnitWeapon& record, const combat_state::WeaponSlot& slot,
                     const combat_state::WeaponDefinition* definition);
void record_aim_result(UnitWeapon& record, i32 result);
Unit* slot_target_unit(const World& world, const Unit& unit, u32 slot);
void aim_slot_at_unit(Unit& unit, const Unit& target, u32 slot);
void aim_slot_at_point(Unit& unit, const FixedVec3& point, u32 slot);
bool slot_reaches_unit(const World& world, const Unit& unit, const Unit& target, u32 slot, const Rules& rules);
bool slot_reaches_point(const World& world, const Unit& unit, const FixedVec3& point, u32 slot, const Rules& rules);

// Whole world units.
i32 point_distance(const FixedVec3& a, const FixedVec3& b);
Angles bearing_toward(const FixedVec3& from, const FixedVec3& to);

bool lead_applies(const WeaponDef& weapon, const Unit& shooter, bool target_has_movement, const Rules& rules);
FixedVec3 veteran_lead_offset(const WeaponDef& weapon, const FixedVec3& shooter, const FixedVec3& target,
                              const FixedVec3& target_velocity);

// --- Planning a shot ---

struct ProjectileLaunch {
  u16 heading = 0, pitch = 0;
  i32 speed = 0;     // of what drives itself, else 0
  i32 distance = 0;  // to the target, of straight shots
  FixedVec3 velocity{};
  u32 expiry_tick = 0;
  u16 burst = 0;  // shots that follow
};

struct ShotPlan {
  bool ok = false;
  ProjectileLaunch launch{};
  Angles aim{};  // goes to the weapon record whether or not the shot is fired
  bool fire_scripts = false;
  bool fresh_aim = false;  // the next shot aims again
  i32 intercept = 0;       // number + 1 of the projectile to be met
};

i32 launch_speed(const WeaponDef& weapon);
// When a shot that has `way` before it ends.
u32 flight_end(const WeaponDef& weapon, i64 way, u32 tick);

ProjectileLaunch launch_line_projectile(const WeaponDef& weapon, const FixedVec3& source, const FixedVec3& target,
                                        u32 tick);
ProjectileLaunch launch_vertical_projectile(const WeaponDef& weapon, u32 tick);
ProjectileLaunch launch_ballistic_projectile(const WeaponDef& weapon, const UnitWeapon& record, i32 gravity,
                                             const FixedVec3& source, const FixedVec3& target, u32 tick);
ProjectileLaunch launch_dropped_projectile(const Unit& unit, i32 speed);
std::optional<ProjectileLaunch> launch_turret_projectile(const WeaponDef& weapon, const UnitWeapon& record, i32 gravity,
                                                         const FixedVec3& source, const FixedVec3& target, u32 tick);

// `def` may be missing. `speed` is the shooter's own.
ShotPlan plan_weapon_shot(const WeaponDef& weapon, const Unit& shooter, const UnitDef* def, u32 slot,
                          const FixedVec3& source, const FixedVec3& target, i32 speed, const World& world,
                          const RandomSource& random, const Rules& rules);
ShotPlan plan_line_shot(const WeaponDef& weapon, const Unit& shooter, const FixedVec3& source, const FixedVec3& target,
                        u32 tick);
ShotPlan plan_vertical_launch_shot(const WeaponDef& weapon, const Unit& shooter, u32 slot, const FixedVec3& source,
                                   const FixedVec3& target, const World& world);
Angles apply_accuracy_spread(const Unit& unit, const UnitDef* def, const WeaponDef& weapon, Angles aim,
                             const RandomSource& random, const Rules& rules);

// Both answer number + 1 of a projectile, 0 for none.
i32 find_interceptor_target(const World& world, const Unit& unit, u32 slot);
i32 find_intercept_target_fired_by(const World& world, const FixedVec3& point, UnitRef unit);

// --- Flight ---

struct BurstChild {
  u32 expiry_tick = 0;
  FixedVec3 velocity;
  bool re_aimed = false;
};
BurstChild burst_child(const WeaponDef& weapon, i32 distance, Angles angles, const FixedVec3& velocity, u32 tick,
                       const RandomSource& random);

// False when the turn is too sharp and guidance ends.
bool steer_projectile(Angles& angles, Angles bearing, const WeaponDef& weapon);

enum class FlightMode : u8 { none, straight, ballistic, dropped, meteor, self_driven };
FlightMode flight_mode(const WeaponDef& weapon);

// --- The table of projectiles ---

// How many shots a match can hold: more, the more units may fight in it.
i32 projectile_capacity(u32 units_per_player);
// Bursts that have begun go on before others begin, so these leave places for their shots.
bool may_begin_shot(const World& world);

// A projectile's place in the table, or -1.
i32 projectile_number(const World& world, const Projectile& projectile);
// None for weapons outside 1 to 256.
const WeaponDef* projectile_weapon(const World& world, const Projectile& projectile);

Projectile* allocate_projectile(World& world);
void init_projectile_record(World& world, Projectile& record, i32 weapon, const FixedVec3& position,
                            const FixedVec3* target, i32 tick, Unit* shooter, u16 piece);
Projectile* spawn_free_projectile(World& world, i32 weapon, const FixedVec3& position, const FixedVec3& velocity);
void retire_projectile(World& world, Projectile& record);
void compact_projectiles(World& world);
// The records stay until the table closes up.
void cancel_burst_spawners(World& world, UnitRef shooter);
// Shots that follow it fly on to where they were aimed.
void forget_target(World& world, UnitRef unit);

// The surface height is asked for only by a cruise missile that dives.
struct SurfaceHeight {
  void* user = nullptr;
  i32 (*at)(void* user, i32 x, i32 z) = nullptr;  // whole world units
};
FixedVec3 projectile_aim_point(const World& world, Projectile& record, const SurfaceHeight& surface);

// --- Contact ---

struct ContactPlot {
  UnitRef unit_a{}, unit_b{};
  u8 top = 0, bottom = 0;  // highest and lowest corner
  bool has_feature = false;
  u8 feature_height = 0;
};

enum class ContactKind : u8 { none, unusable, unit, feature, ground, bounce, water };
struct Contact {
  bool hit_intercept = false;
  ContactKind kind = ContactKind::none;
  UnitRef unit{};
};

Contact projectile_plot_contact(const World& world, Projectile& record, const ContactPlot* plot, bool stay_above_water);
// The same by the world's own plots, whose occupants are those of the last tick's end.
const FeatureDef* plot_feature_def(const World& world, const MapPlot& plot);  // none where no feature lies
ContactPlot contact_plot(const World& world, const MapPlot& plot);
Contact projectile_map_contact(const World& world, Projectile& record, bool stay_above_water);

// Whole world units from a point to a box; 0 inside.
i32 blast_reach_to_box(const FixedVec3& point, const FixedVec3& box_min, const FixedVec3& box_max);

// Tells the shooter whether its shot hit or missed, from the damage done to others and to its own side.
void record_hit_reaction(u16& work_flags, i32 others, i32 own);

// --- Striking back ---

struct CurrentOrder {
  bool present = false;
  u8 queue_flags = 0, class_flags = 0;
};

// Missing hooks answer no.
struct RetaliationHooks {
  void* user = nullptr;
  bool (*category_contains)(void* user, u32 category, u16 type) = nullptr;  // `category` is a place + 1
  CurrentOrder (*current_order)(void* user, const Unit& unit) = nullptr;
  bool (*issue_attack)(void* user, Unit& unit, Unit& attacker) = nullptr;
  u32 (*random)(void* user, u32 bound) = nullptr;
  void (*hold_ai)(void* user, Unit& unit, i32 until_tick) = nullptr;
  Rules rules;
};

struct Retaliation {
  bool ai_hold = false;
  i32 hold_until = 0;
  bool counterattack = false;
  u8 retargeted_slots = 0;
  bool notify = false;
};
// `attacker` may be missing.
Retaliation retaliate(World& world, Unit& damaged, Unit* attacker, const RetaliationHooks& hooks);

}  // namespace zq::sim::weapon_execution
