/*
 * Opens the menu that holds a match, fits its buttons to the kind of match, and passes presses on
 * to the panel concerned. `show_match_pause_menu` holds the match, closes older panels, opens the
 * dialog and records its place in `MatchMenus`. Presses arrive in `activate_pause_gadget`, which
 * goes by the current level, and `resume_match_pause` lets the match go on. The recorded places
 * are indices into the stack of open dialogs, so they have to be kept in step with it.
 */
#include "app/match/menus/pause-menu.h"

#include <algorithm>
#include <array>

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/output/frame-painter.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/menu-column.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/team-menu.h"
#include "app/match/setup/seats/seating.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/engine-settings/dialog/dialog.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::Dialog;

// Used twice: the index sets a button's height in the column, and `ingame_on_options_click`
// ignores names that are not listed here.
constexpr std::array<std::string_view, 8> rows{"OK",       "MISSION", "PREFS", "SAVEGAME",
                                               "LOADGAME", "HELP",    "EXIT",  "CLOSEUP"};

// The buttons stand in the order of their use, whatever the game's file says. Its headings no longer fit them.
void stack_column(Dialog& menu) {
  // PREFS has index 2 and so stands at 22 + 2 * 41 = 104; CLOSEUP, the last, stands at 309.
  constexpr i16 first_row = 22, row_step = 41;
  for (auto& [common, fields] : menu.resources.layout) {
    const auto row = std::ranges::find(rows, common.name);
    if (row != rows.end()) common.ypos = static_cast<i16>(first_row + row_step * (row - rows.begin()));
    if (common.name == "TEXT" || common.id == ui::gui_layout::kinds::image) common.active = 0;
  }
}

// The game's file has no such button. It looks as the one for help, and gets its caption from
// `sync_match_closeup_control`.
void add_closeup_button(Dialog& menu) {
  const i32 help = dialogs::dialog_find(menu, "HELP");
  if (help < 0) return;
  // A copy, not a reference, since `push_back` below may move the layout's storage.
  auto gadget = menu.resources.layout[static_cast<std::size_t>(help)];
  gadget.common.name = "CLOSEUP";
  gadget.common.raw_help = gadget.common.help = "Show or hide the live close-up. Ctrl/Command+Shift+C.";
  // Fresh fields, so that nothing of the help button's caption or state is carried over.
  gadget.fields = ui::gui_layout::ButtonFields{};
  menu.resources.layout.push_back(std::move(gadget));
  // `stages` runs parallel to the layout and is indexed by a gadget's place, so a new gadget needs
  // its entry here too.
  menu.stages.push_back(0);
  dialogs::dialog_changed(menu);
}

void ingame_enter_options(Runtime& runtime, Dialog& menu) {
  // Has to come before `stack_column`: the new button starts as a copy of HELP, position included,
  // and gets its own row only there.
  if (frame_painter(runtime) == FramePainter::metal_view) add_closeup_button(menu);
  stack_column(menu);
  if (runtime.match) set_into_column(runtime, menu);
  if (multiplayer_session(runtime) || !offers_saved_games(runtime.assets)) {
    for (const char* saves : {"SAVEGAME", "LOADGAME"}) grey_dialog_button(menu, saves);
  }
  if (match_is_replay(runtime) || local_player_watches(runtime)) {  // a saved game needs a player to go on
    grey_dialog_button(menu, "SAVEGAME");
  }
  // Only the caption changes. The gadget is still called MISSION, and the click handler chooses
  // between briefing and settings by the same test.
  if (!campaign_state(runtime).session_active) set_dialog_text(menu, "MISSION", "Settings");
}

void ingame_on_options_click(Runtime& runtime, std::string_view button) {
  // Since unknown names stop here, and the branches below deal with the seven others, the last two
  // can only mean MISSION.
  if (std::ranges::find(rows, button) == rows.end()) return;
  dialogs::dialog_play_sound("Options");
  if (button == "OK") return resume_match_pause(runtime);
  if (button == "PREFS") return open_engine_settings_in_match(runtime, ui::engine_settings::DialogKind::engine);
  if (button == "SAVEGAME") return open_save_dialog(runtime);
  if (button == "LOADGAME") return open_load_dialog(runtime);
  if (button == "EXIT") return ingame_enter_exit_menu(runtime);
  if (button == "HELP") {
    open_help(runtime);
  } else if (button == "CLOSEUP") {
    toggle_metal_cinematic(runtime);
  } else if (campaign_state(runtime).session_active) {
    show_in_game_briefing(runtime);
  } else {
    open_game_settings_sheet(runtime);
  }
}

}  // namespace

bool match_menu_shown(const Runtime& runtime) {
  const MatchMenus* menus = runtime.menus.get();
  return menus && menus->shown;
}

bool match_question_open(const Runtime& runtime) {
  return runtime.match && match_menu_shown(runtime) && runtime.menus.get()->level == MatchMenuLevel::exit_question;
}

bool ingame_menu_column_parent_shown(const Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match || !match_menu_shown(runtime)) return false;
  const MatchMenus& menus = *runtime.menus.get();
  return menus.column && menus.level == MatchMenuLevel::pause;
}

bool ingame_menu_column_shown(const Runtime& runtime) {
  // `end` lies one above the highest of the match's panels. With `end` at 3, three open dialogs
  // mean that nothing covers the menu; opening help makes it four, and this turns false.
  return ingame_menu_column_parent_shown(runtime) && dialogs::dialog_count() == runtime.menus.get()->end;
}

void show_match_pause_menu(Runtime& runtime) {
  if (outcome_title_shown(runtime)) return;
  MatchMenus& menus = hold_match_for_menu(runtime);
  // If the window's close button brought up its question without the menu, all of the match's
  // panels go. Otherwise the next line closes from the menu's own place upward, which leaves a
  // team menu beneath it open.
  if (menus.opened_by_close && !menus.column) close_menu_panels_from(runtime.menus.make(), menus.first);
  close_menu_panels_from(runtime.menus.make(), menus.column.value_or(menus.end));
  menus.level = MatchMenuLevel::pause;
  menus.opened_by_close = false;
  menus.team = {};
  // Whatever is still counted after the closing lies under the new menu and is shaded by it.
  const bool over_team_menu = menus.end > menus.first;
  Dialog* menu = open_menu_panel(runtime, "ARMOPT.GUI", over_team_menu ? dialogs::flag::shades_below : 0);
  if (!menu) {
    runtime.state.status_text = "Pause menu unavailable";
    return;
  }
  // The new panel is the highest, one below `end`. This must be set before
  // `sync_match_closeup_control`, which does nothing while no column is recorded.
  menus.column = menus.end - 1;
  ingame_enter_options(runtime, *menu);
  sync_match_closeup_control(runtime, metal_cinematic_visible(runtime), metal_cinematic_available(runtime));
  runtime.state.status_text = match_menu_title(runtime);
}

bool sync_match_closeup_control(Runtime& runtime, bool visible, bool available) {
  if (!ingame_menu_column_shown(runtime)) return false;
  Dialog& menu = dialogs::open_dialogs()[*runtime.menus.get()->column];
  const i32 index = dialogs::dialog_find(menu, "CLOSEUP");
  auto* button =
      index < 0
          ? nullptr
          : std::get_if<ui::gui_layout::ButtonFields>(&menu.resources.layout[static_cast<std::size_t>(index)].fields);
  const char* caption = visible ? "Hide close-up" : "Show close-up";
  // `grayedout` is the opposite of `available`, so when the two differ the button is already
  // right. The untranslated caption is what gets compared, so the test doesn't depend on the
  // language.
  if (!button || (button->raw_text == caption && button->grayedout != available)) return false;
  button->raw_text = caption;
  button->text = dialogs::dialog_translate(caption);
  button->grayedout = !available;
  dialogs::dialog_changed(menu);
  return true;
}

void resume_match_pause(Runtime& runtime) {
  if (outcome_title_shown(runtime)) return;
  // Read before `let_match_go`, while the menu still has its hold; afterwards it could not tell
  // whether the clock had kept running behind the menu. If it had, there is nothing to report as
  // resumed.
  const bool went_on = match_clock_steps(runtime);  // for the others
  leave_in_game_briefing(runtime);
  let_match_go(runtime);
  apply_match_hud_for_selection(runtime);
  runtime.state.status_text = match_clock(runtime).paused ? "Game paused" : went_on ? "" : "Resumed";
}

void activate_pause_gadget(Runtime& runtime, std::string_view gadget) {
  if (!match_menu_shown(runtime)) return;
  // An open team panel takes the press whatever the level says, as the level only describes the
  // pause menu and its panels.
  if (team_panel_open(runtime)) return click_team_panel(runtime, gadget);
  switch (runtime.menus.get()->level) {
    case MatchMenuLevel::pause:
      return ingame_on_options_click(runtime, gadget);
    case MatchMenuLevel::exit_menu:
      return ingame_on_exit_menu_click(runtime, gadget);
    case MatchMenuLevel::exit_question:
      return ingame_on_exit_confirm_click(runtime, gadget);
    case MatchMenuLevel::restart:
      return ingame_on_restart_click(runtime, gadget);
    case MatchMenuLevel::game_settings:
      return ingame_on_game_settings_click(runtime, gadget);
  }
}

}  // namespace zq::app
