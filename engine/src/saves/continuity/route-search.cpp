// Continuity of routes: whose turn it is to search, and the search that is under way.
#include <algorithm>
#include <cstdlib>

#include "saves/continuity/blocks.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::data::persist::continuity {
namespace {

using namespace sim::ground_orders;

// --- Turns ---

constexpr u32 jobs_version = 1;
// No setting or mod asks for more in a tick, and no search owes more than a map has plots.
constexpr u32 most_steps = 8'000'000;
constexpr i32 most_credit = longest_map_side * longest_map_side;

// The order is the saved layout: the credits of all players, then all picks, then all heuristic
// scales, not player by player. A change here also changes the 185 bytes that read_jobs insists
// on.
void visit_jobs(auto& jobs, auto value) {
  value(jobs.current_player);
  for (auto& word : jobs.unit_cursor) value(word);
  for (auto* words : {&jobs.credit, &jobs.picks, &jobs.heuristic_scale}) {
    for (auto& word : *words) value(word);
  }
  value(jobs.tick_count, jobs.budget, jobs.base_scale, jobs.last_cost, jobs.job_scale);
}

void write_jobs(const Match& match, RuntimeBytesWriter& out) {
  out.add(jobs_version);
  visit_jobs(match.routes->search_jobs.jobs, adding_to(out));
}

Restoration read_jobs(Bytes bytes, const MatchOutline& outline) {
  // An exact size, version included, so nothing can be left over and no end check follows.
  need(bytes.size() == 185, "the saved path-search scheduler has an invalid size");
  RuntimeBytesReader in{bytes, "the saved path-search scheduler is truncated"};
  need(in.get<u32>() == jobs_version, "the saved path-search scheduler version is unsupported");
  SearchPlayerJobState jobs;
  visit_jobs(jobs, reading_from(in));
  // A cursor counts from 0 within a player's units, whoever the player is, while unit numbers
  // begin at 1. So it is tested as a unit of player 0: cursor 0 as unit 1, cursor 7 as unit 8.
  const auto own_unit = [&](u32 cursor) { return outline.belongs(cursor + 1, 0); };
  need(jobs.current_player < player_count && std::ranges::all_of(jobs.unit_cursor, own_unit),
       "the saved path-search scheduler cursor is invalid");
  // Credit may be negative, down to minus most_credit. It is widened to i64 first because the
  // lowest i32 has no positive counterpart in 32 bits.
  need(jobs.budget <= most_steps &&
           std::ranges::all_of(jobs.credit, [](i32 credit) { return std::abs(i64{credit}) <= most_credit; }),
       "the saved path-search scheduler budget is invalid");
  return [jobs](Match& match) { match.routes->search_jobs.jobs = jobs; };
}

// --- The search that is under way ---

constexpr const char* invalid_search = "the saved route search is invalid";

// The grid is left out of the worker and kept as its size and a list of touched cells, since it
// can be built only once the match is there.
struct Search {
  u16 unit = 0;
  u32 width = 0, height = 0;
  SearchWorker worker;  // without its grid
  std::vector<std::pair<u32, SearchMapCell>> cells;
};

void visit_worker(auto& w, auto value) {
  value(w.start_x, w.start_z, w.target_x, w.target_z, w.goal_threshold, w.spread, w.heuristic_scale, w.player,
        w.search_flags, w.heap.free_head, w.heap.pending_pop);
}
// Five values that read_search counts as 20 bytes in node_bytes; the two must change together.
void visit_node(auto& node, auto value) {
  value(node.position, node.payload.cell, node.payload.cost, node.payload.score, node.payload.extra);
}

void write_search(const Match& match, RuntimeBytesWriter& out) {
  // With no search under way the block stays empty.
  if (!match.routes->search_jobs.controller.unit) return;
  const SearchWorker& worker = match.routes->search_jobs.worker;
  out.add(match.routes->search_jobs.controller.unit->legacy.index, worker.grid.width, worker.grid.height);
  visit_worker(worker, adding_to(out));
  out.add(static_cast<u32>(worker.heap.nodes.size()));
  for (const auto& node : worker.heap.nodes) visit_node(node, adding_to(out));
  out.add(static_cast<u32>(worker.heap.heap.size()));
  for (const u32 slot : worker.heap.heap) out.add(slot);
  // Cells without flags are skipped, and each one written carries its place, so an early search on
  // a large map stays small. The list has no count and must stay last, as the reader takes cells
  // to the end.
  for (u32 place = 0; place < worker.grid.cells.size(); ++place) {
    const SearchMapCell& cell = worker.grid.cells[place];
    if (cell.cell_flags != 0) out.add(place, cell.cell_flags, cell.direction, cell.heap_slot);
  }
}

// Every node is in the heap where it says, or else once on the list of free ones.
void check_heap(const Search& search) {
  const SearchHeap& heap = search.worker.heap;
  for (u32 position = 0; position < heap.heap.size(); ++position) {
    // This also refuses a slot that is in the heap twice: slot 5 at places 0 and 3 can report just
    // one of them. The comparison is cmp_equal because position may be negative.
    need(std::cmp_equal(heap.position(heap.heap[position]), position), invalid_search);
    const u32 cell = heap.nodes[heap.heap[position]].payload.cell;
    // A cell packs its column in the low 16 bits and its row above them: 0x00030005 is column 5,
    // row 3.
    need((cell & 0xFFFF) < search.width && cell >> 16 < search.height, invalid_search);
  }
  std::size_t known = heap.heap.size();
  // In a free node, position is the slot of the next free one, and a negative number ends the
  // list. The count starts with the nodes in the heap, so a ring runs out: of 6 nodes with 4 in
  // the heap, the third free one makes 7 and is refused.
  for (i32 slot = heap.free_head; slot >= 0; slot = heap.nodes[slot].position) {
    need(slot < std::ssize(heap.nodes) && heap.position(static_cast<u32>(slot)) < 0 && ++known <= heap.nodes.size(),
         invalid_search);
  }
}

// When its unit or goal did not come back, the search is given up, and begins anew in its turn.
void restore_search(Match& match, const Search& saved) {
  GroundRuntime* ground = lives(match, saved.unit) ? match.movement->ground_runtimes[saved.unit].get() : nullptr;
  auto* kept = ground ? movement_class_map(match, ground->movement_class) : nullptr;
  // Not an error, so nothing is thrown and the match is left as it was. The saved places are plain
  // indexes, which fit only a map of the same width and height.
  if (!kept || !ground->navigation.goal || kept->map->width != saved.width || kept->map->height != saved.height) return;

  SearchWorker& worker = match.routes->search_jobs.worker = saved.worker;
  SearchHeap unused_heap;
  SearchPlayerJobState unused_jobs;
  // The unused heap and jobs are handed over in place of the real ones, so that building the grid
  // cannot disturb the heap just copied or the turns of the players.
  construct_search(unused_heap, worker.grid, worker.dirty, unused_jobs, saved.width, saved.height);
  for (const auto& [place, cell] : saved.cells) {
    worker.grid.cells[place] = cell;
    worker.mark_dirty(place);
  }
  install_turn_tables(worker);
  worker.heap.reserve(static_cast<i32>(worker.heap.nodes.size()));
  // What the worker borrows from a match is not in the block; it is taken from the one being
  // restored.
  worker.mapped_words = match.knowledge->sight_grid.mapped;
  worker.mapped_width = match.land->spatial_world.width;
  worker.mapped_height = match.land->spatial_world.height;
  worker.record = {&match.unit_views[saved.unit], &ground->navigation, ground->navigation.goal, &*kept->map};
  // Comes last, because the controller is handed the record filled in just above.
  match.routes->search_jobs.controller.begin(worker.record);
}

Restoration read_search(Bytes bytes, const MatchOutline&) {
  constexpr std::size_t node_bytes = 20;
  constexpr i32 widest_spread = 4;
  RuntimeBytesReader in{bytes, "the saved route search is truncated"};
  Search search;
  SearchWorker& worker = search.worker;
  in.read(search.unit, search.width, search.height);
  visit_worker(worker, reading_from(in));
  // Bounding the sides first also keeps width times height, used for the cells below, from
  // overflowing: the square of longest_map_side fits an i32.
  need(search.width <= longest_map_side && search.height <= longest_map_side && worker.player < player_count &&
           worker.spread >= 0 && worker.spread <= widest_spread,
       invalid_search);
  worker.heap.nodes.resize(read_count(in, node_bytes, invalid_search));
  for (auto& node : worker.heap.nodes) visit_node(node, reading_from(in));
  worker.heap.heap.resize(read_count(in, sizeof(u32), invalid_search));
  for (u32& slot : worker.heap.heap) in.read(slot);
  // Needs the map size, the nodes and the heap order, so it cannot move further up.
  check_heap(search);
  while (in.left()) {
    auto& [place, cell] = search.cells.emplace_back();
    in.read(place, cell.cell_flags, cell.direction, cell.heap_slot);
    // The direction is held against the size of the direction table, and the place against the
    // number of cells, as restore_search indexes the grid with it unchecked.
    need(place < search.width * search.height && cell.direction < search_direction_x.size(), invalid_search);
  }
  return [search = std::move(search)](Match& match) { restore_search(match, search); };
}

}  // namespace

// The turns are a block of their own, so giving up the running search does not lose them.
const Block path_search_jobs{"Path Search Jobs", write_jobs, read_jobs};
const Block running_search{"Running Search", write_search, read_search};

}  // namespace zq::data::persist::continuity
