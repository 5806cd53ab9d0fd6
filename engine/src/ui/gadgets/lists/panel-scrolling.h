// Panel scrolling: list boxes and scroll bars of a panel, those of one group kept in step.
#pragma once

#include <string_view>

#include "ui/gadgets/gadget-panel.h"

namespace zq::ui::gui_input {

// Counted from 0; empty when there is no such line. Lines end with a new line or a NUL.
std::string_view nth_line(std::string_view text, i32 line);
bool is_header_line(const GadgetRecord& list, i32 line);  // a heading, which can't be selected

// The text, the images and the colours stay the caller's.
void init_text_list(GadgetPanel& panel, std::string_view name, std::string_view text, i32 count,
                    const u8* colours = nullptr);
void init_image_list(GadgetPanel& panel, std::string_view name, const Sprite* images, i32 count);
i32 list_image_height(const GadgetPanel& panel, const GadgetRecord& list, i32 line);
void reset_list_scroll(GadgetPanel& panel, i32 index);
void set_list_selection(GadgetPanel& panel, std::string_view name, i32 line);  // and scrolls there
void list_select_previous(GadgetPanel& panel, i32 index);
void list_select_next(GadgetPanel& panel, i32 index);
bool list_pointer(GadgetPanel& panel, i32 index);  // whether the list was activated

void update_scroll_knob_size(GadgetPanel& panel, i32 bar);  // from the list of its group
void scroll_bar_pointer(GadgetPanel& panel, i32 index);
void step_scroll_back(GadgetPanel& panel, i32 index);
void step_scroll_forward(GadgetPanel& panel, i32 index);

void sync_group_members(GadgetPanel& panel, i32 index);  // what the others show follows this one

}  // namespace zq::ui::gui_input
