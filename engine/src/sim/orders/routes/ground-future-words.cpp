// The parts of a route search that decide how it goes on, as a flat list.
#include "sim/match-runtime/digests/state-words.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::ground_orders {

using match_runtime::StateWords;

std::vector<u32> SearchHeap::future_state_words() const {
  StateWords out;
  out.add(capacity, free_head, pending_pop, static_cast<u32>(nodes.size()));
  for (const Node& node : nodes) {
    // Free nodes are written too, since their positions link the free list and so decide which
    // slot the next insertion takes.
    out.add(node.position, node.payload.cell, node.payload.cost, node.payload.score, node.payload.extra);
  }
  out.add_all(heap);
  return std::move(out.words);
}

std::vector<u32> SearchWorker::future_state_words() const {
  StateWords out;
  out.words = heap.future_state_words();
  for (u32 place = 0; place < grid.cells.size(); ++place) {
    const SearchMapCell& cell = grid.cells[place];
    // Cells without flags are skipped, along with any direction or slot they still hold. As the
    // gaps don't show, each written cell starts with its place.
    if (cell.cell_flags != 0) out.add(place, cell.cell_flags, cell.direction, cell.heap_slot);
  }
  out.add_all(dirty);
  // The size goes ahead of the points, as routes of different length would otherwise shift all
  // that follows without a mark.
  out.add(static_cast<u32>(route.size()));
  for (const Waypoint& point : route) out.add(point.x, point.z);
  out.add_all(turn_cost);
  out.add_all(step_cost);
  out.add(start_x, start_z, found_cell, target_x, target_z, mapped_width, mapped_height, goal_threshold, spread, steps,
          heuristic_scale, player, search_flags);
  out.add_all(mapped_words);
  return std::move(out.words);
}

std::vector<u32> MovementMap::future_state_words() const {
  StateWords out;
  out.add(width, height, threshold, footprint_width, footprint_depth);
  out.add_all(cells);
  return std::move(out.words);
}

}  // namespace zq::sim::ground_orders
