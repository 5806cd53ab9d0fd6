// The check of the front end's controls on the way to a briefing: by the list of campaigns, or by that of missions.
#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/program/frame.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "base/ascii.h"
#include "checks/front-end/check-scrolling.h"
#include "checks/front-end/controls-check.h"
#include "checks/front-end/screen-driver.h"

namespace zq::app {
namespace {

using ui::gui_input::ScrollList;

// One of the screen's two lists, and the row that the campaign state has chosen in it.
struct List {
  ScreenDriver& driver;
  std::string name;
  // A reference into the campaign state, so it shows the new choice after each click or key
  // without being fetched again.
  const std::size_t& chosen;

  // Looks the list up anew on each call, so no pointer is kept from one screen to the next. The
  // dereference relies on require not returning when the list is null.
  const ScrollList& bound() const {
    const ScrollList* list = bound_list(driver.runtime, name);
    driver.require(list, name == "Campaign" ? "NEWGAME.GUI's Campaign list is not bound"
                                            : "Any Mission's Missions list is not bound");
    return *list;
  }
  i32 page_rows() const { return scroll_list_page_rows(bound(), list_line_height(driver.runtime)); }
  // The campaign state and the list must both name the row; a choice that reached only one of them
  // counts as a failure.
  bool has_selected(i32 row) const { return chosen == static_cast<std::size_t>(row) && bound().selected == row; }
  bool has_focus() const {
    return driver.runtime.state.screen == Screen::any_mission && frontend_view(driver.runtime).focused_list == name;
  }
  // The point is worked out from the list's present top, so the row has to be on the page shown.
  // Two clicks make a double-click, which opens the briefing.
  void click(i32 row, u8 clicks = 1) const {
    driver.click_at(list_row_point(driver.runtime, name, row), SDL_BUTTON_LEFT, clicks);
  }

  // Answers how many of its pixels that has changed.
  template <class Action>
  u64 repainted_by(Action action) const {
    // Both pictures come from parked_frame, so that they are taken under the same conditions and
    // differ by what the action did.
    const Surface before = driver.parked_frame();
    action();
    return driver.changed(name, before, driver.parked_frame());
  }
};

// The idle tick after the key lets the screen act on it before the caller looks at the selection.
void step(ScreenDriver& driver, u32 key) {
  driver.key_down({key});
  idle_tick(driver.runtime);
}

// Empty when no campaign is loaded, so that callers can compare names without a test for null.
std::string loaded_campaign(Runtime& runtime) {
  const std::string* name = campaign_name_if_loaded(&campaign_state(runtime).campaign);
  return name ? *name : "";
}

// Missions count from 0, so the first mission of a campaign is 0 and a row of the Missions list is
// its mission's index.
bool mission_bound(Runtime& runtime, const std::string& campaign, i32 mission) {
  return base::same_letters(loaded_campaign(runtime), campaign) &&
         campaign_mission_index(&campaign_state(runtime).campaign) == mission;
}

void go_back(ScreenDriver& driver, Screen to, const char* failure) {
  driver.click("PrevMenu");
  driver.require_screen(to, failure);
}

// --- Where a side has several campaigns ---

void scroll_campaigns(ScreenDriver& driver, const List& list, const std::vector<std::string>& names) {
  Runtime& runtime = driver.runtime;
  const auto& knob = check_scroll_bar(runtime, "CampaignKnob");
  // A dormant bar leaves nothing to scroll, and that is not counted as a fault.
  if (!knob.active) return;
  const i32 before = list.bound().top;
  // One click may move the bar without yet moving the list by a row, so it clicks until the top
  // changes. The bar's range limits the clicks, so an arrow that does nothing ends in the failure
  // below and not in an endless loop.
  for (i32 i = 0; i < knob.range && list.bound().top == before; ++i) click_check_arrow(runtime, "CampaignKnob", true);
  idle_tick(runtime);
  // The last row shown, held to the last there is: with first 1, a page of 5 and 6 campaigns it is
  // min(6, 6) - 1 = 5.
  const i32 first = list.bound().top, last = std::min(first + list.page_rows(), i32{list.bound().count}) - 1;
  const std::string& name = names[static_cast<std::size_t>(last)];
  driver.tell(joined("CampaignKnob's forward arrow shows row ", first, " first, '", name, "' last"));
  driver.expect(first == before + 1, "CampaignKnob's forward arrow did not scroll the Campaign list");
  // After a scroll by one row, a full page's bottom row was out of sight before, so this click
  // shows that presses follow the scrolled list.
  list.click(last);
  driver.expect(list.has_selected(last), joined("a click on '", name, "' scrolled into view did not select it"));
  driver.checkpoint("newgame-campaign-scrolled");
}

void pick_campaign(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  const CampaignState& state = campaign_state(runtime);
  // A copy, because name and name_below refer into it until the end, while clicks and changes of
  // screen act on the state's own list.
  const std::vector<std::string> names = state.campaign_names;
  const List list{driver, "Campaign", state.selected_campaign};
  const auto count = static_cast<i32>(names.size());
  const i32 first = std::max<i32>(list.bound().top, 0);
  // With three or more campaigns and the top row already chosen, the next row is taken, so that
  // the click has something to change. With 4 campaigns and row 0 chosen, row is 1 and below is 2;
  // with a single campaign both are 0.
  const i32 row = count >= 3 && list.has_selected(first) ? first + 1 : first, below = std::min(row + 1, count - 1);
  // The row must be on the page, and with three or more campaigns there must be another after it
  // for Down to reach.
  driver.require(row < std::min(first + list.page_rows(), count) && (count < 3 || row + 1 < count),
                 "the Campaign list does not show the available campaign selection");
  const std::string &name = names[static_cast<std::size_t>(row)], &name_below = names[static_cast<std::size_t>(below)];

  // Noted before the click, since a click on the row already chosen need not repaint anything.
  const bool another = !list.has_selected(row);
  const u64 repainted = list.repainted_by([&] { list.click(row); });
  driver.tell(joined("a click on '", name, "' selects row ", state.selected_campaign, ", ", repainted,
                     " list pixels repainted"));
  driver.expect(runtime.state.screen == Screen::new_campaign, joined("a click on '", name, "' left NEWGAME.GUI"));
  driver.expect(list.has_selected(row), joined("a click on '", name, "' did not select it"));
  driver.expect(repainted || !another, "the Campaign list was not repainted after a click on another row");
  driver.checkpoint("newgame-campaign-picked");

  // On the last row below equals row: Down must then stay where it is, and no repainting is asked
  // for.
  const u64 stepped = list.repainted_by([&] { step(driver, SDLK_DOWN); });
  driver.expect(list.has_selected(below), "Down did not select the next campaign or stay at its bound");
  driver.expect(stepped || below == row, "Down did not repaint the changed campaign selection");
  step(driver, SDLK_UP);
  driver.expect(list.has_selected(row), "Up did not select the campaign above the selected one");
  // Three clicks take Difficulty once round its three settings, so it ends as it began. After each
  // one Down must no longer reach the list, which shows that the click took the keys away from it.
  for (i32 i = 0; i < 3; ++i) {
    driver.click("Difficulty");
    step(driver, SDLK_DOWN);
    driver.expect(list.has_selected(row), "Down after Difficulty moved the Campaign list");
  }
  // Comes after the key tests because it moves the page and chooses another row.
  scroll_campaigns(driver, list, names);

  // The page may now start one row further down. With three or more campaigns below is at least
  // first + 1, so it has not gone off the top.
  list.click(below, 2);
  driver.tell(joined("a double-click on '", name_below, "' shows screen ", static_cast<i32>(runtime.state.screen),
                     " for '", loaded_campaign(runtime), "'"));
  driver.require_screen(Screen::briefing, joined("a double-click on '", name_below, "' did not open its briefing"));
  driver.expect(base::same_letters(loaded_campaign(runtime), name_below),
                joined("a double-click on '", name_below, "' did not start that campaign"));
  driver.checkpoint("newgame-campaign-briefing");
  // Two steps back, first to the list and then to the single-player menu; both ways through
  // campaign_choice end there.
  go_back(driver, Screen::new_campaign, "the briefing's PrevMenu did not go back to NEWGAME.GUI");
  go_back(driver, Screen::single_player, "Previous Menu did not leave NEWGAME.GUI");
}

// --- Where each side has one ---

void start_only_campaign(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  const auto& names = campaign_state(runtime).campaign_names;
  // One campaign and a sleeping knob are what this path stands on: Start then has only one
  // campaign it could open.
  driver.require(names.size() == 1 && !driver.gadget("CampaignKnob").common.active,
                 "the fixed-side campaign screen does not have its single dormant list");
  // Copied before Start, because names refers to the live list of the campaign state and the name
  // is compared after the screen has changed.
  const std::string name = names.front();
  driver.click("Start");
  driver.require_screen(Screen::briefing,
                        "the fixed-side Start did not open its briefing: " + runtime.state.status_text);
  driver.require(mission_bound(runtime, name, 0),
                 "the fixed-side Start did not bind the selected campaign's first mission");
  driver.checkpoint("newgame-fixed-side-briefing");
  go_back(driver, Screen::new_campaign, "the fixed-side briefing did not return to NEWGAME.GUI");
  go_back(driver, Screen::single_player, "Previous Menu did not leave the fixed-side campaign screen");
}

void open_any_mission(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  const auto active = [&](const char* name) { return driver.gadget(name).common.active != 0; };
  driver.require(offers_any_mission(runtime), "the installed Any Mission panel is unavailable");
  // Sets the unlock that the Any Mission control depends on, and loads the single-player screen
  // again so that its controls are set up with it. campaign_choice puts the setting back.
  store_all_missions(runtime, true);
  load(runtime, Screen::single_player);
  driver.require(active("AnyMsn"), "the unlocked Any Mission control is not visible");
  driver.click("AnyMsn");
  driver.require(runtime.state.screen == Screen::any_mission && active("Campaign") && active("Missions"),
                 "Any Mission did not expose its actual campaign and mission lists");
  controls_check::require_catalogue(driver, frontend_session(runtime).preferences.side);

  const List list{driver, "Campaign", campaign_state(runtime).selected_campaign};
  // Taken as a value, because chosen follows the state and the tests below need the row as it was
  // before the keys.
  const auto row = static_cast<i32>(list.chosen);
  // The click comes before the keys because it gives the list the focus, and Down and Up are meant
  // for the focused list.
  list.click(row);
  driver.require(list.has_focus(), "the active Campaign list did not receive its real pointer click");
  // The list holds a single campaign here, so its only row is both the first and the last, and
  // neither key may move the choice.
  step(driver, SDLK_DOWN);
  driver.require(list.has_selected(row), "the singleton Any Mission campaign selection passed its lower bound");
  step(driver, SDLK_UP);
  driver.require(list.has_selected(row), "the singleton Any Mission campaign selection passed its upper bound");
}

void pick_mission(ScreenDriver& driver) {
  Runtime& runtime = driver.runtime;
  const CampaignState& state = campaign_state(runtime);
  const List list{driver, "Missions", state.selected_mission};
  const auto count = static_cast<i32>(state.mission_titles.size());
  // Titles, files, bound rows and the campaign's own count must all agree and not be zero. After
  // that one row number can index each of them.
  driver.require(count && std::ssize(state.mission_files) == count && list.bound().count == count &&
                     campaign_count_missions(state.campaign) == count,
                 "Any Mission does not bind every installed campaign mission");
  // Row 1 of three or more has a neighbour on either side: Down goes to row 2 and Up comes back to
  // 1. With fewer missions, or a page of one row, row 0 is used.
  const i32 row = count >= 3 && list.page_rows() >= 2 ? 1 : 0;
  driver.require(row < list.page_rows() && list.bound().top == 0,
                 "Any Mission does not show the mission selected for its pointer check");

  const bool another = !list.has_selected(row);
  const u64 repainted = list.repainted_by([&] { list.click(row); });
  driver.require(list.has_focus() && list.has_selected(row),
                 "a real Missions-list pointer click did not select its visible mission");
  driver.require(repainted || !another, "the Missions list did not repaint its changed pointer selection");
  step(driver, SDLK_DOWN);
  // Held to the last row: with one mission min(1, 0) gives 0, so Down has to stay, and Up after it
  // too.
  driver.require(list.has_selected(std::min(row + 1, count - 1)),
                 "Down did not select the next visible mission or retain its bound");
  step(driver, SDLK_UP);
  driver.require(list.has_selected(row), "Up did not return to the pointer-selected mission");
  driver.checkpoint("any-mission-list-picked");

  // Both are copied before the double-click, since opening a briefing loads a campaign into the
  // state that they come from.
  const std::string campaign = state.campaign_names[state.selected_campaign],
                    mission = state.mission_titles[static_cast<std::size_t>(row)];
  // Down may have scrolled the list to show its row, so the row is looked for on the page once
  // more before it is double-clicked.
  driver.require(row >= list.bound().top && row - list.bound().top < list.page_rows(),
                 "the double-click mission is outside the visible Missions list");
  list.click(row, 2);
  driver.require_screen(Screen::briefing,
                        "a real Missions-list double-click did not open its briefing: " + runtime.state.status_text);
  driver.require(mission_bound(runtime, campaign, row),
                 "the Missions-list double-click did not bind the pointer-selected mission");
  driver.tell(joined("fixed-side Start and actual Missions-list double-click open '", campaign, "' / '", mission,
                     "' briefings"));
  driver.checkpoint("any-mission-double-click-briefing");
  go_back(driver, Screen::any_mission, "the Missions-list briefing did not return to Any Mission");
  go_back(driver, Screen::single_player, "Previous Menu did not leave Any Mission");
}

}  // namespace

void controls_check::campaign_choice(ScreenDriver& driver) {
  // An active Campaign list means that there are campaigns to choose between. Otherwise Start has
  // to open the only one, and the lists are tested on Any Mission instead.
  if (driver.gadget("Campaign").common.active) return pick_campaign(driver);
  start_only_campaign(driver);
  // flags stays a reference to the live preference, while before is a copy of its value. The last
  // comparison needs the one to change and the other not.
  const auto &flags = frontend_session(driver.runtime).preferences.mission_flags, before = flags;
  open_any_mission(driver);
  pick_mission(driver);
  // Only bit 0 is written back. Comparing the whole value afterwards also shows that no other bit
  // was changed on the way.
  store_all_missions(driver.runtime, before & 1);
  // Loaded again so that the menu's controls are set up with the restored flag and not with the
  // temporary unlock.
  load(driver.runtime, Screen::single_player);
  driver.require(flags == before, "the Any Mission fixture did not restore the original campaign unlock flags");
}

}  // namespace zq::app
