/*
 * Collects mod packages that another start left in the hand-over folder, queues them and answers
 * them one at a time with a message. tell_mod_installs looks into the folder at most once a
 * second, while take_handed_mod_files does so at once. What is found waits in the queue until the
 * main menu is free to show a message.
 */
#include "app/mods/running-installs.h"

#include <SDL3/SDL.h>

#include "app/frontend/frontend-services.h"
#include "app/mods/hand-over.h"
#include "app/mods/install-queue.h"
#include "app/mods/names.h"
#include "app/runtime/runtime.h"
#include "app/startup/text-paths.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {
namespace {

constexpr u64 poll_milliseconds = 1000;

void raise_window(SDL_Window* window) {
  // Raising alone does not bring back a minimized window.
  if (SDL_GetWindowFlags(window) & SDL_WINDOW_MINIMIZED) SDL_RestoreWindow(window);
  SDL_RaiseWindow(window);
}

}  // namespace

void tell_mod_installs(Runtime& runtime) {
  ModInstallState& state = runtime.mod_install.make();
  if (const u64 now = SDL_GetTicks(); now >= state.next_handoff_poll) {
    state.next_handoff_poll = now + poll_milliseconds;
    take_handed_mod_files(runtime);
  }
  // Checked before a package is taken, so that one arriving during a match or under a dialog stays
  // queued.
  if (runtime.state.screen != Screen::main_menu || ui::frontend_dialogs::dialog_top()) return;
  if (const auto package = mod_install::take_mod_file()) {
    const std::string name = path_to_utf8(package->filename());
    mod_install::log_line(path_to_utf8(*package) + ": not installed, for this release cannot install packages yet");
    show_frontend_message(runtime, name + " cannot be installed: this release does not install mod packages yet.", 320);
    mod_install::finish_mod_file();
  }
}

void take_handed_mod_files(Runtime& runtime) {
  const auto folder = mod_install::handoff_folder();
  if (!folder) return;
  const auto packages = mod_install::take_handed_files(*folder);
  for (const auto& package : packages) {
    mod_install::log_line("handed over by another start: " + path_to_utf8(package));
    mod_install::post_mod_file(package);
  }
  if (!packages.empty() && runtime.sdl.window) raise_window(runtime.sdl.window);
}

}  // namespace zq::app
