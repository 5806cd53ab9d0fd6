// Unit reference: names a unit of the match, or none.
#pragma once

#include "base/numbers.h"

namespace zq {

struct UnitRef {
  u16 index = 0;  // of its slot; nobody ever stands in slot 0

  // What saved games, digests and traces hold in its place: the index + 1, and 0 for none.
  static constexpr UnitRef from_number(u32 number) {
    constexpr u16 outside = 0xFFFF;  // any pool
    return {number == 0 ? u16{0} : number > outside ? outside : static_cast<u16>(number - 1)};
  }
  constexpr u32 number() const { return index != 0 ? index + 1u : 0; }

  constexpr explicit operator bool() const { return index != 0; }
  bool operator==(const UnitRef&) const = default;
};
constexpr UnitRef no_unit;

}  // namespace zq
