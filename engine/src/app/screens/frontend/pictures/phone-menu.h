// Phone menu: how a phone shows what of the front end would be too small or out of shape there as a whole.
#pragma once

#include <optional>
#include <vector>

#include "formats/gui-layout.h"
#include "ui/display-layout/menu-pieces.h"

struct SDL_Window;

namespace zq::app {

class Runtime;

bool phone_held_upright(SDL_Window*);

// Nothing where the picture is shown as a whole.
std::vector<ui::display_layout::MenuPiece> phone_menu_pieces(Runtime&);

// What they are parts of, if that is a panel or a screen with one colour between its gadgets.
std::optional<ui::display_layout::Rect> plain_phone_menu(Runtime&);

// The screen's gadgets without those that only say again what stands beside them.
ui::gui_layout::Layout phone_menu_layout(Runtime&);

// From the window, over which the frame is stretched, to the piece of it that is shown there, and back.
void point_into_phone_menu(Runtime&, u32 event_type, f32& x, f32& y);
void point_out_of_phone_menu(Runtime&, f32& x, f32& y);

}  // namespace zq::app
