// Gadget shapes: bevelled boxes, the glow of the focus and other marks on an 8-bit surface.
#pragma once

#include <array>
#include <string_view>

#include "base/geometry.h"

namespace zq {
struct Surface;
}

namespace zq::ui::frontend_renderer {

// Without a surface all of these draw on the thread's display. Colours are indices.

// Two pixels wide, `light` at the top and the left. Sunken is the same with the colours exchanged.
void draw_bevel_raised(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark);
void draw_bevel_sunken(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark);
void fill_box_raised(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face);
void fill_box_sunken(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face);
void fill_frame_raised(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face);  // one pixel wide
void fill_frame_sunken(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face);

struct FocusRing {
  Rect32 rect;
  i32 level = 0;  // of light
};
std::array<FocusRing, 6> focus_rings(const Rect32& gadget);  // from the inside out
void draw_focus_outline(const zq::Surface* surface, const Rect32& gadget);

i32 quick_key_offset(std::string_view caption, u8 key);  // -1 when it isn't there

// A line along the upper edge (bit 0), the left one (bit 1) or across (bit 2).
void draw_value_marker(const zq::Surface* surface, const Rect32& rect, u32 marker, u8 colour, bool shown);

}  // namespace zq::ui::frontend_renderer
