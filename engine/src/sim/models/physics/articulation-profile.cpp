// Profiles: bodies and joints made from the shape of a model.
#include <span>
#include <string_view>

#include "base/ascii.h"
#include "sim/models/physics/articulation-poses.h"

namespace zq::sim::model_runtime {

using formats::objects3d::FixedVector3;
using formats::objects3d::Model;
using formats::objects3d::no_object;
using formats::objects3d::Object;
using namespace rigid_dynamics;

namespace {

using Words = std::span<const std::string_view>;

constexpr i64 one = fixed_one, heavy_mass = 50000;
// The two belong together: spring_for starts at a frequency of 8, and 8 * 8 * 15625000 is exactly
// 1000000000. A greater inertia would pass the stiffness bound before the search begins.
constexpr i64 stiffest = 1000000000, greatest_inertia = 15625000;
// Divides the mean volume that share_mass adds to each piece. At 50 the masses follow the volumes
// closely; at 1 small pieces gain a good deal.
constexpr u32 vehicle_volume_bias = 50;
constexpr u32 yaw = 4;  // axes: translation x, y, z, rotation x, y, z
constexpr std::string_view leg_words[] = {"thigh", "leg", "shin", "foot", "toe"};
constexpr std::string_view wheel_words[] = {"wheel", "tread", "track"};

// Finds a word anywhere in the name, so "leg" also matches "LLeg2". The words must be in lower
// case, as just the name is lowered.
bool named(const Object& object, Words words) {
  const std::string name = base::lower(object.name);
  return std::any_of(words.begin(), words.end(),
                     [&](std::string_view word) { return name.find(word) != std::string::npos; });
}

bool named(const Object& object, std::initializer_list<std::string_view> words) {
  return named(object, Words(words.begin(), words.size()));
}

bool is_named(const Object& object, std::string_view name) { return base::same_letters(object.name, name); }

// A model looks at its own left hand where the world has its right.
Vector metres(const FixedVector3& v, WorldScale scale) {
  return {-world_to_metres(v.x, scale), world_to_metres(v.y, scale), world_to_metres(v.z, scale)};
}

// A sum of magnitudes is never shorter than the true length: (3, 4, 0) gives 7 where the distance
// is 5. Loads figured from it err on the heavy side.
i64 reach(const Vector& v) { return std::abs(v[0]) + std::abs(v[1]) + std::abs(v[2]); }

// What a point of `mass` away from an axis adds to the inertia about it, for each of the three.
i64 point_inertia(i64 mass, i64 a, i64 b) { return static_cast<i64>(i128{mass} * (i128{a} * a + i128{b} * b) >> 32); }
// Masses are whole numbers and lengths 16.16, so the shift by 32 drops the fraction bits of the
// squares. A mass of 10 at 2 metres gives 10 * 4 = 40.
Vector point_inertia(i64 mass, const Vector& away) {
  return {point_inertia(mass, away[1], away[2]), point_inertia(mass, away[0], away[2]),
          point_inertia(mass, away[0], away[1])};
}

// Where each object stands when nothing has moved.
std::vector<Vector> object_origins(const Model& model, WorldScale scale) {
  std::vector<Vector> origins(model.objects.size());
  for (std::size_t i = 0; i < origins.size(); ++i) {
    const Object& object = model.objects[i];
    origins[i] = metres(object.offset, scale);
    // Reads an origin found earlier in this loop, so parents must come before their children in
    // model.objects.
    if (object.parent != no_object) origins[i] = sum(origins[i], origins[object.parent]);
  }
  return origins;
}

bool is_under(const Model& model, u32 object, u32 ancestor) {
  while (object != no_object && object != ancestor) object = model.objects[object].parent;
  return object == ancestor;
}

// --- One piece ---

bool is_body(const Object& object) {
  if (named(object, {"ground", "shadow"})) return false;
  // A piece with children is kept even without a shape or with a marker's name, because the pieces
  // below it need something to hang from. The tests that follow concern childless pieces.
  if (object.first_child != no_object) return true;
  if (object.vertices.size() < 3) return false;
  return !named(object, {"flare", "flash", "flsh", "firept", "muzzle", "nano", "firepoint"}) &&
         !is_named(object, "rfire") && !is_named(object, "lfire");
}

// A "leg" without children ends the limb and counts as a foot; with children it is a segment.
// Index 0 is the root whatever its name, provided it is physical.
PieceRole role_of(const Object& object, u32 index, bool physical) {
  if (!physical) return ignored;
  if (index == 0) return root_piece;
  const bool end_of_leg = object.first_child == no_object && named(object, {"leg"});
  return end_of_leg || named(object, {"foot", "toe"}) ? foot : segment;
}

void take_box(ArticulationPieceProfile& piece, const Object& object, WorldScale scale) {
  // Half of the least thickness, 1/32 of a metre. It gives flat pieces, and those without
  // vertices, a box with some volume.
  constexpr i64 least = 2048;
  Vector low{}, high{};
  for (std::size_t i = 0; i < object.vertices.size(); ++i) {
    const Vector corner = metres(object.vertices[i], scale);
    for (u32 axis = 0; axis < 3; ++axis) {
      // Starts from the first corner rather than from zero, which would stretch the box to the
      // piece's origin.
      low[axis] = i == 0 ? corner[axis] : std::min(low[axis], corner[axis]);
      high[axis] = i == 0 ? corner[axis] : std::max(high[axis], corner[axis]);
    }
  }
  for (u32 axis = 0; axis < 3; ++axis) {
    piece.body.size[axis] = std::max((high[axis] - low[axis]) / 2, least);
    piece.centre[axis] = (high[axis] + low[axis]) / 2;
  }
  piece.body.offset = piece.centre;
}

// Sizes are halves, so this is an eighth of the box. The product has 48 fraction bits and the
// shift leaves 16: halves of 1 metre give 65536, which is 1.
i64 volume_of(const Vector& size) {
  constexpr i128 most = i128{1} << 48;
  return static_cast<i64>(std::min(i128{size[0]} * size[1] * size[2] >> 32, most));
}

void take_axes(ArticulationPieceProfile& piece, const Object& object, bool heavy) {
  // Loose pieces get a wide range and a weaker turning motor. Roots, feet and the named parts that
  // carry others stay within a quarter and get the firm limit.
  const bool loose = (piece.role == segment || piece.role == ignored) &&
                     !named(object, {"pelvis", "torso", "body", "base", "leg", "thigh", "shin"});
  const i64 firm = heavy ? 5000000 * one : 500000 * one;
  for (u32 j = 0; j < piece.axes.size(); ++j) {
    JointAxis& axis = piece.axes[j];
    const bool rotates = j >= 3;
    axis.mode = rotates ? 1 : 2;
    axis.motor_mode = MotorMode::position_and_velocity;
    axis.upper = loose ? 2 * one : one / 4;
    axis.lower = -axis.upper;
    axis.motor_limit = loose && rotates ? (heavy ? 1000000 * one : 25000 * one) : firm;
    axis.motor_stiffness = (rotates ? 100000000 : 2000000) * (heavy ? 10 : 1);
    axis.motor_damping = (rotates ? 1000000 : 200000) * (heavy ? 10 : 1);
    if (rotates) continue;
    axis.limit_stiffness = axis.motor_stiffness;
    axis.limit_damping = axis.motor_damping;
  }
  if (is_named(object, "biggun")) {  // recoils
    // advance_move mirrors z, so a positive move of the script comes out below zero here; that is
    // why the long side of the range is the lower one.
    piece.axes[2].lower = -4 * one;
    piece.axes[2].upper = one / 4;
  }
  if (named(object, {"pelvis"})) piece.axes[1].lower = -one / 2;
}

// --- Sharing the mass ---

void share_mass(ArticulationProfile& profile, i64 mass, u32 volume_bias) {
  i64 volumes = 0, count = 0;
  for (const ArticulationPieceProfile& piece : profile.pieces) {
    if (!piece.physical) continue;
    volumes += volume_of(piece.body.size);
    ++count;
  }
  const i64 whole = std::max(mass, count + 4);
  profile.root.mass = count > 0 ? whole >> 2 : whole;
  const i64 shared = whole - profile.root.mass;
  // The bias keeps small pieces from becoming too light. Mass 1000, volumes 300 and 100 and
  // volume_bias 1: the root takes 250, the bias is 200 and the divisor 800. The pieces get 750 *
  // 500 / 800 = 468 and 750 * 300 / 800 = 281, and the 1 left over goes to the first.
  const i64 bias = count > 0 ? std::max<i64>(volumes / count / std::max(volume_bias, 1u), 1) : 1;
  const i64 divisor = std::max<i64>(volumes + count * bias, 1);
  i64 left = shared;
  ArticulationPieceProfile* first = nullptr;
  for (ArticulationPieceProfile& piece : profile.pieces) {
    piece.body.mass = 0;
    if (!piece.physical) continue;
    if (!first) first = &piece;
    const i128 part = i128{volume_of(piece.body.size) + bias} * shared / divisor;
    piece.body.mass = std::max<i64>(static_cast<i64>(part), 1);
    left -= piece.body.mass;
  }
  if (first) first->body.mass += left;
}

// A solid box with half sides a and b has mass * (a * a + b * b) / 3 about the third axis. Mass 12
// with halves 1 and 2 gives 20. At least 1 is kept, so that no axis has zero inertia.
void take_inertia(BodyProfile& body) {
  const auto about = [&](i64 a, i64 b) {
    const i128 moment = i128{body.mass} * (i128{a} * a + i128{b} * b) / (i128{3} << 32);
    return std::max<i64>(saturated(moment), 1);
  };
  const Vector& h = body.size;
  body.inertia = {about(h[1], h[2]), about(h[0], h[2]), about(h[0], h[1])};
}

// Needs the masses and inertias of the pieces. The first pass finds their common centre; the
// second can then measure from it.
void take_root_inertia(ArticulationProfile& profile, const Model& model) {
  const std::vector<Vector> origins = object_origins(model, profile.scale);
  std::array<i128, 3> weighted{}, total{};
  i64 mass = 0;
  const auto each = [&](auto visit) {
    for (std::size_t i = 0; i < profile.pieces.size(); ++i) {
      const ArticulationPieceProfile& piece = profile.pieces[i];
      if (piece.physical) visit(piece, sum(origins[i], piece.centre));
    }
  };
  each([&](const ArticulationPieceProfile& piece, const Vector& place) {
    for (u32 axis = 0; axis < 3; ++axis) weighted[axis] += i128{piece.body.mass} * place[axis];
    mass += piece.body.mass;
  });
  if (mass > 0) {
    for (u32 axis = 0; axis < 3; ++axis) profile.root.offset[axis] = static_cast<i64>(weighted[axis] / mass);
  }
  each([&](const ArticulationPieceProfile& piece, const Vector& place) {
    const Vector far = point_inertia(piece.body.mass, difference(place, profile.root.offset));
    for (u32 axis = 0; axis < 3; ++axis) total[axis] += i128{piece.body.inertia[axis]} + far[axis];
  });
  for (u32 axis = 0; axis < 3; ++axis) {
    // The root's box is tiny, so it borrows the pieces' inertia in proportion to mass: 250 against
    // 750 takes a third.
    const i128 part = total[axis] * profile.root.mass / std::max<i64>(mass, 1);
    profile.root.inertia[axis] = std::max<i64>(saturated(part), 1);
  }
}

// --- Pieces that stay part of the root ---

ArticulationProfile fold_supported_structure(const Model& model, ArticulationProfile profile, bool vehicle) {
  const std::vector<Vector> origins = object_origins(model, profile.scale);
  BodyProfile& root = profile.root;
  // Kept because the loop below adds to root.mass, while the root's own inertia must be shifted
  // with the mass and centre it had before.
  const i64 old_mass = root.mass;
  const Vector old_offset = root.offset;
  std::array<i128, 3> weighted{};
  for (u32 axis = 0; axis < 3; ++axis) weighted[axis] = i128{old_mass} * old_offset[axis];

  std::vector<u32> folded;
  for (u32 i = 0; i < profile.pieces.size(); ++i) {
    ArticulationPieceProfile& piece = profile.pieces[i];
    if (!piece.physical || !named(model.objects[i], vehicle ? Words(wheel_words) : Words(leg_words))) continue;
    folded.push_back(i);
    const Vector place = sum(origins[i], piece.centre);
    root.mass += piece.body.mass;
    for (u32 axis = 0; axis < 3; ++axis) weighted[axis] += i128{piece.body.mass} * place[axis];
    piece.physical = 0;
    // Folded legs still walk by the script, through follow_script; folded wheels are not handed to
    // it.
    piece.source_driven = !vehicle;
  }
  for (u32 axis = 0; axis < 3; ++axis) {
    root.offset[axis] = static_cast<i64>(weighted[axis] / std::max<i64>(root.mass, 1));
  }
  root.inertia = sum(root.inertia, point_inertia(old_mass, difference(old_offset, root.offset)));
  // A second pass, since the distances hold only once the new centre is final. A piece's mass is
  // cleared after its last use here; the root already has it, so the total stays the same.
  for (const u32 i : folded) {
    BodyProfile& body = profile.pieces[i].body;
    const Vector away = difference(sum(origins[i], profile.pieces[i].centre), root.offset);
    root.inertia = sum(root.inertia, sum(body.inertia, point_inertia(body.mass, away)));
    body.mass = 0;
  }
  return profile;
}

// --- Motors that hold a load ---

struct Spring {
  i64 stiffness = 0, damping = 0;
};

// Critically damped, no stiffer than the load asks.
Spring spring_for(i64 torque, i64 inertia, i64 turn_tolerance) {
  // The stiffness at which the load sags by half the tolerance.
  const i64 wanted = std::clamp<i64>(torque / std::max<i64>(turn_tolerance / 2, 1), 0, stiffest);
  i64 frequency = 8;
  // Inertia 100 and a wanted 10000: 8 gives 6400, 9 gives 8100, and 10 gives 10000 and stops. The
  // damping is then 2 * 10 * 100 = 2000. The second condition ends the search before the stiffness
  // passes its bound.
  while (frequency * frequency * inertia < wanted && (frequency + 1) * (frequency + 1) * inertia <= stiffest) {
    ++frequency;
  }
  return {frequency * frequency * inertia, 2 * frequency * inertia};
}

void set_motor(JointAxis& axis, const Spring& spring, i64 limit) {
  axis.motor_stiffness = spring.stiffness;
  axis.motor_damping = spring.damping;
  axis.motor_limit = limit;
}

i64 weight_on(i64 mass, i64 lever) { return static_cast<i64>(i128{mass} * lever * gravity / one); }

void hold_limbs(ArticulationPieceProfile& piece, const Model& model, const ArticulationProfile& reference,
                i64 turn_tolerance) {
  // Loads come from the reference profile, so the motors suit its masses, not those of the piece
  // being changed. The piece counts as under itself.
  i64 torque = 0, inertia = 0;
  for (const ArticulationPieceProfile& held : reference.pieces) {
    if (!held.physical || !is_under(model, held.piece, piece.piece)) continue;
    // Adds up the whole chain as if stretched out straight, the worst case for the joint, so the
    // motor holds in other poses as well.
    i64 lever = reach(held.centre);
    for (u32 i = held.piece; i != piece.piece; i = model.objects[i].parent) {
      lever += reach(metres(model.objects[i].offset, reference.scale));
    }
    torque += weight_on(held.body.mass, lever);
    inertia +=
        *std::max_element(held.body.inertia.begin(), held.body.inertia.end()) + point_inertia(held.body.mass, lever, 0);
  }
  inertia = std::clamp<i64>(inertia, 1, greatest_inertia);
  // Enough to hold the load and still accelerate it by 4 radians a second squared, within fixed
  // bounds.
  const i64 limit = std::clamp<i64>(torque + inertia * 4 * one, 5000 * one, 50000000 * one);
  const Spring spring = spring_for(torque, inertia, turn_tolerance);
  for (u32 j = 0; j < piece.axes.size(); ++j) {
    if (j >= 3) {
      set_motor(piece.axes[j], spring, limit);
    } else {
      piece.axes[j].lower = -2 * one;
      piece.axes[j].upper = 2 * one;
    }
  }
}

void hold_turret(ArticulationPieceProfile& piece, const Model& model, const ArticulationProfile& reference,
                 const std::vector<Vector>& origins, i64 turn_tolerance) {
  // A hull takes the root's role and stays stiff on all axes; no load is summed for it, and it
  // returns before the yaw motor is fitted.
  const bool hull = named(model.objects[piece.piece], {"base", "body"});
  if (hull) piece.role = root_piece;
  piece.body.collides = false;
  i64 torque = 0, inertia = 0;
  for (const ArticulationPieceProfile& held : reference.pieces) {
    if (hull || !held.physical || !is_under(model, held.piece, piece.piece)) continue;
    const Vector away = difference(sum(held.centre, origins[held.piece]), origins[piece.piece]);
    torque += weight_on(held.body.mass, reach(away));
    inertia += held.body.inertia[1] + point_inertia(held.body.mass, away[0], away[2]);
  }
  const i64 limit = (hull ? 50000000 : 5000000) * one;
  for (u32 j = 0; j < piece.axes.size(); ++j) {
    const bool rotates = j >= 3;
    set_motor(piece.axes[j], rotates ? Spring{1000000000, 10000000} : Spring{2000000, 200000}, limit);
    if (rotates) continue;
    piece.axes[j].limit_stiffness = 2000000;
    piece.axes[j].limit_damping = 200000;
  }
  if (hull) return;
  inertia = std::clamp<i64>(inertia, 1, greatest_inertia);
  // The branches meet at 1250, where 4 * 1250 is 5000. Lighter turrets keep that floor, and from
  // 1250000 on the cap of 5000000 holds.
  const i64 yaw_limit = inertia < 1250 ? 5000 : std::min<i64>(4 * inertia, 5000000);
  set_motor(piece.axes[yaw], spring_for(torque / 8, inertia, turn_tolerance), yaw_limit * one);
}

}  // namespace

// The order matters: boxes give the volumes that share the mass, the masses give the inertias, and
// the root sums those up. Pieces stand at the index of their object, which profile_of relies on.
ArticulationProfile derive_articulation_profile(const Model& model, i64 mass, WorldScale scale, u32 group,
                                                u32 volume_bias) {
  const bool heavy = mass >= heavy_mass;
  ArticulationProfile profile;
  profile.scale = profile.root.scale = scale;
  profile.root.size = {one / 8, one / 8, one / 8};
  profile.root.allow_sleeping = profile.root.collides = false;
  profile.root.group = group;
  if (heavy) {
    profile.balance_stiffness = 5000000;
    profile.balance_damping = 10000000;
  }
  profile.pieces.resize(model.objects.size());
  for (u32 i = 0; i < profile.pieces.size(); ++i) {
    const Object& object = model.objects[i];
    ArticulationPieceProfile& piece = profile.pieces[i];
    piece.piece = i;
    piece.physical = is_body(object);
    piece.role = role_of(object, i, piece.physical);
    piece.body.friction = piece.role == foot ? one : one * 3 / 4;
    piece.body.scale = scale;
    piece.body.group = group;
    piece.body.allow_sleeping = false;
    piece.body.collides = piece.physical && object.vertices.size() >= 3;
    take_box(piece, object, scale);
    take_axes(piece, object, heavy);
  }
  share_mass(profile, mass, volume_bias);
  for (ArticulationPieceProfile& piece : profile.pieces) {
    if (piece.physical) take_inertia(piece.body);
  }
  take_root_inertia(profile, model);
  return profile;
}

ArticulationProfile derive_supported_articulation_profile(const Model& model, i64 mass, WorldScale scale, u32 group,
                                                          i64 reference_mass) {
  const auto derive = [&](i64 kilograms) {
    return fold_supported_structure(model, derive_articulation_profile(model, kilograms, scale, group, 1), false);
  };
  ArticulationProfile profile = derive(mass);
  if (reference_mass <= 0) return profile;
  const ArticulationProfile reference = derive(reference_mass);
  for (ArticulationPieceProfile& piece : profile.pieces) {
    if (!piece.physical) continue;
    // The reference's mass decides whether these axes are heavy ones. hold_limbs then replaces the
    // turning motors and widens the sliding ranges, so it must come after the copy.
    piece.axes = reference.pieces[piece.piece].axes;
    piece.body.collides = false;
    hold_limbs(piece, model, reference, profile.turn_tolerance);
  }
  return profile;
}

ArticulationProfile derive_vehicle_articulation_profile(const Model& model, i64 mass, WorldScale scale, u32 group,
                                                        i64 reference_mass) {
  const auto derive = [&](i64 kilograms) {
    return fold_supported_structure(
        model, derive_articulation_profile(model, kilograms, scale, group, vehicle_volume_bias), true);
  };
  ArticulationProfile profile = derive(mass);
  // A reference below 1, or equal to the mass, means that the vehicle's own loads size its motors.
  const ArticulationProfile reference = reference_mass == mass || reference_mass < 1 ? profile : derive(reference_mass);
  const std::vector<Vector> origins = object_origins(model, scale);
  for (ArticulationPieceProfile& piece : profile.pieces) {
    if (piece.physical) hold_turret(piece, model, reference, origins, profile.turn_tolerance);
  }
  return profile;
}

bool has_source_walking_structure(const Model& model) {
  return std::any_of(model.objects.begin(), model.objects.end(),
                     [](const Object& object) { return named(object, Words(leg_words)); });
}

i64 ground_vehicle_mass(const Model& model, i32 base, WorldScale scale) {
  constexpr i64 any_mass = 10000, density = 2800;  // of an eighth of the box
  i128 mass = i128{8} * std::max(base, 0);
  // Just the boxes and the physical flags are used, and these do not depend on mass, so the mass
  // passed in has no effect on the result.
  for (const ArticulationPieceProfile& piece : derive_articulation_profile(model, any_mass, scale, 1, 1).pieces) {
    const Vector& h = piece.body.size;
    // Halves of 1, 0.5 and 2 metres multiply to 1 and add 2800. With a base of 500, which adds 8 *
    // 500 = 4000, the mass is 6800.
    if (piece.physical) mass += i128{density} * h[0] * h[1] * h[2] >> 48;
  }
  return static_cast<i64>(std::clamp<i128>(mass, 2000, 150000));
}

}  // namespace zq::sim::model_runtime
