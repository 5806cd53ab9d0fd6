/*
 * Empties the draw list along with its records and kept effect frames; the shadow level stays as
 * it was.
 */
#include "app/drawing/scene/world-draw-list.h"

namespace zq::app {

void clear_world_draws(WorldDrawList& list) {
  list.draws.clear();
  list.squares.clear();
  list.sprites.clear();
  list.lines.clear();
  list.models.clear();
  list.unit_snapshots.clear();
  list.projectiles.clear();
  list.debris.clear();
  list.fragments.clear();
  list.kept_frames.clear();
}

}  // namespace zq::app
