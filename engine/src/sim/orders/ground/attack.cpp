// Ground missions: attacks.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "base/game-math.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/target-host.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
using wake::shot_fired, wake::out_of_reach, wake::shot_missed, wake::shot_hit;
// Runs the attack missions as small state machines: a call looks at what woke the order, acts on
// order.phase and returns a step code. A chase goes round between standing to fire, choosing a way
// with approach, and driving while firing. What must last between calls lies in the runtime order;
// parameter2, for one, holds the kind of try in a chase but the radius in suppress. Weapons are
// handled through the attack adapter. The hunt and the ram finish their work by pushing another
// order in front.
constexpr u32 attack_over = wake::work_stopped | wake::weapon_fired | wake::target_cloaked;

constexpr u32 primary = 0, secondary = 1, special = 2;
constexpr i32 explode_at_once = 1;
// How a unit last tried to come at its target. It tries them in this order.
enum Approach : i32 { into_view = -1, not_yet, straight_at_it, from_four_sides = 5, closer, up_to_it, round_it };

// Squares a 16.16 difference in 64 bits and drops the 32 fraction bits. A gap of 3 units is
// 196608, and its square shifted down gives 9; a gap of 1.5 gives 2.
i64 whole_square(i32 a, i32 b) {
  const i64 difference = i64{a} - b;
  return difference * difference >> 32;
}

}  // namespace

u32 TickHost::GroundMissions::attack_special() {
  if (order.pending_events & wake::work_stopped) return step_done;  // its target has died before its turn
  const u8 kind = weapons().morph_attack_command(subject());
  const kinds::OrderBits& bits = kinds::order_kind(kind).bits;
  constexpr u8 own = order_flag::has_target | order_flag::has_point;
  order.kind = kind;
  order.queue_flags = bits.queue;
  // Whether there is a target or a point is a fact of this order and is kept; the other bits come
  // from the table of kinds.
  runtime.order_flags = static_cast<u8>((runtime.order_flags & own) | (bits.order & ~own));
  order.class_flags = bits.kind_class;
  runtime.parameter = special;
  runtime.work_counter = can_fly() ? 0 : special;  // aircraft choose no weapon, and count their runs there
  return step_keep;
}

// Fires from where the unit stands and never sets a goal. It lasts until the target is lost or the
// weapon can't reach it.
u32 TickHost::GroundMissions::attack_no_move() {
  UnitView* const target = subject();
  if (!target || (wake & attack_over)) return step_done;
  AttackAdapter guns = weapons();
  switch (order.phase) {
    case 0:
      announce(nullptr);
      return step_next;
    case 1:
      guns.release_weapon_targets(primary);
      guns.assign_target(*target, primary);
      // Of these events only out_of_reach gets past the check at the top, and so leads to the
      // phase that resets the weapons.
      order.wait_mask = attack_over | out_of_reach;
      return step_next;
    case 2:
      guns.reset_weapons();
      return step_done_when_followed;
    default:
      return step_give_up;
  }
}

// --- Chasing ---

// Takes the weapons that the rules of the match leave to the order and aims the chosen one.
void TickHost::GroundMissions::aim_at(UnitView& target, u8 weapon, bool first_stage) {
  // The values match the rule's numbers. Under 1, standing to fire takes only the group of the
  // chosen weapon, while driving takes both groups; under 2 it is the one group in either case. A
  // secondary weapon goes with the primary group.
  enum Occupy : u8 { both, ordered_first, ordered_always };
  const u8 rule = host.match.rules_view()->orders_selective_weapon_occupy.attack;
  AttackAdapter guns = weapons();
  if (rule == ordered_always || (rule == ordered_first && first_stage)) {
    guns.release_weapon_targets(weapon == special ? special : primary);
  } else {
    guns.release_weapon_targets(primary);
    guns.release_weapon_targets(special);
  }
  guns.assign_target(target, weapon);
}

// The nearest place around the target from which no land hides it. Heights count more, as perhaps no way leads up.
std::optional<FixedVec3> TickHost::GroundMissions::place_in_view(const UnitView& target, i32 range, u8 weapon) {
  constexpr u32 directions = 48;
  std::optional<FixedVec3> best;
  u32 least = 0;
  for (const i32 eighths : {7, 6, 5, 4, 3}) {
    // The rings run from 7/8 down to 3/8 of the range. With range 400 the first lies 350 units out
    // and the last 150.
    const i32 away = range * 65536 / 8 * eighths;
    for (u32 i = 0; i < directions; ++i) {
      // A full turn is 0x10000, so step 12 of 48 gives 0x4000, a quarter turn.
      const auto way = static_cast<u16>(i * 0x10000 / directions);
      FixedVec3 at{target.legacy.x - unit_movement::sine_scaled(way, away), 0,
                   target.legacy.z - unit_movement::cosine_scaled(way, away)};
      at.y = host.match.sample_terrain_height(at.x, at.z) * 65536;
      // The place is passed along, so that the view is judged from there and not from where the
      // unit is now.
      if (!has_room(at) || ground_shields(host.match, target.legacy.index, slot.index, weapon, &at)) continue;
      // A place 100 units off and 10 higher costs 180 and loses to a level one 170 units off.
      const u32 cost = base::game_math::distance(at.x - slot.legacy.x, at.z - slot.legacy.z) +
                       8 * static_cast<u32>(std::abs(at.y - slot.legacy.y));
      // On equal cost the earlier find stays, which is the one on the outer ring.
      if (best && cost >= least) continue;
      best = at;
      least = cost;
    }
  }
  return best;
}

// Each try comes at the target in another way: straight, from the side, closer, and then round it.
u32 TickHost::GroundMissions::approach(const UnitView& target, i32 range, u8 weapon) {
  constexpr i32 climb = 8 * 65536;
  const FixedVec3 there = target.legacy.place();
  // A reference into the order, so the next call goes on from the try that this one records.
  i32& tried = runtime.parameter2;
  const bool may_leave_off = order.next && !nobody_ordered_it();
  if (tried == into_view) {
    // The place in view has been tried. Counting it as the straight try skips another search for
    // such a place and leads on to the sides below.
    tried = straight_at_it;
    const bool no_way = order.pending_events & wake::goal_partly_reachable;
    if (no_way && may_leave_off && still_there(target)) return pass_by(step_done);
  } else if (tried <= straight_at_it && !has_left(target, range) &&
             ground_shields(host.match, target.legacy.index, slot.index, weapon)) {
    // When no place is found, the usual tries below go on as if nothing hid the target.
    if (const auto place = place_in_view(target, range, weapon)) {
      circle_goal(*place, 0);
      tried = into_view;
      return step_next;
    }
  }
  if (tried == not_yet) {
    circle_goal(there, range);
    tried = straight_at_it;
  } else if (tried >= straight_at_it && tried < from_four_sides) {
    // With more than 8 units between their heights the tries from the side are left out, and the
    // unit goes to half the range at once.
    if (std::abs(i64{slot.legacy.y} - target.legacy.y) > climb) {
      circle_goal(there, range / 2);
      tried = closer;
      return step_next;
    }
    const i32 way = base::game_math::direction(slot.legacy.x - target.legacy.x, slot.legacy.z - target.legacy.z);
    // Adds up to a quarter turn either way to the direction from the target to the unit, so the
    // new place lies on the unit's side of the target. The cast wraps the sum into a full turn.
    const auto side = static_cast<u16>(way + static_cast<i32>(host.random_bounded(0x8000)) - 0x4000);
    circle_goal({there.x - unit_movement::sine_scaled(side, range * 65536), there.y,
                 there.z - unit_movement::cosine_scaled(side, range * 65536)},
                range / 4);
    // Counts 1 to 5, which makes four tries from the side before the unit goes closer.
    ++tried;
  } else if (tried == from_four_sides) {
    circle_goal(there, range / 2);
    tried = closer;
  } else if (tried == closer) {
    circle_goal(there, 0);
    tried = up_to_it;
  } else if (tried == up_to_it) {
    ring_goal(there, range, range / 2);
    tried = round_it;
  } else if (tried == round_it) {
    // When land hides it from all sides, who came upon it on a patrol, or as a guard, goes back to that. Who was told
    // to attack it does what is queued, though not before the second try.
    const bool on_the_way = nobody_ordered_it() && !(runtime.order_flags & order_flag::transient);
    if (ground_shields(host.match, target.legacy.index, slot.index, weapon) &&
        (on_the_way || (may_leave_off && still_there(target)))) {
      return pass_by(step_done);
    }
    ring_goal(there, 2 * range, range);
    // Who may not leave off starts over from the first try, after a last way round between one and
    // two ranges out.
    tried = not_yet;
  } else {
    return step_give_up;
  }
  return step_next;
}

// Height doesn't count, and the distance is cut to whole units: with range 400 a target 448 away
// is still there, and one 449 away has left.
bool TickHost::GroundMissions::has_left(const UnitView& target, i32 range) {
  constexpr i32 rounding = 48;  // a goal is reached by whole plots
  const u32 away = base::game_math::distance(slot.legacy.x - target.legacy.x, slot.legacy.z - target.legacy.z);
  return static_cast<i32>(away >> 16) > range + rounding;
}

// Whether it stands where it stood when the unit last failed to come at it, and hasn't been hit since.
bool TickHost::GroundMissions::still_there(const UnitView& target) {
  // Clears the old hit, so that attack_chase sees only a newer one, which then wipes the record of
  // failure.
  slot.legacy.work_flags &= static_cast<u16>(~shot_hit);
  const FixedVec3 there = target.legacy.place();
  // Asking also writes: the target's place is stored as that of the latest failure. The first
  // failure compares it with the unit's own starting place and normally answers false; a second
  // one, with the target unmoved, answers true. So call it only when a try has failed.
  return std::exchange(runtime.position, there) == there;
}

// A gun without a turret is laid by turning the unit. Once loaded, the gun itself tells which heading it needs.
bool TickHost::GroundMissions::lay_fixed_gun(const FixedVec3& target, u8 weapon) {
  // The answer tells whether the unit was told to turn; attack_chase then looks again sooner.
  if (!weapons().needs_turning(weapon)) return false;
  const UnitWeapon& gun = slot.legacy.weapons[weapon];
  const bool tried = (wake & simulation_state::wake::timer) && gun.reload_left == 0;
  const i32 way = base::game_math::direction(slot.legacy.x - target.x, slot.legacy.z - target.z);
  ground_orders::GroundRuntime& ground = host.ground(slot.unit);
  ground_orders::turn_in_place(ground.navigation, ground.unit, static_cast<u16>(tried ? gun.aim_heading : way));
  return true;
}

// Chases the target within the leash. The unit fires standing when it can, and otherwise takes the
// next way that approach offers and fires on the drive where possible.
u32 TickHost::GroundMissions::attack_chase() {
  enum Phase : u8 { start, stand_and_fire, choose_way, drive_and_fire };
  i32& tried = runtime.parameter2;
  UnitView* const target = subject();
  if (!target || (wake & attack_over)) return step_done;
  if (outside_leash(place(), runtime.leash_centre[0], runtime.leash_centre[1])) return step_done;
  AttackAdapter guns = weapons();
  const auto weapon = static_cast<u8>(runtime.work_counter);
  const UnitView* const aim = weapon_target(weapon);
  // A hit counts only if the weapon is aimed at this target or at nothing, as it may have been
  // fired at something else.
  const bool hits_it = ((wake | slot.legacy.work_flags) & shot_hit) && (!aim || aim == target);
  // The starting place in runtime.position stands for no failure on record.
  if (hits_it) runtime.position = runtime.origin;
  switch (order.phase) {
    case start:
      if (!drives() || !(slot.legacy.state_flags & unit_state::armed) || weapon >= all_weapons) return step_give_up;
      announce(nullptr);
      runtime.position = runtime.origin = place();
      tried = not_yet;
      // 0 stands for no choice made, so the first fitted weapon is taken. The special weapon, set
      // by attack_special, stays.
      if (runtime.work_counter == 0) runtime.work_counter = guns.selected_weapon();
      return step_next;
    case stand_and_fire: {
      // A shot that just missed or fell short outweighs what the range and the land say, and sends
      // the unit on to another way.
      const bool reaches_it = !(wake & (out_of_reach | shot_missed)) && guns.can_reach(*target, weapon) &&
                              !ground_shields(host.match, target->legacy.index, slot.index, weapon);
      // The old goal goes in either case: the unit stops to fire, or approach sets a new one.
      install_goal(nullptr);
      if (!reaches_it) return step_next;
      runtime.position = runtime.origin;  // only one failure right after another counts
      aim_at(*target, weapon, true);
      order.wait_mask = attack_over | out_of_reach | shot_missed;
      // Whatever comes between, as a stun does, may take the target from the weapon.
      sleep(lay_fixed_gun({target->legacy.x, 0, target->legacy.z}, weapon) ? 5 : 30);
      // Keeping the phase means that the next wake checks the reach and aims anew, and lets a
      // fixed gun correct its heading after the short sleep.
      return step_keep;
    }
    case choose_way:
      return approach(*target, guns.range(weapon), weapon);
    case drive_and_fire: {
      // Then it goes straight at it again, and ends no way round a place that the target has left.
      const bool left = has_left(*target, guns.range(weapon));
      // Only the straight try can show that no way leads there, and not if the goal was also
      // reported reachable.
      const bool no_way =
          tried == straight_at_it && (wake & wake::goal_unreachable) && !(order.pending_events & wake::goal_reachable);
      // What is just out of reach may still be in reach from aside, so that takes a second try.
      if (no_way && (order.next || nobody_ordered_it()) &&
          (left || (still_there(*target) && !guns.can_reach(*target, weapon)))) {
        return step_done;
      }
      // A hit shows that the unit can fire from here, so it stops as if it had arrived. A target
      // that has left also sets the tries back to the first.
      if ((wake & (goal_events | shot_hit)) || (left && tried > straight_at_it)) {
        if (left) tried = not_yet;
        order.phase = stand_and_fire;
        return step_wait;
      }
      if (guns.can_reach(*target, weapon) && !ground_shields(host.match, target->legacy.index, slot.index, weapon)) {
        aim_at(*target, weapon, false);
        // Misses and lost reach aren't waited for here, as the drive goes on anyway and the sleep
        // brings the next check.
        order.wait_mask = attack_over | goal_events | shot_hit;
      } else {
        guns.reset_weapons();
        order.wait_mask = wake::work_stopped | wake::target_cloaked | goal_events;
      }
      sleep(30);
      return step_keep;
    }
    default:
      return step_give_up;
  }
}

// --- Places, rams and hunts ---

u32 TickHost::GroundMissions::suppress() {
  // Goes back and forth between firing at the place and going nearer. A fired shot leads back to
  // firing without a move.
  enum Phase : u8 { start, fire, go_nearer };
  i32& radius = runtime.parameter2;
  if (wake & wake::weapon_fired) return step_done;
  AttackAdapter guns = weapons();
  const auto weapon = static_cast<u32>(runtime.work_counter);
  switch (order.phase) {
    case start:
      if (can_fly()) return step_failed;
      announce(nullptr);
      // Set only here, so it goes on shrinking from move to move until the order ends.
      radius = guns.range(weapon);
      return step_next;
    case fire:
      if (weapon == special) {
        // Rule 1 leaves the other weapons free while the special one fires; under other values the
        // order takes them all.
        const bool only_special = host.match.rules_view()->orders_selective_weapon_occupy.suppress == 1;
        guns.release_weapon_targets(only_special ? special : all_weapons);
        guns.assign_ground(runtime.position, special);
      } else {
        guns.release_weapon_targets(primary);
        guns.release_weapon_targets(secondary);
        guns.assign_ground(runtime.position, primary);
        guns.assign_ground(runtime.position, secondary);
      }
      if (drives() && guns.needs_turning(weapon)) {
        // The unit must stop before it can turn on the spot to lay the gun.
        install_goal(nullptr);
        lay_fixed_gun(runtime.position, static_cast<u8>(weapon));
      }
      order.wait_mask = shot_fired | wake::weapon_fired | out_of_reach;
      return step_next;
    case go_nearer:
      guns.reset_weapons();
      if (wake & shot_fired) {
        order.phase = fire;
        return step_rotate;
      }
      // Covers units that can't move, weapons without range, and a radius that has been used up.
      if (!slot.legacy.has_movement || radius <= 0) return step_done_when_followed;
      circle_goal(runtime.position, radius);
      order.wait_mask = goal_events;
      // Each move takes off up to a third of the range. With range 300 and a draw of 90 the goals
      // lie within 300 and then 210, so the unit creeps in until a shot gets through.
      radius -= static_cast<i32>(host.random_bounded(static_cast<u32>(guns.range(weapon) / 3)));
      order.phase = fire;
      return step_wait;
    default:
      return step_give_up;
  }
}

u32 TickHost::GroundMissions::attack_kamikaze() {
  if (wake & (wake::work_stopped | wake::target_cloaked)) return step_done;
  // Follows the target while there is one. Without one the last known place remains the goal.
  if (const UnitView* const target = subject()) runtime.position = target->legacy.place();
  if (order.phase == 0) {
    if (slot.legacy.carried_by != no_unit) return step_give_up;
    const i32 reach = std::max<i32>(16, def().kamikaze_distance);
    if (!slot.legacy.has_movement) {  // a mine, which explodes where it lies
      // Only the ground distance counts, in whole units squared. With the least reach, 16, a
      // target 12 by 10 away gives 244 against 256 and sets it off.
      const i64 distance =
          whole_square(slot.legacy.x, runtime.position.x) + whole_square(slot.legacy.z, runtime.position.z);
      if (distance > i64{reach} * reach) return step_give_up;
      push_order_front(*create_order(kinds::self_destruct, nullptr, nullptr, explode_at_once));
      return step_done;
    }
    announce(nullptr);
    circle_goal(runtime.position, reach);
    sleep(60, wake::work_stopped | wake::target_cloaked | goal_events);
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  if (wake & wake::goal_reached) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::arrived);
    push_order_front(*create_order(kinds::self_destruct, nullptr, nullptr, explode_at_once));
    return step_done;
  }
  if (wake & wake::goal_unreachable) return step_failed;
  // Neither there nor cut off, so the wake came from the sleep: starting over sets a new goal
  // where the target is now.
  order.phase = 0;
  return step_keep;
}

u32 TickHost::GroundMissions::attack_unit_type() {
  if (order.phase == 0) {
    if (!(def().ability_flags & unit_ability_attack)) return step_give_up;
    // The random wait spreads out the searches of units that got this order together.
    sleep(1 + host.random_bounded(90));
    return step_next;
  }
  if (order.phase != 1) return step_give_up;

  UnitView* prey = nullptr;
  i64 least = 0;
  for (UnitView& unit : host.match.unit_views.subspan(1)) {
    // Type 0 is passed over even if the order's own type is 0.
    if (unit.legacy.type_index == 0 || unit.legacy.type_index != static_cast<u16>(runtime.work_type)) continue;
    if (allied(slot.legacy.player_id, unit.legacy.player_id)) continue;
    const i64 distance = whole_square(slot.legacy.x, unit.legacy.x) + whole_square(slot.legacy.z, unit.legacy.z);
    // Takes off up to half of the squared distance, so units pick different prey. One at 100 can
    // score about 50 and beat one at 60 that drew nothing.
    const i64 score = distance - host.random_bounded(static_cast<u32>(distance / 2));
    if (prey && score > least) continue;
    least = score;
    prey = &unit;
  }
  if (!prey) return step_done;

  RuntimeOrder& attack = *create_order(kinds::none, nullptr, nullptr);
  // The adapter gets the new order and not this one, so only the new one is turned into an attack.
  const u8 kind = AttackAdapter(host, slot, attack).morph_attack_command(prey);
  const kinds::OrderBits& bits = kinds::order_kind(kind).bits;
  attack.queue_flags = bits.queue;
  // The prey is a unit, so the table's point flag must not make the order look for a place.
  attack.order_flags = static_cast<u8>(bits.order & ~order_flag::has_point);
  attack.class_flags = bits.kind_class;
  if (attack.order_flags & order_flag::has_target) host.retarget(attack, prey);
  push_order_front(attack);
  // The hunt stays behind the pushed attack and begins again after it, until no prey is found.
  return step_restart;
}

}  // namespace zq::sim::match_runtime
