// Effect debris: what explosions and flying pieces share.
#pragma once

#include "sim/rules/effects/particles.h"

namespace zq::sim::effect_particles {

// A record without fragment and animations. None when the table is full.
Explosion* append_explosion(EffectWorld& effects, const FixedVec3& position);
// One tick of the fragment of that explosion.
void fly_fragment(EffectWorld& effects, const Game& game, const EffectHost& host, u32 explosion);

}  // namespace zq::sim::effect_particles
