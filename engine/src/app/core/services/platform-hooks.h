// Platform hooks: what a device does in place of the desktop's own ways. A desktop fills none.
#pragma once

#include <functional>
#include <optional>
#include <string>

struct SDL_Window;

namespace zq::app {

// What a hand is to feel.
enum class Haptic : unsigned char {
  tap,      // a hold has fired
  drag,     // a box begins
  refused,  // a building can't stand there
  armed     // a hold on a build button has acted
};

// Texts and paths are in UTF-8.
struct PlatformHooks {
  std::function<void(Haptic)> haptic;
  std::function<std::optional<std::string>()> game_folder;  // where the device keeps the game's files
  std::function<std::string()> folder_advice;               // what to do when there is no game, instead of the usual
  std::function<std::string()> retry_label;                 // a button that looks for the game's files again
  std::function<void(SDL_Window* window)> window_ready;
  // True when the device shows the folder, else `error` says why not.
  std::function<bool(const std::string& folder, std::string& error)> open_folder;
  // A mod's package that the program can't read where it lies: `copy` may name another file to read in its place, which
  // is released when the package is done with. False refuses the package, and `error` says why.
  std::function<bool(const std::string& package, std::string& copy, std::string& error)> open_package;
  std::function<void(const std::string& copy)> release_package;
};

const PlatformHooks& platform_hooks();
void set_platform_hooks(PlatformHooks hooks);

// Fingers are to arrive as fingers only, and pens as a mouse. What the environment sets stays so.
// Throws std::runtime_error when SDL refuses for another reason.
void set_input_hints();

}  // namespace zq::app
