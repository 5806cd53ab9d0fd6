// UTF-8: what is well formed, and how a character is written.
#pragma once

#include <string>
#include <string_view>

#include "base/numbers.h"

namespace zq::base {

// No overlong forms, no surrogates, nothing above U+10FFFF.
bool well_formed_utf8(std::string_view text);

// `character` is at most U+10FFFF.
void append_utf8(std::string& to, u32 character);

}  // namespace zq::base
