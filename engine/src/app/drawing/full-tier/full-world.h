// Full world: the battlefield of one frame as a card frame, from the ground up to the fog.
#pragma once

#include "app/drawing/full-tier/full-presentation.h"

namespace zq::app {

struct MatchModels;

full::ModelFrameInputs model_frame_inputs(const MatchModels& models);

// Into the tier's frame, for that place on the window; the tier's facts tell how. Throws CardError.
void append_full_world(Runtime&, const card::Rect& viewport);

}  // namespace zq::app
