// Ways out of a yard: whether what a factory builds could drive away from there.
#pragma once

#include <span>

#include "base/numbers.h"
#include "sim/orders/map/spatial-state.h"

namespace zq {
struct Unit;
}

namespace zq::sim::match_runtime {

class Match;

struct YardSite {
  i32 column = 0, row = 0, width = 0, depth = 0;  // plots
  std::span<const u8> yard;                       // a byte for each of them
};

// For one of its kinds at least. Also true for who builds nothing that moves. Trees and other units don't count: they
// may go.
bool yard_has_exit(const Match& match, u16 type, const YardSite& site);

// Whether a unit of that type gets away from a works that stands, past the trees and buildings that are there now. Also
// true where nobody does: such a works builds what it is told.
bool leaves_yard(Match& match, u16 type, const zq::Unit& works);

// What stands around a yard, beside what can't be cleared away.
enum class Obstacles : u8 {
  lasting,  // nothing more
  present,  // the trees and buildings that are there
  expected  // and a drill on all ore
};

// Whether a building there would stand in the only way out for a kind that one of the player's works builds, or be a
// works without one between his buildings. Among more obstacles, a works has to let out every kind that the land does.
bool building_shuts_yard(Match& match, u8 player, u16 type, const YardSite& site,
                         Obstacles obstacles = Obstacles::lasting);

// The side of a yard on which its gate is: 1 for east or south, -1 for west or north. Zeros where it is closed all
// around.
spatial_state::PlotPair gate_side(const YardSite& site);

}  // namespace zq::sim::match_runtime
