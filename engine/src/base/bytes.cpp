/*
 * Gives each DecodeCode a short constant text that can be shown in messages.
 */
#include "base/bytes.h"

namespace zq::base::bytes {

std::string_view decode_code_name(DecodeCode code) {
  // Without a default case compilers can warn of a new code that has no text; a value outside the
  // enumeration reaches the line behind the switch.
  switch (code) {
    case DecodeCode::none:
      return "no error";
    case DecodeCode::truncated:
      return "truncated";
    case DecodeCode::out_of_range:
      return "out of range";
    case DecodeCode::over_limit:
      return "over its limit";
    case DecodeCode::bad_signature:
      return "bad signature";
    case DecodeCode::unsupported_version:
      return "unsupported version";
    case DecodeCode::malformed:
      return "malformed";
    case DecodeCode::cyclic:
      return "cyclic";
    case DecodeCode::not_found:
      return "not found";
  }
  return "unknown error";
}

}  // namespace zq::base::bytes
