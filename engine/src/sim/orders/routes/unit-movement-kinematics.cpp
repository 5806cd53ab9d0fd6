// Kinematics: turning, speeding up and stepping across the map.
#include <algorithm>
#include <cstdlib>

#include "base/game-math.h"
#include "base/geometry.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::sim::unit_movement {

namespace {

// Percent of the greatest speed, by pitch in steps of 11.25 degrees from steep uphill to steep downhill.
constexpr std::array<i8, 11> slope_speed_percent{25, 55, 70, 85, 100, 100, 75, 50, 25, 20, 15};

// Of the nearest of the table's 512 steps.
i32 table_sine(u16 angle) { return base::geometry::trig_sin(static_cast<u16>(angle + 32)); }
// The cast wraps the sum back into the turn: 65,520 + 32 becomes 16, so angles just short of a
// full turn read the start of the table.
i32 table_cosine(u16 angle) { return base::geometry::trig_cos(static_cast<u16>(angle + 32)); }

void set_velocity(const Unit& unit, Movement& movement) {
  // Heading 0 is north, which is negative z, hence both minus signs. The y part is always 0 here,
  // so height has to come from elsewhere, such as fit_ground.
  movement.velocity = {-sine_scaled(unit.heading, movement.speed), 0, -cosine_scaled(unit.heading, movement.speed)};
}

struct Origin {
  i16 x = 0, z = 0;
};

// The plot nearest to the footprint's corner when the unit stands in its middle.
Origin footprint_origin(const Unit& unit, i32 x, i32 z) {
  const auto corner = [](i32 position, i16 plots) {
    const i32 plot = first_plot(position, plots & 0x1FFF);
    // Footprint origins are stored as i16. Without the clamp a plot of 40,000 would wrap to
    // -25,536, on the other side of the map.
    return static_cast<i16>(std::clamp(plot, -32768, 32767));
  };
  return {corner(x, unit.footprint_width), corner(z, unit.footprint_depth)};
}

// As near to the new place as the unit gets without leaving its plots.
i32 stay_on(i16 origin, i16 plots, i32 position) {
  // The limits are taken round the middle of the registered plots and stop one short of half a
  // plot on either side, so the nearest corner plot stays the registered one. With max outermost,
  // the lower limit wins should the two ever cross.
  const i32 middle = middle_of_plots(origin, plots);
  // Not clamped: a damaged saved game can put a unit where these limits have wrapped.
  return std::max(std::min(position, middle + (half_plot - 1)), middle - (half_plot - 1));
}

// The layer counts as well as the plots, so a unit that takes off without moving sideways still
// has to be registered anew.
bool registered_at(const Unit& unit, const Origin& origin, u32 layer) {
  return origin.x == unit.footprint_x && origin.z == unit.footprint_z &&
         (unit.state_flags & unit_state::layer_mask) == layer;
}

// Removal comes first, while the unit still holds its old place, plots and layer, and insertion
// last, when it holds the new ones: the host is handed only the unit, not the plots. The layer
// must already be masked, or it would set other state bits.
void change_plots(Unit& unit, const FixedVec3& position, const Origin& origin, u32 layer, Host& host) {
  host.remove_occupancy(unit);
  unit.set_place(position);
  unit.footprint_x = origin.x;
  unit.footprint_z = origin.z;
  unit.state_flags = (unit.state_flags & ~unit_state::layer_mask) | layer;
  host.insert_occupancy(unit);
}

}  // namespace

// The table's scale is 8192 to one, and adding 4096 rounds to the nearest, halves upward: a sine
// of 4096 turns 11 into 6 and -11 into -5. The product is taken in 64 bits because 16.16 values
// would overflow 32.
i32 sine_scaled(u16 angle, i32 value) { return static_cast<i32>((i64{table_sine(angle)} * value + 4096) >> 13); }
i32 cosine_scaled(u16 angle, i32 value) { return sine_scaled(static_cast<u16>(angle + 16384), value); }

// The elevation splits the speed first, into a climbing part and a level part; the heading then
// shares out only the level part. Thus the steeper the aim, the less is left for x and z.
FixedVec3 aim_velocity(u16 heading, u16 elevation, i32 speed) {
  const i32 level = cosine_scaled(elevation, speed);
  return {-sine_scaled(heading, level), sine_scaled(elevation, speed), -cosine_scaled(heading, level)};
}

void turn(Unit& unit, Movement& movement, i16 delta) {
  // Cleared before the early return, so that a tick without turning does not keep the step of the
  // last one.
  movement.turn_step = 0;
  if (delta == 0) return;
  // A delta of -900 with a rate of 500 gives -500. From heading 200 that wraps to 65,236. The
  // velocity still points the old way until accelerate sets it from the new heading.
  movement.turn_step = static_cast<i16>(std::clamp<i32>(delta, -i32{movement.turn_rate}, movement.turn_rate));
  unit.heading = static_cast<u16>(unit.heading + movement.turn_step);
  unit.state_flags |= unit_state::moved;
}

i32 speed_limit(const Unit& unit, const Movement& movement, u8 water_level) {
  // The shift rounds down, so a pitch of -3000 gives -2 and 85 percent, while 3000 gives 1 and 75
  // percent. Negative is uphill, as fit_ground writes it. The clamp keeps the index within the
  // table's eleven entries.
  const i32 steepness = std::clamp(unit.pitch >> 11, -5, 5);
  i32 limit = slope_speed_percent[static_cast<std::size_t>(steepness + 5)] * movement.max_speed / 100;
  const bool wades = (unit.y >> 16) < water_level && !(movement.type_flags & (unit_flag_can_hover | unit_flag_floater));
  return wades ? limit >> 1 : limit;
}

void accelerate(Unit& unit, Movement& movement, i32 delta, u8 water_level) {
  const i32 speed = movement.speed + delta;
  // The limit also holds when delta is zero or negative, so a unit that comes onto a steep slope
  // or into water drops to the lower speed at once. The floor of zero keeps braking from turning
  // into driving backwards.
  movement.speed = std::min(speed < 1 ? 0 : speed, speed_limit(unit, movement, water_level));
  set_velocity(unit, movement);
}

bool facing_toward(i32 x0, i32 z0, i32 x1, i32 z1, u16 heading) {
  const auto reduced = [](i32 value) {  // 5 value / 2048, rounded up
    return (5 * value + 2047) >> 11;
  };
  // The difference runs from the goal to the unit, because velocity is minus the sine and cosine
  // of the heading. The sum below is the dot product of both directions, positive when they are
  // less than about a quarter turn apart.
  const auto way = static_cast<u16>(base::game_math::direction(x1 - x0, z1 - z0));
  return static_cast<i16>(reduced(table_sine(heading)) * reduced(table_sine(way)) +
                          reduced(table_cosine(heading)) * reduced(table_cosine(way))) > 0;
}

// Not called by the engine.
u32 aim_angles(const FixedVec3& from, const FixedVec3& to) {
  using namespace base::game_math;
  const i32 dx = from.x - to.x, dz = from.z - to.z;
  const auto heading = static_cast<u16>(direction(dx, dz));
  const auto elevation =
      static_cast<u16>(direction(-((from.y - to.y) >> 16), static_cast<i32>(distance(dx, dz) >> 16)));
  return heading | u32{elevation} << 16;
}

// Speed squared over twice the deceleration, all in 16.16: a speed of 131,072 (2.0) and a
// deceleration of 32,768 (0.5) give 262,144, which is 4.0 units. Without deceleration there is no
// distance to give.
std::optional<i64> braking_distance(i32 speed, i32 deceleration) {
  const i32 twice = 2 * deceleration;
  if (twice == 0) return std::nullopt;
  // The square keeps 48 bits with their sign, without its fraction.
  const i64 square = static_cast<i64>(static_cast<u64>(i64{speed} * speed) << 16) >> 16 & ~i64{0xFFFF};
  return square / twice;
}

void integrate_unattached(Unit& unit, Movement& movement, u32 tick, bool check_occupancy, Host& host) {
  FixedVec3 next = unit.place() + movement.velocity;
  const u32 layer = movement.flags & unit_state::layer_mask;
  const bool moves = next != unit.place();
  // Returning before last_move_tick is written lets the rest time grow, by which rocking dies
  // down. A unit that stands still but changes its layer goes on, since it must be registered
  // anew.
  if (!moves && (unit.state_flags & unit_state::layer_mask) == layer) return;
  movement.last_move_tick = tick;

  const Origin origin = footprint_origin(unit, next.x, next.z);
  const bool same_plots = registered_at(unit, origin, layer);
  // When the check is left out, the blocked bit of an earlier step still decides below whether the
  // unit may change plots.
  if (!same_plots && check_occupancy) {
    const bool free = host.can_occupy(unit, origin.x, origin.z, static_cast<u8>(layer));
    movement.flags = static_cast<u8>(free ? movement.flags & ~movement_blocked : movement.flags | movement_blocked);
  }
  if (!same_plots && !(movement.flags & movement_blocked)) {
    change_plots(unit, next, origin, layer, host);
    unit.state_flags |= unit_state::moved;
    host.update_spatial_membership(unit);
    return;
  }
  if (!same_plots) {
    // Each axis is held by itself, so a blocked unit can still slide along the obstacle within its
    // own plots. Halving the speed acts from the next step on, as this one was already worked out
    // from the old velocity.
    next.x = stay_on(unit.footprint_x, unit.footprint_width, next.x);
    next.z = stay_on(unit.footprint_z, unit.footprint_depth, next.z);
    if (movement.speed > movement.max_speed / 2) {
      movement.speed = movement.max_speed / 2;
      set_velocity(unit, movement);
    }
  }
  unit.set_place(next);
  unit.state_flags |= unit_state::moved;
}

// Puts the unit there without asking whether the plots are free, and leaves its speed, velocity
// and last move tick as they were.
void write_position(Unit& unit, Movement&, const FixedVec3& position, u8 layer, Host& host) {
  const Origin origin = footprint_origin(unit, position.x, position.z);
  const u32 registered = layer & unit_state::layer_mask;
  if (registered_at(unit, origin, registered)) {
    unit.set_place(position);
  } else {
    change_plots(unit, position, origin, registered, host);
    host.update_spatial_membership(unit);
  }
  unit.state_flags |= unit_state::moved;
}

}  // namespace zq::sim::unit_movement
