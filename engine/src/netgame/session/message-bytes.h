// Message bytes: numbers and short texts written in a row, and read back from bytes that cannot be trusted.
#pragma once

#include <string>
#include <vector>

#include "base/little-endian.h"

namespace zq::netgame {

struct MessageWriter {
  std::vector<u8> bytes;

  void raw(std::span<const u8> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
  template <class T>
  void put(T value) {
    raw({reinterpret_cast<const u8*>(&value), sizeof value});
  }
  // A length byte, then at most `longest` characters.
  void text(std::string_view value, std::size_t longest) {
    value = value.substr(0, longest);
    put(static_cast<u8>(value.size()));
    bytes.insert(bytes.end(), value.begin(), value.end());
  }
};

// Past the end it reads zeros and remembers that.
struct MessageReader {
  std::span<const u8> rest;
  bool failed = false;

  std::span<const u8> raw(std::size_t count) {
    if (count > rest.size()) failed = true;
    if (failed) return rest = {};
    const auto taken = rest.first(count);
    rest = rest.subspan(count);
    return taken;
  }
  template <class T>
  T get() {
    const auto taken = raw(sizeof(T));
    return failed ? T{} : base::load<T>(taken.data());
  }
  std::string text(std::size_t longest) {
    const auto taken = raw(get<u8>());
    if (taken.size() > longest || std::ranges::count(taken, 0)) failed = true;
    return failed ? std::string{} : std::string{taken.begin(), taken.end()};
  }
  bool whole() const { return !failed && rest.empty(); }
};

}  // namespace zq::netgame
