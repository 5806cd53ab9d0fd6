// What the command line says about network play and recordings. One for the whole process.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/outside/network/starting/launch-switches.h"
#include "ui/multiplayer/frontend-states.h"

namespace zq::app {

struct Extension;

// A recording that is to be played in place of the file that the options name.
struct StagedRecording {
  std::string name;
  std::vector<u8> bytes;
  bool strict_units = false;
};

struct NetgameOptions {
  std::optional<u16> enumeration_port;
  std::string record_file, demo_file;  // UTF-8
  std::optional<u8> replay_viewer;     // a seat
  bool ignore_demo_unit_table = false;
  std::optional<u32> loopback_ticks;
  bool loopback_watcher = false, loopback_computer = false;
  bool check_host_not_found = false, check_recording_hook = false;
};

struct NetgameContext {
  NetgameOptions options;
  netgame::launch::LaunchSwitches switches;
  command_line::SwitchHandler switch_handler;
  zq::netgame::frontend::MultiplayerFrontend frontend;
  std::optional<StagedRecording> staged;
  u32 recordings_begun = 0;  // into the file that the options name
};

NetgameContext& netgame_context();

// Sets the user data, and the hooks by which options and switches are taken and reach the front end and the match.
void fill_option_hooks(Extension& extension, NetgameContext& context);

}  // namespace zq::app
