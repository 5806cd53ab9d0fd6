// A shared match goes on below its menus, and what its team panels change is told to the other machines.
#include <algorithm>

#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/team-menu.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/text/game-text.h"
#include "base/scoped-value.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/match-dialogs/match-dialog-check.h"
#include "checks/match-dialogs/panel-probes.h"
#include "checks/match-dialogs/shared-match-pose.h"
#include "checks/match-units.h"
#include "checks/settings-clicks.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/sight/match-knowledge.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/engine-settings/dialog/pages.h"
#include "ui/engine-settings/settings.h"
#include "ui/hud/players/team-panels.h"

namespace zq::app {
namespace {

using Lines = std::vector<std::string>;

// The options menu as F2 shows it, kept so that check_tab_menu() can compare the same menu opened
// another way.
struct OpenedMenu {
  Surface picture;
  Area panel;
};

// Answers the menu as F2 opens it.
OpenedMenu check_menus_do_not_hold(DialogDriver& driver) {
  // Leaves the match running with no menu open and its first speed restored, which is how the tab
  // menu check expects it. The clock is tried again at each level, because any of these panels
  // could hold the match by itself.
  Runtime& runtime = driver.runtime;
  // Takes a fresh picture at each call and compares it with `before`, so what is on the screen at
  // the moment of the call is what gets judged.
  const auto shows_title = [&](const Surface& before) {
    return driver.paused_title(before, driver.picture()) >= least_of_a_title;
  };
  const Surface running = driver.picture();
  driver.tap(SDLK_F2);
  driver.require(driver.shows_pause_menu(), "F2 did not open ARMOPT.GUI");
  const OpenedMenu menu{driver.picture(), driver.panel_area()};
  driver.require(!shows_title(running), "the options menu of a shared match showed the paused title");
  driver.require(driver.run_clock_second(), "the options menu held a shared match");
  driver.activate({"PREFS"});
  driver.require(engine_settings_dialog(runtime), "PREFS did not open the preferences over the match");
  driver.require(driver.run_clock_second(), "the preferences held a shared match");
  turn_settings_page(runtime, ui::engine_settings::Page::audio);
  driver.require(driver.run_clock_second(), "the preferences' SOUND held a shared match");
  // Any speed but the present one will do: 15 gives 14, and everything else gives 15.
  const i32 speed = driver.world().game_speed, elsewhere = speed == 15 ? 14 : 15;
  // The speed changes while the preferences are open, as another source could change it. The
  // refresh has to bring it into the dialog's settings; if those still held the old speed, the
  // next click would write it back over the match.
  take_game_speed(runtime, elsewhere);
  refresh_engine_settings_dialog(runtime);
  turn_settings_page(runtime, ui::engine_settings::Page::audio);
  driver.require(
      driver.world().game_speed == elsewhere && engine_settings(runtime).game_options.game_speed == elsewhere,
      "a click in the preferences put back the speed they opened with");
  // Leaving is a second chance for the old speed to come back, so it is tested apart from the
  // click.
  driver.tap(SDLK_ESCAPE);
  driver.require(driver.world().game_speed == elsewhere, "leaving the preferences put back the speed they opened with");
  // Restored after both tests and not before, or a speed wrongly put back could not be told from
  // this one.
  take_game_speed(runtime, speed);
  driver.require(driver.shows_pause_menu() && !engine_settings_dialog(runtime),
                 "leaving the preferences did not return to ARMOPT.GUI");
  driver.tap(SDLK_ESCAPE);
  driver.require(!match_menu_shown(runtime), "Escape did not close ARMOPT.GUI");

  // The match has run on since `running` was taken, so the title needs a newer picture to be
  // compared with.
  const Surface before_pause = driver.picture();
  // Set on the clock itself, with no menu open. It shows that a shared match can still be held and
  // still shows the title, so the missing title above was due to the menu and not to the match.
  match_clock(runtime).paused = true;
  driver.require(!driver.run_clock_second(), "a pause set elsewhere did not hold the clock");
  driver.require(shows_title(before_pause), "a pause set elsewhere showed no paused title");
  match_clock(runtime).paused = false;
  driver.require(driver.run_clock_second(), "the match did not resume when the pause bit cleared");
  return menu;
}

// Needs a local player who is not yet the host, and the match running without a menu. The options
// menu of the check before serves as the model for the one opened from here.
void check_tab_menu(DialogDriver& driver, const OpenedMenu& options) {
  Runtime& runtime = driver.runtime;
  select_local_commander(runtime);
  driver.require(!selected_local_ids(runtime).empty(), "no local unit to select");
  const Surface running = driver.picture_without_pack();
  driver.tap(SDLK_TAB);
  driver.require(team_panel_open(runtime) && top_panel_is("TABMENU"), "Tab did not open TABMENU.GUI");
  Surface menu = driver.keep_picture("native-team-tabmenu");
  const Area panel = driver.panel_area();
  // The frame is judged in two parts. This one wants the side column dimmed wherever the panel
  // does not lie over it; the next lets the column off and wants the rest unchanged.
  driver.require(!driver.not_darkened(running, menu, driver.side_column(), {panel}),
                 "the side column's panel is not darkened under the tab menu");
  driver.require(!changed_outside(running, menu, {panel, driver.side_column()}),
                 "the tab menu changed the battlefield");
  // CONTROL has to be missing here. check_control_panel() makes the local player host later and
  // then expects it, so both sides of the rule are seen.
  driver.require(panel_gadget("ALLIES") && panel_gadget("SHARE") && !panel_gadget("CONTROL"),
                 "the tab menu's buttons are wrong");
  driver.require(driver.run_clock_second(), "the tab menu held the match");
  driver.tap(SDLK_TAB);
  driver.require(!match_menu_shown(runtime), "Tab did not close the tab menu");

  driver.tap(SDLK_TAB);
  // Taken anew because the match ran a second under the first tab menu, and that picture may no
  // longer match.
  menu = driver.picture();
  activate_pause_gadget(runtime, "OPTIONS");  // a click would move the rings of the focus
  driver.require(driver.shows_pause_menu(), "the tab menu's OPTIONS did not open ARMOPT.GUI");
  const Surface over_menu = driver.picture();
  driver.require(!driver.not_darkened(menu, over_menu, panel, {options.panel}),
                 "the tab menu is not darkened under ARMOPT.GUI");
  // Compared pixel for pixel with the menu that F2 opened. Anything of the dimmed column showing
  // through would make the two differ.
  driver.require(!changed_within(options.picture, over_menu, options.panel),
                 "ARMOPT.GUI opened from the tab menu does not cover the side column's panel");
  driver.tap(SDLK_ESCAPE);
  driver.require(!match_menu_shown(runtime), "Escape did not close ARMOPT.GUI opened from the tab menu");
}

// Gives one unit, 300 metal and the map to the computer player in a single OK. It has to come
// before check_allies_panel(), which turns that player into a remote human.
void check_share_panel(DialogDriver& driver, SharedMatchPose& pose) {
  Runtime& runtime = driver.runtime;
  Player &own = driver.world().players[pose.own], &other = driver.world().players[pose.other];
  // Gives the two players different network ids, so that one cannot be taken for the other by id.
  other.network_id = own.network_id + 1;
  driver.require(type_named(runtime, "ARMPW") && type_named(runtime, "CORAK"), "the side's walker is missing");
  BenchmarkCombatCohort added;
  spawn_combat_armies(runtime, 1, &added);
  // The cohort may hold units of both sides; the one to give has to be the local player's own.
  const auto gift = std::ranges::find(added.members, pose.own, &BenchmarkCombatMember::player);
  driver.require(gift != added.members.end(), "could not add a walker to give");
  // Leaves the walker as the one selected unit: the old selection goes, the unit is flagged in the
  // world, and the local selection is then taken from the flags. The count of units below relies
  // on it, since it allows for exactly one gift.
  clear_local_selection(runtime);
  driver.world().units[gift->unit].state_flags |= unit_state::selected;
  adopt_selected_units(runtime);
  // A round stock whose number comes back three times: as METAL# at the slider's end, in the
  // message, and as what the player loses.
  own.metal = 300;

  driver.tap(SDLK_H);
  driver.require(team_panel_open(runtime) && top_panel_is("SHARE"), "'h' did not open SHARE.GUI");
  driver.require(driver.run_clock_second(), "SHARE.GUI held the match");
  driver.require(panel_gadget("METAL"), "SHARE.GUI has no METAL slider");
  const Area list = driver.gadget_area("PLYRLIST"), bar = driver.gadget_area("METAL");
  // Aims into the first row of the list, half a slider's height below its top. A list at 100,50
  // that is 200 wide, with a slider 16 high, gives 150,58.
  click_check_point(runtime, {list.x + list.width / 4, list.y + bar.height / 2});
  const i32 middle = bar.y + bar.height / 2;
  // The drag starts one and a quarter slider heights from the left end and goes to the right end.
  // With x 100 and height 16 it starts at 120. Multiplying before dividing keeps the quarter.
  drag_check_pointer(runtime, {bar.x + bar.height * 5 / 4, middle}, {bar.x + bar.width, middle});
  driver.require(panel_text("METAL#") == "300", "METAL# reads " + panel_text("METAL#"));
  driver.activate({"SHARUNIT", "MAPINFO"});
  driver.keep_picture("native-team-share");

  // Counts the map cells that the local player has and the other has not; each cell holds one bit
  // for each player. With own 0 and other 1, a cell of binary 01 counts, while 11 and 10 do not.
  const auto unshared = [&] {
    return std::ranges::count_if(runtime.match->knowledge->sight_grid.mapped,
                                 [&](u16 cell) { return (cell >> pose.own & 1) && !(cell >> pose.other & 1); });
  };
  std::vector<u16>& mapped = runtime.match->knowledge->sight_grid.mapped;
  // Marks up to 256 cells as the local player's alone. Without them there might be nothing to
  // share, and a MAPINFO that did nothing would leave no trace. The limit keeps the span inside a
  // smaller map.
  for (u16& cell : std::span{mapped}.first(std::min<std::size_t>(mapped.size(), 256)))
    cell = static_cast<u16>(1 << pose.own);
  const i32 units = other.units_owned;
  const auto cells = unshared();
  const f32 metal_before = own.metal;  // a second's income is in it
  driver.activate({"OK"});
  driver.require(!match_menu_shown(runtime), "OK did not close SHARE.GUI");
  const std::string way = joined(+pose.own, ">", +pose.other), metal = "metal " + way + " 300";
  // With own 0 and other 1 the lines are "metal 0>1 300" and "sight 0>1", in that order and with
  // no third.
  driver.require(pose.told == Lines{metal, "sight " + way}, "the share was not told as " + metal);
  // Exact although these are floats: the second reading comes without a clock second between, so
  // no new income is mixed in.
  driver.require(own.metal == metal_before - 300, "the given metal stayed with the local player");
  driver.require(other.units_owned == units + 1, "the chosen walker did not go to the computer player");
  const auto kept = unshared();
  // There must have been cells to give as well as none left over, or a count of zero on both sides
  // would pass.
  driver.require(cells && !kept, joined("MAPINFO did not give the computer player the local player's map (", cells,
                                        " cells before, ", kept, " after)"));
}

// Starts after the share, so the other player is no longer needed as a computer. It is made remote
// before the panel opens, so the row is built for a human on another machine.
void check_allies_panel(DialogDriver& driver, SharedMatchPose& pose) {
  Runtime& runtime = driver.runtime;
  const Player& own = driver.world().players[pose.own];
  const std::string name = ui::hud::player_name(driver.world().players[pose.other]);
  pose.make_other_remote();
  // Drops the lines of the share, so the comparison below sees this panel's message and no other.
  pose.told.clear();
  driver.tap(SDLK_TAB);
  driver.activate({"ALLIES"});
  driver.require(top_panel_is("ALLIES"), "ALLIES did not open ALLIES.GUI");
  driver.require(panel_text(joined("LIVEPLYR", +pose.other)) == name, "ALLIES.GUI has no row for the other player");
  // The state wanted after the click, not the present one, so the check works from either side: no
  // alliance now makes this true, and the line to expect is then "ally 0>1=1".
  const bool allied = !own.allies[pose.other];
  driver.activate(joined("LIVEALLY", +pose.other));
  driver.keep_picture("native-team-allies");
  driver.require((own.allies[pose.other] != 0) == allied, "the toggle did not change the alliance");
  // The player's own table and the simulation's answer are asked separately, since a changed table
  // alone would not prove that the simulation acts on it.
  driver.require(sim::match_runtime::allied(*runtime.match, pose.own, pose.other) == allied,
                 "the simulation's alliance did not follow the toggle");
  const std::string line = joined("ally ", +pose.own, ">", +pose.other, "=", allied);
  driver.require(pose.told == Lines{line}, "the alliance was not told as " + line);
  // The last line of the log is the one that counts, so the message has to be the newest, and its
  // ending tells making an alliance from breaking it.
  const Lines log = match_message_lines(runtime);
  driver.require(!log.empty() && log.back().ends_with((allied ? "allied with " : "broke alliance with ") + name),
                 "the alliance was not said in chat");
  driver.activate({"OK"});
  driver.require(!team_panel_open(runtime), "OK did not close ALLIES.GUI");
}

// Relies on check_allies_panel() having made the other player remote, and removes it at the end,
// so it has to be the last of the checks.
void check_control_panel(DialogDriver& driver, SharedMatchPose& pose) {
  Runtime& runtime = driver.runtime;
  // Before Tab, because the tab menu shows CONTROL for the host only.
  pose.become_host();
  pose.told.clear();
  driver.tap(SDLK_TAB);
  driver.require(panel_gadget("CONTROL"), "CONTROL does not show for the host");
  const Surface menu = driver.picture();
  const Area menu_area = driver.panel_area();
  activate_pause_gadget(runtime, "CONTROL");
  driver.require(top_panel_is("CONTROL"), "CONTROL did not open CONTROL.GUI");
  driver.require(!driver.not_darkened(menu, driver.picture(), menu_area, {driver.panel_area()}),
                 "the tab menu is not darkened under CONTROL.GUI");
  driver.require(!panel_gadget(joined("LIVEPLYR", +pose.own)), "CONTROL.GUI shows the local player");
  // Counted with CONTROL.GUI open. Both answers to the removal question have to come back to this
  // number, or each question would leave a panel behind in the stack.
  const std::size_t panels = ui::frontend_dialogs::dialog_count();
  const u16 options = pose.setup(pose.own).options;
  driver.activate({"WATCHING"});
  driver.keep_picture("native-team-control");
  // The exclusive or leaves just the bits that changed. It works whether watching was on or off
  // before, and it fails if another option changed along with it.
  driver.require((pose.setup(pose.own).options ^ options) == setup_option::watchers_allowed,
                 "WATCHING did not change watching");
  const std::string row = joined("LIVEPLYR", +pose.other);
  // Answers by the letter key. Both letters have to lead back to CONTROL.GUI with the focus on OK,
  // so the caller can go on from the same place after either.
  const auto answer = [&](char key) {
    driver.tap(static_cast<u32>(key));
    driver.require(match_menu_shown(runtime) && team_panel_open(runtime) && top_panel_is("CONTROL"),
                   joined("'", key, "' did not return to CONTROL.GUI"));
    verify_focus(driver, joined("CONTROL.GUI after '", key, "'"), "OK");
  };
  driver.activate(row);
  driver.require(top_panel_is("YESORNO"), "a player's row did not ask to remove it");
  driver.require(
      panel_text("TITLE").find(ui::hud::player_name(driver.world().players[pose.other])) != std::string::npos,
      "the removal question does not name the player");
  driver.keep_picture("native-team-removal");
  answer('n');
  // The one line is from WATCHING. A removal told in spite of 'n' would stand after it.
  driver.require(pose.told == Lines{"setup"}, "'n' removed a player");
  driver.activate(row);
  driver.require(top_panel_is("YESORNO"), "a player's row did not ask again to remove it");
  answer('y');
  driver.require(ui::frontend_dialogs::dialog_count() == panels,
                 "CONTROL.GUI came back from the removal question over other panels");
  driver.activate({"OK"});
  driver.require(!team_panel_open(runtime), "OK did not close CONTROL.GUI");
  // The whole record since the clear above, in order: the setup from WATCHING, the removal with
  // its reason as a number, then the new state of the game. With other 1 the middle line is
  // "remove 1 1".
  driver.require(pose.told == Lines{"setup", joined("remove ", +pose.other, " 1"), "game"},
                 "CONTROL.GUI told the others the wrong things");
}

}  // namespace

// The order of the checks matters, since what the pose changes stays with the match: the tab menu
// needs a player who is not host, the share needs a computer player, and the last check removes
// the other one.
void check_team_panels(Runtime& runtime) {
  DialogDriver driver{runtime, "team panel check"};
  const ScratchUserFolder scratch{runtime, "team-panels"};
  // The blended edges of outline fonts are no colours of the shade table.
  const base::ScopedValue own_letters{runtime.text_hooks.make().classic_text, true};
  driver.start_skirmish("needs a running match with no menu open");
  // Made after the skirmish has started, since it looks for its two players there. It is declared
  // after the driver it refers to, so it goes first and can still give the hooks back.
  SharedMatchPose pose{driver};
  const OpenedMenu options = check_menus_do_not_hold(driver);
  check_tab_menu(driver, options);
  check_share_panel(driver, pose);
  check_allies_panel(driver, pose);
  check_control_panel(driver, pose);
  driver.tell(
      "a shared match runs under its menus and preferences and holds on a pause set elsewhere; TABMENU, SHARE (map "
      "shared here), ALLIES (followed by the simulation), CONTROL and the removal question tell the other machines");
}

}  // namespace zq::app
