// Campaign set-up: the panels on which the player chooses a side, a campaign, a mission and how hard it is.
#pragma once

#include <string_view>
#include <vector>

#include "data/campaigns/campaign.h"
#include "formats/gui-layout.h"
#include "ui/campaign/frontend-host.h"

namespace zq::ui::campaign {

inline constexpr u16 any_mission_unlocked = 1;

struct CampaignSetup {
  i32 side = 0;        // 0 Arm, 1 Core
  u32 difficulty = 0;  // 0 to 2
  u16 mission_flags = 0;
  bool any_mission = false;      // the player may start with any mission
  bool fixed_campaigns = false;  // one for each side at the most, so that there is nothing to choose
  std::vector<std::string> campaign_names, mission_titles;
  std::size_t selected_campaign = 0, selected_mission = 0;
  data::campaign::CampaignFile* file = nullptr;
  data::campaign::CampaignEnv env;
};

void single_player_enter(const CampaignSetup& setup, const FrontendHost* host, std::string_view language);
// `typed`: the last seven letters. The right ones lock and unlock the choice of any mission.
void check_cheat_code(CampaignSetup& setup, const FrontendHost* host, std::string_view typed);
bool goes_on_with_cheat_code(std::string_view typed);  // its last letter, after one at least

void new_game_enter(CampaignSetup& setup, const FrontendHost* host, bool any_mission);
void populate_mission_list(CampaignSetup& setup, const FrontendHost* host);
// Puts the captions of the button "Difficulty" into the order that a mod wants, so that each stage has its own.
void name_difficulties(gui_layout::Layout& layout, const data::match_rules::AiDifficultyNames& names);
void show_difficulty(i32 row, const FrontendHost* host, const data::match_rules::AiDifficultyNames& names);

}  // namespace zq::ui::campaign
