/*
 * Loads a saved game in two phases. First `load` reads the file into a bank and checks its writer,
 * kind, maps, players and unit types while the running match goes untouched. Then it sets `left`,
 * gives that match up, builds a new one by load_skirmish or load_saved_campaign, and has
 * restore_session fill it. load_saved_game turns exceptions into the status text and clears away a
 * half-made match once `left` is set. The player's own unit limit is kept aside meanwhile, until
 * return_unit_limit puts it back.
 */
#include "app/screens/saves/load-match.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/core/text/text-paths.h"
#include "app/match/console/match-options.h"
#include "app/match/menus/match-menus.h"
#include "app/match/setup/bootstrap.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/meteors.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/setup/unit-types.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/load-campaign.h"
#include "app/screens/saves/modern-save.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/profile-layers.h"
#include "assets/store/asset-store.h"
#include "data/mods/mod-profile.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "present/text/game-text.h"
#include "saves/continuity.h"
#include "saves/saved-game.h"
#include "saves/saved-players.h"
#include "saves/saved-types.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::app {
namespace {

namespace persist = data::persist;
using ui::frontend::SavedGameKind;

constexpr const char* nobody_plays = "Savegame has no human player";

[[noreturn]] void refuse(const std::string& why) { throw SaveRefused(why); }

void check_writer(Runtime& runtime, persist::Bank& bank) {
  // A file that names no writer passes this test; one that does must match in format, simulation
  // schema and game version.
  if (const auto writer = persist::save_read_compatibility(bank)) {
    if (writer->format != 1 || writer->simulation != 1) {
      refuse("Unsupported saved-game format " + std::to_string(writer->format) + " / simulation schema " +
             std::to_string(writer->simulation) + "; this application supports format 1 / schema 1");
    }
    if (writer->game_version != "3.1c") {
      refuse("Unsupported saved-game gameplay version " + writer->game_version +
             "; this application supports Brunmark 3.1c");
    }
  }
  const auto saved = persist::save_read_profile(bank);
  if (!saved) return;
  const std::string label = "Savegame belongs to mod profile " + saved->id + " " + saved->version;
  // Asks for the rules of the next match and not of the running one, since loading starts a new
  // match.
  const auto* profile = next_match_profile(runtime);
  const std::string own = data::mod_profile::digest_text(next_match_rules(runtime));
  // The game itself with other rules of the player's may be the same for matches.
  const bool comparable = profile || saved->id == data::mod_profile::base_game_id;
  // The hash of the simulation rules decides, not the version: a save from version 1.0 of a mod
  // loads under 1.1 if both hash alike. Without a mod, the save must also belong to the base game.
  if (comparable && own == saved->simulation_hash) return;
  if (!profile) refuse(label + "; this game plays base 3.1c");
  refuse(label + " (sim hash " + saved->simulation_hash + "); this game plays " + profile->id + " " + profile->version +
         " (sim hash " + own + ")");
}

SavedGameKind read_kind(persist::Bank& bank) {
  persist::bank_select_account(bank, "Summary");
  // Later steps read the mission's name without testing it, and rely on this refusal.
  if (persist::bank_get_text(bank, "Mission").value_or("").empty()) refuse("Savegame names no mission");
  const auto kind = static_cast<SavedGameKind>(persist::bank_get_int(bank, "Gametype", 0));
  if (kind != SavedGameKind::campaign && kind != SavedGameKind::skirmish) refuse("Invalid savegame file");
  return kind;
}

// Before a running match is given up for it.
void check_files(Runtime& runtime, persist::Bank& bank, SavedGameKind kind) {
  // A size of 0 counts as absent, so an empty file is no better than a missing one.
  const auto has = [&](const std::string& file) { return runtime.assets.file_size(file) != 0; };
  // Reads the summary that read_kind has left selected, where the name is known to be present.
  const std::string map = *persist::bank_get_text(bank, "Mission");
  const std::string campaign = persist::bank_get_text(bank, "Campaign").value_or("");
  if (kind == SavedGameKind::skirmish) {
    if (!has("maps/" + map + ".tnt") || !has("maps/" + map + ".ota")) {
      refuse("Saved map '" + present::file_name_text(map) + "' is not available");
    }
  } else if (!side_has_campaign(campaign_state(runtime), runtime.assets, persist::bank_get_int(bank, "Side", 0),
                                campaign)) {
    refuse("Invalid savegame file: no campaign '" + campaign + "'");
  }
}

// The same for the mission, and for the types of units that the match would have.
void check_content(Runtime& runtime, persist::Bank& bank, SavedGameKind kind, const persist::Continuity& continuity) {
  std::optional<data::campaign::CampaignFile> mission;
  if (kind == SavedGameKind::campaign) mission = saved_mission(runtime, bank);
  // Named as the new match would name them, so the numbers can be compared. The saved count is one
  // more than the names: 200 names fit a saved 201. A saved 0 skips the comparison.
  const auto types = name_unit_types(runtime, mission ? &*mission : nullptr);
  // Computer players know each kind by its number.
  if (continuity.unit_type_count && continuity.unit_type_count != types.size() + 1)
    throw std::runtime_error("the saved computer-player runtime does not fit this match");
  // Types that are gone do not stop the load; their units are left out, and the log names them.
  const std::string lost = persist::lost_unit_types(bank, types);
  if (!lost.empty()) std::fprintf(stderr, "saved units left out, as the game no longer has them: %s\n", lost.c_str());
}

// What the summary of a skirmish says, checked.
struct LoadSummary {
  std::string map;
  u16 unit_limit = 0;
  ui::frontend_state::game_entry::SkirmishSettings roster;
};

u32 human_player(persist::Bank& bank) {
  persist::bank_select_account(bank, "Players");
  // The cast makes a negative number huge, -1 becoming 4294967295, so the single comparison below
  // catches both ends of the range.
  const auto human = static_cast<u32>(persist::bank_get_int(bank, "Human Player", no_player));
  if (human >= player_count) refuse(nobody_plays);
  return human;
}

// A player can store what he began with, and does so to the end of the match. A restart gives it once more.
i32 started_with(persist::Bank& bank, const char* storage, i32 usual) {
  const i32 amount = trunc_i32(persist::bank_get_real(bank, storage, 0));
  // Also covers a missing field and amounts below one: 0.7 is cut to 0, and the slot keeps its
  // usual amount.
  return amount > 0 ? amount : usual;
}

void read_roster(persist::Bank& bank, LoadSummary& summary) {
  auto& slots = summary.roster.slots;
  for (u32 i = 0; i < player_count; ++i) {
    // A player without an account leaves the slot as it was, and so does a controller that is
    // neither human nor computer.
    if (!persist::bank_select_account(bank, "Player" + std::to_string(i))) continue;
    const i32 controller = persist::bank_get_int(bank, "Controller", 0);
    if (controller != controller::human && controller != controller::computer) continue;
    slots[i].controller = controller;
    slots[i].side = persist::bank_get_int(bank, "Side", 0);
    slots[i].color = persist::bank_get_int(bank, "Logo", 0);
    slots[i].metal = started_with(bank, "PlayerMetalStorage", slots[i].metal);
    slots[i].energy = started_with(bank, "PlayerEnergyStorage", slots[i].energy);
    // Ends as the highest seat in use plus one, not as a head count: players 0 and 3 give 4, with
    // two empty slots between them.
    summary.roster.slot_count = i + 1;
  }
  // The player named as human must also have been saved with a human controller. This selects
  // another account, so it has to stay outside the loop's reading.
  if (slots[human_player(bank)].controller != controller::human) refuse(nobody_plays);
}

LoadSummary savegame_read_load_summary(Runtime& runtime, persist::Bank& bank) {
  LoadSummary summary;
  persist::bank_select_account(bank, "Summary");
  summary.map = *persist::bank_get_text(bank, "Mission");
  // A file without the field gets the limit of this run. A field that is there but unusable gives
  // 0, which is refused below and not replaced.
  summary.unit_limit = persist::bank_has_field(bank, "maxunits") ? saved_unit_limit(bank) : run_unit_limit(runtime);
  if (!summary.unit_limit) refuse("Invalid savegame file: unit limit out of range");
  // Comes last because it selects the players' accounts, after which the summary's fields can no
  // longer be read.
  read_roster(bank, summary);
  return summary;
}

// With the empty ones, for the players share the search for ways by rows.
u32 rows_of_match(const persist::Continuity& continuity, u32 unknown) {
  const auto& totals = continuity.unit_totals;
  // The highest player number plus one: totals for players 0, 1 and 5 give 6 rows. `unknown`
  // stands in when the file has no totals.
  return totals.empty() ? unknown : std::ranges::max(totals, {}, &persist::PlayerUnitTotals::player).player + 1u;
}

// The rules of the match take the place of the player's own, which come back with the main menu.
void adopt_settings(Runtime& runtime, persist::Bank& bank, const LoadSummary& summary,
                    const persist::Continuity& continuity) {
  // Has to come first, before the lines below overwrite the settings that it puts aside.
  keep_player_skirmish_settings(frontend_session(runtime));
  FrontendSession& session = frontend_session(runtime);
  auto& preferences = session.preferences;
  persist::bank_select_account(bank, "Summary");
  // A rule that the file does not name counts as 1.
  const auto rule = [&](const char* name) { return persist::bank_get_int(bank, name, 1); };
  preferences.difficulty = std::clamp(persist::bank_get_int(bank, "Difficulty", 0), 0, 2);
  preferences.skirmish_rules = {rule("CommanderDeath"), rule("Mapping"), rule("LineOfSight"), rule("LineOfSightType")};
  preferences.skirmish_location = rule("Location");
  session.state.player_count = static_cast<u16>(persist::bank_get_int(bank, "Players", 2));
  adopt_mission_results(session, bank);
  // Reads the slot count of the old settings as its fallback, so it must run before the roster
  // replaces them.
  const u32 rows = rows_of_match(continuity, session.skirmish.slot_count);
  session.skirmish = summary.roster;
  // The rows may exceed the saved seats but never fall below them: 6 rows and 4 slots give 6.
  session.skirmish.slot_count = std::max(rows, summary.roster.slot_count);
  session.skirmish.map_name = summary.map;
}

// A kind of feature that neither the map nor a unit has brought into the match, with what it leaves behind.
u16 saved_feature_type(Runtime& runtime, const char* name, u32& failures) {
  MatchContent& content = match_content(runtime);
  const auto host = feature_def_host(runtime);
  const auto found = sim::map_runtime::find_or_load_feature(content.features, content.feature_documents, name, &host);
  if (found) {
    // The features that this one turns into need their definitions too, not just the one asked
    // for.
    sim::map_runtime::load_feature_links(content.features, content.feature_documents, &host);
  } else {
    std::fprintf(stderr, "saved feature '%s': %s\n", name, found.error.message.c_str());
    // An unknown feature is logged and counted, and the load goes on; the caller gets 0xFFFF in
    // place of a type.
    ++failures;
  }
  // The match gets the definitions again because the search may have added to them.
  adopt_feature_defs(*runtime.match, content.features);
  return found ? *found.value : u16{0xFFFF};
}

void adopt_unit_limit(Runtime& runtime, u16 limit) {
  auto& kept = runtime.save_load.make().unit_limit;
  // Keeps the player's own limit through several loads. With 500 of his own, a save with 1000
  // gives {500, 1000}; loading one with 250 after it gives {500, 250}, not {1000, 250}.
  kept = {kept ? kept->own : next_game_unit_limit(runtime), limit};
  next_game_unit_limit(runtime) = limit;
}

void restore_session(Runtime& runtime, persist::Bank& bank, const persist::Continuity& continuity) {
  sim::match_runtime::Match& match = *runtime.match;
  MatchClock& clock = match_clock(runtime);
  persist::bank_select_account(bank, "Summary");
  if (const u16 limit = saved_unit_limit(bank)) adopt_unit_limit(runtime, limit);
  persist::save_read_players(match.world, clock.timing, bank);
  // The world holds its own copies of the tick and speeds, which must agree with the clock that
  // the line above has read.
  match.world.game_tick = static_cast<i32>(clock.timing.tick);
  match.world.speed_setting = clock.timing.chosen_speed;
  match.world.game_speed = clock.timing.speed;

  // A reference into the lasting state: the callback below adds lost features to the same count
  // that the units go into. It starts again at 0 with each restore.
  u32& failures = runtime.save_load.make().restore_failures = 0;
  const auto feature_type = [&](const char* name) { return saved_feature_type(runtime, name, failures); };
  const u32 unit_failures = persist::save_read_match(match, bank, continuity, feature_type);
  failures += unit_failures;
  // Once more: the units that came to life have been counted and paid for.
  persist::save_read_players(match.world, clock.timing, bank);
  persist::apply_continuity(match, continuity);
  persist::save_read_meteor(bank, match_meteors(runtime));
  if (campaign_state(runtime).session_active &&
      !load_conditions(match.contest->scenario, bank, sim::scenario::GameKind::campaign)) {
    throw std::runtime_error("the campaign map's victory conditions cannot be restored");
  }
  persist::save_read_rule_states(bank, match);

  // A game saved while paused comes back running.
  clock.timing.flags &= static_cast<u16>(~base::game_loop::Timing::paused);
  // Sets the clock's last reading to the present, so the time before the load is not taken for
  // time that the match has yet to catch up on.
  clock.timing.last_clock = base::game_loop::scaled_clock(clock_milliseconds(runtime), match_clock_scale);
  for (u8 player = 0; player < player_count; ++player) {
    // Empty seats have no alliances to declare. For the others the row just read from the file is
    // declared to the match.
    if (!match.world.players[player].controller) continue;
    sim::match_runtime::AllianceRow row{};
    std::copy_n(match.world.players[player].allies, row.size(), row.begin());
    declare_allies(match, player, row);
  }
  resume_map_units(runtime, start_positions(runtime));
  match_services(runtime).offline.forget_announcements();  // of units that were made anew as finished ones
}

void leave_what_runs(Runtime& runtime) {
  // Works without a match as well, so drop_half_made_match can call it however far the load has
  // come.
  if (runtime.match) leave_match(runtime);
  close_match_menu_panels(runtime);
}

// A restart seats the players as the set-up screen would, and the file tells only who is allied.
void regroup_allies(Runtime& runtime) {
  using ui::frontend_state::game_entry::no_alliance;
  auto& slots = frontend_session(runtime).skirmish.slots;
  const auto& players = runtime.match->world.players;
  i32 group = 0;
  for (std::size_t player = 0; player < player_count; ++player) {
    if (!slots[player].enabled() || slots[player].ally_group != no_alliance) continue;
    bool allied = false;
    for (std::size_t other = player + 1; other < player_count; ++other) {
      // An alliance counts only when both sides hold it; one that a single player has declared
      // makes no group.
      if (!slots[other].enabled() || !players[player].allies[other] || !players[other].allies[player]) continue;
      slots[player].ally_group = slots[other].ally_group = group;
      allied = true;
    }
    // Moves on only when the number was used, so groups have no gaps. If 0 and 2 are allied, and 1
    // and 3, the first pair gets group 0 and the second group 1.
    group += allied;
  }
}

void load_skirmish(Runtime& runtime, persist::Bank& bank, const LoadSummary& summary,
                   const persist::Continuity& continuity) {
  adopt_settings(runtime, bank, summary, continuity);
  // The map must be chosen, and have room for the saved seats, before a match can be built on it.
  if (!select_map(runtime, summary.map) || !map_player_capacity(runtime, summary.roster.slot_count)) {
    refuse("Saved map '" + present::file_name_text(summary.map) + "' is not available");
  }
  MatchBootstrap request;
  request.unit_limit = summary.unit_limit;
  request.local_plays = request.skirmish_roster = request.resuming = true;
  bootstrap_match(runtime, request);
  // The bootstrap can end without a match and without an exception. restore_session uses the match
  // at once, so the load must stop here.
  if (!runtime.match || match_content(runtime).sight_blocked) refuse("Saved game start was blocked");
  // The seed is set before restore_session, which asks for the start positions.
  if (persist::bank_has_field(bank, "LocationSeed"))
    match_content(runtime).location_seed = static_cast<u32>(persist::bank_get_int(bank, "LocationSeed", 0));
  restore_session(runtime, bank, continuity);
  regroup_allies(runtime);
  // restore_session adopts a limit only if the file names one. This also covers a file without it,
  // whose match was built with the limit of this run.
  adopt_unit_limit(runtime, summary.unit_limit);
  // The view is entered last, when the match has its saved state.
  enter_match_view(runtime);
}

// Without a place of its own the view stays where a new match has it: at the player's first unit.
void restore_camera(Runtime& runtime, persist::Bank& bank) {
  World& world = runtime.match->world;
  const auto own = player_units(world, world.players[world.local_player]);
  // Type 0 marks a place in the player's range that holds no unit.
  const auto first = std::ranges::find_if(own, [](const Unit& unit) { return unit.type_index != 0; });
  if (first != own.end()) center_camera_on_unit(runtime, first->index);
  // Taken after the centring, so this position is the fallback that save_read_camera gets.
  const MapPoint view = match_camera(runtime).position;
  const persist::SavedCamera camera = persist::save_read_camera(bank, {view.x, view.y});
  set_camera(runtime, {camera.x, camera.z});
}

void drop_half_made_match(Runtime& runtime) {
  leave_what_runs(runtime);
  return_unit_limit(runtime);  // a mission's match is gone by now
  const Screen screen = runtime.state.screen;
  // The screens of a match have nothing left to show by now. Other screens, such as the one an
  // earlier failure has set, stay.
  if (screen == Screen::match || screen == Screen::loading) app::load(runtime, Screen::single_player);
}

// Answers where the game goes on. `left` is set once the file has been checked and the running match given up.
std::string load(Runtime& runtime, const std::filesystem::path& path, bool& left) {
  persist::Bank bank;
  const std::string error = persist::bank_read_file(bank, path, {persist::saved_game_description, {}});
  if (!error.empty()) refuse("Invalid savegame file: " + error);
  // No match that a player starts has modern dynamics, so there is none to give their state to.
  const modern_save::SavedState dynamics = modern_save::read(bank, false);
  if (dynamics.status == modern_save::Status::refused) refuse(dynamics.refusal);
  check_writer(runtime, bank);
  const SavedGameKind kind = read_kind(bank);
  check_files(runtime, bank, kind);
  const auto skirmish =
      kind == SavedGameKind::skirmish ? std::optional{savegame_read_load_summary(runtime, bank)} : std::nullopt;
  // A campaign's human player is checked here; a skirmish has been through the same test with its
  // roster.
  if (persist::bank_select_account(bank, "Players")) human_player(bank);  // none between missions
  persist::save_check_players(bank);
  persist::save_check_match(bank);
  // The last checks before the running match is given up. A refusal up to check_content leaves the
  // player in the game he was in.
  const persist::Continuity continuity = persist::save_read_continuity(bank);
  check_content(runtime, bank, kind, continuity);

  // Set before the first step that changes anything, so a failure in the steps below leads to the
  // clean-up.
  left = true;
  // Reads the options of the running match, so it must come before that match is left.
  take_match_options(runtime);  // the next one looks as the player has this one
  leave_battle_room(runtime);
  leave_what_runs(runtime);
  if (skirmish) {
    load_skirmish(runtime, bank, *skirmish, continuity);
  } else {
    // The callback runs inside the mission's start, once its match exists. Between missions it is
    // not called.
    const std::string next = load_saved_campaign(runtime, bank, [&] { restore_session(runtime, bank, continuity); });
    // Only a briefing is open now. There is no match, so the camera and the clock below must not
    // be touched.
    if (!next.empty()) return " before " + next;
  }
  restore_camera(runtime, bank);
  return " at tick " + std::to_string(match_clock(runtime).timing.tick);
}

}  // namespace

void return_unit_limit(Runtime& runtime) {
  // Empties the stored pair, so a second call changes nothing.
  const auto kept = std::exchange(runtime.save_load.make().unit_limit, {});
  u16& next = next_game_unit_limit(runtime);
  // Gives the old limit back only if the adopted one still stands. With 500 kept and 1000 adopted,
  // a player who has since chosen 750 keeps 750.
  if (kept && next == kept->adopted) next = kept->own;
}

bool load_saved_game(Runtime& runtime, const std::filesystem::path& path) {
  bool left = false;
  std::string why;
  try {
    const std::string where = load(runtime, path, left);
    runtime.state.status_text = "Loaded " + path_to_utf8(path.filename()) + where;
    return true;
  } catch (const SaveRefused& refusal) {
    why = refusal.what();
  } catch (const std::exception& error) {
    why = std::string("Saved game start: ") + error.what();
    std::fprintf(stderr, "unsupported operation: %s\n", why.c_str());
  }
  if (left) drop_half_made_match(runtime);
  // Written after the clean-up, so that nothing the clean-up puts there can hide the reason.
  runtime.state.status_text = why;
  return false;
}

}  // namespace zq::app
