// Unit limits: whether a player may have one more unit of a type.
#pragma once

#include <span>

#include "base/numbers.h"

namespace zq::sim::unit_health {

constexpr i32 no_unit_limit = -1;

constexpr bool within_unit_limit(u32 type, u32 type_count, i32 limit, i32 current) {
  return type != 0 && type < type_count && (limit == no_unit_limit || current < limit);
}

// `limits` holds rows of `type_count` entries. A row that it lacks allows nothing.
constexpr bool within_unit_limit_row(u32 row, u32 type, u32 type_count, std::span<const i32> limits, i32 current) {
  const u64 place = u64{row} * type_count + type;
  return place < limits.size() && within_unit_limit(type, type_count, limits[place], current);
}

}  // namespace zq::sim::unit_health
