// Detection in a match: contact scans and what each player knows of its enemies.
#include <algorithm>

#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::sim::match_runtime {

namespace {

using detection::ScanRecord;
using unit_activation::active;
using unit_activation::cloaked;

constexpr u32 contact_marks = unit_state::on_radar | unit_state::on_sonar;
constexpr i32 bucket_shift = 23;  // 128 world units
constexpr u32 strategy_chance = 30;

FixedVec3 position_of(const zq::Unit& unit) { return {unit.x, unit.y, unit.z}; }

const PlayerSetupInfo* setup_of(const zq::World& world, const zq::Player& player) {
  const u32 setup = player.setup_index - 1;
  return setup < std::size(world.setups) ? &world.setups[setup] : nullptr;
}

bool watches(const zq::World& world, const zq::Player& player) {
  const PlayerSetupInfo* setup = setup_of(world, player);
  return setup && (setup->options & setup_option::watching);
}

bool has_units(const zq::World& world, const zq::Player& player) { return !player_units(world, player).empty(); }

std::span<zq::Unit> all_units(Match& match) { return std::span(match.state.units).subspan(1); }

// --- Steps of a scan ---

void mark_known_units(Match& match, const zq::Player& viewer, bool full_radar) {
  const bool allied_rule = match.inputs.rules.intel_allied_los_sharing.on;
  for (zq::Unit& unit : all_units(match)) {
    if (!(unit.state_flags & unit_state::in_play)) continue;
    unit.state_flags &= ~unit_state::exposed;
    const u32 owner = unit.owner_ref - 1;
    const bool shared = allied_rule ? match.owner_allies(unit, match.world.viewing_player)
                                    : unit.player_id == viewer.player_id ||
                                          (owner < player_count &&
                                           detection::shares_radar(match.world, viewer, match.world.players[owner]));
    if (full_radar || shared) {
      unit.state_flags |= contact_marks;
    } else {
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
  struct Scan {
    ScanRecord source;
    const zq::World& world;
  } scan{{lifted * lifted, sonar * sonar, position_of(unit)}, match.world};
  match.for_each_unit_in_radius(
      position_of(unit), std::max(radar, sonar) * 65536,
      [](void* user, unit_spawn::Slot& slot, i32) {
        const Scan& from = *static_cast<Scan*>(user);
        detection::stamp_contact(from.source, slot.legacy, from.world);
      },
      &scan);
}

void jam_around(Match& match, const zq::Player& player, const zq::Unit& unit) {
  if (!(unit.state_flags & unit_state::in_play) || unit.player_id == player.player_id || !(unit.activation & active)) {
    return;
  }
  const UnitDef* def = definition_of(match.world, unit);
  if (!def || (def->radar_distance_jam == 0 && def->sonar_distance_jam == 0) || !match.jammer_jams(player, unit)) {
    return;
  }
  const auto jam = [&](i16 range, Match::RadiusVisitor visitor) {
    if (range != 0) match.for_each_unit_in_radius(position_of(unit), range * 65536, visitor, nullptr);
  };
  jam(def->radar_distance_jam, [](void*, unit_spawn::Slot& slot, i32) { detection::jam_radar(slot.legacy); });
  jam(def->sonar_distance_jam, [](void*, unit_spawn::Slot& slot, i32) { detection::jam_sonar(slot.legacy); });
}

void expose_near_enemies(Match& match, zq::Unit& unit) {
  if (!(unit.state_flags & unit_state::in_play) || unit.player_id >= player_count) return;
  const UnitDef* def = definition_of(match.world, unit);
  if (!def || !(def->ability_flags & unit_ability_cloak) || !simulation_state::locally_simulated(match.world, unit)) {
    return;
  }
  const detection::Sightings& enemies = match.sightings[unit.player_id];
  if (detection::sighted_within(enemies, match.world, position_of(unit), def->min_cloak_distance)) {
    detection::expose_cloaker(unit, static_cast<u32>(match.world.game_tick));
  }
}

}  // namespace

u16 Match::participant_count() const {
  if (world.participant_override != 0) return world.participant_override;
  return static_cast<u16>(std::count_if(world.players, world.players + player_count, [](const zq::Player& player) {
    return player.active != 0 && player.player_id != no_player;
  }));
}

void Match::for_each_unit_in_radius(const FixedVec3& centre, i32 radius, RadiusVisitor visitor, void* user) {
  const i64 reach = i64{radius} * radius >> 32;
  const auto bucket = [](i64 at, u32 count) {
    return static_cast<i32>(std::clamp<i64>(at >> bucket_shift, 0, static_cast<i64>(count) - 1));
  };
  if (spatial_world.buckets.empty()) return;
  const i32 last_column = bucket(i64{centre.x} + radius, spatial_world.columns);
  const i32 last_row = bucket(i64{centre.z} + radius, spatial_world.rows);
  for (i32 row = bucket(i64{centre.z} - radius, spatial_world.rows); row <= last_row; ++row) {
    for (i32 column = bucket(i64{centre.x} - radius, spatial_world.columns); column <= last_column; ++column) {
      const std::size_t place =
          static_cast<std::size_t>(row) * spatial_world.columns + static_cast<std::size_t>(column);
      for (u16 unit = spatial_world.buckets[place].head; unit != 0;) {
        const u16 next = spatial_world.units[unit].next;
        const i32 distance = detection::squared_distance_high(centre, position_of(state.units[unit]));
        if (distance <= reach) visitor(user, slots[unit], distance);
        unit = next;
      }
    }
  }
}

// --- The radar picture of the player whose view is shown ---

void Match::scan_contacts() {
  if (participant_count() < 2 || world.viewing_player >= player_count) return;
  zq::Player& viewer = world.players[world.viewing_player];
  const bool full_radar = (viewer.active != 0 && watches(world, viewer)) || replay_view.mode == ReplayView::all ||
                          (replay_view.mode == ReplayView::as_played && !replay_view.radar_off);
  mark_known_units(*this, viewer, full_radar);
  if (!inputs.rules.intel_allied_los_sharing.on || !has_units(world, viewer)) {
    return scan_contacts_for(viewer, has_units(world, viewer));
  }
  for (u32 p = 0; p < player_count; ++p) {
    zq::Player& ally = world.players[p];
    if (&ally == &viewer || ally.allies[world.viewing_player]) scan_contacts_for(ally, has_units(world, ally));
  }
}

void Match::scan_contacts_for(zq::Player& player, bool with_units) {
  if (with_units) {
    for (const zq::Unit& unit : player_units(world, player)) scan_from(*this, unit);
  }
  // Jammers come last and blank the player's own units too.
  for (const zq::Unit& unit : all_units(*this)) jam_around(*this, player, unit);
  for (zq::Unit& unit : all_units(*this)) expose_near_enemies(*this, unit);
  for (zq::Unit& unit : all_units(*this)) {
    if (!(unit.state_flags & unit_state::in_play) || (unit.state_flags & unit_state::on_radar)) continue;
    if (unit.activation & cloaked) continue;
    if (point_seen_by(player.player_id, position_of(unit))) unit.state_flags |= unit_state::on_radar;
  }
}

bool Match::jammer_jams(const zq::Player& viewer, const zq::Unit& jammer) const {
  const auto& rule = inputs.rules.intel_allied_jammers_ignored;
  if (!rule.on) return true;
  const bool own =
      jammer.player_id == viewer.player_id || (jammer.player_id < player_count && viewer.allies[jammer.player_id] != 0);
  constexpr u8 hides_ground = visibility_state::sight_flag::mapping | visibility_state::sight_flag::line_of_sight;
  if (rule.view_switch_branch && (world.sight_rules & hides_ground) && viewer.player_id != world.local_player) {
    return !own;
  }
  if (replay_view.mode != ReplayView::none) return false;
  return !own && (world.local_player >= player_count || !watches(world, world.players[world.local_player]));
}

// --- What players know ---

void Match::refresh_player_knowledge(u8 p) {
  const zq::Player& player = world.players[p];
  if (player.controller == controller::none || (player.controller == controller::remote && player.active != 0)) return;
  detection::Sightings& known = sightings[p];
  if (!detection::sightings_due(known, static_cast<u32>(world.game_tick))) return;
  detection::clear_sightings(known);
  ai::ComputerKnowledge* knowledge = player.controller == controller::computer && computer_players
                                         ? ai::computer_player_knowledge(*computer_players, p)
                                         : nullptr;
  if (knowledge) ai::computer_knowledge_clear(*knowledge);

  ai::KnowledgeTally tally;
  for (const zq::Unit& unit : all_units(*this)) {
    if (!(unit.state_flags & unit_state::in_play)) continue;
    const bool visible = detection::sighting_candidate(world, player, unit) && unit_visible(p, unit);
    if (detection::file_sighting(known, world, player, unit, visible) && knowledge) {
      ai::computer_knowledge_count(*computer_players, *knowledge, unit, tally);
    }
  }
  if (knowledge) ai::computer_knowledge_settle(*knowledge, tally);
  known.refresh_tick = static_cast<u32>(world.game_tick);
  if (random.bounded(strategy_chance) == 0) refresh_strategic_state(p);
}

}  // namespace zq::sim::match_runtime
