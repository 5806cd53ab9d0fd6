// Units that move as bodies: how they get one, and the tick that all of them share.
#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "formats/cob.h"
#include "sim/match-runtime/dynamics/body-tick-host.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/models/physics/wide-products.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

using namespace rigid_dynamics;
using ground_orders::GroundRuntime;
using model_runtime::ArticulationPieceProfile;
using model_runtime::ArticulationProfile;
using model_runtime::Instance;

namespace {

// Gives finished ground units rigid bodies and moves them through one shared world step. A tick
// drops the bodies of units that no longer qualify, binds those that now do, and prepares drive,
// gait and joint targets for each. It then steps the world once and publishes movement, followed
// by piece poses. In supported mode a kinematic body follows the terrain under each unit and
// carries it by a sprung joint; otherwise the model prepares its own balance. The bindings in
// match.dynamics tie this together: a root_body of no_handle marks a unit without bodies.
constexpr i64 one = 65536, gravity = 642908;  // 9.81
constexpr i32 start_boost_ticks = 90;
// Sets the sag as well: weight over stiffness is 9.81 / 200, about 0.049 metres whatever the mass,
// and wanted_support_height adds that back.
constexpr i64 support_stiffness = 200;  // for each kilogram

bool supported_mode(const Match& match) { return match.dynamics->mode == ModernDynamicsMode::supported; }

// The unit must have an instance; bound units do.
Instance& model_of(const Match& match, u16 unit) { return match.instance(unit)->model; }

// The terrain sample is in whole world units, and the shift brings it to 65536ths before it is
// scaled to metres.
i64 ground_height(Match& match, const zq::Unit& unit) {
  return world_to_metres(match.sample_terrain_height(unit.x, unit.z) << 16,
                         match.dynamics->type_profiles[unit.type_index].profile.scale);
}

// Negative below the surface. Where the terrain has no height the answer is 0, so such a corner
// never counts as buried.
i64 body_height_over_ground(Match& match, const Vector& corner, WorldScale scale) {
  const i32 height = match.sample_terrain_height(metres_to_world(corner[0], scale), metres_to_world(corner[2], scale));
  return height < 0 ? 0 : corner[1] - world_to_metres(height << 16, scale);
}

// How deep the deepest corner of any piece lies in the ground; none when a body cannot be read.
std::optional<i64> depth_in_ground(Match& match, const Instance& model) {
  const World& world = *match.dynamics->world;
  // Starts at 0, so a model wholly above the ground gives 0 and not a negative depth.
  i64 depth = 0;
  for (const model_runtime::ArticulationBinding& binding : model.bindings) {
    if (binding.body == no_handle) continue;
    const auto profile = world.body_profile(binding.body);
    if (!profile) return {};
    const BodyState state = world.body_state(binding.body);
    // The three bits of the number pick the signs: corner 5 is binary 101, so plus on x, minus on
    // y and plus on z. The sizes are half extents, as they are added both ways from the centre.
    for (u32 corner = 0; corner < 8; ++corner) {
      Vector place = profile->offset;
      for (u32 axis = 0; axis < 3; ++axis)
        place[axis] += corner >> axis & 1 ? profile->size[axis] : -profile->size[axis];
      // Turned first and moved second; the other way round would swing the body's position about
      // the world origin.
      place = rotate_vector(state.rotation, place);
      for (u32 axis = 0; axis < 3; ++axis) place[axis] += state.position[axis];
      depth = std::max(depth, -body_height_over_ground(match, place, model.articulation_profile.scale));
    }
  }
  return depth;
}

// Nothing starts inside a hill.
bool lift_out_of_ground(Match& match, zq::Unit& unit, const Instance& model) {
  World& world = *match.dynamics->world;
  const std::optional<i64> depth = depth_in_ground(match, model);
  if (!depth) return false;
  if (*depth == 0) return true;
  // Every body goes up by the same depth, which keeps their places relative to each other and
  // leaves the joints unstretched.
  const auto lift = [&](u32 body) {
    BodyState state = world.body_state(body);
    state.position[1] += *depth;
    return world.reset_body(body, state);
  };
  if (!lift(model.articulation_root)) return false;
  for (const model_runtime::ArticulationBinding& binding : model.bindings) {
    if (binding.body != no_handle && !lift(binding.body)) return false;
  }
  // The record follows the lifted root, or the unit and its body would start at different heights.
  unit.y = metres_to_world(world.body_state(model.articulation_root).position[1], model.articulation_profile.scale);
  return true;
}

// --- The support that carries a unit over the ground ---

BodyState support_state(Match& match, const zq::Unit& unit) {
  const WorldScale scale = match.dynamics->type_profiles[unit.type_index].profile.scale;
  BodyState state;
  state.position = {world_to_metres(unit.x, scale), ground_height(match, unit), world_to_metres(unit.z, scale)};
  // Heading only, so the support stays upright even on a slope.
  state.rotation = orientation_from_angles(unit.heading, 0, 0);
  return state;
}

// As high as its highest foot wants it, and as the sprung joint sags.
i64 wanted_support_height(Match& match, const Instance& model, const BodyState& root, i64 ground) {
  const World& world = *match.dynamics->world;
  const WorldScale scale = model.articulation_profile.scale;
  const auto [z, y, x] = model_angles(root.rotation);
  // Empty until a foot finds ground. Starting from 0 would be wrong, as a wanted height may be
  // negative.
  std::optional<i64> highest;
  for (const model_runtime::PieceBox& box :
       model.source_support_bounds({static_cast<u16>(z), static_cast<u16>(y), static_cast<u16>(x)})) {
    // Added as i64, because two large i32 edges could overflow before the halving.
    const i32 centre_x = static_cast<i32>((i64{box.min_x} + box.max_x) / 2);
    const i32 centre_z = static_cast<i32>((i64{box.min_z} + box.max_z) / 2);
    const i32 height = match.sample_terrain_height(metres_to_world(root.position[0], scale) + centre_x,
                                                   metres_to_world(root.position[2], scale) + centre_z);
    if (height < 0) continue;
    // The origin height at which the bottom of this box just touches. Over ground of height 10, a
    // box reaching 3 units below the origin asks for 13.
    const i64 lift = world_to_metres(height * 65536 - box.min_y, scale);
    highest = std::max(lift, highest.value_or(lift));
  }
  if (!highest) return ground;
  // Spring force is 200 * mass * sag and weight is mass * gravity, so the mass cancels. A pull of
  // 642908 gives 3214, and the support stands that much higher.
  const i64 sag = -world.config().gravity[1] / support_stiffness;
  // At most one metre from the ground under the root, so a foot over a ledge or pit cannot drag
  // the support far off.
  return std::clamp(*highest + sag, ground - one, ground + one);
}

// Runs once a tick for each supported unit, before the world steps. False means there is no ground
// under the root, and the tick then fails.
bool move_support(Match& match, const Instance& model, const PhysicalBinding& binding) {
  // In 65536ths of a metre for one tick, about 0.13 metres. A step of a whole metre is thus spread
  // over 8 ticks.
  constexpr i64 fastest_climb = 8738;
  World& world = *match.dynamics->world;
  const WorldScale scale = model.articulation_profile.scale;
  const BodyState root = world.body_state(binding.root_body), support = world.body_state(binding.support_body);
  const i32 height =
      match.sample_terrain_height(metres_to_world(root.position[0], scale), metres_to_world(root.position[2], scale));
  if (height < 0) return false;
  const i64 target = wanted_support_height(match, model, root, world_to_metres(height << 16, scale));
  const i64 climb = std::clamp(target - support.position[1], -fastest_climb, fastest_climb);
  // Sideways place and heading are copied from the root, but the height builds on the support's
  // own, so the root's bobbing on its spring does not feed back.
  return world.move_kinematic(binding.support_body, {root.position[0], support.position[1] + climb, root.position[2]},
                              model_rotation(0, model_angles(root.rotation)[1], 0));
}

// --- How fast a walking script runs ---

i64 share_of(i128 part, i128 whole) {
  // The products need 128 bits. A part of 3 in a whole of 4 gives 49152; a negative part, such as
  // moving backwards, gives 0, and anything above the whole gives one.
  return whole == 0 ? 0 : static_cast<i64>(std::clamp<i128>(part * one / whole, 0, one));
}

// Reads the contacts of the last step taken, so before this tick's step it answers for the
// previous one. Bindings and pieces share one index.
bool foot_on_ground(const Match& match, const Instance& model) {
  for (u32 piece = 0; piece < model.bindings.size(); ++piece) {
    const u32 body = model.bindings[piece].body;
    if (body == no_handle ||
        model.articulation_profile.pieces[model.pieces[piece].object].role != model_runtime::PieceRole::foot)
      continue;
    if (match.dynamics->world->had_ground_contact(body)) return true;
  }
  return false;
}

// Called twice in a tick: before the step for the joint targets, and after it with the movement
// just published.
i64 gait_scale(const Match& match, const Instance& model, const GroundRuntime& runtime,
               const PhysicalBinding& binding) {
  const unit_movement::DriveState& drive = binding.drive.state;
  const unit_movement::Movement& motion = runtime.motion;
  if (supported_mode(match)) {
    const bool walks = drive.requested_speed != 0 || (runtime.unit.state_flags & unit_state::move_rate_mask);
    // Without a speed request or move rate flag the legs stand still.
    return walks ? unit_movement::travel_gait_scale(motion, runtime.unit.heading, motion.max_speed) : 0;
  }
  i64 scale = 0;
  if (drive.requested_speed > 0 && motion.speed > 0) {
    const FixedVec3 ahead = unit_movement::aim_velocity(runtime.unit.heading, 0, drive.requested_speed);
    const i64 x = world_velocity_to_si(ahead.x, model.articulation_profile.scale);
    const i64 z = world_velocity_to_si(ahead.z, model.articulation_profile.scale);
    const Vector velocity = match.dynamics->world->body_state(binding.root_body).linear_velocity;
    // Projects the actual velocity on the one asked for. Asked for 2 m/s ahead and doing 1, it is
    // 2 * 1 / (2 * 2), one half; sliding sideways adds nothing.
    scale = share_of(i128{x} * velocity[0] + i128{z} * velocity[2], i128{x} * x + i128{z} * z);
  }
  const i32 turn = motion.turn_step;
  // The product is positive only when both turns are nonzero and go the same way, so being pushed
  // round against the request does not move the legs.
  const bool turns_as_asked = i64{turn} * drive.requested_turn > 0;
  if (turns_as_asked && motion.turn_rate != 0) scale = std::max(scale, share_of(std::abs(turn), motion.turn_rate));
  const bool wants_to_move = drive.requested_speed != 0 || drive.requested_turn != 0;
  // At a standstill both shares above are 0 and the legs would not start. For the first ticks
  // after setting off, a foot on the ground guarantees at least a quarter, 16384.
  if (wants_to_move && binding.start_countdown > 0 && foot_on_ground(match, model)) scale = std::max(scale, one / 4);
  return scale;
}

// Names are looked up in the unit's own program and passed on as indices. A name that is absent
// adds nothing, and the release list stays empty in balanced mode.
void set_gait_scripts(UnitInstance& instance, bool releases) {
  if (!instance.script) return;
  std::vector<u32> gait, release;
  const auto& scripts = instance.script->program->scripts;
  const auto add = [&](std::vector<u32>& list, const char* name) {
    for (u32 script = 0; script < scripts.size(); ++script) {
      if (base::same_letters(scripts[script].name, name)) list.push_back(script);
    }
  };
  for (const char* name : {"walk", "walklegs", "MoveRate1", "MoveRate2", "MoveRate3"}) add(gait, name);
  if (releases) add(release, "walk");
  instance.script->vm.set_gait_scripts(gait, release);
}

}  // namespace

// The condition for having bodies at all: binding, resetting and the tick ask it, so a unit being
// picked up loses its bodies on the next tick.
bool stands_finished(const zq::Unit& unit) {
  return unit.build_remaining == 0 && unit.carried_by == no_unit && unit.on_ground();
}

BodyProfile support_body_profile(WorldScale scale, u16 unit) {
  BodyProfile support;
  support.scale = scale;
  support.size = {one / 8, one / 8, one / 8};
  // It exists to carry the joint: colliding would make it push against units and ground.
  support.allow_sleeping = support.collides = false;
  support.group = unit;
  return support;
}

// Depends on its arguments alone. Restoring a saved state compares joints with a fresh result of
// this function, so it must stay repeatable.
JointProfile support_joint_profile(u32 support, u32 root, i64 mass, const ArticulationProfile& profile) {
  JointProfile joint;
  joint.body_a = support;
  joint.body_b = root;
  joint.point_a = profile.root.offset;
  for (const u32 axis : {0u, 2u, 4u}) joint.axes[axis].mode = 1;
  const auto spring = [&joint](u32 axis, i64 reach, i64 stiffness, i64 damping, i64 limit) {
    JointAxis& a = joint.axes[axis];
    a.mode = 2;
    a.lower = -reach;
    a.upper = reach;
    a.motor_mode = MotorMode::position_and_velocity;
    a.motor_stiffness = stiffness;
    a.motor_damping = damping;
    a.motor_limit = limit;
  };
  // Upright travel of a quarter metre each way. Scaling by mass makes light and heavy units ride
  // alike, and the limit of three times the weight leaves force to spare for lifting.
  spring(1, one / 4, support_stiffness * mass, 30 * mass, 3 * gravity * mass);
  // A torque: weight times a lever of at least half a metre. Both factors are in 65536ths, hence
  // one division, and 128 bits with saturation because the product may outgrow an i64.
  const i64 weight = saturated(i128{mass} * std::max(one / 2, profile.root.offset[1]) * gravity / one);
  for (const u32 axis : {3u, 5u}) {
    // Axes 3 to 5 are the turning ones, so axis 3 takes inertia[0] and axis 5 takes inertia[2].
    // Axis 4, the heading, gets no spring.
    const i64 inertia = profile.root.inertia[axis - 3];
    spring(axis, one / 8, 25 * inertia, 10 * inertia, weight);
  }
  return joint;
}

// True also means that the unit needs no bodies now, so callers must look at root_body afterwards.
// The unit must not be bound already, as its binding is cleared here.
bool bind_modern_unit(Match& match, u16 unit) {
  const auto refuse = [&match](std::string_view text, std::string_view detail = {}) {
    match.fault.raise(text, detail);
    return false;
  };
  zq::Unit& record = match.slots[unit].legacy;
  const bool moves = match.movement->ground_runtimes[unit] != nullptr;
  if (!moves || !stands_finished(record) || !physical_support_available(match, unit)) return true;
  PhysicalBinding& binding = match.dynamics->bindings[unit];
  UnitInstance& instance = *match.instance(unit);
  Instance& model = instance.model;
  World& bodies = *match.dynamics->world;
  const PhysicalTypeProfile& type = match.dynamics->type_profiles[record.type_index];
  // A copy, because the type's profile is shared and the group below differs from unit to unit.
  ArticulationProfile profile = type.profile;
  profile.root.group = unit;
  for (ArticulationPieceProfile& piece : profile.pieces) piece.body.group = unit;

  BodyState at;
  at.position = {world_to_metres(record.x, profile.scale), world_to_metres(record.y, profile.scale),
                 world_to_metres(record.z, profile.scale)};
  at.rotation = orientation_from_angles(record.heading, record.pitch, record.roll);
  const u32 root = bodies.add_body(profile.root, at, Motion::dynamic);
  if (root == no_handle) return refuse("physical chassis creation failed", bodies.last_error());
  const auto give_up = [&](std::string_view text) {
    // Copied before the clean-up, whose own calls into the world could replace the message.
    const std::string error = bodies.last_error();
    model.unbind_articulation();
    binding = {};
    bodies.remove_body(root);
    return refuse(text, error);
  };
  binding = {};
  if (!model.bind_articulation(bodies, root, profile) || !binding.drive.bind(bodies, root, profile.root, type.drive)) {
    return give_up("physical unit rig binding failed");
  }
  if (!lift_out_of_ground(match, record, model)) return give_up("physical initial contact placement failed");

  // From here on the unit counts as bound. This must come before the support is made, since
  // unbind_modern_unit does nothing for a unit without a root.
  binding.root_body = root;
  binding.type = record.type_index;
  if (supported_mode(match)) {
    BodyState support = support_state(match, record);
    // Read back after the lift, so that support and root start at exactly the same x and z.
    const Vector place = bodies.body_state(root).position;
    support.position = {place[0], support.position[1], place[2]};
    binding.support_body = bodies.add_body(support_body_profile(profile.scale, unit), support, Motion::kinematic);
    if (binding.support_body != no_handle) {
      binding.support_joint = bodies.add_joint(support_joint_profile(binding.support_body, root, type.mass, profile));
    }
    // A failed support body leaves the joint unmade too, so one test covers both.
    if (binding.support_joint == no_handle) {
      unbind_modern_unit(match, unit);
      return refuse("supported articulation reference creation failed");
    }
  }
  set_gait_scripts(instance, supported_mode(match));
  return true;
}

// Does nothing for an unbound unit, which lets the tick call it freely. The articulation goes
// before the bodies it hangs on, and the binding is cleared last because its handles are needed
// until then.
void unbind_modern_unit(Match& match, u16 unit) {
  if (!modern_unit_bound(match, unit)) return;
  PhysicalBinding& binding = match.dynamics->bindings[unit];
  model_of(match, unit).unbind_articulation();
  match.dynamics->world->remove_body(binding.root_body);
  if (binding.support_body != no_handle) match.dynamics->world->remove_body(binding.support_body);
  binding = {};
}

// For a unit whose place changed other than by the step. One that no longer stands finished loses
// its bodies instead, and the tick gives it new ones once it does again.
void reset_modern_unit(Match& match, u16 unit) {
  if (!modern_unit_bound(match, unit)) return;
  const zq::Unit& record = match.slots[unit].legacy;
  if (!stands_finished(record)) return unbind_modern_unit(match, unit);
  if (!reset_dynamics(match, unit) || !model_of(match, unit).reset_articulation()) {
    return match.fault.raise("physical unit discontinuity reset failed");
  }
  if (!supported_mode(match)) return;
  const u32 support = match.dynamics->bindings[unit].support_body;
  // Tested here because support_state takes the terrain height as it comes, even a negative one.
  if (match.sample_terrain_height(record.x, record.z) < 0 ||
      !match.dynamics->world->reset_body(support, support_state(match, record))) {
    match.fault.raise("supported articulation discontinuity reset failed");
  }
}

namespace {

// Three passes over the units with the step between the first two. A failure raises a fault and
// stops at once, leaving later units undone for this tick.
bool complete_physical_tick(Match& match, BodyTickHost& host) {
  const auto refuse = [&match](std::string_view text, std::string_view detail = {}) {
    match.fault.raise(text, detail);
    return false;
  };
  if (has_remote_players(match)) return refuse("physical unit mode cannot advance in live multiplayer");
  const bool supported = supported_mode(match);
  // The units prepared in this tick; the later passes visit just these.
  std::vector<u16> moving;
  for (u32 i = 1; i < match.slots.size(); ++i) {
    const auto unit = static_cast<u16>(i);
    zq::Unit& record = match.slots[i].legacy;
    PhysicalBinding& binding = match.dynamics->bindings[i];
    if (!stands_finished(record) || !physical_support_available(match, unit)) unbind_modern_unit(match, unit);
    if (binding.root_body == no_handle && !bind_modern_unit(match, unit)) return false;
    // Binding succeeded but the unit has no bodies, for example because it does not move or is
    // still being built.
    if (binding.root_body == no_handle) continue;
    Instance& model = model_of(match, unit);
    GroundRuntime& runtime = *match.movement->ground_runtimes[i];
    if (!prepare_motion(match, unit)) {
      return refuse("physical root drive preparation failed");
    }
    const unit_movement::DriveState& drive = binding.drive.state;
    const bool travelling = drive.requested_speed != 0 || drive.requested_turn != 0;
    if (!travelling) binding.start_countdown = 0;
    // Set only on the change from standing to travelling, so walking on does not renew it. The old
    // flag is needed here, hence its update comes after.
    if (travelling && !binding.travelling) binding.start_countdown = start_boost_ticks;
    binding.travelling = travelling;
    // Set before the joint targets are prepared.
    model.set_gait_scale(gait_scale(match, model, runtime, binding));
    if (!supported && !model.prepare_balance(travelling)) {
      return refuse("physical support balance preparation failed");
    }
    if (!model.prepare_articulation()) return refuse("physical joint target preparation failed");
    if (supported && !move_support(match, model, binding)) {
      return refuse("supported articulation ground reference failed");
    }
    moving.push_back(unit);
  }

  // One step for the whole match, taken after every unit is prepared, so bodies meet within the
  // same step whatever their slot order.
  if (!match.dynamics->world->step_tick())
    return refuse("shared physical step failed", match.dynamics->world->last_error());

  for (const u16 unit : moving) {
    zq::Unit& record = match.slots[unit].legacy;
    PhysicalBinding& binding = match.dynamics->bindings[unit];
    if (!host.publish_modern_movement(record)) return false;
    record.roll = model_angles(match.dynamics->world->body_state(binding.root_body).rotation)[0];
    // Counted down after the step: a start gives 90 before the first step, 89 after it and 0 after
    // the ninetieth. The gait scale below already sees the lower value.
    if (binding.start_countdown > 0) --binding.start_countdown;
    Instance& model = model_of(match, unit);
    model.set_gait_scale(gait_scale(match, model, *match.movement->ground_runtimes[unit], binding));
  }
  // A pass of its own, so poses go out after the movement of all these units has been published.
  for (const u16 unit : moving) {
    if (!model_of(match, unit).publish_articulation()) return refuse("physical piece pose publication failed");
  }
  return true;
}

}  // namespace

bool modern_unit_bound(const Match& match, u16 unit) {
  // False without dynamics, so callers need no test of their own. The slot itself must lie within
  // the bindings.
  return match.dynamics && match.dynamics->bindings[unit].root_body != no_handle;
}

// Not called by the engine.
std::optional<ModernUnitObservation> modern_unit_observation(const Match& match, u16 unit) {
  if (!modern_unit_bound(match, unit)) return {};
  const Instance& model = model_of(match, unit);
  const World& bodies = *match.dynamics->world;
  const PhysicalBinding& binding = match.dynamics->bindings[unit];
  ModernUnitObservation seen;
  seen.root = bodies.body_state(binding.root_body);
  // Starts with the root alone; the loop adds the pieces that have a body.
  seen.mass = model.articulation_profile.root.mass;
  for (u32 piece = 0; piece < model.bindings.size(); ++piece) {
    const u32 body = model.bindings[piece].body;
    if (body == no_handle) continue;
    const ArticulationPieceProfile& profile = model.articulation_profile.pieces[model.pieces[piece].object];
    const bool touches = bodies.had_ground_contact(body);
    ++seen.pieces;
    seen.mass += profile.body.mass;
    seen.ground_pieces += touches;
    // Adds 1 only for a foot that touches, so feet on the ground are at most the touching pieces.
    seen.ground_feet += touches && profile.role == model_runtime::foot;
  }
  seen.supported = supported_mode(match);
  if (seen.supported) seen.support = bodies.body_state(binding.support_body);
  return seen;
}

bool apply_modern_weapon_recoil(Match& match, u16 unit, u16 piece, const WeaponDef& weapon, const FixedVec3& velocity,
                                const FixedVec3& position) {
  // Only a weapon of this name kicks, and not when it is a beam or is dropped.
  const bool kicks =
      base::same_letters(weapon.name, "emg") && !(weapon.flags & (weapon_flag_beam_weapon | weapon_flag_dropped));
  // True here means there was nothing to do, not that an impulse was applied.
  if (!modern_unit_bound(match, unit) || !kicks) return true;
  Instance& model = model_of(match, unit);
  const WorldScale scale = model.articulation_profile.scale;
  // Against the shot and twice its speed: a shot at 10 m/s along x pushes with -20 on that axis.
  const auto impulse = [scale](i32 speed) { return -2 * world_velocity_to_si(speed, scale); };
  return model.apply_piece_impulse_at(
      piece, {impulse(velocity.x), impulse(velocity.y), impulse(velocity.z)},
      {world_to_metres(position.x, scale), world_to_metres(position.y, scale), world_to_metres(position.z, scale)});
}

bool BodyTickHost::complete_shared_physics() { return complete_physical_tick(match, *this); }

// The host lives for this one tick; the shared step runs when its complete_shared_physics is
// called.
void tick_with_bodies(Match& match) {
  BodyTickHost host(match);
  match.tick(host);
}

}  // namespace zq::sim::match_runtime
