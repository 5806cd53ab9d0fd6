// Resource rates: how fast energy and metal come in and go out, as short texts.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::ui::hud {

std::string energy_rate_text(f32 value, bool produced);
std::string metal_rate_text(f32 value);
// Of one unit, with its sign.
std::string unit_rate_text(f32 value, bool metal, bool made);

}  // namespace zq::ui::hud
