// Detection in a match: contact scans and what each player knows of its enemies.
#include <algorithm>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/players.h"
#include "sim/orders/map/plots.h"
#include "sim/rules/computer-players/ai.h"
#include "sim/rules/scenario/player-setups.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

using activation_bit::active;
using activation_bit::cloaked;
using detection::ScanRecord;

constexpr u32 contact_marks = unit_state::on_radar | unit_state::on_sonar;
using spatial_state::bucket_shift;
constexpr u32 strategy_chance = 30;

bool has_units(const zq::World& world, const zq::Player& player) { return !player_units(world, player).empty(); }

// Leaves out the first entry, so the loops built on this start at unit 1. The unit list must hold
// at least one entry.
std::span<zq::Unit> all_units(Match& match) { return std::span(match.state.units).subspan(1); }

// --- Steps of a scan ---

void mark_known_units(Match& match, const zq::Player& viewer, bool full_radar) {
  // Runs once before any scanning, because the scans that follow add to the marks it leaves. With
  // the rule on, sharing depends on whether the owner allies the viewing player; with it off,
  // `shares_radar` decides.
  const bool allied_rule = match.rules_view()->intel_allied_los_sharing.on;
  for (zq::Unit& unit : all_units(match)) {
    if (!(unit.state_flags & unit_state::in_play)) continue;
    unit.state_flags &= ~unit_state::exposed;
    const bool shared = allied_rule
                            ? owner_allies(match, unit, match.world.viewing_player)
                            : unit.player_id == viewer.player_id ||
                                  detection::shares_radar(match.world, viewer, match.world.players[unit.player_id]);
    if (full_radar || shared) {
      unit.state_flags |= contact_marks;
    } else {
      // These units start without contact marks, so an old contact does not outlast the scan that
      // found it.
      unit.state_flags &= ~(contact_marks | unit_state::jammed);
    }
  }
}

void scan_from(Match& match, const zq::Unit& unit) {
  const UnitDef* def = definition_of(match.world, unit);
  if (!def || !lives(unit) || !(unit.activation & active)) return;
  const i32 radar = def->radar_distance, sonar = def->sonar_distance;
  if (radar == 0 && sonar == 0) return;
  const i32 lifted = radar + 2 * (unit.y >> 16);  // height helps
  // The visitor is a plain function pointer and cannot capture, so the ranges and the world travel
  // through `user`. The struct lives on the stack, which is enough because the walk ends before
  // this function does.
  struct Scan {
    ScanRecord source;
    const zq::World& world;
  } scan{{lifted * lifted, sonar * sonar, unit.place()}, match.world};
  for_each_unit_in_radius(
      match, unit.place(), std::max(radar, sonar) * 65536,
      [](void* user, unit_spawn::Slot& slot, i32) {
        const Scan& from = *static_cast<Scan*>(user);
        detection::stamp_contact(from.source, slot.legacy, from.world);
      },
      &scan);
}

// With the rule off, every jammer that reaches this test jams. With it on, the viewer's own row of
// allies decides who is a friend, which is the opposite direction from `owner_allies`.
bool jammer_jams(const Match& match, const zq::Player& viewer, const zq::Unit& jammer) {
  const auto& rule = match.rules_view()->intel_allied_jammers_ignored;
  if (!rule.on) return true;
  const bool own = jammer.player_id == viewer.player_id || viewer.allies[jammer.player_id] != 0;
  // When the view has been switched to someone other than the local player, only friendly jammers
  // are ignored, and the replay and watcher tests below are not reached.
  if (rule.view_switch_branch && (match.world.sight_rules & sight_flag::hides_ground) &&
      viewer.player_id != match.world.local_player) {
    return !own;
  }
  // From here on a replay view switches jamming off altogether, as does a local player who only
  // watches.
  if (match.replay_view.mode != Match::ReplayView::none) return false;
  return !own && !scenario::watches(match.world, match.world.players[match.world.local_player]);
}

// The player's own jammers drop out at the first test, whatever the rule says, so the question in
// `jammer_jams` matters for allies and enemies only.
void jam_around(Match& match, const zq::Player& player, const zq::Unit& unit) {
  if (!(unit.state_flags & unit_state::in_play) || unit.player_id == player.player_id || !(unit.activation & active)) {
    return;
  }
  const UnitDef* def = definition_of(match.world, unit);
  if (!def || (def->radar_distance_jam == 0 && def->sonar_distance_jam == 0) || !jammer_jams(match, player, unit)) {
    return;
  }
  // Ranges are whole world units and the walk wants 16.16 fixed point. The largest i16 still fits:
  // 32767 * 65536 is just below the limit of i32. A range of 0 is skipped, since the walk would
  // still visit units at the very centre.
  const auto jam = [&](i16 range, RadiusVisitor visitor) {
    if (range != 0) for_each_unit_in_radius(match, unit.place(), range * 65536, visitor, nullptr);
  };
  jam(def->radar_distance_jam, [](void*, unit_spawn::Slot& slot, i32) { detection::jam_radar(slot.legacy); });
  jam(def->sonar_distance_jam, [](void*, unit_spawn::Slot& slot, i32) { detection::jam_sonar(slot.legacy); });
}

// Works from the sightings that `refresh_player_knowledge` filed for the unit's owner, not from a
// fresh search, so it is only as recent as that player's last refresh.
void expose_near_enemies(Match& match, zq::Unit& unit) {
  if (!(unit.state_flags & unit_state::in_play)) return;
  const UnitDef* def = definition_of(match.world, unit);
  if (!def || !(def->ability_flags & unit_ability_cloak) || !simulation_state::locally_simulated(match.world, unit)) {
    return;
  }
  const detection::Sightings& enemies = match.knowledge->sightings[unit.player_id];
  if (detection::sighted_within(enemies, match.world, unit.place(), def->min_cloak_distance)) {
    detection::expose_cloaker(unit, static_cast<u32>(match.world.game_tick));
  }
}

}  // namespace

// A nonzero override wins over the count of active players. `scan_contacts` does nothing below two
// participants.
u16 participant_count(const Match& match) {
  if (match.world.participant_override != 0) return match.world.participant_override;
  return static_cast<u16>(
      std::count_if(match.world.players, match.world.players + player_count,
                    [](const zq::Player& player) { return player.active != 0 && player.player_id != no_player; }));
}

// Visits units whose squared distance is at most the squared radius, edge included. `radius` is
// 16.16 fixed point, so its square shifted down by 32 is in whole units: a radius of 100 * 65536
// gives a reach of 10000.
void for_each_unit_in_radius(Match& match, const FixedVec3& centre, i32 radius, RadiusVisitor visitor, void* user) {
  const i64 reach = i64{radius} * radius >> 32;
  // Clamping keeps a circle that hangs over the map's edge within the outermost buckets. Callers
  // add the radius in 64 bits, since an i32 sum could overflow near the limits.
  const auto bucket = [](i64 at, u32 count) {
    return static_cast<i32>(std::clamp<i64>(at >> bucket_shift, 0, static_cast<i64>(count) - 1));
  };
  // Must come before `bucket` is used: with a count of 0 its upper bound would be -1, below the
  // lower one, which `std::clamp` does not allow.
  if (match.land->spatial_world.buckets.empty()) return;
  const i32 last_column = bucket(i64{centre.x} + radius, match.land->spatial_world.columns);
  const i32 last_row = bucket(i64{centre.z} + radius, match.land->spatial_world.rows);
  for (i32 row = bucket(i64{centre.z} - radius, match.land->spatial_world.rows); row <= last_row; ++row) {
    for (i32 column = bucket(i64{centre.x} - radius, match.land->spatial_world.columns); column <= last_column;
         ++column) {
      const std::size_t place =
          static_cast<std::size_t>(row) * match.land->spatial_world.columns + static_cast<std::size_t>(column);
      for (UnitRef unit = match.land->spatial_world.buckets[place].head; unit;) {
        // Taken before the visitor runs, so the walk goes on even if the visitor unlinks this
        // unit.
        const UnitRef next = match.land->spatial_world.units[unit.index].next;
        const i32 distance = detection::squared_distance_high(centre, match.state.units[unit.index].place());
        if (distance <= reach) visitor(user, match.slots[unit.index], distance);
        unit = next;
      }
    }
  }
}

// --- The radar picture of the player whose view is shown ---

namespace {

// Without units there is nothing to scan from, but jamming, exposure and plain sight are still
// worked out for the player.
void scan_contacts_for(Match& match, zq::Player& player, bool with_units) {
  if (with_units) {
    for (const zq::Unit& unit : player_units(match.world, player)) scan_from(match, unit);
  }
  // Jammers come last and blank the player's own units too.
  for (const zq::Unit& unit : all_units(match)) jam_around(match, player, unit);
  for (zq::Unit& unit : all_units(match)) expose_near_enemies(match, unit);
  for (zq::Unit& unit : all_units(match)) {
    if (!(unit.state_flags & unit_state::in_play) || (unit.state_flags & unit_state::on_radar)) continue;
    if (unit.activation & cloaked) continue;
    // Ground in view gives a radar mark even where no radar reached. It comes after the jammers,
    // so they cannot blank a unit in plain view within this pass.
    if (point_seen_by(match, player.player_id, unit.place())) unit.state_flags |= unit_state::on_radar;
  }
}

}  // namespace

void scan_contacts(Match& match) {
  // The range check guards the index on the next line.
  if (participant_count(match) < 2 || match.world.viewing_player >= player_count) return;
  zq::Player& viewer = match.world.players[match.world.viewing_player];
  const bool full_radar = (viewer.active != 0 && scenario::watches(match.world, viewer)) ||
                          match.replay_view.mode == Match::ReplayView::all ||
                          (match.replay_view.mode == Match::ReplayView::as_played && !match.replay_view.radar_off);
  mark_known_units(match, viewer, full_radar);
  // A viewer without units gets only its own pass and nothing from the scans of allies.
  if (!match.rules_view()->intel_allied_los_sharing.on || !has_units(match.world, viewer)) {
    return scan_contacts_for(match, viewer, has_units(match.world, viewer));
  }
  for (zq::Player& ally : all_players(match.world)) {
    // Each pass writes to the same unit flags, so contacts found by several players add up to one
    // picture. The test is whether the other player allies the viewer, in line with
    // `owner_allies`.
    if (&ally == &viewer || ally.allies[match.world.viewing_player])
      scan_contacts_for(match, ally, has_units(match.world, ally));
  }
}

// --- What players know ---

void refresh_player_knowledge(Match& match, u8 p) {
  const zq::Player& player = match.world.players[p];
  // Active remote players are left out, so their sightings are not refreshed here.
  if (player.controller == controller::none || (player.controller == controller::remote && player.active != 0)) return;
  detection::Sightings& known = match.knowledge->sightings[p];
  if (!detection::sightings_due(known, static_cast<u32>(match.world.game_tick))) return;
  detection::clear_sightings(known);
  // Stays null for everyone but computer players, who alone get the extra tally below.
  ai::ComputerKnowledge* knowledge = player.controller == controller::computer && match.computer_players
                                         ? ai::computer_player_knowledge(*match.computer_players, p)
                                         : nullptr;
  if (knowledge) ai::computer_knowledge_clear(*knowledge);

  ai::KnowledgeTally tally;
  for (const zq::Unit& unit : all_units(match)) {
    if (!(unit.state_flags & unit_state::in_play)) continue;
    const bool visible = detection::sighting_candidate(match.world, player, unit) && unit_visible(match, p, unit);
    // Filing stands first in the condition because it has to happen for every unit in play, also
    // for players without computer knowledge. With the operands swapped, human players would file
    // nothing.
    if (detection::file_sighting(known, match.world, player, unit, visible) && knowledge) {
      ai::computer_knowledge_count(*match.computer_players, *knowledge, unit, tally);
    }
  }
  if (knowledge) ai::computer_knowledge_settle(*knowledge, tally);
  known.refresh_tick = static_cast<u32>(match.world.game_tick);
  // About one refresh in 30 also renews the strategic state. The draw uses the match's own random
  // source, so adding or skipping a draw would shift the results of later ones.
  if (match.random.bounded(strategy_chance) == 0) refresh_strategic_state(match, p);
}

}  // namespace zq::sim::match_runtime
