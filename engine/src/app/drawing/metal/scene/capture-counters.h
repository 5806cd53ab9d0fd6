// Capture counters: what went into the scenes of a match, for the statistics.
#pragma once

#include <map>
#include <string>
#include <tuple>
#include <unordered_map>

#include "base/numbers.h"

namespace zq::app {

struct CaptureCounters {
  u64 bound_model_draws = 0, visual_piece_instances = 0;
  u64 bound_loose_objects = 0, unbound_loose_objects = 0, detached_sources = 0;
  u64 pose_override_frames = 0;

  u64 effect_submissions = 0, effect_accepted = 0, effect_fallbacks = 0, effect_instances = 0;
  u64 effect_invalid = 0, effect_hidden = 0, effect_budget_drops = 0;

  u64 projectile_submissions = 0, projectile_accepted = 0, projectile_rejected = 0;
  // By model, render type, part and diagnostic.
  std::map<std::tuple<std::string, u32, u32, std::string>, u64, std::less<>> projectile_routes;

  // In a showcase only: whether units move from frame to frame.
  std::unordered_map<u32, u64> instance_digests;
  u64 digest_frames = 0, changed_frames = 0, interpolated_frames = 0;

  // Kinds of unit, and how many of them the visual pack replaces.
  u64 loaded_types = 0, declared_loaded_types = 0, session_types = 0, declared_session_types = 0;
};

}  // namespace zq::app
