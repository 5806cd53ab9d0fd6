/*
 * Shows notices over the main menu, one at a time, and decides when each may appear. The tell
 * functions count calm calls through main_menu_is_calm, so they have to be called again and again
 * until the notice is out. They pass the notice to show, which stores it with its folder and the
 * current screen in PlayerNotices. The overlay's input, tick and draw functions work from that
 * shared state and stop serving the notice once the screen is another one.
 */
#include "app/user-folder/player-notices.h"

#include <SDL3/SDL.h>

#include <cmath>
#include <cstdio>

#include "app/frontend/focus.h"
#include "app/frontend/frontend-services.h"
#include "app/frontend/frontend-session.h"
#include "app/frontend/preference-host.h"
#include "app/frontend/screen-registry.h"
#include "app/mods/start-gaps.h"
#include "app/runtime/runtime.h"
#include "app/settings/dialog-actions.h"
#include "app/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "app/startup/text-paths.h"
#include "app/user-folder/earlier-files.h"
#include "app/user-folder/notice-texts.h"
#include "app/user-folder/player-folder.h"
#include "app/user-folder/user-paths.h"
#include "data/mods/mod-profile.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/notices/draw-notices.h"

namespace zq::app {
namespace {

using namespace ui::engine_settings;

constexpr i32 frame_width = 640, frame_height = 480;
constexpr i32 overlay_order = 101;  // above the settings dialog
constexpr ui::frontend_renderer::Colour behind_notice{5, 6, 4};
constexpr u32 behind_notice_weight = 159;

PlayerNotices& notices(Runtime& runtime) { return runtime.player_notices.make(); }

// Centres the notice in the frame: one 200 high has its top at (480 - 200) / 2 = 140. Input and
// drawing both use this corner, so clicks match the picture.
Point notice_corner(const PlacedNotice& placed) {
  return {(frame_width - notice_width) / 2, (frame_height - placed.height) / 2};
}

// Button 0 closes the notice and keeps the key that pressed it, so that take_input can swallow the
// rest of that press; 0 stands for the pointer. Button 1 leaves the notice open and shows the
// result of opening the folder as its note. Other numbers do nothing. A notice must be shown when
// button 1 arrives.
void use_button(Runtime& runtime, i32 button, i32 key) {
  PlayerNotices& state = notices(runtime);
  if (button == 0) {
    play_interface_sound(runtime, "Options");
    state.shown.reset();
    state.held_key = key;
  } else if (button == 1) {
    state.shown->note = open_player_folder(runtime, state.folder).message;
  }
}

NoticeInput pointer_input(Notice& notice, const PlacedNotice& placed, const ScreenInput& input) {
  const Point corner = notice_corner(placed);
  // Rounds down before the cast: -0.5 has to become -1, outside the frame, while a bare cast would
  // make it 0.
  const i32 x = static_cast<i32>(std::floor(input.x)) - corner.x, y = static_cast<i32>(std::floor(input.y)) - corner.y;
  if (input.kind == ScreenInputKind::motion) return notice_pointer_move(notice, placed, x, y);
  if (input.button != SDL_BUTTON_LEFT) return {};
  if (input.kind == ScreenInputKind::button_down) return notice_pointer_down(notice, placed, x, y);
  return input.kind == ScreenInputKind::button_up ? notice_pointer_up(notice, placed, x, y) : NoticeInput{};
}

i32 take_input(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  PlayerNotices& state = notices(runtime);
  const ScreenInput& input = *context.input;
  const bool key_down = input.kind == ScreenInputKind::key_down, key_up = input.kind == ScreenInputKind::key_up;
  // This comes before the test for a shown notice, because the notice is already gone when its
  // closing key repeats or is released. Without it the same press would go on to the menu below.
  if (state.held_key && (key_down || key_up) && input.key == state.held_key) {
    if (key_up) state.held_key = 0;
    return 1;
  }
  if (!state.shown || context.screen != state.screen) return 0;
  NoticeInput result;
  // A key release also goes this way; it is not a left button event, so pointer_input gives back
  // an empty result.
  if (!key_down) {
    result = pointer_input(*state.shown, place_notice(*state.shown, engine_settings_fonts(runtime)), input);
  } else if (const auto key = engine_settings_dialog_key(input.key, input.modifiers)) {
    result = notice_key(*state.shown, *key);
  }
  use_button(runtime, result.button, key_down ? input.key : 0);
  // While the notice is up, input is taken even if it hit nothing, so the menu beneath can't
  // react.
  return 1;
}

void tick(const ScreenContext& context, void*) {
  PlayerNotices& state = notices(*context.runtime);
  // Dropped for good, so coming back to the first screen doesn't bring the notice up again.
  if (state.shown && context.screen != state.screen) state.shown.reset();
}

void draw(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  const PlayerNotices& state = notices(runtime);
  const DialogFonts* fonts = engine_settings_fonts(runtime);
  if (!state.shown || context.screen != state.screen || !context.frame || !fonts) return;
  // The whole frame is blended first, as the notice has to be drawn on top of it.
  blend_source_rect(*context.frame, {}, {0, 0, frame_width, frame_height}, behind_notice, behind_notice_weight);
  const Point corner = notice_corner(place_notice(*state.shown, fonts));
  draw_notice({*context.frame, {corner.x, corner.y, 1, {}}, *fonts}, *state.shown, engine_settings_icon(runtime));
}

// Replaces a notice that is still shown, along with its folder. The screen is noted because the
// notice belongs to that one only.
void show(Runtime& runtime, Notice notice, std::filesystem::path folder) {
  PlayerNotices& state = notices(runtime);
  state.shown = std::move(notice);
  state.folder = std::move(folder);
  state.screen = runtime.state.screen;
}

bool shown_to_nobody(Runtime& runtime) { return !notices(runtime).for_nobody && unwatched_run(runtime.options); }

}  // namespace

void register_player_notices_overlay(ScreenRegistry& registry) {
  overlay_register(
      registry,
      {.name = "saves_moved_notice", .order = overlay_order, .input = take_input, .tick = tick, .draw = draw});
}

// Reads the state with get(), as the runtime is const; no state yet counts as no notice.
bool player_notice_shown(const Runtime& runtime) {
  const PlayerNotices* state = runtime.player_notices.get();
  return state && state->shown;
}

// True from the second calm call in a row. Leaving the main menu, or a pending multiplayer signal,
// sets the count back to 0. Each tell function passes its own counter, so one doesn't use up
// another's wait.
bool main_menu_is_calm(Runtime& runtime, u32& frames_waited) {
  const auto& state = frontend_session(runtime).state;
  if (runtime.state.screen != Screen::main_menu || frame_owned_by_package(runtime) ||
      state.state != front::at::main_menu || state.pending_signal == front::signal::multiplayer) {
    frames_waited = 0;
    return false;
  }
  // The count is raised first, so it also grows under an open dialog; the notice can then come on
  // the first call after the dialog closes.
  return ++frames_waited >= 2 && !ui::frontend_dialogs::dialog_top() && !engine_settings_dialog(runtime) &&
         !player_notice_shown(runtime);
}

void tell_saves_moved(Runtime& runtime) {
  PreferenceStore& preferences = *runtime.preferences.get();
  if (!saves_notice_due_in(preferences.values)) return;
  // Returning here records nothing, so the notice stays due and a later call tries again.
  if (!main_menu_is_calm(runtime, notices(runtime).saves_wait) || shown_to_nobody(runtime) ||
      !engine_settings_fonts(runtime)) {
    return;
  }
  const MovesTold moves = moves_to_tell(preferences.values);
  const std::filesystem::path folder = saves_folder(user_folder(runtime), "");
  // If nothing was moved, no notice appears, yet it is recorded as told below and the question is
  // settled.
  if (moves.saves || moves.loose_saves) show(runtime, saves_moved_notice(moves, folder), folder);
  record_saves_notice_told(preferences.values);
  preferences.changed = true;
  // The values are marked before the write, so a failed write costs only the record on disk: the
  // error is printed and the game goes on.
  try {
    flush_preferences(runtime);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: the notice of the saved games' move is not recorded: %s\n", error.what());
  }
}

// Waits while the notice of the moved saves is still due, so that one comes first.
void tell_found_install(Runtime& runtime) {
  std::string& text = runtime.options.found_install_notice;
  if (text.empty() || saves_notice_due_in(runtime.preferences.get()->values)) return;
  if (!main_menu_is_calm(runtime, notices(runtime).found_wait) || !engine_settings_fonts(runtime)) return;
  // Emptying the option makes this a single telling. An unwatched run uses it up too, without
  // showing it.
  const std::string told = std::exchange(text, {});
  if (shown_to_nobody(runtime)) return;
  // What follows the first line break is the folder to open: "Found\n/games/a" gives "/games/a".
  // Without a line break it is the remembered game folder.
  const auto line = told.find('\n');
  show(runtime, found_notice(told),
       line == told.npos ? runtime.options.remember_game_dir : path_from_utf8(told.substr(line + 1)));
}

void tell_incomplete_mod(Runtime& runtime) {
  PlayerNotices& state = notices(runtime);
  if (!state.mod_warning_due || !plays_mod(runtime)) return;
  if (!main_menu_is_calm(runtime, state.mod_wait) || shown_to_nobody(runtime) || !engine_settings_fonts(runtime)) {
    return;
  }
  // Cleared before the gaps are looked up, so a mod without gaps isn't looked up again on each
  // call.
  state.mod_warning_due = false;
  if (const ModStartGaps gaps = mod_start_gaps(runtime); gaps.any()) show_mod_warning(runtime, gaps);
}

// Shows the warning at once, without waiting for a calm menu, and clears the due mark so that
// tell_incomplete_mod doesn't repeat it.
void show_mod_warning(Runtime& runtime, const ModStartGaps& gaps) {
  const auto* profile = mod_profile(runtime);
  Notice notice = mod_files_missing_notice(profile ? profile->name : "", gaps, played_mod_folder(runtime));
  notices(runtime).mod_warning_due = false;
  if (engine_settings_fonts(runtime)) return show(runtime, std::move(notice), played_mod_folder(runtime));
  // Without fonts the notice can't be drawn: an earlier one is dropped and the paragraphs go into
  // a plain message, "A" and "B" as "A\nB".
  notices(runtime).shown.reset();
  std::string text;
  for (const auto& paragraph : notice.paragraphs) text += (text.empty() ? "" : "\n") + paragraph.text;
  show_frontend_message(runtime, text, 320);
}

// Only asks for the warning; tell_incomplete_mod shows it. The wait restarts at 0, so two calm
// calls are needed again.
void show_mod_warning_on_main_menu(Runtime& runtime) {
  notices(runtime).mod_warning_due = true;
  notices(runtime).mod_wait = 0;
}

}  // namespace zq::app
