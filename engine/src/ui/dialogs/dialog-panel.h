// Dialog panel: a dialog as a live gadget panel, which is drawn with every frame and takes keys and the pointer.
#pragma once

#include <deque>
#include <vector>

#include "ui/dialogs/dialog-stack.h"

namespace zq::ui::frontend_dialogs {

// Lives from the first frame or event on, until the dialog's layout is changed.
struct DialogPanel {
  gui_input::GadgetPanel panel;
  bool drawn = false;  // its art was found
  std::deque<gui_input::PointerEvent> pointer;
  std::deque<i32> keys;
  bool shift = false;
  i32 activated = -1;  // by the last event
};

// A part of the frame as indices of the dialog's palette, row by row.
struct IndexedArea {
  Rect32 rect;
  std::vector<u8> pixels;
};

// The part of the frame that the dialog covers; empty when there is none.
Rect32 face_area(const Dialog& dialog, i32 frame_width, i32 frame_height);

// Draws the dialog over what lies there. Answers null, or what went wrong.
const char* render_panel(Dialog& dialog, i32 frame_width, i32 frame_height, IndexedArea& area);

// These answer the gadget that was activated, or -1. Keys have the codes of gadgets.
i32 send_panel_pointer(Dialog& dialog, const gui_input::PointerEvent& event);
i32 send_panel_key(Dialog& dialog, i32 key, bool shift);
i32 tick_panel(Dialog& dialog);
void let_go_of_panel(Dialog& dialog);  // of what the pointer holds, without pressing it
bool player_types(Dialog& dialog);     // into a text box

}  // namespace zq::ui::frontend_dialogs
