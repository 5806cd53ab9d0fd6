#include "checks/self-checks.h"

#include <optional>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "checks/console/console-checks.h"
#include "checks/ending-a-check.h"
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

void check_multiplayer_menu(Runtime& runtime) {
  if (!runtime.extension.check_multiplayer_menu) throw std::runtime_error("this program has no multiplayer screens");
  call_hook_or_raise(runtime.extension, &Extension::check_multiplayer_menu, runtime);
}

constexpr struct {
  bool Options::*asked;
  void (*run)(Runtime& runtime);
} checks[] = {
    {&Options::check_navigation, check_navigation},
    {&Options::check_terminal_session, check_terminal_session},
    {&Options::check_multiplayer_menu, check_multiplayer_menu},
    {&Options::check_briefing_narration, check_briefing_narration},
    {&Options::check_audio_routing, check_audio_routing},
    {&Options::check_match_layers, check_match_layers},
    {&Options::check_ground_view, check_ground_view},
    {&Options::check_render_tiers, check_render_tiers},
    {&Options::check_renderer_ladder, check_renderer_ladder},
    {&Options::check_engine_settings, check_engine_settings},
    {&Options::check_frontend_controls, check_frontend_controls},
    {&Options::check_movie_routes, check_movie_routes},
    {&Options::check_touch_controls, check_touch_controls},
    {&Options::check_pad_controls, check_pad_controls},
    {&Options::check_scroll_bars, check_scroll_bars},
    {&Options::check_saved_volumes, [](Runtime& runtime) { check_options_volumes(runtime, true); }},
    {&Options::check_options_volumes, [](Runtime& runtime) { check_options_volumes(runtime, false); }},
    {&Options::check_mod_switch, check_mod_switch},
    {&Options::check_mod_install, check_mod_install},
    {&Options::check_mod_warning, check_mod_warning},
    {&Options::check_user_folder, check_user_folder},
    {&Options::check_match_dialogs, check_match_dialogs},
    {&Options::check_load_save, check_load_save},
    {&Options::check_paused_save, check_paused_save},
    {&Options::check_match_orders, check_match_orders},
    {&Options::check_kill_board, check_kill_board},
    {&Options::check_patrol_reclaim, check_patrol_reclaim},
    {&Options::check_reclaim_cursor, check_reclaim_cursor},
    {&Options::check_pointer_interfaces, check_pointer_interfaces},
    {&Options::check_factory_orders, check_factory_orders},
    {&Options::check_unit_speech, check_unit_speech},
    {&Options::check_download_builds, check_download_builds},
    {&Options::check_stockpile_builds, check_stockpile_builds},
    {&Options::check_unit_page_memory, check_unit_page_memory},
    {&Options::check_side_column, check_side_column},
    {&Options::check_match_bars, check_match_bars},
};

void (*asked_check(const Options& options))(Runtime&) {
  for (const auto& check : checks) {
    if (options.*check.asked) return check.run;
  }
  if (!options.check_unit_pages.empty()) return check_unit_pages;
  return options.check_unit_language.empty() ? nullptr : check_unit_language;
}

}  // namespace

bool run_self_check(Runtime& runtime) {
  const auto check = asked_check(runtime.options);
  if (!check) return false;
  end_check_at_signals();
  // The others judge the battlefield that the processor draws, also where a card would show it in 3D.
  std::optional<FlatDrawing> flat;
  if (check != check_ground_view) flat.emplace(runtime);
  check(runtime);
  return true;
}

}  // namespace zq::app
