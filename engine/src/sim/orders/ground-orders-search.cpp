// Route search: one unit, one map, slice after slice.
#include "base/unwritten.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/ground-search.h"

namespace zq::sim::ground_orders {

// Holds the parts of the route search: the cell grid, the heap of open nodes, the worker that uses
// both, and free functions for paths and setup. Each body hands its own name to unwritten and does
// nothing else, so no grid is allocated and no route is published here. Functions with a result
// have no return statement and rely on unwritten not coming back.
void SearchCellGrid::allocate(u32, u32) { unwritten("SearchCellGrid::allocate"); }
u32 SearchHeap::insert(const Payload&) { unwritten("SearchHeap::insert"); }
// The return type stands after the parameter list, where names are looked up inside the class, so
// Payload needs no SearchHeap:: before it.
auto SearchHeap::peek() -> Payload { unwritten("SearchHeap::peek"); }
void SearchHeap::pop() { unwritten("SearchHeap::pop"); }
void SearchHeap::decrease_key(u32) { unwritten("SearchHeap::decrease_key"); }
void SearchHeap::remove_slot(u32) { unwritten("SearchHeap::remove_slot"); }
void SearchHeap::reset_open_set() { unwritten("SearchHeap::reset_open_set"); }
bool SearchHeap::reserve(i32) { unwritten("SearchHeap::reserve"); }
u32 SearchHeap::allocate_slot() { unwritten("SearchHeap::allocate_slot"); }
i32 SearchHeap::position(u32) const { unwritten("SearchHeap::position"); }
// Returns a reference, as payload does, so a caller can change the entry in place and must not
// keep it once the storage moves.
auto SearchHeap::node(u32) -> Node& { unwritten("SearchHeap::node"); }
auto SearchHeap::payload(u32) -> Payload& { unwritten("SearchHeap::payload"); }
void SearchHeap::sift_up(u32) { unwritten("SearchHeap::sift_up"); }
void SearchHeap::sift_down(u32) { unwritten("SearchHeap::sift_down"); }
void SearchHeap::place(u32, u32) { unwritten("SearchHeap::place"); }
void SearchHeap::remove_at(u32) { unwritten("SearchHeap::remove_at"); }
// Gives a pointer, which can be null, while at gives a reference and so has no way to answer that
// there is no cell.
auto SearchWorker::cell(i32, i32) -> SearchMapCell* { unwritten("SearchWorker::cell"); }
bool SearchWorker::in_map(i32, i32) const { unwritten("SearchWorker::in_map"); }
auto SearchWorker::at(i32, i32) -> SearchMapCell& { unwritten("SearchWorker::at"); }
void SearchWorker::mark_dirty(u32) { unwritten("SearchWorker::mark_dirty"); }
void SearchWorker::clear_dirty() { unwritten("SearchWorker::clear_dirty"); }
void SearchWorker::mark_goal(i32, i32) { unwritten("SearchWorker::mark_goal"); }
u8 SearchWorker::classify(i32, i32) const { unwritten("SearchWorker::classify"); }
i32 SearchWorker::heuristic(i32, i32) const { unwritten("SearchWorker::heuristic"); }
u32 SearchWorker::begin(const SearchRecord&, SearchBegin&, std::span<const u16>) { unwritten("SearchWorker::begin"); }
i32 SearchWorker::seed_wall_follow() { unwritten("SearchWorker::seed_wall_follow"); }
void SearchWorker::expand_neighbor(const SearchHeap::Payload&, u32, u32) { unwritten("SearchWorker::expand_neighbor"); }
bool SearchWorker::expand_best() { unwritten("SearchWorker::expand_best"); }
u32 SearchWorker::advance_slice() { unwritten("SearchWorker::advance_slice"); }
void SearchWorker::publish_route() { unwritten("SearchWorker::publish_route"); }
void SearchWorker::fail_empty() { unwritten("SearchWorker::fail_empty"); }
bool crossed_start_goal_axis(i32, i32, i32, i32, i32, i32) { unwritten("crossed_start_goal_axis"); }
// The waypoints come back by value and belong to the caller, while the bytes in the span are only
// borrowed.
std::vector<Waypoint> reconstruct_search_path(u32, u32, u32, u32, i16, i16, std::span<const u8>) {
  unwritten("reconstruct_search_path");
}
void install_turn_tables(SearchWorker&) { unwritten("install_turn_tables"); }
void clear_dirty_cells(SearchCellGrid&, std::vector<u32>&) { unwritten("clear_dirty_cells"); }
// Heap, grid and dirty list come in by reference, so they stay the caller's and must outlive the
// call.
void construct_search(SearchHeap&, SearchCellGrid&, std::vector<u32>&, SearchPlayerJobState&, u32, u32) {
  unwritten("construct_search");
}

}  // namespace zq::sim::ground_orders
