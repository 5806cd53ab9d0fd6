// Byte streams: values one after another without gaps, the lowest byte first.
#pragma once

#include <bit>
#include <concepts>
#include <span>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <vector>

#include "base/numbers.h"

namespace zq::data::persist {

// Keeps out pointers, strings and structs, which have no fixed form in the stream.
template <class T>
concept Plain = std::is_arithmetic_v<T> || std::is_enum_v<T>;

// Each value takes as many bytes as its type has, so the type of an argument is part of the
// format: passing a u64 for a u32 shifts all that follows.
class RuntimeBytesWriter {
 public:
  template <Plain T>
  void add(T value) {
    if constexpr (std::is_enum_v<T>) {
      add(static_cast<std::underlying_type_t<T>>(value));
    } else if constexpr (std::same_as<T, f32>) {
      add(std::bit_cast<u32>(value));
    } else if constexpr (std::same_as<T, f64>) {
      add(std::bit_cast<u64>(value));
    } else {
      // Goes through an unsigned type of the same width, bool through u8 as it has none. A u16 of
      // 0x1234 becomes the bytes 34 12.
      auto rest = static_cast<std::make_unsigned_t<std::conditional_t<std::same_as<T, bool>, u8, T>>>(value);
      for (std::size_t i = 0; i < sizeof rest; ++i) {
        bytes.push_back(static_cast<u8>(rest));
        if constexpr (sizeof rest > 1) rest = static_cast<decltype(rest)>(rest >> 8);
      }
    }
  }
  template <Plain First, Plain Second, Plain... Rest>
  void add(First first, Second second, Rest... rest) {
    add(first);
    add(second);
    (add(rest), ...);
  }
  void add_bytes(std::span<const u8> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }

  std::vector<u8> bytes;
};

// Throws `cut_short` when the bytes end too early.
class RuntimeBytesReader {
 public:
  // Only the pointer to the message is kept, so the text must outlive the reader.
  RuntimeBytesReader(std::span<const u8> bytes, const char* cut_short) : bytes_(bytes), cut_short_(cut_short) {}

  template <Plain T>
  T get() {
    if constexpr (std::is_enum_v<T>) {
      return static_cast<T>(get<std::underlying_type_t<T>>());
    } else if constexpr (std::same_as<T, f32>) {
      return std::bit_cast<f32>(get<u32>());
    } else if constexpr (std::same_as<T, bool>) {
      return get<u8>() != 0;
    } else {
      // An f64 has no case of its own; callers read a u64 and cast its bits, as read_account does.
      std::make_unsigned_t<T> value = 0;
      const std::span<const u8> own = take(sizeof value);
      for (std::size_t i = 0; i < own.size(); ++i) {
        value = static_cast<decltype(value)>(value | static_cast<decltype(value)>(own[i]) << (8 * i));
      }
      return static_cast<T>(value);
    }
  }
  template <Plain First, Plain... Rest>
  void read(First& first, Rest&... rest) {
    // One value per step, so the arguments are filled strictly from left to right.
    first = get<First>();
    if constexpr (sizeof...(rest) > 0) read(rest...);
  }
  std::span<const u8> take(std::size_t count) {
    // Compared with what is left, since position_ + count could wrap for a huge count. A refused
    // take does not move the position.
    if (count > bytes_.size() - position_) throw std::runtime_error(cut_short_);
    position_ += count;
    return bytes_.subspan(position_ - count, count);
  }
  std::size_t left() const { return bytes_.size() - position_; }
  void expect_end(const char* complaint) const {
    if (left()) throw std::runtime_error(complaint);
  }

 private:
  std::span<const u8> bytes_;
  const char* cut_short_;
  std::size_t position_ = 0;
};

}  // namespace zq::data::persist
