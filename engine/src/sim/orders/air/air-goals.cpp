// Air goals: places and units that aircraft fly to.
#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/orders/air/air.h"

namespace zq::sim::air {

namespace {

using base::game_math::direction;

// Goals lie at most 511 world units up, in the 16.16 fixed point that places use.
// air_goal_position applies the limit to places and units, but not to moving points.
constexpr i32 ceiling = 511 * whole;
// Both are compared with the distance in the plane, so height plays no part in them.
constexpr f64 point_reach = 0.5, seek_reach = 48;  // world units

// A null unit gives a null definition, so goals without an owner or target reach the callers'
// defaults instead of a read through null.
const UnitDef* definition_of(const AirHost& host, const zq::Unit* unit) {
  return unit ? zq::definition_of(*host.world, *unit) : nullptr;
}

// The cast keeps the level within 0 to 255 whole world units, even if the field is signed.
i32 sea_level(const AirHost& host) { return static_cast<u8>(host.world->sea_level); }

// The difference is start minus end, because a unit moves against the sine and cosine of its
// heading. Without a unit the heading is 0.
u16 heading_between(const zq::Unit* from, i32 x, i32 z) {
  return from ? static_cast<u16>(direction(from->x - x, from->z - z)) : u16{0};
}

// The heading in which the point moves. The velocity is negated for the same start-minus-end
// order.
u16 course(const AirGoal& goal) { return static_cast<u16>(direction(-goal.velocity_x, -goal.velocity_z)); }

FixedVec3 place_of(const AirGoal& goal) { return {goal.point_x, goal.point_y, goal.point_z}; }

// How far an aircraft keeps off another: the range of its first weapon.
i32 weapon_range(const AirHost& host, const zq::Unit* owner) {
  constexpr i32 otherwise = 100;
  const u32 type = owner ? owner->weapons[0].weapon_type : 0;  // 1 is the weapon of those who have none
  // Besides the missing weapon, this keeps a type beyond the table, or an absent table, from being
  // read.
  const bool armed = type > 1 && type <= weapon_type_count && host.world->weapon_defs;
  // Weapon types count from 1, the table from 0.
  const i32 range = armed ? host.world->weapon_defs[type - 1].range : 0;
  return (range != 0 ? range : otherwise) * whole;
}

// Moves the point first and turns its velocity afterwards, so a turn shows from the next call on.
// air_goal_seek leaves the flags empty, and such a point goes straight on.
void move_seek_point(AirGoal& goal, const AirHost& host) {
  goal.point_x += goal.velocity_x;
  goal.point_z += goal.velocity_z;
  if (!(goal.goal_flags & track_unit) || course(goal) == goal.seek_heading) return;
  const UnitDef* const def = definition_of(host, goal.owner);
  // An eighth of the owner's turn rate is the most the course bends in one call. Without a
  // definition it does not bend.
  const i32 most = def ? def->turn_rate / 8 : 0;
  // The cast to i16 picks the shorter way round: from course 65,280 to heading 256 the difference
  // is -65,024, which becomes 512.
  const i32 turn = std::clamp<i32>(-static_cast<i16>(goal.seek_heading - course(goal)), -most, most);
  rotate_xz(static_cast<i16>(turn), goal.velocity_x, goal.velocity_z);
  goal.velocity_y = 0;
}

// Puts the goal's point where the target is now. On false the stored point is untouched, and
// air_goal_position passes the failure on.
bool follow_target(AirGoal& goal, const AirHost& host) {
  if (!goal.target_unit) return false;
  const zq::Unit& target = *goal.target_unit;
  if (host.off_map && host.off_map(*host.match, target)) return false;
  FixedVec3 point = target.place();
  if (host.target_position) point = host.target_position(*host.match, target, goal.piece);
  if (goal.goal_flags & hold_off) {
    // Adding sine and cosine goes against a heading, so without a bearing the place lies `offset`
    // behind the target. A bearing of 32,768 would put it ahead.
    const auto way = static_cast<u16>(target.heading + (goal.goal_flags & bearing_set ? goal.bearing : 0));
    point.x += unit_movement::sine_scaled(way, goal.offset);
    point.z += unit_movement::cosine_scaled(way, goal.offset);
  }
  goal.point_x = point.x;
  // The altitude counts from the target's own height here, not from the ground, and is 0 until it
  // is set.
  goal.point_y = point.y + goal.altitude * whole;
  goal.point_z = point.z;
  return true;
}

}  // namespace

f64 planar_length(f64 dx, f64 dz) { return base::game_math::hypotenuse(dx, dz); }

void rotate_xz(i16 angle, i32& x, i32& z) {
  if (angle == 0) return;
  // Each result depends on both old values, so the pair is complete before x or z is overwritten.
  const auto [turned_x, turned_z] = base::game_math::rotate_pair_whole(x, z, angle);
  x = turned_x;
  z = turned_z;
}

// --- Making goals ---

AirGoal air_goal_at_point(u32* events, zq::Unit* owner, const FixedVec3& point) {
  AirGoal goal;
  goal.kind = place_or_unit;
  goal.events = events;
  goal.goal_flags = ground_height;
  goal.owner = owner;
  goal.point_x = point.x;
  // For a fixed place this height does not last: without fixed_altitude, air_goal_position
  // replaces it with the owner's cruise height.
  goal.point_y = point.y;
  goal.point_z = point.z;
  return goal;
}

// Over a ground unit it just tracks. Behind a unit that can fly it stays at weapon range and takes
// on the same heading.
AirGoal air_goal_follow_unit(const AirHost& host, u32* events, zq::Unit* owner, zq::Unit* target) {
  AirGoal goal = air_goal_over_unit(events, owner, target, -1);
  const UnitDef* const def = definition_of(host, target);
  goal.goal_flags = track_unit;
  if (def && (def->unit_flags & unit_flag_can_fly)) {
    goal.goal_flags = track_unit | hold_off | match_heading;
    goal.offset = weapon_range(host, owner);
  }
  return goal;
}

AirGoal air_goal_over_unit(u32* events, zq::Unit* owner, zq::Unit* target, i16 piece) {
  AirGoal goal = air_goal_at_point(events, owner, owner ? owner->place() : FixedVec3{});
  // This drops ground_height, so a later air_goal_set_altitude stores the altitude and leaves the
  // height to follow_target.
  goal.goal_flags = track_unit | match_heading;
  goal.target_unit = target;
  goal.piece = piece;
  return goal;
}

AirGoal air_goal_facing_unit(u32* events, zq::Unit* owner, zq::Unit* target, const FixedVec3& point) {
  AirGoal goal = air_goal_at_point(events, owner, point);
  // stored_point holds the aircraft at `point` although it tracks, while hold_off makes
  // air_goal_heading face the target.
  goal.goal_flags = track_unit | hold_off | ground_height | air::stored_point;
  goal.target_unit = target;
  return goal;
}

AirGoal air_goal_seek(u32* events, zq::Unit* owner, const FixedVec3& point, const FixedVec3& velocity) {
  AirGoal goal = air_goal_at_point(events, owner, point);
  goal.kind = moving_point;
  goal.goal_flags = 0;
  // The vertical velocity is not taken over; a moving point keeps its height.
  goal.velocity_x = velocity.x;
  goal.velocity_z = velocity.z;
  return goal;
}

void air_goal_set_altitude(AirGoal& goal, const AirHost& host, i16 altitude) {
  // The flag also makes arrival depend on height, unless an arrival radius is set.
  goal.goal_flags |= fixed_altitude;
  goal.altitude = altitude;
  if (!(goal.goal_flags & ground_height)) return;
  const i32 ground = host.terrain_height ? host.terrain_height(*host.match, goal.point_x, goal.point_z) : -1;
  // With ground 75, sea 40 and altitude 120 the point lies at 195; altitude 480 would give 555 and
  // is cut to 511. The ground is read once, so the point must be final before this call.
  goal.point_y = std::min((altitude + std::max(sea_level(host), ground)) * whole, ceiling);
}

// When a goal with hold_off follows its target, the bearing turns the place round it. Without
// hold_off it is the heading to fly, ahead of the target's own.
void air_goal_set_bearing(AirGoal& goal, u16 bearing) {
  goal.goal_flags |= bearing_set;
  goal.bearing = bearing;
}

// With a radius, arrival no longer asks for height, heading or a living target. The comparison is
// strict, so radius 0 is never reached.
void air_goal_set_arrival_radius(AirGoal& goal, i16 radius) {
  goal.goal_flags |= arrival_radius_set;
  goal.arrival_radius = radius;
}

// --- Asking goals ---

void air_goal_raise(AirGoal& goal, u32 bits) {
  // Bits add up in the word until its reader clears them. A goal without a word reports nothing.
  if (goal.events) *goal.events |= bits;
}

// Keeps the goal from reading a unit that goes away. A goal that follows it then has no position
// and no longer counts as tracking.
void air_goal_unlink(AirGoal& goal, const zq::Unit& unit) {
  if (goal.target_unit == &unit) goal.target_unit = nullptr;
}

bool air_goal_is_tracking(const AirGoal& goal) {
  return goal.kind == place_or_unit && (goal.goal_flags & track_unit) && goal.target_unit;
}

bool air_goal_position(AirGoal& goal, const AirHost& host, FixedVec3& point) {
  if (goal.kind == moving_point) {
    // Read before the step, so the caller gets the place of this tick and the goal already holds
    // the next.
    point = place_of(goal);
    move_seek_point(goal, host);
    return true;
  }
  if (goal.kind != place_or_unit) return false;
  if ((goal.goal_flags & (track_unit | air::stored_point)) == track_unit) {
    if (!follow_target(goal, host)) return false;
  } else if (!(goal.goal_flags & fixed_altitude)) {
    // Worked out anew on each call, so the height follows the surface under the owner on its way.
    goal.point_y = goal.owner ? air_cruise_height(host, *goal.owner) : 0;
  }
  goal.point_y = std::min(goal.point_y, ceiling);
  point = place_of(goal);
  return true;
}

// On false `heading` is left as it was, and air_driver_track_goal chooses one itself.
bool air_goal_heading(const AirGoal& goal, u16& heading) {
  if (goal.kind == moving_point) {
    heading = heading_between(goal.owner, goal.point_x, goal.point_z);
    return true;
  }
  if (goal.kind != place_or_unit) return false;
  const zq::Unit* const target = goal.target_unit;
  if ((goal.goal_flags & (match_heading | air::stored_point)) && target) {
    heading = goal.goal_flags & hold_off      ? heading_between(goal.owner, target->x, target->z)
              : goal.goal_flags & bearing_set ? goal.bearing
                                              : target->heading;
    return true;
  }
  if (!(goal.goal_flags & bearing_set)) return false;
  heading = goal.bearing;
  return true;
}

bool air_goal_arrived(AirGoal& goal, const AirHost& host, const zq::Unit& unit) {
  // The factor widens to f64 before the subtraction, which could overflow in i32 for places at
  // opposite ends.
  const auto away = [&](i32 x, i32 z) { return planar_length(f64{1} * unit.x - x, f64{1} * unit.z - z) / whole; };
  if (goal.kind == moving_point) {
    if (away(goal.point_x, goal.point_z) < seek_reach) return true;
    // A turning point also counts as reached once its course is exactly the wanted heading,
    // however far the aircraft is.
    return (goal.goal_flags & track_unit) && course(goal) == goal.seek_heading;
  }
  if (goal.kind != place_or_unit) return false;
  FixedVec3 point;
  // Brings the place up to date. Moving points have returned above, so none is pushed a second
  // step in the same tick.
  air_goal_position(goal, host, point);
  const f64 distance = away(point.x, point.z);
  if (goal.goal_flags & arrival_radius_set) return distance < goal.arrival_radius;
  if (!(distance <= point_reach)) return false;
  if ((goal.goal_flags & track_unit) && !goal.target_unit) return false;
  // Headings must be equal to the last unit, so a target that keeps turning delays arrival.
  if ((goal.goal_flags & match_heading) && goal.target_unit && unit.heading != goal.target_unit->heading) return false;
  // A set altitude must be met to within one world unit.
  return !(goal.goal_flags & fixed_altitude) || std::abs(i64{unit.y} - point.y) <= whole;
}

// --- Heights ---

i32 air_cruise_height(const AirHost& host, const zq::Unit& unit) {
  const UnitDef* const def = definition_of(host, &unit);
  if (!def) return 0;
  const bool over_sea = def->unit_flags & unit_flag_cruise_above_sea;
  // Above the sea the ground is ignored. Both levels are whole units, and the sum becomes 16.16
  // below.
  const i32 below = over_sea ? sea_level(host) : host.bucket_height ? host.bucket_height(*host.match, unit) : 0;
  return (def->cruise_alt + below) * whole;
}

// Not called by the engine.
i32 air_surface_height(const AirHost& host, i32 x, i32 z) {
  const i32 sea = sea_level(host);
  return host.terrain_height ? std::max(sea, host.terrain_height(*host.match, x, z)) : sea;
}

}  // namespace zq::sim::air
