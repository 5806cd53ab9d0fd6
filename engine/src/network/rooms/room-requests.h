// Room requests: rooms are listed, created and joined. Each call blocks; failures are `std::runtime_error`.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace kry::network::windows {

struct RoomOptions {
  std::string server;
  std::string player_name = "Player";
  std::string room;  // the identifier of one to join, or the name of a new one
  std::string join_code;
  std::filesystem::path certificate_bundle, content_directory, game_executable;
  std::filesystem::path session_directory;  // empty: in the user's data folder
  bool create = false, private_room = false, spectator = false, no_launch = false;
};

struct JoinedRoom {
  std::filesystem::path session_file;
  std::string room_id, join_code;
};

std::string list_rooms(const RoomOptions& options);  // as the service tells it
JoinedRoom join_room(const RoomOptions& options);    // or create one

// Writes the session file from the service's answer.
JoinedRoom save_room_credentials(std::string_view answer, const RoomOptions& options, std::string_view fingerprint);

}  // namespace kry::network::windows
