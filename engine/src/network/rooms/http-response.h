// HTTP response: what a room service answered, read strictly.
#pragma once

#include <string>
#include <string_view>

namespace kry::network::windows {

inline constexpr std::size_t max_answer_bytes = 2 << 20;
inline constexpr std::size_t max_response_bytes = max_answer_bytes + (256 << 10);  // with head and framing
inline constexpr const char* response_too_long = "HTTPS room response exceeds its byte limit";

// `response` is all that came. Throws `std::runtime_error`, also for a status outside 200 to 299.
std::string response_body(std::string_view response);

}  // namespace kry::network::windows
