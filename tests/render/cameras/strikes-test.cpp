// Which hits the combat cameras hear of, and which of them they follow.
#include <gtest/gtest.h>

#include "data/legacy-defs.h"
#include "render/cameras/closeup-planner.h"
#include "render/scene/scene.h"
#include "sim/match-runtime/legacy-records.h"

namespace kry::render {
namespace {

// World positions are fixed-point numbers with 16 fractional bits, so this is one unit of length.
constexpr int fixed = 65536;

// Unit 1 of player 0 stands in the first cell of the fog, unit 2 of player 1 in the second.
struct Duel {
  // Entry 0 of both arrays stays empty, as ids and types start at 1 here.
  std::array<zq::Unit, 3> units{};
  std::array<zq::UnitDef, 2> types{};
  zq::World world;
  // Two cells of 32 cover x from 0 to 64. The second is at 230, the lowest value these tests still
  // treat as seen; 229 hides a unit.
  Scene fog{.visibility_width = 2, .visibility_height = 1, .visibility_cell_size = 32, .visibility = {255, 230}};
  std::int16_t amount = 40;
  std::uint8_t kind = 1, viewer = 0;

  Duel() {
    types[1].box_min_x = types[1].box_min_z = -8 * fixed;
    types[1].box_max_x = types[1].box_max_z = types[1].box_max_y = 8 * fixed;
    for (std::uint16_t id : {1, 2}) {
      units[id].index = id, units[id].type_index = 1, units[id].def_index = 2;
      units[id].player_id = static_cast<std::uint8_t>(id - 1);
      units[id].x = (32 * id - 16) * fixed;
      units[id].health = 100;
    }
    // The world points into this object's own arrays, so a copied Duel would still refer to the
    // units of the first. Each test case builds its own.
    world.units = units.data(), world.unit_count = 3;
    world.unit_defs = types.data(), world.unit_def_count = 2;
    world.game_tick = 77;
  }
  std::optional<CombatImpact> impact() const { return combat_impact(world, 2, 1, amount, kind, viewer, fog); }
};

TEST(CombatImpacts, TellOfAHitThatTheViewPlayerSees) {
  Duel duel;
  const CombatImpact hit = duel.impact().value();
  EXPECT_EQ(hit.tick, 77u);
  // The point is the middle of the unit's box: x = 32 * 2 - 16 = 48, and y is half of the height
  // of 8. The radius is the half diagonal, the root of 8² + 4² + 8² = 144, which is 12.
  EXPECT_EQ(hit.point, (Vec3{48, 4, 0}));
  EXPECT_FLOAT_EQ(hit.radius, 12);
  EXPECT_EQ(hit.source_point, (Vec3{16, 4, 0}));
  EXPECT_TRUE(hit.has_source && !hit.lethal && hit.damage == 40);

  // Damage is cut to the health that was left, 100 of the 500. Fog over the attacker does not
  // suppress the impact, but it must clear each source field, or the picture would betray where
  // the shot came from.
  duel.amount = 500;
  duel.fog.visibility[0] = 229;
  const CombatImpact kill = duel.impact().value();
  EXPECT_TRUE(kill.lethal && kill.damage == 100);
  EXPECT_TRUE(!kill.has_source && !kill.source_id && kill.source_point == Vec3{}) << "the attacker is under fog";
}

TEST(CombatImpacts, GiveNothingAway) {
  // Each change alone turns the good hit of a fresh Duel into one that must not be reported. For
  // the map edge, x = 64 is the first position past the two cells.
  const std::pair<const char*, void (*)(Duel&)> cases[] = {
      {"under fog", [](Duel& d) { d.fog.visibility[1] = 229; }},
      {"off the map", [](Duel& d) { d.units[2].x = 64 * fixed; }},
      {"cloaked", [](Duel& d) { d.units[2].activation = 4; }},
      {"a fight of others", [](Duel& d) { d.viewer = 2; }},
      {"own fire", [](Duel& d) { d.units[2].player_id = 0; }},
      {"an ally", [](Duel& d) { d.world.players[1].allied_by[0] = 1; }},
      {"dead already", [](Duel& d) { d.units[2].health = 0; }},
      {"no attacker", [](Duel& d) { d.units[1].type_index = 0; }},
      {"healing", [](Duel& d) { d.kind = 10; }},
  };
  for (const auto& [name, change] : cases) {
    Duel duel;
    change(duel);
    EXPECT_FALSE(duel.impact()) << name;
  }
}

CombatImpact hit(std::uint64_t tick, std::uint32_t id, float x, std::uint32_t damage, bool lethal = false,
                 std::uint32_t source = 0) {
  // The values follow the order of the members of CombatImpact. A source of 0 stands for no
  // attacker and also leaves `has_source` false.
  return {tick, id, 0, 1, {x, 0, 0}, damage, true, true, {}, 12, source != 0, lethal, source};
}

// Hits on units 200 apart are summed, those 300 apart are not. 1400 over two units is major, the
// same 1400 on one unit is not, while 2400 on one is. Any kill goes before mere damage, and of two
// kills the later wins, even with 5 against 9000. At tick 100 a hit from tick 70 still counts and
// one from 69 does not.
TEST(StrikeDirector, RanksStrikes) {
  const struct {
    const char* name;
    std::vector<CombatImpact> hits;
    std::uint32_t id, damage;
    bool major;
  } cases[] = {
      {"two close by", {hit(100, 1, 0, 700), hit(100, 2, 200, 700)}, 2, 1400, true},
      {"two apart", {hit(100, 1, 0, 701), hit(100, 2, 300, 700)}, 1, 701, false},
      {"twice the same unit", {hit(100, 1, 0, 700), hit(100, 1, 0, 700)}, 1, 1400, false},
      {"major before later", {hit(90, 1, 0, 2400), hit(100, 2, 900, 2399)}, 1, 2400, true},
      {"a kill before major", {hit(90, 1, 0, 5, true), hit(100, 2, 900, 9000)}, 1, 5, false},
      {"the later kill", {hit(100, 1, 0, 5, true), hit(90, 2, 900, 9000, true)}, 1, 5, false},
      {"too long ago", {hit(69, 1, 0, 9000), hit(70, 2, 900, 5)}, 2, 5, false},
  };
  for (const auto& c : cases) {
    StrikeDirector director;
    for (const CombatImpact& one : c.hits) director.observe(one, 0);
    const CombatShot shot = director.advance(100).value();
    EXPECT_EQ(std::tuple(shot.id, shot.damage, shot.major), std::tuple(c.id, c.damage, c.major)) << c.name;
  }
}

TEST(StrikeDirector, HoldsAShotAndForgetsWhenTimeRunsBack) {
  StrikeDirector director;
  const auto after = [&](const CombatImpact& one) {
    return director.observe(one, 0), director.advance(one.tick).value();
  };
  // A shot ends 240 ticks after its hit. The far heavier hit at 1100 does not interrupt it, but
  // the kill at 1200 does and sets a new end at 1440.
  EXPECT_EQ(after(hit(1000, 1, 0, 100)).end_tick, 1240u);
  EXPECT_EQ(after(hit(1100, 2, 900, 9000)).id, 1u);
  EXPECT_EQ(after(hit(1200, 1, 0, 100, true)).end_tick, 1440u);
  EXPECT_EQ(after(hit(1319, 3, 900, 1)).id, 1u) << "the kill is held for 120 ticks";
  EXPECT_EQ(director.advance(1320)->id, 3u);
  // The end counts from the hit at 1319, not from the cut to it at 1320: 1319 + 240 = 1559.
  EXPECT_TRUE(director.advance(1558));
  EXPECT_FALSE(director.advance(1559));
  after(hit(2000, 1, 0, 100));
  EXPECT_FALSE(director.advance(500));

  director.observe(hit(500, 1, 0, 100, true), 0);
  // A kill would outrank these hits, so unit 2 can only be chosen once the kill has left the
  // store, which 256 newer hits bring about.
  for (int i = 0; i < 256; ++i) director.observe(hit(500, 2, 900, 1), 0);
  EXPECT_EQ(director.advance(500)->id, 2u) << "the oldest hit was pushed out";
}

struct Closeup {
  CloseupCameraState planner;
  CloseupCameraControls controls{CloseupCameraMode::impacts};
  std::vector<CombatSubject> subjects{{1, {0, 0, 0}}, {2, {1000, 0, 0}}, {3, {2000, 0, 0}}};

  CameraPair at(double seconds, float aspect = 2) {
    return planner.cameras({}, {}, controls, seconds, aspect, nullptr, subjects);
  }
  // The comma makes the planner advance first, so `current` is read after the step. 0 means that
  // nothing is shown.
  std::uint32_t shown_at(double seconds) { return at(seconds), planner.current() ? planner.current()->id : 0; }
};

TEST(CloseupPlanner, ShowsEachStrikeForItsTimeAndLosesNone) {
  Closeup c;
  c.planner.observe(hit(0, 1, 0, 10), 0);
  EXPECT_EQ(c.shown_at(0), 1u);
  c.planner.observe(hit(30, 2, 1000, 10), 0);
  c.planner.observe(hit(31, 3, 2000, 10), 0);
  // This second hit on unit 2 takes the place of the waiting one, so the damage shown later is 20
  // and not 10 or 30.
  c.planner.observe(hit(32, 2, 1000, 20), 0);
  EXPECT_EQ(c.shown_at(7.9), 1u);
  EXPECT_EQ(c.at(8)[0].target.x, 0) << "no cut";
  EXPECT_EQ(c.planner.current()->damage, 20u);
  // The move takes two seconds and eases in and out: a quarter of the way through, 3 * 0.25² - 2 *
  // 0.25³ = 0.15625 of the 1000 is covered.
  EXPECT_NEAR(c.at(8.5)[0].target.x, 156.25, 0.01);
  EXPECT_EQ(c.at(10)[0].target.x, 1000);

  c.planner.observe(hit(450, 2, 1000, 10, true), 0);
  // The dead unit leaves the subjects, so the camera has to keep its last place. The kill at tick
  // 450, second 15, runs four seconds to 19, past the 16 at which the shot would have ended; only
  // then does unit 3 get its turn.
  c.subjects.erase(c.subjects.begin() + 1);
  EXPECT_EQ(c.shown_at(15), 2u);
  EXPECT_EQ(c.at(18.9)[0].target.x, 1000) << "the kill plays out";
  EXPECT_EQ(c.shown_at(19), 3u);
}

// Unit 9 is not among the subjects: its kill may still be shown up to 30 ticks later, a plain hit
// on it not at all. A hit on a unit that is present waits up to 1800 ticks, one minute.
TEST(CloseupPlanner, SkipsWhatIsNoLongerWorthShowing) {
  const struct {
    std::uint32_t id;
    bool lethal;
    int age;
    bool shown;
  } cases[] = {
      {9, true, 30, true}, {9, true, 31, false}, {9, false, 0, false}, {1, false, 1800, true}, {1, false, 1801, false}};
  for (const auto& one : cases) {
    Closeup c;
    c.planner.observe(hit(0, one.id, 0, 10, one.lethal), 0);
    // There are 30 ticks to a second. The added half tick puts the time in the middle of a tick,
    // so rounding cannot move the age across a limit.
    EXPECT_EQ(c.shown_at((one.age + 0.5) / 30) != 0, one.shown) << one.id << " after " << one.age;
  }
}

TEST(CloseupPlanner, TurnsToANewAttacker) {
  Closeup c;
  c.planner.observe(hit(0, 1, 0, 10, false, 2), 0);
  EXPECT_EQ(c.at(0)[1].target.x, 1000);
  // The same target is hit by another unit while the first shot runs. The second camera stays with
  // the old attacker until second 8 and then needs two seconds to reach the new one.
  c.planner.observe(hit(30, 1, 0, 10, false, 3), 0);
  EXPECT_EQ(c.at(8)[1].target.x, 1000);
  EXPECT_EQ(c.at(10)[1].target.x, 2000);
}

TEST(CloseupPlanner, GlidesWhenElevatedAndStandsWhenFixed) {
  Closeup c;
  c.controls.mode = CloseupCameraMode::elevated;
  EXPECT_FLOAT_EQ(c.at(0, 20)[0].aspect, 8);
  c.planner.observe(hit(0, 2, 1000, 10), 0);
  const Camera gliding = c.at(2)[0];
  // The glide closes the gap exponentially: after two seconds 1 - 1/e of the 1000 is done, which
  // is 632.1.
  EXPECT_NEAR(gliding.target.x, 632.1, 0.1);
  EXPECT_NEAR(length(gliding.eye - gliding.target - Vec3{0, 64, -128}), 0, 0.01);

  c.controls.mode = CloseupCameraMode::fixed;
  EXPECT_EQ(c.at(3)[0], gliding);
  c.controls = {CloseupCameraMode::fixed, pi / 2, 0, 2, 1};
  const Camera turned = c.at(30)[0];
  // The factor 2 doubles the offset of 64 up and 128 back, and the angle of pi / 2 swings it round
  // to the x axis. The target stays where the glide was stopped.
  EXPECT_NEAR(length(turned.eye - gliding.target - Vec3{-256, 128, 0}), 0, 0.01);
  EXPECT_NEAR(turned.project(turned.target)->x, 0, 1e-4);

  c.controls.mode = CloseupCameraMode::impacts;
  // Leaving the fixed mode starts a move from the present picture, so the first frame must not
  // jump. Two seconds later the camera has reached unit 2.
  EXPECT_EQ(c.at(31)[0].eye, turned.eye);
  EXPECT_EQ(c.at(33)[0].target.x, 1000);
}

}  // namespace
}  // namespace kry::render
