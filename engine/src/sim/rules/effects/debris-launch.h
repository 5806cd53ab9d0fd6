// Debris launch: the flying piece that a script's explosion makes of a piece of its model.
#pragma once

#include "sim/models/model-runtime.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/effects/unit-effects.h"

namespace zq::sim::unit_effects {

// Builds the record of a flying piece from a script event, the present state of the model piece
// and the caller's position and model. It leaves in_use alone, because add_debris sets that when
// it stores the piece.
inline effect_particles::DebrisPiece debris_from_event(const Event& event, const model_runtime::PieceState& state,
                                                       const formats::objects3d::Model* model, FixedVec3 position) {
  effect_particles::DebrisPiece debris;
  debris.unit = event.unit;
  debris.piece = event.piece;
  // The event's x, y and z go to c, a and b here, while the angles below take x, y and z as a, b
  // and c.
  debris.spin_c = event.a.x, debris.spin_a = event.a.y, debris.spin_b = event.a.z;
  debris.velocity = event.velocity;
  debris.lifetime = event.lifetime;
  debris.flags = event.debris_flags;
  debris.thickness = event.debris_flags & effect_particles::debris_shatter ? 1 : 0;
  // The cast keeps the low 16 bits, so a turn of 40000 becomes -25536, the same angle on a circle
  // of 65536.
  debris.angle_a = static_cast<i16>(state.turn.x);
  debris.angle_b = static_cast<i16>(state.turn.y);
  debris.angle_c = state.turn.z;
  debris.position = position;
  debris.model = model;
  debris.object = static_cast<i32>(state.object);
  return debris;
}

}  // namespace zq::sim::unit_effects
