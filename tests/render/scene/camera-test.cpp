// Matrices, the camera, and how instances stand before it.
#include "render/scene/camera.h"

#include "render/scene/near.h"
#include "render/scene/placement.h"

namespace kry::render {
namespace {

// Checks the mathematics between world and screen: matrices and their inverses, rays and
// projection, steering, and the model matrix and mesh that an instance gets for a camera. Many
// checks go there and back, so that two functions confirm each other. This camera is the
// perspective one, while those made without a projection see in parallel.
Camera eye_camera() { return {.yaw = 0.4f, .pitch = 0.3f, .projection = perspective_projection, .eye = {10, 50, -20}}; }

TEST(RenderMath, TheInverseUndoesAMatrixOrIsRefused) {
  // Read from the right: (1, 1, 0) is scaled to (2, 3, 0), turned to (0, 3, -2) and moved to (5,
  // 9, 5).
  const Mat4 m = multiply(translation({5, 6, 7}), multiply(rotation_y(pi / 2), scaling({2, 3, 4})));
  EXPECT_THAT(transform_point(m, {1, 1, 0}), IsAt({5, 9, 5}));
  EXPECT_THAT(transform_point(inverse(m).value(), {5, 9, 5}), IsAt({1, 1, 0}));
  // In turn: a flattened axis, a NaN, an inverse of 1e39 that no float can hold, and two parallel
  // columns.
  for (const Mat4& bad : {scaling({1, 0, 1}), translation({NAN, 0, 0}), scaling({1e-39f, 1e-39f, 1e-39f}),
                          from_columns({1, 2, 3}, {2, 4, 6}, {1, 1, 1}, {})})
    EXPECT_FALSE(inverse(bad));
}

TEST(RenderCamera, ARayLeadsBackToItsScreenPoint) {
  for (const Camera& camera : {Camera{.target = {100, 5, 300}, .near = -500, .far = 500}, eye_camera()}) {
    const Vec3 origin = camera.ray_origin(0.5f, -0.25f), direction = camera.ray_direction(0.5f, -0.25f);
    const Vec2 screen = camera.project(origin + direction * 200).value();
    EXPECT_NEAR(screen.x, 0.5f, 1e-4);
    EXPECT_NEAR(screen.y, -0.25f, 1e-4);
    EXPECT_FALSE(camera.project(origin - direction * 200));
    // The screen ends at 1, so this centre lies just outside. A radius of 1 does not reach in, one
    // of 45 does.
    const Vec3 aside = camera.ray_origin(1.1f, 0) + camera.ray_direction(1.1f, 0) * 200;
    EXPECT_FALSE(camera.sphere_visible(aside, 1));
    EXPECT_TRUE(camera.sphere_visible(aside, 45));
    EXPECT_FALSE(camera.sphere_visible(origin + direction * 200, -1));
  }
  EXPECT_THAT(basis(Camera{}).right, IsAt({1, 0, 0})) << "east is to the right";
}

TEST(RenderCamera, SteeringKeepsItsLimits) {
  Camera camera{.yaw = 3};
  camera.orbit(0.5f, -9);
  // 3.5 passes pi and is wrapped by a full turn, 3.5 - 6.2832 = -2.7832, while the pitch stops at
  // its lower limit.
  EXPECT_FLOAT_EQ(camera.yaw, -2.7831855f);
  EXPECT_FLOAT_EQ(camera.pitch, 0.15f);
  camera.zoom(1);
  EXPECT_NEAR(camera.view_height, 532.15, 0.01);
  for (int k = 0; k < 3; ++k) camera.zoom(100);
  EXPECT_EQ(camera.view_height, 32);
  camera.reset();
  EXPECT_EQ(camera, Camera{});
}

TEST(RenderCamera, AnAnchorStaysUnderThePointer) {
  Camera camera{.target = {400, 20, 400}, .yaw = 2.5f};
  const Vec3 anchor{520, 75, 310};
  ASSERT_TRUE(camera.pan_at(anchor, {0.3f, -0.6f}));
  ASSERT_TRUE(camera.zoom_at(anchor, 200));
  EXPECT_NEAR(camera.project(anchor)->x, 0.3f, 1e-4);
  EXPECT_NEAR(camera.project(anchor)->y, -0.6f, 1e-4);
  // The anchor lies higher than the target, yet panning and zooming must leave the target's height
  // alone.
  EXPECT_EQ(camera.target.y, 20);
  const Camera before = camera;
  EXPECT_FALSE(camera.zoom_at(anchor, 0));
  EXPECT_FALSE(camera.pan_at({NAN, 0, 0}, {}));
  // A refused call must not leave the camera half changed.
  EXPECT_EQ(camera, before);
  EXPECT_FALSE(eye_camera().pan_at(anchor, {}));
}

TEST(RenderPlacement, BillboardsTurnToTheCamera) {
  const Camera camera = eye_camera();
  Instance instance{.model = multiply(translation({1, 2, 3}), scaling({2, 2, 2})), .billboard = billboard_facing};
  // The third axis points back to the eye and keeps the model's scale of 2.
  EXPECT_THAT(column(instance_model(instance, camera), 2), IsAt(camera.ray_direction() * -2));
  instance.billboard = 3;
  EXPECT_EQ(instance_model(instance, camera), instance.model);
  instance.billboard = billboard_beam;
  const Mat4 beam = instance_model(instance, camera);
  EXPECT_THAT(column(beam, 0), IsAt({2, 0, 0}));
  // A beam keeps its own x axis and turns about it. From (1, 2, 3) to the eye is (9, 48, -23), and
  // without the part along x that leaves (0, 48, -23).
  EXPECT_THAT(column(beam, 2), IsAt(normalize({0, 48, -23}) * 2));
}

TEST(RenderPlacement, TheLevelFollowsTheSizeOnScreen) {
  const auto triangle = [] { return std::make_shared<Mesh>(Mesh{{{}, {}, {}}, {0, 1, 2}, 0, {}, 1}); };
  auto lods = std::make_shared<MeshLods>(MeshLods{{triangle(), triangle(), nullptr}, {0, 100, 200}});
  const Instance instance{.mesh = triangle(), .lods = lods};
  EXPECT_EQ(instance_mesh(instance, {.view_height = 100}), lods->meshes[0]);
  EXPECT_EQ(instance_mesh(instance, {.view_height = 200}), lods->meshes[1]);
  // The third level has no mesh, so the instance's own one stands in, unless the levels are
  // strict.
  EXPECT_EQ(instance_mesh(instance, {.view_height = 300}), instance.mesh);
  lods->strict = true;
  EXPECT_EQ(instance_mesh(instance, {.view_height = 300}), nullptr);
  Camera camera{.yaw = 0, .pitch = 0, .projection = perspective_projection};
  EXPECT_EQ(select_mesh_lod(lods->distances, camera, {0, 0, 150}), 1u);
  // A narrower view enlarges what it shows, so the same distance of 150 now calls for the finer
  // level.
  camera.fov = pi / 6;
  EXPECT_EQ(select_mesh_lod(lods->distances, camera, {0, 0, 150}), 0u);
}

}  // namespace
}  // namespace kry::render
