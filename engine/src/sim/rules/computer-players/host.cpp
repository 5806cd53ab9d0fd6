// Computer players and their match: what they may ask of it, and when it lets them play.
#include <algorithm>

#include "base/look-up.h"
#include "data/definitions/unit-definitions.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/closed-ways.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/land/yard-exits.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/orders/map/plots.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::ai {

namespace {

using match_runtime::RuntimeOrder;

// The host callbacks get the match back through this untyped pointer. It must be the Match that
// match_computer_host stored in host.user, and that match has to outlive the host.
Match& match_of(void* user) { return *static_cast<Match*>(user); }

// What ordinary ground yields, deposits left aside.
u8 base_plot_metal(const Match& match) {
  const auto& plots = match.land->spatial_world.plots;
  // The first plot without a deposit speaks for the whole map. Zero comes back when there are no
  // plots, or when each of them has has_metal set to 1.
  const auto plain = std::find_if(plots.begin(), plots.end(), [](auto& plot) { return plot.has_metal != 1; });
  return plain == plots.end() ? u8{0} : plain->plot_metal;
}

// Answers whether the unit has a primary order. The two flag bytes are written only when it does,
// so callers must set them beforehand.
bool primary_order(void* user, u16 unit, u8& queue_flags, u8& order_flags) {
  const Match& match = match_of(user);
  const simulation_state::Order* order = view_of(match, unit).queue.primary;
  if (!order) return false;
  const RuntimeOrder* owned = runtime_order(match, order);
  queue_flags = order->queue_flags;
  // An order without a runtime record still counts as an order, but with no order flags.
  // run_builders then sees no transient flag and leaves the unit alone.
  order_flags = owned ? owned->order_flags : u8{0};
  return true;
}

const combat_state::StrategicScores* strengths(void* user, u8 player, u16 type) {
  return base::find_at(match_of(user).arms->strategic_refresh[player].scores, type);
}

// Computers clear no trees away and build on all ore: their works would soon be shut.
bool site_clear(void* user, u8 player, u16 type, i32 column, i32 row) {
  Match& match = match_of(user);
  const simulation_state::UnitType& record = match.inputs.types[type];
  const match_runtime::YardSite site{column, row, record.footprint_width(), record.footprint_depth(),
                                     match_runtime::build_yard(match, type, 0)};
  // The type must first fit the site itself. Only then is the costlier question asked, whether its
  // yard, laid over the footprint, would shut another or be shut.
  return site_clear_for(match, type, column, row, 0, 0, 0) &&
         !building_shuts_yard(match, player, type, site, match_runtime::Obstacles::expected);
}

// As if the player's pointer gave the command.
bool attack_point(void* user, u16 unit, const FixedVec3& position) {
  Match& match = match_of(user);
  gameplay_input::OrderCursorHooks hooks;
  hooks.rules = match.rules_view();
  // The null target makes this an attack on the ground at the position. A kind of 0 means the unit
  // has no such order, and nothing is issued.
  const u8 kind = gameplay_input::unit_order(match.world, gameplay_input::OrderCommand::attack,
                                             view_of(match, unit).legacy, nullptr, &position, hooks);
  return kind != 0 && !issue_order(match, unit, kind, false, 0, &position, 0, 0).refused();
}

// Text too long for the array is cut without notice. The copy takes at most size - 1 characters,
// and the count it returns is where the closing zero goes: 40 characters into an array of 32 keep
// 31, with the zero at index 31.
template <std::size_t size>
void store_text(char (&out)[size], std::string_view text) {
  out[text.copy(out, size - 1)] = 0;
}

ComputerType computer_type_of(const data::unit_definitions::UnitDefinition& definition) {
  ComputerType type;
  store_text(type.unit_name, definition.unit_name);
  store_text(type.side, definition.side);
  store_text(type.weight_text, definition.ai_weight);
  store_text(type.limit_text, definition.ai_limit);
  std::string categories;
  for (const std::string& category : definition.categories) {
    // The 2 leaves room for a space and the closing zero, so no category is cut in half. With 10
    // characters stored, one of 5 needs 17 bytes and would not fit in 16. The first that doesn't
    // fit ends the list, even if a shorter one follows.
    if (categories.size() + category.size() + 2 > sizeof type.categories) break;
    if (!categories.empty()) categories += ' ';
    categories += category;
  }
  store_text(type.categories, categories);
  type.unit_flags = definition.unit_flags;
  type.ability_flags = definition.ability_flags;
  type.bmcode = definition.bmcode;
  type.makes_metal = definition.makes_metal;
  type.min_water_depth = definition.min_water_depth;
  type.max_water_depth = definition.max_water_depth;
  type.energy_use = definition.energy_use;
  type.footprint_x = definition.footprint_x;
  type.footprint_z = definition.footprint_z;
  type.extracts_metal = definition.extracts_metal;
  type.builder = definition.builder();
  return type;
}

}  // namespace

// Builds the table of callbacks through which the computer players see and command the match. The
// callbacks capture nothing and work from the user pointer alone. Difficulty, map size and base
// metal are copied here, so a host kept for long would not notice a later change;
// tick_match_computer_orders makes a new one on each call.
ComputerHost match_computer_host(Match& match) {
  ComputerHost host;
  host.user = &match;
  host.world = &match.world;
  host.difficulty = match.world.ai_difficulty;
  host.map_width = static_cast<i32>(match.land->spatial_world.width);
  host.map_height = static_cast<i32>(match.land->spatial_world.height);
  // Draws come from the match's own generator, so adding, dropping or reordering a draw in the
  // computer players' code changes the ones that come after it.
  host.host_random = [](void* user, u32 bound) { return match_of(user).random.bounded(bound); };
  host.host_squad_size = [](void* user, u8 player, u32 squad) {
    return static_cast<u32>(squad_members(match_of(user), player, squad).size());
  };
  // The member list is fetched anew for each call, so an index means something only until a squad
  // changes. An index past the end gives unit 0.
  host.host_squad_member = [](void* user, u8 player, u32 squad, u32 i) {
    const auto members = squad_members(match_of(user), player, squad);
    return base::at_or(members, i, u16{0});
  };
  host.host_set_squad = [](void* user, u16 unit, u32 squad) {
    set_unit_squad(match_of(user), unit, static_cast<i32>(squad));
  };
  host.host_allied = [](void* user, u8 a, u8 b) { return allied(match_of(user), a, b); };
  host.host_primary_order = primary_order;
  host.host_secondary_order = [](void* user, u16 unit) {
    return view_of(match_of(user), unit).queue.secondary != nullptr;
  };
  host.host_unit_visible = [](void* user, u8 player, u16 unit) {
    Match& match = match_of(user);
    return unit_visible(match, player, view_of(match, unit).legacy);
  };
  host.host_strengths = strengths;
  host.host_allows = [](void* user, u8 player, u16 type) {
    const World& world = match_of(user).world;
    return unit_spawn::allows_another(world, world.players[player], type);
  };
  host.host_site_clear = site_clear;
  host.host_building_site = [](void* user, u16 type, i32 column, i32 row) {
    return building_site(match_of(user), type, column, row, 0, 255, {}) != 0;
  };
  host.host_cell_metal = [](void* user, i32 column, i32 row) {
    const spatial_state::Plot* plot = find_plot(match_of(user).land->spatial_world, column, row);
    return plot ? plot->plot_metal : u8{0};
  };
  // A plot counts only if it has metal, can't be destroyed and holds a feature word no higher than
  // last_feature. Outside the map the answer is false.
  host.host_metal_feature = [](void* user, i32 column, i32 row) {
    const spatial_state::Plot* plot = find_plot(match_of(user).land->spatial_world, column, row);
    return plot && plot->has_metal && plot->indestructible && plot->feature <= feature_word::last_feature;
  };
  host.base_plot_metal = base_plot_metal(match);
  host.host_order_move = [](void* user, u16 unit, const FixedVec3& position, bool queue) {
    return !issue_ground_move(match_of(user), unit, position, queue).refused();
  };
  host.host_order_patrol = [](void* user, u16 unit, const FixedVec3& position, bool queue) {
    return !issue_patrol(match_of(user), unit, position, queue).refused();
  };
  // Gives a test for targets, which nearest_enemy puts in its filter to look for enemies this unit
  // can deal with.
  host.host_whom_it_reaches = [](void* user, u16 unit) {
    return whom_it_reaches(match_of(user), match_of(user).state.units[unit]);
  };
  host.host_order_attack = [](void* user, u16 unit, u16 target) {
    return issue_attack_command(match_of(user), unit, target, false);
  };
  host.host_order_build = [](void* user, u16 unit, u16 type, const FixedVec3& position) {
    return !issue_mobile_build(match_of(user), unit, type, position, false, 0).refused();
  };
  // Reports success whatever becomes of the request, so the caller can't learn from it whether the
  // factory took the job.
  host.host_order_factory = [](void* user, u16 unit, u16 type, i32 count) {
    queue_factory_build(match_of(user), unit, type, count);
    return true;
  };
  host.host_set_active = [](void* user, u16 unit, bool on) {
    Match& match = match_of(user);
    // The only tool is a toggle, so the present state is compared first. Without that, asking for
    // "on" twice would switch the unit off again, and run_factories repeats its wish round after
    // round.
    if (((view_of(match, unit).legacy.activation & activation_bit::active) != 0) != on)
      toggle_activation(match, unit, activation_bit::active);
  };
  host.host_point_visible = [](void* user, u8 player, const FixedVec3& position) {
    return point_visible(match_of(user), player, position);
  };
  // Hands out a pointer into the match's own knowledge, not a copy, so it must not be kept beyond
  // the match.
  host.host_sightings = [](void* user, u8 player) -> const detection::Sightings* {
    return &match_of(user).knowledge->sightings[player];
  };
  host.host_weapon_reaches = [](void* user, u16 unit, const FixedVec3& position) {
    Match& match = match_of(user);
    return weapon_execution::slot_reaches_point(match.world, view_of(match, unit).legacy, position, 0,
                                                match.rules_view());
  };
  host.host_order_attack_point = attack_point;
  return host;
}

// Creates the record on first use and renews its view of the rules on each call. Code that reaches
// match.computer_players directly gets neither.
ComputerPlayers& match_computer_players(Match& match) {
  if (!match.computer_players) match.computer_players = std::make_shared<ComputerPlayers>();
  match.computer_players->rules = match.rules_view();
  return *match.computer_players;
}

// Clears the initialized mark by way of computer_players_configure, so the next
// prepare_match_computer_players does its whole work again.
bool configure_match_computer_players(Match& match, std::string_view profile, std::string_view side_data,
                                      bool no_downloadable_types) {
  ComputerPlayers& players = match_computer_players(match);
  players.no_downloadable_types = no_downloadable_types;
  return computer_players_configure(players, profile, side_data);
}

bool reload_match_computer_profiles(Match& match, std::string_view profile) {
  ComputerPlayers& players = match_computer_players(match);
  if (!computer_players_reload_profile(players, profile)) return false;
  // Unlike configuring, this leaves the initialized mark as it is. Players already set up have
  // their profiles reset at once; before that, only the text is stored.
  if (players.initialized) reset_computer_profiles(players, match_computer_host(match));
  return true;
}

void prepare_match_computer_players(Match& match) {
  // Makes repeated calls harmless: once initialized, nothing is rebuilt until a new configuration
  // clears the mark.
  if (match.computer_players && match.computer_players->initialized) return;
  ComputerPlayers& players = match_computer_players(match);
  computer_players_reserve_types(players, static_cast<u32>(match.state.unit_defs.size()));
  // Type 0 stands for "no type" and stays blank. A type without a definition also keeps its blank
  // entry, so the table can still be indexed by type number.
  for (std::size_t type = 1; type < players.types.size(); ++type) {
    const auto* definition = match.inputs.type_fields[type].definition;
    if (definition) players.types[type] = computer_type_of(*definition);
  }
  const auto& entries = match.inputs.limits.build_list_entries;
  players.build_list_entries = static_cast<i32>(entries.copy);
  players.build_list_overflow = entries.overflow != 0;
  for (u8 p = 0; p < player_count; ++p) {
    const Player& player = match.world.players[p];
    // This has to come before initialization, which receives a host that reads the strategic
    // scores.
    if (player.active != 0 && player.controller == controller::computer) refresh_strategic_state(match, p);
  }
  computer_players_initialize(players, match_computer_host(match));
}

void tick_match_computer_orders(Match& match, u8 player) {
  ComputerPlayers& players = match_computer_players(match);
  const ComputerHost host = match_computer_host(match);
  // A player without an active record is taken over in mid-match if its alliances are resolved.
  // Its strategic state is refreshed first, then the record is set up, and its orders begin in
  // this same tick.
  if (!players.players[player].active) {
    if (!match.contest->alliances[player].resolved) return;  // nobody's seat
    refresh_strategic_state(match, player);
    computer_player_take_over(players, host, player);
  }
  computer_player_tick_orders(players, host, player);
}

void hold_capturer_builds(Match& match, u8 player, u32 until_tick) {
  if (!match.computer_players) return;
  ComputerPlayer& record = match.computer_players->players[player];
  // A new hold replaces the old one, even if it ends sooner. run_builders reads it: until that
  // tick, units able to capture get no build jobs.
  if (record.active) record.hold_builds_until = until_tick;
}

// --- The players' own side of it ---

bool computer_players_configure(ComputerPlayers& players, std::string_view profile, std::string_view side_data) {
  players.side_data = side_data;
  players.initialized = false;
  return computer_players_reload_profile(players, profile);
}

bool computer_players_reload_profile(ComputerPlayers& players, std::string_view profile) {
  players.profile = profile;
  return true;
}

bool computer_players_reserve_types(ComputerPlayers& players, u32 count) {
  // Drops whatever the table held and leaves count blank entries, so the types must be filled in
  // after this call.
  players.types.assign(count, {});
  return true;
}

// Not called by the engine.
void computer_players_release(ComputerPlayers& players) { players = {}; }

}  // namespace zq::sim::ai
