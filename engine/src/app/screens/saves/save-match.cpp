/*
 * Gathers the running match, or the campaign between two missions, into a persist::Bank and writes
 * it as a saved game file. Both ways meet in write(), which adds the profile, packs the bank and
 * leaves the outcome in the status text. For a match, bank_of_match fills the bank in a fixed
 * order, because write_dynamics relies on the save_failures count left in the runtime by the step
 * that stores the match. The same match_summary feeds game_to_save, so the dialog's entry agrees
 * with what the file will tell.
 */
#include "app/screens/saves/save-match.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>
#include <utility>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/match/menus/match-menus.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/meteors.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/radar.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/saves/modern-save.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "saves/continuity.h"
#include "saves/saved-game.h"
#include "saves/saved-players.h"
#include "saves/saved-state-hash.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/trace.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::app {
namespace {

namespace persist = data::persist;

using ui::frontend::SavedGameKind;

// Both save functions answer an empty path with this text, so a caller reports a rejected name by
// passing no path.
constexpr const char* outside_folder = "Could not write the saved game: its name leaves the saved games folder";

// Adds to whichever account is open, so it has to be called while write_summary still has
// "Summary" open.
void write_rules(Runtime& runtime, persist::Bank& bank) {
  const auto& preferences = frontend_session(runtime).preferences;
  const auto& rules = preferences.skirmish_rules;
  persist::bank_set_int(bank, "CommanderDeath", rules.commander_death);
  persist::bank_set_int(bank, "Location", preferences.skirmish_location);
  // The key is written only when the content has a seed: a missing key means none, while a stored
  // 0 is a real seed.
  if (const auto seed = match_content(runtime).location_seed)
    persist::bank_set_int(bank, "LocationSeed", static_cast<i32>(*seed));
  persist::bank_set_int(bank, "Mapping", rules.mapping);
  persist::bank_set_int(bank, "LineOfSight", rules.line_of_sight);
  persist::bank_set_int(bank, "LineOfSightType", rules.los_type);
}

// save_between_missions leaves kind out of its initializer and relies on the default here being
// campaign.
struct Summary {
  SavedGameKind kind = SavedGameKind::campaign;
  std::string mission;  // or the map
  i32 unit_limit = 0, difficulty = 0, side = 0;
  u32 time = 0;
  bool between_missions = false;
  std::string description;
  i32 game_id = 0;
};

// Opens the account first, since the values after it carry no account of their own. The campaign
// keys and the skirmish rules exclude each other by kind, and a reader must expect either set to
// be absent.
void write_summary(Runtime& runtime, persist::Bank& bank, const Summary& summary) {
  const FrontendSession& session = frontend_session(runtime);
  persist::bank_open_account(bank, "Summary");
  persist::bank_set_int(bank, "BUILD DATE: Nov 17 1999", 0);
  persist::bank_set_int(bank, "BUILD TIME: 11:45:48", 0);
  persist::bank_set_int(bank, "maxunits", summary.unit_limit);
  if (summary.kind == SavedGameKind::campaign) {
    const auto& campaign = campaign_state(runtime).campaign;
    persist::bank_set_text(bank, "Campaign", campaign.campaign_name);
    // Two missions can share a title.
    persist::bank_set_text(bank, "MissionFile", campaign_mission_file(campaign, campaign.mission_index).value_or(""));
    persist::bank_set_int(bank, "MissionNumber", campaign.mission_index);
  }
  persist::bank_set_text(bank, "Mission", summary.mission);
  persist::bank_set_text(bank, "Map", summary.mission);
  persist::bank_set_int(bank, "Difficulty", summary.difficulty);
  persist::bank_set_int(bank, "Side", summary.side);
  persist::bank_set_int(bank, "Players", session.state.player_count);
  persist::bank_set_int(bank, "Gametype", static_cast<i32>(summary.kind));
  // Takes one byte per mission result. The bytes 'W', 0, 'W' become "WUW"; with the zero left in,
  // the text would end after its first letter and the later results would be lost.
  std::string results{session.state.mission_results.begin(), session.state.mission_results.end()};
  std::ranges::replace(results, '\0', 'U');  // a text ends there
  persist::bank_set_text(bank, "Thumbs", results);
  if (summary.kind == SavedGameKind::skirmish) write_rules(runtime, bank);
  if (summary.between_missions) persist::bank_set_int(bank, "BetweenMissions", 1);
  persist::bank_set_text(bank, "Description", summary.description);
  persist::bank_set_int(bank, "Game ID", summary.game_id);
  persist::bank_set_int(bank, "Game Time", static_cast<i32>(summary.time));
}

// Needs a running match. An active campaign session decides the kind and also where the name comes
// from: the campaign's mission or the selected map.
Summary match_summary(Runtime& runtime, const std::string& description, i32 game_id) {
  const World& world = runtime.match->world;
  const CampaignState& campaign = campaign_state(runtime);
  return {.kind = campaign.session_active ? SavedGameKind::campaign : SavedGameKind::skirmish,
          .mission = campaign.session_active ? campaign.campaign.mission_name : selected_map(runtime).name,
          .unit_limit = world.units_per_player,
          .difficulty = world.ai_difficulty,
          .side = world.setups[world.local_player].side,
          .time = static_cast<u32>(world.game_tick),
          .description = description,
          .game_id = game_id};
}

// Used with and without a match: the rule states are stored only while one runs, and the mod's
// identity and digests only when a mod profile is in use.
void write_profile(Runtime& runtime, persist::Bank& bank) {
  persist::save_write_compatibility(bank, {1, 1, "3.1c", "Halvek's Brunmark", "1.0.0"});
  if (const auto* profile = mod_profile(runtime)) {
    persist::save_write_profile(
        bank, {profile->id, profile->version, 1, data::mod_profile::digest_text(profile->simulation_digest),
               data::mod_profile::digest_text(profile->full_digest)});
  }
  if (runtime.match) persist::save_write_rule_states(bank, *runtime.match);
}

// The answer is false in every case, so that callers can set the reason and leave in one
// statement.
bool refuse(Runtime& runtime, const std::string& why) {
  runtime.state.status_text = why;
  return false;
}

// Must follow save_write_match, whose failure count it tests. A match without dynamics returns at
// once, so there the count does not stop the save.
void write_dynamics(Runtime& runtime, persist::Bank& bank) {
  const sim::match_runtime::Match& match = *runtime.match;
  if (!match.dynamics) return;
  if (runtime.save_load.make().save_failures) {
    throw std::runtime_error("The match's unit or script state is incomplete; modern dynamics cannot be saved");
  }
  if (!modern_save::write(bank, true, modern_configuration_fingerprint(match), modern_dynamics_state(match))) {
    throw std::runtime_error("The match's modern dynamics state cannot be saved");
  }
}

// Better no new file than one that would be refused when the player needs it.
void check_loadable(persist::Bank& bank) {
  // The results are not looked at: a bank that cannot be read back stops the save only by an
  // exception, which write_file catches before the file is written.
  persist::save_check_players(bank);
  persist::save_check_match(bank);
  persist::save_read_continuity(bank);
}

// Packs and writes, and answers why it could not.
std::string write_file(persist::Bank& bank, const std::filesystem::path& path, bool of_match) {
  try {
    // A bank made between missions holds no players and no match, so these checks apply to a match
    // alone.
    if (of_match) check_loadable(bank);
    std::error_code ignored;  // without the folder writing fails, too
    if (path.has_parent_path()) std::filesystem::create_directories(path.parent_path(), ignored);
    // An empty string means success; any other answer is the reason for the status text.
    if (persist::bank_write_file(bank, path, persist::saved_game_description)) return {};
    return "Could not write " + path_to_utf8(path);
  } catch (const std::exception& error) {  // an older file of that name stays
    return std::string{"Save: "} + error.what();
  }
}

// Takes the bank by value because the profile is still added to it. runtime.match decides whether
// the finished bank is checked for loading.
bool write(Runtime& runtime, persist::Bank bank, const std::filesystem::path& path) {
  write_profile(runtime, bank);
  const std::string failure = write_file(bank, path, runtime.match != nullptr);
  if (!failure.empty()) return refuse(runtime, failure);
  runtime.state.status_text = "Saved " + path_to_utf8(path.filename());
  return true;
}

// Throws std::runtime_error when a part cannot be stored, and nothing has reached the disk by
// then. Callers have made sure that a match runs.
persist::Bank bank_of_match(Runtime& runtime, const std::string& description, i32 game_id) {
  persist::Bank bank;
  const Summary summary = match_summary(runtime, description, game_id);
  write_summary(runtime, bank, summary);
  // Before the radar's first frame there are no pixels, and the bank then gets no radar at all.
  if (const auto radar = saved_radar(runtime); !radar.pixels.empty()) write_saved_radar(bank, radar);
  const MapPoint camera = match_camera(runtime).position;
  persist::save_write_camera(bank, {camera.x, camera.y});
  persist::save_write_players(runtime.match->world, saved_match_timing(runtime), bank);
  // Keeps the count in the runtime, where write_dynamics reads it a few steps later; each save
  // overwrites the last one's count.
  runtime.save_load.make().save_failures = persist::save_write_match(*runtime.match, bank);
  persist::save_write_meteor(bank, match_meteors(runtime));
  // For a skirmish the test ends at the kind, so save_conditions is not called and cannot fail the
  // save.
  if (summary.kind == SavedGameKind::campaign &&
      !save_conditions(runtime.match->contest->scenario, bank, sim::scenario::GameKind::campaign)) {
    throw std::runtime_error("the campaign map's victory conditions cannot be saved");
  }
  write_dynamics(runtime, bank);
  return bank;
}

}  // namespace

ui::frontend::SavedRadar saved_radar(Runtime& runtime) {
  const RadarState* radar = runtime.radar.get();
  // The radar state can still belong to another world, so its world is compared with that of the
  // match before the picture is used. With a radar present, runtime.match must not be null.
  if (!radar || radar->world != &runtime.match->world) return {};
  const auto& composed = radar->surfaces.composed;
  return {static_cast<u16>(composed.surface.width), static_cast<u16>(composed.surface.height), composed.storage};
}

// Changes nothing in the runtime. With a match the values come from its summary; without one they
// describe the mission selected next, with side and difficulty from the preferences.
ui::frontend::SavedGame game_to_save(Runtime& runtime) {
  const CampaignState& campaign = campaign_state(runtime);
  ui::frontend::SavedGame game;
  game.players = frontend_session(runtime).state.player_count;
  if (runtime.match) {
    const Summary summary = match_summary(runtime, "", 0);
    game.kind = summary.kind;
    game.mission = summary.mission;
    game.side = summary.side;
    game.difficulty = summary.difficulty;
    game.time = summary.time;
    game.radar = saved_radar(runtime);
  } else {
    const auto& preferences = frontend_session(runtime).preferences;
    const std::size_t next = campaign.selected_mission;
    game.kind = SavedGameKind::campaign;
    // An index past the list gives an empty title: with three titles, index 2 is the last that
    // names a mission and 3 yields "".
    game.mission = next < campaign.mission_titles.size() ? campaign.mission_titles[next] : "";
    game.side = preferences.side;
    game.difficulty = preferences.difficulty;
    const EndgameState* endgame = runtime.endgame.get();
    // Without a finished match to ask, the time keeps the default of SavedGame.
    if (endgame && endgame->match) game.time = endgame->match->tick;
    game.between_missions = true;
  }
  if (game.kind == SavedGameKind::campaign) game.campaign = campaign.campaign.campaign_name;
  return game;
}

// Refuses before any work when there is nothing to save. Later failures come as text from
// write_file or as an exception from building the bank, and both end in refuse().
bool save_match_game(Runtime& runtime, const std::filesystem::path& path, const std::string& description, i32 game_id) {
  if (!runtime.match || !selected_map(runtime).terrain) return refuse(runtime, "There is no match to save");
  if (match_is_replay(runtime) || local_player_watches(runtime)) {  // nobody could go on with it
    return refuse(runtime, "A match that is only watched cannot be saved");
  }
  if (path.empty()) return refuse(runtime, outside_folder);
  try {
    // The bank is complete before write() starts, so an exception while it is built cannot touch a
    // file.
    return write(runtime, bank_of_match(runtime, description, game_id), path);
  } catch (const std::runtime_error& error) {  // the match goes on, and an older file of that name stays
    std::fprintf(stderr, "unsupported operation: Save: %s\n", error.what());
    return refuse(runtime, std::string{"Save: "} + error.what());
  }
}

bool save_command_line_game(Runtime& runtime, const std::filesystem::path& path) {
  return save_match_game(runtime, path, "Generic Game Description", 666);
}

bool save_between_missions(Runtime& runtime, const std::filesystem::path& path, const std::string& description,
                           i32 game_id) {
  const EndgameState* endgame = runtime.endgame.get();
  // A finished skirmish leaves an endgame too, hence the test of the session kind.
  const bool finished = endgame && endgame->match && endgame->match->kind == data::campaign::SessionKind::campaign;
  if (!finished) return refuse(runtime, "There is no finished campaign mission to save");
  if (path.empty()) return refuse(runtime, outside_folder);
  CampaignState& campaign = campaign_state(runtime);
  // A map that is missing or damaged can be put back, a victory can't.
  if (!bind_selected_mission(runtime)) name_selected_mission(campaign);
  const auto& preferences = frontend_session(runtime).preferences;
  persist::Bank bank;
  // No kind is given, so the default applies: write_summary stores the campaign keys and leaves
  // out the skirmish rules.
  write_summary(runtime, bank,
                {.mission = campaign.campaign.mission_name,
                 .unit_limit = campaign.campaign.unit_limit,
                 .difficulty = preferences.difficulty,
                 .side = preferences.side,
                 .time = endgame->match->tick,
                 .between_missions = true,
                 .description = description,
                 .game_id = game_id});
  return write(runtime, std::move(bank), path);
}

// Without a match the answer is a fixed number, so two calls made outside a match agree.
u64 match_world_digest(Runtime& runtime) {
  if (!runtime.match) return 0xcbf29ce484222325;
  const MapPoint camera = match_camera(runtime).position;
  // Camera, timing and meteors are passed beside the match because they live outside it, though a
  // saved game keeps them as well.
  return sim::trace::match_state_hash(*runtime.match, match_clock(runtime).timing, camera.x, camera.y,
                                      &match_meteors(runtime));
}

}  // namespace zq::app
