/*
 * Reads the chosen map's description and takes from it the schema name, the extra features and the
 * computer players' profile. The description is read anew on each request, so an answer follows
 * the map, difficulty and player slots chosen at that moment. Most failures to prepare a match are
 * thrown as runtime errors, while a failed reload of profiles is only reported. Placed features go
 * into the shared match content.
 */
#include "app/campaign/mission-services.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <stdexcept>

#include "app/frontend/frontend-session.h"
#include "app/match-setup/match-content.h"
#include "app/match-setup/selected-map.h"
#include "app/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "data/asset-files.h"
#include "data/campaigns/campaign.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/ai.h"

namespace zq::app {
namespace {

using data::campaign::CampaignFile;

// The description as it is for the players of the skirmish screen.
std::optional<CampaignFile> read_scenario(Runtime& runtime) {
  const std::string& map = selected_map(runtime).name;
  if (map.empty()) return {};
  auto files = data::campaign::campaign_asset_files(runtime.assets);
  files.translation = data::languages::installed_translation;
  files.language_word = data::languages::installed_word();
  const FrontendSession& session = frontend_session(runtime);
  data::campaign::CampaignEnv env;
  env.files = &files;
  env.difficulty = session.preferences.difficulty;
  const auto& slots = session.skirmish.slots;
  // Searches from the back, so the count reaches up to the last enabled slot and includes gaps.
  // With only slots 0 and 3 enabled it is 4; with none it is 0.
  const auto last = std::find_if(slots.rbegin(), slots.rend(), [](const auto& slot) { return slot.enabled(); });
  env.player_count = static_cast<i32>(slots.rend() - last);

  CampaignFile file;
  data::campaign::campaign_file_init(file);
  file.kind = data::campaign::SessionKind::skirmish;
  if (!data::campaign::campaign_load_mission_info(file, env, map)) return {};
  return file;
}

std::optional<std::string> file_text(const Runtime& runtime, const std::string& path) {
  // A file that cannot be loaded gives no value, which callers can tell from an empty file.
  const auto bytes = runtime.assets.load_file_contents(path);
  if (!bytes) return {};
  return std::string{bytes->begin(), bytes->end()};
}

}  // namespace

std::string session_schema(Runtime& runtime) {
  const auto scenario = read_scenario(runtime);
  return scenario ? scenario->schema_name : "";
}

void load_mission_features(Runtime& runtime, const sim::map_runtime::FeatureDefHost& host) {
  MatchContent& content = match_content(runtime);
  // Cleared before the description is read, so a map without one does not keep the features of an
  // earlier map.
  content.mission_features.clear();
  const auto scenario = read_scenario(runtime);
  if (!scenario) return;
  for (const auto& feature : scenario->features) {
    auto& placement = content.mission_features.emplace_back();
    // The copy is limited to one byte less than the field, which leaves room for the closing zero.
    feature.name.copy(placement.name, sizeof placement.name - 1);
    placement.column = feature.x;
    placement.row = feature.z;
    // A feature without a name keeps its entry and position, but there is no definition to look
    // up.
    if (feature.name.empty()) continue;
    const auto found =
        sim::map_runtime::find_or_load_feature(content.features, content.feature_documents, placement.name, &host);
    if (found) continue;
    throw std::runtime_error("cannot load schema feature '" + feature.name + "': " + found.error.message);
  }
}

std::string session_ai_profile_path(Runtime& runtime) {
  const auto scenario = read_scenario(runtime);
  const auto* path = scenario ? campaign_path(&*scenario, data::campaign::CampaignPath::computer_profile) : nullptr;
  return path ? *path : "";
}

// Tries the profile the map names, then default.txt in the ai directory. The default also steps in
// when the named file cannot be read, and without either the text is empty.
std::string read_computer_profile(Runtime& runtime) {
  const std::string path = session_ai_profile_path(runtime);
  if (!path.empty()) {
    if (auto text = file_text(runtime, path)) return std::move(*text);
  }
  return file_text(runtime, data::defs::data_path(data::defs::DataDirectory::ai, "default.txt")).value_or("");
}

// The side data is required and its absence throws, whereas a missing profile is passed on as
// empty text. Without a match nothing is read.
void configure_computer_players(Runtime& runtime) {
  if (!runtime.match) return;
  const auto sides = file_text(runtime, data::defs::data_path(data::defs::DataDirectory::gamedata, "sidedata.tdf"));
  if (!sides) throw std::runtime_error("cannot load gamedata/sidedata.tdf");
  if (!sim::ai::configure_match_computer_players(*runtime.match, read_computer_profile(runtime), *sides, false)) {
    throw std::runtime_error("cannot store the computer players' profile");
  }
}

void reload_computer_profiles(Runtime& runtime) {
  // The match is tested first, so the profile is read only when there is a match to receive it.
  if (!runtime.match || sim::ai::reload_match_computer_profiles(*runtime.match, read_computer_profile(runtime))) return;
  // Told in the status text and on stderr rather than thrown, so a failed reload does not break
  // off the caller.
  runtime.state.status_text = "ReloadAIProfiles: cannot store the computer players' profile";
  std::fprintf(stderr, "zaqmire: %s\n", runtime.state.status_text.c_str());
}

void raise_match_fault(sim::match_runtime::Match& match) {
  if (!match.fault.set) return;
  // The text is copied first because clearing the fault may discard it. Clearing before the throw
  // keeps the same fault from being raised again by the next call.
  const std::string text = match.fault.text;
  match.fault.clear();
  throw std::runtime_error(text);
}

}  // namespace zq::app
