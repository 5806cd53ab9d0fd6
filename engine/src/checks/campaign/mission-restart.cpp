/*
 * Restarts a campaign mission through the same menu panels a player would use. The cheat and text
 * checks run first, in the old match; then the pause menu leads through EXIT and RESTART to the
 * confirmation. Each panel is recognised by a gadget it must contain before the next press.
 */
#include "checks/campaign/mission-restart.h"

#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/match/console/match-console.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/frontend/frontend-session.h"
#include "checks/campaign/headless-campaign.h"
#include "checks/console/console-checks.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/match-view/match-view-checks.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

void restart_headless_mission(Runtime& runtime) {
  check_console_campaign_cheats(runtime);
  check_profile_texts(runtime);
  show_match_pause_menu(runtime);
  activate_pause_gadget(runtime, "EXIT");
  if (!panel_gadget("MAINMENU")) throw std::runtime_error("campaign restart: EXIT did not open EXITMENU.GUI");
  activate_pause_gadget(runtime, "RESTART");
  if (!panel_gadget("MISSIONNAME")) throw std::runtime_error("campaign restart: RESTART did not open RESTART.GUI");

  const auto& preferences = frontend_session(runtime).preferences;
  // A copy, because preferences is a reference and would show a changed difficulty on both sides
  // of the comparison.
  const auto difficulty = preferences.difficulty;
  // The same gadget name as before, but now on the panel that the first press opened.
  activate_pause_gadget(runtime, "RESTART");
  // Tick 0 proves that the match is a new one and not the old one resumed.
  if (!in_campaign_mission(runtime) || runtime.match->world.game_tick != 0 || preferences.difficulty != difficulty) {
    throw std::runtime_error("campaign restart did not start the mission over: " + runtime.state.status_text);
  }
  if (match_console(runtime)->session_cheats) throw std::runtime_error("campaign restart left cheats enabled");
}

}  // namespace zq::app
