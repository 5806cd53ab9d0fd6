// Shades: who hides, who listens, and what is shown of them.
#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {

namespace kinds = data::mission_types;
using sim::match_runtime::Match;

// The scene is set at tick 0; f.named carries the units on to the later ticks, as locals do not
// outlast a call.
void unseen(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    f.add(0, "FXARADR", 600, 600);
    f.named["radar"] = f.add(1, "FXCRADR", 1200, 600);
    const u16 mender = f.named["mender"] = f.add(0, "FXAREVV", 700, 700), commander = f.add(1, "CORCOM", 1100, 800);
    issue_cloak(match, mender, true);
    // Walks cloaked from x 700 to 1300, towards the other player's radar at 1200 and commander at
    // 1100, until the cloak is dropped at tick 120.
    issue_ground_move(match, mender, f.at(1300, 700), false);
    issue_cloak(match, commander, true);
    const u16 mine = f.add(0, "FXABLOW", 900, 900);
    issue_order(match, mine, kinds::standby_mine, false, 0, nullptr, 0, 0);
    // Its way from x 1100 to 700 along z 900 leads straight over the mine at 900.
    issue_ground_move(match, f.add(1, "CORAK", 1100, 900), f.at(700, 900), false);
    const u16 still = f.add(1, "FXCTANK", 1000, 1000);
    issue_state_order(match, still, kinds::standing_fire_order, 0);
    issue_state_order(match, still, kinds::standing_move_order, 0);
    // Drives along z 1000 through the place of the tank at x 1000.
    issue_ground_move(match, f.add(0, "ARMFAV", 800, 1000), f.at(1200, 1000), false);
    f.named["gift"] = f.add(0, "ARMSOLAR", 800, 700);
    issue_order(match, f.add(0, "ARMPW", 700, 1100), kinds::self_destruct, false, 0, nullptr, 0, 0);
  }
  if (tick == 120) issue_cloak(match, f.named["mender"], false);
  if (tick == 200) issue_order(match, f.named["radar"], kinds::deactivate, false, 0, nullptr, 0, 0);
  if (tick == 400) issue_order(match, f.named["radar"], kinds::activate, false, 0, nullptr, 0, 0);
  // Falls between ticks 200 and 400, while the radar of the giving player is switched off.
  if (tick == 300) transfer_unit(match, f.named["gift"], 1, nullptr);
}

void fog(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    match.world.sight_rules = sight_flag::mapping | sight_flag::line_of_sight;
    // Comes after the new sight rules, so that the reset runs with them in force.
    reset_sight_buffers(match, true);
    const u16 lift = f.add(0, "ARMATLAS", 500, 500), walker = f.add(0, "ARMPW", 560, 560);
    issue_patrol(match, lift, f.at(1400, 700), false);
    issue_ground_move(match, walker, f.at(1100, 900), false);
    issue_patrol(match, f.add(1, "CORFAV", 1300, 900), f.at(700, 900), false);
    issue_mobile_build(match, f.add(1, "CORCK", 1400, 600), f.type("CORSOLAR"), f.at(1450, 660), false, 0);
    f.add(1, "FXCRADR", 1200, 1200);
  }
  // Changes only who controls the player; the orders from tick 0 are left as they are.
  if (tick == 200) match.world.players[1].controller = controller::remote;
}

}  // namespace zq::test
