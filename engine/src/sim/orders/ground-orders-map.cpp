// Movement map: where units of one movement class can go.
#include "base/unwritten.h"
#include "sim/orders/ground-orders.h"

namespace zq::sim::ground_orders {

// Holds the definitions for a unit's occupancy rectangle and for MovementMap, each of which hands
// its own name to unwritten and does nothing else. No cell is sampled, stored or read here, and
// the parameters are unnamed because no body uses them.
OccupancyRectangle occupancy_rectangle(const zq::Unit&) { unwritten("occupancy_rectangle"); }
MovementMap::MovementMap(u32, u32, i16, i16, const MovementMapSampler&) { unwritten("MovementMap::MovementMap"); }
u8 MovementMap::cell(i32, i32) const { unwritten("MovementMap::cell"); }
void MovementMap::store(i32, i32, u8) { unwritten("MovementMap::store"); }
void MovementMap::refresh(const OccupancyRectangle&) { unwritten("MovementMap::refresh"); }
void MovementMap::rebuild() { unwritten("MovementMap::rebuild"); }
void MovementMap::prepare_search(const OccupancyRectangle&, u32&, std::span<const OccupancyChange>, u32) {
  unwritten("MovementMap::prepare_search");
}
void MovementMap::release_unit(const OccupancyRectangle&, u32) { unwritten("MovementMap::release_unit"); }

}  // namespace zq::sim::ground_orders
