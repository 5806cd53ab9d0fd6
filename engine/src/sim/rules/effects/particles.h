// Effect particles: smoke, flames, wakes, explosions and debris. No rule may read them.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "data/limits.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/models/sprite-animation.h"

namespace zq::formats::objects3d {
// Used only through pointers here, so the declaration is enough.
struct Model;
}
namespace zq::sim::unit_movement {
struct Movement;
}

namespace zq::sim::effect_particles {

using formats::gaf::Sequence;

// --- Art ---

enum class Fx : u8 {
  // The values index EffectWorld::fx and follow the order of the name table in fx_name.
  smoke_1,
  smoke_2,
  fire_1,
  alf_boom_1,
  rad_logo,
  rad_logo_high,
  nuc_logo,
  h2o_boom_2,
  lava_splash,
  flame_stream,
  // This and the next five must stay together in this order, since log_cob_explosions adds 0 to 5
  // to it.
  explosion,
  explode_2,
  explode_3,
  explode_4,
  explode_5,
  nuke_1,
  shadow,
};
// Must grow with the enum: it sizes EffectWorld::fx and is checked against the names in fx_name.
constexpr u32 fx_count = 17;
std::string_view fx_name(Fx fx);

// Callbacks through which effects reach the rest of the game; each gets `user` back as its first
// argument.
struct EffectHost {
  void* user = nullptr;
  i32 (*random_cosmetic)(void* user) = nullptr;  // 0 to 32767
  // May be null, in which case wakes take the ground as 0.
  i32 (*grid_height)(void* user, const FixedVec3& position) = nullptr;
  i32 (*ground_height)(void* user, const FixedVec3& position) = nullptr;  // -1 outside the map
  u32 (*synced_rand)(void* user, u32 bound) = nullptr;                    // the match's own source
};

// --- Particles ---

constexpr u16 no_particle = 0xFFFF;
// Layers run from 0 to 9. draw_layer ignores a number beyond that, while queue_emitter and
// layer_emitter index with it unchecked.
constexpr u32 layer_count = 10, nano_layer = 6, smoke_layer = 9;

// Shows a new frame on every tick, with no counter to slow it down, and starts over after
// `frame_count`.
struct TrailParticle {
  const Sequence* sequence = nullptr;
  FixedVec3 position, destination, velocity;
  i32 frame_count = 0, frame = 0;
  i32 expiry_tick = 0;
};
struct NanoParticle {
  FixedVec3 position, destination, velocity;
  i32 constant = 256;
  i32 colour = 0;  // bits 0-3 a phase from 1 to 7
  i32 expiry_tick = 0;
};
// `counter` runs from 0 to period - 1, and the frame moves on each time it returns to 0.
struct FlameParticle {
  const Sequence* sequence = nullptr;
  FixedVec3 position, destination, velocity;
  i32 frame_count = 0, frame = 0;
  i32 counter = 0, period = 1;
  i32 expiry_tick = 0;
};
// Drawn as a dot whose colour cycles between `low_colour` and `high_colour`, one step each time
// `counter` returns to 0.
struct WakeParticle {
  const Sequence* sequence = nullptr;
  FixedVec3 position, destination, velocity;
  i32 low_colour = 0, high_colour = 0, colour = 0, colour_step = 0;
  i32 counter = 0, period = 1;
  i32 expiry_tick = 0;
};
// Has neither velocity nor expiry. The wind carries it, and it is freed when `frame` reaches
// `frames_to_live`: with 6, frames 0 to 5 are shown.
struct SmokeParticle {
  const Sequence* sequence = nullptr;
  FixedVec3 position;
  i32 frames_to_live = 0, frame = 0;
  // `timer` counts down to the next frame and is then refilled with half the period plus a random
  // share of the other half.
  i32 period = 1, timer = 0;
};

// Links are 16-bit indices, so a pool must stay small enough that no index equals no_particle; the
// largest here has 8192.
template <typename Particle, u32 pool_size>
struct ParticlePool {
  static constexpr u32 size = pool_size;
  Particle items[pool_size];
  // Chains the particles of one emitter, so a slot can belong to only one emitter at a time.
  u16 next[pool_size] = {};
  u16 free = no_particle;
  u32 high_water = 0, live = 0;
};

struct Box {
  FixedVec3 min, max;
};

// The kind decides which pool an emitter's indices refer to, and both smoke kinds share one.
// Changing it while particles are alive would free slots in the wrong pool.
enum class EmitterKind : u8 { trail, nano, flame, wake, smoke, feature_smoke };

// A group of particles. The kinds use what they need of the fields from `interval` on.
struct Emitter {
  EmitterKind kind = EmitterKind::trail;
  i32 end_tick = 0;  // the last that may spawn
  i32 next_tick = 0;
  // Ends of a singly linked chain in the pool, both no_particle when `count` is 0. Copying an
  // emitter copies these indices and not the particles, so only one copy may go on to use or
  // release them.
  u16 first = no_particle, last = no_particle;
  i16 count = 0;
  i32 interval = 0, period = 1, steps = 0, frame_cap = 0;
  u8 art = 0;
  bool lit = false;
  FixedVec3 from, to, velocity;
  FixedVec3 from_extent, to_extent;
};

// Owns the slots of all layers in one array, with a slice of `layer_capacity` for each layer.
struct EmitterBlock {
  explicit EmitterBlock(u32 count = 0);  // empty when there is no room for it
  EmitterBlock(const EmitterBlock& other);
  EmitterBlock& operator=(const EmitterBlock& other);

  std::unique_ptr<Emitter[]> items;
  // Must stay declared after `items`, because the constructor derives it from whether that
  // allocation worked.
  u32 count = 0;
};

// `start` is the oldest emitter's place within the layer's slice, and `count` emitters follow it,
// wrapping at the end of the slice.
struct LayerRing {
  u32 start = 0, count = 0;
};

// --- Explosions and debris ---

struct Explosion {
  // Index into EffectWorld::fragments, or -1 for a plain explosion. While it is 0 or more the
  // record stays alive even with both sprites finished.
  i16 fragment = -1;
  sprite_animation::Cursor sprite, flash;
  FixedVec3 position;
  FixedVec3 carried, ejection;  // velocities of fragments
  i32 spins[3] = {};
  i16 angle_a = 0, angle_b = 0;
  u16 angle_c = 0;
  u8 explodes = 0;
};

// These bits differ from the flags in unit scripts, where sparks are 16 and not 1. The
// debris_flags function in the unit effects translates them.
enum DebrisFlag : u32 {
  debris_sparks = 1,
  debris_smoke = 2,
  debris_shatter = 4,
  debris_falls = 8,
  debris_explodes = 16,
  debris_fragments_explode = 32,
};

// A piece of a unit's model that flies off.
struct DebrisPiece {
  u8 in_use = 0;
  UnitRef unit{};
  u32 piece = 0;
  i32 spin_c = 0, spin_a = 0, spin_b = 0;  // each tick; the low 16 bits count
  FixedVec3 velocity;
  i32 lifetime = 0;
  i32 thickness = 0;  // 16.16
  u32 flags = 0;
  i16 angle_a = 0, angle_b = 0;
  u16 angle_c = 0;
  FixedVec3 position;
  const formats::objects3d::Model* model = nullptr;
  i32 object = 0;  // of the model
};

constexpr u32 triangle = 3, quad = 4;  // kinds of primitives

struct PiecePrimitive {
  i32 colour = 0;
  u32 kind = 0;
  u32 vertices[4] = {};
  i32 flags = 0;  // bit 0 lies on the surface
};

// The spans own nothing, so the primitives and vertices must stay alive for as long as this is in
// use.
struct ShatterPiece {
  std::span<const PiecePrimitive> primitives;
  i32 excluded = -1;
  std::span<const FixedVec3> vertices;
  FixedVec3 origin;
  const formats::objects3d::Model* model = nullptr;
  i32 piece = 0;
};

// One polygon of a model with a back of its own.
struct ShatterFragment {
  u8 in_use = 0;
  // Room for the four corners of a quad and four more for its back.
  FixedVec3 vertices[8];
  i32 colour = 0, flags = 0;
  u8 owner_colour = 0;
  const formats::objects3d::Model* model = nullptr;
  i32 piece = 0, primitive = 0;
};

// `last_side` is what the shrinking aims at. As the step is rounded, the final frame of {15, 200,
// 32} measures 200 - 14 * 11 = 46.
struct FlashTierShape {
  i32 frame_count = 0, first_side = 0, last_side = 0;
};
constexpr u32 flash_tier_count = 3;
extern const FlashTierShape flash_tier_shapes[flash_tier_count];

// Holds its pools inline, well over a megabyte, so it doesn't belong on the stack. Particles and
// fragments are linked by index and not by pointer, so a copied world stands by itself, though it
// shares the art sequences.
struct EffectWorld {
  static constexpr u32 explosion_capacity = 300, debris_capacity = 100, fragment_capacity = 300;

  LayerRing layers[layer_count];
  // Ten layers of 401, matching `layer_capacity` below. The two must change together, which
  // size_effect_world takes care of.
  EmitterBlock emitters{layer_count * 401};
  u32 layer_capacity = 401;
  data::limits::Effects limits;
  ParticlePool<TrailParticle, 2048> trails;
  ParticlePool<NanoParticle, 8192> nanos;
  ParticlePool<FlameParticle, 8192> flames;
  ParticlePool<WakeParticle, 4096> wakes;
  ParticlePool<SmokeParticle, 8192> smokes;
  const Sequence* fx[fx_count] = {};
  i32 live_emitters = 0;
  bool particles_off = false;

  Explosion explosions[explosion_capacity];
  // The first `explosion_count` records are the live ones, without gaps.
  u32 explosion_count = 0;
  DebrisPiece debris[debris_capacity];
  // Slots are marked with `in_use` and never packed, because explosions refer to them by index.
  ShatterFragment fragments[fragment_capacity];
  // Not owned. A null entry gives an explosion without a flash.
  const Sequence* flash_tiers[flash_tier_count] = {};
  bool lava = false;
  bool no_sea_level_trigger = false;
  // When false, log_explosion adds no smoke column to any explosion.
  bool explosion_smoke = true;
};

// --- The tick ---

// False when the layers cannot be allocated.
bool size_effect_world(EffectWorld& effects, const data::limits::Effects& limits);
Emitter& layer_emitter(EffectWorld& effects, u32 layer, u32 i);
void queue_emitter(EffectWorld& effects, u32 layer, const Emitter& emitter);
void release_emitter(EffectWorld& effects, Emitter& emitter);
void tick_particles(EffectWorld& effects, const Game& game, const EffectHost& host);
void step_trail_particle(TrailParticle& particle);
void step_wake_particle(WakeParticle& particle);

// --- Spawning. A period is at least 1 ---

void spawn_flame(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                 const FixedVec3& to, i32 period, i32 duration, u32 layer);
void spawn_wake_lit(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                    const FixedVec3& to, i32 period, u32 layer);
void spawn_wake_unlit(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                      const FixedVec3& to, i32 period, u32 layer);
void spawn_nano_outward(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                        const Box& to, u32 layer);
void spawn_nano_inward(EffectWorld& effects, const Game& game, const EffectHost& host, const Box& from,
                       const FixedVec3& to, u32 layer);
void spawn_teleport_trail(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& from,
                          const FixedVec3& to, i32 duration, u32 layer);
void spawn_smoke_column(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                        i32 interval, i32 duration, u32 layer);
void spawn_white_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                       u32 layer);
void spawn_black_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                       u32 layer);
void spawn_start_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                       u32 layer);
void spawn_spark(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position, u32 layer);
void spawn_feature_smoke(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                         u32 layer);

i32 flash_frame_side(const FlashTierShape& shape, i32 frame);
void build_flash_frame(i32 side, std::span<u8> pixels, const EffectHost& host);
void build_flash_tier(Sequence& sequence, const FlashTierShape& shape, const EffectHost& host);
void init_explosion_tables(EffectWorld& effects, std::span<Sequence* const, flash_tier_count> tiers,
                           const EffectHost& host);
// A tier beyond the last gives no flash.
void log_explosion(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                   const Sequence* sequence, u32 tier, bool no_smoke);
void log_cob_explosions(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                        u32 flags);
void tick_explosions(EffectWorld& effects, const Game& game, const EffectHost& host);

bool add_debris(EffectWorld& effects, const DebrisPiece& piece);
i32 find_free_debris_slot(const EffectWorld& effects);
// False when the piece ends.
bool settle_debris(DebrisPiece& piece, EffectWorld& effects, const Game& game, const EffectHost& host);
void settle_all_debris(EffectWorld& effects, const Game& game, const EffectHost& host);
void start_debris_particles(EffectWorld& effects, const Game& game, const EffectHost& host);
void start_debris_piece_particles(EffectWorld& effects, const Game& game, const EffectHost& host,
                                  const DebrisPiece& piece);

u16 claim_fragment(EffectWorld& effects);
// `movement` may be missing.
void shatter_piece(EffectWorld& effects, const World& world, const EffectHost& host, const DebrisPiece& debris,
                   const Unit& unit, const unit_movement::Movement* movement, const ShatterPiece& piece);
void shatter_surface_piece(EffectWorld& effects, const World& world, const EffectHost& host, const DebrisPiece& debris,
                           const Unit& unit, const unit_movement::Movement* movement, const ShatterPiece& piece);

// --- Drawing ---

enum class DrawRole : u8 { none, smoke, flame, wake, trail };

struct ParticleDraw {
  // The kind tells which fields are filled. A sprite or flash has `sequence` and `frame`, a dot
  // has `colour`, and a fragment has `piece`, angles and spins. The others keep their defaults.
  enum Kind : u8 { sprite = 0, dot = 1, flash = 2, fragment = 3 };
  Kind kind = sprite;
  bool over_units = true;  // all but the smoke of features
  FixedVec3 position;
  const Sequence* sequence = nullptr;
  i32 frame = 0;
  u8 colour = 0;
  FixedVec3 velocity;
  DrawRole role = DrawRole::none;
  // Points into EffectWorld::fragments, whose slot may be used again later, so read it during the
  // callback.
  const ShatterFragment* piece = nullptr;  // of a fragment, with its angles
  i16 angle_a = 0, angle_b = 0;
  u16 angle_c = 0;
  i32 spins[3] = {};  // of the three angles, each tick
};

// The edges are inclusive and are compared with a position after the camera has been taken off.
struct ExplosionView {
  i32 camera_x = 0, camera_y = 0;                // world units
  i32 left = 0, top = 0, right = 0, bottom = 0;  // screen pixels
};

using DrawCallback = void (*)(void* context, const ParticleDraw& draw);
using DebrisCallback = void (*)(void* context, const DebrisPiece& piece);
// Calls back once per particle. The draw record is a local that is gone after the call, so the
// callback must copy what it keeps.
void draw_layer(EffectWorld& effects, u32 layer, void* context, DrawCallback callback);
void draw_explosions(const EffectWorld& effects, const ExplosionView& view, void* context, DrawCallback callback);
void draw_debris(const EffectWorld& effects, void* context, DebrisCallback callback);

}  // namespace zq::sim::effect_particles
