// Paying match: a small match whose players can pay for everything.
#pragma once

#include <cstdlib>

#include "sim/match-fixture.h"

namespace zq::test {

// Whole world units.
inline FixedVec3 at(i32 x, i32 z) { return {x << 16, 20 << 16, z << 16}; }

inline bool stands_near(const zq::Unit& unit, i32 x, i32 z, i32 reach = 24) {
  return std::abs((unit.x >> 16) - x) <= reach && std::abs((unit.z >> 16) - z) <= reach;
}

// A match whose players can pay for everything.
struct PayingMatch : MatchFixture {
  explicit PayingMatch(MatchSetup given = flat_setup()) : MatchFixture(std::move(given)) { pay(); }
  void pay() {
    for (u8 p = 0; p < 2; ++p) {
      zq::Player& player = match->world.players[p];
      player.energy = player.metal = player.energy_storage = player.metal_storage = 1e6f;
      player.start_energy_storage = player.start_metal_storage = 1e6f;
      player.start_storage_granted = 1;
    }
  }
  u16 newest(u16 type) {
    u16 found = 0;
    for (const zq::Unit& unit : match->state.units) {
      if (unit.type_index == type && unit.index > found) found = unit.index;
    }
    return found;
  }
  u8 order_of(u16 index) {
    const auto* const head = match->unit_views[index].queue.primary;
    return head ? head->kind : u8{0};
  }
};

}  // namespace zq::test
