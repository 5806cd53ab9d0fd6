// Ballistics: whether a weapon can hit a place, and how it must be laid.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::ballistics {

// Positions and speeds are 16.16 world units (per tick), angles 65,536 to the turn, ranges whole world units.

struct BallisticParameters {
  i32 speed = 0;
  f32 min_barrel_angle = 0;  // radians
  i32 gravity = 0;           // per tick per tick
  bool high_arc = false;     // only lobs above 45 degrees where the flat shot is refused
};

struct WeaponReachParameters {
  u32 flags = 0;  // weapon_flag_...
  i32 range = 0;
  BallisticParameters ballistics;
  u8 not_to_air = 0, surface_fire = 0, not_to_underwater = 0;
};

// A shooter of which only the place is known has no flags.
struct ReachUnitGeometry {
  FixedVec3 position;
  i16 height = 0;  // of the model, world units
  u32 state = 0, type_flags = 0;
};

struct TurretAimGeometry {
  FixedVec3 aim_from, target;
  i16 heading = 0;  // of the unit
};

struct TurretAim {
  i16 heading = 0;  // relative to the unit
  i16 pitch = 0;
  bool valid = false;
};

inline constexpr i32 default_gravity = 8155;  // 112 world units per second, per second
inline constexpr u16 no_pitch = 0x8000;

// Differences are shooter minus target. `no_pitch` when no shot arrives.
u16 launch_pitch(const BallisticParameters& shot, i32 dx, i32 dy, i32 dz);
bool ballistic_feasible(const BallisticParameters& shot, const FixedVec3& source, const FixedVec3& target);

bool weapon_can_reach(const WeaponReachParameters& weapon, const ReachUnitGeometry& source,
                      const ReachUnitGeometry& target, u8 sea_level);
// Out of the water altogether, so that nothing that moves in it can hit the unit.
bool leaves_the_water(const ReachUnitGeometry& unit, u8 sea_level);
bool fire_can_reach(const WeaponReachParameters& weapon, const ReachUnitGeometry& source, const FixedVec3& point,
                    u8 sea_level);

TurretAim turret_aim_ballistic(const BallisticParameters& shot, const TurretAimGeometry& geometry);
TurretAim turret_aim_line_of_sight(const TurretAimGeometry& geometry);
TurretAim turret_aim(u32 weapon_flags, const BallisticParameters& shot, const TurretAimGeometry& geometry);

// 16.16 world units per tick per tick, from world units per second per second.
i32 simulation_gravity(bool override_wanted, i32 override_value, i32 map_gravity);

}  // namespace zq::sim::ballistics
