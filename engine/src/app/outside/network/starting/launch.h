// The launch: a game that was started from outside, by a launcher that has chosen for the player.
// No ordinary run is launched; the switches only fill in what a launcher would.
#pragma once

#include <functional>
#include <string>

#include "app/outside/network/match-report.h"
#include "ui/multiplayer/launch-block.h"

namespace zq::app {

// How a launcher that lives in the process hears of the game. Unbound unless one sets them.
struct LauncherHooks {
  std::function<void(const std::string& user, const std::string& text)> page;
  std::function<void(const char* why)> join_failed;
  // The match report.
  std::function<void(const std::string& line)> chat_line;
  std::function<void(GameEvent)> game_event;
  std::function<void()> report_closed;
};
LauncherHooks& extension_hooks();

struct LaunchBinding {
  std::function<bool(bool with_reason)> leave;  // ends the program
  std::function<bool()> host_wait_began;        // once it answers true, the launch is no longer active
  std::function<bool(const std::string& text)> post_battle_line;
};
void bind_launch(LaunchBinding binding);

void apply_launch();  // from now on the launch block is a launcher's
bool launch_active();
bool launch_tournament();
void request_setup();
bool post_battle_line(const std::string& text);  // shows a launcher's text in the running match; false without one
ui::frontend_multiplayer::LaunchLink launch_link();

}  // namespace zq::app
