// World: bodies, their shapes and the ground.
#include "sim/models/physics/rigid-dynamics-world.h"

#include <stdexcept>

namespace zq::sim::rigid_dynamics {

namespace {

constexpr u32 activate = 0, leave_asleep = 1;
constexpr u32 still_layer = 0, moving_layer = 1, ghost_layer = 2, layer_count = 3;
// 63 sets all six direction bits, three to move and three to turn. 2 tells the solver to take mass
// and inertia as install gives them rather than work them out from the shape.
constexpr u32 all_directions = 63, mass_provided = 2;
constexpr i64 heaviest = 1000000000;

// All ranges include both ends. The counts and steps of a default WorldConfig are 0 and fail here,
// so a caller has to fill them in.
bool valid(const WorldConfig& c) {
  return c.scale >= 1 && within(c.gravity, 65536000000000) && within(c.max_bodies, 1, 65536) &&
         within(c.max_body_pairs, 1, 1048576) && within(c.max_contact_constraints, 1, 1048576) &&
         within(c.collision_steps, 1, 32) && within(c.velocity_steps, 1, 64) && within(c.position_steps, 1, 64);
}

// In plain units, size runs from about 5 mm to 1000 m, friction from 0 to 10 and restitution from
// 0 to 1. All three size parts are checked even for a sphere, which uses only the first.
bool valid(const BodyProfile& p) {
  const auto all = [](const Vector& v, i64 low, i64 high) {
    return std::all_of(v.begin(), v.end(), [=](i64 part) { return within(part, low, high); });
  };
  return p.scale >= 1 && within(p.mass, 1, heaviest) && all(p.inertia, 1, heaviest) && p.shape <= 2 &&
         all(p.size, 328, 65536000) && within(p.offset, farthest) && within(p.friction, 0, 655360) &&
         within(p.restitution, 0, 65536) && within(p.linear_damping, 0, fastest) &&
         within(p.angular_damping, 0, fastest) && within(p.max_linear_speed, 1, fastest) &&
         within(p.max_angular_speed, 1, fastest);
}

// The size is tested before the heights are counted: size 4 needs exactly 16 heights, and 4096
// needs 16777216.
bool valid(const Heightfield& field) {
  return within(field.size, 4, 4096) && field.size % 4 == 0 && within(field.origin, farthest) &&
         within(field.spacing, 1, 65536000) && field.heights.size() == std::size_t{field.size} * field.size &&
         std::all_of(field.heights.begin(), field.heights.end(),
                     [](i64 height) { return within(height, -farthest, farthest); }) &&
         within(field.friction, 0, 655360);
}

// Motion counts dynamic as 1 and kinematic as 2, the solver the other way round, so a plain cast
// would swap them.
u32 motion_type(Motion motion) { return motion == Motion::fixed ? 0 : motion == Motion::kinematic ? 1 : 2; }

// Answers the shape's settings.
u32 make_shape(World::Impl& world, const BodyProfile& profile) {
  const FloatVector size = to_float(profile.size);
  u32 settings = 0;
  if (profile.shape == 0) {
    // size holds half extents. The rounding of the edges mustn't exceed the smallest of them, or
    // the solver rejects the shape: a half extent of 0.5 gets 0.05, one of 0.1 gets 0.025.
    const f32 smallest = to_float(std::min({profile.size[0], profile.size[1], profile.size[2]}));
    settings =
        world.run(J_BoxShapeSettings_BoxShapeSettings_2, world.vector(0, size), std::min(0.05f, 0.25f * smallest));
  } else if (profile.shape == 1) {
    settings = world.run(J_SphereShapeSettings_SphereShapeSettings_1, size.x);
  } else {
    // size.y is half the height of the cylinder between the caps and size.x the radius, so the
    // capsule's full height is twice their sum.
    settings = world.run(J_CapsuleShapeSettings_CapsuleShapeSettings_2, size.y, size.x);
  }
  if (profile.offset == Vector{}) return settings;
  return world.run(J_RotatedTranslatedShapeSettings_RotatedTranslatedShapeSettings_3, world.vector(0, profile.offset),
                   world.rotation(identity_rotation), settings);
}

// Writes 30 words, 240 bytes, in a fixed order; the leading 1 sets it apart from ground (3) and
// removal (5). Start velocities are left out, so bodies that differ only in them give the same
// record.
WordWriter body_record(const BodyProfile& p, const BodyState& state, Motion motion) {
  WordWriter out;
  out.word(1);
  out.word(static_cast<u64>(motion));
  out.scalar(p.scale);
  out.scalar(p.mass);
  out.scalars(p.inertia);
  out.word(p.shape);
  out.scalars(p.size);
  out.scalars(p.offset);
  out.scalars(std::array{p.friction, p.restitution, p.linear_damping, p.angular_damping, p.max_linear_speed,
                         p.max_angular_speed});
  out.word(p.allow_sleeping);
  out.word(p.collides);
  out.word(p.group);
  out.scalars(state.position);
  out.scalars(state.rotation);
  return out;
}

// Takes 7 words plus one for each height: 23 words, or 184 bytes, for size 4.
WordWriter ground_record(const Heightfield& field) {
  WordWriter out;
  out.word(3);
  out.word(field.size);
  out.scalars(field.origin);
  out.scalar(field.spacing);
  out.scalar(field.friction);
  for (const i64 height : field.heights) out.scalar(height);
  return out;
}

}  // namespace

bool valid_state(const BodyState& state) {
  return within(state.position, farthest) && valid_rotation(state.rotation) && within(state.linear_velocity, fastest) &&
         within(state.angular_velocity, fastest);
}

// --- The solver ---

World::Impl::Impl(const WorldConfig& given) : config(given) {
  if (!valid(config)) throw std::invalid_argument("Invalid rigid-body world configuration");
  // What moves meets all but ghosts; what stands still meets only what moves.
  const u32 pairs = run(J_ObjectLayerPairFilterTable_ObjectLayerPairFilterTable_1, layer_count);
  // The table starts with no pair enabled, and the ghost layer is named in neither of these calls,
  // so it meets nothing.
  run(J_ObjectLayerPairFilterTable_EnableCollision_2, pairs, still_layer, moving_layer);
  run(J_ObjectLayerPairFilterTable_EnableCollision_2, pairs, moving_layer, moving_layer);
  const u32 layers = run(J_BroadPhaseLayerInterfaceTable_BroadPhaseLayerInterfaceTable_2, layer_count, 2);
  for (u32 layer = 0; layer < layer_count; ++layer) {
    // Still bodies get a broad-phase layer of their own, which spares it the updates that moving
    // bodies cause. Ghosts share the moving one.
    const u32 broad = run(J_BroadPhaseLayer_BroadPhaseLayer_1, layer == still_layer ? 0 : 1);
    run(J_BroadPhaseLayerInterfaceTable_MapObjectToBroadPhaseLayer_2, layers, layer, broad);
  }
  const u32 settings = run(J_JoltSettings_JoltSettings_0);
  run(J_JoltSettings_set_mMaxBodies_1, settings, config.max_bodies);
  run(J_JoltSettings_set_mMaxBodyPairs_1, settings, config.max_body_pairs);
  run(J_JoltSettings_set_mMaxContactConstraints_1, settings, config.max_contact_constraints);
  run(J_JoltSettings_set_mObjectLayerPairFilter_1, settings, pairs);
  run(J_JoltSettings_set_mBroadPhaseLayerInterface_1, settings, layers);
  run(J_JoltSettings_set_mObjectVsBroadPhaseLayerFilter_1, settings,
      run(J_ObjectVsBroadPhaseLayerFilterTable_ObjectVsBroadPhaseLayerFilterTable_4, layers, 2, pairs, layer_count));
  interface = run(J_JoltInterface_JoltInterface_1, settings);
  run(J_JoltSettings___destroy___0, settings);

  system = run(J_JoltInterface_GetPhysicsSystem_0, interface);
  // The NoLock interfaces take no body locks, so one world mustn't be used from two threads at
  // once.
  body_interface = run(J_PhysicsSystem_GetBodyInterfaceNoLock_0, system);
  locks = run(J_PhysicsSystem_GetBodyLockInterfaceNoLock_0, system);
  recorder = run(J_StateRecorderJS_StateRecorderJS_0);
  // With a single sub-group, bodies of one group also share sub-group 0, and the filter lets no
  // such pair collide.
  group_filter = run(J_GroupFilterTable_GroupFilterTable_1, 1);
  for (u32& place : vectors) place = run(J_Vec3_Vec3_3, 0, 0, 0);
  scratch_rotation = run(J_Quat_Quat_4, 0, 0, 0, 1);
  scratch_id = run(J_BodyID_BodyID_1, 0);
  scratch_inertia = run(J_Mat44_Mat44_0);

  run(J_PhysicsSystem_SetContactListener_1, system, run(J_ContactListenerJS_ContactListenerJS_0));
  run(J_PhysicsSystem_AddStepListener_1, system, run(J_PhysicsStepListenerJS_PhysicsStepListenerJS_0));
  run(J_PhysicsSystem_SetGravity_1, system, vector(0, config.gravity));
  const u32 steps = run(J_PhysicsSystem_GetPhysicsSettings_0, system);
  run(J_PhysicsSettings_set_mNumVelocitySteps_1, steps, config.velocity_steps);
  run(J_PhysicsSettings_set_mNumPositionSteps_1, steps, config.position_steps);
  run(J_PhysicsSystem_SetPhysicsSettings_1, system, steps);
}

u32 World::Impl::vector(u32 place, const FloatVector& value) {
  // The solver keeps z again in the fourth lane of a Vec3, so (1, 2, 3) is written as 1, 2, 3, 3.
  put(vectors[place], std::array{value.x, value.y, value.z, value.z});
  return vectors[place];
}

u32 World::Impl::rotation(const Quaternion& value) {
  put(scratch_rotation, to_float(value));
  return scratch_rotation;
}

u32 World::Impl::body_id(u32 id) {
  put(scratch_id, id);
  return scratch_id;
}

Vector World::Impl::fixed_at(u32 address) {
  const FloatVector v = vector_at(address);
  return {to_fixed(v.x), to_fixed(v.y), to_fixed(v.z)};
}

// Handles are indices and dead slots stay in place, so an index past the end and a removed body
// both give null. The pointer is good only until bodies grows.
const World::Impl::BodyEntry* World::Impl::live_body(u32 body) const {
  return body < bodies.size() && bodies[body].live ? &bodies[body] : nullptr;
}

u32 World::Impl::install(u32 shape, const BodyProfile& p, const BodyState& state, Motion motion) {
  // A body that doesn't collide is a ghost even when it is fixed.
  const u32 layer = !p.collides ? ghost_layer : motion == Motion::fixed ? still_layer : moving_layer;
  const u32 s = run(J_BodyCreationSettings_BodyCreationSettings_5, shape, vector(0, state.position),
                    rotation(state.rotation), motion_type(motion), layer);
  run(J_BodyCreationSettings_set_mLinearVelocity_1, s, vector(0, state.linear_velocity));
  run(J_BodyCreationSettings_set_mAngularVelocity_1, s, vector(0, state.angular_velocity));
  // The handle this body will get, plus 1, so the first body carries 1. It relies on nothing being
  // added before the push_back below.
  run(J_BodyCreationSettings_set_mUserData_1, s, bodies.size() + 1);
  if (p.group != 0) {
    const u32 group = run(J_CollisionGroup_CollisionGroup_3, group_filter, p.group, 0);
    run(J_BodyCreationSettings_set_mCollisionGroup_1, s, group);
    run(J_CollisionGroup___destroy___0, group);
  }
  run(J_BodyCreationSettings_set_mAllowedDOFs_1, s, all_directions);
  run(J_BodyCreationSettings_set_mUseManifoldReduction_1, s, 1);
  run(J_BodyCreationSettings_set_mMotionQuality_1, s, 0);
  run(J_BodyCreationSettings_set_mAllowSleeping_1, s, p.allow_sleeping);
  run(J_BodyCreationSettings_set_mFriction_1, s, to_float(p.friction));
  run(J_BodyCreationSettings_set_mRestitution_1, s, to_float(p.restitution));
  run(J_BodyCreationSettings_set_mLinearDamping_1, s, to_float(p.linear_damping));
  run(J_BodyCreationSettings_set_mAngularDamping_1, s, to_float(p.angular_damping));
  run(J_BodyCreationSettings_set_mMaxLinearVelocity_1, s, to_float(p.max_linear_speed));
  run(J_BodyCreationSettings_set_mMaxAngularVelocity_1, s, to_float(p.max_angular_speed));
  run(J_BodyCreationSettings_set_mGravityFactor_1, s, 1);
  run(J_BodyCreationSettings_set_mOverrideMassProperties_1, s, mass_provided);
  run(J_BodyCreationSettings_set_mInertiaMultiplier_1, s, 1);
  std::array<f32, 16> inertia{};
  // Places 0, 5 and 10 are the diagonal of the 4 by 4 matrix. Inertia and mass are whole numbers,
  // so they are cast and don't go through to_float like the 16.16 values.
  for (u32 i = 0; i < 3; ++i) inertia[i * 5] = static_cast<f32>(p.inertia[i]);
  inertia[15] = 1;
  put(scratch_inertia, inertia);
  // An address inside the settings: what is set through it changes them in place, so it has to
  // happen before the body is created.
  const u32 mass = run(J_BodyCreationSettings_get_mMassPropertiesOverride_0, s);
  run(J_MassProperties_set_mMass_1, mass, static_cast<f32>(p.mass));
  run(J_MassProperties_set_mInertia_1, mass, scratch_inertia);

  // The id is copied out at once, as later calls may reuse its address. Failure gives the solver's
  // invalid id, all ones, which equals no_handle.
  const u32 id = get<u32>(
      run(J_BodyInterface_CreateAndAddBody_2, body_interface, s, motion == Motion::fixed ? leave_asleep : activate));
  run(J_BodyCreationSettings___destroy___0, s);
  if (id == no_handle) {
    refuse("Rigid-body capacity exhausted");
    return no_handle;
  }
  bodies.push_back({id, p, motion, true});
  last_error.clear();
  return static_cast<u32>(bodies.size() - 1);
}

// Expects a handle already found live and doesn't check it. One scratch id serves all the calls,
// as nothing in here writes it again.
BodyState World::Impl::state_of(u32 body) {
  const BodyEntry& entry = bodies[body];
  const u32 id = body_id(entry.id);
  BodyState state;
  state.position = fixed_at(run(J_BodyInterface_GetPosition_1, body_interface, id));
  const auto turn = get<FloatRotation>(run(J_BodyInterface_GetRotation_1, body_interface, id));
  state.rotation = Quaternion{to_fixed(turn.x), to_fixed(turn.y), to_fixed(turn.z), to_fixed(turn.w)};
  if (entry.motion != Motion::fixed) {
    state.linear_velocity = fixed_at(run(J_BodyInterface_GetLinearVelocity_1, body_interface, id));
    state.angular_velocity = fixed_at(run(J_BodyInterface_GetAngularVelocity_1, body_interface, id));
  }
  state.active = run(J_BodyInterface_IsActive_1, body_interface, id) & 1;
  // Counts pairs of sub-shapes, so touching one body at two of them counts as 2.
  state.contacts = static_cast<u32>(std::count_if(contacts.begin(), contacts.end(), [&](const ContactPair& pair) {
    return pair[0] == entry.id || pair[1] == entry.id;
  }));
  return state;
}

// --- World ---

World::World() = default;
World::World(const WorldConfig& config) : impl_(std::make_unique<Impl>(config)) {
  const std::string text = backend_fingerprint();
  const u64 backend = fold_bytes(hash_basis, {reinterpret_cast<const u8*>(text.data()), text.size()});
  // The configuration is folded on top of the backend's hash, so both bear on the result. The two
  // fingerprints start out equal.
  impl_->fingerprint = impl_->base_fingerprint = fold_bytes(backend, configuration_block(config));
}
World::World(World&&) noexcept = default;
World& World::operator=(World&&) noexcept = default;
World::~World() = default;

u32 World::add_body(const BodyProfile& profile, const BodyState& state, Motion motion) {
  if (!valid_state(state) || !valid(profile) || static_cast<u8>(motion) > 2) {
    impl_->refuse("Invalid rigid-body profile or state");
    return no_handle;
  }
  const u32 settings = make_shape(*impl_, profile);
  const u32 shape = impl_->run(J_ShapeResult_Get_0, impl_->run(J_ShapeSettings_Create_0, settings));
  const u32 body = impl_->install(shape, profile, state, motion);
  // The settings keep the finished shape alive, so they go only after install has given the body
  // its own hold on it.
  impl_->run(J_ShapeSettings___destroy___0, settings);
  if (body != no_handle) impl_->record(body_record(profile, state, motion));
  return body;
}

u32 World::add_heightfield(const Heightfield& field) {
  Impl& world = *impl_;
  if (!valid(field)) {
    world.refuse("Invalid rigid-body heightfield");
    return no_handle;
  }
  const u32 samples = world.run(J_ArrayFloat_ArrayFloat_0);
  world.run(J_ArrayFloat_resize_1, samples, field.heights.size());
  // Taken after the resize, which can move the storage. Sample i lies 4 * i bytes further on, and
  // the solver reads it at x = i % size, z = i / size: with size 4, sample 6 is at x 2, z 1.
  const u32 data = world.run(J_ArrayFloat_data_0, samples);
  for (std::size_t i = 0; i < field.heights.size(); ++i) {
    world.put(data + static_cast<u32>(i * sizeof(f32)), to_float(field.heights[i]));
  }
  const u32 settings = world.run(J_HeightFieldShapeSettings_HeightFieldShapeSettings_0);
  const f32 spacing = to_float(field.spacing);
  // Spacing spreads the samples along x and z; y stays 1 because the heights are already in
  // metres.
  world.run(J_HeightFieldShapeSettings_set_mScale_1, settings, world.vector(0, FloatVector{spacing, 1, spacing}));
  world.run(J_HeightFieldShapeSettings_set_mSampleCount_1, settings, field.size);
  world.run(J_HeightFieldShapeSettings_set_mBitsPerSample_1, settings, 16);
  world.run(J_HeightFieldShapeSettings_set_mHeightSamples_1, settings, samples);
  world.run(J_ArrayFloat___destroy___0, samples);

  const u32 result = world.run(J_HeightFieldShapeSettings_Create_0, settings);
  u32 body = no_handle;
  if (world.run(J_ShapeResult_HasError_0, result) & 1) {
    const u32 text = world.run(J_JPHString_c_str_0, world.run(J_ShapeResult_GetError_0, result));
    // refuse copies the text out of the solver's memory, which has to happen before the settings
    // are destroyed.
    world.refuse(reinterpret_cast<const char*>(world.at(text)));
  } else {
    // Only friction and origin come from the field, so body_profile of the ground otherwise shows
    // defaults, such as a box with mass 1.
    BodyProfile profile;
    profile.friction = field.friction;
    BodyState state;
    state.position = field.origin;
    body = world.install(world.run(J_ShapeResult_Get_0, result), profile, state, Motion::fixed);
  }
  world.run(J_HeightFieldShapeSettings___destroy___0, settings);
  if (body == no_handle) return no_handle;
  // Keeps the solver's id, not the handle, since store_contact compares ids.
  world.ground_bodies.insert(world.bodies[body].id);
  world.record(ground_record(field), true);
  return body;
}

bool World::remove_body(u32 body) {
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry) return world.refuse("Unknown rigid-body handle");
  // Joints go first, as a constraint mustn't outlive its bodies. When one can't be removed the
  // body stays, but joints removed before it are gone.
  for (u32 joint = 0; joint < world.joints.size(); ++joint) {
    const Impl::JointEntry& held = world.joints[joint];
    if (held.live && (held.profile.body_a == body || held.profile.body_b == body) && !remove_joint(joint)) return false;
  }
  const u32 id = entry->id;
  world.erase_contacts(id);
  world.ground_bodies.erase(id);
  // The solver wants a body taken out of the simulation before it is destroyed.
  world.run(J_BodyInterface_RemoveBody_1, world.body_interface, world.body_id(id));
  world.run(J_BodyInterface_DestroyBody_1, world.body_interface, world.body_id(id));
  // The slot is kept so that other handles hold: after removing 1 of 0, 1 and 2, body 2 is still 2
  // and the next one is 3.
  world.bodies[body].live = false;
  WordWriter record;
  record.word(5);
  record.word(body);
  world.record(record);
  return true;
}

bool World::contains_body(u32 body) const { return impl_->live_body(body) != nullptr; }

auto World::body_motion(u32 body) const -> std::optional<Motion> {
  const Impl::BodyEntry* entry = impl_->live_body(body);
  return entry ? std::optional(entry->motion) : std::nullopt;
}

auto World::body_profile(u32 body) const -> std::optional<BodyProfile> {
  const Impl::BodyEntry* entry = impl_->live_body(body);
  return entry ? std::optional(entry->profile) : std::nullopt;
}

auto World::body_state(u32 body) const -> BodyState {
  // state_of indexes without a check, so an unknown handle has to stop here.
  if (!impl_->live_body(body)) throw std::out_of_range("Unknown rigid-body handle");
  return impl_->state_of(body);
}

auto World::config() const -> const WorldConfig& { return impl_->config; }
const std::string& World::last_error() const { return impl_->last_error; }

}  // namespace zq::sim::rigid_dynamics
