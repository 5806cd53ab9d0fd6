/*
 * Quotes text for JSON, escaping control characters, quotes and backslashes.
 */
#include "base/json-line.h"

#include "base/hex-text.h"

namespace zq::base {

std::string json_string(std::string_view text) {
  std::string quoted = "\"";
  for (const char c : text) {
    // Compared unsigned, so that UTF-8 bytes above 127 don't count as control characters.
    if (const auto byte = static_cast<u8>(c); byte < ' ') {
      quoted += "\\u00" + hex_text({&byte, 1});
      continue;
    }
    if (c == '"' || c == '\\') quoted += '\\';
    quoted += c;
  }
  return quoted + '"';
}

}  // namespace zq::base
