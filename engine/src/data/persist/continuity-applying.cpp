// Continuity, as it comes back to a match that has its world again.
#include <algorithm>
#include <cstring>
#include <stdexcept>

#include "data/legacy-defs.h"
#include "data/persist/byte-stream.h"
#include "data/persist/continuity.h"
#include "data/persist/free-records.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/air.h"
#include "sim/rules/ai.h"
#include "sim/rules/feature-runtime.h"
#include "sim/rules/restored-sight.h"

namespace zq::data::persist {
namespace {

using sim::match_runtime::Match;

// Stops the restore by an exception. What was applied before it stays in the match, as nothing
// here rolls back.
void need(bool holds, const char* complaint) {
  if (!holds) throw std::runtime_error(complaint);
}

void apply_unit_totals(World& world, const PlayerUnitTotals& totals) {
  Player& player = world.players[totals.player];
  // Totals for a player who does not take part in this match mean that save and match do not
  // belong together.
  need(player.active != 0, "the saved player unit totals do not match this match");
  player.units_owned = totals.units;
  player.units_created = totals.created;
  player.metal_storage = totals.metal_storage;
  player.energy_storage = totals.energy_storage;
  // In each pair of rates the first is what was produced and the second what was requested.
  player.metal_produced = totals.metal_rates[0], player.metal_requested = totals.metal_rates[1];
  player.energy_produced = totals.energy_rates[0], player.energy_requested = totals.energy_rates[1];
}

void apply_sightings(Match& match, const SavedSightings& saved) {
  auto& seen = match.sightings[saved.player];
  // Number 0 stands for no unit, so it is refused along with numbers beyond the world's units.
  const auto unit_exists = [&](u16 unit) { return unit && unit < match.world.unit_count; };
  // Both lists are checked in full before the first copy, so sightings that do not fit leave the
  // player's present ones untouched.
  need(saved.sighted.size() <= seen.capacity && saved.contacts.size() <= seen.capacity &&
           std::ranges::all_of(saved.sighted, unit_exists) && std::ranges::all_of(saved.contacts, unit_exists),
       "the saved player sightings do not fit this match");
  std::ranges::copy(saved.sighted, seen.sighted);
  std::ranges::copy(saved.contacts, seen.contacts);
  seen.sighted_count = static_cast<u32>(saved.sighted.size());
  seen.contact_count = static_cast<u32>(saved.contacts.size());
  seen.refresh_tick = saved.refresh_tick;
  seen.targeting_facility = saved.targeting_facility;
}

// The wind is kept in several places, and they are set together here so that they agree. The tidal
// strength is not saved with it but comes from the match's inputs.
void apply_wind(Match& match, const sim::world_environment::WindState& wind) {
  match.wind = wind;
  sim::world_environment::store_wind_state(match.world, wind);
  match.wind_summary = {wind.changed != 0, wind.heading, wind.strength};
  match.environment = {wind.max_speed, match.inputs.tidal_strength, wind.strength};
}

// The order and widths of these reads are the saved format. The kind is stored as a whole word of
// which the low byte counts, and `attacking` takes a word as well, not a byte.
void read_task(RuntimeBytesReader& in, sim::ai::ComputerTask& t) {
  t.kind = static_cast<sim::ai::TaskKind>(static_cast<u8>(in.get<u32>()));
  in.read(t.squad, t.next_due, t.minimum_group, t.wave_size, t.spread, t.other_squad);
  t.attacking = in.get<u32>() != 0;
  for (FixedVec3* point : {&t.best_point, &t.probe_point, &t.step}) in.read(point->x, point->y, point->z);
  in.read(t.best_weight);
}

// The stream holds a flag for whether there is a table, but no length. The table as it stands in
// the match decides how many values are read, so it must have its final size before this call.
template <class Value>
void read_table(RuntimeBytesReader& in, std::vector<Value>& table) {
  need((in.get<u8>() != 0) == !table.empty(), "the saved computer-player table does not fit this match");
  for (Value& value : table) value = in.get<Value>();
}

// Fills a player that has already been set up: tables and metal spots keep their sizes, and only
// their contents come from the save.
void read_computer(RuntimeBytesReader& in, sim::ai::ComputerPlayer& p) {
  p.active = in.get<u8>() != 0;
  in.read(p.player, p.sort_countdown, p.hold_builds_until);
  for (auto& task : p.tasks) read_task(in, task);
  auto& known = p.knowledge;
  in.read(known.builders, known.base.x, known.base.y, known.base.z, p.search_radius);
  for (auto* grid : {&p.grid_a, &p.grid_b}) {
    in.read(grid->spacing_x, grid->spacing_z, grid->offset_x, grid->offset_z, grid->margin);
  }
  read_table(in, known.owned);
  read_table(in, known.threat);
  read_table(in, known.build_weight);
  read_table(in, known.weight_set);
  read_table(in, known.limit);
  read_table(in, known.limit_set);
  // Here the count is stored and must match exactly, because the loop below goes by the match's
  // own spots.
  need(in.get<u32>() == p.metal_spots.size(), "the saved computer-player metal spots do not fit this match");
  for (auto& spot : p.metal_spots) in.read(spot.column, spot.row);
}

void apply_computers(Match& match, std::span<const u8> bytes) {
  RuntimeBytesReader in{bytes, "the saved computer-player runtime is truncated"};
  need(in.get<u32>() == 1, "the saved computer-player runtime version is unsupported");
  u8 initialized = 0, no_downloads = 0, plan = 0;
  u32 types = 0;
  in.read(initialized, types, no_downloads, plan);
  need(types <= 0xFFFF && no_downloads <= 1 && plan <= 1, "the saved computer-player runtime header is invalid");
  // Computer players that were not set up when saved leave just the header: no types and no bytes
  // behind it. The match is then left as it is.
  if (!initialized) {
    need(!types && !in.left(), "the saved uninitialized computer-player runtime is invalid");
    return;
  }
  // Has to come before the reading, which fills existing tables and does not create them. The
  // check below then compares the number of types with the saved one.
  sim::ai::prepare_match_computer_players(match);
  sim::ai::ComputerPlayers* computers = match.computer_players.get();
  need(computers && computers->initialized && computers->types.size() == types,
       "the saved computer-player runtime does not fit this match");
  computers->no_downloadable_types = no_downloads != 0;
  computers->plan = plan != 0;
  for (auto& player : computers->players) read_computer(in, player);
  in.expect_end("the saved computer-player runtime contains trailing bytes");
}

void apply_strategies(Match& match, std::span<const u8> bytes) {
  constexpr const char* unfit = "the saved strategic scores do not fit this match";
  RuntimeBytesReader in{bytes, unfit};
  for (auto& strategy : match.strategic_refresh) {
    const u32 types = in.get<u32>();
    // A score is three values of at least one byte each, so a count above a third of what is left
    // cannot be true. With 30 bytes left at most 10 are let through, and resize is not called for
    // a nonsense number.
    need(types <= in.left() / 3, unfit);
    strategy.scores.resize(types);
    for (auto& score : strategy.scores) in.read(score.attack, score.economy, score.cost);
  }
  in.expect_end(unfit);
}

// Only the order is taken over: a squad that came back with other members stays as it is.
void apply_squads(Match& match, std::span<const u8> bytes) {
  constexpr const char* unfit = "the saved squads do not fit this match";
  RuntimeBytesReader in{bytes, unfit};
  while (in.left()) {
    u8 player = 0;
    i32 squad = 0;
    u32 count = 0;
    in.read(player, squad, count);
    // A member takes two bytes, so this bounds the vector before it is made.
    need(player < player_count && count <= in.left() / 2, unfit);
    std::vector<u16> members(count);
    for (u16& unit : members) unit = in.get<u16>();
    const auto restored = match.squads[player].find(squad);
    // The members are read before this test, so skipping a squad leaves the reader at the next
    // one. Saved 7, 5, 9 replaces a present 5, 7, 9, but a present 5, 7 is kept.
    if (restored == match.squads[player].end() || !std::ranges::is_permutation(restored->second, members)) continue;
    restored->second = std::move(members);
  }
}

void apply_remembered_sight(Match& match, std::span<const u8> bytes) {
  constexpr const char* invalid = "the saved remembered sight is invalid";
  RuntimeBytesReader in{bytes, invalid};
  auto& memory = match.remembered_sight;
  // There is no count: records follow one another to the end of the bytes, and a partial one
  // throws.
  while (in.left()) {
    sim::visibility_state::EyeballSlot slot;
    auto& s = slot.stamp;
    in.read(s.player, s.column, s.row, s.range, s.eye_height, s.level, s.x, s.y, s.z, slot.expiry_tick);
    need(s.player < player_count && memory.count < memory.capacity, invalid);
    // Slots are added behind those already in memory, and the area each one covers is restored at
    // once from its stamp.
    memory.slots[memory.count++] = slot;
    sim::visibility_state::restore_area_coverage(s, match.sight_context());
  }
}

void apply_kill_board(World& world, std::span<const u8> bytes) {
  constexpr const char* invalid = "the saved kill board is invalid";
  RuntimeBytesReader in{bytes, invalid};
  // One entry per player in the order of the world, whether the player is active or not. The
  // number is fixed, so bytes left over mean another format.
  for (Player& p : std::span{world.players}.first(player_count)) {
    in.read(p.commander_kills, p.commander_losses, p.board_rank);
    need(p.board_rank <= player_count, invalid);
  }
  in.expect_end(invalid);
}

// Restores whose turn it is and each player's share of the search work. The arrays are stored
// without lengths, so their sizes in SearchPlayerJobState are part of the format that version 1
// stands for.
void apply_search(sim::ground_orders::SearchPlayerJobState& jobs, std::span<const u8> bytes) {
  RuntimeBytesReader in{bytes, "the saved path-search scheduler is truncated"};
  need(in.get<u32>() == 1, "the saved path-search scheduler version is unsupported");
  jobs.current_player = in.get<u8>();
  need(jobs.current_player < player_count, "the saved path-search scheduler cursor is invalid");
  for (u32& word : jobs.unit_cursor) word = in.get<u32>();
  for (i32& word : jobs.credit) word = in.get<i32>();
  for (i32& word : jobs.picks) word = in.get<i32>();
  for (i32& word : jobs.heuristic_scale) word = in.get<i32>();
  in.read(jobs.tick_count, jobs.budget, jobs.base_scale, jobs.last_cost, jobs.job_scale);
  in.expect_end("the saved path-search scheduler contains trailing bytes");
}

// The map must already exist under the same key with the same size. Only the cells and the
// threshold are taken over, and they are checked first so that a wrong map changes nothing.
void apply_movement_map(Match& match, const SavedMovementMap& saved) {
  auto* kept = match.movement_class_map(saved.key);
  const bool fits = kept && kept->map && kept->map->width == saved.width && kept->map->height == saved.height &&
                    kept->map->cells.size() == saved.cells.size();
  need(fits, "the saved movement-map projection does not fit this match");
  kept->map->cells = saved.cells;
  kept->map->threshold = saved.threshold;
}

void apply_surroundings(Match& match, std::span<const u8> bytes) {
  World& world = match.world;
  RuntimeBytesReader in{bytes, "the saved unit surroundings are truncated"};
  // Two values of the world come first, then one record per unit until the bytes end.
  in.read(world.reproduce_cursor, world.units_ticked);
  while (in.left()) {
    u16 unit = 0, bob_phase = 0;
    i32 sea_occupy = 0;
    u32 flags = 0, attacker = 0;
    sim::air::AirDriver air;
    in.read(unit, bob_phase, sea_occupy, flags, attacker);
    in.read(air.target_x, air.target_y, air.target_z, air.target_dx, air.target_dy, air.target_dz, air.target_heading);
    need(unit < world.unit_count, "the saved unit surroundings do not fit this match");
    Unit& to = world.units[unit];
    // A place without a unit is passed over. Its record has been read in full by now, so the next
    // one starts where it should.
    if (!to.type_index) continue;
    to.bob_phase = bob_phase, to.sea_occupy = sea_occupy, to.state_flags = flags;
    // An attacker that is no longer a valid unit number becomes 0, which means none; this is not
    // treated as an error.
    to.last_attacker = attacker < world.unit_count ? attacker : 0;
    auto& driver = match.air_drivers[unit];
    // The saved driver holds just the target. The other parts are copied from the present one,
    // since the assignment below replaces the whole driver.
    air.goal = driver.goal, air.unit = driver.unit, air.sync_flags = driver.sync_flags, air.local = driver.local;
    driver = air;
  }
  match.prepare_spatial_state();  // who waits for plots that another one holds
}

// A unit changes its bucket only with its plots, so it may be in another one than its place would give it.
void tell_units_their_buckets(sim::spatial_state::World& map, const char* unfit) {
  // Counts units over all chains together. Number 0 ends a chain, so 5 records allow 4 linked
  // units and a fifth step throws; a chain that runs in a circle is stopped this way.
  std::size_t chained = 0;
  // Walks one chain and notes in each unit where it hangs. Without a bucket, as for the units off
  // the grid, the record gets bucket 0 and the mark that it is not on the grid.
  const auto tell = [&](u16 head, std::optional<u64> bucket) {
    for (u16 unit = head; unit; unit = map.units[unit].next) {
      need(++chained < map.units.size(), unfit);
      auto& record = map.units[unit];
      record.in_bucket = 1, record.bucket_on_grid = bucket.has_value(), record.bucket = bucket.value_or(0);
    }
  };
  tell(map.off_grid.head, {});
  for (u64 i = 0; i < map.buckets.size(); ++i) tell(map.buckets[i].head, i);
}

void apply_occupants(sim::spatial_state::World& map, std::span<const u8> bytes) {
  constexpr const char* unfit = "the saved plot occupants do not fit this match";
  RuntimeBytesReader in{bytes, unfit};
  // Each number read through this is a valid index into map.units, which the walk along the `next`
  // links relies on.
  const auto unit = [&] {
    const u16 number = in.get<u16>();
    need(number < map.units.size(), unfit);
    return number;
  };
  // The sizes are read from left to right and must equal those of the map, because the loops below
  // take their lengths from it.
  need(in.get<u32>() == map.plots.size() && in.get<u32>() == map.buckets.size(), unfit);
  map.off_grid.head = unit();
  for (auto& plot : map.plots) plot.ground_occupant = unit(), plot.air_occupant = unit();
  for (auto& bucket : map.buckets) bucket.head = unit();
  for (auto& record : map.units) record.next = unit(), record.footprint_stamp = in.get<u32>();
  // Needs the heads and all `next` links in place, so it cannot be merged into the loops above.
  tell_units_their_buckets(map, unfit);
  map.changes_overflowed = true;
  in.expect_end(unfit);
}

void read_cursor(RuntimeBytesReader& in, sim::feature_runtime::FeatureCursor& cursor) {
  in.read(cursor.frame, cursor.timer, cursor.loops, cursor.sequence);
}

// Compares kind by kind in order, so the same names in another order do not pass. Each name has a
// fixed width, and what follows its zero byte is not compared.
bool same_feature_kinds(const World& world, std::span<const u8> names) {
  constexpr std::size_t name_bytes = sizeof(FeatureDef::name);
  if (names.size() != world.feature_def_count * name_bytes) return false;
  for (u32 kind = 0; kind < world.feature_def_count; ++kind) {
    const char* saved = reinterpret_cast<const char*>(&names[kind * name_bytes]);
    if (std::strncmp(saved, world.feature_defs[kind].name, name_bytes) != 0) return false;
  }
  return true;
}

// Only where the game's features are still the same; otherwise they stay as they were placed anew.
void apply_feature_pool(Match& match, std::span<const u8> bytes) {
  World& world = match.world;
  constexpr const char* truncated = "the saved feature pool is truncated";
  RuntimeBytesReader in{bytes, truncated};
  // A different number of kinds is no error: it returns before anything has been changed.
  if (in.get<u32>() != world.feature_def_count) return;
  in.read(world.feature_list_active, world.feature_list_settled, world.feature_list_free);
  const i32 count = static_cast<i32>(world.feature_record_count);
  // Links are record numbers, with -1 for none. With 3 records, -1 to 2 are allowed.
  const auto inside = [&](i32 place) { return place >= -1 && place < count; };
  need(inside(world.feature_list_active) && inside(world.feature_list_settled) && inside(world.feature_list_free),
       truncated);
  // The save does not say how many records it has; the match's own count decides, and a shorter
  // pool throws while it is read.
  for (i32 i = 0; i < count; ++i) {
    auto& f = world.feature_records[i];
    in.read(f.next, f.prev, f.position.x, f.position.y, f.position.z, f.velocity.x, f.velocity.y, f.velocity.z);
    in.read(f.angles.roll, f.angles.heading, f.angles.pitch);
    read_cursor(in, f.cursor);
    read_cursor(in, f.shadow_cursor);
    in.read(f.damage_taken, f.x, f.y, f.def, f.burn_ticks, f.flags);
    need(inside(f.next) && inside(f.prev), truncated);
  }
  for (MapPlot& plot : std::span{world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells)}) {
    in.read(plot.feature, plot.feature_slot, plot.flags);
  }
  // Comes after the records and plots are both restored, and covers the whole map because any plot
  // may have changed.
  match.project_feature_plots(0, 0, world.width_cells, world.height_cells);
}

}  // namespace

void restore_projectiles(Match& match, const Continuity& continuity) {
  // No saved list leaves the projectiles alone, while a list that is empty clears them. All
  // records are reset first, so none of the old ones remains behind the restored ones.
  if (!continuity.projectiles) return;
  std::ranges::fill(match.state.projectile_records, Projectile{});
  std::ranges::copy(*continuity.projectiles, match.state.projectile_records.begin());
  match.world.projectile_count = static_cast<i32>(continuity.projectiles->size());
}

// Applies the parts that the save holds and skips the absent ones. The match must already have its
// units, maps and players, as most parts are checked against them. A part that does not fit
// throws, and those before it stay applied.
void apply_continuity(Match& match, const Continuity& continuity) {
  for (const PlayerUnitTotals& totals : continuity.unit_totals) apply_unit_totals(match.world, totals);
  for (const SavedSightings& seen : continuity.sightings) apply_sightings(match, seen);
  if (continuity.wind) apply_wind(match, *continuity.wind);
  if (!continuity.search.empty()) apply_search(match.search_jobs.jobs, continuity.search);
  if (continuity.sweep_cursors) {
    // A cursor is a place in match.slots, so one at or beyond its size is refused, and all are
    // checked before any is taken over.
    const auto fits = [&](u16 cursor) { return cursor < match.slots.size(); };
    need(std::ranges::all_of(*continuity.sweep_cursors, fits),
         "the saved weapon-target sweep cursors do not fit this match");
    match.sweep_cursors = *continuity.sweep_cursors;
  }
  for (const SavedMovementMap& map : continuity.movement_maps) apply_movement_map(match, map);
  if (!continuity.surroundings.empty()) apply_surroundings(match, continuity.surroundings);
  if (!continuity.free_records.empty()) apply_free_records(match.world, continuity.free_records);
  if (!continuity.occupants.empty()) apply_occupants(match.spatial_world, continuity.occupants);
  // Before the computer players, who look for ore among the features.
  if (!continuity.feature_pool.empty() && same_feature_kinds(match.world, continuity.feature_kinds)) {
    apply_feature_pool(match, continuity.feature_pool);
  }
  if (!continuity.computers.empty()) apply_computers(match, continuity.computers);
  if (!continuity.strategies.empty()) apply_strategies(match, continuity.strategies);
  if (!continuity.squads.empty()) apply_squads(match, continuity.squads);
  if (!continuity.remembered_sight.empty()) apply_remembered_sight(match, continuity.remembered_sight);
  if (!continuity.kill_board.empty()) apply_kill_board(match.world, continuity.kill_board);
  if (!continuity.random) return;
  match.random.word = continuity.random->shared;  // last: all of the above may draw from it
  match.random_lcg = continuity.random->cosmetic;
}

}  // namespace zq::data::persist
