/*
 * Draws boxes and marks from clipped lines and fills in palette indices. The raised forms do the
 * work, and the sunken ones call them with light and dark exchanged. focus_rings works out the
 * glow's geometry apart from the drawing, so that draw_focus_outline here and draw_focus_glow on
 * RGB surfaces share the same rings and levels.
 */
#include "ui/frontend-renderer/gadget-shapes.h"

#include <algorithm>

#include "present/rectangles.h"

namespace zq::ui::frontend_renderer {
namespace {

using present::draw_clipped_line;
using present::fill_clipped_rect;

// `first` owns the top right and bottom left corners: the lines of `second` start one pixel
// further on and leave them alone.
void draw_frame(const zq::Surface* surface, const Rect32& r, u8 first, u8 second) {
  draw_clipped_line(surface, r.left, r.top, r.right, r.top, first);
  draw_clipped_line(surface, r.left, r.top, r.left, r.bottom, first);
  draw_clipped_line(surface, r.right, r.top + 1, r.right, r.bottom, second);
  draw_clipped_line(surface, r.left + 1, r.bottom, r.right, r.bottom, second);
}

}  // namespace

// The inner lines are shortened to make slanted joints where light meets dark. For a rectangle
// from 0 to 9, the light rows run to x 9 and 8, while the dark columns 9 and 8 start at y 1 and 2.
void draw_bevel_raised(const zq::Surface* surface, const Rect32& r, u8 light, u8 dark) {
  draw_clipped_line(surface, r.left, r.top, r.right, r.top, light);
  draw_clipped_line(surface, r.left, r.top + 1, r.right - 1, r.top + 1, light);
  draw_clipped_line(surface, r.left, r.top, r.left, r.bottom, light);
  draw_clipped_line(surface, r.left + 1, r.top, r.left + 1, r.bottom - 1, light);
  draw_clipped_line(surface, r.right, r.top + 1, r.right, r.bottom, dark);
  draw_clipped_line(surface, r.right - 1, r.top + 2, r.right - 1, r.bottom, dark);
  draw_clipped_line(surface, r.left + 1, r.bottom, r.right, r.bottom, dark);
  draw_clipped_line(surface, r.left + 2, r.bottom - 1, r.right, r.bottom - 1, dark);
}
// Not called by the engine.
void draw_bevel_sunken(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark) {
  draw_bevel_raised(surface, rect, dark, light);
}

void fill_box_raised(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face) {
  fill_clipped_rect(surface, rect, face);
  draw_bevel_raised(surface, rect, light, dark);
}
void fill_box_sunken(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face) {
  fill_box_raised(surface, rect, dark, light, face);
}
void fill_frame_raised(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face) {
  fill_clipped_rect(surface, rect, face);
  draw_frame(surface, rect, light, dark);
}
void fill_frame_sunken(const zq::Surface* surface, const Rect32& rect, u8 light, u8 dark, u8 face) {
  fill_frame_raised(surface, rect, dark, light, face);
}

// Ring i lies i + 1 pixels outside the gadget. Around 10, 10, 20, 20 the first is 9, 9, 21, 21 at
// level 31 and the last 4, 4, 26, 26 at level 6; the level falls faster further out.
std::array<FocusRing, 6> focus_rings(const Rect32& gadget) {
  constexpr std::array levels{31, 28, 24, 19, 13, 6};
  std::array<FocusRing, 6> rings;
  for (i32 i = 0; i < 6; ++i) {
    const i32 grown = i + 1;
    rings[static_cast<std::size_t>(i)] = {
        {gadget.left - grown, gadget.top - grown, gadget.right + grown, gadget.bottom + grown},
        levels[static_cast<std::size_t>(i)]};
  }
  return rings;
}

void draw_focus_outline(const zq::Surface* surface, const Rect32& gadget) {
  for (const FocusRing& ring : focus_rings(gadget)) present::light_rect_edges(surface, ring.rect, ring.level);
}

// Key 0 stands for no key. The search tells capitals from small letters and takes the first match:
// 'a' in "Load" gives 2.
i32 quick_key_offset(std::string_view caption, u8 key) {
  const std::size_t found = key ? caption.find(static_cast<char>(key)) : caption.npos;
  return found == caption.npos ? -1 : static_cast<i32>(found);
}

void draw_value_marker(const zq::Surface* surface, const Rect32& r, u32 marker, u8 colour, bool shown) {
  if (!shown) return;
  // The lowest of the three bits wins, so a marker of 6 draws just the left edge.
  if (marker & 1) {
    draw_clipped_line(surface, r.left, r.top, r.right, r.top, colour);
  } else if (marker & 2) {
    draw_clipped_line(surface, r.left, r.top, r.left, r.bottom, colour);
  } else if (marker & 4) {
    draw_clipped_line(surface, r.left, r.top, r.right, r.bottom, colour);
  }
}

}  // namespace zq::ui::frontend_renderer
