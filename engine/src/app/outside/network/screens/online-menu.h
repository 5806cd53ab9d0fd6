// Online menu: the item of the window's menu that opens the room panel beside the running game.
#pragma once

namespace zq::app {

struct Options;

void install_online_play_menu(const Options& options);
void close_online_play_panel();  // before the game's window goes; it waits for a request that is under way

}  // namespace zq::app
