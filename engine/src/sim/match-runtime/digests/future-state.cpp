// Future state: all that decides how a match goes on. Every reference stands as a place, so that two runs of the same
// match give the same list.
#include "sim/match-runtime/digests/future-state.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "data/match-rules.h"
#include "sim/match-runtime/digests/state-words.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::sim::match_runtime {

namespace {

using ground_orders::GroundRuntime;

// Being noreturn lets the lookups below end in it without giving back a number.
[[noreturn]] void refuse(const char* text) { throw std::runtime_error(text); }

// Turns what a match refers to into places.
class Places {
 public:
  explicit Places(const Match& owner) : match(owner) {}

  // Null is 0. An order that the match does not own throws before its place is read, since a
  // made-up number would hide the loose end.
  u32 order(const simulation_state::Order* order) const {
    if (!order) return 0;
    if (!runtime_order(match, order)) refuse("future state references an unowned order");
    return order->owned_place;
  }
  // Goals have no number of their own, so a goal takes the place of the order that owns it. The
  // search goes through all owned orders.
  u32 goal(const ground_orders::Goal* goal) const {
    if (!goal) return 0;
    for (const auto& owned : match.order_book->owned_orders) {
      if (owned->goal.get() == goal) return owned->owned_place;
    }
    refuse("future state references an unowned goal");
  }
  // Both kinds of unit record give the same index, so it does not matter which of them a reference
  // uses.
  static u32 unit(const zq::Unit* unit) { return unit ? unit->index : 0; }
  static u32 unit(const simulation_state::Unit* unit) { return unit ? unit->legacy.index : 0; }

  // Compares addresses, and only with each runtime's own navigation, not with the mirrored one.
  u32 navigation(const ground_orders::Navigation* navigation) const {
    if (!navigation) return 0;
    // The test comes before the decrement: with 5 runtimes the slots are 4, 3, 2, 1. Slot 0 is
    // left out, as 0 stands for no navigation.
    for (std::size_t slot = match.movement->ground_runtimes.size(); slot-- > 1;) {
      const GroundRuntime* runtime = match.movement->ground_runtimes[slot].get();
      if (runtime && &runtime->navigation == navigation) return static_cast<u32>(slot);
    }
    refuse("unowned future search reference");
  }
  // Maps are kept from index 0 on, so the place is one more: the first map gives 1 and null keeps
  // 0.
  u32 map(const ground_orders::MovementMap* map) const {
    if (!map) return 0;
    for (std::size_t i = match.routes->movement_class_maps.size(); i-- > 0;) {
      const auto& kept = match.routes->movement_class_maps[i].map;
      if (kept && &*kept == map) return static_cast<u32>(i + 1);
    }
    refuse("unowned future search reference");
  }

 private:
  const Match& match;
};

// For parts that list their own words, which follow here without a count.
void append(StateWords& out, const std::vector<u32>& words) {
  out.words.insert(out.words.end(), words.begin(), words.end());
}

// The film's next tick stands among the world's counters, so two runs agree only if their films
// are due at the same tick too.
void add_world(StateWords& out, const zq::World& world, u32 next_film_tick) {
  out.add(world.game_tick, world.projectile_count, world.feature_list_active, world.feature_list_settled,
          world.feature_list_free, world.reproduce_cursor, world.units_ticked, world.units_per_player, next_film_tick);
  for (const zq::Player& player : all_players(world)) out.add(player);
  out.add_all(std::span(world.units, world.unit_count));
  out.add_all(std::span(world.feature_records, world.feature_record_count));
}

void add_goal(StateWords& out, const ground_orders::Goal& goal, const Places& places) {
  out.add(places.order(goal.order), goal.kind, goal.centre_x, goal.centre_z, goal.radius, goal.radius_cells_sq,
          goal.inner_radius, goal.inner_cells_sq, goal.x0, goal.x1, goal.z0, goal.z1);
}

// Pointers to orders, units and goals go through places, as addresses differ from run to run. The
// order of the fields is the format, so a new field shifts all the words behind it.
void add_order(StateWords& out, const RuntimeOrder& order, const Places& places) {
  out.add(order.kind, order.phase, order.wait_mask, order.wake_tick, order.sighting_x, order.sighting_z,
          order.queue_flags, order.class_flags, order.issue_tick, places.order(order.next), order.pending_events);
  out.add(places.unit(order.owner), places.order(order.next_observer), order.position, order.parameter, order.anchor_x,
          order.anchor_z, order.order_flags, places.goal(order.goal.get()));
  // The goal's place, written just before, tells whether these words follow: it is 0 when there is
  // no goal.
  if (order.goal) add_goal(out, *order.goal, places);
  out.add(places.unit(order.second_target), order.origin, order.leash_centre[0], order.leash_centre[1],
          order.work_counter, order.parameter2, order.leash, places.unit(order.target), order.work_type,
          order.work_count, order.work_progress, order.build_pad, order.build_facing);
  const air::AirGoal& air = order.air_goal;
  // Of the events pointer only its presence counts; its address would differ between runs.
  out.add(air.kind, air.goal_flags, air.arrival_radius, air.altitude, air.bearing, air.piece, places.unit(air.owner),
          places.unit(air.target_unit), air.point_x, air.point_y, air.point_z, air.offset, air.velocity_x,
          air.velocity_y, air.velocity_z, air.seek_heading, air.events != nullptr);
}

// Each list begins with its length, so that a shorter list followed by other words cannot pass for
// a longer one.
void add_orders(StateWords& out, const Match& match, const Places& places) {
  out.add(static_cast<u32>(match.order_book->owned_orders.size()));
  for (const auto& order : match.order_book->owned_orders) add_order(out, *order, places);
  out.add(static_cast<u32>(match.state.order_queues.size()));
  for (const simulation_state::OrderQueue& queue : match.state.order_queues) {
    // Only the heads of the queues are needed here, since each order has already written the place
    // of the one after it.
    out.add(places.order(queue.primary), places.order(queue.secondary));
  }
  out.add(static_cast<u32>(match.order_book->target_observers.size()));
  for (const auto& [unit, order] : match.order_book->target_observers) out.add(unit, places.order(order));
}

// A template, so that the controller's record and the worker's can both be passed as they are. A
// pointer in it that the match does not own throws.
template <typename Record>
void add_search_record(StateWords& out, const Record& record, const Places& places) {
  out.add(places.unit(record.unit), places.goal(record.goal), places.navigation(record.navigation),
          places.map(record.map));
}

// Takes in how the search time is shared among players, as well as the search under way: a
// different cursor or credit would change who is served next.
void add_search(StateWords& out, const Match& match, const Places& places) {
  const ground_orders::SearchPlayerJobState& jobs = match.routes->search_jobs.jobs;
  out.add(jobs.current_player);
  for (u32 p = 0; p < player_count; ++p) {
    out.add(jobs.unit_cursor[p], jobs.credit[p], jobs.picks[p], jobs.heuristic_scale[p]);
  }
  out.add(jobs.tick_count, jobs.budget, jobs.base_scale, jobs.last_cost, jobs.job_scale);
  // The search is idle when its controller has no unit. Both records are then left out, so what
  // they still point to can neither change the words nor throw. The worker's own words are added
  // either way.
  const bool idle = !match.routes->search_jobs.controller.unit;
  out.add(idle);
  if (!idle) {
    add_search_record(out, match.routes->search_jobs.controller, places);
    add_search_record(out, match.routes->search_jobs.worker.record, places);
  }
  append(out, match.routes->search_jobs.worker.future_state_words());
}

void add_movement_maps(StateWords& out, const Match& match) {
  for (const MovementClassMap& kept : match.routes->movement_class_maps) {
    const spatial_state::CellClassifier& limits = kept.limits;
    out.add(kept.key, limits.footprint_x, limits.footprint_z, limits.max_water_depth, limits.min_water_depth);
    out.add(limits.max_slope, limits.bad_slope, limits.max_water_slope, limits.bad_water_slope, limits.stamp_threshold);
    // Whether the map exists goes in before its words, which follow only if it does. The limits
    // are written in both cases.
    out.add(kept.map.has_value());
    if (kept.map) append(out, kept.map->future_state_words());
  }
}

// The chains of the buckets: units near each other are looked at in their order.
// The links of carried units stand in their own records.
void add_chains(StateWords& out, const Match& match) {
  for (const zq::Unit& unit : match.state.units) {
    // Carried units give a 0 in place of being skipped, so each unit keeps exactly one word and
    // the positions stay aligned.
    out.add(unit.carried_by != no_unit ? u16{0} : match.land->spatial_world.units[unit.index].next.index);
  }
}

// Who stood where when the last search began.
void add_occupancy(StateWords& out, const Match& match) {
  const auto& changes = match.routes->search_jobs.begin.changes;
  // The count goes first, and entries that are not valid are listed too, with their flag.
  out.add(static_cast<u32>(changes.size()));
  for (const ground_orders::OccupancyChange& change : changes) {
    const ground_orders::OccupancyRectangle& place = change.rectangle;
    out.add(place.x, place.z, place.width, place.depth, change.stamp, change.valid);
  }
}

// Slots without a runtime are passed over, so the slot number leads each entry and shows where the
// gaps are. The lookup by at() throws if there are fewer runtimes than units.
void add_navigation(StateWords& out, const Match& match, const Places& places) {
  for (u32 slot = 1; slot < match.world.unit_count; ++slot) {
    const GroundRuntime* runtime = match.movement->ground_runtimes.at(slot).get();
    if (!runtime) continue;
    // The goals are turned into places here, because future_navigation_words is given no Places to
    // do it with.
    out.add(slot, places.goal(runtime->navigation.goal), places.goal(runtime->mirrored_navigation.goal));
    append(out, ground_orders::future_navigation_words(runtime->navigation, runtime->mirrored_navigation,
                                                       runtime->mirrored != 0));
  }
}

void add_computer_type(StateWords& out, const ai::ComputerType& type) {
  // Viewing the five texts as spans of one type lets a single loop take them; only the views are
  // copied, not the characters.
  for (const std::span<const char> text :
       {std::span<const char>(type.unit_name), std::span<const char>(type.side), std::span<const char>(type.categories),
        std::span<const char>(type.weight_text), std::span<const char>(type.limit_text)}) {
    out.add_all(text);
  }
  out.add(type.unit_flags, type.ability_flags, type.bmcode, type.makes_metal, type.min_water_depth,
          type.max_water_depth, type.energy_use, type.footprint_x, type.footprint_z, type.extracts_metal, type.builder);
  out.add_all(type.can_build);
}

// Covers plans as well as knowledge: due times, best points and build weights steer later choices
// even when nothing on the map shows them yet.
void add_computer_player(StateWords& out, const ai::ComputerPlayer& player) {
  out.add(player.active, player.player, player.sort_countdown, player.hold_builds_until, player.search_radius);
  for (const ai::ComputerTask& task : player.tasks) {
    out.add(task.kind, task.squad, task.next_due, task.minimum_group, task.wave_size, task.spread, task.other_squad,
            task.attacking, task.best_point, task.probe_point, task.step, task.best_weight);
  }
  const ai::ComputerKnowledge& known = player.knowledge;
  out.add_all(known.owned);
  out.add_all(known.threat);
  out.add_all(known.build_weight);
  out.add_all(known.weight_set);
  out.add_all(known.limit);
  out.add_all(known.limit_set);
  out.add(known.builders, known.base);
  for (const ai::BuildGrid& grid : {player.grid_a, player.grid_b}) {
    out.add(grid.spacing_x, grid.spacing_z, grid.offset_x, grid.offset_z, grid.margin);
  }
  // The number of metal spots can vary, so it stands before their columns and rows.
  out.add(static_cast<u32>(player.metal_spots.size()));
  for (const ai::MetalSpot& spot : player.metal_spots) out.add(spot.column, spot.row);
}

// The number of types comes first, because each type adds a whole run of words.
void add_computer_players(StateWords& out, const ai::ComputerPlayers& players) {
  out.add(static_cast<u32>(players.types.size()), players.initialized, players.no_downloadable_types, players.plan,
          players.build_list_entries, players.build_list_overflow);
  for (const ai::ComputerType& type : players.types) add_computer_type(out, type);
  out.add_all(players.profile);
  out.add_all(players.side_data);
  for (const ai::ComputerPlayer& player : players.players) add_computer_player(out, player);
}

}  // namespace

// The sections follow a fixed order without labels, so lists can be compared only when the same
// code made them. A reference that cannot be placed throws out of here, and no partial list is
// returned.
std::vector<u32> future_state_words(const Match& match, u32 next_film_tick) {
  const Places places(match);
  StateWords out;
  add_world(out, match.world, next_film_tick);
  add_chains(out, match);
  add_orders(out, match, places);
  add_search(out, match, places);
  add_movement_maps(out, match);
  add_occupancy(out, match);
  add_navigation(out, match, places);
  // The flag tells a match without computer players from one that has them.
  out.add(match.computer_players != nullptr);
  if (match.computer_players) add_computer_players(out, *match.computer_players);
  // A member of a local is not moved by itself on return; without std::move the whole list would
  // be copied.
  return std::move(out.words);
}

}  // namespace zq::sim::match_runtime
