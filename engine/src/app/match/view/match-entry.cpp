/*
 * Brings the program into the view of a match and out of it again. enter_match_view needs the
 * match and its camera to be there; it settles the output mode and the camera first, then readies
 * the HUD, touch and selection. leave_match wraps teardown_match in the steps that lead back to
 * the menus. Teardown runs from the users of the match to the match itself, so its order matters:
 * several steps still read what later ones reset.
 */
#include "app/match/view/match-entry.h"

#include <utility>

#include "app/controls/touch/finger-dispatch.h"
#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/core/window/text-input.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/match/console/match-console.h"
#include "app/match/effects/effect-sprites.h"
#include "app/match/hud/match-hud.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/match-menus.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/whiteboard.h"
#include "app/outside/control/local-control.h"
#include "app/outside/director/mode.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/widgets/menu-sounds.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/profile-layers.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/resource-panel.h"

namespace zq::app {
namespace {

void tell_extensions(Runtime& runtime, MatchEvent event) {
  call_hook_or_report(runtime.extension, &Extension::match_event, hook_error_report(runtime), runtime, event);
}

// The services stay for the next match, so what ties them to this one is cleared by hand,
// including the view test that enter_match_view installed.
void release_services(Runtime& runtime) {
  MatchServices* services = runtime.services.get();
  if (!services) return;
  services->effects.unbind();
  services->boundary = {};
  services->offline.forget_match();
  services->offline.view_test = {};
}

}  // namespace

void enter_match_view(Runtime& runtime) {
  stop_menu_music(runtime);
  load_effect_archive(runtime);
  runtime.state.screen = Screen::match;
  // The match set the camera as for the usual frame, before it was known how much the window shows.
  const auto last_layout = std::exchange(runtime.layout, {});  // the last match's, after a restart
  const MapSize planned = visible_map_size(runtime);
  // The empty layout served only to measure the usual frame; the real one is back before the
  // output mode is switched.
  runtime.layout = last_layout;
  switch_output_mode(runtime);
  const MapSize shown = visible_map_size(runtime);
  const MapPoint corner = match_camera(runtime).position;
  // Keeps the middle of the view where the match put it: if 800 pixels were planned and 1200 show,
  // the corner moves 200 to the left. A smaller view moves it the other way.
  set_camera(runtime, {corner.x + (planned.width - shown.width) / 2, corner.y + (planned.height - shown.height) / 2});
  enter_match_hud(runtime);
  take_return_label(runtime);
  touch_match_started(runtime);
  // Nobody needs to be told of attacks that they see.
  match_services(runtime).offline.view_test = {
      &runtime, [](void* user, u16 unit) { return unit_on_screen(*static_cast<Runtime*>(user), unit); }};
  select_local_commander(runtime);
  adopt_selected_units(runtime);
  rebuild_surface(runtime);
  runtime.state.match_unseen = true;
}

void leave_match(Runtime& runtime) {
  // Sent while everything is still in place, and followed by torn_down from the teardown. Code
  // that calls teardown_match directly sends only the second.
  if (runtime.match) tell_extensions(runtime, MatchEvent::left);
  teardown_match(runtime);
  campaign_state(runtime).session_active = false;
  return_unit_limit(runtime);
  start_menu_music(runtime);
}

void teardown_match(Runtime& runtime) {
  leave_director_mode(runtime);
  close_engine_settings_in_match(runtime);
  // Takes the address of the match, so it has to come before the match is reset.
  forget_local_control_match(runtime.match.get(), runtime.local_control.get());
  // The extension hears of the end while the match, the view and the panels still exist.
  tell_extensions(runtime, MatchEvent::torn_down);
  end_render_tier_match(runtime);
  release_match_output(runtime);
  runtime.camera.reset();
  runtime.pointer.reset();
  runtime.command.reset();
  runtime.hud_page.reset();
  runtime.hud_presentation.reset();  // the next match may show another side
  runtime.radar.reset();
  // Has to come before the whiteboard and the chat are reset, because writes_in_match looks at
  // both. Afterwards it would find nobody writing, and text input would stay on.
  if (writes_in_match(runtime)) stop_text_input(runtime);
  runtime.whiteboard.reset();
  runtime.chat.reset();
  if (match_menu_shown(runtime)) close_match_menu_panels(runtime);
  release_match_console(runtime.console.get());
  runtime.megamap.reset();
  runtime.unit_info.reset();
  runtime.shared_cameras.reset();
  // The panel keeps its place for the next match.
  if (auto* panel = runtime.resource_panel.get()) *panel = {.x = panel->x, .y = panel->y, .hidden = panel->hidden};
  if (EndgameState* endgame = runtime.endgame.get()) endgame->outcome = 0;  // of one that is left under its title
  runtime.match_clock.reset();
  // The next match may lie at the same place in memory as this one.
  runtime.match_models.reset();
  runtime.feature_draws.reset();
  runtime.stage.reset();
  runtime.playout.reset();
  release_services(runtime);
  // Comes after the state that was built around it and after release_services, which unbinds the
  // effects while the match is still alive.
  runtime.match.reset();
  runtime.view.reset();
  play_latest_profile(runtime.settings.get(), runtime.options);
}

}  // namespace zq::app
