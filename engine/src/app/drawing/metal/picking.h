// Picking: the way between points of the window and the metal view's own, which run from -1 to 1.
#pragma once

#include "base/numbers.h"
#include "render/scene/math.h"

namespace zq::app {

class Runtime;

kry::render::Vec2 view_point(const Runtime&, f32 x, f32 y);
kry::render::Vec2 window_point(const Runtime&, kry::render::Vec2 view);

}  // namespace zq::app
