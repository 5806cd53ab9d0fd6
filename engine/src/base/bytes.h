// Bytes: the shared result of every decoder that reads files it cannot trust.
#pragma once

#include <optional>
#include <string_view>
#include <utility>

#include "base/numbers.h"

namespace zq::base::bytes {

enum class DecodeCode : u8 {
  none,
  truncated,
  out_of_range,
  over_limit,
  bad_signature,
  unsupported_version,
  malformed,
  cyclic,
  not_found
};

std::string_view decode_code_name(DecodeCode code);

struct DecodeError {
  DecodeCode code = DecodeCode::none;
  u64 offset = 0;                 // the byte at which the failure was found
  const char* message = nullptr;  // constant text, or null
  u16 codec_status = 0;           // only compressed archive chunks set it
};

// Either a value or the error that holds in its place.
template <class T>
struct Decoded {
  std::optional<T> value;
  DecodeError error;
  Decoded(T v) : value(std::move(v)) {}
  Decoded(DecodeError e) : error(e) {}
  explicit operator bool() const { return value.has_value(); }
};

}  // namespace zq::base::bytes
