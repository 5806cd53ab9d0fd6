// Fleets: ships, submarines and landings.
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::test {

using sim::match_runtime::Match;

// Sets all ships and their orders at tick 0; later ticks find the barge again through f.named,
// since locals are gone by then.
void sea(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const u16 barge = f.named["barge"] = f.add(0, "ARMTSHIP", 1100, 740);
    const u16 scow = f.add(1, "FXCSHIP", 1350, 800);
    // The scow is hunted from the start and gets its own way to go two lines below, so the
    // submarine has to follow a moving target.
    issue_attack_command(match, f.add(0, "FXASUB", 1060, 900), scow, false);
    issue_patrol(match, f.add(1, "FXCSUB", 1390, 760), f.at(1050, 820), false);
    issue_ground_move(match, scow, f.at(1050, 1250), false);
    const u16 prey = f.add(1, "FXCSUB", 1400, 860);
    issue_attack_command(match, f.add(0, "FXASUB", 1250, 860), prey, false);
    queue_factory_build(match, f.add(0, "FXAYARD", 1150, 1040), f.type("FXASUB"), 1);
    queue_factory_build(match, f.add(1, "FXCYARD", 1330, 1000), f.type("FXCSHIP"), 1);
    f.add(0, "FXASONR", 1200, 1250);
    f.add(1, "FXCSONR", 1400, 700);
    issue_patrol(match, f.add(0, "FXAHOVR", 1200, 1150), f.at(1380, 900), false);
    for (i32 i = 0; i < 2; ++i) issue_load(match, barge, f.add(0, "ARMPW", 1080 + 40 * i, 590), i != 0);
  }
  if (tick == 700) issue_unload(match, f.named["barge"], f.at(1000, 620), false);
  if (tick % 100 == 0) f.pay();
}

// Loads one ship and three lifts at tick 0, then disturbs them: a passenger dies at 400, a lift is
// halted at 800 and sent elsewhere at 900, and the barge is sunk at 1200, 600 ticks after it was
// told to unload.
void transports(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const u16 barge = f.named["barge"] = f.add(0, "ARMTSHIP", 1100, 740);
    for (i32 i = 0; i < 5; ++i) {
      // Walkers stand at x = 1000, 1036, 1072, 1108 and 1144, the second and fourth of the other
      // type. The commander follows as the sixth load.
      issue_load(match, barge, f.add(0, i % 2 ? "ARMFLEA" : "ARMPW", 1000 + 36 * i, 590), i != 0);
    }
    issue_load(match, barge, f.add(0, "ARMCOM", 960, 560), true);
    const u16 lifts[] = {f.add(0, "ARMATLAS", 700, 500), f.add(0, "ARMATLAS", 760, 500),
                         f.add(0, "ARMATLAS", 820, 500)};
    const u16 tank = f.add(0, "ARMFLASH", 700, 440), walker = f.named["walker"] = f.add(0, "ARMPW", 760, 440);
    // The first lift gets the tank; the other two are both sent for the same walker, so at most
    // one can have it.
    for (const u16 lift : lifts) issue_load(match, lift, lift == lifts[0] ? tank : walker, false);
    issue_unload(match, lifts[0], f.at(1080, 760), true);  // into the sea
    issue_unload(match, lifts[1], f.at(900, 480), true);
    issue_ground_move(match, lifts[1], f.at(700, 560), true);
    f.named["lift"] = lifts[0];
  }
  if (tick == 400) kill_unit(match, f.named["walker"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 600) issue_unload(match, f.named["barge"], f.at(1000, 620), false);
  if (tick == 800) issue_stop(match, f.named["lift"]);
  if (tick == 900) issue_unload(match, f.named["lift"], f.at(860, 520), false);
  if (tick == 1200) kill_unit(match, f.named["barge"], sim::match_runtime::DeathKind::left_wreck);
}

}  // namespace zq::test
