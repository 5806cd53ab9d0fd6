/*
 * Maps boxes, pictures, marks and texts from source pixels to picture pixels, at an offset and a
 * whole-number scale. Boxes pass the placement's clip and then the picture's edges before
 * blend_rect gets them; bevels, outlines and marks are made of such boxes. Texts are measured
 * first, rasterised at source size, and laid down as one square for each covered pixel. Pictures
 * are copied or averaged straight into the surface's bytes, so the size of that buffer is checked
 * first. text_font works out beforehand the opacities that draw_text looks up for a TextFont.
 */
#include "ui/frontend-renderer/placement-drawing.h"

#include <algorithm>
#include <climits>

#include "ui/frontend-renderer/colours/blended-rectangles.h"

namespace zq::ui::frontend_renderer {
namespace {

using formats::fnt::Font;
using formats::fnt::Glyph;

bool holds_its_pixels(const Surface& surface) {
  return surface.pixels.size() >= std::size_t{surface.width} * surface.height * 3;
}

// An empty clip means no clip at all, so it must not reach intersection, which would leave nothing
// of the rectangle.
SourceRect clipped(const Placement& placement, const SourceRect& rect) {
  return placement.clip.empty() ? rect : intersection(rect, placement.clip);
}

// Pixels of the picture that a source rectangle covers, without its right and lower edges.
struct TargetBox {
  i64 left, top, right, bottom;
};
// Works in 64 bits and cuts to the picture. With x 10 and scale 2, a rectangle at 5 of width 3
// covers columns 20 to 25, so left is 20 and right is 26. Outside the picture, right can be at or
// below left, which callers take as nothing to draw.
TargetBox target_box(const Surface& surface, const Placement& placement, const SourceRect& rect) {
  const i64 scale = placement.scale;
  return {std::max<i64>(0, placement.x + scale * rect.x), std::max<i64>(0, placement.y + scale * rect.y),
          std::min<i64>(surface.width, placement.x + scale * (i64{rect.x} + rect.width)),
          std::min<i64>(surface.height, placement.y + scale * (i64{rect.y} + rect.height))};
}

// The source rectangle that the text's glyphs can touch, and where the pen goes.
struct TextExtent {
  // Starts inside out, so that the first glyph sets all four sides and a text without ink keeps
  // left beyond right.
  i64 left = INT32_MAX, top = INT32_MAX, right = INT32_MIN, bottom = INT32_MIN;
  i32 pen = 0;
};
TextExtent extent_of(const Font& font, std::string_view text, i32 x, i32 y) {
  TextExtent extent;
  i64 pen = x;
  for (const char character : text) {
    const auto byte = static_cast<u8>(character);
    // Control characters and bytes without a glyph take no room: the pen stays where it is.
    if (byte < 32 || !font.glyphs[byte]) continue;
    const Glyph& glyph = *font.glyphs[byte];
    // A space or an empty glyph moves the pen below but doesn't widen the extent.
    if (byte != ' ' && glyph.width && glyph.height) {
      const i64 left = pen - glyph.x_offset, top = i64{y} - formats::fnt::row_lift(font) - glyph.y_offset;
      extent.left = std::min(extent.left, left);
      extent.top = std::min(extent.top, top);
      extent.right = std::max(extent.right, left + glyph.width);
      extent.bottom = std::max(extent.bottom, top + glyph.height);
    }
    pen += glyph.width;
  }
  extent.pen = static_cast<i32>(std::clamp<i64>(pen, INT32_MIN, INT32_MAX));
  return extent;
}

// `alpha_of(colour index)` says how opaque a pixel is.
template <class AlphaOf>
i32 draw_glyphs(Surface& surface, const Placement& placement, const Font& font, std::string_view text, i32 x, i32 y,
                const Colour& colour, AlphaOf&& alpha_of) {
  const TextExtent extent = extent_of(font, text, x, y);
  // The pen's place is returned even when nothing is drawn, so callers can go on from it.
  if (placement.scale <= 0 || !holds_its_pixels(surface) || extent.left >= extent.right) return extent.pen;

  // Only source pixels that begin on the picture.
  const auto source_of = [&](i64 target, i64 offset) {
    // Division rounded up, for both signs: the first source pixel that begins at or after the
    // target. At scale 3, a distance of 7 gives 3, which begins at 9, and a distance of -7 gives
    // -2, which begins at -6.
    const i64 distance = target - offset;
    return distance >= 0 ? (distance + placement.scale - 1) / placement.scale : -(-distance / placement.scale);
  };
  const i64 left = std::max(extent.left, source_of(0, placement.x)),
            top = std::max(extent.top, source_of(0, placement.y));
  const i64 right = std::min(extent.right, source_of(surface.width, placement.x)),
            bottom = std::min(extent.bottom, source_of(surface.height, placement.y));
  if (left >= right || top >= bottom) return extent.pen;
  const SourceRect box = clipped(placement, {static_cast<i32>(left), static_cast<i32>(top),
                                             static_cast<i32>(right - left), static_cast<i32>(bottom - top)});
  if (box.empty()) return extent.pen;

  const auto size = static_cast<std::size_t>(box.width) * static_cast<std::size_t>(box.height);
  // The buffers cover the visible box alone, however long the text is. The pen is moved by the
  // box's corner below, so that the glyphs land in the same source pixels.
  std::vector<u8> indices(size), coverage(size);
  formats::fnt::raster_text({box.width, box.height, box.width, indices, coverage}, font, text, x - box.x, y - box.y);
  for (i32 row = 0; row < box.height; ++row) {
    for (i32 column = 0; column < box.width; ++column) {
      const auto pixel = static_cast<std::size_t>(row * box.width + column);
      if (!coverage[pixel]) continue;
      if (const u32 alpha = alpha_of(indices[pixel])) {
        blend_rect(surface, placement.x + placement.scale * (box.x + column),
                   placement.y + placement.scale * (box.y + row), placement.scale, placement.scale, colour.data(),
                   alpha);
      }
    }
  }
  return extent.pen;
}

// The mean of the source pixels below one target pixel, weighted by how opaque they are.
u32 picture_sample(const RgbaPicture& picture, u32 x, u32 y, u32 width, u32 height) {
  // The half-open range of source pixels below one target pixel. Five columns shrunk to two give 0
  // to 2 and 2 to 5, without gap or overlap. When a picture is enlarged the range would be empty,
  // so it is kept at one pixel or more.
  const auto span = [](u64 at, u64 size, u64 target) {
    const u64 first = at * size / target;
    return std::pair{first, std::max(first + 1, size * (at + 1) / target)};
  };
  const auto [left, right] = span(x, picture.width, width);
  const auto [top, bottom] = span(y, picture.height, height);
  u64 sums[4] = {};
  for (u64 row = top; row < bottom; ++row) {
    const u8* pixel = &picture.pixels[(row * picture.width + left) * 4];
    for (u64 column = left; column < right; ++column, pixel += 4) {
      // Colours count by their opacity, so the hidden colour of a transparent pixel doesn't tint
      // the mean. An opaque red of 255 beside a transparent pixel gives red 255 at opacity 128.
      for (int c = 0; c < 3; ++c) sums[c] += u64{pixel[c]} * pixel[3];
      sums[3] += pixel[3];
    }
  }
  // Wholly transparent: there is no weight to divide the colours by.
  if (!sums[3]) return 0;
  const u64 count = (right - left) * (bottom - top);
  u32 sample = static_cast<u32>((sums[3] + count / 2) / count) << 24;
  for (int c = 0; c < 3; ++c) sample |= static_cast<u32>((sums[c] + sums[3] / 2) / sums[3]) << (8 * c);
  return sample;
}

void lay_pixel(u8* target, const u8* colour, u32 alpha) {
  // Here 255 is opaque, unlike the 256 of blend_rect. Adding 127 rounds to the nearest, and at 0
  // and 255 the old or the new colour comes out exactly.
  for (int c = 0; c < 3; ++c) target[c] = static_cast<u8>((colour[c] * alpha + target[c] * (255 - alpha) + 127) / 255);
}

}  // namespace

SourceRect intersection(const SourceRect& a, const SourceRect& b) {
  // The far edges are added up in 64 bits, since a position plus a size may not fit 32.
  const i64 left = std::max(a.x, b.x), top = std::max(a.y, b.y);
  const i64 right = std::min(i64{a.x} + a.width, i64{b.x} + b.width),
            bottom = std::min(i64{a.y} + a.height, i64{b.y} + b.height);
  return {static_cast<i32>(left), static_cast<i32>(top), static_cast<i32>(std::max<i64>(0, right - left)),
          static_cast<i32>(std::max<i64>(0, bottom - top))};
}

void blend_source_rect(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& colour,
                       u32 alpha) {
  if (placement.scale <= 0 || rect.empty()) return;
  const SourceRect visible = clipped(placement, rect);
  if (visible.empty()) return;
  const TargetBox box = target_box(surface, placement, visible);
  if (box.left >= box.right || box.top >= box.bottom) return;
  blend_rect(surface, static_cast<i32>(box.left), static_cast<i32>(box.top), static_cast<i32>(box.right - box.left),
             static_cast<i32>(box.bottom - box.top), colour.data(), alpha);
}

void fill_source_rect(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& colour) {
  // 256 is full opacity on blend_rect's scale.
  blend_source_rect(surface, placement, rect, colour, 256);
}

void draw_bevel(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& light,
                const Colour& dark) {
  if (rect.empty()) return;
  const auto [x, y, w, h] = rect;
  // The light strokes stop a pixel short, which leaves the upper right and lower left corners to
  // the dark ones. For a box of 4 by 3 the light is 3 wide and 2 high. In a box one pixel wide the
  // top stroke is empty and is skipped.
  fill_source_rect(surface, placement, {x, y, w - 1, 1}, light);
  fill_source_rect(surface, placement, {x, y, 1, h - 1}, light);
  fill_source_rect(surface, placement, {x, y + h - 1, w, 1}, dark);
  fill_source_rect(surface, placement, {x + w - 1, y, 1, h}, dark);
}

void draw_outline(Surface& surface, const Placement& placement, const SourceRect& rect, const Colour& colour) {
  draw_bevel(surface, placement, rect, colour, colour);
}

i32 draw_text(Surface& surface, const Placement& placement, const Font& font, std::string_view text, i32 x, i32 y,
              const Colour& colour) {
  return draw_glyphs(surface, placement, font, text, x, y, colour, [](u8) { return 256u; });
}

i32 draw_text(Surface& surface, const Placement& placement, const TextFont& font, std::string_view text, i32 x, i32 y,
              const Colour& colour) {
  return draw_glyphs(surface, placement, font.font, text, x, y, colour,
                     [&font](u8 index) { return u32{font.coverage[index]}; });
}

TextFont text_font(Font font, std::span<const u8, 1024> palette) {
  // Brightness in thousandths, from 0 to 255000; the palette has four bytes to the colour.
  const auto luma = [&palette](std::size_t index) {
    return 299 * palette[index * 4] + 587 * palette[index * 4 + 1] + 114 * palette[index * 4 + 2];
  };
  std::array<bool, 256> used{};
  std::array<u32, 256> edges{};
  for (const auto& glyph : font.glyphs) {
    if (!glyph) continue;
    const i32 width = glyph->width, height = glyph->height;
    const auto size = static_cast<std::size_t>(width * height);
    // A glyph whose ink or colours don't match its size has no part in the statistics.
    if (glyph->ink.size() != size || glyph->colours.size() != size) continue;
    const auto inked = [&](i32 x, i32 y) {
      return x >= 0 && y >= 0 && x < width && y < height && glyph->ink[static_cast<std::size_t>(y * width + x)];
    };
    for (i32 y = 0; y < height; ++y) {
      for (i32 x = 0; x < width; ++x) {
        if (!inked(x, y)) continue;
        const u8 index = glyph->colours[static_cast<std::size_t>(y * width + x)];
        used[index] = true;
        // Counts a pixel once if one of its four neighbours has no ink. Beyond the glyph's box
        // there is none, so pixels on its border count as well.
        edges[index] += !inked(x - 1, y) || !inked(x + 1, y) || !inked(x, y - 1) || !inked(x, y + 1);
      }
    }
  }

  i32 bright = 0, base = -1;
  u32 most = 0;
  for (std::size_t i = 0; i < 256; ++i) {
    if (!used[i]) continue;
    bright = std::max(bright, luma(i));
    // The edge colour is the one found most often at the rim; of equals, the darkest.
    if (edges[i] > most || (edges[i] && edges[i] == most && luma(i) < base)) {
      most = edges[i];
      base = luma(i);
    }
  }
  // Without a dark edge all of the letter is ink, as much as it is bright.
  if (base * 2 > bright) base = 0;

  TextFont result{std::move(font), {}};
  for (std::size_t i = 0; i < 256; ++i) {
    if (!used[i]) continue;
    const i64 range = bright - base, above = luma(i) - base;
    // Scales from the edge colour, 0, to the brightest, 256. With an edge of 40000 and a brightest
    // of 200000, a colour of 120000 gets 128. Colours darker than the edge get 0. The range is 0
    // only if all the ink is black, which is then drawn opaque.
    result.coverage[i] = range <= 0 ? u16{256} : static_cast<u16>(above > 0 ? (above * 256 + range / 2) / range : 0);
  }
  return result;
}

i32 text_width(const Font& font, std::string_view text) {
  return static_cast<i32>(std::min<u32>(formats::fnt::measure_text(font, text), INT32_MAX));
}
i32 text_width(const TextFont& font, std::string_view text) { return text_width(font.font, text); }

bool picture_drawable(const RgbaPicture& picture) {
  // Divides rather than multiplies, so that huge sides can't overflow. A picture of 10 by 5 needs
  // 200 bytes: 200 / 4 / 10 is 5.
  return picture.width && picture.height && picture.pixels.size() / 4 / picture.width >= picture.height;
}

std::vector<u32> resample_picture(const RgbaPicture& picture, u32 width, u32 height) {
  constexpr u32 longest_side = 4096;
  if (!width || !height || width > longest_side || height > longest_side || !picture_drawable(picture)) return {};
  std::vector<u32> samples;
  samples.reserve(std::size_t{width} * height);
  for (u32 y = 0; y < height; ++y) {
    for (u32 x = 0; x < width; ++x) samples.push_back(picture_sample(picture, x, y, width, height));
  }
  return samples;
}

void draw_picture(Surface& surface, const Placement& placement, const SourceRect& rect, const RgbaPicture& picture) {
  if (placement.scale < 1 || rect.empty() || !picture_drawable(picture) || !holds_its_pixels(surface)) return;
  const TargetBox box = target_box(surface, placement, clipped(placement, rect));
  // The corner and size come from the whole rectangle, not the clipped one: a clip cuts the
  // picture and doesn't squeeze it.
  const i64 left = placement.x + i64{placement.scale} * rect.x, top = placement.y + i64{placement.scale} * rect.y;
  const u32 width = static_cast<u32>(rect.width * placement.scale),
            height = static_cast<u32>(rect.height * placement.scale);
  // At its own size each pixel is taken directly, without averaging.
  const bool as_it_is = picture.width == width && picture.height == height;
  for (i64 y = box.top; y < box.bottom; ++y) {
    for (i64 x = box.left; x < box.right; ++x) {
      const u32 column = static_cast<u32>(x - left), row = static_cast<u32>(y - top);
      u8* target = &surface.pixels[static_cast<std::size_t>((y * surface.width + x) * 3)];
      if (as_it_is) {
        const u8* pixel = &picture.pixels[(std::size_t{row} * width + column) * 4];
        lay_pixel(target, pixel, pixel[3]);
      } else {
        const u32 sample = picture_sample(picture, column, row, width, height);
        const u8 colour[3] = {static_cast<u8>(sample), static_cast<u8>(sample >> 8), static_cast<u8>(sample >> 16)};
        lay_pixel(target, colour, sample >> 24);
      }
    }
  }
}

void draw_mark(Surface& surface, const Placement& placement, const Mark& mark, i32 x, i32 y, const Colour& colour) {
  // The bytes have to match the size exactly, or nothing is drawn, since the loops index by width
  // and height.
  if (mark.width < 1 || mark.height < 1 || mark.pixels.size() != static_cast<std::size_t>(mark.width * mark.height))
    return;
  for (i32 row = 0; row < mark.height; ++row) {
    for (i32 column = 0; column < mark.width; ++column) {
      if (mark.pixels[static_cast<std::size_t>(row * mark.width + column)])
        fill_source_rect(surface, placement, {x + column, y + row, 1, 1}, colour);
    }
  }
}

}  // namespace zq::ui::frontend_renderer
