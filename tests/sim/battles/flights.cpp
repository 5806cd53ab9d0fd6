// Flights: fighters, bombers, lifts and the pads that mend them.
#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {

namespace kinds = data::mission_types;
using sim::match_runtime::Match;

// Both sides' aircraft cross in the middle while others bomb, guard, carry and build. Units that
// later ticks need are kept in f.named.
void air(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const u16 lab = f.add(1, "FXCLAB", 1300, 900), pad = f.named["pad"] = f.add(0, "FXAPAD", 700, 700);
    f.add(1, "FXCPAD", 1400, 1100);
    for (i32 i = 0; i < 3; ++i) {
      // The two sides fly toward each other, ending on the same three lines, z = 800, 880 and 960,
      // so that their patrols meet.
      issue_patrol(match, f.add(0, "FXAFIGH", 600, 800 + 50 * i), f.at(1300, 800 + 80 * i), false);
      issue_patrol(match, f.add(1, "FXCFIGH", 1400, 800 + 50 * i), f.at(800, 800 + 80 * i), false);
    }
    issue_attack_command(match, f.add(0, "FXABOMB", 620, 1000), lab, false);
    issue_attack_ground(match, f.add(1, "FXCBOMB", 1350, 1000), f.at(700, 900), false);
    issue_guard(match, f.add(0, "FXABOMB", 620, 1060), pad, false);

    const u16 porter = f.named["porter"] = f.add(0, "ARMATLAS", 700, 1100), passenger = f.add(0, "ARMPW", 760, 1100);
    issue_load(match, porter, passenger, false);
    issue_unload(match, porter, f.at(1000, 1150), true);
    issue_ground_move(match, f.add(1, "FXCLIFT", 1400, 1200), f.at(900, 1200), false);
    f.add(1, "ARMSAM", 1000, 900);
    const u16 swallow = f.named["swallow"] = f.add(0, "FXACONA", 640, 1150);
    issue_mobile_build(match, swallow, f.type("ARMSOLAR"), f.at(700, 1200), false, 0);
  }
  if (tick == 400) {
    const u16 hurt = f.add(0, "FXAFIGH", 800, 620);
    // Health is written directly, without a blow, before the order to land. The pad is given as
    // the target, so no position is needed.
    f.fixture->unit(hurt).health = 60;
    issue_order(match, hurt, kinds::vtol_landing, false, f.named["pad"], nullptr, 0, 0);
  }
  // Comes with true, unlike the first patrols, so that it follows the building order from tick 0
  // and doesn't take its place.
  if (tick == 500) issue_patrol(match, f.named["swallow"], f.at(900, 900), true);
  // The same order as for the hurt fighter, but with target 0: no pad is named.
  if (tick == 700) issue_order(match, f.named["porter"], kinds::vtol_landing, false, 0, nullptr, 0, 0);
}

// Gives each aircraft its own kind of order against a shared target, then removes those targets
// one after another.
void flights(Field& f, u32 tick) {
  Match& match = f.match;
  // Adds a unit for player 0 and passes both a target and a point 300 to the right of its start,
  // so each kind of order has either to go by.
  const auto give = [&](const char* type, i32 x, i32 z, u8 kind, u16 target) {
    const u16 unit = f.add(0, type, x, z);
    const FixedVec3 near = f.at(x + 300, z);
    issue_order(match, unit, kind, false, target, &near, 0, 0);
    return unit;
  };
  if (tick == 0) {
    // Leader, prey and goal must exist before the orders that name them.
    const u16 leader = f.named["leader"] = f.add(0, "FXAFIGH", 700, 700);
    issue_patrol(match, leader, f.at(1400, 1100), false);
    issue_guard(match, f.add(0, "FXAFIGH", 640, 700), leader, false);
    issue_guard(match, f.add(0, "FXABOMB", 640, 760), leader, false);
    const u16 prey = f.named["prey"] = f.add(1, "FXCLIFT", 1300, 800);
    issue_patrol(match, prey, f.at(800, 1200), false);
    give("FXAFIGH", 600, 840, kinds::air_to_air, prey);
    give("FXAFIGH", 600, 900, kinds::vtol_evade, prey);
    give("FXAFIGH", 600, 960, kinds::vtol_seek_attack, prey);
    give("FXAFIGH", 600, 1020, kinds::vtol_seek_guard, leader);
    const u16 goal = f.named["goal"] = f.add(1, "CORMSTOR", 1200, 1000);
    give("FXABOMB", 600, 1080, kinds::air_strike, goal);
    give("FXAFIGH", 600, 1140, kinds::air_to_ground_hover, goal);
    f.named["stopped"] = give("FXAFIGH", 600, 1200, kinds::air_to_ground, goal);
    f.add(1, "CORMIST", 1260, 1060);
    f.add(0, "FXAPAD", 700, 1300);
  }
  if (tick == 100) issue_stop(match, f.named["stopped"]);
  // From here on targets vanish under those who were after them: first the goal of the bomber and
  // the hovering fighter, at 500 the prey of three fighters, at 700 the leader whom three others
  // guard. The stopped fighter had lost its order at 100 already.
  if (tick == 260) kill_unit(match, f.named["goal"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 500) kill_unit(match, f.named["prey"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 700) kill_unit(match, f.named["leader"], sim::match_runtime::DeathKind::left_wreck);
}

}  // namespace zq::test
