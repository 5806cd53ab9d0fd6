// Rigid bodies: the numbers around them, falling, joints, and worlds that come back from bytes.
#include <gtest/gtest.h>

#include <random>

#include "sim/models/physics/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {
namespace {

// The value 1 in 16.16 fixed point, used for metres, radians, axes and the parts of rotations
// alike.
constexpr i64 one = 65536;

TEST(RigidNumbers, WorldUnitsBecomeMetresAndBack) {
  // 1048576 is 16 world units, which at 16 units to the metre makes one metre. A scale of 0 gives
  // 0 instead of a division by zero, and 2^40 metres, far too large for 32 bits, stops at the
  // greatest value.
  EXPECT_EQ(world_to_metres(1048576, 16), one);
  EXPECT_EQ(world_to_metres(1048576, 0), 0);
  EXPECT_EQ(metres_to_world(i64{1} << 40, 16), 0x7FFFFFFF);
  EXPECT_EQ(world_velocity_to_si(65536, 30), one);
  EXPECT_EQ(si_velocity_to_world(one, 30), 65536);
  // A whole turn is 65536 angle words, so 16384 is a quarter, or 1.5708 radians. Both ways round
  // down, which is why the way back ends one short, at 16383.
  EXPECT_EQ(angle_word_to_radians(16384), 102943);
  EXPECT_EQ(radians_to_angle_word(102943), 16383);
}

TEST(RigidNumbers, RotationsTurnAndSlew) {
  EXPECT_EQ(model_rotation(0, 0, 0), identity_rotation);
  EXPECT_EQ(model_angles(identity_rotation), (std::array<i16, 3>{}));
  EXPECT_EQ(multiply({0, 0, 0, 64877}, identity_rotation), identity_rotation);  // too short to be a rotation

  // Rotations are stored as x, y, z, w. 46341 is 0.7071, the sine and cosine of 45 degrees, half
  // the angle of a quarter turn.
  const Quaternion quarter{0, 46341, 0, 46341}, half{0, one, 0, 0};  // about y
  // The last argument is the greatest angle to turn, in radians. 411775 is a whole turn, more than
  // the half turn needed, so the result is the target itself and doesn't overshoot.
  EXPECT_EQ(orientation_slew(identity_rotation, half, 411775), half);
  const Vector turned = rotate_vector(quarter, {one, 0, 0});
  EXPECT_NEAR(turned[0], 0, 2);
  EXPECT_NEAR(turned[2], -one, 2);
  const Quaternion whole = multiply(quarter, conjugate(quarter));
  EXPECT_NEAR(whole[3], one, 2);
  // 51472 is an eighth of a turn, so the slew stops there: 25080 and 60547 are the sine and cosine
  // of 22.5 degrees.
  const Quaternion part = orientation_slew(identity_rotation, quarter, 51472);  // half of the way
  EXPECT_NEAR(part[1], 25080, 2);
  EXPECT_NEAR(part[3], 60547, 2);
}

class RigidBodies : public testing::Test {
 protected:
  static WorldConfig config() {
    WorldConfig config;
    config.gravity = {0, -642908, 0};  // 9.81
    config.max_bodies = 32;
    config.max_body_pairs = 256;
    config.max_contact_constraints = 256;
    config.collision_steps = 2;
    config.velocity_steps = 10;
    config.position_steps = 2;
    return config;
  }

  static BodyState at(i64 x, i64 y, i64 z) {
    BodyState state;
    state.position = {x * one, y * one, z * one};
    return state;
  }
  static BodyProfile ball() {
    BodyProfile profile;
    profile.shape = 1;
    return profile;
  }
  // Sixteen metres square, at height 0.
  static u32 add_ground(World& world) {
    Heightfield field;
    field.size = 16;
    field.origin = {-8 * one, 0, -8 * one};
    field.heights.assign(256, 0);
    return world.add_heightfield(field);
  }
  static void step(World& world, u32 ticks) {
    // A failed ASSERT_TRUE leaves only this helper, not the test that called it, so the test's
    // later checks still run.
    for (u32 i = 0; i < ticks; ++i) ASSERT_TRUE(world.step_tick()) << world.last_error();
  }

  // Two bodies hanging together from the world by joints of `kind`, driven by their motors.
  static JointProfile joint(u8 kind, u32 body_a, u32 body_b) {
    JointProfile profile;
    profile.kind = kind;
    profile.body_a = body_a;
    profile.body_b = body_b;
    // The anchors meet from the start. The world's lies at height 6, one above the upper ball at
    // 5; the one below that ball lies at 4, which is one above the lower ball at 3.
    profile.point_a = body_a == no_handle ? Vector{0, 6 * one, 0} : Vector{0, -one, 0};
    profile.point_b = {0, one, 0};
    // Axes 3 to 5 are the rotations, each limited to one radian either way. Equal limits around
    // zero and equal motors suit all three kinds: a hinge needs a range that takes in zero, and a
    // swing-twist needs symmetric limits and shared swing motors.
    for (u32 i = 3; i < 6; ++i) {
      JointAxis& axis = profile.axes[i];
      axis.mode = 2;
      axis.lower = -one;
      axis.upper = one;
      axis.motor_stiffness = 400;
      axis.motor_damping = 20;
      axis.motor_mode = MotorMode::position;
    }
    return profile;
  }
  static u32 add_pendulum(World& world, u8 kind) {
    const u32 upper = world.add_body(ball(), at(0, 5, 0), Motion::dynamic);
    const u32 lower = world.add_body(ball(), at(0, 3, 0), Motion::dynamic);
    EXPECT_NE(world.add_joint(joint(kind, no_handle, upper)), no_handle) << world.last_error();
    const u32 last = world.add_joint(joint(kind, upper, lower));
    EXPECT_NE(last, no_handle) << world.last_error();
    JointTarget target;
    target.rotation = {25080, 0, 0, 60547};  // an eighth of a turn about x
    EXPECT_TRUE(world.set_joint_target(last, target)) << world.last_error();
    return lower;
  }
};

TEST_F(RigidBodies, ABallFallsOnTheGroundAndRestsThere) {
  World world(config());
  const u32 ground = add_ground(world);
  BodyProfile ghost = ball();
  ghost.collides = false;
  const u32 body = world.add_body(ball(), at(0, 2, 0), Motion::dynamic);
  const u32 through = world.add_body(ghost, at(3, 2, 0), Motion::dynamic);
  ASSERT_NE(body, no_handle) << world.last_error();

  step(world, 3);
  EXPECT_LT(world.body_state(body).linear_velocity[1], -one / 2);
  EXPECT_FALSE(world.had_contact(body));
  step(world, 37);  // a body that has come to rest reports no contacts once it sleeps
  EXPECT_NEAR(world.body_state(body).position[1], one / 2, one / 20);
  EXPECT_TRUE(world.had_contact(body) && world.had_ground_contact(body));
  EXPECT_FALSE(world.had_ground_contact(ground));
  EXPECT_LT(world.body_state(through).position[1], -5 * one);

  // Resetting drops the old contacts at once, without a step, and takes the position exactly. The
  // world's tick count goes on from 40.
  ASSERT_TRUE(world.reset_body(body, at(0, 4, 0)));
  EXPECT_FALSE(world.had_contact(body));
  EXPECT_EQ(world.body_state(body).position, (Vector{0, 4 * one, 0}));
  EXPECT_EQ(world.tick(), 40u);
}

TEST_F(RigidBodies, OnlyOneGroupKeepsBodiesApart) {
  // Both balls start at the same point, so they overlap unless their groups forbid it. Only 5 with
  // 5 passes through; 5 meets both 6 and 0.
  for (const auto& [other, meets] : {std::pair{5u, false}, {6u, true}, {0u, true}}) {
    World world(config());
    BodyProfile a = ball(), b = ball();
    a.group = 5;
    b.group = other;
    const u32 first = world.add_body(a, at(0, 0, 0), Motion::dynamic);
    world.add_body(b, at(0, 0, 0), Motion::dynamic);
    step(world, 1);
    EXPECT_EQ(world.had_contact(first), meets) << other;
  }
}

TEST_F(RigidBodies, RefusesWhatIsOutOfRangeAndChangesNothing) {
  World world(config());
  const u32 still = world.add_body(ball(), at(0, 0, 0), Motion::fixed);
  const u32 led = world.add_body(ball(), at(3, 3, 3), Motion::kinematic);
  const u64 before = world.configuration_fingerprint();
  const auto error = [&](bool worked) { return worked ? "it worked" : world.last_error(); };

  BodyProfile small = ball();
  small.size[2] = 327;
  EXPECT_EQ(error(world.add_body(small, {}, Motion::dynamic) != no_handle), "Invalid rigid-body profile or state");
  BodyState bent;
  bent.rotation = {0, 0, 0, 65207};
  EXPECT_EQ(error(world.add_body(ball(), bent, Motion::dynamic) != no_handle), "Invalid rigid-body profile or state");
  Heightfield field;
  // The 36 heights match a size of 6, so it is the size itself that is refused and not the number
  // of heights.
  field.size = 6;
  field.heights.assign(36, 0);
  EXPECT_EQ(error(world.add_heightfield(field) != no_handle), "Invalid rigid-body heightfield");
  EXPECT_EQ(error(world.apply_force(still, {one, 0, 0})), "Invalid rigid-body force");
  EXPECT_EQ(error(world.remove_body(7)), "Unknown rigid-body handle");

  // 222822 is about 3.4 metres in a single tick, too far, while the 3 metres further down are
  // accepted. The turn is tried without changing the position, so that only the angle can be
  // refused.
  EXPECT_EQ(error(world.move_kinematic(led, {3 * one + 222822, 3 * one, 3 * one}, identity_rotation)),
            "Kinematic reference motion exceeds its speed bound");
  const Quaternion far{0, 22473, 0, 61563};  // 0.7 about y
  EXPECT_EQ(error(world.move_kinematic(led, {3 * one, 3 * one, 3 * one}, far)),
            "Kinematic reference motion exceeds its angular speed bound");
  EXPECT_EQ(world.configuration_fingerprint(), before);

  ASSERT_TRUE(world.move_kinematic(led, {6 * one, 3 * one, 3 * one}, identity_rotation)) << world.last_error();
  step(world, 1);
  EXPECT_NEAR(world.body_state(led).position[0], 6 * one, 64);
  // Reading an unknown handle throws, while the calls that change the world return a failure and
  // set last_error.
  EXPECT_THROW(world.body_state(7), std::out_of_range);
  EXPECT_THROW(World(WorldConfig{}), std::invalid_argument);
}

TEST_F(RigidBodies, RefusesJointsThatNoSolverCanHold) {
  World world(config());
  const u32 a = world.add_body(ball(), at(0, 5, 0), Motion::dynamic);
  const u32 b = world.add_body(ball(), at(0, 3, 0), Motion::dynamic);
  // Starts from a joint that is valid for its kind and changes it. A joint that could be made is
  // removed again, so each try meets the same two bodies.
  const auto outcome = [&](u8 kind, auto change) {
    JointProfile profile = joint(kind, a, b);
    change(profile);
    const u32 made = world.add_joint(profile);
    if (made == no_handle) return world.last_error();
    EXPECT_TRUE(world.remove_joint(made));
    return std::string("made");
  };
  const std::string frame = "Invalid rigid-body joint frame", axis = "Invalid rigid-body joint axis";
  EXPECT_EQ(outcome(0, [](JointProfile&) {}), "made");
  EXPECT_EQ(outcome(0, [&](JointProfile& p) { p.body_a = b; }), frame);
  // Two parts of 0.7 give a squared length of 0.98, too far from 1. The next case leans by only 33
  // of 65536, and that is accepted.
  EXPECT_EQ(outcome(0, [](JointProfile& p) { p.axis_y_a = {45875, 45875, 0}; }), frame);
  EXPECT_EQ(outcome(0, [](JointProfile& p) { p.axis_y_a = {33, one, 0}; }), "made");
  // Just past minus pi, which is -205887.4 in these units.
  EXPECT_EQ(outcome(0, [](JointProfile& p) { p.axes[3].lower = -205888; }), axis);
  EXPECT_EQ(outcome(0, [](JointProfile& p) { p.axes[3].motor_stiffness = p.axes[3].motor_damping = 0; }), axis);
  EXPECT_EQ(outcome(1, [](JointProfile& p) { p.axes[3].upper = 0; }), "made");
  EXPECT_EQ(outcome(1, [](JointProfile& p) { p.axes[3].lower = 6554; }),
            "Hinge rotation must be free or limited across zero");
  EXPECT_EQ(outcome(2, [](JointProfile& p) { p.axes[1].mode = 1; }),
            "Hinge and swing-twist translation axes are fixed");
  EXPECT_EQ(outcome(2, [](JointProfile& p) { p.axes[4].upper = one / 2; }),
            "Swing-twist requires symmetric limits and shared swing motor settings");

  const u32 hinge = world.add_joint(joint(1, a, b));
  EXPECT_FALSE(world.set_joint_motor(hinge, 4, MotorMode::velocity));
  EXPECT_EQ(world.last_error(), "Unsupported motor axis for joint kind");
  EXPECT_TRUE(world.remove_body(a));  // takes the joint along
  EXPECT_FALSE(world.contains_joint(hinge));
  EXPECT_FALSE(world.remove_joint(hinge));
}

TEST_F(RigidBodies, MotorsTurnWhatHangsFromEveryKindOfJoint) {
  for (const u8 kind : {0, 1, 2}) {
    World world(config());
    const u32 lower = add_pendulum(world, kind);
    step(world, 60);
    // The motor turns the lower ball about x, so it swings out along z and stays near 0 in x. If
    // the upper ball kept still, an eighth of a turn on an arm of one metre would carry it about
    // 0.7 metres.
    const Vector place = world.body_state(lower).position;
    EXPECT_GT(std::abs(place[2]), one / 4) << int{kind};
    EXPECT_NEAR(place[0], 0, one / 20) << int{kind};
    EXPECT_GT(place[1], 2 * one) << int{kind};
  }
}

TEST_F(RigidBodies, AWorldFromBytesGoesOnBitForBit) {
  for (const u8 kind : {0, 1, 2}) {
    World world(config());
    add_ground(world);
    add_pendulum(world, kind);
    // Removing this body leaves a gap among the handles, which the saved state has to carry as
    // well.
    const u32 gone = world.add_body(ball(), at(5, 5, 5), Motion::dynamic);
    world.add_body({}, at(3, 1, 3), Motion::dynamic);
    ASSERT_TRUE(world.remove_body(gone));
    step(world, 40);
    const std::vector<u8> saved = world.save_state();
    std::string error;
    World again = World::from_state(saved, error);
    ASSERT_EQ(error, "");
    EXPECT_EQ(again.save_state(), saved);
    EXPECT_EQ(again.configuration_fingerprint(), world.configuration_fingerprint());

    step(world, 50);
    step(again, 50);
    EXPECT_EQ(world.save_state(), again.save_state()) << int{kind};
    // The world has already run 50 ticks past the saved state, so this restores over a world in
    // use. The same 50 ticks then have to match the copy built from bytes.
    ASSERT_TRUE(world.restore_state(saved)) << world.last_error();
    step(world, 50);
    EXPECT_EQ(world.save_state(), again.save_state()) << int{kind};
  }
}

TEST_F(RigidBodies, DamagedBytesAreRefusedAndLeaveTheWorldAsItWas) {
  World world(config());
  add_ground(world);
  add_pendulum(world, 0);
  world.add_body({}, at(3, 1, 3), Motion::dynamic);
  step(world, 30);
  const std::vector<u8> saved = world.save_state();

  // Writes a fresh checksum, so that damage gets past it and reaches the checks behind. It is
  // 64-bit FNV-1a over all but the last eight bytes, which hold the result, lowest byte first.
  const auto sealed = [](std::vector<u8> bytes) {
    u64 hash = 0xcbf29ce484222325;
    for (std::size_t i = 0; i + 8 < bytes.size(); ++i) hash = (hash ^ bytes[i]) * 0x100000001b3;
    for (u32 i = 0; i < 8; ++i) bytes[bytes.size() - 8 + i] = static_cast<u8>(hash >> (8 * i));
    return bytes;
  };
  const auto refusal = [&](std::vector<u8> bytes) {
    return world.restore_state(bytes) ? "accepted" : world.last_error();
  };
  std::vector<u8> bytes = saved;
  // The same damaged byte is tried twice: unsealed it fails the checksum, and sealed it fails the
  // comparison of configurations.
  bytes[100] ^= 1;
  EXPECT_EQ(refusal(bytes), "Rigid-body snapshot checksum mismatch");
  EXPECT_EQ(refusal(sealed(bytes)), "Rigid-body snapshot configuration mismatch");
  bytes = saved;
  bytes[7] = 2;
  EXPECT_EQ(refusal(sealed(bytes)), "Invalid rigid-body snapshot envelope");
  EXPECT_EQ(refusal({}), "Invalid rigid-body snapshot envelope");
  bytes = saved;
  bytes.resize(bytes.size() - 16);
  EXPECT_EQ(refusal(sealed(bytes)), "Invalid rigid-body snapshot length");

  // Any byte may be wrong in a file that someone made: refused or not, the world stays usable.
  std::mt19937 random(7);
  u32 refused = 0;
  for (u32 i = 0; i < 300; ++i) {
    bytes = saved;
    // The place runs from byte 8 to the ninth from the end, which spares the first eight bytes and
    // the checksum. The new byte may happen to equal the old one, so some rounds can be accepted.
    bytes[8 + random() % (bytes.size() - 16)] = static_cast<u8>(random());
    bytes = sealed(bytes);
    std::string error;
    World::from_state(bytes, error);
    // Damage that was accepted may have changed the world, so the good state is put back. After a
    // refusal nothing is, because the comparison below has to show that the world was left alone.
    if (world.restore_state(bytes)) {
      ASSERT_TRUE(world.restore_state(saved)) << world.last_error();
    } else {
      ++refused;
    }
    ASSERT_EQ(world.save_state(), saved) << i;
  }
  EXPECT_GT(refused, 0u);
}

TEST_F(RigidBodies, ContactsAndPairsWithoutRoomAreReportedAndDontCount) {
  // A ball's box reaches further than the ball: neighbours across a corner are a pair, but don't touch.
  const struct {
    const char* name;
    // The gap applies to x and y alike, and the balls are one metre across. At 0.8 the centres are
    // 1.13 metres apart: the boxes overlap but the balls don't touch. At 0.6 they are 0.85 apart
    // and do. Thirty balls make 29 neighbouring pairs, with room for only 2.
    i64 gap;
    i32 balls;
    bool fits;
  } cases[] = {{"one pair", one * 8 / 10, 2, true},
               {"pairs that don't touch", one * 8 / 10, 30, false},
               {"touching balls", one * 6 / 10, 30, false}};
  for (const auto& c : cases) {
    WorldConfig small = config();
    small.max_contact_constraints = small.max_body_pairs = 2;
    World world(small);
    for (i32 i = 0; i < c.balls; ++i) {
      BodyState state;
      state.position = {i * c.gap, i * c.gap, 0};
      world.add_body(ball(), state, Motion::dynamic);
    }
    EXPECT_EQ(world.step_tick(), c.fits) << c.name;
    EXPECT_EQ(world.last_error(), c.fits ? "" : "Rigid-body contact or body-pair capacity exhausted") << c.name;
    EXPECT_EQ(world.tick(), c.fits ? 1u : 0u) << c.name;
  }
}

}  // namespace
}  // namespace zq::sim::rigid_dynamics
