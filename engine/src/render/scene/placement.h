// How an instance stands before a camera. Drawing, shadows and picking all ask here, so that they agree.
#pragma once

#include "render/scene/camera.h"
#include "render/scene/scene.h"

namespace kry::render {

// The instance's matrix, turned to the camera if it is a billboard.
Mat4 instance_model(const Instance& instance, const Camera& camera);

// The mesh for the instance's distance; null when nothing is to be drawn.
std::shared_ptr<const Mesh> instance_mesh(const Instance& instance, const Camera& camera);

// Level 0 to 2, by the distance at which a lens of 60 degrees would show `point` at its present size.
unsigned select_mesh_lod(const std::array<float, 3>& distances, const Camera& camera, Vec3 point);

// The length of an axis, always finite: 1 for an axis that is not.
float axis_scale(Vec3 axis);

// At least as much as `model` stretches a sphere.
double greatest_stretch(const Mat4& model);

bool finite_transformed_bounds(const Mesh& mesh, const Mat4& model);

}  // namespace kry::render
