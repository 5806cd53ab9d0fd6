// The command queue: requests that change the game wait here for their moment, and leave a receipt.
#pragma once

#include <deque>
#include <map>

#include "control/envelope.h"

namespace zq::app::local_control {

// Gameplay commands are carried out before a tick, lifecycle commands between two frames.
enum class Lane : u8 { gameplay, lifecycle };

constexpr std::size_t max_gameplay_commands = 240, max_lifecycle_commands = 16;  // that wait
constexpr std::size_t max_finished_commands = 1024;

struct QueuedCommand {
  u64 id = 0;
  Request request;
  Node receipt;
};

class CommandQueue {
 public:
  const QueuedCommand* admit(Lane lane, const Request& request, u64 tick, u64 epoch);  // null when the lane is full
  const QueuedCommand* oldest(Lane lane) const;                                        // null when none waits
  void finish_oldest(Lane lane, u64 tick, u64 epoch, Result result);
  const QueuedCommand* find(u64 id, std::string_view client_id) const;  // a client sees only its own

 private:
  std::map<u64, QueuedCommand> commands_;
  std::deque<u64> waiting_[2];  // by lane
  std::deque<u64> finished_;
  u64 next_id_ = 1;
  i64 applied_sequence_ = 0;
};

}  // namespace zq::app::local_control
