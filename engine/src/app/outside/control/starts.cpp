// Starts: a client begins a skirmish of one against one, or a mission, in place of whatever runs.
#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/match-menus.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/match-entry.h"
#include "app/outside/control/control-state.h"
#include "app/outside/control/duel.h"
#include "app/outside/control/installed-campaigns.h"
#include "app/outside/control/parameters.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "base/ascii.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace local_control;
namespace game_entry = ui::frontend_state::game_entry;

constexpr i32 match_app_mode = 6;

// --- What is asked for ---

bool names(const std::string& installed, std::string_view asked) {
  return base::same_letters(as_utf8(installed), asked);
}

// A name from `faction_names` fixes the side by its place in that list, so the second name means
// side 1 whatever the table calls it. Any other text is compared with the names in the side table
// itself. No match throws, which the caller's `answer_or` turns into "start_failed".
i32 side_of_faction(Runtime& runtime, std::string_view faction) {
  const data::defs::SideTable& table = side_table(runtime);
  const auto by_number =
      std::ranges::find_if(faction_names, [&](auto name) { return base::same_letters(name, faction); });
  // The bound is the smaller of the stated count and the array's size, so a count larger than the
  // array cannot lead past its end.
  for (i32 side = 0; side < std::min<i64>(table.count, std::ssize(table.sides)); ++side) {
    const SideDef& definition = table.sides[side];
    const bool meant =
        by_number != std::end(faction_names) ? side == by_number - faction_names : names(definition.name, faction);
    // A row counts as installed when both its name and its commander are filled in. A fixed
    // faction name whose row is blank therefore falls through to the throw.
    if (meant && definition.name[0] && definition.commander[0]) return side;
  }
  throw std::invalid_argument("requested faction is not installed");
}

// The lower bound is the mod profile's own, or the default without a profile. The upper bound is
// the larger of the profile's maximum and 1500: a profile that stops at 500 still accepts 1500,
// and one that goes to 4000 accepts 4000.
u16 read_unit_limit(const Runtime& runtime, const Request& request) {
  constexpr i64 most_in_settings = 1500;
  const auto* profile = mod_profile(runtime);
  const auto range = profile ? profile->limits.units_per_player : data::limits::UnitsPerPlayer{};
  return static_cast<u16>(required_integer(request, "unit_limit", range.min, std::max<i64>(range.max, most_in_settings),
                                           "unit_limit is outside the installed native settings range"));
}

// --- Starting. What is thrown here becomes "start_failed" ---

// The running match reads the selected map and the bound mission, so it goes before they change.
void make_way(Runtime& runtime) {
  // Asked first, while nothing has been closed yet, so a refusal here leaves the running game as
  // it was.
  if (refuse_incomplete_mod_start(runtime, false)) throw std::runtime_error("the installed game cannot start a match");
  leave_battle_room(runtime);
  close_match_menu_panels(runtime);
  if (runtime.state.screen == Screen::briefing) stop_briefing_audio(sounds(runtime));
  if (runtime.match) leave_match(runtime);
}

// Entering a match reports its failure through the runtime's state and not by a return value, so
// both start paths check here before they answer. A match whose sight is blocked counts as not
// entered.
void require_entered(Runtime& runtime) {
  if (!runtime.match || match_content(runtime).sight_blocked) throw std::runtime_error(runtime.state.status_text);
}

// What the request alone can get wrong is read and looked up before `make_way`, so a bad map or
// faction ends nothing. From `make_way` on, the old match is gone and failures are thrown. The
// first side is the local player's, the second the opponent's.
Result start_duel(Runtime& runtime, const Request& request, i32 difficulty) {
  const std::string wanted = required_text(request, "map");
  const std::string faction = required_text(request, "faction"),
                    enemy_faction = required_text(request, "enemy_faction");
  const std::array<i32, 2> sides{side_of_faction(runtime, faction), side_of_faction(runtime, enemy_faction)};
  // The value is dropped, as 1 is the one number accepted, but a request must still state it.
  required_integer(request, "opponents", 1, 1, "this skirmish start supports one opponent");
  const u16 unit_limit = read_unit_limit(runtime, request);
  FrontendSession& session = frontend_session(runtime);
  const auto listed =
      std::ranges::find_if(session.skirmish_maps, [&](const auto& name) { return names(name, wanted); });
  if (listed == session.skirmish_maps.end())
    return failure("not_found", "map is not in the installed skirmish catalog");
  // Copied, so that the name does not hang on an iterator into the session's list while the old
  // match is closed and the map is selected.
  const std::string map = *listed;

  make_way(runtime);
  session.state.player_count = 2;
  // The player count is set just before this, and a map that is listed can still be refused here
  // if it seats fewer than two.
  if (!select_map(runtime, map) || map_player_capacity(runtime, 2) < 2) {
    throw std::runtime_error("installed map lacks a two-player start-position schema");
  }
  seat_duel(runtime, map, sides);
  session.preferences.difficulty = session.preferences.skirmish_difficulty = difficulty;
  // The session remembers the local player's side, which `start_mission` later reads to choose
  // between the sides of a campaign that offers both.
  session.preferences.side = sides[0];
  start_skirmish(runtime, unit_limit);
  require_entered(runtime);
  enter_match_view(runtime);
  return success(object({{"kind", string("skirmish")},
                         {"map", string(as_utf8(map))},
                         {"faction", string(faction)},
                         {"enemy_faction", string(enemy_faction)},
                         {"unit_limit", integer(unit_limit)}}));
}

// Tried on a copy, so that a mission that isn't there ends nothing.
bool has_mission(Runtime& runtime, const std::string& name, i32 mission, i32 difficulty) {
  // The environment is a copy and the campaign a local, so the difficulty set here does not reach
  // the session, and a failed load leaves the campaign screen's state alone.
  data::campaign::CampaignEnv env = campaign_env(runtime);
  env.difficulty = difficulty;
  data::campaign::CampaignFile campaign;
  campaign_file_construct(campaign, data::campaign::SessionKind::campaign, env);
  return campaign_load_file(campaign, env, name) && campaign_bind_mission(campaign, env, mission);
}

Result start_mission(Runtime& runtime, const Request& request, i32 difficulty) {
  const std::string wanted = required_text(request, "campaign");
  // This bounds the index by what a campaign can hold at most. Whether the chosen campaign has
  // that mission is settled later by `has_mission`.
  const i32 mission = static_cast<i32>(required_integer(request, "mission", 0, data::campaign::max_missions - 1,
                                                        "mission must be a zero-based installed mission index"));
  const std::vector<CampaignChoice> choices = installed_campaigns(*campaign_env(runtime).files);
  const auto choice = std::ranges::find_if(choices, [&](const auto& one) { return names(one.name, wanted); });
  if (choice == choices.end()) return failure("not_found", "campaign is not in the installed catalog");
  FrontendSession& session = frontend_session(runtime);
  // False picks the first faction name, true the second. A campaign not meant for side 0 gives the
  // second; one meant for both gives the second only if the player's side is 1, and otherwise the
  // first.
  const bool second = !choice->for_side[0] || (session.preferences.side == 1 && choice->for_side[1]);
  const i32 side = side_of_faction(runtime, faction_names[second]);
  if (!has_mission(runtime, choice->name, mission, difficulty))
    return failure("not_found", "installed campaign mission could not be loaded");

  make_way(runtime);
  session.preferences.difficulty = difficulty;
  session.preferences.side = side;
  keep_player_skirmish_settings(session);
  CampaignState& state = campaign_state(runtime);
  // The names are rebuilt from the same `choices` in the same order, so the place of `choice` in
  // that vector is also its index in the state. Filtering or sorting one of the two would select
  // another campaign.
  state.campaign_names.clear();
  for (const CampaignChoice& one : choices) state.campaign_names.push_back(one.name);
  state.selected_campaign = static_cast<std::size_t>(choice - choices.begin());
  load_campaign_missions(runtime, state.selected_campaign);
  // The titles that were loaded must be as many as the campaign file counts, or the list and the
  // mission indexes would not agree.
  if (std::ssize(state.mission_titles) != campaign_count_missions(state.campaign))
    throw std::runtime_error("installed campaign mission list is incomplete");
  game_entry::reset_mission_results(session.state);
  // The order counts: earlier results are cleared, the mission is bound, and then
  // `resume_campaign_mission` enters what was bound.
  if (!bind_campaign_mission(runtime, mission)) throw std::runtime_error(runtime.state.status_text);
  resume_campaign_mission(runtime, {});
  require_entered(runtime);
  return success(object({{"kind", string("campaign")},
                         {"campaign", string(as_utf8(choice->name))},
                         {"mission", integer(mission)},
                         {"map", string(as_utf8(selected_map(runtime).name))}}));
}

}  // namespace

Result local_control_start(Runtime& runtime, const Request& request) {
  // An exception becomes "start_failed", while a failure that is returned keeps its own code, such
  // as "not_found".
  return answer_or("start_failed", [&] {
    // Any method other than the skirmish start is taken for a mission, so the caller must route
    // just these two here.
    const bool duel = request.method == "session.start_skirmish";
    if (duel) {
      accept_only(request, {"map", "faction", "enemy_faction", "opponents", "difficulty", "unit_limit"});
    } else {
      accept_only(request, {"campaign", "mission", "difficulty"});
    }
    const i32 difficulty =
        static_cast<i32>(required_integer(request, "difficulty", 0, 2, "difficulty must be 0, 1 or 2"));
    Result result = duel ? start_duel(runtime, request, difficulty) : start_mission(runtime, request, difficulty);
    // Leaving here keeps the app mode as it was and keeps the lines below from reading a match
    // that may not exist. A success has passed `require_entered`, so `runtime.match` is set.
    if (result.failed()) return result;
    set_app_mode(runtime, match_app_mode);
    put(result.value, "status", string("started"));
    put(result.value, "difficulty", integer(difficulty));
    put(result.value, "local_player", integer(runtime.match->world.local_player));
    put(result.value, "schema", string(as_utf8(selected_map(runtime).schema_name)));
    return result;
  });
}

}  // namespace zq::app
