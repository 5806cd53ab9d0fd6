// Effect particles: emitters, their layers and pools.
#include "sim/rules/effect-particles.h"

#include <algorithm>
#include <new>

#include "base/unwritten.h"

namespace zq::sim::effect_particles {

// Gives emitter blocks their allocation and deep copy, and the particle functions bodies that
// return at once or hand their own name to unwritten. A block whose allocation fails holds null
// items and a count of zero, so count can be trusted as the number of emitters present. That works
// because items is initialised before count reads it, which depends on the order of the members in
// the class.
EmitterBlock::EmitterBlock(u32 count) : items(new (std::nothrow) Emitter[count]), count(items ? count : 0) {}
// The delegated constructor sets count first, so after a failed allocation count is zero and the
// copy below touches nothing.
EmitterBlock::EmitterBlock(const EmitterBlock& other) : EmitterBlock(other.count) {
  std::copy_n(other.items.get(), count, items.get());
}
EmitterBlock& EmitterBlock::operator=(const EmitterBlock& other) {
  // Assigning a block to itself stops here, since a copy whose allocation failed would otherwise
  // empty it.
  if (this != &other) {
    // The copy is made before the swap, and it takes the old items away with it when it goes out
    // of scope. If its allocation failed, this block ends up empty with a count of zero.
    EmitterBlock copy(other);
    items.swap(copy.items);
    count = copy.count;
  }
  return *this;
}

std::string_view fx_name(u32) { return {}; }
// True reports success although the world is left unsized.
bool size_effect_world(EffectWorld&, const data::limits::Effects&) { return true; }
Emitter& layer_emitter(EffectWorld&, u32, u32) { unwritten("layer_emitter"); }
void queue_emitter(EffectWorld&, u32, const Emitter&) { unwritten("queue_emitter"); }
void release_emitter(EffectWorld&, Emitter&) { unwritten("release_emitter"); }
void tick_particles(EffectWorld&, const Game&, const EffectHost&) {}
void step_trail_particle(TrailParticle&) { unwritten("step_trail_particle"); }
void step_wake_particle(WakeParticle&) { unwritten("step_wake_particle"); }
void spawn_flame(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, const FixedVec3&, i32, i32, u32) {}
void spawn_wake_lit(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, const FixedVec3&, i32, u32) {}
void spawn_wake_unlit(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, const FixedVec3&, i32, u32) {}
void spawn_nano_outward(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, const Box&, u32) {}
void spawn_nano_inward(EffectWorld&, const Game&, const EffectHost&, const Box&, const FixedVec3&, u32) {}
void spawn_teleport_trail(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, const FixedVec3&, i32, u32) {}
void spawn_smoke_column(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, i32, i32, u32) {}
void spawn_white_smoke(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, u32) {}
void spawn_black_smoke(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, u32) {}
void spawn_start_smoke(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, u32) {}
void spawn_spark(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, u32) {}
void spawn_feature_smoke(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, u32) {}
void draw_layer(EffectWorld&, u32, void*, DrawCallback) { unwritten("draw_layer"); }

}  // namespace zq::sim::effect_particles
