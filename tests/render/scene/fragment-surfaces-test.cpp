// Faces and cells of a breaking unit.
#include "render/scene/fragment-surfaces.h"

#include "render/scene/near.h"

namespace kry::render {
namespace {

// Checks how a unit's faces are turned into fragments: finding the motion between two places of a
// face, building a mesh from faces, and cutting that mesh with planes. This square, 2 by 2 and
// flat at height 0, is the face they start from.
constexpr Quad square{{{0, 0, 0}, {2, 0, 0}, {2, 0, 2}, {0, 0, 2}}};
constexpr Vec4 white{1, 1, 1, 1};

Quad placed(const Mat4& model) {
  Quad quad = square;
  for (Vec3& corner : quad) corner = transform_point(model, corner);
  return quad;
}

TEST(RenderFragments, OnlyARigidMotionIsFound) {
  const Mat4 motion = multiply(translation({5, 1, 0}), multiply(rotation_y(1), rotation_x(2)));
  EXPECT_THAT(fragment_quad_frame(square, placed(motion)).value(),
              testing::Pointwise(testing::FloatNear(1e-5), motion));
  EXPECT_FALSE(fragment_quad_frame(square, placed(scaling({2, 2, 2}))));
}

TEST(RenderFragments, FacesLoseTheirEmptyTriangles) {
  // The second face repeats a corner and keeps one triangle, the third is a single point and keeps
  // none.
  const Quad quads[] = {square, {square[0], square[1], square[2], square[2]}, Quad{}};
  const Mesh mesh = fragment_surface_mesh(quads, white, 4).value();
  EXPECT_THAT(mesh.indices, testing::ElementsAre(0, 1, 2, 0, 2, 3, 4, 5, 6));
  // A tile size of 4 puts the corner at (2, 2) halfway across the texture.
  EXPECT_EQ(mesh.vertices[2].uv, (Vec2{0.5f, 0.5f}));
  EXPECT_FALSE(fragment_surface_mesh(std::vector(7, square), white, 0));
}

TEST(RenderFragments, ACellIsWhatLiesBehindEveryPlane) {
  const Mesh face = fragment_surface_mesh({&square, 1}, white, 0).value();
  const Mat4 model = translation({10, 0, 0});
  // The first plane keeps 4x up to 44, so x up to 11 of the face's 10 to 12. The second holds the
  // face itself, which stays because of its flag.
  std::vector<MeshClipPlane> planes{{{4, 0, 0}, 44, false}, {{0, 1, 0}, 0, true}};
  const Mesh half = clip_fragment_surface(face, model, planes, 16).value();
  EXPECT_THAT(half.bounds_center, IsAt({10.5f, 0, 1}));
  for (const Vertex& vertex : half.vertices) EXPECT_FLOAT_EQ(vertex.uv.x, (vertex.position.x - 10) / 2);
  EXPECT_FALSE(clip_fragment_surface(face, model, planes, 1));
  EXPECT_FALSE(clip_fragment_surface(face, scaling({1, 0, 1}), planes, 16));
  planes[1].keep_on_plane = false;
  // Nothing left is still a result, unlike the refusals above.
  EXPECT_TRUE(clip_fragment_surface(face, model, planes, 16).value().indices.empty());
}

}  // namespace
}  // namespace kry::render
