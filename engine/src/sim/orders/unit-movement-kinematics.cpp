// Kinematics: turning, speeding up and stepping across the map.
#include "base/unwritten.h"
#include "sim/orders/unit-movement.h"

namespace zq::sim::unit_movement {

// As in the other functions of this namespace here, the body only names itself to `unwritten`;
// angles, speeds and positions are not computed, and a result depends on the call not returning.
i32 sine_scaled(u16, i32) { unwritten("sine_scaled"); }
i32 cosine_scaled(u16, i32) { unwritten("cosine_scaled"); }
FixedVec3 aim_velocity(u16, u16, i32) { unwritten("aim_velocity"); }
void turn(Unit&, Movement&, i16) { unwritten("turn"); }
i32 speed_limit(const Unit&, u8) { unwritten("speed_limit"); }
void accelerate(Unit&, Movement&, i32, u8) { unwritten("accelerate"); }
bool facing_toward(i32, i32, i32, i32, u16) { unwritten("facing_toward"); }
u32 aim_angles(const FixedVec3&, const FixedVec3&) { unwritten("aim_angles"); }
// The optional lets a caller tell no distance from a distance of zero.
std::optional<i64> braking_distance(i32, i32) { unwritten("braking_distance"); }
void integrate_unattached(Unit&, Movement&, u32, bool, Host&) { unwritten("integrate_unattached"); }
void write_position(Unit&, Movement&, const FixedVec3&, u8, Host&) { unwritten("write_position"); }

}  // namespace zq::sim::unit_movement
