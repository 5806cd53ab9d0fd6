// The shapes of what weapons fire. The long axis is z, with the nose at its positive end.
#pragma once

#include "render/scene/scene.h"

namespace kry::render {

enum class ProjectilePart : std::uint8_t { body, exhaust, propeller };

enum class ProjectileShape : std::uint8_t {
  missile,
  rocket,
  ballistic,
  interceptor,
  torpedo,
  depth_charge,
  bomb,
  plasma,
  rock
};

// Fills `box`, which has a size along every axis.
Mesh projectile_mesh(ProjectileShape shape, unsigned variant, ProjectilePart part, const Box& box);
Material projectile_material(ProjectileShape shape, ProjectilePart part);

}  // namespace kry::render
