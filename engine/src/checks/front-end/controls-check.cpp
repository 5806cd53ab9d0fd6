/*
 * Takes one ScreenDriver through the sections in a fixed order, starting at the main menu. What
 * they leave in driver.faults is gathered into a single message at the end, so one wrong control
 * does not hide the others. cycle_stages serves the sections that have buttons with several
 * settings.
 */
#include "checks/front-end/controls-check.h"

#include "app/core/runtime/runtime.h"
#include "checks/aspects/native-aspects.h"
#include "checks/front-end/screen-driver.h"

namespace zq::app {

void check_frontend_controls(Runtime& runtime) {
  using namespace controls_check;
  ScreenDriver driver{runtime, "frontend controls check"};
  driver.require(runtime.sdl.renderer && runtime.sdl.window, "needs the SDL renderer");
  // When the briefing sweep answers true it stands in for all the sections below.
  if (check_native_briefing_sweep(runtime)) return;
  driver.require_screen(Screen::main_menu, "did not start on MAINMENU.GUI");
  main_menu(driver);
  skirmish_set_up(driver);
  new_campaign(driver);
  campaign_choice(driver);
  settings_overlay(driver);
  window_switching(driver);
  rows_after_saved_game(driver);
  if (driver.faults.empty()) return driver.tell("every control shows its setting, help and choice");
  std::string verdict = joined(driver.faults.size(), " controls do not show their setting, help or choice:");
  for (const std::string& fault : driver.faults) verdict += "\n  " + fault;
  driver.fail(verdict);
}

void controls_check::cycle_stages(ScreenDriver& driver, const std::string& name) {
  const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&driver.gadget(name).fields);
  // With a single stage no click could change the caption, so such a button is refused.
  driver.require(button && button->stages > 1, name + " is not a staged button");
  const i32 stages = button->stages;
  const std::string first = driver.caption(name);
  Surface before = driver.parked_frame();
  // One click for each stage: with three that start at 'Easy', the third click has to show 'Easy'
  // again.
  for (i32 i = 0; i < stages; ++i) {
    const std::string old = driver.caption(name);
    driver.click(name);
    const std::string shown = driver.caption(name);
    Surface after = driver.parked_frame();
    const u64 repainted = driver.changed(name, before, after);
    driver.tell(joined(name, " '", old, "' -> '", shown, "', ", repainted, " pixels repainted"));
    driver.expect(shown != old, joined(name, " still shows '", old, "' after a click"));
    driver.expect(repainted, name + " was not repainted after a click");
    // Each click is compared with the picture just before it, not with the first.
    before = std::move(after);
  }
  driver.expect(driver.caption(name) == first,
                joined(name, " did not come back to '", first, "' after ", stages, " clicks"));
}

}  // namespace zq::app
