// Joints: what holds bodies together, and the motors in it.
#include <limits>
#include <stdexcept>

#include "sim/models/physics/rigid-dynamics-world.h"

namespace zq::sim::rigid_dynamics {

namespace {

// Checks, builds, drives and removes the joints of a World. A profile given to add_joint passes
// the checks on frame, axes and kind, is turned into solver settings by the builder for its kind,
// and becomes a constraint in the physics system. Its handle is its index in `joints`, which the
// later calls look up through `live_joint`; the entry keeps the constraint's address and the
// profile whose kind decides which solver calls apply. Calls that change something report failure
// through `refuse`, while joint_state throws. Adding and removing a joint are also recorded.
enum AxisMode : u8 { fixed, free, limited };
// A profile's axes are indexed 0 to 2 for translation and 3 to 5 for rotation, so comparing an
// index with rotation_x tells the two apart.
constexpr u32 rotation_x = 3, rotation_y = 4, rotation_z = 5;

// The solver's own numbers.
constexpr u32 space_of_bodies = 0, by_stiffness = 1, pyramid = 1, cone = 0;
constexpr f32 half_turn = 3.1415927f, no_limit = std::numeric_limits<f32>::max();

// 205887 is 3.1415927 × 65536, rounded down: half_turn in fixed point, for checking limits before
// they become floats.
constexpr i64 half_turn_fixed = 205887, stiffest = 1000000000;

// --- What a joint may be ---

bool valid_frame(const Vector& axis_x, const Vector& axis_y) {
  if (!within(axis_x, 65536) || !within(axis_y, 65536)) return false;
  const FloatVector x = to_float(axis_x), y = to_float(axis_y), across = cross(x, y);
  // Lengths must exceed about 0.707, and the axes may be off square by a cosine of less than
  // 0.001, about 0.06 degrees. The length tests come first, so `normalised` is not reached with a
  // zero vector; parallel axes fail on the cross product.
  return dot(x, x) > 0.5f && dot(y, y) > 0.5f && dot(across, across) > 0.25f &&
         std::fabs(dot(normalised(x), normalised(y))) < 0.001f;
}

// `raw_y` made exactly perpendicular to `x`.
FloatVector frame_y(const FloatVector& x, const FloatVector& raw_y) { return cross(normalised(cross(x, raw_y)), x); }

bool springs(const JointAxis& axis) { return axis.motor_stiffness != 0 || axis.motor_damping != 0; }

bool valid_axis(const JointAxis& a, bool rotates) {
  if (a.mode > limited || a.motor_mode > MotorMode::position_and_velocity || !within(a.lower, -fastest, fastest) ||
      !within(a.upper, -fastest, fastest) || !within(a.motor_limit, 0, fastest)) {
    return false;
  }
  for (const i64 value : {a.motor_stiffness, a.motor_damping, a.limit_stiffness, a.limit_damping}) {
    if (!within(value, 0, stiffest)) return false;
  }
  // A position motor pulls through its spring, so with neither stiffness nor damping it would have
  // nothing to act with. The comparison relies on the position modes coming last in MotorMode.
  if (a.motor_mode >= MotorMode::position && !springs(a)) return false;
  if (a.mode != limited) return true;
  // Equal limits are refused, so an axis that must not move has to be `fixed`. Rotations must also
  // stay within half a turn either way.
  return a.lower < a.upper && (!rotates || (a.lower >= -half_turn_fixed && a.upper <= half_turn_fixed));
}

bool same_motor(const JointAxis& a, const JointAxis& b) {
  return a.motor_stiffness == b.motor_stiffness && a.motor_damping == b.motor_damping &&
         a.motor_limit == b.motor_limit && a.motor_mode == b.motor_mode;
}

// Returns the text of the first broken rule, or null when the kind can carry the profile. The axes
// are expected to have passed `valid_axis` already; this adds what depends on the kind.
const char* fault_of_kind(const JointProfile& profile) {
  const auto& axes = profile.axes;
  if (profile.kind == six_axes) return nullptr;
  if (profile.kind == hinge) {
    const JointAxis& turn = axes[rotation_x];
    if (turn.mode == fixed || (turn.mode == limited && (turn.lower > 0 || turn.upper < 0))) {
      return "Hinge rotation must be free or limited across zero";
    }
  }
  for (u32 i = 0; i < rotation_x; ++i) {
    if (axes[i].mode != fixed || axes[i].motor_mode != MotorMode::off) {
      return "Hinge and swing-twist translation axes are fixed";
    }
  }
  if (profile.kind == hinge) return nullptr;
  // The builder passes on just the upper swing limit, as a half angle, so the lower must mirror
  // it: -20000 to 20000 sums to 0 and passes, -10000 to 20000 does not. Twist is given both ends
  // and may be uneven.
  const auto lopsided = [](const JointAxis& axis) { return axis.mode == limited && axis.lower + axis.upper != 0; };
  if (lopsided(axes[rotation_y]) || lopsided(axes[rotation_z]) || !same_motor(axes[rotation_y], axes[rotation_z])) {
    return "Swing-twist requires symmetric limits and shared swing motor settings";
  }
  return nullptr;
}

// --- Making one ---

void set_spring(World::Impl& world, u32 spring, i64 stiffness, i64 damping) {
  // This mode makes the solver read the next two numbers as stiffness and damping; its other mode
  // would take the first as a frequency.
  world.run(J_SpringSettings_set_mMode_1, spring, by_stiffness);
  world.run(J_SpringSettings_set_mStiffness_1, spring, stiffness);
  world.run(J_SpringSettings_set_mDamping_1, spring, damping);
}

// The motor's settings sit inside the joint's settings, so this must run before the constraint is
// created from them. One limit fills both the force and the torque bounds, as translation axes use
// the former and rotation axes the latter.
void set_motor(World::Impl& world, u32 motor, const JointAxis& axis) {
  set_spring(world, world.run(J_MotorSettings_get_mSpringSettings_0, motor), axis.motor_stiffness, axis.motor_damping);
  const f32 limit = to_float(axis.motor_limit);
  world.run(J_MotorSettings_set_mMinForceLimit_1, motor, -limit);
  world.run(J_MotorSettings_set_mMaxForceLimit_1, motor, limit);
  world.run(J_MotorSettings_set_mMinTorqueLimit_1, motor, -limit);
  world.run(J_MotorSettings_set_mMaxTorqueLimit_1, motor, limit);
}

struct Frame {
  FloatVector x, y, z;
};

// Expects axes that passed `valid_frame`, since parallel ones would leave no direction for z. With
// x = (1, 0, 0) and y = (0.0005, 1, 0), z comes out as (0, 0, 1) and y is squared up to (0, 1, 0).
Frame make_frame(const Vector& axis_x, const Vector& axis_y) {
  const FloatVector x = normalised(to_float(axis_x)), y = to_float(axis_y);
  return {x, frame_y(x, y), normalised(cross(x, y))};
}

struct Ends {
  u32 body_a = 0, body_b = 0;  // addresses
  Frame a, b;
};

// Takes the constraint over and gives up its settings.
u32 finish(World::Impl& world, u32 settings, u32 constraint) {
  // The constraint was created while the arguments were evaluated, so the settings are no longer
  // needed. The reference added here belongs to the world's joint entry, and remove_joint gives it
  // back.
  world.run(J_Constraint_AddRef_0, constraint);
  world.run(J_ConstraintSettings___destroy___0, settings);
  return constraint;
}

u32 make_six_axes(World::Impl& world, const JointProfile& profile, const Ends& ends) {
  const u32 s = world.run(J_SixDOFConstraintSettings_SixDOFConstraintSettings_0);
  world.run(J_SixDOFConstraintSettings_set_mSpace_1, s, space_of_bodies);
  world.run(J_SixDOFConstraintSettings_set_mPosition1_1, s, world.vector(0, profile.point_a));
  world.run(J_SixDOFConstraintSettings_set_mAxisX1_1, s, world.vector(0, ends.a.x));
  world.run(J_SixDOFConstraintSettings_set_mAxisY1_1, s, world.vector(0, ends.a.y));
  world.run(J_SixDOFConstraintSettings_set_mPosition2_1, s, world.vector(0, profile.point_b));
  world.run(J_SixDOFConstraintSettings_set_mAxisX2_1, s, world.vector(0, ends.b.x));
  world.run(J_SixDOFConstraintSettings_set_mAxisY2_1, s, world.vector(0, ends.b.y));
  world.run(J_SixDOFConstraintSettings_set_mSwingType_1, s, pyramid);
  for (u32 i = 0; i < profile.axes.size(); ++i) {
    const JointAxis& axis = profile.axes[i];
    // The solver takes a minimum above the maximum to mean a fixed axis, hence the reversed
    // extremes; the same extremes in rising order mean a free one.
    const f32 low = axis.mode == fixed ? no_limit : axis.mode == free ? -no_limit : to_float(axis.lower);
    const f32 high = axis.mode == fixed ? -no_limit : axis.mode == free ? no_limit : to_float(axis.upper);
    world.run(J_SixDOFConstraintSettings_set_mMaxFriction_2, s, i, 0);
    world.run(J_SixDOFConstraintSettings_set_mLimitMin_2, s, i, low);
    world.run(J_SixDOFConstraintSettings_set_mLimitMax_2, s, i, high);
    set_motor(world, world.run(J_SixDOFConstraintSettings_get_mMotorSettings_1, s, i), axis);
    // The solver has limit springs for the three translation axes alone, so a rotation index would
    // run past them.
    if (i >= rotation_x) continue;
    set_spring(world, world.run(J_SixDOFConstraintSettings_get_mLimitsSpringSettings_1, s, i), axis.limit_stiffness,
               axis.limit_damping);
  }
  const u32 joint = finish(world, s, world.run(J_SixDOFConstraintSettings_Create_2, s, ends.body_a, ends.body_b));
  // Motor modes are state of the finished constraint, not of its settings, so they can only be set
  // after Create.
  for (u32 i = 0; i < profile.axes.size(); ++i) {
    world.run(J_SixDOFConstraint_SetMotorState_2, joint, i, profile.axes[i].motor_mode);
  }
  return joint;
}

u32 make_hinge(World::Impl& world, const JointProfile& profile, const Ends& ends) {
  const JointAxis& turn = profile.axes[rotation_x];
  const u32 s = world.run(J_HingeConstraintSettings_HingeConstraintSettings_0);
  world.run(J_HingeConstraintSettings_set_mSpace_1, s, space_of_bodies);
  world.run(J_HingeConstraintSettings_set_mPoint1_1, s, world.vector(0, profile.point_a));
  world.run(J_HingeConstraintSettings_set_mHingeAxis1_1, s, world.vector(0, ends.a.x));
  world.run(J_HingeConstraintSettings_set_mNormalAxis1_1, s, world.vector(0, ends.a.y));
  world.run(J_HingeConstraintSettings_set_mPoint2_1, s, world.vector(0, profile.point_b));
  world.run(J_HingeConstraintSettings_set_mHingeAxis2_1, s, world.vector(0, ends.b.x));
  world.run(J_HingeConstraintSettings_set_mNormalAxis2_1, s, world.vector(0, ends.b.y));
  // A free hinge gets the whole range from -half_turn to half_turn; a fixed one was already
  // refused by `fault_of_kind`.
  world.run(J_HingeConstraintSettings_set_mLimitsMin_1, s, turn.mode == limited ? to_float(turn.lower) : -half_turn);
  world.run(J_HingeConstraintSettings_set_mLimitsMax_1, s, turn.mode == limited ? to_float(turn.upper) : half_turn);
  world.run(J_HingeConstraintSettings_set_mMaxFrictionTorque_1, s, 0);
  set_motor(world, world.run(J_HingeConstraintSettings_get_mMotorSettings_0, s), turn);
  const u32 joint = finish(world, s, world.run(J_HingeConstraintSettings_Create_2, s, ends.body_a, ends.body_b));
  world.run(J_HingeConstraint_SetMotorState_1, joint, turn.motor_mode);
  return joint;
}

u32 make_swing_twist(World::Impl& world, const JointProfile& profile, const Ends& ends) {
  const JointAxis &twist = profile.axes[rotation_x], &swing = profile.axes[rotation_y];
  // Free yields a positive half turn whichever limit is passed in, so the twist minimum below
  // handles that case itself.
  const auto reach = [](const JointAxis& axis, i64 limit) {
    return axis.mode == fixed ? 0 : axis.mode == free ? half_turn : to_float(limit);
  };
  const u32 s = world.run(J_SwingTwistConstraintSettings_SwingTwistConstraintSettings_0);
  world.run(J_SwingTwistConstraintSettings_set_mSpace_1, s, space_of_bodies);
  world.run(J_SwingTwistConstraintSettings_set_mPosition1_1, s, world.vector(0, profile.point_a));
  world.run(J_SwingTwistConstraintSettings_set_mTwistAxis1_1, s, world.vector(0, ends.a.x));
  // The plane axis is the frame's z, where the other kinds pass y. A swing about y then moves the
  // twist axis within the plane and one about z moves it out, which matches the two cone angles
  // below.
  world.run(J_SwingTwistConstraintSettings_set_mPlaneAxis1_1, s, world.vector(0, ends.a.z));
  world.run(J_SwingTwistConstraintSettings_set_mPosition2_1, s, world.vector(0, profile.point_b));
  world.run(J_SwingTwistConstraintSettings_set_mTwistAxis2_1, s, world.vector(0, ends.b.x));
  world.run(J_SwingTwistConstraintSettings_set_mPlaneAxis2_1, s, world.vector(0, ends.b.z));
  world.run(J_SwingTwistConstraintSettings_set_mSwingType_1, s, cone);
  world.run(J_SwingTwistConstraintSettings_set_mTwistMinAngle_1, s,
            twist.mode == free ? -half_turn : reach(twist, twist.lower));
  world.run(J_SwingTwistConstraintSettings_set_mTwistMaxAngle_1, s, reach(twist, twist.upper));
  world.run(J_SwingTwistConstraintSettings_set_mPlaneHalfConeAngle_1, s, reach(swing, swing.upper));
  world.run(J_SwingTwistConstraintSettings_set_mNormalHalfConeAngle_1, s,
            reach(profile.axes[rotation_z], profile.axes[rotation_z].upper));
  world.run(J_SwingTwistConstraintSettings_set_mMaxFrictionTorque_1, s, 0);
  // One motor drives both swing axes. It is taken from y, and `same_motor` has made sure that z
  // asks for the same.
  set_motor(world, world.run(J_SwingTwistConstraintSettings_get_mSwingMotorSettings_0, s), swing);
  set_motor(world, world.run(J_SwingTwistConstraintSettings_get_mTwistMotorSettings_0, s), twist);
  const u32 joint = finish(world, s, world.run(J_SwingTwistConstraintSettings_Create_2, s, ends.body_a, ends.body_b));
  world.run(J_SwingTwistConstraint_SetTwistMotorState_1, joint, twist.motor_mode);
  world.run(J_SwingTwistConstraint_SetSwingMotorState_1, joint, swing.motor_mode);
  return joint;
}

WordWriter joint_record(const JointProfile& p) {
  WordWriter out;
  // The leading 2 tells this record from a removal, which begins with 4. The profile's fixed-point
  // values are written, not the floats handed to the solver: 4 words, 6 vectors of 3 and 6 axes of
  // 9 make 76 values.
  out.word(2);
  out.word(p.kind);
  out.word(p.body_a);
  out.word(p.body_b);
  for (const Vector& v : {p.point_a, p.point_b, p.axis_x_a, p.axis_y_a, p.axis_x_b, p.axis_y_b}) out.scalars(v);
  for (const JointAxis& axis : p.axes) {
    out.word(axis.mode);
    out.scalars(std::array{axis.lower, axis.upper, axis.motor_stiffness, axis.motor_damping, axis.motor_limit});
    out.word(static_cast<u64>(axis.motor_mode));
    out.scalars(std::array{axis.limit_stiffness, axis.limit_damping});
  }
  return out;
}

// The turn about the hinge that `rotation` holds.
f32 hinge_angle(const FloatRotation& rotation) {
  // A turn by a about x has x = sin(a/2) and w = cos(a/2), so the ratio is tan(a/2). A quarter
  // turn gives 0.7071 / 0.7071 = 1, whose arc tangent 0.785 doubles to 1.571. At w = 0 the ratio
  // does not exist and the turn is exactly half.
  return rotation.w == 0 ? half_turn : 2 * arc_tangent(rotation.x / rotation.w);
}

}  // namespace

// --- What stands behind a joint ---

const World::Impl::JointEntry* World::Impl::live_joint(u32 joint) const {
  // add_joint only appends and remove_joint leaves the entry in place, so an old handle finds its
  // own dead entry, not a newer joint.
  return joint < joints.size() && joints[joint].live ? &joints[joint] : nullptr;
}

u32 World::Impl::body_address(u32 body) {
  // no_handle stands for the world itself, for which the solver keeps an immovable body. Other
  // handles index `bodies` unchecked, so the caller must have passed them through `live_body`.
  if (body == no_handle) return run(J_JoltInterface_sGetFixedToWorldBody_0);
  return run(J_BodyLockInterfaceNoLock_TryGetBody_1, locks, body_id(bodies[body].id));
}

// A sleeping body might not follow a changed motor or target until something else woke it. The
// world end of a joint has no body to wake.
void World::Impl::wake(const JointProfile& joint) {
  for (const u32 body : {joint.body_b, joint.body_a}) {
    if (body != no_handle) run(J_BodyInterface_ActivateBody_1, body_interface, body_id(bodies[body].id));
  }
}

// The twelve places are laid out alike for the three kinds: 0 to 2 position, 3 to 5 rotation, 6 to
// 8 translation motor, 9 to 11 rotation motor. Places a kind has no value for stay 0, so a hinge
// fills 0 to 3 and 9.
std::array<f32, 12> World::Impl::impulses_of(const JointEntry& joint) {
  const u32 c = joint.constraint;
  std::array<f32, 12> result{};
  const auto take = [&](u32 first, u32 address) {
    const FloatVector v = vector_at(address);
    result[first] = v.x;
    result[first + 1] = v.y;
    result[first + 2] = v.z;
  };
  if (joint.profile.kind == six_axes) {
    take(0, run(J_SixDOFConstraint_GetTotalLambdaPosition_0, c));
    take(3, run(J_SixDOFConstraint_GetTotalLambdaRotation_0, c));
    take(6, run(J_SixDOFConstraint_GetTotalLambdaMotorTranslation_0, c));
    take(9, run(J_SixDOFConstraint_GetTotalLambdaMotorRotation_0, c));
  } else if (joint.profile.kind == hinge) {
    take(0, run(J_HingeConstraint_GetTotalLambdaPosition_0, c));
    result[3] = run(J_HingeConstraint_GetTotalLambdaRotationLimits_0, c);
    result[9] = run(J_HingeConstraint_GetTotalLambdaMotor_0, c);
  } else {
    take(0, run(J_SwingTwistConstraint_GetTotalLambdaPosition_0, c));
    result[3] = run(J_SwingTwistConstraint_GetTotalLambdaTwist_0, c);
    result[4] = run(J_SwingTwistConstraint_GetTotalLambdaSwingY_0, c);
    result[5] = run(J_SwingTwistConstraint_GetTotalLambdaSwingZ_0, c);
    take(9, run(J_SwingTwistConstraint_GetTotalLambdaMotor_0, c));
  }
  return result;
}

// --- World ---

u32 World::add_joint(const JointProfile& profile) {
  Impl& world = *impl_;
  const auto refuse = [&](const char* text) {
    world.refuse(text);
    return no_handle;
  };
  // Only body_a may be the world; body_b must be a live body.
  const bool to_world = profile.body_a == no_handle;
  if (!world.live_body(profile.body_b) ||
      (!to_world && (profile.body_a == profile.body_b || !world.live_body(profile.body_a))) ||
      profile.kind > swing_twist || !within(profile.point_a, fastest) || !within(profile.point_b, fastest) ||
      !valid_frame(profile.axis_x_a, profile.axis_y_a) || !valid_frame(profile.axis_x_b, profile.axis_y_b)) {
    return refuse("Invalid rigid-body joint frame");
  }
  for (u32 i = 0; i < profile.axes.size(); ++i) {
    if (!valid_axis(profile.axes[i], i >= rotation_x)) return refuse("Invalid rigid-body joint axis");
  }
  // This is the last refusal, and it comes before the first solver object is made, so a refused
  // joint leaves nothing to undo.
  if (const char* fault = fault_of_kind(profile)) return refuse(fault);

  const Ends ends{world.body_address(profile.body_a), world.body_address(profile.body_b),
                  make_frame(profile.axis_x_a, profile.axis_y_a), make_frame(profile.axis_x_b, profile.axis_y_b)};
  const auto make = profile.kind == six_axes ? make_six_axes : profile.kind == hinge ? make_hinge : make_swing_twist;
  const u32 constraint = make(world, profile, ends);
  world.run(J_PhysicsSystem_AddConstraint_1, world.system, constraint);
  for (const u32 body : {profile.body_a, profile.body_b}) {
    if (body == no_handle) continue;
    world.run(J_BodyInterface_ActivateBody_1, world.body_interface, world.body_id(world.bodies[body].id));
  }
  world.joints.push_back({constraint, profile, true});
  world.record(joint_record(profile));
  world.last_error.clear();
  return static_cast<u32>(world.joints.size() - 1);
}

bool World::set_joint_target(u32 joint, const JointTarget& target) {
  Impl& world = *impl_;
  const Impl::JointEntry* entry = world.live_joint(joint);
  if (!entry || !within(target.position, fastest) || !valid_rotation(target.rotation) ||
      !within(target.linear_velocity, fastest) || !within(target.angular_velocity, fastest)) {
    return world.refuse("Invalid rigid-body motor target");
  }
  const u32 c = entry->constraint;
  if (entry->profile.kind == six_axes) {
    world.run(J_SixDOFConstraint_SetTargetPositionCS_1, c, world.vector(0, target.position));
    world.run(J_SixDOFConstraint_SetTargetOrientationCS_1, c, world.rotation(target.rotation));
    world.run(J_SixDOFConstraint_SetTargetVelocityCS_1, c, world.vector(0, target.linear_velocity));
    world.run(J_SixDOFConstraint_SetTargetAngularVelocityCS_1, c, world.vector(0, target.angular_velocity));
  } else if (entry->profile.kind == hinge) {
    // Only the turn about x counts for a hinge. A target beyond the limits is pulled to the nearer
    // one: with limits of -0.5 and 0.5, an angle of 1.2 becomes 0.5.
    f32 angle = hinge_angle(to_float(target.rotation));
    if (world.run(J_HingeConstraint_HasLimits_0, c) & 1) {
      angle = std::min(std::max(angle, world.run(J_HingeConstraint_GetLimitsMin_0, c)),
                       world.run(J_HingeConstraint_GetLimitsMax_0, c));
    }
    world.run(J_HingeConstraint_SetTargetAngle_1, c, angle);
    world.run(J_HingeConstraint_SetTargetAngularVelocity_1, c, to_float(target.angular_velocity[0]));
  } else {
    world.run(J_SwingTwistConstraint_SetTargetOrientationCS_1, c, world.rotation(target.rotation));
    world.run(J_SwingTwistConstraint_SetTargetAngularVelocityCS_1, c, world.vector(0, target.angular_velocity));
  }
  world.wake(entry->profile);
  world.last_error.clear();
  return true;
}

bool World::set_joint_motor(u32 joint, u32 axis, MotorMode mode) {
  Impl& world = *impl_;
  const Impl::JointEntry* entry = world.live_joint(joint);
  if (!entry || mode > MotorMode::position_and_velocity || axis > rotation_z) {
    return world.refuse("Invalid rigid-body motor mode");
  }
  // The rule of `valid_axis` is needed again here, because a joint may be made with its motor off
  // and no spring.
  if (mode >= MotorMode::position && !springs(entry->profile.axes[axis])) {
    return world.refuse("Position motor has no spring or damper");
  }
  const u32 c = entry->constraint;
  if (entry->profile.kind == six_axes) {
    world.run(J_SixDOFConstraint_SetMotorState_2, c, axis, mode);
  } else if (entry->profile.kind == hinge && axis == rotation_x) {
    world.run(J_HingeConstraint_SetMotorState_1, c, mode);
  } else if (entry->profile.kind == swing_twist && axis == rotation_x) {
    world.run(J_SwingTwistConstraint_SetTwistMotorState_1, c, mode);
  } else if (entry->profile.kind == swing_twist && axis > rotation_x) {
    // Axes 4 and 5 switch the same motor, so setting one sets both.
    world.run(J_SwingTwistConstraint_SetSwingMotorState_1, c, mode);
  } else {
    return world.refuse("Unsupported motor axis for joint kind");
  }
  world.wake(entry->profile);
  world.last_error.clear();
  return true;
}

bool World::remove_joint(u32 joint) {
  Impl& world = *impl_;
  const Impl::JointEntry* entry = world.live_joint(joint);
  if (!entry) return world.refuse("Unknown rigid-body joint");
  // The constraint leaves the system before its reference is released, since its address must not
  // be used after that.
  world.run(J_PhysicsSystem_RemoveConstraint_1, world.system, entry->constraint);
  world.run(J_Constraint_Release_0, entry->constraint);
  world.joints[joint].live = false;
  WordWriter record;
  record.word(4);
  record.word(joint);
  world.record(record);
  return true;
}

// Gives the joint's impulses in fixed point, in the layout of `impulses_of`. With no state to
// return for an unknown or removed joint, it throws.
auto World::joint_state(u32 joint) const -> JointState {
  const Impl::JointEntry* entry = impl_->live_joint(joint);
  if (!entry) throw std::out_of_range("Unknown rigid-body joint");
  const auto impulses = impl_->impulses_of(*entry);
  JointState state;
  std::transform(impulses.begin(), impulses.end(), state.begin(), to_fixed);
  return state;
}

bool World::contains_joint(u32 joint) const { return impl_->live_joint(joint) != nullptr; }

// Gives the profile as it was passed to add_joint; set_joint_motor does not write its mode back
// into it.
auto World::joint_profile(u32 joint) const -> std::optional<JointProfile> {
  const Impl::JointEntry* entry = impl_->live_joint(joint);
  return entry ? std::optional(entry->profile) : std::nullopt;
}

}  // namespace zq::sim::rigid_dynamics
