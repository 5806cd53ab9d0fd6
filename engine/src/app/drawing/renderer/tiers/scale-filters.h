// Scale filters: how smooth a picture is drawn that is larger or smaller on the screen than it is.
#pragma once

#include "base/numbers.h"

namespace zq::ui::engine_settings {
enum class MenuScaling : u8;
}

namespace zq::app::render_policy {

struct LadderState;
using ui::engine_settings::MenuScaling;

enum class ScaleFilter : u8 {
  nearest,
  sharp,      // the renderer itself smooths only where pixels meet
  prescaled,  // the same, by way of a copy enlarged by a whole number
  linear
};

// All draw whole scales nearest: there is nothing to smooth.
ScaleFilter chrome_filter(const LadderState& rung, f64 scale);
ScaleFilter world_filter(const LadderState& rung, f64 scale);
// Without a rung it is `otherwise` that smooths.
ScaleFilter frame_filter(MenuScaling scaling, const LadderState* rung, ScaleFilter otherwise, f64 scale);

// Whether a frame is enlarged by whole numbers only.
bool frame_fit(MenuScaling scaling, i32 width, i32 height, i32 frame_width, i32 frame_height);
bool frame_wants_pixelart(MenuScaling scaling, f64 scale);

}  // namespace zq::app::render_policy
