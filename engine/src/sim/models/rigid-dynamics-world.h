// Private: what stands behind a world of bodies.
#pragma once

#include "sim/models/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {

struct World::Impl {
  WorldConfig config;
  std::string last_error;
};

}  // namespace zq::sim::rigid_dynamics
