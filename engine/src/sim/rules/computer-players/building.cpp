// Building by computer players: what they know of their own, what they build next, and where.
#include <algorithm>
#include <cstring>

#include "base/ascii.h"
#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "formats/tdf.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/sight/detection.h"

namespace zq::sim::ai {

namespace {

// Decides for computer players what to build and where, and keeps the knowledge that both rest on.
// Initialization reads the build lists, sets up each computer player with grids and tables,
// applies the profiles and then lists the metal spots. Later the counts of units are refreshed,
// computer_pick_build draws a type by its score, and computer_place_build looks for a site around
// the base. Scores read the counts, weights and limits in the knowledge, and the site search keeps
// its radius in the player from one call to the next. This number caps a build list when overflow
// is allowed.
constexpr u32 longest_build_list = 1024;

bool plays(const World& world, u8 player) {
  return world.players[player].active != 0 && world.players[player].controller == controller::computer;
}

// --- Build lists ---

const formats::tdf::Block* last_block(const formats::tdf::Block& root, std::string_view name) {
  // No early exit: of several blocks with the same name, the last one counts.
  const formats::tdf::Block* found = nullptr;
  for (u32 i = 0; i < root.child_count; ++i) {
    if (base::same_letters(root.children[i]->name, name)) found = root.children[i];
  }
  return found;
}

// Returns 0 for an unknown name, which is also the number of the empty entry, so callers need a
// single test.
u16 type_named(const ComputerPlayers& players, std::string_view name) {
  const auto found = std::ranges::find_if(
      players.types, [&](const ComputerType& type) { return base::same_letters(type.unit_name, name); });
  return found != players.types.end() ? static_cast<u16>(found - players.types.begin()) : u16{0};
}

void read_build_lists(ComputerPlayers& players) {
  formats::tdf::OwnedDocument document;
  // Without readable side data the lists stay as they were.
  if (players.side_data.empty() || !document.parse(players.side_data)) return;
  const formats::tdf::Block* lists = last_block(document.root, "CANBUILD");
  const std::size_t longest = players.build_list_overflow
                                  ? longest_build_list
                                  : static_cast<std::size_t>(std::max(players.build_list_entries, 0));
  for (ComputerType& type : players.types) {
    type.can_build.clear();
    const formats::tdf::Block* list = lists && type.builder ? formats::tdf::find_child(lists, type.unit_name) : nullptr;
    // Entries count up from canbuild1 and end at the first gap: with 1, 2 and 4 present, two are
    // read.
    for (u32 entry = 1; list; ++entry) {
      const std::string key = "canbuild" + std::to_string(entry);
      if (!formats::tdf::find_value(list, key.c_str())) break;
      // Cut to the 31 letters that unit_name can hold, or longer names would match nothing.
      const u16 built = type_named(players, formats::tdf::find_text(list, key.c_str()).substr(0, 31));
      // Unknown names and entries past the limit are skipped, but the walk goes on.
      if (built != 0 && type.can_build.size() < longest) type.can_build.push_back(built);
    }
  }
}

// --- Records ---

u8 threat_of(const ComputerType& type) {
  // A mobile unit gives 0, a mobile builder 20, a structure 40, and a structure that builds 60.
  return static_cast<u8>(20 + (type.bmcode == 0 ? 40 : 0) - (type.builder ? 0 : 20));
}

// Gives every table one entry for each type, which the lookups by type number rely on. Weights
// return to 100 percent and limits to none, so whatever a profile set is gone until it is applied
// again. The base and the number of builders stay.
void reset_tables(const ComputerPlayers& players, ComputerKnowledge& known) {
  const std::size_t count = players.types.size();
  known.owned.assign(count, 0);
  known.threat.resize(count);
  std::transform(players.types.begin(), players.types.end(), known.threat.begin(), threat_of);
  known.build_weight.assign(count, 100);
  known.weight_set.assign(count, 0);
  known.limit.assign(count, -1);
  known.limit_set.assign(count, 0);
}

// The draws come from the host's random numbers, so their order is part of the result. With a
// spacing of 11 the offset runs from -5 to 5, which puts the lines around their unshifted place.
BuildGrid draw_grid(const ComputerHost& host, i32 least_x, u32 spread_x, i32 least_z, i32 margin) {
  const auto draw = [&](u32 bound) { return static_cast<i32>(host.host_random(host.user, bound)); };
  BuildGrid grid;
  grid.spacing_x = static_cast<i16>(least_x + draw(spread_x));
  grid.spacing_z = static_cast<i16>(least_z + draw(3));
  grid.offset_x = static_cast<i16>(draw(static_cast<u32>(grid.spacing_x)) - grid.spacing_x / 2);
  grid.offset_z = static_cast<i16>(draw(static_cast<u32>(grid.spacing_z)) - grid.spacing_z / 2);
  grid.margin = margin;
  return grid;
}

// Asks for every plot of the map, so it runs once when a player begins and not for each building.
void find_metal_spots(const ComputerHost& host, ComputerPlayer& player) {
  player.metal_spots.clear();
  if (!host.host_metal_feature) return;
  for (i32 row = 0; row < host.map_height; ++row) {
    for (i32 column = 0; column < host.map_width; ++column) {
      if (!host.host_metal_feature(host.user, column, row)) continue;
      player.metal_spots.push_back({static_cast<i16>(column), static_cast<i16>(row)});
    }
  }
}

void begin_player(ComputerPlayers& players, const ComputerHost& host, u8 p) {
  ComputerPlayer& player = players.players[p];
  // First, as it sets up the player that the grids and tables are then written into.
  computer_player_create(player, p, *host.world, players.rules);
  // Spacing of 11 to 20 plots by 11 to 13, with 3 kept free.
  player.grid_a = draw_grid(host, 11, 10, 11, 3);
  // A wider grid, 14 to 33 plots by 14 to 16, with 6 kept free.
  player.grid_b = draw_grid(host, 14, 20, 14, 6);
  reset_tables(players, player.knowledge);
}

}  // namespace

// Not called by the engine.
i32 truncate_to_int32(f64 value) { return trunc_i32(value); }

const ComputerType* computer_type(const ComputerPlayers& players, u16 type) {
  return type != 0 ? base::find_at(players.types, type) : nullptr;
}

bool computer_players_initialize(ComputerPlayers& players, const ComputerHost& host) {
  read_build_lists(players);
  for (u8 p = 0; p < player_count; ++p) {
    // Wipes every player, also those that a human controls, so nothing remains of an earlier
    // match.
    players.players[p] = {};
    if (plays(*host.world, p)) begin_player(players, host, p);
  }
  // Once for all, after the last player has its tables.
  apply_profile(players, host);
  for (ComputerPlayer& player : players.players) {
    if (player.active) find_metal_spots(host, player);
  }
  return players.initialized = true;
}

void computer_player_take_over(ComputerPlayers& players, const ComputerHost& host, u8 p) {
  // The groups that somebody made would be squads with other tasks.
  for (const Unit& unit : player_units(*host.world, host.world->players[p])) {
    // Type 0 marks an empty unit slot.
    if (unit.type_index != 0) host.host_set_squad(host.user, unit.index, 0);
  }
  begin_player(players, host, p);
  find_metal_spots(host, players.players[p]);
  // The profile is applied to all players at once, so all tables are reset first and the others
  // start again from the same state as the newcomer.
  reset_computer_profiles(players, host);
}

void reset_computer_profiles(ComputerPlayers& players, const ComputerHost& host) {
  for (ComputerPlayer& player : players.players) {
    // Also sets the counts of owned units to zero, until the next pass counts them.
    if (player.active && plays(*host.world, player.player)) reset_tables(players, player.knowledge);
  }
  apply_profile(players, host);
}

// --- What a player owns ---

ComputerKnowledge* computer_player_knowledge(ComputerPlayers& players, u8 player) {
  ComputerPlayer& found = players.players[player];
  return found.active ? &found.knowledge : nullptr;
}

void computer_knowledge_clear(ComputerKnowledge& known) {
  // Keeps the size of the table, which the count relies on.
  std::fill(known.owned.begin(), known.owned.end(), i16{0});
  known.builders = 0;
}

// Whether the unit is complete isn't tested here, so the caller passes only those that should
// count.
void computer_knowledge_count(const ComputerPlayers& players, ComputerKnowledge& known, const Unit& unit,
                              KnowledgeTally& tally) {
  const ComputerType* const type = computer_type(players, unit.type_index);
  if (!type) return;
  ++known.owned[unit.type_index];
  if (type->builder) ++known.builders;
  // Units with threat 0, such as mobile fighters, count as owned but don't pull the base towards
  // them.
  const f64 weight = known.threat[unit.type_index];
  tally.x = static_cast<f32>(tally.x + weight * (unit.x / 65536.0));
  tally.y = static_cast<f32>(tally.y + weight * (unit.y / 65536.0));
  tally.z = static_cast<f32>(tally.z + weight * (unit.z / 65536.0));
  tally.weight = static_cast<f32>(tally.weight + weight);
}

// A factory of weight 60 at x 100 and a builder of weight 20 at x 400 put the base at 14000 / 80 =
// 175.
void computer_knowledge_settle(ComputerKnowledge& known, const KnowledgeTally& tally) {
  const auto centre = [&](f32 sum) {
    // With no weight at all the sums are 0 too, and the base lands at the origin of the map.
    const f32 average = tally.weight != 0 ? sum / tally.weight : sum;
    return trunc_i32(average * 65536.0);
  };
  known.base = {centre(tally.x), centre(tally.y), centre(tally.z)};
}

// Adds up the threat of sighted units, a unit exactly at the radius included. The sightings must
// not be null, and the radius has to stay below 46341 for its square to fit.
i32 computer_sighted_weight(const ComputerPlayers& players, const ComputerKnowledge& known,
                            const detection::Sightings* sightings, const World& world, const FixedVec3& point,
                            i32 radius) {
  i32 weight = 0;
  for (const u16 place : sightings->sighted_units()) {
    const Unit& unit = world.units[place];
    if (!computer_type(players, unit.type_index)) continue;
    const i32 distance = detection::squared_distance_high(point, unit.place());
    if (radius * radius >= distance) weight += known.threat[unit.type_index];
  }
  return weight;
}

// --- What to build ---

namespace {

// How badly a player needs a resource; 100 and more is all it thinks of.
i32 need(f32 stored, f32 storage, i32 wanted, f64 share, f32 produced, f32 requested) {
  // Storage caps what is wanted, so a small store isn't seen as a lasting lack. Energy of 400 with
  // room for 3000 lacks 600, which at a share of 0.125 makes 75.
  const f64 missing = (std::min(trunc_i32(storage), wanted) - static_cast<f64>(stored)) * share;
  // Another 20 if income exceeds demand by less than 1.
  return trunc_i32(std::max(missing, 0.0)) + (static_cast<f64>(produced) - requested < 1 ? 20 : 0);
}

}  // namespace

i32 computer_build_score(const ComputerPlayers& players, const ComputerHost& host, u8 p, u16 type) {
  const Player& player = host.world->players[p];
  const ComputerKnowledge& known = players.players[p].knowledge;
  // With stocks this low nothing new is begun.
  if (player.energy < 50 || player.metal < 25) return 0;
  if (players.no_downloadable_types && (players.types[type].unit_flags & unit_flag_downloadable)) return 0;
  if (known.limit[type] != -1 && known.owned[type] >= known.limit[type]) return 0;
  if (!host.host_allows(host.user, p, type)) return 0;

  // The 75 from above, plus 20 for an income that just meets demand, plus 10 for an income of 100,
  // make 105.
  i32 energy = need(player.energy, player.energy_storage, 1000, 0.125, player.energy_produced, player.energy_requested);
  energy += player.energy_produced < 50 ? 100 : player.energy_produced < 200 ? 10 : 0;
  i32 metal = need(player.metal, player.metal_storage, 500, 0.25, player.metal_produced, player.metal_requested);
  metal += player.metal_produced < 3 ? 100 : player.metal_produced < 5 ? 20 : 0;
  // Metal is served first, energy gets what its need has beyond that, and war the rest. Needs of
  // 50 for metal and 105 for energy give 50, 55 and 0.
  const i32 for_metal = std::clamp(metal, 0, 100);
  const i32 for_energy = std::clamp(energy - for_metal, 0, 100);
  const i32 for_war = std::max(0, 100 - for_metal - for_energy);

  const combat_state::StrategicScores* strengths = host.host_strengths(host.user, p, type);
  if (!strengths) return 0;
  const i32 strength = for_war * strengths->attack + for_metal * strengths->economy + for_energy * strengths->cost;
  // Divides by 100 for the shares and by 100 for the percent of the weight. Shares of 50 and 55
  // with scores of 90 and 45 make 6975, which is 69 at full weight. Anything below 1 becomes 0 and
  // can't be picked.
  return strength * known.build_weight[type] / 10000;
}

u16 computer_pick_build(const ComputerPlayers& players, const ComputerHost& host, u8 player, const Unit& builder) {
  const ComputerType* type = computer_type(players, builder.type_index);
  if (!type) return 0;
  u32 sum = 0;
  u16 choice = 0;
  for (const u16 candidate : type->can_build) {
    const i32 score = computer_build_score(players, host, player, candidate);
    if (score <= 0) continue;
    sum += static_cast<u32>(score);
    // One pass gives each candidate a chance in proportion to its score, with no list of scores to
    // keep. With 30 and then 10, the first is always taken, and the second replaces it in 10 of 40
    // cases.
    if (host.host_random(host.user, sum) < static_cast<u32>(score)) choice = candidate;
  }
  // Tested after the draw: if the choice belongs to another side, nothing is built this time and
  // no second draw follows.
  return choice != 0 && std::strcmp(players.types[choice].side, type->side) == 0 ? choice : u16{0};
}

// --- Where to build ---

namespace {

// The plot at the low corner of the footprint, not its middle.
struct Site {
  i32 column = 0, row = 0;
};

// One search for one building. It holds references to the host and the player, so it must not
// outlive them, and it fixes its centre when made, so the search radius has to be final by then.
class SiteSearch {
 public:
  SiteSearch(const ComputerHost& host, ComputerPlayer& player, u16 type, const ComputerType& record,
             const FixedVec3& builder)
      : host_(host),
        player_(player),
        type_(type),
        width_(record.footprint_x),
        depth_(record.footprint_z),
        centre_(centre_for(builder)) {}

  // The spot with the most metal among those about as near as the nearest that can be built on.
  std::optional<Site> at_metal() const {
    const Site own = corner(centre_.x, centre_.z);
    // In 64 bits, as the square wouldn't fit in 32 for large radii.
    const i64 reach = 4 * i64{player_.search_radius};
    std::vector<base::game_math::FloatHeapPair> spots;
    for (std::size_t i = 0; i < player_.metal_spots.size(); ++i) {
      const MetalSpot& spot = player_.metal_spots[i];
      const i64 distance = squared(spot.column - own.column, spot.row - own.row);
      // Negated, so that the heap, which yields the greatest value first, hands out the nearest
      // spot.
      if (distance <= reach * reach) spots.push_back({static_cast<u32>(i), -static_cast<f32>(distance)});
    }
    i32 count = static_cast<i32>(spots.size());
    base::game_math::float_heap_make(spots.data(), count);

    std::optional<Site> best;
    i32 most_metal = 0;
    i64 first_distance = 0;
    for (; count > 0; --count) {
      const MetalSpot& spot = player_.metal_spots[spots[0].value];
      base::game_math::float_heap_pop(spots.data(), count);
      // Centres the footprint on a deposit of three by three plots: a width of 3 starts at the
      // spot itself, a width of 5 one plot before it.
      const Site site{spot.column - (width_ - 3) / 2, spot.row - (depth_ - 3) / 2};
      const i64 distance = squared(site.column - own.column, site.row - own.row);
      // Distances are squared: if the first usable site lies at 100, spots up to 260 still
      // compete. Spots come nearest first, so the search can end here.
      if (best && distance > first_distance + 160) break;
      if (!host_.host_building_site(host_.user, type_, site.column, site.row)) continue;
      const i32 metal = metal_under(site);
      // Only more metal replaces the best, so the nearer site wins a tie, and ground without metal
      // isn't taken.
      if (metal <= most_metal) continue;
      if (!best) first_distance = distance;
      best = site;
      most_metal = metal;
    }
    return best;
  }

  // Keeps lanes free between buildings, and leaves rich ground to extractors.
  std::optional<Site> on_grid(const BuildGrid& grid) const {
    // Bounds the work of one call. After a failure the next call looks in a wider circle.
    constexpr i32 tries = 30;
    for (i32 i = 0; i < tries; ++i) {
      const i32 distance = static_cast<i32>(draw(player_.search_radius)) * 65536;
      const u16 angle = static_cast<u16>(draw(65536));
      const i32 dx = unit_movement::sine_scaled(angle, distance), dz = unit_movement::cosine_scaled(angle, distance);
      // A random shift within the cell, as far as footprint and margin leave room: spacing 15,
      // width 4 and margin 3 allow 0 to 7 plots.
      const i32 jitter_x = static_cast<i32>(draw(grid.spacing_x - width_ - grid.margin));
      const i32 jitter_z = static_cast<i32>(draw(grid.spacing_z - depth_ - grid.margin));
      const Site near = corner(centre_.x - dx, centre_.z - dz);
      // Snapped to a grid line first, then shifted: column 37 with spacing 15 goes back to 30.
      const Site site{on_line(near.column, grid.spacing_x) + jitter_x + grid.offset_x,
                      on_line(near.row, grid.spacing_z) + jitter_z + grid.offset_z};
      if (!host_.host_site_clear(host_.user, player_.player, type_, site.column, site.row)) continue;
      // Up to twice the usual metal is accepted. A footprint of 4 by 4 at 3 a plot may cover 96,
      // while richer ground is passed over.
      if (metal_under(site) <= width_ * depth_ * 2 * host_.base_plot_metal) return site;
    }
    return {};
  }

  // Turns the corner plot back into a world position at the middle of the footprint. The height is
  // handed through.
  FixedVec3 middle(const Site& site, i32 height) const {
    return {middle_of_plots(site.column, width_), height, middle_of_plots(site.row, depth_)};
  }

 private:
  // The base, or as far towards it as the search reaches.
  FixedVec3 centre_for(const FixedVec3& builder) const {
    const FixedVec3& base = player_.knowledge.base;
    const i32 way[3] = {base.x - builder.x, base.y - builder.y, base.z - builder.z};
    const i32 length = base::game_math::truncated_length(way[0], way[1], way[2]);
    if (length <= i64{player_.search_radius} * 65536) return base;
    i32 step[3];
    // The factor is 16.16: a radius of 160 against a length of 640 gives 16384, a quarter of the
    // way.
    base::game_math::scale_vector_fixed(step, way, static_cast<i32>((i64{player_.search_radius} << 32) / length));
    return {builder.x + step[0], builder.y + step[1], builder.z + step[2]};
  }
  Site corner(i32 x, i32 z) const { return {first_plot(x, width_), first_plot(z, depth_)}; }
  i32 metal_under(const Site& site) const {
    i32 metal = 0;
    for (i32 row = site.row; row < site.row + depth_; ++row) {
      for (i32 column = site.column; column < site.column + width_; ++column) {
        metal += host_.host_cell_metal(host_.user, column, row);
      }
    }
    return metal;
  }
  u32 draw(i32 bound) const { return host_.host_random(host_.user, static_cast<u32>(bound)); }
  static i64 squared(i64 a, i64 b) { return a * a + b * b; }
  static i32 on_line(i32 place, i32 spacing) { return spacing != 0 ? place - place % spacing : 0; }

  const ComputerHost& host_;
  const ComputerPlayer& player_;
  u16 type_;
  i32 width_, depth_;
  // Last on purpose: members are initialized in this order, and centre_for reads player_.
  FixedVec3 centre_;
};

}  // namespace

bool computer_place_build(const ComputerPlayers& players, const ComputerHost& host, ComputerPlayer& player,
                          const FixedVec3& builder, u16 type, FixedVec3& position) {
  constexpr i32 wider = 160;
  const ComputerType* record = computer_type(players, type);
  if (!record) return false;
  // Widened before the search is made, which reads the radius at once. The first try after a
  // success thus starts at 160.
  if (player.search_radius < std::max(host.map_width, host.map_height) * plot_size) player.search_radius += wider;
  const SiteSearch search(host, player, type, *record, builder);
  // The random number is drawn only for extractors. On ground with 50 metal a plot, about four in
  // five of them look for a deposit, and the rest go on the grid.
  const bool extracts = record->extracts_metal != 0 && host.base_plot_metal < host.host_random(host.user, 255);
  const auto site =
      extracts ? search.at_metal() : search.on_grid(record->min_water_depth < 0 ? player.grid_a : player.grid_b);
  if (!site) return false;
  position = search.middle(*site, builder.y);
  // The next building starts close to the base again.
  player.search_radius = 0;
  return true;
}

}  // namespace zq::sim::ai
