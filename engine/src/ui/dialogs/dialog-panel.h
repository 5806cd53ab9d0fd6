// Dialog panel: brings a dialog to life as a gadget panel, to draw it or to press a key on it.
#pragma once

#include "ui/dialogs/dialog-stack.h"

namespace zq::ui::frontend_dialogs {

// A part of the frame as indices of the dialog's palette, row by row.
struct IndexedArea {
  Rect32 rect;
  std::vector<u8> pixels;
};

// The part of the frame that the dialog covers; empty when there is none.
Rect32 face_area(const Dialog& dialog, i32 frame_width, i32 frame_height);

// Draws the dialog over what lies there. Answers null, or what went wrong.
const char* render_panel(Dialog& dialog, i32 frame_width, i32 frame_height, IndexedArea& area);

// Tab moves the focus, Space presses what has it. Answers the gadget that was pressed, or -1.
i32 press_panel_key(Dialog& dialog, i32 key, bool shift);

}  // namespace zq::ui::frontend_dialogs
