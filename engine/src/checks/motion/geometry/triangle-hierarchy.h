// Triangle hierarchy, and bounds that the true distance between two sets of triangles never falls below.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "checks/motion/geometry/intervals.h"

namespace zq::app::motion_clearance {

// It does not own its triangles and their boxes, and never changes.
class TriangleHierarchy {
 public:
  static constexpr std::array<Point, 10> directions = {{{1, 1, 0},
                                                        {1, -1, 0},
                                                        {1, 0, 1},
                                                        {1, 0, -1},
                                                        {0, 1, 1},
                                                        {0, 1, -1},
                                                        {1, 1, 1},
                                                        {1, 1, -1},
                                                        {1, -1, 1},
                                                        {1, -1, -1}}};
  static constexpr std::uint64_t no_node = ~std::uint64_t{0};
  static constexpr std::uint64_t most_framed = 64;  // triangles of a node that has spans
  using Slabs = std::array<Interval, directions.size()>;

  // A direction of the node's first triangle, and how far all its triangles reach along it.
  struct Frame {
    Point direction{};
    Interval span{0, 0};
  };

  struct Node {
    Box box;
    Slabs slabs;
    Frame normal, edge, edge_normal;
    std::uint64_t first = 0, last = 0;  // of `order`
    std::uint64_t left = no_node, right = no_node;

    bool leaf() const { return left == no_node; }
    std::uint64_t size() const { return last - first; }
  };

  TriangleHierarchy(std::span<const Box> triangle_boxes, std::span<const Triangle> all);  // throws when empty

  static double distance_lower(const Node& a, const Node& b);
  // Often sharper for small nodes, and dearer.
  static double adaptive_distance_lower(const TriangleHierarchy& a, std::uint64_t i, const TriangleHierarchy& b,
                                        std::uint64_t j);

  std::span<const Box> boxes;
  std::span<const Triangle> triangles;
  std::vector<std::uint64_t> order;
  std::vector<Node> nodes;  // the root first; a leaf has one triangle
  std::vector<Slabs> slabs;

 private:
  std::uint64_t build(std::uint64_t first, std::uint64_t last);
  void add_frames(Node& node) const;
  Interval span_of(const Node& node, const Point& direction) const;
};

Box box_of(const Triangle& triangle);
double box_distance_lower(const Box& a, const Box& b);

// Tries separating axes until `stop` is content with the bound so far. 0 for a triangle without area.
double triangle_separation_lower(const Triangle& t1, const Triangle& t2, const std::function<bool(double)>& stop);

}  // namespace zq::app::motion_clearance
