// Wildcards: "?" is any one byte, "*" any run of them. The case of ASCII letters does not matter.
#pragma once

#include <string_view>

namespace zq {

bool match_wildcard(std::string_view text, std::string_view pattern);

}  // namespace zq
