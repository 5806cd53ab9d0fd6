/*
 * Writes the running match into one bank, section by section, and then the bank to a file.
 * save_match_game checks that there is a match with terrain before the helpers read them, gathers
 * everything in memory and touches the disk only at the end. Refusal, success and failure all
 * leave their message in the runtime's status text. match_world_digest stands apart from saving
 * and hashes the same match to one number.
 */
#include "app/saves/save-match.h"

#include "app/frontend/frontend-session.h"
#include "app/match-setup/meteors.h"
#include "app/match-setup/selected-map.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/saves/save-load-state.h"
#include "app/settings/profile-layers.h"
#include "app/startup/text-paths.h"
#include "app/view/match-camera.h"
#include "data/mods/mod-profile.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "data/persist/saved-game.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/trace.h"
#include "ui/hud/saved-players.h"

namespace zq::app {
namespace {

namespace persist = data::persist;

constexpr i32 skirmish = 2;

// Needs a match, which the caller has checked. The account is opened first because the calls after
// it name only a key and a value. Mission and Map both get the selected map's name.
void write_summary(Runtime& runtime, persist::Bank& bank, const std::string& description, i32 game_id) {
  const World& world = runtime.match->world;
  const FrontendSession& session = frontend_session(runtime);
  const auto& rules = session.preferences.skirmish_rules;
  const std::string& map = selected_map(runtime).name;
  persist::bank_open_account(bank, "Summary");
  persist::bank_set_int(bank, "BUILD DATE: Nov 17 1999", 0);
  persist::bank_set_int(bank, "BUILD TIME: 11:45:48", 0);
  persist::bank_set_int(bank, "maxunits", world.units_per_player);
  persist::bank_set_text(bank, "Mission", map);
  persist::bank_set_text(bank, "Map", map);
  persist::bank_set_int(bank, "Difficulty", world.ai_difficulty);
  // The local player's setup gives the side, so local_player must be a valid index into setups.
  persist::bank_set_int(bank, "Side", world.setups[world.local_player].side);
  persist::bank_set_int(bank, "Players", session.state.player_count);
  persist::bank_set_int(bank, "Gametype", skirmish);
  const auto& results = session.state.mission_results;
  persist::bank_set_text(bank, "Thumbs", std::string{results.begin(), results.end()});
  persist::bank_set_int(bank, "CommanderDeath", rules.commander_death);
  persist::bank_set_int(bank, "Location", session.preferences.skirmish_location);
  persist::bank_set_int(bank, "Mapping", rules.mapping);
  persist::bank_set_int(bank, "LineOfSight", rules.line_of_sight);
  persist::bank_set_int(bank, "LineOfSightType", rules.los_type);
  persist::bank_set_text(bank, "Description", description);
  persist::bank_set_int(bank, "Game ID", game_id);
  persist::bank_set_int(bank, "Game Time", world.game_tick);
}

// The compatibility record goes into every save, the profile record only when a mod profile is in
// use.
void write_profile(Runtime& runtime, persist::Bank& bank) {
  persist::save_write_compatibility(bank, {1, 1, "3.1c", "Halvek's Brunmark", "1.0.0"});
  const auto* profile = mod_profile(runtime);
  if (!profile) return;
  const persist::SavedProfile saved{profile->id, profile->version, 1,
                                    data::mod_profile::digest_text(profile->simulation_digest),
                                    data::mod_profile::digest_text(profile->full_digest)};
  persist::save_write_profile(bank, saved, runtime.match.get());
}

}  // namespace

// True means only that the file was written: units whose scripts were not saved are counted in
// save_failures and don't stop the save. A refusal at the top leaves an earlier file as it was.
bool save_match_game(Runtime& runtime, const std::filesystem::path& path, const std::string& description, i32 game_id) {
  std::string& status = runtime.state.status_text;
  if (!runtime.match || !selected_map(runtime).terrain) {
    status = "There is no match to save";
    return false;
  }
  persist::Bank bank;
  write_summary(runtime, bank, description, game_id);
  const MapPoint camera = match_camera(runtime).position;
  persist::save_write_camera(bank, {camera.x, camera.y});
  ui::hud::save_players_section(runtime.match->world, saved_match_timing(runtime), bank);
  runtime.save_load.make().save_failures = persist::save_write_match(*runtime.match, bank);
  persist::save_write_meteor(bank, match_meteors(runtime));
  write_profile(runtime, bank);

  std::error_code ignored;  // a folder that can't be made shows when the file is written
  if (path.has_parent_path()) std::filesystem::create_directories(path.parent_path(), ignored);
  const bool saved = persist::bank_write_file(bank, path, persist::saved_game_description);
  // Success names just the file, failure the whole path.
  status = saved ? "Saved " + path_to_utf8(path.filename()) : "Could not write " + path_to_utf8(path);
  return saved;
}

// Without a match the result is one fixed number, so two such runs compare equal. Timing, camera
// and meteors are passed separately because the runtime keeps them outside the match.
u64 match_world_digest(Runtime& runtime) {
  if (!runtime.match) return 0xcbf29ce484222325;
  const MapPoint camera = match_camera(runtime).position;
  return sim::trace::match_state_hash(*runtime.match, match_clock(runtime).timing, camera.x, camera.y,
                                      &match_meteors(runtime));
}

}  // namespace zq::app
