// Game-files check: plays a device and its player, so that the real screen brings real files into "Documents/Brunmark"
// below the current folder. It leaves pictures of each step there.
#pragma once

#include <functional>

struct SDL_Renderer;
struct SDL_Window;

namespace zq::app {

class GameFilesScreen;
struct Options;

// Before anything asks the hooks. Takes back a game that was found beside the program: the screen would never open.
void install_game_files_check(Options& options);
std::function<void(GameFilesScreen&)> game_files_check_hooks();  // for each pass of the screen

// Opens the screen as the settings would, before the game starts. False when the check has failed.
bool run_game_files_manage_check(const Options& options, SDL_Window* window, SDL_Renderer* renderer);
// Judges what the run left, prints the verdict and answers the exit code.
int finish_game_files_check(int status);

}  // namespace zq::app
