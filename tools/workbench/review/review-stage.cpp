/*
 * Builds the fixed light and optional ground plate for showing a unit, and an overhead camera
 * aimed at its centre. Plate and camera scale with the unit's bounds; the unit's own instances are
 * not added here.
 */
#include "workbench/review/review-stage.h"

#include <algorithm>

namespace kry::render {
namespace {

Instance ground_plate(const UnitVisualBounds& bounds, bool physical) {
  // A radius of 100 gives 1600, while a radius of 50 would give 800 and is raised to 1000.
  const float half = std::max(16 * bounds.radius, 1000.0f);
  Mesh mesh{{}, {0, 2, 1, 0, 3, 2}};
  for (const Vec2 corner : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
    // Half a unit below the lowest point, so the plate never coincides with the unit's underside
    // and flickers.
    const Vec3 place{bounds.center.x + (2 * corner.x - 1) * half, bounds.min.y - 0.5f,
                     bounds.center.z + (2 * corner.y - 1) * half};
    mesh.vertices.push_back({.position = place, .color = {0.18f, 0.19f, 0.21f, 1}, .uv = corner});
  }
  return {.mesh = std::make_shared<Mesh>(std::move(mesh)),
          .material = physical ? std::make_shared<Material>(Material{.roughness = 0.86f}) : nullptr};
}

}  // namespace

Scene review_stage(const UnitVisualBounds& bounds, const ReviewStage& stage) {
  Scene scene;
  scene.physical = stage.physical;
  // Contact shading and atmosphere both require physical rendering, whatever the stage asks for.
  scene.ambient_contact = stage.physical && stage.ambient_contact;
  scene.atmosphere = stage.physical && stage.sky_lighting;
  if (scene.atmosphere) scene.photographic_environment = stage.environment;
  scene.shadow_map_size = 2048;
  scene.sample_count = scene.sample_limit = 4;
  scene.sun_direction = {-0.45f, 0.75f, -0.35f};
  scene.sun_color = {3, 2.9f, 2.7f};
  scene.sky_color = {0.35f, 0.45f, 0.6f};
  scene.ground_color = {0.08f, 0.06f, 0.05f};
  scene.atmosphere_intensity = 1;
  if (stage.ground) scene.instances.push_back(ground_plate(bounds, stage.physical));
  return scene;
}

Camera review_overhead_camera(const UnitVisualBounds& bounds, float aspect) {
  return {.target = bounds.center,
          .yaw = pi + 0.18f,
          .pitch = 0.95f,
          .view_height = std::max(3.25f * bounds.radius, 20.0f),
          .aspect = aspect};
}

}  // namespace kry::render
