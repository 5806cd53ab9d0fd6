/*
 * Flattens the plain records of a match into one run of words, so that two states can be compared
 * word by word. The overloads build on each other: a unit hands each of its weapons to the
 * overload for weapons. What is no plain number is turned into one first, such as a reference by
 * its number(). Words carry no labels and get their meaning from their position alone, so both
 * sides of a comparison must add the same records in the same order.
 */
#include "sim/match-runtime/digests/state-words.h"

#include "sim/rules/features/feature-runtime.h"

namespace zq::sim::match_runtime {

void StateWords::add(const EconomyRecord& r) {
  // Energy comes before metal, with six words each.
  for (const ResourceBlock& block : {r.energy, r.metal}) {
    add(block.produced, block.requested, block.granted, block.unpaid, block.last_produced, block.last_requested);
  }
  add(r.owner);
}

void StateWords::add(const UnitWeapon& w) {
  add(w.target_unit, w.target_z, w.weapon_type, w.muzzle_offset, w.reload_left, w.aim_heading, w.aim_pitch, w.aim_ready,
      w.stockpile, w.weapon_flags);
}

// A field more needs a word more.
static_assert(sizeof(Unit) == 260);

// A new field that fits into padding leaves the size at 260 and passes the check above, so it has
// to be added here by hand.
void StateWords::add(const Unit& u) {
  add(u.index, u.type_index, u.def_index, u.owner_ref, u.player_id, u.has_movement, u.has_script);
  add(u.x, u.y, u.z, u.roll, u.heading, u.pitch);
  add(u.footprint_x, u.footprint_z, u.footprint_width, u.footprint_depth, u.mark_x, u.mark_z, u.event_byte);
  add(u.state_flags, u.state_flags2, u.health, u.health_percent, u.health_percent_before);
  add(u.build_remaining, u.build_progress, u.metal_extraction, u.economy);
  for (const UnitWeapon& weapon : u.weapons) add(weapon);
  add(u.work_flags, u.activation, u.activation_extra, u.short_timer, u.action_timer);
  add(u.death_cause, u32{u.last_attacker.index}, u.last_attacker_player, u.kill_count, u.exposed_until);
  add(u.carried_by.number(), u.first_carried.number(), u.next_carried.number(), u.carried_piece, u.squad, u.sea_occupy,
      u.bob_phase);
}

void StateWords::add(const Player& p) {
  add(p.active, p.controller, p.player_id, p.network_id, p.setup_index, p.team);
  // Both directions go in, since allies and allied_by are separate rows.
  for (u8 ally : p.allies) add(ally);
  for (u8 ally : p.allied_by) add(ally);
  add(UnitRef{p.first_unit}.number(), UnitRef{p.last_unit}.number(), p.first_unit, p.last_unit, p.units_owned,
      p.units_created);
  add(p.energy, p.metal, p.energy_storage, p.metal_storage);
  add(p.energy_produced, p.energy_requested, p.metal_produced, p.metal_requested);
  add(p.energy_produced_total, p.energy_requested_total, p.metal_produced_total, p.metal_requested_total);
  add(p.energy_wasted_total, p.metal_wasted_total);
  add(p.start_energy_storage, p.start_metal_storage, p.start_storage_granted);
  add(p.energy_share_threshold, p.metal_share_threshold, p.staging_block, p.next_settlement_tick);
  add(p.win_lose_tick, p.display_timer, p.kills, p.losses, p.commander_kills, p.commander_losses);
  add(p.board_rank, p.leave_reason, p.sight_width, p.sight_height);
}

void StateWords::add(const feature_runtime::PlacedFeature& f) {
  // Of the object only its presence is written, so a different value for it in another run makes
  // no difference.
  add(f.next, f.prev, f.object != 0, f.position, f.velocity, f.angles.roll, f.angles.heading, f.angles.pitch);
  for (const feature_runtime::FeatureCursor& cursor : {f.cursor, f.shadow_cursor}) {
    add(cursor.frame, cursor.timer, cursor.loops, cursor.sequence);
  }
  add(f.damage_taken, f.x, f.y, f.def, f.burn_ticks, f.flags);
}

}  // namespace zq::sim::match_runtime
