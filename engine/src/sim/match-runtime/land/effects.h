// Effects of a match: its sounds, sprays, puffs and explosions.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq {
// Declares the calls through which a match is seen and heard, each working on the Match it is
// given. Types are only declared ahead here, to keep the simulation headers out; whoever calls
// effect_host or reads a member has to include the definitions.
struct FeatureDef;
struct FixedVec3;
struct Projectile;
}  // namespace zq
namespace zq::formats::objects3d {
struct Model;
}
namespace zq::sim::combat_state {
struct WeaponDefinition;
}
namespace zq::sim::effect_particles {
struct EffectHost;
struct PiecePrimitive;
}  // namespace zq::sim::effect_particles
namespace zq::sim::simulation_state {
struct Unit;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

// Reclaim draws particles from the target to the builder, the others send them out. Build and
// repair differ only in where the sprayed box begins.
enum class NanoSpray : u8 { build = 0, repair = 1, reclaim = 2 };

void play_sound_at(Match& match, const char* name, const FixedVec3& position);
void play_named_sound_at(Match& match, const char* event, const FixedVec3& position);
effect_particles::EffectHost effect_host(Match& match);
bool loaded_primitives(Match& match, const formats::objects3d::Model& model, u32 piece,
                       std::vector<effect_particles::PiecePrimitive>& out, i32& count);
void resolve_effect_sequences(Match& match);
void allocate_flash_tiers(Match& match);
u32 particle_count(const Match& match);
void spray_nano(Match& match, unit_spawn::Slot& builder, const simulation_state::Unit& target, NanoSpray kind);
void spray_nano_feature(Match& match, unit_spawn::Slot& builder, i32 column, i32 row, const FeatureDef& feature,
                        bool inward);
void spawn_light_puff(Match& match, const FixedVec3& position);
// previous_height is in whole world units, not fixed point, since it is compared with the sea
// level directly.
void projectile_trail_effects(Match& match, Projectile& projectile, i32 previous_height);
bool spawn_weapon_explosion(Match& match, const combat_state::WeaponDefinition& weapon, const FixedVec3& position,
                            bool forced);

}  // namespace zq::sim::match_runtime
