// Air: goals of aircraft, their steering towards them, and flight.
#pragma once

#include <array>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::sim::air {

// An absent callback means the default that each rule states.
struct AirHost {
  // Handed to each callback, so it must be set as soon as one of them is.
  match_runtime::Match* match = nullptr;
  // Has no default: sea level and definitions are read through it without a check.
  zq::World* world = nullptr;
  // Surface under a unit in whole world units, the base of its cruise height. Absent: 0.
  u8 (*bucket_height)(match_runtime::Match&, const zq::Unit&) = nullptr;
  // Absent: no target counts as outside the map.
  bool (*off_map)(match_runtime::Match&, const zq::Unit&) = nullptr;
  // Absent: the unit's own place, whatever the piece.
  FixedVec3 (*target_position)(match_runtime::Match&, const zq::Unit&, i16 piece) = nullptr;
  // Takes x and z in 16.16 but returns whole world units. Absent: sea level.
  i32 (*terrain_height)(match_runtime::Match&, i32 x, i32 z) = nullptr;
};

enum AirGoalKind : u8 { no_goal = 0, place_or_unit = 2, moving_point = 3 };

enum AirGoalFlag : u16 {
  // In a moving point this flag instead lets the course turn towards seek_heading.
  track_unit = 1,
  // The place lies `offset` from the tracked unit; together with stored_point it means facing that
  // unit from a fixed place.
  hold_off = 2,
  // Arrival then also needs the target's heading, unless a radius is set.
  match_heading = 4,
  fixed_altitude = 8,
  arrival_radius_set = 16,
  // air_goal_set_altitude counts from the ground or sea under the point, instead of from the
  // tracked unit.
  ground_height = 32,
  bearing_set = 64,
  // Keeps the goal at its own point even though it tracks a unit.
  stored_point = 128
};

struct AirGoal {
  u8 kind = 0;  // 0 none, 2 a point or unit, 3 a moving point
  // Borrowed, usually from the order that made the goal, and written on arrival and when the goal
  // ends. It must outlive the goal.
  u32* events = nullptr;
  u16 goal_flags = 0;
  i16 arrival_radius = 0, altitude = 0;  // whole world units
  u16 bearing = 0;
  i16 piece = -1;
  zq::Unit* owner = nullptr;
  // Borrowed; air_goal_unlink must clear it before the unit goes away.
  zq::Unit* target_unit = nullptr;
  i32 point_x = 0, point_y = 0, point_z = 0;
  // In 16.16, unlike the radius and altitude above.
  i32 offset = 0;
  // Way of a moving point for each call of air_goal_position, in 16.16.
  i32 velocity_x = 0, velocity_y = 0, velocity_z = 0;
  u16 seek_heading = 0;
};

struct AirDriver {
  // Borrowed, and dropped on arrival unless it tracks a unit. The target below outlasts it.
  AirGoal* goal = nullptr;
  zq::Unit* unit = nullptr;  // none: the slot holds no aircraft
  i32 target_x = 0, target_y = 0, target_z = 0;
  // Change of the target since the last tick, which serves as its velocity.
  i32 target_dx = 0, target_dy = 0, target_dz = 0;
  u16 target_heading = 0;
  u8 sync_flags = 0;  // bit 0: the other machines must learn of a change; 1-2: layer last sent
  // Set by air_driver_init_local alone; without it changes are not marked for sending.
  u8 local = 0;
};

struct AirSteeringTarget {
  FixedVec3 point{}, motion{};
  u16 heading = 0;
};

void movement_driver_bind(AirDriver& driver, zq::Unit& unit);
void air_driver_init(AirDriver& driver, zq::Unit& unit);
void air_driver_init_local(AirDriver& driver, zq::Unit& unit);
void air_driver_init_mirrored(AirDriver& driver, zq::Unit& unit);
void air_driver_set_goal(AirDriver& driver, AirGoal* goal);
bool air_driver_has_goal(const AirDriver& driver);
void air_driver_track_goal(AirDriver& driver, const AirHost& host);
void air_driver_update(AirDriver& driver, const AirHost& host, u8 movement_layer);
AirSteeringTarget air_driver_steering_target(const AirDriver& driver);

AirGoal air_goal_at_point(u32* events, zq::Unit* owner, const FixedVec3& point);
AirGoal air_goal_follow_unit(const AirHost& host, u32* events, zq::Unit* owner, zq::Unit* target);
AirGoal air_goal_over_unit(u32* events, zq::Unit* owner, zq::Unit* target, i16 piece);
AirGoal air_goal_facing_unit(u32* events, zq::Unit* owner, zq::Unit* target, const FixedVec3& point);
AirGoal air_goal_seek(u32* events, zq::Unit* owner, const FixedVec3& point, const FixedVec3& velocity);
void air_goal_raise(AirGoal& goal, u32 bits);
// Where the goal is now. Each call brings a moving point one tick further.
bool air_goal_position(AirGoal& goal, const AirHost& host, FixedVec3& point);
bool air_goal_heading(const AirGoal& goal, u16& heading);
// Takes the goal as non-const because it refreshes the place of a goal that is not a moving point.
bool air_goal_arrived(AirGoal& goal, const AirHost& host, const zq::Unit& unit);
bool air_goal_is_tracking(const AirGoal& goal);
void air_goal_set_altitude(AirGoal& goal, const AirHost& host, i16 altitude);
void air_goal_set_bearing(AirGoal& goal, u16 bearing);
void air_goal_set_arrival_radius(AirGoal& goal, i16 radius);
void air_goal_unlink(AirGoal& goal, const zq::Unit& unit);

// In 16.16, unlike the surface height below.
i32 air_cruise_height(const AirHost& host, const zq::Unit& unit);
i32 air_surface_height(const AirHost& host, i32 x, i32 z);  // whole world units

void air_flight_step(zq::Unit& unit, unit_movement::Movement& movement, std::array<i32, 3>& flight_words,
                     const AirSteeringTarget& target, const zq::UnitDef& definition, i32 gravity, bool off_map,
                     i16& roll);
void air_attitude(zq::Unit& unit, std::array<i32, 3>& flight_words, const std::array<i32, 3>& acceleration,
                  i32 bank_scale, i32 pitch_scale, i32 gravity, i16* roll);
f64 planar_length(f64 dx, f64 dz);
void rotate_xz(i16 angle, i32& x, i32& z);

}  // namespace zq::sim::air
