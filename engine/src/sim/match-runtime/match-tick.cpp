// One tick of the match: its steps in their order, which is part of the rules.
#include "base/enum-rows.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/land/closed-ways.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/gifts.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/ground/making-way.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/match-shots.h"

namespace zq::sim::match_runtime {

namespace {

// Numbers that whoever measures the match knows its stages by.
enum Stage : u32 { units_done = 1, players_done = 2, particles_done = 6, projectiles_done = 7, world_done = 8 };

}  // namespace

TickHost::TickHost(Match& owner) : simulation_state::Host(owner.rules_view()), match(owner) {
  ground_orders::Host::rules = simulation_state::Host::rules;
}

void Match::tick() {
  commander_placement = CommanderPlacement::none;
  if (trace) trace->sample(*this);

  if (dynamics) {
    tick_with_bodies(*this);
  } else {
    TickHost host(*this);
    tick(host);
  }

  ai::prepare_match_computer_players(*this);
  update_player_slots();
  reach_stage(players_done);

  project_plot_occupants(*this);
  feature_runtime::tick_features(world, feature_host(*this));
  refresh_wind(*this);
  if (listeners->tick_hook.ticked) listeners->tick_hook.ticked(listeners->tick_hook.user);
  reach_stage(world_done);

  effect_particles::tick_particles(*scenery->effects, world, effect_host(*this));
  reach_stage(particles_done);
  visibility_state::expire_remembered_sight(knowledge->remembered_sight, static_cast<u32>(world.game_tick), true,
                                            sight_context(*this));
  reach_stage(world_done);
  effect_particles::start_debris_particles(*scenery->effects, world, effect_host(*this));
  reach_stage(particles_done);
  give_due_structure_gifts(*this);
}

void Match::tick(simulation_state::Host& host) {
  if (!contest->outcome_settings.configured) {
    return fault.raise("offline tick requires configured outcome identity and alliances");
  }
  resolve_effect_sequences(*this);
  note_step(simulation_state::update_units(world_view, state.order_queues, host));
  reach_stage(units_done);
  update_projectiles(*this);
  reach_stage(projectiles_done);
  effect_particles::tick_explosions(*scenery->effects, world, effect_host(*this));
  reach_stage(world_done);
  advance_path_search();
}

void Match::reach_stage(u32 stage) {
  if (listeners->stage_hook.reached) listeners->stage_hook.reached(listeners->stage_hook.user, stage);
}

void Match::note_step(simulation_state::StepFault step) {
  using simulation_state::StepFault;
  constexpr base::EnumRow<StepFault, const char*> texts[] = {
      {StepFault::none, nullptr},
      {StepFault::budget, "order execution budget exhausted; unresolved handler failed to yield"},
      {StepFault::rotated_order_missing, "rotated order is not in primary queue"},
      {StepFault::unit_without_type, "unit has no type"},
      {StepFault::zero_maximum_health, "health percentage divisor is zero"},
      {StepFault::queues_do_not_cover_pool, "order queues do not cover the unit pool"},
      {StepFault::shared_physics_failed, "shared physical world could not advance or publish"}};
  static_assert(base::rows_in_order(texts));
  if (step != StepFault::none) fault.raise(base::said_of(texts, step));
}

// --- Players ---

void Match::update_player_slots() {
  for (u8 p = 0; p < player_count; ++p) {
    zq::Player& player = world.players[p];
    if (!simulation_state::takes_part(player)) continue;
    if (player.controller == controller::computer) ai::tick_match_computer_orders(*this, p);
    if (player.controller != controller::remote)
      sweep_weapon_targets(*this, p, player.controller == controller::computer);
    refresh_player_knowledge(*this, p);
    update_player_sight(*this, player);
    if (player.next_settlement_tick > world.game_tick) continue;
    player.next_settlement_tick += settlement_ticks;
    settle_player(p);
  }
}

// What comes round once a second for each player.
void Match::settle_player(u8 p) {
  const zq::Player& player = world.players[p];
  if (p == world.local_player) advance_local_outcome(*this);
  constexpr u16 ends = scenario::outcome_flag::over | scenario::outcome_flag::counting;
  const bool undecided = (contest->outcome_state.flags & ends) == 0;
  if (simulation_state::simulated_here(player) && undecided && (player.units_owned != 0 || player.units_created == 0)) {
    update_player_economy(*this, p);
  }
  follow_alliances_in_sight(*this);
  if (p == world.viewing_player) scan_contacts(*this);
}

// --- Routes ---

namespace {

using data::UnitAnnouncementCategory;
using ground_orders::GroundRuntime;

struct SearchAccess {
  Match& match;
  u16 place(const simulation_state::Unit& unit) const { return static_cast<u16>(&unit - match.unit_views.data()); }
  GroundRuntime* runtime(const simulation_state::Unit& unit) const {
    return match.movement->ground_runtimes[place(unit)].get();
  }
};

SearchAccess access(void* match) { return {*static_cast<Match*>(match)}; }

ground_orders::Navigation* navigation_of(void* match, simulation_state::Unit& unit) {
  GroundRuntime* runtime = access(match).runtime(unit);
  const bool walks =
      runtime && runtime->movement_class != 0 && !runtime->mirrored && runtime->navigation.point_count <= 20;
  return walks ? &runtime->navigation : nullptr;
}

bool prepare_search(void* match, simulation_state::Unit& unit, ground_orders::SearchBegin& begin,
                    ground_orders::MovementMap*& map) {
  Match& owner = *static_cast<Match*>(match);
  return owner.prepare_search_job(owner.slots[access(match).place(unit)], begin, map);
}

// Who has waited for his way to open is as patient with others now as if he had just been told to go.
void go_on_when_open(Match& match, RuntimeOrder* order) {
  using simulation_state::wake::goal_reachable, simulation_state::wake::out_of_reach;
  if (!order || (~order->pending_events & (way_closed | out_of_reach))) return;
  const bool another_way = match.routes->search_jobs.worker.search_flags & goal_reachable;
  if (!another_way && (waits_for_way(match, *order) || !(order->pending_events & goal_reachable))) return;
  order->pending_events &= ~out_of_reach;
  order->issue_tick = static_cast<u32>(match.world.game_tick);
}

// On the shore of its island, say, or before a building in the only pass. The player learns it before the unit has gone
// all the way. What may go is waited for.
void tell_far_end(Match& match, ground_orders::UnitView& view) {
  using simulation_state::wake::goal_reachable, simulation_state::wake::out_of_reach;
  RuntimeOrder* const order = runtime_order(match, view.unit.queue.primary);
  const bool told_to = order && order->kind == data::mission_types::move_ground &&
                       !(order->order_flags & simulation_state::order_flag::transient);
  if (!told_to || (order->pending_events & goal_reachable)) return;
  const bool has_waited = order->pending_events & way_closed, said = order->pending_events & out_of_reach;
  if (has_waited ? said && waits_for_way(match, *order) : said || !match.routes->search_jobs.worker.ends_far_off()) {
    return;
  }
  const bool closed = wait_for_way(match, view.record, *order);
  if (has_waited && !closed) {  // it has opened, and others who waited go first
    if (said) order->issue_tick = static_cast<u32>(match.world.game_tick);
    order->pending_events &= ~out_of_reach;
    return;
  }
  order->pending_events |= out_of_reach;
  TickHost(match).play_sound(view, UnitAnnouncementCategory::cant);
}

void deliver_route(void* match, simulation_state::Unit& unit, ground_orders::Navigation&,
                   std::span<const ground_orders::Waypoint> route) {
  GroundRuntime* runtime = access(match).runtime(unit);
  if (!runtime) return;
  Match& owner = *static_cast<Match*>(match);
  go_on_when_open(owner, runtime_order(owner, unit.queue.primary));
  const bool far_round = owner.routes->search_jobs.worker.search_flags & ground_orders::SearchWorker::leads_far_round;
  if ((route.empty() || far_round) && make_way(owner, access(match).place(unit), far_round)) {
    runtime->navigation.nav_flags |= ground_orders::search_wanted;
    return;
  }
  ground_orders::UnitView view{unit, unit.legacy, runtime->motion, runtime->navigation};
  ground_orders::accept_path(view, route);
  tell_far_end(owner, view);
}

void finish_search(void* match, simulation_state::Unit& unit, ground_orders::OccupancyRectangle& rectangle,
                   u32& stamp) {
  rectangle = ground_orders::occupancy_rectangle(unit.legacy);
  stamp = static_cast<Match*>(match)->land->spatial_world.units[access(match).place(unit)].footprint_stamp;
}

}  // namespace

u32 Match::advance_path_search() {
  const ground_orders::SearchUnitAccess reach{this, navigation_of, prepare_search, deliver_route, finish_search};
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
  for (std::size_t other = 1; other < slots.size() && !prepared; ++other) {
    if (other == unit || !movement->ground_runtimes[other]) continue;
    const zq::Unit& record = state.units[other];
    begin.changes.push_back({ground_orders::occupancy_rectangle(record),
                             land->spatial_world.units[other].footprint_stamp,
                             (record.state_flags & unit_state::in_play) != 0});
  }
  begin.footprint_stamp = &land->spatial_world.units[unit].footprint_stamp;
  begin.mapped_width = land->spatial_world.width;
  begin.mapped_height = land->spatial_world.height;
  map = &*class_map->map;
  return true;
}

}  // namespace zq::sim::match_runtime
