// Damage events in a match: what a hit does to a unit, and how units change hands.
#include "sim/match-runtime/combat/damage.h"

#include <algorithm>

#include "base/look-up.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/unit-announcements.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/orders/units/mirrored-movement.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

constexpr u8 under_attack_ticks = 240;
constexpr u32 hand_over_ticks = 150;
constexpr u32 longest_lag = 3600;   // ticks; the match waits for a machine that is further behind
constexpr i32 push = 400;           // strength of a hit, as scripts hear it
constexpr i32 late_objectives = 2;  // objective rules that judge a capture once it is done

constexpr u32 kind_number(DeathKind kind) { return static_cast<u32>(kind); }

// Whether a unit is ended by it, however many hit points it has and however seasoned it is.
bool ends_unit(u8 kind) {
  return kind == kind_number(DeathKind::self_destruction) || kind == kind_number(DeathKind::capture) ||
         kind == kind_number(DeathKind::lost_with_carrier) || kind == kind_number(DeathKind::removed_by_construction);
}

// A hit shakes the unit for a moment. Many at once would take all places of its script, and what that is told only
// once, such as to open the doors of a works, would never be heard.
void tell_script_of_hit(Match& match, unit_spawn::Slot& slot, u8 direction) {
  constexpr u64 kept_free = 3;  // for a function and those that it starts
  ScriptInstance* const script = script_of(match, slot.index);
  if (!script || script->vm.active_count() + kept_free >= script_vm::context_count) return;
  const u16 angle = static_cast<u16>(direction << 8);
  const std::array<i32, 2> blow{unit_movement::cosine_scaled(angle, push), unit_movement::sine_scaled(angle, push)};
  script->call("HitByWeapon", blow, false);
  const i32 full = static_cast<i32>(match.inputs.types[slot.legacy.type_index].max_damage);
  const i32 left = full != 0 ? std::clamp(slot.legacy.health * 100 / full, 0, 100) : 0;
  script->call("TakeDamage", std::array<i32, 1>{left}, false);
}

// --- How a unit strikes back ---

Match& match_of(void* user) { return *static_cast<Match*>(user); }

bool category_contains(void* user, u32 category, u16 type) {
  const auto& masks = match_of(user).state.category_masks;
  const auto* const mask = base::find_at(masks, category - 1);
  return mask && (*mask)->contains(type);
}

weapon_execution::CurrentOrder current_order(void* user, const zq::Unit& unit) {
  Match& match = match_of(user);
  const RuntimeOrder* order = runtime_order(match, match.state.order_queues[unit.index].primary);
  if (!order) return {};
  return {.present = true, .queue_flags = order->queue_flags, .class_flags = order->class_flags};
}

void hold_builds(void* user, zq::Unit& unit, i32 until) {
  Match& match = match_of(user);
  ai::hold_capturer_builds(match, unit.player_id, static_cast<u32>(until));
  TickHost host(match);
  match.note_step(simulation_state::clear_orders(match.state.order_queues[unit.index], unit, false, host));
}

weapon_execution::RetaliationHooks retaliation_hooks(Match& match) {
  return {.user = &match,
          .category_contains = category_contains,
          .current_order = current_order,
          .issue_attack =
              [](void* user, zq::Unit& unit, zq::Unit& attacker) {
                return issue_attack(match_of(user), unit.index, attacker.index, false);
              },
          .random = [](void* user, u32 bound) { return match_of(user).random.bounded(bound); },
          .hold_ai = hold_builds,
          .rules = match.rules_view()};
}

// --- Units that change hands ---

TransferredUnit state_of(const zq::Unit& unit) {
  return {.build_remaining = unit.build_remaining,
          .health = static_cast<u16>(unit.health),
          .pitch = static_cast<u16>(unit.pitch),
          .heading = unit.heading,
          .roll = static_cast<u16>(unit.roll),
          .stockpiles = {unit.weapons[0].stockpile, unit.weapons[1].stockpile, unit.weapons[2].stockpile}};
}

void take_state(zq::Unit& unit, const TransferredUnit& state) {
  unit.health = static_cast<i16>(state.health);
  unit.build_remaining = state.build_remaining;
  unit.pitch = static_cast<i16>(state.pitch);
  unit.heading = state.heading;
  unit.roll = static_cast<i16>(state.roll);
  for (u32 i = 0; i < weapon_slot_count; ++i) {
    if (unit.weapons[i].weapon_flags & combat_state::WeaponSlot::has_weapon) {
      unit.weapons[i].stockpile = state.stockpiles[i];
    }
  }
}

// Several may capture it at once, so its own machine decides who gets it.
bool ask_for_unit(Match& match, const zq::Unit& unit, const zq::Unit& capturer, const zq::Player& taker) {
  const ReplicationHooks& hooks = match.listeners->replication_hooks;
  const bool room = taker.units_owned < match.world.units_per_player &&
                    unit_spawn::allows_another(match.world, taker, unit.type_index);
  if (!room || !lives(unit) || unit.action_timer != 0 || !hooks.health_shared) return false;
  hooks.health_shared(hooks.user, 0,
                      {.target = {unit.index}, .source = {capturer.index}, .kind = kind_number(DeathKind::capture)});
  return true;
}

void react_to_damage(Match& match, unit_spawn::Slot& target, unit_spawn::Slot* source) {
  wake_target_observers(match, target.unit, simulation_state::wake::replan);
  const auto reaction = weapon_execution::retaliate(match.world, target.legacy, source ? &source->legacy : nullptr,
                                                    retaliation_hooks(match));
  if (reaction.notify) match.services.command_sound(target, data::UnitAnnouncementCategory::under_attack);
}

}  // namespace

void apply_damage_event(Match& match, unit_spawn::Slot& target, unit_spawn::Slot* source, i16 amount, u8 kind,
                        u8 direction) {
  zq::Unit& unit = target.legacy;
  if (!lives(unit)) return;
  if (match.listeners->event_hooks.unit_damaged) {
    match.listeners->event_hooks.unit_damaged(match.listeners->event_hooks.user, match.world, unit.index,
                                              source ? source->index : u16{0}, amount, kind);
  }
  if (kind == unit_health::healing) {
    unit.health = unit_health::healed_health(unit.health, static_cast<u16>(amount),
                                             match.inputs.types[unit.type_index].max_damage);
    return;
  }
  unit.short_timer = under_attack_ticks;
  // The reaction still sees what hurt the unit before.
  if (kind != unit_health::unanswered_damage) react_to_damage(match, target, source);
  unit.death_cause = kind;
  if (source) {
    unit.last_attacker_player = source->legacy.player_id;
    unit.last_attacker = UnitRef{source->index};
    if (match.listeners->statistics_hooks.unit_hit)
      match.listeners->statistics_hooks.unit_hit(match.listeners->statistics_hooks.user, source->legacy.player_id,
                                                 unit.player_id);
  }
  if (kind == unit_health::paralysis) return paralyze(match, target, amount);

  unit.health = amount < 0  // some weapons of mods mend
                    ? unit_health::healed_health(unit.health, static_cast<u16>(-amount),
                                                 match.inputs.types[unit.type_index].max_damage)
                    : static_cast<i16>(unit.health - amount);
  if (ends_unit(kind)) unit.health = std::min<i16>(unit.health, 0);
  if (unit.health < 1) {
    if (simulation_state::locally_simulated(match.world, unit)) {
      unit.state_flags |= unit_state::dying;  // its health tells how badly it was hit
      return;
    }
    unit.health = 0;  // its own machine ends it
  }
  if (kind == unit_health::weapon_hit) tell_script_of_hit(match, target, direction);
}

void paralyze(Match& match, unit_spawn::Slot& slot, i32 ticks) {
  using unit_health::ParalyzeAction;
  constexpr u8 kind = data::mission_types::paralyze;
  RuntimeOrder* order = runtime_order(match, slot.unit.queue.primary);
  const bool paralysed = order && order->kind == kind;
  switch (unit_health::paralyze_action(match.world, slot.legacy, paralysed)) {
    case ParalyzeAction::none:
      return;
    case ParalyzeAction::extend:
      order->parameter += ticks;
      return;
    case ParalyzeAction::insert:
      insert_ground_order(match, slot.index, kind, nullptr, ticks, 0);
  }
}

// --- Changes of owner ---

bool capture_unit(Match& match, unit_spawn::Slot& captured, unit_spawn::Slot& capturer) {
  const simulation_state::Player* const owner = capturer.unit.owner;
  if (!owner) return false;
  if (!simulation_state::locally_simulated(match.world, captured.legacy)) {
    return ask_for_unit(match, captured.legacy, capturer.legacy, owner->legacy);
  }
  return transfer_unit(match, captured.index, owner->legacy.player_id, nullptr);
}

bool transfer_unit(Match& match, u16 index, u8 owner, const TransferredUnit* given) {
  if (owner >= player_count || index == 0 || index >= match.slots.size()) return false;
  unit_spawn::Slot& old = match.slots[index];
  const zq::Player& taker = match.world.players[owner];
  if (old.legacy.player_id == owner || !lives(old.legacy) || taker.active == 0) return false;
  if (old.legacy.action_timer != 0) return false;  // it is on its way to somebody
  const ReplicationHooks& hooks = match.listeners->replication_hooks;
  if (hooks.unit_promised && hooks.unit_promised(hooks.user, index, owner)) return false;
  const bool late = match.contest->scenario.rules_version == late_objectives;
  if (!late) scenario_unit_captured(match, old);

  TickHost host(match);
  const auto remove_old = [&] { host.scaled_damage(nullptr, old, lethal, kind_number(DeathKind::capture)); };
  if (taker.controller == controller::remote) {
    if (!simulation_state::locally_simulated(match.world, old.legacy)) return false;
    // The new owner's machine makes its own and then ends this one, or has no room and leaves it here.
    old.legacy.state_flags &= ~unit_state::selected;
    old.legacy.action_timer = hand_over_ticks;
    if (hooks.unit_transferred) hooks.unit_transferred(hooks.user, index, owner);
    if (late) scenario_unit_captured(match, old);
    return true;
  }
  if (!simulation_state::simulated_here(taker)) return false;

  const zq::Unit& unit = old.legacy;
  const bool mirror = !simulation_state::locally_simulated(match.world, unit);
  unit_spawn::Slot* made = match.create({.player = owner,
                                         .type = unit.type_index,
                                         .place = unit.place(),
                                         .finished = 1,
                                         .life_stage = unit.state_flags & unit_state::layer_mask,
                                         .quarter_turns = unit_build_facing(match, unit)});
  if (!made) return false;
  if (late) scenario_unit_captured(match, old);
  made->legacy.state_flags &= ~unit_state::standing_orders;
  take_state(made->legacy, given ? *given : state_of(unit));
  // Beyond the map's edge nobody takes off.
  if (unit.in_air()) set_movement_layer(match, made->index, unit_state::in_air);
  // The orders that would end a stun or a product stay with the old one.
  const auto activation = static_cast<u8>(unit.activation & ~(activation_bit::paralysed | activation_bit::building));
  remove_old();
  if (mirror) old.legacy.action_timer = longest_lag;  // its health is told again in the meantime
  match.set_activation(*made, activation, true);
  match.set_activation(*made, static_cast<u8>(~activation), false);
  return true;
}

}  // namespace zq::sim::match_runtime
