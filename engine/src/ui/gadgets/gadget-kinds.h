// Gadget kinds: what a gadget of a layout is, and what its attributes say.
#pragma once

#include <cstddef>

#include "base/numbers.h"

namespace zq::ui::gui_layout {

inline constexpr std::size_t most_gadgets = 200;

namespace kinds {
enum : u8 {
  panel_header,
  button,
  list_box,
  text_box,
  scroll_bar,
  label,
  hot_surface,
  font_resource,
  art_resource,
  placeholder = 10,
  frame,
  image,         // with a countdown
  progress_bar,  // made by the program, not by a file
};
}  // namespace kinds

// Bits of `GadgetRecord::attribs`; what a bit means depends on the kind.
namespace attrib {
inline constexpr u32 left = 0x1, centre = 0x2, right = 0x4;             // texts
inline constexpr u32 no_focus = 0x400;                                  // all
inline constexpr u32 release_toggle = 0x8, radio = 0x10, below = 0x20,  // buttons; `below`: at their lower edge
    toggle = 0x40, check_box = 0x80, art_cycle = 0x100, forward_arrow = 0x800, back_arrow = 0x1000, repeats = 0x2000,
                     two_stages = 0x4000, alternate_font = 0x8000, no_quick_key = 0x10000;
inline constexpr u32 arrows = forward_arrow | back_arrow;
inline constexpr u32 fills_text_box = 0x8, text_list = 0x10, measured_images = 0x20, click_activates = 0x40,  // lists
    equal_images = 0x80, disabled = 0x100, has_headings = 0x200, has_colours = 0x800;
inline constexpr u32 horizontal = 0x1, shows_value = 0x4, counts_from_one = 0x8, display_only = 0x10;  // scroll bars
inline constexpr u32 shadowed = 0x8, ignores_pointer = 0x10;                                           // labels
// Labels in their own letters, and those that begin in mid-sentence. Not in files.
inline constexpr u32 as_written = 0x40000000, goes_on = 0x80000000;
inline constexpr u32 plain_letters = 0x2;  // text boxes
}  // namespace attrib

}  // namespace zq::ui::gui_layout
