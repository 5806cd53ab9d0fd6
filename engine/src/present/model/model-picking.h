// Model picking: whether a posed model shows at a point.
#pragma once

#include "present/model/model-renderer.h"

namespace zq::present::model {

// The point is so many pixels of the screen to the right of the model's own origin, and below it.
bool shows_at(const ModelRef& ref, i32 right, i32 down);

}  // namespace zq::present::model
