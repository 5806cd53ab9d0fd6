// Orders that any unit can be given: to go, to stop, to hold back, to guard, to wait and to switch.
#include "sim/match-runtime/orders/orders.h"

#include <algorithm>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "proving-ground/trials.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;

// Gives single orders to one or a few units and checks that they do what was asked, and also that
// they refrain from what was not. A trial makes its own Ground, issues orders through the command
// functions, plays ticks, and compares distances, shots or state with what it noted before. Where
// something must not happen, the ground is played for a fixed time and looked at afterwards, or a
// play_until is expected to fail. Orders that belong together are given in the order of the queue:
// the first replaces, the later ones are appended.
f64 goes_where_its_queue_leads(Place& place) {
  Ground ground;
  const u16 unit = ground.add(0, "ARMFAV", Ground::somewhere(place));
  std::vector<Spot> way;
  for (i32 i = 0; i < 3; ++i) {
    way.push_back(Ground::somewhere(place));
    // Only the first move replaces what is there; the second and third are appended, as i > 0 is
    // true for them.
    issue_ground_move(*ground, unit, Ground::fixed(way.back()), i > 0);
  }
  const auto comes_to = [&](Spot to) {
    return ground.play_until([&] { return ground.distance(unit, to) < near; }, 15 * second);
  };
  // The spots are tried in the order in which they were queued, and the first one missed ends the
  // trial. The 15 seconds for a spot begin when the one before it has been reached.
  return std::ranges::all_of(way, comes_to);
}

f64 stops(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place);
  const u16 unit = ground.add(0, place.between(0, 1) ? "ARMFLASH" : "ARMPW", from);
  issue_ground_move(*ground, unit, Ground::fixed(to_the_side(place, from, 300, 350)), false);
  ground.play(static_cast<u32>(place.between(30, 60)));
  issue_stop(*ground, unit);
  // One second is left for braking. Only then is the spot taken from which it may not move by 2 or
  // more in the next three seconds.
  ground.play(second);
  const Spot here = ground.spot(unit);
  ground.play(3 * second);
  return ground.distance(unit, here) < 2;
}

f64 holds_its_position(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 unit = ground.add(0, "ARMPW", at), enemy = ground.add(1, "CORCK", to_the_side(place, at, 220, 250));
  ground.calm(enemy);
  // Given before the first tick, so the unit has no time to set out towards the enemy under its
  // former state.
  issue_state_order(*ground, unit, kinds::standing_move_order, 0);
  ground.play(10 * second);
  return ground.distance(unit, at) < near;
}

// Its fall ends the match, so it must not follow far who lures it away.
f64 commander_stays(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 commander = ground.add(0, "ARMCOM", at);
  const u16 enemy = ground.add(1, "CORAK", to_the_side(place, at, 80, 120));
  // The shots must be waited for before the enemy is sent off, because it stands near only until
  // then.
  const bool fired = ground.fires_within(commander, 5 * second);
  issue_ground_move(*ground, enemy, Ground::fixed(to_the_side(place, at, 500, 600)), false);
  constexpr i32 far = 200;
  // Here play_until succeeds when the commander has gone too far, so the trial passes only if all
  // 30 seconds go by without that. If it has not fired, they are not played at all.
  return fired && !ground.play_until([&] { return ground.distance(commander, at) > far; }, 30 * second);
}

f64 holds_its_fire(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 unit = ground.add(0, "ARMPW", at);
  ground.calm(ground.add(1, "CORCK", to_the_side(place, at, 60, 150)));
  issue_state_order(*ground, unit, kinds::standing_fire_order, 0);
  // The order gets a second to take hold before shots are counted.
  ground.play(second);
  return !ground.fires_within(unit, 10 * second);
}

f64 guard_defends(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 mason = ground.add(1, "CORCK", at), guard = ground.add(1, "CORAK", to_the_side(place, at, 50, 80));
  const u16 enemy = ground.add(0, "ARMPW", to_the_side(place, at, 150, 180));
  issue_guard(*ground, guard, mason, false);
  ground.play(second);
  issue_attack_command(*ground, enemy, mason, false);
  // What counts is a shot by the guard itself, not whether the mason survives.
  return ground.fires_within(guard, 10 * second);
}

// Six guards; it may take half as long again as alone.
f64 guards_keep_out_of_the_way(Place& place) {
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 300, 350);
  // Every run gets a ground of its own with the same start and goal, so the two times differ only
  // by the guards.
  const auto time = [&](i32 guards) {
    Ground ground;
    const u16 marshal = ground.add(0, "ARMCOM", from);
    for (i32 i = 0; i < guards; ++i)
      issue_guard(*ground, ground.add(0, "ARMPW", Ground::away(from, 60, i * 60)), marshal, false);
    // The guards take up their places before the clock starts, so their gathering is not counted
    // as delay.
    ground.play(5 * second);
    const auto begin = ground->world.game_tick;
    issue_ground_move(*ground, marshal, Ground::fixed(to), false);
    // The result is not used: a marshal that is still on its way is timed at the full limit.
    ground.play_until([&] { return ground.distance(marshal, to) < near; }, 60 * second);
    return static_cast<f64>(ground->world.game_tick - begin);
  };
  // If it takes 400 ticks alone, it may take up to 600 with six guards.
  return time(6) <= 1.5 * time(0);
}

f64 switches(Place& place) {
  Ground ground;
  const u16 tower = ground.add(0, "FXARADR", Ground::somewhere(place));
  // The lowest bit tells whether the tower is on; the other bits are masked out.
  const auto active = [&] { return (ground.unit(tower).activation & 1) != 0; };
  ground.play(2);
  // A new tower has to be on by itself, or the switching off below would prove nothing.
  if (!active()) return 0;
  issue_order(*ground, tower, kinds::deactivate, false, 0, nullptr, 0, 0);
  // Seen to be off before it is switched on again, as the last check would otherwise hold at once.
  if (!ground.play_until([&] { return !active(); }, second)) return 0;
  issue_order(*ground, tower, kinds::activate, false, 0, nullptr, 0, 0);
  return ground.play_until(active, second);
}

f64 cloaks(Place& place) {
  Ground ground;
  const u16 marshal = ground.add(0, "ARMCOM", Ground::somewhere(place));
  ground.add(1, "CORMSTOR", {60, 60});  // without anybody else the match would be over
  const auto hidden = [&] { return (ground.unit(marshal).activation & activation_bit::cloaked) != 0; };
  issue_cloak(*ground, marshal, true);
  // The cloak must have been seen before it is taken off, or the last check would be true from the
  // start.
  if (!ground.play_until(hidden, 3 * second)) return 0;
  issue_cloak(*ground, marshal, false);
  return ground.play_until([&] { return !hidden(); }, 3 * second);
}

f64 destroys_itself(Place& place) {
  Ground ground;
  const u16 tank = ground.add(0, "ARMFLASH", Ground::somewhere(place));
  issue_order(*ground, tank, kinds::self_destruct, false, 0, nullptr, 0, 0);
  return ground.play_until([&] { return !ground.alive(tank); }, 15 * second);
}

f64 hunts_a_kind(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 runner = ground.add(0, "ARMPW", at), mason = ground.add(1, "CORCK", to_the_side(place, at, 300, 350));
  // Another enemy stands much nearer, at 80 to 120 against 300 to 350, so a runner that took just
  // anybody would have a reason to turn to it.
  ground.add(1, "CORMSTOR", to_the_side(place, at, 80, 120));
  ground.calm(mason);
  // The order names no unit and no place. The index of the kind goes into the first of the two
  // numbers at the end.
  issue_order(*ground, runner, kinds::attack_unit_type, false, 0, nullptr, type("CORCK"), 0);
  return ground.play_until([&] { return !ground.alive(mason); }, 60 * second);
}

// Once in a while the attacker destroys it on its way.
f64 waits_for_an_attack(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 200);
  const u16 unit = ground.add(0, "ARMWAR", from), enemy = ground.add(1, "CORAK", to_the_side(place, from, 300, 320));
  ground.calm(unit);
  ground.calm(enemy);
  // The unit is its own target: it waits until it is attacked itself. The move behind it is queued
  // and must not begin earlier.
  issue_order(*ground, unit, kinds::wait_for_attack, false, unit, nullptr, 0, 0);
  issue_ground_move(*ground, unit, Ground::fixed(to), true);
  ground.play(5 * second);
  // Nobody has been told to attack yet, so a unit that has left by now did not wait.
  if (ground.distance(unit, from) > near) return 0;
  issue_attack_command(*ground, enemy, unit, false);
  return ground.play_until([&] { return ground.distance(unit, to) < near; }, 40 * second);
}

f64 shield_catches_a_great_rocket(Place& place) {
  Ground ground;
  const u16 silo = ground.add(0, "FXASILO", {140, 140 + place.between(0, 300)});
  const u16 works = ground.add(1, "FXCLAB", {860, 860 - place.between(0, 300)});
  // The shield is 80 to the west of the works and at most 300 to the north or south, which makes
  // about 310 at the farthest.
  const u16 shield = ground.add(1, "FXCSILO", {780, 860 - place.between(0, 300)});
  // One rocket on either side from the start, so the trial does not depend on how long it takes to
  // make them.
  ground.unit(silo).weapons[0].stockpile = ground.unit(shield).weapons[0].stockpile = 1;
  const zq::Unit& target = ground.unit(works);
  issue_attack_ground(*ground, silo, {target.x, target.y, target.z}, false);
  ground.play(100 * second);
  // Both parts are needed. Works that stand prove nothing while the rocket is still in its silo,
  // and an empty silo does not tell whether the rocket was caught.
  return ground.unit(silo).weapons[0].stockpile == 0 && ground.alive(works);
}

f64 waits_and_goes_on(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 200);
  const u16 unit = ground.add(0, "ARMFAV", from);
  issue_order(*ground, unit, kinds::wait, false, 0, nullptr, 5 * second, 0);
  issue_ground_move(*ground, unit, Ground::fixed(to), true);
  // Looks one second before the wait of five ends, when the unit must still be where it began.
  ground.play(4 * second);
  if (ground.distance(unit, from) > near) return 0;
  return ground.play_until([&] { return ground.distance(unit, to) < near; }, 20 * second);
}

// arrives, patrols and guards are called with the names of kinds and yield trials; the rest are
// plain functions. Two rows ask for 0.95 instead of 1, one of them because its unit may die on the
// way.
const Row rows[] = {
    {"A Marshal arrives", 1, arrives("ARMCOM")},
    {"A Tick arrives", 1, arrives("ARMFLEA")},
    {"An Anvil arrives", 1, arrives("ARMWAR")},
    {"A Mason arrives", 1, arrives("CORCK")},
    {"A Quiver arrives", 1, arrives("ARMSAM")},
    {"A Skimmer arrives", 1, arrives("FXAHOVR")},
    {"A Dasher goes where its queue leads", 1, goes_where_its_queue_leads},
    {"A Runner patrols", 1, patrols("ARMPW")},
    {"A unit stops", 1, stops},
    {"A Runner holds its position", 1, holds_its_position},
    {"A commander fires at enemies, but does not follow them far", 1, commander_stays},
    {"A Runner holds its fire", 1, holds_its_fire},

    {"A Runner guards a Marshal", 1, guards("ARMPW", "ARMCOM")},
    {"A Wright guards a Marshal", 1, guards("FXAWRIT", "ARMCOM")},
    {"A guard defends a Mason", 1, guard_defends},
    {"Guards keep out of the way", 0.95, guards_keep_out_of_the_way},

    {"A Radar Tower is switched off and on", 1, switches},
    {"A Marshal cloaks", 1, cloaks},
    {"An Ember destroys itself", 1, destroys_itself},
    {"A Runner hunts one kind of unit", 1, hunts_a_kind},
    {"An Anvil waits for an attack", 0.95, waits_for_an_attack},
    {"A Shield Silo catches a great rocket", 1, shield_catches_a_great_rocket},
    {"A Dasher waits and goes on", 1, waits_and_goes_on},
};

}  // namespace

// A trial runs only if it has a row above, so a new one must be entered there, too.
INSTANTIATE_TEST_SUITE_P(Orders, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
