// Icons: small pictures of lines, drawn at any size.
#pragma once

#include "app/core/painting/painter.h"

namespace zq::app::touch_paint {

// clang-format off
enum class Icon : u8 {
  none, house, plus, cross, dashed_box, pause, gauge, speech, crosshair, eye, double_chevron, info, menu, grid,
  zoom_out, zoom_in, arrow, two_arrows, shield, square, star, dots, tray_in, tray_out, wrench, flag, warning,
  chevron_left, chevron_right, chevron_down, power, four_arcs
};
// clang-format on

void draw_icon(Painter& painter, Icon icon, const Area& area, Rgba colour);  // in the square in its middle

}  // namespace zq::app::touch_paint
