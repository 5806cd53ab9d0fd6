/*
 * Builds the main menu's panel, loads the preferences and sets the front end's states going.
 * start_frontend prepares the session and runs the states, while enter_main_menu loads the panel
 * and then runs the step for a menu that is shown. The panel is worked out on separate controls,
 * which main_menu_setup changes with the help of callbacks, and the results for a few gadgets are
 * then copied back to the view's layout. Session and view belong to the runtime, so the functions
 * share them without passing them on.
 */
#include "app/screens/frontend/main-menu-screen.h"

#include <optional>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime-of.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/screens/campaign/glamour.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-sounds.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/text/game-text.h"
#include "app/sound/music-host.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "data/mods/mod-profile.h"
#include "ui/frontend-state/skirmish-slots.h"
#include "ui/frontend/main-menu-panel.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using ui::frontend::Control;
using ui::frontend::Panel;
using ui::frontend_renderer::MainMenuLayout;

// The file's size serves as the answer, so an empty file counts as none.
bool has_version_file(void* user) {
  return runtime_of(user).assets.file_size(data::defs::data_path(data::defs::DataDirectory::gamedata, "version.tdf"));
}

// None unless the mod has a version of its own.
std::optional<std::string> mod_version_text(Runtime& runtime) {
  const auto* profile = runtime.options.mod_profile.get();
  // A version equal to the default of a fresh Identity counts as not set, so a mod that leaves it
  // alone gets no text of its own.
  if (!profile || profile->identity.display_version == data::mod_profile::Identity{}.display_version) return {};
  return typed_game_text(runtime, profile->identity.display_version);
}

// The host keeps a bare pointer into mod_version, so the caller's string must outlive every use of
// the host.
ui::frontend::MainMenuHost main_menu_host(Runtime& runtime, const std::optional<std::string>& mod_version) {
  ui::frontend::MainMenuHost host;
  host.user = &runtime;
  host.play_sound = [](void* user, const char* name) { play_menu_voice(runtime_of(user), name); };
  host.start_menu_music = [](void* user, i32) { music_main_menu(runtime_of(user)); };
  host.measure_text = [](void* user, const char* text) {
    return static_cast<i32>(formats::fnt::measure_text(frontend_view(runtime_of(user)).resources.font, text));
  };
  host.foreign_player_running = [](void* user) { return music_foreign_player(runtime_of(user)); };
  host.close_foreign_player = [](void* user) { music_close_foreign_player(runtime_of(user)); };
  host.no_sound_driver = [](void* user) { return music_no_driver(runtime_of(user)); };
  // The sparks are worked out from the background, so the panel's resources have to be loaded
  // before this is called.
  host.reset_sparks = [](void* user) {
    FrontendView& view = frontend_view(runtime_of(user));
    reset_menu_sparks(view.sparks, view.resources.background);
  };
  // The number is passed on as the width in pixels at which the text wraps.
  host.show_message = [](void* user, const char* text, i32 duration) {
    show_frontend_message(runtime_of(user), text, duration);
  };
  host.translate = data::languages::installed_translation;
  host.offers_movies = [](void*) { return offers_movies(); };
  // Mods with a version of their own always show it; the game does where it has a version file.
  if (mod_version) {
    host.version_text = mod_version->c_str();
  } else {
    host.shows_version = has_version_file;
  }
  return host;
}

// Copies back only what the set-up may change: whether the gadget is active, its x position, a
// label's text and a button's grayed state. Other kinds of gadget get just the first two.
void take_over(ui::gui_layout::Gadget& gadget, const Control& control) {
  gadget.common.active = control.active;
  gadget.common.xpos = control.x;
  if (auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields)) label->text = control_text(control);
  if (auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields)) button->grayedout = control.grayed;
}

void set_up_panel(Runtime& runtime) {
  static ui::frontend::MainMenuChecks checks;  // once in the program's life, however often it starts anew
  auto& layout = frontend_view(runtime).resources.layout;
  Panel panel;
  panel_load_layout(panel, layout);
  // Held in a local up to the end of the set-up, because the host points into its characters.
  const std::optional<std::string> mod_version = mod_version_text(runtime);
  main_menu_setup(panel, checks, main_menu_host(runtime, mod_version));
  for (const char* name : {"DebugString", "INTRO", "Credits"}) {
    const i32 index = panel_find(panel, name);
    // A layout may lack one of these gadgets, in which case the index is negative. The controls
    // were loaded from this same layout, so one index serves both lists.
    if (index < 0 || static_cast<std::size_t>(index) >= layout.size()) continue;
    take_over(layout[static_cast<std::size_t>(index)], panel.controls[static_cast<std::size_t>(index)]);
  }
}

}  // namespace

void load_main_menu_panel(Runtime& runtime) {
  const auto layout = runtime.state.main_menu_overlay ? MainMenuLayout::as_found : MainMenuLayout::beside_picture;
  // Replaces all the view's resources at once, so set_up_panel has to follow or its changes would
  // be lost.
  frontend_view(runtime).resources = ui::frontend_renderer::load_main_menu(runtime.assets, layout);
  set_up_panel(runtime);
}

void enter_main_menu(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  frontend_session(runtime).state.state = front::at::main_menu;
  keep_run_unit_limit(runtime);
  // The panel must be in place before the step below, which is for a menu already shown.
  load_main_menu_panel(runtime);
  run_frontend_step(runtime, front::Step::main_menu_shown);
}

void load_frontend_preferences(Runtime& runtime) {
  FrontendSession& session = frontend_session(runtime);
  const auto* profile = runtime.options.mod_profile.get();
  // The tall setting needs all three: a mod profile, its display modes switched on, and the
  // minimum height of 768. Otherwise the base setting is read.
  const bool tall = profile && profile->ui.display_modes.on && profile->ui.display_modes.min_height_768;
  front::initialization::load_preferences(
      session.state, session.skirmish, session.preferences, frontend_hosts(runtime),
      tall ? front::initialization::tall_display_mode_setting : front::initialization::base_display_mode_setting);
  // Comes after loading, because it works on the skirmish settings just read. It also uses the
  // number of sides, which must be known by then.
  front::skirmish_ui::settle_slots(session.skirmish, session.skirmish_ui.side_count);
}

void start_frontend(Runtime& runtime) {
  FrontendSession& session = frontend_session(runtime);
  front::initialization::reset_player_slots(session.state, session.players, false);
  session.state.state = front::at::main_menu;
  // Both signals start as entered, so no signal from an earlier run is left to be handled.
  session.state.signal = session.state.pending_signal = front::signal::entered;
  session.state.application_flags = front::movies_allowed;
  // The option gives 1 whatever the switch says. Without it the value of direct_launch decides, so
  // 0 leaves the intro on.
  session.state.skip_intro = runtime.options.skip_intro ? 1 : static_cast<i32>(runtime.options.switches.direct_launch);
  // The extension gets the handler before the states run for the first time, so what it sets there
  // applies from the first one.
  call_hook_or_raise(runtime.extension, &Extension::frontend_states, session.handler);
  run_frontend_states(runtime);
}

}  // namespace zq::app
