/*
 * Keeps the engine's settings for the run and writes them to the player's preferences.
 * settings_inputs gathers the facts that defaults depend on, and save_engine_settings uses them to
 * write changes into the preference store and then to the file. Frame statistics take a shorter
 * path that touches a single key. A failed write never escapes as an exception from the file step:
 * it is returned as text or handed to report_failed_save.
 */
#include "app/screens/settings/settings-state.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/match/hud/match-messages.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/text/game-text.h"
#include "ui/engine-settings/dialog/hints.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::app {

EngineSettingsState& engine_settings_state(Runtime& runtime) { return runtime.settings.make(); }

// Works without a state, with what the options alone can tell. The inputs view into the state, so
// it must outlive them and stay unchanged while they are in use.
ui::engine_settings::Inputs settings_inputs(const EngineSettingsState* state, const Options& options) {
  ui::engine_settings::Inputs inputs;
  inputs.user_preferences = !options.preferences_file;
  inputs.native_density_always = options.native_density_forced;
  if (options.mod_profile) inputs.units = options.mod_profile->limits.units_per_player;
  if (!state) return inputs;
  inputs.installation_ini = state->installation_ini;
  inputs.raspberry_pi = state->raspberry_pi;
  inputs.light_machine = state->light_machine;
  inputs.display_size = state->display_size;
  inputs.handheld_refresh = state->handheld_refresh;
  inputs.offered_mods = state->mods.folders;
  inputs.overrides_id = state->layers.overrides_id;
  return inputs;
}

// Events other than these leave the flag as it was, so it keeps telling what moved the pointer
// last.
void note_pointer_source(EngineSettingsState& settings, const SDL_Event& event) {
  bool& touch = settings.pointer_is_touch;
  switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
      // SDL gives this id to mouse events that it makes from touches.
      touch = event.motion.which == SDL_TOUCH_MOUSEID;
      break;
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      touch = event.button.which == SDL_TOUCH_MOUSEID;
      break;
    case SDL_EVENT_MOUSE_WHEEL:
      // Turning a wheel counts as a real mouse, whatever came before.
      touch = false;
      break;
    default:
      break;
  }
}

std::optional<std::string> save_engine_settings(Runtime& runtime, ui::engine_settings::EngineSettings before,
                                                const ui::engine_settings::EngineSettings& after,
                                                bool defaults_restored) {
  EngineSettingsState& state = engine_settings_state(runtime);
  // A stored mod folder that wasn't found counts as the value before the change, so the comparison
  // starts from what the preferences hold. The exchange empties it, so this happens at the first
  // save only.
  if (!state.missing_mod_directory.empty()) before.mod_directory = std::exchange(state.missing_mod_directory, {});
  PreferenceStore& store = runtime.preferences.make();
  // The overrides id keeps the changes made to one mod apart from those made to another.
  write_settings(store.values, before, after,
                 default_settings(settings_inputs(runtime.settings.get(), runtime.options)), defaults_restored,
                 state.layers.overrides_id);
  store.changed = true;
  try {
    FrontendSession& session = frontend_session(runtime);
    swap_kept_skirmish(session);
    front::initialization::save_preferences(session.state, session.skirmish, session.preferences,
                                            frontend_hosts(runtime));
    swap_kept_skirmish(session);
    write_preference_file(runtime.preferences.get());
  } catch (const std::exception& error) {
    return error.what();
  }
  // Empty means saved; a text is the reason for the failure.
  return {};
}

// The panel and the setting change first, so they hold for this run even when the file can't be
// written.
void save_frame_stats(Runtime& runtime, bool shown) {
  show_frame_stats(runtime, shown);
  engine_settings_state(runtime).settings.frame_stats = shown;
  PreferenceStore& store = runtime.preferences.make();
  store.values[std::string{ui::engine_settings::frame_stats_key}] = shown ? "1" : "0";
  store.changed = true;
  try {
    write_preference_file(runtime.preferences.get());
  } catch (const std::exception& error) {
    report_failed_save(runtime, error.what());
  }
}

// Writes to the error stream first, so the reason is kept there, while the player gets only the
// short translated sentence. In a match it joins the match messages; on other screens the frontend
// shows it, wrapped at 300.
void report_failed_save(Runtime& runtime, const std::string& error) {
  std::fprintf(stderr, "zaqmire: settings were not saved: %s\n", error.c_str());
  const std::string text = typed_game_text(runtime, ui::engine_settings::translated("Settings were not saved."));
  constexpr i32 wrap_width = 300;
  constexpr u8 nobody = 10;
  if (runtime.state.screen == Screen::match) {
    post_match_message(runtime, text, sim::messages::news, 0, nobody);
  } else {
    show_frontend_message(runtime, text, wrap_width);
  }
}

}  // namespace zq::app
