// The director's replays: a recording or a stage that is played tick by tick, for planning a film or for filming it.
#pragma once

#include <span>
#include <string>

#include "app/core/extensions/extension.h"

namespace zq::app {

constexpr u32 longest_replay = 2'592'000;  // ticks: a day

// The running match itself, as a replay.
struct MatchReplay {
  Runtime& runtime;
  u32 errors = 0;  // ticks that failed
  std::string last_error{};
};
ReplayHooks match_replay_hooks(MatchReplay& replay);

// A hook that fails is reported, and answers nothing.
RecordingStatus replay_status(Runtime&, const ReplayHooks&);
u32 match_tick(const Runtime&);

// Steps until the match's tick has moved, with the director's view bound. Throws when it stays where it is.
enum class ReplayStep : u8 { moved, replay_ended, match_ended };
ReplayStep step_replay(Runtime&, const ReplayHooks&);

// Director mode for a replay of which nothing is drawn.
void watch_whole_map(Runtime&, u32 width, u32 height);

// Ends with its match, however the run ends.
class OpenReplay {
 public:
  explicit OpenReplay(Runtime& runtime) : runtime_(runtime), stage_{runtime} {}
  OpenReplay(const OpenReplay&) = delete;
  OpenReplay& operator=(const OpenReplay&) = delete;
  ~OpenReplay() { tear_down(); }

  void open_recording(const std::string& name, std::span<const u8> bytes);
  void open_stage(const std::string& path);
  void close();
  void tear_down() noexcept;  // `close`, with a failure printed and kept

  ReplayHooks hooks;
  RecordingInfo info;
  bool teardown_failed = false;

 private:
  Runtime& runtime_;
  MatchReplay stage_;
  bool open_ = false;
};

}  // namespace zq::app
