/*
 * Bounds the distance between two surfaces from both sides by walking their triangle hierarchies
 * together. Node pairs wait on a stack with a lower bound, and those too far apart to matter are
 * dropped whole. Triangles that remain go through dearer and dearer tests, and the closest look
 * lowers the upper bound, which lets more be dropped. Contacts are recorded as they are found and
 * a summary comes last.
 */
#include "checks/motion/clearance/pair-search.h"

#include "checks/motion/clearance/allowed-regions.h"
#include "checks/motion/geometry/triangle-contact.h"
#include "checks/motion/geometry/witness-bounds.h"

namespace zq::app::motion_clearance {
namespace {

using namespace local_control;

Node count(u64 value) { return integer(static_cast<i64>(value)); }

std::string name_of(const MeshSample& sample) {
  using std::to_string;
  return "unit " + to_string(sample.unit_id) + " object " + to_string(sample.object_index) + " surface " +
         to_string(sample.surface_index);
}

struct Search {
  struct Pending {
    u64 node_a = 0, node_b = 0;
    double lower = 0;
  };

  // What lies beyond a bound that settles cannot change the result.
  bool settles(double lower) const { return lower > result.witness && tick.limits.cleared_by(lower); }

  Pending pending(u64 node_a, u64 node_b) const {
    return {node_a, node_b, TriangleHierarchy::adaptive_distance_lower(tree_a, node_a, tree_b, node_b)};
  }

  Node heading(std::string_view kind) const {
    return object({{"tick", count(tick.tick)},
                   {"kind", string(kind)},
                   {"unit_a", count(a.unit_id)},
                   {"unit_b", count(b.unit_id)},
                   {"object_a", count(a.object_index)},
                   {"object_b", count(b.object_index)},
                   {"surface_a", count(a.surface_index)},
                   {"surface_b", count(b.surface_index)}});
  }

  void put_geometry(Node& line) const {
    put(line, "geometry_a", string(a.geometry_sha256));
    put(line, "geometry_b", string(b.geometry_sha256));
  }

  void fail() { tick.ok = result.ok = false; }

  // Only a possible contact between two pieces can be exempt; terrain and degenerate triangles
  // cannot. Even an exempt contact fails while the limits are unreviewed, and it still counts as a
  // contact, which keeps the pair from being stored as separated.
  void report_contact(Contact contact, u64 i, u64 j) {
    const bool possible = contact == Contact::possible;
    const bool allowed = possible && !a.terrain && !b.terrain && region_allows(tick.fixture, a, i, b, j);
    Node line = heading(possible ? "possible-contact" : "degenerate-contact");
    put(line, "triangle_a", count(i));
    put(line, "triangle_b", count(j));
    put_geometry(line);
    put(line, "regional_candidate", boolean(allowed));
    record(line);
    if (!allowed || !tick.limits.reviewed) fail();
    ++result.contacts;
  }

  void examine_closely(u64 i, u64 j) {
    ++result.narrow_calls;
    // The count runs over all pairs of the tick. With a limit of 1000 the 1001st close look
    // throws, and the search ends without a summary.
    if (++tick.narrow_calls > tick.most_narrow_calls)
      throw std::runtime_error("motion candidate triangle-pair bound exceeded at " + name_of(a) + " versus " +
                               name_of(b));
    const Triangle &first = tree_a.triangles[i], &second = tree_b.triangles[j];
    // The distance between any two triangles caps the distance between the surfaces, so the
    // smallest found so far is kept.
    result.witness = std::min(result.witness, surface_witness_upper(first, second));
    const Contact contact = intersection(first, second);
    const double estimate = distance_estimate(first, second, contact);
    // On a tie the pair found first stays the nearest.
    if (estimate < least_estimate) least_estimate = estimate, nearest = {i, j};
    const ClearanceLimits& limits = tick.limits;
    if (contact != Contact::disjoint)
      report_contact(contact, i, j);
    else if (limits.reviewed && estimate - limits.comparison_error < limits.minimum_separation)
      fail();
  }

  // From the cheapest bound to the dearest.
  void examine(u64 i, u64 j) {
    const auto settled = [this](double lower) { return settles(lower); };
    const double box = box_distance_lower(tree_a.boxes[i], tree_b.boxes[j]);
    // The dearer separation test is skipped when the boxes alone settle the pair.
    const double apart =
        settles(box) ? box : triangle_separation_lower(tree_a.triangles[i], tree_b.triangles[j], settled);
    if (settles(apart))
      ++triangle_rejections;
    else
      examine_closely(i, j);
    // Both values are lower bounds for this pair, so the larger one holds: 0.2 from the boxes and
    // 0.5 from the triangles give 0.5. The surfaces as a whole can claim no more than the smallest
    // such value, so rejected pairs count too.
    result.certified = std::min(std::max(apart, box), result.certified);
  }

  void descend() {
    std::array<Pending, 64> stack;
    std::size_t depth = 0;
    // The count sits in the loop header so that the steps that continue early are counted too.
    for (stack[depth++] = pending(0, 0); depth; ++visits) {
      const Pending top = stack[--depth];
      // The bound was computed when the pair was pushed, but the witness may have dropped since,
      // so it is tested afresh.
      if (settles(top.lower)) {
        ++node_rejections;
        // A dropped subtree was not looked into; its bound must still lower the certified
        // distance, or the claim would be too high.
        result.certified = std::min(result.certified, top.lower);
        continue;
      }
      const auto &x = tree_a.nodes.at(top.node_a), &y = tree_b.nodes.at(top.node_b);
      if (x.leaf() && y.leaf()) {
        // Leaf ranges are positions in the order list, which gives the real triangle numbers.
        for (u64 i = x.first; i < x.last; ++i)
          for (u64 j = y.first; j < y.last; ++j) examine(tree_a.order.at(i), tree_b.order.at(j));
        continue;
      }
      // Each split takes one pair off and puts two back, so room for both is checked before
      // anything is written.
      if (depth + 2 > stack.size()) throw std::runtime_error("motion hierarchy stack bound exceeded");
      // Splits the larger node, and never a leaf: sizes 8 and 20 split b, equal sizes split a.
      const bool split_b = x.leaf() || (!y.leaf() && x.size() < y.size());
      Pending next = split_b ? pending(top.node_a, y.left) : pending(x.left, top.node_b);
      Pending later = split_b ? pending(top.node_a, y.right) : pending(x.right, top.node_b);
      // The nearer pair is pushed last and so handled first. That lowers the witness early and
      // lets more of the farther pairs be dropped.
      if (later.lower < next.lower) std::swap(next, later);
      stack[depth++] = later;
      stack[depth++] = next;
    }
  }

  Node summary() const {
    Node line = heading("surface-pair-minimum");
    put(line, "terrain_pair", boolean(a.terrain || b.terrain));
    put_geometry(line);
    put(line, "minimum_distance_estimate", millionths(least_estimate));
    put_bound(line, "certified_distance_lower_bound", result.certified);
    put(line, "new_narrow_calls", count(result.narrow_calls));
    put(line, "tick_narrow_calls_so_far", count(tick.narrow_calls));
    put_bound(line, "geometric_witness_upper_bound", result.witness);
    put(line, "hierarchy_node_pair_visits", count(visits));
    put(line, "hierarchy_node_pair_rejections", count(node_rejections));
    put(line, "triangle_bound_rejections", count(triangle_rejections));
    put(line, "triangle_a", count(nearest[0]));
    put(line, "triangle_b", count(nearest[1]));
    put(line, "conservative_contacts", count(result.contacts));
    return line;
  }

  // These references are filled in order by the braces in the function below, so their order
  // matters. They are borrowed for the length of one search.
  TickClearance& tick;
  const MeshSample &a, &b;
  const TriangleHierarchy &tree_a, &tree_b;
  const std::function<void(const Node&)>& record;

  // The witness starts at infinity, and no bound exceeds that, so nothing can be dropped until one
  // pair of triangles has been examined closely.
  PairResult result{};
  double least_estimate = infinity;
  std::array<u64, 2> nearest{};  // the triangles of that estimate
  u64 visits = 0, node_rejections = 0, triangle_rejections = 0;
};

}  // namespace

PairResult search_pair(TickClearance& tick, const MeshSample& a, const TriangleHierarchy& tree_a, const MeshSample& b,
                       const TriangleHierarchy& tree_b, const std::function<void(const Node&)>& record) {
  Search search{tick, a, b, tree_a, tree_b, record};
  search.descend();
  record(search.summary());
  return search.result;
}

// The rounded value loses digits, so the exact bits go beside it as decimal text; 1.0 gives
// 4607182418800017408.
void put_bound(Node& record, const std::string& name, double value) {
  put(record, name, millionths(value));
  put(record, name + "_float64_bits", string(std::to_string(std::bit_cast<u64>(value))));
}

}  // namespace zq::app::motion_clearance
