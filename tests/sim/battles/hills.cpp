// Hills: who sees over them, with whom he shares it, and who blinds him.
#include "data/match-rules.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::test {

// Two of the three players become allies in look_over_hills while the third stays outside, so
// shared and unshared sight are both at work.
void change_hills(MatchSetup& setup) {
  setup.players = 3;
  setup.rules.intel_allied_los_sharing.on = true;
  setup.rules.intel_allied_jammers_ignored = {.on = true, .view_switch_branch = true};
}

void look_over_hills(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    match.world.sight_rules = sight_flag::mapping | sight_flag::line_of_sight | sight_flag::altitude;
    match.world.players[0].allies[1] = match.world.players[1].allies[0] = 1;
    // Alliances are followed once both directions of the table are written, and the sight buffers
    // are reset last, under the rules and alliances now in force.
    for (const u8 player : {0, 1, 2}) follow_player_alliances(match, player);
    reset_sight_buffers(match, true);
    const char* const scouts[] = {"ARMFAV", "ARMPW", "ARMATLAS"};
    for (i32 i = 0; i < 6; ++i) {
      // Players take turns by i % 3 while the kind changes with every second scout: i = 3 gives
      // player 0 an ARMPW at (890, 660).
      const u16 scout = f.add(static_cast<u8>(i % 3), scouts[i / 2], 500 + 130 * i, 600 + 60 * (i % 2));
      issue_patrol(match, scout, f.at(1300 - 120 * i, 1100), false);
    }
    f.add(0, "FXARADR", 900, 500), f.add(1, "FXCRADR", 700, 900), f.add(2, "FXARADR", 1000, 1000);
  }
  if (tick == 150) share_mapped_area(match, 2, 0);
  if (tick == 200) match.world.players[0].allies[1] = match.world.players[1].allies[0] = 0;
  // Player 2's alliances have not changed, so these two are enough.
  if (tick == 200) follow_player_alliances(match, 0), follow_player_alliances(match, 1);
}

}  // namespace zq::test
