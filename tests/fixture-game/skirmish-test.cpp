// Skirmishes of the small game as players meet them: strong computers build aircraft, and a newcomer who does what the
// first page says beats one on Medium. ZQ_FULL_LENGTH=1 plays them on many maps and prints how each one went;
// ZQ_FULL_LENGTH=knoll plays them on that one.
#include "skirmish.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>

#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::test {
namespace {

// Plays player 0 as the first page advises, and looks at the field every few seconds, as people do.
class Newcomer {
 public:
  // In ticks, since newcomer_wins compares it with the game's tick counter.
  static constexpr u32 glance = 5 * second;
  explicit Newcomer(Skirmish& skirmish) : skirmish_(skirmish), match_(*skirmish), base_(skirmish.starts[0]) {}

  void look() {
    command_builder();
    command_works();
    command_army();
  }

 private:
  template <class Test>
  std::vector<u16> units(const Test& wanted) {
    // Entries without a type are passed over before wanted is asked, so the tests handed in need
    // not check for them. Indexes are returned, which the command functions take as they are.
    std::vector<u16> found;
    for (const zq::Unit& unit : match_.state.units) {
      if (unit.type_index != 0 && wanted(unit)) found.push_back(unit.index);
    }
    return found;
  }
  // Counts units still under construction as well. The building plan relies on this, or it would
  // order the same thing again while the first is going up; command_works checks for itself
  // whether a works is finished.
  std::vector<u16> mine(std::string_view name) {
    return units([&](const zq::Unit& unit) { return unit.player_id == 0 && unit.type_index == type(name); });
  }
  bool idle(u16 unit) {
    const auto* order = match_.unit_views[unit].queue.primary;
    return !order || order->kind == data::mission_types::standby;
  }
  // Only units of team 1 that can move count, so an enemy tower nearby does not send the commander
  // home. One that is 300 away in x and 290 in z is about 417 off, and that is near enough.
  bool in_danger(u16 unit) {
    const Spot here = spot_of(skirmish_.unit(unit));
    return !units([&](const zq::Unit& other) {
              return skirmish_.teams[other.player_id] == 1 && other.has_movement &&
                     distance(spot_of(other), here) < 420;
            }).empty();
  }

  // Some way from the commander's start, with a lane around it; drills on the nearest ore.
  std::optional<Spot> place_for(std::string_view name) {
    // Tries each cell around the base as the corner of the site and keeps the cheapest. For drills
    // the cost is the distance from the base; for the rest it is how far that distance is from
    // 130, and under 100 is refused. A site 150 away costs 20 and beats one 105 away, which costs
    // 25. Equal costs leave the first one found in place.
    const u16 wanted = type(name);
    const UnitDef& unit = match_.world.unit_defs[wanted];
    const bool drills = unit.extracts_metal != 0;
    // Counted in cells of 16 world units: drills look up to 960 units away along each axis, other
    // buildings up to 640.
    const i32 reach = drills ? 60 : 40, width = static_cast<i32>(skirmish_.setup.map.width);
    const auto clear = [&](i32 column, i32 row) { return site_clear_for(match_, wanted, column, row, 0, 1, 0); };
    std::optional<Spot> best;
    f64 least = 1e9;
    // Starting at 2 keeps the neighbouring site, one row and one column back, on the map as well.
    for (i32 row = std::max(2, base_.z / 16 - reach); row < base_.z / 16 + reach; ++row) {
      for (i32 column = std::max(2, base_.x / 16 - reach); column < base_.x / 16 + reach; ++column) {
        // The cell one down and one right of the corner, which is the middle of a site of three by
        // three. The ore lies row by row: at width 100, row 10 and column 20 give 11 * 100 + 21 =
        // 1121.
        const auto middle = static_cast<std::size_t>((row + 1) * width + column + 1);
        if (drills && (middle >= skirmish_.setup.metal.size() || skirmish_.setup.metal[middle] < 40)) continue;
        // Half of the footprint is added to the corner, because build orders go to the middle of a
        // site. Column 20 with a footprint of 3 gives 320 + 24 = 344.
        const Spot at{column * 16 + unit.footprint_x * 8, row * 16 + unit.footprint_z * 8};
        const f64 away = distance(at, base_), cost = drills ? away : std::abs(away - 130);
        if ((!drills && away < 100) || cost >= least) continue;
        // The site must also be clear when moved by one cell along the diagonal, both ways. That
        // is what keeps the lane open, so that units can get between the buildings.
        if (!clear(column, row) || !clear(column - 1, row - 1) || !clear(column + 1, row + 1)) continue;
        least = cost, best = at;
      }
    }
    return best;
  }

  void command_builder() {
    const u16 commander = skirmish_.commanders[0];
    // Danger comes before building, even when the commander is busy. Within 150 of the base he
    // gets no order at all and keeps the one he has.
    if (in_danger(commander)) {  // back to the towers
      if (distance(spot_of(skirmish_.unit(commander)), base_) > 150) {
        issue_ground_move(match_, commander, base_.point(), false);
      }
      return;
    }
    if (!idle(commander)) return;
    // Each count is the total that should stand by then, not a number to add. With one ARMSOLAR
    // and two ARMMEX the first two rows are met and the third asks for a second ARMSOLAR. The list
    // is read from the top at each look, so a lost building is replaced before later rows get
    // their turn.
    static constexpr struct {
      const char* name;
      std::size_t count;
    } plan[] = {{"ARMSOLAR", 1}, {"ARMMEX", 2},  {"ARMSOLAR", 2}, {"FXAVEHW", 1},  {"FXATOWR", 1},
                {"ARMMEX", 3},   {"FXATOWR", 2}, {"ARMMEX", 4},   {"ARMSOLAR", 4}, {"ARMMEX", 6},
                {"ARMSOLAR", 6}, {"ARMMEX", 8},  {"ARMSOLAR", 9}};
    const zq::Player& stores = match_.world.players[0];
    for (const auto& wish : plan) {
      const std::size_t standing = mine(wish.name).size();
      const bool energy = std::string_view(wish.name) == "ARMSOLAR";
      // From the third ARMSOLAR on, more are put off while the stores are over four fifths full:
      // with room for 1000 that is above 800 energy. The rows after it are then tried in its
      // place.
      if (standing >= wish.count || (energy && standing > 1 && stores.energy > 0.8f * stores.energy_storage)) continue;
      const auto at = place_for(wish.name);
      // Where no site is found the next wish gets its chance, so one building without room does
      // not hold up the rest.
      if (!at) continue;
      issue_mobile_build(match_, commander, type(wish.name), at->point(), false, 0);
      return;
    }
  }

  void command_works() {
    for (const u16 works : mine("FXAVEHW")) {
      const bool stands = skirmish_.unit(works).build_remaining == 0;
      // Two more are queued only once the queue has run dry, so looking often does not pile up
      // orders.
      if (stands && !match_.unit_views[works].queue.primary) queue_factory_build(match_, works, type("ARMFLASH"), 2);
    }
  }

  void command_army() {
    const std::vector<u16> army = mine("ARMFLASH");
    // Two limits keep the army from wavering. It sets out at 12 tanks and goes on attacking at 7;
    // under 4 it stops, and then 7 are not enough to start again. Tanks already on their way keep
    // their order.
    if (army.size() >= 12) attacking_ = true;
    if (army.size() < 4) attacking_ = false;
    // Once player 1 has fallen the last player is the target. With the teams 0, 1, 0, 1 that is
    // player 3, the other enemy; in a duel it is player 1 again.
    const u8 target = skirmish_.alive(1) ? 1 : static_cast<u8>(skirmish_.teams.size() - 1);
    for (const u16 tank : army) {
      if (attacking_ && idle(tank)) issue_attack_command(match_, tank, skirmish_.commanders[target], false);
    }
  }

  Skirmish& skirmish_;
  sim::match_runtime::Match& match_;
  Spot base_;
  bool attacking_ = false;
};

// The stop condition does the playing too: it lets the newcomer look whenever the tick counter
// reaches a multiple of glance. The match ends for the newcomer when his own commander falls, even
// if a friend fights on, and one still open after 45 minutes is not a win.
bool newcomer_wins(Skirmish& skirmish) {
  Newcomer newcomer(skirmish);
  skirmish.run_until(
      [&] {
        if (!skirmish.alive(0) || skirmish.over()) return true;
        if (skirmish->world.game_tick % Newcomer::glance == 0) newcomer.look();
        return false;
      },
      45 * minute);
  // The match is also over when the newcomer's side has lost, so his commander must be alive as
  // well.
  return skirmish.alive(0) && skirmish.over();
}

// Whether it is more than two matches of three. They play on until that is clear, or chance would have a say in it.
bool newcomer_mostly_wins(const std::vector<std::string>& maps, const Teams& teams) {
  // A win adds 1 and anything else takes 2, so two wins in three stay level: 1 + 1 - 2 = 0. On one
  // map, six wins in a row reach the short lead and five losses in a row reach -10.
  const i32 clear_lead = std::getenv("ZQ_FULL_LENGTH") ? 30 : 6, clearly_behind = -10;
  i32 lead = 0;
  // The lead is looked at only between seeds, so each map has been played equally often when the
  // verdict falls.
  for (u32 seed = 1; lead > clearly_behind && lead < clear_lead; ++seed) {
    for (const std::string& map : maps) {
      Skirmish skirmish(map, seed, medium, false, false, teams);
      lead += newcomer_wins(skirmish) ? 1 : -2;
      skirmish.tell(map, seed);
    }
  }
  return lead > 0;
}

std::vector<std::string> maps_to_play() {
  const char* const wish = std::getenv("ZQ_FULL_LENGTH");
  if (!wish) return {first_map};
  // Any other value is taken as the name of a map, just as it was given.
  if (std::string_view(wish) != "1") return {wish};
  return {first_map, "riverford", "twin passes", "knoll", "gravel", "narrows", "oxbow", "quarry"};
}

}  // namespace

TEST(Skirmish, ComputersOnHardBuildAircraft) {
  u32 played = 0, flying = 0;
  for (const std::string& map : maps_to_play()) {
    for (const u32 seed : {1, 2, 3, 4}) {
      Skirmish duel(map, seed, hard, true);
      const auto flies = [&](const zq::Unit& unit) {
        return unit.type_index != 0 && unit.build_remaining == 0 &&
               (duel->world.unit_defs[unit.type_index].unit_flags & unit_flag_can_fly);
      };
      // run_until also stops when a commander falls, so the match must still be open for the
      // aircraft to count. Either player may have built it.
      flying +=
          duel.run_until([&] { return std::ranges::any_of(duel->state.units, flies) || duel.over(); }, 20 * minute) &&
          !duel.over();
      ++played;
      duel.tell(map, seed);
    }
  }
  // Half of them will do: two of four when one map is played.
  EXPECT_GE(2 * flying, played) << flying << " of " << played;
}

TEST(Skirmish, AComputerThatTakesASeatLeadsThoseWhoWereInAGroup) {
  Skirmish duel(first_map, 1, hard);
  zq::Player& player = duel->world.players[0];
  // One second as a computer and one as a human, so that the seat has a past by the time the
  // computer takes it for good below.
  for (const u8 seated : {controller::computer, controller::human}) {  // it may have had the seat before
    player.controller = seated;
    duel.tick(second);
  }
  // Done while a human holds the seat, since the test is about a group that the computer finds
  // there.
  set_unit_squad(*duel, duel.commanders[0], 5);
  player.controller = controller::computer;
  duel.tick(2 * minute);
  // The commander alone would be one unit, so he must have built several for this to hold.
  EXPECT_GT(player.units_owned, 3);
}

TEST(Skirmish, ComputersFightTillOneIsLeft) {
  for (const i32 difficulty : {easy, medium, hard}) {
    u32 played = 0, ended = 0;
    for (const std::string& map : maps_to_play()) {
      for (u32 seed = 1; seed <= 8; ++seed) {  // one in a hundred goes on for ever
        Skirmish duel(map, seed, difficulty, true);
        ended += duel.run_until([&] { return duel.over(); }, 60 * minute);
        ++played;
        duel.tell(map, seed);
      }
    }
    // Seven matches in eight have to end within the hour. With one map that is seven of the eight
    // seeds.
    EXPECT_GE(8 * ended, 7 * played) << ended << " of " << played << " at difficulty " << difficulty;
  }
}

// Each side has each start as often as the other.
TEST(Skirmish, NeitherSideNorStartHasTheUpperHand) {
  if (!std::getenv("ZQ_FULL_LENGTH")) GTEST_SKIP() << "a few matches would say nothing";
  u32 all = 0, all_by_arm = 0, all_from_first_start = 0;
  for (const std::string& map : maps_to_play()) {
    u32 played = 0, by_arm = 0, from_first_start = 0;
    for (u32 seed = 1; seed <= 10; ++seed) {
      for (const bool as_core : {false, true}) {
        Skirmish duel(map, seed, medium, true, as_core);
        EXPECT_TRUE(duel.run_until([&] { return duel.over(); }, 60 * minute)) << map << " " << seed;
        // ARM is player 0 when as_core is false and player 1 when it is true, so the flag itself
        // serves as the player's number. Player 0 stands on the first start in both.
        ++played, by_arm += duel.alive(as_core), from_first_start += duel.alive(0);
        duel.tell(map + (as_core ? ", CORE first" : ", ARM first"), seed);
      }
    }
    std::printf("%-14s ARM wins %u of %u, the first start %u\n", map.c_str(), by_arm, played, from_first_start);
    // The stronger side may have seven in ten. Of the 20 matches on a map that is 14 at most, and
    // max makes the limit hold for both sides.
    EXPECT_LE(10 * std::max(by_arm, played - by_arm), 7 * played) << map;
    all += played, all_by_arm += by_arm, all_from_first_start += from_first_start;
  }
  // Over all the maps chance has less room, so the limit is tighter: 104 of 160 when eight maps
  // are played.
  for (const u32 won : {all_by_arm, all_from_first_start})
    EXPECT_LE(100 * std::max(won, all - won), 65 * all) << won << " of " << all;
}

// Who has never played, or plays with slow hands, looks around first.
TEST(Skirmish, OnEasyACommanderWhoDoesNothingLivesForAWhile) {
  std::vector<std::string> maps = maps_to_play();
  maps.push_back("lowland");  // the smallest
  u32 played = 0, lived = 0;
  for (const std::string& map : maps) {
    for (const u32 seed : {1, 2, 3, 4}) {
      Skirmish skirmish(map, seed, easy);
      // run_until reports whether the match ended, so a commander has lived when it returns false.
      ++played, lived += !skirmish.run_until([&] { return skirmish.over(); }, 8 * minute);
      // Lets the printed line show when the end came; lived is already settled by then.
      if (std::getenv("ZQ_FULL_LENGTH")) skirmish.run_until([&] { return skirmish.over(); }, 30 * minute);
      skirmish.tell(map, seed);
    }
  }
  EXPECT_GE(8 * lived, 7 * played) << lived << " of " << played;
}

TEST(Skirmish, ANewcomerWinsOnMedium) { EXPECT_TRUE(newcomer_mostly_wins(maps_to_play(), duel_teams)); }

TEST(Skirmish, ANewcomerWithAFriendWinsAgainstTwoOnMedium) {
  std::vector<std::string> maps = {"twin passes", "gravel"};
  if (std::getenv("ZQ_FULL_LENGTH")) maps.insert(maps.end(), {first_map, "quarry"});
  // Players 0 and 2 stand against 1 and 3.
  EXPECT_TRUE(newcomer_mostly_wins(maps, {0, 1, 0, 1}));
}

// On maps that nobody has seen yet.
TEST(Skirmish, NobodyStandsAboutWithAnOrderToGo) {
  constexpr u32 patience = 20;  // seconds
  struct Stay {
    Spot at;
    u32 seconds = 0;
  };
  u32 on_the_way = 0, standing = 0;
  for (const std::string& map : maps_to_play()) {
    Skirmish duel(map, 1, hard, true);
    duel->world.sight_rules |= sight_flag::mapping;
    reset_sight_buffers(*duel, true);
    std::map<u16, Stay> stays;
    for (u32 i = 0; i < 15 * 60 && !duel.over(); ++i) {
      duel.tick(second);
      for (const zq::Unit& unit : duel->state.units) {
        const auto* const order = duel->unit_views[unit.index].queue.primary;
        const bool goes =
            unit.type_index != 0 && order && (order->queue_flags & data::mission_types::queue_flag::moves);
        Stay& stay = stays[unit.index];
        // The place is renewed only after the unit has got more than 8 away from it, not at each
        // look. A unit creeping 3 a second is 9 away after three seconds and starts afresh, so
        // slow walkers do not count as standing.
        if (!goes || distance(spot_of(unit), stay.at) > 8) stay = {spot_of(unit), 0};
        on_the_way += goes;
        // The clock runs only while the unit has somewhere to go, and only seconds beyond patience
        // are added: a stay of 25 seconds counts as 5.
        standing += goes && ++stay.seconds > patience;
      }
    }
  }
  EXPECT_GT(on_the_way, 0u);
  // Less than half a percent of all seconds under way may be spent standing.
  EXPECT_LT(200 * standing, on_the_way) << standing << " of " << on_the_way << " seconds";
}

}  // namespace zq::test
