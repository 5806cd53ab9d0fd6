// Motion: scripts drive the joints of pieces.
#include "base/ascii.h"
#include "base/measures.h"
#include "sim/models/physics/articulation-poses.h"

namespace zq::sim::model_runtime {

using namespace rigid_dynamics;

namespace {

constexpr u32 rotation_x = 3;  // joint axes: translation x, y, z, rotation x, y, z

enum Opcode : u32 {
  op_move = 0x10001000,
  op_turn = 0x10002000,
  op_spin = 0x10003000,
  op_stop_spin = 0x10004000,
  op_move_now = 0x1000B000,
  op_turn_now = 0x1000C000,
};

// --- Steps of one tick ---

i32 scaled(i32 speed, i64 factor) { return static_cast<i32>(speed * factor / fixed_one); }

// The same without losing what is less than one unit.
i32 scaled(i32 speed, i64 factor, u32& fraction) {
  // The low 16 bits of the product are the part of a unit still owed. Speed 3 at half pace gives
  // 98304: one unit now, 32768 kept. The next tick gives 131072: two units and nothing kept.
  const i64 whole = factor * std::abs(i64{speed}) + fraction;
  fraction = static_cast<u32>(whole & 0xFFFF);
  return static_cast<i32>(std::min<i64>(whole >> 16, 0x7FFFFFFF));
}

// Lands on the target itself once within a step, so a joint does not swing around it. The
// difference comes in separately because an angle may have to go the other way round.
i32 stepped(i32 value, i32 target, i64 difference, i64 step) {
  step = std::abs(step);
  if (std::abs(difference) <= step) return target;
  return static_cast<i32>(value + (difference > 0 ? step : -step));
}
i32 moved_towards(i32 value, i32 target, i64 step) { return stepped(value, target, i64{target} - value, step); }
// Narrowing to 16 bits wraps the difference at a full turn of 65536. From 65000 to 500 it is
// -64500, which becomes 1036, so the angle rises through the full turn instead of going back.
i32 turned_towards(i32 value, i32 target, i64 step) {
  return stepped(value, target, static_cast<i16>(target - value), step);
}

// Must run before turn_speed is used in a tick. An acceleration of zero reaches the target speed
// at once; otherwise its sign does not matter, as moved_towards takes the magnitude.
void ramp_spin(ArticulationMotorState& motor, u32 axis) {
  i32& speed = motor.turn_speed[axis];
  const i32 target = motor.spin_target[axis], change = motor.spin_acceleration[axis];
  speed = change == 0 ? target : moved_towards(speed, target, change);
}

// --- Commands of the script ---

struct Command {
  i32 value = 0;  // as given
  i32 per_tick = 0, speed = 0, acceleration = 0;
  bool synced = false, immediate = false;
};

i32 per_tick(i32 value, i32 time_scale) { return static_cast<i32>(i64{value} * time_scale / ticks_a_second); }

void command_move(ArticulationMotorState& motor, u32 axis, const Command& c, i32 speed) {
  motor.move_target[axis] = c.value;
  motor.move_speed[axis] = speed;
  motor.move_synced[axis] = c.synced;
  motor.move_immediate[axis] = c.immediate;
}

// Clearing spinning is what ends a spin; advance_turn would otherwise go on adding the speed and
// pass the target by.
void command_turn(ArticulationMotorState& motor, u32 axis, const Command& c, i32 speed) {
  motor.turn_target[axis] = c.value;
  motor.turn_speed[axis] = speed;
  motor.spinning[axis] = 0;
  motor.turn_synced[axis] = c.synced;
  motor.turn_immediate[axis] = c.immediate;
}

void command_spin(ArticulationMotorState& motor, u32 axis, const Command& c, bool starts) {
  motor.spinning[axis] = 1;
  motor.turn_synced[axis] = c.synced;
  motor.turn_immediate[axis] = 0;
  motor.spin_target[axis] = c.per_tick;
  motor.spin_acceleration[axis] = c.acceleration;
  if (starts) motor.turn_speed[axis] = c.speed;
}

Vector cross(const Vector& a, const Vector& b) {
  const auto part = [](i64 p, i64 q, i64 r, i64 s) { return saturated((i128{p} * q - i128{r} * s) / fixed_one); };
  return {part(a[1], b[2], a[2], b[1]), part(a[2], b[0], a[0], b[2]), part(a[0], b[1], a[1], b[0])};
}

// How fast a body's own origin moves, where the solver tells how fast its centre of mass does.
Vector origin_velocity(const BodyState& body, const Vector& centre) {
  // The centre is in the body's frame, so it is rotated into the world first. Turning at 1 about y
  // with the centre 1 along x, the cross product is -1 along z, so a resting centre means an
  // origin moving at +1 along z.
  return difference(body.linear_velocity, cross(body.angular_velocity, rotate_vector(body.rotation, centre)));
}

// --- Driving a joint ---

void follow_script(ArticulationMotorState& motor, PieceState& piece, i64 gait_scale) {
  // The goals here are source_position and source_angle, not move_target and turn_target, and a
  // spin changes just how fast the angle nears its goal. The kept fractions let a slow gait add up
  // to whole units.
  for (u32 i = 0; i < 3; ++i) {
    const i32 step = scaled(motor.move_speed[i], motor.move_synced[i] ? gait_scale : fixed_one, motor.move_fraction[i]);
    motor.position[i] = moved_towards(motor.position[i], motor.source_position[i], step);
    if (motor.spinning[i]) ramp_spin(motor, i);
    const i32 turn = scaled(motor.turn_speed[i], motor.turn_synced[i] ? gait_scale : fixed_one, motor.turn_fraction[i]);
    motor.angle[i] = turned_towards(motor.angle[i], motor.source_angle[i], turn);
  }
  piece.move = {motor.position[0], motor.position[1], motor.position[2]};
  piece.turn = {static_cast<u16>(motor.angle[2]), static_cast<u16>(motor.angle[1]), static_cast<u16>(motor.angle[0])};
  piece.pose_mark = 0;
}

// An unsynced move ignores both the gait and `held`. A synced one waits while held and otherwise
// runs at the gait's pace, unless it is immediate.
void advance_move(const Instance& instance, ArticulationMotorState& motor, u32 axis, bool held, JointTarget& target) {
  i32& position = motor.position[axis];
  const i32 before = position;
  if (!motor.move_synced[axis]) {
    position = moved_towards(position, motor.move_target[axis], motor.move_speed[axis]);
  } else if (!held) {
    const i64 factor = motor.move_immediate[axis] ? fixed_one : instance.gait_scale;
    position = moved_towards(position, motor.move_target[axis], scaled(motor.move_speed[axis], factor));
    if (instance.balance_mode && position != before) motor.moving = 1;
  }
  const WorldScale scale = instance.articulation_profile.scale;
  // The joint's z runs against the script's, so a move of +2 becomes a target of -2. Position and
  // velocity must take the same sign, or the motor would work against itself.
  const i64 side = axis == 2 ? -1 : 1;
  target.position[axis] = side * world_to_metres(position, scale);
  const bool arrived = position == motor.move_target[axis];
  target.linear_velocity[axis] = arrived ? 0 : side * world_velocity_to_si(position - before, scale);
}

void advance_turn(const Instance& instance, ArticulationMotorState& motor, u32 axis, bool held, JointTarget& target) {
  if (motor.spinning[axis]) ramp_spin(motor, axis);
  const bool paced = motor.turn_synced[axis] && !motor.turn_immediate[axis];
  const i32 step = scaled(motor.turn_speed[axis], paced ? instance.gait_scale : fixed_one);
  i32& angle = motor.angle[axis];
  const i32 before = angle;
  i64 speed = 0;
  if (motor.spinning[axis]) {
    // A spin has no angle to stop at and goes on even when held. The sum may run past a full turn;
    // rotation_of keeps its low 16 bits.
    angle += step;
    speed = angle_word_to_radians(static_cast<i32>(step * ticks_a_second));
  } else if (!held || !motor.turn_synced[axis]) {
    angle = turned_towards(angle, motor.turn_target[axis], step);
  }
  if (!motor.spinning[axis] && angle != motor.turn_target[axis]) {
    speed = angle_word_to_radians(static_cast<i32>(static_cast<i16>(angle - before) * ticks_a_second));
  }
  if (instance.balance_mode && motor.turn_synced[axis] && angle != before) motor.moving = 1;
  target.angular_velocity[axis] = axis == 0 ? -speed : speed;
}

Quaternion rotation_of(i32 z, i32 y, i32 x) {
  return model_rotation(static_cast<i16>(z), static_cast<i16>(y), static_cast<i16>(x));
}

// A piece on the root body moves in the frame of the game, not of the body that leans.
void express_on_root(const Instance& instance, u32 piece, const BodyState& root, JointTarget& target) {
  const ArticulationMotorState& motor = instance.motor_states[piece];
  const FixedVector3& offset = instance.model->objects[instance.pieces[piece].object].offset;
  const WorldScale scale = instance.articulation_profile.scale;
  const auto [z, y, x] = model_angles(root.rotation);
  const Quaternion into_root = conjugate(root.rotation);
  // The script's angles are added to the root's own, and the root's rotation is then taken off,
  // because the joint wants its target in the root's frame.
  target.rotation = multiply(into_root, rotation_of(z + motor.angle[2], y + motor.angle[1], x + motor.angle[0]));
  const Vector place{target.position[0] - world_to_metres(offset.x, scale),
                     target.position[1] + world_to_metres(offset.y, scale),
                     target.position[2] + world_to_metres(offset.z, scale)};
  target.position = difference(rotate_vector(into_root, place), instance.bindings[piece].anchor);
  target.linear_velocity = rotate_vector(into_root, target.linear_velocity);
}

// Counts down, so call it once a tick for a foot. With contact_hold_ticks of 3, the two ticks
// after the last contact still count as standing (3 to 2, 2 to 1) and the third does not. A
// stepping foot loses its hold at once, even while it touches the ground.
bool stands(Instance& instance, u32 foot) {
  ArticulationMotorState& motor = instance.motor_states[foot];
  if (static_cast<i32>(foot) == instance.stepping_piece) {
    motor.contact_hold = 0;
    return false;
  }
  if (instance.articulation_world->had_ground_contact(instance.bindings[foot].body)) {
    motor.contact_hold = instance.articulation_profile.contact_hold_ticks;
    return true;
  }
  if (motor.contact_hold > 0) --motor.contact_hold;
  return motor.contact_hold > 0;
}

// Climbs from the foot and stops at the root piece or a pelvis before looking at its flag, so a
// pelvis that moves alone does not count as a moving leg.
bool leg_moves(const Instance& instance, u32 piece) {
  for (; piece != no_piece_index; piece = instance.bindings[piece].parent) {
    const std::string name = base::lower(instance.model->objects[instance.pieces[piece].object].name);
    if (profile_of(instance, piece).role == root_piece || name.find("pelvis") != std::string::npos) return false;
    if (instance.motor_states[piece].moving) return true;
  }
  return false;
}

// The wish is a foot level in the world with the root's heading, so the parent's own motion is
// taken off. With the parent turning at (1, 2, 3) and the root at 5 about y, that leaves (-1, 3,
// -3), still to be rotated into the parent's frame.
void plant_foot(const Instance& instance, u32 foot, const BodyState& root, JointTarget& target) {
  const BodyState parent = instance.articulation_world->body_state(parent_body(instance, instance.bindings[foot]));
  const Quaternion into_parent = conjugate(parent.rotation);
  const Vector &turns = parent.angular_velocity, &root_turns = root.angular_velocity;
  target.rotation = multiply(into_parent, rotation_of(0, model_angles(root.rotation)[1], 0));
  target.angular_velocity = rotate_vector(into_parent, {-turns[0], root_turns[1] - turns[1], -turns[2]});
}

}  // namespace

bool Instance::source_reference_piece(u32 piece) const {
  return articulation_world && piece < pieces.size() && profile_of(*this, piece).source_driven;
}

void Instance::set_gait_scale(i64 scale) { gait_scale = std::clamp<i64>(scale, 0, fixed_one); }

// Stores an order for prepare_articulation to carry out. For a source piece the result is true
// just for instant orders, whose goal is also written here. A piece with a body refuses an instant
// order that is not synced.
bool Instance::physical_motion(u32 piece, u32 axis, u32 opcode, i32 value, i32 speed, i32 acceleration, i32 time_scale,
                               bool synced) {
  const bool immediate = opcode == op_move_now || opcode == op_turn_now;
  if (!articulation_world || piece >= pieces.size() || axis > 2 || (time_scale <= 0 && !immediate)) return false;
  const bool moves = opcode == op_move || opcode == op_move_now, turns = opcode == op_turn || opcode == op_turn_now;
  const Command command{
      value,    per_tick(value, time_scale), per_tick(speed, time_scale), per_tick(acceleration, time_scale), synced,
      immediate};
  const i32 move_speed = immediate
                             ? si_velocity_to_world(articulation_profile.instant_move_speed, articulation_profile.scale)
                             : command.speed;
  const i32 turn_speed =
      immediate ? static_cast<i32>(radians_to_angle_word(articulation_profile.instant_turn_speed) / ticks_a_second)
                : command.speed;
  ArticulationMotorState& motor = motor_states[piece];

  if (source_reference_piece(piece)) {
    // A synced instant order waits for source_frame_duration to give it a speed that fits its
    // frame. With -1 it waits for nothing, so a later duration cannot overwrite its speed.
    const i32 frame = synced && immediate ? static_cast<i32>(gait_frame) : -1;
    if (moves) {
      command_move(motor, axis, command, move_speed);
      motor.move_frame[axis] = frame;
      motor.move_fraction[axis] = 0;
      if (immediate) motor.source_position[axis] = value;
    } else if (turns) {
      command_turn(motor, axis, command, turn_speed);
      motor.turn_frame[axis] = frame;
      motor.turn_fraction[axis] = 0;
      if (immediate) motor.source_angle[axis] = value;
    } else {
      command_spin(motor, axis, command, opcode == op_spin);
      motor.turn_frame[axis] = -1;
    }
    return immediate;
  }

  if (!has_body(*this, piece) || (immediate && !synced)) return false;
  if (moves) {
    command_move(motor, axis, command, move_speed);
    return true;
  }
  if (turns) {
    command_turn(motor, axis, command, turn_speed);
  } else if (opcode == op_spin || opcode == op_stop_spin) {
    command_spin(motor, axis, command, opcode == op_spin);
  } else {
    return false;
  }
  // A turn after a spin needs position control back, and a spin must drop it, or the motor would
  // hold the old angle. Moves have returned by now and leave the mode alone.
  return articulation_world->set_joint_motor(bindings[piece].joint, rotation_x + axis,
                                             turns ? MotorMode::position_and_velocity : MotorMode::velocity);
}

// The body must be nearly still beside its parent and its pose near the target. The first test
// alone would accept a joint that has not started, the second one that swings through. A piece
// without a body has nothing to wait for.
bool Instance::physical_motion_complete(u32 piece, u32 axis, bool turn) const {
  if (!articulation_world || axis > 2 || !has_body(*this, piece)) return true;
  const ArticulationBinding& binding = bindings[piece];
  const ArticulationMotorState& motor = motor_states[piece];
  const BodyState body = articulation_world->body_state(binding.body);
  const BodyState parent = articulation_world->body_state(parent_body(*this, binding));
  Vector relative;
  if (turn) {
    relative = difference(body.angular_velocity, parent.angular_velocity);
  } else {
    const Vector& centre =
        binding.parent == no_handle ? articulation_profile.root.offset : profile_of(*this, binding.parent).body.offset;
    // A turning parent carries the child's origin along. At 1 radian a second and 2 metres away
    // that is 2 metres a second, which would look like motion of the joint.
    const Vector carried = cross(parent.angular_velocity, difference(body.position, parent.position));
    relative = difference(origin_velocity(body, binding.centre), sum(origin_velocity(parent, centre), carried));
  }
  const i64 speed = rotate_vector(conjugate(parent.rotation), relative)[axis];
  if (std::abs(speed) > articulation_profile.rest_speed) return false;

  const PieceState& state = pieces[piece];
  if (!turn) {
    const i32 at = std::array{state.move.x, state.move.y, state.move.z}[axis];
    return std::abs(world_to_metres(motor.move_target[axis] - at, articulation_profile.scale)) <=
           articulation_profile.move_tolerance;
  }
  if (motor.spinning[axis]) return motor.spin_target[axis] == 0;
  const u16 at = std::array{state.turn.x, state.turn.y, state.turn.z}[axis];
  // Wraps before measuring: 100 against 65500 is 136 apart, not 65400.
  return std::abs(angle_word_to_radians(static_cast<i16>(motor.turn_target[axis] - at))) <=
         articulation_profile.turn_tolerance;
}

// Puts the bodies of the piece and of those beneath it where the script's pose has them. Just the
// piece itself gets a new motor state; those beneath keep their orders.
void Instance::physical_instant(u32 piece) {
  if (!articulation_world || piece >= pieces.size()) return;
  const std::vector<BodyState> poses = source_poses(*this, articulation_world->body_state(articulation_root));
  for (u32 i = 0; i < pieces.size(); ++i) {
    u32 above = i;
    while (above != no_piece_index && above != piece) above = pieces[above].parent;
    if (above == piece && has_body(*this, i)) articulation_world->reset_body(bindings[i].body, poses[i]);
  }
  if (!has_body(*this, piece)) return;
  const PieceState& state = pieces[piece];
  ArticulationMotorState motor;
  motor.move_target = motor.position = {state.move.x, state.move.y, state.move.z};
  motor.turn_target = motor.angle = {state.turn.x, state.turn.y, state.turn.z};
  motor_states[piece] = motor;
  for (u32 axis = 0; axis < 3; ++axis) {
    articulation_world->set_joint_motor(bindings[piece].joint, rotation_x + axis, MotorMode::position_and_velocity);
  }
}

void Instance::source_frame_duration(u32 frame, u32 ticks) {
  constexpr u32 last_frame = 7;
  if (frame > last_frame || !articulation_world) return;
  const i64 count = ticks < 3 ? 2 : ticks;
  // Rounds up so that the way is covered in time at full gait. For 10 units in 4 ticks, (10 + 3) /
  // 4 is 3, and the steps are 3, 3, 3, 1; rounding down would leave 2 units over.
  const auto spread = [count](i64 way) { return static_cast<i32>((std::abs(way) + count - 1) / count); };
  for (u32 piece = 0; piece < pieces.size(); ++piece) {
    if (!source_reference_piece(piece)) continue;
    ArticulationMotorState& motor = motor_states[piece];
    for (u32 i = 0; i < 3; ++i) {
      if (motor.move_frame[i] == static_cast<i32>(frame)) {
        motor.move_speed[i] = spread(i64{motor.source_position[i]} - motor.position[i]);
        motor.move_frame[i] = -1;
      }
      if (motor.turn_frame[i] == static_cast<i32>(frame)) {
        motor.turn_speed[i] = spread(static_cast<i16>(motor.source_angle[i] - motor.angle[i]));
        motor.turn_frame[i] = -1;
      }
    }
  }
}

// One call is one tick: motor speeds are per tick, so a second call would carry the script on
// twice. False means that at least one joint refused its target.
bool Instance::prepare_articulation() {
  if (!articulation_world) return true;
  const BodyState root = articulation_world->body_state(articulation_root);
  bool taken = true;
  for (u32 piece = 0; piece < pieces.size(); ++piece) {
    ArticulationMotorState& motor = motor_states[piece];
    if (source_reference_piece(piece)) {
      follow_script(motor, pieces[piece], gait_scale);
      transforms_dirty = true;
      continue;
    }
    if (!has_body(*this, piece)) continue;
    if (!balance_mode) motor.moving = 0;
    const bool held = piece < balance_driven.size() && balance_driven[piece];
    JointTarget target;
    for (u32 axis = 0; axis < 3; ++axis) {
      advance_move(*this, motor, axis, held, target);
      advance_turn(*this, motor, axis, held, target);
    }
    target.rotation = rotation_of(motor.angle[2], motor.angle[1], motor.angle[0]);
    if (pieces[piece].parent == no_piece_index) express_on_root(*this, piece, root, target);
    if (profile_of(*this, piece).role == foot) {
      // Asked before the other conditions, so that the contact hold refills and runs down outside
      // balance mode too.
      const bool grounded = stands(*this, piece);
      if (grounded && balance_mode && articulation_profile.balance_enabled && leg_moves(*this, piece)) {
        plant_foot(*this, piece, root, target);
      }
      // Bounds how far a foot's target turns in a tick, so planting or releasing it does not jerk
      // the leg. The speed is cleared because it belonged to the rotation before the bound.
      if (motor.orientation_valid && articulation_profile.balance_enabled) {
        target.rotation = orientation_slew(motor.target_orientation, target.rotation,
                                           articulation_profile.instant_turn_speed / ticks_a_second);
        target.angular_velocity = {};
      }
    }
    // Stored after the bound was applied, so the next tick starts from what the joint was really
    // told.
    motor.target_orientation = target.rotation;
    motor.orientation_valid = 1;
    // `&=` does not cut the loop short, so a refused joint does not keep later ones from their
    // targets.
    taken &= articulation_world->set_joint_target(bindings[piece].joint, target);
  }
  return taken;
}

}  // namespace zq::sim::model_runtime
