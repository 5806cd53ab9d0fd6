/*
 * Draws single lines of text with the font and colours kept in the calling thread's display
 * context, which stay set until changed. A text is first offered to the outline fonts; if those
 * are off or fail, it is measured, cut to the wanted width, checked against the clip and the
 * surface, and only then handed to the glyph writer, which does no checks.
 */
#include "present/text/bitmap-text.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "base/little-endian.h"
#include "present/band-refusal.h"
#include "present/display-context.h"
#include "present/text/game-text.h"
#include "present/text/modern-text.h"

namespace zq::present {
namespace {

// Limits only texts that are too wide and so get copied; one that fits is drawn at its full
// length.
constexpr std::size_t longest_cut_text = 299;

// Its width, then its bits.
const u8* glyph(const u8* font, u8 character) {
  // Byte 3 is the first character the font has, and 16-bit offsets from the font's start follow
  // from byte 4. With a first character of 32, 'A' (65) finds its offset at byte 4 + 2 * 33 = 70.
  // An offset of 0 means no glyph.
  if (character < font[3]) return nullptr;
  const u16 offset = base::load<u16>(font + 4 + 2 * (character - font[3]));
  return offset ? font + offset : nullptr;
}

bool ends(char character) { return character == 0 || character == '\n'; }

// True when the text is dealt with, even if nothing of it shows.
bool draw_modern(const DisplayContext& context, const Surface* surface, const char* text, i32 x, i32 y, i32 max_width) {
  const GameTextSettings settings = game_text_settings();
  const GameTextHooks& hooks = game_text_hooks();
  // False sends draw_text on to the bitmap font.
  if (!settings.modern_interface || !hooks.palette) return false;
  std::string words = decode_game_text(text, settings.utf8);
  const i32 percent = std::min(settings.style.size_percent, 100);
  if (max_width != -1) {
    // Cut after decoding, so the limit is measured on the words as the outline font shows them. If
    // nothing fits, the answer is still true, or the bitmap font would draw the text instead.
    words.resize(modern_text_fit(words, TextFace::small_regular, 1, percent, max_width));
    if (words.empty()) return true;
  }
  const std::optional<TextLayers> layers = modern_text(words, TextFace::small_regular, 1, percent, true);
  if (!layers) return false;
  Surface display;
  if (!surface && !lock_display_surface(display)) return true;
  const std::span<const u8> palette = hooks.palette(hooks.context);
  const i32 height = active_font_height();
  // Two rows above the bottom of the bitmap font: a height of 12 gives y + 10. Without a font it
  // is y + 9.
  const i32 baseline = y + (!context.font ? 9 : height >= 3 ? height - 2 : 0);
  const std::size_t colour = 4 * static_cast<std::size_t>(static_cast<u8>(context.text_fg));
  // Each colour takes four bytes, so colour 200 needs bytes 800 to 802. If the palette is too
  // short the text is left out, yet counts as dealt with.
  if (colour + 2 < palette.size())
    lay_text(indexed_canvas(surface ? *surface : display, palette), *layers, x, baseline,
             {palette[colour], palette[colour + 1], palette[colour + 2]});
  return true;
}

}  // namespace

// On a thread without a display context, the setters here do nothing and the getters give 0 or
// null.
void set_text_colors(i32 foreground, i32 background) {
  DisplayContext* context = display_context();
  if (!context) return;
  if (foreground != -1) context->text_fg = foreground;
  if (background != -1) context->text_bg = background;
}

void set_text_transparent(i32 colour) {
  if (DisplayContext* context = display_context()) context->text_transparent = colour;
}

i32 text_transparent() {
  const DisplayContext* context = display_context();
  return context ? context->text_transparent : 0;
}

void set_active_font(const u8* font) {
  DisplayContext* context = display_context();
  if (context && font) context->font = font;
}

const u8* active_font() {
  const DisplayContext* context = display_context();
  return context ? context->font : nullptr;
}

i32 active_font_height() {
  const u8* font = active_font();
  return font ? font_height(font) : 0;
}

// Characters without a glyph add no width, just as draw_font_text skips them. The two must agree,
// or the cut and the clip test would use a wrong width.
i32 measure_text_width(const u8* font, const char* text) {
  i32 width = 0;
  if (font && text)
    for (; !ends(*text); ++text)
      if (const u8* found = glyph(font, static_cast<u8>(*text))) width += *found;
  return width;
}

void draw_font_text(u8* pixels, i32 pitch, const u8* font, const char* text, i32 x, i32 y, u8 foreground, u8 background,
                    u8 transparent) {
  // Byte 2 is signed: 2 lifts the text two rows above y, -1 lowers it by one.
  u8* pen = pixels + static_cast<std::ptrdiff_t>(y - static_cast<i8>(font[2])) * pitch + x;
  for (; !ends(*text); ++text) {
    const u8* found = glyph(font, static_cast<u8>(*text));
    if (!found) continue;
    const i32 width = *found++;
    // Rows are not padded to whole bytes: in a glyph 5 wide, the second row starts at bit 5 of the
    // first byte, under the mask 0x04.
    u32 bit = 0;  // runs on from row to row
    for (i32 row = 0; row < font[0]; ++row) {
      u8* t = pen + static_cast<std::ptrdiff_t>(row) * pitch;
      for (i32 column = 0; column < width; ++column, ++bit) {
        const u8 colour = found[bit / 8] & (0x80 >> bit % 8) ? foreground : background;
        // With the background equal to the transparent colour, only the letters' own pixels are
        // written.
        if (colour != transparent) t[column] = colour;
      }
    }
    pen += width;
  }
}

void draw_text(const Surface* surface, const char* text, i32 x, i32 y, i32 max_width) {
  const DisplayContext* context = display_context();
  if (!context || !text) return;
  if (draw_modern(*context, surface, text, x, y, max_width)) return;
  const u8* font = context->font;
  if (!font) return;
  i32 width = measure_text_width(font, text);
  // Declared out here because `text` may point into it until the end of the function.
  std::string cut;
  if (max_width != -1 && width > max_width) {
    // The loop below drops one byte at a time and measures again, so `width` ends up as that of
    // the shortened text.
    cut.assign(text, strnlen(text, longest_cut_text));
    while (!cut.empty() && (width = measure_text_width(font, cut.c_str())) > max_width) cut.pop_back();
    if (cut.empty()) return;
    text = cut.c_str();
  }
  Surface display;
  if (!surface) {
    if (!lock_display_surface(display)) return;
    surface = &display;
  }
  require_no_band(*surface, "draw_text does");
  const Rect32 box{x, y, x + width, y + font_height(font)};
  if (!surface->pixels || !base::geometry::rect_contains_rect(&box, &surface->clip)) return;
  // The font says how far above its box it stands, and mods bring fonts.
  const i32 top = y - static_cast<i8>(font[2]);
  // The box was tested from y, but the pixels start at `top`: with y = 0 and a lift of 2, the
  // first row would lie before the picture.
  if (top < 0 || top + font_height(font) > surface->height) return;
  draw_font_text(surface->pixels, surface->pitch, font, text, x, y, static_cast<u8>(context->text_fg),
                 static_cast<u8>(context->text_bg), static_cast<u8>(context->text_transparent));
}

}  // namespace zq::present
