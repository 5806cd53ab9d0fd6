/*
 * Draws four-cornered polygons filled with a texture, either flat on a surface or on a sprite with
 * depth and shade. The entry functions go through with_texels, which settles the texture points
 * and the way to read texels once for the quad. The drawing function then gets a span for each row
 * from PolygonScan, cuts it to the target and steps through its pixels, with texture place, depth
 * and shade as values of 16 fraction bits. A null texture, a texture without pixels or null
 * corners draw nothing.
 */
#include "present/model/textures/textured-quads.h"

#include <algorithm>

#include "present/display-context.h"
#include "present/polygon-scan.h"

namespace zq::present::model {
namespace {

constexpr i32 corner_count = 4;

using Points = std::array<TexturePoint, corner_count>;

// Without given points the whole texture is laid on the quad, clockwise from its top left pixel.
// The last pixel is included, so a 64 x 32 texture ends at 63, 31 and passes inside().
Points points_on(const Sprite& texture, const TexturePoint* given) {
  if (given) return {given[0], given[1], given[2], given[3]};
  const i32 right = texture.width - 1, bottom = texture.height - 1;
  return {{{0, 0}, {right, 0}, {right, bottom}, {0, bottom}}};
}

// Reads pixels of a texture; `u` and `v` have 16 fraction bits.
struct CheckedTexels {
  const u8* pixels;
  u32 width, size;
  explicit CheckedTexels(const Sprite& texture)
      : pixels(texture.pixels), width(texture.width), size(u32{texture.width} * texture.height) {}
  u8 operator()(i32 u, i32 v) const {
    // With a width of 64, u = 0x28000 and v = 0x30000 give 2 + 3 * 64 = 194. The sum is unsigned,
    // so an index below zero becomes a large number and one comparison covers both ends.
    const u32 index = static_cast<u32>(u >> 16) + static_cast<u32>(v >> 16) * width;
    return index < size ? pixels[index] : u8{0};
  }
};
// Hides the checked operator rather than overriding it, so it must reach the loops as its own
// type; through a reference to CheckedTexels the check would be back.
struct TrustedTexels : CheckedTexels {
  using CheckedTexels::CheckedTexels;
  u8 operator()(i32 u, i32 v) const { return pixels[static_cast<u32>(u >> 16) + static_cast<u32>(v >> 16) * width]; }
};

// Places along a span never leave the range of the corners, so it is enough to look at those.
bool inside(const Points& points, const Sprite& texture) {
  return std::all_of(points.begin(), points.end(), [&](const TexturePoint& point) {
    return point.u >= 0 && point.u < texture.width && point.v >= 0 && point.v < texture.height;
  });
}

// Cuts the span to [first, end) and moves its values to where it now begins. False when nothing is left.
template <std::size_t Values>
bool cut(SpanRow<Values>& span, const std::array<i32, Values>& step, i32 first, i32 end) {
  if (span.left < first) {
    // With u at 10.0, a step of 0.5 and a left edge 3 pixels before `first`, u starts at 11.5. The
    // step has to be that of the uncut span, so callers work it out before cutting.
    for (std::size_t i = 0; i < Values; ++i) span.at_left[i] += step[i] * (first - span.left);
    span.left = first;
  }
  span.right = std::min(span.right, end);
  return span.right > span.left;
}

template <std::size_t Values, class Texels>
void plain_span(u8* __restrict out, const SpanRow<Values>& span, const std::array<i32, Values>& step,
                const Texels& texels) {
  i32 u = span.at_left[0], v = span.at_left[1];
  for (i32 x = span.left; x < span.right; ++x, u += step[0], v += step[1]) *out++ = texels(u, v);
}

template <class Texels>
void draw_flat(const Surface& surface, const Texels& texels, const PolygonVertex* corners, const Points& points) {
  const PolygonExtent extent = polygon_extent(corners, corner_count);
  const Rect32& clip = surface.clip;
  if (!surface.pixels || extent.right < clip.left || extent.left > clip.right) return;
  const auto [band_first, band_end] = surface_band(surface);
  const PolygonScan<2> scan{corners,
                            corner_count,
                            extent,
                            std::max({extent.top, clip.top, band_first}),
                            std::min({extent.bottom, clip.bottom, band_end}),
                            [&](const PolygonVertex& corner, i32 i) {
                              const TexturePoint& point = points[static_cast<std::size_t>(i)];
                              return ScanCorner<2>{corner.x, corner.y, {point.u, point.v}};
                            }};
  for (i32 y = scan.top(); y < scan.end(); ++y) {
    SpanRow<2> span = scan.row(y);
    if (span.right <= span.left) continue;
    const auto step = steps(span);
    if (cut(span, step, clip.left, clip.right))
      plain_span(surface.pixels + std::ptrdiff_t{y} * surface.pitch + span.left, span, step, texels);
  }
}

// `Values` is 3 with depth, 4 with shade, too.
template <std::size_t Values, class Vertex, class Texels>
void draw_deep(const Sprite& target, const Texels& texels, const Vertex* corners, const Points& points) {
  const PolygonExtent extent = polygon_extent(corners, corner_count);
  if (!target.pixels || extent.right < 0 || extent.left >= target.width) return;
  const DisplayContext* context = display_context();
  const u8* shades = Values == 4 && context ? context->shade_table : nullptr;
  const PolygonScan<Values> scan{corners,
                                 corner_count,
                                 extent,
                                 std::max(extent.top, 0),
                                 std::min(extent.bottom, target.height - 1),
                                 [&](const Vertex& corner, i32 i) {
                                   const TexturePoint& point = points[static_cast<std::size_t>(i)];
                                   ScanCorner<Values> result{corner.x, corner.y, {point.u, point.v, corner.depth}};
                                   if constexpr (Values == 4) result.values[3] = corner.shade;
                                   return result;
                                 }};
  for (i32 y = scan.top(); y < scan.end(); ++y) {
    SpanRow<Values> span = scan.row(y);
    if (span.right <= span.left) continue;
    const auto step = steps(span);
    if (!cut(span, step, 0, target.width - 1)) continue;
    // The sprite's rows follow each other without a gap and the plane has the same layout, so one
    // offset serves both.
    const std::ptrdiff_t start = std::ptrdiff_t{y} * target.width + span.left;
    u8* __restrict pixels = target.pixels + start;
    // Without a depth plane all pixels of the span are written, and depth and shade have no
    // effect.
    if (!target.plane) {
      plain_span(pixels, span, step, texels);
      continue;
    }
    u8* __restrict plane = target.plane + start;
    auto at = span.at_left;
    for (i32 x = span.left; x < span.right; ++x, ++pixels, ++plane) {
      const u8 depth = static_cast<u8>(at[2] >> 16);
      // A greater depth covers a smaller one, and on a tie the later quad wins.
      if (depth >= *plane) {
        u8 colour = texels(at[0], at[1]);
        // The table is read as 256 colours for each of 32 shades: shade 5 and colour 40 take entry
        // 5 * 256 + 40 = 1320. The mask keeps the shade within 0 to 31.
        if constexpr (Values == 4)
          if (shades) colour = shades[(at[3] >> 16 & 31) * 256 + colour];
        *pixels = colour;
        *plane = depth;
      }
      // Hidden pixels must advance the values too, or the rest of the span would be shifted.
      for (std::size_t i = 0; i < Values; ++i) at[i] += step[i];
    }
  }
}

// Calls draw(texels, points) with the quicker way to read where it is safe.
template <class Draw>
void with_texels(const Sprite* texture, const void* corners, const TexturePoint* given, Draw&& draw) {
  if (!texture || !texture->pixels || !corners) return;
  const Points points = points_on(*texture, given);
  if (inside(points, *texture))
    draw(TrustedTexels{*texture}, points);
  else
    draw(CheckedTexels{*texture}, points);
}

}  // namespace

void texture_quad(const Surface* surface, const Sprite* texture, const PolygonVertex* corners,
                  const TexturePoint* points) {
  Surface display;
  // A null surface stands for the display, which is locked only for this call. The lock comes
  // before the texture is looked at, so the unlock is due even when nothing was drawn.
  if (!surface && !lock_display_surface(display)) return;
  with_texels(texture, corners, points, [&](const auto& texels, const Points& on_texture) {
    draw_flat(surface ? *surface : display, texels, corners, on_texture);
  });
  if (!surface) unlock_display_surface();
}

void texture_depth_quad(const Sprite& target, const Sprite* texture, const DepthVertex* corners,
                        const TexturePoint* points) {
  with_texels(texture, corners, points,
              [&](const auto& texels, const Points& on_texture) { draw_deep<3>(target, texels, corners, on_texture); });
}

void texture_shaded_depth_quad(const Sprite& target, const Sprite* texture, const ShadedVertex* corners,
                               const TexturePoint* points) {
  with_texels(texture, corners, points,
              [&](const auto& texels, const Points& on_texture) { draw_deep<4>(target, texels, corners, on_texture); });
}

}  // namespace zq::present::model
