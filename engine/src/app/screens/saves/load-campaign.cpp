/*
 * Brings back the campaign that a saved game names, then resumes its mission or opens the briefing
 * of the next one. load_saved_campaign goes from campaign to mission, results and unit limit, in
 * an order where the later steps work on what the earlier ones have selected. saved_mission makes
 * the same look-up on a CampaignFile of its own, so a file can be checked while the session's
 * campaign stays as it is. What cannot be found is reported by throwing SaveRefused.
 */
#include "app/screens/saves/load-campaign.h"

#include <algorithm>
#include <cstdio>
#include <exception>

#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/saves/load-match.h"
#include "base/ascii.h"
#include "data/persist/bank.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::app {
namespace {

namespace persist = data::persist;

void choose_campaign(Runtime& runtime, const std::string& name) {
  CampaignState& state = campaign_state(runtime);
  discover_campaigns(runtime);
  const auto found = std::ranges::find_if(state.campaign_names,
                                          [&](const auto& campaign) { return base::same_letters(campaign, name); });
  // A missing name arrives here as an empty one and is refused in its own right, whatever the list
  // holds.
  if (name.empty() || found == state.campaign_names.end()) {
    throw SaveRefused("Invalid savegame file: no campaign '" + name + "'");
  }
  // The position in the list is the campaign's number, so the list must not be rebuilt between the
  // search and this line.
  state.selected_campaign = static_cast<std::size_t>(found - state.campaign_names.begin());
  load_campaign_missions(runtime, state.selected_campaign);
}

// Older games name only the mission's title, which several may share.
bool find_mission(Runtime& runtime, data::campaign::CampaignFile& campaign, persist::Bank& bank,
                  const std::string& title) {
  const std::string file = persist::bank_get_text(bank, "MissionFile").value_or("");
  const i32 number = persist::bank_get_int(bank, "MissionNumber", -1);
  if (file.empty()) return campaign_select_mission(campaign, campaign_env(runtime), title);
  // The number counts only while it still leads to the saved file. If mission 4 was saved with
  // file "a" and the campaign now has "b" there, the mission is looked up by "a" instead. A number
  // without a mission gives an empty text, which cannot match, as `file` is not empty here.
  return base::same_letters(campaign_mission_file(campaign, number).value_or(""), file)
             ? campaign_bind_mission(campaign, campaign_env(runtime), number)
             : campaign_select_mission(campaign, campaign_env(runtime), file);
}

void bind_saved_mission(Runtime& runtime, data::campaign::CampaignFile& campaign, persist::Bank& bank) {
  const std::string title = persist::bank_get_text(bank, "Mission").value_or("");
  // The message names the title even when the search went by file, since the title is what a
  // player knows.
  if (find_mission(runtime, campaign, bank, title)) return;
  throw SaveRefused("Invalid savegame file: no mission '" + title + "'");
}

void choose_mission(Runtime& runtime, persist::Bank& bank) {
  CampaignState& state = campaign_state(runtime);
  bind_saved_mission(runtime, state.campaign, bank);
  // Needs the index that the binding has just set.
  select_mission(state, state.campaign.mission_index);
}

void open_briefing(Runtime& runtime) {
  runtime.state.screen = Screen::any_mission;
  show_mission_briefing(runtime);
  // show_mission_briefing tells success only by changing the screen. If the screen is not the
  // briefing, the status text is taken as the reason, and the screen goes back to single player
  // before the throw.
  if (runtime.state.screen == Screen::briefing) return;
  runtime.state.screen = Screen::single_player;
  throw SaveRefused(runtime.state.status_text);
}

// Turns a failure of the start, or of `restore` within it, into a SaveRefused, so the player is
// told that the campaign start failed.
void resume_mission(Runtime& runtime, const std::function<void()>& restore) {
  try {
    resume_campaign_mission(runtime, restore);
  } catch (const std::exception& error) {
    const std::string why = std::string{"campaign start: "} + error.what();
    std::fprintf(stderr, "unsupported operation: %s\n", why.c_str());
    throw SaveRefused("Saved campaign start failed: " + why);
  }
}

}  // namespace

data::campaign::CampaignFile saved_mission(Runtime& runtime, persist::Bank& bank) {
  // Selects the summary itself and leaves it selected; a caller that was reading another account
  // must select that again.
  persist::bank_select_account(bank, "Summary");
  const std::string name = persist::bank_get_text(bank, "Campaign").value_or("");
  data::campaign::CampaignFile campaign;
  campaign_file_construct(campaign, data::campaign::SessionKind::campaign, {});
  if (!campaign_load_file(campaign, campaign_env(runtime), name)) {
    throw SaveRefused("Invalid savegame file: no campaign '" + name + "'");
  }
  bind_saved_mission(runtime, campaign, bank);
  return campaign;
}

u16 saved_unit_limit(const persist::Bank& bank) {
  const i32 limit = persist::bank_get_int(bank, "maxunits", 0);
  // The range is checked before the cast, which would otherwise wrap: 70000 would become 4464. The
  // unit pool must also have a size for the limit.
  const bool buildable = limit > 0 && limit <= 0xFFFF && sim::unit_spawn::unit_pool_size(static_cast<u16>(limit));
  return buildable ? static_cast<u16>(limit) : u16{0};
}

void adopt_mission_results(FrontendSession& session, const persist::Bank& bank) {
  const std::string letters = persist::bank_get_text(bank, "Thumbs").value_or("");
  auto& state = session.state;
  // Reset first, so that a text of the wrong length, or none, leaves blank results and not those
  // of the campaign played before.
  ui::frontend_state::game_entry::reset_mission_results(state);
  if (letters.size() == state.mission_results.size()) std::ranges::copy(letters, state.mission_results.begin());
}

std::string load_saved_campaign(Runtime& runtime, persist::Bank& bank, const std::function<void()>& restore) {
  persist::bank_select_account(bank, "Summary");
  auto& preferences = frontend_session(runtime).preferences;
  preferences.side = persist::bank_get_int(bank, "Side", 0) != 0;
  // Keeps the value within the three difficulties: 5 becomes 2, and -1 becomes 0.
  preferences.difficulty = std::clamp(persist::bank_get_int(bank, "Difficulty", 0), 0, 2);
  const std::string mission = persist::bank_get_text(bank, "Mission").value_or("");
  choose_campaign(runtime, persist::bank_get_text(bank, "Campaign").value_or(""));
  choose_mission(runtime, bank);
  adopt_mission_results(frontend_session(runtime), bank);

  const bool between = persist::bank_get_int(bank, "BetweenMissions", 0) != 0;
  // Must be in place before resume_mission makes the match. Between missions there are no saved
  // units, so the limit of the next mission stands.
  if (const u16 limit = saved_unit_limit(bank); limit && !between) {
    campaign_state(runtime).campaign.unit_limit = limit;  // the units are numbered by it
  }
  between ? open_briefing(runtime) : resume_mission(runtime, restore);
  campaign_state(runtime).briefing.return_screen = Screen::single_player;
  // The empty text tells the caller that a match exists, whose camera and clock can then be used.
  return between ? mission : "";
}

}  // namespace zq::app
