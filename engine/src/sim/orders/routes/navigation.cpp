// Navigation: asking for routes, keeping them, and steering along them.
#include <algorithm>
#include <cstdlib>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::ground_orders {

namespace {

namespace wake_bit = simulation_state::wake;

// Keeps a unit's goal and the points of its way there, and turns them into turning, speeding up
// and braking. install_goal stores a goal and may ask for a search through search_wanted,
// search_ready spaces the searches out, and accept_path stores the answer. tick_navigation then
// drops points as they are passed and ends the goal once the unit stands in it. Steering works on
// three points: where the present leg began, where it ends, and one beyond. Orders learn of a
// reached, ended or unreachable goal through their pending_events.
constexpr u32 most_points = std::tuple_size_v<decltype(Navigation::points)>;
constexpr u32 search_pause = 60, quick_retry = 10;  // ticks
// Squared, so the reach is 5 units: an offset of 3 and 4 counts as reached, while 4 and 4 gives 32
// and does not.
constexpr i32 waypoint_reach_squared = 25;          // world units
// 80 world units in 16.16 fixed point, the scale of unit positions.
constexpr i32 look_ahead = 80 * 65536;

// point_count serves as an index into points, so a count beyond the array has to stop a function
// before it reads or copies.
bool usable(const Navigation& navigation) { return navigation.point_count <= most_points; }

// Events are added to those still pending. A goal without an order is allowed and hears nothing.
void raise(const Goal* goal, u32 events) {
  if (goal && goal->order) goal->order->pending_events |= events;
}

// Bits are cleared before others are set, so one named in both ends up set. Passing 0 for both
// still marks the navigation as changed.
void change(Navigation& navigation, u8 clear, u8 set = 0) {
  navigation.nav_flags = static_cast<u8>((navigation.nav_flags & ~clear) | set | navigation_changed);
}

// Two that have met must not dodge at the same moment, or they meet again. So each has moments of its own, and other
// ones every time.
bool may_dodge(const zq::Unit& unit, u32 tick) {
  constexpr u32 moment = 8;  // ticks, of which every fourth will do
  // Ticks 16 to 23 all give 2 here, so a unit's answer holds for a whole moment. It depends on
  // nothing but the tick and the index, and so comes out the same whenever a match is computed
  // again.
  u32 lot = (tick / moment) * 0x9E3779B1u + unit.index;
  lot = (lot ^ lot >> 15) * 0x85EBCA6Bu;
  return (lot ^ lot >> 13) % 4 == 0;
}

// Shortens the pause before the next search once quick_retry ticks have gone by. After a search at
// tick 100, a call at 110 sets the tick to 0 and a search may start at once; a call at 109 changes
// nothing and the wait lasts until 160.
void allow_early_search(UnitView& view, u32 tick) {
  u32& next = view.navigation.search_tick;
  if (next + quick_retry <= tick) next = 0;
}

// The event has to be raised before the pointer is cleared, because the order is found through the
// goal.
void drop_goal(Navigation& navigation, Host& host) {
  host.cancel_search(navigation);
  raise(navigation.goal, wake_bit::goal_ended);
  navigation.goal = nullptr;
}

FixedVec3 fixed(const Waypoint& point) { return {point.x * 65536, 0, point.z * 65536}; }
// The shift rounds down, also below zero: -1 becomes -1 and not 0.
Waypoint whole(i32 x, i32 z) { return {static_cast<i16>(x >> 16), static_cast<i16>(z >> 16)}; }

u32 level_distance(const FixedVec3& a, const FixedVec3& b) { return base::game_math::distance(a.x - b.x, a.z - b.z); }

// Moves the remaining points to the front. The count must not exceed point_count, and what lies
// behind the new end keeps its old values.
void drop_points(Navigation& navigation, u32 count) {
  std::copy(navigation.points.begin() + count, navigation.points.begin() + navigation.point_count,
            navigation.points.begin());
  navigation.point_count -= count;
}

bool follows_route(const Navigation& navigation) {
  return (navigation.nav_flags & route_valid) && navigation.point_count >= 1 && usable(navigation);
}
// There is no valid flag here, so the count alone decides: a single point gives no leg to follow.
bool follows_route(const MirroredNavigation& navigation) { return navigation.count > 1; }
std::array<FixedVec3, 3> points_of(const Navigation& navigation) { return steering_points(navigation); }
std::array<FixedVec3, 3> points_of(const MirroredNavigation& navigation) {
  return mirrored_steering_points(navigation);
}

// Such a way leads back to where it began, and the unit only turns towards its middle.
bool only_turns(const std::array<FixedVec3, 3>& route) { return route[0].x == route[2].x && route[0].z == route[2].z; }

// The cast wraps the direction to the 16 bits of a heading. Equality is exact, so the turn goes on
// until the last bit fits.
bool faces_its_way(const Navigation& navigation, const zq::Unit& body) {
  const auto route = points_of(navigation);
  return only_turns(route) &&
         static_cast<u16>(base::game_math::direction(body.x - route[1].x, body.z - route[1].z)) == body.heading;
}

// The square of a distance in whole world units, with a fraction that is cut off.
u64 square_high(i64 value) {
  const u64 size = static_cast<u64>(std::abs(value));
  // Two 16.16 factors give 32 fraction bits, which the shift removes: 1.5 units are 98304, and the
  // result is 2 for 2.25. From 65536 units on the square would not fit, so the largest value
  // stands in for it.
  return size >> 32 ? ~u64{0} : size * size >> 32;
}
u64 squared_distance(const FixedVec3& point, const zq::Unit& unit) {
  return square_high(i64{point.x} - unit.x) + square_high(i64{point.z} - unit.z);
}

// A point of the leg towards p1, not too far ahead of the unit.
FixedVec3 aim_point(const FixedVec3& here, const FixedVec3& p0, const FixedVec3& p1) {
  const i64 ahead = level_distance(here, p1), leg = level_distance(p0, p1);
  // A leg shorter than one unit has no useful direction, and a length of zero would be divided by
  // below.
  if (leg < zq::whole) return p1;
  const i64 back = std::clamp<i64>(ahead - look_ahead, 0, leg);
  const i64 dx = (i64{p1.x} - p0.x) * zq::whole / leg, dz = (i64{p1.z} - p0.z) * zq::whole / leg;
  return {p1.x - static_cast<i32>(dx * back >> 16), 0, p1.z - static_cast<i32>(dz * back >> 16)};
}

SteeringIntent intent_along(const zq::Unit& unit, const unit_movement::Movement& motion, bool active,
                            const std::array<FixedVec3, 3>& route, i32 braking) {
  SteeringIntent intent;
  if (!active) return intent;
  const FixedVec3 aim = aim_point({unit.x, 0, unit.z}, route[0], route[1]);
  intent.valid = 1;
  // The cast to 16 bits picks the shorter way round: direction 500 at heading 65000 differs by
  // -64500, which wraps to a turn of 1036.
  intent.turn = static_cast<i16>(base::game_math::direction(unit.x - aim.x, unit.z - aim.z) - unit.heading);

  if (only_turns(route)) return intent;

  const auto stopping = unit_movement::braking_distance(motion.speed, braking);
  // Without a turn rate the division below is impossible, so the unit turns but does not speed up.
  if (!stopping || motion.turn_rate == 0) return intent;
  // The way travelled while turning must not lead past the aim.
  const i64 turning = i64{motion.speed} * std::abs(i32{intent.turn}) / motion.turn_rate;
  // Shifting by 30 instead of 32 leaves four times the square in whole units, so the aim must be
  // more than twice the turning way off. A turning way of 16 units gives 1024, and the unit speeds
  // up only when the aim is over 32 units away. Negative or huge values become the largest number
  // and forbid it.
  const u64 turning_square = turning >> 31 ? ~u64{0} : static_cast<u64>(turning * turning) >> 30 & ~u64{3};
  if (turning_square >= squared_distance(aim, unit)) return intent;
  // Measured to the third point and not to the end of this leg, so a unit does not brake for every
  // corner.
  intent.accelerate = square_high(*stopping) < squared_distance(route[2], unit);
  return intent;
}

// Looks for the goal's edge on the way to the second point, then on the leg after it, with a copy
// of the unit put at the corner. No value means that neither leg enters the goal, or that there is
// none.
std::optional<i32> stopping_distance(const Goal* goal, const zq::Unit& unit, const std::array<FixedVec3, 3>& route) {
  if (!goal) return std::nullopt;
  if (const auto entry = goal_entry_distance(*goal, unit, route[1], zq::whole)) return entry;
  zq::Unit ahead = unit;
  ahead.x = route[1].x;
  ahead.z = route[1].z;
  const auto entry = goal_entry_distance(*goal, ahead, route[2], zq::whole);
  if (!entry) return std::nullopt;
  // Added in 64 bits and then capped, since the two parts together may exceed 32.
  const i64 way = i64{*entry} + level_distance({unit.x, 0, unit.z}, route[1]);
  return static_cast<i32>(std::min<i64>(way, INT32_MAX));
}

// Serves both kinds of navigation through the overloads of follows_route and points_of. Without an
// active route the points are of no use, so no stopping distance is worked out.
template <class AnyNavigation>
SteeringIntent intent_for(const zq::Unit& unit, const unit_movement::Movement& motion, const AnyNavigation& navigation,
                          i32 braking) {
  const bool active = follows_route(navigation);
  const auto route = points_of(navigation);
  SteeringIntent intent = intent_along(unit, motion, active, route, braking);
  if (active) intent.stopping_distance = stopping_distance(navigation.goal, unit, route);
  return intent;
}

template <class AnyNavigation>
void steer(zq::Unit& unit, unit_movement::Movement& motion, const AnyNavigation& navigation, i32 acceleration,
           i32 brake_rate, u8 water_level) {
  // The intent is worked out before the unit turns, so turning and speed follow from the same
  // heading. Without a route the turn comes from an untouched intent, and unless that asks for
  // acceleration the unit brakes.
  const auto intent = intent_along(unit, motion, follows_route(navigation), points_of(navigation), brake_rate);
  unit_movement::turn(unit, motion, intent.turn);
  unit_movement::accelerate(unit, motion, intent.accelerate ? acceleration : -brake_rate, water_level);
}

void add_goal_words(std::vector<u32>& words, const Goal* goal) {
  // The leading word tells a missing goal from one whose fields are zero.
  words.push_back(goal != nullptr);
  if (!goal) return;
  const i32 values[] = {goal->kind,
                        goal->centre_x,
                        goal->centre_z,
                        goal->radius,
                        goal->radius_cells_sq,
                        goal->inner_radius,
                        goal->inner_cells_sq,
                        goal->x0,
                        goal->x1,
                        goal->z0,
                        goal->z1};
  for (const i32 value : values) words.push_back(static_cast<u32>(value));
}

}  // namespace

// --- Goals and routes ---

void install_goal(UnitView& view, Goal* goal, u32 tick, Host& host) {
  Navigation& navigation = view.navigation;
  if (!usable(navigation)) return;
  // The old goal must go first, so that goal_ended reaches its order and not the new one.
  // Installing the same goal again raises the event on it too.
  drop_goal(navigation, host);
  navigation.goal = goal;
  // Only the flags are cleared. The old points stay, because the branches below may make them
  // valid again.
  change(navigation, route_valid | search_wanted);
  if (goal) {
    const zq::Unit& unit = view.record;
    const FixedVec3 here{unit.x, 0, unit.z}, target = goal_position(*goal, unit);
    const auto& points = navigation.points;
    // A way that only turned the unit ends where it began, and so leads to no goal.
    const bool only_turned = points[0].x == points[2].x && points[0].z == points[2].z;
    // Two points are not counted as a way, since a provisional straight line set further down
    // looks just like that.
    const bool has_route = navigation.point_count > 3 || (navigation.point_count == 3 && !only_turned);
    const Waypoint last = has_route ? navigation.points[navigation.point_count - 1] : Waypoint{};
    const simulation_state::Order* const first = view.unit.queue.primary;
    if (has_route && goal_contains(*goal, plot_of_world_units(last.x), plot_of_world_units(last.z))) {
      change(navigation, 0, route_valid);  // the old way leads there
    } else if (has_route && u64{2} * level_distance(fixed(last), target) < level_distance(here, target)) {
      change(navigation, 0, route_valid | search_wanted);
    } else {
      change(navigation, 0, search_wanted);
      // An unfinished order sets the unit moving straight at the target until the search answers.
      // Otherwise it waits without a valid route.
      if (first && !(first->class_flags & simulation_state::class_flag::finished)) {
        navigation.points[0] = whole(unit.x, unit.z);
        navigation.points[1] = whole(target.x, target.z);
        navigation.point_count = 2;
        change(navigation, 0, route_valid);
      }
    }
  }
  allow_early_search(view, tick);
}

u8 accept_path(UnitView& view, std::span<const Waypoint> route) {
  Navigation& navigation = view.navigation;
  if (route.empty()) {
    // The goal itself is kept. tick_navigation finds fewer than two points and asks again, and the
    // pause in search_ready keeps that from happening every tick.
    if (navigation.goal && !goal_contains_unit(*navigation.goal, view.record))
      raise(navigation.goal, wake_bit::goal_unreachable);
    navigation.point_count = 0;
    change(navigation, route_valid | search_wanted);
  } else {
    // A way that is too long loses its far end. Once the kept part is used up, a new search is
    // asked for from there.
    navigation.point_count = static_cast<u32>(std::min<std::size_t>(route.size(), most_points));
    std::copy_n(route.begin(), navigation.point_count, navigation.points.begin());
    change(navigation, search_wanted, route_valid);
  }
  return navigation.nav_flags;
}

// Not called by the engine.
u32 advance_path(Navigation& navigation, u32 count) {
  if (!usable(navigation)) return 1;
  // 0 stands for a refused count as well as for a way with no points left.
  if (count == 0 || count > navigation.point_count) return 0;
  drop_points(navigation, count);
  change(navigation, navigation.point_count < 2 ? route_valid : 0);
  return navigation.point_count;
}

void tick_navigation(UnitView& view, u32 tick, Host& host) {
  Navigation& navigation = view.navigation;
  if (!usable(navigation)) return;
  if (navigation.goal && goal_contains_unit(*navigation.goal, view.record)) {
    // Raised before the goal is dropped, as dropping clears the pointer. The order gets goal_ended
    // along with goal_reached.
    raise(navigation.goal, wake_bit::goal_reached);
    drop_goal(navigation, host);
    allow_early_search(view, tick);
    change(navigation, route_valid | search_wanted);
  }

  // Ends a turn on the spot as soon as the unit faces its way. With a goal set, the way is left
  // alone here.
  if (!navigation.goal && follows_route(navigation) && faces_its_way(navigation, view.record)) {
    change(navigation, route_valid);
  }

  bool spent = navigation.point_count < 2;
  if (!spent) {
    // The first point is where the present leg began, so the second is the one to reach.
    const Waypoint here = whole(view.record.x, view.record.z), next = navigation.points[1];
    const i32 dx = next.x - here.x, dz = next.z - here.z;
    // A way that was long in coming may lead past where the unit is by now. It would brake there, and never go on.
    const std::array<FixedVec3, 3> route = points_of(navigation);
    // Zero means less than one unit off on each axis. Without a valid route the points are all
    // zero, which only_turns catches.
    const bool is_ahead =
        navigation.point_count > 2 && !only_turns(route) && squared_distance(route[2], view.record) == 0;
    if (is_ahead || dx * dx + dz * dz <= waypoint_reach_squared) {
      // When the unit stands on the third point, both points before it go, and it becomes the
      // start of the next leg.
      drop_points(navigation, is_ahead ? 2 : 1);
      spent = navigation.point_count < 2;
      change(navigation, spent ? route_valid : 0);
    }
  }
  const bool blocked = view.motion.flags & unit_movement::movement_blocked;
  // A used-up way asks at once, a blocked unit only in its own moments. The flag is a wish;
  // search_ready still decides when.
  if (navigation.goal && (spent || (blocked && may_dodge(view.record, tick)))) {
    navigation.nav_flags |= search_wanted;
  }
}

// Lays a way of three points that ends where it starts, which steering recognises by only_turns. A
// search that was asked for is withdrawn, while the goal stays as it is.
void turn_in_place(Navigation& navigation, const zq::Unit& body, u16 heading) {
  constexpr i32 far_away = 200 * 65536;  // so that whole units are exact enough
  if (!usable(navigation)) return;
  const Waypoint here = whole(body.x, body.z);
  const Waypoint ahead = whole(body.x - unit_movement::sine_scaled(heading, far_away),
                               body.z - unit_movement::cosine_scaled(heading, far_away));
  navigation.points[0] = navigation.points[2] = here;
  navigation.points[1] = ahead;
  navigation.point_count = 3;
  change(navigation, search_wanted, route_valid);
}

// A yes also stamps the tick, so ask only when ready to use the turn. After a yes at tick 100 the
// next comes at 160, whether or not a route was found, unless allow_early_search steps in.
bool search_ready(Navigation& navigation, u32 tick) {
  if (!(navigation.nav_flags & search_wanted) || tick < navigation.search_tick + search_pause) return false;
  navigation.search_tick = tick;
  return true;
}

std::array<FixedVec3, 3> steering_points(const Navigation& navigation) {
  if (!follows_route(navigation)) return {};
  const auto& points = navigation.points;
  const u32 last = navigation.point_count - 1;
  // Short ways repeat their last point: with two points the third equals the second.
  return {fixed(points[0]), fixed(points[std::min(last, 1u)]), fixed(points[std::min(last, 2u)])};
}

std::array<FixedVec3, 3> mirrored_steering_points(const MirroredNavigation& navigation) {
  if (navigation.count <= 0) return {};
  const auto& points = navigation.points;
  const auto last = static_cast<std::size_t>(navigation.count) - 1;
  // Here the third point is the end of the whole way, not the one after the corner.
  return {fixed(points[0]), fixed(points[std::min<std::size_t>(last, 1)]), fixed(points[last])};
}

// Not called by the engine.
void set_mirrored_goal(MirroredNavigation& navigation, Goal* goal) {
  // Told before the pointer changes, so the event goes to the old goal's order.
  raise(navigation.goal, wake_bit::goal_ended);
  navigation.goal = goal;
}

void snap_to_footprint_centre(FixedVec3& position, i16 footprint_width, i16 footprint_depth) {
  const auto snap = [](i32 middle, i16 plots) { return middle_of_plots(first_plot(middle, plots), plots); };
  position.x = snap(position.x, footprint_width);
  position.z = snap(position.z, footprint_depth);
}

// --- Steering ---

SteeringIntent steering_intent(const zq::Unit& unit, const unit_movement::Movement& motion,
                               const Navigation& navigation, i32 braking) {
  return intent_for(unit, motion, navigation, braking);
}

SteeringIntent steering_intent(const zq::Unit& unit, const unit_movement::Movement& motion,
                               const MirroredNavigation& navigation, i32 braking) {
  return intent_for(unit, motion, navigation, braking);
}

// Carries the movement out, where steering_intent only answers what it would be.
void steer_ground(zq::Unit& unit, unit_movement::Movement& motion, const Navigation& navigation, i32 acceleration,
                  i32 brake_rate, u8 water_level) {
  steer(unit, motion, navigation, acceleration, brake_rate, water_level);
}

void steer_ground(zq::Unit& unit, unit_movement::Movement& motion, const MirroredNavigation& navigation,
                  i32 acceleration, i32 brake_rate, u8 water_level) {
  steer(unit, motion, navigation, acceleration, brake_rate, water_level);
}

// --- State ---

std::vector<u32> future_navigation_words(const Navigation& navigation, const MirroredNavigation& mirrored_navigation,
                                         bool mirrored) {
  // The order of the words is fixed and must stay so for two results to be comparable. Points
  // behind point_count are written too, and goals by their values, not their addresses.
  std::vector<u32> words{mirrored, navigation.point_count, navigation.search_tick, navigation.nav_flags};
  const auto add_points = [&](const auto& points) {
    for (const Waypoint& point : points) {
      words.push_back(static_cast<u32>(i32{point.x}));
      words.push_back(static_cast<u32>(i32{point.z}));
    }
  };
  add_points(navigation.points);
  add_goal_words(words, navigation.goal);
  words.push_back(static_cast<u32>(mirrored_navigation.count));
  add_points(mirrored_navigation.points);
  add_goal_words(words, mirrored_navigation.goal);
  return words;
}

}  // namespace zq::sim::ground_orders
