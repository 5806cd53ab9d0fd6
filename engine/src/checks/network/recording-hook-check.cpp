/*
 * Tries open_recording on bytes it must decline by answering false, on a cut header it must refuse
 * by throwing, and, if the options name a demo file, on that file, which is then replayed and
 * closed. The steps share one NetworkPlay, so the two failures must leave no playback or hook
 * behind for the next step.
 */
#include "checks/network/recording-hook-check.h"

#include <cinttypes>
#include <cstdio>

#include "app/outside/network/recordings/playback.h"
#include "app/outside/network/recordings/replay-hooks.h"
#include "app/outside/network/starting/netgame-options.h"
#include "base/text-paths.h"
#include "checks/reports.h"

namespace zq::app {
namespace {

constexpr Requirement require_hook{"recording hook check: "};

// Covers both sides of an opening, the playback in the play and the callbacks; the hooks'
// user_data isn't looked at.
bool untouched(const NetworkPlay& play, const ReplayHooks& hooks) {
  return !play.replay && !hooks.step && !hooks.status && !hooks.close;
}

void check_other_bytes_are_declined(NetworkPlay& play) {
  constexpr u8 script[] = "A director script names the recording it shows.\n";
  ReplayHooks hooks;
  RecordingInfo info;
  // The length leaves out the literal's closing zero byte.
  const bool taken = open_recording(play, {"script.txt", script, sizeof script - 1, true}, hooks, info);
  require_hook(!taken && untouched(play, hooks), "bytes that are no recording were taken");
  std::puts("recording hook: script.txt is declined");
}

void check_a_cut_header_is_refused(NetworkPlay& play) {
  constexpr u8 cut[] = {15, 0, 'B', 'M', ' ', 'D', 'e', 'm', 'o', 0};
  ReplayHooks hooks;
  RecordingInfo info;
  std::string refusal;
  try {
    open_recording(play, {"truncated.bmd", cut, sizeof cut, true}, hooks, info);
  } catch (const std::exception& error) {
    refusal = error.what();
  }
  // The refusal is empty when nothing was thrown, and also when the exception had no message;
  // either fails the check.
  require_hook(!refusal.empty() && untouched(play, hooks), "a truncated recording header was not refused");
  std::printf("recording hook: %s\n", refusal.c_str());
}

int check_a_replay(NetworkPlay& play, const NetgameOptions& options, u64 ticks) {
  const std::vector<u8> bytes = read_recording_file(options.demo_file);
  const std::string name = base::path_to_utf8(base::path_from_utf8(options.demo_file).filename());
  ReplayHooks hooks;
  RecordingInfo info;
  require_hook(
      open_recording(play, {name.c_str(), bytes.data(), bytes.size(), !options.ignore_demo_unit_table}, hooks, info),
      name + " was declined");
  std::printf("recording hook: %s opened: %" PRIu64 " ms, viewer player %u, %u players%s\n", name.c_str(),
              info.duration, info.viewer, info.player_count, info.units_differ ? ", unit definitions differ" : "");
  const RecordingStatus status = run_replay(hooks, ticks);
  // The summary reads the play, so it comes before the close that takes the playback away.
  std::printf("recording hook %s\n", replay_summary(play, status).c_str());
  std::fflush(stdout);
  hooks.close(hooks.user_data);
  require_hook(!play.replay, "the replay's close left its playback");
  // A replay that ran but was not both clean and paced gives exit code 1; a hook that misbehaves
  // throws instead.
  return status.clean && status.paced ? 0 : 1;
}

}  // namespace

int check_recording_hook(NetworkPlay& play, u64 ticks) {
  const NetgameOptions& options = netgame_context().options;
  check_other_bytes_are_declined(play);
  check_a_cut_header_is_refused(play);
  return options.demo_file.empty() ? 0 : check_a_replay(play, options, ticks);
}

}  // namespace zq::app
