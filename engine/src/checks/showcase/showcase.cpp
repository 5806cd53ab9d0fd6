/*
 * Chooses the showcase that the options name and sets the pace for both kinds. The battle simply
 * ends, while the mission may pass into the player's hands if the program goes on.
 */
#include "checks/showcase/showcase.h"

#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/game-folder/game-folder-search.h"
#include "app/program/play.h"
#include "base/measures.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

// A film ends with its showcase, and so does a run that nobody watches.
void hand_over(Options& options) {
  // Tries the change on a copy: the real options change only when the run without its showcase
  // would be an attended one.
  Options played = options;
  played.showcase = Showcase::none;
  played.unattended = false;
  if (!options.capture_video.empty() || unattended_run(played)) return;
  options.showcase = played.showcase;
  options.unattended = played.unattended;
  std::puts("showcase: the mission is yours");
  std::fflush(stdout);
}

}  // namespace

bool play_showcase(Runtime& runtime, const std::function<void()>& direct) {
  const i32 last_tick = runtime.match->world.game_tick + runtime.options.showcase_seconds * ticks_a_second;
  return play_while(runtime, [&] {
    // The match is tested first because the other conditions read it, and it is gone once it has
    // been left.
    if (!runtime.match || runtime.match->contest->outcome || runtime.match->world.game_tick >= last_tick) return false;
    if (runtime.state.screen == Screen::match) direct();  // not while the options cover it
    return true;
  });
}

void run_showcase(Runtime& runtime) {
  if (runtime.options.showcase == Showcase::skirmish_battle) return run_battle_showcase(runtime);
  if (run_mission_showcase(runtime)) hand_over(runtime.options);
}

}  // namespace zq::app
