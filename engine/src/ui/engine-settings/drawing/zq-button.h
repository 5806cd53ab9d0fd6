// ZQ button: the small square that opens the settings.
#pragma once

#include "ui/engine-settings/drawing/dialog-style.h"

namespace zq::ui::engine_settings {

enum class ButtonLook : u8 { rest, hovered, pressed };

// In a square of `size` pixels at the brush's corner. Without an icon it shows letters.
void draw_zq_button(const TextBrush& brush, i32 size, ButtonLook look, const RgbaPicture& icon);
void draw_zq_mark(const TextBrush& brush, i32 size, const RgbaPicture& icon);  // without a button around it

}  // namespace zq::ui::engine_settings
