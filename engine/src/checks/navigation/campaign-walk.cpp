// The campaign of the navigation check: a mission from its briefing to its end, saved twice, and the lists of missions.
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/outcome.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "checks/front-end/game-font-requirement.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/navigation/campaign-checks.h"
#include "checks/navigation/navigation-walk.h"
#include "checks/saves/save-checks.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using ui::frontend::SavedGame;

// Opens the briefing and starts the mission by direct calls. Side and difficulty are set to 0
// beforehand, so that the mission does not depend on what the preferences held. It leaves the
// match running, with the extra commander of the build page check in it.
void start_mission(const NavigationWalk& walk) {
  constexpr std::ptrdiff_t fewest_units = 8;
  Runtime& runtime = walk.runtime;
  auto& preferences = frontend_session(runtime).preferences;
  preferences.side = 0;
  preferences.difficulty = 0;
  show_mission_briefing(runtime);
  walk.keep_picture("native-briefing.ppm");
  walk.require(walk.on(Screen::briefing), "campaign Start did not open MSNBRIEF.GUI");
  start_campaign_mission(runtime);
  walk.require(walk.on(Screen::match) && campaign_state(runtime).session_active,
               "navigation check campaign Start did not enter the mission");
  check_player_records(runtime);

  // A unit slot whose type is 0 is empty, so the size of the list says nothing about how many
  // units were placed. The count is taken before the build page check adds its commander, so the
  // eight demanded come from the mission itself.
  const auto placed =
      std::ranges::count_if(runtime.match->state.units, [](const Unit& unit) { return unit.type_index != 0; });
  walk.require(placed >= fewest_units, "navigation check campaign placed too few units");
  walk.keep_picture("native-campaign.ppm");
  std::printf("campaign check: %s placed %td units\n", bound_mission_title(runtime).c_str(), placed);
  check_campaign_build_page(walk);
}

// Wins by writing the victory into the contest, then takes the usual two steps: the outcome is
// presented and then finished, which must lead to the end screen. Nothing has to be played out.
void win_mission(const NavigationWalk& walk) {
  constexpr std::size_t fewest_gadgets = 4;
  Runtime& runtime = walk.runtime;
  const World& world = runtime.match->world;
  // The players are copied while the match is still running, because the end screen is compared
  // with them after the match has been finished.
  const std::vector<Player> players(world.players, world.players + player_count);
  runtime.match->contest->outcome = static_cast<i32>(sim::scenario::Outcome::victory);
  present_match_outcome(runtime);
  finish_match_outcome(runtime);
  walk.require(walk.on(Screen::campaign_end) && frontend_view(runtime).resources.layout.size() >= fewest_gadgets,
               "ENDMSN.GUI did not load campaign result gadgets");
  check_endgame_screen(runtime, walk.reports, players);
  walk.keep_picture("native-campaign-end.ppm");
  // The lambda draws the screen anew, so that the fonts are judged by a drawing made during the
  // check.
  require_game_fonts(runtime, "navigation check: the mission's statistics", [&] { rebuild_surface(runtime); });
}

// Loads both mission lists directly, so it does not matter which menu was open before. It leaves
// the program on the list of any mission.
void visit_mission_lists(const NavigationWalk& walk) {
  constexpr std::size_t fewest_missions = 20;
  Runtime& runtime = walk.runtime;
  const CampaignState& campaign = campaign_state(runtime);
  load(runtime, Screen::new_campaign);
  walk.keep_picture("native-newcamp.ppm");
  const auto* list = widget(runtime, "Campaign");
  // The widget is tested for null before its `active` flag is read. The background's name is
  // compared too, since a list over the wrong picture would otherwise pass.
  walk.require(list && list->common.active && !campaign.campaign_names.empty() &&
                   frontend_session(runtime).background.name == "newcampaign4",
               "new campaign did not list the campaigns over newcampaign4");
  std::puts("new campaign check: campaign list over newcampaign4");

  load(runtime, Screen::any_mission);
  walk.keep_picture("native-anymsn.ppm");
  discover_campaigns(runtime);  // the first one listed may be short
  // Looks at the campaign state after `discover_campaigns` has run, and wants at least 20 titles,
  // not just a list that is not empty.
  walk.require(!campaign.campaign_names.empty() && campaign.mission_titles.size() >= fewest_missions,
               "any mission did not list campaign missions");
  std::printf("any mission check: %zu campaigns, %zu missions\n", campaign.campaign_names.size(),
              campaign.mission_titles.size());
}

}  // namespace

// The order carries the check: the first save needs the running match, the second the end screen
// of the won mission, and the lists come last because they leave the campaign's screens.
void walk_through_campaign(const NavigationWalk& walk) {
  Runtime& runtime = walk.runtime;
  start_mission(walk);
  // Kept as a string of its own, because the campaign moves on to the next mission while the title
  // of the played one is still needed for both comparisons.
  const std::string played = bound_mission_title(runtime);
  const SavedGame running = check_save_dialog(walk, "NAVMATCH");
  walk.require(
      running.kind == ui::frontend::SavedGameKind::campaign && !running.between_missions && running.mission == played,
      "the in-match save is not the running campaign mission");

  win_mission(walk);
  check_campaign_advance(walk);
  const SavedGame between = check_save_dialog(walk, "NAVBETWEEN");
  // The second save must be marked as between missions and name another mission than the one
  // played. The finished game must also still be there, as saving is not to use it up.
  walk.require(between.between_missions && between.mission != played && runtime.endgame.make().match,
               "the ENDMSN save does not name the next mission between missions");
  // Has to run while the end panel is open, so it stands before the lists, which load other
  // screens.
  check_end_panel_load_cancel(runtime);
  visit_mission_lists(walk);
}

}  // namespace zq::app
