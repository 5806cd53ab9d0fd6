// Maps that place units of their own in a skirmish, for mods that want it.
#include <gtest/gtest.h>

#include <algorithm>

#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/next-game.h"
#include "checks/headless/headless-match.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"

using namespace zq;
using namespace zq::app;

namespace {

// Runs skirmishes on a map whose list of units the test writes itself. The fixture switches the
// mod's rule on before the program starts, then begins and leaves one match, so that start() can
// replace the map's list between matches and begin a skirmish with it. Owners in that list count
// from one and stand for who starts in that order, with 11 for what belongs to nobody, while
// count() takes a player's index from zero.
struct MapUnitsInAMatch : testing::Test, QuietProgram {
  // The program shares this object, so a test can still change a rule after the program has
  // started.
  std::shared_ptr<data::mod_profile::ModProfile> mod = std::make_shared<data::mod_profile::ModProfile>();

  MapUnitsInAMatch() {
    mod->match_rules.setup_map_scripted_units = {.on = true, .timed_spawns = true};
    options.mod_profile = mod;
    QuietProgram::start();
    start_benchmark_skirmish(*runtime);
    leave_match(*runtime);
  }
  // A match on a map whose list is `units`: name, owner and seconds.
  void start(std::initializer_list<std::tuple<const char*, u8, i32>> units) {
    auto* map = match_map_context(*runtime);
    ASSERT_NE(map, nullptr);
    map->units.clear();
    for (const auto& [name, owner, seconds] : units) {
      data::campaign::MissionUnit unit;
      unit.unit_name = name;
      unit.player = owner;
      unit.creation_countdown = seconds;
      // Units stand on a diagonal 40 apart, so that they do not share a spot: the first at 1500,
      // the second at 1540, the third at 1580, each shifted into 16.16 fixed point.
      unit.x = unit.z = (1500 + 40 * static_cast<i32>(map->units.size())) << 16;
      map->units.push_back(unit);
    }
    start_skirmish(*runtime, run_unit_limit(*runtime));
  }
  std::ptrdiff_t count(const char* name, u8 player) {
    const World& world = runtime->match->world;
    return std::ranges::count_if(player_units(world, world.players[player]), [&](const Unit& unit) {
      // The type is tested first, since an empty slot has no definition to look up. def_index
      // counts from one, hence the subtraction.
      return unit.type_index && std::string_view(world.unit_defs[unit.def_index - 1].unit_name) == name;
    });
  }
};

}  // namespace

TEST_F(MapUnitsInAMatch, TakeThePlaceOfACommander) {
  start({{"CORAK", 1, 0}, {"ARMCOM", 1, 0}, {"CORAK", 3, 0}, {"NOTHING", 1, 0}});
  EXPECT_EQ(count("CORAK", 0), 1) << "nobody starts third";
  EXPECT_EQ(count("ARMCOM", 0), 1);
  // The three are the two units of the first player and the computer's commander. The entry for a
  // third player and the unknown name add nothing.
  EXPECT_EQ(std::ranges::count_if(runtime->match->state.units, [](const Unit& u) { return u.type_index != 0; }), 3)
      << "the computer player has its commander";
  const MapPoint view = view_camera(*runtime);
  const MapSize size = visible_map_size(*runtime);
  const auto seen = [&](i32 at, i32 first, i32 length) { return at >= first && at < first + length; };
  // 1540 is where the second entry, ARMCOM, was placed, on both axes.
  EXPECT_TRUE(seen(1540, view.x, size.width) && seen(1540, view.y, size.height)) << "the player looks at his own";
}

// Nobody begins with nothing, whatever the map asks for and however few units are allowed.
TEST_F(MapUnitsInAMatch, LeaveEverybodyACommander) {
  next_game_unit_limit(*runtime) = 20;
  start({{"NOTHING", 1, 0}, {"CORCOM", 2, 0}});
  EXPECT_EQ(count("ARMCOM", 0), 1);
  EXPECT_EQ(count("CORCOM", 1), 1);
}

TEST_F(MapUnitsInAMatch, NoStartPositionIsGivenTwice) {
  auto& session = frontend_session(*runtime);
  session.preferences.skirmish_location = 0;
  select_map(*runtime, "knoll");
  map_player_capacity(*runtime, 3);
  for (const u8 slot : {0, 2}) session.skirmish.slots[slot] = session.skirmish.slots[0];
  session.skirmish.slots[1].controller = controller::computer;
  // Three entries for three players, one apiece. If two players were given the same start, the
  // counts could not come out as one for each.
  start({{"CORAK", 1, 0}, {"CORAK", 2, 0}, {"CORAK", 11, 0}});
  for (const u8 player : {0, 1, 2}) EXPECT_EQ(count("CORAK", player), 1) << int{player};
}

TEST_F(MapUnitsInAMatch, TheComputerThatStartsLastLeadsWhatBelongsToNobody) {
  auto& session = frontend_session(*runtime);
  const struct {
    i32 fixed_places;
    u8 computer;
    std::ptrdiff_t led;
  } cases[] = {{1, 1, 1}, {1, 0, 0}, {0, 0, 1}};  // in the last it has changed places with the human
  for (const auto& c : cases) {
    session.preferences.skirmish_location = c.fixed_places;
    for (u8 slot = 0; slot < 2; ++slot) {
      session.skirmish.slots[slot].controller = slot == c.computer ? controller::computer : controller::human;
    }
    start({{"CORAK", 11, 0}});
    EXPECT_EQ(count("CORAK", c.computer), c.led) << &c - cases;
    leave_match(*runtime);
  }
  select_map(*runtime, "knoll");
  // The last case left the computer in slot 0. The swap moves it to slot 2, which is why the count
  // is asked of player 2.
  std::swap(session.skirmish.slots[0], session.skirmish.slots[2]);
  start({{"CORAK", 11, 0}});
  EXPECT_EQ(count("CORAK", 2), 1) << "an open seat between them makes no difference";
}

TEST_F(MapUnitsInAMatch, ComeWhenTheirTimeHasCome) {
  // A second is 30 ticks, so the entries fall due at ticks 60, 30 and 30. The last belongs to a
  // seventh player that is not there and must not turn up with player 1.
  start({{"CORAK", 2, 2}, {"CORFAV", 1, 1}, {"CORAK", 7, 1}});
  const auto step_to = [&](i32 tick) {
    while (runtime->match->world.game_tick < tick) step_match_simulation(*runtime);
  };
  step_to(29);
  EXPECT_EQ(count("CORFAV", 0), 0);
  step_to(30);
  EXPECT_EQ(count("CORFAV", 0), 1);
  EXPECT_EQ(count("CORAK", 1), 0);
  step_to(60);
  EXPECT_EQ(count("CORAK", 1), 1);
}

TEST_F(MapUnitsInAMatch, StayAwayWithoutTheRule) {
  mod->match_rules.setup_map_scripted_units.on = false;
  start({{"CORAK", 1, 0}, {"CORAK", 1, 1}});
  // Forty ticks go past tick 30, when the second entry would have come.
  for (u32 i = 0; i < 40; ++i) step_match_simulation(*runtime);
  EXPECT_EQ(count("CORAK", 0), 0);
}
