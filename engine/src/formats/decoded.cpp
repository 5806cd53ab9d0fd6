/*
 * Builds the text that `require` throws, in the form "name: message (code at byte 12)", with a
 * stock phrase for errors without a message.
 */
#include "formats/decoded.h"

namespace zq::ui::decoded {

std::string describe(const base::bytes::DecodeError& error, std::string_view name) {
  std::string text{name};
  text += ": ";
  text += error.message ? error.message : "cannot be decoded";
  text += " (";
  text += base::bytes::decode_code_name(error.code);
  return text + " at byte " + std::to_string(error.offset) + ")";
}

}  // namespace zq::ui::decoded
