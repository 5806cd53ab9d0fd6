// A unit's matrices follow the simulation's pose, at once or smoothed.
#include "render/visuals/posing.h"

#include "render/scene/near.h"
#include "render/visuals/piece-motion.h"
#include "render/visuals/unit-surfaces.h"

namespace kry::render {
namespace {

namespace objects3d = zq::formats::objects3d;
namespace model_runtime = zq::sim::model_runtime;

// Checks the float matrices for drawing against the simulation's own fixed-point results, where
// 65536 stands for 1. The tests pose one small model of two pieces, then compare vertices, bounds
// and smoothed poses, and see that a broken hierarchy is refused.
constexpr int one = 65536;

// A base with a ground to select, and a gun on it.
ModelInstance turret() {
  auto model = std::make_shared<objects3d::Model>();
  model->objects.resize(2);
  objects3d::Object &base = model->objects[0], &gun = model->objects[1];
  base.name = "base", gun.name = "gun";
  base.first_child = 1, gun.parent = 0;
  // Wide on purpose: this face is just for selecting, so bounds that included it would be far too
  // large.
  base.vertices = {{-90 * one, 0, 0}, {90 * one, 0, 0}, {0, 0, 90 * one}};
  gun.vertices = {{one, 0, 0}, {0, 2 * one, 0}, {0, 0, -8 * one}};
  base.primitives = gun.primitives = {{0, 1, {0, 1, 2}, ""}};
  base.selection_primitive = 0;
  gun.offset = {3 * one, 10 * one, 5 * one};
  return model_runtime::make_instance(model, 0, {});
}

TEST(Posing, PutsVerticesWhereTheSimulationHasThem) {
  ModelInstance unit = turret();
  unit.pieces[1].turn = {3000, 9000, 60000};
  unit.pieces[1].move = {one, 2 * one, -one};
  const RotationWords heading{500, 20000, 700};
  // This writes the simulation's vertices for the same pose, which the matrices must then
  // reproduce.
  unit.rebuild_transforms(heading);
  PoseScratch scratch;
  build_piece_matrices(unit, heading, {}, scratch);
  for (std::size_t k = 0; k < 3; ++k)
    EXPECT_THAT(transform_point(scratch.matrices[1], model_point(unit.model->objects[1].vertices[k])),
                IsAt(from_fixed(unit.pieces[1].vertices.at(k))));
}

TEST(Posing, BoundsHoldTheVisibleFacesOnly) {
  ModelInstance unit = turret();
  const UnitVisualBounds bounds = original_visual_bounds(unit, {}, {100, 0, 200});
  // The gun spans 3 to 4 in the model's x, and the mirrored axis makes that 100 - 4 = 96 to 97.
  // Its z of -3 to 5 is not mirrored.
  EXPECT_THAT(bounds.min, IsAt({96, 10, 197}));
  EXPECT_THAT(bounds.max, IsAt({97, 12, 205}));
  unit.pieces[1].flags = 0;
  // With the gun hidden, the base has just its selection face, so nothing visible is left to
  // bound.
  EXPECT_FALSE(original_visual_bounds(unit, {}, {}).valid);
}

TEST(Posing, RefusesABrokenHierarchy) {
  PoseScratch scratch;
  // Parent 1 has piece 0 as its own parent, which closes a circle, and 2 is one past the last
  // piece.
  for (const auto& [parent, refusal] :
       {std::pair{1u, "piece hierarchy contains a cycle"}, {2u, "piece parent is outside model"}}) {
    ModelInstance unit = turret();
    unit.pieces[0].parent = parent;
    EXPECT_THAT([&] { build_piece_matrices(unit, {}, {}, scratch); },
                testing::ThrowsMessage<std::invalid_argument>(refusal));
  }
  // One pose for two pieces does not fit.
  EXPECT_THROW(build_piece_matrices(turret(), {}, std::vector<PiecePose>(1), scratch), std::invalid_argument);
}

TEST(Posing, ASmoothedPieceTakesTheShortWayAndSnapsAfterAGap) {
  ModelInstance unit = turret();
  CinematicPieceMotion motion;
  unit.pieces[1].turn.y = 32700;
  motion.sample(unit, 1);
  // The step from 32700 to 33000 crosses the half turn at 32768, where signed words would go the
  // long way round.
  unit.pieces[0].turn.y = unit.pieces[1].turn.y = 33000;
  unit.pieces[1].move.y = 9 * one;
  auto poses = motion.sample(unit, 1.03);
  EXPECT_EQ(poses[0].angles.y, 33000) << "the root is never smoothed";
  EXPECT_THAT(poses[1].angles.y, testing::AllOf(testing::Gt(32700), testing::Lt(33000)));
  // The jump of 9 may lag behind, but by less than a quarter.
  EXPECT_THAT(9 * one - poses[1].offset.y, testing::AllOf(testing::Gt(0), testing::Lt(one / 4)));
  // 0.3 after the last sample the gap is too long to smooth, so the angle is exact.
  poses = motion.sample(unit, 1.33);
  EXPECT_EQ(poses[1].angles.y, 33000);
}

TEST(Posing, ATintComesFromAWholeEntryOfThePalette) {
  // Entries start every four bytes, so entry 1 is 255, 0, 51, and 51 / 255 = 0.2. Without its last
  // byte the tint falls back to white.
  const std::vector<std::uint8_t> palette{1, 1, 1, 0, 255, 0, 51};
  EXPECT_EQ(palette_tint(palette, 1), (Vec4{1, 0, 0.2f, 1}));
  EXPECT_EQ(palette_tint(std::span{palette}.first(6), 1), (Vec4{1, 1, 1, 1}));
}

}  // namespace
}  // namespace kry::render
