// Kinds of orders: the names by which definitions, missions and saved games call them.
#pragma once

#include <span>
#include <string_view>

#include "base/numbers.h"

namespace zq::data::mission_types {

constexpr u8 mission_type_count = 68;

// Sorted without regard to case. A kind of order is a place in this list; place 0 is empty and means none.
std::span<const std::string_view, mission_type_count> registered_names();

// 0 for a name that nobody registered. Reads `name` up to its first zero byte.
u8 index_for_name(std::string_view name);

// 1 for the kinds that older saved games do not count, else 0.
u32 mission_flags(u8 kind);

}  // namespace zq::data::mission_types
