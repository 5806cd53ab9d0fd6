/*
 * Draws a screen with the modern fonts off and on and throws when the two frames differ in size or
 * in a pixel. The first round forces the classic letters and compares the player's text size with
 * the largest one. The second runs only where the interface uses modern typography, with the
 * player's own letters and size. Verdicts wait until the settings are back and the screen has been
 * drawn again.
 */
#include "checks/front-end/game-font-requirement.h"

#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/core/text/modern-fonts.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/text/game-text.h"
#include "checks/front-end/screen-driver.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {
namespace {

using ui::engine_settings::EngineSettings;

constexpr i32 largest_text = 300;  // percent

// Puts the settings and the choice of letters back, also when drawing throws.
struct EntrySettings {
  Runtime& runtime;
  const EngineSettings settings = engine_settings(runtime);
  const bool classic_text = runtime.text_hooks.make().classic_text;

  // The choice of letters goes back first, so that it is in place when the settings are applied.
  ~EntrySettings() {
    runtime.text_hooks.make().classic_text = classic_text;
    apply_engine_settings(runtime, settings);
  }
};

// The picture with the fonts off keeps the text size in `settings`; only the one with them on
// takes `size_when_on`.
bool drawn_alike(Runtime& runtime, EngineSettings settings, i32 size_when_on, const std::function<void()>& draw) {
  settings.modern_fonts = false;
  apply_engine_settings(runtime, settings);
  draw();
  // This has to be a copy, because the second draw goes into the same frame.
  const Surface off = frontend_view(runtime).frame;
  settings.modern_fonts = true;
  settings.text_size = size_when_on;
  apply_engine_settings(runtime, settings);
  draw();
  const Surface& on = frontend_view(runtime).frame;
  return off.width == on.width && off.height == on.height && off.pixels == on.pixels;
}

}  // namespace

void require_game_fonts(Runtime& runtime, std::string_view name, const std::function<void()>& draw) {
  // Without open modern fonts the two pictures would prove nothing, so there is no drawing and no
  // report.
  if (!modern_fonts_open()) return;
  const bool typography = modern_interface_typography(runtime);
  const i32 size = engine_settings(runtime).text_size;
  bool source_holds = false, interface_holds = true;
  {
    const EntrySettings entry{runtime};
    runtime.text_hooks.make().classic_text = true;
    source_holds = drawn_alike(runtime, entry.settings, largest_text, draw);
    runtime.text_hooks.make().classic_text = entry.classic_text;
    // Both pictures have the player's own size here, so the font preference is all that differs
    // between them.
    if (typography && source_holds) interface_holds = drawn_alike(runtime, entry.settings, size, draw);
  }
  // Leaves the frame as the restored settings have it, whatever the verdict below.
  draw();
  if (!source_holds) throw std::runtime_error(joined(name, " changed with the modern fonts on"));
  std::puts(joined(name, " source fonts drew the same with modern fonts off and on at maximum size").c_str());
  if (!typography) return;
  if (!interface_holds) {
    throw std::runtime_error(
        joined(name, " modern interface changed with the modern-font preference at unchanged text size"));
  }
  std::puts(joined(name, " modern interface drew the same with the modern-font preference off and on",
                   " at unchanged text size ", size)
                .c_str());
}

}  // namespace zq::app
