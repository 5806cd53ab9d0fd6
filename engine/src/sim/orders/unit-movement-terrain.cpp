// Terrain: heights of the ground, and how a unit stands on them.
#include "base/unwritten.h"
#include "sim/orders/unit-movement.h"

namespace zq::sim::unit_movement {

// The map pointer has no name and is not stored by this body.
Terrain::Terrain(const formats::tnt::Map*) { unwritten("Terrain::Terrain"); }
// terrain_intersection asks for this and for `height` at each place it samples, so picking the
// ground under the pointer leads here.
u32 Terrain::sea_level() const { unwritten("Terrain::sea_level"); }
u32 Terrain::height(i32, i32) const { unwritten("Terrain::height"); }
bool terrain_grid_valid(const formats::tnt::Map&) { unwritten("terrain_grid_valid"); }
u32 surface_height(const Terrain&, i32, i32) { unwritten("surface_height"); }
GroundQuad ground_quad(const formats::objects3d::Model&) { unwritten("ground_quad"); }
u32 scaled_bob_tick(u32, u32) { unwritten("scaled_bob_tick"); }
bool fit_ground(const Terrain&, const GroundQuad&, GroundPose&, const Movement&, const GroundClock&) {
  unwritten("fit_ground");
}

}  // namespace zq::sim::unit_movement
