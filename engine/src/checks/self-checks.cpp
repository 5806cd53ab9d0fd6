/*
 * Runs the self-check that the command line asks for, if there is one. A table pairs each option
 * with a function; run_self_check takes the first pair whose option was given and calls its
 * function with the runtime. Beforehand it gives the signals their default effect back and, unless
 * the check is listed in in_3d, sets up flat drawing for as long as the check runs. Its answer
 * tells the caller whether a check ran, not whether it passed: a fault leaves as an exception,
 * which is not caught here.
 */
#include "checks/self-checks.h"

#include <algorithm>
#include <csignal>
#include <optional>
#include <stdexcept>

#include "app/core/options/option-table.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "checks/console/console-checks.h"
#include "checks/engine-settings/settings-check.h"
#include "checks/front-end/controls-check.h"
#include "checks/front-end/movie-routes-check.h"
#include "checks/front-end/scroll-bar-check.h"
#include "checks/ground-view/ground-view-check.h"
#include "checks/hud/hud-checks.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "checks/match-layers/match-layers-check.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/mods/mod-install-check.h"
#include "checks/mods/mod-switch-check.h"
#include "checks/mods/mod-warning-check.h"
#include "checks/mods/user-folder-check.h"
#include "checks/navigation/navigation-check.h"
#include "checks/navigation/victory-check.h"
#include "checks/pad/pad-check.h"
#include "checks/render-tiers/render-tiers-check.h"
#include "checks/renderer-ladder/renderer-ladder-check.h"
#include "checks/saves/save-checks.h"
#include "checks/sound/audio-routing-check.h"
#include "checks/sound/briefing-narration-check.h"
#include "checks/touch/touch-check.h"

namespace zq::app {
namespace {

// The extension may come without this hook, so it is tested first and its absence is told in plain
// words.
void check_multiplayer_menu(Runtime& runtime) {
  if (!runtime.extension.check_multiplayer_menu) throw std::runtime_error("this program has no multiplayer screens");
  call_hook_or_raise(runtime.extension, &Extension::check_multiplayer_menu, runtime);
}

// Of several that are asked for, the first in this order runs.
constexpr struct {
  const char* option;
  // A plain function pointer, which a lambda that captures nothing also fits. That is how the two
  // volume options share one function and differ only in the flag they pass.
  void (*run)(Runtime& runtime);
} checks[] = {
    {"--check-navigation", check_navigation},
    {"--check-terminal-session", check_terminal_session},
    {"--check-ground-view", check_ground_view},
    {"--check-match-dialogs", check_match_dialogs},
    {"--check-load-save", check_load_save},
    {"--check-movie-routes", check_movie_routes},
    {"--check-frontend-controls", check_frontend_controls},
    {"--check-scroll-bars", check_scroll_bars},
    {"--check-saved-volumes", [](Runtime& runtime) { check_options_volumes(runtime, true); }},
    {"--check-options-volumes", [](Runtime& runtime) { check_options_volumes(runtime, false); }},
    {"--check-engine-settings", check_engine_settings},
    {"--check-user-folder", check_user_folder},
    {"--check-mod-switch", check_mod_switch},
    {"--check-mod-warning", check_mod_warning},
    {"--check-mod-install", check_mod_install},
    {"--check-renderer-ladder", check_renderer_ladder},
    {"--check-audio-routing", check_audio_routing},
    {"--check-briefing-narration", check_briefing_narration},
    {"--check-match-layers", check_match_layers},
    {"--check-render-tiers", check_render_tiers},
    {"--check-match-orders", check_match_orders},
    {"--check-factory-orders", check_factory_orders},
    {"--check-unit-speech", check_unit_speech},
    {"--check-download-builds", check_download_builds},
    {"--check-stockpile-builds", check_stockpile_builds},
    {"--check-unit-page-memory", check_unit_page_memory},
    {"--check-side-column", check_side_column},
    {"--check-match-bars", check_match_bars},
    {"--check-unit-pages", check_unit_pages},
    {"--check-unit-language", check_unit_language},
    {"--check-kill-board", check_kill_board},
    {"--check-paused-save", check_paused_save},
    {"--check-patrol-reclaim", check_patrol_reclaim},
    {"--check-reclaim-cursor", check_reclaim_cursor},
    {"--check-pointer-interfaces", check_pointer_interfaces},
    {"--check-touch-controls", check_touch_controls},
    {"--check-pad-controls", check_pad_controls},
    {"--check-multiplayer-menu", check_multiplayer_menu},
};

// The others judge the battlefield that the processor draws, also where a card would show it in 3D.
constexpr void (*in_3d[])(Runtime&) = {check_ground_view, check_factory_orders, check_download_builds,
                                       check_pad_controls};

// Answers a pointer to the function, or null if no option matches. The table's order decides, not
// the command line's: `--check-load-save --check-navigation` runs check_navigation.
void (*asked_check(const Options& options))(Runtime&) {
  for (const auto& check : checks) {
    if (option_given(options, check.option)) return check.run;
  }
  return nullptr;
}

}  // namespace

// With the default action, SIGINT and SIGTERM end the process at once, even in the middle of a
// check that never looks at a request to quit.
void end_at_signals() {
  for (const int number : {SIGINT, SIGTERM}) std::signal(number, SIG_DFL);
}

bool run_self_check(Runtime& runtime) {
  const auto check = asked_check(runtime.options);
  if (!check) return false;
  end_at_signals();
  // Stays empty for the checks in in_3d. Otherwise it lives until this function is left, also by
  // an exception, so it covers the whole check.
  std::optional<FlatDrawing> flat;
  // The check is found by its address, so in_3d must name the same function as the table does.
  // check_ground_view is in both and keeps its 3D; check_load_save is not in in_3d and is drawn
  // flat.
  if (!std::ranges::count(in_3d, check)) flat.emplace(runtime);
  check(runtime);
  return true;
}

}  // namespace zq::app
