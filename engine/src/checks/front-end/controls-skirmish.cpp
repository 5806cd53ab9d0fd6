// The check of the front end's controls on the skirmish screen: its map, its rules, and the rows of the players.
#include <SDL3/SDL.h>

#include <functional>

#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-match.h"
#include "checks/front-end/controls-check.h"
#include "checks/front-end/screen-driver.h"
#include "checks/reports.h"
#include "checks/skirmish-view.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/match-runtime/match.h"
#include "ui/frontend-state/skirmish-slots.h"

namespace zq::app {
namespace {

using front::game_entry::SkirmishSettings;
using front::game_entry::SkirmishSlot;
using front::initialization::Preferences;

// Both ends count as valid: expect_amounts passes 200 and 10,000 and fails 199 or 10,001.
// change_rows also uses the upper one to decide which mouse button can still move an amount.
constexpr i32 least_amount = 200, most_amount = 10'000;

// Ties the word in a gadget's name to the slot's field, so that one loop can handle both amounts.
// The same word builds "Metal0" for the screen and "Player0Metal" for the stored preferences.
const struct {
  const char* word;
  i32 SkirmishSlot::*value;
} amounts[] = {{"Metal", &SkirmishSlot::metal}, {"Energy", &SkirmishSlot::energy}};

// Each button, and what it has to say for what is stored.
const struct {
  // Names the gadget to click and read, and starts the messages about it.
  std::string name;
  const char* (*caption)(const Preferences& stored);
} setting_buttons[] = {
    {"Difficulty",
     [](const Preferences& p) {
       // A difficulty outside 0 to 2 gives an empty wanted text, so a button that still shows a
       // word then fails the comparison.
       return p.difficulty == 0 ? "Easy" : p.difficulty == 1 ? "Medium" : p.difficulty == 2 ? "Hard" : "";
     }},
    {"Mapping", [](const Preferences& p) { return p.skirmish_rules.mapping ? "Unmapped" : "Mapped"; }},
    {"CommanderDeath",
     [](const Preferences& p) { return p.skirmish_rules.commander_death ? "Game ends" : "Continues"; }},
    {"StartLocation", [](const Preferences& p) { return p.skirmish_location ? "Fixed" : "Random"; }},
    {"LineOfSight",
     [](const Preferences& p) {
       // The switch outranks the type: with line_of_sight off the answer is "Permanent" even if
       // los_type is 1. With it on, 1 gives "True" and other values give "Circular".
       return !p.skirmish_rules.line_of_sight ? "Permanent" : p.skirmish_rules.los_type == 1 ? "True" : "Circular";
     }},
};

// Puts all the settings behind the buttons into one string, so that change_settings can tell by a
// plain comparison whether a click changed anything. It shows that something changed, not that the
// right setting did; the caption check covers that. Both difficulties are in it because a click
// has to keep them equal.
std::string settings_text(const Preferences& p) {
  const auto& rules = p.skirmish_rules;
  return joined(p.difficulty, '/', p.skirmish_difficulty, ' ', rules.mapping, ' ', rules.commander_death, ' ',
                p.skirmish_location, ' ', rules.line_of_sight, '/', rules.los_type);
}

// Compares the rows on the screen with the settings passed in, which need not be the live ones:
// rows_after_saved_game passes a copy made earlier. Rows up to slot_count are read whether or not
// their slot is enabled.
void expect_amounts(ScreenDriver& driver, const SkirmishSettings& settings, const char* when) {
  for (u32 row = 0; row < settings.slot_count; ++row) {
    for (const auto& amount : amounts) {
      const std::string name = joined(amount.word, row), shown = driver.text(name);
      const i32 value = settings.slots[row].*amount.value;
      // The text has to be the bare number, so "1000" passes for 1000 and "1,000" does not. An
      // amount out of range fails even when it is shown faithfully.
      driver.expect(shown == std::to_string(value) && value >= least_amount && value <= most_amount,
                    joined(name, " shows '", shown, "' ", when, " for ", value));
    }
  }
}

// The verb and the time bring their own leading space, because the message is joined without any;
// an empty time therefore leaves no stray gap.
void expect_captions(ScreenDriver& driver, const char* verb, const char* when) {
  for (const auto& button : setting_buttons) {
    const std::string shown = driver.caption(button.name),
                      wanted = button.caption(frontend_session(driver.runtime).preferences);
    driver.expect(shown == wanted,
                  joined(button.name, verb, " '", shown, "'", when, " for a setting that reads '", wanted, "'"));
  }
}

// Reads one map's summary in the game's language, in German and in the game's language again.
// Besides checking the text, it leaves the given row previewed, which choose_another_map relies on
// when it clicks LOAD.
void translate_summary(ScreenDriver& driver, i64 row) {
  Runtime& runtime = driver.runtime;
  const auto summary = [&] {
    // The row is previewed anew for each reading, so that the text read belongs to the
    // translations loaded just before and not to an earlier preview.
    preview_map_index(runtime, row);
    return driver.text("SIZE");
  };
  const std::string own = summary();
  load_translations(*runtime.language.get(), runtime.assets, "German");
  const std::string german = summary();
  // Has to follow the German reading before anything else is checked, since the captions compared
  // later are not German ones.
  load_translations(*runtime.language.get(), runtime.assets, game_language(runtime.language.get()));
  const std::string again = summary();
  driver.tell(joined("the map summary reads '", own, "', in German '", german, "'"));
  // Only the label is looked for, with its two leading spaces and the colon, so the numbers and
  // the rest of the summary may vary with the map.
  driver.expect(german.find("  Spieler: ") != german.npos,
                joined("the map summary reads '", german, "' in German, without \"Spieler\""));
  driver.expect(again == own, joined("the map summary did not return to '", own, "' in the game's own language"));
}

// Moves to a different map through the selection screen and follows the choice into the settings,
// the MapName text and its pixels. The session is held by reference and shows the new name after
// LOAD; the old name is a copy and stays.
void choose_another_map(ScreenDriver& driver) {
  const FrontendSession& session = frontend_session(driver.runtime);
  // Taken before the selection screen opens, so that both compared frames show SKIRMISH.GUI.
  const Surface before = driver.parked_frame();
  const std::string old = session.skirmish.map_name;
  driver.click("SelectMap");
  driver.require(driver.runtime.state.screen == Screen::map_selection && !session.modal_maps.empty(),
                 "Select Map did not open SELMAP.GUI with maps");
  // With a single map the step to the next row would land on the same row, and no change could be
  // seen.
  driver.require(session.modal_maps.size() > 1, "SELMAP.GUI lists a single map");
  // Takes the row after the selected one and wraps at the end: of five maps, row 2 leads to 3 and
  // row 4 to 0. A negative row, with nothing selected, counts as 0 and leads to 1.
  const std::size_t row = static_cast<std::size_t>(std::max<i32>(session.modal_row, 0) + 1) % session.modal_maps.size();
  const std::string wanted = session.modal_maps[row];
  // No row of the list is clicked here. The preview inside this call is what points the screen at
  // the wanted map, so LOAD has to come after it.
  translate_summary(driver, static_cast<i64>(row));
  driver.click("LOAD");
  driver.require_screen(Screen::skirmish, "Load did not return to SKIRMISH.GUI");
  const u64 repainted = driver.changed("MapName", before, driver.parked_frame());
  const std::string shown = driver.text("MapName");
  driver.tell(joined("map '", old, "' -> '", session.skirmish.map_name, "', MapName shows '", shown, "', ", repainted,
                     " pixels repainted"));
  driver.expect(session.skirmish.map_name == wanted, "Load did not choose " + wanted);
  driver.expect(shown == wanted, joined("MapName shows '", shown, "' for the map ", wanted));
  driver.expect(repainted, "MapName was not repainted");
  expect_captions(driver, " shows", " after the map");
  driver.checkpoint("skirmish-map");
}

// Clicks each button once and compares setting, caption, help and pixels before and after. The
// preferences are a live reference, so the state before a click has to be kept as text. The
// changes are not undone between buttons.
void change_settings(ScreenDriver& driver) {
  const Preferences& stored = frontend_session(driver.runtime).preferences;
  for (const auto& [name, caption] : setting_buttons) {
    const Surface before = driver.parked_frame();
    const std::string old = settings_text(stored), old_help = driver.gadget(name).common.help;
    driver.click(name);
    // Read straight after the click, while the pointer is still on the button, because HELPTEXT
    // depends on what the pointer is over. The parked frame has to wait until this is done.
    const std::string help = driver.gadget(name).common.help, line = driver.text("HELPTEXT");
    if (name == "Mapping") driver.checkpoint("skirmish-help");
    const u64 repainted = driver.changed(name, before, driver.parked_frame());
    const std::string shown = driver.caption(name);
    driver.tell(joined(name, " settings ", old, " -> ", settings_text(stored), ", shows '", shown, "', help '", line,
                       "', ", repainted, " pixels repainted"));
    driver.expect(settings_text(stored) != old, name + " did not change its setting");
    driver.expect(shown == caption(stored),
                  joined(name, " shows '", shown, "' for a setting that reads '", caption(stored), "'"));
    driver.expect(repainted, name + " was not repainted after a click");
    // Tested after every button, so a click on one of the rules may not separate the two
    // difficulties either.
    driver.expect(stored.difficulty == stored.skirmish_difficulty, "Difficulty did not store the skirmish difficulty");
    // The help checks below ask for a new help text after a click, which is not asked of
    // Difficulty.
    if (name == "Difficulty") {
      driver.checkpoint("skirmish-difficulty");
      continue;
    }
    driver.expect(help != old_help, name + " kept its help after a click");
    driver.expect(line == help, joined("HELPTEXT shows '", line, "' over ", name, " instead of its help '", help, "'"));
  }
  driver.checkpoint("skirmish-rules");
  // Comes after the checkpoint, so that the picture shows the settings just as one click on each
  // button left them.
  for (const auto& button : setting_buttons) controls_check::cycle_stages(driver, button.name);
}

// One control of a row, with the value it changes and a test of what it displays, so that
// click_row can treat texts and picture frames alike.
struct RowControl {
  std::string name;
  const char* thing;
  // Refers to the field in the live settings, which is how click_row sees the new value after a
  // click. The field has to be an i32 itself: another type would be converted into a temporary,
  // and the change would never show.
  const i32& value;
  std::function<bool()> shows_value;
};

// Clicks once for each mouse button in the list, in order. Each click is measured against the
// value just before it, not against the first one, so a left and a right click may end where they
// began and still pass.
void click_row(ScreenDriver& driver, const RowControl& control, std::initializer_list<u8> mouse_buttons) {
  for (const u8 mouse_button : mouse_buttons) {
    const Surface before = driver.parked_frame();
    const i32 old = control.value;
    driver.click(control.name, mouse_button);
    const u64 repainted = driver.changed(control.name, before, driver.parked_frame());
    driver.tell(joined(control.name, ' ', control.thing, ' ', old, " -> ", control.value, ", ", repainted,
                       " pixels repainted"));
    driver.expect(control.value != old, joined(control.name, " did not change ", control.thing));
    driver.expect(control.shows_value(), joined(control.name, " does not show ", control.thing));
    driver.expect(repainted, control.name + " was not repainted after a click");
  }
}

void change_rows(ScreenDriver& driver) {
  constexpr u8 left = SDL_BUTTON_LEFT, right = SDL_BUTTON_RIGHT;
  const SkirmishSettings& settings = frontend_session(driver.runtime).skirmish;
  const SkirmishSlot &first = settings.slots[0], &second = settings.slots[1];
  // Any controller other than none and human has to read "Computer".
  const auto names_controller = [&] {
    return driver.text("Player1") == (second.controller == controller::none    ? "Open"
                                      : second.controller == controller::human ? "Player"
                                                                               : "Computer");
  };
  // Each group has two frames, the even one for several members and the odd one for a single
  // member. Group 2 shows frame 4 with three members and 5 with one. Without members the frame is
  // 10, just past the pairs of groups 0 to 4.
  const auto shows_allies = [&] {
    const u32 members = front::skirmish_ui::alliance_members(settings, first.ally_group);
    return driver.shown_frame("Allies0") == (members ? 2 * first.ally_group + (members == 1) : 10);
  };
  click_row(driver, {"Player1", "its controller", second.controller, names_controller}, {left, left});
  click_row(driver, {"Side0", "its side", first.side, [&] { return driver.shown_frame("Side0") == first.side; }},
            {left, left});
  // Left goes to the next colour and right to the previous one, so both directions are tried. Each
  // has to change the colour; coming back to the first is not tested.
  click_row(driver, {"Color0", "its colour", first.color, [&] { return driver.shown_frame("Color0") == first.color; }},
            {left, right});
  click_row(driver, {"Allies0", "its allegiance", first.ally_group, shows_allies}, {left});
  driver.checkpoint("skirmish-rows");
  for (const auto& amount : amounts) {
    const std::string name = joined(amount.word, 0);
    // Only value is a reference and follows the clicks; start is a copy and keeps the amount from
    // before them.
    const i32 &value = first.*amount.value, start = value;
    // An amount already at 10,000 cannot rise, and a left click would fail as no change. It is
    // therefore lowered first and then raised; any smaller amount goes up first and then down.
    // Both orders should end at the start.
    const bool room = start < most_amount;
    click_row(driver, {name, "its amount", value, [&] { return driver.text(name) == std::to_string(value); }},
              {room ? left : right, room ? right : left});
    driver.expect(value == start, joined(name, " did not come back to ", start));
  }
}

// The controls with an empty help come straight after ones with a text. Player0 after Allies0 and
// Side0 after Metal0 thus show that the line is cleared and does not keep the last help. Keep that
// order when adding rows.
void read_row_help(ScreenDriver& driver) {
  const struct {
    std::string name, help;
  } rows[] = {{"Allies0", "Click to select an allegiance symbol."},
              {"Player0", ""},
              {"Metal0", "Left click to increase metal. Right click to decrease metal."},
              {"Side0", ""},
              {"Energy0", "Left click to increase energy. Right click to decrease energy."},
              {"Color0",
               "Left click for the next color. Right click for the previous color. An occupied color swaps the two "
               "players' colors."}};
  driver.park();
  for (const auto& [name, help] : rows) {
    driver.hover(name);
    const std::string line = driver.text("HELPTEXT");
    driver.tell(joined("over ", name, " HELPTEXT '", line, "'"));
    driver.expect(line == help, joined("HELPTEXT shows '", line, "' over ", name, " instead of '", help, "'"));
    if (name == "Allies0") driver.checkpoint("skirmish-row-help");
  }
}

// Saves the running match, loads it back and leaves for the main menu, so a match has to be
// running on entry. A load that reports success but leaves no match counts as a failure too.
void save_and_load(ScreenDriver& driver) {
  const std::filesystem::path file = "frontend-controls.sav";
  Runtime& runtime = driver.runtime;
  if (!save_command_line_game(runtime, file)) driver.fail("could not save the match: " + runtime.state.status_text);
  if (!load_saved_game(runtime, file) || !runtime.match)
    driver.fail("could not load the saved match: " + runtime.state.status_text);
  // Written while the loaded match is still there, so that amounts disturbed by the load would
  // reach the stored preferences, where expect_stored_amounts looks.
  frontend_hosts(runtime).save_preferences();
  leave_for_main_menu(runtime);
}

// Reads the stored numbers themselves, since the screen could be right while the store is wrong.
// The keys put the row in the middle, as in "Player1Energy", unlike the gadget's "Energy1".
void expect_stored_amounts(ScreenDriver& driver, const SkirmishSettings& settings) {
  for (u32 row = 0; row < settings.slot_count; ++row) {
    for (const auto& amount : amounts) {
      const std::string key = joined("Player", row, amount.word);
      const i32 value = settings.slots[row].*amount.value;
      driver.expect(read_preference_number(driver.runtime, front::initialization::skirmish_section, key) ==
                        static_cast<u32>(value),
                    joined(key, " is not stored as ", value, " after a saved game"));
    }
  }
}

// Row and player share an index, and at most the first ten rows are compared. It needs a match
// that has only just started, before income or spending moves the amounts.
void expect_starting_amounts(ScreenDriver& driver, const SkirmishSettings& settings) {
  for (u32 row = 0; row < std::min(settings.slot_count, 10u); ++row) {
    const SkirmishSlot& slot = settings.slots[row];
    const auto& player = driver.runtime.match->world.players[row];
    // A slot that is not enabled makes no promise about what its player starts with.
    if (!slot.enabled()) continue;
    // Exact comparison works here because an f32 holds whole numbers of this size without
    // rounding. The truncation is for the message only, so 999.5 would fail and be reported as
    // 999.
    driver.expect(player.metal == static_cast<f32>(slot.metal) && player.energy == static_cast<f32>(slot.energy),
                  joined("player ", row, " starts with ", trunc_i32(player.metal), " metal and ",
                         trunc_i32(player.energy), " energy, not ", slot.metal, " and ", slot.energy));
  }
}

}  // namespace

// Needs SKIRMISH.GUI open on entry and leaves NEWGAME.GUI open. The opening amounts and captions
// are checked first, because the later steps change maps, rules and rows for good.
void controls_check::skirmish_set_up(ScreenDriver& driver) {
  driver.checkpoint("skirmish-start");
  expect_amounts(driver, frontend_session(driver.runtime).skirmish, "on opening");
  expect_captions(driver, " opens showing", "");
  choose_another_map(driver);
  change_settings(driver);
  change_rows(driver);
  read_row_help(driver);
  driver.click("PrevMenu");
  driver.require_screen(Screen::single_player, "Previous Menu did not return to SINGLE.GUI");
  driver.click("NewCamp");
  driver.require_screen(Screen::new_campaign, "New Campaign did not open NEWGAME.GUI");
}

// Shows that saving and loading a match leaves the skirmish rows alone: on the screen, in the
// stored preferences and in the next match. It ends inside that new match.
void controls_check::rows_after_saved_game(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  // Only now is a reference to the live settings. The copy has to be made before save_and_load, or
  // there would be nothing untouched to compare with.
  const SkirmishSettings &now = frontend_session(runtime).skirmish, before = now;
  save_and_load(driver);
  exercise_click(runtime, "SINGLE");
  driver.require_screen(Screen::single_player, "did not reach SINGLE.GUI after a saved game");
  driver.click("Skirmish");
  driver.require_screen(Screen::skirmish, "Skirmish did not open SKIRMISH.GUI after a saved game");
  driver.checkpoint("skirmish-after-saved-game");
  driver.expect(now.slot_count == before.slot_count,
                joined("SKIRMISH.GUI shows ", now.slot_count, " rows after a saved game, not ", before.slot_count));
  // The copy is passed and not the live settings; otherwise a screen that faithfully showed
  // damaged amounts would pass.
  expect_amounts(driver, before, "after a saved game");
  expect_stored_amounts(driver, before);
  exercise_click(runtime, "Start");
  // The match pointer is tested as well as the screen, because the next check reads its players
  // through it.
  driver.require(runtime.state.screen == Screen::match && runtime.match,
                 "Start did not enter a match after a saved game");
  expect_starting_amounts(driver, before);
  driver.tell(joined("after a saved game the ", before.slot_count,
                     " rows keep their metal and energy, and Start gives each player its row's"));
}

}  // namespace zq::app
