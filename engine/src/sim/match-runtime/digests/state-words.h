// State words: a flat list of what a record holds, without its padding and its addresses.
#pragma once

#include <bit>
#include <concepts>
#include <span>
#include <type_traits>
#include <vector>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::match_runtime {

class StateWords {
 public:
  // Signed values keep their sign; values of 64 bits take two words, the lower first.
  template <typename T>
  requires std::is_arithmetic_v<T> || std::is_enum_v<T>
  void add(T value) {
    if constexpr (std::is_enum_v<T>) {
      add(static_cast<std::underlying_type_t<T>>(value));
    } else if constexpr (std::same_as<T, f32>) {
      words.push_back(std::bit_cast<u32>(value));
    } else if constexpr (sizeof(T) == 8) {
      const u64 bits = std::bit_cast<u64>(value);
      words.push_back(static_cast<u32>(bits));
      words.push_back(static_cast<u32>(bits >> 32));
    } else {
      words.push_back(static_cast<u32>(value));
    }
  }
  void add(const FixedVec3& vector) { add(vector.x, vector.y, vector.z); }
  void add(const EconomyRecord& record);
  void add(const UnitWeapon& weapon);
  void add(const Unit& unit);
  void add(const Player& player);
  void add(const sim::feature_runtime::PlacedFeature& feature);

  template <typename First, typename Second, typename... Rest>
  void add(const First& first, const Second& second, const Rest&... rest) {
    add(first);
    add(second);
    (add(rest), ...);
  }

  // The number of elements, then the elements.
  template <typename Range>
  void add_all(const Range& range) {
    add(static_cast<u32>(std::size(range)));
    for (const auto& element : range) add(element);
  }

  std::vector<u32> words;
};

}  // namespace zq::sim::match_runtime
