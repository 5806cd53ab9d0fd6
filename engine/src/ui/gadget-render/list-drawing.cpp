// How list boxes look: lines of text or pictures, of which one is selected.
#include <algorithm>

#include "present/rectangles.h"
#include "present/text/modern-text.h"
#include "ui/gadget-render/gadget-drawing.h"
#include "ui/gadget-render/panel-drawing.h"
#include "ui/gadgets/lists/panel-scrolling.h"

namespace zq::ui::gadget_render {
namespace {

namespace attrib = gui_layout::attrib;
using gui_input::gadget_at;
using gui_input::GadgetRecord;

constexpr i32 light_of_selected = 30, light_of_selected_image = 20, shade_of_marked_image = -20;
constexpr i32 wrapping_room = 6;  // that much more than a line makes room for two

// Puts back what lies below the list, so that lines drawn earlier don't show through. The backdrop
// of the layout goes before that of the panel; a bare layout without either keeps what its face
// holds.
void draw_background(GadgetPanel& panel, i32 index) {
  const Surface* backdrop = panel.owner->backdrop ? panel.owner->backdrop : panel.panel_backdrop;
  if (backdrop) {
    copy_backdrop(*panel_face(panel), *backdrop, gui_layout::panel_relative_rect(gadget_at(panel, index)));
  } else if (!(panel.owner->flags & gui_input::panel_flag::bare)) {
    draw_skin(panel, index, nullptr);
  }
}

// The colours, where the list has them, are read by line number, so they need an entry for each
// line that is shown.
bool marked(const GadgetRecord& list, i32 line, std::string_view text) {
  const bool coloured = (list.attribs & attrib::has_colours) && list.list.colours && list.list.colours[line] == 1;
  return coloured || text.starts_with("&G");
}

// An ampersand and the letter after it say how the line looks.
std::string_view without_mark(std::string_view text) {
  // The minimum keeps a lone ampersand from cutting past the end, which would throw. "&Gold"
  // becomes "old", and "&" becomes empty.
  return text.starts_with('&') ? text.substr(std::min<std::size_t>(text.size(), 2)) : text;
}

// The first alignment that is set counts, in the order left, right, centre; without any of them
// nothing is drawn. In a row from 10 to 110, a text 30 wide begins at 80 on the right and at 45 in
// the centre, where 66 is left as room. A text wider than the row begins at its left edge.
void draw_line(const GadgetPanel& panel, const GadgetRecord& list, std::string_view text, const Rect32& row) {
  const i32 width = text_width(panel, text);
  i32 x = row.left, room = row.right - row.left;
  if (list.attribs & attrib::left) {
  } else if (list.attribs & attrib::right) {
    x = std::max(row.left, row.right - width);
  } else if (list.attribs & attrib::centre) {
    x = std::max(row.left, (row.left + row.right - width) / 2);
    room = row.right - x + 1;
  } else {
    return;
  }
  const Surface* face = panel_face(panel);
  set_font_colour(panel_colour(panel, list.colour));
  // With a text height of 12, items of 18 still get a single line, and those of 19 or more are
  // wrapped.
  if (text_height(panel) + wrapping_room < list.list.item_height) {
    draw_wrapped_text(panel, face, text, x, row.top, room, row.bottom - row.top, 0);
  } else {
    draw_text(panel, face, text, x, row.top, room, 0);
  }
}

void shade_marked(const Surface* face, Rect32 row) {
  for (const i32 level : {-19, -20, -21, -22}) present::shade_rect_level(face, &row, level);
}

void draw_text_lines(GadgetPanel& panel, i32 index, i32 pitch) {
  // Comes before the measuring and drawing below, which both go by the panel's current font.
  gui_input::apply_gadget_font(panel, index);
  const GadgetRecord& list = gadget_at(panel, index);
  const Rect32 box = gui_layout::panel_relative_rect(list);
  const std::string_view text{list.list.text, list.list.text_length};
  // At least one pass is made, even for a list with a line_count of 0; the test of line_count
  // further down then keeps the selection from being lit.
  const i32 height = text_height(panel), lines = std::max(1, list.list.line_count - list.list.top_line);
  i32 room = list.height, y = box.top + 2;
  // A row is drawn only while a whole text height is left. With a list height of 50, a text height
  // of 12 and a pitch of 13, the room goes 50, 37, 24, 11, which makes three rows.
  for (i32 i = 0; i < lines && room >= height; ++i, room -= pitch, y += pitch) {
    const i32 line = list.list.top_line + i;
    const std::string_view own = gui_input::nth_line(text, line);
    Rect32 row{box.left + 2, y, box.left + list.width, y + pitch};
    draw_line(panel, list, without_mark(own), row);
    // The pitch can be larger than the text, so the last row may reach below the box; cut here,
    // its shading stays inside.
    row.bottom = std::min(row.bottom, box.bottom);
    // The mark goes before the selection: a marked line that is also selected is shaded, not lit.
    if (marked(list, line, own)) {
      shade_marked(panel_face(panel), row);
    } else if (!(list.attribs & attrib::disabled) && list.list.line_count > 0 && line == list.list.selected) {
      present::shade_rect_level(panel_face(panel), &row, light_of_selected);
    }
  }
}

void draw_images(GadgetPanel& panel, i32 index, i32 pitch) {
  Surface face = *panel_face(panel);  // with a clip of its own
  const GadgetRecord& list = gadget_at(panel, index);
  const Rect32 box = gui_layout::panel_relative_rect(list);
  Rect32 clip = box;
  if (!present::clip_rect(face, clip)) return;
  // Pictures, shades and outlines are now cut at the box of the list, while the panel's own
  // surface keeps its clip.
  face.clip = clip;
  i32 y = box.top + 1;
  for (i32 line = list.list.top_line; line < list.list.line_count && y + 1 < box.bottom; ++line, y += pitch) {
    const Sprite* image = list_image(list, line);
    Rect32 row{box.left + 2, y + 1, box.right, y + pitch};
    // Only plain pixels can be stretched into the row. A missing or compressed picture leaves the
    // row without one, but the mark of the line is drawn all the same.
    if (image && image->pixels && !image->compressed) stretch_image(face, *image, row);
    // Read as bits here, of which the first wins: 1 and 3 shade the row, 2 outlines it.
    const u8 flags = list.list.colours ? list.list.colours[line] : 0;
    if (flags & 1) {
      present::shade_rect_level(&face, &row, shade_of_marked_image);
    } else if (flags & 2) {
      present::draw_rect_outline(&face, row, panel_colour(panel, 12));
    }
    if ((list.attribs & attrib::disabled) || line != list.list.selected || !image) continue;
    // The light covers the picture's own size, not that of the row it was stretched to: for a
    // picture 40 wide in a box that begins at 100, it goes from 102 to 141.
    Rect32 selected{box.left + 2, y + 1, box.left + 1 + image->width, y + image->height};
    present::shade_rect_level(&face, &selected, light_of_selected_image);
  }
}

}  // namespace

// `images` points at one of two things, and the attribute decides which: an array of sprites, one
// for each line, or a sequence whose frame number is the line. A list with the wrong attribute
// would have its memory read as the other type. Lines outside the list answer null.
const Sprite* list_image(const GadgetRecord& list, i32 line) {
  if (!list.list.images || line < 0 || line >= list.list.line_count) return nullptr;
  if (list.attribs & attrib::equal_images) return static_cast<const Sprite*>(list.list.images) + line;
  return present::gaf_frame(static_cast<const present::GafSequence*>(list.list.images), line);
}

void draw_list(GadgetPanel& panel, i32 index) {
  // Without this mark blit_panel_stack would leave the new picture on the face, unless the area
  // has to be copied anyway.
  panel.owner->redraw = true;
  draw_background(panel, index);
  const GadgetRecord& list = gadget_at(panel, index);
  // A list without an item height takes its text height and one more, so 12 gives 13. The pitch is
  // at least 1, so that y moves on from row to row.
  const i32 pitch = std::max(list.list.item_height ? list.list.item_height : text_height(panel) + 1, 1);
  // A list can have both kinds of attributes; its pictures are then drawn over its text.
  if ((list.attribs & attrib::text_list) && list.list.text) draw_text_lines(panel, index, pitch);
  if (list.attribs & (attrib::measured_images | attrib::equal_images)) draw_images(panel, index, pitch);
}

}  // namespace zq::ui::gadget_render
