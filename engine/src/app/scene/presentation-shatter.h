// Shattered surfaces: more polygons of broken models than the match itself lets fly. Only the picture has them, and
// they fly the same way in every run of the same match.
#pragma once

#include <memory>

#include "sim/rules/effect-particles.h"

namespace zq::sim::match_runtime {
class Match;
}
namespace zq::sim::unit_effects {
struct Event;
}

namespace zq::app {

class Runtime;

struct PresentationShatter {
  sim::match_runtime::Match* match = nullptr;
  sim::effect_particles::EffectWorld world;
  u32 seed = 1;
  u32 tick = 0;  // up to which the polygons have flown
};

// `number`: of the event among all of the match.
void capture_presentation_shatter(Runtime&, const sim::unit_effects::Event& event, u32 tick, u64 number);
void advance_presentation_shatter(Runtime&);  // to the match's tick

}  // namespace zq::app
