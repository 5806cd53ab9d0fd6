/*
 * Draws on RGB surfaces of three bytes per pixel, mostly from sources that hold palette indices.
 * The blits let clip_to work out the visible part of the target, then count source pixels from the
 * unclipped origin, so cut edges shift nothing. Rectangles of type Rect32 include their right and
 * bottom edges; palettes hold four bytes per colour, of which pixels take the first three.
 */
#include "ui/frontend-renderer/picture-drawing.h"

#include <algorithm>
#include <stdexcept>

#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::ui::frontend_renderer {
namespace {

const u8* colour_of(const PaletteBytes& palette, ColourRow remap, u8 index) {
  return &palette[(remap.empty() ? index : remap[index]) * std::size_t{4}];
}

// Throws before a pixel is drawn, since the blits index both buffers by width and height alone.
void check(const formats::gaf::RenderedFrame& frame) {
  const std::size_t size = std::size_t{frame.width} * frame.height;
  if (frame.pixels.size() != size || frame.mask.size() != size) {
    throw std::runtime_error("rendered GAF frame has inconsistent buffers");
  }
}

}  // namespace

u8 exact_index(const PaletteBytes& palette, const u8* colour) {
  for (std::size_t i = 0; i < 256; ++i) {
    if (std::equal(colour, colour + 3, &palette[i * 4])) return static_cast<u8>(i);
  }
  // So 0 means either the first colour or none.
  return 0;
}

// Squares the differences, unlike PaletteIndex, so the two can disagree: between entries that are
// off by 4, 0, 0 and by 2, 2, 1, this one picks the second (16 against 9), that one the first (4
// against 5).
u8 nearest_index(const PaletteBytes& palette, const u8* colour) {
  i32 least = INT32_MAX;
  std::size_t nearest = 0;
  for (std::size_t i = 0; i < 256 && least; ++i) {
    i32 difference = 0;
    for (std::size_t c = 0; c < 3; ++c) {
      const i32 d = palette[i * 4 + c] - colour[c];
      difference += d * d;
    }
    if (difference >= least) continue;
    least = difference;
    nearest = i;
  }
  return static_cast<u8>(nearest);
}

void put_pixel(Surface& surface, i32 x, i32 y, const u8* colour) {
  if (x < 0 || y < 0 || x >= static_cast<i32>(surface.width) || y >= static_cast<i32>(surface.height)) return;
  std::copy_n(colour, 3, &surface.pixels[(static_cast<std::size_t>(y) * surface.width + static_cast<u32>(x)) * 3]);
}

// A rectangle wholly outside comes back inverted, which keeps loops over it from running: 700 to
// 720 on a surface 640 wide becomes 700 to 639.
Rect32 clip_to(const Surface& surface, Rect32 rect) {
  return {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, static_cast<i32>(surface.width) - 1),
          std::min(rect.bottom, static_cast<i32>(surface.height) - 1)};
}

void fill(Surface& surface, const Rect32& rect, const u8* colour) {
  const Rect32 area = clip_to(surface, rect);
  for (i32 y = area.top; y <= area.bottom; ++y) {
    for (i32 x = area.left; x <= area.right; ++x) put_pixel(surface, x, y, colour);
  }
}

void blit(Surface& surface, const formats::gaf::RenderedFrame& frame, i32 x, i32 y, const PaletteBytes& palette,
          ColourRow remap) {
  check(frame);
  const Rect32 area = clip_to(surface, {x, y, x + frame.width - 1, y + frame.height - 1});
  for (i32 row = area.top; row <= area.bottom; ++row) {
    const std::size_t from = static_cast<std::size_t>(row - y) * frame.width;
    u8* to = &surface.pixels[static_cast<std::size_t>(row) * surface.width * 3];
    for (i32 column = area.left; column <= area.right; ++column) {
      const std::size_t pixel = from + static_cast<std::size_t>(column - x);
      if (frame.mask[pixel]) std::copy_n(colour_of(palette, remap, frame.pixels[pixel]), 3, to + column * 3);
    }
  }
}

void blit_stretched(Surface& surface, const formats::gaf::RenderedFrame& frame, i32 x, i32 y, i32 width, i32 height,
                    const PaletteBytes& palette, ColourRow remap) {
  // A size of zero or less means the frame's own size, which also keeps zero out of the divisions
  // below.
  if (width <= 0 || height <= 0) return blit(surface, frame, x, y, palette, remap);
  check(frame);
  // Without this an empty frame would read pixel 0 of an empty mask.
  if (frame.pixels.empty()) return;
  const Rect32 area = clip_to(surface, {x, y, x + width - 1, y + height - 1});
  for (i32 row = area.top; row <= area.bottom; ++row) {
    // Rounds down to a source row: when 10 rows are stretched to 25, row 7 reads 7 * 10 / 25 = 2.
    const i32 from_row = (row - y) * frame.height / height;
    for (i32 column = area.left; column <= area.right; ++column) {
      const auto pixel = static_cast<std::size_t>(from_row * frame.width + (column - x) * frame.width / width);
      if (frame.mask[pixel]) put_pixel(surface, column, row, colour_of(palette, remap, frame.pixels[pixel]));
    }
  }
}

void stretch(Surface& out, const display_layout::Rect& target, const Surface& from,
             const display_layout::Rect& source) {
  // Columns are counted from the target's left edge. A target at x -10, 100 wide, on a surface of
  // 640 starts at column 10 and ends before 100.
  const i32 first = std::max(0, -target.x), end = std::min(target.width, static_cast<i32>(out.width) - target.x);
  const auto copy = [&](u8* to, const u8* from_row, i32 column, i32 from_x, i32 count) {
    if (count > 0) std::copy_n(from_row + from_x * 3, count * 3, to + (target.x + column) * 3);
  };
  for (i32 row = std::max(0, -target.y); row < std::min(target.height, static_cast<i32>(out.height) - target.y);
       ++row) {
    const i32 from_y = source.y + static_cast<i32>(i64{row} * source.height / target.height);
    if (from_y < 0) continue;
    if (from_y >= static_cast<i32>(from.height)) break;
    const u8* from_row = from.pixels.data() + static_cast<std::size_t>(from_y) * from.width * 3;
    u8* to = out.pixels.data() + static_cast<std::size_t>(target.y + row) * out.width * 3;
    if (source.width == target.width) {
      // Equal widths copy the row in one run, cut at both ends to what the source has: with a
      // source x of -5 it begins no earlier than column 5.
      const i32 start = std::max(first, -source.x);
      copy(to, from_row, start, source.x + start, std::min(end, static_cast<i32>(from.width) - source.x) - start);
      continue;
    }
    for (i32 column = first; column < end; ++column) {
      const i32 from_x = source.x + static_cast<i32>(i64{column} * source.width / target.width);
      if (from_x < 0) continue;
      if (from_x >= static_cast<i32>(from.width)) break;
      copy(to, from_row, column, from_x, 1);
    }
  }
}

void draw_clipped_text(Surface& surface, const formats::fnt::Font& font, std::string_view text, i32 x, i32 y,
                       const Rect32& clip, const PaletteBytes& palette, ColourRow remap, bool prefer_modern) {
  // Entry i becomes the colour that remap[i] points to, so the text drawing needs to know nothing
  // of the remapping.
  PaletteBytes colours = palette;
  for (std::size_t i = 0; i < remap.size() && i < 256; ++i)
    std::copy_n(&palette[remap[i] * std::size_t{4}], 4, &colours[i * 4]);
  // The edges of outline letters are blended with what is behind them, for which one colour won't do.
  const auto& settings = present::game_text_settings();
  const bool outlines = settings.modern_interface || (prefer_modern && settings.style.modern);
  draw_fnt_game_text(surface, {font, text, prefer_modern}, x, y, fnt_font_colour(font, colours),
                     outlines ? palette : colours, clip);
}

}  // namespace zq::ui::frontend_renderer
