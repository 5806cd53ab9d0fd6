/*
 * Carries out a click on the gadget that is selected in the frontend view, by way of the handler
 * for the current screen. The selection has to be set before activate is called, as the button's
 * stage and name are looked up through it. The main menu, single player, skirmish and map screens
 * then have the session's states run on, unless a match has begun; the remaining screens do their
 * work and return directly.
 */
#include "app/controls/input/frontend-activation.h"

#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/options-screens.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/notices/start-notices.h"
#include "app/screens/saves/load-screen.h"
#include "base/ascii.h"
#include "ui/gadgets/layout-input.h"

namespace zq::app {
namespace {

// The same event serves every screen and does not say which button was meant; that comes from
// button_result or selected_widget_name of the hosts.
constexpr front::main_menu::Event pressed{front::MenuHandle{1}, 0};

// The last field is the caller's choice, so the line before a click can end with the selected
// gadget and the line after it with the screen.
void trace_states(Runtime& runtime, const char* when, const char* last_name, i32 last) {
  if (!runtime.options.trace_input) return;
  const front::State& state = frontend_session(runtime).state;
  std::fprintf(stderr, "input activate %s state=%u signal=%u pending=%u %s=%d\n", when, unsigned{state.state},
               unsigned{state.signal}, unsigned{state.pending_signal}, last_name, last);
}

void step_released_button_stage(Runtime& runtime) {
  const FrontendView& view = frontend_view(runtime);
  const auto& layout = view.resources.layout;
  if (view.selected_gadget < 0 || static_cast<std::size_t>(view.selected_gadget) >= layout.size()) return;
  const auto& gadget = layout[static_cast<std::size_t>(view.selected_gadget)];
  // Stages are kept by gadget name, and a name without an entry is at stage 0. Gadgets of the same
  // name therefore share one stage.
  const auto stage = view.stages_of.find(gadget.common.name);
  const i32 now = stage == view.stages_of.end() ? 0 : stage->second;
  const i32 next = ui::gui_input::released_button_stage(gadget, now);
  // A gadget that the release does not move on is left alone, so it gets no entry.
  if (next != now) set_button_stage(runtime, gadget.common.name, next);
}

// Multiplayer has to pass three checks before the menu's own handler sees the click: maps must be
// there, the mod must be complete, and the extension's hook must return 1. Other buttons go
// straight to the handler.
void activate_main_menu(Runtime& runtime) {
  FrontendHosts& hosts = frontend_hosts(runtime);
  if (hosts.button_result(pressed.menu, front::main_menu::Button::multiplayer)) {
    if (frontend_session(runtime).skirmish_maps.empty()) {
      // Both refusals play the sound themselves, since they return before handle_event.
      hosts.play_sound(front::main_menu::Sound::big_button, 0);
      return show_missing_content(runtime, MissingContent::multiplayer_maps);
    }
    if (refuse_incomplete_mod_start(runtime, false)) return hosts.play_sound(front::main_menu::Sound::big_button, 0);
    if (call_hook_or_raise(runtime.extension, &Extension::select_multiplayer, runtime) != 1) return;
  }
  front::main_menu::handle_event(frontend_session(runtime).state, pressed, hosts);
}

// Only the start button can be refused for an incomplete mod. Every other click goes to
// start_skirmish_from_setup too, and the match view is entered only when that returns true.
void activate_skirmish(Runtime& runtime) {
  FrontendHosts& hosts = frontend_hosts(runtime);
  if (hosts.button_result(pressed.menu, front::skirmish_ui::Button::start) &&
      refuse_incomplete_mod_start(runtime, false)) {
    return hosts.clear_frontend_selection();
  }
  if (start_skirmish_from_setup(runtime, pressed)) enter_match_view(runtime);
}

// Screens whose own buttons do nothing yet can at least be left.
void activate_unfinished(Runtime& runtime) {
  const std::string name = frontend_hosts(runtime).selected_widget_name(pressed);
  // Compared by the beginning of the lowered name, so "PREVMENU" leads back as well as "Cancel".
  if (base::lower(name).starts_with("prev") || base::lower(name).starts_with("cancel")) {
    return load(runtime, Screen::single_player);
  }
  show_unsupported(runtime.state, runtime.options, runtime.sdl.window,
                   translate_ui("This screen is not available yet."));
}

}  // namespace

void activate(Runtime& runtime) {
  trace_states(runtime, "before", "selected", frontend_view(runtime).selected_gadget);
  FrontendSession& session = frontend_session(runtime);
  // Depends on the order of the Screen values: whatever stands up to and including map_selection
  // has its button stages moved on here, before the screen's handler runs.
  if (runtime.state.screen <= Screen::map_selection) step_released_button_stage(runtime);
  switch (runtime.state.screen) {
    case Screen::main_menu:
      activate_main_menu(runtime);
      break;
    case Screen::single_player:
      // Caught before the handler, so that the session does not move towards a screen with no maps
      // to offer.
      if (session.skirmish_maps.empty() &&
          frontend_hosts(runtime).button_result(pressed.menu, front::game_entry::Button::skirmish)) {
        show_missing_content(runtime, MissingContent::skirmish_maps);
        return frontend_hosts(runtime).clear_frontend_selection();
      }
      front::game_entry::handle_single_player_event(session.state, pressed, frontend_hosts(runtime));
      break;
    case Screen::skirmish:
      activate_skirmish(runtime);
      break;
    case Screen::map_selection:
      front::map_selection::handle_event(session.map_modal, session.skirmish, pressed, frontend_hosts(runtime));
      break;
    // From here on each case returns, past the state runs and the closing trace below.
    case Screen::new_campaign:
    case Screen::any_mission:
      return activate_campaign_gadget(runtime);
    case Screen::options:
    case Screen::sound:
    case Screen::visuals:
    case Screen::speeds:
    case Screen::music:
      return activate_options_gadget(runtime);
    case Screen::briefing:
      return click_briefing_gadget(runtime, frontend_hosts(runtime).selected_widget_name(pressed));
    case Screen::load_game:
      return click_load_screen(runtime, frontend_hosts(runtime).selected_widget_name(pressed));
    case Screen::campaign_end:
      return click_end_panel(runtime, frontend_hosts(runtime).selected_widget_name(pressed));
    default:
      return activate_unfinished(runtime);
  }
  // The handler may have started the match; the states of the front end are not run over it.
  if (runtime.state.screen == Screen::match) return;
  run_frontend_states(runtime);
  // The second run lets what the first one leaves in the state take effect within the same click.
  run_frontend_states(runtime);
  trace_states(runtime, "after", "screen", static_cast<i32>(runtime.state.screen));
}

}  // namespace zq::app
