// The check of the front end's controls for a new campaign: its difficulty, its side, and the list of campaigns.
#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "assets/store/asset-store.h"
#include "base/ascii.h"
#include "checks/front-end/check-scrolling.h"
#include "checks/front-end/controls-check.h"
#include "checks/front-end/screen-driver.h"
#include "formats/tdf.h"

namespace zq::app {
namespace {

using ui::gui_input::ScrollBar;
using ui::gui_input::ScrollList;

constexpr const char* difficulty_captions[] = {"Easy", "Medium", "Hard"};
// Indexed by the side's number. The word is what campaign headers are matched with, and also ends
// the names of the checkpoints.
constexpr struct { const char *button, *emblem, *word; } sides[] = {{"Arm", "Side0", "arm"}, {"Core", "Side1", "core"}};

void step_difficulty(ScreenDriver& driver) {
  // A reference, so each later comparison reads the setting as the last click left it.
  const i32& stored = frontend_session(driver.runtime).preferences.difficulty;
  const auto expect_caption = [&](const char* verb) {
    const std::string shown = driver.caption("Difficulty");
    // The unsigned remainder keeps the index within 0 to 2 whatever is stored: 4 gives 'Medium',
    // and -1 becomes 4294967295, which gives 'Easy'.
    driver.expect(shown == difficulty_captions[static_cast<u32>(stored) % 3],
                  joined("NEWGAME.GUI ", verb, " '", shown, "' for difficulty ", stored));
  };
  expect_caption("opens showing");
  // This shows that each click changes the caption and that they come round. The loop after it
  // shows that each caption belongs to the stored number, and its three clicks bring the setting
  // back again.
  controls_check::cycle_stages(driver, "Difficulty");
  for (i32 i = 0; i < 3; ++i) {
    driver.click("Difficulty");
    expect_caption("shows");
  }
}

// From the files themselves, past all that the screen uses to find them. Sorted, in small letters.
std::vector<std::string> installed_campaigns(ScreenDriver& driver, std::string_view side) {
  constexpr std::size_t most_bytes = 16'777'216;
  const AssetStore& assets = driver.runtime.assets;
  const std::vector<std::string> files = assets.list_effective("camps", ".tdf");
  driver.require(!files.empty(), "no installed campaign headers were found");
  std::vector<std::string> names;
  for (const std::string& file : files) {
    const auto bytes = assets.read(file).bytes;
    formats::tdf::OwnedDocument document;
    // An empty file, one above the limit or one that does not parse stops the check, so a broken
    // header is not mistaken for a campaign of the other side.
    driver.require(!bytes.empty() && bytes.size() <= most_bytes &&
                       document.parse({reinterpret_cast<const char*>(bytes.data()), bytes.size()}),
                   "installed campaign header does not parse: " + file);
    const auto* header = formats::tdf::find_child(&document.root, "HEADER");
    const char* own = header ? formats::tdf::find_value(header, "CampaignSide") : nullptr;
    driver.require(own && *own, "installed campaign has no side: " + file);
    // A campaign for 'all' belongs to both sides. Its name is the file's name without folder and
    // ending, so camps/Abc.tdf gives 'abc'.
    if (base::same_letters(own, side) || base::same_letters(own, "all"))
      names.push_back(base::lower(path_to_utf8(path_from_utf8(file).stem())));
  }
  std::ranges::sort(names);
  return names;
}

// The side's button and emblem must both be on and the other side's both off, so a screen that
// lights both sides fails. A side other than 0 or 1 answers false before it is used as an index.
bool side_shown(ScreenDriver& driver, i32 side) {
  const auto chosen = [&](const char* name) {
    const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&driver.gadget(name).fields);
    return button && button->status;
  };
  if (side != 0 && side != 1) return false;
  const auto &own = sides[side], &other = sides[1 - side];
  return chosen(own.button) && chosen(own.emblem) && !chosen(other.button) && !chosen(other.emblem);
}

void choose_sides(ScreenDriver& driver) {
  // chosen refers to the live preference, while first is a copy of its low bit and so 0 or 1.
  const i32 &chosen = frontend_session(driver.runtime).preferences.side, first = chosen & 1;
  driver.expect(side_shown(driver, chosen), joined("NEWGAME.GUI opens without showing side ", chosen));
  controls_check::require_catalogue(driver, first);
  driver.checkpoint("newgame-start");
  // The other side comes first and the opening one last, so both clicks make a change and the
  // screen ends as it was: from side 1 it goes to 0 and back to 1.
  for (const i32 side : {1 - first, first}) {
    const char* button = sides[side].button;
    const Surface before = driver.parked_frame();
    driver.click(button);
    const Surface after = driver.parked_frame();
    const u64 own = driver.changed(sides[side].emblem, before, after),
              other = driver.changed(sides[1 - side].emblem, before, after);
    driver.tell(joined(button, " side ", chosen, ", ", own + other, " emblem pixels repainted"));
    driver.expect(chosen == side, joined(button, " did not choose its side"));
    driver.expect(side_shown(driver, side), joined("NEWGAME.GUI does not show ", button, " chosen"));
    controls_check::require_catalogue(driver, side);
    // One emblem lights and the other goes out, so both have to change.
    driver.expect(own && other, joined("the side emblems were not repainted after ", button));
    driver.checkpoint(joined("newgame-", sides[side].word));
  }
}

// On copies, with more rows than any game has campaigns.
void overflow_list(ScreenDriver& driver, ScrollList list, ScrollBar bar) {
  const i32 line = list_line_height(driver.runtime), rows = scroll_list_page_rows(list, line);
  driver.require(rows > 0, "the Campaign list has no visible row");
  // Three rows more than fit: with 8 on a page there are 11, numbered 0 to 10, and the furthest
  // top row is 3.
  scroll_list_fill(list, rows + 3, line);
  driver.require(list.count * list.pitch > list.height, "isolated Campaign list fixture did not overflow");
  scroll_bar_fit_list(bar, list, line);
  bar.active = true;
  driver.require(bar.range >= 2, "isolated Campaign list has no scroll range");
  // Steps until the list has moved by a row; the range is the limit, in case it never does.
  for (i32 step = 0; step < bar.range && list.top == 0; ++step) {
    scroll_step(bar, true);
    scroll_list_follow_bar(list, bar);
  }
  driver.require(list.top == 1, "isolated Campaign arrow did not reveal the next row");
  const i32 pitch = scroll_list_pitch(list, line);
  // Row number rows is the first one below the page while top is 0, and the last on the page once
  // top is 1. The height is found as in list_row_point, so a press there must name that row, which
  // is not yet selected.
  driver.require(scroll_list_row_at(list, line, list.y + (rows - list.top) * pitch + pitch / 2 + 2) == rows &&
                     list.selected != rows,
                 "isolated Campaign press did not address the newly visible row");
  // The row is already in sight, so selecting it must not scroll the page.
  scroll_list_select(list, &bar, line, rows);
  driver.require(list.selected == rows && list.top == 1,
                 "isolated Campaign selection did not preserve its visible page");

  const auto steps_to = [&](bool down, i32 row) {
    return scroll_list_step(list, &bar, line, down) && list.selected == row;
  };
  // scroll_list_step answers whether the selection moved, so at a bound it must answer false and
  // also leave the row alone.
  const auto stays_on = [&](bool down, i32 row) {
    return !scroll_list_step(list, &bar, line, down) && list.selected == row;
  };
  scroll_list_select(list, &bar, line, 0);
  driver.require(steps_to(true, 1), "isolated Campaign Down did not select the next row");
  driver.require(steps_to(false, 0), "isolated Campaign Up did not select the preceding row");
  driver.require(stays_on(false, 0), "isolated Campaign Up passed the first row");
  // The last row, 10 of the 11 above; there Down must do nothing and the last page must stay in
  // view.
  scroll_list_select(list, &bar, line, rows + 2);
  driver.require(stays_on(true, rows + 2) && list.top == list.last_top,
                 "isolated Campaign Down passed the last row or lost its last page");
  driver.tell("isolated shared Campaign overflow, press and selection bounds passed; installed catalog unchanged");
}

}  // namespace

void controls_check::require_catalogue(ScreenDriver& driver, i32 side) {
  const std::vector<std::string> installed = installed_campaigns(driver, sides[side & 1].word);
  std::vector<std::string> shown;
  for (const std::string& name : campaign_state(driver.runtime).campaign_names) shown.push_back(base::lower(name));
  // Both lists are in small letters and sorted, so order and capitals do not matter, but a
  // missing, extra or doubled name does.
  std::ranges::sort(shown);
  driver.require(!installed.empty(), "the selected faction has no installed campaigns");
  driver.require(shown == installed, "NEWGAME.GUI's campaigns differ from the installed faction catalog");
}

void controls_check::new_campaign(ScreenDriver& driver) {
  step_difficulty(driver);
  choose_sides(driver);
  const CampaignState& state = campaign_state(driver.runtime);
  std::string names;
  for (const std::string& name : state.campaign_names) names += " '" + name + "'";
  driver.tell(joined("NEWGAME.GUI lists ", state.campaign_names.size(), " campaigns:", names));
  const ScrollList* list = bound_list(driver.runtime, "Campaign");
  driver.require(list, "NEWGAME.GUI's Campaign list is not bound");
  driver.require(
      list->count == std::ssize(state.campaign_names) && state.selected_campaign < state.campaign_names.size(),
      "NEWGAME.GUI does not bind every installed campaign row");
  // The list and the bar are passed by value, so filling and scrolling them leaves those of the
  // screen untouched.
  overflow_list(driver, *list, check_scroll_bar(driver.runtime, "CampaignKnob"));
}

}  // namespace zq::app
