// Ballistics: launch angles and reach.
#include "sim/rules/weapons/ballistics.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "base/game-math.h"
#include "data/legacy-defs.h"

namespace zq::sim::ballistics {

namespace {

using namespace base::game_math;

// Decides whether a weapon can hit a unit or a point, and finds the heading and pitch to lay it.
// `launch_pitch` is the core: it solves the flight of a shell and answers `no_pitch` when none
// arrives, and both the reach tests and the ballistic turret aim rest on that answer. The reach
// tests add range, water and air rules around it. Differences are passed as shooter minus target
// throughout, so a positive height means that the target lies below.
constexpr f64 quarter_turn = std::numbers::pi / 2, eighth_turn = std::numbers::pi / 4;

// The shift rounds down, so -0.5 gives -1, and the result of a 32-bit value always fits 16 bits.
i32 whole(i32 fixed) { return static_cast<i16>(fixed >> 16); }

// An eighth of a turn gives 8192. Downward angles wrap into the upper half: minus an eighth of a
// turn gives 57344.
u16 pitch_word(f64 angle) { return static_cast<u16>(trunc_i32(angle * 32768.0 / std::numbers::pi, 0)); }

// The lob is only taken where the flat shot is too steep or below the barrel's reach.
u16 lob_pitch(const BallisticParameters& shot, f64 numerator, f64 denominator) {
  const f64 squared_speed = numerator / denominator;
  Extended angle = to_extended(quarter_turn);
  // With no horizontal speed left the shell goes straight up, which is the starting value of
  // `angle`.
  if (squared_speed > 0) {
    const std::optional<Extended> found = arccosine(square_root(squared_speed) / shot.speed);
    if (!found) return no_pitch;
    angle = *found;
  }
  if (std::isnan(shot.min_barrel_angle) || compare(angle, to_extended(f64{shot.min_barrel_angle})) <= 0) {
    return no_pitch;
  }
  const bool steep = compare(angle, to_extended(eighth_turn)) > 0;
  // The lob must lie on the side that `high_arc` names: one of 60 degrees is taken only with it,
  // one of 40 degrees only without it.
  return steep == shot.high_arc ? pitch_word(to_double(angle)) : no_pitch;
}

bool in_range(i32 range, const FixedVec3& source, const FixedVec3& target) {
  // Compares squares, which saves a root. The height difference is passed as 0, so range is
  // measured on the map alone.
  return squared_magnitude_high(target.x - source.x, 0, target.z - source.z) <= range * range;
}

bool submerged(const ReachUnitGeometry& unit, u8 sea_level) {
  return whole(unit.position.y) + unit.height <= sea_level;
}

bool airborne(const ReachUnitGeometry& unit) { return (unit.state & unit_state::layer_mask) == unit_state::in_air; }

bool water_weapon_engages(const WeaponReachParameters& weapon, const ReachUnitGeometry& target, u8 sea_level) {
  // A weapon with `surface_fire` may also hit targets out of the water, except flying ones when
  // `not_to_air` is set.
  const bool only_in_water = weapon.surface_fire != 1 || (airborne(target) && weapon.not_to_air);
  if (only_in_water && leaves_the_water(target, sea_level)) return false;
  return weapon.not_to_underwater != 1 || !submerged(target, sea_level);
}

bool surface_weapon_engages(const WeaponReachParameters& weapon, const ReachUnitGeometry& source,
                            const ReachUnitGeometry& target, u8 sea_level) {
  if (submerged(source, sea_level) || submerged(target, sea_level)) return false;
  // Flying targets and all others are refused by different fields: `not_to_air` for the former,
  // the to-air flag for the latter.
  if (airborne(target) ? weapon.not_to_air != 0 : (weapon.flags & weapon_flag_to_air_weapon) != 0) return false;
  return !(weapon.flags & weapon_flag_ballistic) ||
         ballistic_feasible(weapon.ballistics, source.position, target.position);
}

i16 turret_heading(const TurretAimGeometry& geometry) {
  const i32 toward = direction(geometry.aim_from.x - geometry.target.x, geometry.aim_from.z - geometry.target.z);
  // The cast wraps the difference to the shorter way round: 60000 less 1000 is 59000, which
  // becomes -6536.
  return static_cast<i16>(toward - geometry.heading);
}

}  // namespace

// With d the horizontal distance, the flat and the lobbed shot are the two roots of a quadratic in the square
// of the horizontal speed.
u16 launch_pitch(const BallisticParameters& shot, i32 dx, i32 dy, i32 dz) {
  const f64 d = hypotenuse(dx, dz), d2 = d * d, d4 = d2 * d2;
  const f64 height = dy, height2 = height * height;
  const f64 speed2 = static_cast<f64>(shot.speed) * shot.speed;
  const f64 gravity = shot.gravity, gravity2 = shot.gravity * shot.gravity;
  // Equals the square of `speed2 + gravity * height`, the factor that also stands in `middle`.
  const f64 sum = (2.0 * gravity * height + speed2) * speed2 + height2 * gravity2;
  const f64 discriminant = sum * d4 - d4 * gravity2 * (d2 + height2);
  // Below zero the target is out of reach at any angle. The negated test turns NaN away too.
  if (!(discriminant >= 0)) return no_pitch;

  const f64 denominator = 2.0 * (d2 + height2);
  const f64 middle = d2 * (speed2 + gravity * height);
  const f64 root = square_root(discriminant);

  // Stays straight up for a target exactly above or below, where d is 0 and so is the speed. That
  // is too steep for a flat shot and goes on to `lob_pitch`, which takes it only with `high_arc`.
  f64 flat = quarter_turn;
  // The larger root has the greater horizontal speed and so the lower path; the smaller one goes
  // to `lob_pitch`.
  const f64 flat_speed2 = (middle + root) / denominator;
  if (flat_speed2 > 0) {
    const std::optional<Extended> angle = arccosine(square_root(flat_speed2) / shot.speed);
    flat = angle ? to_double(*angle) : std::numeric_limits<f64>::quiet_NaN();
    // The arccosine knows no sign: a near target below needs a shell that starts downward, as low as the barrel goes.
    const bool downward = gravity * d2 < 2.0 * height * flat_speed2;
    // The angle is held at the barrel's lower limit: a shot 30 degrees down from a barrel that
    // reaches 20 degrees down is laid at 20.
    if (downward && shot.min_barrel_angle <= 0) return pitch_word(std::max(-flat, f64{shot.min_barrel_angle}));
  }
  if (flat > eighth_turn || flat <= shot.min_barrel_angle) return lob_pitch(shot, middle - root, denominator);
  return pitch_word(flat);
}

bool ballistic_feasible(const BallisticParameters& shot, const FixedVec3& source, const FixedVec3& target) {
  return launch_pitch(shot, source.x - target.x, source.y - target.y, source.z - target.z) != no_pitch;
}

bool weapon_can_reach(const WeaponReachParameters& weapon, const ReachUnitGeometry& source,
                      const ReachUnitGeometry& target, u8 sea_level) {
  const bool engages = (weapon.flags & weapon_flag_water_weapon)
                           ? water_weapon_engages(weapon, target, sea_level)
                           : surface_weapon_engages(weapon, source, target, sea_level);
  // Range is tested last, so the flight of a shell may be solved for a target that then proves too
  // far away.
  return engages && in_range(weapon.range, source.position, target.position);
}

bool leaves_the_water(const ReachUnitGeometry& unit, u8 sea_level) {
  const i32 bottom = whole(unit.position.y);
  if (bottom > sea_level && !(unit.type_flags & unit_flag_floater)) return true;
  // A hovering unit counts by its middle: with its bottom at 48, a height of 10 and the sea at 50,
  // the middle at 53 is out of the water.
  return (unit.type_flags & unit_flag_can_hover) && bottom + (unit.height >> 1) > sea_level;
}

bool fire_can_reach(const WeaponReachParameters& weapon, const ReachUnitGeometry& source, const FixedVec3& point,
                    u8 sea_level) {
  if (!in_range(weapon.range, source.position, point)) return false;
  // Water weapons and those with `surface_fire` need range alone; the shooter's depth and the
  // shell's flight are not looked at.
  if ((weapon.flags & weapon_flag_water_weapon) || weapon.surface_fire) return true;
  if (submerged(source, sea_level)) return false;
  return !(weapon.flags & weapon_flag_ballistic) || ballistic_feasible(weapon.ballistics, source.position, point);
}

TurretAim turret_aim_ballistic(const BallisticParameters& shot, const TurretAimGeometry& geometry) {
  const FixedVec3 &from = geometry.aim_from, &to = geometry.target;
  const u16 pitch = launch_pitch(shot, from.x - to.x, from.y - to.y, from.z - to.z);
  // Without a solution the pitch still holds `no_pitch`, read as -32768, so `valid` must be tested
  // first.
  return {turret_heading(geometry), static_cast<i16>(pitch), pitch != no_pitch};
}

TurretAim turret_aim_line_of_sight(const TurretAimGeometry& geometry) {
  const FixedVec3 &from = geometry.aim_from, &to = geometry.target;
  const i32 away = static_cast<i32>(distance(from.x - to.x, from.z - to.z) >> 16);
  // The sign is turned because the difference is shooter minus target, so a higher target gives a
  // positive rise.
  const i32 pitch = direction(-((from.y - to.y) >> 16), away);
  return {turret_heading(geometry), static_cast<i16>(pitch), true};
}

TurretAim turret_aim(u32 weapon_flags, const BallisticParameters& shot, const TurretAimGeometry& geometry) {
  // The ballistic flag wins when both are set. With neither, the result keeps `valid` at false.
  if (weapon_flags & weapon_flag_ballistic) return turret_aim_ballistic(shot, geometry);
  if (weapon_flags & weapon_flag_line_of_sight) return turret_aim_line_of_sight(geometry);
  return {};
}

i32 simulation_gravity(bool override_wanted, i32 override_value, i32 map_gravity) {
  // An override of 0 counts and gives no gravity at all, while a map value of 0 means the default.
  // A negative override is ignored.
  const bool overridden = override_wanted && override_value >= 0;
  if (!overridden && map_gravity == 0) return default_gravity;
  const f64 gravity = overridden ? override_value : map_gravity;
  // Dividing by 900 turns seconds squared into ticks squared at 30 ticks a second: 112 gives
  // 8155.6, cut to 8155.
  return trunc_i32(gravity * 65536.0 * (1.0 / 900.0));
}

}  // namespace zq::sim::ballistics
