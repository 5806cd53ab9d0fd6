// Missions: orders, and what a unit knows of itself and its neighbours.
#include "sim/orders/missions.h"

#include "base/game-math.h"
#include "base/look-up.h"
#include "data/definitions/unit-definitions.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/construction-adapter.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/selection/command-summary.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using data::UnitAnnouncementCategory;
namespace order_flag = simulation_state::order_flag;
namespace queue_flag = simulation_state::queue_flag;

}  // namespace

// --- Orders on their way into a queue ---

RuntimeOrder& tick_detail::make_order(TickHost& host, unit_spawn::Slot& slot, u8 kind, simulation_state::Unit* target,
                                      const FixedVec3* position, i32 parameter, i32 parameter2, i32 parameter3) {
  // When no order can be made, the caller still gets a reference, the one `refused_order` hands
  // out. `create_order` passes on its address, so callers get no null pointer to test for.
  RuntimeOrder* const made = new_order(host.match, slot.index, kind);
  if (!made) return refused_order(host.match);
  if (position) {
    made->position = made->origin = *position;
  } else {
    // Without a position both points stay as `new_order` left them, and the cleared flag tells
    // readers not to rely on them.
    made->order_flags &= static_cast<u8>(~order_flag::has_point);
  }
  // Each parameter fills two fields, since missions read the same number either as a setting or as
  // a counter of their work. The third doubles as the leash, where 0 means no limit.
  made->parameter = made->work_counter = parameter;
  made->parameter2 = made->work_count = parameter2;
  made->leash = made->work_progress = parameter3;
  // A target is linked only if the order still has `has_target` after `new_order`; for other kinds
  // it is dropped silently. With no target the flag goes, so that flag and pointer agree.
  if (!target) {
    made->order_flags &= static_cast<u8>(~order_flag::has_target);
  } else if (made->order_flags & order_flag::has_target) {
    host.retarget(*made, target);
  }
  return *made;
}

// --- The order ---

TickHost::Mission::Mission(TickHost& tick_host, Slot& unit_slot, Order& unit_order, u32 wake_bits)
    : host(tick_host), slot(unit_slot), order(unit_order), runtime(host.owned(unit_order)), wake(wake_bits) {}

u32 TickHost::Mission::now() const { return static_cast<u32>(host.match.world.game_tick); }

void TickHost::Mission::sleep(u32 ticks, u32 other_events) {
  // Events add up over several calls, but the wake tick is overwritten, so the last call decides
  // the time. At tick 100, `sleep(30)` sets it to 130.
  order.wait_mask |= simulation_state::wake::timer | other_events;
  order.wake_tick = now() + ticks;
}

auto TickHost::Mission::subject() const -> UnitView* { return runtime.target ? runtime.target : runtime.second_target; }

FixedVec3 TickHost::Mission::place() const { return slot.legacy.place(); }

auto TickHost::Mission::weapons() -> AttackAdapter { return {host, slot, runtime}; }

auto TickHost::Mission::construction() -> ConstructionAdapter { return {host, slot, runtime}; }

void TickHost::retarget(RuntimeOrder& order, UnitView* target) {
  // The old link has to go while `order.target` still names the old unit; once the field is
  // overwritten, the order no longer shows whose observer it was.
  unlink_target_observer(match, order);
  order.target = target;
  link_target_observer(match, order, target);
}

void TickHost::Mission::drop_goal() { host.set_aircraft_goal(slot, runtime, nullptr, 0); }

bool TickHost::Mission::outside_leash(const FixedVec3& point, i32 centre_x, i32 centre_z) const {
  // A leash of 0 means no limit. Positions carry 16 fractional bits, so they are shifted down to
  // match the centre and the leash, which are in whole units. Standing exactly at the limit counts
  // as outside: leash 200 and distance 200 give true.
  if (runtime.leash == 0) return false;
  const u32 away = base::game_math::distance((point.x >> 16) - centre_x, (point.z >> 16) - centre_z);
  return static_cast<i32>(away) >= runtime.leash;
}

void TickHost::Mission::announce(const char* message) {
  if (!(runtime.order_flags & order_flag::acknowledge)) return;
  // The flag is cleared before the sound is played, so one order speaks once however often its
  // mission runs, unless something sets the flag again.
  runtime.order_flags &= static_cast<u8>(~order_flag::acknowledge);
  host.play_sound(slot.unit, UnitAnnouncementCategory::ok, message);
}

// --- Further orders ---

auto TickHost::Mission::create_order(u8 kind, UnitView* target, const FixedVec3* position, i32 parameter,
                                     i32 parameter2, i32 parameter3) -> RuntimeOrder* {
  return &tick_detail::make_order(host, slot, kind, target, position, parameter, parameter2, parameter3);
}

void TickHost::Mission::push_order_front(RuntimeOrder& made) { link_first(host.match, made); }

void TickHost::Mission::push_order_back(RuntimeOrder& made) { link_last(made); }

void TickHost::Mission::run_first(RuntimeOrder& made) {
  // The goal belongs to the order that now steps back, so it is dropped before the new one goes to
  // the front. With an empty wait mask this order has no event left to wait for when its turn
  // comes again.
  drop_goal();
  push_order_front(made);
  order.wait_mask = 0;
}

// --- The unit and its neighbours ---

zq::UnitDef& TickHost::Mission::def() { return match_unit_def(host.match, slot.legacy); }

zq::UnitDef& TickHost::Mission::def_of(const zq::Unit& unit) { return match_unit_def(host.match, unit); }

bool TickHost::Mission::can_fly() { return def().unit_flags & unit_flag_can_fly; }

bool TickHost::Mission::allied(u8 player, u8 other) const {
  // Asks what `player` holds of `other`, not the reverse, so the order of the arguments matters. A
  // resolved table in the contest outranks the player's own list, and a number out of range on
  // either side counts as not allied.
  const Contest::AllianceTable* const table = base::find_at(host.match.contest->alliances, player);
  if (!table || other >= player_count) return false;
  return table->resolved ? table->row[other] != 0 : host.match.world.players[player].allies[other] != 0;
}

// Orders to fire the great gun don't keep the mark of those that were given.
bool TickHost::Mission::nobody_ordered_it() const {
  constexpr i32 great_gun = 2;
  // With parameter 2 the answer is false even when the issued mark is missing.
  return !(order.queue_flags & queue_flag::issued) && runtime.parameter != great_gun;
}

auto TickHost::Mission::weapon_target(u32 weapon) -> UnitView* {
  const zq::Unit* const target = weapon_execution::slot_target_unit(host.match.world, slot.legacy, weapon);
  // Index 0 stands for no unit here, and the upper bound keeps a stale number from reading past
  // the views.
  const bool known = target && target->index != 0 && target->index < host.match.unit_views.size();
  return known ? &host.match.unit_views[target->index] : nullptr;
}

void TickHost::Mission::refresh_selection() {
  if (slot.legacy.player_id != host.match.world.local_player || !(slot.legacy.state_flags & unit_state::selected))
    return;
  host.match.services.refresh_selected_unit(slot);
}

u32 TickHost::Mission::fail_with(const char* message, u32 result) {
  host.play_sound(slot.unit, UnitAnnouncementCategory::cant, message);
  return result;
}

bool TickHost::Mission::defend(const zq::Unit& guarded) {
  Match& match = host.match;
  UnitView& attacker = base::at_or_first(match.unit_views, guarded.last_attacker.index);
  // Only a wake-up with `replan` leads to a counterattack; at other times the unit's current
  // targets are left alone.
  if (!(wake & simulation_state::wake::replan) || !(attacker.legacy.state_flags & unit_state::in_play)) return false;
  const u8 owner = attacker.legacy.player_id;
  // Aircraft go by the match's own alliances only, not by what players say of each other.
  const bool decided = !can_fly() || (owner < player_count && match.contest->alliances[owner].resolved);
  // For ground units `decided` is always true. For aircraft it is false while the attacker's owner
  // has no resolved table, and then even a player listed as an ally is struck back at.
  if (decided && allied(owner, slot.legacy.player_id)) return false;

  const auto* const masks = match.fields(slot).target_masks;
  // A type that this unit may not chase ends the matter here, so the weapons aren't turned on it
  // either.
  if (masks && masks->no_chase.contains(attacker.legacy.type_index)) return false;
  if (match_runtime::issue_attack(match, slot.index, attacker.legacy.index, true)) return true;
  // Reached only when no attack order was issued. The unit stays where it is, and unless it holds
  // fire, its weapons may still take up the attacker.
  if (slot.legacy.fire_order() == standing_order::hold_fire) return false;
  AttackAdapter guns = weapons();
  for (u32 weapon = 0; weapon < all_weapons; ++weapon) {
    const u8 flags = slot.legacy.weapons[weapon].weapon_flags;
    const auto* const definition = match.arms->unit_weapons.at(slot.index).bound[weapon];
    if (!(flags & weapon_state::has_weapon) || !(flags & weapon_state::picks_targets)) continue;
    // Weapons fired only by command are left out. A weapon without a bound definition passes this
    // test.
    if (definition && (definition->flags & weapon_flag_command_fire)) continue;
    UnitView* const target = weapon_target(weapon);
    // A weapon keeps a target it can reach and that isn't a bad type for it; otherwise the
    // attacker takes its place. The null test has to come first, as the other two use the target.
    const bool poor = !target || !guns.can_reach(*target, weapon) ||
                      (masks && masks->bad_targets[weapon].contains(target->legacy.type_index));
    if (poor) guns.assign_target(attacker, weapon);
  }
  return false;
}

u8 TickHost::Mission::move_command_kind() { return match_runtime::move_command_kind(host.match, slot); }

}  // namespace zq::sim::match_runtime
