/*
 * Prints what a match holds as short text lines with counts, totals and one digest. Orders and
 * units are read straight from the match, while features are first written by the game's own save
 * code into a bank in memory and then counted and hashed from its bytes. Counts are gathered in
 * sorted maps, so the lines do not depend on the order in which units fill their slots. The
 * feature listing works on the live world, whose plots it swaps for a filtered copy while it runs.
 */
#include "checks/headless/saved-state-listings.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <map>
#include <ranges>
#include <string>

#include "base/scoped-value.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/persist/bank.h"
#include "data/persist/persist-records.h"
#include "saves/saved-map.h"
#include "sim/match-runtime/digests/trace.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::app {
namespace {

namespace persist = data::persist;
using sim::match_runtime::Match;
using sim::trace::digest_bytes;
using Bytes = std::span<const u8>;

// A lazy view over the match's own list, not a copy; slots with type 0 are empty and are passed
// over.
auto live_units(const Match& match) {
  return match.state.units | std::views::filter([](const Unit& unit) { return unit.type_index != 0; });
}

// --- Units ---

void print_types(const Match& match) {
  std::map<std::string, u32> types;
  for (const Unit& unit : live_units(match)) ++types[match.world.unit_defs[unit.type_index].unit_name];
  std::printf("saveload: unit types %zu", types.size());
  for (const auto& [name, count] : types) std::printf(" %s=%u", name.c_str(), count);
  std::printf("\n");
}

void print_veterans(const Match& match) {
  std::map<i32, u32> levels;
  u32 veterans = 0;
  u16 most_kills = 0;
  for (const Unit& unit : live_units(match)) {
    // One kill is enough to count as a veteran here, whatever level the rules then give for it.
    if (!unit.kill_count) continue;
    ++veterans;
    ++levels[sim::unit_health::veterancy_level(match.rules_view(), unit.type_index, unit.kill_count)];
    most_kills = std::max(most_kills, unit.kill_count);
  }
  std::printf("saveload: veterans %u, levels", veterans);
  for (const auto& [level, count] : levels) std::printf(" %d=%u", level, count);
  std::printf(", most kills %u\n", most_kills);
}

void print_stockpiles(const Match& match) {
  u32 weapons = 0, shots = 0;
  for (const Unit& unit : live_units(match)) {
    for (const UnitWeapon& weapon : unit.weapons) {
      // Weapon types count from 1 and 0 means no weapon, so type 1 reads weapon_defs[0]. Both ends
      // are tested before the table is read.
      if (!weapon.weapon_type || weapon.weapon_type > weapon_type_count) continue;
      if (!(match.world.weapon_defs[weapon.weapon_type - 1].flags & weapon_flag_stockpile)) continue;
      ++weapons;
      shots += weapon.stockpile;
    }
  }
  std::printf("saveload: stockpile weapons %u, shots held %u\n", weapons, shots);
}

void print_buildings(const Match& match) {
  std::array<u32, 4> facing{};
  for (const Unit& unit : live_units(match)) {
    // A unit without movement counts as a building. The mask keeps the facing within the four
    // counters.
    if (!unit.has_movement) ++facing[unit_build_facing(match, unit) & 3];
  }
  std::printf("saveload: buildings %u, facing south %u east %u north %u west %u\n",
              facing[0] + facing[1] + facing[2] + facing[3], facing[0], facing[1], facing[2], facing[3]);
}

void print_health(const Match& match) {
  std::map<u8, i32> totals;
  for (const Unit& unit : live_units(match)) totals[unit.player_id] += unit.health;
  std::printf("saveload: health by player");
  for (const auto& [player, total] : totals) {
    // A player whose units add up to no health is left out, and so is a number that is not a
    // player's.
    if (total && player < player_count) std::printf(" %u=%d", player, total);
  }
  std::printf("\n");
}

// --- Features. A saved one begins with its plot and its kind ---

constexpr std::size_t kind_at = 4, rest_at = 6, animating_bytes = 10;

// Cuts a blob into records of equal size. A missing blob gives none, and a short tail is dropped:
// 25 bytes in records of 10 give two. The records are views that own nothing, so the bank has to
// outlive them.
std::vector<Bytes> records(const persist::Bank& bank, const char* blob, std::size_t bytes) {
  const Bytes all = persist::bank_find_blob(bank, blob).value_or(Bytes{});
  std::vector<Bytes> cut;
  for (std::size_t at = 0; at + bytes <= all.size(); at += bytes) cut.push_back(all.subspan(at, bytes));
  return cut;
}

// The plots without the features that reach into the map's hidden edge: those need not come back from a saved game.
std::vector<MapPlot> plots_in_view(const Match& match, World& scratch) {
  std::vector<MapPlot> plots = match.state.plot_records, edge = plots;
  // With the features wiped first, a blocked plot found in this copy later can only have been
  // marked by void_hidden_edges, and not by a feature's own footprint.
  for (MapPlot& plot : edge) {
    if (plot.feature != feature_word::outside) plot.feature = feature_word::none;
  }
  scratch.plots = edge.data();
  sim::feature_runtime::void_hidden_edges(scratch, match.land->lava_world != 0);

  const i32 width = scratch.width_cells, height = scratch.height_cells;
  const auto in_view = [&](i32 column, i32 row, const FeatureDef& def) {
    for (i32 z = row; z < row + def.footprint_z; ++z) {
      for (i32 x = column; x < column + def.footprint_x; ++x) {
        // The bounds are tested first, so edge is never read outside the map. A feature two plots
        // wide at column 63 of a map 64 wide reaches column 64 and is dropped.
        if (x >= width || z >= height || edge[z * width + x].feature == feature_word::blocked) return false;
      }
    }
    return true;
  };
  for (i32 place = 0; place < width * height; ++place) {
    const FeatureDef* def = sim::feature_runtime::definition_of(scratch, plots[place].feature);
    // Only the plot that names the feature is emptied; the other plots of its footprint stay as
    // they were.
    if (def && !in_view(place % width, place / width, *def)) plots[place].feature = feature_word::none;
  }
  return plots;
}

// Makes a hash that does not change when the same kinds are numbered differently. If Tree is kind
// 0 in one save and kind 1 in another, its records still hash alike, because the name is hashed in
// place of the number. The records themselves are hashed in the order they were saved, so that
// order does count.
u64 feature_digest(const persist::Bank& bank) {
  const std::vector<Bytes> names = records(bank, "Feature Type Names", sizeof(FeatureDef::name));
  // Sorts a copy, because the kinds in the records are positions in the unsorted list.
  std::vector<Bytes> sorted = names;
  std::ranges::sort(sorted, std::ranges::lexicographical_compare);
  u64 hash = sim::trace::digest_basis;
  for (const Bytes name : sorted) hash = digest_bytes(hash, name);

  constexpr std::pair<const char*, std::size_t> blobs[] = {
      {"Normal Features", 8}, {"Animating Features", animating_bytes}, {"3D Features", 26}};
  for (const auto& [blob, bytes] : blobs) {
    for (const Bytes record : records(bank, blob, bytes)) {
      // The kind is two bytes with the low one first: bytes 2 and 1 give 2 + 256 = 258.
      const std::size_t kind = record[kind_at] | std::size_t{record[kind_at + 1]} << 8;
      hash = digest_bytes(hash, record.first(kind_at));
      // A kind with no name in the list is hashed as its two raw bytes, so it still shows in the
      // digest.
      hash = digest_bytes(hash, kind < names.size() ? names[kind] : record.subspan(kind_at, rest_at - kind_at));
      hash = digest_bytes(hash, record.subspan(rest_at));
    }
  }
  return hash;
}

}  // namespace

void print_saved_orders(const Match& match) {
  std::map<u8, u32> kinds;
  // Captures nothing, so it can be passed as a plain function pointer; the map comes in through
  // the user pointer instead.
  const auto count = [](void* user, const persist::SavedOrder* order, const persist::SavedGoal*) {
    ++(*static_cast<std::map<u8, u32>*>(user))[order->kind];
  };
  for (const Unit& unit : live_units(match)) visit_saved_orders(match, unit.index, count, &kinds);
  u32 total = 0;
  for (const auto& [kind, orders] : kinds) total += orders;
  std::printf("saveload: orders %u", total);
  const auto names = data::mission_types::registered_names();
  for (const auto& [kind, orders] : kinds) {
    // A kind beyond the registered names is printed as its number.
    const std::string name = kind < names.size() ? std::string{names[kind]} : std::to_string(kind);
    std::printf(" %s=%u", name.c_str(), orders);
  }
  std::printf("\n");
}

void print_saved_units(const Match& match) {
  print_types(match);
  print_veterans(match);
  print_stockpiles(match);
  print_buildings(match);
  print_health(match);
}

void print_saved_features(const Match& match) {
  persist::Bank bank;
  World& world = match.world;
  // Each guard sets a field to the value it already has, just so that it is put back at the end.
  // The match is const, but this world is its live one, and without the guards it would be left
  // pointing at plots that are freed on return.
  const base::ScopedValue own_plots{world.plots, world.plots};
  const base::ScopedValue own_width{world.scroll_width, world.scroll_width};
  const base::ScopedValue own_height{world.scroll_height, world.scroll_height};
  std::vector<MapPlot> plots = plots_in_view(match, world);
  // Has to follow plots_in_view at once, as that call leaves the world on plots that no longer
  // exist.
  world.plots = plots.data();
  persist::save_write_features(world, bank);
  std::array<std::size_t, 4> sequences{};  // burn, die, reclaim
  // The last byte of a record picks the counter. The mask keeps it inside the array, and a value
  // of 3 lands in the fourth counter, which is not printed.
  for (const Bytes record : records(bank, "Animating Features", animating_bytes)) ++sequences[record.back() & 3];
  const auto number = [&](const char* field) { return persist::bank_get_int(bank, field, 0); };
  std::printf("saveload: features normal %d 3d %d animating %d burn %zu die %zu reclaim %zu digest %016llx\n",
              number("Number of Normal Features"), number("Number of 3D Features"),
              number("Number of Animating Features"), sequences[0], sequences[1], sequences[2],
              static_cast<unsigned long long>(feature_digest(bank)));
}

}  // namespace zq::app
