/*
 * Cuts a quad into horizontal strips between its left and right sides. Both sides are followed
 * from the highest corner to the lowest, and each row mixes position, colour and texture place
 * along the two edges it meets. Rows lie closer together the faster the width changes, and are
 * left out where nothing shows.
 */
#include "app/drawing/full-tier/models/quad-strips.h"

#include <algorithm>
#include <cmath>

namespace zq::app::full {
namespace {

using card::Vertex;

// Corner numbers, which serve for the vertices too.
struct Edge {
  std::size_t from = 0, to = 0;
};
// The edges from the top corner down to the bottom one.
struct Side {
  // Three are needed when the highest and lowest corners are neighbours: one side is then a single
  // edge, the other the remaining three.
  std::array<Edge, 3> edges{};
  std::size_t count = 0, next = 0;

  const Edge& edge() const { return edges[next]; }
};

// A step of 1 walks forwards through the corners, and 3 walks backwards. Level edges at the top
// are skipped. An edge that rises, or is level after a falling one, gives an empty side, which
// makes the caller refuse the quad.
Side side_of(std::span<const Corner, 4> corners, std::size_t top, std::size_t bottom, std::size_t step) {
  Side side;
  for (std::size_t at = top; corners[at].y != corners[bottom].y; at = (at + step) % 4) {
    const std::size_t to = (at + step) % 4;
    if (corners[to].y > corners[at].y)
      side.edges[side.count++] = {at, to};
    else if (corners[to].y < corners[at].y || side.count)
      return {};
  }
  return side;
}

// At the end of the edge the lower vertex is taken as it is, so that rounding can't move the
// corner.
Vertex on_edge(const Vertex& from, const Vertex& to, f32 y) {
  const f32 part = std::clamp((y - from.y) / (to.y - from.y), 0.0f, 1.0f);
  const auto mix = [part](f32 a, f32 b) { return part < 1 ? a + (b - a) * part : b; };
  const card::Colour &a = from.colour, &b = to.colour;
  return {mix(from.x, to.x),
          y,
          {mix(a.r, b.r), mix(a.g, b.g), mix(a.b, b.b), mix(a.a, b.a)},
          mix(from.u, to.u),
          mix(from.v, to.v)};
}

}  // namespace

bool walk_strips(std::span<const Corner, 4> corners, std::span<const Vertex, 4> vertices, f32 top, f32 bottom,
                 std::vector<Vertex>& strip_vertices, std::vector<u32>& strip_indices) {
  // Two triangles already run the texture evenly over a parallelogram: in (0, 0), (4, 1), (5, 5),
  // (1, 4) both diagonals add up to (5, 5).
  const bool parallelogram = corners[0].x + corners[2].x == corners[1].x + corners[3].x &&
                             corners[0].y + corners[2].y == corners[1].y + corners[3].y;
  if (parallelogram) return false;
  const auto highest = static_cast<std::size_t>(std::ranges::min_element(corners, {}, &Corner::y) - corners.begin());
  const auto lowest = static_cast<std::size_t>(std::ranges::max_element(corners, {}, &Corner::y) - corners.begin());
  // The corners must run clockwise, or left and right change places.
  Side left = side_of(corners, highest, lowest, 3), right = side_of(corners, highest, lowest, 1);
  if (!left.count || !right.count) return false;

  const std::size_t began = strip_vertices.size();
  // Adds a left and a right vertex, then joins them to the row before with two triangles. The
  // first row has none before it, and a strip without width at both ends is left out.
  const auto add_row = [&](f32 y) {
    const u32 n = static_cast<u32>(strip_vertices.size());
    for (const Side* side : {&left, &right})
      strip_vertices.push_back(on_edge(vertices[side->edge().from], vertices[side->edge().to], y));
    const auto open = [&](u32 row) { return strip_vertices[row + 1].x > strip_vertices[row].x; };
    if (n > began && (open(n - 2) || open(n)))
      strip_indices.insert(strip_indices.end(), {n - 2, n - 1, n + 1, n - 2, n + 1, n});
  };
  const auto slope = [&](const Edge& edge) {
    return static_cast<f32>(corners[edge.to].x - corners[edge.from].x) /
           static_cast<f32>(corners[edge.to].y - corners[edge.from].y);
  };

  add_row(vertices[highest].y);
  while (left.next < left.count && right.next < right.count) {
    // Whole map rows decide which edges end here, so that two corners on one row are passed
    // together. The vertices' own heights place the row.
    const i32 end_row = std::min(corners[left.edge().to].y, corners[right.edge().to].y);
    const f32 end = std::min(vertices[left.edge().to].y, vertices[right.edge().to].y);
    // A new row for each pixel that the quad gets wider or narrower by, through the middles of the target's pixels.
    if (const f32 widening = std::abs(slope(left.edge()) - slope(right.edge())); widening > 0) {
      // A width that changes by 0.25 a row needs a new row every 4 pixels. From 1 upwards it is
      // every pixel.
      const f32 spacing = std::max(std::floor(1 / widening), 1.0f), last = std::min(bottom + spacing, end);
      // Starts at the next pixel middle below the last row: 10 leads to 10.5, and 10.5 to 11.5.
      // Rows more than one spacing above the visible part are skipped.
      for (f32 y = std::floor(std::max(top - spacing, strip_vertices.back().y) - 0.5f) + 1.5f; y < last; y += spacing)
        add_row(y);
    }
    add_row(end);
    // At least one side moves on each time, so the loop ends.
    for (Side* side : {&left, &right}) side->next += corners[side->edge().to].y == end_row;
  }
  return true;
}

}  // namespace zq::app::full
