// Articulation: models whose pieces are bodies, and units that drive such a body.
#include <gtest/gtest.h>

#include <functional>

#include "sim/match-runtime/dynamics/drive-controller.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::model_runtime {
namespace {

using namespace rigid_dynamics;
using formats::objects3d::Model;
using formats::objects3d::no_object;

// One in 16.16 fixed point. Physics values count metres in it and unit positions count world
// units.
constexpr i64 one = 65536;
// World units to the metre: a half width of 8 world units is 2 metres in a body.
constexpr WorldScale scale = 4;
constexpr u32 turn_opcode = 0x10002000;

// A box of whole world units around its own origin; no size: a point for effects.
struct Part {
  const char* name;
  // Index of an earlier part in the same list, or no_object for the root. A later part cannot be
  // named, because model_of looks the parent up as soon as it adds the child.
  u32 parent;
  // The offset is from the parent's origin. The other is half the extent on each axis, so {8, 4,
  // 12} is a box of 16 by 8 by 24.
  std::array<i32, 3> offset, half;
};

std::shared_ptr<Model> model_of(std::initializer_list<Part> parts) {
  auto model = std::make_shared<Model>();
  for (const Part& part : parts) {
    const auto index = static_cast<u32>(model->objects.size());
    auto& object = model->objects.emplace_back();
    object.name = part.name;
    object.parent = part.parent;
    object.offset = {part.offset[0] * 65536, part.offset[1] * 65536, part.offset[2] * 65536};
    // A part with no half width in x gets no vertices at all, which is what makes it a point.
    for (i32 corner = 0; part.half[0] > 0 && corner < 8; ++corner) {
      // Each bit of corner picks the side on one axis: corner 5, binary 101, is +x, -y, +z.
      const auto side = [&](i32 axis) { return (corner >> axis & 1 ? 65536 : -65536) * part.half[axis]; };
      object.vertices.push_back({side(0), side(1), side(2)});
    }
    if (part.parent == no_object) continue;
    // Follows the chain of children to its empty end and hangs the new part there, so siblings
    // keep the order of the list. The pointer reaches into the vector and is good only until the
    // next object is added.
    u32* link = &model->objects[part.parent].first_child;
    while (*link != no_object) link = &model->objects[*link].next_sibling;
    *link = index;
  }
  return model;
}

// The tests address pieces by their place here: 0 base, 1 turret, 2 barrel, 3 wheels, 4 flare.
std::shared_ptr<Model> tank() {
  return model_of({{"base", no_object, {0, 8, 0}, {8, 4, 12}},
                   {"turret", 0, {0, 8, 0}, {6, 3, 6}},
                   {"barrel", 1, {0, 0, 10}, {1, 1, 8}},
                   {"wheels", 0, {0, -4, 0}, {9, 3, 12}},
                   {"flare", 2, {0, 0, 8}, {0, 0, 0}}});
}

// Pieces 3 and 5 are the feet, each hung from a thigh. The offsets put the soles 24 - 2 - 16 - 2 =
// 4 world units above the model's origin.
std::shared_ptr<Model> walker() {
  return model_of({{"pelvis", no_object, {0, 24, 0}, {6, 3, 4}},
                   {"torso", 0, {0, 8, 0}, {8, 5, 5}},
                   {"lthigh", 0, {-8, -2, 0}, {2, 6, 2}},
                   {"lfoot", 2, {0, -16, 0}, {4, 2, 8}},
                   {"rthigh", 0, {8, -2, 0}, {2, 6, 2}},
                   {"rfoot", 4, {0, -16, 0}, {4, 2, 8}}});
}

// Adds up the root and every piece, whether it is a body or not, so mass that is lost or counted
// twice when pieces are left out shows in the total.
i64 whole_mass(const ArticulationProfile& profile) {
  i64 mass = profile.root.mass;
  for (const auto& piece : profile.pieces) mass += piece.body.mass;
  return mass;
}

TEST(ArticulationProfiles, SharesTheMassAmongThePiecesThatAreBodies) {
  const auto model = tank();
  const ArticulationProfile profile = derive_articulation_profile(*model, 10000, scale, 1, 1);
  // The root body keeps a quarter of the mass and the pieces share the rest.
  EXPECT_EQ(profile.root.mass, 2500);
  EXPECT_EQ(whole_mass(profile), 10000);
  // Body sizes are half extents in metres: {8, 4, 12} world units divided by the scale of 4.
  EXPECT_EQ(profile.pieces[0].body.size, (Vector{2 * one, one, 3 * one}));
  EXPECT_FALSE(profile.pieces[4].physical);
  EXPECT_EQ(profile.pieces[4].role, 3);
  EXPECT_GT(profile.pieces[0].body.mass, profile.pieces[2].body.mass);

  // Wheels of a vehicle are neither a body nor driven by the script, yet the total must still be
  // the mass asked for.
  const ArticulationProfile vehicle = derive_vehicle_articulation_profile(*model, 10000, scale, 1, 10000);
  EXPECT_EQ(whole_mass(vehicle), 10000);
  EXPECT_FALSE(vehicle.pieces[3].physical || vehicle.pieces[3].source_driven);
  // A model without pieces still gets a root body, and a mass of 2 is raised to 4. Likewise a tiny
  // vehicle given 100 comes out at 2000.
  EXPECT_EQ(derive_articulation_profile(Model{}, 2, scale, 1, 1).root.mass, 4);
  EXPECT_EQ(ground_vehicle_mass(*model_of({{"base", no_object, {}, {1, 1, 1}}}), 100, scale), 2000);
}

TEST(ArticulationProfiles, FeetAreTheEndsOfLegs) {
  const auto model = walker();
  EXPECT_TRUE(has_source_walking_structure(*model));
  EXPECT_FALSE(has_source_walking_structure(*tank()));
  const ArticulationProfile profile = derive_articulation_profile(*model, 100000, scale, 1, 1);
  // One digit for each piece in model order: pelvis 0, torso and thighs 1, feet 2.
  std::string roles;
  for (const auto& piece : profile.pieces) roles += static_cast<char>('0' + piece.role);
  EXPECT_EQ(roles, "011212");
  // In this profile the legs follow the script without bodies of their own, while the torso stays
  // a body. What the legs weighed must turn up elsewhere.
  const ArticulationProfile folded = derive_supported_articulation_profile(*model, 12000, scale, 1, 12000);
  EXPECT_EQ(whole_mass(folded), 12000);
  EXPECT_TRUE(folded.pieces[3].source_driven && !folded.pieces[3].physical && folded.pieces[1].physical);
}

// Gives each test a fresh physics world above flat ground. The usual order is to add a root body,
// bind the model's pieces to it, and then for each tick prepare, step and publish.
class Articulation : public testing::Test {
 protected:
  void SetUp() override {
    WorldConfig config;
    config.scale = scale;
    config.gravity = {0, -642908, 0};
    config.max_bodies = 64;
    config.max_body_pairs = config.max_contact_constraints = 1024;
    config.collision_steps = config.position_steps = 12;
    config.velocity_steps = 64;
    world.emplace(config);
    Heightfield field;
    // There are 32 samples a side, so heights needs 32 * 32 = 1024 entries. At 4 metres apart they
    // reach from -64 to 60 metres.
    field.size = 32;
    field.origin = {-64 * one, 0, -64 * one};
    field.spacing = 4 * one;
    field.heights.assign(1024, 0);
    ASSERT_NE(world->add_heightfield(field), no_handle);
  }

  // The caller adds the root itself; binding adds bodies for the pieces only. The state is
  // otherwise the default one, at rest and not turned.
  u32 add_root(const ArticulationProfile& profile, i64 height, Motion motion) {
    BodyState state;
    state.position = {0, height, 0};
    return world->add_body(profile.root, state, motion);
  }

  std::optional<World> world;
};

TEST_F(Articulation, ATurretTurnsOnItsMotorAndTellsWhenItIsThere) {
  Instance instance = make_instance(tank(), 1, {});
  const ArticulationProfile profile = derive_vehicle_articulation_profile(*instance.model, 10000, scale, 1, 10000);
  // A kinematic root stays where it is put, 8 metres up, so the motor alone moves the turret and
  // the ground plays no part.
  const u32 root = add_root(profile, 8 * one, Motion::kinematic);
  ASSERT_TRUE(instance.bind_articulation(*world, root, profile)) << world->last_error();
  // An instance that is already bound refuses a second binding.
  EXPECT_FALSE(instance.bind_articulation(*world, root, profile));

  ASSERT_TRUE(instance.physical_motion(1, 1, turn_opcode, 16384, 8192, 0, 30, false));  // two ticks to the quarter
  EXPECT_FALSE(instance.physical_motion_complete(1, 1, true));
  u32 ticks = 0;
  // Prepare hands the motor targets to the world, the step moves the bodies, and publish copies
  // their poses back into the pieces. Completion is judged on the published pose, so it must be
  // asked after publish.
  for (; ticks < 200 && !instance.physical_motion_complete(1, 1, true); ++ticks) {
    ASSERT_TRUE(instance.prepare_articulation()) << world->last_error();
    ASSERT_TRUE(world->step_tick()) << world->last_error();
    ASSERT_TRUE(instance.publish_articulation());
  }
  // The script's rate would allow two ticks, but a body with mass has to speed up and settle, so
  // only a loose range is asked for.
  EXPECT_GT(ticks, 1u);
  EXPECT_LT(ticks, 200u);
  // The tolerance of 64 is about a third of a degree, as a full turn is 65536.
  EXPECT_NEAR(instance.pieces[1].turn.y, 16384, 64);
  EXPECT_NEAR(instance.pieces[1].move.y, 0, 65536);
  // The signed cast makes an angle just short of a full turn, say 65530, read as -6 and not as far
  // from 0.
  EXPECT_NEAR(static_cast<i16>(instance.pieces[2].turn.y), 0, 64);  // the barrel comes along

  instance.unbind_articulation();
  // Unbinding removes the bodies that binding made and leaves the root, which belongs to whoever
  // added it.
  EXPECT_TRUE(world->contains_body(root));
  EXPECT_FALSE(world->contains_body(root + 1));
  EXPECT_TRUE(instance.bindings.empty());
}

TEST_F(Articulation, ABoundModelComesBackFromSavedBytes) {
  Instance instance = make_instance(tank(), 1, {});
  const ArticulationProfile profile = derive_vehicle_articulation_profile(*instance.model, 10000, scale, 1, 10000);
  const u32 root = add_root(profile, 8 * one, Motion::kinematic);
  ASSERT_TRUE(instance.bind_articulation(*world, root, profile)) << world->last_error();
  instance.physical_motion(1, 1, turn_opcode, 16384, 2048, 0, 30, false);
  // An ASSERT leaves only this lambda, not the test. The && keeps the order of prepare, step and
  // publish and stops at the first that fails.
  const auto advance = [](Instance& model, World& bodies) {
    for (u32 i = 0; i < 10; ++i) {
      ASSERT_TRUE(model.prepare_articulation() && bodies.step_tick() && model.publish_articulation());
    }
  };
  advance(instance, *world);

  const std::vector<u8> motors = encode_articulation_state(instance.articulation_state());
  // A header of 24 bytes, then 218 for each of the five pieces, with the flare counted though it
  // has no body.
  EXPECT_EQ(motors.size(), 24 + 218 * 5);
  const std::vector<ArticulationBinding> bindings = instance.bindings;
  std::string error;
  // The copy keeps the body handles, so root and the bindings can be used in it as they are.
  World other = World::from_state(world->save_state(), error);
  ASSERT_EQ(error, "");
  Instance again = make_instance(instance.model, 1, {});
  // Adopting compares the profile with the bodies found in the world, and a friction that differs
  // is enough for a refusal. The next call shows that the refused instance can still adopt.
  ArticulationProfile slippery = profile;
  slippery.pieces[1].body.friction = 0;
  EXPECT_FALSE(again.adopt_articulation(other, root, slippery, bindings));
  ASSERT_TRUE(again.adopt_articulation(other, root, profile, bindings));
  ArticulationState state;
  ASSERT_TRUE(decode_articulation_state(motors, state));
  ASSERT_TRUE(again.restore_articulation_state(state));
  // Fills in the poses from the restored bodies before the first step.
  ASSERT_TRUE(again.publish_articulation());

  advance(instance, *world);
  advance(again, other);
  // Both worlds run ten more ticks and must agree to the byte. A motor value missing from the
  // saved state would make them drift apart here.
  EXPECT_EQ(world->save_state(), other.save_state());
  EXPECT_EQ(instance.pieces[1].turn, again.pieces[1].turn);
  EXPECT_EQ(encode_articulation_state(instance.articulation_state()),
            encode_articulation_state(again.articulation_state()));

  std::vector<u8> damaged = motors;
  // Bytes left over after the last piece are an error, as is a flag that is neither 0 nor 1.
  damaged.push_back(0);
  EXPECT_FALSE(decode_articulation_state(damaged, state));
  damaged = motors;
  damaged[24 + 96] = 2;  // a flag
  EXPECT_FALSE(decode_articulation_state(damaged, state));
}

TEST_F(Articulation, AWalkerStandsOnItsFeet) {
  Instance instance = make_instance(walker(), 1, {});
  const ArticulationProfile profile = derive_articulation_profile(*instance.model, 100000, scale, 1, 1);
  // The root is free to fall and tip, so only the legs and the balance step hold it up.
  const u32 root = add_root(profile, one, Motion::dynamic);
  ASSERT_TRUE(instance.bind_articulation(*world, root, profile)) << world->last_error();
  for (u32 i = 0; i < 150; ++i) {
    // Balance comes before the motors are prepared, and both before the step that uses them.
    ASSERT_TRUE(instance.prepare_balance(false) && instance.prepare_articulation()) << world->last_error();
    ASSERT_TRUE(world->step_tick()) << world->last_error();
    ASSERT_TRUE(instance.publish_articulation());
  }
  const BodyState body = world->body_state(root);
  // Turns the up axis with the body and looks at its height: above 0.99 it leans by about 8
  // degrees at most.
  EXPECT_GT(rigid_dynamics::rotate_vector(body.rotation, {0, one, 0})[1], one * 99 / 100);  // upright
  EXPECT_TRUE(world->had_ground_contact(instance.bindings[3].body));
  EXPECT_TRUE(world->had_ground_contact(instance.bindings[5].body));
}

// --- DrivenBodies ---

struct Ground final : unit_movement::Host {
  // Gives one answer for every cell, so clearing open blocks the unit wherever it happens to be.
  bool can_occupy(zq::Unit&, i16, i16, u8) override { return open; }
  void remove_occupancy(zq::Unit&) override {}
  void insert_occupancy(zq::Unit&) override {}
  void update_spatial_membership(zq::Unit&) override {}
  bool open = true;
};

// Puts one dynamic body under a unit and a DriveController between them. The unit's wishes go into
// the body as forces, and the body's pose comes back as the unit's position.
class DrivenBodies : public Articulation {
 protected:
  void SetUp() override {
    Articulation::SetUp();
    // A fatal failure in the base SetUp returns from that function alone, so this one must check
    // before it uses the world.
    if (!world) return;
    body.scale = scale;
    body.mass = 1000;
    body.inertia = {1000, 1000, 1000};
    body.size = {one, one, one};
    // Without friction the controller's own forces are all that speeds the body up or slows it
    // along the ground.
    body.friction = 0;
    profile.drive_force = 12000 * one;
    profile.brake_force = 18000 * one;
    profile.max_torque = 12000 * one;
    profile.velocity_gain = 6000;
    profile.heading_gain = profile.turn_damping = 12000;
    // Four world units are one metre, which is half the body's height, so it stands on the ground.
    unit.y = 4 * 65536;
    movement.turn_rate = 512;
    unit.footprint_width = unit.footprint_depth = 2;
    unit.footprint_x = unit.footprint_z = -1;
    movement.max_speed = 2 * 65536;
    unit.state_flags = 1;
    // The body is added at the world's origin; the reset below moves it to the unit's place.
    const u32 handle = world->add_body(body, {}, Motion::dynamic);
    ASSERT_TRUE(controller.bind(*world, handle, body, profile));
    ASSERT_TRUE(controller.reset(unit, movement, false));
  }

  // Runs whole ticks in the order that the controller needs. Without a distance there is no goal
  // to brake for.
  void drive(u32 ticks, i32 speed, i16 turn = 0, std::optional<i32> distance = {}) {
    for (u32 i = 0; i < ticks; ++i) {
      ASSERT_TRUE(controller.prepare(unit, movement, speed, turn, false, distance));
      ASSERT_TRUE(controller.prepare(unit, movement, speed, turn, false, distance));  // the second changes nothing
      ASSERT_TRUE(world->step_tick()) << world->last_error();
      ASSERT_TRUE(controller.publish(unit, movement, i + 1, true, ground));
    }
  }

  BodyProfile body;
  unit_movement::DriveProfile profile;
  unit_movement::DriveController controller;
  zq::Unit unit;
  unit_movement::Movement movement;
  Ground ground;
};

TEST_F(DrivenBodies, SpeedsUpAheadAndBrakesBeforeItsGoal) {
  drive(60, 65536);
  EXPECT_NEAR(movement.speed, 65536, 2048);
  EXPECT_LT(unit.z, -40 * 65536);  // north
  EXPECT_NEAR(unit.x, 0, 4096);
  // Full speed is still asked for, but no distance is left, so the controller has to brake.
  drive(60, 65536, 0, 0);
  EXPECT_LT(movement.speed, 1024);
}

TEST_F(DrivenBodies, StopsWhereTheWayIsBlocked) {
  drive(10, 65536);
  ground.open = false;
  drive(60, 65536);
  EXPECT_EQ(movement.speed, 0);
  const i32 place = unit.z;
  // The body must not slide on while the unit is held, or the unit would jump once the way is
  // free. The two may be at most one world unit apart.
  drive(5, 65536);
  EXPECT_NEAR(unit.z, place, 65536);
  EXPECT_NEAR(metres_to_world(world->body_state(controller.body).position[2], scale), unit.z, 65536);
}

TEST_F(DrivenBodies, KeepsItsStateInSavedGames) {
  drive(20, 65536, 4096);
  EXPECT_NE(unit.heading, 0);
  const std::vector<u8> saved = controller.save_state();
  ASSERT_EQ(saved.size(), 179u);
  unit_movement::DriveController other;
  // An unbound controller has no body and profile to check the state against, so it refuses.
  EXPECT_FALSE(other.restore_state(saved));
  ASSERT_TRUE(other.bind(*world, controller.body, body, profile));
  ASSERT_TRUE(other.restore_state(saved));
  EXPECT_EQ(other.save_state(), saved);
  std::vector<u8> damaged = saved;
  damaged[175] = 0x80;  // a negative speed
  EXPECT_FALSE(other.restore_state(damaged));
  // The state belongs to the profile it was saved under; bound with another mass, the controller
  // turns it down.
  profile.mass = 7;
  ASSERT_TRUE(other.bind(*world, controller.body, body, profile));
  EXPECT_FALSE(other.restore_state(saved));
}

TEST_F(DrivenBodies, TakeBackOnlyAStateThatCanBe) {
  using unit_movement::DriveState;
  drive(20, 65536);
  const DriveState before = controller.state;
  // The brake force is the larger of the two forces, so it sets the limit for a push. The limit is
  // on the length of the push: full force on both axes is about 1.41 times too strong, though each
  // axis alone would pass.
  const i64 now = static_cast<i64>(world->tick()), strongest = profile.brake_force, torque = profile.max_torque;
  const struct {
    const char* what;
    std::function<void(DriveState&)> change;
    bool sound;
  } cases[] = {
      {"as it was", [](DriveState&) {}, true},
      {"the strongest push", [&](DriveState& s) { s.force_x = strongest, s.force_z = 0; }, true},
      {"a stronger one", [&](DriveState& s) { s.force_x = -strongest - 1, s.force_z = 0; }, false},
      {"strongest to two sides", [&](DriveState& s) { s.force_x = s.force_z = strongest; }, false},
      {"the strongest turn", [&](DriveState& s) { s.torque = -torque; }, true},
      {"a stronger turn", [&](DriveState& s) { s.torque = torque + 1; }, false},
      {"a stronger turn back", [&](DriveState& s) { s.torque = -torque - 1; }, false},
      {"a push upwards", [](DriveState& s) { s.force_y = 1; }, false},
      {"prepared this tick", [&](DriveState& s) { s.pending = 1, s.prepare_tick = now; }, true},
      {"prepared without a pose", [&](DriveState& s) { s.pending = 1, s.prepare_tick = now, s.pose_valid = 0; }, false},
      {"prepared before", [&](DriveState& s) { s.pending = 1, s.prepare_tick = now - 1; }, false},
      {"prepared later", [&](DriveState& s) { s.prepare_tick = now + 1; }, false},
      {"a pose of later", [&](DriveState& s) { s.pose_tick = now + 1; }, false},
      {"no flag", [](DriveState& s) { s.pose_valid = 2; }, false},
      {"no flag", [](DriveState& s) { s.pending = 2; }, false},
      {"no flag", [](DriveState& s) { s.braking = 2; }, false},
      {"backwards", [](DriveState& s) { s.requested_speed = -1; }, false},
  };
  for (const auto& c : cases) {
    // Every case starts from the same sound state, so a change cannot carry over into the next.
    controller.state = before;
    c.change(controller.state);
    // Saving writes the state as it is, impossible values included; restoring is where they are
    // caught.
    const std::vector<u8> saved = controller.save_state();
    EXPECT_EQ(controller.restore_state(saved), c.sound) << c.what;
  }
}

TEST_F(DrivenBodies, AreBoundWithinTheirLimits) {
  using unit_movement::DriveProfile;
  constexpr i64 force = one * 1000000000, gain = 1000000000, offset = i64{1} << 31;
  const struct {
    i64 DriveProfile::*field;
    i64 least, most;
  } limits[] = {{&DriveProfile::drive_force, 0, force},     {&DriveProfile::torque_rate, 0, force},
                {&DriveProfile::velocity_gain, 0, gain},    {&DriveProfile::mass, 0, gain},
                {&DriveProfile::offset_x, -offset, offset}, {&DriveProfile::offset_z, -offset, offset}};
  // Each try uses a new controller, so no earlier binding can influence the result.
  const auto binds = [&](const BodyProfile& with_body, const DriveProfile& with, u32 handle) {
    return unit_movement::DriveController{}.bind(*world, handle, with_body, with);
  };
  for (const auto& limit : limits) {
    // Both ends belong to the range: a mass of 0 or 1000000000 is taken, -1 or 1000000001 is not.
    // The mass of 0 is allowed in the drive profile only, as the body's own may not be 0.
    for (const auto& [value, taken] :
         {std::pair{limit.least, true}, {limit.most, true}, {limit.least - 1, false}, {limit.most + 1, false}}) {
      DriveProfile with = profile;
      with.*limit.field = value;
      // The pointer difference is the row of the table, to tell which field failed.
      EXPECT_EQ(binds(body, with, controller.body), taken) << &limit - limits << ": " << value;
    }
  }
  BodyProfile no_scale = body, no_mass = body;
  no_scale.scale = 0;
  no_mass.mass = 0;
  EXPECT_FALSE(binds(no_scale, profile, controller.body));
  EXPECT_FALSE(binds(no_mass, profile, controller.body));
  EXPECT_FALSE(binds(body, profile, no_handle));
}

TEST_F(DrivenBodies, MayHaveTheirMiddleBesideTheUnit) {
  profile.offset_x = one;
  profile.offset_y = 2 * one;
  profile.offset_z = 3 * one;
  // The controller must be bound again to take up the offsets, and reset to move the body by them.
  ASSERT_TRUE(controller.bind(*world, controller.body, body, profile));
  unit.x = 8 * 65536;
  unit.z = 16 * 65536;
  ASSERT_TRUE(controller.reset(unit, movement, false));
  const Vector at = world->body_state(controller.body).position;
  // In metres the unit is at (2, 1, 4), so the body's middle belongs at (3, 3, 7).
  EXPECT_EQ(at, (Vector{world_to_metres(unit.x, scale) + one, world_to_metres(unit.y, scale) + 2 * one,
                        world_to_metres(unit.z, scale) + 3 * one}));
  ASSERT_TRUE(controller.publish_restored(unit, movement, ground));
  // Publishing takes the offset off again, and the unit must come back to its place without any
  // rounding.
  EXPECT_EQ((std::array{unit.x, unit.y, unit.z}), (std::array{8 * 65536, 4 * 65536, 16 * 65536}));

  // Without a step prepared there is nothing to publish, in the same tick alone.
  EXPECT_TRUE(controller.publish(unit, movement, 1, true, ground));
  ASSERT_TRUE(world->step_tick());
  EXPECT_FALSE(controller.publish(unit, movement, 1, true, ground));
}

}  // namespace
}  // namespace zq::sim::model_runtime
