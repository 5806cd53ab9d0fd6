/*
 * Carries what a mission or map description asks for into the match: schema name, extra features,
 * buildable units, placed units, starting resources, camera and computer profile. Code that serves
 * both missions and skirmishes reads through a Scenario, which picks the active campaign file or
 * reads the selected map afresh. The mission-only functions take the campaign state or its file
 * directly. Spawning needs an existing match and works in a fixed order: units, camera, resources,
 * sight. Problems in the data tend to end as warnings, while a match that can't be set up ends in
 * an exception.
 */
#include "app/screens/campaign/mission-services.h"

#include <algorithm>
#include <cstdio>
#include <memory>
#include <optional>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "assets/store/asset-store.h"
#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "data/languages.h"
#include "present/world/camera.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/mission-units.h"
#include "sim/rules/computer-players/ai.h"
#include "ui/campaign/unit-availability.h"
#include "ui/hud/players/player-slots.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using data::campaign::CampaignFile;

constexpr i32 start_view_width = 512, start_view_height = 416;

// That of the mission, or that of a map for the players of the skirmish screen.
class Scenario {
 public:
  // An active campaign session wins over the selected map. With neither a session nor a readable
  // map, file_ stays null and the object tests false, so callers must test it before they use the
  // arrow.
  explicit Scenario(Runtime& runtime) {
    const CampaignState& campaign = campaign_state(runtime);
    if (campaign.session_active) {
      file_ = &campaign.campaign;
    } else if (read_map(runtime)) {
      file_ = &map_;
    }
  }
  // file_ may point at this object's own map_, so a copy would keep pointing into the object it
  // was copied from.
  Scenario(const Scenario&) = delete;
  Scenario& operator=(const Scenario&) = delete;
  explicit operator bool() const { return file_ != nullptr; }
  const CampaignFile* operator->() const { return file_; }
  const CampaignFile* file() const { return file_; }

 private:
  // Fills map_ for the difficulty and number of players chosen in the front end. It is false
  // without a selected map or when the description can't be loaded.
  bool read_map(Runtime& runtime) {
    const std::string& map = selected_map(runtime).name;
    if (map.empty()) return false;
    auto files = data::campaign::campaign_asset_files(runtime.assets);
    files.translation = data::languages::installed_translation;
    files.language_word = data::languages::installed_word();
    data::campaign::CampaignEnv env;
    // env borrows the local files, so it must not outlive this call.
    env.files = &files;
    env.difficulty = frontend_session(runtime).preferences.difficulty;
    env.player_count = static_cast<i32>(selected_map(runtime).players);
    map_.kind = data::campaign::SessionKind::skirmish;
    return data::campaign::campaign_load_mission_info(map_, env, map);
  }

  CampaignFile map_;
  const CampaignFile* file_ = nullptr;
};

// A missing file gives no value but an empty file gives an empty string, so an empty computer
// profile is used as it is and doesn't fall back to the default.
std::optional<std::string> file_text(const Runtime& runtime, const std::string& path) {
  const auto bytes = runtime.assets.load_file_contents(path);
  if (!bytes) return {};
  return std::string{bytes->begin(), bytes->end()};
}

void give_mission_resources(World& world, const CampaignFile& mission) {
  ui::hud::MissionResources resources;
  std::ranges::copy(mission.metal, resources.metal);
  std::ranges::copy(mission.energy, resources.energy);
  set_starting_resources(world, ui::hud::SessionKind::campaign, &resources, {});
}

}  // namespace

std::string session_schema(Runtime& runtime) {
  const Scenario scenario{runtime};
  return scenario ? scenario->schema_name : "";
}

void load_mission_features(Runtime& runtime, const sim::map_runtime::FeatureDefHost& host) {
  MatchContent& content = match_content(runtime);
  // Cleared before the scenario is tested, so that a match without a description doesn't inherit
  // the features of the one before.
  content.mission_features.clear();
  const Scenario scenario{runtime};
  if (!scenario) return;
  for (const auto& feature : scenario->features) {
    auto& placement = content.mission_features.emplace_back();
    // Copies at most one byte less than the field holds, to leave room for the terminator. The
    // search below uses this possibly shortened name, while the warning prints the full one.
    feature.name.copy(placement.name, sizeof placement.name - 1);
    placement.column = feature.x;
    placement.row = feature.z;
    if (feature.name.empty()) continue;
    const auto found =
        sim::map_runtime::find_or_load_feature(content.features, content.feature_documents, placement.name, &host);
    if (found) continue;
    data::warn_of_data("maps/" + selected_map(runtime).name + ".ota", feature.name,
                       "there is no such feature; it is left out");
  }
}

// A false result from the loader can also mean that the mission names no such file, so the path is
// examined afterwards. The message appears only when a file is named and exists but could not be
// loaded.
void mark_campaign_units(Runtime& runtime, const CampaignFile& mission, UnitDef* records, u32 count) {
  const data::campaign::CampaignFiles& files = *campaign_env(runtime).files;
  if (ui::campaign::load_unit_availability(records, count, mission, files)) return;
  const std::string* path = campaign_path(&mission, data::campaign::CampaignPath::use_only_units);
  if (!path || path->empty() || !campaign_file_exists(files, *path)) return;
  std::fprintf(stderr, "use-only file %s unreadable; every unit stays buildable\n", path->c_str());
}

void campaign_session_rules(const CampaignState& campaign, i32 (&rules)[4]) {
  campaign_session_record(campaign.campaign, rules);
}

// Computes the opening camera in a scratch view and then moves the real one. Without a match or
// any start entry the camera stays where it is.
static void place_campaign_camera(Runtime& runtime) {
  std::vector<present::world_renderer::StartEntry> entries;
  for (const data::campaign::StartEntry& start : campaign_state(runtime).campaign.starts) {
    entries.push_back({static_cast<i32>(start.kind), start.number, start.x, start.z});
  }
  if (!runtime.match || entries.empty()) return;
  // The scratch world receives nothing but the size of the map, which keeps this calculation away
  // from the running match.
  const auto map = std::make_unique<World>();
  map->map_width = runtime.match->world.map_width;
  map->map_height = runtime.match->world.map_height;
  WorldView view{*map};  // of the classic screen, whatever the window is
  view.camera.width = start_view_width;
  view.camera.height = start_view_height;
  // Begins at the present camera position, so a coordinate that camera_to_start_entry leaves alone
  // is kept.
  view.camera_x = match_camera(runtime).position.x;
  view.camera_z = match_camera(runtime).position.y;
  camera_to_start_entry(view, entries);
  // A start near the left or top edge can yield a negative position: -156 becomes 0, while 300
  // stays 300.
  set_camera(runtime, {std::max(view.camera_x, 0), std::max(view.camera_z, 0)});
}

// Needs runtime.match to exist. A false result from the unit creation is fatal, but a fault left
// behind by a successful one becomes a warning.
u32 spawn_campaign_units(Runtime& runtime) {
  sim::match_runtime::Match& match = *runtime.match;
  const CampaignFile& mission = campaign_state(runtime).campaign;
  if (!create_mission_units(match, mission.units)) {
    raise_match_fault(match);
    // Reached only when the match recorded no fault of its own; otherwise the call above has
    // already thrown with the more exact text.
    throw std::runtime_error("campaign mission units were not created");
  }
  if (match.fault.set) {  // a unit of a player who doesn't take part, say
    data::warn_of_data("maps/" + selected_map(runtime).name + ".ota", "units",
                       std::string{match.fault.text} + "; it is left out");
    // Left set, this fault would be thrown by the next raise_match_fault, although it has been
    // dealt with here.
    match.fault.clear();
  }
  place_campaign_camera(runtime);
  give_mission_resources(match.world, mission);
  reset_sight_buffers(match, true);
  // A type_index of 0 marks an unused slot. The count covers the whole unit list and not just the
  // mission's own entries.
  const auto placed = std::ranges::count_if(match.state.units, [](const Unit& unit) { return unit.type_index != 0; });
  StatusText& text = runtime.state.status_text;
  text = "Campaign mission " + selected_map(runtime).name + " with " + std::to_string(placed) + " placed units.";
  std::fprintf(stderr, "%s\n", text.c_str());
  return static_cast<u32>(placed);
}

static std::string session_ai_profile_path(Runtime& runtime) {
  const Scenario scenario{runtime};
  const auto* path =
      scenario ? campaign_path(scenario.file(), data::campaign::CampaignPath::computer_profile) : nullptr;
  return path ? *path : "";
}

// Tries the profile that the description names, then ai/default.txt, and ends with an empty text
// when neither can be read. A missing profile is therefore no error here.
static std::string read_computer_profile(Runtime& runtime) {
  const std::string path = session_ai_profile_path(runtime);
  if (!path.empty()) {
    if (auto text = file_text(runtime, path)) return std::move(*text);
  }
  return file_text(runtime, data::defs::data_path(data::defs::DataDirectory::ai, "default.txt")).value_or("");
}

void configure_computer_players(Runtime& runtime) {
  if (!runtime.match) return;
  const auto sides = file_text(runtime, data::defs::data_path(data::defs::DataDirectory::gamedata, "sidedata.tdf"));
  // Unlike the profile, the side data has no fallback, so its absence stops the setup.
  if (!sides) throw std::runtime_error("cannot load gamedata/sidedata.tdf");
  const bool mission = campaign_state(runtime).session_active;
  if (!sim::ai::configure_match_computer_players(*runtime.match, read_computer_profile(runtime), *sides, mission)) {
    throw std::runtime_error("cannot store the computer players' profile");
  }
}

// Reports failure in the status text and on stderr instead of throwing, so the running match goes
// on. Without a match it does nothing.
void reload_computer_profiles(Runtime& runtime) {
  if (!runtime.match || sim::ai::reload_match_computer_profiles(*runtime.match, read_computer_profile(runtime))) return;
  runtime.state.status_text = "ReloadAIProfiles: cannot store the computer players' profile";
  std::fprintf(stderr, "zaqmire: %s\n", runtime.state.status_text.c_str());
}

void raise_match_fault(sim::match_runtime::Match& match) {
  if (!match.fault.set) return;
  // The text is copied before the fault is cleared, and the fault is cleared before the throw, so
  // the same fault isn't raised twice.
  const std::string text = match.fault.text;
  match.fault.clear();
  throw std::runtime_error(text);
}

}  // namespace zq::app
