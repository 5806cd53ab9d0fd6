/*
 * Opens the settings dialogs over the running game and carries out what their buttons ask for,
 * while keys and pointer events are turned into those actions. Two kinds share one slot in the
 * settings state: the engine's own options, and a mod's view options, which take a separate and
 * shorter path. A dialog holds an initial and a draft copy of the settings. A change puts the
 * draft into effect at once, OK also saves it, and cancel applies the initial copy again. A
 * refresh between actions carries music, speed and devices that changed by themselves into the
 * open dialog.
 */
#include "app/screens/settings/dialog-actions.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>

#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/names.h"
#include "app/core/options/options.h"
#include "app/core/options/program-version.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/files/game-files/hooks.h"
#include "app/files/game-files/settings-page.h"
#include "app/files/mod-packages/pending-change.h"
#include "app/files/mods/mod-switch.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/view-settings.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/mods/running-installs.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/mod-options.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "audio/music/music-host.h"
#include "data/match-rules.h"
#include "sim/match-runtime/match.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/dialog/hints.h"
#include "ui/screens/screen-registry.h"
#include "view/speed.h"

namespace zq::app {
namespace {

using BuilderOptions = data::match_rules::OrdersConPatrolGuardOptions;
using ui::engine_settings::Dialog;
using ui::engine_settings::DialogAction;
using ui::engine_settings::DialogKey;
using ui::engine_settings::DialogKind;
using ui::engine_settings::EngineSettings;
using ui::engine_settings::Lock;
using ui::engine_settings::Locks;
using ui::engine_settings::Page;
using ui::engine_settings::PlayerFolder;

// The least that the dialog offers as its highest unit limit; a mod whose own maximum is greater
// raises it further.
constexpr u16 highest_unit_limit = 1500;

// Gathers the facts that can lock a row: the session, the command line and what the graphics
// report says is unavailable. settings_locks turns them into locks, and the dialog gets them once,
// when it opens.
Locks locks_now(Runtime& runtime, const AccelerationReport& report) {
  const Options& options = runtime.options;
  const unsigned session = current_extension_state(runtime);
  ui::engine_settings::GameState state;
  state.in_match = runtime.match != nullptr;
  state.network_match = (session & network_match) != 0;
  state.replaying = (session & replaying) != 0;
  state.max_fps_from_command_line = options.max_fps_given;
  state.acceleration_from_command_line = options.hardware_acceleration.has_value();
  state.acceleration_unavailable = report.acceleration_unavailable;
  state.vertical_sync_unavailable = report.vertical_sync_unavailable;
  state.language_from_command_line = command_line::launch_language(options.switches) != nullptr;
  // Either a mod's folder or the wish for the base game settles the mod on the command line.
  state.mod_from_command_line = !options.mod_dir.empty() || options.base_game;
  state.native_density_always = options.native_density_forced;
  state.native_density_from_command_line = options.native_density;
  Locks locks = settings_locks(state);
  // This comes last because settings_locks gives a whole new set, and the host's hold on the speed
  // has to replace whatever that set says.
  if (game_speed_locked(runtime)) locks.game_speed_lock = Lock::set_by_host;
  return locks;
}

// --- Another try with the graphics card ---

// Asked for by each choice of a higher tier: what was held against the drivers counts no more.
void retry_renderer(Runtime& runtime, const Dialog& dialog) {
  EngineSettingsState& state = engine_settings_state(runtime);
  // The exchange stores the dialog's count and gives back the one seen before, so each new count
  // acts once. With 0 seen and 1 in the dialog the records are cleared; at the next change, still
  // at 1, nothing happens.
  if (std::exchange(state.renderer_retry_seen, dialog.acceleration_retries) == dialog.acceleration_retries) return;
  if (RendererHost* host = renderer_host(runtime)) host->clear_records();
  forget_render_failures(runtime);
}

// Ends what retry_renderer began: accept keeps the records cleared, and cancel brings them back.
// Without a renderer host there is nothing to settle.
void settle_renderer_records(Runtime& runtime, bool keep_cleared) {
  if (RendererHost* host = renderer_host(runtime))
    keep_cleared ? host->keep_cleared_records() : host->restore_records();
}

// --- Actions ---

void close_dialog(EngineSettingsState& state) {
  // The page and the developer list outlive the dialog, and the next opening starts from them.
  // Both have to be taken before the reset, which destroys the dialog and leaves each reference to
  // it dangling.
  state.last_page = state.dialog->page;
  state.developer_list = std::move(state.dialog->developer);
  state.dialog.reset();
}

// A folder that can't be played is told in the dialog, which stays open.
bool refuse_mod(Runtime& runtime, Dialog& dialog) {
  // An empty directory names no folder, so there is nothing to check and the switch may go ahead.
  if (dialog.draft.mod_directory.empty()) return false;
  const PickedFolderCheck check = check_chosen_mod(runtime, path_from_utf8(dialog.draft.mod_directory));
  if (check.problem.empty()) return false;
  dialog.draft.mod_directory = engine_settings(runtime).mod_directory;
  set_folder_notice(dialog, ui::engine_settings::translated(check.problem));
  return true;
}

// Where pictures go. In the player's folder, that of all mods.
std::filesystem::path pictures_folder(Runtime& runtime) {
  const std::string name = frontend_session(runtime).preferences.image_output_directory + "\\screenshots";
  const std::filesystem::path folder = game_file_path(runtime, name, ui::frontend::SavePathUse::writing);
  // Paths are compared by their spelling, not by what lies on the disk. Only the current mod's own
  // folder under the player's folder is widened to its parent; a folder chosen elsewhere is
  // returned as it is.
  return folder == screenshots_folder(user_folder(runtime), files_mod_id(runtime)) ? folder.parent_path() : folder;
}

// At most one of the tests below holds, and another value leaves the path empty. The outcome is
// told as a notice in the dialog, and success clears an older notice.
void open_folder(Runtime& runtime, Dialog& dialog) {
  std::filesystem::path folder;
  if (dialog.folder_to_open == PlayerFolder::saves) folder = user_folder(runtime) / "Saves";
  if (dialog.folder_to_open == PlayerFolder::mods) folder = user_folder(runtime) / "Mods";
  if (dialog.folder_to_open == PlayerFolder::screenshots) folder = pictures_folder(runtime);
  const FolderOpening opening = open_player_folder(runtime.user_folder.make(), folder);
  set_folder_notice(dialog, opening.opened ? "" : opening.message);
}

// Meant for the four music buttons alone: next_track has no case of its own, so any other action
// would also come out as next.
audio::MusicAction music_action(DialogAction action) {
  switch (action) {
    case DialogAction::previous_track:
      return audio::MusicAction::previous;
    case DialogAction::play_track:
      return audio::MusicAction::play;
    case DialogAction::stop_music:
      return audio::MusicAction::stop;
    default:
      return audio::MusicAction::next;
  }
}

// The music that plays now is also what the draft has, so that the next change doesn't undo it.
void refresh_music(Runtime& runtime, Dialog& dialog) {
  take_playing_music(runtime, dialog.draft.game_options);
  // apply_engine_settings compares with these stored settings. With the same options on both
  // sides, a track that has just been started isn't taken for a change to apply.
  engine_settings_state(runtime).settings.game_options = dialog.draft.game_options;
}

// The music goes on to its next track by itself, and to cancel the dialog doesn't undo that.
bool follow_music(Runtime& runtime, Dialog& dialog) {
  // The playing track is written into a copy first, so that the draft can be compared with it and
  // stays untouched when nothing has moved.
  ui::engine_settings::GameOptions now = dialog.draft.game_options;
  take_playing_music(runtime, now);
  if (now == dialog.draft.game_options) return false;
  // The initial copy gets the new track as well as the draft, since cancel applies the initial
  // one.
  take_playing_music(runtime, dialog.initial.game_options);
  refresh_music(runtime, dialog);
  return true;
}

// Nor does it undo the speed that another machine has given the match meanwhile.
bool follow_speed(Runtime& runtime, Dialog& dialog) {
  if (!runtime.match) return false;
  auto& shown = engine_settings_state(runtime).settings.game_options.game_speed;
  const auto range = game_speed_range(runtime);  // the dialog goes beyond it
  // The shown speed is brought into the match's range before the comparison. With a range of 0 to
  // 20 and 25 in the dialog, a match at 20 counts as equal and the 25 stays; a match at 18
  // replaces it.
  if (std::clamp(shown, range.min, range.max) == runtime.match->world.speed_setting) return false;
  // Settings, draft and initial copy all take the match's speed, so neither the next change nor a
  // cancel sets the old one again.
  shown = runtime.match->world.speed_setting;
  dialog.initial.game_options.game_speed = dialog.draft.game_options.game_speed = shown;
  return true;
}

// The menu below the dialog was read in the language before.
void translate_shown_menu(Runtime& runtime) {
  const Screen screen = runtime.state.screen;
  // In a match the pause menu is built again only if its column is on show; otherwise a change of
  // language would bring it up. Of the other screens, just the single player screen and a main
  // menu whose frame no package owns are loaded again.
  if (screen == Screen::match) {
    if (ingame_menu_column_shown(runtime)) show_match_pause_menu(runtime);
  } else if ((screen == Screen::main_menu && !frame_owned_by_package(runtime)) || screen == Screen::single_player) {
    load(runtime, screen);
  }
}

// Puts the draft into effect, saves it and closes the dialog. It returns true even when the save
// fails: the failure is reported, the settings stay in effect for this run, and the restart is
// left out, as it would start from settings that were never written.
bool accept(Runtime& runtime, bool restart) {
  EngineSettingsState& state = engine_settings_state(runtime);
  Dialog& dialog = *state.dialog;
  retry_renderer(runtime, dialog);
  settle_renderer_records(runtime, true);
  apply_engine_settings(runtime, dialog.draft);
  finish_settings_music(runtime.music.get(), true);
  // Both copies go in. What follow_music and follow_speed found was written to both, so it doesn't
  // look like a choice of the player's.
  const std::optional<std::string> error =
      save_engine_settings(runtime, dialog.initial, dialog.draft, dialog.defaults_restored);
  // This has to be worked out before close_dialog, after which `dialog` refers to nothing.
  const bool other_language = dialog.draft.language != dialog.initial.language;
  close_dialog(state);
  if (other_language) translate_shown_menu(runtime);
  if (error) {
    report_failed_save(runtime, *error);
  } else if (restart) {
    request_soft_restart(runtime.state);
  }
  return true;
}

// Returns true when the dialog has closed. A roll back that must wait for the end of the run goes
// through accept with a restart, so the draft is saved too; otherwise the dialog stays open.
bool roll_back(Runtime& runtime, Dialog& dialog) {
  // A copy, because accept destroys the dialog and the log line below still needs the name.
  const std::string folder = dialog.roll_back_folder;
  const RollBack outcome = roll_back_mod(runtime, path_from_utf8(folder));
  if (outcome == RollBack::when_the_run_ended) {
    accept(runtime, true);
    // accept asks for the restart only after a successful save, so this flag tells whether the run
    // is really about to end. If it isn't, the pending change is dropped instead of waiting for
    // some later end.
    if (runtime.state.soft_restart) {
      mod_install::log_line(folder + ": rolled back as the run ends");
    } else {
      mod_install::drop_pending_change();  // the settings couldn't be saved
    }
    return true;
  }
  // The dialog has its own copy of the list of mods, which would go on showing the state before
  // the roll back.
  if (outcome == RollBack::done) dialog.mods = engine_settings_state(runtime).mods;
  set_folder_notice(dialog, {});
  return false;
}

// Undoes what the open dialog has already put into effect. Zoom and the next game's unit limit are
// kept beside the dialog, as they were at its opening, and are put back separately from the
// settings.
bool cancel(Runtime& runtime) {
  EngineSettingsState& state = engine_settings_state(runtime);
  settle_renderer_records(runtime, false);
  finish_settings_music(runtime.music.get(), false);
  apply_engine_settings(runtime, state.dialog->initial);
  // The zoom is left alone when it hasn't moved, and without a match there is no camera to set.
  if (runtime.match && match_camera(runtime).target_zoom != state.zoom_at_open)
    zoom_about_centre(runtime, state.zoom_at_open);
  next_game_unit_limit(runtime) = state.unit_limit_at_open;
  close_dialog(state);
  return true;
}

// --- Opening ---

void open_mod_options(Runtime& runtime) {
  EngineSettingsState& state = engine_settings_state(runtime);
  const auto& rules = ui_rules(runtime);
  // Both begin as the engine's current settings, so that they can differ in mod_options alone.
  EngineSettings settings = state.settings, defaults = state.settings;
  settings.mod_options = dialog_options(view_settings(runtime), rules);
  const auto* profile = mod_profile(runtime);
  // The defaults are read without the view's present choices. The mod's profile supplies the
  // builders' options where there is one, and plain default values stand in where there is none.
  defaults.mod_options = dialog_options(
      read_view_settings(rules, profile ? profile->match_rules.orders_con_patrol_guard_options : BuilderOptions{}, {}),
      rules);
  open_mod_options_dialog(state.dialog.emplace(), {.settings = settings,
                                                   .defaults = defaults,
                                                   .locks = dialog_option_locks(rules),
                                                   .version = "v" + std::string{program_version},
                                                   .acceleration = {},
                                                   .mods = {},
                                                   .hack_states = {},
                                                   .offered = {}});
}

// What cancel will need is noted first, then the list of mods is renewed, and only then is the
// dialog filled from the state.
void open_engine_options(Runtime& runtime) {
  EngineSettingsState& state = engine_settings_state(runtime);
  if (runtime.match) state.zoom_at_open = match_camera(runtime).target_zoom;
  state.unit_limit_at_open = next_game_unit_limit(runtime);
  // A new dialog has its own count of retries, so the count seen from an earlier one must not hide
  // its first.
  state.renderer_retry_seen = 0;
  list_offered_mods(runtime);  // some may have been copied in since

  ui::engine_settings::AccelerationStatus status;
  const AccelerationReport report = acceleration_report(runtime, status);
  const EngineSettings defaults = default_settings(settings_inputs(runtime.settings.get(), runtime.options));
  const auto* profile = runtime.options.mod_profile.get();
  // The ceiling is the greater of this and highest_unit_limit: a profile with 500 still gives
  // 1500, one with 5000 gives 5000. Without a profile the built-in limit takes its place.
  const u16 most_units = profile ? profile->limits.units_per_player.max : data::limits::UnitsPerPlayer{}.max;
  const LanguageState* language = runtime.language.get();
  Dialog& dialog = state.dialog.emplace();
  open_dialog(dialog, {.settings = state.settings,
                       .defaults = defaults,
                       .locks = locks_now(runtime, report),
                       .version = "v" + std::string{program_version},
                       .page = state.last_page,
                       .acceleration = status,
                       .ceilings = {std::max(most_units, highest_unit_limit)},
                       .mods = state.mods,
                       .hack_states = state.layers.base_states,
                       .system_language = language ? language->system : nullptr,
                       .offered = {touch_controls_active(runtime), pad_used(runtime),
                                   runtime.state.screen == Screen::main_menu &&
                                       game_files_import_offered(game_files_hooks())}});
  dialog.steam_input = pad_steam_input(runtime.pad.get());
  fill_game_files_rows(runtime.options, dialog);
  dialog.player_folder = path_to_utf8(user_folder(runtime));
  dialog.steam_deck_rate = static_cast<u32>(state.handheld_refresh);
  // Only what was unfolded and the filter are carried over from the last dialog. The rest of the
  // developer list is left as open_dialog made it, so no old contents come back.
  if (state.developer_list) {
    dialog.developer.open_areas = state.developer_list->open_areas;
    dialog.developer.open_hacks = state.developer_list->open_hacks;
    dialog.developer.active_only = state.developer_list->active_only;
  }
}

// The view's own settings, which the mod options dialog changes in place of the engine's.
bool take_mod_options_action(Runtime& runtime, DialogAction action) {
  EngineSettingsState& state = engine_settings_state(runtime);
  // Both OK and cancel close, a change is only applied, and other actions do nothing in this
  // dialog.
  const bool closes = action == DialogAction::ok || action == DialogAction::cancel;
  if (!closes && action != DialogAction::changed) return false;
  // This refers into the dialog, which is why the reset stands at the very end.
  const EngineSettings& chosen = action == DialogAction::cancel ? state.dialog->initial : state.dialog->draft;
  apply_dialog_options(view_settings(runtime), chosen.mod_options, ui_rules(runtime));
  if (action == DialogAction::ok) {
    try {
      // A failed save is reported and no more: the choices are in effect already and the dialog
      // closes all the same.
      save_view_settings(runtime);
    } catch (const std::exception& error) {
      report_failed_save(runtime, error.what());
    }
  }
  if (closes) state.dialog.reset();
  return closes;
}

}  // namespace

void open_engine_settings_dialog(Runtime& runtime, DialogKind kind) {
  if (kind != DialogKind::mod_options) begin_settings_music(runtime);  // first: it finds the track that is shown
  // Both ways of opening copy the stored settings into the dialog, so these must first catch up
  // with what the match or the game's own screens have changed. Otherwise cancel would bring back
  // older values.
  take_live_settings(runtime);
  kind == DialogKind::mod_options ? open_mod_options(runtime) : open_engine_options(runtime);
}

// The status is needed for the call alone and is thrown away; no dialog has to be open.
Locks engine_settings_locks(Runtime& runtime) {
  ui::engine_settings::AccelerationStatus status;
  return locks_now(runtime, acceleration_report(runtime, status));
}

// Looks at the settings pointer itself, so it also answers before any settings exist. The result
// is good only until the dialog closes or another one opens in its place.
Dialog* engine_settings_dialog(Runtime& runtime) {
  EngineSettingsState* state = runtime.settings.get();
  return state && state->dialog ? &*state->dialog : nullptr;
}

// Without a dialog nothing is done. Some actions destroy the dialog, so each case returns straight
// away and `dialog` isn't touched after them.
bool take_engine_settings_action(Runtime& runtime, DialogAction action) {
  Dialog* dialog = engine_settings_dialog(runtime);
  if (!dialog) return false;
  if (dialog->kind == DialogKind::mod_options) return take_mod_options_action(runtime, action);
  switch (action) {
    case DialogAction::changed: {
      // Copied before the draft is applied, since afterwards the settings in effect have the new
      // language and no difference could be seen.
      const std::string language = engine_settings(runtime).language;
      retry_renderer(runtime, *dialog);
      apply_engine_settings(runtime, dialog->draft);
      refresh_music(runtime, *dialog);
      if (dialog->draft.language != language) fill_game_files_rows(runtime.options, *dialog);  // they hold texts
      return false;
    }
    case DialogAction::previous_track:
    case DialogAction::play_track:
    case DialogAction::stop_music:
    case DialogAction::next_track:
      settings_music_action(runtime, music_action(action));
      refresh_music(runtime, *dialog);
      return false;
    case DialogAction::test_volume:
      // Sound mode 0 plays no test sound.
      if (dialog->draft.game_options.sound_mode != 0) play_interface_sound(runtime, "NotOKToBuild");
      return false;
    case DialogAction::open_folder:
      open_folder(runtime, *dialog);
      return false;
    case DialogAction::manage_game_files:
      open_game_files_manage(runtime);
      return false;
    case DialogAction::roll_back_mod:
      return roll_back(runtime, *dialog);
    case DialogAction::ok:
      return accept(runtime, false);
    case DialogAction::switch_mod:
      // The folder is checked first. A refused one ends here with false, so nothing is saved and
      // no restart is asked for.
      return !refuse_mod(runtime, *dialog) && accept(runtime, true);
    case DialogAction::cancel:
      return cancel(runtime);
    default:
      return false;
  }
}

// Each result is stored before they are joined. Calls written straight into the `||` would be
// skipped after the first true one, and their part of the dialog would stay out of date until a
// later refresh.
bool refresh_engine_settings_dialog(Runtime& runtime) {
  Dialog* dialog = engine_settings_dialog(runtime);
  if (!dialog) return false;
  ui::engine_settings::AccelerationStatus status;
  acceleration_report(runtime, status);
  // The first finger or pad may come while the dialog is open.
  const bool engine = dialog->kind == DialogKind::engine;
  // Touch, pad and music concern the engine's dialog only; the speed and the graphics status below
  // are followed for both kinds.
  const bool touch = engine && set_touch_controls(*dialog, touch_controls_active(runtime));
  const bool pad = engine && set_controller_section(*dialog, pad_used(runtime), pad_steam_input(runtime.pad.get()));
  const bool track = engine && follow_music(runtime, *dialog);
  const bool speed = follow_speed(runtime, *dialog);
  return set_acceleration_status(*dialog, status) || touch || pad || track || speed;
}

// Turns one input into the action it causes, or none. It carries nothing out itself: the result is
// of the kind that take_engine_settings_action accepts.
DialogAction settings_dialog_input(Runtime& runtime, const ScreenInput& input, i32 x, i32 y, f64 scale) {
  Dialog* dialog = engine_settings_dialog(runtime);
  if (!dialog) return DialogAction::none;
  switch (input.kind) {
    case ScreenInputKind::key_down: {
      const auto key = engine_settings_dialog_key(input.key, input.modifiers);
      return key ? dialog_key(*dialog, *key) : DialogAction::none;
    }
    case ScreenInputKind::motion:
      return dialog_pointer_move(*dialog, x, y);
    case ScreenInputKind::button_down:
      // Only the left button counts, both going down and coming up. A finger arrives as that
      // button too, and pointer_is_touch tells the two apart so that a finger gets its wider
      // reach.
      if (input.button != SDL_BUTTON_LEFT) return DialogAction::none;
      if (!engine_settings_state(runtime).pointer_is_touch) return dialog_pointer_down(*dialog, x, y);
      return dialog_finger_down(*dialog, x, y, finger_reach(runtime, scale));
    case ScreenInputKind::button_up:
      return input.button == SDL_BUTTON_LEFT ? dialog_pointer_up(*dialog, x, y) : DialogAction::none;
    case ScreenInputKind::wheel:
      return dialog_wheel(*dialog, x, y, input.wheel);
    default:
      return DialogAction::none;
  }
}

// Keys are matched by keycode, so Y and N follow the letters of the keyboard's layout and not
// their places. Shift is looked at for Tab alone, where either Shift key reverses the direction;
// an unlisted key gives an empty result.
std::optional<DialogKey> engine_settings_dialog_key(i32 key, u16 modifiers) {
  switch (static_cast<SDL_Keycode>(key)) {
    case SDLK_TAB:
      return (modifiers & SDL_KMOD_SHIFT) != 0 ? DialogKey::previous : DialogKey::next;
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
      return DialogKey::accept;
    case SDLK_ESCAPE:
      return DialogKey::back;
    case SDLK_SPACE:
      return DialogKey::activate;
    case SDLK_Y:
      return DialogKey::yes;
    case SDLK_N:
      return DialogKey::no;
    case SDLK_HOME:
      return DialogKey::home;
    case SDLK_END:
      return DialogKey::end;
    case SDLK_PAGEUP:
      return DialogKey::page_up;
    case SDLK_PAGEDOWN:
      return DialogKey::page_down;
    case SDLK_UP:
      return DialogKey::up;
    case SDLK_DOWN:
      return DialogKey::down;
    case SDLK_LEFT:
      return DialogKey::left;
    case SDLK_RIGHT:
      return DialogKey::right;
    default:
      return {};
  }
}

// Either Ctrl key will do, and other modifiers held with it don't matter.
bool engine_settings_shortcut(i32 key, u16 modifiers) {
  return key == static_cast<i32>(SDLK_COMMA) && (modifiers & SDL_KMOD_CTRL) != 0;
}

// Loads the fonts at the first call and keeps them in the state. A failure is remembered too, so
// that later calls return null at once without reading again or repeating the message.
const ui::engine_settings::DialogFonts* engine_settings_fonts(Runtime& runtime) {
  EngineSettingsState& state = engine_settings_state(runtime);
  if (!state.fonts && !state.fonts_failed) {
    try {
      state.fonts = ui::engine_settings::load_dialog_fonts(runtime.assets);
    } catch (const std::exception& error) {
      state.fonts_failed = true;
      std::fprintf(stderr, "zaqmire: the settings' fonts are missing: %s\n", error.what());
    }
  }
  return state.fonts ? &*state.fonts : nullptr;
}

// Decoded once and kept, with a failure remembered as for the fonts.
ui::frontend_renderer::RgbaPicture engine_settings_icon(Runtime& runtime) {
  EngineSettingsState& state = engine_settings_state(runtime);
  if (!state.icon && !state.icon_failed) {
    WindowIcon whole;
    std::string error;
    if (decode_window_icon(window_icon_png(), whole, error)) state.icon = visible_part(whole);
    // A picture that decodes but has no visible pixels counts as missing as well. No error text
    // exists then, so the message ends without the colon.
    if (!state.icon || state.icon->pixels.empty()) {
      state.icon.reset();
      state.icon_failed = true;
      std::fprintf(stderr, "zaqmire: the settings' icon is missing%s%s\n", error.empty() ? "" : ": ", error.c_str());
    }
  }
  if (!state.icon) return {};
  return {state.icon->width, state.icon->height, state.icon->pixels};
}

}  // namespace zq::app
