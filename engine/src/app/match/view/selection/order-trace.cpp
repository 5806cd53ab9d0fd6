/*
 * Writes the course of an order to standard error as single lines of key=value text. One click
 * gives a line for how the command was resolved, then a line for each unit's order, then one for
 * the outcome where that order is a move. The lines carry the tick of the match, by which they can
 * be matched up. The functions only read the world and the view.
 */
#include "app/match/view/selection/order-trace.h"

#include <iostream>

#include "data/mission-types.h"
#include "sim/orders/selection/group-shape.h"
#include "sim/orders/selection/unit-order.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace kinds = data::mission_types;
namespace input = sim::gameplay_input;

// Prints the raw integers, so nothing is lost to rounding: a unit at 1.5 map pixels shows as
// 98304, which is 1.5 * 65536.
std::ostream& operator<<(std::ostream& out, const FixedVec3& point) {
  return out << point.x << ',' << point.y << ',' << point.z;
}

u32 number(kinds::Kind order) { return static_cast<u32>(input::unit_order_of(order)); }

}  // namespace

void trace_resolution(const WorldView& view, input::OrderCommand command, u16 target,
                      const std::optional<FixedVec3>& ground, u16 bound, bool queued) {
  const World& world = view.world;
  // A `bound` of 0 means no unit, and then nobody is left out of the centre.
  const Unit* left_out = bound ? &world.units[bound] : nullptr;
  const auto centre = input::selection_centre(world, left_out);
  // The command and the player are widened so that they print as numbers: a stream writes a
  // byte-sized integer as a character.
  std::cerr << "input order resolution tick=" << world.game_tick << " command=" << static_cast<u32>(command)
            << " target=" << target << " bound=" << bound << " local_player=" << u32{world.local_player}
            << " queued=" << queued << " ground_fixed=";
  // "none" keeps an order without ground apart from one at 0,0,0.
  ground ? std::cerr << *ground : std::cerr << "none";
  std::cerr << " cursor_fixed=" << input::pointer_position(view) << " centre_units=" << centre.count
            << " centre_sum_map=" << centre.sum_x << ',' << centre.sum_z << " centre_min_map=" << centre.min_x << ','
            << centre.min_z << " centre_max_map=" << centre.max_x << ',' << centre.max_z << '\n';
}

void trace_order(const World& world, u32 index, u32 count, const input::SelectionOrder& order) {
  const Unit& unit = *order.unit;
  // `position_fixed` is where this unit is sent, `actor_fixed` where it stands now.
  std::cerr << "input selection order tick=" << world.game_tick << " index=" << index << " count=" << count
            << " unit=" << unit.index << " resolved_order=" << number(order.order)
            << " keeps_shape=" << input::order_keeps_group_shape(order.order) << " position_fixed=" << order.point
            << " actor_fixed=" << FixedVec3{unit.x, unit.y, unit.z} << '\n';
}

// `accepted` is the answer to giving the order, so a refused move leaves a line too.
void trace_move(const World& world, const input::SelectionOrder& order, bool accepted, bool queued) {
  std::cerr << "input move order tick=" << world.game_tick << " unit=" << order.unit->index
            << " kind=" << number(order.order) << " accepted=" << accepted << " queued=" << queued
            << " destination_fixed=" << order.point << '\n';
}

}  // namespace zq::app
