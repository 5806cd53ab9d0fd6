/*
 * Clicks its way from the main menu to a running skirmish and back, and writes pictures of the
 * menus to the reports folder. Each click must lead to the expected screen or the check ends with
 * an exception. Checks of other parts are run at the screens they need, so their order follows the
 * path through the menus.
 */
#include "app/checks/navigation/navigation-check.h"

#include "app/checks/console/console-checks.h"
#include "app/checks/front-end/dialog-check.h"
#include "app/checks/front-end/screen-driver.h"
#include "app/checks/match-layers/match-layers-check.h"
#include "app/checks/navigation/victory-check.h"
#include "app/checks/synthetic-clicks.h"
#include "app/frontend/frontend-session.h"
#include "app/output/ppm.h"
#include "app/runtime/runtime.h"

namespace zq::app {

void check_navigation(Runtime& runtime) {
  const std::filesystem::path reports = "local/reports";
  std::filesystem::create_directories(reports);
  // Without maps no skirmish can be set up, so another check takes over the whole run.
  if (frontend_session(runtime).skirmish_maps.empty()) return check_navigation_without_maps(runtime, reports);

  const ScreenDriver check{runtime, "navigation check"};
  const auto go = [&](const char* button, Screen screen, const std::string& name, const char* picture) {
    exercise_click(runtime, button);
    if (runtime.state.screen != screen) throw std::runtime_error("navigation check did not reach " + name);
    write_ppm(reports / picture, check.frame());
  };
  write_ppm(reports / "native-main.ppm", check.frame());
  go("SINGLE", Screen::single_player, "SINGLE.GUI", "native-single.ppm");
  check_options_gamma(runtime);
  go("Skirmish", Screen::skirmish, "SKIRMISH.GUI", "native-skirmish.ppm");

  frontend_session(runtime).state.player_count = 2;
  exercise_click(runtime, "Start");
  if (runtime.state.screen != Screen::match || !runtime.match) {
    throw std::runtime_error("navigation check Start did not enter a real match");
  }
  // These two need the running match, so they come before the return to the skirmish menu.
  check_composed_frame(runtime);
  check_console_commands(runtime);
  return_to_skirmish_menu(runtime);
  check_skirmish_victory(runtime, reports);
  check.tell("MAINMENU.GUI -> SINGLE.GUI -> SKIRMISH.GUI");
  check_dialogs(runtime, reports);
}

}  // namespace zq::app
