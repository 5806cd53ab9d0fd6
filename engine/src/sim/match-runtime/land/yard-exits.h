// Ways out of a yard: whether what a factory builds could drive away from there.
#pragma once

#include <span>

#include "base/numbers.h"

namespace zq::sim::match_runtime {

class Match;

struct YardSite {
  i32 column = 0, row = 0, width = 0, depth = 0;  // plots
  std::span<const u8> yard;                       // a byte for each of them
};

// Also true for who builds nothing that drives. Trees and other units don't count: they may go.
bool yard_has_exit(const Match& match, u16 type, const YardSite& site);

// Whether a building there would stand in the only way out of one of the player's works, or be a works without one
// between his buildings.
bool building_shuts_yard(Match& match, u8 player, u16 type, const YardSite& site);

}  // namespace zq::sim::match_runtime
