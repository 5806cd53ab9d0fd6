/*
 * Adds an item to the window's menu that shows the room panel. The panel is made at the first
 * click and kept for later ones until it is closed.
 */
#include "app/outside/network/screens/online-menu.h"

#include <iostream>

#include "app/controls/input/window-menu.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/host-window.h"
#include "network/rooms/room-panel.h"

namespace zq::app {
namespace {

std::unique_ptr<kry::network::windows::RoomPanel> panel;

void show_panel(SDL_Window* window) {
  release_pointer(window);  // before the panel is there to be clicked
  try {
    // If making it throws, the pointer stays empty and the next click tries again.
    if (!panel) panel = std::make_unique<kry::network::windows::RoomPanel>();
    panel->show(native_window(window));
  } catch (const std::exception&) {
    // The pointer was let go before the attempt, so a failure has to take it back. The game runs
    // on without the panel.
    keep_pointer_on_screen(window);
    std::cerr << "Online play panel is unavailable.\n";
  }
}

}  // namespace

void install_online_play_menu(const Options& options) {
  kry::network::set_online_game_directory(options.game_dir);
  add_window_menu_item("Online play...", show_panel);
}

void close_online_play_panel() { panel.reset(); }

}  // namespace zq::app
