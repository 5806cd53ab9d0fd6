/*
 * Checks how units uncover a map. Each player has a coverage grid that counts how many times a
 * cell is seen, while one shared grid keeps a bit per player for cells that were ever mapped.
 * SightWorld ties units, grids and masks together in a SightContext; stamping adds a unit's mask,
 * moving shifts it and clearing takes it back. Further tests cover hills, the limits of the
 * tables, remembered sight and metal extraction.
 */
#include <gtest/gtest.h>

#include <numeric>

#include "sim/combat-world.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::sim::visibility_state {
namespace {

// A mask with all cells set and centred on the unit: side 3 gets an offset of 1, side 5 an offset
// of 2.
SightMask square(u16 side) {
  SightMask mask{.width = side, .height = side, .column_offset = static_cast<i16>(side / 2)};
  mask.row_offset = mask.column_offset;
  mask.cells.assign(std::size_t{side} * side, 1);
  return mask;
}

// 10 x 10 cells for ten players, with masks of 3 and 5 cells.
struct SightWorld {
  // The grid and the context point into this object, so a copied SightWorld would go on working
  // with the original's grids.
  SightWorld() {
    grid.width = grid.height = 10;
    grid.mapped.assign(100, 0);
    grid.world = &combat.world;
    for (CoverageGrid& coverage : grids) coverage.assign(100, 0);
    context.grid = &grid;
    context.coverage = grids;
    context.masks = masks;
    context.flags = sight_flag::line_of_sight | sight_flag::mapping;
    combat.def.sight_distance = 160;
  }
  // Adds up the counts, so a cell seen by two units counts twice. mapped() counts each cell once,
  // by the player's bit.
  i32 seen(u32 player) const { return std::accumulate(grids[player].begin(), grids[player].end(), 0); }
  i32 mapped(u32 player) const {
    i32 count = 0;
    for (const u16 cell : grid.mapped) count += cell >> player & 1;
    return count;
  }
  void stand(u16 unit, i32 x, i32 z, i32 y = 0) {
    // Positions are given in whole map units and stored in fixed point.
    combat.unit(unit).x = x * whole;
    combat.unit(unit).y = y * whole;
    combat.unit(unit).z = z * whole;
  }
  void stamp(u16 unit) { stamp_unit_sight(combat.unit(unit), combat.def, owner(unit), context); }
  void move(u16 unit) { move_unit_sight(combat.unit(unit), combat.def, owner(unit), context); }
  void clear(u16 unit) { clear_unit_sight(combat.unit(unit), combat.def, owner(unit), context); }
  const Player& owner(u16 unit) { return combat.world.players[combat.unit(unit).player_id]; }

  test::CombatWorld combat;
  PlayerSightGrid grid;
  std::array<CoverageGrid, 10> grids;
  std::vector<SightMask> masks{square(3), square(5)};
  SightContext context;
};

TEST(Sight, IsCountedWhereAUnitStandsAndKeptAsMapped) {
  SightWorld map;
  // Cells are 32 wide, so 160 falls into column and row 5, index 55, and 170 is still in the same
  // cell. At x = 0 the mask's western column lies off the map, leaving 2 by 3 cells. Mapping only
  // grows: 9 cells from the first place and 6 from the second make 15, also after the clear.
  map.stand(1, 160, 160);
  map.stamp(1);
  EXPECT_EQ(map.seen(0), 9);
  EXPECT_EQ(map.grids[0][55], 1);  // column 5, row 5
  map.stand(1, 170, 170);          // the same cell
  map.move(1);
  EXPECT_EQ(map.seen(0), 9);
  map.stand(1, 0, 160);  // at the western edge
  map.move(1);
  EXPECT_EQ(map.seen(0), 6);
  EXPECT_EQ(map.mapped(0), 15);
  EXPECT_EQ(map.mapped(1), 0);
  map.clear(1);
  EXPECT_EQ(map.seen(0), 0);
  EXPECT_EQ(map.mapped(0), 15);
}

TEST(Sight, OfManyUnitsIsNoLessThanOfOne) {
  SightWorld map;
  map.stand(1, 160, 160);
  // An 8-bit count would be back at zero after 256 stamps, and the cell would go dark.
  for (i32 i = 0; i < 256; ++i) map.stamp(1);
  EXPECT_NE(map.grids[0][55], 0);
}

TEST(Sight, GrowsWithRangeAndRisesWithHeight) {
  SightWorld map;
  const struct {
    i16 range;
    // The larger mask starts at a range of 192, six cells of 32. Ranges beyond the last mask, such
    // as 900, keep using it.
    i32 cells;
  } cases[] = {{100, 9}, {160, 9}, {191, 9}, {192, 25}, {900, 25}};
  for (const auto& c : cases) {
    map.combat.def.sight_distance = c.range;
    map.stand(1, 160, 160);
    map.stamp(1);
    EXPECT_EQ(map.seen(0), c.cells) << c.range;
    // Without this the counts of one case would be added to the next.
    map.clear(1);
  }
  map.combat.def.sight_distance = 160;
  // The mask's top row is 4 for a unit in row 5, and a height of 64 moves it up to 3.
  map.stand(1, 160, 160, 64);
  map.stamp(1);
  EXPECT_EQ(map.combat.unit(1).mark_z, 3);  // one row up
}

TEST(Sight, WhereItLastsAUnitMapsAfreshWithoutMoving) {
  SightWorld map;
  // Without line_of_sight nothing is counted, so seen() stays 0 and stamping only maps. It must do
  // so even for a unit that has not left its cell, since the map was wiped in between.
  map.context.flags = sight_flag::mapping;
  map.stand(1, 160, 160);
  map.move(1);
  std::ranges::fill(map.grid.mapped, u16{0});
  map.stamp(1);
  EXPECT_EQ(map.mapped(0), 9);
  EXPECT_EQ(map.seen(0), 0);
}

TEST(Sight, IsSharedOneWay) {
  SightWorld map;
  map.context.allied_sight = true;
  // Player 0 shares with player 1 but not the other way round. Player 1 sees the 9 cells around
  // unit 1 and 9 around its own unit 3, 18 in all, while player 0 stays at 9.
  map.combat.world.players[0].allies[1] = 1;
  map.stand(1, 160, 160);
  map.stamp(1);
  EXPECT_EQ(map.seen(1), 9);
  map.stand(3, 32, 32);
  map.stamp(3);
  EXPECT_EQ(map.seen(0), 9);
  EXPECT_EQ(map.seen(1), 18);
  EXPECT_EQ(map.mapped(0), 9);
  EXPECT_EQ(map.mapped(1), 18) << "what an ally sees is no black spot";
}

TEST(Sight, HillsHideWhatLiesBehindThem) {
  SightWorld map;
  std::vector<AltitudeCell> cells(100, {0, 0});
  cells[53] = {40, 40};  // a hill two cells west of the observer
  // A line starts with the number of its steps, followed by a pair of coordinates for each. These
  // four steps are turned to all four sides, which makes 16.
  const std::string_view lines[] = {"4, 1,0, 2,0, 3,0, 4,0"};
  const PatternResult result = build_altitude_pattern(lines);
  ASSERT_FALSE(result.error);
  ASSERT_EQ(result.pattern.steps.size(), 16u);  // four steps to each side
  const AltitudeSightPattern patterns[] = {result.pattern, result.pattern, result.pattern};
  const AltitudeSight ground{10, 10, cells, patterns};
  map.context.altitude = &ground;
  map.context.flags |= sight_flag::altitude;
  ASSERT_EQ(sight_context_error(map.context), nullptr);

  map.combat.def.model_height = 10 * whole;
  map.stand(1, 170, 170);
  // The observer is in cell 55 and looks west along 54, 53, 52 and 51. The hill in 53 can be seen
  // but covers the two cells behind it.
  map.stamp(1);
  const CoverageGrid& seen = map.grids[0];
  EXPECT_EQ(seen[55], 1);
  EXPECT_EQ(seen[54], 1);
  EXPECT_EQ(seen[53], 1);  // the hill itself
  EXPECT_EQ(seen[52], 0);
  EXPECT_EQ(seen[51], 0);
  EXPECT_EQ(seen[59], 1);  // nothing stands in the east

  const i32 before = map.seen(0);
  map.stand(1, 170, 170, 5);  // too little to count
  map.move(1);
  EXPECT_EQ(map.combat.unit(1).event_byte, 11);  // 10 above the lowest ground that anybody stands on
  map.stand(1, 170, 172, 100);
  map.move(1);
  EXPECT_GT(map.seen(0), 0);
  // The unit has changed its height since the first stamp. Clearing must take back exactly what
  // the last one added, or some cells would stay lit for good.
  map.clear(1);
  EXPECT_EQ(map.seen(0), 0);
  map.stamp(1);  // in the cell where it stood
  EXPECT_GT(map.seen(0), 0);
  EXPECT_GT(before, 0);
}

TEST(Sight, LinesOfItsTablesMustHold) {
  const struct {
    std::string_view line;
    // The count at the start decides how many numbers must follow: "2,1,1,5" promises two pairs,
    // which is four numbers, and has three. "0" promises none and is complete, while an empty line
    // lacks even the count.
    const char* error;
  } cases[] = {
      {"1,2,3", nullptr},
      {"+1, 2,\t3", nullptr},
      {"0", nullptr},
      {"", "LOS line coordinate list is truncated"},
      {"2,1,1,5", "LOS line coordinate list is truncated"},
      {"1,2,x", "LOS line contains an invalid integer"},
      {"1,99999999999,1", "LOS line contains an invalid integer"},
  };
  for (const auto& c : cases) {
    EXPECT_STREQ(build_altitude_pattern({&c.line, 1}).error, c.error) << c.line;
  }
}

TEST(Sight, ItsTablesHaveLimits) {
  // Each limit is tried from both sides: 8191 lines and 65535 masks are accepted, one more of
  // either is not.
  const std::vector<std::string_view> lines(8192, "0");
  EXPECT_EQ(build_altitude_pattern(std::span(lines).first(8191)).error, nullptr);
  EXPECT_NE(build_altitude_pattern(lines).error, nullptr);
  SightWorld map;
  const std::vector<SightMask> masks(65536);
  map.context.masks = std::span(masks).first(65535);
  EXPECT_EQ(sight_context_error(map.context), nullptr);
  map.context.masks = masks;
  EXPECT_NE(sight_context_error(map.context), nullptr);
}

TEST(Sight, HillsNeedALandOfTheMapsSize) {
  SightWorld map;
  const std::vector<AltitudeCell> cells(100);
  const std::vector<AltitudeSightPattern> patterns(32768);
  // The ground must have the grid's 10 by 10 cells, and there must be a pattern for each of the
  // two masks. More patterns than masks do no harm, up to 32767.
  const struct {
    const char* what;
    i32 width, height;
    std::size_t cells, patterns;
    bool fits;
  } cases[] = {{"as it should be", 10, 10, 100, 2, true},
               {"narrower", 9, 10, 100, 2, false},
               {"lower", 10, 9, 100, 2, false},
               {"with a cell missing", 10, 10, 99, 2, false},
               {"with one pattern", 10, 10, 100, 1, false},
               {"with many", 10, 10, 100, 32767, true},
               {"with too many", 10, 10, 100, 32768, false}};
  for (const auto& c : cases) {
    const AltitudeSight ground{c.width, c.height, std::span(cells).first(c.cells),
                               std::span(patterns).first(c.patterns)};
    map.context.altitude = &ground;
    map.context.flags |= sight_flag::altitude;
    EXPECT_EQ(sight_context_error(map.context) == nullptr, c.fits) << c.what;
  }
}

// Two plots by two make a cell; what is left over at the right and at the bottom makes none.
TEST(Sight, MapsOfOddSizeLoseTheirLastPlots) {
  std::vector<u8> heights(25);
  for (std::size_t i = 0; i < heights.size(); ++i) heights[i] = static_cast<u8>(7 * i % 31);
  const std::vector<AltitudeCell> cells = build_altitude_cells(heights, 5, 5, 0);
  // Five plots a side give two cells a side; the fifth row and column are dropped.
  ASSERT_EQ(cells.size(), 4u);
  std::vector<i32> seen;
  for (const AltitudeCell& cell : cells) seen.push_back(cell.seen), seen.push_back(cell.blocking);
  EXPECT_EQ(seen, (std::vector<i32>{16, 8, 19, 9, 23, 16, 20, 10}));
  const std::vector<u8> strip(65536);
  // 32767 is the longest side allowed. It makes 16383 cells, again without the odd plot, while a
  // side of 32768 gives an empty result.
  EXPECT_EQ(build_altitude_cells(std::span(strip).first(65534), 32767, 2, 0).size(), 16383u);
  EXPECT_EQ(build_altitude_cells(std::span(strip).first(65534), 2, 32767, 0).size(), 16383u);
  EXPECT_TRUE(build_altitude_cells(strip, 32768, 2, 0).empty());
  EXPECT_TRUE(build_altitude_cells(strip, 2, 32768, 0).empty());
}

TEST(Sight, MapsAreSharedWithAnyPlayer) {
  // Player 15 owns the top bit of the 16-bit cell. Sharing adds player 0's bit and leaves the
  // giver's as it is.
  PlayerSightGrid grid{.width = 1, .height = 1, .mapped = {1u << 15}};
  share_mapped_cells(grid, 15, 0);
  EXPECT_EQ(grid.mapped[0], 1u << 15 | 1);
}

TEST(Sight, IsNotCountedForWhoHasNone) {
  SightWorld map;
  // A player with an empty coverage grid is not counted for, yet its units still map their 9
  // cells.
  map.grids[1] = CoverageGrid();
  map.stand(3, 160, 160);
  map.stamp(3);
  EXPECT_EQ(map.seen(0), 0);
  EXPECT_EQ(map.mapped(1), 9);
}

TEST(Sight, StaysForAWhileWhereUnitsDied) {
  SightWorld map;
  EyeballMemory memory;
  // There is room for 20 memories, and the 21st adds nothing to the count or to the coverage. Each
  // lasts 60 ticks from tick 100, so it is still there at 160 and goes at 161, taking its coverage
  // with it.
  for (i32 i = 0; i < 21; ++i) remember_sight(memory, {160 * whole, 0, 160 * whole}, 160, 10, 60, 100, map.context);
  EXPECT_EQ(memory.count, 20);
  EXPECT_EQ(map.grids[0][55], 20);
  expire_remembered_sight(memory, 160, true, map.context);
  EXPECT_EQ(memory.count, 20);
  expire_remembered_sight(memory, 161, true, map.context);
  EXPECT_EQ(memory.count, 0);
  EXPECT_EQ(map.seen(0), 0);
}

TEST(Sight, ExtractorsYieldWhatLiesUnderThem) {
  std::vector<u8> metal(16, 0);
  metal[5] = 9;
  const TerrainGrid grid{4, 4, metal};
  // Columns 1 to 4 and rows 1 to 2 are under the unit, but column 4 is off the map, which leaves
  // six plots. Their metal of 9 plus 1 for each plot makes 15, and at a rate of 0.5 that yields
  // 7.5.
  SpeedUnit unit{.extracts_metal = 0.5f, .column = 1, .row = 1, .width = 4, .depth = 2};  // one column is off the map
  EXPECT_EQ(initialize_terrain_speed(unit, grid, nullptr), 15);
  EXPECT_EQ(unit.metal_extraction, 7.5f);
  EXPECT_EQ(grid.at(0, 0), metal.data());
  EXPECT_EQ(grid.at(0, 4), nullptr);
}

}  // namespace
}  // namespace zq::sim::visibility_state
