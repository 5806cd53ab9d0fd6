/*
 * Starts a campaign mission, either the one chosen in the menus or one that a saved game resumes.
 * Both ways mark the session active and then share start, which loads the map, sets up the two
 * players, bootstraps the match, restores saved state if there is any, and enters the match view.
 * Both take the mark back and tear down a match already built when this fails. They differ in the
 * report: a fresh start shows a message, while a resumed one passes the exception on to its
 * caller.
 */
#include "app/screens/campaign/mission-start.h"

#include <cstdio>
#include <exception>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/bootstrap.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/mods/start-gaps.h"
#include "assets/store/asset-store.h"
#include "formats/decoded.h"

namespace zq::app {
namespace {

namespace controller = ui::frontend_state::game_entry::controller;

constexpr i32 start_position = sim::unit_spawn::StartMarker::start_position;

std::string_view text_of(const AssetData& file) {
  return {reinterpret_cast<const char*>(file.bytes.data()), file.bytes.size()};
}

// Gathers the starts of all schemas into one list, not just those of the mission's schema. A map
// without starts gets one marker numbered 0 at the origin, so the list is never empty.
std::vector<sim::unit_spawn::StartMarker> all_starts(const formats::ota::MapMetadata& metadata) {
  std::vector<sim::unit_spawn::StartMarker> markers;
  for (const auto& schema : metadata.schemas) {
    for (const auto& start : schema.starts) markers.push_back({start_position, start.number, start.x, start.z});
  }
  if (markers.empty()) markers.push_back({start_position, 0, 0, 0});
  return markers;
}

// The player against one computer, with what the mission gives them.
void configure_campaign_players(Runtime& runtime) {
  FrontendSession& session = frontend_session(runtime);
  const auto& mission = campaign_state(runtime).campaign;
  // Must come before the roster is overwritten below, or the player's own skirmish setup would be
  // lost.
  keep_player_skirmish_settings(session);
  auto& roster = session.skirmish;
  roster.slots = {};
  roster.slot_count = 2;
  for (i32 i = 0; i < 2; ++i) {
    auto& slot = roster.slots[static_cast<std::size_t>(i)];
    slot.controller = i ? controller::computer : controller::human;
    // Gives the two players opposite sides: preference 0 makes the human 0 and the computer 1, and
    // any other preference makes them 1 and 0.
    slot.side = (session.preferences.side != 0) != (i != 0);
    slot.ally_group = slot.color = i;
    slot.metal = trunc_i32(mission.metal[i]);
    slot.energy = trunc_i32(mission.energy[i]);
  }
  session.state.player_count = 2;
}

// A type of its own, so that a missing map can be told to the player without the prefix and log
// line that other failures get. It is thrown before the bootstrap.
struct MissingMap : std::runtime_error {
  using std::runtime_error::runtime_error;
};

// Expects a bound mission and an active session. An empty restore means a fresh match.
void start(Runtime& runtime, const std::function<void()>& restore) {
  const auto& mission = campaign_state(runtime).campaign;
  const std::string file = campaign_mission_file(mission, mission.mission_index).value_or("");
  if (!load_campaign_map(campaign_state(runtime), selected_map(runtime), runtime.assets, file)) {
    throw MissingMap("Campaign mission map '" + file + "' is not available");
  }
  configure_campaign_players(runtime);
  MatchBootstrap request;
  request.unit_limit = campaign_state(runtime).campaign.unit_limit;
  request.local_plays = request.mission = true;
  request.resuming = static_cast<bool>(restore);
  bootstrap_match(runtime, request);
  // The bootstrap can return without a match, and then there is nothing to restore or show.
  if (!runtime.match) return;
  // Saved state goes in before the view opens, so the view is entered with the restored match.
  if (restore) restore();
  enter_match_view(runtime);
}

void refuse(Runtime& runtime, const std::string& why) {
  runtime.state.status_text = why;
  show_frontend_message(runtime, why, 320);
}

}  // namespace

// Returns false when the name is empty or either map file is missing, but throws when a file is
// there and can't be parsed.
bool load_campaign_map(const CampaignState& campaign, SelectedMap& state, AssetStore& assets, const std::string& name) {
  // Drops only the last extension: "a.b.ota" becomes "a.b", and a name without a dot stays whole.
  const std::string stem = name.substr(0, name.rfind('.'));
  auto terrain = assets.try_read("maps/" + stem + ".tnt");
  const auto description = assets.try_read("maps/" + stem + ".ota");
  if (stem.empty() || !terrain || !description) return false;
  SelectedMap map;
  map.name = stem;
  map.metadata =
      ui::decoded::require(formats::ota::parse(text_of(*description)), "cannot parse campaign mission metadata");
  map.terrain =
      ui::decoded::require(formats::tnt::parse(std::move(terrain->bytes)), "cannot parse campaign mission terrain");
  formats::tdf::ParseError error;
  if (!map.scenario.emplace().parse(text_of(*description), &error)) {
    throw std::runtime_error("cannot parse campaign scenario definitions: " + formats::tdf::describe(error));
  }
  map.start_markers = all_starts(*map.metadata);
  map.schema_name = campaign.campaign.schema_name;
  // The new map is built aside and moved in last, so a failure above leaves the previous selection
  // untouched.
  state = std::move(map);
  return true;
}

void start_campaign_mission(Runtime& runtime) {
  if (refuse_incomplete_mod_start(runtime, false)) return;
  CampaignState& state = campaign_state(runtime);
  if (state.mission_files.empty()) discover_campaigns(runtime);
  // Also catches a search that found no campaigns, since the size is then 0.
  if (state.selected_mission >= state.mission_files.size()) {
    return refuse(runtime, "The requested campaign has no mission file.");
  }
  if (!bind_selected_mission(runtime)) {
    return refuse(runtime, "campaign start: " + campaign_problem());
  }
  // Set before start because session_active makes description lookups read the campaign file
  // instead of a skirmish map. Each failure below resets it.
  state.session_active = true;
  try {
    start(runtime, {});
  } catch (const MissingMap& error) {
    state.session_active = false;
    refuse(runtime, error.what());
  } catch (const std::exception& error) {
    state.session_active = false;
    const std::string text = std::string{"campaign start: "} + error.what();
    std::fprintf(stderr, "unsupported operation: %s\n", text.c_str());
    // The failure may come after the bootstrap, for instance on entering the view, and would
    // otherwise leave a half-started match.
    if (runtime.match) teardown_match(runtime);
    refuse(runtime, text);
  }
}

// Neither discovers campaigns nor binds a mission, so the caller must have bound one already.
void resume_campaign_mission(Runtime& runtime, const std::function<void()>& restore) {
  CampaignState& state = campaign_state(runtime);
  state.session_active = true;
  try {
    start(runtime, restore);
  } catch (...) {
    state.session_active = false;
    if (runtime.match) teardown_match(runtime);
    throw;
  }
}

}  // namespace zq::app
