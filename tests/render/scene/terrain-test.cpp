// The ground's meshes, heights and picks agree with each other.
#include "render/scene/terrain.h"

#include "render/scene/near.h"
#include "render/scene/ray-hits.h"

namespace kry::render {
namespace {

// Checks that the ways of asking about the ground give one answer: the whole mesh, its chunks, the
// height at a place, and the pick under the pointer. The uneven ground made here, with heights
// between 10 and 70 and points 16 apart, would show a wrong index or a wrong diagonal that flat
// ground would hide.
Terrain hills(unsigned side) {
  Terrain terrain{side, side, 16};
  for (unsigned k = 0; k < side * side; ++k)
    terrain.heights.push_back(40 + 30 * std::sin(k % side * 0.7f) * std::cos(k / side * 0.4f));
  return terrain;
}

TEST(RenderTerrain, RefusesWhatIsNoHeightField) {
  Terrain terrain = hills(3);
  // The heights are still sound here, so it is the chunk arguments that are refused.
  EXPECT_THROW(build_terrain_chunks(terrain, 129, 1), std::invalid_argument);
  terrain.heights[4] = NAN;
  EXPECT_THAT([&] { build_terrain(terrain); },
              testing::ThrowsMessage<std::invalid_argument>("terrain contains non-finite height"));
  // The NaN is still among the eight heights left, so the message shows that the count is checked
  // first.
  terrain.heights.pop_back();
  EXPECT_THAT([&] { build_terrain(terrain); },
              testing::ThrowsMessage<std::invalid_argument>("invalid terrain dimensions or height count"));
}

TEST(RenderTerrain, ChunksAreMadeOfTheWholeMeshsVertices) {
  const Terrain terrain = hills(100);
  const auto whole = build_terrain(terrain);
  const auto chunks = build_terrain_chunks(terrain, 16, 4);
  ASSERT_EQ(chunks.size(), 4u);
  // 99 cells make chunks of 64 and 35. In steps of 4 the 35 need nine, the last one shorter, and
  // so ten vertices a side.
  EXPECT_EQ(chunks[3]->vertices.size(), 10u * 10);
  EXPECT_EQ(chunks[3]->vertices.back().position, whole->vertices.back().position);
  for (const auto& chunk : chunks) {
    for (const Vertex& vertex : chunk->vertices) {
      // Turns a position back into an index of the whole mesh; dividing by 16 is exact in floats.
      const Vertex& same = whole->vertices.at(vertex.position.z / 16 * 100 + vertex.position.x / 16);
      // Exact equality matters, as neighbouring chunks could otherwise show a seam.
      ASSERT_TRUE(vertex.position == same.position && vertex.normal == same.normal && vertex.uv == same.uv);
      ASSERT_LE(length(vertex.position - chunk->bounds_center), chunk->bounds_radius);
    }
  }
}

TEST(RenderTerrain, APickLiesOnTheDrawnSurface) {
  const Terrain terrain = hills(33);
  const auto mesh = build_terrain(terrain);
  const Camera above{.target = {256, 40, 256}, .yaw = 2, .view_height = 200, .near = -900, .far = 900};
  const Camera low{.yaw = 0.8f, .pitch = 0.7f, .projection = perspective_projection, .eye = {150, 110, 150}};
  for (const Camera& camera : {above, low}) {
    for (float x = -0.5f; x < 0.5f; x += 0.13f) {
      const Vec3 picked = pick_terrain(terrain, camera, x, x / 2).value();
      // Testing the full mesh gives the answer that the pick has to match, from a parallel camera
      // and a perspective one.
      const auto hit = intersect_mesh(*mesh, camera.ray_origin(x, x / 2), camera.ray_direction(x, x / 2), identity());
      EXPECT_THAT(picked, IsAt(hit.value().point));
      EXPECT_NEAR(terrain_height(terrain, picked.x, picked.z).value(), picked.y, 0.01);
    }
  }
  EXPECT_FALSE(pick_terrain(terrain, above, 9, 0));
}

TEST(RenderTerrain, AnEyeIsKeptOverTheMapAndAboveTheGround) {
  const Terrain terrain = hills(3);
  EXPECT_FALSE(terrain_height(terrain, 32.1f, 32));
  // The map ends at 32, so the eye is moved to that corner and then lifted to 6 above its height.
  EXPECT_THAT(terrain_safe_eye(terrain, {99, 0, 99}, 6).value(), IsAt({32, terrain.heights[8] + 6, 32}));
  EXPECT_THAT(terrain_safe_eye(terrain, {5, 500, 5}, 6).value(), IsAt({5, 500, 5}));
}

}  // namespace
}  // namespace kry::render
