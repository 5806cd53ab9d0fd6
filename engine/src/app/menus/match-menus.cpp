/*
 * Runs the panels that lie over a match: the pause menu, and from it the exit, restart and
 * settings panels and the questions before leaving. Each panel is opened with a function that
 * receives the names of its pressed buttons, and that function opens the next panel on top, pops
 * its own or ends the match. Whatever leaves the match closes all panels first. The window's close
 * request uses the same question with its own handler, and shares with it the record of whether a
 * menu was open before.
 */
#include "app/menus/match-menus.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <exception>

#include "app/campaign/briefing.h"
#include "app/campaign/campaign-state.h"
#include "app/campaign/mission-start.h"
#include "app/frontend/frontend-services.h"
#include "app/frontend/frontend-session.h"
#include "app/frontend/presentation-campaigns.h"
#include "app/frontend/screen-loading.h"
#include "app/frontend/screen-registry.h"
#include "app/match-setup/selected-map.h"
#include "app/menus/outcome.h"
#include "app/menus/pause-menu.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/saves/save-dialogs.h"
#include "app/settings/match-host.h"
#include "app/settings/profile-layers.h"
#include "app/settings/settings-state.h"
#include "app/view/armed-commands.h"
#include "app/view/match-entry.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/player-setups.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/frontend/game-settings-sheet.h"

namespace zq::app {
namespace {

using ui::frontend_dialogs::Dialog;
using ui::frontend_dialogs::dialog_play_sound;
using ui::frontend_dialogs::dialog_pop;
using ui::frontend_dialogs::set_dialog_text;
namespace flag = ui::frontend_dialogs::flag;

constexpr u32 over_battlefield = flag::beside_column | flag::shades_below;

enum class Leaving { to_menu, to_system };

bool on_mission(Runtime& runtime) { return campaign_state(runtime).session_active; }
// Asked anew from the extension's state each time; the menus use it to withhold saving, loading
// and restarting.
bool network(const Runtime& runtime) { return (current_extension_state(runtime) & network_match) != 0; }

// Mods may ask in their own words.
std::string exit_question(const Runtime& runtime) {
  const data::mod_profile::StringsMessage usual;
  const auto* profile = mod_profile(runtime);
  // Compared with the built-in default: only a mod that changed the text gets its own, otherwise
  // the question below stands.
  const bool own = profile && profile->strings.message.exit_confirm != usual.exit_confirm;
  return own ? profile->strings.message.exit_confirm : "Surrender this battle and exit to the system?";
}

using Press = void (*)(Runtime&, const std::string& button);

Dialog* open(Runtime& runtime, const char* layout, u32 flags, Press press, const char* picture = nullptr) {
  // The panel keeps a reference to the runtime, which must therefore outlive it.
  return ui::frontend_dialogs::open_panel(
      screen_context(runtime), layout, flags, [&runtime, press](const std::string& button) { press(runtime, button); },
      picture);
}

// The picture bears the panel's title. Without it the panel has the usual face.
Dialog* open_pictured(Runtime& runtime, const std::string& name, const char* picture, Press press) {
  const std::string layout = name + ".GUI";
  try {
    return open(runtime, layout.c_str(), over_battlefield, press, picture);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s backdrop unavailable: %s\n", name.c_str(), error.what());
    // Tried again without the picture. A failure of this second attempt is not caught here and
    // reaches the caller.
    return open(runtime, layout.c_str(), over_battlefield, press);
  }
}

void leave(Runtime& runtime, Leaving where) {
  close_match_menu_panels(runtime);
  if (where == Leaving::to_system) {
    // Only asks the program to quit; the match is not left here.
    runtime.state.quit_requested = true;
    return;
  }
  leave_match(runtime);
  load(runtime, Screen::main_menu);
}

template <Leaving where>
void press_question_button(Runtime& runtime, const std::string& button) {
  // Other buttons are dismissed before the sound, so they have no effect at all.
  if (button != "CHOICE1" && button != "CHOICE2") return;
  dialog_play_sound("Exit");
  button == "CHOICE1" ? leave(runtime, where) : dialog_pop();
}

// The window's own button may ask while no menu is open, and then leaves none behind.
void press_close_button(Runtime& runtime, const std::string& button) {
  if (button != "CHOICE1" && button != "CHOICE2") return;
  dialog_play_sound("Exit");
  if (button == "CHOICE1") return leave(runtime, Leaving::to_system);
  MatchMenus& menus = runtime.menus.make();
  // Cleared when the player stays, or the next close request would be taken for one already being
  // asked.
  menus.asks_to_close = false;
  // With a menu below, popping the question returns to it. Without one the match was running, so
  // it goes on.
  menus.shown_before_close ? dialog_pop() : resume_match_pause(runtime);
}

template <Leaving where>
bool ask_to_leave(Runtime& runtime, void (*press)(Runtime&, const std::string&) = press_question_button<where>) {
  Dialog* question = open(runtime, "YESORNO.GUI", flag::beside_column, press);
  if (!question) return false;
  set_dialog_text(*question, "CHOICE1", "Yes");
  set_dialog_text(*question, "CHOICE2", "No");
  const std::string label = return_label(runtime);
  // A label that is too long is not shortened; the question says "main menu" instead.
  const bool named = !label.empty() && label.size() <= longest_return_label;
  set_dialog_text(*question, "TITLE",
                  where == Leaving::to_system
                      ? exit_question(runtime)
                      : "Surrender this battle and return to " + (named ? label : std::string{"main menu"}) + "?");
  return true;
}

void start_again(Runtime& runtime) {
  // Mission and unit limit are read while the match still stands, since it is left before either
  // is used.
  const bool mission = on_mission(runtime);
  const u16 unit_limit = restart_unit_limit(runtime);
  close_match_menu_panels(runtime);
  leave_match(runtime);
  try {
    if (mission) {
      start_campaign_mission(runtime);
    } else {
      start_skirmish(runtime, unit_limit);
      enter_match_view(runtime);
    }
  } catch (const std::exception& error) {
    const std::string text = std::string{"Restart failed: "} + error.what();
    std::fprintf(stderr, "zaqmire: %s\n", text.c_str());
    // A start that failed halfway may leave a match behind. It is torn down, so that the test
    // below finds none and goes to the main menu.
    if (runtime.match) teardown_match(runtime);
    show_frontend_message(runtime, text, 320);
  }
  if (!runtime.match) load(runtime, Screen::main_menu);
}

void press_restart_button(Runtime& runtime, const std::string& button) {
  dialog_play_sound("Options");
  if (button == "CANCEL") return dialog_pop();
  if (button != "RESTART") return;
  const Dialog& dialog = *ui::frontend_dialogs::dialog_top();
  const i32 difficulty = dialog_find(dialog, "Difficulty");
  if (difficulty >= 0) {
    // Must come before the restart, which closes the panels and with them the one that holds the
    // choice. The new match then starts with this difficulty in the preferences.
    frontend_session(runtime).preferences.difficulty = dialog.stages[static_cast<std::size_t>(difficulty)];
  }
  start_again(runtime);
}

void open_restart_dialog(Runtime& runtime) {
  Dialog* dialog = open_pictured(runtime, "RESTART", "bitmaps/drestart.pcx", press_restart_button);
  if (!dialog) return;
  const std::string name = on_mission(runtime) ? bound_mission_title(runtime) : selected_map(runtime).name;
  const i32 field = dialog_find(*dialog, "MISSIONNAME"), difficulty = dialog_find(*dialog, "Difficulty");
  if (field >= 0) {
    const i32 width = dialog->resources.layout[static_cast<std::size_t>(field)].common.width;
    // The name is wrapped to the width of the first field. Its first two lines go to the two
    // fields, and any further ones are not shown.
    const auto lines = ui::frontend_dialogs::dialog_wrap(*dialog, name, width);
    if (!lines.empty()) set_dialog_text(*dialog, "MISSIONNAME", lines[0]);
    if (lines.size() > 1) set_dialog_text(*dialog, "MISSIONNAME1", lines[1]);
  }
  if (difficulty >= 0) {
    // Sets the button to the present difficulty, so that a restart without touching it changes
    // nothing.
    dialog->stages[static_cast<std::size_t>(difficulty)] =
        static_cast<u8>(frontend_session(runtime).preferences.difficulty);
  }
}

void press_exit_button(Runtime& runtime, const std::string& button) {
  dialog_play_sound("Options");
  if (button == "CANCEL") return dialog_pop();
  // The question lies on top of this menu, so answering No comes back here.
  if (button == "MAINMENU") ask_to_leave<Leaving::to_menu>(runtime);
  if (button == "EXITGAME") ask_to_leave<Leaving::to_system>(runtime);
  // In a network match the button does nothing but sound.
  if (button == "RESTART" && !network(runtime)) open_restart_dialog(runtime);
}

// Players of a room go back to it.
void open_exit_menu(Runtime& runtime) {
  Dialog* menu = open(runtime, "EXITMENU.GUI", over_battlefield, press_exit_button);
  // Outside a network match the label is left empty, and the menu keeps the buttons of its layout.
  const std::string label = network(runtime) ? return_label(runtime) : "";
  if (!menu || label.empty()) return;
  const i32 exit = dialog_find(*menu, "EXITGAME");
  if (exit >= 0) menu->resources.layout[static_cast<std::size_t>(exit)].common.active = 0;
  // A label that is too long leaves the layout's caption, but the exit to the system is off all
  // the same.
  if (label.size() <= longest_return_label) set_dialog_text(*menu, "MAINMENU", label);
}

void press_settings_button(Runtime&, const std::string& button) {
  if (button != "OK") return;
  dialog_play_sound("Options");
  dialog_pop();
}

// As the match is played, which may have begun with other settings than the player has now.
ui::frontend::GameSettingsView played_settings(Runtime& runtime) {
  namespace rule = sim::match_runtime;
  namespace setup_flag = sim::scenario::setup_flag;
  const World& world = runtime.match->world;
  const FrontendSession& session = frontend_session(runtime);
  // Most values come from the running world. Start locations and the map's name come from the
  // session and the selected map.
  ui::frontend::GameSettingsView view{
      .network = network(runtime),
      .commander_death = world.commander_rule,
      .start_locations = session.preferences.skirmish_location,
      .unmapped = (world.sight_rules & rule::map_starts_unmapped) != 0,
      .line_of_sight = (world.sight_rules & rule::needs_line_of_sight) != 0,
      .true_line_of_sight = (world.sight_rules & rule::altitude_sight) != 0,
      .difficulty = world.ai_difficulty,
      .map_name = selected_map(runtime).name,
      .max_units = world.units_per_player,
  };
  if (!view.network) {
    // A local player without a seat in the list leaves metal and energy at the view's defaults.
    if (world.local_player < session.skirmish.slots.size()) {
      const auto& seat = session.skirmish.slots[world.local_player];
      view.metal = seat.metal;
      view.energy = seat.energy;
    }
    return view;
  }
  // The player's own preference has no say in a network match. It is cleared here, so that it does
  // not show when no host is found.
  view.start_locations = 0;
  for (const Player& player : world.players) {
    const PlayerSetupInfo* setup = sim::scenario::setup_of(world, player);
    // Only the host's setup counts, and the search ends at the first one.
    if (!setup || !(setup->flags & setup_flag::host)) continue;
    view.start_locations = (setup->options & setup_flag::fixed_locations) != 0;
    view.cheats_allowed = (setup->options & setup_flag::cheats) != 0;
    view.watching_allowed = (setup->options & setup_flag::defeated_watch) != 0;
    // The setup holds hundreds: 10 stands for 1000.
    view.metal = setup->metal * 100;
    view.energy = setup->energy * 100;
    break;
  }
  return view;
}

void open_game_settings(Runtime& runtime) {
  Dialog* dialog = open_pictured(runtime, "GAMEOPTIONS", "bitmaps/gamesettings.pcx", press_settings_button);
  if (!dialog) return;
  constexpr u32 left_text = 1;
  for (const auto& line : ui::frontend::ingame_build_game_settings(played_settings(runtime))) {
    dialog_add_label(*dialog, ui::frontend_dialogs::dialog_translate(line.text), line.x, line.y, line.width, left_text);
  }
}

void press_menu_button(Runtime& runtime, const std::string& button) {
  dialog_play_sound("Options");
  // Ends the pause; the other buttons open something further.
  if (button == "OK") return resume_match_pause(runtime);
  if (button == "PREFS") {
    open_engine_settings_in_match(runtime, ui::engine_settings::DialogKind::engine);
  } else if (button == "EXIT") {
    open_exit_menu(runtime);
  } else if (button == "HELP") {
    open_help(runtime);
  } else if (button == "MISSION") {
    // One button with two uses, matching the caption that it gets when the menu is opened.
    on_mission(runtime) ? show_in_game_briefing(runtime) : open_game_settings(runtime);
  } else if (button == "LOADGAME") {
    open_load_dialog(runtime);
  } else if (button == "SAVEGAME") {
    open_save_dialog(runtime);
  }
}

}  // namespace

std::string return_label(Runtime& runtime) {
  const char* label = call_hook_or_raise(runtime.extension, &Extension::return_label);
  // A null answer from the hook becomes an empty label, which callers read as no place to return
  // to.
  return label ? label : "";
}

void open_match_menu_panel(Runtime& runtime) {
  Dialog* menu = open(runtime, "ARMOPT.GUI", 0, press_menu_button);
  if (!menu) {
    runtime.state.status_text = "Pause menu unavailable";
    return;
  }
  menu->escape_too = static_cast<i32>(SDLK_F2);
  for (const char* saves : {"SAVEGAME", "LOADGAME"}) {
    // Either reason is enough: a network match, or saved games not being offered.
    if (network(runtime) || !offers_saved_games(runtime)) ui::frontend_dialogs::grey_dialog_button(*menu, saves);
  }
  if (on_mission(runtime)) {
    // A mission without a briefing has nothing to show behind this button.
    if (!has_presentation_briefing(runtime)) ui::frontend_dialogs::grey_dialog_button(*menu, "MISSION");
  } else {
    set_dialog_text(*menu, "MISSION", "Settings");
  }
}

void close_match_menu_panels(Runtime& runtime) {
  ui::frontend_dialogs::reset_dialogs();
  // Forgets the menu and any close question along with the panels, so that the next request starts
  // afresh.
  runtime.menus.make() = {};
}

// True means that the question is open and the window must stay for now; false leaves the closing
// to the caller. A second request while the question is open gets true again without stacking
// another.
bool request_match_close(Runtime& runtime) {
  if (!runtime.match || outcome_title_shown(runtime)) return false;
  // The briefing's default is pressed first, and the screen is tested again afterwards because
  // that may have changed it.
  if (runtime.state.screen == Screen::briefing) press_briefing_default(runtime, true);
  if (runtime.state.screen != Screen::match) return false;
  MatchMenus& menus = runtime.menus.make();
  if (menus.asks_to_close) return true;
  // Read before the record is overwritten below; the answer No needs it to choose between the menu
  // and the running match.
  const bool shown = menus.shown;
  if (!ask_to_leave<Leaving::to_system>(runtime, press_close_button)) {
    std::fprintf(stderr, "YESORNO.GUI unavailable; closing without confirmation\n");
    return false;
  }
  // Done only once the question is open, so a request that fails leaves the player's command as it
  // was.
  reset_match_command(runtime);
  menus = {.shown = true, .asks_to_close = true, .shown_before_close = shown};
  return true;
}

}  // namespace zq::app
