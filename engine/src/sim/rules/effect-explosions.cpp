// Explosions: sprites, flashes, debris and fragments.
#include "base/unwritten.h"
#include "sim/rules/effect-particles.h"

namespace zq::sim::effect_particles {

// Gives explosions, debris and fragments their entry points, with flash_tier_shapes as the one
// table of data. Some functions return at once and leave the effect world as it was, and the
// others hand their own name to unwritten. The debris and fragment functions have the same
// signatures as those in effects/debris.cpp, so a program can link just one of the two
// definitions.
const FlashTierShape flash_tier_shapes[flash_tier_count] = {{12, 64, 8}, {15, 128, 16}, {15, 200, 32}};

i32 flash_frame_side(const FlashTierShape&, i32) { return 0; }
void build_flash_frame(i32, std::span<u8>, const EffectHost&) { unwritten("build_flash_frame"); }
void build_flash_tier(Sequence&, const FlashTierShape&, const EffectHost&) {}
void init_explosion_tables(EffectWorld&, std::span<Sequence* const, flash_tier_count>, const EffectHost&) {}
void log_explosion(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, const Sequence*, u32, bool) {}
void log_cob_explosions(EffectWorld&, const Game&, const EffectHost&, const FixedVec3&, u32) {}
void tick_explosions(EffectWorld&, const Game&, const EffectHost&) {}
// False tells the caller that the piece was not stored, the same answer that a full debris table
// gives.
bool add_debris(EffectWorld&, const DebrisPiece&) { return false; }
// No return statement follows the call, so this relies on unwritten not coming back: running off
// the end of a function with a result is undefined behaviour. The same holds for settle_debris and
// claim_fragment.
i32 find_free_debris_slot(const EffectWorld&) { unwritten("find_free_debris_slot"); }
bool settle_debris(DebrisPiece&, EffectWorld&, const Game&, const EffectHost&) { unwritten("settle_debris"); }
void settle_all_debris(EffectWorld&, const Game&, const EffectHost&) { unwritten("settle_all_debris"); }
void start_debris_particles(EffectWorld&, const Game&, const EffectHost&) {}
void start_debris_piece_particles(EffectWorld&, const Game&, const EffectHost&, const DebrisPiece&) {}
u16 claim_fragment(EffectWorld&) { unwritten("claim_fragment"); }
void shatter_piece(EffectWorld&, const World&, const EffectHost&, const DebrisPiece&, const Unit&,
                   const unit_movement::Movement*, const ShatterPiece&) {}
void shatter_surface_piece(EffectWorld&, const World&, const EffectHost&, const DebrisPiece&, const Unit&,
                           const unit_movement::Movement*, const ShatterPiece&) {}
void draw_explosions(const EffectWorld&, const ExplosionView&, void*, DrawCallback) { unwritten("draw_explosions"); }
void draw_debris(const EffectWorld&, void*, DebrisCallback) { unwritten("draw_debris"); }

}  // namespace zq::sim::effect_particles
