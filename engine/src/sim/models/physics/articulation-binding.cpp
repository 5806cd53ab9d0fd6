// Binding: pieces get bodies and joints, and follow them.
#include <set>

#include "sim/models/physics/articulation-poses.h"
#include "sim/models/physics/word-hash.h"

namespace zq::sim::model_runtime {

using namespace rigid_dynamics;

namespace {

// Ties an instance's pieces to bodies and joints in a physics world, and carries the simulated
// pose back into the pieces. bind_articulation creates the bodies and joints, while
// adopt_articulation accepts existing ones after comparing them with what binding would have made.
// From then on publish_articulation copies motors and bodies into the piece poses, using
// follow_body as the inverse of pose_on. Unbinding removes bodies and joints from the world;
// detaching only forgets them. Both rely on object_pieces listing parents before children.
void add_body(WordHash& hash, const BodyProfile& body) {
  hash.add(body.mass);
  hash.add(body.inertia);
  hash.add(body.size);
  hash.add(body.offset);
  hash.add(body.shape);
  hash.add(std::array{body.friction, body.restitution, body.linear_damping, body.angular_damping, body.max_linear_speed,
                      body.max_angular_speed});
  hash.add(std::array<i64, 3>{body.allow_sleeping, body.collides, body.group});
}

// Values go in one after another in a fixed order, so both the order and the set of fields shape
// the result. A profile field that is not added here cannot change the fingerprint.
u64 fingerprint(const ArticulationProfile& p) {
  WordHash hash;
  hash.add(std::array<i64, 12>{p.scale, p.move_tolerance, p.turn_tolerance, p.rest_speed, p.balance_stiffness,
                               p.balance_damping, p.balance_reach, p.balance_torque_share, p.balance_enabled,
                               p.contact_hold_ticks, p.instant_move_speed, p.instant_turn_speed});
  add_body(hash, p.root);
  for (const ArticulationPieceProfile& piece : p.pieces) {
    hash.add(std::array<i64, 4>{piece.piece, piece.role, piece.physical, piece.source_driven});
    add_body(hash, piece.body);
    hash.add(piece.centre);
    for (const JointAxis& a : piece.axes) {
      hash.add(std::array<i64, 9>{a.mode, a.lower, a.upper, a.motor_stiffness, a.motor_damping, a.motor_limit,
                                  static_cast<i64>(a.motor_mode), a.limit_stiffness, a.limit_damping});
    }
  }
  return hash.value;
}

// Refuses an instance that is already bound, and a root body whose profile differs from the one
// given. Nothing is changed here, so callers can simply return on false.
bool fits(const Instance& instance, const World& world, u32 root_body, const ArticulationProfile& profile) {
  if (instance.articulation_world || !instance.model || profile.pieces.size() != instance.model->objects.size() ||
      profile.scale < 1 || world.body_profile(root_body) != profile.root) {
    return false;
  }
  for (u32 i = 0; i < profile.pieces.size(); ++i) {
    const ArticulationPieceProfile& piece = profile.pieces[i];
    // Entries must stand in object order, one for each object. A piece is driven by physics or by
    // the source, never by both, and a physical one needs mass.
    if (piece.piece != i || (piece.physical && (piece.source_driven || piece.body.mass < 1))) return false;
  }
  return true;
}

// The nearest piece above that has a body of its own.
template <class HasBody>
u32 bodied_ancestor(const Instance& instance, u32 piece, HasBody&& bodied) {
  // Steps up before the first test, so a piece is never its own ancestor. Binding tests for bodies
  // already made, adoption for pieces that the profile calls physical.
  do piece = instance.pieces[piece].parent;
  while (piece != no_piece_index && !bodied(piece));
  return piece;
}

Vector negated(const Vector& v) { return {-v[0], -v[1], -v[2]}; }

// Needs binding.body, parent and anchor to be set. Adoption calls it too, to learn what an
// existing joint must look like, so a change here also changes which joints are accepted.
JointProfile joint_profile(const Instance& instance, const ArticulationBinding& binding,
                           const ArticulationPieceProfile& piece) {
  const bool on_root = binding.parent == no_handle;
  const BodyProfile& parent = on_root ? instance.articulation_profile.root : profile_of(instance, binding.parent).body;
  JointProfile joint;
  joint.body_a = parent_body(instance, binding);
  joint.body_b = binding.body;
  // Joint points are measured from the body's centre, while anchors are measured from its origin.
  // An anchor at 8 on a parent whose offset is 5 gives 3.
  joint.point_a = difference(binding.anchor, parent.offset);
  joint.point_b = negated(piece.body.offset);
  joint.axes = piece.axes;
  return joint;
}

// Where the piece's origin rests in the frame of the body it hangs from.
Vector rest_anchor(const Instance& instance, u32 piece, const BodyState& at, const BodyState& parent) {
  const PieceState& state = instance.pieces[piece];
  const WorldScale scale = instance.articulation_profile.scale;
  const Quaternion into_parent = conjugate(parent.rotation);
  // pose_on does not turn a top-level piece's offset with the root, so the offset is turned into
  // the root's frame here. The x axis runs the opposite way in the model.
  if (state.parent == no_piece_index) {
    const FixedVector3& offset = instance.model->objects[state.object].offset;
    return rotate_vector(into_parent, {-world_to_metres(offset.x, scale), world_to_metres(offset.y, scale),
                                       world_to_metres(offset.z, scale)});
  }
  const Vector away = rotate_vector(into_parent, difference(at.position, parent.position));
  // The script's present move is taken out again, so the anchor marks the place of zero move. With
  // the piece 7 away in x and a move of 2, the anchor is 5; z is added because its sign is
  // reversed.
  return {away[0] - world_to_metres(state.move.x, scale), away[1] - world_to_metres(state.move.y, scale),
          away[2] + world_to_metres(state.move.z, scale)};
}

bool give_body(Instance& instance, u32 piece, const std::vector<BodyState>& poses, const BodyState& root) {
  World& world = *instance.articulation_world;
  const ArticulationPieceProfile& profile = profile_of(instance, piece);
  ArticulationBinding& binding = instance.bindings[piece];
  binding.centre = profile.centre;
  // The handle is stored at once, so that if a later step fails, unbind_articulation can find the
  // body and remove it.
  binding.body = world.add_body(profile.body, poses[piece], Motion::dynamic);
  if (binding.body == no_handle) return false;
  // This field is compared with no_piece_index in some places and with no_handle in others, so the
  // two must have the same value.
  binding.parent = bodied_ancestor(instance, piece, [&](u32 above) { return has_body(instance, above); });
  binding.anchor =
      rest_anchor(instance, piece, poses[piece], binding.parent == no_handle ? root : poses[binding.parent]);
  binding.joint = world.add_joint(joint_profile(instance, binding, profile));
  return binding.joint != no_handle;
}

// Target, position and source start out equal, so a fresh motor has no distance to cover. Motor
// arrays run x, y, z, whereas RotationWords begins with z.
void take_pose(ArticulationMotorState& motor, const PieceState& piece) {
  motor.move_target = motor.position = motor.source_position = {piece.move.x, piece.move.y, piece.move.z};
  motor.turn_target = motor.angle = motor.source_angle = {piece.turn.x, piece.turn.y, piece.turn.z};
}

// --- Publishing ---

using Angles = std::array<i16, 3>;  // z, y, x

// Two triples describe every rotation; a piece keeps the one that its script speaks of.
Angles nearest(const Angles& found, const Angles& base, const std::array<i32, 3>& commanded) {
  const auto relative = [&](i32 z, i32 y, i32 x) {
    return Angles{static_cast<i16>(z - base[0]), static_cast<i16>(y - base[1]), static_cast<i16>(x - base[2])};
  };
  const auto distance = [&](const Angles& angles) {
    i64 total = 0;
    for (u32 i = 0; i < 3; ++i) {
      // The cast wraps the difference to the shorter way round: 32000 against -32000 is 64000
      // apart, which becomes -1536. The index is reversed because commanded runs x, y, z.
      const i64 apart = static_cast<i16>(angles[i] - commanded[2 - i]);
      total += apart * apart;
    }
    return total;
  };
  const Angles plain = relative(found[0], found[1], found[2]);
  // With a zero base, found angles of 0, 0, 100 have the other form -32768, -32768, 32668. On
  // equal distances the plain form is kept.
  const Angles other = relative(found[0] - 32768, found[1] - 32768, -found[2] - 32768);
  return distance(other) < distance(plain) ? other : plain;
}

void follow_body(Instance& instance, u32 piece, const BodyState& parent) {
  PieceState& state = instance.pieces[piece];
  const BodyState& body = instance.body_states[piece];
  const WorldScale scale = instance.articulation_profile.scale;
  const FixedVector3& offset = instance.model->objects[state.object].offset;
  const bool on_piece = state.parent != no_piece_index;

  Vector away = difference(body.position, parent.position);
  // Only a piece on another piece has its move in the parent's turned frame. Under the root it
  // stays in world axes, as in pose_on.
  if (on_piece) away = rotate_vector(conjugate(parent.rotation), away);
  // Undoes the signs in pose_on axis by axis. For z, an offset of 5 and a move of 2 give a local
  // place of 3, and -(3 - 5) gives back 2.
  state.move.x = metres_to_world(away[0] + world_to_metres(offset.x, scale), scale);
  state.move.y = metres_to_world(away[1] - world_to_metres(offset.y, scale), scale);
  state.move.z = -metres_to_world(away[2] - world_to_metres(offset.z, scale), scale);

  const Quaternion turned = on_piece ? multiply(conjugate(parent.rotation), body.rotation) : body.rotation;
  // Under the root the piece's words are the body's angles minus the root's, word by word, since
  // pose_on adds them that way.
  const Angles angles = nearest(model_angles(turned), on_piece ? Angles{} : model_angles(parent.rotation),
                                instance.motor_states[piece].angle);
  state.turn = {static_cast<u16>(angles[0]), static_cast<u16>(angles[1]), static_cast<u16>(angles[2])};
  state.pose_mark = 0;
}

}  // namespace

// Places a piece from its parent's pose, with or without a body of its own. follow_body must stay
// its exact inverse, so a change to a sign or a frame belongs in both.
BodyState pose_on(const BodyState& base, bool on_piece, const FixedVector3& offset, const PiecePose& pose,
                  WorldScale scale) {
  const Vector local{world_to_metres(pose.move.x, scale) - world_to_metres(offset.x, scale),
                     world_to_metres(offset.y, scale) + world_to_metres(pose.move.y, scale),
                     world_to_metres(offset.z, scale) - world_to_metres(pose.move.z, scale)};
  // Sums of angles wrap round the turn: 30000 + 10000 is 40000, which becomes -25536.
  const auto word = [](i32 angle) { return static_cast<i16>(angle); };
  BodyState result;
  if (on_piece) {
    result.position = sum(base.position, rotate_vector(base.rotation, local));
    result.rotation = multiply(base.rotation, model_rotation(word(pose.turn.z), word(pose.turn.y), word(pose.turn.x)));
  } else {
    // Under the root, angles are added word by word instead of multiplying rotations, and the
    // offset is not turned.
    const auto [z, y, x] = model_angles(base.rotation);
    result.position = sum(base.position, local);
    result.rotation = model_rotation(word(z + pose.turn.z), word(y + pose.turn.y), word(x + pose.turn.x));
  }
  return result;
}

bool Instance::bind_articulation(World& world, u32 root_body, const ArticulationProfile& profile) {
  if (!fits(*this, world, root_body, profile)) return false;
  articulation_world = &world;
  articulation_root = root_body;
  // The profile and the empty bindings must be in place before the poses and bodies below, which
  // read them through the instance.
  articulation_profile = profile;
  profile_fingerprint = fingerprint(profile);
  bindings.assign(pieces.size(), {});
  motor_states.assign(pieces.size(), {});
  const BodyState root = world.body_state(root_body);
  const std::vector<BodyState> poses = source_poses(*this, root);
  // Model order puts parents first, so a piece's bodied ancestor already has its body when the
  // joint is made. Plain piece order follows the script and gives no such promise.
  for (const u32 piece : object_pieces) {
    take_pose(motor_states[piece], pieces[piece]);
    if (profile_of(*this, piece).physical && !give_body(*this, piece, poses, root)) {
      // Removes the bodies and joints made so far, so a failed bind leaves none of them in the
      // world.
      unbind_articulation();
      return false;
    }
  }
  if (prepare_articulation()) return true;
  unbind_articulation();
  return false;
}

bool Instance::adopt_articulation(World& world, u32 root_body, const ArticulationProfile& profile,
                                  std::span<const ArticulationBinding> given) {
  if (!fits(*this, world, root_body, profile) || given.size() != pieces.size()) return false;
  // Tried on a copy, which reads the world alone.
  Instance adopted = *this;
  adopted.articulation_root = root_body;
  adopted.articulation_profile = profile;
  adopted.bindings.assign(given.begin(), given.end());
  std::set<u32> bodies, joints;
  for (u32 i = 0; i < pieces.size(); ++i) {
    const ArticulationBinding& binding = given[i];
    const ArticulationPieceProfile& piece = profile_of(adopted, i);
    // A body must be given exactly where the profile calls the piece physical, neither missing nor
    // extra.
    if ((piece.physical != 0) != (binding.body != no_handle)) return false;
    if (binding.parent != no_handle && binding.parent >= pieces.size()) return false;
    if (!piece.physical) continue;
    const u32 above = bodied_ancestor(adopted, i, [&](u32 p) { return profile_of(adopted, p).physical != 0; });
    // The parent, centre, body profile and joint must all equal what binding would produce. The
    // sets refuse a handle that two pieces share, since both would then follow one body.
    if (binding.parent != above || binding.centre != piece.centre || world.body_profile(binding.body) != piece.body ||
        world.joint_profile(binding.joint) != joint_profile(adopted, binding, piece) ||
        !bodies.insert(binding.body).second || !joints.insert(binding.joint).second) {
      return false;
    }
  }
  adopted.articulation_world = &world;
  adopted.profile_fingerprint = fingerprint(profile);
  // Motors start blank here; unlike bind_articulation, this does not take the pieces' pose.
  adopted.motor_states.assign(pieces.size(), {});
  *this = std::move(adopted);
  return true;
}

void Instance::unbind_articulation() {
  if (articulation_world) {
    // All joints go before any body, so no joint is left holding a removed body. Empty handles are
    // skipped, which lets this also undo a half-finished bind.
    for (auto binding = bindings.rbegin(); binding != bindings.rend(); ++binding) {
      if (binding->joint != no_handle) articulation_world->remove_joint(binding->joint);
    }
    for (auto binding = bindings.rbegin(); binding != bindings.rend(); ++binding) {
      if (binding->body != no_handle) articulation_world->remove_body(binding->body);
    }
  }
  detach_articulation();
}

// Leaves the bodies and joints in the world and the pieces in their last pose. A caller that still
// wants them gone must use unbind_articulation, as their handles are lost here.
void Instance::detach_articulation() {
  articulation_world = nullptr;
  articulation_root = no_handle;
  articulation_profile = {};
  bindings.clear();
  motor_states.clear();
  gait_scale = fixed_one;
  profile_fingerprint = 0;
  balance_mode = 0;
  balance_driven.clear();
  stepping_piece = -1;
  gait_frame = no_piece_index;
}

bool Instance::reset_articulation() {
  if (!articulation_world) return true;
  for (u32 piece = 0; piece < pieces.size(); ++piece) physical_instant(piece);
  gait_scale = fixed_one;
  return true;
}

bool Instance::publish_articulation() {
  if (!articulation_world) return true;
  // Source-driven pieces take their motors' pose first, because the walk below reads those moves
  // and turns to place them and whatever hangs from them.
  for (u32 i = 0; i < pieces.size(); ++i) {
    if (!profile_of(*this, i).source_driven) continue;
    const ArticulationMotorState& motor = motor_states[i];
    pieces[i].move = {motor.position[0], motor.position[1], motor.position[2]};
    pieces[i].turn = {static_cast<u16>(motor.angle[2]), static_cast<u16>(motor.angle[1]),
                      static_cast<u16>(motor.angle[0])};
    pieces[i].pose_mark = 0;
  }
  const BodyState root = articulation_world->body_state(articulation_root);
  body_states.resize(pieces.size());
  for (const u32 i : object_pieces) {  // parents first
    const PieceState& piece = pieces[i];
    const bool on_piece = piece.parent != no_piece_index;
    const BodyState& parent = on_piece ? body_states[piece.parent] : root;
    if (has_body(*this, i)) {
      body_states[i] = articulation_world->body_state(bindings[i].body);
      follow_body(*this, i, parent);
    } else {
      // A piece without a body still gets a computed state, since its children are measured
      // against it.
      body_states[i] = pose_on(parent, on_piece, model->objects[piece.object].offset, {piece.move, piece.turn},
                               articulation_profile.scale);
    }
  }
  // The moves and turns have changed, so vertices and origins built from the old ones no longer
  // match.
  transforms_dirty = true;
  return true;
}

// --- Impulses: a piece without a body passes them on ---

namespace {

// Climbs to the nearest piece with a body and falls back on the root body, so a blow to a bare
// piece moves what carries it.
u32 struck_body(const Instance& instance, u32 piece) {
  while (piece != no_piece_index && !has_body(instance, piece)) piece = instance.pieces[piece].parent;
  return piece == no_piece_index ? instance.articulation_root : instance.bindings[piece].body;
}

}  // namespace

// Not called by the engine.
bool Instance::apply_piece_impulse(u32 piece, const Vector& impulse) {
  return articulation_world && piece < pieces.size() &&
         articulation_world->apply_impulse(struck_body(*this, piece), impulse);
}

bool Instance::apply_piece_impulse_at(u32 piece, const Vector& impulse, const Vector& point) {
  // The range test must come first, because struck_body indexes the pieces unchecked. Without a
  // world or with a bad index the result is false.
  return articulation_world && piece < pieces.size() &&
         articulation_world->apply_impulse_at(struck_body(*this, piece), impulse, point);
}

}  // namespace zq::sim::model_runtime
