// Selection parts: what the sources of the selection share.
#pragma once

#include "sim/orders/selection/selection-units.h"
#include "view/selection.h"

namespace zq::sim::selection {

std::span<const u16> listed_units(const WorldView& view, const VisibleLists& lists);

bool contains(TypeMask mask, u16 type);
inline void add_type(TypeBits& types, u32 type) { types[type / 32] |= 1u << type % 32; }

// What follows on a changed selection.
void finish(WorldView& view, const Hooks& hooks);

}  // namespace zq::sim::selection
