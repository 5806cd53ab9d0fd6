// Panel text: lines that fit, and words that blink.
#pragma once

#include <string>
#include <string_view>

#include "ui/gadgets/gadget-panel.h"

namespace zq::ui::gui_input {

// Breaks with "\r\n", in place of a space or behind a hyphen; "\n" in the text stays. A word that is wider than a line
// has one to itself, and the last word of all is never moved. `font_record`: -1 for the current font.
std::string wrap_text(GadgetPanel& panel, std::string_view text, i32 width, i32 font_record);

void alloc_blink_words(GadgetPanel& panel, i32 count);
void free_blink_words(GadgetPanel& panel);
void set_blink_font_record(GadgetPanel& panel, i32 record);
void clear_blink_words(GadgetPanel& panel);
void update_blink_words(GadgetPanel& panel);  // and draws them

}  // namespace zq::ui::gui_input
