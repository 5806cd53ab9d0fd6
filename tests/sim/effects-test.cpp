#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <ranges>

#include "formats/pictures/gaf.h"
#include "sim/rules/effects/particles.h"

namespace zq::sim::effect_particles {
namespace {

// Ground at 10 and sea at 5 world units; every kind of art has eight frames of two ticks.
struct Scene {
  Scene() : effects(std::make_unique<EffectWorld>()), world(std::make_unique<World>()) {
    art.frames.resize(8);
    for (auto& frame : art.frames) frame.duration = 2;
    for (const Sequence*& fx : effects->fx) fx = &art;
    EXPECT_TRUE(size_effect_world(*effects, {}));
    world->sea_level = 5;
    world->gravity = 8155;
    host.user = this;
    host.random_cosmetic = [](void* user) {
      u32& seed = static_cast<Scene*>(user)->seed;
      seed = seed * 214013 + 2531011;
      return static_cast<i32>(seed >> 16 & 0x7FFF);
    };
    host.grid_height =
        host.ground_height = [](void* user, const FixedVec3&) { return static_cast<Scene*>(user)->ground; };
    host.synced_rand = [](void* user, u32 bound) {
      ++static_cast<Scene*>(user)->synced_draws;
      return bound / 2;
    };
  }
  void tick(int ticks = 1) {
    for (; ticks > 0; --ticks) {
      ++world->game_tick;
      tick_explosions(*effects, *world, host);
      tick_particles(*effects, *world, host);
    }
  }
  u32 particles() const {
    return effects->trails.live + effects->nanos.live + effects->flames.live + effects->wakes.live +
           effects->smokes.live;
  }
  u32 seen(u32 layer) {
    u32 count = 0;
    draw_layer(*effects, layer, &count, [](void* context, const ParticleDraw&) { ++*static_cast<u32*>(context); });
    return count;
  }

  std::unique_ptr<EffectWorld> effects;
  std::unique_ptr<World> world;
  Sequence art;
  EffectHost host;
  u32 seed = 1;
  i32 ground = 10;
  int synced_draws = 0;
};

constexpr FixedVec3 here{100 << 16, 50 << 16, 100 << 16}, there{160 << 16, 50 << 16, 100 << 16};

TEST(Effects, EveryEffectRunsOutAndGivesItsParticlesBack) {
  Scene scene;
  EffectWorld& effects = *scene.effects;
  spawn_flame(effects, *scene.world, scene.host, here, there, 1, 10, 7);
  spawn_spark(effects, *scene.world, scene.host, here, 9);
  spawn_nano_outward(effects, *scene.world, scene.host, here, {there, there}, 6);
  spawn_teleport_trail(effects, *scene.world, scene.host, here, there, 30, 5);
  spawn_smoke_column(effects, *scene.world, scene.host, here, 7, 15, 9);
  spawn_white_smoke(effects, *scene.world, scene.host, here, 9);
  EXPECT_EQ(effects.live_emitters, 6);
  EXPECT_EQ(scene.seen(6), 5u);
  EXPECT_EQ(scene.seen(9), 3u);
  scene.tick(200);
  EXPECT_EQ(effects.live_emitters, 0);
  EXPECT_EQ(scene.particles(), 0u);

  spawn_flame(effects, *scene.world, scene.host, here, there, 1, 0, 7);
  spawn_wake_lit(effects, *scene.world, scene.host, here, here, 8, 2);
  EXPECT_EQ(effects.live_emitters, 0);
}

TEST(Effects, WakesEndAshore) {
  Scene scene;
  scene.ground = 0;
  spawn_wake_lit(*scene.effects, *scene.world, scene.host, here, there, 8, 2);
  scene.tick(5);
  EXPECT_GT(scene.particles(), 0u);
  scene.ground = 5;
  scene.tick();
  EXPECT_EQ(scene.particles(), 0u);
}

TEST(Effects, FullLayersDropTheOldest) {
  Scene scene;
  ASSERT_TRUE(size_effect_world(*scene.effects, {.queue = 3, .reserve = 100}));
  for (i32 i = 0; i < 10; ++i) {
    spawn_feature_smoke(*scene.effects, *scene.world, scene.host, {i << 16, 0, 0}, 4);
  }
  EXPECT_EQ(scene.effects->layers[4].count, 4u);
  EXPECT_EQ(layer_emitter(*scene.effects, 4, 0).from.x >> 16, 6);
  EXPECT_EQ(scene.effects->live_emitters, 4);
  EXPECT_EQ(scene.particles(), 4u);
  scene.tick(500);
  EXPECT_EQ(scene.effects->live_emitters, 4);  // vents never stop
  EXPECT_FALSE(size_effect_world(*scene.effects, {.queue = ~0u, .reserve = ~0u}));
}

TEST(Effects, DebrisBouncesOnHardImpactsOnly) {
  Scene scene;
  const auto drop = [&](i32 speed, u32 flags) {
    DebrisPiece piece;
    piece.position = {100 << 16, 11 << 16, 100 << 16};
    piece.velocity = {0, -speed, 0};
    piece.lifetime = 900;
    piece.flags = debris_falls | flags;
    EXPECT_TRUE(add_debris(*scene.effects, piece));
    scene.tick();
    return scene.effects->debris[0].in_use != 0;
  };
  EXPECT_TRUE(drop(4 << 16, debris_explodes));
  EXPECT_EQ(scene.effects->explosion_count, 0u);
  scene.effects->debris[0].in_use = 0;
  EXPECT_FALSE(drop(3 << 16, 0));
  EXPECT_EQ(scene.effects->explosion_count, 0u);
  EXPECT_FALSE(drop(3 << 16, debris_explodes));
  EXPECT_EQ(scene.effects->explosion_count, 1u);
  scene.tick(20);
  EXPECT_EQ(scene.effects->explosion_count, 0u);
}

TEST(Effects, ShatteredPiecesDrawAFixedNumberAndFallToPieces) {
  Scene scene;
  const FixedVec3 vertices[] = {{0, 0, 0}, {1 << 16, 0, 0}, {1 << 16, 0, 1 << 16}, {0, 0, 1 << 16}};
  const std::vector<PiecePrimitive> quads(10, {.colour = 7, .kind = 4, .vertices = {0, 1, 2, 3}, .flags = 0});
  Unit unit;
  unit.x = unit.z = 100 << 16;
  unit.y = 20 << 16;
  DebrisPiece debris;
  debris.flags = debris_shatter | debris_fragments_explode;
  shatter_piece(*scene.effects, *scene.world, scene.host, debris, unit, nullptr,
                {.primitives = quads, .excluded = 0, .vertices = vertices, .origin = {}, .model = nullptr, .piece = 0});
  EXPECT_EQ(scene.effects->explosion_count, 9u);
  EXPECT_EQ(scene.synced_draws, 9 * 8);
  scene.tick(400);
  EXPECT_EQ(scene.effects->explosion_count, 0u);
  for (const ShatterFragment& fragment : scene.effects->fragments) EXPECT_FALSE(fragment.in_use);
}

TEST(Effects, FlashesAreDiscsThatShrink) {
  Scene scene;
  Sequence tiers[flash_tier_count];
  Sequence* pointers[flash_tier_count];
  for (u32 tier = 0; tier < flash_tier_count; ++tier) {
    pointers[tier] = &tiers[tier];
    tiers[tier].frames.resize(static_cast<std::size_t>(flash_tier_shapes[tier].frame_count));
    for (std::size_t i = 0; i < tiers[tier].frames.size(); ++i) {
      const auto side = static_cast<std::size_t>(flash_frame_side(flash_tier_shapes[tier], static_cast<i32>(i)));
      tiers[tier].frames[i].pixels.resize(side * side);
    }
  }
  init_explosion_tables(*scene.effects, pointers, scene.host);
  const auto& first = tiers[0].frames.front();
  EXPECT_EQ(first.width, 64);
  EXPECT_EQ(first.origin_x, 32);
  EXPECT_EQ(first.pixels[0], 255);
  auto drawn = std::views::filter(first.pixels, [](u8 pixel) { return pixel != 255; });
  EXPECT_EQ(std::ranges::max(drawn), 110);
  EXPECT_EQ(std::ranges::min(drawn), 79);
  EXPECT_EQ(tiers[2].frames.back().width, 46);
}

}  // namespace
}  // namespace zq::sim::effect_particles
