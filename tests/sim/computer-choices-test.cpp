// What computer players choose when a number is exactly at a limit. The test answers all that they may ask.
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include "sim/combat-world.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/sight/detection.h"

namespace zq::sim::ai {
namespace {

constexpr u16 worker = 1, idler = 2;  // types; units are of the first
constexpr u32 told_squad = 4;

// A cell without a Spot has no metal and is no building site. A Spot that is not free has metal
// but cannot be built on, which lets a test tell the two answers apart.
struct Spot {
  i32 column, row;
  u8 metal;
  bool free = true;
};

// Sets up one computer player whose every question to the game is answered from the fields below.
// The callbacks are plain function pointers, so they capture nothing and get the fixture back from
// the user pointer. host points at this object and its world, player refers into players and
// sightings points at seen, so the fixture cannot be copied or moved and the order of these
// members matters. A test changes fields or replaces single callbacks before it calls the rule.
struct ComputerChoices : testing::Test {
  ComputerChoices() {
    host.user = this;
    host.world = &combat.world;
    host.host_random = [](void* user, u32 bound) { return of(user).random.draw(bound); };
    // Only the told squad has members; any other squad number answers 0, so tasks for other squads
    // find nobody.
    host.host_squad_size = [](void* user, u8, u32 squad) {
      return static_cast<u32>(squad == told_squad ? of(user).squad.size() : 0);
    };
    host.host_squad_member = [](void* user, u8, u32, u32 i) { return of(user).squad[i]; };
    host.host_allied = [](void*, u8, u8) { return true; };
    host.host_primary_order = [](void*, u16, u8&, u8&) { return false; };
    host.host_point_visible = [](void*, u8, const FixedVec3&) { return true; };
    host.host_sightings = [](void* user, u8) -> const detection::Sightings* { return &of(user).sightings; };
    host.host_cell_metal = [](void* user, i32 column, i32 row) {
      const Spot* const spot = of(user).spot_at(column, row);
      return spot ? spot->metal : u8{0};
    };
    host.host_building_site = [](void* user, u16, i32 column, i32 row) {
      const Spot* const spot = of(user).spot_at(column, row);
      return spot && spot->free;
    };
    host.host_site_clear = [](void*, u8, u16, i32, i32) { return true; };
    host.host_order_move = [](void* user, u16 unit, const FixedVec3& position, bool) {
      of(user).sent_to = position;
      // The comma lets push_back, which returns nothing, stand in front of the answer true.
      return of(user).told.push_back(unit), true;
    };
    // A patrol order is accepted but not noted, so it does not show up in told.
    host.host_order_patrol = [](void*, u16, const FixedVec3&, bool) { return true; };
    host.host_order_attack_point = [](void* user, u16 unit, const FixedVec3&) {
      return of(user).told.push_back(unit), true;
    };
    // The new state itself is dropped: told shows that a unit was switched, not whether it went on
    // or off.
    host.host_set_active = [](void* user, u16 unit, bool) { of(user).told.push_back(unit); };
    host.host_allows = [](void* user, u8, u16) { return of(user).allowed; };

    // Index 0 is a type too but is used by no unit here, so worker and idler fit into three
    // entries.
    players.types.resize(3);
    players.types[worker].footprint_x = players.types[worker].footprint_z = 3;
    player.active = true;
    // Units of types 1 and 2 weigh 40 each; the tests on sightings and guns count on this number.
    player.knowledge.threat = {0, 40, 40};
  }
  static ComputerChoices& of(void* user) { return *static_cast<ComputerChoices*>(user); }
  // The pointer looks into spots and holds only until that vector changes; null stands for a cell
  // that is not listed.
  const Spot* spot_at(i32 column, i32 row) const {
    const auto found =
        std::ranges::find_if(spots, [&](const Spot& spot) { return spot.column == column && spot.row == row; });
    return found == spots.end() ? nullptr : &*found;
  }

  // One turn with this task alone. Answers which units were told something.
  std::vector<u16> play(TaskKind kind) {
    // Emptied first, so that the answer holds the orders of this turn alone even when a test plays
    // several.
    told.clear();
    player.tasks[0].kind = kind;
    player.tasks[0].squad = told_squad;
    // A due time of 0 makes the task due at once; without this reset a second play could find it
    // still waiting.
    player.tasks[0].next_due = 0;
    player.sort_countdown = 30;
    computer_player_tick_orders(players, host, 0);
    return told;
  }

  test::CombatWorld combat;
  test::ScriptedRandom random;
  ComputerHost host;
  ComputerPlayers players;
  ComputerPlayer& player = players.players[0];
  std::vector<Spot> spots;
  std::vector<u16> squad{1}, told;
  bool allowed = true;  // to have one more of any type
  FixedVec3 sent_to;
  std::array<u16, 1> seen{3};
  detection::Sightings sightings{.sighted = seen.data(), .sighted_count = 1};
};

// What a player needs decides whether types for war, for metal or for energy are built.
TEST_F(ComputerChoices, NeedsDecideWhatIsBuilt) {
  // Each type is good for one purpose and worth 100 there, and all build weights are 100, so a
  // score reads directly as the percentage given to war, metal or energy. The array is static
  // because a lambda without captures can name it only then, and because the callback hands out
  // its address.
  static constexpr combat_state::StrategicScores worth[] = {{.attack = 100}, {.economy = 100}, {.cost = 100}};
  host.host_strengths = [](void*, u8, u16 type) { return &worth[type]; };
  // A limit of -1 means no limit, so that nothing but the need decides the score.
  player.knowledge.limit = {-1, -1, -1};
  player.knowledge.owned = {0, 0, 0};
  player.knowledge.build_weight = {100, 100, 100};
  struct Needs {
    i32 war, metal, energy;
    bool operator==(const Needs&) const = default;
  };
  // The defaults describe a player who lacks nothing, and a row names just the numbers that
  // differ. Shares add up to 100 unless building stops altogether, as with 49 energy or 24 metal,
  // where all are 0.
  struct Stock {
    f32 energy = 1000, energy_storage = 1000, energy_produced = 200, energy_requested = 0;
    f32 metal = 500, metal_storage = 500, metal_produced = 5, metal_requested = 0;
  };
  const struct {
    const char* what;
    Stock stock;
    Needs needs;
  } cases[] = {
      {"all it wants", {}, {100, 0, 0}},
      {"energy for one point less", {.energy = 992}, {99, 0, 1}},
      {"a small store that is full", {.energy = 500, .energy_storage = 500}, {100, 0, 0}},
      {"metal for one point less", {.metal = 496}, {99, 1, 0}},
      {"not quite enough plants", {.energy_produced = 199}, {90, 0, 10}},
      {"few plants", {.energy_produced = 50}, {90, 0, 10}},
      {"hardly any plants", {.energy_produced = 49}, {0, 0, 100}},
      {"not quite enough extractors", {.metal_produced = 4.5f}, {80, 20, 0}},
      {"few extractors", {.metal_produced = 3}, {80, 20, 0}},
      {"hardly any extractors", {.metal_produced = 2.5f}, {0, 100, 0}},
      {"uses nearly all energy", {.energy_requested = 199}, {100, 0, 0}},
      {"uses all energy", {.energy_requested = 199.5f}, {80, 0, 20}},
      {"uses nearly all metal", {.metal_requested = 4}, {100, 0, 0}},
      {"uses all metal", {.metal_requested = 4.5f}, {80, 20, 0}},
      {"metal comes first", {.energy_produced = 49, .metal_produced = 4.5f}, {0, 20, 80}},
      {"the least energy to build with", {.energy = 50}, {0, 0, 100}},
      {"less", {.energy = 49}, {0, 0, 0}},
      {"the least metal to build with", {.metal = 25}, {0, 100, 0}},
      {"less", {.metal = 24}, {0, 0, 0}},
  };
  // Rows come in pairs around a limit. Production of 200 energy is enough, 199 moves 10 points to
  // energy and so does 50, but 49 moves all 100. When both run short, metal takes its share first:
  // 20 points for 4.5 metal produced, and energy then gets the remaining 80 instead of 100.
  for (const auto& c : cases) {
    Player& owner = combat.world.players[0];
    owner.energy = c.stock.energy, owner.energy_storage = c.stock.energy_storage;
    owner.energy_produced = c.stock.energy_produced, owner.energy_requested = c.stock.energy_requested;
    owner.metal = c.stock.metal, owner.metal_storage = c.stock.metal_storage;
    owner.metal_produced = c.stock.metal_produced, owner.metal_requested = c.stock.metal_requested;
    const auto score = [&](u16 type) { return computer_build_score(players, host, 0, type); };
    const Needs needs{score(0), score(1), score(2)};
    EXPECT_EQ(needs, c.needs) << c.what << ": " << needs.war << " " << needs.metal << " " << needs.energy;
  }
}

// Each of two types that are worth the same.
TEST_F(ComputerChoices, WhatIsWorthMoreIsDrawnMoreOften) {
  static constexpr combat_state::StrategicScores worth{.attack = 100};
  host.host_strengths = [](void*, u8, u16) { return &worth; };
  player.knowledge.limit = {-1, -1, -1};
  player.knowledge.owned = {0, 0, 0};
  player.knowledge.build_weight = {100, 100, 100};
  // Full stores and high production leave the whole need to war, so each type scores 100.
  Player& owner = combat.world.players[0];
  owner.energy = owner.energy_storage = owner.metal = owner.metal_storage = 1000;
  owner.energy_produced = owner.metal_produced = 1000;
  players.types[worker].can_build = {worker, idler};
  const auto pick = [&](u32 draw) {
    // Assigning a new script also clears the recorded bounds, so the check below sees the last
    // pick alone.
    random = {{0, draw}};
    return computer_pick_build(players, host, 0, combat.unit(1));
  };
  // The second draw is below 200, the sum of both scores. 0 to 99 fall to idler and 100 to 199 to
  // worker, although worker comes first in can_build; 99 and 100 are the two sides of that border.
  EXPECT_EQ(pick(99), idler);
  EXPECT_EQ(pick(100), worker);
  EXPECT_EQ(random.bounds, (std::vector<u32>{100, 200}));
  std::strcpy(players.types[idler].side, "OTHER");
  // The same draw now gives 0, nothing to build, and does not pass on to worker.
  EXPECT_EQ(pick(99), 0) << "what another side builds";
}

TEST_F(ComputerChoices, SomeTypesAreBuiltNoMore) {
  static constexpr combat_state::StrategicScores worth{.attack = 100};
  host.host_strengths = [](void*, u8, u16) { return &worth; };
  player.knowledge.build_weight = {100, 100};
  Player& owner = combat.world.players[0];
  owner.energy = owner.energy_storage = owner.metal = owner.metal_storage = 1000;
  owner.energy_produced = owner.metal_produced = 1000;
  const struct {
    const char* what;
    i32 limit;
    i16 owned;
    // allowed has a default, so only the row about the match's own limit has to give it.
    bool downloaded, refused, built, allowed = true;
  } cases[] = {{"without a limit", -1, 50, false, false, true},
               {"below its limit", 3, 2, false, false, true},
               {"at its limit", 3, 3, false, false, false},
               {"forbidden", 0, 0, false, false, false},
               {"as many as the match allows", -1, 3, false, false, false, false},
               {"where others are refused", -1, 0, false, true, true},
               {"downloaded", -1, 0, true, false, true},
               {"downloaded and refused", -1, 0, true, true, false}};
  for (const auto& c : cases) {
    // Entry 0 is filler; the type tested is worker, at index 1. Being at the limit already stops
    // building, so 3 owned of 3 fail while 2 pass, and a limit of 0 forbids the type from the
    // start.
    player.knowledge.limit = {-1, c.limit};
    player.knowledge.owned = {0, c.owned};
    players.types[worker].unit_flags = c.downloaded ? +unit_flag_downloadable : 0;
    // Refusal concerns downloadable types alone: a row with refused but not downloaded is still
    // built.
    players.no_downloadable_types = c.refused;
    allowed = c.allowed;
    EXPECT_EQ(computer_build_score(players, host, 0, worker) > 0, c.built) << c.what;
  }
}

TEST_F(ComputerChoices, EveryKindOfUnitHasItsSquads) {
  // These are the squad numbers the rule returns; the names serve to keep the table readable.
  constexpr u32 none = 0, factories = 1, land = 3, builders = 4, buildings = 5, sea = 7, aircraft = 8;
  constexpr u32 structure = unit_state::structure, armed = unit_state::armed;
  // Each unit is sorted in two ways. The plain way goes by arms, so an unarmed plant joins the
  // factories and an unarmed scout no squad. By assignment, energy use counts instead: 58.5 makes
  // even an armed building a factory, while 58 does not. A builder is recognised before an
  // aircraft, so the flying engineer goes to the builders.
  const struct {
    const char* what;
    u32 state, squad, by_assignment;
    u32 flags = 0;
    bool builder = false;
    f32 energy_use = 0;
    i16 least_depth = 0, most_depth = 0;
  } cases[] = {
      {"tower", structure | armed, buildings, buildings},
      {"plant", structure, factories, buildings},
      {"large user of energy", structure | armed, buildings, factories, 0, false, 58.5f},
      {"smaller one", structure, factories, buildings, 0, false, 58},
      {"factory", structure, factories, factories, 0, true},
      {"flying engineer", 0, builders, builders, unit_flag_can_fly, true},
      {"aircraft", armed, aircraft, aircraft, unit_flag_can_fly},
      {"tank", armed, land, land},
      {"scout", 0, none, land},
      {"boat", armed, sea, sea, 0, false, 0, 1},
      {"amphibious tank", armed, land, sea, unit_flag_amphibious},
      {"one that wades", armed, land, land, 0, false, 0, 0, 127},
      {"one that dives", armed, land, sea, 0, false, 0, 0, 128},
  };
  for (const auto& c : cases) {
    ComputerType type;
    type.unit_flags = c.flags;
    type.builder = c.builder;
    type.energy_use = c.energy_use;
    // A least depth of 1 sends a boat to sea either way. The greatest depth matters only by
    // assignment, where 127 still means land and 128 already means sea.
    type.min_water_depth = c.least_depth;
    type.max_water_depth = c.most_depth;
    Unit unit;
    unit.state_flags = c.state;
    EXPECT_EQ(computer_sort_squad(unit, type, false), c.squad) << c.what;
    EXPECT_EQ(computer_sort_squad(unit, type, true), c.by_assignment) << c.what;
  }
}

TEST_F(ComputerChoices, LinesOfAProfileHaveTwentyWordsAndOneHundredAndTwentySixBytes) {
  std::strcpy(players.types[worker].unit_name, "TANK");
  // Adds words of one letter, each with a space before it, so the count of words grows while the
  // line stays short.
  const auto words = [](int count) {
    std::string text;
    while (count-- > 0) text += " x";
    return text;
  };
  // The first two rows test words: Plan, 18 fillers and any make 20, and one more pushes any out.
  // The other two test length: 4 + 1 + 116 + 4 are 125 characters, 126 with the line feed, and one
  // more is too long.
  const std::pair<std::string, bool> cases[] = {
      {words(18), true}, {words(19), false}, {" " + std::string(116, 'x'), true}, {" " + std::string(117, 'x'), false}};
  for (const auto& [before, applies] : cases) {
    // Applying a profile changes the weights, so each case has to start from the same ones.
    player.knowledge.build_weight = {100, 100, 100};
    player.knowledge.weight_set = {0, 0, 0};
    computer_profile_apply(players, host, "Plan" + before + " any\nWeight TANK 0.5\n");
    // The weight line counts only if the plan line above it was read to its end, where any stands.
    // Then 100 times 0.5 gives 50; otherwise the weight stays at 100.
    EXPECT_EQ(player.knowledge.build_weight[worker], applies ? 50 : 100) << before;
  }
}

TEST_F(ComputerChoices, AProfileMayBeginWithAByteOrderMark) {
  std::strcpy(players.types[worker].unit_name, "TANK");
  player.knowledge.build_weight = {100, 100, 100};
  player.knowledge.weight_set = {0, 0, 0};
  // A hex escape takes in every hex digit that follows. The p of plan is none, so the mark ends
  // after three bytes; a word beginning with a to f would need a split literal. The keywords are
  // in lower case here and have to be recognised too.
  computer_profile_apply(players, host, "\xEF\xBB\xBFplan any\nweight TANK 0.5\n");
  EXPECT_EQ(player.knowledge.build_weight[worker], 50);
}

// From the corner of the map, where the base is.
TEST_F(ComputerChoices, ExtractorsTakeTheRichestSpotAmongThoseAboutAsNear) {
  players.types[worker].extracts_metal = 1;
  // A richer spot wins if it is only somewhat farther off: at row 12 it does, at row 13 the near
  // one stays. With equal metal the nearer spot is taken. A spot 16 columns away can still be
  // reached, one at 17 cannot.
  const struct {
    std::vector<Spot> spots;
    i32 chosen;  // -1 for none
  } cases[] = {
      {{}, -1},
      {{{0, 0, 5, false}}, -1},
      {{{0, 0, 5}, {4, 12, 6}}, 1},
      {{{0, 0, 5}, {4, 13, 6}}, 0},
      {{{0, 0, 5}, {4, 12, 5}}, 0},
      {{{16, 0, 5}}, 0},
      {{{17, 0, 5}}, -1},
  };
  for (const auto& c : cases) {
    spots = c.spots;
    // The fixture lives through the whole loop, so the spots of the case before have to go.
    player.metal_spots.clear();
    for (const Spot& spot : spots)
      player.metal_spots.push_back({static_cast<i16>(spot.column), static_cast<i16>(spot.row)});
    player.search_radius = 4;  // reaches spots 16 plots away
    const FixedVec3 corner = player.knowledge.base = {16 * whole, 0, 16 * whole};
    random = {{1}};
    FixedVec3 position;
    const bool found = computer_place_build(players, host, player, corner, worker, position);
    ASSERT_EQ(found, c.chosen >= 0) << &c - cases;
    // position is meaningful only when a place was found.
    if (!found) continue;
    // The position is the middle of the building. Three plots wide at column 4, it lies at 5.5
    // plots; the division cuts this to 5, and taking 1 off gives the column of the corner.
    EXPECT_EQ(position.x / fixed_plot - 1, spots[static_cast<std::size_t>(c.chosen)].column) << &c - cases;
    EXPECT_EQ(position.z / fixed_plot - 1, spots[static_cast<std::size_t>(c.chosen)].row) << &c - cases;
  }
}

TEST_F(ComputerChoices, LargeExtractorsHaveTheirMiddleOnTheSpot) {
  players.types[worker].extracts_metal = 1;
  players.types[worker].footprint_x = players.types[worker].footprint_z = 5;
  // The metal spot names the corner of an extractor three plots wide, so 10 and 11 mean a middle
  // plot at 11 and 12. Five plots wide, the corner moves back by (5 - 3) / 2 = 1 to 9 and 10. As
  // this is the only free cell, a wrong corner finds no site.
  spots = {{9, 10, 5}};  // where its corner has to be
  player.metal_spots = {{10, 11}};
  player.search_radius = 100;
  random = {{1}};
  FixedVec3 position;
  ASSERT_TRUE(computer_place_build(players, host, player, {}, worker, position));
  EXPECT_EQ(position.x, 9 * fixed_plot + 5 * half_plot);
  EXPECT_EQ(position.z, 10 * fixed_plot + 5 * half_plot);
}

TEST_F(ComputerChoices, ShipyardsStandFartherApartThanWhatIsBuiltOnLand) {
  player.grid_a.spacing_x = player.grid_a.spacing_z = 20;
  player.grid_b.spacing_x = player.grid_b.spacing_z = 30;
  // A least depth of 0 already makes a shipyard, which uses grid_b; -1 means land and grid_a. The
  // first pair fixes the type of the list, and the others take it over.
  for (const auto& [depth, spacing] : {std::pair{-1, 20u}, {0, 30u}, {1, 30u}}) {
    players.types[worker].min_water_depth = static_cast<i16>(depth);
    player.search_radius = 100;
    // The bounds of the case before have to be cleared, or the index below would read old draws.
    random = {};
    FixedVec3 position;
    EXPECT_TRUE(computer_place_build(players, host, player, {}, worker, position));
    ASSERT_EQ(random.bounds.size(), 4u);
    // The third draw is the play left within one grid cell: spacing less the footprint of 3, so 17
    // on land and 27 for shipyards.
    EXPECT_EQ(random.bounds[2], spacing - 3) << depth;
  }
}

TEST_F(ComputerChoices, WhatIsSeenAtTheEndOfTheRangeCounts) {
  const auto weight = [&](i32 radius) {
    return computer_sighted_weight(players, player.knowledge, &sightings, combat.world, {}, radius);
  };
  // The range includes its end, and the weight of 40 is the threat set for the type of the sighted
  // unit.
  EXPECT_EQ(weight(300), 40);  // the unit stands 300 away
  EXPECT_EQ(weight(299), 0);
}

TEST_F(ComputerChoices, MetalMakersRunOnEnergyToSpare) {
  players.types[worker].makes_metal = 1;
  combat.unit(1).state_flags |= unit_state::structure;
  Player& owner = combat.world.players[0];
  // There is plenty in store, so only production against use can decide: 50 made and 50 used leave
  // nothing to spare, 51 do.
  owner.energy = 1000;
  owner.energy_requested = 50;
  for (const auto& [produced, runs] : {std::pair{50, false}, {51, true}}) {
    owner.energy_produced = static_cast<f32>(produced);
    random = {{1}};
    EXPECT_EQ(!play(TaskKind::factories).empty(), runs) << produced;
  }
}

TEST_F(ComputerChoices, GunsFireWhereMoreEnemiesAreAndTheUnarmedStayOutOfIt) {
  players.types[worker].ability_flags = unit_ability_attack;
  combat.unit(2).type_index = idler;
  combat.unit(1).has_movement = combat.unit(2).has_movement = true;
  // Both units can move and are in the squad, but only the first can attack, so the order to fire
  // must reach it alone.
  squad = {1, 2};
  player.tasks[0].probe_point = {300 * whole, 0, 0};
  // The old place starts with the same weight as the new one, where the sighted unit stands, so
  // the two chances drawn decide between them.
  player.tasks[0].best_weight = 40;
  const FixedVec3& best = player.tasks[0].best_point;
  random = {{0, 1, 7, 7}};  // when to look again; the way stays; chances of the new place and of the old one
  EXPECT_EQ(play(TaskKind::bombardment), std::vector<u16>{1});
  // Equal chances of 7 and 7 keep the old place. With 7 against 6 the new one wins, and best then
  // shows it, being a reference into the task.
  EXPECT_EQ(best.x, 0);
  random = {{0, 1, 7, 6}};
  play(TaskKind::bombardment);
  EXPECT_EQ(best.x, 300 * whole);
}

TEST_F(ComputerChoices, ACommanderCrossesItsBaseUnlessItIsFarAway) {
  players.types[worker].ability_flags = unit_ability_capture;
  player.knowledge.builders = 5;
  host.map_width = host.map_height = 256;
  const i32 at = combat.unit(1).x;
  player.knowledge.base.x = at + 640 * whole;
  EXPECT_EQ(play(TaskKind::builders), std::vector<u16>{1});
  // The way goes through the base and as far again beyond it: 640 to the base, 1280 in all.
  EXPECT_EQ(sent_to.x, at + 1280 * whole);
  player.knowledge.base.x = at + 641 * whole;
  play(TaskKind::builders);
  // One unit of distance more ends the crossing. The check only rules out the mirrored point, 2
  // times 641, and leaves open where else the unit goes.
  EXPECT_NE(sent_to.x, at + 1282 * whole);
}

}  // namespace
}  // namespace zq::sim::ai
