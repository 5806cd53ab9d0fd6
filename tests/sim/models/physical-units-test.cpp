// Units of a match that move as bodies with mass.
#include <gtest/gtest.h>

#include <cstring>

#include "base/little-endian.h"
#include "data/legacy-defs.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/models/heavy-world.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::sim::match_runtime {
namespace {

using formats::objects3d::FixedVector3;
using test::heavy_world;
using test::MatchFixture;

// Coordinates are 16.16 fixed point, so at(200, 300) holds 13107200 and 19660800. The height stays
// 0.
FixedVec3 at(i32 x, i32 z) { return {x << 16, 0, z << 16}; }

// The shift drops the fraction and each axis is judged by itself: around 200, whole coordinates
// from 176 to 224 pass, so the accepted area is a square. Height isn't looked at.
bool stands_near(const zq::Unit& unit, i32 x, i32 z) {
  return std::abs((unit.x >> 16) - x) <= 24 && std::abs((unit.z >> 16) - z) <= 24;
}

class PhysicalUnits : public testing::Test {
 protected:
  static test::MatchSetup setup() {
    test::MatchSetup setup = test::flat_setup();
    setup.kinds[test::type_tank].definition.movement_class_name = "TANKSH2";
    return setup;
  }
};

TEST_F(PhysicalUnits, ATankDrivesToItsGoalAsABody) {
  MatchFixture match(setup());
  const u16 tank = match.add(0, test::type_tank, 200, 200), builder = match.add(0, test::type_builder, 300, 200);
  // Units already in the match get their bodies from this call; one added afterwards gets its own
  // on arrival, as the late tank below shows.
  ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
  EXPECT_TRUE(modern_unit_bound(*match, tank));
  EXPECT_FALSE(modern_unit_bound(*match, builder));
  match.tick(30);
  EXPECT_TRUE(stands_near(match.unit(tank), 200, 200));
  issue_ground_move(*match, tank, at(500, 300), false);
  // Thirty tons gather speed slowly.
  EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(tank), 500, 300); }, 2400));
  const auto seen = modern_unit_observation(*match, tank);
  ASSERT_TRUE(seen && seen->supported);
  EXPECT_EQ(seen->pieces, 2u);

  const u16 late = match.add(1, test::type_tank, 700, 700);
  EXPECT_TRUE(modern_unit_bound(*match, late));
  configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported);
  EXPECT_STREQ(match->fault.text, "physical world configuration is already fixed");
  match->fault.clear();
}

TEST_F(PhysicalUnits, WhoStandsOnDryLandHasABody) {
  // The ground lies at 20. A sea of 19 leaves it dry, while a sea of 20 already counts as water.
  // The last case puts the sea at 0, so being unfinished is the only reason left for having no
  // body.
  const struct {
    const char* what;
    u8 sea;
    bool finished, bound;
  } cases[] = {{"a tank", 19, true, true}, {"at the water's edge", 20, true, false}, {"in the works", 0, false, false}};
  for (const auto& c : cases) {
    test::MatchSetup shore = setup();
    shore.map.sea_level = c.sea;
    MatchFixture match(shore);
    const u16 tank = match.add(0, test::type_tank, 200, 200, c.finished);
    ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
    EXPECT_EQ(modern_unit_bound(*match, tank), c.bound) << c.what;
  }
}

TEST_F(PhysicalUnits, ABodyComesAndGoesWithTheGroundUnderIt) {
  MatchFixture match(setup());
  const u16 tank = match.add(0, test::type_tank, 200, 200), carrier = match.add(0, test::type_builder, 300, 200);
  ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
  const auto put = [&](i32 x, i32 height, u8 layer) {
    place_unit(*match, match->slots[tank], x << 16, height << 16, 200 << 16, layer);
  };
  // No tick runs before the check, so the binding has to hold at once. The ten ticks that follow
  // would show the tank drawn back to 200 if its body had stayed there.
  put(600, 20, 1);
  ASSERT_TRUE(modern_unit_bound(*match, tank));
  match.tick(10);
  EXPECT_TRUE(stands_near(match.unit(tank), 600, 200)) << "its body came along";

  // The handle is read while the tank still has its body. With it the test can ask the world
  // itself: losing the binding isn't enough, the body has to be gone too.
  const u32 support = match->dynamics->bindings[tank].support_body;
  put(600, 90, 2);
  EXPECT_FALSE(modern_unit_bound(*match, tank)) << "in the air";
  EXPECT_FALSE(match->dynamics->world->contains_body(support));
  put(600, 20, 1);
  match.tick();
  EXPECT_TRUE(modern_unit_bound(*match, tank));
  set_carry_link(*match, tank, carrier, 0, 1);
  match.tick();
  EXPECT_FALSE(modern_unit_bound(*match, tank)) << "carried";
}

TEST_F(PhysicalUnits, NothingStartsInsideTheGround) {
  MatchFixture match(setup());
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  match.unit(tank).y = 12 << 16;  // the ground lies at 20
  // The height is changed before this call because the call itself has to lift the tank from 12 to
  // the ground; no tick follows that could do it.
  ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
  EXPECT_NEAR(match.unit(tank).y >> 16, 20, 1);
}

TEST_F(PhysicalUnits, OnlyOneGunKicks) {
  const struct {
    const char* gun;
    u32 flags;
    bool kicks;
  } cases[] = {{"EMG", 0, true}, {"CANNON", 0, false}, {"EMG", weapon_flag_beam_weapon, false}};
  for (const auto& c : cases) {
    MatchFixture match(setup());
    const u16 tank = match.add(0, test::type_tank, 200, 200), builder = match.add(0, test::type_builder, 300, 200);
    ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
    WeaponDef gun;
    std::strcpy(gun.name, c.gun);
    gun.flags = c.flags;
    const FixedVec3 shot{50 << 16, 0, 0}, place = at(200, 200);
    // The answer is true without a body, and also for guns that don't kick, so it doesn't tell
    // whether there was a kick. Only the velocity read after the tick does.
    EXPECT_TRUE(apply_modern_weapon_recoil(*match, builder, 0, gun, shot, place)) << "without a body";
    EXPECT_TRUE(apply_modern_weapon_recoil(*match, tank, 0, gun, shot, place));
    match.tick();
    // The shot goes towards positive x, so a kick drives the tank the other way and the first
    // component turns negative.
    EXPECT_EQ(modern_unit_observation(*match, tank)->root.linear_velocity[0] < 0, c.kicks) << c.gun << c.flags;
  }
}

// Hips on two legs; the feet are 20 below them.
std::shared_ptr<formats::objects3d::Model> walker_model() {
  auto model = std::make_shared<formats::objects3d::Model>();
  // Adds a box that stands on its own origin. The bits of `corner` choose the side: 1 for x, 2 for
  // the top, 4 for z. With width 5 and height 8, corner 6 is (-5, 8, 5).
  const auto add = [&](const char* name, u32 parent, FixedVector3 offset, i32 width, i32 height) {
    formats::objects3d::Object& object = model->objects.emplace_back();
    object.name = name;
    object.parent = parent;
    object.offset = {offset.x << 16, offset.y << 16, offset.z << 16};
    for (i32 corner = 0; corner < 8; ++corner) {
      object.vertices.push_back(
          {(corner & 1 ? width : -width) << 16, (corner & 2 ? height : 0) << 16, (corner & 4 ? width : -width) << 16});
    }
  };
  // The pelvis comes first because the feet name it by its index, 0. Its height of 20 and their
  // -20 cancel, so the soles lie at the height of the unit itself.
  add("pelvis", formats::objects3d::no_object, {0, 20, 0}, 5, 8);
  add("lfoot", 0, {-5, -20, 0}, 3, 3);
  add("rfoot", 0, {5, -20, 0}, 3, 3);
  model->objects[0].first_child = 1;
  model->objects[1].next_sibling = 2;
  return model;
}

TEST_F(PhysicalUnits, AWalkerIsCarriedOverARise) {
  test::MatchSetup hill = setup();
  hill.kinds[test::type_builder].definition.unit_name = "ARMROCK";
  hill.kinds[test::type_builder].model = walker_model();
  // The attributes lie row by row. Columns from 20 on are raised from 20 to 26, and the edge falls
  // between x 200 and 450, so the walker starts below and climbs 6 on its way.
  for (u32 row = 0; row < hill.map.height; ++row) {
    for (u32 column = 20; column < hill.map.width; ++column)
      hill.map.attributes[row * hill.map.width + column].height = 26;
  }
  MatchFixture match(hill);
  const u16 walker = match.add(0, test::type_builder, 200, 200);
  ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
  ASSERT_TRUE(modern_unit_bound(*match, walker));
  match.tick(60);
  EXPECT_NEAR(match.unit(walker).y >> 16, 20, 1);
  issue_ground_move(*match, walker, at(450, 200), false);
  EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(walker), 450, 200); }, 1800));
  // stands_near already passes up to 24 units from the goal, when the walker may still be moving,
  // so it gets time to settle before its height is measured.
  match.tick(60);
  EXPECT_NEAR(match.unit(walker).y >> 16, 26, 1);
}

TEST_F(PhysicalUnits, TanksAreKnownByWhatTheyDo) {
  using Kind = test::FixtureKind;
  // Each row changes one trait of the tank, or two for the unarmed builder, so a failure points to
  // one rule. "tank" and "TANKSH2" pass but "TAN" doesn't: case is ignored, and a part of the word
  // isn't enough. Lambdas that capture nothing convert to the plain function pointer.
  const struct {
    const char* what;
    void (*change)(Kind&);
    bool tank;
  } cases[] = {
      {"as it is", [](Kind&) {}, true},
      {"of the plainest class", [](Kind& k) { k.definition.movement_class_name = "tank"; }, true},
      {"of another class", [](Kind& k) { k.definition.movement_class_name = "TAN"; }, false},
      {"a building", [](Kind& k) { k.definition.bmcode = 0; }, false},
      {"without an order to move", [](Kind& k) { k.definition.ability_flags &= ~unit_ability_move; }, false},
      {"without speed", [](Kind& k) { k.definition.max_velocity = 0; }, false},
      {"unarmed", [](Kind& k) { k.definition.ability_flags &= ~unit_ability_attack; }, false},
      {"unarmed, but a builder",
       [](Kind& k) {
         k.definition.ability_flags &= ~unit_ability_attack;
         k.definition.unit_flags |= unit_flag_builder;
       },
       true},
      {"flying", [](Kind& k) { k.definition.unit_flags |= unit_flag_can_fly; }, false},
      {"hovering", [](Kind& k) { k.definition.unit_flags |= unit_flag_can_hover; }, false},
      {"floating", [](Kind& k) { k.definition.unit_flags |= unit_flag_floater; }, false},
      {"on legs", [](Kind& k) { k.model = walker_model(); }, false},
      {"without a script", [](Kind& k) { k.script.reset(); }, false},
  };
  for (const auto& c : cases) {
    test::MatchSetup changed = setup();
    c.change(changed.kinds[test::type_tank]);
    MatchFixture match(changed);
    ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
    EXPECT_EQ(match->dynamics->type_profiles[test::type_tank].vehicle, c.tank) << c.what;
  }
}

TEST_F(PhysicalUnits, WideTanksPullHarder) {
  // Each call builds its own match, since a match can be configured only once. ASSERT_TRUE returns
  // without a value, so it can't be used in a lambda that gives back a number.
  const auto force = [](i16 width, i16 depth) {
    test::MatchSetup wide = setup();
    wide.kinds[test::type_tank].definition.footprint_x = width;
    wide.kinds[test::type_tank].definition.footprint_z = depth;
    MatchFixture match(wide);
    EXPECT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
    return match->dynamics->type_profiles[test::type_tank].drive.drive_force;
  };
  // The force doesn't grow evenly with size: 1 by 2 equals 2 by 2, 2 by 3 has more than three
  // times as much, and 4 by 4 gets no more than 3 by 2.
  EXPECT_EQ(force(1, 2), force(2, 2));
  EXPECT_GT(force(2, 3), 3 * force(2, 2));
  EXPECT_EQ(force(4, 4), force(3, 2));
}

TEST_F(PhysicalUnits, GaitScriptsAreKnownInAnyCase) {
  test::MatchSetup walking = setup();
  test::FixtureKind& kind = walking.kinds[test::type_builder];
  kind.definition.unit_name = "ARMROCK";
  kind.model = walker_model();
  test::ScriptAssembler script;
  script.function("Walk").answer(0).function("WALK").answer(0).function("Wave").answer(0);
  kind.script = std::make_shared<formats::cob::CobProgram>(script.program);
  MatchFixture match(walking);
  const u16 walker = match.add(0, test::type_builder, 200, 200);
  ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
  script_vm::Vm& vm = match->instance(walker)->script->vm;
  for (u32 function = 0; function < 3; ++function) {
    // The gait mark is kept for each context, not each function. No tick runs before it is read,
    // so starting the function has to set it.
    const u64 context = vm.start(function, {}).context;
    EXPECT_EQ(vm.clock_state().context_gait.at(context), function < 2) << function;
  }
}

TEST_F(PhysicalUnits, ARestoredPitchCountsAsAMove) {
  MatchFixture match(setup());
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
  match.tick(30);
  const std::vector<u8> state = modern_dynamics_state(*match);
  for (const i16 tilt : {0, 500}) {
    match.unit(tank).pitch += tilt;
    // Cleared by hand, because the ticks or the round before may have left it set, and then it
    // would say nothing about this restore.
    match.unit(tank).state_flags &= ~unit_state::moved;
    ASSERT_TRUE(restore_modern_dynamics(*match, state)) << match->fault.text;
    EXPECT_EQ((match.unit(tank).state_flags & unit_state::moved) != 0, tilt != 0);
  }
}

TEST_F(PhysicalUnits, TwoMatchesAndARestoredOneStayTheSame) {
  std::vector<std::vector<u8>> states;
  // Both runs get the same units, orders and 120 ticks, but the second also restores its own state
  // halfway. Equal bytes at the end show that a match repeats exactly and that a restore disturbs
  // nothing the state holds.
  for (u32 run = 0; run < 2; ++run) {
    MatchFixture match(setup());
    const u16 tank = match.add(0, test::type_tank, 200, 200);
    match.add(1, test::type_tank, 600, 600);
    ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
    issue_ground_move(*match, tank, at(500, 300), false);
    match.tick(60);
    const std::vector<u8> state = modern_dynamics_state(*match);
    if (run == 1) {
      ASSERT_TRUE(restore_modern_dynamics(*match, state)) << match->fault.text;
      EXPECT_EQ(modern_dynamics_state(*match), state);
      std::vector<u8> longer = state;
      // This refused attempt is part of the comparison too: had it changed the physical state, the
      // next 60 ticks could end in other bytes than the first run.
      longer.push_back(0);
      EXPECT_FALSE(restore_modern_dynamics(*match, longer));
      EXPECT_STREQ(match->fault.text, "physical state envelope length or unit count refused");
      match->fault.clear();
    }
    match.tick(60);
    states.push_back(modern_dynamics_state(*match));
  }
  EXPECT_EQ(states[0], states[1]);
}

TEST_F(PhysicalUnits, DamagedStatesAreRefusedAndChangeNothing) {
  MatchFixture match(setup());
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  ASSERT_TRUE(configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported)) << match->fault.text;
  issue_ground_move(*match, tank, at(500, 300), false);
  match.tick(30);
  const std::vector<u8> good = modern_dynamics_state(*match);
  // The parts vary in length, so each offset below is worked out from the one before. If word(20)
  // were 1000, the unit would begin at 1024, and a drive of 40 bytes would put its joints at 1096.
  const auto word = [&good](std::size_t place) { return base::load<u32>(good.data() + place); };
  const std::size_t unit = 24 + word(20);                     // after the bodies of the world
  const std::size_t joints = unit + 32 + word(unit + 28);     // after its drive
  const std::size_t pieces = joints + 4 + word(joints);       // how many, then 60 bytes of each
  const std::size_t script = pieces + 4 + 60 * word(pieces);  // whether it has one, then its clocks
  const char* const envelope = "physical state envelope identity refused";
  const char* const binding = "physical state live binding topology refused";
  const char* const bookkeeping = "physical state source binding or motor bookkeeping refused";
  const char* const support = "supported articulation reference topology refused";
  // Past two words and 12 bytes for each script context. The number of contexts comes from the
  // live match, which hasn't ticked since the state was taken.
  const std::size_t axes = script + 8 + 12 * match->instance(tank)->script->vm.clock_state().context_gait.size();
  const char* const clock = "physical state script clock range refused";
  const char* const gait = "physical state gait motion range refused";
  // Each row overwrites one 32-bit word. Values made from the saved word, by adding 1 or flipping
  // bits, differ from it whatever it holds. The text names the check that catches the damage, so
  // reordering the checks can change what is expected here.
  const struct {
    std::size_t place;
    u32 value;
    const char* error;
  } cases[] = {
      {0, 0, envelope},
      {4, 3, envelope},  // as units that balance are kept
      {8, word(8) + 1, envelope},
      {12, word(12) + 1, envelope},
      {16, 0, "physical state envelope length or unit count refused"},
      {16, 2, binding},
      {16, 1000, binding},
      {unit, 0, binding},
      {unit, tank + 1u, binding},
      {unit, 60000, binding},
      {unit + 4, test::type_builder, binding},
      {unit + 8, word(unit + 8) + 1, support},
      {unit + 12, 91, binding},  // ticks in which a walker is helped to start
      {unit + 16, 0, binding},   // who stands needs no help
      {unit + 16, 2, binding},
      {unit + 20, word(unit + 20) - 1, support},
      {unit + 24, word(unit + 24) + 1, support},
      {pieces, 1, "physical state source piece count refused"},
      {unit + 32, word(unit + 32) ^ 0x7FFFFFFFu, bookkeeping},  // its drive
      {pieces + 12, 2, bookkeeping},                            // a parent that no piece is
      {joints + 4, word(joints + 4) ^ 0x7FFFFFFFu, binding},    // the form of its joints
      {joints + 8, word(joints + 8) + 1, bookkeeping},          // whose joints they are
      {script, 0, "physical state script clock identity refused"},
      {script + 4, 2, clock},
      {script + 8, 1, clock},  // released without having walked
      {script + 12, 65536, clock},
      {axes, 2, gait},
      {axes + 4, 2, gait},
      {axes + 8, 1, gait},  // released without having walked
      {axes + 12, 1, gait},
      {axes + 16, 65536, gait},
      {axes + 20, 65536, gait},
  };
  for (const auto& c : cases) {
    std::vector<u8> damaged = good;
    std::memcpy(damaged.data() + c.place, &c.value, sizeof c.value);
    EXPECT_FALSE(restore_modern_dynamics(*match, damaged)) << c.place << ", " << c.value;
    EXPECT_STREQ(match->fault.text, c.error) << c.place << ", " << c.value;
    // Checks must finish before anything is written. The match doesn't tick in this loop, so its
    // state has to equal the good one after every case.
    EXPECT_EQ(modern_dynamics_state(*match), good) << c.place << ", " << c.value;
    match->fault.clear();
  }
  std::vector<u8> odd = good;
  // The table refuses 65536 at this very place. 65535 is the greatest fraction below a whole and
  // has to be accepted, so the limit is exact.
  constexpr u32 greatest_fraction = 65535;
  std::memcpy(odd.data() + axes + 20, &greatest_fraction, sizeof greatest_fraction);
  EXPECT_TRUE(restore_modern_dynamics(*match, odd)) << match->fault.text;
}

TEST_F(PhysicalUnits, AMatchThatRefusesThemGoesOnWithout) {
  const char* const mass_error = "ground machinery mass refinement is outside the authored family";
  // The bounds themselves are allowed: 2000 and 150000 pass, while one less or one more is
  // refused.
  for (const auto& [mass, error] : {std::pair{1999, mass_error}, {2000, ""}, {150000, ""}, {150001, mass_error}}) {
    MatchFixture match(setup());
    std::vector<unit_spawn::LoadedType> types(match->inputs.loaded_types.begin(), match->inputs.loaded_types.end());
    types[test::type_tank].authored_mass = mass;
    match->inputs.loaded_types = types;
    const u16 tank = match.add(0, test::type_tank, 200, 200);
    configure_modern_dynamics(*match, heavy_world(), ModernDynamicsMode::supported);
    EXPECT_STREQ(match->fault.text, error) << mass;
    match->fault.clear();
    match.tick(2);
    const auto seen = modern_unit_observation(*match, tank);
    // A missing observation counts as mass 0, which is what a refused match has to show after
    // ticking on. An accepted one reports exactly the mass it was given.
    EXPECT_EQ(seen ? seen->mass : 0, *error ? 0 : mass);
  }
}

TEST_F(PhysicalUnits, OrdinaryMatchesHaveNone) {
  MatchFixture match;
  rigid_dynamics::WorldConfig other = heavy_world();
  other.scale = 5;
  EXPECT_FALSE(configure_modern_dynamics(*match, other, ModernDynamicsMode::supported));
  EXPECT_STREQ(match->fault.text, "physical unit mode requires its authored scale and valid terrain");
  match->fault.clear();
  // The refused call has left the match without physics, so its state is empty, and even these
  // empty bytes can't be restored. A caller has to skip the restore for such a match.
  EXPECT_TRUE(modern_dynamics_state(*match).empty());
  EXPECT_FALSE(restore_modern_dynamics(*match, {}));
  EXPECT_STREQ(match->fault.text, "physical state requires matching enabled mode and bounded envelope");
  match->fault.clear();
}

}  // namespace
}  // namespace zq::sim::match_runtime
