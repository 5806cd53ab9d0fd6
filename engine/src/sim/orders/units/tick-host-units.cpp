// Tick host: looking units up, and the small services of a tick.
#include "base/game-math.h"
#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "formats/objects3d.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

using data::UnitAnnouncementCategory;

// --- Lookups ---

auto TickHost::slot(const UnitView& unit) -> Slot& { return base::at_or_first(match.slots, unit.legacy.index); }

// Goes by the index in the record, and slot() by the index in the view, so slot(unit_view(unit))
// leads from a record to its slot.
auto TickHost::unit_view(const zq::Unit& unit) -> UnitView& { return base::at_or_first(match.unit_views, unit.index); }

// Has to return a reference even if the unit has no runtime. It then raises a fault and builds a
// spare, which the match owns so that it outlives this call. The next such call replaces the
// spare, so don't keep the reference.
auto TickHost::ground(const UnitView& unit) -> ground_orders::GroundRuntime& {
  if (const auto& runtime = match.movement->ground_runtimes.at(unit.legacy.index)) return *runtime;
  match.fault.raise("ground tick has no controller");
  match.movement->spare_ground_runtime =
      std::make_unique<ground_orders::GroundRuntime>(match.slots[0], zq::UnitDef{}, 0);
  return *match.movement->spare_ground_runtime;
}

// An index outside the pool raises a fault, and slot 0 is returned so that the caller still has
// something to refer to.
auto TickHost::movement_slot(const zq::Unit& unit) -> Slot& {
  if (Slot* const found = base::find_at(match.slots, unit.index)) return *found;
  match.fault.raise("movement unit outside pool");
  return match.slots[0];
}

// Leads from the plain order to the match's own record of it. An order the match doesn't own
// raises a fault and gives refused_order, so callers needn't test for null.
auto TickHost::owned(Order& order) -> RuntimeOrder& {
  if (RuntimeOrder* const own = owned_extra(match, order)) return *own;
  match.fault.raise("order is not owned by match");
  return refused_order(match);
}

// Not called by the engine.
u32 TickHost::unit_abilities(const zq::Unit& unit) const {
  const zq::UnitDef* const def = definition_of(match.world, unit);
  return def ? def->ability_flags : 0;
}

auto TickHost::view(Slot& slot, ground_orders::GroundRuntime& runtime) -> ground_orders::UnitView {
  return {slot.unit, slot.legacy, runtime.motion, runtime.navigation};
}

void TickHost::script(Slot& slot, const char* name) {
  if (ScriptInstance* const running = script_of(match, slot.index)) running->call_no_arguments(name, true);
}

// --- Services ---

u32 TickHost::random_bounded(u32 bound) { return match.random.bounded(bound); }
// Draws from the same generator as random_bounded. One draw more or less, through either, shifts
// the numbers that later callers get.
u32 TickHost::random(u32 bound) { return match.random.bounded(bound); }

void TickHost::tick_script(zq::Unit& unit, u32 ticks) {
  match.spawn->tick_script(slot(unit_view(unit)), static_cast<i32>(ticks));
}

i32 TickHost::terrain_height_under(zq::Unit& unit) { return match.sample_terrain_height(unit.x, unit.z); }

// Fits the unit's height to the terrain by its model. A unit without a runtime is passed over
// quietly, but one that has a runtime and no model raises a fault.
void TickHost::settle_on_ground(zq::Unit& unit) {
  const auto& runtime = match.movement->ground_runtimes.at(unit.index);
  if (!runtime) return;
  const UnitInstance* const instance = match.instance(unit.index);
  if (!instance || !instance->model.model) {
    match.fault.raise("ground fit without model");
    return;
  }
  // The corner clocks start at zero and stay so for units that can't hover.
  unit_movement::GroundClock clock{static_cast<u32>(match.world.game_tick), {}};
  if (match_unit_def(match, unit).unit_flags & unit_flag_can_hover) {
    if (!match.inputs.clock) {
      match.fault.raise("floating fit requires clock");
      return;
    }
    // The clock is read anew for each corner, so the corners may get different ticks.
    for (u32& corner : clock.corners) {
      corner = unit_movement::scaled_bob_tick(match.inputs.clock(), static_cast<u32>(match.inputs.tick_rate));
    }
  }
  runtime->fit_height(match.land->terrain, *instance->model.model, clock);
}

void TickHost::local_player_ticked(zq::Player& player) {
  // A missing handler is a fault here, unlike the selection hooks below, which are skipped quietly
  // if not set.
  if (match.listeners->replication_hooks.local_player_ticked) {
    match.listeners->replication_hooks.local_player_ticked(match.listeners->replication_hooks.user, player);
  } else {
    match.fault.raise("local player tick without a multiplayer handler");
  }
}

// Held unless somebody says otherwise, so without a keyboard the observer's camera stays where it is.
bool TickHost::is_key_down(u32 key) {
  // Any key other than observer_key is reported as held without asking the hook.
  return key != observer_key || !match.listeners->key_hook.held ||
         match.listeners->key_hook.held(match.listeners->key_hook.user, key);
}

void TickHost::select_next_viewpoint_unit() {
  const SelectionHook& hook = match.listeners->selection_hook;
  if (hook.select_next) hook.select_next(hook.user);
}

void TickHost::follow_next_selected(bool backward) {
  const SelectionHook& hook = match.listeners->selection_hook;
  if (hook.follow_next) hook.follow_next(hook.user, backward);
}

void TickHost::clear_weapon_target(zq::Unit& unit, u32 weapon) { wake_weapon(unit_view(unit), weapon); }

void TickHost::cancel_search(ground_orders::Navigation& navigation) {
  ground_orders::release_navigation(match.routes->search_jobs.controller, navigation);
}

void TickHost::play_sound(UnitView& unit, UnitAnnouncementCategory event) {
  match.services.command_sound(slot(unit), event);
}

void TickHost::play_sound(UnitView& unit, UnitAnnouncementCategory event, const char* message) {
  // Without a message, or without anybody to show it, this falls back to the plain sound for the
  // event.
  if (!message || !match.listeners->announcement_hook.announce) return play_sound(unit, event);
  match.listeners->announcement_hook.announce(match.listeners->announcement_hook.user, slot(unit), event, message);
}

// Ends in stop_weapon, and clear_weapon_target takes the same way, so for the match the two are
// one operation.
void TickHost::wake_weapon(UnitView& unit, u32 weapon) { match.stop_weapon(slot(unit), weapon); }

void TickHost::wake_weapon(ground_orders::UnitView& view, u32 weapon) { wake_weapon(view.unit, weapon); }

auto TickHost::find_target(ground_orders::UnitView& view) -> UnitView* {
  return find_automatic_target(match, view.unit);
}

// True only if an attack order was issued. Turning in place still returns false, so the caller
// can't tell it from doing nothing.
bool TickHost::issue_attack(ground_orders::UnitView& view, UnitView& target) {
  if (issue_automatic_attack(match, view.unit, target)) return true;
  // A unit that holds its position does not leave it, but brings a gun without a turret to bear.
  const auto* const gun = match.arms->unit_weapons.at(view.record.index).bound[0];
  const bool vertical_first = match.rules_view()->weapons_vlaunch_before_turret.on;
  // Judged by the first weapon alone; a unit with none there doesn't turn.
  const bool fixed =
      gun && weapon_execution::select_fire_mode(gun->flags, vertical_first) == weapon_execution::FireMode::line;
  // With a navigation goal the unit is on its way, and turning in place would interfere.
  if (fixed && !view.navigation.goal) {
    // The difference is the unit's own place minus the target's. Swapping the two would turn it
    // the opposite way.
    const i32 way = base::game_math::direction(view.record.x - target.legacy.x, view.record.z - target.legacy.z);
    ground_orders::turn_in_place(view.navigation, view.record, static_cast<u16>(way));
  }
  return false;
}

}  // namespace zq::sim::match_runtime
