/*
 * Sorts a set of triangles into a binary tree and gives lower bounds for the distance between two
 * nodes or two triangles. The bounds rest on projection: the gap between two shadows on a line,
 * divided by the length of the line's direction, cannot exceed the true distance, so the largest
 * of several such quotients is still a bound. The constructor projects the triangles on the fixed
 * directions, then `build` joins those intervals node by node. Rounding leans one way throughout:
 * gaps and quotients down, lengths up.
 */
#include "checks/motion/geometry/triangle-hierarchy.h"

#include <numeric>
#include <stdexcept>

namespace zq::app::motion_clearance {
namespace {

// Rounding may tilt the result a little, which does no harm: the projections are made on exactly
// the direction returned, and a gap along any direction gives a bound.
Point plain_cross(const Point& u, const Point& w) {
  return {u[1] * w[2] - u[2] * w[1], u[2] * w[0] - u[0] * w[2], u[0] * w[1] - u[1] * w[0]};
}

void include(Box& box, const Box& other) {
  for (int axis = 0; axis < 3; ++axis) {
    box.lo[axis] = std::min(box.lo[axis], other.lo[axis]);
    box.hi[axis] = std::max(box.hi[axis], other.hi[axis]);
  }
}

// Of equally long axes the first wins: extents of 2, 5 and 5 give axis 1.
int longest_axis(const Box& box) {
  const Point extent = minus(box.hi, box.lo);
  return static_cast<int>(std::ranges::max_element(extent) - extent.begin());
}

// Too great a length only lowers the quotients it divides, so each step rounds up.
double direction_length_upper(const Point& d) {
  return up(std::sqrt(up(up(up(d[0] * d[0]) + up(d[1] * d[1])) + up(d[2] * d[2]))));
}

}  // namespace

Box box_of(const Triangle& triangle) {
  Box box{triangle[0], triangle[0]};
  for (const Point& vertex : triangle) include(box, {vertex, vertex});
  return box;
}

TriangleHierarchy::TriangleHierarchy(std::span<const Box> triangle_boxes, std::span<const Triangle> all)
    : boxes(triangle_boxes), triangles(all) {
  // An empty set must stop here: `2 * order.size() - 1` would wrap round, and `build` reads
  // `order[first]` at once.
  if (boxes.empty()) throw std::runtime_error("empty motion triangle hierarchy");
  if (boxes.size() != triangles.size()) throw std::runtime_error("motion hierarchy geometry size mismatch");
  if (boxes.size() > nodes.max_size() / 2) throw std::runtime_error("motion hierarchy node bound exceeded");
  // `build` reads these for a triangle at each level of the tree, so they are worked out once and
  // before it runs.
  slabs.resize(triangles.size());
  for (std::size_t t = 0; t < triangles.size(); ++t) {
    for (std::size_t d = 0; d < directions.size(); ++d) slabs[t][d] = projection(triangles[t], exactly(directions[d]));
  }
  order.resize(triangles.size());
  std::iota(order.begin(), order.end(), 0);
  // A binary tree with n leaves has 2n - 1 nodes, so 5 triangles need 9. `build` holds a reference
  // to its node across the calls that add its children, and a reallocation would leave that
  // reference dangling.
  nodes.reserve(2 * order.size() - 1);
  build(0, order.size());
}

// Makes the node for `order[first, last)`, which must not be empty, and returns its index. The
// node is added before its children, so the root gets index 0.
std::uint64_t TriangleHierarchy::build(std::uint64_t first, std::uint64_t last) {
  const std::uint64_t number = nodes.size();
  Node& node = nodes.emplace_back();  // room for all of them is reserved
  node.first = first, node.last = last;
  node.box = boxes[order[first]];
  for (std::uint64_t i = first; i < last; ++i) {
    include(node.box, boxes[order[i]]);
    for (std::size_t d = 0; d < directions.size(); ++d) node.slabs[d] = hull(node.slabs[d], slabs[order[i]][d]);
  }
  add_frames(node);
  if (node.size() == 1) return number;

  const int axis = longest_axis(node.box);
  // With two triangles or more neither half is empty: 5 split into 2 and 3. Splitting by count
  // keeps the recursion shallow even when all the boxes coincide.
  const std::uint64_t middle = first + node.size() / 2;
  // The sum of both ends is twice the box's centre, which sorts just as well. The index settles
  // ties, so no two keys are equal.
  const auto key = [&](std::uint64_t t) { return std::pair{boxes[t].lo[axis] + boxes[t].hi[axis], t}; };
  // Only the node's own stretch of `order` is shuffled, so the ranges of its ancestors still hold
  // the same triangles.
  std::nth_element(order.begin() + first, order.begin() + middle, order.begin() + last,
                   [&](std::uint64_t p, std::uint64_t q) { return key(p) < key(q); });
  node.left = build(first, middle);
  node.right = build(middle, last);
  return number;
}

// Takes the first triangle's normal, its longest edge and the direction in its plane square to
// that edge. A node that is too large, or a direction that is not finite, keeps the placeholder
// span of 0 to 0, which `adaptive_distance_lower` must not use.
void TriangleHierarchy::add_frames(Node& node) const {
  const auto& [a, b, c] = triangles[order[node.first]];
  const std::array edges = {minus(b, a), minus(c, a), minus(c, b)};
  node.edge.direction = std::ranges::max(edges, {}, [](const Point& edge) { return dot(edge, edge); });
  node.normal.direction = plain_cross(edges[0], edges[1]);
  node.edge_normal.direction = plain_cross(node.normal.direction, node.edge.direction);
  for (Frame* frame : {&node.normal, &node.edge, &node.edge_normal}) {
    if (node.size() <= most_framed && finite(frame->direction)) frame->span = span_of(node, frame->direction);
  }
}

Interval TriangleHierarchy::span_of(const Node& node, const Point& direction) const {
  Interval span;
  for (std::uint64_t i = node.first; i < node.last; ++i)
    span = hull(span, projection(triangles[order[i]], exactly(direction)));
  return span;
}

// Combines the gaps of the three axes as sides of a right angle: gaps of 3, 4 and 0 give 5, or a
// shade less through rounding.
double box_distance_lower(const Box& a, const Box& b) {
  double sum = 0;
  for (int axis = 0; axis < 3; ++axis) {
    const double apart = gap({a.lo[axis], a.hi[axis]}, {b.lo[axis], b.hi[axis]});
    sum = toward_zero(toward_zero(apart * apart) + sum);
  }
  return toward_zero(std::sqrt(sum));
}

double TriangleHierarchy::distance_lower(const Node& a, const Node& b) {
  double bound = box_distance_lower(a.box, b.box);
  for (std::size_t d = 0; d < directions.size(); ++d) {
    // The directions are not of unit length: a gap of 2 along {1, 1, 0} is a distance of about
    // 1.414. Starting from the box bound and taking the larger means that no direction can weaken
    // the result.
    bound = std::max(bound, down(gap(a.slabs[d], b.slabs[d]) / up(std::sqrt(dot(directions[d], directions[d])))));
  }
  return bound;
}

// The owner's spans are stored, but the other node must be projected on the owner's directions for
// each call. With at most 64 triangles on either side and three directions each, that is at most
// 384 projections.
double TriangleHierarchy::adaptive_distance_lower(const TriangleHierarchy& in_a, std::uint64_t i,
                                                  const TriangleHierarchy& in_b, std::uint64_t j) {
  const Node &a = in_a.nodes.at(i), &b = in_b.nodes.at(j);
  double bound = distance_lower(a, b);
  if (a.size() > most_framed || b.size() > most_framed) return bound;
  const auto try_frames = [&](const Node& owner, const TriangleHierarchy& in_other, const Node& other) {
    for (const Frame* frame : {&owner.normal, &owner.edge, &owner.edge_normal}) {
      const double length = direction_length_upper(frame->direction);
      // Written so that NaN fails as well. This passes over the directions that `add_frames` found
      // not finite and left without a real span.
      if (!(length > 0 && length < infinity)) continue;
      bound = std::max(bound, down(gap(frame->span, in_other.span_of(other, frame->direction)) / length));
    }
  };
  try_frames(a, in_b, b);
  try_frames(b, in_a, a);
  return bound;
}

// Whenever something overflows or a normal may vanish the answer is 0, which is a valid lower
// bound for any pair.
double triangle_separation_lower(const Triangle& t1, const Triangle& t2, const std::function<bool(double)>& stop) {
  constexpr int axis_count = 17;
  if (!finite(t1) || !finite(t2)) return 0;
  const auto e1 = edges_of(t1), e2 = edges_of(t2);
  const IntervalVector n1 = cross(e1[0], e1[1]), n2 = cross(e2[0], e2[1]);
  if (may_vanish(n1) || may_vanish(n2)) return 0;
  // Numbers the axes: 0 and 1 are the normals, 2 to 7 lie in the planes square to the edges, 8 to
  // 16 pair an edge of one with an edge of the other. For k = 12 these are `e1[1]` and `e2[1]`.
  const auto axis_of = [&](int k) {
    if (k < 2) return k == 0 ? n1 : n2;
    if (k < 8) return k < 5 ? cross(n1, e1[k - 2]) : cross(n2, e2[k - 5]);
    return cross(e1[(k - 8) / 3], e2[(k - 8) % 3]);
  };
  double bound = 0;
  for (int k = 0; k < axis_count; ++k) {
    const IntervalVector axis = axis_of(k);
    const double length = length_upper(axis);
    const Interval i1 = projection(t1, axis), i2 = projection(t2, axis);
    const double apart = gap(i1, i2);
    if (!std::isfinite(length) || !finite(i1) || !finite(i2) || !std::isfinite(apart)) return 0;
    bound = std::max(bound, down(apart / length));
    // Stopping early leaves a valid bound, only perhaps a lower one than the remaining axes would
    // give.
    if (stop(bound)) break;
  }
  return bound;
}

}  // namespace zq::app::motion_clearance
