// Checks of the match view: what mouse and keys order, and what the battlefield then shows.
//
// Each prints one line that begins with its name, and throws std::runtime_error with a text that begins so.
#pragma once

#include <filesystem>
#include <span>

namespace zq {
struct Player;
}

namespace zq::app {

class Runtime;

// These have an option each, and play a skirmish from the main menu on.
void check_match_orders(Runtime&);
void check_pointer_interfaces(Runtime&);  // orders by the left button, and by the right one
void check_reclaim_cursor(Runtime&);
void check_patrol_reclaim(Runtime&);
void check_kill_board(Runtime&);

// In a running skirmish, which keeps the units that they add.
void check_game_speed_messages(Runtime&);
void check_builder_orders(Runtime&);
enum class PlacementFixture { land, islands };
void check_build_placement(Runtime&, PlacementFixture);
void check_match_panel_keys(Runtime&);

// From the skirmish menu into a match of their own, and back.
void check_deathmatch_respawn(Runtime&);
void check_dgun_order(Runtime&);
void check_attack_command(Runtime&);
void check_tracking_zoom(Runtime&);
void check_turret_draws(Runtime&, const std::filesystem::path& reports);

void check_player_records(Runtime&);  // in a mission
void check_profile_texts(Runtime&);   // leaves a unit paralyzed

// After a match that ended with these records. Ends at the screen's panel.
void check_endgame_screen(Runtime&, const std::filesystem::path& reports, std::span<const Player> players);

}  // namespace zq::app
