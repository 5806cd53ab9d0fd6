// Decoded or nothing: for callers who can't go on without the file.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>

#include "base/bytes.h"

namespace zq::ui::decoded {

// Says which file it is and what is wrong with it.
std::string describe(const base::bytes::DecodeError& error, std::string_view name);

template <class T>
T require(base::bytes::Decoded<T> result, std::string_view name) {
  if (!result) throw std::runtime_error(describe(result.error, name));
  return std::move(*result.value);
}

}  // namespace zq::ui::decoded
