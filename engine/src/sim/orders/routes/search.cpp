// Route search: one unit, one map, slice after slice.
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <utility>

#include "base/look-up.h"
#include "base/measures.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/map/spatial-state.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/routes/wall-walk.h"

namespace zq::sim::ground_orders {

namespace {

namespace passage = spatial_state::passage;
using simulation_state::wake::goal_partly_reachable;
using simulation_state::wake::goal_reachable;

// Finds a way over the grid of plots by a best-first search that also charges for turning and for
// bad ground. begin marks the goal's cells, walks along walls to learn how near the unit can get,
// and opens the start cell. advance_slice then expands up to 100 cells a call, and when a goal
// cell comes up publish_route walks back to the start and keeps the turning points. If units have
// made the way much longer, seek_nearby may replace it by a shorter search that ends nearby. Cells
// are reset through the dirty bits, so a new search touches only what the last one used.
enum CellState : u8 { unvisited = 0, open = 1, expanded = 2, blocked = 3 };
constexpr u8 state_bits = 3;

constexpr u32 runs = 0, over = 2;                       // answers of `begin`
constexpr u32 unfinished = 0, found = 1, no_route = 2;  // answers of a slice

constexpr i32 slice_steps = 100;
constexpr i32 early_turn_cost = 75, straight_run = 5;
constexpr u32 bad_ground_penalty = 30;
// Turns go from minus to plus this many eighths: 4 covers all directions, 2 allows up to a right
// angle to either side.
constexpr i32 first_spread = 4, later_spread = 2;
constexpr std::size_t longest_route = 64;
constexpr u32 cells_of_bit = 8, cells_of_word = 256;

std::size_t dirty_words(std::size_t cells) {
  // Rounds up, so 257 cells need 2 words. There is at least one, so that an empty list can mean
  // that nothing was set up yet.
  return std::max<std::size_t>((cells + cells_of_word - 1) / cells_of_word, 1);
}

// Whether a goal can be reached is what the latest search says of it.
void report(const Goal& goal, bool reachable) {
  if (!goal.order) return;
  u32& events = goal.order->pending_events;
  // Both bits go first, so an earlier answer cannot stand beside the new one.
  events &= ~(goal_reachable | goal_partly_reachable);
  events |= reachable ? goal_reachable : goal_partly_reachable;
}

// Writes the turning points from the start to the found cell into `route`, the last 64 that the way back passes.
// `direction_of` answers the direction by which the cell of that number was reached.
template <class DirectionOf>
void trace_route(u32 width, u32 height, u32 start_cell, u32 found_cell, i16 footprint_width, i16 footprint_depth,
                 DirectionOf&& direction_of, std::vector<Waypoint>& route) {
  route.clear();
  std::array<u32, longest_route> turns;
  std::size_t count = 0;
  // A ring of 64. The walk starts at the goal, so what gets overwritten is the goal's end: of 70
  // turning points the 6 nearest to it are lost, and the start is kept.
  const auto keep = [&](i32 x, i32 z) { turns[count++ % longest_route] = pack_cell(x, z); };
  i32 x = cell_x(found_cell), z = cell_z(found_cell);
  keep(x, z);
  u8 previous = 0xFF;
  // A way cannot be longer than the number of cells. If the directions run in a circle the loop
  // ends here, and the route stays empty.
  for (u64 steps = u64{width} * height + 1; steps > 0; --steps) {
    if (static_cast<u32>(x) >= width || static_cast<u32>(z) >= height) return;
    const bool arrived = pack_cell(x, z) == start_cell;
    const u8 direction = direction_of(static_cast<u32>(z) * width + static_cast<u32>(x));
    if (!arrived && direction > 7) return;
    // Kept where the direction changes, so straight stretches leave only their ends. The found
    // cell was kept before the loop.
    if (arrived || (previous != 0xFF && direction != previous)) keep(x, z);
    if (arrived) {
      // The start was kept last, so reading backwards puts the points in driving order.
      for (std::size_t i = count; i > 0 && count - i < longest_route; --i) {
        const u32 cell = turns[(i - 1) % longest_route];
        // A cell names the corner of the footprint, and half its size leads to the middle, where a
        // unit's position is.
        route.push_back({static_cast<i16>(cell_x(cell) * plot_size + footprint_width * plot_size / 2),
                         static_cast<i16>(cell_z(cell) * plot_size + footprint_depth * plot_size / 2)});
      }
      return;
    }
    previous = direction;
    x -= search_direction_x[direction];
    z -= search_direction_z[direction];
  }
}

}  // namespace

// --- The grid of cells ---

void SearchCellGrid::allocate(u32 plots_wide, u32 plots_high) {
  width = plots_wide;
  height = plots_high;
  const std::size_t count = std::size_t{width} * height;
  // Rounded up to whole groups of 8, as one dirty bit stands for 8 cells: 100 cells become 104.
  cells.assign((count + cells_of_bit - 1) / cells_of_bit * cells_of_bit, {});
}

void clear_dirty_cells(SearchCellGrid& grid, std::vector<u32>& dirty) {
  for (std::size_t word = 0; word < dirty.size(); ++word) {
    // Each word is emptied as it is read, and bits & (bits - 1) removes the lowest bit that was
    // just handled.
    for (u32 bits = std::exchange(dirty[word], 0); bits != 0; bits &= bits - 1) {
      const std::size_t first = word * cells_of_word + static_cast<u32>(std::countr_zero(bits)) * cells_of_bit;
      for (std::size_t i = first; i < std::min(first + cells_of_bit, grid.cells.size()); ++i)
        grid.cells[i].cell_flags = 0;
    }
  }
}

void construct_search(SearchHeap& heap, SearchCellGrid& grid, std::vector<u32>& dirty, SearchPlayerJobState& state,
                      u32 width, u32 height) {
  heap = {};
  grid.allocate(width, height);
  dirty.assign(dirty_words(grid.cells.size()), 0);
  // The picks and their tick count survive the reset, so the next retuning still sees the whole
  // span. Everything else starts anew.
  const SearchPlayerJobState before = state;
  state = {};
  state.picks = before.picks;
  state.tick_count = before.tick_count;
}

bool SearchWorker::in_map(i32 x, i32 z) const {
  // A negative number becomes a huge one when unsigned, so one comparison checks both ends.
  return static_cast<u32>(x) < grid.width && static_cast<u32>(z) < grid.height;
}

// Does not check its place; ask in_map first.
SearchMapCell& SearchWorker::at(i32 x, i32 z) {
  return grid.cells[static_cast<std::size_t>(z) * grid.width + static_cast<std::size_t>(x)];
}

SearchMapCell* SearchWorker::cell(i32 x, i32 z) { return in_map(x, z) ? &at(x, z) : nullptr; }

void SearchWorker::mark_dirty(u32 index) {
  dirty[index / cells_of_word] |= 1u << (index % cells_of_word / cells_of_bit);
}
void SearchWorker::clear_dirty() { clear_dirty_cells(grid, dirty); }

void SearchWorker::mark_goal(i32 x, i32 z) {
  if (!in_map(x, z)) return;
  SearchMapCell& marked = at(x, z);
  // Overwrites the whole flags, the search state included, so goals must be marked before the
  // start is opened. Cells outside the map are skipped.
  marked.cell_flags = goal_bit;
  mark_dirty(static_cast<u32>(&marked - grid.cells.data()));
}

// --- What the search knows of the ground ---

u8 SearchWorker::classify(i32 x, i32 z) const {
  using passage::closed, passage::unmapped;
  const MovementMap& map = *record.map;
  // Nobody drives at a cliff again and again that he can't see. Only how bad the ground is has to be seen.
  const u8 ground = map.cell(x, z);
  // Closed ground is reported even where the player has not mapped it; other unmapped ground comes
  // back as unmapped.
  if (ground == closed) return closed;
  // Takes the middle of the footprint, in squares two plots wide: at x 10 with a width of 4 the
  // column is 1 + 5 = 6.
  const i32 column = (map.footprint_width >> 2) + (x >> 1), row = (map.footprint_depth >> 2) + (z >> 1);
  const u32 columns = mapped_width >> 1, rows = mapped_height >> 1;
  if (static_cast<u32>(column) >= columns || static_cast<u32>(row) >= rows) return closed;
  const u16* const mapped_by =
      base::find_at(mapped_words, static_cast<std::size_t>(row) * columns + static_cast<std::size_t>(column));
  if (!mapped_by) return closed;
  // Each bit of the word belongs to one player.
  return *mapped_by >> player & 1 ? ground : unmapped;
}

// The scale is 16.16 fixed point: 98304 is 1.5 and turns a cost of 10 into 15. The product needs
// 64 bits.
i32 SearchWorker::scaled(i32 cost) const { return static_cast<i32>(i64{cost} * heuristic_scale >> 16); }

i32 SearchWorker::heuristic(i32 x, i32 z) const { return scaled(goal_cost(*record.goal, x, z)); }

void install_turn_tables(SearchWorker& worker) {
  // Indexed by the turn in eighths, so 1 and 7 are the same small turn to either side and 4 is a
  // full reversal. In the steps, 22 to 16 is close to the ratio of a diagonal to a side.
  worker.turn_cost = {0, 40, 60, 80, 100, 80, 60, 40};
  worker.step_cost = {16, 22, 16, 22, 16, 22, 16, 22};
}

// --- Beginning ---

namespace {

// Marks where the goal can be reached and answers the place to walk to first.
Waypoint mark_goal_cells(SearchWorker& worker, const Goal& goal) {
  if (goal.kind == goal_disc || goal.kind == goal_ring) {
    // In a ring the middle is no goal, so a place halfway between the two radii is taken. Radii of
    // 64 and 128 give 192 / 32 = 6 plots.
    const i32 aside = goal.kind == goal_ring ? (goal.inner_radius + goal.radius) / 32 : 0;
    const Waypoint middle{goal.centre_x, static_cast<i16>(goal.centre_z + aside)};
    worker.mark_goal(middle.x, middle.z);
    return middle;
  }
  // Kinds other than disc, ring and outline mark nothing and answer the start itself.
  Waypoint nearest{worker.start_x, worker.start_z};
  if (goal.kind != goal_outline) return nearest;
  i64 least = INT64_MAX;
  const auto mark = [&](i32 x, i32 z) {
    worker.mark_goal(x, z);
    const i64 dx = x - worker.start_x, dz = z - worker.start_z, square = dx * dx + dz * dz;
    if (square >= least) return;
    least = square;
    nearest = {static_cast<i16>(x), static_cast<i16>(z)};
  };
  for (i32 x = goal.x0; x <= goal.x1; ++x) {
    mark(x, goal.z0);
    mark(x, goal.z1);
  }
  // The corners were marked by the first loop, so the sides begin and end one cell further in.
  for (i32 z = goal.z0 + 1; z < goal.z1; ++z) {
    mark(goal.x0, z);
    mark(goal.x1, z);
  }
  return nearest;
}

void begin_again(SearchWorker& worker) {
  // Clearing also wipes the goal marks, so they have to be set again afterwards.
  worker.clear_dirty();
  mark_goal_cells(worker, *worker.record.goal);
}

}  // namespace

u32 SearchWorker::begin(const SearchRecord& given, SearchBegin& with, std::span<const u16> mapped) {
  if (!given.unit || !given.navigation || !given.goal || !given.map) return over;
  record = given;
  mapped_words = mapped;
  player = with.player;
  heuristic_scale = with.heuristic_scale;
  search_flags = 0;
  steps = 0;
  route.clear();
  way_past_units.clear();
  MovementMap& map = *record.map;
  mapped_width = with.mapped_width ? with.mapped_width : map.width;
  mapped_height = with.mapped_height ? with.mapped_height : map.height;
  // Also true on the first use. With a map of the same size the cells stay allocated, and only the
  // dirty ones are cleared below.
  if (grid.width != map.width || grid.height != map.height || dirty.empty()) {
    grid.allocate(map.width, map.height);
    dirty.assign(dirty_words(grid.cells.size()), 0);
  }
  const zq::Unit& unit = record.unit->legacy;
  start_x = unit.footprint_x;
  start_z = unit.footprint_z;
  u32 no_stamp = 0;
  map.prepare_search(occupancy_rectangle(unit), with.footprint_stamp ? *with.footprint_stamp : no_stamp, with.changes,
                     with.tick);
  install_turn_tables(*this);
  // Must come before the goal is marked, or the marks would be wiped with the rest.
  clear_dirty();

  const Goal& goal = *record.goal;
  const Waypoint target = mark_goal_cells(*this, goal);
  target_x = target.x;
  target_z = target.z;
  const auto tell = [&](bool whole) {
    search_flags |= whole ? goal_reachable : goal_partly_reachable;
    report(goal, whole);
  };
  // A unit already in its goal gets no route, but the goal counts as reachable.
  if (goal_contains(goal, start_x, start_z)) {
    tell(true);
    return over;
  }
  // The start cell is read without a check later on, so a unit outside the map has to stop here.
  if (!in_map(start_x, start_z)) {
    tell(false);
    return over;
  }
  const i32 from_start = heuristic(start_x, start_z);
  // What is left to the goal from the nearest place in reach; 0 means that the goal itself can be
  // reached.
  goal_threshold = seed_wall_follow();
  tell(goal_threshold == 0);
  if (goal_threshold != 0 && goal_threshold >= from_start) {     // nothing in reach is nearer
    // Replaces the answer given just above. With 400 to go from the start, a way past the units
    // that leaves 150 still counts as reachable, though no search is run.
    report(goal, walk_past_units(*this).rest < from_start / 2);  // much nearer is enough where nobody can stand
    return over;
  }

  open_start();
  return runs;
}

void SearchWorker::open_start() {
  heap.reset_open_set();
  SearchMapCell& start = at(start_x, start_z);
  mark_dirty(static_cast<u32>(&start - grid.cells.data()));
  start.cell_flags = static_cast<u8>((start.cell_flags & ~state_bits) | open);
  // Adding half an eighth rounds to the nearest direction: 8000 gives 1, and 65000 gives 8, which
  // wraps to 0.
  start.direction = static_cast<u8>((record.unit->legacy.heading + 4096) >> 13 & 7);
  // The upper half of the last number is the straight run so far. A run of 100 spares the first
  // turn the extra cost of turning early.
  start.heap_slot = heap.insert({pack_cell(start_x, start_z), 0, heuristic(start_x, start_z), 100u << 16});
  spread = first_spread;
}

i32 SearchWorker::seed_wall_follow() { return walk_along_walls(*this).rest; }

// --- Searching ---

void SearchWorker::expand_neighbor(const SearchHeap::Payload& node, u32 arrival, u32 relative_turn) {
  const u32 direction = (arrival + relative_turn) & 7;
  const i32 x = cell_x(node.cell) + search_direction_x[direction],
            z = cell_z(node.cell) + search_direction_z[direction];
  if (!in_map(x, z)) return;
  SearchMapCell& next = at(x, z);
  const u32 state = next.cell_flags & state_bits;
  // An expanded cell is final, even if a cheaper way to it turns up later.
  if (state == expanded || state == blocked) return;

  const bool turns = relative_turn != 0;
  const auto run = static_cast<i32>(node.extra >> 16);
  const u32 next_run = turns ? 1 : node.extra / 65536 + 1;
  // A turn of one eighth into a step of 22 costs 62 after a run of 5 or more, and 137 after a
  // shorter one. This keeps ways from zigzagging.
  const i32 way =
      node.cost + turn_cost[relative_turn] + step_cost[direction] + (turns && run < straight_run ? early_turn_cost : 0);

  if (state == open) {
    SearchHeap::Payload& known = heap.payload(next.heap_slot);
    // The ground penalty lies in the lower half, so a cell seen again need not be classified
    // again.
    const u32 penalty = known.extra & 0xFFFF;
    const i32 cost = way + static_cast<i32>(penalty);
    if (cost >= known.cost) return;
    next.direction = static_cast<u8>(direction);
    // Cost and score fall by the same amount, which leaves the estimate within the score as it
    // was. The heap must then be told of the smaller key.
    known.score += cost - known.cost;
    known.cost = cost;
    known.extra = penalty | next_run << 16;
    heap.decrease_key(next.heap_slot);
    return;
  }

  mark_dirty(static_cast<u32>(&next - grid.cells.data()));
  const u8 ground = classify(x, z);
  // Closed ground is passed only where the traced bit is set. Otherwise the cell stays blocked for
  // the rest of this search and is not looked at again.
  if (ground == passage::closed && !(next.cell_flags & traced_bit)) {
    next.cell_flags |= blocked;
    return;
  }
  const i32 rest = heuristic(x, z);
  // A cell with nothing left to go becomes a goal by itself only if the goal is in reach.
  // Otherwise the marks set beforehand decide.
  next.cell_flags |= rest == 0 && goal_threshold == 0 ? open | goal_bit : open;
  next.direction = static_cast<u8>(direction);
  const u32 penalty = ground <= passage::bad ? bad_ground_penalty : 0;
  const i32 cost = way + static_cast<i32>(penalty);
  next.heap_slot = heap.insert({pack_cell(x, z), cost, cost + rest, penalty | next_run << 16});
}

bool SearchWorker::expand_best() {
  ++steps;
  const SearchHeap::Payload best = heap.peek();
  heap.pop();
  SearchMapCell& cell = at(cell_x(best.cell), cell_z(best.cell));
  // Checked when a cell is taken from the heap and not when it is opened, so a cheaper way to it
  // can still win until then.
  if (cell.cell_flags & goal_bit) {
    found_cell = best.cell;
    return true;
  }
  cell.cell_flags = expanded;
  const u32 arrival = cell.direction;
  for (i32 turn = -spread; turn <= spread; ++turn) expand_neighbor(best, arrival, static_cast<u32>(turn) & 7);
  // Only the start may look all round; after it the way bends by a right angle at most from cell
  // to cell.
  spread = later_spread;
  return false;
}

namespace {

// Whether open ground lies behind the first who stand in the way, much nearer to the place than he gets before them.
// Between others it has to be more: a crowd around the place itself leaves some, for large units above all.
bool has_open_ground(const SearchWorker& worker, i32 before_them) {
  constexpr i32 little = 4, little_in_a_crowd = 8;  // plots
  i32 open = 0;
  bool others_behind = false;
  for (const u32 cell : worker.way_past_units) {
    const i32 x = cell_x(cell), z = cell_z(cell);
    // Only cells with at most three quarters of the distance left count: with 400 before the
    // units, those at 300 or less.
    if (4 * worker.heuristic(x, z) > 3 * before_them) continue;
    if (worker.record.map->cell(x, z) != passage::closed) {
      // Closed cells count as others behind only after open ground has been seen, so the first
      // units in the way are left out.
      ++open;
    } else if (open > 0) {
      others_behind = true;
    }
  }
  return open > (others_behind ? little_in_a_crowd : little);
}

// Whether a large crowd of his size would have room between him and the place, and the long way leads twice as near.
bool is_left_out(const SearchWorker& worker, i32 before_them) {
  const zq::Unit& unit = worker.record.unit->legacy;
  const i32 crowd = 8 * plot_size * std::max(unit.footprint_width, unit.footprint_depth);
  return before_them > worker.scaled(crowd) && before_them >= 2 * worker.goal_threshold;
}

// Those who rest around a place close it, and the only way left may lead round a whole wood. Who is there anyway when
// he has come as near as he can without that does so, or stays. False when nothing is left to search.
bool seek_nearby(SearchWorker& worker) {
  constexpr i32 near = 80, detour = 30, few_steps = 10;
  const i32 straight = std::abs(worker.target_x - worker.start_x) + std::abs(worker.target_z - worker.start_z);
  // Other kinds of goal, and places more than 80 plots off, keep the way that was found.
  if (worker.record.goal->kind != goal_disc || straight > near) return false;
  i32 way = 0;
  for (std::size_t i = 1; i < worker.route.size(); ++i) {
    const Waypoint &from = worker.route[i - 1], &to = worker.route[i];
    // Measured along the axes in plots, like the straight distance, so the two can be compared.
    // With 40 straight, a way of up to 70 is kept.
    way += (std::abs(to.x - from.x) + std::abs(to.z - from.z)) / plot_size;
  }
  if (way <= straight + detour) return false;

  begin_again(worker);
  const WalkEnd past_them = walk_past_units(worker);
  // The long way stands if the units are not to blame: going past them ends further off, or would
  // not save more than 30 plots.
  if (past_them.rest > worker.goal_threshold || way <= past_them.steps + detour) return false;
  begin_again(worker);
  // The walk is cut off a few steps beyond the way past the units, so it finds only what is near.
  const i32 rest = walk_along_walls(worker, past_them.steps + few_steps).rest;
  if (has_open_ground(worker, rest) || is_left_out(worker, rest)) {
    worker.search_flags |= SearchWorker::leads_far_round;
    return false;
  }

  // Set before the second search, so that advance_slice takes its result as it is and does not
  // come back here.
  worker.search_flags |= SearchWorker::stays_near;
  worker.route.clear();
  worker.goal_threshold = rest;
  // Nothing near is better than the start: the empty route lets the unit stay where it is.
  if (rest >= worker.heuristic(worker.start_x, worker.start_z)) return false;
  worker.open_start();
  return true;
}

}  // namespace

u32 SearchWorker::advance_slice() {
  steps = 0;
  if (heap.drained()) {
    fail_empty();
    return no_route;
  }
  // A heap that runs empty within a slice still answers unfinished; the failure comes with the
  // next call.
  while (steps < slice_steps && !heap.drained()) {
    if (!expand_best()) continue;
    publish_route();
    // An unfinished answer here means that the found route was thrown away and a search for a
    // nearer place has begun.
    return !(search_flags & stays_near) && seek_nearby(*this) ? unfinished : found;
  }
  return unfinished;
}

void SearchWorker::publish_route() {
  trace_route(
      grid.width, grid.height, pack_cell(start_x, start_z), found_cell, record.map->footprint_width,
      record.map->footprint_depth, [&](u32 cell) { return grid.cells[cell].direction; }, route);
}

void SearchWorker::fail_empty() { route.clear(); }

// Not called by the engine.
std::vector<Waypoint> reconstruct_search_path(u32 width, u32 height, u32 start_cell, u32 found_cell,
                                              i16 footprint_width, i16 footprint_depth,
                                              std::span<const u8> directions) {
  std::vector<Waypoint> route;
  // Too few directions give an empty route, as the walk back would read beyond their end.
  if (directions.size() < std::size_t{width} * height) return route;
  trace_route(
      width, height, start_cell, found_cell, footprint_width, footprint_depth,
      [&](u32 cell) { return directions[cell]; }, route);
  return route;
}

}  // namespace zq::sim::ground_orders
