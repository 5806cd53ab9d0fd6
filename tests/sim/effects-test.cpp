/*
 * Checks the short-lived effects: particles drawn in layers, debris and its fragments, explosions,
 * and the events that unit scripts call up by number. A Scene supplies the art and fixed answers
 * for height and chance; a test spawns effects, moves time on with tick() and reads the live
 * counts, often until everything has been given back. Script events need no ticks: a Runtime asks
 * a Stage for positions and sends it the resulting event, which is then compared with a table.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <ranges>

#include "formats/pictures/gaf.h"
#include "sim/combat-world.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/effects/unit-effects.h"

namespace zq::sim::effect_particles {
namespace {

// Ground at 10 and sea at 5 world units; every kind of art has eight frames of two ticks.
struct Scene {
  Scene() : effects(std::make_unique<EffectWorld>()), world(std::make_unique<World>()) {
    art.frames.resize(8);
    for (auto& frame : art.frames) frame.duration = 2;
    // Every entry points at this Scene's art, and the callbacks get this as their user pointer, so
    // a Scene must stay where it was built.
    for (const Sequence*& fx : effects->fx) fx = &art;
    EXPECT_TRUE(size_effect_world(*effects, {}));
    world->sea_level = 5;
    world->gravity = 8155;
    host.user = this;
    // A linear congruential generator that returns 15 bits, 0 to 32,767. Each Scene starts from
    // seed 1, so its draws repeat exactly.
    host.random_cosmetic = [](void* user) {
      u32& seed = static_cast<Scene*>(user)->seed;
      seed = seed * 214013 + 2531011;
      return static_cast<i32>(seed >> 16 & 0x7FFF);
    };
    host.grid_height =
        host.ground_height = [](void* user, const FixedVec3&) { return static_cast<Scene*>(user)->ground; };
    // Answers with the middle of the range and counts the calls, for the test that fixes the
    // number of draws.
    host.synced_rand = [](void* user, u32 bound) {
      ++static_cast<Scene*>(user)->synced_draws;
      return bound / 2;
    };
  }
  void tick(int ticks = 1) {
    for (; ticks > 0; --ticks) {
      // The clock moves first, so explosions and particles are both stepped at the new tick.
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
    // The count travels as the context pointer, since a lambda passed as a plain function pointer
    // cannot capture it.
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
  // One emitter for each spawn. Three of them share layer 9 and show 3 particles between them
  // before any tick.
  EXPECT_EQ(effects.live_emitters, 6);
  EXPECT_EQ(scene.seen(6), 5u);
  EXPECT_EQ(scene.seen(9), 3u);
  scene.tick(200);
  EXPECT_EQ(effects.live_emitters, 0);
  EXPECT_EQ(scene.particles(), 0u);

  // A flame with 0 where the first had 10, and a wake that ends where it begins: neither takes up
  // an emitter.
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
  // Raised to the sea level of 5 and no higher: ground level with the sea already ends a wake.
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
  // A queue of 3 holds 4. Ten spawns at x = 0 to 9 push out 0 to 5, so 6 is the oldest left, and
  // the dropped ones have returned their emitters and particles.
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
    // One unit above the ground of 10, so at 3 or 4 units a tick it strikes within the single
    // tick. The faster piece bounces and stays in use, without exploding despite its flag; the
    // slower one is finished and explodes only if flagged.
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
  // The bounced piece still holds slot 0, the one drop() looks at, so it is freed for the next
  // piece.
  scene.effects->debris[0].in_use = 0;
  EXPECT_FALSE(drop(3 << 16, 0));
  EXPECT_EQ(scene.effects->explosion_count, 0u);
  EXPECT_FALSE(drop(3 << 16, debris_explodes));
  EXPECT_EQ(scene.effects->explosion_count, 1u);
  // Eight frames of two ticks take 16, so 20 are enough for the explosion to end.
  scene.tick(20);
  EXPECT_EQ(scene.effects->explosion_count, 0u);
}

TEST(Effects, ShatteredPiecesDrawAFixedNumberAndFallToPieces) {
  Scene scene;
  const FixedVec3 vertices[] = {{0, 0, 0}, {1 << 16, 0, 0}, {1 << 16, 0, 1 << 16}, {0, 0, 1 << 16}};
  const std::vector<PiecePrimitive> quads(10, {.colour = 7, .kind = 4, .vertices = {0, 1, 2, 3}, .flags = 0});
  Unit unit;
  unit.owner_ref = 1;
  unit.x = unit.z = 100 << 16;
  unit.y = 20 << 16;
  DebrisPiece debris;
  debris.flags = debris_shatter | debris_fragments_explode;
  // Primitive 0 is excluded, so nine of the ten quads become fragments, each with an explosion and
  // eight synced draws, 72 in all.
  shatter_piece(*scene.effects, *scene.world, scene.host, debris, unit, nullptr,
                {.primitives = quads, .excluded = 0, .vertices = vertices, .origin = {}, .model = nullptr, .piece = 0});
  EXPECT_EQ(scene.effects->explosion_count, 9u);
  EXPECT_EQ(scene.synced_draws, 9 * 8);
  scene.tick(400);
  EXPECT_EQ(scene.effects->explosion_count, 0u);
  for (const ShatterFragment& fragment : scene.effects->fragments) EXPECT_FALSE(fragment.in_use);
}

TEST(Effects, FragmentsAreAsThickAsTheirDebris) {
  const FixedVec3 vertices[] = {{0, 0, 0}, {1 << 16, 0, 0}, {1 << 16, 0, 1 << 16}, {0, 0, 1 << 16}};
  const PiecePrimitive quads[] = {{.kind = 4, .vertices = {0, 1, 2, 3}, .flags = 0}};
  // A thickness of 0 is treated as 1. Corners 0 and 4 lie on opposite faces, so a thickness of 4
  // puts them 2 units to either side of the centre. The tolerances are in 1/65,536 of a unit.
  for (const auto& [thickness, units] : {std::pair{0, 1}, {1, 1}, {4, 4}}) {
    Scene scene;
    Unit unit;
    unit.owner_ref = 1;
    DebrisPiece debris;
    debris.thickness = thickness;
    shatter_piece(
        *scene.effects, *scene.world, scene.host, debris, unit, nullptr,
        {.primitives = quads, .excluded = -1, .vertices = vertices, .origin = {}, .model = nullptr, .piece = 0});
    const FixedVec3(&shape)[8] = scene.effects->fragments[0].vertices;
    EXPECT_NEAR(std::abs(shape[0].y - shape[4].y), units << 16, 8) << thickness;
    EXPECT_NEAR(shape[0].y, -shape[4].y, 1) << "its middle is where it turns";
  }
}

TEST(Effects, SurfacesBreakIntoTheirTrianglesAndTheSquaresThatShow) {
  Scene scene;
  const FixedVec3 vertices[] = {{0, 0, 0}, {1 << 16, 0, 0}, {1 << 16, 0, 1 << 16}};
  // By index: 0 is a line and is left out, 1 is a triangle and breaks even with flags 0, and of
  // the squares 2 and 3 only the one with flags 1 breaks. shatter_piece differs here: it breaks
  // squares with flags 0 too.
  const PiecePrimitive primitives[] = {{.kind = 2, .vertices = {0, 1}, .flags = 1},
                                       {.kind = 3, .vertices = {0, 1, 2}, .flags = 0},
                                       {.kind = 4, .vertices = {0, 1, 2, 3}, .flags = 1},
                                       {.kind = 4, .vertices = {0, 1, 2, 3}, .flags = 0}};
  Unit unit;
  unit.owner_ref = 1;
  shatter_surface_piece(
      *scene.effects, *scene.world, scene.host, {}, unit, nullptr,
      {.primitives = primitives, .excluded = -1, .vertices = vertices, .origin = {}, .model = nullptr, .piece = 0});
  std::vector<i32> broken;
  for (u32 i = 0; i < scene.effects->explosion_count; ++i) broken.push_back(scene.effects->fragments[i].primitive);
  EXPECT_EQ(broken, (std::vector<i32>{1, 2}));
}

TEST(Effects, DebrisGoesUnderWhereItTouchesTheSea) {
  // A piece exactly at the sea level of 5 is gone after a tick; 1/65,536 of a unit higher it flies
  // on. Without debris_falls it is not pulled down, and the ground is lowered to 0 so that only
  // the sea can end it.
  for (const auto& [height, flies] : {std::pair{5 << 16, false}, {(5 << 16) + 1, true}}) {
    Scene scene;
    scene.ground = 0;
    DebrisPiece piece;
    piece.position.y = height;
    piece.lifetime = 900;
    ASSERT_TRUE(add_debris(*scene.effects, piece));
    scene.tick();
    EXPECT_EQ(scene.effects->debris[0].in_use != 0, flies) << height;
  }
}

TEST(Effects, NoMoreBeginThanTheirLimitAllows) {
  Scene scene;
  ASSERT_TRUE(size_effect_world(*scene.effects, {.queue = 100, .reserve = 3}));
  for (i32 i = 0; i < 5; ++i) spawn_spark(*scene.effects, *scene.world, scene.host, here, 9);
  // The queue has room for 100, so it is the reserve of 3 that turns away the last two sparks.
  EXPECT_EQ(scene.effects->live_emitters, 3);
  EXPECT_FALSE(size_effect_world(*scene.effects, {.queue = ~0u, .reserve = ~0u}));
  scene.effects->live_emitters = 0;
  // The failed sizing must not be hidden by the limit: with no live emitters and a reserve of 3, a
  // spark would be allowed if there were layers to hold it.
  scene.effects->limits.reserve = 3;
  spawn_spark(*scene.effects, *scene.world, scene.host, here, 9);  // there is no room for its layers
  EXPECT_EQ(scene.effects->live_emitters, 0);
}

TEST(Effects, WakesGoThroughAllTheirColours) {
  for (const i32 way : {1, -1}) {
    WakeParticle particle{};
    particle.period = 1;
    particle.low_colour = 4;
    particle.high_colour = 6;
    particle.colour = 5;
    particle.colour_step = way;
    std::vector<i32> colours;
    // With a period of 1 the colour changes at every step. Both ends belong to the range: going
    // up, 5 becomes 6 and then wraps to 4; going down, it becomes 4 and then wraps to 6.
    for (i32 i = 0; i < 4; ++i) {
      step_wake_particle(particle);
      colours.push_back(particle.colour);
    }
    EXPECT_EQ(colours, way > 0 ? (std::vector<i32>{6, 4, 5, 6}) : (std::vector<i32>{4, 6, 5, 4}));
  }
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
      // The caller provides pixel buffers of the right size; init_explosion_tables then fills in
      // the pixels, width and origin.
      tiers[tier].frames[i].pixels.resize(side * side);
    }
  }
  init_explosion_tables(*scene.effects, pointers, scene.host);
  const auto& first = tiers[0].frames.front();
  EXPECT_EQ(first.width, 64);
  EXPECT_EQ(first.origin_x, 32);
  EXPECT_EQ(first.pixels[0], 255);
  // 255 marks what lies outside the disc, as in the corner above. The view cannot be const,
  // because a filter view has no const begin().
  auto drawn = std::views::filter(first.pixels, [](u8 pixel) { return pixel != 255; });
  EXPECT_EQ(std::ranges::max(drawn), 110);
  EXPECT_EQ(std::ranges::min(drawn), 79);
  EXPECT_EQ(tiers[2].frames.back().width, 46);
}

}  // namespace
}  // namespace zq::sim::effect_particles

namespace zq::sim::unit_effects {
namespace {

// Serves Runtime from both sides, answering as Host and recording as Sink. Start, end and origin
// of a piece give x = 1, 2 and 3, so an event's position tells which of them was asked for.
struct Stage final : Host, Sink {
  bool visible(Slot&) override { return true; }
  void refresh_transform(Slot&) override {}
  FixedVec3 piece_start(Slot&, u32) override { return {1, 0, 0}; }
  FixedVec3 piece_end(Slot&, u32) override { return {2, 0, 0}; }
  FixedVec3 piece_origin(Slot&, u32) override { return {3, 0, 0}; }
  FixedVec3 piece_world(Slot&, u32) override { return {}; }
  i32 sea_level_fixed() override { return 9; }
  u32 random_bounded(u32) override { return 0; }
  void set_piece_visible(Slot&, u32, bool) override {}
  void effect(const Event& event) override { events.push_back(event); }
  std::vector<Event> events;
};

TEST(UnitEffects, ScriptsCallThemByNumber) {
  const struct {
    i32 number;
    EventKind kind;
    i32 value, from;
  } cases[] = {
      {0, EventKind::flame, 6, 1},         {1, EventKind::flame, 7, 1},         {2, EventKind::lit_wake, 16, 1},
      {3, EventKind::lit_wake, 8, 1},      {4, EventKind::lit_wake, 16, 2},     {5, EventKind::lit_wake, 8, 2},
      {257, EventKind::white_smoke, 0, 3}, {258, EventKind::black_smoke, 0, 3}, {259, EventKind::unlit_wake, 0, 3}};
  test::CombatWorld combat;
  for (const auto& c : cases) {
    Stage stage;
    Runtime(stage, stage).emit_sfx(combat.records.views->slots[1], 0, c.number);
    // An assertion, because events[0] is read next. A new Stage for each row keeps earlier events
    // out of the count.
    ASSERT_EQ(stage.events.size(), 1u) << c.number;
    EXPECT_EQ(stage.events[0].kind, c.kind) << c.number;
    EXPECT_EQ(stage.events[0].value, c.value) << c.number;
    // Taking away the unit's own x leaves the offset that the Stage gave: 1, 2 or 3.
    EXPECT_EQ(stage.events[0].a.x - combat.unit(1).x, c.from) << c.number;
  }
}

}  // namespace
}  // namespace zq::sim::unit_effects
