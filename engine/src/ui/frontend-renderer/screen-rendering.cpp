/*
 * Draws a screen's gadgets over its background or over a surface that already has a picture. A
 * first pass goes through the layout in order and sends each active gadget to the drawing of its
 * kind, with the state that the caller gives under the gadget's name; a second pass adds the glow
 * of focused ones. Colours is built once per call and shared by all of these: it holds the
 * palette, the interface's indices in it and the table of brighter colours. Art that is asked for
 * but can't be rendered ends the drawing with an exception.
 */
#include "ui/frontend-renderer/screen-rendering.h"

#include <algorithm>
#include <stdexcept>

#include "base/ascii.h"
#include "formats/pictures/palette.h"
#include "present/text/game-text.h"
#include "present/text/modern-text.h"
#include "present/text/underlines.h"
#include "ui/frontend-renderer/colours/grayed-shade.h"
#include "ui/frontend-renderer/focus-glow.h"
#include "ui/frontend-renderer/gadget-shapes.h"
#include "ui/frontend-renderer/picture-drawing.h"
#include "ui/frontend-renderer/text/gadget-text.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"
#include "ui/frontend-renderer/text/text-recolouring.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::ui::frontend_renderer {
namespace {

using gui_layout::ButtonFields;
using gui_layout::Gadget;

// 32 levels of brightness, each a row of 256 replacement indices.
constexpr std::size_t shade_table_bytes = 32 * 256;

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;
// All the alignment bits, to tell a gadget that is centred and nothing else.
constexpr u32 alignment = attrib::left | attrib::centre | attrib::right;
constexpr u32 stretches = 0x400;  // an attribute of buttons without a text

// Refers to the resources and doesn't copy them, so it must not outlive them. The palette has to
// stay declared before the interface's indices, because members are initialised in that order and
// the indices are computed from it.
struct Colours {
  const PaletteBytes& palette;    // of the picture behind the screen, if it has one
  std::array<u8, 256> interface;  // indices of the interface's palette in it
  const ScreenResources& screen;

  explicit Colours(const ScreenResources& resources)
      : palette(screen_palette(resources)), interface(remap_palette(resources.palette, palette)), screen(resources) {}
  const u8* at(u8 index) const { return &palette[index * std::size_t{4}]; }
  const u8* interface_colour(u8 index) const { return at(interface[index]); }
  // Brighter colours for level 1 to 31; none for 0.
  ColourRow light(i32 level) const {
    // Level 30 is the row at byte 7680. Without a table of the full size there is no row either,
    // and an empty one leaves colours as they are.
    if (level < 1 || level > 31 || screen.light.size() != shade_table_bytes) return {};
    return std::span{screen.light}.subspan(static_cast<std::size_t>(level) * 256, 256);
  }
};

template <class Presentation>
const Presentation* find(std::span<const Presentation> presentations, const std::string& gadget) {
  const auto found =
      std::ranges::find_if(presentations, [&](const Presentation& p) { return base::same_letters(p.gadget, gadget); });
  // Points into the caller's span. The first match wins; a gadget that nobody speaks for gives
  // null.
  return found == presentations.end() ? nullptr : &*found;
}

Rect32 area_of(const Gadget& gadget) {
  const auto& c = gadget.common;
  // Rect32 contains its last column and row, hence the - 1: a gadget at 10 of width 5 ends at 14.
  return {c.xpos, c.ypos, c.xpos + c.width - 1, c.ypos + c.height - 1};
}

i32 aligned_x(const Gadget& gadget, i32 text_width, i32 margin) {
  const auto& c = gadget.common;
  // Left wins over right and right over centre; without any of them the text goes left. At 100,
  // with a width of 80, a text of 30 and a margin of 2, left gives 102, right 148 and centre 125,
  // where the margin doesn't count.
  if (c.attribs & attrib::left) return c.xpos + margin;
  if (c.attribs & attrib::right) return c.xpos + c.width - text_width - margin;
  if (c.attribs & attrib::centre) return c.xpos + (c.width - text_width) / 2;
  return c.xpos + margin;
}

i32 width_of(const formats::fnt::Font& font, std::string_view text, bool modern = false) {
  return measure_fnt_game_text({font, text, modern});
}

std::string decoded(std::string_view text) {
  return present::decode_game_text(text, present::game_text_settings().utf8);
}

struct TextAnchor {
  present::TextAlignment alignment = present::TextAlignment::left;
  i32 x = 0;
};
// Where a text stays when the picture is stretched and its letters are not.
TextAnchor anchor_of(const Gadget& gadget, i32 x, i32 text_width) {
  using present::TextAlignment;
  // Tests the bits in the order of aligned_x, so that the fixed point suits the x found there: the
  // left edge, the right edge or the middle. A centred text of 30 at 125 is held at 140.
  if (gadget.common.attribs & attrib::left) return {TextAlignment::left, x};
  if (gadget.common.attribs & attrib::right) return {TextAlignment::right, x + text_width};
  if (gadget.common.attribs & attrib::centre) return {TextAlignment::centre, x + text_width / 2};
  return {TextAlignment::left, x};
}

// --- Lists and labels ---

void light_row(Surface& surface, const Colours& colours, const Rect32& row) {
  const ColourRow light = colours.light(30);
  const Rect32 area = clip_to(surface, row);
  // Without the table the selected row just isn't highlighted.
  if (light.empty()) return;
  // Goes back from a colour to its index, then to the brighter index's colour. A colour that isn't
  // in the palette counts as index 0, so the row should hold only colours of this palette.
  const auto lit = [&](const u8* colour) { return colours.at(light[exact_index(colours.palette, colour)]); };
  // The lambda hands on the address of red as that of three bytes, so green and blue have to
  // follow it directly in Rgb.
  recolour_text(surface, area, [&lit](Rgb colour) { return rgb_of(lit(&colour.red)); });
  for (i32 y = area.top; y <= area.bottom; ++y) {
    for (i32 x = area.left; x <= area.right; ++x) {
      const u8* pixel = &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<u32>(x)) * 3];
      put_pixel(surface, x, y, lit(pixel));
    }
  }
}

void draw_list(Surface& surface, const Colours& colours, const Gadget& gadget, const ListPresentation& list) {
  const auto* fields = std::get_if<gui_layout::ListBoxFields>(&gadget.fields);
  if (!fields) return;
  const formats::fnt::Font& font = colours.screen.font;
  const i32 line = formats::fnt::line_height(font), pitch = fields->itemheight ? fields->itemheight : line + 1;
  const Rect32 box = area_of(gadget);
  // Rows have to move down; with such a pitch they would pile up in one place or climb.
  if (pitch <= 0) return;
  i32 y = gadget.common.ypos + 2, room = gadget.common.height;
  // A row is drawn as long as a whole line fits the height that remains. With a height of 40, a
  // line of 12 and a pitch of 13, the room goes 40, 27, 14, 1 and three rows appear.
  for (std::size_t row = list.first; row < list.rows.size() && room >= line; ++row, y += pitch, room -= pitch) {
    const Rect32 clip{box.left + 2, y, box.right, std::min(y + pitch, box.bottom)};
    const std::string& text = list.rows[row];
    const i32 x = aligned_x(gadget, width_of(font, text, list.modern_text), 2);
    draw_clipped_text(surface, font, text, x, y, clip, colours.palette, {}, list.modern_text);
    // After the text, so that the letters are brightened along with what is behind them.
    if (list.selected == row) light_row(surface, colours, clip);
  }
}

// The text up to where the next line begins. Lines break at spaces and at carriage returns.
std::string_view next_line(const formats::fnt::Font& font, std::string_view text, i32 width) {
  const bool utf8 = present::game_text_settings().utf8;
  std::size_t last_space = 0, letter = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (text[i] == '\r') return text.substr(0, i);
    // The break comes after the space and is noted before measuring, so a word that just fits
    // keeps its line even if the space behind it doesn't.
    if (text[i] == ' ') last_space = i + 1;
    // Measures whole characters only; a UTF-8 character goes on as long as the next byte has the
    // form 10xxxxxx.
    if (utf8 && i + 1 < text.size() && (text[i + 1] & 0xC0) == 0x80) continue;  // within a character
    if (width_of(font, text.substr(0, i + 1)) > std::max(width, 0)) {
      // Breaks after the last space, else before the character that was too much, else after a
      // single character, so that the caller gets on even when the width is 0. With room for four
      // letters of equal width, "ab cd" gives "ab ".
      return text.substr(0, last_space ? last_space : letter ? letter : i + 1);
    }
    letter = i + 1;
  }
  return text;
}

void draw_label(Surface& surface, const Colours& colours, const Gadget& gadget) {
  const auto* fields = std::get_if<gui_layout::LabelFields>(&gadget.fields);
  if (!fields || fields->text.empty()) return;
  const ScreenResources& screen = colours.screen;
  const formats::fnt::Font& font = screen.label_font.glyphs['I'] ? screen.label_font : screen.font;
  const i32 line = formats::fnt::line_height(font), height = gadget.common.height;
  const Rect32 box = area_of(gadget);
  // Background colour 0 means none, and what is behind the label stays visible.
  if (gadget.common.colorb) fill(surface, box, colours.at(static_cast<u8>(gadget.common.colorb)));
  const ColourRow remap = colours.light(gadget.common.colorf);
  const i32 text_width = width_of(font, fields->text);
  // Too low for two lines, so the text isn't broken. With a line of 12 this holds up to a height
  // of 25.
  if (2 * line >= height - 1) {
    const i32 x = aligned_x(gadget, text_width, 0);
    const TextAnchor anchor = anchor_of(gadget, x, text_width);
    // Has a name so that it lives until the drawing call below has returned.
    const present::TextAnchorScope aligned{anchor.alignment, anchor.x, x, decoded(fields->text)};
    // A label lower than its letters still shows them in full height; only the sides are cut.
    const Rect32 clip{box.left, box.top, box.right, std::max(box.bottom, box.top + line - 1)};
    return draw_clipped_text(surface, font, fields->text, x, box.top, clip, colours.palette, remap);
  }
  // The lines of a text that has to be broken begin at the left, or their beginnings would be cut off.
  const i32 x = text_width > gadget.common.width ? box.left : aligned_x(gadget, text_width, 0);
  std::string_view rest = fields->text;
  for (i32 y = box.top; !rest.empty() && y <= box.bottom; y += line + 2) {
    const std::string_view text = next_line(font, rest, gadget.common.width);
    const std::size_t end = text.find_last_not_of(" \r");
    // A line of nothing but spaces or a carriage return draws nothing, yet it takes its height.
    if (end != text.npos) {
      draw_clipped_text(surface, font, text.substr(0, end + 1), x, y, box, colours.palette, remap);
    }
    rest.remove_prefix(text.size());
    // Spaces and carriage returns at the break are dropped, so several returns in a row don't
    // leave blank lines. If nothing else is left, the search answers npos and the whole rest goes.
    rest.remove_prefix(std::min(rest.find_first_not_of(" \r"), rest.size()));
  }
}

void draw_image(Surface& surface, const Colours& colours, const Gadget& gadget, const ButtonPresentation& image) {
  // The caller has to name both sprite and frame, or nothing is drawn. Once named they must exist:
  // unlike a button, an image has no substitute and throws.
  if (!image.sprite || !image.frame) return;
  const ButtonSprite sprite = resolve_button_sprite(colours.screen, gadget, &image);
  if (!sprite.sequence) throw std::runtime_error("runtime image sprite sequence is missing");
  if (*image.frame >= sprite.sequence->frames.size()) {
    throw std::runtime_error("runtime image frame index is out of range");
  }
  const auto frame = formats::gaf::render_normal(sprite.sequence->frames[*image.frame]);
  if (!frame) throw std::runtime_error(std::string{"cannot render runtime image: "} + frame.error.message);
  const auto& c = gadget.common;
  blit_stretched(surface, *frame.value, c.xpos, c.ypos, c.width, c.height, colours.palette);
}

// --- Buttons ---

struct ButtonLook {
  // The defaults are the look of a button that has no presentation. draw_button fills these fields
  // by position, so their order matters.
  ButtonCondition condition = ButtonCondition::normal;
  u64 stage = 0;
  u8 quick_key = 0;
  bool modern_text = false;
  bool pressed() const { return condition == ButtonCondition::pressed; }
  bool greyed() const { return condition == ButtonCondition::greyed; }
};

i32 caption_x(const Gadget& gadget, i32 width, i32 text_width, bool pressed) {
  // A pressed caption moves one pixel right, except when aligned right. At 10, with a width of 100
  // and a text of 40, the room is 59: left gives 13, right 66 and centre 40. A right-aligned text
  // with less than 4 to spare begins at the gadget's own x.
  const i32 x = gadget.common.xpos, room = width - 1 - text_width;
  if (gadget.common.attribs & attrib::left) return x + pressed + 3;
  if (gadget.common.attribs & attrib::right) return x + (room < 4 ? 3 : room) - 3;
  return x + pressed + 1 + ((gadget.common.attribs & attrib::centre) ? room / 2 : 0);
}

// `width` and `height` are those of what was drawn below the caption.
void draw_button_text(Surface& surface, const Colours& colours, const Gadget& gadget, i32 width, i32 height,
                      const ButtonLook& look) {
  const auto* fields = std::get_if<ButtonFields>(&gadget.fields);
  if (!fields) return;
  const formats::fnt::Font& font = colours.screen.font;
  std::string_view text = staged_caption(fields->text, look.stage);
  const bool utf8 = present::game_text_settings().utf8;
  const i32 room_for_text = gadget.common.width - 6;
  // Only a caption that starts where the button's whole text starts is shortened to the room; one
  // from further inside the text keeps its length.
  if (text.data() == fields->text.data()) {
    while (!text.empty() && width_of(font, text, look.modern_text) > room_for_text) {
      // Takes off one character at a time, which in UTF-8 may be several bytes.
      text = text.substr(0, utf8 ? present::last_character_start(text) : text.size() - 1);
    }
  }
  if (text.empty()) return;
  const i32 line = formats::fnt::line_height(font);
  const i32 text_width = width_of(font, text, look.modern_text);
  const i32 x = caption_x(gadget, width, text_width, look.pressed());
  // Centred on the height of what was drawn, and one pixel lower when pressed. A height of 20 with
  // a line of 12 puts it 3 below the top.
  const i32 y = gadget.common.ypos + look.pressed() + (height - line - 1) / 2;
  const Rect32 everywhere{0, 0, static_cast<i32>(surface.width) - 1, static_cast<i32>(surface.height) - 1};
  const TextAnchor anchor = anchor_of(gadget, x, text_width);
  const present::TextAnchorScope aligned{anchor.alignment, anchor.x, x, decoded(text)};
  draw_clipped_text(surface, font, text, x, y, everywhere, colours.palette, {}, look.modern_text);

  const i32 letter = quick_key_offset(text, look.quick_key);
  // The quick key is underlined only where centre is the sole alignment, and not on a greyed
  // button.
  if (letter < 0 || (gadget.common.attribs & alignment) != attrib::centre || look.greyed()) return;
  const auto span = fnt_game_text_character_span({font, text, look.modern_text}, static_cast<std::size_t>(letter));
  if (!span) return;
  // The span's second column is already past the letter, while a Rect32 includes its right edge.
  const Rect32 underline{x + span->first, y + line - 1, x + span->second - 1, y + line - 1};
  fill(surface, underline, colours.interface_colour(look.pressed() ? 0 : 2));
  present::tell_underline(present::rgb_canvas(surface.pixels, static_cast<i32>(surface.width),
                                              static_cast<i32>(surface.height), colours.palette),
                          underline, text.substr(0, static_cast<std::size_t>(letter)));
}

void draw_bevelled_box(Surface& surface, const Colours& colours, const Rect32& r, const ButtonLook& look) {
  // Pressing swaps the light and dark edges. When greyed, the dark edge has the colour of the face
  // and so disappears.
  const u8 face = look.greyed() ? 19 : 20, light = look.greyed() || look.pressed() ? 0 : 17,
           dark = look.greyed()    ? 19
                  : look.pressed() ? 17
                                   : 0;
  const auto paint = [&](const Rect32& rect, u8 colour) { fill(surface, rect, colours.interface_colour(colour)); };
  paint(r, face);
  // Edges are two pixels thick. The inner strokes are shorter and the dark ones start a pixel
  // further in, so that light and dark meet on a diagonal at the upper right and lower left
  // corners.
  paint({r.left, r.top, r.right, r.top}, light);
  paint({r.left, r.top + 1, r.right - 1, r.top + 1}, light);
  paint({r.left, r.top, r.left, r.bottom}, light);
  paint({r.left + 1, r.top, r.left + 1, r.bottom - 1}, light);
  paint({r.right, r.top + 1, r.right, r.bottom}, dark);
  paint({r.right - 1, r.top + 2, r.right - 1, r.bottom}, dark);
  paint({r.left + 1, r.bottom, r.right, r.bottom}, dark);
  paint({r.left + 2, r.bottom - 1, r.right, r.bottom - 1}, dark);
}

bool shaded_when_greyed(const Gadget& gadget) {
  const auto* fields = std::get_if<ButtonFields>(&gadget.fields);
  const u32 attribs = gadget.common.attribs;
  // A button that cycles its art is never shaded, nor is a check box unless it has stages or
  // arrows.
  return !(attribs & attrib::art_cycle) &&
         ((fields && fields->stages) || (attribs & attrib::arrows) || !(attribs & attrib::check_box));
}

std::size_t frame_offset(const ButtonPresentation* presentation, const ButtonLook& look) {
  // A frame chosen by the caller wins over the button's condition.
  if (presentation && presentation->frame) return *presentation->frame;
  return look.pressed() ? 1 : look.greyed() ? 2 : 0;
}

void draw_button(Surface& surface, const Colours& colours, const Gadget& gadget,
                 const ButtonPresentation* presentation) {
  ButtonLook look;
  if (presentation) {
    look = {presentation->condition, presentation->stage.value_or(0), presentation->quick_key,
            presentation->modern_text};
  }
  if (look.condition == ButtonCondition::hidden) return;
  const auto& c = gadget.common;
  const auto* fields = std::get_if<ButtonFields>(&gadget.fields);
  // The same bit counts as stretching only where there is no caption.
  const bool stretched = (c.attribs & stretches) && (!fields || fields->text.empty());
  const ButtonSprite sprite = resolve_button_sprite(colours.screen, gadget, presentation);
  if (!sprite.sequence || sprite.sequence->frames.empty()) {
    // A stretched button without art stays invisible; any other gets a plain box with its caption.
    if (stretched) return;
    draw_bevelled_box(surface, colours, area_of(gadget), look);
    return draw_button_text(surface, colours, gadget, c.width, c.height, look);
  }
  const auto& frames = sprite.sequence->frames;
  // A picture may lack the frames for some conditions.
  const std::size_t index = std::min(sprite.frame + frame_offset(presentation, look), frames.size() - 1);
  const auto frame = formats::gaf::render_normal(frames[index]);
  if (!frame) {
    throw std::runtime_error("cannot render MAINMENU.GAF sequence '" + sprite.sequence->name +
                             "': " + frame.error.message);
  }
  const ColourRow remap = colours.light(c.colorf);
  if (stretched) {
    blit_stretched(surface, *frame.value, c.xpos, c.ypos, c.width, c.height, colours.palette, remap);
  } else {
    blit(surface, *frame.value, c.xpos, c.ypos, colours.palette, remap);
  }
  // The caption and the shading follow the size of the picture, which may differ from the gadget's
  // own.
  const i32 width = frame.value->width, height = frame.value->height;
  draw_button_text(surface, colours, gadget, width, height, look);
  // Last, so that the shading covers the caption as well.
  if (look.greyed() && shaded_when_greyed(gadget)) {
    gray_and_shade(surface, {c.xpos, c.ypos, c.xpos + width - 1, c.ypos + height - 1}, colours.screen);
  }
}

void draw_gadget(Surface& surface, const Colours& colours, const Gadget& gadget,
                 std::span<const ButtonPresentation> buttons, std::span<const ListPresentation> lists) {
  // Inactive gadgets and kinds not listed here leave no trace. Hot surfaces and list boxes are
  // drawn only if the caller has a presentation for them.
  if (!gadget.common.active) return;
  const ButtonPresentation* presentation = find(buttons, gadget.common.name);
  if (gadget.common.id == kinds::button) {
    draw_button(surface, colours, gadget, presentation);
  } else if (gadget.common.id == kinds::label) {
    draw_label(surface, colours, gadget);
  } else if (gadget.common.id == kinds::hot_surface && presentation) {
    draw_image(surface, colours, gadget, *presentation);
  } else if (gadget.common.id == kinds::list_box) {
    if (const ListPresentation* list = find(lists, gadget.common.name)) draw_list(surface, colours, gadget, *list);
  }
}

}  // namespace

void render_screen_into(Surface& surface, const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                        std::span<const ListPresentation> lists, PanelPicture picture) {
  const Image& background = screen.background;
  surface.width = static_cast<u32>(background.width);
  surface.height = static_cast<u32>(background.height);
  // The drawing below indexes by width and height, so a background of another size is refused
  // before its pixels are taken over.
  if (background.rgb.size() != std::size_t{surface.width} * surface.height * 3) {
    throw std::runtime_error("GUI background has inconsistent RGB data");
  }
  surface.pixels = background.rgb;
  render_gadgets_onto(surface, screen, buttons, lists, picture);
}

void render_gadgets_onto(Surface& surface, const ScreenResources& screen, std::span<const ButtonPresentation> buttons,
                         std::span<const ListPresentation> lists, PanelPicture picture) {
  const Colours colours{screen};
  // In the order of the layout, so a later gadget covers an earlier one.
  for (const Gadget& gadget : screen.layout) draw_gadget(surface, colours, gadget, buttons, lists);
  // The first gadget is taken for the panel that holds the others, so there has to be one.
  if (screen.layout.empty()) return;
  const auto& root = screen.layout.front().common;
  // If the picture is the panel alone, its corner is the picture's corner; otherwise the panel
  // lies where the layout puts it.
  const Rect32 panel =
      picture == PanelPicture::alone ? Rect32{0, 0, root.width - 1, root.height - 1} : area_of(screen.layout.front());
  // A pass of its own, so that no gadget is painted over the glow of another.
  for (const Gadget& gadget : screen.layout) {
    const ButtonPresentation* presentation = find(buttons, gadget.common.name);
    const bool glows =
        gadget.common.id != kinds::list_box && gadget.common.id != kinds::text_box && gadget.common.id != kinds::label;
    // The glow needs the full table of brighter colours; without it focus isn't shown.
    if (!presentation || !presentation->focused || !glows || screen.light.size() != shade_table_bytes) continue;
    draw_focus_glow(surface, area_of(gadget), panel, colours.palette, screen.light);
  }
}

}  // namespace zq::ui::frontend_renderer
