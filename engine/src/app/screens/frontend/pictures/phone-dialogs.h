// Phone dialogs: how a phone shows a dialog that would be too small there as a whole.
#pragma once

#include <vector>

#include "ui/display-layout/menu-pieces.h"

namespace zq::ui::engine_settings {
struct Dialog;
}
namespace zq::ui::frontend_dialogs {
struct Dialog;
}

namespace zq::app {

class Runtime;

ui::display_layout::PhoneMenu menu_of_dialog(const ui::frontend_dialogs::Dialog& dialog);

// Those of the settings. Held upright, their list of pages has two columns, so that the rows below it get the room.
std::vector<ui::display_layout::MenuPiece> arrange_settings(const ui::engine_settings::Dialog& dialog,
                                                            const ui::display_layout::PhoneMenu& parts, i32 width,
                                                            i32 height);

// The pieces of one over a match: from the frame on which it is drawn as a whole, to the canvas.
std::vector<ui::display_layout::MenuPiece> match_dialog_pieces(Runtime&);

}  // namespace zq::app
