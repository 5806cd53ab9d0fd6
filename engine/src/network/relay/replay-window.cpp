// Replay window: the reliable frames that the relay has not yet accepted.
#include "network/relay/replay-window.h"

namespace kry::network {

// All limits are checked before anything changes, so a refused text uses up no sequence number and
// leaves the window as it was.
bool ReplayWindow::push(std::string text) {
  if (text.size() > max_frame_text_bytes || frames.size() >= max_pending_frames ||
      bytes + text.size() > max_buffered_bytes || next_sequence == UINT64_MAX)
    return false;
  bytes += text.size();
  frames.push_back({next_sequence++, std::move(text)});
  return true;
}

bool ReplayWindow::accepted(u64 sequence) {
  if (sequence >= next_sequence) return false;
  // Acceptance is cumulative: with 3 to 7 pending, accepting 5 drops 3, 4 and 5 and keeps 6 and 7.
  for (; !frames.empty() && frames.front().sequence <= sequence; frames.pop_front())
    bytes -= frames.front().text.size();
  // A late, lower acceptance must not move this mark back, since `resume` compares against it.
  acknowledged = std::max(acknowledged, sequence);
  return true;
}

bool ReplayWindow::resume(u64 sequence) { return sequence >= acknowledged && accepted(sequence); }

void ReplayWindow::clear() { *this = {}; }

}  // namespace kry::network
