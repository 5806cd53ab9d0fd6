// Balance: a walking model stays upright over its feet.
#include <limits>

#include "sim/models/physics/articulation-poses.h"

namespace zq::sim::model_runtime {

using namespace rigid_dynamics;

namespace {

// Works out a balancing torque for the articulated rig and shares its reaction among the feet on
// the ground. prepare_balance measures mass, centre of mass and standing feet, boxes those feet as
// the support, and while travelling looks for one foot that the motor targets are lifting. That
// foot leaves the support, and is then either released to step or has its leg marked in
// balance_driven. correction turns the remaining stance into a bounded torque, which goes to the
// root and, reversed, to the feet.
struct WorldBox {
  Vector low, high;

  // Starts inside out, so the first box or corner added replaces both bounds.
  WorldBox() {
    low.fill(std::numeric_limits<i64>::max());
    high.fill(std::numeric_limits<i64>::min());
  }
  void add(const WorldBox& other) {
    for (u32 i = 0; i < 3; ++i) {
      low[i] = std::min(low[i], other.low[i]);
      high[i] = std::max(high[i], other.high[i]);
    }
  }
  // The margin shrinks the box from both sides: bounds 0 and 20000 with margin 4096 accept 4096 to
  // 15904. A box narrower than two margins holds nothing.
  bool holds(const Vector& place, u32 axis, i64 margin) const {
    return low[axis] + margin <= place[axis] && place[axis] <= high[axis] - margin;
  }
};

Vector centre_of(const BodyState& state, const BodyProfile& body) {
  return sum(state.position, rotate_vector(state.rotation, body.offset));
}

WorldBox physical_box(const BodyState& state, const BodyProfile& body) {
  const Vector centre = centre_of(state, body);
  WorldBox box;
  // All eight corners are turned, because a tilted box can reach its lowest or highest point at
  // any of them.
  for (const i64 x : {-body.size[0], body.size[0]}) {
    for (const i64 y : {-body.size[1], body.size[1]}) {
      for (const i64 z : {-body.size[2], body.size[2]}) {
        const Vector corner = sum(centre, rotate_vector(state.rotation, {x, y, z}));
        for (u32 i = 0; i < 3; ++i) {
          box.low[i] = std::min(box.low[i], corner[i]);
          box.high[i] = std::max(box.high[i], corner[i]);
        }
      }
    }
  }
  return box;
}

// The whole rig as it stands.
struct Stance {
  std::vector<u32> feet;  // on the ground
  Vector centre_of_mass{};
  i64 mass = 0;
  i64 strongest = std::numeric_limits<i64>::max();  // torque that the legs bear
};

// Needs a bound world. Every body adds to the mass, but only a foot with ground contact joins the
// standing feet.
Stance measure(const Instance& instance, const BodyState& root) {
  const World& world = *instance.articulation_world;
  Stance stance;
  std::array<i128, 3> weighted{};
  const auto weigh = [&](const BodyState& state, const BodyProfile& body) {
    const Vector centre = centre_of(state, body);
    // Mass times position is summed in 128 bits and divided once at the end, which avoids both
    // overflow and a rounding loss for each body.
    for (u32 i = 0; i < 3; ++i) weighted[i] += i128{body.mass} * centre[i];
    stance.mass += body.mass;
  };
  weigh(root, instance.articulation_profile.root);
  for (u32 piece = 0; piece < instance.pieces.size(); ++piece) {
    if (!has_body(instance, piece)) continue;
    const ArticulationPieceProfile& profile = profile_of(instance, piece);
    const u32 body = instance.bindings[piece].body;
    weigh(world.body_state(body), profile.body);
    if (profile.role != PieceRole::foot || !world.had_ground_contact(body)) continue;
    stance.feet.push_back(piece);
    // Climbs from the foot through the bodied pieces above it. The smallest motor limit on axes 3
    // and 5 along any standing leg wins: limits of 900, 400 and 700 leave 400.
    for (u32 p = piece; p != no_piece_index; p = instance.bindings[p].parent) {
      const auto& axes = profile_of(instance, p).axes;
      stance.strongest = std::min({stance.strongest, axes[3].motor_limit, axes[5].motor_limit});
    }
  }
  if (stance.mass > 0) {
    for (u32 i = 0; i < 3; ++i) stance.centre_of_mass[i] = static_cast<i64>(weighted[i] / stance.mass);
  }
  return stance;
}

struct Support {
  WorldBox box;
  i64 x = 0, z = 0;  // middle of the feet
};

// The list must not be empty, since the sums are divided by its size. The middle averages the
// feet's centres and is not the centre of their joint box.
Support support_of(const Instance& instance, const std::vector<u32>& feet) {
  Support support;
  for (const u32 foot : feet) {
    const BodyState state = instance.articulation_world->body_state(instance.bindings[foot].body);
    const BodyProfile& body = profile_of(instance, foot).body;
    support.box.add(physical_box(state, body));
    const Vector centre = centre_of(state, body);
    support.x += centre[0];
    support.z += centre[2];
  }
  const auto count = static_cast<i64>(feet.size());
  support.x /= count;
  support.z /= count;
  return support;
}

// The foot that the script is about to lift; `feet.end()` when it lifts none.
std::vector<u32>::iterator lifted_foot(const Instance& instance, const BodyState& root, std::vector<u32>& feet) {
  // Poses the whole rig as if each motor had reached its target, since a foot rises through the
  // joints above it as well as its own. Pieces without a body keep their current pose.
  const std::vector<BodyState> targets = piece_poses(instance, root, [&](u32 piece) {
    if (!has_body(instance, piece)) return PiecePose{instance.pieces[piece].move, instance.pieces[piece].turn};
    const ArticulationMotorState& motor = instance.motor_states[piece];
    const auto& turn = motor.turn_target;
    return PiecePose{{motor.move_target[0], motor.move_target[1], motor.move_target[2]},
                     {static_cast<u16>(turn[2]), static_cast<u16>(turn[1]), static_cast<u16>(turn[0])}};
  });
  // A rise must exceed this to count as a step, and after that must beat the best so far. Rises of
  // 1500, 5000 and 5000 pick the second foot.
  i64 highest = 2048;
  auto found = feet.end();
  for (auto foot = feet.begin(); foot != feet.end(); ++foot) {
    const BodyProfile& body = profile_of(instance, *foot).body;
    const BodyState now = instance.articulation_world->body_state(instance.bindings[*foot].body);
    const i64 lift = physical_box(targets[*foot], body).low[1] - physical_box(now, body).low[1];
    if (lift <= highest) continue;
    highest = lift;
    found = foot;
  }
  return found;
}

// Every piece of the leg up to where it meets the first standing one.
void hold_leg(Instance& instance, u32 foot, u32 standing_foot) {
  const auto carries_other = [&](u32 piece) {
    u32 other = standing_foot;
    while (other != no_piece_index && other != piece) other = instance.pieces[other].parent;
    return other == piece;
  };
  // The climb stops at the first piece that also lies above the standing foot. If both legs meet
  // at a hip, foot and shin are marked and the hip is not; if they share no piece, the whole chain
  // is marked.
  for (u32 piece = foot; piece != no_piece_index && !carries_other(piece); piece = instance.bindings[piece].parent) {
    instance.balance_driven[piece] = 1;
  }
}

i64 product(i64 a, i64 b, i64 divisor) { return saturated(i128{a} * b / divisor); }

// The torque about x and z that brings the root upright, or over its feet while it walks.
Vector correction(const Instance& instance, const BodyState& root, const Stance& stance, const Support& support) {
  constexpr i64 least_height = 32768, least_lever = 4096;
  const ArticulationProfile& profile = instance.articulation_profile;
  const Vector up = rotate_vector(root.rotation, {0, fixed_one, 0});
  // Zero lean means straight up, which is the goal when not travelling.
  i64 lean_x = 0, lean_z = 0;
  if (instance.balance_mode) {
    const i64 height = std::max(least_height, stance.centre_of_mass[1] - support.box.low[1]);
    const auto lean = [&](i64 from, i64 to, i64 now) {
      // The offset from the centre of mass to the feet, as a share of the height, is added to the
      // present tilt. An offset of 1 at height 4 adds a quarter of fixed_one before the clamp to
      // balance_reach.
      return std::clamp(product(to - from, fixed_one, height) + now, -profile.balance_reach, profile.balance_reach);
    };
    lean_x = lean(stance.centre_of_mass[0], support.x, up[0]);
    lean_z = lean(stance.centre_of_mass[2], support.z, up[2]);
  }
  // These are the x and z parts of the cross product of the present up direction and the wanted
  // one. With no lean wanted, a tilt towards positive x gives a positive error about z, which
  // turns the root back.
  const i64 error_x = saturated((i128{lean_z} * up[1] - i128{up[2]} * fixed_one) / fixed_one);
  const i64 error_z = saturated((i128{up[0]} * fixed_one - i128{lean_x} * up[1]) / fixed_one);
  const auto limit = [&](u32 axis) {
    // Half the support's width serves as the lever arm, but never less than least_lever. A torque
    // about x works across z and the other way round, hence the swapped axes in the return below.
    const i64 lever = std::max(least_lever, (support.box.high[axis] - support.box.low[axis]) / 2);
    const i128 bearable = (i128{stance.mass} * gravity * lever >> 16) * profile.balance_torque_share / fixed_one;
    return std::min(stance.strongest, saturated(bearable));
  };
  const auto torque = [&](i64 error, i64 turning, i64 most) {
    const i128 wanted = i128{error} * profile.balance_stiffness - i128{turning} * profile.balance_damping;
    return std::clamp(saturated(wanted), -most, most);
  };
  return {torque(error_x, root.angular_velocity[0], limit(2)), 0, torque(error_z, root.angular_velocity[2], limit(0))};
}

}  // namespace

bool Instance::prepare_balance(bool travelling) {
  constexpr i64 safe_margin = 4096;
  balance_mode = travelling;
  // Cleared ahead of the early returns, so a call without a world or standing feet leaves no step
  // or held leg from the call before.
  balance_driven.assign(pieces.size(), 0);
  stepping_piece = -1;
  if (!articulation_world) return true;
  World& world = *articulation_world;
  const BodyState root = world.body_state(articulation_root);
  Stance stance = measure(*this, root);
  std::vector<u32>& feet = stance.feet;
  // Having nothing to balance counts as success; false is left for a torque that the world
  // refused.
  if (feet.empty() || stance.mass <= 0 || stance.strongest <= 0) return true;

  Support support = support_of(*this, feet);
  // Two feet at least, so that one remains after the erase for support_of to divide by and for
  // hold_leg to compare with.
  const auto lifted = travelling && feet.size() >= 2 ? lifted_foot(*this, root, feet) : feet.end();
  if (lifted != feet.end()) {
    const u32 foot = *lifted;
    feet.erase(lifted);
    support = support_of(*this, feet);
    // The step goes ahead only if the centre of mass already lies over the remaining feet in both
    // x and z. Otherwise the leg is held, though its foot still takes no share of the reaction.
    if (support.box.holds(stance.centre_of_mass, 0, safe_margin) &&
        support.box.holds(stance.centre_of_mass, 2, safe_margin)) {
      stepping_piece = static_cast<i32>(foot);
    } else {
      hold_leg(*this, foot, feet.front());
    }
  }

  const Vector torque = correction(*this, root, stance, support);
  bool applied = world.apply_torque(articulation_root, torque);
  const auto count = static_cast<i64>(feet.size());
  Vector left{-torque[0], 0, -torque[2]};
  for (const u32 foot : feet) {
    // The last foot takes what is left, so integer division loses nothing and the torques cancel
    // out over the rig. A root torque of 10 over three feet gives -3, -3 and -4.
    const Vector part = foot == feet.back() ? left : Vector{-(torque[0] / count), 0, -(torque[2] / count)};
    left = difference(left, part);
    applied &= world.apply_torque(bindings[foot].body, part);
  }
  return applied;
}

auto Instance::source_support_bounds(const RotationWords& words) const -> std::vector<PieceBox> {
  constexpr i32 least = std::numeric_limits<i32>::min(), most = std::numeric_limits<i32>::max();
  std::vector<PieceBox> boxes;
  if (!articulation_world) return boxes;
  for (u32 i = 0; i < pieces.size(); ++i) {
    const ArticulationPieceProfile& profile = profile_of(*this, i);
    // Only source-driven feet with vertices count, so the result may be shorter than the list of
    // feet, or empty.
    if (!profile.source_driven || profile.role != PieceRole::foot || model->objects[pieces[i].object].vertices.empty())
      continue;
    // The starting box is inside out, minima at the top of the range and maxima at the bottom, so
    // that it adds no extent of its own.
    boxes.push_back(piece_box(i, words, {most, most, most, least, least, least}));
  }
  return boxes;
}

}  // namespace zq::sim::model_runtime
