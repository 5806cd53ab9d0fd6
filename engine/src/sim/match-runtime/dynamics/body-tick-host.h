// Body tick host: how a tick reaches a match whose units move as bodies.
#pragma once

#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

struct BodyTickHost final : TickHost {
  using TickHost::TickHost;

  void movement_tick(zq::Unit&) override;
  bool shared_physics_enabled() override { return true; }
  bool complete_shared_physics() override;
  bool physical_height(zq::Unit&) override;

  // After a step of the physical world, and after one was restored: the unit goes where its body is.
  bool publish_modern_movement(zq::Unit&);
  bool publish_restored_movement(zq::Unit&);
};

}  // namespace zq::sim::match_runtime
