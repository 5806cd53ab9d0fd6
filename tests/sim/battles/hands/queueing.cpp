// Queueing: orders given, added and taken back, and works whose lists grow and shrink.
#include <array>

#include "data/mission-types.h"
#include "sim/battles/hands/hands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"

namespace zq::test {

namespace kinds = data::mission_types;
using sim::match_runtime::Match;

// Gives one order or works command at each step, in a round of ten, to units of player 0. It needs
// the names "first", "works" and "sun", and eight unit numbers in a row from "first" on. Step 37
// picks the fourth of them and toggles "sun".
void queue_by_hand(Field& field, u32 step) {
  Match& match = field.match;
  const auto unit = static_cast<u16>(field.named["first"] + step / 10 % 8);
  const FixedVec3 near = field.at(700 + 20 * static_cast<i32>(step % 7), 700);
  const u16 works = field.named["works"];
  switch (step % 10) {
    case 0:
      issue_or_cancel_order(match, unit, kinds::move_ground, step % 20 != 0, 0, &near, 0, 0);
      break;
    case 1:
      issue_ground_move(match, unit, near, true);
      break;
    case 2:
      field.note({cancel_queued_order(match, unit, kinds::move_ground, 0, &near, step % 4 == 2)});
      break;
    case 3:
      // Steps 3 and 23 ask for ARMPW, 13 and 33 for ARMFLEA, three each time; case 4 then takes
      // two ARMPW back whichever came before.
      queue_factory_build(match, works, field.type(step % 20 == 3 ? "ARMPW" : "ARMFLEA"), 3);
      break;
    case 4:
      queue_factory_build(match, works, field.type("ARMPW"), -2);
      break;
    case 5:
      field.note({queued_build_count(match, works, field.type("ARMPW")),
                  queued_build_count(match, works, field.type("ARMFLEA"))});
      break;
    case 6:
      toggle_self_destruct(match, std::array{unit, field.named["sun"]});
      break;
    case 7:
      toggle_activation(match, field.named["sun"], 1);
      break;
    case 8:
      if (step % 40 == 8) stop_orders(match, unit);
      break;
    default:
      note_order_target_seen(match, unit, 0, 3, 4);
  }
}

}  // namespace zq::test
