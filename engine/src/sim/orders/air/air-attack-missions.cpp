// Air attack missions: bombing runs, dogfights and strafing.
#include "sim/orders/air/air-attack-missions.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;
using base::game_math::distance;

using simulation_state::wake::goal_events;
// Flies aircraft through their attack orders: bombing runs, dogfights, strafing and hovering. An
// object serves one call, in which a mission looks at the events that woke it, settles whether its
// target is still there, and then acts on order.phase: it aims weapons, installs a goal, sets what
// to wait for and answers how the order goes on. What has to last until the next call lives in the
// order and its runtime state. The work_counter there is shared, holding a side, missed runs or
// ticks astray depending on the mission, so a mission must set it before relying on it.
constexpr u32 target_gone = wake::work_stopped | wake::target_cloaked;
// Adds cancellation to the loss of the target. Missions that test only target_gone do not end here
// on a cancelled event alone.
constexpr u32 attack_over = wake::cancelled | target_gone;
constexpr u32 shots = wake::shot_fired | wake::weapon_fired;
constexpr i32 eighth_of_turn = quarter_turn / 2;

// From corner to corner of the largest maps it is longer than the number can tell.
i32 planar_distance(const FixedVec3& a, const FixedVec3& b) {
  return static_cast<i32>(std::min<u32>(distance(a.x - b.x, a.z - b.z), std::numeric_limits<i32>::max()));
}

}  // namespace

// The parameters are named apart from the inherited members, so host, slot and runtime in the
// adapter's arguments mean the members. The base class is constructed first, which is why they can
// be used here.
TickHost::AirAttackMissions::AirAttackMissions(TickHost& tick_host, Slot& unit_slot, Order& unit_order, u32 events)
    : AirMission(tick_host, unit_slot, unit_order, events), attack(host, slot, runtime) {}

// --- The target ---

void TickHost::AirAttackMissions::refresh_target_point() {
  // Without a target the stored point stays as it was. That keeps the place of an order on the
  // ground, and the last known place of a target that has since gone.
  if (target()) runtime.origin = runtime.position = target()->legacy.place();
}

bool TickHost::AirAttackMissions::outside_leash() const {
  return Mission::outside_leash(place(), runtime.leash_centre[0], runtime.leash_centre[1]);
}

bool TickHost::AirAttackMissions::target_outside_leash() const {
  // Measures from the stored point, not from the aircraft, so refresh_target_point has to run
  // first for a moving target.
  return Mission::outside_leash(runtime.origin, runtime.leash_centre[0], runtime.leash_centre[1]);
}

bool TickHost::AirAttackMissions::lost_target() const {
  // The flag tells an order that was given a unit from one on a mere place, for which a null
  // target is normal.
  return (runtime.order_flags & order_flag::has_target) && !target();
}

void TickHost::AirAttackMissions::seek_next() {
  const FixedVec3 here = place();
  // With something already queued nothing is added, so the player's next order comes first and
  // repeated calls do not pile up searches.
  if (!order.next) push_order_back(*create_order(kinds::vtol_seek_attack, nullptr, &here));
}

// Two ways lead to true. If one of the given events woke the order, a search is queued around the
// last stored target point, unless the order was cancelled, another one waits, or the unit holds
// its fire. If no such event came but the target is gone, seek_next searches around the aircraft
// itself. The caller has to end its order on true.
bool TickHost::AirAttackMissions::seek_after_target_lost(u32 events) {
  if (wake & events) {
    const bool taken_back = wake & wake::cancelled;
    if (!taken_back && !order.next && slot.legacy.fire_order() != standing_order::hold_fire) {
      const FixedVec3 last_seen = runtime.origin;
      push_order_back(*create_order(kinds::vtol_seek_attack, nullptr, &last_seen));
    }
    return true;
  }
  if (!lost_target()) return false;
  seek_next();
  return true;
}

bool TickHost::AirAttackMissions::aligned_with(const UnitView& unit) {
  return unit_movement::facing_toward(unit.legacy.x, unit.legacy.z, slot.legacy.x, slot.legacy.z, slot.legacy.heading);
}

FixedVec3 TickHost::AirAttackMissions::velocity_of(const UnitView& unit) {
  // The entry can be empty for a unit without movement state; it then counts as standing still.
  const auto& runtime_of_unit = host.match.movement->ground_runtimes.at(unit.legacy.index);
  return runtime_of_unit ? runtime_of_unit->motion.velocity : FixedVec3{};
}

// --- Goals ---

void TickHost::AirAttackMissions::point_goal(const FixedVec3& point, i32 radius) {
  air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy, point);
  // The radius is narrowed to 16 bits, so it must be in whole world units and at most 32767, also
  // when it is a weapon's reach.
  air::air_goal_set_arrival_radius(goal, static_cast<i16>(radius));
  install(goal);
}

void TickHost::AirAttackMissions::seek_goal(const FixedVec3& point, const FixedVec3& velocity) {
  install(air::air_goal_seek(&order.pending_events, &slot.legacy, point, velocity));
}

// Reads the target without a check, so callers must make sure there is one. For a bare place,
// hover_over_ground builds a goal with a bearing instead.
void TickHost::AirAttackMissions::facing_goal(const FixedVec3& point, i16 radius) {
  air::AirGoal goal = air::air_goal_facing_unit(&order.pending_events, &slot.legacy, &target()->legacy, point);
  air::air_goal_set_arrival_radius(goal, radius);
  install_with_altitude(goal, cruise_altitude());
}

// First to a point halfway, up to an eighth of a turn off the straight line.
void TickHost::AirAttackMissions::approach(const FixedVec3& point, i32 radius) {
  const FixedVec3 here = place();
  // The distance is in 16.16 units and stays so, because forward takes its length in that form,
  // while the arrival radius is in whole units.
  const i32 half = planar_distance(point, here) / 2;
  const u16 heading = heading_to(here, point);
  const auto way = static_cast<u16>(heading + host.random_bounded(quarter_turn) - eighth_of_turn);
  point_goal(forward(here, way, half), radius);
}

// Two thirds of the weapon's reach away, on the left and on the right of the line of approach by turns.
FixedVec3 TickHost::AirAttackMissions::stand_off(const FixedVec3& point) {
  // The side is remembered in work_counter and flipped on each call. Starting from 0, the first
  // call sets it to 1 and subtracts an eighth of a turn, the second sets it back to 0 and adds
  // one.
  i32& side = runtime.work_counter;
  const bool was_left = side != 0;
  side = was_left ? 0 : 1;
  const u16 heading = heading_to(place(), point);
  const auto way = static_cast<u16>(was_left ? heading + eighth_of_turn : heading - eighth_of_turn);
  // The division comes before the scaling, so the distance is cut to whole units: a reach of 100
  // gives 66, and only then is it turned into 16.16.
  return backward(point, way, 2 * reach() / 3 * whole);
}

// --- What several missions do ---

void TickHost::AirAttackMissions::attack_run(const FixedVec3& point) {
  // The old targets are dropped before weapon 0 gets the new one. The goal's arrival radius is the
  // weapon's reach, so the leg ends about when the target comes into range.
  attack.release_weapon_targets(0);
  if (target()) {
    attack.assign_target(*target(), 0);
  } else {
    attack.assign_ground(point, 0);
  }
  point_goal(point, reach());
}

u32 TickHost::AirAttackMissions::start() {
  if (!slot.legacy.has_movement || !can_fly()) return step_give_up;
  attack.announce("Attacking");
  host.take_off(slot, runtime);
  return step_next;
}

// Places never die: after a pass with a shot comes what is queued behind, and also after a minute without one.
bool TickHost::AirAttackMissions::place_is_done() {
  if (target() || !order.next) return false;
  i32& deadline = runtime.parameter2;
  // Zero means that no deadline is set yet. The minute therefore starts at the first check that
  // finds an order queued behind, not when the attack began.
  if (deadline == 0) deadline = static_cast<i32>(now() + 60 * ticks_a_second);
  return (slot.legacy.work_flags & shots) || now() >= static_cast<u32>(deadline);
}

// The search for a pad happens only when health is low, and true means that one was found and the
// mission should return at once.
bool TickHost::AirAttackMissions::retreats() { return health_low() && land_on_nearby_pad(); }

// --- Bombing runs ---

// How many ticks a bomb falls from here to such a height.
i32 TickHost::AirAttackMissions::fall_ticks(i32 height) {
  constexpr i32 longest = 600;  // where next to nothing pulls it down
  i32 ticks = 0;
  // Steps through the fall tick by tick, the speed growing by gravity after each. With 10 to fall
  // and a gravity of 2, what is left goes 10, 8, 4, -2, which makes 4 ticks. Starting below the
  // height gives 0, and without gravity the limit of 600 ends the loop. The 64-bit values keep the
  // difference of two heights from overflowing.
  i64 left = i64{place().y} - height, sinking = 0;
  for (; left >= 0 && ticks < longest; ++ticks, sinking += host.match.world.gravity) left -= sinking;
  return ticks;
}

// So far before the target a run may begin, in whole world units.
i32 TickHost::AirAttackMissions::run_way() {
  // The first part is how far a bomb travels while falling, the second the length of the row. At 8
  // units a tick, 40 ticks of fall and a run of 200, this is 520. The fraction of the speed is
  // dropped.
  return (def().max_velocity >> 16) * fall_ticks(runtime.origin.y) + def().attack_run_length;
}

// An aircraft that turns round slides back to its target meanwhile: by so much at most, and a third more to be safe.
i32 TickHost::AirAttackMissions::way_of_turn() {
  constexpr i64 farthest = 5000;
  // Speed times the ticks needed for half a turn. At 8 units a tick and a turn rate of 512, half a
  // turn of 32768 takes 64 ticks, so 512 units, and 682 with the third added. A turn rate of 0
  // counts as 1 to avoid dividing by zero, and the cap keeps slow turners within 5000.
  const i64 way = i64{def().max_velocity} * (2 * quarter_turn) / std::max<i32>(def().turn_rate, 1) / whole;
  return static_cast<i32>(std::min(way * 4 / 3, farthest));
}

// The moments ahead at which a bomb could be let go, if it flies straight on, and what such a bomb would do.
std::vector<TickHost::AirAttackMissions::Release> TickHost::AirAttackMissions::releases_ahead() {
  const UnitDef* const type = target() ? &def_of(target()->legacy) : nullptr;
  // One world unit along the line to the target, in 16.16, so that a way along that line can be
  // turned into a map position by multiplying.
  const FixedVec3 there = runtime.origin, step = forward({}, heading_to(place(), there), whole);
  const i32 ground = type ? there.y : host.match.sample_terrain_height(there.x, there.z) * whole;
  const i32 to_ground = fall_ticks(ground), to_top = type ? fall_ticks(ground + type->model_height) : to_ground;
  // A quarter of the two sides' sum is half of their average: 3 by 5 plots give 2 plots from the
  // centre to the edge. A bare place has no extent.
  const i32 half = type ? (type->footprint_x + type->footprint_z) * fixed_plot / 4 : 0;
  // Needs a weapon in the first mount; air_strike ends the order before this can be reached
  // without one.
  const WeaponDef& bomb = host.match.world.weapon_defs[host.match.arms->unit_weapons[slot.index].bound[0]->id];
  const i32 radius = bomb.area_of_effect / 2;
  const auto over_target = [&](i64 way) {
    const auto* plot = plot_at(host.match, there.x + static_cast<i32>(step.x * way >> 16),
                               there.z + static_cast<i32>(step.z * way >> 16));
    return type && plot && plot->ground_occupant.index == target()->legacy.index;
  };

  std::vector<Release> ahead;
  i64 speed = host.match.movement->ground_runtimes.at(slot.index)->motion.speed;
  for (i32 from = -planar_distance(there, place()); from < half;) {  // 0 is over the target
    // The gain shrinks as the speed nears its maximum: at half of it, half the acceleration is
    // left, and at the maximum none.
    speed += def().acceleration - speed * def().acceleration / std::max(def().max_velocity, 1);
    // Moves on by at least one world unit a tick, so the loop ends even for an aircraft that
    // stands still.
    from += static_cast<i32>(std::max<i64>(speed, whole));
    // The bomb is taken to keep the aircraft's speed: let go 400 before the target at 8 units a
    // tick with 40 ticks to fall, it lands 80 short.
    const i32 lands = from + static_cast<i32>(speed * to_ground);
    // Counted from the edge of the target, so it is negative for a bomb that lands inside; that is
    // treated as a gap of 0 below.
    const i32 gap = (std::abs(lands) - half) / whole;
    f64 damage = gap < radius ? unit_health::area_damage_scale(bomb, std::max(gap, 0), radius) : 0;
    // Between the height of the roof and the ground a bomb can strike the side of the target. One
    // tick over a plot the target occupies counts as a full hit and ends the loop.
    for (i32 tick = to_top; tick < to_ground && damage < 1; ++tick) damage += over_target(from + speed * tick);
    ahead.push_back({from, lands, std::min(damage, 1.0)});
  }
  return ahead;
}

// In how many ticks the row of a run has to begin, so that it does most and lies around the target. None when all bombs
// would fall behind it.
std::optional<u32> TickHost::AirAttackMissions::ticks_to_run() {
  const std::vector<Release> ahead = releases_ahead();
  // The list is empty only when the aircraft is exactly over a bare place. Otherwise the first
  // entry is the earliest bomb possible, and when that one falls behind without effect, so do the
  // later ones.
  if (ahead.empty() || (ahead[0].lands > 0 && ahead[0].damage == 0)) return std::nullopt;
  const u32 health = std::max(host.match.inputs.types[slot.legacy.type_index].max_damage, 1u);
  const u32 reload =
      std::max<u32>(1, weapon_execution::reload_ticks_after_shot(
                           host.match.arms->unit_weapons[slot.index].bound[0]->reload_ticks, slot.legacy.kill_count,
                           slot.legacy.health, health, host.match.rules_view(), slot.legacy.type_index));
  u32 best = 0;
  f64 most = -1e9;
  // Tries each tick ahead as the start of a row, adding up the bombs that the reload time allows
  // within the length of a run.
  for (u32 start = 0; start < ahead.size(); ++start) {
    f64 damage = 0;
    u32 last = start;
    for (u32 i = start; i < ahead.size() && ahead[i].from - ahead[start].from <= def().attack_run_length * i64{whole};
         i += reload) {
      const u32 before = std::max(i, 1u) - 1, after = std::min<u32>(i + 1, static_cast<u32>(ahead.size()) - 1);
      // Neighbouring ticks count half as much as the tick itself: damages of 0, 1 and 0.5 give
      // 0.625. At the ends of the list the tick stands in for its missing neighbour.
      damage += (ahead[before].damage + 2 * ahead[i].damage + ahead[after].damage) / 4;  // it may go a little astray
      last = i;
    }
    constexpr f64 little = 1e-3 / whole;
    // A row whose middle lies off the target loses a thousandth of a hit per world unit. First and
    // last bombs at -60 and 100 have their middle at 20, which costs 0.02. This mostly decides
    // between rows of like damage, and centres the row when none does any.
    damage -= std::abs((ahead[start].lands + ahead[last].lands) / 2) * little;
    // Equal rows do not replace the best one, so the earliest start wins.
    if (damage <= most) continue;
    most = damage;
    best = start;
  }
  return best;
}

namespace {

// The order of these values matters, since step_next leads from one phase to the following one.
enum AirStrikePhase : u8 { set_out, fly_ahead, come_near, next_run, line_up, drop_bombs, fly_on };

}  // namespace

u32 TickHost::AirAttackMissions::fly_to_run(const FixedVec3& there) {
  constexpr i32 straight = 1024;   // nearly six degrees off
  constexpr i32 before_run = 256;  // so that it looks ahead only near its target
  const bool near = planar_distance(there, place()) / whole < run_way() + before_run;
  // Far away the answer is simply 1, not yet, which spares the costly look ahead.
  const std::optional<u32> ticks = near ? ticks_to_run() : 1;
  if (!ticks) {
    order.phase = fly_on;
    return step_keep;
  }
  // The cast to 16 bits gives the shorter way round: from heading 65436 to 200 the difference
  // becomes 300, not -65236.
  const i32 turn = static_cast<i16>(heading_to(place(), there) - slot.legacy.heading);
  if (*ticks == 0 && std::abs(turn) <= straight) {
    // The phase is moved on by hand, because begin_run answers step_next and must lead to fly_on,
    // not to a second start of the run.
    order.phase = drop_bombs;
    return begin_run(there);
  }
  fly_on_across(there);
  sleep(1, target_gone);
  return step_keep;
}

u32 TickHost::AirAttackMissions::begin_run(const FixedVec3& there) {
  attack.release_weapon_targets(0);
  // Aims at the spot, not at the unit, so the bombs are meant for where the target was when the
  // run began.
  attack.assign_ground(there, 0);
  fly_on_across(there);
  order.wait_mask = wake::cancelled | goal_events;
  return step_next;
}

// Its goal is reached when it has made the way of a run. A nearer one, or one that jumps, would slow it down.
void TickHost::AirAttackMissions::fly_on_across(const FixedVec3& there) {
  constexpr i32 in_full_flight = 300;
  const FixedVec3 here = place();
  // With a run of 200 units the goal lies 500 ahead, and its radius of 300 ends the leg after 200.
  point_goal(forward(here, heading_to(here, there), (def().attack_run_length + in_full_flight) * whole),
             in_full_flight);
}

u32 TickHost::AirAttackMissions::air_strike() {
  constexpr i32 too_close = 0x1DFFFFF;  // for a run
  if (wake & attack_over) {
    // The result can be ignored: one of these events is known to be set, so it is true in any
    // case.
    seek_after_target_lost(attack_over);
    return step_done;
  }
  refresh_target_point();
  if (lost_target()) {
    seek_next();
    return step_done;
  }
  const auto* const bomb = host.match.arms->unit_weapons[slot.index].bound[0];
  if (target_outside_leash() || !bomb || bomb->id == 0) return step_done;
  const FixedVec3 here = place(), there = runtime.origin;
  switch (order.phase) {
    case set_out:
      // Without gravity a bomb would not come down, so the order is given up before take-off.
      return host.match.land->gravity == 0 ? u32{step_give_up} : start();
    case fly_ahead:
      attack.reset_weapons();
      attack.release_weapon_targets(0);
      // The limit is just under 480 world units in 16.16. From nearer than that the aircraft first
      // makes a short leg; otherwise it goes to the next phase with no goal of its own here.
      if (planar_distance(there, here) <= too_close) {
        point_goal(forward(here, heading_to(here, there), 140 * whole), 60);
        order.wait_mask |= wake::cancelled | goal_events;
      }
      return step_next;
    case come_near:
      approach(there, 30);
      order.wait_mask = target_gone | goal_events;
      return step_next;
    case next_run:
      return step_next;
    case line_up:
      return fly_to_run(there);
    case drop_bombs:
      return begin_run(there);
    case fly_on: {  // across the target, and far enough for another run
      constexpr i32 turning_room = 100;
      i32& missed_runs = runtime.work_counter;
      host.match.stop_weapon(slot, 0);
      if (!(wake & goal_events)) {  // it came too late to begin a run, and has only fired elsewhere
        // Clears the marks of those shots, or place_is_done would take them for a pass over the
        // target and end the order.
        slot.legacy.work_flags &= static_cast<u16>(~shots);
        ++missed_runs;
      }
      if (place_is_done()) return step_done;
      // Normally the run's length and 100 units more. From the second missed run on, the room for
      // a full turn counts too: with 520 and 682 that makes 682 instead of 620.
      const i32 way = std::max(run_way() + turning_room, missed_runs > 1 ? way_of_turn() : 0);
      point_goal(forward(there, slot.legacy.heading, way * whole), 60);
      order.wait_mask = wake::cancelled | goal_events;
      if (health_low()) {
        land_on_nearby_pad();
        return step_restart;
      }
      // The phase is set here and kept, so the aircraft waits for this goal in next_run and then
      // goes on to line_up.
      order.phase = next_run;
      return step_keep;
    }
    default:
      return step_give_up;
  }
}

// --- Dogfights ---

u32 TickHost::AirAttackMissions::break_away() {
  run_first(*create_order(kinds::vtol_evade, target(), nullptr));
  // Starts the count afresh, or the chase would break away again as soon as it resumed.
  ticks_astray() = 0;
  return step_restart;
}

u32 TickHost::AirAttackMissions::chase(UnitView& prey) {
  constexpr i32 look_ahead = 45, patience = 90, close = 160;
  const auto along = [](u16 heading, i32 speed) { return forward({}, heading, speed); };
  const bool aligned = aligned_with(prey);
  if (wake & goal_events) {  // past it: keep going straight on, and come back later
    if (!aligned) return break_away();
    const i32 speed = def().max_velocity;
    seek_goal(forward(place(), slot.legacy.heading, speed * ticks_a_second), along(slot.legacy.heading, speed));
    sleep(60 + host.random_bounded(30));
    ticks_astray() = 0;
    return step_keep;
  }
  // Two passes in a row without the prey ahead bring the count from 0 to 45 and then 90, so the
  // third breaks away. The test comes before the count is cleared, so being aligned again on that
  // third pass does not help.
  if (ticks_astray() >= patience) return break_away();
  ticks_astray() = aligned ? 0 : ticks_astray() + look_ahead;
  const FixedVec3 there = prey.legacy.place();
  if (static_cast<i16>(planar_distance(place(), there) >> 16) > close) {
    const FixedVec3 velocity = velocity_of(prey);
    const FixedVec3 ahead = along(prey.legacy.heading, def_of(prey.legacy).max_velocity / 2);
    // Aims where the prey will be in 45 ticks: at 3 units a tick that is 135 units on. Within 160
    // units no new goal is set and the earlier one stands.
    seek_goal({there.x + look_ahead * velocity.x, there.y, there.z + look_ahead * velocity.z},
              {velocity.x + ahead.x, velocity.y, velocity.z + ahead.z});
  }
  sleep(look_ahead, target_gone | goal_events);
  return step_keep;
}

u32 TickHost::AirAttackMissions::air_to_air() {
  if (seek_after_target_lost(target_gone)) return step_done;
  if (return_to_map()) return step_keep;
  if (outside_leash()) return step_done;
  if (order.phase == 0) {
    const u32 result = start();
    if (result == step_next) {
      sleep(1);
      // Another mission's use of the shared counter must not carry over into the chase.
      ticks_astray() = 0;
    }
    return result;
  }
  if (order.phase != 1) return step_give_up;
  if (!target()) return step_done;
  attack.reset_weapons();
  attack.release_weapon_targets(0);
  attack.assign_target(*target(), 0);
  return chase(*target());
}

// Two legs to the same side, the second twice as long.
u32 TickHost::AirAttackMissions::evade() {
  constexpr u8 legs = 2;
  if ((wake & target_gone) || !target() || order.phase == legs) return step_done;
  if (order.phase > legs) return step_give_up;
  if (order.phase == 0) {
    if (!slot.legacy.has_movement || !can_fly()) return step_give_up;
    // The side is drawn once and kept in the runtime state, so that the second leg turns the same
    // way as the first.
    runtime.work_counter = static_cast<i32>(host.random_bounded(2));
  }
  const bool left = runtime.work_counter == 1;
  const auto way = static_cast<u16>(slot.legacy.heading + (left ? -quarter_turn : quarter_turn));
  // With a reach of 300 the legs are 300 and 600 long, each measured from where the aircraft is
  // when it starts.
  point_goal(forward(place(), way, (order.phase + 1) * reach() * whole), 128);
  order.wait_mask = target_gone | goal_events;
  return step_next;
}

// --- Strafing ---

u32 TickHost::AirAttackMissions::air_to_ground() {
  enum Phase : u8 { take_off, come_near, strafe, fly_on, turn_aside, come_back };
  const auto& rule = host.match.rules_view()->air_gunships_hover_to_strafe;
  // Has to come first: hover_over_ground takes over the whole order and reads order.phase by its
  // own list of phases.
  if (rule.attack_ground && (def().unit_flags & unit_flag_hover_attack)) return hover_over_ground();
  if (seek_after_target_lost(attack_over)) return step_done;
  refresh_target_point();
  if (off_map()) {
    if (order.phase > strafe && place_is_done()) return step_done;
    // Off the map the aircraft gives up its outward leg and attacks again, which turns it back
    // towards the target.
    order.phase = strafe;
  }
  if (target_outside_leash()) return step_done;
  const FixedVec3 here = place(), there = runtime.origin;
  switch (order.phase) {
    case take_off:
      return start();
    case come_near:
      attack.reset_weapons();
      approach(there, 128);
      order.wait_mask = target_gone | goal_events;
      return step_next;
    case strafe:
      attack_run(there);
      order.wait_mask = target_gone | goal_events;
      return step_next;
    case fly_on: {  // over the target and far beyond it
      const i32 early = static_cast<i32>(host.random_bounded(128));
      // The random part of the radius, added to 128, makes the aircraft reach its goal at a
      // varying distance, so the turn does not come at the same spot each time.
      point_goal(forward(there, heading_to(here, there), 3 * reach() * whole), 128 + early);
      order.wait_mask = attack_over | goal_events;
      return step_next;
    }
    case turn_aside: {
      if (place_is_done()) return step_done;
      if (retreats()) return step_restart;
      const bool right = host.random_bounded(2) == 1;
      const auto way = static_cast<u16>(slot.legacy.heading + (right ? quarter_turn : -quarter_turn));
      point_goal(forward(here, way, reach() * whole), 128);
      order.wait_mask = attack_over | goal_events;
      return step_next;
    }
    case come_back:
      // Closes the circle of strafe, fly_on, turn_aside and come_back; the aircraft does not take
      // off or approach again.
      order.phase = strafe;
      return step_keep;
    default:
      return step_give_up;
  }
}

// --- Gunships ---

u32 TickHost::AirAttackMissions::hover_over_ground() {
  enum Phase : u8 { take_off, come_near, open_fire, hover };
  i32& side = runtime.work_counter;
  if (seek_after_target_lost(attack_over)) return step_done;
  refresh_target_point();
  if (return_to_map()) return step_keep;
  if (outside_leash()) return step_done;
  const FixedVec3 there = runtime.origin;
  switch (order.phase) {
    case take_off:
      return start();
    case come_near:
      attack.reset_weapons();
      approach(there, 128);
      break;
    case open_fire:
      attack_run(there);
      // Must be 0 before the first stand_off, since it also tells the hover phase below that no
      // standing-off has happened yet.
      side = 0;
      break;
    case hover:
    default: {
      // The side flips with each stand_off, so this check is made on every second pass only,
      // beginning with the second.
      if (side != 0 && place_is_done()) return step_done;  // it has stood off once
      const FixedVec3 point = stand_off(there);
      if (target()) {
        facing_goal(point, 16);
      } else {
        air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy, point);
        air::air_goal_set_arrival_radius(goal, 16);
        // There is no unit to face, so the goal is given the bearing from the stand-off point back
        // to the place under attack.
        air::air_goal_set_bearing(goal, heading_to(point, there));
        install_with_altitude(goal, cruise_altitude());
      }
      order.wait_mask = target_gone | goal_events;
      return retreats() ? u32{step_restart} : u32{step_keep};
    }
  }
  order.wait_mask = target_gone | goal_events;
  return step_next;
}

u32 TickHost::AirAttackMissions::air_to_ground_hover() {
  enum Phase : u8 { take_off, come_near, open_fire, hover };
  // Both counters live in the order's runtime state because this object lasts for one call only.
  i32 &side = runtime.work_counter, &times_too_far = runtime.parameter2;
  using simulation_state::wake::out_of_reach;
  constexpr i32 patience = 2;
  if (seek_after_target_lost(target_gone)) return step_done;
  if (return_to_map()) return step_keep;
  if (outside_leash()) return step_done;
  if (order.phase == take_off) return start();
  if (order.phase > hover) return step_give_up;
  if (!target()) return step_done;
  const FixedVec3 there = target()->legacy.place();
  switch (order.phase) {
    case come_near:
      attack.reset_weapons();
      approach(there, 128);
      break;
    case open_fire:
      attack.release_weapon_targets(0);
      attack.assign_target(*target(), 0);
      point_goal(there, reach());
      side = times_too_far = 0;
      break;
    case hover:
    default:
      // A pass within reach does not clear the count, so the two failures need not follow each
      // other.
      if (!attack.can_reach(*target(), 0)) ++times_too_far;
      if (times_too_far >= patience) {  // stays where it is until something happens
        times_too_far = 0;
        // The number drawn is not used, but the call may still affect the host's later draws, so
        // dropping it could change the course of a match.
        host.random_bounded(65536);
        order.wait_mask |= target_gone | goal_events | out_of_reach;
        return step_keep;
      }
      facing_goal(stand_off(there), 16);
      order.wait_mask = target_gone | goal_events;
      return retreats() ? u32{step_restart} : u32{step_keep};
  }
  order.wait_mask = target_gone | goal_events;
  return step_next;
}

}  // namespace zq::sim::match_runtime
