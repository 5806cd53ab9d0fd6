// Steps: forces, contacts and one tick of time.
#include <exception>

#include "base/measures.h"
#include "sim/models/physics/rigid-dynamics-world.h"

namespace zq::sim::rigid_dynamics {

namespace {

constexpr u32 activate = 0, leave_asleep = 1;

// What the module calls, by the codes of its own table.
enum Call : u32 {
  at_end = 36939,
  has_failed = 37157,
  write_bytes = 37384,
  read_bytes = 37615,
  contact_added = 37843,
  contact_persisted = 38096,
  contact_removed = 38361,
  memory_size = 52635,
};

}  // namespace

u32 World::Impl::call(u32 code, const u32* arguments) {
  switch (code) {
    case at_end:
      return unread.empty();
    case has_failed:
      return read_failed;
    case write_bytes:
      written.insert(written.end(), at(arguments[1]), at(arguments[1]) + arguments[2]);
      return 0;
    case read_bytes: {
      // A short read still fills the whole target: with 8 bytes wanted and 5 left, 5 are copied, 3
      // are zeroed and unread ends empty. read_failed then stays true through later reads.
      const std::size_t wanted = arguments[2], size = std::min(wanted, unread.size());
      std::memcpy(at(arguments[1]), unread.data(), size);
      std::memset(at(arguments[1]) + size, 0, wanted - size);
      unread = unread.subspan(size);
      read_failed = read_failed || size < wanted;
      return 0;
    }
    case contact_added:
    case contact_persisted:
      store_contact(arguments[1], arguments[2], arguments[3]);
      return 0;
    case contact_removed: {
      // The module lists body, shape, body, shape, while the sets are keyed body, body, shape,
      // shape. Without the swap the erase would miss its pair.
      const auto [body_a, shape_a, body_b, shape_b] = get<std::array<u32, 4>>(arguments[1]);
      contacts.erase({body_a, body_b, shape_a, shape_b});
      ground_contacts.erase({body_a, body_b, shape_a, shape_b});
      return 0;
    }
    case memory_size:
      return jolt.w2c_o.size;
    default:
      return 0;  // every contact counts
  }
}

// A body stands on the ground when it touches it from above.
void World::Impl::store_contact(u32 body_a, u32 body_b, u32 manifold) {
  // Depth is in metres and negative for a gap, so up to 1 cm of air still counts as touching. A
  // normal with y above 0.5 means a slope under 60 degrees: 45 degrees gives 0.71 and carries, 70
  // gives 0.34 and doesn't.
  constexpr f32 touching = -0.01f, steepest = 0.5f;
  const ContactPair pair{get<u32>(run(J_Body_GetID_0, body_a)), get<u32>(run(J_Body_GetID_0, body_b)),
                         run(J_SubShapeID_GetValue_0, run(J_ContactManifold_get_mSubShapeID1_0, manifold)),
                         run(J_SubShapeID_GetValue_0, run(J_ContactManifold_get_mSubShapeID2_0, manifold))};
  contacts.insert(pair);
  const f32 up = vector_at(run(J_ContactManifold_get_mWorldSpaceNormal_0, manifold)).y;
  // The normal points from body 1 to body 2, so it points up when the ground is body 1 and down
  // when it is body 2.
  const bool stands =
      (ground_bodies.contains(pair[0]) && up > steepest) || (ground_bodies.contains(pair[1]) && up < -steepest);
  if (stands && run(J_ContactManifold_get_mPenetrationDepth_0, manifold) >= touching) {
    ground_contacts.insert(pair);
  } else {
    // A persisting contact is judged afresh on each report; without this erase a body that begins
    // to lift would still pass as standing.
    ground_contacts.erase(pair);
  }
}

void World::Impl::erase_contacts(u32 id) {
  const auto involved = [id](const ContactPair& pair) { return pair[0] == id || pair[1] == id; };
  std::erase_if(contacts, involved);
  std::erase_if(ground_contacts, involved);
}

// --- Pushing ---

bool World::apply_force(u32 body, const Vector& force) {
  // The solver sums forces until the next step and then drops them, so a lasting push has to be
  // given again each tick. Success leaves last_error as it was; only the answer tells whether the
  // force was taken.
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry || entry->motion != Motion::dynamic || !within(force, fastest)) {
    return world.refuse("Invalid rigid-body force");
  }
  world.run(J_BodyInterface_AddForce_3, world.body_interface, world.body_id(entry->id), world.vector(0, force),
            activate);
  return true;
}

bool World::apply_force_at(u32 body, const Vector& force, const Vector& point) {
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry || entry->motion != Motion::dynamic || !within(force, fastest) || !within(point, farthest)) {
    return world.refuse("Invalid rigid-body force point");
  }
  // Force and point use separate scratch places; in a shared one the second write would replace
  // the first before the solver reads either.
  world.run(J_BodyInterface_AddForce_4, world.body_interface, world.body_id(entry->id), world.vector(0, force),
            world.vector(1, point), activate);
  return true;
}

bool World::apply_torque(u32 body, const Vector& torque) {
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry || entry->motion != Motion::dynamic || !within(torque, fastest)) {
    return world.refuse("Invalid rigid-body torque");
  }
  world.run(J_BodyInterface_AddTorque_3, world.body_interface, world.body_id(entry->id), world.vector(0, torque),
            activate);
  return true;
}

bool World::apply_impulse(u32 body, const Vector& impulse) {
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry || entry->motion != Motion::dynamic || !within(impulse, fastest)) {
    return world.refuse("Invalid rigid-body impulse");
  }
  // An impulse changes the velocity at once instead of waiting for the step. The call takes no
  // activation value, as the solver wakes a sleeping body itself.
  world.run(J_BodyInterface_AddImpulse_2, world.body_interface, world.body_id(entry->id), world.vector(0, impulse));
  return true;
}

bool World::apply_impulse_at(u32 body, const Vector& impulse, const Vector& point) {
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry || entry->motion != Motion::dynamic || !within(impulse, fastest) || !within(point, farthest)) {
    return world.refuse("Invalid rigid-body impulse point");
  }
  world.run(J_BodyInterface_AddImpulse_3, world.body_interface, world.body_id(entry->id), world.vector(0, impulse),
            world.vector(1, point));
  return true;
}

// --- Moving by hand ---

bool World::reset_body(u32 body, const BodyState& state) {
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry || !valid_state(state)) return world.refuse("Invalid rigid-body reset");
  const u32 id = world.body_id(entry->id);
  const bool still = entry->motion == Motion::fixed;
  world.run(J_BodyInterface_SetPositionAndRotation_4, world.body_interface, id, world.vector(0, state.position),
            world.rotation(state.rotation), still ? leave_asleep : activate);
  if (!still) {
    world.run(J_BodyInterface_SetLinearAndAngularVelocity_3, world.body_interface, id,
              world.vector(0, state.linear_velocity), world.vector(1, state.angular_velocity));
  }
  // Drops what apply_force and apply_torque have gathered since the last step, which would
  // otherwise push the body from its new place.
  if (entry->motion == Motion::dynamic) {
    const u32 address = world.body_address(body);
    world.run(J_Body_ResetForce_0, address);
    world.run(J_Body_ResetTorque_0, address);
  }
  for (const Impl::JointEntry& joint : world.joints) {
    if (!joint.live || (joint.profile.body_a != body && joint.profile.body_b != body)) continue;
    // Warm starting begins from the impulses of the last step. Those belong to the old pose and
    // would jerk the joint.
    world.run(J_Constraint_ResetWarmStart_0, joint.constraint);
  }
  world.run(J_BodyInterface_InvalidateContactCache_1, world.body_interface, world.body_id(entry->id));
  world.erase_contacts(entry->id);
  world.last_error.clear();
  return true;
}

bool World::move_kinematic(u32 body, const Vector& position, const Quaternion& rotation) {
  Impl& world = *impl_;
  const Impl::BodyEntry* entry = world.live_body(body);
  if (!entry || entry->motion != Motion::kinematic || !within(position, farthest) || !valid_rotation(rotation)) {
    return world.refuse("Invalid kinematic reference motion");
  }
  const BodyState now = world.state_of(body);
  const i64 bound = entry->profile.max_linear_speed;
  Vector speed;
  for (u32 i = 0; i < 3; ++i) speed[i] = (position[i] - now.position[i]) * ticks_a_second;
  const FloatVector v = to_float(speed);
  const f32 most = to_float(bound);
  // The parts are checked before the squares are taken, but the length matters too: with a bound
  // of 4 m/s, a speed of (3, 4, 0) passes part by part, yet 25 exceeds 16 and is refused.
  if (!within(speed, bound) || dot(v, v) > most * most) {
    return world.refuse("Kinematic reference motion exceeds its speed bound");
  }
  // The turn between the two rotations has the cosine of half its angle in w. fabs picks the
  // shorter way, since a quaternion and its negative are one rotation. For w = 0.99 the angle is
  // 0.283, about 8.5 radians a second at 30 ticks; rounding to 1 or more gives 0.
  const f32 cosine = std::fabs(normalised(product(to_float(rotation), conjugated(to_float(now.rotation)))).w);
  const f32 angle = cosine < 1 ? 2 * arc_cosine(cosine) : 0;
  if (angle * ticks_a_second > to_float(entry->profile.max_angular_speed)) {
    return world.refuse("Kinematic reference motion exceeds its angular speed bound");
  }
  // Sets the velocity that brings the body there in one tick; the body itself moves only in
  // step_tick.
  world.run(J_BodyInterface_MoveKinematic_4, world.body_interface, world.body_id(entry->id), world.vector(0, position),
            world.rotation(rotation), tick_seconds);
  world.last_error.clear();
  return true;
}

// --- Time ---

bool World::had_contact(u32 body) const {
  const Impl::BodyEntry* entry = impl_->live_body(body);
  return entry && std::any_of(impl_->contacts.begin(), impl_->contacts.end(),
                              [&](auto& pair) { return pair[0] == entry->id || pair[1] == entry->id; });
}

bool World::had_ground_contact(u32 body) const {
  const Impl::BodyEntry* entry = impl_->live_body(body);
  // The ground is part of its own pairs, so without this test a heightfield would count as
  // standing on itself.
  if (!entry || impl_->ground_bodies.contains(entry->id)) return false;
  return std::any_of(impl_->ground_contacts.begin(), impl_->ground_contacts.end(),
                     [&](auto& pair) { return pair[0] == entry->id || pair[1] == entry->id; });
}

// Bits for contacts, pairs of bodies and constraints that found no room. The module drops this answer of its update,
// but it still stands in the frame that the update has left.
u32 World::Impl::update_errors() {
  // The stack pointer is back where it stood before the update, so the old frame lies just below
  // it: from 1000, the field is read at 1000 - 104 + 24 = 920. Both offsets belong to this build
  // of the module and need checking when it changes.
  constexpr u32 update_record = 104, errors = 24;
  return get<u32>(jolt.w2c_g0 - update_record + errors);
}

bool World::step_tick() {
  Impl& world = *impl_;
  try {
    world.run(J_JoltInterface_Step_2, world.interface, tick_seconds, world.config.collision_steps);
  } catch (const std::exception& fault) {
    return world.refuse(fault.what());
  }
  // Has to follow the step directly, as another call into the module may overwrite the frame. By
  // then the solver has run, yet tick keeps its old value on refusal.
  if (world.update_errors()) return world.refuse("Rigid-body contact or body-pair capacity exhausted");
  ++world.tick;
  world.last_error.clear();
  return true;
}

u64 World::tick() const { return impl_->tick; }

}  // namespace zq::sim::rigid_dynamics
