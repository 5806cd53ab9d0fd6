// Panel cursor: the picture of the pointer over a panel and off it, and what the pointer has done.
#pragma once

#include "base/numbers.h"

namespace zq::formats::gaf {
struct Frame;
struct Sequence;
}  // namespace zq::formats::gaf

namespace zq::ui::gui_input {

struct GadgetPanel;

void set_cursor_sequence(GadgetPanel& panel, const formats::gaf::Sequence* sequence);  // off the panel
void reset_cursor(GadgetPanel& panel, const formats::gaf::Frame* frame);               // one picture for everywhere
void follow_hover_cursor(GadgetPanel& panel, bool inside);
void tick_cursor_and_read_pointer(GadgetPanel& panel);

}  // namespace zq::ui::gui_input
