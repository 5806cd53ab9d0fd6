// Health in a match: damage, repair, the end of a unit and the completion of another.
#include "sim/match-runtime/combat/health.h"

#include <algorithm>
#include <cstring>

#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/combat/health-host.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/match-runtime/units/script-instance.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/weapons/match-shots.h"

namespace zq::sim::match_runtime {

namespace {

// Carries damage, repair, completion and death between the health rules and the records of a
// match. The rules work on `unit_health::Unit` copies made by `health_unit` and `health_type`; a
// `HealthHost` answers their requests and gathers what the payer is charged. So a caller makes a
// host, runs a rule, calls `store`, then writes back the health it needs. `TickHost::kill_unit`
// settles severity and corpse, clears the orders and tears the unit down, while `apply_kill` joins
// that path with an outcome already settled. `link_built_unit` turns a unit under construction
// into a finished one.
constexpr u8 repair_mode_exact = 2;

bool in_play(const zq::Unit& unit) { return unit.state_flags & unit_state::in_play; }
u8 number(DeathKind kind) { return static_cast<u8>(kind); }

// Script and unit decide together how badly it falls apart. False when the unit must stay.
bool settle_outcome(Match& match, unit_spawn::Slot& slot, KillOutcome& outcome) {
  const zq::Unit& unit = slot.legacy;
  // These four kinds skip both the severity sum and the script. A left wreck gets corpse level 1
  // outright; the other three keep severity 0 and no corpse.
  switch (outcome.kind) {
    case DeathKind::left_wreck:
      outcome.corpse_level = 1;
      return true;
    case DeathKind::capture:
    case DeathKind::reclaimed:
    case DeathKind::removed_by_construction:
      return true;
    default:
      break;
  }
  // A unit can be ended with health left. It then keeps severity 0 and corpse level 0, and its
  // script is not asked.
  if (unit.health > 0) return true;
  const i32 full = static_cast<i32>(match.inputs.types[unit.type_index].max_damage);
  if (full == 0) {
    match.fault.raise("Killed health divisor is zero");
    return false;
  }
  // Mean of how far health fell below zero and how much was left before, both in percent. With
  // full 200, health -50 and 40 percent before: 5000 / 200 = 25, plus 40 is 65, halved is 32. The
  // clamp keeps a settled death at 1 or more, so 0 still means that no severity was worked out.
  const i32 severity = (-100 * unit.health / full + unit.health_percent_before) / 2;
  outcome.severity = static_cast<i8>(std::clamp(severity, 1, 100));
  ScriptInstance* const script = script_of(match, slot.index);
  if (!script) return true;
  // The script gets the severity in the first place and may overwrite it; the low four bits of its
  // second answer are the corpse level, so 17 counts as 1. Without a script the severity stands
  // and no corpse is left.
  std::array<i32, 4> answer{outcome.severity, 0, 0, 0};
  script->query("Killed", answer);
  outcome.severity = static_cast<i8>(answer[0]);
  outcome.corpse_level = static_cast<u8>(answer[1] & 15);
  return true;
}

}  // namespace

// --- What the health rules must know ---

unit_health::UnitType health_type(Match& match, const unit_spawn::Slot& slot) {
  unit_health::UnitType type;
  if (const auto* definition = match.fields(slot).definition) {
    type.damage_modifier = definition->damage_modifier;
    // Costs drop their fraction before the rules see them: 120.7 is charged as 120.
    // `strategic_refresh` in the target host cuts them in the same way.
    type.build_cost_energy = static_cast<f32>(trunc_i32(definition->build_cost_energy));
    type.build_time = definition->build_time;
    type.build_cost_metal = static_cast<f32>(trunc_i32(definition->build_cost_metal));
  }
  type.max_health = match.inputs.types[slot.legacy.type_index].max_damage;
  return type;
}

unit_health::Unit health_unit(const unit_spawn::Slot& slot, const unit_health::UnitType* type) {
  // Building progress, work flags and state flags are not filled in here. A rule that needs them
  // must have its unit passed to `mirror`, which reads them from the record. Without a type the
  // index is 0 too, so the two agree.
  return {.index = slot.index,
          .activation = slot.legacy.activation,
          .kill_count = slot.legacy.kill_count,
          .health = slot.legacy.health,
          .type = type,
          .type_index = type ? slot.legacy.type_index : u16{0}};
}

TickHost::HealthHost::HealthHost(Match& owner, zq::Unit& unit)
    : match(owner), energy(unit.economy.energy), metal(unit.economy.metal), payer(unit) {
  rules = match.rules_view();
  remainders = match.rule_memory->repair_remainders;
}

bool TickHost::HealthHost::target_is_live(const unit_health::Unit& unit) {
  return lives(match.state.units[unit.index]);
}

void TickHost::HealthHost::apply_health_event(unit_health::Unit& target, const unit_health::Unit* source,
                                              const unit_health::HealthEvent& event) {
  // The rule may have changed its copy since the last event. The record must catch up before the
  // damage is applied to it, and the copy must be read again afterwards, or the next write would
  // undo the damage.
  if (mirrored == &target) write_mirrored();
  apply_damage_event(match, match.slots[target.index], source ? &match.slots[source->index] : nullptr,
                     static_cast<i16>(event.amount), event.kind, event.direction);
  if (mirrored == &target) read_mirrored();
}

bool TickHost::HealthHost::target_owner_present(const unit_health::Unit& unit) {
  const simulation_state::Player* owner = match.unit_views[unit.index].owner;
  return owner && owner->legacy.active != 0;
}

u8 TickHost::HealthHost::target_owner_status(const unit_health::Unit& unit) {
  const simulation_state::Player* owner = match.unit_views[unit.index].owner;
  return owner ? owner->legacy.controller : u8{0};
}

u64 TickHost::HealthHost::source_owner_route(const unit_health::Unit& source) {
  const ReplicationHooks& hooks = match.listeners->replication_hooks;
  // Only a match with a multiplayer handler can answer this. Without one the fault is raised and
  // route 0 is returned.
  if (hooks.health_route) return hooks.health_route(hooks.user, source.index);
  match.fault.raise("health event route without a multiplayer handler");
  return 0;
}

u64 TickHost::HealthHost::fallback_route() {
  const ReplicationHooks& hooks = match.listeners->replication_hooks;
  if (hooks.health_route) return hooks.health_route(hooks.user, 0);
  match.fault.raise("health event fallback route without a multiplayer handler");
  return 0;
}

void TickHost::HealthHost::share_health_event(u64 route, const unit_health::HealthEvent& event) {
  const ReplicationHooks& hooks = match.listeners->replication_hooks;
  if (hooks.health_shared) return hooks.health_shared(hooks.user, route, event);
  match.fault.raise("health event shared without a multiplayer handler");
}

// The unit asked about does not matter: every charge goes to the copies of the one payer given to
// the constructor.
EconomyDebit& TickHost::HealthHost::energy_debit(const unit_health::Unit&) { return energy; }
EconomyDebit& TickHost::HealthHost::metal_debit(const unit_health::Unit&) { return metal; }

void TickHost::HealthHost::refund_metal(const unit_health::Unit& unit, f32 amount) {
  credit_metal(match, match.state.units[unit.index], amount);
}

void TickHost::HealthHost::complete_construction(unit_health::Unit& builder, unit_health::Unit& built) {
  // Same order as in `apply_health_event`: `link_built_unit` sets progress and flags on the
  // record, and a mirrored copy that was not read again would later put the old ones back.
  if (mirrored == &built) write_mirrored();
  link_built_unit(match, match.slots[built.index], match.slots[builder.index]);
  if (mirrored == &built) read_mirrored();
}

void TickHost::HealthHost::store() {
  // Assigning through `EconomyDebit&` replaces just that part of each account. Charges made
  // through the host are lost unless this runs after the rule.
  static_cast<EconomyDebit&>(payer.economy.energy) = energy;
  static_cast<EconomyDebit&>(payer.economy.metal) = metal;
}

void TickHost::HealthHost::mirror(unit_health::Unit& unit) {
  // The host keeps the address, so `unit` must stay in place for as long as events can arrive.
  // `write_mirrored` and `read_mirrored` need this call first, since they do not test for null.
  mirrored = &unit;
  read_mirrored();
}

void TickHost::HealthHost::write_mirrored() {
  zq::Unit& unit = match.state.units[mirrored->index];
  unit.health = mirrored->health;
  unit.build_remaining = mirrored->build_remaining;
  unit.work_flags = static_cast<u16>(mirrored->work_flags);
  unit.state_flags = mirrored->state_flags;
}

void TickHost::HealthHost::read_mirrored() {
  const zq::Unit& unit = match.state.units[mirrored->index];
  mirrored->health = unit.health;
  mirrored->build_remaining = unit.build_remaining;
  mirrored->work_flags = unit.work_flags;
  mirrored->state_flags = unit.state_flags;
}

// --- Damage and repair ---

void TickHost::scaled_damage(Slot* source, Slot& target, i32 amount, u32 kind) {
  const unit_health::UnitType numbers = health_type(match, target);
  unit_health::Unit hit = health_unit(target, &numbers), from;
  // The source needs no type here, so it goes in without costs or full health. A null source means
  // damage that no unit dealt.
  if (source) from = health_unit(*source, nullptr);
  HealthHost host(match, target.legacy);
  unit_health::submit_damage(source ? &from : nullptr, hit, amount, static_cast<u8>(kind), host, 0);
  host.store();
  // Healing changes the copy, which has to be written back. Other kinds reach the record through
  // `apply_health_event`; as `hit` is not mirrored, writing its health back could overwrite that
  // result.
  if (kind == number(DeathKind::healing)) target.legacy.health = hit.health;
}

void TickHost::apply_scaled_damage(zq::Unit& unit, i32 amount, u32 kind) {
  scaled_damage(nullptr, match.slots[unit.index], amount, kind);
}

bool TickHost::nano_repair(Slot& builder, UnitView& target) {
  Slot& repaired = match.slots[target.legacy.index];
  const unit_health::UnitType own = health_type(match, builder), other = health_type(match, repaired);
  unit_health::Unit repairer = health_unit(builder, &own), unit = health_unit(repaired, &other);
  HealthHost host(match, builder.legacy);
  // The work of a single tick. The builder must have a definition, and it is the builder that
  // pays, not the unit under repair.
  const f32 work = static_cast<f32>(match.fields(builder).definition->worker_time / ticks_a_second);
  const bool applied = unit_health::recover_health(repairer, unit, work, host).applied;
  host.store();
  target.legacy.health = unit.health;
  if (applied) spray_nano(match, builder, target, NanoSpray::repair);
  return applied;
}

i16 TickHost::regenerate_health(zq::Unit& unit) {
  Slot& slot = match.slots[unit.index];
  const unit_health::UnitType numbers = health_type(match, slot);
  unit_health::Unit self = health_unit(slot, &numbers);
  HealthHost host(match, unit);
  const f32 work = simulation_state::self_heal_rate(match.rules_view()->repair_healtime_self_heal,
                                                    match_unit_def(match, unit).heal_time);
  // The unit is repairer, patient and payer at once, so the same copy is passed twice and its
  // health is stored after the charge.
  unit_health::recover_health(self, self, work, host);
  host.store();
  return unit.health = self.health;
}

void keep_repair_remainders(Match& match) {
  if (match.rules_view()->repair_rate.mode != repair_mode_exact) return;
  // One entry for each slot, made before the table is registered. `restore` compares sizes with
  // this, so a state saved with another number of slots is refused and the entries stay as they
  // were.
  match.rule_memory->repair_remainders.assign(match.slots.size(), {});
  const RuleStateTable table{.name = "repair-remainders",
                             .user = &match,
                             .bytes = [](void* user) -> std::span<const u8> {
                               const auto& entries = static_cast<Match*>(user)->rule_memory->repair_remainders;
                               return {reinterpret_cast<const u8*>(entries.data()), entries.size() * sizeof entries[0]};
                             },
                             .restore =
                                 [](void* user, std::span<const u8> bytes) {
                                   auto& entries = static_cast<Match*>(user)->rule_memory->repair_remainders;
                                   if (bytes.size() != entries.size() * sizeof entries[0]) return false;
                                   // An empty vector may give a null pointer, which `memcpy` must
                                   // not get even for zero bytes.
                                   if (!bytes.empty()) std::memcpy(entries.data(), bytes.data(), bytes.size());
                                   return true;
                                 }};
  if (!add_rule_state(match.rule_memory->rule_state, table))
    match.fault.raise("repair remainders do not fit the rule state");
}

// --- The end of a unit ---

void TickHost::kill_unit(zq::Unit& unit, u8 kind) {
  if (!in_play(unit)) return;
  Slot& slot = match.slots[unit.index];
  zq::World& world = match.world;
  // Taken now, with `owner`, because the end of the method needs them after `teardown_dead_unit`
  // has worked on the record.
  const bool commander = side_commander(world, unit), local = simulation_state::locally_simulated(world, unit);
  const u8 owner = unit.player_id;
  if (commander) world.players[owner].start_storage_granted &= ~1;

  KillOutcome outcome{.kind = static_cast<DeathKind>(kind)};
  if (!settle_outcome(match, slot, outcome)) return;
  // An attacker whose player slot has no controller gets no credit. The range test comes first
  // because it guards the index into `players`.
  if (unit.last_attacker_player < player_count &&
      world.players[unit.last_attacker_player].controller == controller::none) {
    unit.last_attacker_player = no_player;
  }
  // An unfinished unit leaves no corpse, whatever its script or `left_wreck` asked for.
  if (unit.build_remaining != 0) outcome.corpse_level = 0;
  const ReplicationHooks& hooks = match.listeners->replication_hooks;
  // Listeners hear of it while the unit still has its orders and record, and with the final
  // outcome. Only the machine that simulates the unit tells them.
  if (local && hooks.unit_killed) hooks.unit_killed(hooks.user, unit.index, outcome);
  match.note_step(simulation_state::clear_orders(slot.unit.queue, unit, true, *this));
  teardown_dead_unit(match, slot, outcome);

  // The rest of the side falls with its commander, unless the rule lets the game go on. The
  // machine that simulates the commander decides this.
  if (!commander || !local || world.commander_rule == commander_death::game_goes_on) return;
  if (match.listeners->kill_hook.side_lost) match.listeners->kill_hook.side_lost(match.listeners->kill_hook.user);
  destroy_player_units(owner);
}

// Units of other machines go at once: their own machine has ended them too.
void TickHost::destroy_player_units(u8 player) {
  const u8 kind = number(DeathKind::self_destruction);
  if (match.world.players[player].units_owned == 0) return;
  for (zq::Unit& unit : player_units(match.world, match.world.players[player])) {
    if (!lives(unit)) continue;
    Slot& slot = match.slots[unit.index];
    if (simulation_state::locally_simulated(match.world, unit)) {
      // The unit is named as its own attacker, and the blow takes the usual path through the
      // damage rules.
      scaled_damage(&slot, slot, lethal, kind);
      continue;
    }
    // `kill_unit` returns before its commander step for a unit that is not simulated here, so this
    // call cannot start the loop again.
    explode_unit(match, slot, true);
    unit.state_flags |= unit_state::dying;
    kill_unit(unit, kind);
  }
}

void kill_unit(Match& match, u16 unit, DeathKind kind) {
  if (unit < match.slots.size()) TickHost(match).kill_unit(match.state.units[unit], number(kind));
}

void apply_kill(Match& match, u16 unit, const KillOutcome& outcome, u16 attacker, u8 attacker_player) {
  if (unit >= match.slots.size() || !in_play(match.state.units[unit])) return;
  unit_spawn::Slot& slot = match.slots[unit];
  slot.legacy.last_attacker = UnitRef{view_of(match, attacker).legacy.index};
  // Numbers above `no_player` are lowered to it, so an odd one counts as nobody.
  slot.legacy.last_attacker_player = std::min(attacker_player, no_player);
  TickHost host(match);
  // The outcome is taken as given: the script is not asked, `unit_killed` is not called, and a
  // commander's death does not bring down its side here.
  match.note_step(simulation_state::clear_orders(slot.unit.queue, slot.legacy, true, host));
  teardown_dead_unit(match, slot, outcome, true);
}

// --- A unit is complete ---

void link_built_unit(Match& match, unit_spawn::Slot& built, unit_spawn::Slot& builder) {
  zq::Unit& unit = built.legacy;
  const bool local = simulation_state::locally_simulated(match.world, unit);
  unit.build_remaining = 0;
  unit.state_flags |= unit_state::completed;
  // What a factory carries on its pad is free to go; a structure stays where it is.
  if (local && !(unit.state_flags & unit_state::structure) && unit.carried_by != no_unit) {
    set_down(match, built.index);
  }
  const u32 type_flags = match_unit_def(match, unit).unit_flags;
  if (type_flags & unit_flag_activate_when_built) match.set_activation(built, activation_bit::active, true);
  if (local && (type_flags & unit_flag_is_feature)) {  // a wall: only its wreck stays
    // `settle_outcome` turns this cause into corpse level 1. Progress was set to 0 above, so
    // `kill_unit` does not take that corpse away as it would from an unfinished unit.
    unit.state_flags |= unit_state::dying;
    unit.death_cause = number(DeathKind::left_wreck);
    wake_target_observers(match, built.unit, simulation_state::wake::cancelled);  // its builders have done their work
  }
  unit.work_flags |= simulation_state::wake::worked_on;
  // Only the simulating machine notifies the match, but the completion is reported on every
  // machine that gets here.
  if (local) match.notify_finished(built, builder);
  report_finished(match, built.index, builder.index);
}

// Not called by the engine.
void finish_unit(Match& match, u16 built, u16 builder) {
  if (in_play(view_of(match, built).legacy) && in_play(view_of(match, builder).legacy))
    link_built_unit(match, match.slots[built], match.slots[builder]);
}

}  // namespace zq::sim::match_runtime
