/*
 * Decides when a notice about the player's files may appear, and runs the one that is open. The
 * tell functions wait for a calm main menu and then call show, which stores the notice with its
 * folder and the current screen; the overlay callbacks feed it input, drop it when the screen
 * changes and draw it. They share the PlayerNotices state of the runtime. An open notice makes the
 * menu no longer calm, so notices that wait for their turn come one after another.
 */
#include "app/screens/notices/player-notices.h"

#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/user-folder/earlier-files.h"
#include "app/files/user-folder/notice-texts.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/notices/notice-overlay.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "data/mods/mod-profile.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using namespace ui::engine_settings;

constexpr i32 overlay_order = 101;  // above the settings dialog

PlayerNotices& notices(Runtime& runtime) { return runtime.player_notices.make(); }

i32 take_input(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  PlayerNotices& state = notices(runtime);
  const bool visible = state.shown && context.screen == state.screen;
  // Called even when nothing is visible, with a null box, since the key that closed the last
  // notice may still be held.
  const BoxInput input = take_box_input(context, visible ? &*state.shown : nullptr, state.held_key);
  if (input.button == 0) {
    play_interface_sound(runtime, "Options");
    state.shown.reset();
  } else if (input.button == 1) {
    // The second button leaves the notice open and puts the outcome of opening the folder into it
    // as a note.
    state.shown->note = open_player_folder(runtime.user_folder.make(), state.folder).message;
  }
  return input.taken;
}

void tick(const ScreenContext& context, void*) {
  PlayerNotices& state = notices(*context.runtime);
  if (state.shown && context.screen != state.screen) state.shown.reset();
}

void draw(const ScreenContext& context, void*) {
  const PlayerNotices& state = notices(*context.runtime);
  if (state.shown && context.screen == state.screen) draw_box(context, *state.shown);
}

void show(Runtime& runtime, Notice notice, std::filesystem::path folder) {
  PlayerNotices& state = notices(runtime);
  // Replaces a notice that is still open; there is no queue behind it.
  state.shown = std::move(notice);
  ++state.times_shown;
  state.folder = std::move(folder);
  state.screen = runtime.state.screen;
}

// `for_nobody` overrides the silence of an unwatched run.
bool shown_to_nobody(Runtime& runtime) { return !notices(runtime).for_nobody && unwatched_run(runtime.options); }

}  // namespace

void register_player_notices_overlay(ScreenRegistry& registry) {
  overlay_register(
      registry,
      {.name = "saves_moved_notice", .order = overlay_order, .input = take_input, .tick = tick, .draw = draw});
}

bool player_notice_shown(const PlayerNotices* state) { return state && state->shown; }

// The counter belongs to the caller, since it is raised here: a shared one would reach 2 within a
// single frame when two notices are waiting.
bool main_menu_is_calm(Runtime& runtime, u32& frames_waited) {
  const auto& state = frontend_session(runtime).state;
  if (runtime.state.screen != Screen::main_menu || frame_owned_by_package(runtime) ||
      state.state != front::at::main_menu || state.pending_signal == front::signal::multiplayer) {
    frames_waited = 0;
    return false;
  }
  // The count goes up before the other tests, so a dialog delays the notice without starting the
  // wait again. The first frame gives 1 and false, the second gives 2 and can be true.
  return ++frames_waited >= 2 && !ui::frontend_dialogs::dialog_top() && !engine_settings_dialog(runtime) &&
         !player_notice_shown(runtime.player_notices.get());
}

void tell_saves_moved(Runtime& runtime) {
  PreferenceStore& preferences = *runtime.preferences.get();
  if (!saves_notice_due_in(preferences.values)) return;
  // These returns come before anything is recorded, so a run that nobody watches leaves the notice
  // due for a later one.
  if (!main_menu_is_calm(runtime, notices(runtime).saves_wait) || shown_to_nobody(runtime) ||
      !engine_settings_fonts(runtime)) {
    return;
  }
  const MovesTold moves = moves_to_tell(preferences.values);
  const std::filesystem::path folder = saves_folder(user_folder(runtime), "");
  if (moves.saves || moves.loose_saves) show(runtime, saves_moved_notice(moves, folder), folder);
  // Recorded even when there was no move to tell, which settles the matter without a box.
  record_saves_notice_told(preferences.values);
  preferences.changed = true;
  // A failed write is only logged; the record in memory stands and the notice stays open.
  try {
    write_preference_file(runtime.preferences.get());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the notice of the saved games' move is not recorded: %s\n", error.what());
  }
}

void tell_found_install(Runtime& runtime) {
  std::string& text = runtime.options.found_install_notice;
  // Gives way to the notice of the moved saves for as long as that one is due.
  if (text.empty() || saves_notice_due_in(runtime.preferences.get()->values)) return;
  if (!main_menu_is_calm(runtime, notices(runtime).found_wait) || !engine_settings_fonts(runtime)) return;
  // Takes the text out of the options, so it is told once at most. An unwatched run uses it up as
  // well, unlike the notice of the moved saves.
  const std::string told = std::exchange(text, {});
  if (shown_to_nobody(runtime)) return;
  const auto line = told.find('\n');
  // What follows the first line break is the folder for the button: "Found\n/games/a" gives
  // /games/a. Without a line break the remembered game folder serves.
  show(runtime, found_notice(told),
       line == told.npos ? runtime.options.remember_game_dir : path_from_utf8(told.substr(line + 1)));
}

void tell_incomplete_mod(Runtime& runtime) {
  PlayerNotices& state = notices(runtime);
  if (!state.mod_warning_due || !plays_mod(runtime.options)) return;
  if (!main_menu_is_calm(runtime, state.mod_wait) || shown_to_nobody(runtime) || !engine_settings_fonts(runtime)) {
    return;
  }
  // Cleared before the gaps are looked for, so a mod that lacks nothing is not searched again each
  // frame.
  state.mod_warning_due = false;
  if (const ModStartGaps gaps = mod_start_gaps(runtime); gaps.any()) show_mod_warning(runtime, gaps);
}

void show_mod_warning(Runtime& runtime, const ModStartGaps& gaps) {
  const auto* profile = mod_profile(runtime);
  Notice notice = mod_files_missing_notice(profile ? profile->name : "", gaps, played_mod_folder(runtime.options));
  // This call already tells what the waiting warning would, so that one is called off.
  notices(runtime).mod_warning_due = false;
  // Without the dialog fonts a notice could not be drawn. An older one is then dropped, and the
  // paragraphs go out as one plain message, joined by line breaks.
  if (engine_settings_fonts(runtime)) return show(runtime, std::move(notice), played_mod_folder(runtime.options));
  notices(runtime).shown.reset();
  std::string text;
  for (const auto& paragraph : notice.paragraphs) text += (text.empty() ? "" : "\n") + paragraph.text;
  show_frontend_message(runtime, text, 320);
}

void show_mod_warning_on_main_menu(PlayerNotices& state) {
  state.mod_warning_due = true;
  // Starts the wait anew, so an old count cannot make the warning appear in the first calm frame.
  state.mod_wait = 0;
}

}  // namespace zq::app
