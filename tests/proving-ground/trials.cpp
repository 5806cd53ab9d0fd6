/*
 * Builds trials that put units on a fresh ground, give them orders and judge where they end up.
 * The outer calls only keep their arguments. Units are added and time is played when the returned
 * closure is called with a place, so one trial can be played at many places.
 */
#include "proving-ground/trials.h"

#include "data/legacy-defs.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {

Trial arrives(const char* kind, Land land) {
  return [=](Place& place) {
    Ground ground(land);
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 350);
    const u16 unit = ground.add(0, kind, from);
    issue_ground_move(*ground, unit, Ground::fixed(to), false);
    return ground.play_until([&] { return ground.distance(unit, to) < near; }, 40 * second);
  };
}

Trial patrols(const char* kind) {
  return [=](Place& place) {
    Ground ground;
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 200, 300);
    const u16 unit = ground.add(0, kind, from);
    issue_patrol(*ground, unit, Ground::fixed(to), false);
    // The unit already stands at one end, so the far end comes first. One missed leg of 20 seconds
    // ends the trial with 0.
    for (const Spot end : {to, from, to, from}) {
      if (!ground.play_until([&] { return ground.distance(unit, end) < 3 * near; }, 20 * second)) return 0;
    }
    return 1;
  };
}

Trial guards(const char* guard, const char* guarded) {
  return [=](Place& place) {
    Ground ground;
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 300, 350);
    const u16 master = ground.add(0, guarded, from), unit = ground.add(0, guard, to_the_side(place, from, 50, 80));
    issue_guard(*ground, unit, master, false);
    ground.play(2 * second);
    issue_ground_move(*ground, master, Ground::fixed(to), false);
    ground.play_until([&] { return ground.distance(master, to) < near; }, 30 * second);
    ground.play(8 * second);
    // Measured to where the master is now, so a master that got stuck doesn't count against its
    // guard.
    return ground.distance(unit, ground.spot(master)) < (ground.layer(unit) == unit_state::in_air ? 750 : 160);
  };
}

}  // namespace zq::test
