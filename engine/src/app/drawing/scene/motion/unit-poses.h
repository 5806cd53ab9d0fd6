// Unit poses: what to draw a unit from, as the match has it or between two ticks.
#pragma once

#include "present/model/model-renderer.h"

namespace zq::app {

class Runtime;
struct MatchModels;

// Empty for a unit without a model.
present::model::ModelRef unit_model(MatchModels& models, u16 unit);
// A copy, made once in a frame, between the last two ticks.
present::model::ModelRef presented_unit(MatchModels& models, u16 unit);
void pose_between_ticks(MatchModels& models, u16 unit);  // makes it; several threads may, each for other units
FixedVec3 shown_unit_position(const MatchModels& models, const Unit& unit);  // in this frame
FixedVec3 shown_unit_position(const MatchModels& models, const Unit& unit, u32 fraction);

void place_tracking_camera(Runtime&);  // onto the place where the followed unit will be drawn

// Sends for what `unit_model` and `presented_unit` will read. First with `deep` off, a few units later with it on.
void prefetch_unit(const MatchModels& models, u16 unit, bool deep);

}  // namespace zq::app
