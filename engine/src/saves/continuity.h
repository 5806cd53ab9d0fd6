// Continuity: what decides how a match goes on and has no place among its units, players and features.
//
// Saved games of the game itself lack it; they go on with the values of a new match.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "saves/saved-units.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::data::persist {

struct Bank;

// Throw what cannot be saved.
void save_write_continuity(const sim::match_runtime::Match& match, Bank& bank);

struct PlayerUnitTotals {
  u8 player = 0;
  u16 units = 0;
  u32 created = 0;
  f32 metal_storage = 0, energy_storage = 0;
  f32 metal_rates[2] = {}, energy_rates[2] = {};  // produced, requested
};

struct SavedSightings {
  u8 player = 0;
  bool targeting_facility = false;
  std::vector<u16> sighted, contacts;
  u32 refresh_tick = 0;
};

struct SavedMovementMap {
  u32 key = 0, threshold = 0, width = 0, height = 0;
  std::vector<u32> cells;
};

// Gives a match back what one block holds.
using Restoration = std::function<void(sim::match_runtime::Match& match)>;

// All of it as read from a bank, and checked; nothing has touched the match yet.
struct Continuity {
  struct Streams {
    u32 shared = 0, cosmetic = 0;
  };
  std::optional<Streams> random;
  std::optional<sim::world_environment::WindState> wind;
  std::vector<SavedMovementMap> movement_maps;
  std::vector<PlayerUnitTotals> unit_totals;
  std::vector<SavedSightings> sightings;
  std::optional<std::vector<Projectile>> projectiles;
  std::vector<Restoration> blocks;    // the others, in the order in which they come back
  u32 unit_type_count = 0;            // that the game had, with "none"; 0: not told
  std::vector<u32> movement_classes;  // of the types, by number; games of earlier versions don't tell them
  UnitContinuity units;
};

// Throws what is wrong with it.
Continuity save_read_continuity(Bank& bank);

// Two steps: the shots come with the units, the rest when the whole world is there.
void restore_projectiles(sim::match_runtime::Match& match, const Continuity& continuity);
void apply_continuity(sim::match_runtime::Match& match, const Continuity& continuity);

}  // namespace zq::data::persist
