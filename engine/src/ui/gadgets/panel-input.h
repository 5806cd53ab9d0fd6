// Panel input: what keys and pointer do to the top layout of a panel.
#pragma once

#include <optional>

#include "ui/gadgets/gadget-panel.h"
#include "ui/gadgets/layout-input.h"

namespace zq::ui::gui_input {

// One frame of input. Closes the layout when a gadget was activated, unless its handler keeps it. False without one.
bool update_panel(GadgetPanel& panel);

// Answers 0 when the key did something, else the key.
i32 dispatch_key(GadgetPanel& panel, i32 key);

// Each answers whether the gadget was activated. `key` is what was typed, or 0.
bool button_pointer(GadgetPanel& panel, i32 index, i32 key);
bool label_pointer(GadgetPanel& panel, i32 index, i32 key);
bool hot_surface_pointer(GadgetPanel& panel, i32 index);
bool text_box_pointer(GadgetPanel& panel, i32 index, i32 key);

// The next typed key, or 0.
inline i32 take_key(GadgetPanel& panel) { return panel.hooks.take_key ? panel.hooks.take_key(panel.hooks.host) : 0; }

inline constexpr i32 paste_key = 191;                        // puts what is on the clipboard in the place of the text
i32 edit_keystroke(GadgetPanel& panel, i32 index, i32 key);  // and all that wait behind it; answers the last one
void progress_tick(GadgetPanel& panel, i32 index);

std::optional<FocusDirection> navigation_direction(ControlKey key);

}  // namespace zq::ui::gui_input
