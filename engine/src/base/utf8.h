// UTF-8: what is well formed, and how a character is written.
#pragma once

#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::base {

// Where the first character begins that is not well formed, else the length of the text. Overlong forms, surrogates
// and what is above U+10FFFF are not.
std::size_t find_invalid_utf8(std::string_view text);
inline bool well_formed_utf8(std::string_view text) { return find_invalid_utf8(text) == text.size(); }

// `character` is at most U+10FFFF.
void append_utf8(std::string& to, u32 character);

}  // namespace zq::base
