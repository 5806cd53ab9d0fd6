// Lines of text with words in other colours. The line is set as a whole, so that its letters stand as without colours.
#include <algorithm>

#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace text_font = platform::text_font;
using text_font::Coverage;

// Spans count bytes, but decoded letters don't carry their byte places, so the caller adds up
// these lengths to find where each letter starts: U+00E9 takes 2, U+20AC takes 3.
std::size_t utf8_length(char32_t code_point) {
  return code_point < 0x80 ? 1 : code_point < 0x800 ? 2 : code_point < 0x1'0000 ? 3 : 4;
}

// Where spans overlap, the first one wins; null leaves the letter in the line's own colour.
// Testing the start first keeps the difference from wrapping below zero: start 6 and length 4
// cover bytes 6 to 9.
const PresentationTextSpan* span_at(std::span<const PresentationTextSpan> spans, std::size_t place) {
  const auto span =
      std::ranges::find_if(spans, [&](const auto& s) { return place >= s.start && place - s.start < s.length; });
  return span == spans.end() ? nullptr : &*span;
}

// Needs one colour for each pixel of `line`, to which it only refers. The letters must be coloured
// before `paint` reads the result.
struct LinePainter {
  const Coverage& line;
  std::vector<Colour> colours;  // for each pixel

  // Where the line shows just what the letter would show there, the pixel is the letter's.
  void colour_letter(const Coverage& letter, i32 x, const Colour& colour) {
    // Lines up the pens and the baselines of the two bitmaps. With line origin 2, x 30 and letter
    // origin 1 the letter starts in column 31; with ascents 12 and 9, in row 3.
    const i32 left = line.origin + x - letter.origin, top = line.ascent - letter.ascent;
    for (i32 row = 0; row < letter.height; ++row) {
      for (i32 column = 0; column < letter.width; ++column) {
        const u8 value = letter.pixels[static_cast<std::size_t>(row * letter.width + column)];
        const i32 to_row = top + row, to_column = left + column;
        if (!value || to_row < 0 || to_row >= line.height || to_column < 0 || to_column >= line.width) continue;
        const auto to = static_cast<std::size_t>(to_row * line.width + to_column);
        if (line.pixels[to] == value) colours[to] = colour;
      }
    }
  }

  void paint(Surface& surface, const PresentationText& text) const {
    SourceRect inside{0, 0, static_cast<i32>(surface.width), static_cast<i32>(surface.height)};
    // An empty clip means no limit but the surface itself.
    if (!text.clip.empty()) inside = intersection(inside, text.clip);
    for (i32 row = 0; row < line.height; ++row) {
      for (i32 column = 0; column < line.width; ++column) {
        const i32 x = text.x + column - line.origin, y = text.baseline + row - line.ascent;
        const auto from = static_cast<std::size_t>(row * line.width + column);
        const u32 alpha = line.pixels[from];
        if (!alpha || !inside.contains(x, y)) continue;
        u8* pixel = &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<u32>(x)) * 3];
        for (std::size_t c = 0; c < 3; ++c) {
          // Adding 127 rounds to the nearest value: colour 200 over 100 at alpha 128 gives 38427 /
          // 255 = 150, and alpha 255 gives the colour itself.
          pixel[c] = static_cast<u8>((colours[from][c] * alpha + pixel[c] * (255 - alpha) + 127) / 255);
        }
      }
    }
  }
};

}  // namespace

void draw_presentation_coloured_line(Surface& surface, FontStack& fonts, const PresentationText& text,
                                     std::span<const PresentationTextSpan> spans) {
  if (spans.empty()) return draw_presentation_line(surface, fonts, text);
  const text_font::Style style{.pixel_size = std::clamp(text.size, 1, text_font::max_pixel_size),
                               .weight = text.weight};
  const auto line = fonts.draw(text.text, style);
  const auto letters = text_font::decode_utf8(text.text);
  const auto places = fonts.layout(text.text, style);
  if (!line || !letters || !places) return;

  LinePainter painter{*line, std::vector<Colour>(line->pixels.size(), text.colour)};
  // `next` counts bytes and `glyph` counts visible letters, by which `places` is indexed. An
  // invisible letter moves only the first; otherwise the colours after it would land on the wrong
  // letters.
  std::size_t next = 0, glyph = 0;
  for (const char32_t letter : *letters) {
    const std::size_t length = utf8_length(letter), start = std::exchange(next, next + length);
    if (text_font::is_invisible(letter)) continue;
    const std::size_t place = glyph++;
    const PresentationTextSpan* span = span_at(spans, start);
    if (!span || place >= places->size()) continue;
    const auto alone = fonts.draw(text.text.substr(start, length), style);
    if (alone) painter.colour_letter(*alone, (*places)[place].x, span->colour);
  }
  painter.paint(surface, text);
}

// Measures the translated text, not the one passed in, and gives 0 when the line can't be drawn.
i32 measure_presentation_line(FontStack& fonts, std::string_view text, i32 size, Weight weight) {
  const auto line = fonts.draw(presentation_translation(text),
                               {.pixel_size = std::clamp(size, 1, text_font::max_pixel_size), .weight = weight});
  return line ? line->advance : 0;
}

}  // namespace zq::ui::frontend_renderer
