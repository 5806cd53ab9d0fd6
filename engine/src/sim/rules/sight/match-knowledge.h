// Knowledge: what each player sees, has mapped, makes out by radar and sonar, and learns from allies.
#pragma once

#include <array>
#include <vector>

#include "base/numbers.h"
#include "sim/rules/sight/detection.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq {
struct FixedVec3;
struct Unit;
}  // namespace zq
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

// The arrays are indexed by player number. `scan_contacts` does not keep its results here but in
// the state flags of the units.
struct Knowledge {
  visibility_state::PlayerSightGrid sight_grid;
  std::array<visibility_state::CoverageGrid, player_count> coverage_grids;
  visibility_state::EyeballMemory remembered_sight;
  std::array<detection::Sightings, player_count> sightings;
  std::vector<u16> contact_buffer;
  // Filled with zeros when the rule state is added, then replaced by snapshots of the viewer and
  // the alliances. It plays no part while the sharing rule is off.
  std::vector<u8> allied_sight;
};

void add_allied_sight_state(Match& match);
void follow_alliances_in_sight(Match& match);
bool owner_allies(const Match& match, const zq::Unit& unit, u8 viewer);
u16 participant_count(const Match& match);
using RadiusVisitor = void (*)(void* user, unit_spawn::Slot& slot, i32 distance_squared);
// `radius` is in 16.16 fixed point, while the visitor gets the squared distance in whole world
// units.
void for_each_unit_in_radius(Match& match, const FixedVec3& centre, i32 radius, RadiusVisitor visitor, void* user);
void scan_contacts(Match& match);
void refresh_player_knowledge(Match& match, u8 player);

}  // namespace zq::sim::match_runtime
