/*
 * Draws panels' gadgets other than buttons and labels, and holds helpers for colours, captions and
 * shading. The drawing functions look up a record by its index, work out its rectangle and paint
 * on the panel's face from the ground up: ground first, then picture or text, then shading, which
 * changes the pixels that are already there. Text depends on the font and colour set before it, so
 * a function that selects the alternate font puts the normal one back.
 */
#include "ui/gadget-render/gadget-drawing.h"

#include <algorithm>
#include <cctype>

#include "base/ascii.h"
#include "present/model/textures/textured-quads.h"
#include "present/rectangles.h"
#include "present/sprites/sprite-drawing.h"
#include "present/text/bitmap-text.h"
#include "present/text/game-text.h"
#include "present/text/modern-text.h"
#include "ui/frontend-renderer/gadget-shapes.h"
#include "ui/gadget-render/panel-drawing.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/lists/slider-pieces.h"

namespace zq::ui::gadget_render {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;
using gui_input::gadget_at;
using gui_input::GadgetRecord;
using present::gaf_frame;

constexpr i32 edge_of_lists = 3;
constexpr i32 shade_of_greyed = -20, shade_of_disabled_image = -28, shade_below = -24;

Rect32 widened(const Rect32& rect, i32 by) {
  return {rect.left - by, rect.top - by, rect.right + by, rect.bottom + by};
}

// These names belong to gadgets that show names and results, whose spelling is nobody's business.
bool shows_data(std::string_view name) {
  constexpr std::string_view names[] = {"SIDE",    "DIFF",     "TIME",     "STATUS",    "MISSION",
                                        "VERSION", "GAMENAME", "GAMETYPE", "PLAYERNAME"};
  if (std::ranges::any_of(names, [&](std::string_view data) { return base::same_letters(data, name); })) return true;
  // One digit at the end is allowed: "PLAYER7" counts, but "PLAYER10" doesn't, as "PLAYER1"
  // remains. The cast keeps letters beyond ASCII from reaching isdigit as negative numbers.
  if (name.empty() || !std::isdigit(static_cast<u8>(name.back()))) return false;
  name.remove_suffix(1);
  return base::same_letters(name, "PLAYER") || base::same_letters(name, "LIVEPLYR");
}

// The sprite's origin is added to the corner, and a light of 0 draws it unchanged.
void draw_at_corner(const Surface& face, const Sprite& sprite, i32 x, i32 y, i32 light) {
  x += sprite.origin_x;
  y += sprite.origin_y;
  light ? present::draw_sprite_lit(&face, &sprite, x, y, light) : present::draw_sprite(&face, &sprite, x, y);
}

// Stretching uses the picture as a texture, which needs plain pixels; draw_hot_image draws other
// sprites in their own size.
bool stretchable(const Sprite& sprite) { return !sprite.compressed && sprite.pixels; }

// The bar's own text comes first, cut to 19 bytes. Without it the position of the knob is shown,
// either as it is or scaled to `thick`.
std::string bar_value(const GadgetRecord& bar) {
  const gui_layout::ScrollBarPart& part = bar.scroll_bar;
  const std::string text{gui_input::gadget_text(bar)};
  if (!text.empty()) return text.substr(0, 19);
  // With counts_from_one the first position shows as 1 instead of 0.
  if (!part.thick) return std::to_string(part.knob_pos + ((bar.attribs & attrib::counts_from_one) ? 1 : 0));
  const i32 travel = bar.width - part.knob_size;
  // The knob can travel the width less its own size. With width 100, knob 20, `thick` 50 and
  // position 40 the value is 50 * 40 / 80 = 25. A knob as wide as the bar can't travel, and 0
  // avoids the division.
  return std::to_string(travel ? trunc_i32(f64{part.thick * 1.0} * part.knob_pos / travel) : 0);
}

void draw_sliders(const Surface& face, const GadgetRecord& bar) {
  const gui_layout::ScrollBarPart& part = bar.scroll_bar;
  gui_input::SliderSizes sizes;
  // The sizes of the pieces have to be known before slider_pieces can place them. Piece numbers
  // count from slider_base, both here and when drawing.
  for (i32 i = 0; i < 6; ++i) {
    const Sprite* sprite = gaf_frame(part.sliders, part.slider_base + i);
    if (sprite) sizes[static_cast<std::size_t>(i)] = {sprite->width, sprite->height};
  }
  const gui_input::ScrollArea track{bar.x, bar.y, bar.width, bar.height};
  for (const auto& [piece, x, y] : gui_input::slider_pieces(track, part.knob_pos, part.knob_size, sizes)) {
    const Sprite* sprite = gaf_frame(part.sliders, part.slider_base + piece);
    if (sprite) draw_at_corner(face, *sprite, x, y, 0);
  }
}

}  // namespace

u8 panel_colour(const GadgetPanel& panel, i32 colour) {
  // As an unsigned number a negative colour is large, so -1 and 256 both give the table's first
  // entry.
  return panel.colour_table[static_cast<u32>(colour) < 256 ? static_cast<std::size_t>(colour) : 0];
}

bool holds_path(std::string_view text) {
  for (std::size_t at = 0; at + 1 < text.size(); ++at) {
    // The slash has to begin a word and have something behind it: "in /home" holds a path, while
    // "Yes/No" and "a / b" don't.
    if (text[at] == '/' && text[at + 1] != ' ' && (at == 0 || text[at - 1] == ' ')) return true;
  }
  return false;
}

std::string record_caption(const GadgetRecord& gadget, std::string_view text) {
  const std::string_view name = gui_layout::gadget_name(gadget);
  // SIDE counts as data, but these two values are words of the interface and are treated as
  // captions.
  const bool side = name == "SIDE" && (text == "CORE" || text == "ARM");
  const bool question = name == "TITLE" && text.ends_with('?');  // with a player's name in it, or a saved game's
  const bool own_letters = (gadget.attribs & attrib::as_written) || holds_path(text);
  if ((shows_data(name) && !side) || question || own_letters) return std::string{text};
  // This text goes on from an earlier one, so its first letter must not be treated as the start of
  // a caption. An "A" takes that place and is cut off again afterwards.
  if (gadget.attribs & attrib::goes_on) return present::interface_caption("A" + std::string{text}).substr(1);
  return present::interface_caption(text);
}

// The same rectangle is read and written, so it is cut to both surfaces. Its right and bottom
// edges belong to it, hence the sizes less 1.
void copy_backdrop(const Surface& face, const Surface& backdrop, Rect32 rect) {
  rect.left = std::max(rect.left, 0);
  rect.top = std::max(rect.top, 0);
  rect.right = std::min({rect.right, face.width - 1, backdrop.width - 1});
  rect.bottom = std::min({rect.bottom, face.height - 1, backdrop.height - 1});
  if (!present::empty(rect)) present::copy_rect(face, backdrop, rect, rect);
}

void stretch_image(const Surface& face, const Sprite& image, const Rect32& r) {
  const present::PolygonVertex corners[] = {{r.left, r.top}, {r.right, r.top}, {r.right, r.bottom}, {r.left, r.bottom}};
  const i32 right = image.width - 1, bottom = image.height - 1;
  // The points are in the same order as the corners, clockwise from the top left; another order
  // would turn or mirror the picture.
  const present::model::TexturePoint points[] = {{1, 1}, {right, 1}, {right, bottom}, {1, bottom}};
  present::model::texture_quad(&face, &image, corners, points);
}

// Takes the colour out first and then shades the result. The gadget has to be drawn already.
void shade_record(GadgetPanel& panel, i32 index) {
  Rect32 rect = gui_layout::panel_relative_rect(gadget_at(panel, index));
  present::gray_rect(panel_face(panel), rect);
  present::shade_rect_level(panel_face(panel), &rect, shade_of_greyed);
}

void shade_panel(GadgetPanel& panel) { present::shade_rect_level(panel_face(panel), nullptr, shade_below); }

void draw_focus(GadgetPanel& panel, i32 index) {
  frontend_renderer::draw_focus_outline(panel_face(panel), gui_layout::panel_relative_rect(gadget_at(panel, index)));
}

void draw_skin(GadgetPanel& panel, i32 index, const present::GafSequence* skin) {
  const Surface& face = *panel_face(panel);
  Rect32 rect = gui_layout::panel_relative_rect(gadget_at(panel, index));
  // Without a skin of its own the gadget gets the default "Listbox" one, which reaches three
  // pixels beyond it on each side.
  if (!skin) {
    skin = panel.default_art ? present::find_gaf_sequence(*panel.default_art, "Listbox") : nullptr;
    rect = widened(rect, edge_of_lists);
  }
  const Sprite* first = gaf_frame(skin, 0);
  if (!first) return;
  // Fewer than nine frames don't make a set of tiles. Then the first frame is a single picture,
  // drawn from the corner of the panel and not of the gadget.
  if (skin->frame_count < 9) return draw_at_corner(face, *first, 0, 0, 0);
  for (const gui_layout::SkinTile& tile :
       gui_layout::skin_tiles(rect.right - rect.left + 1, rect.bottom - rect.top + 1, first->width, first->height)) {
    const Sprite* sprite = gaf_frame(skin, static_cast<i32>(tile.frame));
    if (sprite) draw_at_corner(face, *sprite, rect.left + tile.x, rect.top + tile.y, 0);
  }
}

void draw_scroll_bar(GadgetPanel& panel, i32 index) {
  const Surface& face = *panel_face(panel);
  const GadgetRecord& bar = gadget_at(panel, index);
  if (bar.scroll_bar.sliders) {
    draw_sliders(face, bar);
  } else {
    Rect32 track, knob;
    gui_layout::scroll_bar_rects(bar, track, knob);
    const u8 dark = panel_colour(panel, 0), light = panel_colour(panel, 17), ground = panel_colour(panel, 20);
    frontend_renderer::fill_frame_sunken(&face, track, dark, light, ground);
    frontend_renderer::fill_frame_raised(&face, knob, dark, light, ground);
  }
  if (bar.attribs & attrib::shows_value) {
    set_font_colour(panel_colour(panel, 15));
    present::draw_text(&face, bar_value(bar).c_str(), bar.x + bar.width + 2, bar.y + 4, -1);
  }
  // Comes last so that the value and the bar are drawn before the shading.
  if ((bar.attribs & attrib::display_only) || bar.scroll_bar.disabled) shade_record(panel, index);
}

void draw_text_box(GadgetPanel& panel, i32 index) {
  gui_input::apply_gadget_font(panel, index);
  const Surface& face = *panel_face(panel);
  const GadgetRecord& box = gadget_at(panel, index);
  const Rect32 rect = gui_layout::panel_relative_rect(box);
  // The owner's backdrop is preferred to the panel's own.
  const Surface* backdrop = panel.owner->backdrop ? panel.owner->backdrop : panel.panel_backdrop;
  // The ground is painted anew at each drawing, or the old text would show through: a plain colour
  // with this attribute, else a piece of the backdrop, else the default skin.
  if (box.attribs & attrib::left) {
    present::fill_clipped_rect(&face, rect, panel_colour(panel, 0));
  } else if (backdrop) {
    copy_backdrop(face, *backdrop, rect);
  } else {
    draw_skin(panel, index, nullptr);
  }
  const i32 y = rect.top + 3;
  const std::string_view text = gui_input::gadget_text(box);
  set_font_colour(panel_colour(panel, box.colour));
  const present::TextAnchorScope anchor{present::TextAlignment::left, rect.left, rect.left, text};
  draw_text(panel, &face, text, rect.left, y, rect.right - rect.left, box.colour);
  // Only the box that has captured the input shows a caret.
  if (panel.captured != index) return;
  // A caret beyond the end of the text is harmless, since substr stops at the end.
  const auto before_caret = static_cast<std::size_t>(std::clamp(panel.caret, 0, 127));
  const std::string_view before = text.substr(0, before_caret);
  const i32 x = rect.left + text_width(panel, before);
  // A stretched picture spaces the letters of outline fonts anew, and the caret has to stand behind them.
  if (present::game_text_settings().modern_interface) {
    constexpr std::string_view caret = "|";
    const present::TextAnchorScope behind{
        before.empty() ? present::TextAlignment::left : present::TextAlignment::behind, rect.left, x,
        present::decode_game_text(before, present::game_text_settings().utf8)};
    // Here the caret is a letter, set half its width to the left so that its middle stands at `x`.
    // With no text before it there is nothing to stand behind, and it is anchored to the left side
    // instead.
    return draw_text(panel, &face, caret, x - text_width(panel, caret) / 2, y, -1, box.colour);
  }
  present::draw_clipped_line(&face, x, y, x, y + text_height(panel), panel_colour(panel, 9));
}

void draw_progress(GadgetPanel& panel, i32 index) {
  gui_input::select_gaf_font(panel, GadgetPanel::alternate_font);
  const Surface& face = *panel_face(panel);
  const GadgetRecord& bar = gadget_at(panel, index);
  const gui_layout::ProgressPart& part = bar.progress;
  const Rect32 box{bar.x, bar.y, bar.x + bar.width, bar.y + bar.height};
  frontend_renderer::fill_box_raised(&face, box, panel_colour(panel, 0), panel_colour(panel, 17),
                                     panel_colour(panel, 20));
  Rect32 inner{box.left + 2, box.top + 2, box.right - 2, box.bottom - 2};
  present::fill_clipped_rect(&face, inner, static_cast<u8>(bar.back_colour));
  // A full scale of 0 means that the maximum is the full length.
  const i32 full = part.full_scale ? part.full_scale : part.maximum;
  // A bar 104 wide has 100 pixels inside its edges, so a value of 25 out of 50 fills 50. Values
  // outside the scale are held to an empty or a full bar, and a scale of 0 or less gives an empty
  // one without dividing.
  const i32 length = full > 0 ? trunc_i32((bar.width - 4) * std::clamp(f64{part.value * 1.0} / full, 0.0, 1.0)) : 0;
  // The right edge is painted too, hence the 1 taken off. At length 0 it would lie left of the
  // start, so nothing is painted.
  inner.right = inner.left + length - 1;
  if (length > 0) present::fill_clipped_rect(&face, inner, static_cast<u8>(bar.colour));
  if (part.show_value) {
    const std::string value = std::to_string(part.value);
    draw_text(panel, &face, value, bar.x + bar.width / 2 - text_width(panel, value) / 2,
              bar.y + bar.height / 2 - text_height(panel) / 2, -1, 0);
  }
  gui_input::select_gaf_font(panel, GadgetPanel::normal_font);
}

void draw_hot_image(GadgetPanel& panel, i32 index) {
  const Surface& face = *panel_face(panel);
  const GadgetRecord& gadget = gadget_at(panel, index);
  const Rect32 rect = gui_layout::panel_relative_rect(gadget);
  const gui_layout::HotSurfacePart& part = gadget.hot_surface;
  const Sprite* image = part.art ? gaf_frame(part.art, part.frame_index) : part.sprite;
  if (image && stretchable(*image)) {
    // The corners for stretching lie one past the last pixel, while the rectangle ends on it.
    stretch_image(face, *image, {rect.left, rect.top, rect.right + 1, rect.bottom + 1});
  } else if (image) {
    draw_at_corner(face, *image, rect.left, rect.top, 0);
  } else if (!part.art) {
    present::fill_clipped_rect(&face, rect, panel_colour(panel, 7));
  }
}

void draw_image(GadgetPanel& panel, i32 index) {
  // Set before the test for a picture, so a gadget without one asks for the redraw as well.
  panel.owner->redraw = true;
  const GadgetRecord& gadget = gadget_at(panel, index);
  if (!gadget.image.image_frame) return;
  draw_at_corner(*panel_face(panel), *gadget.image.image_frame, gadget.x, gadget.y,
                 std::clamp(i32{gadget.colour}, 0, 31));
  Rect32 rect = gui_layout::panel_relative_rect(gadget);
  // The gadget's rectangle is shaded, not the picture's own extent.
  if (gadget.image.disabled & 1) present::shade_rect_level(panel_face(panel), &rect, shade_of_disabled_image);
}

}  // namespace zq::ui::gadget_render
