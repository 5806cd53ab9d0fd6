// Gadget drawing: what each kind of gadget looks like on the face of its layout.
#pragma once

#include "ui/gadget-render/gadget-renderer.h"

namespace zq::ui::gadget_render {

void draw_button(GadgetPanel& panel, i32 index);
void draw_list(GadgetPanel& panel, i32 index);
void draw_scroll_bar(GadgetPanel& panel, i32 index);
void draw_text_box(GadgetPanel& panel, i32 index);
void draw_progress(GadgetPanel& panel, i32 index);
void draw_hot_image(GadgetPanel& panel, i32 index);
void draw_label(GadgetPanel& panel, i32 index);
void draw_image(GadgetPanel& panel, i32 index);

// Nine tiles that cover the gadget, or one picture. Without a skin it's the frame of lists, a little larger.
void draw_skin(GadgetPanel& panel, i32 index, const present::GafSequence* skin);
void draw_focus(GadgetPanel& panel, i32 index);
void shade_panel(GadgetPanel& panel);
void shade_record(GadgetPanel& panel, i32 index);  // as something that can't be operated now

u8 panel_colour(const GadgetPanel& panel, i32 colour);  // its index in the palette
const Sprite* list_image(const gui_input::GadgetRecord& list, i32 line);
bool holds_path(std::string_view text);  // in other letters it would be another one
// Spelled like other captions, unless the gadget shows data.
std::string record_caption(const gui_input::GadgetRecord& gadget, std::string_view text);
void copy_backdrop(const Surface& face, const Surface& backdrop, Rect32 rect);
void stretch_image(const Surface& face, const Sprite& image, const Rect32& rect);

}  // namespace zq::ui::gadget_render
