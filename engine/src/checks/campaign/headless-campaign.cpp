/*
 * Takes a campaign from its name to a running mission, and from a decided mission to the next one.
 * Starting picks the campaign and mission, opens the briefing and enters the match; advancing goes
 * through the outcome title and the end screen, then clicks its way through the next briefing.
 * After each change of screen the code tests where it has arrived and throws if it is elsewhere.
 * Pictures of the stages are written on the way when a snapshot path is set.
 */
#include "checks/campaign/headless-campaign.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/match/menus/outcome.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/meteors.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/text/game-text.h"
#include "base/ascii.h"
#include "checks/campaign/end-screen-steps.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

// The campaigns are discovered anew for each side, so the side has to be set first. The first name
// that matches wins, and the preferences keep the side it was found under, which the mission then
// starts with.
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
  // Drops the extension and appends the stage to the bare name: run.ppm at stage end-0 becomes
  // run-end-0.ppm beside it.
  file.replace_extension() += "-" + stage + ".ppm";
  rebuild_surface(runtime);
  write_ppm(file, runtime.state.screen == Screen::match ? match_frame_to_keep(runtime) : frontend_view(runtime).frame);
}

void print_session(Runtime& runtime) {
  const World& world = runtime.match->world;
  const MatchContent& content = match_content(runtime);
  // Feature entries with an empty name are unused and are left out of the count.
  const auto named = [](const auto& feature) { return feature.name[0] != 0; };
  std::printf(
      "campaign session: unit limit %u, commander rule %d, visibility %u, surface metal %d, unit types %u, schema "
      "features %td, storms %u\n",
      world.units_per_player, world.commander_rule, world.sight_rules, schema_integer(runtime, "SurfaceMetal", 0),
      world.unit_def_count - 1, std::ranges::count_if(content.mission_features, named),
      match_meteors(runtime).enabled ? 1u : 0u);
}

std::string as_utf8(const Runtime& runtime, std::string_view text) {
  return present::decode_game_text(text, game_text_utf8(runtime));
}

// False when the campaign has ended without it.
bool reach_end_panel(Runtime& runtime, std::size_t mission) {
  present_match_outcome(runtime);
  write_stage_snapshot(runtime, "outcome-" + std::to_string(mission));
  step_outcome_to_end_screen(runtime);
  // Reached either because the title went away or because the steps ran out, so the screen is what
  // tells success from failure.
  if (runtime.state.screen != Screen::campaign_end) {
    throw std::runtime_error("the finished mission did not open the end screen: " + runtime.state.status_text);
  }
  if (step_end_screen_to_panel(runtime)) return true;
  // A false answer has two meanings. Still on the end screen, the steps ran out, which is an
  // error; on another screen, the campaign has ended without a panel.
  if (runtime.state.screen == Screen::campaign_end) throw std::runtime_error("the end screen did not reach its panel");
  return false;
}

// Needs the end screen's panel with an active Start. The first click opens the next briefing, the
// second enters its match.
std::string start_next_mission(Runtime& runtime, u64 run_tick) {
  const CampaignState& state = campaign_state(runtime);
  exercise_click(runtime, "Start");
  if (runtime.state.screen != Screen::briefing) {
    throw std::runtime_error("the end screen's Start did not open the next briefing: " + runtime.state.status_text);
  }
  // The state is a reference, so after the click this is the number of the new mission, not of the
  // one just left.
  write_stage_snapshot(runtime, "briefing-" + std::to_string(state.selected_mission));
  exercise_click(runtime, "Start");
  if (!in_campaign_mission(runtime)) {
    throw std::runtime_error("the next briefing's Start did not enter the mission: " + runtime.state.status_text);
  }
  const std::string& name = state.mission_titles.at(state.selected_mission);
  std::printf("campaign advance: run tick %zu: mission %zu (%s), %s\n", static_cast<std::size_t>(run_tick),
              state.selected_mission, as_utf8(runtime, name).c_str(),
              as_utf8(runtime, state.campaign.mission_name).c_str());
  return name;
}

}  // namespace

// The match screen alone is not enough, since a skirmish shows it too; the campaign session has to
// be active as well.
bool in_campaign_mission(Runtime& runtime) {
  return runtime.state.screen == Screen::match && runtime.match && campaign_state(runtime).session_active;
}

// The order matters: the campaign is chosen before the mission number is checked against its
// titles, and the mission is selected before the briefing is shown.
std::string start_headless_campaign_mission(Runtime& runtime) {
  const std::string& name = runtime.options.campaign;
  const std::size_t mission = runtime.options.mission.value_or(0);
  load(runtime, offers_any_mission(runtime) ? Screen::any_mission : Screen::new_campaign);
  choose_campaign(runtime);
  CampaignState& state = campaign_state(runtime);
  // Missions are numbered from 0, so a campaign with 5 missions accepts 0 to 4 and refuses 5.
  if (mission >= state.mission_titles.size()) {
    throw std::runtime_error(name + " has " + std::to_string(state.mission_titles.size()) + " missions");
  }
  state.selected_mission = mission;
  // A reference, read only for the report below; the side in it is the one choose_campaign settled
  // on.
  const auto& preferences = frontend_session(runtime).preferences;
  show_mission_briefing(runtime);
  if (runtime.state.screen != Screen::briefing) {
    throw std::runtime_error("campaign briefing did not open: " + runtime.state.status_text);
  }
  write_stage_snapshot(runtime, "briefing-" + std::to_string(mission));
  start_campaign_mission(runtime);
  if (!in_campaign_mission(runtime)) {
    throw std::runtime_error("campaign Start did not enter the mission: " + runtime.state.status_text);
  }
  std::printf("campaign start: %s mission %zu (%s) side %u difficulty %u\n", name.c_str(), mission,
              as_utf8(runtime, state.mission_titles[mission]).c_str(), static_cast<u32>(preferences.side),
              static_cast<u32>(preferences.difficulty));
  print_session(runtime);
  return state.mission_titles[mission];
}

// Sets only the side and the difficulty; which campaign and mission are played depends on what the
// campaign state holds at the call.
void start_first_campaign_mission(Runtime& runtime) {
  frontend_session(runtime).preferences.side = 0;
  frontend_session(runtime).preferences.difficulty = 0;
  show_mission_briefing(runtime);
  start_campaign_mission(runtime);
  if (runtime.state.screen != Screen::match || !runtime.match)
    throw std::runtime_error("benchmark campaign Start did not enter the mission");
}

// The mission must be decided and its match still loaded. An empty answer covers a loss, the last
// mission and an end screen that was left early; the printed line tells which.
std::string advance_headless_campaign(Runtime& runtime, u64 run_tick) {
  // Number, name and result are taken before the end screen is reached, because the match is left
  // on the way there.
  const std::size_t mission = campaign_state(runtime).selected_mission;
  const std::string name = campaign_state(runtime).campaign.mission_name;
  const bool won = runtime.match->contest->outcome == static_cast<i32>(sim::scenario::Outcome::victory);
  if (!reach_end_panel(runtime, mission)) {
    std::printf("campaign end: the end screen of %s left for frontend state %u\n", name.c_str(),
                static_cast<u32>(frontend_session(runtime).state.state));
    return {};
  }
  write_stage_snapshot(runtime, "end-" + std::to_string(mission));
  const auto* start = widget(runtime, "Start");
  // A missing Start and an inactive one both mean that nothing is offered.
  const bool offered = start && start->common.active;
  // Start is clicked only after a victory. After a defeat it would offer the same mission again,
  // and the run could repeat it without end.
  if (won && offered) return start_next_mission(runtime, run_tick);
  if (won) {
    std::printf("campaign end: no mission follows %s\n", name.c_str());
  } else {
    std::printf("campaign end: %s was lost; Start %s mission %zu again\n", name.c_str(),
                offered ? "offers" : "does not offer", mission);
  }
  return {};
}

}  // namespace zq::app
