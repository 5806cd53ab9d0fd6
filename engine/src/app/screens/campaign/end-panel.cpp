/*
 * Shows and runs the panel after a match. Its widgets are switched off together and switched on
 * again by name, in one of two forms: the main menu button alone, or the whole panel when the
 * campaign can go on. The mission list joins titles from the campaign state with results from the
 * session, and the buttons lead to the briefing, the saved games or back.
 */
#include "app/screens/campaign/end-panel.h"

#include "app/core/runtime/runtime.h"
#include "app/match/menus/match-menus.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/saves/save-dialogs.h"
#include "app/sound/sounds.h"

namespace zq::app {
namespace {

// Height of the main menu button when it is the panel's one button.
constexpr i16 alone_y = 416;

void show(Runtime& runtime, const char* name) {
  if (auto* gadget = widget(runtime, name)) gadget->common.active = 1;
}

void focus(Runtime& runtime, const char* name) {
  FrontendView& view = frontend_view(runtime);
  const auto* gadget = widget(runtime, name);
  // The focus is an index into the layout, found by subtracting pointers; this needs widget to
  // return an element of that same layout.
  view.focus_index = gadget ? static_cast<i32>(gadget - view.resources.layout.data()) : FrontendView::none;
}

// Fonts of the game have small pictures in place of these characters.
std::string marked(const std::string& title, u8 result) {
  const char mark = result == 'L' ? '\xFF' : result == 'W' ? '\xFE' : result == 'U' ? '\xFD' : '\0';
  // The braces make a string of two characters, mark and space. With parentheses it would be a
  // count and a character to repeat.
  return mark ? std::string{mark, ' '} + title : title;
}

// The button leads back to where the player came from.
void name_main_menu(Runtime& runtime) {
  const std::string label = return_label(runtime);
  auto* button = button_widget(runtime, "MainMenu");
  // An empty label leaves the layout's own text, and one that is too long gives way to "OK".
  if (button && !label.empty()) button->text = label.size() <= longest_return_label ? label : "OK";
}

void list_missions(Runtime& runtime) {
  EndgameState& endgame = runtime.endgame.make();
  const CampaignState& campaign = campaign_state(runtime);
  const auto& results = frontend_session(runtime).state.mission_results;
  endgame.missions.clear();
  for (std::size_t i = 0; i < campaign.mission_titles.size(); ++i) {
    const auto number = static_cast<std::size_t>(campaign.mission_numbers[i]);
    // Results are indexed by the mission's number, not by its row. A number past their end counts
    // as 0 and gets no mark.
    const u8 result = number < results.size() ? results[number] : u8{0};
    endgame.missions.push_back(marked(campaign.mission_titles[i], result));
  }
  fill_frontend_list(runtime, "Missions", endgame.missions.size());
  select_frontend_list_row(runtime, "Missions", campaign.selected_mission);
}

}  // namespace

void hide_end_panel(FrontendView& view) {
  auto& layout = view.resources.layout;
  // Starts at 1, so the first entry of the layout keeps its state.
  for (std::size_t i = 1; i < layout.size(); ++i) layout[i].common.active = 0;
}

void open_end_panel(Runtime& runtime) {
  show(runtime, "MainMenu");
  name_main_menu(runtime);
  if (!runtime.endgame.make().can_continue) {
    if (auto* button = widget(runtime, "MainMenu")) button->common.ypos = alone_y;
    return focus(runtime, "MainMenu");
  }
  for (const char* name : {"Start", "LoadGame", "SaveGame", "KNOB", "Missions", "Difficulty", "AdjustDiff"}) {
    show(runtime, name);
  }
  // Greying follows the loop above, because show would make the buttons active again.
  if (!offers_saved_games(runtime.assets)) {
    for (const char* saves : {"LoadGame", "SaveGame"}) grey_button(runtime, saves);
  }
  show_chosen_difficulty(runtime);
  // Must come before list_missions, which selects the row that this sets.
  select_mission_ahead(runtime);  // also after a look at another's briefing
  list_missions(runtime);
  focus(runtime, "Start");
}

void click_end_panel(Runtime& runtime, const std::string& gadget) {
  if (gadget == "Difficulty") {
    play_interface_sound(runtime, "SKirmish");
    step_difficulty(runtime);
    return rebuild_surface(runtime);
  }
  const bool saves = gadget == "LoadGame" || gadget == "SaveGame";
  // Names not handled here return before the sound. "Missions" passes and acts like "Start": both
  // open the briefing.
  if (!saves && gadget != "Start" && gadget != "Missions" && gadget != "MainMenu") return;
  play_interface_sound(runtime, "BigButton");
  if (saves) return gadget == "LoadGame" ? open_load_dialog(runtime) : open_save_dialog(runtime);
  if (gadget == "MainMenu") return load(runtime, Screen::main_menu);
  // Set before the briefing is tried, so that it already holds when the screen changes. If the end
  // screen is still there afterwards, no briefing was opened and the mark is taken back.
  runtime.endgame.make().reopen_panel = true;
  show_mission_briefing(runtime);
  if (runtime.state.screen == Screen::campaign_end) runtime.endgame.make().reopen_panel = false;
}

void activate_end_panel_default(Runtime& runtime) {
  const char* name = runtime.endgame.make().can_continue ? "Start" : "MainMenu";
  const auto* button = widget(runtime, name);
  // While the panel is hidden its buttons are inactive, so the key does nothing.
  if (button && button->common.active) click_end_panel(runtime, name);
}

}  // namespace zq::app
