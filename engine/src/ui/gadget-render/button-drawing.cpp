// How buttons look: a picture for each state, or a box, and the caption on it.
#include <algorithm>

#include "present/rectangles.h"
#include "present/sprites/sprite-drawing.h"
#include "present/text/modern-text.h"
#include "present/text/underlines.h"
#include "ui/frontend-renderer/gadget-shapes.h"
#include "ui/frontend-renderer/text/gadget-text.h"
#include "ui/gadget-render/gadget-drawing.h"
#include "ui/gadget-render/panel-drawing.h"
#include "ui/gadgets/gadget-state.h"

namespace zq::ui::gadget_render {
namespace {

namespace attrib = gui_layout::attrib;
using gui_input::gadget_at;
using gui_input::GadgetRecord;
using present::TextAlignment;

constexpr i32 edge = 3;  // between a caption and the side that it is aligned to

bool modern_interface() { return present::game_text_settings().modern_interface; }

// Picks the frame for the button's state. Staged buttons show the frame of their stage, others
// count from art_frame.
i32 frame_of(const GadgetRecord& record) {
  const gui_layout::ButtonPart& button = record.button;
  const i32 frames = button.art->frame_count, first = button.art_frame;
  if (button.grayed & 1) {
    if (record.attribs & attrib::art_cycle) return frames - 1;
    if (button.stages) return button.stage;
    // Arrows keep their usual frame. Others go two frames past the state, but no more than frames
    // - 1 past the first: from frame 0, an unpressed button with five frames shows frame 2, and
    // one with two frames shows frame 1.
    return record.attribs & attrib::arrows ? first : first + std::min(frames - 1, button.status + 2);
  }
  // A pressed button without stages shows the frame that its status adds to the first. With stages
  // it is the last but one, so three stages and five frames give frame 3; if there are no frames
  // beyond the stages, the stage itself stays.
  if (button.status && button.stages < frames) return button.stages ? frames - 2 : first + button.status;
  return button.stages ? button.stage : first;
}

// Tells whether a greyed button is shaded after drawing. A button without a picture gets a dull
// box from draw_body, and art_cycle has its own last frame. Staged buttons and arrows keep their
// usual frame when greyed, so without shading they would look no different.
bool dulled_when_grayed(const GadgetRecord& record) {
  if (!record.button.art || (record.attribs & attrib::art_cycle)) return false;
  return record.button.stages || (record.attribs & attrib::arrows) || !(record.attribs & attrib::check_box);
}

void draw_body(const GadgetPanel& panel, const GadgetRecord& record, const Rect32& rect) {
  const Surface* face = panel_face(panel);
  const gui_layout::ButtonPart& button = record.button;
  if (button.art) {
    const Sprite* sprite = present::gaf_frame(button.art, frame_of(record));
    // If the state has no frame, the button's first one stands in; without that either, no body is
    // drawn.
    if (!sprite) sprite = present::gaf_frame(button.art, button.art_frame);
    if (!sprite) return;
    const i32 x = rect.left + sprite->origin_x, y = rect.top + sprite->origin_y;
    // With a picture, the record's colour is a level of light from 0 to 31, and 0 draws the
    // picture unchanged.
    const i32 light = std::clamp(i32{record.colour}, 0, 31);
    light ? present::draw_sprite_lit(face, sprite, x, y, light) : present::draw_sprite(face, sprite, x, y);
    return;
  }
  const u8 dark = panel_colour(panel, 0), light = panel_colour(panel, 17), ground = panel_colour(panel, 20),
           dull = panel_colour(panel, 19);
  if (button.grayed & 1) {
    frontend_renderer::fill_box_raised(face, rect, dark, dull, dull);
  } else if (button.status) {
    frontend_renderer::fill_box_raised(face, rect, dark, light, ground);
  } else {
    frontend_renderer::fill_box_sunken(face, rect, dark, light, ground);
  }
}

// `x` is where the text begins, and `anchor_x` is the point that its alignment refers to: the left
// side, the middle or the right side. Both are kept because outline letters may turn out with
// another width than the one measured.
struct Caption {
  std::string text;
  i32 x = 0, y = 0, height = 0;
  TextAlignment alignment = TextAlignment::left;
  i32 anchor_x = 0;
};

// In the game's own letters any other alignment comes first.
bool shown_below(const GadgetRecord& record) {
  const bool aligned = record.attribs & (attrib::left | attrib::centre | attrib::right);
  return (record.attribs & attrib::below) && (modern_interface() || !aligned);
}

i32 room_for_caption(const Rect32& r) { return r.right - r.left - 5; }

// None for a button whose picture says it all.
std::optional<Caption> lay_out(GadgetPanel& panel, const GadgetRecord& record, const Rect32& r, i32 line) {
  const bool modern = modern_interface(), below = shown_below(record);
  // As a number this is 0 or 1: a pressed button's caption moves down by one pixel, and also to
  // the right unless it is aligned right.
  const i32 pressed = record.button.status != 0;
  Caption caption;
  caption.height = line;
  caption.text = record_caption(record, gui_input::staged_text(record));
  // Outline captions lose letters from the end until they fit. In UTF-8 a whole character goes at
  // a time, so that none is cut in half. The test for empty text ends the loop when even nothing
  // is too wide for the room.
  while (modern && !caption.text.empty() && text_width(panel, caption.text) > room_for_caption(r)) {
    caption.text.resize(present::game_text_settings().utf8 ? present::last_character_start(caption.text)
                                                           : caption.text.size() - 1);
  }
  const i32 width = text_width(panel, caption.text);
  // With top 10, bottom 40 and a line of 12, an unpressed caption stands at 19 in the middle, or
  // at 24 when it belongs below.
  caption.y = below ? pressed + r.bottom - line - 4 : r.top + pressed + (r.bottom - r.top - line) / 2;
  const bool centred = (record.attribs & attrib::centre) || below;
  // Outline captions without any alignment go to the left; in the game's own letters such a button
  // has no caption and falls through to the end.
  if ((record.attribs & attrib::left) || (modern && !centred && !(record.attribs & attrib::right))) {
    caption.x = caption.anchor_x = r.left + pressed + edge;
  } else if (record.attribs & attrib::right) {
    caption.alignment = TextAlignment::right;
    caption.anchor_x = r.right - edge;
    // Text wider than the button begins at its left side instead of before it.
    caption.x = std::max(r.left, caption.anchor_x - width);
  } else if (centred) {
    caption.alignment = TextAlignment::centre;
    // From left 10 to right 90, text 31 wide begins at 35 and is anchored at 51.
    caption.anchor_x = r.left + pressed + (r.right - r.left) / 2 + 1;
    caption.x = r.left + pressed + (r.right - r.left - width) / 2 + 1;
  } else {
    return std::nullopt;
  }
  return caption;
}

// In outline letters a capital key also stands for the small letter.
i32 quick_key_letter(std::string_view caption, u8 key) {
  const i32 at = frontend_renderer::quick_key_offset(caption, key);
  // The small letter is tried only when the key itself isn't found: for "Exit" and the key 'X', a
  // failed search for 'X' is followed by one for 'x'.
  const bool small = at < 0 && modern_interface() && key >= 'A' && key <= 'Z';
  return small ? frontend_renderer::quick_key_offset(caption, static_cast<u8>(key - 'A' + 'a')) : at;
}

void draw_quick_key(GadgetPanel& panel, const GadgetRecord& record, const Caption& caption) {
  const i32 at = quick_key_letter(caption.text, record.button.quick_key);
  // The game's own letters get the line only under a centred caption that isn't below the picture;
  // write_caption colours the key there instead.
  const bool shown = modern_interface() || (caption.alignment == TextAlignment::centre && !shown_below(record));
  if (at < 0 || (record.button.grayed & 1) || !shown) return;
  const std::string_view text = caption.text;
  // Both ends of the line belong to it, hence the 1 taken off. With the caption at 35, 20 pixels
  // of text before the key and a key 8 wide, it runs from 55 to 62.
  const i32 left = caption.x + text_width(panel, text.substr(0, static_cast<std::size_t>(at))),
            right = left + text_width(panel, text.substr(static_cast<std::size_t>(at), 1)) - 1;
  const i32 y = caption.y + caption.height - 1;
  // A pressed caption is written in colour 0, and in the game's own letters the line follows it.
  const bool pressed = record.button.status && !modern_interface();
  present::draw_clipped_line(panel_face(panel), left, y, right, y, panel_colour(panel, pressed ? 0 : 2));
  present::tell_underline(*panel_face(panel), {left, y, right, y}, text.substr(0, static_cast<std::size_t>(at)));
}

// Below its picture the game's letters have no line under the key: the key has a colour of its own.
void write_caption(GadgetPanel& panel, const GadgetRecord& record, const Caption& caption, i32 room) {
  const std::string_view text = caption.text;
  const u8 colour = panel_colour(panel, record.button.status ? 0 : record.colour);
  i32 x = caption.x;
  // Every call moves `x` on by the width of its part, so the parts have to be written in reading
  // order.
  const auto write = [&](std::string_view part, u8 in) {
    set_font_colour(in);
    draw_text(panel, panel_face(panel), part, x, caption.y, room, 0);
    x += text_width(panel, part);
  };
  const i32 key = modern_interface() || !shown_below(record) ? -1 : quick_key_letter(text, record.button.quick_key);
  // Without a key to colour, the caption is written in one piece. Otherwise it is split in three
  // around the key's letter.
  if (key < 0) return write(text, colour);
  const auto at = static_cast<std::size_t>(key);
  write(text.substr(0, at), colour);
  write(text.substr(at, 1), panel_colour(panel, 10));
  write(text.substr(at + 1), colour);
}

}  // namespace

// Draws the body, then the caption, then the line under the key. Shading comes last because it
// works on the finished pixels and has to cover the caption as well.
void draw_button(GadgetPanel& panel, i32 index) {
  panel.owner->redraw = true;
  GadgetRecord& record = gadget_at(panel, index);
  const Rect32 rect = gui_layout::panel_relative_rect(record);
  gui_input::apply_gadget_font(panel, index);
  // Has to come before lay_out, which shortens only outline captions itself. Staged texts are left
  // alone.
  if (!modern_interface() && !record.button.stages) gui_input::fit_text_to_width(panel, index);
  draw_body(panel, record, rect);

  const i32 line = text_height(panel);  // the usual letters' place captions in the others, too
  if (record.attribs & attrib::alternate_font) gui_input::select_gaf_font(panel, GadgetPanel::alternate_font);
  if (const auto caption = lay_out(panel, record, rect, line)) {
    // The anchor holds until the end of this block, so it covers the caption and the line under
    // its key.
    const present::TextAnchorScope anchor{caption->alignment, caption->anchor_x, caption->x,
                                          present::decode_game_text(caption->text, present::game_text_settings().utf8)};
    write_caption(panel, record, *caption, rect.right - rect.left + 1);
    draw_quick_key(panel, record, *caption);
  }
  // The chosen font belongs to the panel and would otherwise carry over to the next gadget.
  gui_input::select_gaf_font(panel, GadgetPanel::normal_font);
  if ((record.button.grayed & 1) && dulled_when_grayed(record)) shade_record(panel, index);
}

void draw_label(GadgetPanel& panel, i32 index) {
  gui_input::select_gaf_font(panel, GadgetPanel::alternate_font);
  // -1 means that the panel's own letters are used. Any other font is measured through the panel's
  // hooks and drawn by draw_gadget_text, so measuring and drawing have to branch alike.
  const i32 font = gui_input::apply_gadget_font(panel, index);
  const Surface* face = panel_face(panel);
  GadgetRecord& record = gadget_at(panel, index);
  const std::string text = record_caption(record, gui_input::gadget_text(record));
  const i32 width =
      font == -1 ? text_width(panel, text) : panel.hooks.text_width(panel.hooks.host, nullptr, text.c_str());
  // An x of -1 asks for the middle of the panel. The place is worked out in the record itself,
  // because the rectangle is made from it: text 100 wide on a panel of 640 goes to 270.
  const bool centred_on_panel = record.x == -1;
  if (centred_on_panel) record.x = static_cast<i16>((panel.owner->records[0].width - width) / 2);
  const Rect32 r = gui_layout::panel_relative_rect(record);
  if (centred_on_panel && modern_interface()) record.x = -1;  // outline letters may have another size next time
  // A back colour of 0 means no ground is painted.
  if (record.back_colour) present::fill_clipped_rect(face, r, panel_colour(panel, record.back_colour));

  const i32 line = text_height(panel);
  // Text is wrapped when the box is higher than two lines: with lines of 12, a height of 25 wraps
  // and one of 24 doesn't.
  const bool wrapped = font == -1 && 2 * line < r.bottom - r.top;
  const bool broken = wrapped && width > record.width;  // centred as a whole, its lines would lose their beginnings
  i32 x = r.left, anchor_x = r.left;
  TextAlignment alignment = TextAlignment::left;
  if (!broken && (record.attribs & attrib::right)) {
    x += record.width - width;
    anchor_x = r.left + record.width;
    alignment = TextAlignment::right;
  } else if (!broken && (record.attribs & attrib::centre)) {
    x += record.width / 2 - width / 2;
    anchor_x = r.left + record.width / 2;
    alignment = TextAlignment::centre;
  } else if (centred_on_panel) {
    // `x` is already right here, since the rectangle was made from the centred record; only the
    // anchor has to move to the panel's middle.
    anchor_x = panel.owner->records[0].width / 2;
    alignment = TextAlignment::centre;
  }
  // Wrapped lines all begin at `x`, so the anchor has to be their left side whatever was chosen
  // above.
  if (wrapped) alignment = TextAlignment::left, anchor_x = x;

  const present::TextAnchorScope anchor{alignment, anchor_x, x,
                                        present::decode_game_text(text, present::game_text_settings().utf8)};
  const i32 light = std::clamp(i32{record.colour}, 0, 31);
  if (font != -1) {
    const auto write = [&](i32 colour, i32 at_x, i32 at_y) {
      set_font_colour(panel_colour(panel, colour));
      frontend_renderer::draw_gadget_text(face, {nullptr, text}, at_x, at_y, frontend_renderer::any_width, 0);
    };
    // The shadow is written first, so that the letters lie over it.
    if (record.attribs & attrib::shadowed) write(0, x + 1, r.top + 3);
    write(record.colour, x, r.top);
  } else if (wrapped) {
    draw_wrapped_text(panel, face, text, x, r.top, record.width, record.height, light);
  } else {
    draw_text(panel, face, text, x, r.top, record.width, light);
  }

  const i32 key = frontend_renderer::quick_key_offset(text, record.label.quick_key);
  // A disabled label is shaded and gets no line under its key.
  if (record.label.disabled & 1) {
    shade_record(panel, index);
  } else if (key >= 0) {
    const std::string_view whole = text;
    const i32 left = x + text_width(panel, whole.substr(0, static_cast<std::size_t>(key))),
              right = left + text_width(panel, whole.substr(static_cast<std::size_t>(key), 1)) - 1;
    const i32 y = r.top + line - 1;
    present::draw_clipped_line(face, left, y, right, y, panel_colour(panel, 2));
    present::tell_underline(*face, {left, y, right, y}, whole.substr(0, static_cast<std::size_t>(key)));
  }
  gui_input::select_gaf_font(panel, GadgetPanel::normal_font);
}

}  // namespace zq::ui::gadget_render
