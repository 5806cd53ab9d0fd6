// Ground search: finding routes for one unit at a time, in slices shared fairly among the players.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::simulation_state {
struct Player;
}

namespace zq::sim::ground_orders {

struct SearchMapCell {
  u8 cell_flags = 0;  // bits 0-1: unvisited, open, closed, blocked; then `goal_bit` and `traced_bit`
  u8 direction = 0;   // step by which the cell was reached
  u32 heap_slot = 0;
};

constexpr u8 goal_bit = 4, traced_bit = 8;  // a goal; a cell of the walk that came before the search

constexpr u32 pack_cell(i32 x, i32 z) { return static_cast<u32>(x & 0xFFFF) | static_cast<u32>(z) << 16; }
constexpr i32 cell_x(u32 cell) { return static_cast<i32>(cell & 0xFFFF); }
constexpr i32 cell_z(u32 cell) { return static_cast<i32>(cell >> 16); }

// 0 north, then counter-clockwise in eighths of a turn.
inline constexpr std::array<i32, 8> search_direction_x{0, -1, -1, -1, 0, 1, 1, 1};
inline constexpr std::array<i32, 8> search_direction_z{-1, -1, 0, 1, 1, 1, 0, -1};

struct SearchCellGrid {
  std::vector<SearchMapCell> cells;  // rounded up to a multiple of 8
  u32 width = 0, height = 0;
  void allocate(u32 width, u32 height);
};

// A heap with stable slots. A popped root leaves at the next look or insertion; that order decides ties.
struct SearchHeap {
  struct Payload {
    u32 cell = 0;  // x below, z above 16 bits
    i32 cost = 0, score = 0;
    u32 extra = 0;  // penalty of the cell below, straight steps since the last turn above 16 bits
    bool operator==(const Payload&) const = default;
  };
  struct Node {
    i32 position = -1;  // in the heap; of a free node the next free slot
    Payload payload;
  };

  u32 insert(const Payload& payload);
  Payload peek();
  void pop();
  void decrease_key(u32 slot);
  void remove_slot(u32 slot);
  void reset_open_set();
  bool drained() const { return heap.size() <= (pending_pop ? 1u : 0u); }
  bool reserve(i32 count);
  u32 allocate_slot();
  i32 position(u32 slot) const;
  Node& node(u32 slot);  // a scratch node for an invalid slot
  Payload& payload(u32 slot);
  static i32 score(const Node& node) { return node.payload.score; }
  std::vector<u32> future_state_words() const;  // for comparing two runs

  std::vector<Node> nodes;
  Node scratch;
  std::vector<u32> heap;
  i32 free_head = -1;
  u32 capacity = 0;
  bool pending_pop = false;

 private:
  void sift_up(u32 position);
  void sift_down(u32 position);
  void place(u32 position, u32 slot);
  void remove_at(u32 position);
};

struct SearchRecord {
  simulation_state::Unit* unit = nullptr;
  Navigation* navigation = nullptr;
  Goal* goal = nullptr;
  MovementMap* map = nullptr;
};

struct SearchBegin {
  u32* footprint_stamp = nullptr;
  std::vector<OccupancyChange> changes;  // of all other mobile units
  u32 tick = 0, player = 0;
  i32 heuristic_scale = 0;                  // 16.16
  u32 mapped_width = 0, mapped_height = 0;  // in plots; 0: as large as the map
};

struct SearchWorker {
  SearchMapCell* cell(i32 x, i32 z);
  bool in_map(i32 x, i32 z) const;
  SearchMapCell& at(i32 x, i32 z);
  void mark_dirty(u32 index);
  void clear_dirty();
  void mark_goal(i32 x, i32 z);
  u8 classify(i32 x, i32 z) const;
  i32 scaled(i32 cost) const;  // as `heuristic` counts
  i32 heuristic(i32 x, i32 z) const;
  u32 begin(const SearchRecord& record, SearchBegin& begin, std::span<const u16> mapped_words);  // 0 runs, 2 over
  i32 seed_wall_follow();
  void open_start();
  void expand_neighbor(const SearchHeap::Payload& node, u32 arrival, u32 relative_turn);
  bool expand_best();
  u32 advance_slice();  // 0 not finished, 1 found, 2 exhausted
  void publish_route();
  void fail_empty();
  std::vector<u32> future_state_words() const;

  SearchRecord record;
  std::span<const u16> mapped_words;  // per 2 x 2 plots; bit p: player p has mapped the ground
  SearchHeap heap;
  std::vector<Waypoint> route;
  std::vector<u32> way_past_units;  // its first cells, as if nobody stood anywhere; when there is no other
  SearchCellGrid grid;
  std::vector<u32> dirty;  // a bit for every eight cells
  std::array<i32, 8> turn_cost{}, step_cost{};
  i16 start_x = 0, start_z = 0;
  u32 found_cell = 0;
  i32 target_x = 0, target_z = 0;
  u32 mapped_width = 0, mapped_height = 0;
  i32 goal_threshold = 0, spread = 0, steps = 0, heuristic_scale = 0;
  u32 player = 0;
  u16 search_flags = 0;                                      // `goal_reachable` or `goal_partly_reachable`, and:
  static constexpr u16 stays_near = 1, leads_far_round = 2;  // because others rest in the way
};

std::vector<Waypoint> reconstruct_search_path(u32 width, u32 height, u32 start_cell, u32 found_cell,
                                              i16 footprint_width, i16 footprint_depth, std::span<const u8> directions);
void install_turn_tables(SearchWorker& worker);
void clear_dirty_cells(SearchCellGrid& grid, std::vector<u32>& dirty);

inline constexpr u32 search_steps_per_tick = 1333;
inline constexpr i32 search_base_scale = 98304;  // 1.5

struct SearchPlayerJobState {
  SearchPlayerJobState() { heuristic_scale.fill(search_base_scale); }
  u8 current_player = 0;
  std::array<u32, 10> unit_cursor{};
  std::array<i32, 10> credit{};  // steps a player may still spend; may go below 0
  std::array<i32, 10> picks{};
  std::array<i32, 10> heuristic_scale;
  u32 tick_count = 0;
  u32 budget = search_steps_per_tick;
  u32 base_scale = search_base_scale;
  u32 last_cost = 0;
  u32 job_scale = 0;
};

void construct_search(SearchHeap& heap, SearchCellGrid& grid, std::vector<u32>& dirty, SearchPlayerJobState& state,
                      u32 width, u32 height);

// The search that is running. A job runs while `unit` is set.
struct SearchController {
  simulation_state::Unit* unit = nullptr;
  Navigation* navigation = nullptr;
  Goal* goal = nullptr;
  MovementMap* map = nullptr;
  bool begin(const SearchRecord& record);
  void cancel(const Navigation& navigation);
  void complete(const OccupancyRectangle& rectangle, u32 stamp);
};
void release_navigation(SearchController& controller, const Navigation& navigation);

struct SearchScheduler {
  SearchPlayerJobState jobs;
  SearchController controller;
  SearchWorker worker;
  SearchBegin begin;  // of the last search, for its memory
};

// How the scheduler reaches the match. `user` comes first in every call.
struct SearchUnitAccess {
  void* user = nullptr;
  Navigation* (*navigation_of)(void* user, simulation_state::Unit& unit) = nullptr;
  bool (*prepare)(void* user, simulation_state::Unit& unit, SearchBegin& begin, MovementMap*& map) = nullptr;
  void (*deliver)(void* user, simulation_state::Unit& unit, Navigation& navigation,
                  std::span<const Waypoint> route) = nullptr;
  void (*finish)(void* user, simulation_state::Unit& unit, OccupancyRectangle& rectangle, u32& stamp) = nullptr;
};

// One tick's share of searching. Answers the scheduling steps taken.
u32 scan_player_jobs(SearchScheduler& scheduler, std::span<simulation_state::Player> players, u16 participant_count,
                     u16 unit_divisor, u32 tick, std::span<const u16> mapped_words, const SearchUnitAccess& access);

struct SearchCredit {
  i32 quotient = 0, remainder = 0;
};
SearchCredit search_player_credit(i32 budget, u16 divisor);
i32 search_rescaled_heuristic(i32 count, u16 divisor, i32 base);
void release_job(SearchScheduler& scheduler, const SearchUnitAccess& access);

}  // namespace zq::sim::ground_orders
