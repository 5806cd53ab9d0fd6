// Game launch: the game is started into a room; and what a request takes for granted where the player names nothing.
#pragma once

#include "network/rooms/room-requests.h"

// Failures are `std::runtime_error`.
namespace kry::network {

std::filesystem::path current_executable();
std::filesystem::path default_ca();
std::filesystem::path configured_game();

namespace windows {

// The running game's folder, else an imported game, else the one beside the program.
std::filesystem::path initial_content_directory(const std::filesystem::path& program_folder,
                                                const std::filesystem::path& managed_destination,
                                                const std::filesystem::path& current_game);

void launch_room_game(const RoomOptions& options, const JoinedRoom& joined);  // nobody waits for it

}  // namespace windows
}  // namespace kry::network
