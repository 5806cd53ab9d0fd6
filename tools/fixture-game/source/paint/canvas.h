// Canvas: pictures in full colour, painted with soft-edged shapes before they are brought to the palette.
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

namespace fixture {

// The channels are not multiplied by the alpha; `lay` and `reduced` weigh them where they need to.
struct Colour {
  float r = 0, g = 0, b = 0, a = 1;  // 0 to 1
};

constexpr Colour rgb(unsigned hex, float alpha = 1) {
  return {static_cast<float>(hex >> 16 & 255) / 255.0f, static_cast<float>(hex >> 8 & 255) / 255.0f,
          static_cast<float>(hex & 255) / 255.0f, alpha};
}
// `t` is held to 0 to 1, so callers may pass a sum that runs past either end.
inline Colour mix(Colour a, Colour b, float t) {
  t = std::clamp(t, 0.0f, 1.0f);
  return {a.r + (b.r - a.r) * t, a.g + (b.g - a.g) * t, a.b + (b.b - a.b) * t, a.a + (b.a - a.a) * t};
}
inline Colour tinted(Colour c, Colour by, float t) { return mix(c, {by.r, by.g, by.b, c.a}, t); }  // keeps its alpha
// Does not hold the result to 1: a factor above 1 can lead past it.
inline Colour scaled(Colour c, float by) { return {c.r * by, c.g * by, c.b * by, c.a}; }
inline Colour faded(Colour c, float alpha) { return {c.r, c.g, c.b, c.a * alpha}; }
inline float smooth(float low, float high, float x) {
  const float t = std::clamp((x - low) / (high - low), 0.0f, 1.0f);
  return t * t * (3 - 2 * t);
}

// Quicker than the library's, which guards against overflow.
inline float length_of(float x, float y) { return std::sqrt(x * x + y * y); }

// Pixels are stored row by row from the top left, and `width` and `height` must go on matching
// their number.
struct Canvas {
  int width = 0, height = 0;
  std::vector<Colour> pixels;

  Canvas() = default;
  Canvas(int w, int h, Colour fill = {0, 0, 0, 0})
      : width(w), height(h), pixels(static_cast<std::size_t>(w) * static_cast<std::size_t>(h), fill) {}
  bool inside(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }
  // Does not check its place; callers ask `inside` first or stay within the size.
  Colour& at(int x, int y) {
    return pixels[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x)];
  }
  const Colour& at(int x, int y) const {
    return pixels[static_cast<std::size_t>(y) * static_cast<std::size_t>(width) + static_cast<std::size_t>(x)];
  }
  // Lays `c` over the pixel, `cover` of it.
  void lay(int x, int y, Colour c, float cover = 1) {
    // What falls outside is skipped, so shapes and pictures may hang over the rim.
    if (!inside(x, y)) return;
    Colour& under = at(x, y);
    // `rest` is what still shows of the pixel below. Half-clear paint on a half-clear pixel gives
    // 0.5 + 0.25 = 0.75, two thirds of it the new colour. On a clear pixel the paint keeps its
    // colour, with no dark fringe.
    const float a = std::clamp(c.a * cover, 0.0f, 1.0f), rest = under.a * (1 - a), sum = a + rest;
    // Clear on clear has no colour, and the division below would be by 0.
    if (sum <= 0) return;
    under = {(c.r * a + under.r * rest) / sum, (c.g * a + under.g * rest) / sum, (c.b * a + under.b * rest) / sum, sum};
  }
  void lay(const Canvas& picture, int left, int top, float alpha = 1) {
    for (int y = 0; y < picture.height; ++y)
      for (int x = 0; x < picture.width; ++x) lay(left + x, top + y, picture.at(x, y), alpha);
  }
  // The result is always `w` by `h`; what lies outside this canvas stays clear.
  Canvas cut(int left, int top, int w, int h) const {
    Canvas out(w, h);
    for (int y = 0; y < h; ++y)
      for (int x = 0; x < w; ++x)
        if (inside(left + x, top + y)) out.at(x, y) = at(left + x, top + y);
    return out;
  }
  // Each pixel the mean of `by` x `by` ones.
  Canvas reduced(int by) const {
    // Columns and rows that do not fill a whole block are dropped: 10 reduced by 4 gives 2. `by`
    // must be at least 1.
    Canvas out(width / by, height / by);
    for (int y = 0; y < out.height; ++y)
      for (int x = 0; x < out.width; ++x) {
        Colour sum{0, 0, 0, 0};
        for (int j = 0; j < by; ++j)
          for (int i = 0; i < by; ++i) {
            const Colour& p = at(x * by + i, y * by + j);
            // Weighed by alpha, so that clear pixels do not darken the mean: one opaque red pixel
            // among four gives pure red with an alpha of 0.25.
            sum.r += p.r * p.a, sum.g += p.g * p.a, sum.b += p.b * p.a, sum.a += p.a;
          }
        const float count = static_cast<float>(by * by);
        if (sum.a > 0) out.at(x, y) = {sum.r / sum.a, sum.g / sum.a, sum.b / sum.a, sum.a / count};
      }
    return out;
  }
};

// Shapes answer the distance of a point from their edge, below 0 inside.
struct Box {
  float left, top, right, bottom, round = 0;
  float operator()(float x, float y) const {
    // Measured from a box that is smaller by `round` on every side; the end of the sum takes
    // `round` off again, which rounds the corners. `round` should not exceed half the shorter
    // side.
    const float qx = std::abs(x - (left + right) / 2) - (right - left) / 2 + round;
    const float qy = std::abs(y - (top + bottom) / 2) - (bottom - top) / 2 + round;
    // The first part counts outside and the second inside. For a box from 0 to 10, the point 13,
    // 14 is 3 and 4 away, so 5, and the middle gives -5.
    return length_of(std::max(qx, 0.0f), std::max(qy, 0.0f)) + std::min(std::max(qx, qy), 0.0f) - round;
  }
};
struct Disc {
  float x0, y0, radius;
  float operator()(float x, float y) const { return length_of(x - x0, y - y0) - radius; }
};
// `half` is half the width of the band, which lies evenly on both sides of `radius`.
struct Ring {
  float x0, y0, radius, half;
  float operator()(float x, float y) const { return std::abs(length_of(x - x0, y - y0) - radius) - half; }
};
struct Stroke {
  float x0, y0, x1, y1, half;
  float operator()(float x, float y) const {
    // The square of the length, which saves a root: dividing by it below gives the share of the
    // way along the line.
    const float dx = x1 - x0, dy = y1 - y0, length = dx * dx + dy * dy;
    // Holding `t` to the line makes the ends round. A line without length becomes a disc round its
    // one point.
    const float t = length > 0 ? std::clamp(((x - x0) * dx + (y - y0) * dy) / length, 0.0f, 1.0f) : 0.0f;
    return length_of(x - x0 - t * dx, y - y0 - t * dy) - half;
  }
};
struct Polygon {
  std::vector<std::pair<float, float>> points;
  float operator()(float x, float y) const {
    float nearest = 1e9f;
    bool in = false;
    // `j` trails one behind `i` and starts at the last point, which closes the outline. Without
    // points the loop does not run, and the answer is far outside.
    for (std::size_t i = 0, j = points.size() - 1; i < points.size(); j = i++) {
      const auto [ax, ay] = points[i];
      const auto [bx, by] = points[j];
      nearest = std::min(nearest, Stroke{ax, ay, bx, by, 0}(x, y));
      // Counts the edges to the right of the point; an odd number means inside. A level edge fails
      // the first test, so the division is never by 0.
      if ((ay > y) != (by > y) && x < (bx - ax) * (y - ay) / (by - ay) + ax) in = !in;
    }
    return in ? -nearest : nearest;
  }
};

// Paints a shape; `fill` is a colour or a function of the pixel's centre.
template <class Shape, class Fill>
void paint(Canvas& canvas, const Shape& shape, const Fill& fill) {
  for (int y = 0; y < canvas.height; ++y)
    for (int x = 0; x < canvas.width; ++x) {
      const float px = static_cast<float>(x) + 0.5f, py = static_cast<float>(y) + 0.5f;
      // The edge is one pixel wide: a centre on the outline is covered by half, one 0.5 inside in
      // full, and one 0.5 outside not at all.
      const float cover = std::clamp(0.5f - shape(px, py), 0.0f, 1.0f);
      if (cover <= 0) continue;
      // Decided when compiled, since a colour cannot be called and a function cannot be laid.
      if constexpr (std::is_convertible_v<Fill, Colour>) {
        canvas.lay(x, y, fill, cover);
      } else {
        canvas.lay(x, y, fill(px, py), cover);
      }
    }
}

}  // namespace fixture
