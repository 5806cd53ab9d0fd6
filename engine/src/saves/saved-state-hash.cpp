// State hash: one number for all that a saved game keeps.
#include "saves/saved-state-hash.h"

#include <bit>
#include <stdexcept>

#include "base/game-loop.h"
#include "data/persist/byte-stream.h"
#include "formats/cob.h"
#include "saves/saved-orders.h"
#include "saves/saved-units.h"
#include "sim/match-runtime/digests/trace.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/models/scripts/script-state.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/environment/world-environment.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::trace {

namespace {

using match_runtime::Match;

// Every value counts with just its own bytes, the lowest first.
using Bytes = data::persist::RuntimeBytesWriter;

// Marks that follow from everything else, or that last no longer than a tick.
constexpr u32 saved_flags = 0x03FFEFFF;
// Only the low half counts: an activation of 0x35 goes in as 0x05.
constexpr u8 saved_activation = 0x0F;

// The order and width of the values are part of the hash. Moving a field or changing its type
// gives another number for the same match.
void add_player(Bytes& out, const World& world, const Player& p) {
  out.add(p.player_id, p.controller, p.energy, p.metal);
  out.add(p.energy_produced_total, p.energy_requested_total, p.metal_produced_total, p.metal_requested_total,
          p.energy_wasted_total, p.metal_wasted_total, p.energy_storage, p.metal_storage);
  out.add(p.win_lose_tick, p.display_timer, p.next_settlement_tick, p.kills, p.losses);
  for (u8 ally : p.allies) out.add(ally);
  // An index of 0 wraps round to the largest u32, fails the range test below and counts as options
  // 0.
  const u32 setup = p.setup_index - 1;
  const u16 options = setup < std::size(world.setups) ? world.setups[setup].options : u16{0};
  // Just the lowest bit of the storage mark counts.
  out.add(static_cast<u8>(p.start_storage_granted & 1), options);
}

void add_economy(Bytes& out, const EconomyRecord& economy) {
  for (const ResourceBlock& block : {economy.energy, economy.metal}) {
    out.add(block.produced, block.requested, block.granted, block.unpaid, block.last_produced, block.last_requested);
  }
}

void add_unit(Bytes& out, const World& world, const Unit& u) {
  out.add(u.index, u.type_index, u.player_id, u.x, u.y, u.z, u.roll, u.heading, u.pitch, u.health, u.kill_count);
  out.add(u.build_remaining, u.squad, u.exposed_until, u.action_timer, u.carried_by.number(), u.carried_piece);
  out.add(u.footprint_x, u.footprint_z, u.footprint_width, u.footprint_depth, u.mark_x, u.mark_z);
  // The attacker goes in by index, and only while it is in play. A reference to a unit that is
  // gone counts as 0, the same as no attacker.
  const Unit* const attacker = unit_of(world, u.last_attacker);
  const bool attacked = attacker && (attacker->state_flags & unit_state::in_play);
  out.add(attacked ? u32{attacker->index} : 0u, u.last_attacker_player);
  out.add(u.health_percent, u.health_percent_before, u.short_timer, u.death_cause, u.event_byte, u.activation_extra);
  // Masked, so that two matches which differ only in the bits left out still get the same hash.
  out.add(u.work_flags, u.state_flags & saved_flags, static_cast<u8>(u.activation & saved_activation));
  add_economy(out, u.economy);
  for (const UnitWeapon& w : u.weapons) {
    out.add(w.target_unit, w.target_z, w.aim_ready, w.muzzle_offset, w.reload_left, w.aim_heading, w.aim_pitch,
            w.stockpile, static_cast<u8>(w.weapon_flags & data::persist::saved_weapon_flags));
  }
}

// Adds nothing for a unit without an instance or a script, or when the state can't be exported.
void add_script(Bytes& out, const Match& match, u16 unit) {
  const match_runtime::UnitInstance* instance = match.instance(unit);
  if (!instance || !instance->script) return;
  const auto exported = instance->script->vm.export_state(instance->script->program->identity);
  if (exported.state) out.add_bytes(script_state::encode(*exported.state));
}

// Called back by visit_saved_orders with the pointer that add_units gave it, so `bytes` must point
// to a Bytes. It uses the encoders of the save file, so the hash sees an order just as the bank
// would hold it. An order without a goal adds only its own bytes.
void mix_saved_order(void* bytes, const data::persist::SavedOrder* order, const data::persist::SavedGoal* goal) {
  Bytes& out = *static_cast<Bytes*>(bytes);
  out.add_bytes(data::persist::save_encode_order(*order));
  out.add_bytes(data::persist::save_encode_goal(*goal));
}

// Goes by slot, from 1, and skips slots without a type or not in play. For each unit its fields
// come first, then script, mobility and orders; this sequence must stay, as the hash depends on
// it.
void add_units(Bytes& out, const Match& match) {
  const World& world = match.world;
  for (u32 slot = 1; slot < world.unit_count; ++slot) {
    const Unit& unit = world.units[slot];
    if (unit.type_index == 0 || !(unit.state_flags & unit_state::in_play)) continue;
    add_unit(out, world, unit);
    add_script(out, match, unit.index);
    if (const auto& runtime = match.movement->ground_runtimes.at(unit.index)) out.add_bytes(runtime->save_mobility());
    visit_saved_orders(match, unit.index, mix_saved_order, &out);
  }
}

// Each byte is mixed in before the multiplication, so the order of the bytes counts as well as
// their values. The starting hash is passed in, which lets a later block be chained onto an
// earlier result.
u64 fold_all(u64 hash, const Bytes& state) {
  for (u8 byte : state.bytes) hash = (hash ^ byte) * 0x100000001b3;
  return hash;
}

}  // namespace

// Collects the state as one row of bytes, folds it from digest_basis and passes the result through
// fold_rule_state. The match is only read. Two hashes can be compared only if both were taken with
// the same view and the same choice about meteors.
u64 match_state_hash(const Match& match, const base::game_loop::Timing& timing, i32 view_x, i32 view_y,
                     const world_environment::MeteorState* meteors) {
  const World& world = match.world;
  Bytes state;
  state.add(world.game_tick, timing.chosen_speed, timing.speed, timing.pace_counter, timing.flags);
  for (const Player& player : std::span(world.players).first(player_count)) {
    if (player.controller != controller::none) add_player(state, world, player);
  }
  add_units(state, match);
  for (const MapPlot& plot : match.state.plot_records) {
    // Of a plot only its height and owner bits go in here.
    state.add(plot.height, static_cast<u8>(plot.flags & feature_runtime::owner_bits));
  }
  for (u16 mask : match.knowledge->sight_grid.mapped) state.add(mask);
  state.add(view_x, view_y);
  // The record goes in byte for byte, so its layout counts too. Null adds nothing.
  if (meteors) state.add_bytes(std::bit_cast<std::array<u8, sizeof *meteors>>(*meteors));
  const u64 hash = fold_rule_state(match, fold_all(digest_basis, state));
  // A match without dynamics ends here, so the block below has no influence on its hash.
  if (!match.dynamics) return hash;

  const std::vector<u8> encoded = modern_dynamics_state(match);
  // An empty encoding is an error: going on would give a hash that doesn't reflect the state of
  // the dynamics.
  if (encoded.empty()) throw std::runtime_error("the modern dynamics state cannot be digested");
  constexpr u8 version = 1;
  Bytes bodies;
  // A tag, the version and the length go ahead of the encoded bytes, so another version changes
  // the hash even if the bytes are the same.
  bodies.add('M', 'D', 'Y', 'N', version, u64{encoded.size()});
  bodies.add_bytes(encoded);
  return fold_all(hash, bodies);
}

}  // namespace zq::sim::trace
