/*
 * Resolves type names against the match's content, puts whole map coordinates on the terrain in
 * fixed point, and creates a finished unit of the local player from the first of three names that
 * is both known and accepted, or answers 0.
 */
#include "checks/match-units.h"

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "base/measures.h"

namespace zq::app {

u16 type_named(Runtime& runtime, std::string_view name) {
  return sim::unit_spawn::find_type_index(match_content(runtime).type_names, name);
}

FixedVec3 on_ground(sim::match_runtime::Match& match, i32 x, i32 z) {
  // The height is sampled at fixed-point x and z but comes back in whole units, so it is scaled
  // like them.
  return {x * whole, match.sample_terrain_height(x * whole, z * whole) * whole, z * whole};
}

u16 add_runner(Runtime& runtime, const FixedVec3& place) {
  sim::match_runtime::Match& match = *runtime.match;
  for (const char* name : {"ARMFAV", "CORFAV", "ARMFLASH"}) {
    const u16 type = type_named(runtime, name);
    if (!type) continue;
    const auto* made = match.create({.player = match.world.local_player, .type = type, .place = place, .finished = 1});
    if (made) return made->index;
  }
  return 0;
}

}  // namespace zq::app
