// Detection: what radar, sonar and jammers tell, and which enemies a player knows of.
#pragma once

#include <span>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::detection {

// One source of radar or sonar. Ranges are squared world units.
struct ScanRecord {
  i32 radar = 0, sonar = 0;
  FixedVec3 position;
};

// The enemies a player knows of. The lists belong to the match and hold `capacity` units each, which is all there are.
struct Sightings {
  u16* sighted = nullptr;
  u16* contacts = nullptr;
  u32 capacity = 0;
  u32 sighted_count = 0, contact_count = 0;
  u32 refresh_tick = 0;
  bool targeting_facility = false;  // an active one of the player's own

  std::span<const u16> sighted_units() const { return {sighted, sighted_count}; }
  std::span<const u16> contact_units() const { return {contacts, contact_count}; }
};

constexpr u32 refresh_ticks = 30;
constexpr u32 exposed_ticks = 90;

// Whole world units squared; height does not count.
i32 squared_distance_high(const FixedVec3& a, const FixedVec3& b);

bool shares_radar(const World& world, const Player& viewer, const Player& other);
void stamp_contact(const ScanRecord& source, Unit& unit, const World& world);
void jam_radar(Unit& unit);
void jam_sonar(Unit& unit);

bool sightings_due(const Sightings& sightings, u32 tick);
void clear_sightings(Sightings& sightings);
bool finished_unit(const Unit& unit);
bool sighting_candidate(const World& world, const Player& player, const Unit& unit);
// Once for each unit after the lists were cleared. True for a complete unit of the player's own.
bool file_sighting(Sightings& sightings, const World& world, const Player& player, const Unit& unit, bool visible);
bool sighted_within(const Sightings& sightings, const World& world, const FixedVec3& position, i16 range);
void expose_cloaker(Unit& unit, u32 tick);

}  // namespace zq::sim::detection
