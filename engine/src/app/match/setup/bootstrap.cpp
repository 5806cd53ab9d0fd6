/*
 * Prepares a match from a request: loads terrain, unit types and effect art, creates the Match
 * from them, then applies the rules, seats the players and starts the clock. bootstrap_match keeps
 * the order, since the steps share the match content: match_inputs reads what loading and linking
 * left there, and seating needs runtime.match. Skirmishes, missions, shared and resumed games take
 * the same path and branch on the fields of the request. Most trouble is thrown, but lacking
 * altitude sight data only marks the content as blocked and ends the setup early.
 */
#include "app/match/setup/bootstrap.h"

#include <chrono>
#include <cstdio>
#include <stdexcept>

#include "app/core/clocks/loading-phase.h"
#include "app/core/clocks/match-time.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/offline-services.h"
#include "app/drawing/accelerated/render-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/console/match-options.h"
#include "app/match/effects/effect-sprites.h"
#include "app/match/setup/display-rules.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/match-hooks.h"
#include "app/match/setup/match-source-hosts.h"
#include "app/match/setup/meteors.h"
#include "app/match/setup/seats/map-units.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/setup/seats/shared-seating.h"
#include "app/match/setup/terrain.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/match/view/view-settings.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/mission-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/mods/start-gaps.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/profile-layers.h"
#include "assets/store/asset-store.h"
#include "base/measures.h"
#include "data/mods/mod-profile.h"
#include "data/mods/mod-resolver.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/session.h"
#include "ui/battle-panels/kill-board.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;
using sim::match_runtime::OfflineInputs;
namespace front = ui::frontend_state;

// --- The game's files ---

void load_content(Runtime& runtime, const UnitMarker& marker) {
  set_load_progress(runtime, LoadingBar::textures, 10);
  {
    // The braces end each phase before the next one begins.
    const LoadingPhase phase{"match.weapons"};
    load_match_weapons(runtime);
  }
  set_load_progress(runtime, LoadingBar::textures, 100);
  set_load_progress(runtime, LoadingBar::terrain, 15);
  // The terrain has to be loaded before the match is set up. match_inputs later takes its address
  // without asking again.
  if (!selected_map(runtime).terrain) throw std::runtime_error("selected map terrain is not loaded");
  {
    const LoadingPhase phase{"match.terrain"};
    load_match_terrain(runtime);
  }
  set_load_progress(runtime, LoadingBar::terrain, 100);
  {
    const LoadingPhase phase{"match.catalog"};
    load_unit_catalogue(runtime, marker);
  }
  set_load_progress(runtime, LoadingBar::units, 5);
  const LoadingPhase phase{"match.units"};
  load_unit_types(runtime);
}

void link_content(Runtime& runtime, const UnitMarker& marker) {
  link_unit_types(runtime, marker);
  // The units count as done only now, when their types are linked and not just loaded.
  set_load_progress(runtime, LoadingBar::units, 100);
  set_load_progress(runtime, LoadingBar::data_3d, 20);
  link_match_terrain(runtime);
}

void load_effect_art(Runtime& runtime) {
  load_effect_archive(runtime);
  const auto& weapons = match_content(runtime).weapons;
  // Counts in 32 bits although ids have 8, so that the counter can pass the last id instead of
  // wrapping to 0.
  for (u32 id = 0; id < weapon_type_count; ++id) {
    const auto& assets = weapons.definition(static_cast<u8>(id)).assets;
    load_explosion_gaf(runtime.effect_sprites.make(), runtime.assets, assets[sim::combat_state::explosion_sheet]);
    load_explosion_gaf(runtime.effect_sprites.make(), runtime.assets, assets[sim::combat_state::water_explosion_sheet]);
  }
}

// --- The match ---

u32 choose_seed(const Options& options) {
  if (options.seed) return *options.seed;
  // Such runs have to repeat exactly, so they get a fixed seed unless the options name one.
  if (options.unattended || options.fixed_clock) return 1;
  const auto now = static_cast<u64>(std::chrono::steady_clock::now().time_since_epoch().count());
  // Adds the upper half of the clock to the lower, so that both have a say in the 32 bits.
  return static_cast<u32>(now) + static_cast<u32>(now >> 32);
}

// The player's, unless a host or a mission has its own.
front::initialization::Rules session_rules(Runtime& runtime, const MatchBootstrap& request) {
  // A shared start comes before a mission, and a mission before the player's own preferences.
  if (request.shared) return shared_rules(*request.shared);
  if (!request.mission) return frontend_session(runtime).preferences.skirmish_rules;
  i32 rules[4];
  campaign_session_rules(campaign_state(runtime), rules);
  return {rules[0], rules[1], rules[2], rules[3]};
}

// Only the lowest bit of each rule counts: 1 and 3 set the flag, 0 and 2 don't.
u16 sight_flags(const front::initialization::Rules& rules) {
  using namespace sim::match_runtime;
  return static_cast<u16>((rules.mapping & 1 ? sight_flag::mapping : 0) |
                          (rules.line_of_sight & 1 ? sight_flag::line_of_sight : 0) |
                          (rules.los_type & 1 ? sight_flag::altitude : 0));
}

// Gathers what the simulation needs to start. The map and the weapons go in as pointers and the
// unit definitions as a span, so the content has to be loaded and linked before and must stay in
// place while the inputs are used.
OfflineInputs match_inputs(Runtime& runtime, const MatchBootstrap& request) {
  MatchContent& content = match_content(runtime);
  MatchSourceHosts& hosts = match_source_hosts(runtime);
  OfflineInputs inputs;
  inputs.map = &*selected_map(runtime).terrain;
  // Only the first `count` records, not the whole store.
  inputs.unit_def_overrides = std::span{content.units.records}.first(content.units.count);
  inputs.loaded_types = content.loaded_types;
  inputs.types = content.types;
  inputs.type_fields = content.type_fields;
  inputs.weapons = &content.weapons;
  inputs.metal = content.ground.plot_metal;
  inputs.sight_terrain = content.ground.sight_masks;
  inputs.sight_width = content.ground.tiles_across;
  inputs.sight_height = content.ground.tiles_down;
  inputs.collision_terrain = content.ground.plots;
  inputs.terrain_grid = {content.ground.tiles_across, content.ground.tiles_down, content.altitude_cells,
                         content.sight_patterns};
  inputs.feature_defs = content.features;
  // Only a fresh match gets the placements, just as seat_players spawns mission units only when
  // nothing is resumed.
  if (!request.resuming) inputs.feature_placements = content.mission_features;
  inputs.resuming = request.resuming;

  inputs.unit_pool_limit = request.unit_limit;
  inputs.world_flags = sight_flags(session_rules(runtime, request));
  // The slot must be chosen by now; bootstrap_match sets it just before the match is created.
  inputs.viewpoint = content.local_slot;
  inputs.tick_rate = match_clock_scale;
  // Everyone in a shared game has to simulate the same match, so its seed comes with the start and
  // not from this machine's options or clock.
  inputs.seed = request.shared ? request.shared->seed : choose_seed(runtime.options);
  inputs.definitions = &hosts;
  inputs.min_wind_speed = hosts.integer("MinWindSpeed", 0);
  inputs.max_wind_speed = hosts.integer("MaxWindSpeed", 0);
  inputs.tidal_strength = static_cast<f32>(hosts.integer("TidalStrength", 0));

  // This callback and the next three hold a reference to the runtime, which therefore has to
  // outlive whatever keeps them.
  inputs.piece_primitives = [&runtime](const formats::objects3d::Model& model, u32 object,
                                       std::vector<sim::effect_particles::PiecePrimitive>& out) {
    return loaded_match_primitives(runtime, model, object, out);
  };
  inputs.clock = [&runtime] {  // units hover alike in every run and replay
    // Game time in milliseconds, from the tick and not from a real clock. The match pointer is
    // tested because it is set only after the constructor has returned, and the callback may be
    // asked before that.
    return runtime.match ? static_cast<u32>(runtime.match->world.game_tick) * ms_in_tick : 0;
  };
  inputs.sequence_lookup = [&runtime](std::string_view file, std::string_view sequence) {
    return explosion_sequence(runtime.effect_sprites.make(), runtime.assets, file, sequence);
  };
  inputs.feature_frame = [&runtime](u32 sequence, u32 frame, sim::feature_runtime::FeatureSequenceFrame& out) {
    return feature_sequence_frame(match_content(runtime), sequence, frame, out);
  };

  inputs.display_rules = match_display_rules(ui_rules(runtime));
  inputs.unit_type_rules = content.unit_rules;
  inputs.weapon_type_rules = content.weapon_rules;
  // A mod's profile comes before the loose rules of a small game. With neither, limits and rules
  // keep what OfflineInputs starts with.
  if (const auto* profile = mod_profile(runtime)) {
    inputs.limits = profile->limits;
    // A copy, so that the player's builder options change the rules of this match and leave the
    // profile as it was.
    const auto rules = std::make_shared<data::match_rules::MatchRules>(profile->match_rules);
    apply_builder_options(view_settings(runtime), rules->orders_con_patrol_guard_options);
    inputs.rules = rules;
    inputs.profile_digest = profile->simulation_digest;
  } else if (const auto own = small_game_rules(runtime); !own.empty()) {
    const auto rules = data::mod_profile::resolve_profile(own, "gamedata/rules.yaml", {});
    // Rules that can't be resolved stop the start, and the first error is the one told.
    if (!rules.resolution)
      throw std::runtime_error("cannot start the match: " + format_diagnostic(rules.errors.front()));
    inputs.limits = rules.resolution->profile.limits;
    inputs.rules = std::make_shared<data::match_rules::MatchRules>(rules.resolution->profile.match_rules);
  }
  return inputs;
}

void create_match(Runtime& runtime, const MatchBootstrap& request) {
  const OfflineInputs inputs = match_inputs(runtime, request);
  // Asked before the constructor runs, so that unusable inputs end in a message and no match is
  // made of them.
  if (const char* error = Match::input_error(inputs)) {
    throw std::runtime_error(std::string("cannot start the match: ") + error);
  }
  runtime.match = std::make_unique<Match>(inputs, match_services(runtime).offline);
  // The view is made for one world, so the old one goes and a new one follows as soon as the new
  // match exists.
  runtime.view.reset();
  runtime.view.make(runtime.match->world);
  std::puts("gameplay motion: original unit definitions; cinematic inertia is presentation-only");
  try {
    raise_match_fault(*runtime.match);
  } catch (const std::exception& error) {
    // This one fault is let through and is known by its exact text, so the wording here has to
    // match that of the simulation. The match then exists, but bootstrap_match stops before
    // anybody is seated. Any other fault is thrown on.
    if (error.what() != std::string_view{"altitude sight data is required"}) throw;
    match_content(runtime).sight_blocked = true;
    runtime.state.status_text = std::string{"Offline match setup blocked: "} + error.what();
    std::fprintf(stderr, "unsupported operation: %s\n", runtime.state.status_text.c_str());
  }
}

// --- Its players ---

void set_up_game(Runtime& runtime, const MatchBootstrap& request, bool spectator) {
  const auto& preferences = frontend_session(runtime).preferences;
  const auto rules = session_rules(runtime, request);
  World& world = runtime.match->world;
  world.ai_difficulty = preferences.difficulty;
  constexpr u16 end_with_their_match = game_option::double_shot | game_option::half_shot | game_option::full_radar;
  // These three options are masked out of the preferences, so a new match doesn't inherit them.
  // seed_match_options runs afterwards and finds them cleared.
  world.game_options = preferences.display_flags & static_cast<u16>(~end_with_their_match);
  seed_match_options(runtime);
  sim::session::apply_session_flags(world, rules.commander_death, static_cast<u32>(rules.mapping),
                                    static_cast<u32>(rules.line_of_sight), static_cast<u32>(rules.los_type));
  if (spectator) {  // who only looks on sees everything
    using namespace sim::match_runtime;
    // Done after the session flags are applied, so that these can't hide the ground again.
    world.sight_rules &= static_cast<u8>(~sight_flag::hides_ground);
  }
  match_content(runtime).local_watches = spectator;
  match_content(runtime).lobby_options = runtime.options.switches.lobby_lock;
  // The extension gets the world with its options and sight rules set, but before the roster or
  // the shared players are seated.
  call_hook_or_raise(runtime.extension, &Extension::match_game, world);
  bind_player_records(runtime);
  if (request.skirmish_roster || request.mission)
    seat_roster(world, frontend_session(runtime).skirmish, request.mission);
  if (request.shared) seat_shared_players(world, *request.shared);
  reset_meteors(runtime);
  bind_match_hooks(runtime);
}

// From tick 0, at the speed that the options have.
void start_clock(Runtime& runtime, bool network) {
  using base::game_loop::Timing;
  MatchClock& clock = match_clock(runtime);
  // Starts from an empty clock, so that nothing of the last match's timing is left.
  clock = {};
  Timing& timing = clock.timing;
  timing.chosen_speed = timing.speed = frontend_session(runtime).preferences.game_speed;
  base::game_loop::reset_mode_timing(timing, network);
  World& world = runtime.match->world;
  // Copied after reset_mode_timing, so the world gets the speeds as that call left them.
  world.speed_setting = timing.chosen_speed;
  world.game_speed = timing.speed;
  // Counting begins now, so the time spent on loading isn't taken for game time to catch up on.
  timing.last_clock = base::game_loop::scaled_clock(clock_milliseconds(runtime), match_clock_scale);
}

// Gives the number of units or commanders placed, for the summary. Alliances and the clock come
// first, then computer players, and units last.
u32 seat_players(Runtime& runtime, const MatchBootstrap& request, bool spectator) {
  const SharedStart* const shared = request.shared;
  shared ? bind_shared_alliances(*runtime.match, *shared, request.demo_playback)
         : bind_alliances(runtime, request, spectator);
  // A shared start is timed like a network game even if the request doesn't say so.
  start_clock(runtime, request.network || shared);
  if (shared && shared->bind) shared->bind();
  configure_computer_players(runtime);
  begin_map_units(runtime);
  u32 commanders = 0;
  // At most one of these three places units. A resumed mission passes the first by, and without a
  // shared start or start positions the count stays 0.
  if (request.mission && !request.resuming) {
    commanders = spawn_campaign_units(runtime);
  } else if (shared) {
    commanders = start_shared_commanders(runtime, *shared);
  } else if (request.start_positions) {
    commanders = start_commanders(runtime);
  }
  ui::hud::rank_players(runtime.match->world);
  return commanders;
}

void open_trace(Runtime& runtime) {
  const Options& options = runtime.options;
  // Without a path for the digest no trace is wanted, and that is no error. Only a stream that was
  // asked for and can't be opened throws.
  if (options.trace_digest.empty() || record_trace(*runtime.match, options.trace_digest, options.trace_units)) return;
  throw std::runtime_error("cannot create the trace stream " + options.trace_digest +
                           (options.trace_units.empty() ? "" : " or " + options.trace_units));
}

void tell_summary(Runtime& runtime, u32 placed, bool mission) {
  const MatchContent& content = match_content(runtime);
  StatusText& text = runtime.state.status_text;
  text = "Offline match world prepared for " + selected_map(runtime).name + " with " +
         std::to_string(content.units.count - 1) + " unit runtimes, " + std::to_string(content.features.size()) +
         " feature definitions and " + std::to_string(placed) + (mission ? " placed units" : " commanders") +
         (content.sight_blocked ? "; altitude sight blocks match entry." : ".");
  std::fprintf(stderr, "%s\n", text.c_str());
}

render_policy::MatchKind render_match_kind(const MatchBootstrap& request) {
  using render_policy::MatchKind;
  // Asked first, so that playback counts as a replay even when the request is marked as a network
  // game too.
  if (request.demo_playback) return MatchKind::replay;
  return request.network ? MatchKind::shared : MatchKind::none;
}

}  // namespace

MatchContent& match_content(Runtime& runtime) { return runtime.content.make(); }

void bootstrap_match(Runtime& runtime, const MatchBootstrap& request) {
  const LoadingPhase whole{"match.bootstrap"};
  // Asked before teardown_match, so that a refusal leaves the present match alone.
  if (request.network && refuse_incomplete_mod_start(runtime, true)) {
    throw std::runtime_error("the mod's files are missing, so its games cannot start");
  }
  teardown_match(runtime);
  // A fresh mission keeps the last endgame until the final line of this function, so a setup that
  // throws on the way leaves it there to return to.
  if (!request.mission || request.resuming) release_endgame(runtime);
  const auto& roster = frontend_session(runtime).skirmish;
  const SharedStart* const shared = request.shared;
  // In a shared game, watching means playing back a demo or holding a seat that watches. Otherwise
  // only a local skirmish can be watched, and its roster decides.
  const bool spectator = shared ? request.demo_playback || local_seat_watches(*shared)
                                : request.skirmish_roster && !request.network && !request.demo_playback &&
                                      front::game_entry::spectator_skirmish(roster);
  if (shared) map_player_capacity(runtime, dealt_positions(*shared));
  MatchContent& content = match_content(runtime);
  // Cleared here, as create_match only ever sets it.
  content.sight_blocked = false;
  content.location_seed.reset();
  const LoadingScreenScope loading{runtime};
  if (request.start_positions && selected_map(runtime).start_markers.empty()) {
    throw std::runtime_error("selected map has no start-position schema");
  }
  selected_map(runtime).schema_name = session_schema(runtime);

  load_content(runtime, request.marker);
  const LoadingPhase links{"match.links"};
  link_content(runtime, request.marker);
  // Has to be known before create_match, which passes it on as the viewpoint.
  content.local_slot = shared ? shared->local_seat : choose_local_slot(roster, spectator);
  load_effect_art(runtime);

  create_match(runtime, request);
  begin_render_tier_match(runtime, render_match_kind(request));
  // Returns without an error but also without players or a running clock, so whoever enters the
  // match has to look at sight_blocked.
  if (content.sight_blocked) return;
  match_models(runtime);  // pieces that burst need them, and no frame waits for textures later
  start_path_credit(runtime, request.network || request.demo_playback);
  set_up_game(runtime, request, spectator);
  make_full_match_pages(runtime);
  preallocate_full_match_textures(runtime);
  set_load_progress(runtime, LoadingBar::animation, 100);
  set_load_progress(runtime, LoadingBar::data_3d, 70);
  const u32 placed = seat_players(runtime, request, spectator);
  set_load_progress(runtime, LoadingBar::data_3d, 100);
  set_load_progress(runtime, LoadingBar::explosions, 100);
  // Opened once the players and their first units are in place.
  open_trace(runtime);
  tell_summary(runtime, placed, request.mission);
  release_endgame(runtime);  // without the next mission, the player goes back to the end of the last
}

}  // namespace zq::app
