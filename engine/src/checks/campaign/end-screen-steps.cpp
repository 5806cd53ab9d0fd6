/*
 * Drives the end of a match by raising its pinned clock one unit at a time, instead of waiting for
 * real time. The first function runs until the outcome title is gone, the second from the end
 * screen to its panel. Each pins the clock to the present moment first, so there is a value to
 * raise.
 */
#include "checks/campaign/end-screen-steps.h"

#include "app/core/runtime/runtime.h"
#include "app/match/menus/outcome.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/screen-packages.h"
#include "base/scoped-value.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

// Bounds both loops, so a screen that never moves on cannot hang the run.
constexpr i32 most_steps = 4000;

}  // namespace

void step_outcome_to_end_screen(Runtime& runtime) {
  EndgameState& end = runtime.endgame.make();
  const base::ScopedValue clock{end.pinned_clock, endgame_now(runtime.endgame.get())};
  for (i32 step = 0; step < most_steps && outcome_title_shown(runtime); ++step) {
    ++*end.pinned_clock;
    finish_match_outcome(runtime);
  }
}

bool step_end_screen_to_panel(Runtime& runtime) {
  EndgameState& end = runtime.endgame.make();
  const base::ScopedValue clock{end.pinned_clock, endgame_now(runtime.endgame.get())};
  for (i32 step = 0; step < most_steps && runtime.state.screen == Screen::campaign_end; ++step) {
    // Tested before the click is set, so no click is sent once the panel shows.
    if (end.step == EndgameStep::panel) return true;
    ++*end.pinned_clock;
    end.clicked = true;
    tick_screen_packages(runtime);
  }
  return false;
}

}  // namespace zq::app
