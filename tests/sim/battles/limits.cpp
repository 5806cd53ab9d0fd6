/*
 * Brings both sides close to the unit limit and keeps asking for more. The first tick places the
 * units, sends the enemies across the field and fills two factory queues; the next sets how eight
 * units may move and lets one of them build. Later ticks repeat one order and make a unit destroy
 * itself. The queue length is noted at every tick, so the recording shows how the queue fares.
 */
#include "sim/battles/limits.h"

#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/battles/hands/hands.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::test {

namespace kinds = data::mission_types;

// Twelve is close to what tick 0 adds: ten units for player 0 and eleven for player 1, while their
// factories are asked for five and three more.
void change_limits(MatchSetup& setup) {
  change_guns(setup);
  setup.units_per_player = 12;
}

void reach_the_limit(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    f.named["first"] = f.add(0, "ARMFLASH", 700, 700);
    // i = 3 and i = 7 become FXAWRITs, which later ticks address as first + 3 and first + 7.
    for (i32 i = 1; i < 8; ++i) f.add(0, i % 4 == 3 ? "FXAWRIT" : "ARMFLASH", 700 + 60 * (i % 4), 700 + 80 * (i / 4));
    f.named["works"] = f.add(0, "ARMLAB", 500, 700);
    f.named["sun"] = f.add(0, "ARMSOLAR", 500, 900);
    for (i32 i = 0; i < 6; ++i) {
      const u16 enemy = f.add(1, i % 2 ? "CORAK" : "FXCTANK", 640 + 70 * i, i % 2 ? 560 : 980);
      issue_patrol(match, enemy, f.at(900 - 60 * i, i % 2 ? 980 : 560), false);
    }
    f.named["lab"] = f.add(1, "FXCLAB", 1300, 900);
    for (i32 i = 0; i < 4; ++i) f.add(1, "CORCK", 1400, 700 + 60 * i);
    queue_factory_build(match, f.named["works"], f.type("ARMFLEA"), 5);
    queue_factory_build(match, f.named["lab"], f.type("CORAK"), 3);
  }
  const u16 first = f.named["first"];
  if (tick == 1) {
    // Counts on the first eight units having consecutive numbers, so nothing else may be added
    // between them at tick 0.
    for (u16 unit = first; unit < first + 8; ++unit) issue_state_order(match, unit, kinds::standing_move_order, 0);
    issue_mobile_build(match, static_cast<u16>(first + 3), f.type("ARMSOLAR"), f.at(980, 760), false, 0);
  }
  // The same order again takes it back, if it is for the same unit.
  if (tick >= 20 && tick < 60) {
    // The target changes every four ticks: ticks 20 to 23 give 5 % 2 = 1 and so first + 5, ticks
    // 24 to 27 give first + 4.
    const u16 aim = static_cast<u16>(first + 4 + tick / 4 % 2);
    issue_or_cancel_order(match, static_cast<u16>(first + 7), kinds::follow_ground, true, aim, nullptr, 0, 0);
  }
  if (tick == 600) issue_order(match, static_cast<u16>(first + 5), kinds::self_destruct, false, 0, nullptr, 1, 0);
  select_by_hand(f, tick);
  f.note({queued_build_count(match, f.named["works"], f.type("ARMFLEA"))});
  if (tick % 50 == 0) f.pay();
}

}  // namespace zq::test
