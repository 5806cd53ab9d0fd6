// Polygon scan: the rows that a polygon covers, with values that run along its edges.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>

#include "base/numbers.h"

namespace zq::present {

// One row. A polygon of no thickness here has right <= left. Values have 16 fraction bits.
template <std::size_t Values>
struct SpanRow {
  i32 left = 0, right = 0;
  std::array<i32, Values> at_left{}, at_right{};
};
template <>
struct SpanRow<0> {
  i32 left = 0, right = 0;
};

// What the values gain with each pixel of a row that is not empty.
template <std::size_t Values>
std::array<i32, Values> steps(const SpanRow<Values>& span) {
  std::array<i32, Values> step;
  for (std::size_t i = 0; i < Values; ++i) step[i] = (span.at_right[i] - span.at_left[i]) / (span.right - span.left);
  return step;
}

template <std::size_t Values>
struct ScanCorner {
  i32 x = 0, y = 0;
  std::array<i32, Values> values{};  // whole numbers
};
template <>
struct ScanCorner<0> {
  i32 x = 0, y = 0;
};

inline constexpr i32 max_polygon_rows = 2048;

// A division of what a 16.16 step needs; the short form is several times faster and nearly always enough.
inline i32 fixed_ratio(i64 difference, i32 length) {
  const i64 scaled = difference * 65'536;
  if (scaled == static_cast<i32>(scaled)) [[likely]]
    return static_cast<i32>(scaled) / length;
  return static_cast<i32>(scaled / length);
}

struct PolygonExtent {
  i32 left = 999'999, right = -999'999, top = 999'999, bottom = -999'999;
  i32 top_corner = 0, bottom_corner = 0;  // the first of equals
};
template <class Vertex>
PolygonExtent polygon_extent(const Vertex* vertices, i32 count) {
  PolygonExtent extent;
  for (i32 i = 0; i < count; ++i) {
    const auto& vertex = vertices[i];
    extent.left = std::min(extent.left, vertex.x);
    extent.right = std::max(extent.right, vertex.x);
    if (vertex.y < extent.top) extent.top = vertex.y, extent.top_corner = i;
    if (vertex.y > extent.bottom) extent.bottom = vertex.y, extent.bottom_corner = i;
  }
  return extent;
}

// Whether none of its rows can show, as of about half of a model's faces. Says so only where it is certain: an upright
// line, and a triangle or a quad that runs against the clock, as long as the rounding of its edges can't reach a pixel.
template <class Vertex>
bool turned_away(const Vertex* vertices, i32 count, const PolygonExtent& extent) {
  constexpr i32 most_height = 256, most_width = 32'767;
  if (extent.left == extent.right) return true;
  if (count < 3 || count > 4 || extent.bottom - extent.top > most_height || extent.right - extent.left > most_width)
    return false;
  bool against = false;
  const Vertex *from = &vertices[count - 2], *corner = &vertices[count - 1];
  for (const Vertex* to = vertices; to != vertices + count; from = corner, corner = to++) {
    const i32 turn = (corner->x - from->x) * (to->y - corner->y) - (corner->y - from->y) * (to->x - corner->x);
    if (turn > 0) return false;
    against |= turn < 0;
  }
  return against;
}

// The thread's rows for one polygon, those from `top` to before `end`. What no edge reaches is empty.
template <std::size_t Values>
class PolygonScan {
 public:
  template <class Vertex, class CornerOf>
  PolygonScan(const Vertex* vertices, i32 count, const PolygonExtent& extent, i32 top, i32 end, CornerOf corner_of)
      : top_(top), end_(turned_away(vertices, count, extent) ? top : std::min(end, top + max_polygon_rows)) {
    if (end_ <= top_) return;
    std::memset(static_cast<void*>(rows().data()), 0, sizeof(SpanRow<Values>) * static_cast<std::size_t>(end_ - top_));
    walk<true>(vertices, count, extent, -1, corner_of);
    walk<false>(vertices, count, extent, 1, corner_of);
  }

  i32 top() const { return top_; }
  i32 end() const { return end_; }
  SpanRow<Values>& row(i32 y) const { return rows()[static_cast<std::size_t>(y - top_)]; }

 private:
  static auto& rows() {
    thread_local std::array<SpanRow<Values>, max_polygon_rows> buffer;
    return buffer;
  }

  template <bool Left, class Vertex, class CornerOf>
  void walk(const Vertex* vertices, i32 count, const PolygonExtent& extent, i32 step, CornerOf corner_of) {
    i32 index = extent.top_corner;
    ScanCorner<Values> from = corner_of(vertices[index], index);
    while (index != extent.bottom_corner) {
      index += step;
      if (index < 0) index = count - 1;
      if (index == count) index = 0;
      const ScanCorner<Values> to = corner_of(vertices[index], index);
      if (to.y > from.y) edge<Left>(from, to);
      from = to;
    }
  }

  template <bool Left>
  void edge(const ScanCorner<Values>& from, const ScanCorner<Values>& to) {
    const i32 first = std::max(from.y, top_), end = std::min(to.y, end_);
    if (first >= end) return;
    const i32 height = to.y - from.y, skipped = first - from.y;
    const i64 slope = fixed_ratio(i64{to.x} - from.x, height);
    i64 x = i64{from.x} * 65'536 + 0xFFFF + slope * skipped;  // spans begin at the next whole column
    SpanRow<Values>* span = &row(first);
    if constexpr (Values == 0) {
      for (i32 y = first; y < end; ++y, ++span, x += slope)
        (Left ? span->left : span->right) = static_cast<i32>(x >> 16);
    } else {
      std::array<i32, Values> value, step;
      for (std::size_t i = 0; i < Values; ++i) {
        step[i] = fixed_ratio(i64{to.values[i]} - from.values[i], height);
        value[i] = from.values[i] * 65'536 + step[i] * skipped;
      }
      for (i32 y = first; y < end; ++y, ++span, x += slope) {
        (Left ? span->left : span->right) = static_cast<i32>(x >> 16);
        (Left ? span->at_left : span->at_right) = value;
        for (std::size_t i = 0; i < Values; ++i) value[i] += step[i];
      }
    }
  }

  i32 top_, end_;
};

}  // namespace zq::present
