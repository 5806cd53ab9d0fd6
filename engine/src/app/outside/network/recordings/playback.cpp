/*
 * Turns a recording into the running match and feeds it tick by tick. The bytes are loaded and
 * compared with this machine's rules, units and map, and then a match is bootstrapped with the
 * recorded seats and seed and attached to the session's net. After that `step_demo_frame` runs a
 * tick and applies what was recorded for it, while `demo_frame` watches for the end. Problems
 * during the build are thrown, and `play.replay` is set only after the match stands. Ending the
 * playback detaches the net before the session is destroyed.
 */
#include "app/outside/network/recordings/playback.h"

#include <cstdio>
#include <fstream>
#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/setup/bootstrap.h"
#include "app/match/setup/seats/shared-seating.h"
#include "app/match/view/match-entry.h"
#include "app/outside/network/recordings/recorder.h"
#include "app/outside/network/recordings/replay-hooks.h"
#include "app/outside/network/starting/netgame-options.h"
#include "app/outside/network/starting/shared-start.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "base/text-paths.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "ui/multiplayer/room/unit-sync.h"

namespace zq::app {
namespace {

namespace demo = session::demo;
namespace room = ui::frontend_multiplayer;
using sim::match_runtime::Match;

StagedRecording take_recording() {
  NetgameContext& context = netgame_context();
  // A staged recording is taken out of the context, so it plays once; the next call falls back to
  // the file in the options.
  if (auto staged = std::exchange(context.staged, {})) return std::move(*staged);
  return {context.options.demo_file, read_recording_file(context.options.demo_file),
          !context.options.ignore_demo_unit_table};
}

SharedStart start_of(const demo::RecordingHeader& header) {
  // The viewer from the options wins over the recorded one, and the seat must have been active in
  // the recording.
  const u8 viewer = netgame_context().options.replay_viewer.value_or(header.viewer);
  if (!header.seats[viewer].active) throw std::runtime_error("nobody sits in seat " + std::to_string(viewer));
  return {header.seats, header.setups, viewer, header.seed, header.start_positions, {}};
}

constexpr const char* ignore_hint = "; --demo-unit-table ignore plays it all the same";

void select_recorded_map(Runtime& runtime, const std::string& name, u32 hash, bool strict) {
  if (!select_map_named(runtime, name)) throw std::runtime_error("its map " + name + " is not on this machine");
  // A missing map stops the replay in either mode, but a differing one only in strict mode. A hash
  // of 0 is not compared.
  if (strict && hash != 0 && !selected_map_has(selected_map(runtime), hash, runtime.assets))
    throw std::runtime_error("its map " + name + " differs from the one that was played on" + ignore_hint);
}

// True when the recording was made with other units or rules, and may be played all the same.
bool check_content(const Runtime& runtime, const demo::RecordingHeader& header, const room::UnitSync& sync,
                   bool strict) {
  const bool rules_differ = header.rules_digest != rules_digest(runtime);
  // Without verdicts the digest covers all units, just as `header_of` computed it when recording;
  // the two must stay alike or unchanged units would seem to differ. When the rules already
  // differ, the units are not compared.
  const bool differs = rules_differ || header.unit_table_digest !=
                                           unit_table_digest(runtime.assets, header.verdicts.empty() ? nullptr : &sync);
  // Outside strict mode a difference is not an error. It is returned, kept in `units_differ`, and
  // later weighs in the replay's verdict and error count.
  if (!differs || !strict) return differs;
  throw std::runtime_error(std::string{rules_differ ? "it was recorded with the rules of another mod"
                                                    : "its unit definitions differ from the loaded ones"} +
                           ignore_hint);
}

void build_replay(NetworkPlay& play, const StagedRecording& source) {
  Runtime& runtime = play.runtime;
  std::string error;
  auto replay = std::make_unique<Replay>();
  if (!(replay->session = demo::demo_load(source.bytes, error))) throw std::runtime_error(error);
  demo::DemoSession& session = *replay->session;
  const demo::RecordingHeader& header = session.recording.header;

  room::UnitSync sync;
  // Rebuilds the battle room's agreement on units, which the digest check and the marker below
  // both use.
  for (const demo::UnitVerdict& verdict : header.verdicts) room::unit_sync_take_verdict(sync, verdict);
  replay->units_differ = check_content(runtime, header, sync, source.strict_units);
  SharedStart start = start_of(header);
  replay->viewer = start.local_seat;
  select_recorded_map(runtime, header.map, host_setup(start).map_hash, source.strict_units);

  auto host = program_net_host(runtime);
  // Recorded speed changes are passed on until the viewer has chosen a speed. The raw pointer
  // stays good when `replay` is moved into `play` below, since the object itself doesn't move.
  host.speed_changed = [take = host.speed_changed, viewing = replay.get()](u16 speed) {
    if (!viewing->speed_chosen) take(speed);
  };
  demo_begin(session, profile_net_rules(runtime), host);
  // This has to run before `bootstrap_match` returns: the check after it takes a null
  // `session.net.match` as failure. It captures locals by reference and so must not be called
  // after this function.
  start.bind = [&] {
    net_match_attach(session.net, *runtime.match);
    runtime.match->replay_view = {netgame_context().options.replay_viewer ? Match::ReplayView::as_played
                                                                          : Match::ReplayView::all};
  };
  MatchBootstrap request;
  request.unit_limit = header.unit_limit;
  request.demo_playback = true;
  request.shared = &start;
  // The marker gets a plain pointer to the local `sync`, which outlives the bootstrap. Without
  // verdicts no units are marked.
  if (!header.verdicts.empty())
    request.marker = {&sync, [](void* known, UnitDef* records, u32 count) {
                        room::unit_sync_mark_units(*static_cast<room::UnitSync*>(known), {records, count});
                      }};
  try {
    bootstrap_match(runtime, request);
    if (!runtime.match || !session.net.match) throw std::runtime_error(runtime.state.status_text);
  } catch (...) {
    teardown_match(runtime);  // its hooks point into the session
    throw;
  }
  play.replay = std::move(replay);  // only now: building it has ended the match before
  // Records due before the first tick are applied here, as `step_demo_frame` does after a tick, so
  // the view opens on the right state.
  demo_apply_due(session);
  enter_match_view(runtime);
}

}  // namespace

std::vector<u8> read_recording_file(const std::string& path) {
  std::error_code error;
  const u64 size = std::filesystem::file_size(base::path_from_utf8(path), error);
  // The size is checked before the buffer is allocated, so an oversized file costs no memory.
  if (!error && size > demo::max_recording_bytes)
    throw std::runtime_error(path + ": the recording is larger than 1 GiB");
  std::vector<u8> bytes(error ? 0 : size);
  std::ifstream file{base::path_from_utf8(path), std::ios::binary};
  // A short read also counts as failure, for instance when the file shrank after its size was
  // taken. An empty file gives an empty list and no error.
  if (error || !file.read(reinterpret_cast<char*>(bytes.data()), bytes.size()))
    throw std::runtime_error("cannot open " + path);
  return bytes;
}

void start_demo_playback(NetworkPlay& play) {
  // Stands outside the try block because errors from reading already carry the path; inside, the
  // name would be printed twice.
  const StagedRecording source = take_recording();
  try {
    build_replay(play, source);
  } catch (const std::runtime_error& error) {
    throw std::runtime_error(source.name + ": " + error.what());
  }
}

void end_demo_playback(NetworkPlay& play) {
  // The net lives in the session, so it lets go of the match before the reset destroys it.
  if (play.replay) net_match_detach(play.replay->session->net);
  play.replay.reset();
}

void step_demo_frame(NetworkPlay& play) {
  Runtime& runtime = play.runtime;
  if (!play.replay || !play.replay->session->net.match) return;
  demo::DemoSession& session = *play.replay->session;
  // The tick runs first, and then the records due at the tick reached are applied. Swapping the
  // two would apply them to the world of one tick earlier.
  run_own_tick(runtime);
  net_match_repeat_sprays(session.net);
  demo_apply_due(session);
  follow_mirror_ticks(runtime, session.net);
  if (!runtime.match->fault.set) return;
  demo_note_tick_error(session, runtime.match->fault.text);
  report_match_tick_error(runtime, runtime.match->fault.text);
  // Cleared once noted and reported, or the next step would count the same fault again.
  runtime.match->fault.clear();
}

// `end_told` is exchanged last in the condition, so it turns true only when the session has
// finished, and the notice comes once.
void demo_frame(NetworkPlay& play) {
  if (!play.replay || !demo_session_finished(*play.replay->session) || std::exchange(play.replay->end_told, true))
    return;
  const demo::DemoSession& session = *play.replay->session;
  session.net.host.notice(session.recording.flaw ? std::string{"The replay ends here: "} + session.recording.flaw
                                                 : "The recording has ended");
  match_clock(play.runtime).paused = true;  // nothing more will happen
}

int run_headless_demo(NetworkPlay& play, u64 ticks) {
  start_demo_playback(play);
  // The summary and the exit code need the replay still in place: `status.last_error` may point
  // into the session. Reaching the end is not required for exit code 0, only a clean and paced
  // run, so stopping after `ticks` can succeed.
  const RecordingStatus status = run_replay(replay_hooks(play), ticks);
  std::printf("replay %s\n", replay_summary(play, status).c_str());
  end_demo_playback(play);
  return status.clean && status.paced ? 0 : 1;
}

}  // namespace zq::app
