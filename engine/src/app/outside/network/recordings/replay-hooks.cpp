/*
 * Wraps playback in a small table of plain functions, so that a caller can step a replay, ask its
 * status and close it without knowing the controller. `open_recording` stages the caller's bytes,
 * starts playback and fills the table; `run_replay` drives any such table in a loop. The table
 * holds a bare pointer to the NetworkPlay, which must outlive it.
 */
#include "app/outside/network/recordings/replay-hooks.h"

#include <cinttypes>
#include <cstdio>

#include "app/outside/network/recordings/playback.h"
#include "app/outside/network/starting/netgame-options.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace demo = session::demo;

NetworkPlay& play_of(void* user) { return *static_cast<NetworkPlay*>(user); }

// Null without a replay, and also when the session's net has no match attached.
const sim::match_runtime::Match* replayed_match(const NetworkPlay& play) {
  return play.replay ? play.replay->session->net.match : nullptr;
}

bool replay_tick(void* user) {
  NetworkPlay& play = play_of(user);
  try {
    step_demo_frame(play);
  } catch (const std::exception& error) {
    if (play.replay) demo_note_tick_error(*play.replay->session, error.what());
    std::fprintf(stderr, "network play: %s: %s\n", "replay step", error.what());
  }
  return play.replay != nullptr;
}

void replay_status(void* user, RecordingStatus& status) {
  const NetworkPlay& play = play_of(user);
  if (!replayed_match(play)) {
    // The other fields stay as the caller passed them, so the caller should pass a fresh status.
    status.last_error = "the replay ended: its match is no longer the running one";
    return;
  }
  const demo::DemoSession& session = *play.replay->session;
  const u32 verdict = demo_session_verdict(session, play.replay->units_differ);
  status.tick = static_cast<u32>(session.net.match->world.game_tick);
  status.finished = demo_session_finished(session);
  status.clean = verdict & demo::verdict_clean;
  status.paced = verdict & demo::verdict_paced;
  status.errors = demo_session_errors(session, play.replay->units_differ);
  // Borrowed from the session: the pointer must not be used after the replay has ended or the
  // session's text has changed.
  status.last_error = session.last_error.empty() ? nullptr : session.last_error.c_str();
}

}  // namespace

ReplayHooks replay_hooks(NetworkPlay& play) {
  ReplayHooks hooks;
  hooks.user_data = &play;
  hooks.step = replay_tick;
  hooks.status = replay_status;
  hooks.close = [](void* user) { end_demo_playback(play_of(user)); };
  return hooks;
}

bool open_recording(NetworkPlay& play, const RecordingInput& input, ReplayHooks& hooks, RecordingInfo& info) {
  // False means that the bytes are no recording, with `hooks` and `info` left untouched. A
  // recording that can't be played throws instead.
  if (!input.bytes || !demo::demo_recognised({input.bytes, input.size})) return false;
  const std::string name = input.name ? input.name : "";
  if (play.replay) throw std::runtime_error(name + ": a recording is already being replayed");
  // The bytes are copied, so the caller may free its buffer afterwards. `start_demo_playback`
  // takes the staged copy out again.
  netgame_context().staged = StagedRecording{name, {input.bytes, input.bytes + input.size}, input.strict_units};
  start_demo_playback(play);
  const Replay& replay = *play.replay;
  info = {0, demo_duration_ms(*replay.session), replay.viewer, replay.session->recording.player_count,
          replay.units_differ};
  hooks = replay_hooks(play);
  return true;
}

RecordingStatus run_replay(const ReplayHooks& hooks, u64 ticks) {
  RecordingStatus status;
  // Asked once before stepping, so 0 ticks still give a real status and a finished replay isn't
  // stepped.
  hooks.status(hooks.user_data, status);
  // If 5 ticks are allowed and the replay finishes after 2, two steps are made. When a step
  // answers false, the status from before that step is returned.
  for (u64 made = 0; made < ticks && !status.finished && hooks.step(hooks.user_data); ++made)
    hooks.status(hooks.user_data, status = {});
  return status;
}

std::string replay_summary(const NetworkPlay& play, const RecordingStatus& status) {
  const auto* match = replayed_match(play);
  char line[160];
  std::snprintf(line, sizeof line, "tick %u: digest %016" PRIx64 ", %s, %s, %s, %u errors", status.tick,
                demo::demo_world_digest(match ? &match->world : nullptr), status.finished ? "finished" : "not finished",
                status.clean ? "clean" : "not clean", status.paced ? "paced" : "not paced", status.errors);
  // Appended outside the buffer, so a long error text isn't cut off at 159 characters.
  return line + (status.last_error ? std::string{"; last error: "} + status.last_error : "");
}

}  // namespace zq::app
