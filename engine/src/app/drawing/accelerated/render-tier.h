// Render tier: who scales and draws the next frame, by what the player asks for and what has failed.
#pragma once

#include "app/drawing/renderer/acceleration-facts.h"

namespace zq::app {

class Runtime;

// All do nothing without a renderer host.
void update_render_tier(Runtime&);  // before each frame

// While a match runs the renderer's records aren't written.
void begin_render_tier_match(Runtime&, render_policy::MatchKind kind);
void end_render_tier_match(Runtime&);

void forget_render_failures(Runtime&);  // the player asks for another try

AccelerationStatus acceleration_status(Runtime&);

}  // namespace zq::app
