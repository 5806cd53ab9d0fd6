#include "ui/frontend-renderer/picture-drawing.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace zq::ui::frontend_renderer {
namespace {

const u8* colour_of(const PaletteBytes& palette, ColourRow remap, u8 index) {
  return &palette[(remap.empty() ? index : remap[index]) * std::size_t{4}];
}

void check(const formats::gaf::RenderedFrame& frame) {
  const std::size_t size = std::size_t{frame.width} * frame.height;
  if (frame.pixels.size() != size || frame.mask.size() != size) {
    throw std::runtime_error("rendered GAF frame has inconsistent buffers");
  }
}

std::string_view fitting_text(const formats::fnt::Font& font, std::string_view text, i32 room) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto& glyph = font.glyphs[static_cast<u8>(text[i])];
    if (!glyph) continue;
    if (room < glyph->width) return text.substr(0, i);
    room -= glyph->width;
  }
  return text;
}

}  // namespace

u8 exact_index(const PaletteBytes& palette, const u8* colour) {
  for (std::size_t i = 0; i < 256; ++i) {
    if (std::equal(colour, colour + 3, &palette[i * 4])) return static_cast<u8>(i);
  }
  return 0;
}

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
  if (width <= 0 || height <= 0) return blit(surface, frame, x, y, palette, remap);
  check(frame);
  if (frame.pixels.empty()) return;
  const Rect32 area = clip_to(surface, {x, y, x + width - 1, y + height - 1});
  for (i32 row = area.top; row <= area.bottom; ++row) {
    const i32 from_row = (row - y) * frame.height / height;
    for (i32 column = area.left; column <= area.right; ++column) {
      const auto pixel = static_cast<std::size_t>(from_row * frame.width + (column - x) * frame.width / width);
      if (frame.mask[pixel]) put_pixel(surface, column, row, colour_of(palette, remap, frame.pixels[pixel]));
    }
  }
}

void draw_clipped_text(Surface& surface, const formats::fnt::Font& font, std::string_view text, i32 x, i32 y,
                       const Rect32& clip, const PaletteBytes& palette, ColourRow remap) {
  text = fitting_text(font, text, clip.right - x + 1);
  const Rect32 area = clip_to(surface, clip);
  if (text.empty() || area.right < area.left || area.bottom < area.top) return;

  // Room for accents above the line and for tails below it.
  const i32 lift = 8, width = static_cast<i32>(formats::fnt::measure_text(font, text)) + 2 * lift,
            height = formats::fnt::line_height(font) + 4 * lift;
  thread_local std::vector<u8> indices, coverage;
  const auto size = static_cast<std::size_t>(width * height);
  indices.assign(size, 0);
  coverage.assign(size, 0);
  formats::fnt::raster_text({width, height, width, indices, coverage}, font, text, lift, lift);
  for (i32 row = 0; row < height; ++row) {
    const i32 to_y = y + row - lift;
    if (to_y < area.top || to_y > area.bottom) continue;
    for (i32 column = 0; column < width; ++column) {
      const i32 to_x = x + column - lift;
      const auto pixel = static_cast<std::size_t>(row * width + column);
      if (coverage[pixel] && to_x >= area.left && to_x <= area.right) {
        put_pixel(surface, to_x, to_y, colour_of(palette, remap, indices[pixel]));
      }
    }
  }
}

}  // namespace zq::ui::frontend_renderer
