// Continuity of units: what their saved records have no room for, and what new ones inherit from free ones.
#include <algorithm>
#include <type_traits>

#include "saves/continuity/blocks.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::data::persist::continuity {
namespace {

// --- Units in play ---

struct Surroundings {
  // Whole records serve as carriers: only the index and what visit_unit and visit_steering name is
  // filled in, and only that is copied to the match.
  Unit unit;
  sim::air::AirDriver air;
  u32 last_move_tick = 0;  // hovercraft come to rest slowly
};

// How it last stood in the sea, which its script is told only when it changes, and so on.
void visit_kept(auto& u, auto value) {
  // Shared by units in play and free units, so a change here alters the layout of both blocks.
  value(u.bob_phase, u.sea_occupy, u.state_flags2, u.activation_extra, u.build_progress, u.metal_extraction);
}
void visit_unit(auto& u, auto value) {
  // The attacker is a u16 index but is saved as a u32, so it passes through a local. Writing sees
  // a const unit and leaves out the assignment below. Otherwise the number is held to 65535, as a
  // plain cast would turn 70000 into 4464, another unit.
  u32 attacker = u.last_attacker.index;
  value(u.state_flags, attacker, u.action_timer);
  if constexpr (!std::is_const_v<std::remove_reference_t<decltype(u)>>)
    u.last_attacker = {static_cast<u16>(std::min(attacker, 0xFFFFu))};
  visit_kept(u, value);
}
void visit_steering(auto& air, auto value) {
  value(air.target_x, air.target_y, air.target_z, air.target_dx, air.target_dy, air.target_dz, air.target_heading);
}

void write_surroundings(const Match& match, RuntimeBytesWriter& out) {
  out.add(match.world.reproduce_cursor, match.world.units_ticked);
  for (const Unit& unit : match.state.units) {
    // Units without a type are free ones, which write_free_units takes care of.
    if (!unit.type_index) continue;
    const auto& ground = match.movement->ground_runtimes[unit.index];
    // A unit without a ground runtime writes 0, which keeps the records the same length; on
    // restoring, the tick is used only where there is a runtime.
    out.add(unit.index, ground ? ground->motion.last_move_tick : 0);
    visit_unit(unit, adding_to(out));
    visit_steering(match.movement->air_drivers[unit.index], adding_to(out));
  }
}

void restore_surroundings(Match& match, const Surroundings& saved) {
  // These bits say where and how the unit stands in the match now, so the match decides them and
  // not the save.
  constexpr u32 own_bits =
      unit_state::layer_mask | unit_state::in_play | unit_state::structure | unit_state::carried_inside;
  const u16 index = saved.unit.index;
  if (!lives(match, index)) return;
  Unit& unit = match.world.units[index];
  // Must be taken before the copy, which overwrites the flags. If own_bits were 0x0F, flags of
  // 0x35 now and 0xA2 saved would give 0xA5: the low half from the match, the high half from the
  // save.
  const u32 own = unit.state_flags & own_bits;
  copy_visited(saved.unit, unit, [](auto& u, auto value) { visit_unit(u, value); });
  unit.state_flags = (unit.state_flags & ~own_bits) | own;
  // The attacker may not have come back, and then the reference is cleared rather than left
  // pointing at nothing.
  if (!unit_of(match.world, unit.last_attacker)) unit.last_attacker = no_unit;
  copy_visited(saved.air, match.movement->air_drivers[index],
               [](auto& air, auto value) { visit_steering(air, value); });
  if (const auto& ground = match.movement->ground_runtimes[index]) ground->motion.last_move_tick = saved.last_move_tick;
}

Restoration read_surroundings(Bytes bytes, const MatchOutline& outline) {
  RuntimeBytesReader in{bytes, "the saved unit surroundings are truncated"};
  // The types are taken from World itself, so widening one of these fields there changes the saved
  // layout too.
  const auto reproduce_cursor = in.get<decltype(World::reproduce_cursor)>();
  const auto units_ticked = in.get<decltype(World::units_ticked)>();
  std::vector<Surroundings> all;
  while (in.left()) {
    Surroundings& saved = all.emplace_back();
    in.read(saved.unit.index, saved.last_move_tick);
    visit_unit(saved.unit, reading_from(in));
    visit_steering(saved.air, reading_from(in));
    // The index is checked here against the outline, and once more by lives when restoring, since
    // a unit that fits may still be missing.
    need(outline.holds(saved.unit.index), "the saved unit surroundings do not fit this match");
  }
  return [=, all = std::move(all)](Match& match) {
    match.world.reproduce_cursor = reproduce_cursor;
    match.world.units_ticked = units_ticked;
    for (const Surroundings& saved : all) restore_surroundings(match, saved);
  };
}

// --- Passengers: they know their carrier, but not who is set down first ---

std::vector<u16> passengers_of(const World& world, const Unit& carrier) {
  std::vector<u16> all;
  // The limit ends the walk even if the links form a ring, as no chain can hold more than all the
  // units of the world.
  for (const Unit* next = unit_of(world, carrier.first_carried); next && all.size() < world.unit_count;
       next = unit_of(world, next->next_carried)) {
    all.push_back(next->index);
  }
  return all;
}

void write_passengers(const Match& match, RuntimeBytesWriter& out) {
  for (const Unit& unit : match.state.units) {
    // Carriers with nobody aboard write nothing and so keep whatever chain they have on restoring.
    if (!unit.type_index || unit.first_carried == no_unit) continue;
    const std::vector<u16> all = passengers_of(match.world, unit);
    out.add(unit.index, static_cast<u32>(all.size()));
    for (const u16 passenger : all) out.add(passenger);
  }
}

// Only the order is taken over: a carrier that came back with other passengers stays as it is.
void line_up(Match& match, u16 carrier, const std::vector<u16>& order) {
  if (!lives(match, carrier)) return;
  World& world = match.world;
  // The same passengers in any order will do: a chain of 3, 7, 9 takes the saved order 7, 3, 9,
  // but is left alone when 9 is missing from either. This also means the loop below indexes only
  // units that were found in the chain.
  if (!std::ranges::is_permutation(passengers_of(world, world.units[carrier]), order)) return;
  // Points at the link to fill in next: first the carrier's own, then that of the passenger just
  // placed. The last one is closed with no_unit, or the old link would lead back into the chain.
  UnitRef* link = &world.units[carrier].first_carried;
  for (const u16 passenger : order) {
    *link = UnitRef{passenger};
    link = &world.units[passenger].next_carried;
  }
  *link = no_unit;
}

Restoration read_passengers(Bytes bytes, const MatchOutline&) {
  constexpr const char* truncated = "the saved passengers are truncated";
  RuntimeBytesReader in{bytes, truncated};
  std::vector<std::pair<u16, std::vector<u16>>> carriers;
  while (in.left()) {
    // A new pair is added first and then read in place through references into it, which last
    // until the next round.
    auto& [carrier, order] = carriers.emplace_back();
    in.read(carrier);
    order.resize(read_count(in, sizeof(u16), truncated));
    for (u16& passenger : order) in.read(passenger);
  }
  return [carriers = std::move(carriers)](Match& match) {
    for (const auto& [carrier, order] : carriers) line_up(match, carrier, order);
  };
}

// --- Free units: a new one sets only some of its values, and keeps the others of the one before it ---

void visit_free_unit(auto& u, auto value) {
  // Here state_flags is taken over whole, without the bits that restore_surroundings holds back;
  // read_free_units checks it for that reason.
  value(u.state_flags, u.death_cause, u.health_percent, u.health_percent_before, u.carried_piece);
  visit_kept(u, value);
  for (auto& w : u.weapons) value(w.aim_ready, w.aim_heading, w.aim_pitch, w.muzzle_offset);
}

void write_free_units(const Match& match, RuntimeBytesWriter& out) {
  for (const Unit& unit : match.state.units) {
    // Index 0 is left out, since it stands for no unit and the reader refuses it.
    if (unit.type_index || !unit.index) continue;
    out.add(unit.index);
    visit_free_unit(unit, adding_to(out));
  }
}

Restoration read_free_units(Bytes bytes, const MatchOutline& outline) {
  constexpr const char* unfit = "the saved free units do not fit this match";
  RuntimeBytesReader in{bytes, unfit};
  std::vector<Unit> units;
  while (in.left()) {
    Unit& unit = units.emplace_back();
    in.read(unit.index);
    visit_free_unit(unit, reading_from(in));
    // A free unit saved with the in_play bit would come to stand in play without a type, as its
    // flags are copied unmasked.
    need(unit.index != 0 && outline.holds(unit.index) && !(unit.state_flags & unit_state::in_play), unfit);
  }
  return [units = std::move(units)](Match& match) {
    World& world = match.world;
    for (const Unit& saved : units) {
      // The place may have been filled in the meantime, or lie beyond this world; a living unit
      // must not get the leftovers of a free one.
      if (saved.index >= world.unit_count || lives(match, saved.index)) continue;
      copy_visited(saved, world.units[saved.index], [](auto& u, auto value) { visit_free_unit(u, value); });
    }
  };
}

}  // namespace

const Block unit_surroundings{"Unit Surroundings", write_surroundings, read_surroundings};
const Block passengers{"Passengers", write_passengers, read_passengers};
const Block free_units{"Free Units", write_free_units, read_free_units};

}  // namespace zq::data::persist::continuity
