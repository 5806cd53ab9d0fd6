// Replay hooks: a recorded game as the director sees it, stepped from outside one tick at a time.
#pragma once

#include "app/core/extensions/extension.h"
#include "app/outside/network/network-play.h"

namespace zq::app {

// False for bytes that are no recording; throws for a recording that cannot be played.
bool open_recording(NetworkPlay&, const RecordingInput& input, ReplayHooks& hooks, RecordingInfo& info);
ReplayHooks replay_hooks(NetworkPlay&);

// Steps until the replay has finished, `ticks` times at most.
RecordingStatus run_replay(const ReplayHooks& hooks, u64 ticks);
std::string replay_summary(const NetworkPlay&, const RecordingStatus& status);  // "tick 9: digest ..., finished, ..."

}  // namespace zq::app
