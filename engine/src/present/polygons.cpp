/*
 * Turns lists of corners into rows of pixels. Each fill measures the polygon, drops it when it
 * misses the target, cuts its rows to the target and lets a PolygonScan find their left and right
 * ends; each row is then painted from left to before right. Depth and shade run along the edges
 * and then across the row in 16.16 steps. The scan's rows lie in a buffer that belongs to the
 * thread, so a scan must be used up before another with as many values begins.
 */
#include "present/polygons.h"

#include <algorithm>
#include <cstring>

#include "present/display-context.h"
#include "present/polygon-scan.h"

namespace zq::present {
namespace {

constexpr auto flat_corner = [](const PolygonVertex& v, i32) { return ScanCorner<0>{v.x, v.y}; };
constexpr auto depth_corner = [](const DepthVertex& v, i32) { return ScanCorner<1>{v.x, v.y, {v.depth}}; };
constexpr auto shaded_corner = [](const ShadedVertex& v, i32) { return ScanCorner<2>{v.x, v.y, {v.depth, v.shade}}; };

// The left side isn't tested: a polygon beyond it passes, and cut_span leaves its rows empty.
// Without corners, bottom is still -999999, which counts as a miss.
bool misses(const PolygonExtent& extent, const Sprite& sprite) {
  return extent.left >= sprite.width || extent.bottom < 0 || extent.top >= sprite.height;
}

// Begins a row at the sprite's edge when it reaches out of it, and ends it before the last column.
template <std::size_t Values>
void cut_span(SpanRow<Values>& span, const std::array<i32, Values>& step, i32 width) {
  if (span.left < 0) {
    // Moves the values on by the hidden columns: from left -3 with a step of 32768, which is one
    // half, they gain 98304, or 1.5.
    for (std::size_t i = 0; i < Values; ++i) span.at_left[i] += step[i] * -span.left;
    span.left = 0;
  }
  span.right = std::min(span.right, width - 1);
}

void fill_depth_span(const Sprite& sprite, i32 y, SpanRow<1> span, u8 colour) {
  // steps divides by right - left, so empty rows must leave first. It also needs the uncut width,
  // hence its place before cut_span, which may empty the row in turn.
  if (span.right <= span.left) return;
  const auto step = steps(span);
  cut_span(span, step, sprite.width);
  if (span.right <= span.left) return;
  const std::ptrdiff_t start = static_cast<std::ptrdiff_t>(y) * sprite.width + span.left;
  const i32 length = span.right - span.left;
  u8* __restrict pixels = sprite.pixels + start;
  if (!sprite.plane) {
    std::memset(pixels, colour, static_cast<std::size_t>(length));
    return;
  }
  u8* __restrict plane = sprite.plane + start;
  const i32 first = span.at_left[0], by = step[0];
  for (i32 x = 0; x < length; ++x) {
    // Worked out from x rather than added up, so that no pixel depends on the one before. Both
    // layers are then written whether they change or not, which keeps branches out of the loop.
    const u8 depth = static_cast<u8>((first + x * by) >> 16);
    const bool nearer = depth >= plane[x];
    pixels[x] = nearer ? colour : pixels[x];
    plane[x] = nearer ? depth : plane[x];
  }
}

void fill_shaded_span(const Sprite& sprite, i32 y, SpanRow<2> span, const u8* shades, u8 colour) {
  if (span.right <= span.left) return;
  const auto step = steps(span);
  cut_span(span, step, sprite.width);
  const std::ptrdiff_t row = static_cast<std::ptrdiff_t>(y) * sprite.width;
  auto [depth, shade] = span.at_left;
  for (i32 x = span.left; x < span.right; ++x, depth += step[0], shade += step[1]) {
    const u8 z = static_cast<u8>(depth >> 16);
    if (sprite.plane) {
      if (z < sprite.plane[row + x]) continue;
      sprite.plane[row + x] = z;
    }
    // Each shade has 256 entries: a shade of 5.5 takes row 5, so colour 10 is found at 1290. The
    // clamp keeps the index inside the 32 rows.
    sprite.pixels[row + x] = shades[std::clamp(shade >> 16, 0, 31) * 256 + colour];
  }
}

void plot(const Sprite& sprite, i32 x, i32 y, i32 depth, u8 colour) {
  if (x < 0 || x >= sprite.width || y < 0 || y >= sprite.height) return;
  const std::ptrdiff_t at = static_cast<std::ptrdiff_t>(y) * sprite.width + x;
  const u8 z = static_cast<u8>(depth >> 16);
  if (sprite.plane) {
    if (z < sprite.plane[at]) return;
    sprite.plane[at] = z;
  }
  sprite.pixels[at] = colour;
}

bool fill_on(const Surface& surface, const PolygonVertex* vertices, i32 count, u8 colour) {
  const PolygonExtent extent = polygon_extent(vertices, count);
  const Rect32& clip = surface.clip;
  if (extent.right < clip.left || extent.left > clip.right || extent.bottom < clip.top || extent.top > clip.bottom)
    return false;
  const i32 top = std::max(extent.top, clip.top), bottom = std::min(extent.bottom, clip.bottom);
  if (top == bottom) return false;
  // The band only limits the rows that are scanned. A polygon that lies in the clip but outside
  // the band still answers true.
  const auto [band_first, band_end] = surface_band(surface);
  const PolygonScan<0> scan{vertices,   count, extent, std::max(top, band_first), std::min(bottom, band_end),
                            flat_corner};
  for (i32 y = scan.top(); y < scan.end(); ++y) {
    const i32 left = std::max(scan.row(y).left, clip.left), right = std::min(scan.row(y).right, clip.right);
    if (right > left)
      std::memset(surface.pixels + static_cast<std::ptrdiff_t>(y) * surface.pitch + left, colour,
                  static_cast<std::size_t>(right - left));
  }
  return true;
}

}  // namespace

bool fill_polygon(const Surface* surface, const PolygonVertex* vertices, i32 count, u8 colour) {
  if (surface) return fill_on(*surface, vertices, count, colour);
  Surface display;
  if (!lock_display_surface(display)) return false;
  const bool shows = fill_on(display, vertices, count, colour);
  unlock_display_surface();
  return shows;
}

bool fill_depth_polygon(const Sprite& sprite, const DepthVertex* vertices, i32 count, u8 colour) {
  const PolygonExtent extent = polygon_extent(vertices, count);
  if (misses(extent, sprite)) return false;
  const i32 top = std::max(extent.top, 0), bottom = std::min(extent.bottom, sprite.height - 1);
  if (top == bottom) return false;
  const PolygonScan<1> scan{vertices, count, extent, top, bottom, depth_corner};
  for (i32 y = scan.top(); y < scan.end(); ++y) fill_depth_span(sprite, y, scan.row(y), colour);
  return true;
}

bool fill_shaded_polygon(const Sprite& sprite, const ShadedVertex* vertices, i32 count, u8 colour) {
  const PolygonExtent extent = polygon_extent(vertices, count);
  if (misses(extent, sprite)) return false;
  const i32 top = std::max(extent.top, 0), bottom = std::min(extent.bottom, sprite.height - 1);
  if (top == bottom) return false;
  const DisplayContext* context = display_context();
  // Nothing is painted without the table, but the answer stays true, as the polygon could have
  // shown.
  if (!context || !context->shade_table) return true;
  const PolygonScan<2> scan{vertices, count, extent, top, bottom, shaded_corner};
  for (i32 y = scan.top(); y < scan.end(); ++y) fill_shaded_span(sprite, y, scan.row(y), context->shade_table, colour);
  return true;
}

bool outline_depth_polygon(const Sprite& sprite, const DepthVertex* vertices, i32 count, u8 colour) {
  // An empty list has top 999999 and bottom -999999. The next test would see them as different,
  // and the answer would be true.
  if (count < 1) return false;
  const PolygonExtent extent = polygon_extent(vertices, count);
  if (extent.top == extent.bottom) return false;
  // The rows are not cut to the sprite here, so plot tests each point itself.
  const PolygonScan<1> scan{vertices, count, extent, extent.top, extent.bottom, depth_corner};
  for (i32 y = scan.top(); y < scan.end(); ++y) {
    const SpanRow<1>& span = scan.row(y);
    if (span.right <= span.left) continue;
    plot(sprite, span.left, y, span.at_left[0], colour);
    plot(sprite, span.right, y, span.at_right[0], colour);
  }
  return true;
}

}  // namespace zq::present
