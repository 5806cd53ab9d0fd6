// Shattered surfaces: more polygons of broken models than the match itself lets fly. Only the picture has them, and
// they fly the same way in every run of the same match.
#pragma once

#include <deque>
#include <string>

#include "sim/models/model-runtime.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/effects/unit-effects.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;
struct MatchModels;

struct PresentationShatter {
  // A piece as it burst.
  struct Capture {
    sim::unit_effects::Event event;
    u32 tick = 0;
    u64 number = 0;
    u32 generation = 0, fragments = 0;
    u16 type = 0;
    FixedVec3 position{};  // of the unit
    u32 object = 0;
    std::string name{};
    formats::objects3d::FixedVector3 piece_origin{};
    sim::model_runtime::RotationWords piece_turn{};
  };

  sim::match_runtime::Match* match = nullptr;
  sim::effect_particles::EffectWorld world;
  u32 seed = 1;
  u32 tick = 0;  // up to which the polygons have flown

  std::deque<Capture> captures;     // the latest, oldest first
  u64 captured = 0, fragments = 0;  // in the whole match
};

// `number`: of the event among all of the match.
void capture_presentation_shatter(Runtime&, const sim::unit_effects::Event& event, u32 tick, u64 number);
void advance_presentation_shatter(const sim::match_runtime::Match&, MatchModels*);  // to the match's tick

}  // namespace zq::app
