// What of a match goes into the metal view's scene.
#include "app/core/options/options.h"
#include "app/drawing/scene/match-models.h"
#include "checks/benchmark/combat-armies.h"
#include "metal-match.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;
using kry::render::Instance;
using kry::render::Vec3;

namespace {

// The fourth column of the matrix holds the translation, which is where the piece stands in the
// scene.
Vec3 origin_of(const Instance& instance) { return kry::render::column(instance.model, 3); }

// One value for each section of the match's digest. Two matches with equal lists are taken to be
// in the same state.
std::vector<u64> digest_of(const sim::match_runtime::Match& match) {
  std::vector<sim::trace::UnitSide> sides(match.world.unit_count);
  fill_trace_sides(match, sides);
  const auto digest = match_tick_digest(match, sides);
  std::vector<u64> values;
  for (const auto& section : digest.sections) values.push_back(section.value);
  return values;
}

// A test fixture cannot be created as long as `TestBody` is abstract. The empty one allows a
// second match as a plain variable within a test.
struct Undrawn : MatchMouse {
  void TestBody() override {}
};

}  // namespace

TEST_F(MetalMatch, UnitsStandInTheirTeamsColoursAndOnlyThoseThatAreSeen) {
  const u16 friendly = spawn("ARMPW", 0, 60, 0), near_enemy = spawn("ARMPW", 1, -60, 0);
  // 900 units away, out of sight of the commander and of the other unit.
  const u16 far_enemy = spawn("ARMPW", 1, 900, 0);
  ticks(2);
  draw();
  // Looks for the tint on any piece, since not every piece needs to wear the team's colour.
  const auto has_tint = [&](u16 number, u8 player) {
    const auto tint = team_tint(state(), match_models(*runtime).renderer.player_colours[player]);
    return std::ranges::any_of(instances_of(number), [&](const Instance& part) { return part.tint == tint; });
  };
  EXPECT_TRUE(has_tint(friendly, 0) && !has_tint(friendly, 1));
  EXPECT_TRUE(has_tint(near_enemy, 1) && !has_tint(near_enemy, 0));
  for (const Instance& part : instances_of(friendly)) EXPECT_LT(length(origin_of(part) - place_of(friendly)), 40);

  // With the camera right above the enemy, being off the screen cannot be the reason why he is not
  // in the scene.
  center_camera_on_unit(*runtime, far_enemy);
  draw();
  EXPECT_TRUE(instances_of(far_enemy).empty());
  EXPECT_FALSE(in_sight(state().scene, place_of(far_enemy)));
  EXPECT_TRUE(in_sight(state().scene, place_of(friendly)));
  reveal_map();
  draw();
  EXPECT_FALSE(instances_of(far_enemy).empty());
}

TEST_F(MetalMatch, APlayerSeesWhichOfHisUnitsAreCloaked) {
  const auto see_through = [&] {
    draw();
    const auto pieces = instances_of(commander);
    // With no pieces both counts would be 0, and the comparison below would be true for a unit
    // that is not drawn.
    EXPECT_FALSE(pieces.empty());
    return std::ranges::count_if(pieces, [](const auto& piece) { return piece.translucent && piece.tint.w < 1; }) ==
           std::ssize(pieces);
  };
  EXPECT_FALSE(see_through());
  world().units[commander].activation |= activation_bit::cloaked;
  EXPECT_TRUE(see_through());
}

TEST_F(MetalMatch, ACarriedUnitIsDrawnWithItsCarrier) {
  const u16 load = spawn("ARMPW", 0, 60, 0), carrier = spawn("ARMATLAS", 0, 100, 40);
  issue_load(*runtime->match, carrier, load, false);
  // The flight takes as long as it takes, up to 600 ticks. The assertion after the loop tells a
  // pick-up from a timeout.
  for (int tick = 0; tick < 600 && world().units[load].carried_by == no_unit; ++tick) ticks(1);
  ASSERT_NE(world().units[load].carried_by, no_unit);
  ticks(30);
  center_camera_on_unit(*runtime, carrier);
  draw();
  ASSERT_FALSE(instances_of(load).empty());
  EXPECT_LT(length(origin_of(instances_of(load).front()) - place_of(carrier)), 50);

  // Who clicks on it means the carrier, unless that is hidden from him.
  const auto picked = [&] {
    std::set<u16> units;
    const MapPoint at = shown_at(place_of(carrier));
    // Every pixel of an 80 by 80 square around the carrier. The number 0 stands for no unit, so
    // the set must hold just that and the carrier, but not the load.
    for (i32 y = at.y - 40; y < at.y + 40; ++y)
      for (i32 x = at.x - 40; x < at.x + 40; ++x)
        units.insert(metal_pick_unit(*runtime, static_cast<f32>(x), static_cast<f32>(y)));
    return units;
  };
  EXPECT_EQ(picked(), (std::set<u16>{0, carrier}));
  // Now seen by the enemy, with the map revealed so that only the cloak hides the carrier. The
  // load is still drawn, but a click on it must not give the carrier away.
  world().units[carrier].activation |= activation_bit::cloaked;
  world().viewing_player = 1;
  reveal_map();
  draw();
  ASSERT_FALSE(instances_of(load).empty());
  EXPECT_EQ(picked(), std::set<u16>{0});
}

TEST_F(MetalMatch, WithoutPacksAPieceIsOneMeshUntilItIsUnderConstruction) {
  // Without a folder of replacements, units are drawn from their own models.
  runtime->options.visuals_dir.clear();
  const u16 first = spawn("ARMFLASH", 0, 100, 0), second = spawn("ARMFLASH", 0, -100, 0);
  const u16 begun = spawn("ARMFLASH", 0, 0, 100, false);
  draw();
  const auto pieces = instances_of(first), twins = instances_of(second), faces = instances_of(begun);
  ASSERT_FALSE(pieces.empty());
  EXPECT_LE(pieces.size(), runtime->match->instance(first)->model.pieces.size());
  // Compares the meshes by pointer: two units of a type must share them and not just have equal
  // ones.
  EXPECT_TRUE(std::ranges::equal(pieces, twins, {}, &Instance::mesh, &Instance::mesh));
  // A unit under construction gets an instance for each face, where a finished one has at most one
  // for each piece.
  EXPECT_GT(faces.size(), 3 * pieces.size());
  for (const Instance& face : faces) EXPECT_EQ(face.build_effect.construction_parameters.w, 1);

  // Each face of a batch finds in the atlas the picture that it has alone.
  const auto texel = [](const Instance& part, std::size_t corner) {
    if (!part.texture) return u32{0xFFFFFFFF};
    const auto& vertices = part.mesh->vertices;
    const auto mix = [&](f32 kry::render::Vec2::*axis, u32 size) {
      // A point on the way from a corner to the one opposite, so inside the face. At 0.29 of the
      // way it avoids the middle: for u from 0 to 1 and 64 texels that is 18.56, so texel 18.
      const f32 at = vertices[corner].uv.*axis * 0.71f + vertices[corner + 2].uv.*axis * 0.29f;
      return static_cast<std::size_t>(at * static_cast<f32>(size));
    };
    const kry::render::Texture& picture = *part.texture;
    u32 word = 0;
    const std::size_t place =
        mix(&kry::render::Vec2::y, picture.height) * picture.width + mix(&kry::render::Vec2::x, picture.width);
    std::memcpy(&word, &picture.pixels.at(place * 4), 4);
    return word;
  };
  auto face = faces.begin();
  for (const Instance& piece : pieces)
    for (std::size_t corner = 0; corner < piece.mesh->vertices.size(); corner += face++->mesh->vertices.size()) {
      ASSERT_NE(face, faces.end());
      EXPECT_EQ(texel(piece, corner), texel(*face, 0));
    }
  // None may be left over, or the finished unit would lack faces that the other one has.
  EXPECT_EQ(face, faces.end());
}

TEST_F(MetalMatch, AProjectileThatTheRendererDoesNotKnowIsDrawnFromItsOwnModel) {
  spawn("ARMSAM", 0, -100, 40);
  spawn("CORAK", 1, 200, 40);
  const auto& shots = match_models(*runtime).draws.projectiles;
  // The list of shots is filled by drawing, so every tick has to be drawn for the condition to see
  // a new one.
  for (int tick = 0; tick < 400 && shots.empty(); ++tick) ticks(1), draw();
  ASSERT_FALSE(shots.empty());
  EXPECT_GT(state().counters.projectile_accepted, 0u);
  EXPECT_EQ(state().counters.projectile_rejected, 0u);
  // A copy, since the next draw fills the scene again. The shot is the last thing in it.
  const Instance known = state().scene.instances.back();

  // A name that the renderer has no shape for. No tick passes between the two draws, so the same
  // shot must keep its place and direction and change only its mesh.
  match_content(*runtime).weapon_models[shots.front().weapon] = "of a mod";
  draw();
  EXPECT_GT(state().counters.projectile_rejected, 0u);
  EXPECT_NE(state().scene.instances.back().mesh, known.mesh);
  EXPECT_EQ(state().scene.instances.back().model, known.model);
}

TEST_F(MetalMatch, NeitherLineOfALaserHidesTheOther) {
  spawn("FXATOWR", 0, -100, 0);
  spawn("CORAK", 1, 60, 0);
  std::vector<LineDraw> lines;
  for (int tick = 0; tick < 400 && lines.empty(); ++tick) {
    ticks(1);
    draw();
    // Lines on the screen, such as frames and markers, are left out. Only those in the world
    // count.
    std::ranges::copy_if(match_models(*runtime).draws.lines, std::back_inserter(lines), &LineDraw::in_world);
  }
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_NE(lines[0].colour, lines[1].colour);
  const f32 apart = length(scene_point(lines[0].from) - scene_point(lines[1].from)), width_of_a_beam = 1;
  // In the same place one line would cover the other. They start one unit apart, which is the
  // width of a beam, so they lie side by side.
  EXPECT_EQ(apart, width_of_a_beam);
}

TEST_F(MetalMatch, ABattleShowsItsFireAndIsTheSameDrawnOrNot) {
  // The same battle without a single draw. If drawing changed anything in the match, the two would
  // drift apart.
  Undrawn twin;
  spawn_combat_armies(*runtime, 12);
  spawn_combat_armies(*twin.runtime, 12);
  kry::render::select_quality_preset(kry::render::QualityPreset::high);
  u32 most_lights = 0;
  for (int tick = 0; tick < 300; ++tick) {
    ticks(1);
    twin.ticks(1);
    // Draws half-way between two ticks, where positions are worked out for the picture alone. Such
    // a position written back into the match would show in the digest.
    runtime->state.tick_alpha = 0.5f;
    // The first 150 ticks are seen from the map and the rest from the ground, so that both ways
    // are compared.
    set_metal_ground_view(*runtime, tick >= 150);
    draw();
    // Lights come and go with the shots, so the last frame alone may have none.
    most_lights = std::max(most_lights, state().scene.point_light_count);
    ASSERT_EQ(digest_of(*runtime->match), digest_of(*twin.runtime->match)) << "tick " << tick;
  }
  const CaptureCounters& counters = state().counters;
  EXPECT_GT(counters.effect_instances, 0u);
  EXPECT_GT(counters.bound_loose_objects, 0u);
  EXPECT_GT(counters.pose_override_frames, 0u);
  EXPECT_GT(most_lights, 0u);
}
