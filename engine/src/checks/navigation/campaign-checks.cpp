/*
 * Proves that a campaign mission greys the units it does not list, that the save dialog writes a
 * game that can be found again, and that the end screen of a won mission leads to the next
 * briefing. The checks drive the program with synthetic clicks, keys and gadget commands, then
 * compare its state with what should follow; a mismatch throws through `walk.require`. They expect
 * the caller to have opened the right screen and come back to it, so that they can run one after
 * another.
 */
#include "checks/navigation/campaign-checks.h"

#include <SDL3/SDL.h>

#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/saves/offered-games.h"
#include "app/screens/saves/save-dialogs.h"
#include "base/ascii.h"
#include "base/scoped-value.h"
#include "checks/frames/presented-frames.h"
#include "checks/front-end/screen-driver.h"
#include "checks/hud/finished-structure.h"
#include "checks/match-units.h"
#include "checks/navigation/navigation-walk.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/hud/orders/build-buttons.h"

namespace zq::app {
namespace {

// Puts a finished ARMCOM next to the first local unit and answers its index; for the type and for
// the unit found, 0 means none. Coordinates carry their fraction in the low 16 bits, which
// `whole_part` masks off, and `beside` is 64 whole steps. A z of 0x00128000 (18.5) becomes
// 0x00120000 and then 0x00520000, which is 82.
u16 place_commander(const NavigationWalk& walk) {
  constexpr i32 whole_part = ~0xFFFF, beside = 64 << 16;
  Runtime& runtime = walk.runtime;
  const u16 type = type_named(runtime, "ARMCOM");
  walk.require(type != 0, "the campaign's use-only list has no ARMCOM");
  const u16 own = first_local_unit(runtime);
  walk.require(own != 0, "the campaign mission has no local unit");
  const Unit& unit = runtime.match->world.units[own];
  const auto* placed = spawn_finished_unit(runtime, type, unit.x & whole_part, (unit.z & whole_part) + beside);
  walk.require(placed, "the build page check could not place an ARMCOM");
  return placed->index;
}

// Judges the build page that is open now, so the caller has to show it first. Gadgets that are not
// buttons, or do not carry the `builds_unit` attribute, are passed over, as is the first entry of
// the list.
void judge_build_buttons(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  const auto& gadgets = hud_gadgets(runtime);
  u32 buttons = 0, greyed = 0;
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadgets[i].fields);
    if (!button || !(gadgets[i].common.commonattribs & ui::hud::builds_unit)) continue;
    const std::string& name = gadgets[i].common.name;
    const bool listed = type_named(runtime, name) != 0;
    // The two must be opposites: a listed unit that is grey fails, and so does an unlisted one
    // that is not.
    walk.require(hud_page(runtime).states[i].grayedout != listed,
                 "build button " + name + " does not follow the use-only list");
    ++buttons;
    if (listed) continue;
    // Grey in the state is not enough: the command has to be refused and a greyed picture frame
    // has to exist as well.
    walk.require(!gadget_command_available(runtime, i) && greyed_picture_frame(hud_page(runtime), i),
                 "greyed build button " + name + " is not drawn disabled");
    ++greyed;
  }
  // A page on which all units are listed would pass the loop without once testing a refusal, so at
  // least one grey button is demanded.
  walk.require(greyed > 0, "the use-only list greyed no build button");
  walk.keep_picture("native-campaign-build.ppm");
  std::printf("campaign build page check: %u of %u unit buttons greyed\n", greyed, buttons);
}

// The save button is in the pause menu during a match and on the end panel otherwise. If the
// panel's button is absent or inactive nothing is pressed, and `check_save_dialog` then fails
// because no dialog opened.
void press_save_button(Runtime& runtime) {
  if (runtime.state.screen == Screen::match) {
    show_match_pause_menu(runtime);
    return activate_pause_gadget(runtime, "SAVEGAME");
  }
  if (const auto* button = widget(runtime, "SaveGame"); button && button->common.active)
    click_end_panel(runtime, "SaveGame");
}

void press_dialog_key(Runtime& runtime, SDL_Keycode key) {
  SDL_Event event = check_key_event(runtime, key);
  dispatch_screen_input(runtime, event);
}

// Empties the field with 32 backspaces, as it may already hold a name, and then sends the new name
// as one text event. The event only borrows the characters of `name`, which outlive the dispatch.
// The answer tells whether the text was taken.
bool type_name(Runtime& runtime, const std::string& name) {
  constexpr i32 letters_to_clear = 32;
  for (i32 i = 0; i < letters_to_clear; ++i) press_dialog_key(runtime, SDLK_BACKSPACE);
  SDL_Event event{};
  event.type = SDL_EVENT_TEXT_INPUT;
  event.text.text = name.c_str();
  return dispatch_screen_input(runtime, event);
}

}  // namespace

void check_campaign_build_page(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  const u16 commander = place_commander(walk);
  {
    // The commander is the primary unit just for this block. It ends before the HUD is applied
    // again below, so that call finds the earlier primary unit and a commander whose selected bit
    // is cleared.
    const base::ScopedValue shown{pointer_state(runtime).primary_unit, commander};
    u32& state = runtime.match->world.units[commander].state_flags;
    state |= unit_state::selected;
    show_match_build_page(runtime, 1);
    judge_build_buttons(walk);
    state &= ~unit_state::selected;
  }
  apply_match_hud_for_selection(runtime);
}

// Opens the dialog from whichever screen is current, types the name, confirms with Return and then
// looks the game up among the saved ones. The lookup shows that the file can be read back, not
// merely that the dialog closed.
ui::frontend::SavedGame check_save_dialog(const NavigationWalk& walk, const std::string& name) {
  Runtime& runtime = walk.runtime;
  const Screen below = runtime.state.screen;
  press_save_button(runtime);
  walk.require(save_dialog_open(runtime), "SAVEGAME did not open the save dialog: " + runtime.state.status_text);
  // The packages get their tick and the dialog its first drawing before any typing, since the name
  // field has to be filled before it can be cleared.
  tick_screen_packages(runtime);
  walk.draw();  // a dialog fills itself when it first shows
  walk.require(type_name(runtime, name), "the save dialog took no typed name");
  walk.keep_picture("native-save-" + name + ".ppm");
  press_dialog_key(runtime, SDLK_RETURN);
  if (ui::frontend_dialogs::dialog_kind() == ui::frontend_dialogs::DialogKind::question) {
    ui::frontend_dialogs::dialog_click(screen_context(runtime), "CHOICE1");  // yes, replace that of an earlier run
  }
  walk.require(walk.on(below) && !save_dialog_open(runtime),
               "the save did not return to the screen it was opened over: " + runtime.state.status_text);

  for (const ui::frontend::SavedGame& game : find_saved_games(runtime)) {  // the newest first
    // The stem leaves the extension out, so `name` is compared with the bare file name.
    if (!base::same_letters(game.file.path.stem().string(), name)) continue;
    std::printf("save dialog check: %s mission %s%s\n", game.file.path.filename().c_str(), game.mission.c_str(),
                game.between_missions ? " between missions" : "");
    return game;
  }
  // Reached only when no saved game bears the name, which also covers an empty list.
  throw std::runtime_error("the save dialog wrote no readable " + name);
}

// Needs a finished, won mission on the end screen. With mission 0 played, `results[0]` must be 'W'
// and mission 1 must be preselected; Start must then open the briefing of mission 1, and PrevMenu
// must come back with the choice unchanged.
void check_campaign_advance(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  const EndgameState& end = runtime.endgame.make();
  const CampaignState& campaign = campaign_state(runtime);
  walk.require(end.match.has_value(), "ENDMSN kept no finished game");
  const auto played = static_cast<std::size_t>(end.match->mission);
  const auto& results = frontend_session(runtime).state.mission_results;
  // The range is tested first, so a result list too short for the mission fails with the complaint
  // and is not read past its end.
  walk.require(played < results.size() && results[played] == 'W', "ENDMSN did not record the won mission");
  const std::size_t next = played + 1;
  walk.require(campaign.selected_mission == next, "ENDMSN did not preselect the next mission");

  exercise_click(runtime, "Start");
  walk.require(
      walk.on(Screen::briefing) && static_cast<std::size_t>(campaign_mission_index(&campaign.campaign)) == next,
      "ENDMSN Start did not open the next mission's briefing");
  walk.keep_picture("native-campaign-next-briefing.ppm");
  // Taken while the next briefing is open, because the line that prints it comes after the way
  // back.
  const std::string title = bound_mission_title(runtime);
  exercise_click(runtime, "PrevMenu");
  // The finished game has to survive the visit to the briefing, as the end screen still shows it
  // and can still be saved from. The complaint names all three values, so that a failure tells
  // which one was wrong.
  walk.require(
      walk.on(Screen::campaign_end) && end.match && campaign.selected_mission == next,
      joined("the next mission's briefing did not return to ENDMSN (screen ", static_cast<i32>(runtime.state.screen),
             ", kept game ", end.match ? "yes" : "no", ", selected mission ", campaign.selected_mission, ")"));
  std::printf("campaign advance check: ENDMSN Start -> %s briefing -> ENDMSN\n", title.c_str());
}

}  // namespace zq::app
