// Base64: game payloads as text inside the relay's messages.
#pragma once

#include "network/relay/frames.h"

namespace kry::network::windows {

std::string base64(std::span<const u8> bytes);
// Takes only what `base64` writes, and not the empty text; throws `std::runtime_error` otherwise.
std::vector<u8> unbase64(std::string_view text);

}  // namespace kry::network::windows
