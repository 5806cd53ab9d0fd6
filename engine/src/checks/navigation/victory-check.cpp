/*
 * Wins a skirmish by destroying what the opponents own, then hands the won match to the check of
 * the control channel. check_skirmish_victory expects the skirmish menu with its seats and map
 * chosen; it starts the match, sweeps the opponents, steps until the outcome title shows and
 * writes a picture. The channel's check has to follow while that title is up, since it reads the
 * live match and then ends it. check_terminal_session leads there from the main menu, choosing the
 * map and the seats itself.
 */
#include "checks/navigation/victory-check.h"

#include <cstdio>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/match-clock.h"
#include "app/match/menus/outcome.h"
#include "app/outside/control/control-state.h"
#include "app/outside/control/duel.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "checks/reports.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

constexpr u32 most_ticks_to_victory = 600;

constexpr Requirement require{""};

// Returns how many opponents had units to destroy, not how many units. Players who own nothing are
// passed over, so a match with one real opponent gives 1, and 0 tells the caller that no victory
// can be forced.
u32 sweep_opponents(sim::match_runtime::Match& match) {
  u32 swept = 0;
  for (u8 player = 0; player < player_count; ++player) {
    if (player == match.world.local_player || match.world.players[player].units_owned == 0) continue;
    destroy_player_units(match, player);
    ++swept;
  }
  return swept;
}

// The map it returns is also left selected. A map that cannot be selected is passed over like one
// that is too small.
std::string select_first_map_for_two(Runtime& runtime) {
  frontend_session(runtime).state.player_count = 2;
  for (const std::string& map : frontend_session(runtime).skirmish_maps) {
    if (select_map(runtime, map) && map_player_capacity(runtime, 2) >= 2) return map;
  }
  throw std::runtime_error("terminal session check: installed content has no eligible two-player skirmish map");
}

}  // namespace

void check_skirmish_victory(Runtime& runtime, const std::filesystem::path& reports) {
  exercise_click(runtime, "Start");
  require(runtime.state.screen == Screen::match && runtime.match, "victory check: Start did not enter a match");
  const u32 swept = sweep_opponents(*runtime.match);
  require(swept > 0, "victory check: no opponent has a unit to sweep");
  // Each tick is followed by a chance to present the outcome, and the loop stops at the first
  // title. The limit keeps a victory that never comes from hanging the check.
  for (u32 tick = 0; tick < most_ticks_to_victory && !outcome_title_shown(runtime); ++tick) {
    step_match_simulation(runtime);
    present_match_outcome(runtime);
  }
  // The title alone is not enough, as the contest must also hold a victory.
  require(outcome_title_shown(runtime) &&
              runtime.match->contest->outcome == static_cast<i32>(sim::scenario::Outcome::victory),
          "navigation check did not present skirmish victory");

  render_match_surface(runtime);
  present::world_renderer::Surface picture;
  compose_match_frame(runtime, picture);
  write_ppm(reports / "native-match-victory.ppm", picture);
  std::printf("skirmish victory check: opponents swept %u, victory presented at tick %u\n", swept,
              match_clock(runtime).timing.tick);
  check_local_control_terminal_session(runtime);
  return_to_skirmish_menu(runtime);
}

void check_terminal_session(Runtime& runtime) {
  const local_control::Node session = local_control_session(runtime);
  const local_control::Node* last = local_control::find(session, "last_session");
  // The member must be there and be null; leaving it out fails too.
  require(!runtime.match && last && last->kind == local_control::NodeKind::null,
          "terminal session check did not start without a match or result");
  exercise_click(runtime, "SINGLE");
  require(runtime.state.screen == Screen::single_player, "terminal session check did not enter Single Player");
  exercise_click(runtime, "Skirmish");
  require(runtime.state.screen == Screen::skirmish, "terminal session check did not enter Skirmish");

  const std::string map = select_first_map_for_two(runtime);
  frontend_session(runtime).kept_skirmish.reset();
  seat_duel(runtime, map, {0, 1});
  // The victory picture is written into this folder, so it has to exist before the skirmish is
  // played.
  std::filesystem::create_directories(report_folder);
  std::printf("terminal session check: installed skirmish map %s\n", map.c_str());
  check_skirmish_victory(runtime, report_folder);
}

}  // namespace zq::app
