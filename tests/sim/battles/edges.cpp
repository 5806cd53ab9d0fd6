// Edges: whoever lives at the border of the map, and what flies out of it.
#include <algorithm>

#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/battles/plants.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {

// Mirrors one small scene into all four corners at tick 0, with orders that lead to the rim or
// past it. Later ticks set off one unit, record what lies along the border and refill the stores.
void live_at_the_edge(Field& f, u32 tick) {
  auto& match = f.match;
  const i32 width = match.world.map_width, height = match.world.map_height;
  if (tick == 0) {
    const struct { i32 x, z; } corners[] = {{0, 0}, {width, 0}, {0, height}, {width, height}};
    for (const auto [x, z] : corners) {
      const i32 in_x = x == 0 ? 1 : -1, in_z = z == 0 ? 1 : -1;
      // Both distances count inward from the corner, so a negative one lies off the map: at
      // {width, 0}, in_x is -1 and at(-40, 30) gives x = width + 40, z = 30.
      const auto at = [&](i32 right, i32 down) { return f.at(x + in_x * right, z + in_z * down); };
      const auto add = [&](u8 player, const char* type, i32 right, i32 down) {
        return f.add(player, type, x + in_x * right, z + in_z * down);
      };
      issue_patrol(match, add(0, "ARMFLEA", 200, 120), at(8, 8), false);
      issue_ground_move(match, add(1, "CORFAV", 120, 200), at(-40, 30), false);
      issue_attack_ground(match, add(0, "ARMWAR", 200, 200), at(6, 60), false);
      issue_ground_move(match, add(1, "FXCFIGH", 260, 160), at(-200, -200), false);
      issue_mobile_build(match, add(0, "FXAWRIT", 120, 100), f.type("ARMSOLAR"), at(40, 40), false, 0);
      // Features are placed by cells of 16. On the left this one starts at column 12, or x = 192,
      // so the shot at x = 200, z = 20 falls in column 12, row 1.
      plant(f, "FXRock", x == 0 ? 12 : width / 16 - 14, z == 0 ? 0 : height / 16 - 2);
      plant(f, "FXRock", x == 0 ? 0 : width / 16 - 2, z == 0 ? 14 : height / 16 - 16);
      issue_attack_ground(match, add(1, "FXCTANK", 260, 60), at(200, 20), false);  // at the first of these rocks
      // Overwritten at each corner, so tick 150 reaches only the unit at {width, height}.
      f.named["last"] = add(0, "FXABLOW", 240, 260);
      issue_ground_move(match, f.named["last"], at(20, 120), false);
    }
  }
  if (tick == 150) issue_order(match, f.named["last"], data::mission_types::self_destruct, false, 0, nullptr, 0, 0);
  if (tick % 100 == 0) {  // what lies along the border
    // Steps of 16 from 8 meet the middle of each cell. The shorter side ends the loop, which keeps
    // all places on a map that isn't square.
    for (i32 way = 8; way < std::min(width, height); way += 16) {
      for (const FixedVec3& place :
           {f.at(way, 8), f.at(way, 24), f.at(8, way), f.at(24, way), f.at(way, height - 8), f.at(width - 8, way)}) {
        f.note({feature_word_under(match, place, nullptr, nullptr)});
      }
    }
    f.pay();
  }
}

}  // namespace zq::test
