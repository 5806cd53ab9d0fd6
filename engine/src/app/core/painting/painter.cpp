/*
 * Draws smooth shapes, coverage masks and pictures into an RGBA canvas with straight alpha. Each
 * smooth shape is a signed distance, negative inside, which paint_shape samples at pixel centres
 * and turns into coverage; blend_pixel then lays the colour over what is there. Drawing is cut to
 * clip_, which set_clip and reset_clip keep within the canvas. painted_ grows around what was
 * drawn and isn't reset here; clear_box wipes pixels without touching it.
 */
#include "app/core/painting/painter.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

namespace zq::app::touch_paint {
namespace {

constexpr i32 block_side = 8;
constexpr f32 everywhere = -1e6f;  // far inside

f32 length(f32 x, f32 y) { return std::sqrt(x * x + y * y); }

// The distance of a point, seen from the centre, to the edges of a wedge of at most half a turn.
f32 narrow_wedge(f32 dx, f32 dy, f32 direction, f32 half_angle) {
  // Up is 0 and y grows downwards, so the wedge points along (sin, -cos). The abs folds both
  // halves together, and one edge then stands for two.
  const f32 across = std::abs(dx * std::cos(direction) + dy * std::sin(direction));
  const f32 along = dx * std::sin(direction) - dy * std::cos(direction);
  const f32 sine = std::sin(half_angle), cosine = std::cos(half_angle);
  // Behind the tip, the tip itself is nearest; elsewhere it is the edge. Straight up by 10 in a
  // wedge with direction 0 and a half-angle of 45 degrees, across is 0 and along is 10, which
  // gives -7.07: inside.
  return sine * across + cosine * along < 0 ? length(across, along) : across * cosine - along * sine;
}

// narrow_wedge holds up to half a turn, so a wider wedge is the outside of the gap opposite: a
// half-angle of 135 degrees is a wedge of 45 degrees, turned round, with its sign swapped. From pi
// on there are no edges, and `everywhere` lets the std::max in sector and stroke_arc pass over the
// wedge.
f32 wedge(f32 dx, f32 dy, f32 direction, f32 half_angle) {
  constexpr f32 pi = std::numbers::pi_v<f32>;
  if (half_angle >= pi) return everywhere;
  if (half_angle <= pi / 2) return narrow_wedge(dx, dy, direction, half_angle);
  return -narrow_wedge(dx, dy, direction + pi, pi - half_angle);  // what is left out
}

f32 rounded_rect(f32 x, f32 y, const Area& area, f32 radius) {
  // At more than half the shorter side, the corner circles would run into each other.
  radius = std::clamp(radius, 0.0f, std::min(area.width, area.height) / 2);
  const f32 dx = std::abs(x - area.x - area.width / 2) - area.width / 2 + radius;
  const f32 dy = std::abs(y - area.y - area.height / 2) - area.height / 2 + radius;
  // dx and dy count from a rectangle that is smaller by the radius on each side. In one of 100 by
  // 40 with radius 10, the bare corner has dx = dy = 10, so it lies 14.1 - 10 = 4.1 outside.
  return std::min(std::max(dx, dy), 0.0f) + length(std::max(dx, 0.0f), std::max(dy, 0.0f)) - radius;
}

f32 sector(f32 dx, f32 dy, f32 inner, f32 outer, f32 direction, f32 half_angle) {
  const f32 from_centre = length(dx, dy);
  // A point has to keep all three limits, so the one it keeps worst decides.
  return std::max({wedge(dx, dy, direction, half_angle), from_centre - outer, inner - from_centre});
}

f32 segment(f32 x, f32 y, Spot from, Spot to) {
  const f32 dx = to.x - from.x, dy = to.y - from.y, squared = dx * dx + dy * dy;
  // The clamp holds the nearest point between the two ends, which makes them round. Two equal ends
  // would divide by 0; they count as a single point.
  const f32 along = squared > 0 ? std::clamp(((x - from.x) * dx + (y - from.y) * dy) / squared, 0.0f, 1.0f) : 0;
  return length(x - from.x - along * dx, y - from.y - along * dy);
}

f32 polygon(f32 x, f32 y, std::span<const Spot> points) {
  f32 nearest = std::numeric_limits<f32>::max();
  bool inside = false;
  // Starting from the last point closes the outline. There must be at least one point;
  // fill_polygon asks for three.
  Spot from = points.back();
  for (const Spot to : points) {
    nearest = std::min(nearest, segment(x, y, from, to));
    // Counts the edges crossed to one side of the point: an odd number means inside, so parts that
    // the outline covers twice are holes. An edge passes the first test only if its ends lie on
    // different sides of y, so the division is never by 0.
    if ((from.y > y) != (to.y > y) && x < (to.x - from.x) * (y - from.y) / (to.y - from.y) + from.x) inside = !inside;
    from = to;
  }
  return inside ? -nearest : nearest;
}

Area around(Spot centre, f32 reach) { return {centre.x - reach, centre.y - reach, 2 * reach, 2 * reach}; }

// Whole pixels that can see something of the area.
Box pixels_of(const Area& area) {
  // The extra pixel on each side leaves room for soft edges, which reach half a pixel beyond the
  // shape. From 2.3 to 6.3 this gives the pixels 1 to 7.
  const i32 left = static_cast<i32>(std::floor(area.x)) - 1, top = static_cast<i32>(std::floor(area.y)) - 1;
  return {left, top, static_cast<i32>(std::ceil(area.x + area.width)) + 1 - left,
          static_cast<i32>(std::ceil(area.y + area.height)) + 1 - top};
}

// The smallest box around pixels that are noted one by one.
struct Bounds {
  // Starts inside out, so the first pixel sets all four sides. A right side still below 0 means
  // that nothing was noted, which holds because clipped pixels have no negative coordinates.
  i32 left = std::numeric_limits<i32>::max(), top = left, right = -1, bottom = -1;
  void note(i32 x, i32 y) {
    left = std::min(left, x), top = std::min(top, y);
    right = std::max(right, x), bottom = std::max(bottom, y);
  }
  Box box() const { return right < 0 ? Box{} : Box{left, top, right + 1 - left, bottom + 1 - top}; }
};

}  // namespace

Rgba with_opacity(Rgba colour, f32 opacity) {
  colour.a = static_cast<u8>(std::lround(static_cast<f32>(colour.a) * std::clamp(opacity, 0.0f, 1.0f)));
  return colour;
}

Box intersect(const Box& a, const Box& b) {
  const i32 left = std::max(a.x, b.x), top = std::max(a.y, b.y);
  const Box common{left, top, std::min(a.x + a.width, b.x + b.width) - left,
                   std::min(a.y + a.height, b.y + b.height) - top};
  // Boxes that lie apart give a negative size here; they become the all-zero box.
  return common.empty() ? Box{} : common;
}

Box unite(const Box& a, const Box& b) {
  // An empty box must not count, or the all-zero painted_ of a new Painter would pull each union
  // to the corner of the canvas.
  if (a.empty()) return b.empty() ? Box{} : b;
  if (b.empty()) return a;
  const i32 left = std::min(a.x, b.x), top = std::min(a.y, b.y);
  return {left, top, std::max(a.x + a.width, b.x + b.width) - left, std::max(a.y + a.height, b.y + b.height) - top};
}

Canvas make_canvas(i32 width, i32 height) {
  Canvas canvas{std::max(width, 0), std::max(height, 0), {}};
  // resize fills with zeros, which is transparent black. The sizes are widened first so that the
  // product doesn't overflow i32.
  canvas.pixels.resize(static_cast<std::size_t>(canvas.width) * static_cast<std::size_t>(canvas.height) * 4);
  return canvas;
}

Rgba pixel_at(const Canvas& canvas, i32 x, i32 y) {
  if (x < 0 || y < 0 || x >= canvas.width || y >= canvas.height) return {};
  const u8* from =
      canvas.pixels.data() +
      (static_cast<std::size_t>(y) * static_cast<std::size_t>(canvas.width) + static_cast<std::size_t>(x)) * 4;
  return {from[0], from[1], from[2], from[3]};
}

// Lays the colour over the pixel, with its alpha scaled by the coverage. Leaves the pixel alone
// when the scaled alpha rounds to 0.
void blend_pixel(u8* pixel, Rgba colour, u32 coverage) {
  constexpr u32 visible = 128, opaque = 64'898;  // where the result rounds to 1 and to 255
  const u32 weight = std::min(coverage, 255u) * colour.a;
  if (weight < visible) return;
  const u8 channels[3] = {colour.r, colour.g, colour.b};
  const u32 alpha = weight >= opaque ? 255 : (weight + 127) / 255;
  const u32 below = pixel[3];
  // Nothing of the old colour shows, so the new one is stored unmixed. This also keeps leftover
  // channels of a transparent pixel out of the result.
  if (alpha == 255 || below == 0) {
    std::memcpy(pixel, channels, 3);
    pixel[3] = static_cast<u8>(alpha);
  } else if (below == 255) {
    // An opaque pixel stays opaque, so its alpha isn't written. 200 at alpha 64 over 100 gives
    // (12800 + 19100 + 127) / 255 = 125.
    for (int i = 0; i < 3; ++i) {
      pixel[i] = static_cast<u8>((channels[i] * alpha + pixel[i] * (255 - alpha) + 127) / 255);
    }
  } else {
    // The resulting alpha times 255: 128 over 128 gives 48896, which is stored as 192. It can't be
    // 0, since alpha is at least 1 here.
    const u64 total = alpha * 255 + below * (255 - alpha);
    // 2^32 / total, rounded up: one division serves all three channels, which then need only a
    // multiplication and a shift.
    const u64 reciprocal = (total + 0xFFFF'FFFF) / total;
    for (int i = 0; i < 3; ++i) {
      const u64 sum = u64{channels[i]} * alpha * 255 + total / 2 + u64{pixel[i]} * below * (255 - alpha);
      pixel[i] = static_cast<u8>(std::min<u64>((sum * reciprocal) >> 32, 255));
    }
    pixel[3] = static_cast<u8>((total + 127) / 255);
  }
}

Painter::Painter(Canvas& canvas) : canvas_(canvas) { reset_clip(); }

void Painter::reset_clip() { clip_ = {0, 0, canvas_.width, canvas_.height}; }
// Replaces the old clip and doesn't narrow it. The canvas size is read here, so a canvas that is
// resized later needs its clip set again.
void Painter::set_clip(const Box& box) { clip_ = intersect(box, {0, 0, canvas_.width, canvas_.height}); }

// Checks nothing: callers pass only points inside clip_.
u8* Painter::pixel(i32 x, i32 y) {
  return canvas_.pixels.data() +
         (static_cast<std::size_t>(y) * static_cast<std::size_t>(canvas_.width) + static_cast<std::size_t>(x)) * 4;
}

void Painter::clear_box(const Box& box) {
  const Box cleared = intersect(box, clip_);
  for (i32 y = cleared.y; y < cleared.y + cleared.height; ++y) {
    std::memset(pixel(cleared.x, y), 0, static_cast<std::size_t>(cleared.width) * 4);
  }
}

void Painter::fill_rect(const Box& box, Rgba colour) {
  const Box filled = intersect(box, clip_);
  if (colour.a == 0 || filled.empty()) return;
  for (i32 y = filled.y; y < filled.y + filled.height; ++y) {
    u8* at = pixel(filled.x, y);
    for (i32 x = 0; x < filled.width; ++x, at += 4) blend_pixel(at, colour, 255);
  }
  painted_ = unite(painted_, filled);
}

void Painter::outline_rect(const Box& box, i32 thickness, Rgba colour) {
  if (thickness <= 0 || box.empty()) return;
  const i32 t = std::min({thickness, (box.width + 1) / 2, (box.height + 1) / 2});
  fill_rect({box.x, box.y, box.width, t}, colour);
  fill_rect({box.x, box.y + box.height - t, box.width, t}, colour);
  // The sides leave out the rows of the top and bottom strips; otherwise a translucent colour
  // would be laid on the corners twice. Where no rows are left, the box is empty and fill_rect
  // skips it.
  fill_rect({box.x, box.y + t, t, box.height - 2 * t}, colour);
  fill_rect({box.x + box.width - t, box.y + t, t, box.height - 2 * t}, colour);
}

// `distance` is negative inside. Tiles that lie wholly inside or outside need to be asked once only.
template <class Distance>
void Painter::paint_shape(const Area& extent, Rgba colour, const Distance& distance) {
  // The extent has to hold the whole shape, as pixels beyond its margin are never asked.
  const Box area = intersect(pixels_of(extent), clip_);
  if (colour.a == 0 || area.empty()) return;
  Bounds drawn;
  const i32 right = area.x + area.width, bottom = area.y + area.height;
  for (i32 top = area.y; top < bottom; top += block_side) {
    for (i32 left = area.x; left < right; left += block_side) {
      const i32 width = std::min(block_side, right - left), height = std::min(block_side, bottom - top);
      const f32 w = static_cast<f32>(width), h = static_cast<f32>(height);
      const f32 middle = distance(static_cast<f32>(left) + w / 2, static_cast<f32>(top) + h / 2);
      // Half the tile's diagonal, plus half a pixel for the soft edge: 6.16 for a full tile. With
      // 7 in the middle no pixel is touched, with -7 all are covered, and between the limits each
      // pixel is asked. This needs a distance that changes by at most 1 per pixel; a steeper one
      // would lose parts of tiles.
      const f32 reach = 0.5f * length(w, h) + 0.5f;
      if (middle >= reach) continue;
      const bool whole = middle <= -reach;
      for (i32 y = top; y < top + height; ++y) {
        for (i32 x = left; x < left + width; ++x) {
          u32 coverage = 255;
          if (!whole) {
            // An edge through the pixel's centre gives 0.5, so a coverage of 128; half a pixel
            // further out it is 0.
            const f32 edge = 0.5f - distance(static_cast<f32>(x) + 0.5f, static_cast<f32>(y) + 0.5f);
            coverage = static_cast<u32>(std::lround(std::clamp(edge, 0.0f, 1.0f) * 255));
          }
          if (coverage == 0) continue;
          blend_pixel(pixel(x, y), colour, coverage);
          // Noting only covered pixels keeps painted_ tighter than the extent.
          drawn.note(x, y);
        }
      }
    }
  }
  painted_ = unite(painted_, drawn.box());
}

void Painter::fill_rounded_rect(const Area& area, f32 radius, Rgba colour) {
  if (area.width <= 0 || area.height <= 0) return;
  paint_shape(area, colour, [&](f32 x, f32 y) { return rounded_rect(x, y, area, radius); });
}

void Painter::outline_rounded_rect(const Area& area, f32 radius, f32 width, Rgba colour) {
  if (area.width <= 0 || area.height <= 0 || width <= 0) return;
  paint_shape(area, colour, [&](f32 x, f32 y) {
    const f32 filled = rounded_rect(x, y, area, radius);
    // Keeps the band from the edge to `width` inside it. With a width of 2, a depth of 1 gives -1
    // and is painted, while a depth of 3 gives 1 and is not.
    return std::max(filled, -filled - width);
  });
}

void Painter::fill_circle(Spot centre, f32 radius, Rgba colour) {
  if (radius <= 0) return;
  paint_shape(around(centre, radius), colour,
              [&](f32 x, f32 y) { return length(x - centre.x, y - centre.y) - radius; });
}

void Painter::outline_circle(Spot centre, f32 radius, f32 width, Rgba colour) {
  if (radius <= 0 || width <= 0) return;
  // The line lies half on each side of the radius, so the extent grows by half the width.
  paint_shape(around(centre, radius + width / 2), colour,
              [&](f32 x, f32 y) { return std::abs(length(x - centre.x, y - centre.y) - radius) - width / 2; });
}

void Painter::fill_sector(Spot centre, f32 inner, f32 outer, f32 direction, f32 half_angle, Rgba colour) {
  if (outer <= 0 || inner >= outer || half_angle <= 0) return;
  paint_shape(around(centre, outer), colour,
              [&](f32 x, f32 y) { return sector(x - centre.x, y - centre.y, inner, outer, direction, half_angle); });
}

void Painter::outline_sector(Spot centre, f32 inner, f32 outer, f32 direction, f32 half_angle, f32 width, Rgba colour) {
  if (outer <= 0 || inner >= outer || half_angle <= 0 || width <= 0) return;
  paint_shape(around(centre, outer), colour, [&](f32 x, f32 y) {
    const f32 filled = sector(x - centre.x, y - centre.y, inner, outer, direction, half_angle);
    // The band follows the straight sides as well as the arcs, inside the edge, so the extent of
    // the filled sector is enough.
    return std::max(filled, -filled - width);
  });
}

void Painter::stroke_line(Spot from, Spot to, f32 width, Rgba colour) {
  if (width <= 0) return;
  const f32 left = std::min(from.x, to.x) - width / 2, top = std::min(from.y, to.y) - width / 2;
  const Area extent{left, top, std::max(from.x, to.x) + width / 2 - left, std::max(from.y, to.y) + width / 2 - top};
  // Equal ends give a round dot as wide as the line.
  paint_shape(extent, colour, [&](f32 x, f32 y) { return segment(x, y, from, to) - width / 2; });
}

void Painter::stroke_arc(Spot centre, f32 radius, f32 direction, f32 half_angle, f32 width, Rgba colour) {
  if (half_angle <= 0 || radius <= 0 || width <= 0) return;
  paint_shape(around(centre, radius + width / 2), colour, [&](f32 x, f32 y) {
    const f32 dx = x - centre.x, dy = y - centre.y;
    // The wedge cuts the ends straight, along the radius, unlike the round ends of stroke_line.
    // The extent is that of the full circle even for a short arc; the tiles away from the arc cost
    // one question each.
    return std::max(wedge(dx, dy, direction, half_angle), std::abs(length(dx, dy) - radius) - width / 2);
  });
}

void Painter::fill_polygon(std::span<const Spot> points, Rgba colour) {
  if (points.size() < 3) return;
  // minmax returns whole points, the ones with the least and greatest x, hence left.x below.
  const auto [left, right] = std::ranges::minmax(points, {}, &Spot::x);
  const auto [top, bottom] = std::ranges::minmax(points, {}, &Spot::y);
  paint_shape({left.x, top.y, right.x - left.x, bottom.y - top.y}, colour,
              [&](f32 x, f32 y) { return polygon(x, y, points); });
}

void Painter::draw_coverage(std::span<const u8> mask, i32 width, i32 height, i32 left, i32 top, Rgba colour) {
  if (width <= 0 || height <= 0 || colour.a == 0) return;
  // A mask with too few bytes for its size draws nothing, so the reads below stay inside it.
  if (mask.size() < static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) return;
  const Box area = intersect({left, top, width, height}, clip_);
  Bounds drawn;
  for (i32 y = area.y; y < area.y + area.height; ++y) {
    // Rows and columns count from the mask's own corner, which may lie off the canvas: with left
    // at -3, x starts at 0 or later and reads from column 3 on.
    const u8* row = mask.data() + static_cast<std::size_t>(y - top) * static_cast<std::size_t>(width);
    for (i32 x = area.x; x < area.x + area.width; ++x) {
      const u8 coverage = row[x - left];
      if (coverage == 0) continue;
      blend_pixel(pixel(x, y), colour, coverage);
      drawn.note(x, y);
    }
  }
  painted_ = unite(painted_, drawn.box());
}

void Painter::draw_picture(std::span<const u32> picture, i32 width, i32 height, i32 left, i32 top) {
  if (width <= 0 || height <= 0) return;
  if (picture.size() < static_cast<std::size_t>(width) * static_cast<std::size_t>(height)) return;
  const Box area = intersect({left, top, width, height}, clip_);
  for (i32 y = area.y; y < area.y + area.height; ++y) {
    const u32* row = picture.data() + static_cast<std::size_t>(y - top) * static_cast<std::size_t>(width);
    for (i32 x = area.x; x < area.x + area.width; ++x) {
      const u32 from = row[x - left];
      blend_pixel(
          pixel(x, y),
          {static_cast<u8>(from), static_cast<u8>(from >> 8), static_cast<u8>(from >> 16), static_cast<u8>(from >> 24)},
          255);
    }
  }
  // Notes the whole clipped area, its transparent pixels included, unlike draw_coverage.
  painted_ = unite(painted_, area);
}

void Painter::draw_rgb(std::span<const u8> picture, i32 width, i32 height, const Box& source, const Area& target,
                       f32 opacity) {
  if (width < 1 || height < 1 || target.width <= 0 || target.height <= 0) return;
  if (picture.size() < static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * 3) return;
  const Box part = intersect(source, {0, 0, width, height});
  // Borrows the clamping and rounding of with_opacity; an opacity that rounds to alpha 0 draws
  // nothing.
  const u8 alpha = with_opacity({0, 0, 0, 255}, opacity).a;
  if (part.empty() || alpha == 0) return;
  // Scaled by the full source, not by the part inside the picture: where the source hangs over,
  // target pixels stay unpainted and the rest isn't stretched.
  const f32 scale_x = static_cast<f32>(source.width) / target.width;
  const f32 scale_y = static_cast<f32>(source.height) / target.height;
  const Box area = intersect(pixels_of(target), clip_);
  Bounds drawn;
  for (i32 y = area.y; y < area.y + area.height; ++y) {
    const f32 down = static_cast<f32>(y) + 0.5f - target.y;
    const i32 row = source.y + static_cast<i32>(std::floor(down * scale_y));
    // The margin of pixels_of brings in centres outside the target, which are dropped here, so the
    // edges are hard. The test on row also keeps the read below inside the picture.
    if (down < 0 || down >= target.height || row < part.y || row >= part.y + part.height) continue;
    for (i32 x = area.x; x < area.x + area.width; ++x) {
      const f32 across = static_cast<f32>(x) + 0.5f - target.x;
      // Takes the one source pixel under the centre: from 10 pixels to 25 the scale is 0.4, so
      // target pixel 6 reads floor(6.5 * 0.4) = column 2.
      const i32 column = source.x + static_cast<i32>(std::floor(across * scale_x));
      if (across < 0 || across >= target.width || column < part.x || column >= part.x + part.width) continue;
      const u8* from =
          picture.data() +
          (static_cast<std::size_t>(row) * static_cast<std::size_t>(width) + static_cast<std::size_t>(column)) * 3;
      blend_pixel(pixel(x, y), {from[0], from[1], from[2], alpha}, 255);
      drawn.note(x, y);
    }
  }
  painted_ = unite(painted_, drawn.box());
}

}  // namespace zq::app::touch_paint
