// The game under fingers alone, on a tablet and on a phone.
#pragma once

#include <gmock/gmock.h>

#include "checks/touch/touch-run.h"
#include "windowed-game.h"

namespace zq::app::controls_check {

// Opens a windowed game with the width and height of the test's parameter, and for match tests
// starts a skirmish in it; bases and members are built in order, so the game exists before the
// reference and the TouchRun that lead into it.
struct Fingers : testing::TestWithParam<std::pair<int, int>> {
  WindowedGame game{GetParam().first, GetParam().second};
  Runtime& runtime = *game.runtime;
};

struct FingersInAMatch : Fingers {
  TouchRun run{runtime};

  FingersInAMatch() {
    run.start_skirmish();
    run.phone = touch_phone_class(runtime);
    run.reset();
  }

  void tap_build_button(const char* unit) {
    if (run.phone) run.open_drawer();
    run.tap(run.gadget_point(run.gadget_named(unit).value()));
  }
  int finished(const char* type) {
    return std::ranges::count_if(run.match().state.units, [&](const Unit& unit) {
      return unit.type_index == run.type_of(type) && unit.player_id == 0 && unit.build_remaining == 0;
    });
  }
};

}  // namespace zq::app::controls_check
