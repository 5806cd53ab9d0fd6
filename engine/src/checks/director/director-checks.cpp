/*
 * Sets up the headless skirmish that the director checks film and finds the picture point at the
 * middle of the player's view.
 */
#include "checks/director/director-checks.h"

#include "app/core/runtime/runtime.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

MapPoint start_director_skirmish(Runtime& runtime) {
  constexpr u64 army = 8;
  prepare_headless_match(runtime);
  spawn_combat_armies(runtime, army);
  const MapPoint corner = match_camera(runtime).position;
  const MapSize visible = visible_map_size(runtime);
  const MapPoint middle{corner.x + visible.width / 2, corner.y + visible.height / 2};
  // Ground is drawn higher by half its height; the sampler takes coordinates scaled by 65536.
  return {middle.x, middle.y - runtime.match->sample_terrain_height(middle.x * 65536, middle.y * 65536) / 2};
}

}  // namespace zq::app
