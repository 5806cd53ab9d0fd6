// Recorder commands: chat lines that begin with a full stop.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "netgame/recorder-messages.h"

namespace zq::netgame {

enum class RecorderCommand : u8 {
  none = 0,
  report = 1,
  reportmod = 3,
  syncon = 6,
  syncoff = 7,
  autopause = 8,
  voteready = 9,
  ready = 10,
  cmdwarp = 11,
  votego = 12,
  forcego = 13,
  base = 20,
  baseoff = 22,
  record = 23,
  f1off = 26,
  fakewatch = 27,
  randmap = 28,
  randmapex = 29
};

struct RecorderCommandLine {
  RecorderCommand kind = RecorderCommand::none;
  std::vector<std::string> arguments;
};

// The line may begin with the speaker's "<name> ".
RecorderCommandLine parse_recorder_command(std::string_view line);
bool recorder_session_command(RecorderCommand kind);
bool recorder_speed_command(RecorderCommand kind);
bool recorder_command_host_only(RecorderCommand kind);
// True when the session changed.
bool recorder_apply_host_command(RecorderSession& session, const RecorderCommandLine& command);
std::string speed_lock_announcement(const RecorderSession& session);

// A name that can only mean a file inside the folder it is joined to. Empty when nothing is left of it.
std::string plain_file_name(std::string_view name);

}  // namespace zq::netgame
