// State hash: one number for all that a saved game keeps.
#include <stdexcept>

#include "base/game-loop.h"
#include "data/persist/persist-records.h"
#include "formats/cob.h"
#include "sim/match-runtime/match-dynamics.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/state-words.h"
#include "sim/match-runtime/trace.h"
#include "sim/match-runtime/unit-instance.h"
#include "sim/models/script-state.h"
#include "sim/orders/ground-runtime.h"

namespace zq::sim::trace {

namespace {

using match_runtime::Match;
using match_runtime::StateWords;

// Marks that follow from everything else, or that last no longer than a tick.
constexpr u32 saved_flags = 0x03FFEFFF;
// Only the low four bits of the activation and the low five of the weapon flags count: an
// activation of 0x35 is hashed as 0x05.
constexpr u8 saved_activation = 0x0F, saved_weapon_flags = 0x1F;
constexpr u8 plot_owner = 0x78;

void add_player(StateWords& out, const World& world, const Player& p) {
  out.add(p.player_id, p.controller, p.energy, p.metal);
  out.add(p.energy_produced_total, p.energy_requested_total, p.metal_produced_total, p.metal_requested_total,
          p.energy_wasted_total, p.metal_wasted_total, p.energy_storage, p.metal_storage);
  out.add(p.win_lose_tick, p.display_timer, p.next_settlement_tick, p.kills, p.losses);
  for (u8 ally : p.allies) out.add(ally);
  // setup_index counts from one. An index of 0 wraps to the largest u32, fails the range test
  // below and gives options of 0.
  const u32 setup = p.setup_index - 1;
  const u16 options = setup < std::size(world.setups) ? world.setups[setup].options : u16{0};
  out.add(p.start_storage_granted & 1, options);
}

void add_unit(StateWords& out, const World& world, const Unit& u) {
  out.add(u.index, u.type_index, u.player_id, u.x, u.y, u.z, u.roll, u.heading, u.pitch, u.health, u.kill_count);
  out.add(u.build_remaining, u.squad, u.exposed_until, u.action_timer, u.carried_by, u.carried_piece);
  out.add(u.footprint_x, u.footprint_z, u.footprint_width, u.footprint_depth, u.mark_x, u.mark_z);
  // The range test comes first because it guards the read of the unit. An attacker that has left
  // play is hashed as 0, the same as none.
  const bool attacked =
      u.last_attacker < world.unit_count && (world.units[u.last_attacker].state_flags & unit_state::in_play);
  out.add(attacked ? world.units[u.last_attacker].index : u16{0}, u.last_attacker_player);
  out.add(u.health_percent, u.health_percent_before, u.short_timer, u.death_cause, u.event_byte, u.activation_extra);
  out.add(u.work_flags, u.state_flags & saved_flags, u.activation & saved_activation, u.economy);
  for (const UnitWeapon& w : u.weapons) {
    out.add(w.target_unit, w.target_z, w.aim_ready, w.muzzle_offset, w.reload_left, w.aim_heading, w.aim_pitch,
            w.stockpile, w.weapon_flags & saved_weapon_flags);
  }
}

// Units without a script, or whose script exports no state, add no words.
void add_script(StateWords& out, const Match& match, u16 unit) {
  const match_runtime::UnitInstance* instance = match.instance(unit);
  if (!instance || !instance->script) return;
  const auto exported = instance->script->vm.export_state(instance->script->program->identity);
  if (exported.state) out.add_all(script_state::encode(*exported.state));
}

// Has the shape of a SavedOrderVisitor: words is the StateWords that add_units passes along with
// it.
void add_saved_order(void* words, const data::persist::SavedOrder* order, const data::persist::SavedGoal* goal) {
  StateWords& out = *static_cast<StateWords*>(words);
  out.add(order->unit, order->target, order->goal_kind, order->kind, order->phase, order->wait_mask, order->wake_tick);
  for (i32 part : order->point) out.add(part);
  out.add(order->parameter[0], order->parameter[1], order->sighting_cell, order->value, order->count, order->request);
  out.add(order->command_flags, order->runtime_flags, order->queue_flags, order->mission_flags, order->event_bits);
  // The binding must name each member of SavedGoal, so a new member stops the build here until it
  // is hashed too. All the shapes are added whatever the kind.
  const auto& [kind, circle, ring, outline, air, seek] = *goal;
  out.add(kind, circle.centre_x, circle.centre_z, circle.radius, ring.centre_x, ring.centre_z, ring.inner_radius,
          ring.radius, outline.x0, outline.x1, outline.z0, outline.z1);
  out.add(air.owner, air.target, air.goal_flags, air.arrival_radius, air.altitude, air.bearing, air.piece);
  for (i32 word : air.words) out.add(word);
  out.add(seek.owner, seek.goal_flags, seek.angles[1]);
  for (u32 i = 0; i < 3; ++i) out.add(seek.point[i], seek.velocity[i]);
}

void add_units(StateWords& out, const Match& match) {
  const World& world = match.world;
  // Slot 0 stands for no unit. For the rest the order is fixed as record, script, mobility and
  // orders, since a change of order changes the hash.
  for (u32 slot = 1; slot < world.unit_count; ++slot) {
    const Unit& unit = world.units[slot];
    if (unit.type_index == 0 || !(unit.state_flags & unit_state::in_play)) continue;
    add_unit(out, world, unit);
    add_script(out, match, unit.index);
    if (const auto& runtime = match.ground_runtimes.at(unit.index)) out.add_all(runtime->save_mobility());
    match.visit_saved_orders(unit.index, add_saved_order, &out);
  }
}

void add_meteors(StateWords& out, const world_environment::MeteorState& m) {
  out.add(m.next_strike, m.radius, m.spacing, m.active, m.strike_end, m.start_column, m.start_row, m.duration, m.weapon,
          m.enabled, m.next_meteor, m.target_column, m.target_row, m.interval);
}

// Each fold starts from the result of the one before, so the order of the words matters as well as
// their values.
u64 fold_all(u64 hash, const StateWords& state) {
  for (u32 word : state.words) hash = digest_fold(hash, word);
  return hash;
}

}  // namespace

// Folds in three stages: the gathered words from digest_basis, then the rule state, then the
// modern dynamics if the match has them. Game speed and view position are part of the number, so
// hashes can be compared only between callers that pass the same ones.
u64 match_state_hash(const Match& match, const base::game_loop::Timing& timing, i32 view_x, i32 view_y,
                     const world_environment::MeteorState* meteors) {
  const World& world = match.world;
  StateWords state;
  state.add(world.game_tick, timing.chosen_speed, timing.speed, timing.pace_counter, timing.flags);
  for (const Player& player : std::span(world.players).first(player_count)) {
    if (player.controller != 0) add_player(state, world, player);
  }
  add_units(state, match);
  // Height and owner bits share one word. A height of 0x12 with flags 0x49 keeps 0x48 of the flags
  // and gives 0x4812.
  for (const MapPlot& plot : match.state.plot_records) state.add(plot.height | (plot.flags & plot_owner) << 8);
  state.add_all(match.sight_grid.mapped);
  state.add(view_x, view_y);
  if (meteors) add_meteors(state, *meteors);
  const u64 hash = match.fold_rule_state(fold_all(digest_basis, state));
  // Without a dynamics world the hash ends here and no empty block is folded in.
  if (!match.dynamics || !match.dynamics->world) return hash;

  StateWords bodies;
  bodies.add_all(match.modern_dynamics_state());
  // A single word after add_all counts as no usable state. Throwing keeps a hash that ignores the
  // bodies from passing for a full one.
  if (bodies.words.size() == 1) throw std::runtime_error("the modern dynamics state cannot be digested");
  return fold_all(hash, bodies);
}

}  // namespace zq::sim::trace
