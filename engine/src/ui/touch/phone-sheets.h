// The sheets of a phone that show the game's own buttons: further orders, and the drawer of what can be built.
#pragma once

#include "ui/touch/frame-builder.h"

namespace zq::ui::touch_hud {

inline constexpr f32 drawer_width = 276;  // in points

void add_more_sheet(FrameBuilder& builder, i32 end, i32 top, i32 floor);  // to the left of `end`, on the floor
void add_drawer(FrameBuilder& builder);

}  // namespace zq::ui::touch_hud
