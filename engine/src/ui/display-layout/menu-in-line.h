// Menu in line: a menu on a phone held upright, whose fields all have the same edges.
#pragma once

#include "ui/display-layout/menu-pieces.h"

namespace zq::ui::display_layout {

// One below the other, as wide as their letters allow, and the buttons that leave the menu at its foot.
std::vector<MenuPiece> arrange_in_line(const PhoneMenu& menu, i32 width, i32 height);

}  // namespace zq::ui::display_layout
