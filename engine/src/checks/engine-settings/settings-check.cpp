/*
 * Runs the settings checks in a fixed order through one shared driver, and the first failure ends
 * them all with an exception. Later checks build on the state that earlier ones leave, so the
 * order matters.
 */
#include "checks/engine-settings/settings-check.h"

#include "app/core/options/options.h"
#include "app/core/window/host-window.h"
#include "app/drawing/output/window/start-settings.h"
#include "app/screens/frontend/screen-packages.h"
#include "checks/engine-settings/settings-driver.h"

namespace zq::app {
namespace {

// Applies only where the window's size was chosen automatically. A usable width or height of zero
// sets no bound on that side.
void check_window_fit(const Runtime& runtime) {
  const Options& options = runtime.options;
  if (options.resolution_given || options.full_screen) return;
  if (start_settings(options, desktop_size()).screen_size != settings::ScreenSize{}) return;
  const settings::ScreenSize usable = usable_window_area();
  int width = 0, height = 0;
  if (!SDL_GetWindowSize(runtime.sdl.window, &width, &height) || width <= 0 || height <= 0 ||
      (usable.width && width > usable.width) || (usable.height && height > usable.height))
    throw std::runtime_error("automatic window fit check: startup window exceeds usable area");
  std::printf("automatic window fit check: logical %dx%d, usable %dx%d\n", width, height, int{usable.width},
              int{usable.height});
}

// Puts the overlays back in its destructor, so they return even when a check throws.
struct OverlaysAside {
  Runtime& runtime;
  explicit OverlaysAside(Runtime& program) : runtime(program) { set_extension_overlays_aside(runtime, true); }
  OverlaysAside(const OverlaysAside&) = delete;
  ~OverlaysAside() { set_extension_overlays_aside(runtime, false); }
};

}  // namespace

void check_engine_settings(Runtime& runtime) {
  SettingsDriver driver{runtime};
  driver.require(runtime.sdl.window && runtime.sdl.renderer, "needs the SDL presenter");
  driver.require(runtime.options.preferences_file.has_value(), "needs --preferences-file");
  // Must come before the preferences are emptied, since it asks which size the program started
  // with.
  check_window_fit(runtime);
  driver.forget_preferences();
  // Needs the overlay in place, so it runs before the overlays are set aside.
  if (runtime.state.main_menu_overlay) settings_check::button_under_overlay(driver);

  const OverlaysAside aside{runtime};
  settings_check::button_on_menu(driver);
  settings_check::screen_size(driver);
  settings_check::dialog_on_menu(driver);
  settings_check::window_sizes(driver);
  settings_check::over_a_match(driver);
  settings_check::output_obeys(driver);
  settings_check::game_obeys(driver);
  driver.tell("passed");
}

}  // namespace zq::app
