/*
 * Measures and draws single lines of text for the settings dialog, in bitmap fonts of the game or
 * in outline fonts. A Face is made for each call; it decides which kind writes the text and splits
 * the text into runs where the bitmap font lacks characters. Text passes through the same
 * preparation before it is measured and before it is drawn: translation, substitute characters,
 * then the wording of captions. Positions and widths are in unscaled dialog pixels, and the
 * placement's scale and offset are applied only when drawing.
 */
#include "ui/engine-settings/drawing/dialog-fonts.h"

#include <algorithm>
#include <stdexcept>

#include "assets/store/asset-store.h"
#include "data/languages.h"
#include "formats/decoded.h"
#include "present/text/modern-text.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::ui::engine_settings {
namespace {

using frontend_renderer::Colour;
using frontend_renderer::SourceRect;
using frontend_renderer::TextFont;
using present::TextLayers;
using present::TextRun;

// Both dialog fonts are loaded with the same palette, whose 1024 bytes are part of the type, so
// the caller must have checked the length.
TextFont load_font(const AssetStore& assets, std::string_view path, std::span<const u8, 1024> palette) {
  return frontend_renderer::text_font(decoded::require(formats::fnt::load_gaf(assets, path), path), palette);
}

// One of the two fonts, and whether the outline font writes everything in its place.
struct Face {
  const TextFont& font;
  const present::FontCharacters& characters;
  present::TextFace modern_face;
  bool modern;

  // The outline font takes over when the settings ask for it, or when the bitmap font has no glyph
  // at all and would draw nothing. The initialiser of modern reads font, so font must stay
  // declared before it. The references lead into the given DialogFonts, which must outlive the
  // Face.
  Face(const DialogFonts& fonts, DialogFont which)
      : font(which == DialogFont::regular ? fonts.regular : fonts.small),
        characters(which == DialogFont::regular ? fonts.regular_characters : fonts.small_characters),
        modern_face(which == DialogFont::regular ? present::TextFace::large_bold : present::TextFace::small_bold),
        modern(present::game_text_settings().modern_interface ||
               std::none_of(font.font.glyphs.begin(), font.font.glyphs.end(),
                            [](const auto& glyph) { return glyph.has_value(); })) {}

  std::string shown(std::string_view text) const;
  std::vector<TextRun> runs(std::string_view text) const;
  std::optional<TextLayers> layers(const TextRun& run, i32 scale) const;
  i32 width(std::string_view text) const;
  i32 capital_height() const;
  i32 draw(const TextBrush& brush, std::string_view text, i32 x, i32 y, const Colour& colour) const;
};

bool ascii(std::string_view text) {
  return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<u8>(c) < 0x80; });
}

// The search goes on behind the inserted text, so a replacement that contains the searched text is
// not replaced again. The searched text must not be empty, since that is found at every position.
void replace_all(std::string& text, std::string_view from, std::string_view to) {
  for (std::size_t at = text.find(from); at != text.npos; at = text.find(from, at + to.size()))
    text.replace(at, from.size(), to);
}

// Gives the text as this face can write it. An ellipsis or arrow missing from the bitmap font
// becomes "..." or ">", which keeps it in the bitmap font instead of one outline character among
// bitmap letters.
std::string Face::shown(std::string_view text) const {
  constexpr struct {
    char32_t character;
    std::string_view text, plain;
  } stand_ins[] = {{U'…', "…", "..."}, {U'›', "›", ">"}};
  std::string result{text};
  for (const auto& stand_in : stand_ins)
    if (!modern && !characters.byte_for(stand_in.character)) replace_all(result, stand_in.text, stand_in.plain);
  return result;
}

// Splits text by the font that writes it. With outline fonts, or with plain ASCII, one run takes
// the whole text; otherwise the split follows the characters that the bitmap font has.
std::vector<TextRun> Face::runs(std::string_view text) const {
  if (modern) return {{true, std::string{text}, 100}};
  if (ascii(text)) return {{false, std::string{text}, 100}};
  return present::split_text(text, characters);
}

// The dialog's own boxes stand behind its letters.
std::optional<TextLayers> Face::layers(const TextRun& run, i32 scale) const {
  // A copy, so switching the effects off here leaves the settings for text in the game as they
  // are.
  present::TextStyle style = present::game_text_settings().style;
  style.outline = style.shadow = style.background = false;
  return present::modern_text_styled(run.text, modern_face, scale, run.size_percent, style);
}

// Measured at scale 1. A run that the outline font cannot lay out adds nothing, just as draw skips
// it without moving on.
i32 Face::width(std::string_view text) const {
  i32 width = 0;
  for (const TextRun& run : runs(shown(text))) {
    if (!run.modern) {
      width += frontend_renderer::text_width(font, run.text);
    } else if (const auto drawn = layers(run, 1)) {
      width += drawn->advance;
    }
  }
  return width;
}

// The height that centres a line in its box. Bitmap fonts give their full height; for outline
// fonts it is measured on a capital H, so that letters reaching below the line do not push the
// text up.
i32 Face::capital_height() const {
  if (!modern) return font.font.height;
  const auto drawn = layers({true, "H", 100}, 1);
  if (!drawn || drawn->width <= 0) return 0;
  const auto inked = std::find_if(drawn->glyph.begin(), drawn->glyph.end(), [](u8 ink) { return ink != 0; });
  // The first inked pixel tells the top row of the letter: at index 26 in a glyph 8 wide it is row
  // 3, and with an ascent of 12 the capital is 9 high.
  const i32 row = static_cast<i32>((inked - drawn->glyph.begin()) / drawn->width);
  return std::max(drawn->ascent - row, 0);
}

// Returns the x behind the text, in unscaled pixels, where a next piece can follow. The text is
// drawn as given, so substitutes must already be in it; written sees to that.
i32 Face::draw(const TextBrush& brush, std::string_view text, i32 x, i32 y, const Colour& colour) const {
  const frontend_renderer::Placement& placement = brush.placement;
  const SourceRect& clip = placement.clip;
  const i32 scale = placement.scale;
  for (const TextRun& run : runs(text)) {
    if (!run.modern) {
      x = frontend_renderer::draw_text(brush.surface, placement, font, run.text, x, y, colour);
      continue;
    }
    const auto drawn = scale < 1 ? std::nullopt : layers(run, scale);
    if (!drawn) continue;
    auto& surface = brush.surface;
    present::TextCanvas canvas =
        present::rgb_canvas(surface.pixels, static_cast<i32>(surface.width), static_cast<i32>(surface.height), {});
    // The clip is in unscaled pixels and the canvas needs real ones, with right and bottom as the
    // last pixel inside. With placement.x 10, scale 2, clip.x 5 and width 20, left is 20 and right
    // is 10 + 50 - 1 = 59. The canvas's own limits stay in force, so drawing cannot leave the
    // surface.
    if (!clip.empty()) {
      canvas.clip.left = std::max(canvas.clip.left, placement.x + clip.x * scale);
      canvas.clip.top = std::max(canvas.clip.top, placement.y + clip.y * scale);
      canvas.clip.right = std::min(canvas.clip.right, placement.x + (clip.x + clip.width) * scale - 1);
      canvas.clip.bottom = std::min(canvas.clip.bottom, placement.y + (clip.y + clip.height) * scale - 1);
    }
    // The 1 makes up for the pixel that draw_boxed_text takes off y, so the capitals end up in the
    // middle of the box.
    const i32 baseline = y + capital_height() + 1;
    present::lay_text(canvas, *drawn, placement.x + x * scale, placement.y + baseline * scale,
                      {colour[0], colour[1], colour[2]});
    // Rounded up to whole unscaled pixels so that the next run does not overlap this one: an
    // advance of 23 at scale 2 moves x by 12.
    x += (drawn->advance + scale - 1) / scale;
  }
  return x;
}

// Length in bytes of the first character. Malformed UTF-8 counts as one byte, so loops over
// characters move on.
std::size_t character_length(std::string_view text) {
  const auto sequence = present::utf8_sequence(text);
  return sequence ? sequence->length : 1;
}

// "RESTORE DEFAULTS" becomes "Restore defaults"; what has small letters already stays.
std::string modern_caption(std::string_view text) {
  i32 capitals = 0;
  for (const char c : text) {
    if (c >= 'a' && c <= 'z') return std::string{text};
    if (c >= 'A' && c <= 'Z') ++capitals;
  }
  // A single capital may be a key or a name and stays, as does "OK". Only A to Z count, so a
  // caption in Cyrillic capitals is left alone.
  return capitals < 2 || text == "OK" ? std::string{text} : present::sentence_case_caption(text);
}

struct Written {
  std::string text;
  i32 letter_spacing;
};
// Translation comes first, because substitutes and capitals must be judged on the text that is
// shown. A caption turned into small letters also loses its letter spacing.
Written written(const Face& face, std::string_view text, const BoxedText& how) {
  if (how.wording == Wording::interface) text = data::languages::interface_text(text);
  Written result{face.shown(text), how.letter_spacing};
  if (how.wording != Wording::as_it_is && present::game_text_settings().modern_interface)
    result = {modern_caption(result.text), 0};
  return result;
}

// Spacing lies between characters, not behind the last: "OPTIONS" with a spacing of 1 is 6 pixels
// wider. Empty text returns early, as it would otherwise get a negative width from the -1.
i32 spaced_width(const Face& face, const Written& line) {
  if (line.text.empty()) return 0;
  i32 characters = 0;
  for (std::string_view rest = line.text; !rest.empty(); rest.remove_prefix(character_length(rest))) ++characters;
  return face.width(line.text) + (characters - 1) * line.letter_spacing;
}

}  // namespace

DialogFonts load_dialog_fonts(const AssetStore& assets) {
  const std::string path{frontend_renderer::game_palette_file};
  const std::vector<u8> file = assets.read(path).bytes;
  constexpr std::size_t palette_bytes = 1024;
  // The span below has a fixed length and does not check it, so a short file must stop here. Bytes
  // beyond 1024 are ignored.
  if (file.size() < palette_bytes) throw std::runtime_error("the game's palette is short: " + path);
  const std::span<const u8, palette_bytes> palette{file.data(), palette_bytes};
  DialogFonts fonts{load_font(assets, frontend_renderer::default_gui_font, palette),
                    load_font(assets, frontend_renderer::label_gui_font, palette),
                    {},
                    {}};
  fonts.regular_characters = frontend_renderer::fnt_font_characters(fonts.regular.font);
  fonts.small_characters = frontend_renderer::fnt_font_characters(fonts.small.font);
  return fonts;
}

i32 dialog_text_width(const DialogFonts& fonts, DialogFont font, std::string_view text) {
  return Face{fonts, font}.width(text);
}

// The returned function keeps the pointer, not a copy, so the fonts must outlive it.
TextWidth width_in(const DialogFonts* fonts, DialogFont font) {
  if (fonts) return [fonts, font](std::string_view text) { return dialog_text_width(*fonts, font, text); };
  constexpr i32 usual_width = 7;
  return [](std::string_view text) {
    // Bytes of the form 10xxxxxx continue a UTF-8 character and are not counted: "Où" has three
    // bytes but two characters, so 14 pixels.
    const auto starts_character = [](char c) { return (static_cast<u8>(c) & 0xC0) != 0x80; };
    return usual_width * static_cast<i32>(std::count_if(text.begin(), text.end(), starts_character));
  };
}

void draw_boxed_text(const TextBrush& brush, std::string_view text, const SourceRect& box, const Colour& colour,
                     const BoxedText& how) {
  const Face face{brush.fonts, how.font};
  const Written line = written(face, text, how);
  const i32 room = box.width - spaced_width(face, line);
  const i32 part = how.align == Align::left ? 0 : how.align == Align::centre ? 1 : 2;  // halves of the room
  // With box.x 10, width 100 and text 40 wide, the room is 60 and x becomes 10, 40 or 70 for left,
  // centre or right. Text wider than the box gives negative room, so centred text sticks out on
  // both sides and right-aligned text on the left.
  i32 x = box.x + room * part / 2;
  const i32 y = box.y + (box.height - face.capital_height()) / 2 - 1;

  const frontend_renderer::Placement& placement = brush.placement;
  const i32 anchor = box.x + box.width * part / 2;
  // The alignment is converted by its number, so Align and present::TextAlignment must keep the
  // same order. The scope lasts until the function returns and so spans both ways of drawing
  // below.
  const present::TextAnchorScope scope{static_cast<present::TextAlignment>(how.align),
                                       placement.x + placement.scale * anchor, placement.x + placement.scale * x,
                                       line.text};
  if (!line.letter_spacing) {
    face.draw(brush, line.text, x, y, colour);
    return;
  }
  // With letter spacing, each character is drawn by itself, and the x that draw returns plus the
  // spacing is where the next one starts.
  for (std::string_view rest = line.text; !rest.empty();) {
    const std::size_t length = std::min(character_length(rest), rest.size());
    x = face.draw(brush, rest.substr(0, length), x, y, colour) + line.letter_spacing;
    rest.remove_prefix(length);
  }
}

// Prepares the text exactly as drawing does, so the width includes translation, changed captions
// and dropped letter spacing.
i32 boxed_text_width(const TextBrush& brush, std::string_view text, const BoxedText& how) {
  const Face face{brush.fonts, how.font};
  return spaced_width(face, written(face, text, how));
}

}  // namespace zq::ui::engine_settings
