/*
 * Takes the match's calls for sound, particles and explosions. Those that only show or play
 * something return without effect, so the rules can call them freely; those that must deliver a
 * sequence, primitives, a count or a position go to `unwritten`.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/combat-state.h"
#include "sim/rules/effect-particles.h"

namespace zq::sim::match_runtime {

void Match::play_sound_at(const char*, const FixedVec3&) {}
void Match::play_named_sound_at(const char*, const FixedVec3&) {}
const formats::gaf::Sequence* Match::weapon_effect_sequence(std::string_view, std::string_view) {
  unwritten("weapon_effect_sequence");
}
const formats::gaf::Sequence* Match::water_effect_sequence(const combat_state::WeaponDefinition&) {
  unwritten("water_effect_sequence");
}
// The host is value-initialised and gets nothing from this match.
effect_particles::EffectHost Match::effect_host() { return {}; }
bool Match::loaded_primitives(const formats::objects3d::Model&, u32, std::vector<effect_particles::PiecePrimitive>&,
                              i32&) {
  unwritten("loaded_primitives");
}
void Match::resolve_effect_sequences() {}
void Match::allocate_flash_tiers() {}
u32 Match::particle_count() const { unwritten("particle_count"); }
FixedVec3 Match::nano_nozzle(Slot&, const UnitView&) { unwritten("nano_nozzle"); }
// Returns before any nozzle is looked up, so spraying does not reach `nano_nozzle`.
void Match::spray_nano(Slot&, const UnitView&, NanoSpray) {}
void Match::spray_nano_feature(Slot&, i32, i32, const FeatureDef&, bool) {}
void Match::spawn_light_puff(const FixedVec3&) {}
void Match::projectile_trail_effects(Projectile&, i32) {}
// Answers true for any weapon and place although nothing is spawned, so a caller must not take the
// result as proof of a visible effect.
bool Match::spawn_weapon_explosion(const combat_state::WeaponDefinition&, const FixedVec3&, bool) { return true; }

}  // namespace zq::sim::match_runtime
