// Effect emitters: the pools that particles come from, and how emitters fill them.
#pragma once

#include "sim/rules/effects/particles.h"

namespace zq::sim::effect_particles {

inline i32 jitter(const EffectHost& host) { return host.random_cosmetic ? host.random_cosmetic(host.user) : 0; }

// `no_particle` when the pool is full.
template <typename Pool>
u16 take(Pool& pool) {
  u16 place = pool.free;
  if (place != no_particle) {
    pool.free = pool.next[place];
  } else if (pool.high_water < Pool::size) {
    place = static_cast<u16>(pool.high_water++);
  } else {
    return no_particle;
  }
  pool.next[place] = no_particle;
  ++pool.live;
  return place;
}

template <typename Pool>
void give_back(Pool& pool, u16 place) {
  pool.next[place] = pool.free;
  pool.free = place;
  --pool.live;
}

// What one spawn tick of the emitter brings, and when the next is due.
void spawn_particles(EffectWorld& effects, const Game& game, const EffectHost& host, Emitter& emitter);

}  // namespace zq::sim::effect_particles
