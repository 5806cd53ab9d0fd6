// How much of the drawing the graphics card does.
#pragma once

#include "base/numbers.h"

namespace zq::ui::engine_settings {

enum class HardwareAcceleration : u8 { off, basic, full };

}  // namespace zq::ui::engine_settings
