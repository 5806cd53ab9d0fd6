// Selection units: what the sources of the selection share.
#pragma once

#include "sim/orders/selection/selection.h"

namespace zq::sim::selection {

constexpr u16 selection_changed = 16;  // of `World::hud_flags`

std::span<Unit> local_units(const World& world);
std::span<const u16> listed_units(const World& world, const VisibleLists& lists);

// Only a landing pad leaves what stands on it free to take orders.
bool free_of_carrier(const World& world, const Unit& unit);

bool contains(TypeMask mask, u16 type);
inline void add_type(TypeBits& types, u32 type) { types[type / 32] |= 1u << type % 32; }

// What follows on a changed selection.
void finish(World& world, const Hooks& hooks);

}  // namespace zq::sim::selection
