// Numbers: short names for sized types, and conversions that never leave their range.
#pragma once

#include <cstdint>

namespace zq {

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using u64 = std::uint64_t;
using i8 = std::int8_t;
using i16 = std::int16_t;
using i32 = std::int32_t;
using i64 = std::int64_t;
using f32 = float;
using f64 = double;

// Cuts the fraction off. What does not fit, and what is not a number, becomes `otherwise`.
constexpr i32 trunc_i32(f64 value, i32 otherwise = INT32_MIN) {
  return value > -2147483649.0 && value < 2147483648.0 ? static_cast<i32>(value) : otherwise;
}
constexpr i64 trunc_i64(f64 value, i64 otherwise = INT64_MIN) {
  return value >= -9223372036854775808.0 && value < 9223372036854775808.0 ? static_cast<i64>(value) : otherwise;
}

}  // namespace zq
