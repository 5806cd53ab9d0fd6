// Build facings: the ways in which a building may stand, and how the player turns the next one.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::sim::match_runtime {
class Match;
}
namespace zq {
struct World;
}

namespace zq::app {

class Runtime;
struct CommandState;

enum class BuildFacing : u8 { south, east, north, west };
using FacingMask = u8;  // a bit for each; south is allowed whatever the mask says

constexpr bool turns_footprint(BuildFacing facing) { return (static_cast<u8>(facing) & 1) != 0; }

bool facing_allowed(FacingMask mask, BuildFacing facing);
BuildFacing next_build_facing(FacingMask mask, BuildFacing current, i32 direction);
BuildFacing facing_toward(i32 dx, i32 dz);
char facing_letter(BuildFacing facing);
std::string rotate_hint(std::string_view rotate_key, std::string_view override_key);

// Towards the nearest commander of an enemy, for a place (world units) that the player's selected units can reach.
std::optional<BuildFacing> opponent_facing(const World& world, i32 x, i32 z);

// Of the building that is to be placed.
FacingMask pending_build_facings(const sim::match_runtime::Match*, const CommandState&);
BuildFacing pending_build_facing(Runtime&);
bool rotate_pending_build(Runtime&, i32 direction);  // false when it cannot be turned

}  // namespace zq::app
