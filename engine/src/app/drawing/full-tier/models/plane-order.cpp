/*
 * Finds an order in which polygons can be painted one over another, and keeps it for each unit.
 * Polygons that face the viewer are compared in pairs wherever their bounding boxes overlap, and
 * each pair that can be decided yields a rule that one lies below the other. A topological sort
 * then follows these rules and takes the lowest polygon first wherever they leave a choice. The
 * result is reused until the unit's signature changes, which ignores where on the map the unit
 * stands.
 */
#include "app/drawing/full-tier/models/plane-order.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace zq::app::full {
namespace {

// Allows for rounding in weights and depths. Without it a depth of 4.9999999 would be floored to 4
// instead of 5.
constexpr f64 slack = 0.000001;

struct PlanePoint {
  f64 x = 0, y = 0;
};
// Twice the signed area of the triangle, positive when it runs clockwise on the screen, where y
// grows downwards: (0, 0), (4, 0), (4, 4) gives 16.
f64 cross(PlanePoint origin, PlanePoint a, PlanePoint b) {
  return (a.x - origin.x) * (b.y - origin.y) - (a.y - origin.y) * (b.x - origin.x);
}

// Counted from a corner of the unit, so that the order doesn't depend on where it stands.
PlanePoint point_of(const Corner& corner, const Corner& reference) {
  return {static_cast<f64>(corner.x) - reference.x, static_cast<f64>(corner.y) - reference.y};
}

// Splits the polygon into triangles around its first corner and mixes the heights of the triangle
// that holds the point, by the point's three area weights. A weight below zero means the point
// lies outside. Flat triangles are skipped, as their area would be a zero divisor. None when no
// triangle holds the point.
std::optional<f64> depth_at(std::span<const Corner> corners, const Corner& reference, PlanePoint point) {
  const PlanePoint a = point_of(corners[0], reference);
  for (std::size_t i = 1; i + 1 < corners.size(); ++i) {
    const PlanePoint b = point_of(corners[i], reference), c = point_of(corners[i + 1], reference);
    const f64 area = cross(a, b, c);
    if (area == 0) continue;
    const f64 of_a = cross(point, b, c) / area, of_b = cross(a, point, c) / area, of_c = 1 - of_a - of_b;
    if (std::min({of_a, of_b, of_c}) >= -slack)
      return of_a * corners[0].height + of_b * corners[i].height + of_c * corners[i + 1].height;
  }
  return std::nullopt;
}

// None where they merely touch.
std::optional<PlanePoint> middle_of_overlap(std::span<const Corner> one, std::span<const Corner> other,
                                            const Corner& reference) {
  // Kept between calls to spare allocations. `inside` starts as the other polygon and is trimmed
  // by one edge of the first at a time, which relies on the first running clockwise, so that its
  // inner side is the positive one.
  thread_local std::vector<PlanePoint> inside, cut;
  inside.clear();
  for (const Corner& corner : other) inside.push_back(point_of(corner, reference));
  for (std::size_t edge = 0; edge < one.size() && inside.size() >= 3; ++edge) {
    const PlanePoint from = point_of(one[edge], reference), to = point_of(one[(edge + 1) % one.size()], reference);
    cut.clear();
    PlanePoint before = inside.back();
    f64 side_before = cross(from, to, before);
    for (const PlanePoint& point : inside) {
      const f64 side = cross(from, to, point);
      if ((side < 0) != (side_before < 0)) {
        // The signs differ here, so the divisor can't be zero. From -2 to 6 the crossing lies at
        // -2 / -8, a quarter of the way.
        const f64 part = side_before / (side_before - side);
        cut.push_back({before.x + (point.x - before.x) * part, before.y + (point.y - before.y) * part});
      }
      // The crossing goes in before the point, which keeps the trimmed outline in its running
      // order.
      if (side >= 0) cut.push_back(point);
      before = point;
      side_before = side;
    }
    inside.swap(cut);
  }
  f64 area = 0;
  PlanePoint sum;
  for (std::size_t i = 0; i < inside.size(); ++i) {
    const PlanePoint &a = inside[i], &b = inside[(i + 1) % inside.size()];
    const f64 part = cross({}, a, b);
    area += part;
    sum = {sum.x + (a.x + b.x) * part, sum.y + (a.y + b.y) * part};
  }
  // `area` is twice the real one, so overlaps under 1/1024 of a square pixel count as touching.
  // This also catches an outline trimmed to nothing, and keeps the division below from zero.
  if (std::abs(area) < 1.0 / 512) return std::nullopt;
  return PlanePoint{sum.x / (3 * area), sum.y / (3 * area)};
}

struct PolygonExtent {
  u32 polygon = 0;
  i32 min_x = INT32_MAX, max_x = INT32_MIN, min_y = INT32_MAX, max_y = INT32_MIN;
  i32 min_height = INT32_MAX, max_height = INT32_MIN;
};

// The limits start inside out, so the first corner sets them all.
PolygonExtent extent_of(u32 polygon, std::span<const Corner> corners) {
  PolygonExtent e{polygon};
  for (const Corner& c : corners) {
    e = {polygon,
         std::min(e.min_x, c.x),
         std::max(e.max_x, c.x),
         std::min(e.min_y, c.y),
         std::max(e.max_y, c.y),
         std::min(e.min_height, c.height),
         std::max(e.max_height, c.height)};
  }
  return e;
}

struct Cover {
  u32 below = 0, above = 0;
};

// Of two at one height the later covers the earlier, as it does in the processor's picture.
std::optional<Cover> cover_of(const Shape& shape, const PolygonExtent& earlier, const PolygonExtent& later) {
  const Cover kept{earlier.polygon, later.polygon}, turned{later.polygon, earlier.polygon};
  // Where the height ranges don't cross, the heights alone decide, and the outlines needn't be
  // cut. Equal heights fall to the later polygon, hence the strict test on the next line.
  if (later.min_height >= earlier.max_height) return kept;
  if (earlier.min_height > later.max_height) return turned;
  const auto one = shape.corners_of(shape.polygons[earlier.polygon]);
  const auto other = shape.corners_of(shape.polygons[later.polygon]);
  const Corner& reference = shape.corners.front();
  const auto middle = middle_of_overlap(one, other, reference);
  if (!middle) return std::nullopt;
  const auto first = depth_at(one, reference, *middle), second = depth_at(other, reference, *middle);
  if (!first || !second) return std::nullopt;
  // Depths are compared as whole numbers: 5.2 and 5.9 are both 5, so the later polygon still
  // covers the earlier.
  return std::floor(*first + slack) <= std::floor(*second + slack) ? kept : turned;
}

void find_covers(const Shape& shape, std::vector<Cover>& covers) {
  thread_local std::vector<PolygonExtent> extents;
  extents.clear();
  for (u32 i = 0; i < shape.polygons.size(); ++i)
    if (const auto corners = shape.corners_of(shape.polygons[i]); faces_viewer(corners))
      extents.push_back(extent_of(i, corners));
  // With the extents sorted by their left edge, the inner loop can stop at the first one that
  // starts at or beyond the right edge of `a`, since all after it start no further left.
  std::ranges::sort(extents, {}, &PolygonExtent::min_x);
  covers.clear();
  for (auto a = extents.begin(); a != extents.end(); ++a)
    for (auto b = a + 1; b != extents.end() && b->min_x < a->max_x; ++b) {
      // Boxes that only share a border don't overlap.
      if (b->min_y >= a->max_y || a->min_y >= b->max_y) continue;
      if (const auto cover = a->polygon < b->polygon ? cover_of(shape, *a, *b) : cover_of(shape, *b, *a))
        covers.push_back(*cover);
    }
}

// Corners are hashed relative to the shape's first corner, so a move across the map keeps the
// signature. Heights go in as they are, so a change of height alters it.
u64 signature_of(const Shape& shape) {
  u64 hash = 14'695'981'039'346'656'037u;
  const auto add = [&hash](i64 value) { hash = (hash ^ static_cast<u64>(value)) * 1'099'511'628'211u; };
  add(static_cast<i64>(shape.polygons.size()));
  for (const Polygon& polygon : shape.polygons) {
    add(polygon.corner_count);
    for (const Corner& corner : shape.corners_of(polygon)) {
      add(i64{corner.x} - shape.corners.front().x);
      add(i64{corner.y} - shape.corners.front().y);
      add(corner.height);
    }
  }
  return hash;
}

}  // namespace

void find_plane_order(const Shape& shape, std::vector<u32>& order) {
  constexpr u32 placed = UINT32_MAX;
  thread_local std::vector<u32> by_height, rank, waits_for, ready;
  thread_local std::vector<Cover> covers;
  const u32 count = static_cast<u32>(shape.polygons.size());
  by_height.resize(count);
  std::iota(by_height.begin(), by_height.end(), 0u);
  // The number breaks ties, so equal heights always sort alike. `rank` is the inverse: heights 5,
  // 2, 5 give the order 1, 0, 2 and the ranks 1, 0, 2.
  std::ranges::sort(by_height, {}, [&](u32 i) { return std::pair{shape.polygons[i].height, i}; });
  rank.resize(count);
  for (u32 i = 0; i < count; ++i) rank[by_height[i]] = i;

  find_covers(shape, covers);
  // Sorted so that all rules with one polygon below can be found by a binary search.
  std::ranges::sort(covers, {}, &Cover::below);
  // How many polygons must still be painted before this one, or `placed` once it is in the order.
  waits_for.assign(count, 0);
  for (const Cover& cover : covers) ++waits_for[cover.above];

  // Of those that wait for nothing the lowest goes first. Ranks in their own order already are such a heap.
  ready.clear();
  for (u32 i = 0; i < count; ++i)
    if (!waits_for[by_height[i]]) ready.push_back(i);
  order.clear();
  for (u32 lowest = 0; order.size() < count;) {
    // Nothing is free though some are left, so the lowest unplaced one goes next despite its
    // waiting. `lowest` only moves up, as placed polygons stay placed.
    if (ready.empty()) {  // they cover each other in a ring
      while (waits_for[by_height[lowest]] == placed) ++lowest;
      ready.push_back(lowest);
    }
    // The heap holds ranks, not polygon numbers, with the smallest on top. This moves it to the
    // back.
    std::ranges::pop_heap(ready, std::greater{});
    const u32 polygon = by_height[ready.back()];
    ready.pop_back();
    order.push_back(polygon);
    waits_for[polygon] = placed;
    for (const Cover& cover : std::ranges::equal_range(covers, polygon, {}, &Cover::below)) {
      // A polygon taken out of a ring may still be named by later rules. Without the test for
      // `placed` its mark would be counted down.
      if (waits_for[cover.above] == placed || --waits_for[cover.above]) continue;
      ready.push_back(rank[cover.above]);
      std::ranges::push_heap(ready, std::greater{});
    }
  }
}

void PlaneOrders::sort(Shape& shape, const void* unit) {
  constexpr std::size_t most_kept = 4096;
  // When the store is full, a unit not yet in it empties it all, and the orders are found again as
  // they are needed.
  if (kept_.size() >= most_kept && !kept_.contains(unit)) kept_.clear();
  KeptPlaneOrder& kept = kept_[unit];
  const u64 signature = signature_of(shape);
  // A new entry has an empty order, so the size test makes it be filled. It also keeps the numbers
  // below within the polygons.
  if (kept.signature != signature || kept.order.size() != shape.polygons.size()) {
    find_plane_order(shape, kept.order);
    kept.signature = signature;
    ++found_;
  }
  // Only the polygons change places. They name their corners by index, so the corners can stay.
  // The swap leaves the old list as the buffer for the next call.
  sorted_.clear();
  for (const u32 polygon : kept.order) sorted_.push_back(shape.polygons[polygon]);
  shape.polygons.swap(sorted_);
}

}  // namespace zq::app::full
