// Routes: what the game-files check does on the screen, and what it expects to see there.
#pragma once

#include "checks/game-files/check-run.h"

namespace zq::app::game_files_check {

inline constexpr const char* hand_copy_folder = "Brunmark Gold Box";  // as a player might name it

// At a first start.
Route folder_route();
Route demo_route();
Route copy_yourself_route();
Route not_game_route();
Route short_space_route();

// The second of each pair runs after the first, in the same folder.
Route stop_route();
Route resume_route();
Route manage_route();
Route next_start_route();

}  // namespace zq::app::game_files_check
