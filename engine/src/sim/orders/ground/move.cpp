// Ground missions: moving, patrolling, guarding and waiting.
#include <algorithm>
#include <cstdlib>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/target-host.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/closed-ways.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/yard-exits.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/ground/making-way.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/selection/command-summary.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
using namespace standing_order;

// Runs orders to move, patrol, guard, wait and park as small state machines. A wake enters the
// method, which goes by order.phase, sets a goal, a sleep or a wait mask, and answers a step
// result that tells whether the order stays in its phase, goes on, starts anew or ends. What has
// to outlast a wake is kept in the order, where position, parameter and the counters change their
// meaning from one kind to another. An order that finds something more urgent, such as a target or
// a repair, has it put before itself and clears its own wait mask, so that it can take up again
// afterwards.
bool is_work(const Order& order) { return order.class_flags & class_flag::builder; }

}  // namespace

// --- Which order a command becomes ---

u8 TickHost::GroundMissions::patrol_command_kind() {
  const zq::UnitDef& type = def();
  // 0 stands for no such order: the unit can't patrol.
  if (!(type.ability_flags & unit_ability_patrol)) return 0;
  return patrol_kind(type, host.match.movement->ground_runtimes.at(slot.index) != nullptr);
}

// --- Standing still and standing orders ---

u32 TickHost::GroundMissions::stop() {
  announce(nullptr);
  for (u32 weapon = 0; weapon < all_weapons; ++weapon) host.match.stop_weapon(slot, weapon);
  // A flier can't just stop in the air, so it gets an order to land where it is.
  if (slot.legacy.in_air() && can_fly()) {
    const FixedVec3 here = place();
    push_order_front(*create_order(kinds::vtol_land_if_can, nullptr, &here));
  }
  return step_done;
}

u32 TickHost::GroundMissions::make_selectable() {
  // Both flags change together: a unit that can be selected is no longer withheld.
  slot.legacy.state_flags = (slot.legacy.state_flags | unit_state::selectable) & ~unit_state::withheld;
  return step_done;
}

u32 TickHost::GroundMissions::standing_move_order() {
  u32& state = slot.legacy.state_flags;
  // The order is a field of two bits among other flags. The old value is cleared first and the new
  // one cut to two bits, so the neighbours stay as they are.
  state = (state & ~(3u << unit_state::move_order_shift)) | (static_cast<u32>(runtime.parameter) & 3)
                                                                << unit_state::move_order_shift;
  return step_done;
}

u32 TickHost::GroundMissions::standing_fire_order() {
  const auto value = static_cast<u32>(runtime.parameter);
  u32& state = slot.legacy.state_flags;
  state = (state & ~(3u << unit_state::fire_order_shift)) | (value & 3) << unit_state::fire_order_shift;
  // Up to return_fire, weapons that pick their own targets let go of what they have. Weapons that
  // were given a target keep it. The value doesn't change in the loop, so either all weapons are
  // looked at or none.
  for (u32 weapon = 0; weapon < all_weapons && value <= return_fire; ++weapon) {
    if (slot.legacy.weapons[weapon].weapon_flags & weapon_state::picks_targets) host.match.stop_weapon(slot, weapon);
  }
  return step_done;
}

u32 TickHost::GroundMissions::wait_for_attack() {
  // Phase 1 is entered by a wake, so the attack has stopped or has to be planned anew, and the
  // waiting is over. Without a subject there is nothing to wait for.
  if (!subject() || order.phase == 1) return step_done;
  if (order.phase != 0) return step_give_up;
  order.wait_mask = wake::work_stopped | wake::replan;
  return step_next;
}

u32 TickHost::GroundMissions::wait() {
  // Without a radius this is one sleep of `ticks`. With one it is a watch, which ends early when a
  // known unit comes near, and `ticks` counts down what is left.
  i32 &ticks = runtime.parameter, &watched_radius = runtime.parameter2;
  if (watched_radius == 0) {
    if (order.phase > 1) return step_give_up;
    if (order.phase == 1) return step_done;
    sleep(static_cast<u32>(ticks));
    return step_next;
  }
  if (ticks <= 0 || !known_units_near(place(), watched_radius).empty()) return step_done;
  // 150 to 179 ticks. The last pause isn't cut short: 400 ticks with pauses of 160 leave 240, 80
  // and -80, so the watch ends after 480.
  const u32 pause = host.random_bounded(30) + 150;
  ticks -= static_cast<i32>(pause);
  sleep(pause);
  return step_keep;
}

u32 TickHost::GroundMissions::paralyze() {
  unit_health::ParalysisHooks hooks;
  hooks.user_data = this;
  hooks.weapon_cleared = [](void* user, zq::Unit& unit, u32 weapon) {
    static_cast<GroundMissions*>(user)->host.match.target_cleared(unit, weapon);
  };
  hooks.set_unit_flag = [](void* user, zq::Unit&, u8 bit, bool on) {
    const auto& mission = *static_cast<GroundMissions*>(user);
    mission.host.match.set_activation(mission.slot, bit, on);
  };
  hooks.released = [](void* user, u32) { static_cast<GroundMissions*>(user)->install_goal(nullptr); };
  // The time left is kept in the order between wakes: it goes into the step and is written back
  // after it.
  auto remaining = static_cast<u32>(runtime.parameter);
  const auto step = unit_health::paralyzed_mission_step(slot.legacy, remaining, hooks);
  runtime.parameter = static_cast<i32>(remaining);
  if (step.result == step_next) sleep(step.ticks);
  // These lay their weapon on the target in an early phase and don't do it again later.
  constexpr u8 aim_once[] = {kinds::attack_no_move, kinds::suppress, kinds::air_to_ground, kinds::air_to_ground_hover};
  Order* const next = order.next;
  // If the next order was already past that phase, it would wait for shots from a weapon without a
  // target. Phase 0 and an empty wait mask make it begin again at once.
  if (step.result == step_done && next && std::ranges::count(aim_once, next->kind)) {
    next->phase = 0;  // the stun has taken their target from the weapon
    next->wait_mask = 0;
  }
  return step.result;
}

u32 TickHost::GroundMissions::standby() {
  if (order.phase > 1 || !slot.legacy.has_movement) return step_give_up;
  auto view = host.view(slot, host.ground(slot.unit));
  // Phase 0 below lets the weapons pick targets, and this one then looks for something that the
  // whole unit can attack. If no attack can be issued, it sleeps and looks again, sooner if a
  // target cloaks.
  if (order.phase == 1) {
    UnitView* const target = host.find_target(view);
    if (target && host.issue_attack(view, *target)) return step_done;
    sleep(host.random(30) + 30, wake::target_cloaked);
    return step_keep;
  }
  for (u32 weapon = 0; weapon < all_weapons; ++weapon) {
    using weapon_state::has_weapon, weapon_state::picks_targets;
    u8& flags = slot.legacy.weapons[weapon].weapon_flags;
    // Passes over empty mounts and weapons that already pick for themselves, so that those are not
    // woken again.
    if ((flags & (has_weapon | picks_targets)) != has_weapon) continue;
    flags |= picks_targets;
    host.wake_weapon(view, weapon);
  }
  sleep(1, wake::target_cloaked);
  return step_next;
}

// --- Moving ---

u32 TickHost::GroundMissions::move_ground() {
  if (order.phase == 1) return end_move();
  // Who is carried can't drive, and the order is given up, not kept for later.
  if (order.phase != 0 || slot.legacy.carried_by != no_unit) return step_give_up;
  announce(nullptr);
  // Even a parameter of 0 leaves a circle of 4, so the unit need not hit the point exactly.
  circle_goal(runtime.position, runtime.parameter + 4);
  // No sleep here: nothing but news of the goal wakes this order.
  order.wait_mask = goal_events;
  return step_next;
}

// Where nobody can stand, or others do, as near as can be is there, unless the way to it is closed.
u32 TickHost::GroundMissions::end_move() {
  const auto arrive = [&] {
    host.play_sound(slot.unit, UnitAnnouncementCategory::arrived);
    return step_done;
  };
  if (wake & wake::goal_reached) return arrive();
  // An order that the unit gave itself is transient and never waits for a closed way.
  const bool told = !(runtime.order_flags & order_flag::transient),
             taken = host.place_taken(slot.legacy, runtime.position);
  // No route was found, and no sign is pending that the goal could be reached if others moved.
  const bool never = (wake & wake::goal_unreachable) && !(order.pending_events & wake::goal_reachable);
  // Comes before the test for a taken place, or a unit before a closed way would count as arrived.
  if (told && (taken || never) && finds_way_closed(host.match, slot.legacy, runtime)) return step_done_when_followed;
  if (taken) return arrive();
  // Others or a closed way are the hindrance, not the land. While the unit is patient, by
  // is_patient for 60 seconds of standing or 10 when almost there, the order isn't simply ended.
  const bool others_first = !never || closed_until(runtime) != 0;
  if (others_first && is_patient(host.match, slot.legacy, runtime, runtime.position)) return step_done_when_followed;

  const u32 away = base::game_math::distance(slot.legacy.x - runtime.position.x, slot.legacy.z - runtime.position.z);
  // Who never moved hasn't arrived anywhere, and neither has one who ended far from the point.
  // Both end without the sound of arrival.
  const bool has_moved = host.ground(slot.unit).motion.last_move_tick > order.issue_tick;
  return never && has_moved && away <= ground_orders::far_off * whole ? arrive() : step_done;
}

// Rally orders wait in a factory's queue for the units that it finishes.
u32 TickHost::GroundMissions::queued_move() {
  // The order goes to the back of the queue every time, so it never finishes here and doesn't keep
  // the factory from its other orders.
  sleep(60);
  return step_rotate;
}

// At the point, or where nothing more will come of the way there. Who is only held up by others waits a little.
bool TickHost::GroundMissions::leg_is_over() {
  constexpr u32 patience = 300;  // ticks
  if (!(wake & (wake::goal_reached | wake::goal_unreachable))) return false;
  // Reached, closed by the land, or no ground goals at all: in none of these cases would waiting
  // help.
  if ((wake & wake::goal_reached) || !(order.pending_events & wake::goal_reachable) || !drives()) return true;
  // Held up by others, the leg ends once the unit has stood for more than 300 ticks, or at once if
  // somebody has its place. Last moved at tick 1000, it gives up at 1301.
  return now() - host.ground(slot.unit).motion.last_move_tick > patience ||
         host.place_taken(slot.legacy, runtime.position);
}

// Or it would turn back for ever to somebody who stands on a cliff, say.
u32 TickHost::GroundMissions::pass_by(u32 result) {
  constexpr u32 pause = 20 * ticks_a_second;
  walk_queue(slot.unit.queue.primary, [&](Order& other) {
    // The pause is noted in the patrols and not in this order, which is about to end. All of them
    // in the queue get it, since the next leg may belong to another one.
    if (other.kind == kinds::patrol || other.kind == kinds::repair_patrol) {
      RuntimeOrder& patrol = *runtime_order(host.match, &other);
      i32 &pass_units_until = patrol.parameter2, &pass_features_until = patrol.work_count;
      (order.kind == kinds::reclaim ? pass_features_until : pass_units_until) = static_cast<i32>(now() + pause);
    }
    return true;
  });
  return result;
}

bool TickHost::GroundMissions::passes_by() const { return static_cast<i32>(now()) < runtime.parameter2; }

u32 TickHost::GroundMissions::patrol() {
  enum Phase : u8 { start, go_on, look_around };
  switch (order.phase) {
    case start:
      if (!slot.legacy.has_movement) return step_give_up;
      announce(nullptr);
      // Has to come before the first leg ends, as the turn of the orders then needs the starting
      // point in the queue.
      clone_patrol();
      sleep(1);
      return step_next;
    case go_on:
      weapons().reset_weapons();
      circle_goal(runtime.position, 0);
      sleep(15, goal_events);
      return step_next;
    case look_around: {
      // Set before all the ways out: after a look around, after an attack and on the next round,
      // the order goes on by setting its goal anew.
      order.phase = go_on;
      if (leg_is_over()) return step_rotate;
      UnitView* const target = find_automatic_target(host.match, slot.unit);
      // A target is passed over just while the pause lasts, and then only if the ground shields
      // it. One in plain view is attacked all the same.
      const bool passed = target && passes_by() && ground_shields(host.match, target->legacy.index, slot.index, 0);
      if (target && !passed && issue_automatic_attack(host.match, slot.unit, *target)) {
        // The attack runs first. With the old mask left in place, the patrol would afterwards wait
        // for events of a goal that it no longer has.
        order.wait_mask = 0;
        return step_rest;
      }
      // 30 to 59 ticks, which also spreads the searches of many patrols over time.
      sleep(30 + host.random_bounded(30));
      return step_wait;
    }
    default:
      return step_give_up;
  }
}

bool TickHost::GroundMissions::crowded() {
  constexpr i32 lane = 2;  // plots, so that others can pass
  const zq::Unit& unit = slot.legacy;
  const spatial_state::World& map = host.match.land->spatial_world;
  // The footprint grows by the lane on all sides and is cut at the edge of the map, so the index
  // below stays in range. A footprint of 3 by 3 at plot 10, 10 looks at plots 8 to 14 both ways.
  const i32 right = std::min<i32>(unit.footprint_x + unit.footprint_width + lane, static_cast<i32>(map.width));
  const i32 bottom = std::min<i32>(unit.footprint_z + unit.footprint_depth + lane, static_cast<i32>(map.height));
  for (i32 z = std::max(unit.footprint_z - lane, 0); z < bottom; ++z) {
    for (i32 x = std::max(unit.footprint_x - lane, 0); x < right; ++x) {
      const UnitRef other = map.plots[static_cast<u32>(z) * map.width + static_cast<u32>(x)].ground_occupant;
      // Whoever it is counts, of its own side or not.
      if (other && other.index != unit.index) return true;
    }
  }
  return false;
}

// Nobody stands there, and nobody of its own side is on his way there.
bool TickHost::GroundMissions::has_room(const FixedVec3& at) {
  const zq::Unit& unit = slot.legacy;
  // From the middle to the corner of the footprint: 3 plots wide around plot 10 begins at 9.
  const auto corner = [](i32 middle, i16 plots) { return static_cast<i16>(plot_of(middle) - plots / 2); };
  const spatial_state::PlotPair origin{corner(at.x, unit.footprint_width), corner(at.z, unit.footprint_depth)};
  if (!spatial_state::can_occupy(project_spatial(host.match, slot), slot.index, origin, unit_state::on_ground,
                                 host.match.land->spatial_world)
           .allowed) {
    return false;
  }
  const auto takes_it = [&](const zq::Unit& other) {
    const auto& ground = host.match.movement->ground_runtimes.at(other.index);
    const ground_orders::Goal* const goal = ground && other.index != unit.index ? ground->navigation.goal : nullptr;
    constexpr i32 one_place = 16;  // a wider goal leaves him a choice
    // The goal is compared with the corner, as if both units had this one's footprint. For a width
    // of 3 and a corner at 9, a goal at 11 is in the way and one at 12 is not, as long as the
    // other axis is close too.
    return goal && goal->kind == ground_orders::goal_disc && goal->radius <= one_place &&
           std::abs(goal->centre_x - origin.x) < unit.footprint_width &&
           std::abs(goal->centre_z - origin.z) < unit.footprint_depth;
  };
  return std::ranges::none_of(player_units(host.match.world, host.match.world.players[unit.player_id]), takes_it);
}

// The nearest free place on wider and wider lines around `centre`, with lanes between all who stand there.
std::optional<FixedVec3> TickHost::GroundMissions::parking_place(const FixedVec3& centre, i32 size) {
  constexpr i32 lines = 12;
  const zq::Unit& unit = slot.legacy;
  const i32 spacing = unit.footprint_width + 3;
  for (i32 line = 0; line < lines; ++line) {
    // The first line is the one that park() drives to at first. For a size of 3 it runs 12 plots
    // to the sides and 9 up and down, with places 6 plots apart, and the next one lies at 18 and
    // 15.
    const i32 half_width = 4 * size + line * spacing, half_depth = 3 * size + line * spacing;
    std::optional<FixedVec3> best;
    u32 least = 0;
    const auto offer = [&](i32 dx, i32 dz) {
      const FixedVec3 point{centre.x + dx * fixed_plot, centre.y, centre.z + dz * fixed_plot};
      const u32 away = base::game_math::distance(point.x - unit.x, point.z - unit.z);
      // The distance is tested first because has_room goes through all the units of the player.
      if (best && away >= least) return;
      if (!has_room(point)) return;
      best = point;
      least = away;
    };
    for (i32 dx = -half_width; dx <= half_width; dx += spacing) offer(dx, half_depth), offer(dx, -half_depth);
    for (i32 dz = -half_depth; dz <= half_depth; dz += spacing) offer(half_width, dz), offer(-half_width, dz);
    // The nearest place on the first line that has one wins, even if a wider line had one nearer
    // to the unit.
    if (best) return best;
  }
  return {};
}

// Out of the way of those who come next: first to a line around, then on to where others can pass.
u32 TickHost::GroundMissions::park() {
  const zq::UnitDef& type = def();
  const i32 size = slot.legacy.footprint_width;
  if (order.phase == 2) return step_done;
  if (order.phase == 1) {
    // Off the works, a unit with other orders goes straight on to them and looks for no place.
    if (order.next) return step_done;
    if (!(wake & wake::goal_reached)) {
      // The line wasn't reached, perhaps because others stand in the way. It begins again from
      // where it is now.
      sleep(30);
      return step_restart;
    }
    // Games that were saved before orders to park noted their place have none.
    const FixedVec3 centre = runtime.position == FixedVec3{} ? place() : runtime.position;
    // The search goes around the place where the order began, not around the spot on the line, so
    // that all who park share the same lines.
    const auto free = crowded() ? parking_place(centre, size) : std::nullopt;
    if (!free) return step_done;
    // No wider than what has_room takes for a claim on one place, so units that park later keep
    // off it.
    circle_goal(*free, 16);
    order.wait_mask = goal_events;
    return step_next;
  }
  if (order.phase != 0 || !slot.legacy.has_movement) return step_give_up;
  if (type.unit_flags & unit_flag_can_fly) {
    if (order.next) return step_done;
    // A flier needs no lines: this very order becomes a flight to where it is, and its flags are
    // cut to what such an order needs. Restarting then runs it as the new kind.
    order.kind = kinds::vtol_move;
    order.queue_flags = queue_flag::moves;
    order.class_flags = 0;
    runtime.order_flags &= order_flag::has_target | order_flag::has_point;
    runtime.position = place();
    return step_restart;
  }
  runtime.position = place();
  // A frame of 8 by 6 sizes with the unit in the middle: for a size of 3, 24 by 18 plots that
  // begin 12 to the left and 9 up.
  outline_goal(static_cast<i16>(plot_of(slot.legacy.x) - 4 * size), static_cast<i16>(plot_of(slot.legacy.z) - 3 * size),
               static_cast<i16>(8 * size), static_cast<i16>(6 * size));
  order.wait_mask = goal_events;
  return step_next;
}

// --- Guarding ---

u32 TickHost::GroundMissions::guard_no_move() {
  enum Phase : u8 { start, take_target, fire, choose_another };
  i32 &misses = runtime.work_counter, &most_misses = runtime.parameter2;
  constexpr u32 guard_radius = 640, patience = 80;
  // Comes before the phases, as the target may be lost in any of them.
  if (wake & (wake::work_stopped | wake::target_cloaked)) {
    order.phase = choose_another;
    return step_keep;
  }
  AttackAdapter guns = weapons();
  switch (order.phase) {
    case start:
      guns.reset_weapons();
      sleep(30);
      return step_next;
    case take_target: {
      // Weapon 0 leads: whatever it has found by itself becomes the target of the order.
      host.retarget(runtime, weapon_target(0));
      UnitView* const target = subject();
      if (!target || !(target->legacy.state_flags & unit_state::in_play)) {
        sleep(30);
        return step_keep;
      }
      // Kept so that choose_another can search around it when the target itself is gone.
      runtime.position = target->legacy.place();
      guns.release_weapon_targets(0);
      guns.assign_target(*target, 0);
      misses = 0;
      // Drawn anew for each target: 3 to 5 misses in a row are put up with.
      most_misses = 3 + static_cast<i32>(host.random_bounded(3));
      return step_next;
    }
    case fire: {
      // A wake without a hit counts as a miss, and one hit clears the count.
      misses = wake & wake::shot_hit ? 0 : misses + 1;
      UnitView* const target = subject();
      if (target && misses <= most_misses && guns.can_reach(*target, 0)) {
        order.wait_mask |= wake::work_stopped | wake::guard_events;
        return step_keep;
      }
      // In 20 of 100 cases it goes back to what the weapon finds by itself, otherwise on to
      // another target near the last one.
      if (host.random_bounded(100) >= patience) return step_restart;
      misses = 0;
      return step_next;
    }
    case choose_another: {
      const auto near = known_units_near(runtime.position, guard_radius);
      if (near.empty()) return step_restart;
      UnitView* const target = near[host.random_bounded(static_cast<u32>(near.size()))];
      host.retarget(runtime, target);
      guns.assign_target(*target, 0);
      // take_target reads the target back from weapon 0, so the weapon has to be given it first.
      order.phase = take_target;
      return step_keep;
    }
    default:
      return step_give_up;
  }
}

// Repairs the guarded unit, or helps it with its work. True when such an order now runs in front.
bool TickHost::GroundMissions::assist(UnitView& guarded) {
  const bool builds = def().unit_flags & unit_flag_builder;
  const auto take_up = [&](RuntimeOrder& work) {
    // The old goal goes first, or the unit would still drive to its guard place while it works.
    install_goal(nullptr);
    push_order_front(work);
    return true;
  };
  const zq::UnitDef& guarded_type = def_of(guarded.legacy);
  // Damage comes before work. If no repair order suits, it can still help with the work below.
  if (builds && static_cast<u32>(guarded.legacy.health) < guarded_type.max_damage) {
    if (const u8 kind = repair_command_kind(guarded)) return take_up(*create_order(kind, &guarded, nullptr));
  }

  const RuntimeOrder* const work = runtime_order(host.match, guarded.queue.primary);
  if (!work || work->kind == kinds::none || !builds || !(guarded_type.unit_flags & unit_flag_builder) ||
      !is_work(*work)) {
    return false;
  }
  // Some work names what it is about in the second target.
  UnitView* const target = work->target ? work->target : work->second_target;
  // The guarded unit is working on this very one, which can't help with itself.
  if (target == &slot.unit) return false;
  if (work->kind == kinds::mobile_build || work->kind == kinds::building_build) {
    // Before the frame stands there is nothing to help with, so it goes on guarding until a later
    // wake.
    return target && take_up(*create_order(kinds::help_build, target, &work->position));
  }
  const bool has_place = work->order_flags & order_flag::has_point;
  // Copied without a place or a target, the order would have nothing to work on.
  if (!has_place && !(target && (work->order_flags & order_flag::has_target))) return false;
  return take_up(*create_order(work->kind, target, &work->position));
}

// Where a guarding builder keeps, by its standing move order and the rules of the match. Nobody stays before the gate
// of a works, where he would shut in what it builds.
void TickHost::GroundMissions::choose_guard_place(const UnitView& guarded) {
  enum Place : u8 { stay, base, scatter };
  const auto& rule = host.match.rules_view()->orders_con_patrol_guard_options;
  const u32 standing = slot.legacy.move_order();
  // With `base` the offset stays as follow() drew it.
  if (!rule.guard_hook || standing > roam || rule.guard[standing] == base) return;
  const auto spacing = static_cast<u32>(runtime.parameter);
  // Who stays keeps to 35 percent of the spacing, who scatters to all of it: 35 or 100 for a
  // spacing of 100.
  const auto aside = static_cast<i32>(rule.guard[standing] == stay ? spacing * 7 / 20 : spacing);
  const auto set_whole = [&](i32& offset, bool back) {
    // Changes the whole part of a 16.16 offset and keeps the fraction: 35 with a half is 35.5, and
    // -35 with the same half is -34.5.
    offset = static_cast<i32>(static_cast<u32>(back ? -aside : aside) << 16 | (static_cast<u32>(offset) & 0xFFFF));
  };
  const zq::Unit& works = guarded.legacy;
  spatial_state::PlotPair gate;
  // Without this the gate stays at zero, and both axes go by the side on which the unit already
  // is.
  if (rule.guard[standing] == stay && !works.has_movement && (def_of(works).unit_flags & unit_flag_builder)) {
    gate = gate_side({works.footprint_x, works.footprint_z, works.footprint_width, works.footprint_depth,
                      unit_yard(host.match, host.match.slots[works.index])});
  }
  // On the axis of the gate it goes to the opposite side. On the other it keeps its side, so that
  // calling this at every wake doesn't send it back and forth.
  set_whole(runtime.position.x, gate.x != 0 ? gate.x > 0 : slot.legacy.x >> 16 < works.x >> 16);
  set_whole(runtime.position.z, gate.z != 0 ? gate.z > 0 : slot.legacy.z >> 16 < works.z >> 16);
}

// Guards keep their places around a unit that moves, a little ahead of time, so that nobody stands in its way.
FixedVec3 TickHost::GroundMissions::guard_place(const UnitView& guarded) {
  const auto& moving = host.match.movement->ground_runtimes.at(guarded.legacy.index);
  // What has no ground runtime, such as a building, counts as standing still.
  const FixedVec3 way = moving ? moving->motion.velocity : FixedVec3{};
  constexpr i32 ahead = 60;  // ticks
  // Here runtime.position is an offset from the guarded unit and not a place on the map. At 2
  // units a tick the goal lies 120 units ahead of that offset.
  return {guarded.legacy.x + runtime.position.x + ahead * way.x, guarded.legacy.y + runtime.position.y,
          guarded.legacy.z + runtime.position.z + ahead * way.z};
}

u32 TickHost::GroundMissions::follow() {
  i32& spacing = runtime.parameter;
  UnitView* const guarded = subject();
  if (!guarded) return step_done;
  if (slot.legacy.carried_by != no_unit) return step_give_up;
  if (def_of(guarded->legacy).unit_flags & unit_flag_can_fly) return step_failed;
  if (order.phase == 0) {
    announce("Guarding");
    weapons().reset_weapons();
    // In whole units, from both widths and two plots between: widths of 3 and 4 make 9 plots.
    spacing = (slot.legacy.footprint_width + guarded->legacy.footprint_width + 2) * plot_size;
    // A full circle is 65536, so any direction can come up and several guards spread around the
    // unit.
    const auto way = static_cast<u16>(host.random_bounded(65536));
    const i32 away = spacing * whole;
    runtime.position = {-unit_movement::sine_scaled(way, away), 0, -unit_movement::cosine_scaled(way, away)};
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  // An attacker comes before repairs and help, and assist() isn't even asked when there is one to
  // fight.
  if (defend(guarded->legacy) || assist(*guarded)) {
    // Cleared so that guarding takes up again when the order in front is done, without waiting for
    // an event.
    order.wait_mask = 0;
    return step_rest;
  }
  choose_guard_place(*guarded);
  // Set anew at least every 30 ticks, since the place moves with the unit. Half the spacing as
  // radius spares the guard small corrections.
  circle_goal(guard_place(*guarded), spacing / 2);
  sleep(30, wake::work_stopped | wake::replan);
  return step_keep;
}

// --- Mines ---

u32 TickHost::GroundMissions::standby_mine() {
  constexpr i32 at_once = 1;
  if (order.phase == 0) {
    if (!(slot.legacy.state_flags & unit_state::structure)) return step_give_up;
    weapons().reset_weapons();
    sleep(1, wake::target_cloaked);
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  UnitView* const target = find_automatic_target(host.match, slot.unit);
  // Something in the air doesn't set off the mine, even if it is a fit target.
  const bool on_ground = target && target->legacy.on_ground();
  if (on_ground && slot.legacy.fire_order() != hold_fire) {
    // The parameter tells self_destruct to skip the countdown. It is put in front first, so that
    // it is there when this order ends.
    push_order_front(*create_order(kinds::self_destruct, nullptr, nullptr, at_once));
    return step_done;
  }
  sleep(30 + host.random_bounded(30), wake::target_cloaked);
  return step_keep;
}

}  // namespace zq::sim::match_runtime
