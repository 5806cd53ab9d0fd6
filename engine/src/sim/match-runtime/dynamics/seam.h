// The seam between a match and those of its units that move as bodies: all that the one knows of the other. Before
// `configure_modern_dynamics`, which no match that a player starts calls, nothing in here does anything.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq {
struct FixedVec3;
struct WeaponDef;
}  // namespace zq

namespace zq::sim::match_runtime {

class Match;

void tick_with_bodies(Match& match);  // in place of the units' ordinary tick

bool bind_modern_unit(Match& match, u16 unit);  // when it is to have a body; false when that fails
void reset_modern_unit(Match& match, u16 unit);
void unbind_modern_unit(Match& match, u16 unit);
bool modern_unit_bound(const Match& match, u16 unit);
bool apply_modern_weapon_recoil(Match& match, u16 unit, u16 piece, const WeaponDef& weapon, const FixedVec3& velocity,
                                const FixedVec3& position);

u64 modern_configuration_fingerprint(const Match& match);
std::vector<u8> modern_dynamics_state(const Match& match);

}  // namespace zq::sim::match_runtime
