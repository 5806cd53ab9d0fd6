#include "sim/orders/ground/making-way.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/closed-ways.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/map/plots.h"
#include "sim/orders/missions.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;

bool idle(Match& match, const zq::Unit& unit) {
  const RuntimeOrder* const doing = runtime_order(match, match.unit_views[unit.index].queue.primary);
  return unit.has_movement && unit.carried_by == no_unit &&
         (!doing || ((doing->order_flags & order_flag::transient) && !(doing->queue_flags & queue_flag::moves)));
}

// The first order that is not its own idea.
RuntimeOrder* told_to(Match& match, const zq::Unit& unit) {
  RuntimeOrder* told = nullptr;
  walk_queue(match.unit_views[unit.index].queue.primary, [&](Order& order) {
    RuntimeOrder* const owned = runtime_order(match, &order);
    if (owned && !(owned->order_flags & order_flag::transient)) told = owned;
    return !told;
  });
  return told;
}

bool rests(Match& match, const zq::Unit& unit) {
  const RuntimeOrder* const doing = runtime_order(match, match.unit_views[unit.index].queue.primary);
  const bool held_up = doing && waits_for_way(match, *doing) && !unit.moving();
  return (held_up || idle(match, unit)) && unit.move_order() != standing_order::hold_position;
}

// Nobody told it to, so whatever it is told comes first.
void step_aside(Match& match, u16 unit, const FixedVec3& point) {
  RuntimeOrder& order = issue_ground_move(match, unit, point, false);
  order.order_flags = static_cast<u8>((order.order_flags | order_flag::transient) & ~order_flag::acknowledge);
}

bool steps_aside(const RuntimeOrder& order) {
  return (order.order_flags & order_flag::transient) && (order.queue_flags & queue_flag::issued);
}

// Where it stands, or stood before it made way for somebody.
FixedVec3 own_place(Match& match, const zq::Unit& unit) {
  FixedVec3 place = unit.place();
  walk_queue(match.unit_views[unit.index].queue.primary, [&](Order& order) {
    const RuntimeOrder* const owned = runtime_order(match, &order);
    if (owned && steps_aside(*owned) && (owned->queue_flags & queue_flag::moves)) place = owned->position;
    return true;
  });
  return place;
}

RuntimeOrder& errand(Match& match, u16 unit, u8 kind, const FixedVec3* point, i32 ticks) {
  TickHost host(match);
  RuntimeOrder& order = tick_detail::make_order(host, match.slots[unit], kind, nullptr, point, ticks, 0, 0);
  order.order_flags |= order_flag::transient;
  order.queue_flags |= queue_flag::issued;
  return order;
}

constexpr i32 pause = 30 * ticks_a_second;  // until the other is past

void step_aside_and_come_back(Match& match, const zq::Unit& unit, const FixedVec3& point) {
  const FixedVec3 before = own_place(match, unit);
  const bool flies = match_unit_def(match, unit).unit_flags & unit_flag_can_fly;
  step_aside(match, unit.index, point);
  link_last(errand(match, unit.index, data::mission_types::wait, nullptr, pause));
  link_last(
      errand(match, unit.index, flies ? data::mission_types::vtol_move : data::mission_types::move_ground, &before, 0));
}

// It keeps what it was told, and begins it anew. Who is stunned has to come to itself first.
void step_aside_and_wait_on(Match& match, const zq::Unit& unit, RuntimeOrder& told, const FixedVec3& point) {
  const RuntimeOrder* const doing = runtime_order(match, match.unit_views[unit.index].queue.primary);
  if (doing && doing->kind == data::mission_types::paralyze) return;
  if (&told == match.unit_views[unit.index].queue.primary) {
    told.phase = 0;
    told.wait_mask = 0;
    link_first(match, errand(match, unit.index, data::mission_types::wait, nullptr, pause));
  }
  link_first(match, errand(match, unit.index, data::mission_types::move_ground, &point, 0));
}

bool can_stand(Match& match, const zq::Unit& unit, i32 dx, i32 dz) {
  const spatial_state::PlotPair origin{static_cast<i16>(unit.footprint_x + dx),
                                       static_cast<i16>(unit.footprint_z + dz)};
  return spatial_state::can_occupy(project_spatial(match, match.slots[unit.index]), unit.index, origin,
                                   unit_state::on_ground, match.land->spatial_world)
      .allowed;
}

// Calls `visit` for those of the unit's own side who are in the way of its footprint there, or so near to it that it
// can't pass between.
template <class Visit>
void for_each_in_the_way(Match& match, const zq::Unit& unit, i32 origin_x, i32 origin_z, i32 border, Visit&& visit) {
  const spatial_state::World& map = match.land->spatial_world;
  for (i32 z = origin_z - border; z < origin_z + unit.footprint_depth + border; ++z) {
    for (i32 x = origin_x - border; x < origin_x + unit.footprint_width + border; ++x) {
      const spatial_state::Plot* const plot = spatial_state::find_plot(map, x, z);
      const u16 index = plot ? plot->ground_occupant.index : u16{0};
      if (index != 0 && match.state.units[index].player_id == unit.player_id) visit(index);
    }
  }
}

// Those of them who rest and are not in `known` yet.
void add_resting(Match& match, const zq::Unit& unit, i32 origin_x, i32 origin_z, i32 border, std::vector<u16>& known) {
  for_each_in_the_way(match, unit, origin_x, origin_z, border, [&](u16 other) {
    if (std::ranges::find(known, other) == known.end() && rests(match, match.state.units[other]))
      known.push_back(other);
  });
}

// Calls `visit(dx, dz)` for each step in plots that the unit can go, the nearest first, until one answers true. Nobody
// is asked to go further than `most`.
template <class Visit>
void for_each_step(Match& match, const zq::Unit& unit, i32 most, Visit&& visit) {
  const i32 side = 2 * most + 1;
  std::vector<bool> seen(static_cast<std::size_t>(side * side));
  std::vector<std::pair<i32, i32>> reached{{0, 0}};
  seen[seen.size() / 2] = true;
  for (std::size_t i = 0; i < reached.size(); ++i) {
    const auto [dx, dz] = reached[i];
    if (visit(dx, dz)) return;
    for (const auto& [x, z] : {std::pair{dx + 1, dz}, {dx - 1, dz}, {dx, dz + 1}, {dx, dz - 1}}) {
      if (std::max(std::abs(x), std::abs(z)) > most) continue;
      const auto place = static_cast<std::size_t>((z + most) * side + x + most);
      if (!seen[place] && can_stand(match, unit, x, z)) reached.emplace_back(x, z);
      seen[place] = true;
    }
  }
}

FixedVec3 place_after(const zq::Unit& unit, i32 dx, i32 dz) {
  return {unit.x + dx * fixed_plot, unit.y, unit.z + dz * fixed_plot};
}

struct Area {  // plots
  i32 x = 0, z = 0, width = 0, depth = 0;
  bool overlaps(const Area& other) const {
    return x < other.x + other.width && other.x < x + width && z < other.z + other.depth && other.z < z + depth;
  }
};
Area area_of(const zq::Unit& unit, i32 dx = 0, i32 dz = 0) {
  return {unit.footprint_x + dx, unit.footprint_z + dz, unit.footprint_width, unit.footprint_depth};
}

// The plots that a unit needs on its way, and those that others have been sent to.
struct Lane {
  std::vector<Area> kept_free;
  bool opens = false;  // somebody is leaving it already
  i32 depth = 0;       // plots from the first who rests on it to the last
  bool leaves_free(const Area& area) const {
    return std::ranges::none_of(kept_free, [&](const Area& kept) { return kept.overlaps(area); });
  }
};

constexpr i32 open_country = 6;  // plots

// He is still on the way to where one of his own side wants him.
bool obliges(Match& match, u16 unit) {
  const RuntimeOrder* const doing = runtime_order(match, match.unit_views[unit].queue.primary);
  return doing && steps_aside(*doing) && (doing->queue_flags & queue_flag::moves);
}

// The cells of its way up to where nobody has rested for a while: from there on the unit finds its own. `crowd` gets
// those who rest on them.
Lane way_through(Match& match, const zq::Unit& unit, const FixedVec3& there, std::span<const u32> cells,
                 std::vector<u16>& crowd) {
  const auto area_at = [&](i32 x, i32 z) { return Area{x, z, unit.footprint_width, unit.footprint_depth}; };
  Lane lane{
      {area_of(unit), area_at(first_plot(there.x, unit.footprint_width), first_plot(there.z, unit.footprint_depth))}};
  i32 first_x = 0, first_z = 0, free_steps = 0;
  for (const u32 cell : cells) {
    const std::size_t before = crowd.size();
    const i32 x = ground_orders::cell_x(cell), z = ground_orders::cell_z(cell);
    add_resting(match, unit, x, z, 0, crowd);
    for_each_in_the_way(match, unit, x, z, 0, [&](u16 other) { lane.opens |= obliges(match, other); });
    lane.kept_free.push_back(area_at(x, z));
    if (before == 1) first_x = x, first_z = z;
    if (crowd.size() > before) lane.depth = std::max(std::abs(x - first_x), std::abs(z - first_z));
    free_steps = crowd.size() > before || crowd.size() == 1 ? 0 : free_steps + 1;
    if (free_steps > 2 * open_country) break;
  }
  return lane;
}

// Sends one who rests to the nearest place off the lane. Who only makes room for others has to get out of the crowd,
// and stands well back where he waits for a closed way: more of those who press against it have to follow.
bool leave_lane(Match& match, const zq::Unit& other, Lane& lane, bool out_of_the_crowd) {
  std::optional<std::pair<i32, i32>> aside;
  bool gets_away = !out_of_the_crowd;
  RuntimeOrder* const told = told_to(match, other);
  const i32 room = other.footprint_width * (told && waits_for_way(match, *told) ? 3 : 1);
  for_each_step(match, other, 2 * open_country, [&](i32 dx, i32 dz) {
    const bool leaves = !out_of_the_crowd || std::max(std::abs(dx), std::abs(dz)) >= room;
    if (!aside && leaves && lane.leaves_free(area_of(other, dx, dz))) aside = {dx, dz};
    gets_away |= std::max(std::abs(dx), std::abs(dz)) >= open_country;
    return aside && gets_away;
  });
  if (!aside || !gets_away) return false;
  lane.kept_free.push_back(area_of(other, aside->first, aside->second));
  const FixedVec3 point = place_after(other, aside->first, aside->second);
  if (told) {
    step_aside_and_wait_on(match, other, *told, point);
  } else {
    step_aside_and_come_back(match, other, point);
  }
  return true;
}

// First those who rest where the way leads, then, if they can't go anywhere, those around them, and so on. Who is shut
// in begins with those beside himself.
bool clear_way(Match& match, const zq::Unit& unit, const FixedVec3& there, std::span<const u32> cells,
               bool another_way) {
  constexpr std::size_t widest_crowd = 64;
  std::vector<u16> crowd{unit.index};
  Lane lane = way_through(match, unit, there, cells, crowd);
  const i32 three_deep = std::max(open_country, 3 * i32{unit.footprint_width});
  if (another_way && lane.depth >= three_deep) return false;  // the last ones get out long after the first
  bool on_the_way = crowd.size() > 1;
  if (!on_the_way) add_resting(match, unit, unit.footprint_x, unit.footprint_z, unit.footprint_width, crowd);
  for (std::size_t first = 1; first < crowd.size() && crowd.size() < widest_crowd; on_the_way = false) {
    const std::size_t last = crowd.size();
    bool anybody = false;
    for (std::size_t i = first; i < last; ++i) {
      anybody |= leave_lane(match, match.state.units[crowd[i]], lane, !on_the_way);
    }
    if (anybody) return true;
    const auto add_those_around = [&](i32 border) {
      for (std::size_t i = first; i < last; ++i) {
        const zq::Unit& other = match.state.units[crowd[i]];
        add_resting(match, other, other.footprint_x, other.footprint_z, std::max(border, i32{other.footprint_width}),
                    crowd);
      }
    };
    add_those_around(0);
    if (crowd.size() == last) add_those_around(open_country);  // they have room, but no way out of it
    first = last;
  }
  return lane.opens;
}

}  // namespace

void park_if_idle(Match& match, u16 unit) {
  if (idle(match, match.state.units[unit])) issue_order(match, unit, data::mission_types::park, true, 0, nullptr, 0, 0);
}

bool call_to(Match& match, u16 unit, const FixedVec3& point) {
  if (!idle(match, match.state.units[unit])) return false;
  step_aside(match, unit, point);
  return true;
}

bool is_patient(const Match& match, const zq::Unit& unit, const RuntimeOrder& order, const FixedVec3& there) {
  constexpr u32 few_steps = 96 * whole;  // which are not worth much
  const bool nearly_there = (order.queue_flags & queue_flag::moves) &&
                            base::game_math::distance(there.x - unit.x, there.z - unit.z) < few_steps;
  const auto& runtime = match.movement->ground_runtimes.at(unit.index);
  const u32 stands_since = std::max({runtime->motion.last_move_tick, order.issue_tick, closed_until(order)});
  return match.world.game_tick - stands_since <= (nearly_there ? 10u : 60u) * ticks_a_second;
}

bool make_way(Match& match, u16 index, bool another_way) {
  const zq::Unit& unit = match.state.units[index];
  const auto& runtime = match.movement->ground_runtimes.at(index);
  RuntimeOrder* const order = runtime_order(match, match.unit_views[index].queue.primary);
  if (!runtime || !runtime->navigation.goal || !order ||
      !(order->pending_events & simulation_state::wake::goal_reachable)) {
    return false;
  }
  const ground_orders::Goal& goal = *runtime->navigation.goal;
  namespace kinds = data::mission_types;
  const bool moves = order->queue_flags & queue_flag::moves;
  const bool works =
      (order->class_flags & class_flag::builder) || order->kind == kinds::resurrect || order->kind == kinds::capture;
  const bool leaves_works = order->kind == kinds::park;  // the next one waits for that
  if ((!moves && !works && !leaves_works) || ground_orders::goal_contains_unit(goal, unit)) return false;
  TickHost host(match);
  if (moves && host.place_taken(match.state.units[index], order->position)) return false;

  const FixedVec3 there = ground_orders::goal_position(goal, unit);
  if (steps_aside(*order) || !is_patient(match, unit, *order, there)) {
    if (!another_way) order->pending_events &= ~simulation_state::wake::goal_reachable;
    return false;
  }
  return clear_way(match, unit, there, match.routes->search_jobs.worker.way_past_units, another_way);
}

}  // namespace zq::sim::match_runtime
