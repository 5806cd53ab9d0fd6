// What a match between machines asks of the program around it. Every function may be missing.
#pragma once

#include <functional>
#include <string>

#include "netgame/match/record-coding.h"
#include "netgame/recorder-messages.h"

namespace zq::netgame::match {

// How a record travelled.
struct Passage {
  u8 sender = 0;  // a seat of the machine that sent it
  bool to_all = false, reliable = true;
};

struct NetHost {
  // --- The connection. Players are named by their network ids ---
  std::function<void(u32 from, u32 to, Bytes record, bool reliable)> send;
  std::function<void()> flush;
  std::function<u32()> now_ms;
  // Every record that was sent or taken here, once, in the order in which the match felt them.
  std::function<void(const Passage&, Bytes record)> observe;

  // --- The program. Players are named by their seats ---
  std::function<void(u8 player, const std::string& line)> chat;
  std::function<void(const std::string& line)> notice;
  std::function<void(u8 player)> departed;  // for one who had no units left to lose
  std::function<void(u16 speed)> speed_changed;
  std::function<void(const RecorderSession&)> speed_lock_changed;  // only its lock and bounds count
  std::function<void(u8 player, bool paused)> pause_changed;
  // `paid`: by another machine. Otherwise the gift is to be taken from the sender's store first.
  std::function<void(u8 from, u8 to, bool metal, f32 amount, bool paid)> give;
  std::function<void(Bytes batch)> whiteboard;
};

}  // namespace zq::netgame::match
