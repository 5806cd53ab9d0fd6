/*
 * Opens and closes a match's menu, keeping its flag, panels, armed command and status line in
 * step; both ways do nothing once the outcome title is up, so the menu can't cover the end of a
 * match.
 */
#include "app/menus/pause-menu.h"

#include "app/console/match-options.h"
#include "app/hud/build-pages.h"
#include "app/menus/match-menus.h"
#include "app/menus/outcome.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/view/armed-commands.h"

namespace zq::app {

bool match_menu_shown(const Runtime& runtime) {
  const MatchMenus* menus = runtime.menus.get();
  // Menus that were never made count as not shown.
  return menus && menus->shown;
}

void show_match_pause_menu(Runtime& runtime) {
  if (outcome_title_shown(runtime)) return;
  runtime.menus.make().shown = true;
  reset_match_command(runtime);
  // Others go on playing.
  runtime.state.status_text = (current_extension_state(runtime) & network_match) ? "Options" : "Game paused";
  open_match_menu_panel(runtime);
}

void resume_match_pause(Runtime& runtime) {
  if (outcome_title_shown(runtime)) return;
  close_match_menu_panels(runtime);
  seed_match_options(runtime);  // the menu may have changed them
  apply_match_hud_for_selection(runtime);
  runtime.state.status_text = "Resumed";
}

}  // namespace zq::app
