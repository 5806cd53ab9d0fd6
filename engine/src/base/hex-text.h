// Hexadecimal text: digests, random names and stored bytes as people and files see them.
#pragma once

#include <span>
#include <string>

#include "base/numbers.h"

namespace zq::base {

std::string hex_text(std::span<const u8> bytes);  // two digits for each, small letters

}  // namespace zq::base
