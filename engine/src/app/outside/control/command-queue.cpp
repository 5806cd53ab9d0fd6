/*
 * Holds commands from their admission until their receipts are dropped. The records sit in one
 * map, and the queues of each lane and of finished commands carry only ids. The caller admits a
 * request, takes the oldest of a lane, carries it out and reports with finish_oldest; a client
 * then reads the receipt through find.
 */
#include "app/outside/control/command-queue.h"

namespace zq::app::local_control {

// A full lane changes nothing and uses up no id. Ids are shared by both lanes, start at 1 and
// aren't reused. The pointer returned stays valid until finish_oldest drops the record, since a
// map doesn't move its elements.
const QueuedCommand* CommandQueue::admit(Lane lane, const Request& request, u64 tick, u64 epoch) {
  std::deque<u64>& waiting = waiting_[static_cast<u8>(lane)];
  if (waiting.size() >= (lane == Lane::gameplay ? max_gameplay_commands : max_lifecycle_commands)) return nullptr;
  const u64 id = waiting.emplace_back(next_id_++);
  return &(commands_[id] = {id, request,
                            object({{"command_id", integer(static_cast<i64>(id))},
                                    {"status", string("queued")},
                                    {"admitted_tick", integer(static_cast<i64>(tick))},
                                    {"admitted_epoch", integer(static_cast<i64>(epoch))}})});
}

const QueuedCommand* CommandQueue::oldest(Lane lane) const {
  const std::deque<u64>& waiting = waiting_[static_cast<u8>(lane)];
  return waiting.empty() ? nullptr : &commands_.at(waiting.front());
}

// The lane must not be empty, so ask oldest first.
void CommandQueue::finish_oldest(Lane lane, u64 tick, u64 epoch, Result result) {
  std::deque<u64>& waiting = waiting_[static_cast<u8>(lane)];
  QueuedCommand& command = commands_.at(waiting.front());
  waiting.pop_front();
  command.request.params = object();  // a thousand of them could be large

  Node& receipt = command.receipt;
  put(receipt, "status", string(result.failed() ? "rejected" : "applied"));
  put(receipt, "applied_tick", integer(static_cast<i64>(tick)));
  // Rejected commands take a number too, so the sequence gives the order in which commands of both
  // lanes ended.
  put(receipt, "applied_sequence", integer(++applied_sequence_));
  put(receipt, "epoch", integer(static_cast<i64>(epoch)));
  if (result.failed()) {
    put(receipt, "error", error_document(std::move(result)));
  } else {
    put(receipt, "result", std::move(result.value));
  }

  // Records leave in the order they finished: the 1025th pushes out the first, and find no longer
  // knows that id.
  finished_.push_back(command.id);
  if (finished_.size() <= max_finished_commands) return;
  commands_.erase(finished_.front());
  finished_.pop_front();
}

// An unknown id and another client's id give the same null, so the answer doesn't reveal that the
// command exists.
const QueuedCommand* CommandQueue::find(u64 id, std::string_view client_id) const {
  const auto found = commands_.find(id);
  return found != commands_.end() && found->second.request.client_id == client_id ? &found->second : nullptr;
}

}  // namespace zq::app::local_control
