// What the console and the command line say about the link of a running match.
#pragma once

#include "base/numbers.h"

namespace zq::netgame::match {

struct LinkSwitches {
  i32 player_timeout = 30;       // seconds of silence after which a player is named
  u32 send_error = 0;            // percent of the frames that are dropped on purpose
  bool no_drop = false;          // nobody is named for silence
  bool compression_off = false;  // of what is sent
  bool show_bandwidth = false;   // over the battlefield
};

}  // namespace zq::netgame::match
