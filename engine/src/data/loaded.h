// Loaded: what became of reading something of the game's files.
#pragma once

#include <optional>
#include <string>
#include <utility>

#include "base/numbers.h"

namespace zq::data {

struct LoadError {
  i32 code = 0;
  std::string message;
};

// A value, or why there is none.
template <class T>
struct Loaded {
  std::optional<T> value;
  LoadError error;
  Loaded(T v) : value(std::move(v)) {}
  Loaded(LoadError e) : error(std::move(e)) {}
  explicit operator bool() const { return value.has_value(); }
};

}  // namespace zq::data
