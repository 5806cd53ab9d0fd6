// Run modes: what the program can do instead of being played. They stand above it, and `main` hands them in.
#pragma once

#include <functional>
#include <optional>

#include "base/numbers.h"

struct SDL_Renderer;
struct SDL_Window;

namespace zq::app {

class GameFilesScreen;
struct NetworkPlay;
class Runtime;
struct Options;

struct RunModes {
  // These answer the exit code; the second nothing when no option asks for one of its modes.
  int (*run_without_window)(Runtime&);
  std::optional<int> (*run_in_window)(Runtime&);
  void (*run_showcase)(Runtime&);
  void (*start_named_mission)(Runtime&);
  void (*prepare_headless_match)(Runtime&);  // in which the director plays a stage
  void (*before_any_sound)(const Options&);

  // Called only when the option of their check is given.
  struct {
    void (*install)(Options&);
    std::function<void(GameFilesScreen&)> (*hooks)();
    bool (*manage)(const Options&, SDL_Window*, SDL_Renderer*);
    int (*finish)(int status);
  } game_files;
  struct {
    void (*begin)();
    void (*step)(Runtime&);
    bool (*wait_began)();
    void (*tell_exit)(const char* reason);
  } host_not_found;
  struct {
    int (*loopback)(Runtime&, u32 ticks);
    int (*recording_hook)(NetworkPlay&, u64 ticks);
    void (*console)(Runtime&, const std::function<void(const char* line)>& type);
    void (*menu)(Runtime&);
  } network;
};

void hand_in_run_modes(const RunModes& modes);  // before the program starts; they outlive it
const RunModes& run_modes();                    // throws `std::logic_error` when none were handed in

}  // namespace zq::app
