// Modern text: lines drawn with outline fonts, with their edge and shadow, laid onto any picture.
#pragma once

#include "present/text/game-text.h"

namespace zq::present {

enum class TextFace : u8 { large_bold, small_bold, small_regular };

// What the `text_mask` hook draws.
struct TextMask {
  i32 width = 0, height = 0;
  i32 ascent = 0;                   // rows down to the baseline
  i32 origin_x = 0;                 // column at which the pen starts
  i32 advance = 0;                  // of the whole text
  std::vector<u8> coverage;         // width x height
  std::vector<i32> character_ends;  // where the pen stands after each character
};

enum class TextAlignment : u8 { left, centre, right, behind };  // behind: it begins where the anchor's text ends

// How a text was placed, so that it can be placed again at another size.
struct TextAnchor {
  TextAlignment alignment = TextAlignment::left;
  i32 anchor_x = 0;  // the edge or the middle that it was aligned to
  i32 pen_x = 0;
  std::string text;
};

// A text that is ready to be laid.
struct TextLayers {
  i32 width = 0, height = 0;
  i32 ascent = 0, origin_x = 0, advance = 0;
  std::vector<u8> glyph, outline, shadow;  // width x height each: coverage, and twice 0 or 1
  bool background = false;
  i32 first_row = 0, last_row = 0;  // of the background

  std::string text;  // what it was made from
  TextFace face = TextFace::small_regular;
  i32 scale = 1, size_percent = 100;
  bool allow_background = true;
  std::optional<TextAnchor> anchor;
  std::optional<TextStyle> style;  // when it isn't that of the settings
};

// Text pixels over the key colour, which are left to whoever draws what lies behind it.
struct TextWorldRun {
  enum Kind : u8 { shadow, outline, glyph };
  Kind kind = shadow;
  i32 x = 0, y = 0, length = 0;
  Rgb colour;       // of glyphs
  u8 coverage = 0;  // of glyphs
};

struct TextCanvas {
  u8* pixels = nullptr;
  i32 width = 0, height = 0;
  std::ptrdiff_t pitch = 0;
  bool indexed = false;  // else red, green, blue
  Rect32 clip;
  std::span<const u8> palette;  // 4 bytes a colour; a picture of red, green and blue keeps to it when it has one
  Rgb key;
  bool keyed = false;
  void (*run_sink)(void* user_data, const TextWorldRun& run) = nullptr;
  void* user_data = nullptr;
};
TextCanvas indexed_canvas(const Surface& surface, std::span<const u8> palette);
TextCanvas rgb_canvas(std::span<u8> pixels, i32 width, i32 height, std::span<const u8> palette);

TextLayers build_text_layers(const TextMask& mask, const TextStyle& style, i32 border);
// In the style of the settings, or in a given one. None for an empty text or without outline fonts.
std::optional<TextLayers> modern_text(std::string_view text, TextFace face, i32 scale, i32 percent,
                                      bool allow_background);
std::optional<TextLayers> modern_text_styled(std::string_view text, TextFace face, i32 scale, i32 percent,
                                             const TextStyle& style);
// (x, y): where the pen starts on the baseline.
void lay_text(const TextCanvas& canvas, const TextLayers& layers, i32 x, i32 y, Rgb colour);

// How many bytes from the front fit into a width, and where the end begins that does.
std::size_t modern_text_fit(std::string_view text, TextFace face, i32 scale, i32 percent, i32 width);
std::size_t modern_text_tail(std::string_view text, TextFace face, i32 scale, i32 percent, i32 width);
struct TextRowSpan {
  std::size_t offset = 0, length = 0;
};
std::vector<TextRowSpan> modern_text_rows(std::string_view text, TextFace face, i32 scale, i32 percent, i32 width);

// Text that the thread makes while this lives remembers how it was aligned.
class TextAnchorScope {
 public:
  TextAnchorScope(TextAlignment alignment, i32 anchor_x, i32 pen_x, std::string_view text);
  ~TextAnchorScope();
  TextAnchorScope(const TextAnchorScope&) = delete;
  TextAnchorScope& operator=(const TextAnchorScope&) = delete;

 private:
  std::optional<TextAnchor> outer_;
};
// Where the pen starts when such a text is laid again, `width` wide.
i32 anchored_text_pen(const TextAnchor& anchor, i32 width, i32 pen_x, f64 region_scale, f64 text_scale, i32 source_left,
                      i32 target_left);

Rgb blend_color(Rgb a, Rgb b, u8 amount);
// `stride` bytes a colour, of which the first three count. The first of equals.
u8 nearest_palette_index(std::span<const u8> palette, std::size_t stride, Rgb colour);

}  // namespace zq::present
