// Explosions: sprites and their flashes.
#include <algorithm>
#include <cmath>
#include <iterator>

#include "base/look-up.h"
#include "formats/pictures/gaf.h"
#include "sim/rules/effects/debris.h"
#include "sim/rules/effects/emitters.h"

namespace zq::sim::effect_particles {

namespace {

// Marks pixels outside the flash disc, and build_flash_tier stores it as each frame's transparent
// value. The two must agree or the corners show. The disc itself only gets values from 79 to 110,
// so it can't collide.
constexpr u8 clear_pixel = 255;

// Whole numbers only where the screen wants them.
bool in_view(const ExplosionView& view, const FixedVec3& position) {
  // Subtracts as unsigned so that a position far from the camera wraps; overflow on signed
  // integers would be undefined.
  const auto minus = [](i32 a, u32 b) { return static_cast<i32>(static_cast<u32>(a) - b); };
  // Positions are 16.16 and the camera is in whole units, hence the shift by 16 on both. With x at
  // 500 and the camera at 300 the result is 200 + 128 = 328.
  const i32 x = (minus(position.x, static_cast<u32>(view.camera_x) << 16) >> 16) + 128;
  // Height lifts the point by half its value, because >> 17 drops the fraction and halves. With z
  // 400, camera 100 and height 40 this gives 300 - 20 + 32 = 312.
  const i32 y = (minus(position.z, static_cast<u32>(view.camera_y) << 16) >> 16) - (position.y >> 17) + 32;
  // Tests only the centre point, edges included, so the size of the sprite plays no part.
  return x >= view.left && x <= view.right && y >= view.top && y <= view.bottom;
}

// The two cursors run independently. A null sequence is how over() recognises a finished or absent
// half, so that half is not ticked while the other still plays.
void animate(Explosion& explosion) {
  if (explosion.sprite.sequence) sprite_animation::tick(explosion.sprite);
  if (explosion.flash.sequence) sprite_animation::tick(explosion.flash);
}

// A fragment keeps its record alive whatever the sprites do, until its index turns negative.
bool over(const Explosion& explosion) {
  return explosion.fragment < 0 && !explosion.sprite.sequence && !explosion.flash.sequence;
}

}  // namespace

// Each row is the frame count, the first side and the side aimed at, so the flashes shrink as they
// play.
const FlashTierShape flash_tier_shapes[flash_tier_count] = {{12, 64, 8}, {15, 128, 16}, {15, 200, 32}};

// The step per frame is a whole number cut towards zero. For {12, 64, 8} it is -56 / 12 = -4, so
// the sides run 64, 60 and so on down to 20 for frame 11; the last side is never quite reached.
i32 flash_frame_side(const FlashTierShape& shape, i32 frame) {
  if (shape.frame_count < 1) return 0;
  return shape.first_side + frame * ((shape.last_side - shape.first_side) / shape.frame_count);
}

// A disc from light in the middle to dark at its ragged rim.
void build_flash_frame(i32 side, std::span<u8> pixels, const EffectHost& host) {
  constexpr i32 rim = 32, lightest = 111;
  // The buffer must already hold exactly side * side bytes, otherwise it is left untouched. This
  // keeps `place` within bounds.
  if (pixels.size() != static_cast<std::size_t>(side) * static_cast<std::size_t>(side)) return;
  const i32 middle = side / 2;
  std::size_t place = 0;
  for (i32 row = 0; row < side; ++row) {
    // The factor stretches vertical distance, which flattens the disc. At side 64 it reaches 32
    // pixels sideways but only about 27 up or down.
    const f64 down = (middle - row) * (middle - row) * 1.33;
    for (i32 column = 0; column < side; ++column) {
      const f64 distance = std::sqrt((middle - column) * (middle - column) + down) + jitter(host) * 10 / 32768;
      // Scales distance so that the rim falls at step 32. At side 64, a distance of 16 gives step
      // 16 and the value 111 - 16 = 95. The lower bound of 1 keeps the centre at 110.
      const auto step = static_cast<i32>(distance / middle * rim);
      pixels[place++] = step > rim ? clear_pixel : static_cast<u8>(lightest - std::max(step, 1));
    }
  }
}

// Fills only as many frames as both the sequence and the shape have. Pixel buffers are not resized
// here, so they must have been allocated for the sides that flash_frame_side gives.
void build_flash_tier(Sequence& sequence, const FlashTierShape& shape, const EffectHost& host) {
  const auto count = std::min<std::size_t>(sequence.frames.size(), static_cast<std::size_t>(shape.frame_count));
  for (std::size_t i = 0; i < count; ++i) {
    formats::gaf::Frame& frame = sequence.frames[i];
    const i32 side = std::max(flash_frame_side(shape, static_cast<i32>(i)), 0);
    frame.width = frame.height = static_cast<u16>(side);
    frame.origin_x = frame.origin_y = static_cast<i16>(side / 2);
    frame.transparent = clear_pixel;
    frame.duration = 2;
    build_flash_frame(side, frame.pixels, host);
  }
}

// The world keeps the tier pointers without owning them, so the sequences must outlive it.
// Explosions, fragments and debris are emptied, while emitters and particles stay as they are.
void init_explosion_tables(EffectWorld& effects, std::span<Sequence* const, flash_tier_count> tiers,
                           const EffectHost& host) {
  effects.explosion_count = 0;
  for (u32 tier = 0; tier < flash_tier_count; ++tier) {
    build_flash_tier(*tiers[tier], flash_tier_shapes[tier], host);
    effects.flash_tiers[tier] = tiers[tier];
  }
  for (ShatterFragment& fragment : effects.fragments) fragment.in_use = 0;
  for (DebrisPiece& piece : effects.debris) piece.in_use = 0;
}

// Gives null when all 300 records are taken. The slot may hold an older explosion, so it is reset
// first, which also sets `fragment` back to -1. The pointer is good only until tick_explosions
// packs the array.
Explosion* append_explosion(EffectWorld& effects, const FixedVec3& position) {
  if (effects.explosion_count >= EffectWorld::explosion_capacity) return nullptr;
  Explosion& explosion = effects.explosions[effects.explosion_count++];
  explosion = {};
  explosion.position = position;
  return &explosion;
}

void log_explosion(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                   const Sequence* sequence, u32 tier, bool no_smoke) {
  constexpr i32 smoke_interval = 7, smoke_ticks = 15;
  Explosion* const explosion = append_explosion(effects, position);
  if (!explosion) return;
  sprite_animation::initialize(explosion->sprite, sequence, 0);
  sprite_animation::initialize(explosion->flash, base::at_or(effects.flash_tiers, tier, nullptr), 0);
  explosion->sprite.loops = explosion->flash.loops = 0;
  // Smoke needs a height strictly above the sea. The height is cut to whole units, and the level
  // is read as an unsigned byte from 0 to 255.
  if (no_smoke || !effects.explosion_smoke || position.y >> 16 <= static_cast<u8>(game.sea_level)) return;
  spawn_smoke_column(effects, game, host, position, smoke_interval, smoke_ticks, smoke_layer);
}

// Bits 8 to 13 pick the six explosion arts that stand in a row from Fx::explosion. Flags 0x900 set
// bits 8 and 11, which gives `explosion` and `explode_4` at the same position.
void log_cob_explosions(EffectWorld& effects, const Game& game, const EffectHost& host, const FixedVec3& position,
                        u32 flags) {
  constexpr u32 first_bit = 8, kinds = 6, largest_flash = 2;
  for (u32 i = 0; i < kinds; ++i) {
    if (!(flags >> (first_bit + i) & 1)) continue;
    log_explosion(effects, game, host, position, effects.fx[static_cast<u32>(Fx::explosion) + i], largest_flash, false);
  }
}

// Debris settles first, then fragments fly, then everything animates, so explosions appended by
// the first two steps get their first animation tick in the same call.
void tick_explosions(EffectWorld& effects, const Game& game, const EffectHost& host) {
  settle_all_debris(effects, game, host);
  // Fragments may set off further explosions, which begin at once.
  for (u32 i = 0; i < effects.explosion_count; ++i) {
    if (effects.explosions[i].fragment >= 0) fly_fragment(effects, game, host, i);
  }
  // Packs the survivors to the front in their old order. If 1 and 3 of five are over, 2 moves to 1
  // and 4 to 2. An index or pointer to an explosion therefore does not hold across ticks.
  u32 kept = 0;
  for (u32 i = 0; i < effects.explosion_count; ++i) {
    animate(effects.explosions[i]);
    if (over(effects.explosions[i])) continue;
    if (kept != i) effects.explosions[kept] = effects.explosions[i];
    ++kept;
  }
  effects.explosion_count = kept;
}

void draw_debris(const EffectWorld& effects, void* context, DebrisCallback callback) {
  for (const DebrisPiece& piece : effects.debris) {
    if (piece.in_use && callback) callback(context, piece);
  }
}

// Goes through the explosions twice, so the callback gets every flash in view before the first
// fragment or sprite.
void draw_explosions(const EffectWorld& effects, const ExplosionView& view, void* context, DrawCallback callback) {
  if (!callback) return;
  const auto show_sprite = [&](const Explosion& explosion, const sprite_animation::Cursor& cursor,
                               ParticleDraw::Kind kind) {
    if (!cursor.sequence) return;
    ParticleDraw draw;
    draw.kind = kind;
    draw.position = explosion.position;
    draw.sequence = cursor.sequence;
    draw.frame = cursor.frame;
    callback(context, draw);
  };
  const auto each = [&](auto show) {
    for (u32 i = 0; i < effects.explosion_count; ++i) {
      if (in_view(view, effects.explosions[i].position)) show(effects.explosions[i]);
    }
  };
  each([&](const Explosion& explosion) { show_sprite(explosion, explosion.flash, ParticleDraw::flash); });
  each([&](const Explosion& explosion) {
    if (explosion.fragment >= 0) {
      const FixedVec3 &carried = explosion.carried, &ejection = explosion.ejection;
      ParticleDraw draw;
      draw.kind = ParticleDraw::fragment;
      draw.position = explosion.position;
      draw.velocity = carried + ejection;
      // Points into the world's own table, so the callback should copy what it wants to keep.
      draw.piece = &effects.fragments[explosion.fragment];
      draw.angle_a = explosion.angle_a;
      draw.angle_b = explosion.angle_b;
      draw.angle_c = explosion.angle_c;
      std::copy_n(explosion.spins, 3, draw.spins);
      callback(context, draw);
    }
    show_sprite(explosion, explosion.sprite, ParticleDraw::sprite);
  });
}

}  // namespace zq::sim::effect_particles
