/*
 * Puts the engine settings into effect and reads back what changed while the game ran.
 * load_engine_settings reads the stored values and hands them to apply_engine_settings, which
 * swaps them into the shared state and compares old with new, so that many steps run only for a
 * real change. take_live_settings goes the other way and refreshes that state from the
 * preferences, the music and the running match. The preferences must be written before the sound
 * and match steps, since those read them.
 */
#include "app/screens/settings/apply-settings.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <fstream>

#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/core/text/interface-language.h"
#include "app/core/text/text-paths.h"
#include "app/core/window/host-window.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/output/window/start-settings.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/files/game-files/settings-page.h"
#include "app/match/console/match-options.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/game-speed.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/menu-language.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/widgets/menu-sounds.h"
#include "app/screens/settings/game-options.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/settings-state.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "audio/music/music-host.h"
#include "base/ascii.h"
#include "sim/match-runtime/match.h"
#include "ui/engine-settings/settings-keys.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using ui::engine_settings::EngineSettings;
using ui::engine_settings::GameOptions;

// The settings file of the game's installation, whatever the case of its name.
std::string read_installation_ini(const fs::path& game_folder) {
  // A longer file is cut here; the rest is not read.
  constexpr std::size_t most_bytes = 65'536;
  std::error_code error;
  // The error_code forms keep a missing or unreadable folder from throwing: the loop just ends and
  // the answer is an empty text.
  for (fs::directory_iterator entry{game_folder, error}, end; !error && entry != end; entry.increment(error)) {
    std::error_code status;
    if (!base::same_letters(path_to_utf8(entry->path().filename()), "brunma.ini") || !entry->is_regular_file(status))
      continue;
    std::string text(most_bytes, '\0');
    std::ifstream file{entry->path(), std::ios::binary};
    file.read(text.data(), static_cast<std::streamsize>(text.size()));
    // Reading a shorter file ends early, so the buffer is trimmed to what arrived: a file of 1,200
    // bytes gives a text of 1,200, and one that cannot be opened gives an empty text.
    text.resize(static_cast<std::size_t>(file.gcount()));
    return text;
  }
  return {};
}

// Copies the facts into the shared state, which load_engine_settings later passes to
// settings_inputs; so this has to run before the stored settings are read.
void take_start_facts(Runtime& runtime, EngineSettingsState& state) {
  const ui::engine_settings::Inputs facts = start_inputs(runtime.options, desktop_size());
  state.raspberry_pi = facts.raspberry_pi;
  state.light_machine = facts.light_machine;
  state.display_size = facts.display_size;
  state.handheld_refresh = facts.handheld_refresh;
}

// The store is marked as changed only if the key was really there, because erase answers how many
// entries it removed.
void forget_stale_picked_folder(Runtime& runtime) {
  PreferenceStore& store = runtime.preferences.make();
  if (ui::engine_settings::remembered_picked_folder(store.values).empty() &&
      store.values.erase(std::string{ui::engine_settings::picked_mod_directory_key}))
    store.changed = true;
}

// A stored mod that is gone or broken is not played, but not forgotten either until the player chooses.
void settle_mod_folder(const Options& options, EngineSettingsState& state, EngineSettings& stored) {
  state.missing_mod_directory.clear();
  std::string& folder = stored.mod_directory;
  // A choice on the command line outranks the stored folder, which then stays as it is.
  if (!options.mod_dir.empty() || options.base_game) return;
  std::error_code error;
  const std::string& active = state.mods.active_folder;
  // With "mods/a" stored and no mod active, "mods/a" moves to missing_mod_directory and the
  // setting becomes empty, so the base game is played but the name is kept. If another mod is
  // active, the stored folder moves only when it is no longer a directory.
  if (!folder.empty() && folder != active && (active.empty() || !fs::is_directory(path_from_utf8(folder), error)))
    state.missing_mod_directory = std::exchange(folder, {});
}

// --- What changes at once ---

void apply_sound(Runtime& runtime, const GameOptions& before, const GameOptions& now) {
  // Only a step to or from mode 0 stops the sounds or starts the menu voice. A change from 1 to 2
  // leaves what plays alone and just turns on placed sounds.
  if (now.sound_mode == 0 && before.sound_mode != 0 && runtime.sounds) runtime.sounds.get()->player.stop_all();
  frontend_session(runtime).placed_sounds = now.sound_mode == 2;
  apply_saved_volumes(runtime);
  if (now.sound_mode != 0 && before.sound_mode == 0 && !runtime.match) play_menu_voice(runtime, "BGM");
  apply_settings_music(runtime, music_rows(before), music_rows(now));
}

// The two levels come from the preferences and the switches from the options, so
// write_game_options must have run first.
void apply_match_speech(Runtime& runtime, const GameOptions& options) {
  auto& gates = match_services(runtime).offline.gates;
  const auto& preferences = frontend_session(runtime).preferences;
  gates.speech_level = preferences.unit_chat;
  gates.text_level = preferences.unit_chat_text;
  gates.unit_speech = options.unit_speech_enabled;
  gates.acknowledgements = options.acknowledgement_sounds;
  gates.construction = options.construction_sounds;
}

void apply_to_match(Runtime& runtime, const GameOptions& before, const GameOptions& now) {
  if (!runtime.match) return;
  seed_match_options(runtime);
  // Set only when the player changed it, so that applying some other setting does not disturb the
  // speed of the match.
  if (now.game_speed != before.game_speed) set_game_speed(runtime, now.game_speed);
  apply_match_speech(runtime, now);
}

void apply_output(Runtime& runtime, const EngineSettings& before, const EngineSettings& now) {
  // A limit given on the command line wins over the stored one for the whole run.
  if (!runtime.options.max_fps_given) runtime.options.max_fps = static_cast<u32>(now.max_fps);
  if (now.hardware_acceleration != before.hardware_acceleration) update_render_tier(runtime);
  if (now.frame_stats != before.frame_stats) show_frame_stats(runtime, now.frame_stats);
  // Needs no comparison here: it checks the wish against the frame clock itself and returns when
  // they agree.
  apply_vertical_sync(runtime);
  // During a match a new menu scaling is only stored; the output mode is not applied at this
  // point.
  if (now.menu_scaling != before.menu_scaling && !runtime.match) apply_output_mode(runtime);
  if (now.game_options.brightness != before.game_options.brightness) apply_saved_gamma(runtime);
}

// What is open was translated when it was loaded, and the sides may have files of their own for a language.
void show_new_language(Runtime& runtime) {
  // Comes before the branch, as the menus and the match both need the sides in the new language.
  load_side_table(frontend_session(runtime), runtime.sides.make(), runtime.assets);
  if (!runtime.match) return translate_open_menu(runtime);
  load_hud_fonts(runtime);
  // The pause menu is shown again only if its column is open, or a change of language would open
  // it over the match.
  if (ingame_menu_column_parent_shown(runtime)) show_match_pause_menu(runtime);
}

}  // namespace

// Meant for the start of the program. It settles the stored values first and then applies them
// through the same function that serves later changes.
void load_engine_settings(Runtime& runtime) {
  EngineSettingsState& state = engine_settings_state(runtime);
  // When the options name a preferences file, the installation's own settings are not read.
  if (!runtime.options.preferences_file) state.installation_ini = read_installation_ini(runtime.options.game_dir);
  take_start_facts(runtime, state);
  forget_stale_picked_folder(runtime);
  list_offered_mods(runtime);
  load_profile_layers(runtime);

  const auto& preferences = frontend_session(runtime).preferences;
  EngineSettings stored = ui::engine_settings::read_settings(
      runtime.preferences.make().values, settings_inputs(runtime.settings.get(), runtime.options), false);
  read_game_options(stored, preferences);
  // Has to come before the settings are applied, or a folder that is gone would be taken over as
  // the current one.
  settle_mod_folder(runtime.options, state, stored);
  // Makes old and new game options equal for the call below, so it neither restarts sound and
  // music nor sets the speed.
  state.settings.game_options = stored.game_options;  // in effect already
  apply_engine_settings(runtime, stored);
  // apply_engine_settings sets this limit only when it differs from the previous one. A stored
  // limit equal to the state's initial value would be passed over there, so it is set here
  // regardless; the hack overrides are applied again for the same reason.
  next_game_unit_limit(runtime) = stored.unit_limit;
  apply_hack_overrides(runtime);
}

void apply_engine_settings(Runtime& runtime, const EngineSettings& next) {
  EngineSettingsState& state = engine_settings_state(runtime);
  // The old settings are kept as a full copy, because each test below needs both sides after the
  // state already holds the new ones.
  const EngineSettings before = std::exchange(state.settings, next);
  const EngineSettings& now = state.settings;
  const GameOptions &options = now.game_options, &old_options = before.game_options;

  auto& preferences = frontend_session(runtime).preferences;
  const u16 own_speed = preferences.game_speed;
  write_game_options(preferences, now);
  // write_game_options has just stored the new speed. If the preference was 10 and the player
  // picks 15 during a match, the preference goes back to 10 here while set_game_speed receives 15.
  if (runtime.match) preferences.game_speed = own_speed;  // others may have set that of the match
  if (options != old_options) apply_sound(runtime, old_options, options);
  apply_to_match(runtime, old_options, options);
  if (now.unit_limit != before.unit_limit) next_game_unit_limit(runtime) = now.unit_limit;
  // Without the wheel the player could not undo a zoom made with it, so the view returns to its
  // normal scale.
  if (before.wheel_zoom && !now.wheel_zoom && runtime.match) zoom_about_centre(runtime, 1.0f);
  if (before.wheel_zoom != now.wheel_zoom) megamap_wheel_zoom_changed(runtime);
  apply_output(runtime, before, now);
  if (now.developer_mode != before.developer_mode || now.hack_overrides != before.hack_overrides)
    apply_hack_overrides(runtime);
  if (now.game_files_backed_up != before.game_files_backed_up)
    apply_game_files_backups(runtime.options, now.game_files_backed_up);
  set_language_choice(runtime, now.language);
  // Compares the data words and not the languages: two languages that share a word need no
  // reloading.
  if (data_word_for(runtime, now.language) != data_word_for(runtime, before.language)) show_new_language(runtime);
}

// Works on the shared state itself, so the next apply_engine_settings compares with what is really
// in effect.
void take_live_settings(Runtime& runtime) {
  EngineSettings& settings = engine_settings_state(runtime).settings;
  take_match_options(runtime);
  read_game_options(settings, frontend_session(runtime).preferences);
  take_playing_music(runtime, settings.game_options);
  settings.frame_stats = frame_clock(runtime).stats_shown;
  if (!runtime.match) return;
  // Replaces the speed just read from the preferences, which during a match can differ from the
  // one being played.
  settings.game_options.game_speed = runtime.match->world.speed_setting;
  // The console can switch it without saving it.
  constexpr u16 switch_alt = ui::frontend_state::initialization::visual::switch_alt;
  settings.select_groups_without_alt = (runtime.view->display_flags & switch_alt) != 0;
}

// Starts from the rows of the options, so whatever fill_settings_music leaves alone keeps its
// value.
void take_playing_music(Runtime& runtime, GameOptions& options) {
  audio::MusicRows rows = music_rows(options);
  fill_settings_music(runtime, rows);
  options.music_track = rows.track;
  options.track_category = rows.kind;
}

const EngineSettings& engine_settings(Runtime& runtime) { return engine_settings_state(runtime).settings; }

ui::engine_settings::MenuScaling menu_scaling(const EngineSettingsState* state) {
  return state ? state->settings.menu_scaling : ui::engine_settings::MenuScaling::sharp;
}

// Can be asked before any settings exist: a null state gives the style of the default settings.
present::TextStyle game_text_style(const EngineSettingsState* state, const Options& options) {
  const EngineSettings settings = state ? state->settings : default_settings(settings_inputs(state, options));
  return {settings.modern_fonts, settings.text_outline, settings.text_shadow, settings.text_background,
          settings.text_size};
}

void apply_vertical_sync(Runtime& runtime) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  EngineSettingsState* state = runtime.settings.get();
  if (!renderer || !state) return;
  ui::engine_settings::AccelerationStatus status;
  // The status is filled but not used; only the report's flag matters here.
  const bool wanted = state->settings.vertical_sync && !acceleration_report(runtime, status).vertical_sync_unavailable;
  bool& waits = frame_clock(runtime).vertical_sync;
  if (wanted == waits) return;
  if (!SDL_SetRenderVSync(renderer, wanted)) {
    std::fprintf(stderr, "zaqmire: the renderer does not wait for the display: %s\n", SDL_GetError());
    // Only a failed attempt to switch on is remembered. acceleration_report then calls it
    // unavailable, so the next call wants no waiting and does not try again.
    state->vertical_sync_failed |= wanted;
  }
  int interval = 0;
  // Asks the renderer what it does now instead of relying on the request. If even the question
  // fails, the clock is told that nothing waits for the display.
  waits = SDL_GetRenderVSync(renderer, &interval) && interval != 0;
}

AccelerationReport acceleration_report(Runtime& runtime, ui::engine_settings::AccelerationStatus& status) {
  // Without a renderer host both answers are true, locked and unavailable, and status stays as the
  // caller passed it.
  if (!renderer_host(runtime)) return {true, true};
  const auto report = acceleration_status(runtime);
  status.state = report.state;
  status.reach = report.reach;
  status.full_reach = static_cast<u8>(full_supersample(runtime));
  // Never below one sample: a full reach of 0 still gives 1, and a reach of 4 gives 4.
  status.full_samples = std::max<u8>(status.full_reach, 1);
  status.in_replay = report.in_replay;
  status.asked = report.asked;
  const EngineSettingsState* state = runtime.settings.get();
  return {report.setting_locked, report.vsync_unavailable || (state && state->vertical_sync_failed)};
}

// Sets quit as well, so the code that ends the run has to look at soft_restart to tell a restart
// from leaving.
void request_soft_restart(RunState& state) { state.quit = state.soft_restart = true; }

}  // namespace zq::app
