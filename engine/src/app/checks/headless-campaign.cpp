/*
 * Starts a campaign mission from the program's options by going through the same steps as the
 * screens: choose the campaign, open the briefing, start the mission. After the briefing and after
 * the start it checks which screen is shown, since the calls themselves return no result, and
 * throws with the status text if it is the wrong one. On the way it can write a picture of the
 * briefing, and at the end it prints the session's settings.
 */
#include "app/checks/headless-campaign.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "app/campaign/campaign-panels.h"
#include "app/campaign/campaign-state.h"
#include "app/campaign/mission-start.h"
#include "app/frontend/frontend-session.h"
#include "app/frontend/frontend-view.h"
#include "app/frontend/screen-loading.h"
#include "app/match-setup/match-content.h"
#include "app/match-setup/meteors.h"
#include "app/match-setup/selected-map.h"
#include "app/output/ppm.h"
#include "app/runtime/runtime.h"
#include "base/ascii.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

// Looks through the campaigns of side 0 and then side 1. The side has to be set before the list is
// discovered, and it stays set to the one where the name was found. If both sides offer the name,
// side 0 wins.
void choose_campaign(Runtime& runtime) {
  CampaignState& state = campaign_state(runtime);
  const std::string& name = runtime.options.campaign;
  for (const u8 side : {u8{0}, u8{1}}) {
    frontend_session(runtime).preferences.side = side;
    discover_campaigns(runtime);
    for (std::size_t i = 0; i < state.campaign_names.size(); ++i) {
      if (!base::same_letters(state.campaign_names[i], name)) continue;
      state.selected_campaign = i;
      return load_campaign_missions(runtime, i);
    }
  }
  throw std::runtime_error("no campaign is named '" + name + "'");
}

void write_stage_snapshot(Runtime& runtime, const std::string& stage) {
  if (runtime.options.snapshot.empty()) return;
  std::filesystem::path file = runtime.options.snapshot;
  // The stage goes between name and extension: run.ppm at stage briefing-2 becomes
  // run-briefing-2.ppm. Without a snapshot option nothing is drawn or written.
  file.replace_extension() += "-" + stage + ".ppm";
  // The surface is rebuilt first, so the file shows the present screen and not the frame drawn
  // before it.
  rebuild_surface(runtime);
  write_ppm(file, frontend_view(runtime).frame);
}

void print_session(Runtime& runtime) {
  const World& world = runtime.match->world;
  const MatchContent& content = match_content(runtime);
  // Features without a name are held in the list as well, but are left out of the printed count.
  const auto named = [](const auto& feature) { return feature.name[0] != 0; };
  std::printf(
      "campaign session: unit limit %u, commander rule %d, visibility %u, surface metal %d, unit types %u, schema "
      "features %td, storms %u\n",
      world.units_per_player, world.commander_rule, world.sight_rules, schema_integer(runtime, "SurfaceMetal", 0),
      world.unit_def_count - 1, std::ranges::count_if(content.mission_features, named),
      match_meteors(runtime).enabled ? 1u : 0u);
}

}  // namespace

std::string start_headless_campaign_mission(Runtime& runtime) {
  const std::string& name = runtime.options.campaign;
  const std::size_t mission = runtime.options.mission.value_or(0);
  load(runtime, offers_any_mission(runtime) ? Screen::any_mission : Screen::new_campaign);
  choose_campaign(runtime);
  CampaignState& state = campaign_state(runtime);
  // Missions are counted from 0, so mission 3 needs at least four titles. The titles are there
  // only once the campaign has been chosen.
  if (mission >= state.mission_titles.size()) {
    throw std::runtime_error(name + " has " + std::to_string(state.mission_titles.size()) + " missions");
  }
  state.selected_mission = mission;
  show_mission_briefing(runtime);
  if (runtime.state.screen != Screen::briefing) {
    throw std::runtime_error("campaign briefing did not open: " + runtime.state.status_text);
  }
  write_stage_snapshot(runtime, "briefing-" + std::to_string(mission));
  start_campaign_mission(runtime);
  // The screen alone is not enough: a match must exist and the campaign must count its session as
  // active. This also makes sure that print_session has a match to read.
  if (runtime.state.screen != Screen::match || !runtime.match || !state.session_active) {
    throw std::runtime_error("campaign Start did not enter the mission: " + runtime.state.status_text);
  }
  const auto& preferences = frontend_session(runtime).preferences;
  std::printf("campaign start: %s mission %zu (%s) side %u difficulty %u\n", name.c_str(), mission,
              state.mission_titles[mission].c_str(), static_cast<u32>(preferences.side),
              static_cast<u32>(preferences.difficulty));
  print_session(runtime);
  return state.mission_titles[mission];
}

}  // namespace zq::app
