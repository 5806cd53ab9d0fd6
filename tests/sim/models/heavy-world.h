// The world in which units with mass are tried.
#pragma once

#include "sim/models/physics/rigid-dynamics.h"

namespace zq::test {

inline sim::rigid_dynamics::WorldConfig heavy_world() {
  sim::rigid_dynamics::WorldConfig config;
  config.scale = 4;
  config.gravity = {0, -642908, 0};
  config.max_bodies = 1024;
  config.max_body_pairs = config.max_contact_constraints = 4096;
  config.collision_steps = config.velocity_steps = config.position_steps = 1;
  return config;
}

}  // namespace zq::test
