// Tick host: which mission carries out an order, and how an order ends.
#include <array>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/air/air-attack-missions.h"
#include "sim/orders/air/vtol-build-missions.h"
#include "sim/orders/air/vtol-missions.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/units/mirrored-movement.h"

namespace zq::sim::match_runtime {

namespace {

namespace wake_bit = simulation_state::wake;
namespace class_flag = simulation_state::class_flag;
namespace kinds = data::mission_types;

// --- The mission of each kind of order ---

template <class Missions>
using MissionTable = std::array<u32 (Missions::*)(), kinds::mission_type_count>;

// Indexed by order kind and built at compile time. A kind not set here keeps the null entry from
// table{}, which carry_out turns into an empty result, so dispatch_mission goes on to the next
// table. A new ground mission needs its line here, or its orders end in the fault at the end of
// dispatch_mission.
constexpr auto ground_missions = [] {
  using Missions = TickHost::GroundMissions;
  MissionTable<Missions> table{};
  table[kinds::activate] = &Missions::activate;
  table[kinds::attack_chase] = &Missions::attack_chase;
  table[kinds::attack_kamikaze] = &Missions::attack_kamikaze;
  table[kinds::attack_no_move] = &Missions::attack_no_move;
  table[kinds::attack_special] = &Missions::attack_special;
  table[kinds::attack_unit_type] = &Missions::attack_unit_type;
  table[kinds::be_carried] = &Missions::be_carried;
  table[kinds::build_weapon] = &Missions::build_weapon;
  table[kinds::building_build] = &Missions::building_build;
  table[kinds::capture] = &Missions::capture;
  table[kinds::cloak_off] = &Missions::cloak_off;
  table[kinds::cloak_on] = &Missions::cloak_on;
  table[kinds::deactivate] = &Missions::deactivate;
  table[kinds::follow_ground] = &Missions::follow;
  table[kinds::get_built] = &Missions::get_built;
  table[kinds::ground_pickup] = &Missions::pickup;
  table[kinds::ground_unload] = &Missions::unload;
  table[kinds::guard_no_move] = &Missions::guard_no_move;
  table[kinds::help_build] = &Missions::help_build;
  table[kinds::make_selectable] = &Missions::make_selectable;
  table[kinds::mobile_build] = &Missions::mobile_build;
  table[kinds::move_ground] = &Missions::move_ground;
  table[kinds::paralyze] = &Missions::paralyze;
  table[kinds::park] = &Missions::park;
  table[kinds::patrol] = &Missions::patrol;
  // Both queued kinds run one handler. The order handed to the Missions constructor still holds
  // the kind, should the two ever need to differ.
  table[kinds::queued_move] = table[kinds::queued_patrol] = &Missions::queued_move;
  table[kinds::reclaim] = &Missions::reclaim;
  table[kinds::reclaim_unit] = &Missions::reclaim_unit;
  table[kinds::repair_patrol] = &Missions::repair_patrol;
  table[kinds::repair_unit] = &Missions::repair_unit;
  table[kinds::repair_unit_no_move] = &Missions::repair_unit_no_move;
  table[kinds::resurrect] = &Missions::resurrect;
  table[kinds::self_destruct] = table[kinds::self_destruct_fg] = &Missions::self_destruct;
  table[kinds::self_repair] = &Missions::self_repair;
  table[kinds::standby] = &Missions::standby;
  table[kinds::standby_mine] = &Missions::standby_mine;
  table[kinds::standing_fire_order] = &Missions::standing_fire_order;
  table[kinds::standing_move_order] = &Missions::standing_move_order;
  table[kinds::stop] = &Missions::stop;
  table[kinds::suppress] = &Missions::suppress;
  table[kinds::teleport] = &Missions::teleport;
  table[kinds::wait] = &Missions::wait;
  table[kinds::wait_for_attack] = &Missions::wait_for_attack;
  return table;
}();

// Indexed like the ground table, but a table of its own, because a pointer to a member of
// VtolMissions has another type than one to a member of GroundMissions and the two can't share an
// array.
constexpr auto vtol_missions = [] {
  using Missions = TickHost::VtolMissions;
  MissionTable<Missions> table{};
  table[kinds::vtol_follow] = &Missions::follow;
  table[kinds::vtol_get_repaired] = &Missions::get_repaired;
  table[kinds::vtol_land_if_can] = &Missions::land_if_can;
  table[kinds::vtol_landing] = &Missions::landing;
  table[kinds::vtol_move] = &Missions::move;
  table[kinds::vtol_patrol] = &Missions::patrol;
  table[kinds::vtol_pickup] = &Missions::pickup;
  table[kinds::vtol_standby] = &Missions::standby;
  table[kinds::vtol_unload] = &Missions::unload;
  return table;
}();

constexpr auto vtol_build_missions = [] {
  using Missions = TickHost::VtolBuildMissions;
  MissionTable<Missions> table{};
  table[kinds::vtol_help_build] = &Missions::help_build;
  table[kinds::vtol_mobile_build] = &Missions::mobile_build;
  table[kinds::vtol_reclaim] = &Missions::reclaim_feature;
  table[kinds::vtol_reclaim_unit] = &Missions::reclaim_unit;
  table[kinds::vtol_repair_patrol] = &Missions::repair_patrol;
  table[kinds::vtol_repair_unit] = &Missions::repair_unit;
  return table;
}();

constexpr auto air_attack_missions = [] {
  using Missions = TickHost::AirAttackMissions;
  MissionTable<Missions> table{};
  table[kinds::air_strike] = &Missions::air_strike;
  table[kinds::air_to_air] = &Missions::air_to_air;
  table[kinds::air_to_ground] = &Missions::air_to_ground;
  table[kinds::air_to_ground_hover] = &Missions::air_to_ground_hover;
  table[kinds::vtol_evade] = &Missions::evade;
  table[kinds::vtol_seek_attack] = &Missions::seek_attack;
  table[kinds::vtol_seek_guard] = &Missions::seek_guard;
  return table;
}();

// An empty result means that this table has no mission for the kind, which keeps it apart from
// every u32 a mission may return, zero included. The Missions object lives for this one call, so
// whatever must last until the next step belongs in the order, the slot or the host.
template <class Missions>
std::optional<u32> carry_out(const MissionTable<Missions>& table, TickHost& host, unit_spawn::Slot& slot,
                             simulation_state::Order& order, u32 wake) {
  // With nullptr as the fallback, a kind beyond the end of the table is treated like a kind
  // without an entry.
  const auto mission = base::at_or(table, order.kind, nullptr);
  if (!mission) return {};
  Missions missions(host, slot, order, wake);
  return (missions.*mission)();
}

}  // namespace

// Asks the four tables in turn and takes the first answer that isn't empty. For vtol_move the
// ground table holds null, so the first call comes back empty and the second, on the VTOL table,
// runs the mission. The order of the four matters only for a kind set in more than one table.
u32 TickHost::dispatch_mission(simulation_state::World*, zq::Unit& unit, Order& order, u32 events) {
  // An order of no kind counts as finished at once and raises no fault.
  if (order.kind == kinds::none) return simulation_state::step_done;
  for (const auto dispatch : {&TickHost::dispatch_ground_mission, &TickHost::dispatch_vtol_mission,
                              &TickHost::dispatch_vtol_build_mission, &TickHost::dispatch_air_attack_mission}) {
    if (const auto result = (this->*dispatch)(slot(unit_view(unit)), order, events)) return *result;
  }
  match.fault.raise("mission kind outside the ground order handlers");
  return simulation_state::step_failed;
}

std::optional<u32> TickHost::dispatch_ground_mission(Slot& slot, Order& order, u32 wake) {
  return carry_out(ground_missions, *this, slot, order, wake);
}

std::optional<u32> TickHost::dispatch_vtol_mission(Slot& slot, Order& order, u32 wake) {
  return carry_out(vtol_missions, *this, slot, order, wake);
}

std::optional<u32> TickHost::dispatch_vtol_build_mission(Slot& slot, Order& order, u32 wake) {
  return carry_out(vtol_build_missions, *this, slot, order, wake);
}

std::optional<u32> TickHost::dispatch_air_attack_mission(Slot& slot, Order& order, u32 wake) {
  return carry_out(air_attack_missions, *this, slot, order, wake);
}

// --- The end of an order, and what comes after the last ---

void TickHost::queue_default_mission(simulation_state::World&, zq::Unit& unit) {
  const u8 kind = match_unit_def(match, unit).default_mission;
  // Only the kinds listed here are queued by default. With any other the unit is left without an
  // order.
  switch (kind) {
    // These two are queued even for a unit that has no ground runtime.
    case kinds::get_built:
    case kinds::standby_mine:
      break;
    case kinds::follow_ground:
    case kinds::move_ground:
    case kinds::patrol:
    case kinds::standby:
    case kinds::vtol_land_if_can:
    case kinds::vtol_move:
    case kinds::vtol_standby:
      // The kinds above need a ground runtime. Without one nothing is queued, and that is no
      // fault.
      if (match.movement->ground_runtimes.at(unit.index)) break;
      return;
    default:
      return;
  }
  RuntimeOrder& order = insert_ground_order(match, unit.index, kind, nullptr, 0, 0);
  order.order_flags |= simulation_state::order_flag::transient;
}

// Takes an order apart from the outside in: the mission and the script hear of the end first, then
// navigation and air driver let go of the goals, then weapons and observer, and only then is the
// memory given back.
void TickHost::destroy_order(zq::Unit& unit, Order& order) {
  Slot& place = slot(unit_view(unit));
  RuntimeOrder& runtime = owned(order);
  // Only a mission that waits for the cancelled bit is told, and it runs before anything is taken
  // apart, so it still finds its goal in place. The world may be null because dispatch_mission
  // doesn't use that parameter; the result is dropped, as the order ends either way.
  if (order.wait_mask & wake_bit::cancelled) dispatch_mission(nullptr, unit, order, wake_bit::cancelled);
  stop_building(place, runtime);

  if (const auto& movement = match.movement->ground_runtimes.at(place.index); movement && runtime.goal) {
    // The order owns the goal, while navigation holds a bare pointer to it. It has to be
    // uninstalled before the reset below, or navigation would go on with freed memory. If
    // navigation already follows another goal, that one stays.
    if (movement->navigation.goal == runtime.goal.get()) {
      auto ground_view = view(place, *movement);
      ground_orders::install_goal(ground_view, nullptr, static_cast<u32>(match.world.game_tick), *this);
    }
    runtime.goal.reset();
  }
  air::AirDriver& driver = match.movement->air_drivers.at(place.index);
  // The air goal lies inside the order itself, so a driver still pointing at it would be left with
  // a dead address after free_order. The comparison is by address: a driver that steers by some
  // other goal keeps it.
  if (driver.goal == &runtime.air_goal) air::air_driver_set_goal(driver, nullptr);
  runtime.air_goal = {};

  if (!(order.class_flags & class_flag::keeps_weapon_targets)) match.spawn->reset_weapon_targets(unit, all_weapons);
  unlink_target_observer(match, runtime);
  // Last, because the steps above still read the order.
  free_order(match, order);
}

// The told_script flag makes each start of building end once: it is cleared at the end, so a
// second call does nothing. The stop is shared even if the unit has no script instance on this
// machine.
void TickHost::stop_building(Slot& slot, RuntimeOrder& order) {
  if (!(order.class_flags & class_flag::told_script)) return;
  if (ScriptInstance* const script = script_of(match, slot.index)) script->call_no_arguments("StopBuilding", false);
  share_named_script_start(match, slot.index, "StopBuilding", 0, {});
  order.class_flags &= static_cast<u8>(~class_flag::told_script);
}

// Frees the unit from tracked weapons and from its carrier and activates it. Only a unit on the
// ground layer then gets a climb goal over the spot where it stands; one in another layer, or
// without a runtime, returns before the goal and the wait bits are set.
void TickHost::take_off(Slot& slot, RuntimeOrder& order) {
  match.release_tracked_weapons(slot, all_weapons);
  // Carrier 0 and piece -1 stand for no carrier. This happens before the layer is read below.
  if (slot.legacy.carried_by != no_unit) set_carry_link(match, slot.index, 0, -1, unit_state::on_ground);
  match.set_activation(slot, activation_bit::active, true);
  const auto& runtime = match.movement->ground_runtimes.at(slot.index);
  if (!runtime || (runtime->motion.flags & unit_state::layer_mask) != unit_state::on_ground) return;
  set_movement_layer(match, slot, *runtime, unit_state::in_air);
  air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy, slot.legacy.place());
  // Half the cruising height is enough for the climb. A cruise_alt of 75 gives 37, as the cast to
  // i16 drops the fraction.
  air::air_goal_set_altitude(goal, air_host(), static_cast<i16>(match_unit_def(match, slot.legacy).cruise_alt / 2));
  install_air_goal(slot, order, &goal);
  // The bits are added to those already in the mask, so the order also wakes for what it waited
  // for before.
  order.wait_mask |= wake_bit::goal_reached | wake_bit::goal_unreachable | wake_bit::goal_ended;
}

}  // namespace zq::sim::match_runtime
