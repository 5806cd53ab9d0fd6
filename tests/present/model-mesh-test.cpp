/*
 * Builds the mesh for the graphics card from the test model and compares it with the posed model
 * that the software renderer uses. Each mesh vertex names its piece and, through source_vertices,
 * the model vertex it came from, so both can be projected to a pixel and a depth and must agree
 * exactly. A failed build gives a message and leaves the mesh without vertices.
 */
#include "present/gpu-world/model-mesh.h"

#include <gtest/gtest.h>

#include "test-model.h"

namespace zq::present::gpu_world {
namespace {

TEST(ModelMesh, HasTheFacesThatTheSoftwareRendererDraws) {
  test::TestUnit barge;
  const auto* prepared = barge.ref().prepared;
  ModelMesh mesh;
  const MeshResult result =
      build_model_mesh(barge.model, *prepared, barge.library.textures, test::cube_palette(), 1, mesh);
  ASSERT_TRUE(result) << result.message;
  EXPECT_EQ(mesh.pieces.size(), 3u);
  EXPECT_EQ(mesh.primitives.size(), 25u);
  // Each four-cornered face becomes two triangles of three corners, so 25 faces make 150 entries.
  EXPECT_EQ(mesh.triangles.size(), 25u * 6);
  ASSERT_EQ(mesh.textures.size(), 1u);
  EXPECT_EQ(mesh.textures[0].name, "chequers");
  EXPECT_EQ(mesh.pieces[2].z, 16) << "turned round";

  // Every corner lies on the pixel of the posed model.
  barge.instance.rebuild_transforms({});
  for (std::size_t i = 0; i < mesh.vertices.size(); ++i) {
    const MeshVertex& vertex = mesh.vertices[i];
    const MeshPiece& piece = mesh.pieces[vertex.piece];
    const auto& posed = barge.instance.pieces[vertex.piece].vertices[mesh.source_vertices[i]];
    // Mesh vertices are relative to their piece, so its offset is added before projecting.
    const PixelPoint card = pixel_of_model_point(vertex.x + piece.x, vertex.y + piece.y, vertex.z + piece.z, 50);
    const PixelPoint software = pixel_of_model_point(posed, 50);
    ASSERT_EQ(card.x, software.x) << i;
    ASSERT_EQ(card.y, software.y) << i;
    ASSERT_EQ(card.depth, software.depth) << i;
  }
}

TEST(ModelMesh, SaysWhatIsWrongWithAModel) {
  test::TestUnit barge, other;
  ModelMesh mesh;
  const auto build = [&](const auto& model, const model::PreparedModel& prepared) {
    return std::string{build_model_mesh(model, prepared, barge.library.textures, {}, 1, mesh).message};
  };
  EXPECT_EQ(build(other.model, *barge.ref().prepared), "prepared model was prepared for another model");
  formats::objects3d::Model damaged = *barge.model;
  // The damaged copy gets its own prepared model, or the build would stop at the check above.
  damaged.objects[1].primitives[2].vertices[0] = 900;
  const auto owner = std::make_shared<const formats::objects3d::Model>(std::move(damaged));
  EXPECT_EQ(build(owner, *prepare_model(barge.library, owner)), "3DO primitive names a vertex past the object's");
  EXPECT_TRUE(mesh.vertices.empty());
}

TEST(ModelMesh, PixelsAreRoundedDown) {
  // Half a column rounds down to 0, the row is 2.5 less half the height of 3, and the height is
  // added to the base depth: 50 + 3 = 53.
  const PixelPoint point = pixel_of_model_point(0.5f, 3.0f, -2.5f, 50);
  EXPECT_EQ(point.x, 0);
  EXPECT_EQ(point.y, 1);
  EXPECT_EQ(point.depth, 53);
}

}  // namespace
}  // namespace zq::present::gpu_world
