// The screen size has one value, although the game's own options page and the settings both choose it.
#include "app/core/window/host-window.h"
#include "app/drawing/output/window/start-settings.h"
#include "app/screens/frontend/frontend-session.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/engine-settings/settings-driver.h"
#include "checks/front-end/check-scrolling.h"

namespace zq::app {
namespace {

using settings::ScreenSize;

// Commits sizes from the options page and from the engine settings in turn, and after each way out
// compares the active settings, the startup reader and the runtime loader with the size that
// should hold.
class ScreenSizeCheck : ScreenDriver {
 public:
  explicit ScreenSizeCheck(Runtime& program) : ScreenDriver(program, "screen size transaction check") {}
  void run();

 private:
  // The page's own choice, which may differ from the active settings until the page is left.
  ScreenSize on_page() const {
    const auto& preferences = frontend_session(runtime).preferences;
    return {static_cast<u16>(preferences.display_width), static_cast<u16>(preferences.display_height)};
  }
  void open_page() {
    load(runtime, Screen::options);
    load(runtime, Screen::visuals);
  }
  void count_sizes();
  void slide_to(ScreenSize size);
  void leave(const std::string& button, ScreenSize committed);
};

void ScreenSizeCheck::count_sizes() {
  constexpr i32 supported = 14;
  open_page();
  const i32 positions = check_scroll_bar(runtime, "VIDSLDR").range;
  // Dragging back by the whole range puts the knob at its start wherever it stood. The count then
  // begins at 1 for the size found there, and only steps that change the size add to it, so 14
  // sizes need 13 changes.
  drag_check_knob(runtime, "VIDSLDR", -positions);
  i32 sizes = 1;
  for (i32 i = 0; i < positions; ++i) {
    const ScreenSize before = on_page();
    click_check_arrow(runtime, "VIDSLDR", true);
    sizes += on_page() != before;
  }
  require(sizes > 1, "the selector did not apply its choice");
  require(sizes == supported, "the legacy selector omitted a supported size");
  click("CANCEL");
}

void ScreenSizeCheck::slide_to(ScreenSize size) {
  const std::string slider = "VIDSLDR";
  const i32 positions = check_scroll_bar(runtime, slider).range;
  drag_check_knob(runtime, slider, -positions);
  // Stops at the first match and gives up after one pass over the range, so a size that is not
  // offered ends in the failure below instead of an endless loop.
  for (i32 i = 0; i < positions && on_page() != size; ++i) click_check_arrow(runtime, slider, true);
  require(on_page() == size, "the requested size is absent");
}

// The loader runs last because it replaces the active settings. Called earlier, it would hide a
// button that saved the choice without applying it.
void ScreenSizeCheck::leave(const std::string& button, ScreenSize committed) {
  click(button);
  require_screen(Screen::single_player, "the options transaction did not take its normal route");
  require(engine_settings(runtime).screen_size == committed, "the active settings disagree with the committed choice");
  require(start_settings(runtime.options, desktop_size()).screen_size == committed,
          "the next startup does not read the committed choice");
  load_engine_settings(runtime);
  require(engine_settings(runtime).screen_size == committed, "the runtime loader disagrees with the startup reader");
}

void ScreenSizeCheck::run() {
  // Neighbouring sizes differ, so each commit is a real change and a cancelled 7680x4320 cannot be
  // mistaken for the 1600x1200 that must remain.
  constexpr ScreenSize first{3840, 2160}, second{1600, 1200}, cancelled{7680, 4320}, elsewhere{2560, 1440};
  count_sizes();
  for (const ScreenSize size : {first, second}) {
    open_page();
    slide_to(size);
    leave("PREV", size);
  }
  open_page();
  slide_to(cancelled);
  leave("CANCEL", second);
  require(on_page() == second, "Cancel did not restore the original selector choice");

  // The size changes from outside while the page is open. Leaving by PREV with the slider
  // untouched must keep 2560x1440 and not write back the page's earlier 1600x1200.
  open_page();
  settings::EngineSettings next = engine_settings(runtime);
  const settings::EngineSettings before = next;
  next.screen_size = elsewhere;
  apply_engine_settings(runtime, next);
  // A result that tests true means the save failed.
  require(!save_engine_settings(runtime, before, next), "the settings were not saved");
  leave("PREV", elsewhere);
  tell(
      "modern and classic choices commit through the native callback and both settings readers; Cancel and unrelated "
      "commits preserve the authoritative choice");
}

}  // namespace

void settings_check::screen_size(SettingsDriver& driver) {
  ScreenSizeCheck{driver.runtime}.run();
  // Keeps the sizes committed here from reaching the checks that follow.
  driver.forget_preferences();
}

}  // namespace zq::app
