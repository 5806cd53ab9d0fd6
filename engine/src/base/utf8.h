// UTF-8: how characters are read and written.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::base {

// Takes the first character off `text`; nothing when it does not begin with a sound one: no overlong forms,
// no surrogates, nothing above U+10FFFF.
std::optional<char32_t> take_utf8(std::string_view& text);

// Where the first character begins that is not well formed, else the length of the text.
std::size_t find_invalid_utf8(std::string_view text);
inline bool well_formed_utf8(std::string_view text) { return find_invalid_utf8(text) == text.size(); }

// `character` is at most U+10FFFF.
void append_utf8(std::string& to, u32 character);

}  // namespace zq::base
