// Session file: one participant's way into a room, handed from the room client to the game. It holds a secret.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "base/numbers.h"

// Failures are `std::runtime_error` with a text for the player.
namespace kry::network {

inline constexpr std::size_t room_id_bytes = 16, token_bytes = 32, fingerprint_bytes = 32;  // each as hexadecimal text
inline constexpr zq::u64 online_protocol_version = 1;

struct RelayConfig {
  std::string host;
  zq::u16 port = 0;
  std::string certificate_bundle;
  std::string room_id;
  zq::u32 participant_id = 0;
  std::string token;
  std::string content_fingerprint;
  std::string game_directory;  // may be empty
};

RelayConfig read_relay_config(const std::filesystem::path& path);

namespace windows {

// Creates the file's folder too. Both are the user's alone, and no file is ever replaced.
void write_private(const std::filesystem::path& path, std::string_view text);
std::string read_private(const std::filesystem::path& path);

}  // namespace windows
}  // namespace kry::network
