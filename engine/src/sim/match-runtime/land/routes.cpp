/*
 * Links the path-search scheduler to the match, so that units get their routes a share at a time.
 * Match::advance_path_search passes the match as an untyped pointer together with four callbacks,
 * which turn it back into a Match and find a unit's data by its place in the unit table. Preparing
 * a search collects footprints and picks the movement map. A delivered route either goes to the
 * unit's navigation or is put off because others are asked to make way.
 */
#include "sim/match-runtime/land/routes.h"

#include <algorithm>

#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/ground/making-way.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

using ground_orders::GroundRuntime;

struct SearchAccess {
  Match& match;
  // The index is the distance from the start of unit_views, so the unit must be an element of that
  // table; a copy would give a meaningless place.
  u16 place(const simulation_state::Unit& unit) const { return static_cast<u16>(&unit - match.unit_views.data()); }
  GroundRuntime* runtime(const simulation_state::Unit& unit) const {
    return match.movement->ground_runtimes[place(unit)].get();
  }
};

SearchAccess access(void* match) { return {*static_cast<Match*>(match)}; }

ground_orders::Navigation* navigation_of(void* match, simulation_state::Unit& unit) {
  GroundRuntime* runtime = access(match).runtime(unit);
  // Null is the answer for a unit without a runtime, with movement class 0, mirrored, or with more
  // than 20 navigation points.
  const bool walks =
      runtime && runtime->movement_class != 0 && !runtime->mirrored && runtime->navigation.point_count <= 20;
  return walks ? &runtime->navigation : nullptr;
}

bool prepare_search(void* match, simulation_state::Unit& unit, ground_orders::SearchBegin& begin,
                    ground_orders::MovementMap*& map) {
  Match& owner = *static_cast<Match*>(match);
  return owner.prepare_search_job(owner.slots[access(match).place(unit)], begin, map);
}

void deliver_route(void* match, simulation_state::Unit& unit, ground_orders::Navigation&,
                   std::span<const ground_orders::Waypoint> route) {
  GroundRuntime* runtime = access(match).runtime(unit);
  if (!runtime) return;
  Match& owner = *static_cast<Match*>(match);
  const u16 place = access(match).place(unit);
  ground_orders::UnitView view{unit, unit.legacy, runtime->motion, runtime->navigation};
  const bool far_round = owner.routes->search_jobs.worker.search_flags & ground_orders::SearchWorker::leads_far_round;
  // An empty route or a long detour may mean that units stand in the way. If make_way returns
  // true, this route is dropped and search_wanted asks for a new one; if not, even an empty route
  // goes on to accept_path.
  if ((route.empty() || far_round) && make_way(owner, place, far_round)) {
    runtime->navigation.nav_flags |= ground_orders::search_wanted;
    return;
  }
  ground_orders::accept_path(view, route);
}

void finish_search(void* match, simulation_state::Unit& unit, ground_orders::OccupancyRectangle& rectangle,
                   u32& stamp) {
  rectangle = ground_orders::occupancy_rectangle(unit.legacy);
  stamp = static_cast<Match*>(match)->land->spatial_world.units[access(match).place(unit)].footprint_stamp;
}

}  // namespace

u32 Match::advance_path_search() {
  const ground_orders::SearchUnitAccess reach{this, navigation_of, prepare_search, deliver_route, finish_search};
  // A divisor of 0 falls back to units_per_player, and the max below turns a remaining 0 into 1.
  const u16 divisor = world.search_unit_divisor ? world.search_unit_divisor : world.units_per_player;
  return ground_orders::scan_player_jobs(routes->search_jobs, world_view.players, participant_count(*this),
                                         std::max<u16>(divisor, 1), static_cast<u32>(world.game_tick),
                                         knowledge->sight_grid.mapped, reach);
}

bool Match::prepare_search_job(Slot& slot, ground_orders::SearchBegin& begin, ground_orders::MovementMap*& map) {
  const u16 unit = slot.index;
  const GroundRuntime* runtime = movement->ground_runtimes[unit].get();
  MovementClassMap* class_map = runtime ? movement_class_map(*this, runtime->movement_class) : nullptr;
  if (!class_map) return false;
  begin.changes.clear();
  const bool prepared = class_map->map->is_prepared(static_cast<u32>(world.game_tick));
  // A map already prepared for this tick skips the whole loop and leaves the changes empty.
  // Otherwise each other unit with a ground runtime is listed, also one out of play, with its flag
  // false.
  for (std::size_t other = 1; other < slots.size() && !prepared; ++other) {
    if (other == unit || !movement->ground_runtimes[other]) continue;
    const zq::Unit& record = state.units[other];
    begin.changes.push_back({ground_orders::occupancy_rectangle(record),
                             land->spatial_world.units[other].footprint_stamp,
                             (record.state_flags & unit_state::in_play) != 0});
  }
  // This points into the spatial world instead of copying; finish_search reads the same stamp.
  begin.footprint_stamp = &land->spatial_world.units[unit].footprint_stamp;
  begin.mapped_width = land->spatial_world.width;
  begin.mapped_height = land->spatial_world.height;
  map = &*class_map->map;
  return true;
}

}  // namespace zq::sim::match_runtime
