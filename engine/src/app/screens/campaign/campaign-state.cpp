/*
 * Keeps the campaign being chosen or played and the lists drawn from it. Finding the campaigns of
 * a side fills the names, selects one, loads its missions and then fills the widgets; clicks and
 * arrow keys change the selected rows and reload the missions when the campaign changes. Titles,
 * files and numbers of missions run in parallel by row, and a row is not the mission's number in
 * the file. The scenario of a skirmish map has a session of its own, so looking one up leaves the
 * campaign alone. Readers report failures through a hook into one shared message.
 */
#include "app/screens/campaign/campaign-state.h"

#include <algorithm>
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "base/ascii.h"
#include "data/languages.h"

namespace zq::app {
namespace {

using data::campaign::CampaignEnv;
using data::campaign::CampaignFile;
using data::campaign::CampaignFiles;

// Names of the list widgets, also compared with the name of the list that has the focus.
constexpr char campaigns[] = "Campaign", missions[] = "Missions";
// Indexed by side: 0 for the first word, any other side for the second.
constexpr const char* side_words[] = {"ARM", "CORE"};

// The readers' own words for what went wrong. Their hook is given the game's files, not the program.
std::string last_message;

// Anew for each use: the game's files may be others since.
const CampaignFiles& install_files(CampaignState& state, AssetStore& assets) {
  // The whole table is replaced, hook included, so the hook has to be set again after it. The
  // reference returned is to the member of the state and stays good, but the next call changes
  // what it shows.
  state.files = data::campaign::campaign_asset_files(assets);
  state.files.message = [](void*, const char* text) { last_message = text; };
  return state.files;
}

std::vector<std::string> names_of_side(CampaignState& campaign, AssetStore& assets, i32 side) {
  return data::campaign::campaign_load_names(install_files(campaign, assets), side_words[side != 0]);
}

// Gives row 0 when the usual name isn't there, even for an empty list. The row may thus not exist,
// which load_campaign_missions checks.
std::size_t usual_campaign(const std::vector<std::string>& names, i32 side) {
  const std::string_view usual = side ? "Core Campaign" : "Arm Campaign";
  const auto found = std::ranges::find_if(names, [&](const auto& name) { return base::same_letters(name, usual); });
  return found == names.end() ? 0 : static_cast<std::size_t>(found - names.begin());
}

bool lists_shown(const Runtime& runtime) {
  return runtime.state.screen == Screen::new_campaign || runtime.state.screen == Screen::any_mission;
}

// Hands its argument back, so that a caller can return the outcome in the same line as it reports
// it. On success the status text isn't touched.
bool told(Runtime& runtime, bool done) {
  if (!done) runtime.state.status_text = "campaign restart: " + last_message;
  return done;
}

}  // namespace

// The two sessions differ in kind from the start: one for campaigns, one for the map of a
// skirmish.
CampaignState::CampaignState() {
  campaign_file_construct(campaign, data::campaign::SessionKind::campaign, {});
  campaign_file_construct(map_session, data::campaign::SessionKind::skirmish, {});
}

CampaignState& campaign_state(Runtime& runtime) { return runtime.campaign.make(); }

// The environment points to the file table in the state, which is rebuilt here. It is made for one
// use rather than kept, since a later call rebuilds the table under it.
CampaignEnv campaign_env(Runtime& runtime) {
  CampaignEnv env;
  env.files = &install_files(campaign_state(runtime), runtime.assets);
  env.difficulty = frontend_session(runtime).preferences.difficulty;
  env.difficulty_names = frontend_hosts(runtime).difficulty_names();
  return env;
}

bool side_has_campaign(CampaignState& campaign, AssetStore& assets, i32 side) {
  return !names_of_side(campaign, assets, side).empty();
}
bool side_has_campaign(CampaignState& state, AssetStore& assets, i32 side, std::string_view name) {
  return std::ranges::any_of(names_of_side(state, assets, side),
                             [&](const std::string& campaign) { return base::same_letters(campaign, name); });
}

void discover_campaigns(Runtime& runtime, bool listed) {
  CampaignState& state = campaign_state(runtime);
  // Brings the preference down to 0 or 1: a value other than 1 counts as side 0.
  const i32 side = frontend_session(runtime).preferences.side == 1;
  state.campaign_names = names_of_side(state, runtime.assets, side);
  state.selected_campaign = listed ? 0 : usual_campaign(state.campaign_names, side);
  load_campaign_missions(runtime, state.selected_campaign);
  fill_campaign_lists(runtime);
}

void load_campaign_missions(Runtime& runtime, std::size_t campaign) {
  CampaignState& state = campaign_state(runtime);
  // The old lists are cleared before anything can fail, so a campaign that is missing or
  // unreadable leaves empty lists and not the missions of the one before.
  state.mission_titles.clear();
  state.mission_files.clear();
  state.mission_numbers.clear();
  state.selected_mission = 0;
  if (campaign >= state.campaign_names.size()) return;
  if (!campaign_load_file(state.campaign, campaign_env(runtime), state.campaign_names[campaign])) {
    std::fprintf(stderr, "campaign file unavailable: %s\n", last_message.c_str());
    return;
  }
  const auto titles = campaign_load_mission_titles(state.campaign, data::languages::installed_word());
  for (std::size_t i = 0; i < std::min(titles.size(), data::campaign::max_missions); ++i) {
    auto file = campaign_mission_file(state.campaign, static_cast<i32>(i));
    // A mission without a map gets no row, but keeps its number: if 0 and 2 have maps and 1 has
    // none, the numbers are {0, 2} and row 1 is mission 2. They rise from row to row, which
    // select_mission needs for its search.
    if (!file) continue;
    state.mission_titles.push_back(titles[i]);
    state.mission_files.push_back(std::move(*file));
    state.mission_numbers.push_back(static_cast<i32>(i));
  }
}

void fill_campaign_lists(Runtime& runtime) {
  // On other screens the state may change without their widgets being touched; the end panel fills
  // its own list of missions.
  if (!lists_shown(runtime)) return;
  const CampaignState& state = campaign_state(runtime);
  fill_frontend_list(runtime, campaigns, state.campaign_names.size());
  select_frontend_list_row(runtime, campaigns, state.selected_campaign);
  fill_frontend_list(runtime, missions, state.mission_titles.size());
  select_frontend_list_row(runtime, missions, state.selected_mission);
}

bool select_campaign_list_row(Runtime& runtime, std::string_view list, f32 y) {
  CampaignState& state = campaign_state(runtime);
  const auto row = frontend_list_row_at(runtime, list, y);
  const bool campaign = list == campaigns;
  // The row comes from the pointer's height, so it is checked against the rows there are before it
  // is used as an index.
  if (!row || *row >= (campaign ? state.campaign_names : state.mission_titles).size()) return false;
  select_frontend_list_row(runtime, list, *row);
  // A click on the campaign already selected doesn't load it again, since loading would put the
  // mission back to the first row.
  if (!campaign) {
    state.selected_mission = *row;
  } else if (std::exchange(state.selected_campaign, *row) != *row) {
    load_campaign_missions(runtime, *row);
    fill_frontend_list(runtime, missions, state.mission_titles.size());
  }
  rebuild_surface(runtime);
  return true;
}

void step_campaign_list(Runtime& runtime, bool down) {
  CampaignState& state = campaign_state(runtime);
  const std::string list = frontend_view(runtime).focused_list;
  const bool campaign = base::same_letters(list, campaigns);
  if (!campaign && !base::same_letters(list, missions)) return;
  const auto row = step_frontend_list_row(runtime, list, down);
  if (!row) return;
  if (!campaign) {
    if (*row < state.mission_titles.size()) state.selected_mission = *row;
  } else if (*row < state.campaign_names.size() &&
             (std::exchange(state.selected_campaign, *row) != *row || runtime.state.screen == Screen::any_mission)) {
    // Reached when the campaign changed, and on the any mission screen also when it didn't. The
    // selected mission goes back to row 0 there too.
    load_campaign_missions(runtime, *row);
    fill_frontend_list(runtime, missions, state.mission_titles.size());
  }
  rebuild_surface(runtime);
}

// A started campaign comes first. Otherwise the name held by map_session tells which map was read
// last, and the map is read again only when another one is selected.
CampaignFile* match_map_context(Runtime& runtime) {
  CampaignState& state = campaign_state(runtime);
  if (state.session_active) return &state.campaign;
  const std::string& map = selected_map(runtime).name;
  if (map.empty()) return nullptr;
  if (base::same_letters(state.map_session.mission_name, map)) return &state.map_session;
  CampaignEnv env = campaign_env(runtime);
  env.difficulty_names = {};
  if (campaign_select_mission(state.map_session, env, map)) return &state.map_session;
  // Without this, a map that failed could look like one already read at the next call; with the
  // name empty, it is tried again.
  state.map_session.mission_name.clear();
  return nullptr;
}

std::string bound_mission_title(Runtime& runtime) {
  const CampaignFile& campaign = campaign_state(runtime).campaign;
  const auto title = campaign_mission_title(campaign, campaign.mission_index, data::languages::installed_word());
  return title.value_or(campaign.mission_name);
}

// Cuts the part before ": " when it is digits alone. In "12: Landfall" the colon and the first
// character that is no digit are both at 2, so the text from 4 on remains. "Act 2: Dawn" stays
// whole, its first such character being at 0.
std::string title_without_number(const std::string& title) {
  const std::size_t colon = title.find(": ");
  return colon == title.npos || title.find_first_not_of("0123456789") != colon ? title : title.substr(colon + 2);
}

bool reload_campaign_file(Runtime& runtime) {
  CampaignState& state = campaign_state(runtime);
  // Copied, because the name belongs to the very object that is loaded anew.
  const std::string name = state.campaign.campaign_name;
  return told(runtime, campaign_load_file(state.campaign, campaign_env(runtime), name));
}

bool bind_campaign_mission(Runtime& runtime, i32 mission) {
  CampaignState& state = campaign_state(runtime);
  // An old message would otherwise be told as the reason for this failure, or be returned by
  // campaign_problem. The selected row follows only when the binding succeeded.
  last_message.clear();
  const bool bound = campaign_bind_mission(state.campaign, campaign_env(runtime), mission);
  if (bound) select_mission(state, mission);
  return told(runtime, bound);
}

bool bind_selected_mission(Runtime& runtime) {
  const CampaignState& state = campaign_state(runtime);
  const std::size_t row = state.selected_mission;
  // Without a selected row it passes -1, a number that no listed mission has.
  return bind_campaign_mission(runtime, row < state.mission_numbers.size() ? state.mission_numbers[row] : -1);
}

void name_selected_mission(CampaignState& state) {
  const std::size_t row = state.selected_mission;
  if (row >= state.mission_numbers.size()) return;
  CampaignFile& campaign = state.campaign;
  campaign.mission_index = state.mission_numbers[row];
  // Takes the title asked for with an empty language word, or else the name of the mission's file.
  // Nothing is loaded, so this works when binding has failed.
  campaign.mission_name =
      campaign_mission_title(campaign, campaign.mission_index, "").value_or(state.mission_files[row]);
}

// With numbers {0, 2, 5}, mission 2 gives row 1, and the unlisted 3 gives row 2, the next one
// listed. Mission 6 gives 3, past the end, so users of the row check it against the size.
void select_mission(CampaignState& state, i32 mission) {
  const auto& numbers = state.mission_numbers;
  state.selected_mission = static_cast<std::size_t>(std::ranges::lower_bound(numbers, mission) - numbers.begin());
}

// Counts up before it looks, so the given mission itself isn't considered, and passes over those
// without a map. Empty when the campaign ends first.
std::optional<i32> mission_after(const CampaignState& state, i32 mission) {
  while (campaign_has_next_mission(state.campaign, ++mission)) {
    if (campaign_mission_file(state.campaign, mission)) return mission;
  }
  return {};
}

// Refers to the shared message, which the next failure overwrites; copy it to keep it.
const std::string& campaign_problem() { return last_message; }

}  // namespace zq::app
