// HTTPS request: one question to a room service, on a connection of its own. Any thread may ask.
#pragma once

#include <chrono>
#include <filesystem>
#include <string>
#include <string_view>

namespace kry::network::windows {

// Only the bundle's certificates are trusted. Answers the body of a success; all else throws `std::runtime_error`.
std::string https_request(std::string_view origin, std::string_view target, std::string_view body,
                          const std::filesystem::path& certificate_bundle,
                          std::chrono::milliseconds time = std::chrono::seconds{25});

}  // namespace kry::network::windows
