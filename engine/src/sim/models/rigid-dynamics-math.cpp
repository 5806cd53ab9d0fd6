// Rigid dynamics: lengths, angles and rotations between the game and its bodies.
#include "base/unwritten.h"
#include "sim/models/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {

// Gives the conversions and rotations bodies that pass their own name to unwritten and compute
// nothing. The signatures still fix the widths: metres, SI velocities and radians are i64, their
// counterparts in the game are i32, so the way back narrows. Lengths and velocities take a
// WorldScale in both directions, while angles take none.
i64 world_to_metres(i32, WorldScale) { unwritten("world_to_metres"); }
i32 metres_to_world(i64, WorldScale) { unwritten("metres_to_world"); }
i64 world_velocity_to_si(i32, WorldScale) { unwritten("world_velocity_to_si"); }
i32 si_velocity_to_world(i64, WorldScale) { unwritten("si_velocity_to_world"); }
i64 angle_word_to_radians(i32) { unwritten("angle_word_to_radians"); }
i32 radians_to_angle_word(i64) { unwritten("radians_to_angle_word"); }
Quaternion model_rotation(i16, i16, i16) { unwritten("model_rotation"); }
Quaternion orientation_from_angles(u16, i16, i16) { unwritten("orientation_from_angles"); }
std::array<i16, 3> model_angles(const Quaternion&) { unwritten("model_angles"); }
Vector rotate_vector(const Quaternion&, const Vector&) { unwritten("rotate_vector"); }
Quaternion multiply(const Quaternion&, const Quaternion&) { unwritten("multiply"); }
Quaternion conjugate(const Quaternion&) { unwritten("conjugate"); }
Quaternion orientation_slew(const Quaternion&, const Quaternion&, i64) { unwritten("orientation_slew"); }

}  // namespace zq::sim::rigid_dynamics
