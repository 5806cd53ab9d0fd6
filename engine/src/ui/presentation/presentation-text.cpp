// Lines of text on screens of high resolution: plain, as a heading, or on the cap of a key.
#include <algorithm>

#include "data/languages.h"
#include "present/text/game-text.h"
#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {
namespace {

namespace style = presentation_style;
using platform::text_font::Coverage;

// Sizes out of range are clamped, not refused, so 0 is drawn as 1. An empty result is handed on,
// and callers have to check for it.
std::optional<Coverage> draw_text(FontStack& fonts, std::string_view text, i32 size, Weight weight) {
  return fonts.draw(text, {.pixel_size = std::clamp(size, 1, platform::text_font::max_pixel_size), .weight = weight});
}

// Calls `blend` with the pixel and the strength for each one that shows.
template <class Strength>
void paint(Surface& surface, i32 left, i32 top, i32 width, i32 height, const SourceRect& clip, const Colour& colour,
           Strength strength) {
  // Limiting the loops to the surface is what keeps the pixel index in range; a clip can only
  // narrow this further. An empty clip stands for the whole surface.
  SourceRect inside{0, 0, static_cast<i32>(surface.width), static_cast<i32>(surface.height)};
  if (!clip.empty()) inside = intersection(inside, clip);
  // The index below relies on exactly three bytes for each pixel, so a surface of another size is
  // left untouched.
  if (surface.pixels.size() != std::size_t{surface.width} * surface.height * 3) return;
  for (i32 y = std::max(top, inside.y); y < std::min(top + height, inside.y + inside.height); ++y) {
    for (i32 x = std::max(left, inside.x); x < std::min(left + width, inside.x + inside.width); ++x) {
      // Counted from the unclipped corner, so that `strength` can index its own bitmap directly.
      // It must answer 0 to 255, or the mix below leaves the range of a byte.
      const i32 alpha = strength(x - left, y - top);
      if (!alpha) continue;
      u8* pixel = &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<u32>(x)) * 3];
      for (std::size_t c = 0; c < 3; ++c) {
        // Adding 127 rounds to the nearest value: 10 over 0 at strength 200 is 2127 / 255 = 8,
        // where plain division would give 7. At 255 the result is exactly the colour.
        pixel[c] = static_cast<u8>((colour[c] * alpha + pixel[c] * (255 - alpha) + 127) / 255);
      }
    }
  }
}

// `x` and `baseline` are where the writing starts, not a corner of the bitmap; origin and ascent
// lead from there to its top left.
void paint_line(Surface& surface, const Coverage& line, i32 x, i32 baseline, const Colour& colour,
                const SourceRect& clip) {
  paint(surface, x - line.origin, baseline - line.ascent, line.width, line.height, clip, colour,
        [&](i32 column, i32 row) { return i32{line.pixels[static_cast<std::size_t>(row * line.width + column)]}; });
}

// Each value becomes the mean of those around it, along rows or columns.
std::vector<i32> blurred(const std::vector<i32>& values, i32 width, i32 height, i32 radius, bool along_rows) {
  // Keeps a running sum, so the work per value doesn't grow with the radius. The divisor stays 2 *
  // radius + 1 at the ends too, which treats values outside as 0 and lets the edges fade. With
  // radius 1, the row 0 90 0 0 becomes 30 30 30 0.
  std::vector<i32> result(values.size());
  const i32 lines = along_rows ? height : width, length = along_rows ? width : height;
  const auto at = [&](i32 line, i32 i) {
    return static_cast<std::size_t>(along_rows ? line * width + i : i * width + line);
  };
  for (i32 line = 0; line < lines; ++line) {
    i32 sum = 0;
    // Only the first `radius` values; the loop below adds the one at i + radius itself before it
    // writes a result.
    for (i32 i = 0; i < std::min(radius, length); ++i) sum += values[at(line, i)];
    for (i32 i = 0; i < length; ++i) {
      if (i + radius < length) sum += values[at(line, i + radius)];
      // The value that has just left the window is at i - radius - 1, which exists only once i is
      // greater than radius.
      if (i - radius > 0) sum -= values[at(line, i - radius - 1)];
      result[at(line, i)] = sum / (2 * radius + 1);
    }
  }
  return result;
}

void paint_shadow(Surface& surface, const Coverage& line, const PresentationText& text) {
  // Both grow with the text: size 36 gives a blur of 3 and a drop of 2. Neither falls below 1.
  const i32 radius = std::max(text.size / 10, 1), drop = std::max(text.size / 18, 1);
  // A margin of one radius on each side gives the blur room to spread beyond the letters.
  const i32 width = line.width + 2 * radius, height = line.height + 2 * radius;
  std::vector<i32> shadow(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
  for (i32 row = 0; row < line.height; ++row) {
    std::copy_n(line.pixels.begin() + std::ptrdiff_t{row} * line.width, line.width,
                shadow.begin() + std::ptrdiff_t{row + radius} * width + radius);
  }
  // A pass along the rows and one along the columns together average over a square.
  shadow = blurred(blurred(shadow, width, height, radius, true), width, height, radius, false);
  // Going back by the radius cancels the margin, so the shadow lies under the letters, lowered
  // only by `drop`. Three quarters of the strength are used: 255 becomes 191.
  paint(surface, text.x - radius - line.origin, text.baseline - radius + drop - line.ascent, width, height, text.clip,
        style::shade, [&](i32 column, i32 row) {
          return std::min(3 * shadow[static_cast<std::size_t>(row * width + column)] / 4, 255);
        });
}

}  // namespace

// For text that has been rasterised already. Only the place, colour and clip of `line` count; its
// text, size and weight are not looked at.
void draw_presentation_coverage(Surface& surface, const Coverage& drawn, const PresentationText& line) {
  paint_line(surface, drawn, line.x, line.baseline, line.colour, line.clip);
}

std::string presentation_words(std::string_view game_text) {
  return present::decode_game_text(game_text, present::game_text_settings().utf8);
}

std::string presentation_translation(std::string_view words) {
  // The lookup needs a terminated string, which a view doesn't promise.
  const std::string english{words};
  const char* known = data::languages::installed_translation(nullptr, english.c_str());
  // A translation comes in the encoding of the game's text and has to be decoded; words without
  // one are returned as they came.
  return known ? presentation_words(known) : english;
}

void draw_presentation_line(Surface& surface, FontStack& fonts, const PresentationText& text) {
  // Names skip the lookup, or a player named like a known word would see it translated.
  const std::string words = text.is_name ? std::string{text.text} : presentation_translation(text.text);
  const auto line = draw_text(fonts, words, text.size, text.weight);
  if (line) paint_line(surface, *line, text.x, text.baseline, text.colour, text.clip);
}

// Always bold and always translated: `weight` and `is_name` have no effect here. The shadow goes
// first so that the letters lie over it.
void draw_presentation_heading(Surface& surface, FontStack& fonts, const PresentationText& text) {
  const auto line = draw_text(fonts, presentation_translation(text.text), text.size, Weight::bold);
  if (!line || line->pixels.empty()) return;
  paint_shadow(surface, *line, text);
  paint_line(surface, *line, text.x, text.baseline, text.colour, text.clip);
}

i32 draw_presentation_keycap(Surface& surface, FontStack& fonts, u8 key, i32 right, i32 centre_y, i32 height,
                             bool disabled, const SourceRect& clip) {
  static constexpr Colour edge{116, 131, 139};
  // Without a cap, `right` comes back unchanged, so a caller that places things leftwards from the
  // result leaves no gap.
  if (height < 6 || key >= 127) return right;
  const char letter = static_cast<char>(key >= 'a' && key <= 'z' ? key - 'a' + 'A' : key);
  const i32 size = std::max(6, 3 * height / 5);
  const auto glyph = draw_text(fonts, {&letter, 1}, size, Weight::bold);
  // If the letter can't be drawn, half its size stands in for the width and the cap appears empty.
  // With height 20 the margin is 5, so an advance of 8 gives max(20, 18) = 20, a square, and one
  // of 14 gives 24.
  const i32 text_width = glyph ? glyph->advance : size / 2, margin = std::max(height / 4, 2);
  const i32 width = std::max(height, text_width + 2 * margin);
  const SourceRect cap{right - width, centre_y - height / 2, width, height};
  const Placement clipped{0, 0, 1, clip};
  const Colour& outline = disabled ? style::edge_quiet : edge;
  blend_source_rect(surface, clipped, cap, style::shade, 150);
  draw_outline(surface, clipped, cap, outline);
  // A second line right above the bottom edge makes it look thicker, like the front of a key.
  fill_source_rect(surface, clipped, {cap.x + 1, cap.y + height - 2, width - 2, 1}, outline);
  if (glyph) {
    // Centres by the advance and, as for other labels, by capitals of 7/10 of the size: height 20
    // and size 12 put the baseline (20 + 8 - 1) / 2 = 13 below the top.
    paint_line(surface, *glyph, cap.x + (width - text_width) / 2, cap.y + (height + 7 * size / 10 - 1) / 2,
               disabled ? style::ink_disabled : style::ink_secondary, clip);
  }
  return cap.x;
}

}  // namespace zq::ui::frontend_renderer
