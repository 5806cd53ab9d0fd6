/*
 * Plays a skirmish described by a fixture tick by tick and records it as evidence.
 * `check_continuous_motion` admits the fixture, plays a drawn pass and, when verifying, a second
 * one without drawing whose digests must match the first at each tick. A pass sets up its recorder
 * and listener, starts the match through the menus, places camera and actors, plays the ticks, and
 * then checks the event counts and completes the evidence. The order matters: the listener comes
 * before the match, so that it hears the scripts being created, and the event hooks after it,
 * since they live in the match.
 */
#include "checks/motion/motion-check.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/output/render.h"
#include "app/match/match-clock.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/match-entry.h"
#include "app/outside/control/duel.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/next-game.h"
#include "checks/motion/match-listener.h"
#include "checks/motion/motion-pass.h"
#include "checks/motion/state-digest.h"
#include "checks/skirmish-view.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/digests/future-state.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace motion_document;
namespace fs = std::filesystem;
namespace json = local_control;

constexpr i64 most_units = 5000, most_events = 1'000'000;

// What the two passes are compared by, for one tick: the state, the events, and the actors as seen
// before and after the point of drawing. `clearance_ok` is carried along but not compared.
struct TickResult {
  u64 state_hash = 0;
  std::string event_sha256, actor_sha256, actor_after_sha256;
  bool clearance_ok = true;
};

// However a pass ends, neither the match nor the view points at its recorder afterwards.
class Attachment {
 public:
  Attachment(Runtime& runtime, ContinuousMotionRecorder& recorder, bool rendered)
      : runtime_(runtime), listener_(recorder) {
    if (rendered) watch_metal_drawing(runtime, &recorder);
  }
  // This body runs before `listener_` is destroyed, so the match's hooks no longer point at it by
  // then. The match may already be gone, or `hook_match` never reached, so both are tested.
  ~Attachment() {
    if (runtime_.match && earlier_hooks_) runtime_.match->listeners->event_hooks = *earlier_hooks_;
    watch_metal_drawing(runtime_, nullptr);
  }

  // Needs a started match, and is to be called once: a second call would save the listener's own
  // hooks as the earlier ones and forward them to themselves.
  void hook_match() {
    earlier_hooks_ = runtime_.match->listeners->event_hooks;
    runtime_.match->listeners->event_hooks = listener_.hooks(*earlier_hooks_);
  }

 private:
  Runtime& runtime_;
  MatchListener listener_;
  std::optional<sim::match_runtime::EventHooks> earlier_hooks_;
};

// Goes in through the menu clicks, so the runtime must be showing the main menu. The seats and
// preferences are set before `start_skirmish`, and the fixture's values are read with their
// permitted ranges.
void start_match(Runtime& runtime, const Node& document) {
  exercise_click(runtime, "SINGLE");
  exercise_click(runtime, "Skirmish");
  FrontendSession& session = frontend_session(runtime);
  session.state.player_count = 2;
  const std::string map = text(document, "map");
  // The map must both be selectable and hold the two players seated below.
  require(select_map(runtime, map) && map_player_capacity(runtime, 2) >= 2, "exact installed native map cannot start");
  const std::array sides{whole<i32>(document, "local_side", 0, 1), whole<i32>(document, "enemy_side", 0, 1)};
  seat_duel(runtime, map, sides);
  session.preferences.difficulty = session.preferences.skirmish_difficulty = whole<i32>(document, "difficulty", 0, 2);
  session.preferences.side = sides[0];
  start_skirmish(runtime, whole<u16>(document, "unit_limit", 1, most_units));
  require(runtime.match && !match_content(runtime).sight_blocked, "normal native bootstrap failed");
  enter_match_view(runtime);
  reset_continuous_motion_environment(runtime);
  // Tick numbers in the trace count from here, so the view's clock and the world's must both stand
  // at zero.
  require(match_clock(runtime).timing.tick == 0 && runtime.match->world.game_tick == 0,
          "native fixture did not start at tick zero");
}

// The fixture names the centre of the view, while the camera is placed by its corner: a centre of
// 500 with 200 visible puts it at 400. Layout and zoom are therefore set before the visible size
// is asked for. The centre may be negative, down to -32768.
void place_map_camera(Runtime& runtime, const Node& document) {
  constexpr i64 least = std::numeric_limits<i16>::min();
  lay_out_match(runtime, runtime.options.resolution_width, runtime.options.resolution_height);
  MatchCamera& camera = match_camera(runtime);
  camera.zoom = camera.target_zoom = static_cast<f32>(number(document, "map_zoom"));
  require(camera.zoom > 0, "map zoom must be above zero");
  const MapPoint centre{whole<i16>(document, "camera_center_x", least), whole<i16>(document, "camera_center_z", least)};
  const MapSize visible = visible_map_size(runtime);
  camera.position = {centre.x - visible.width / 2, centre.y - visible.height / 2};
}

// Steps, acts, observes, perhaps draws, and observes again. The drawn and undrawn passes share
// this path, so that drawing is the one planned difference between their digests.
TickResult play_tick(MotionPass& pass, u32 tick, bool rendered) {
  ContinuousMotionRecorder& recorder = pass.recorder;
  // Looked at once per tick, so a run can overshoot the deadline by the length of one tick.
  require(std::chrono::steady_clock::now() < pass.fixture.deadline, "owned diagnostic wall-time bound exceeded");
  // Tick 0 records the starting state without a step: a `last_tick` of 3 gives four results from
  // three steps.
  if (tick > 0) {
    recorder.begin_tick(tick);
    step_match_simulation(pass.runtime);
  }
  require(!pass.match.fault.set, "native simulation fault");
  carry_out_actions(pass);
  apply_view(pass);
  recorder.units = observe_actors(pass, true);
  check_completions(pass);

  // Both are taken before drawing and handed to `draw_tick`, so they describe the state that the
  // drawing started from.
  const u64 state_hash = continuous_motion_state_digest(pass.runtime);
  const std::vector<u32> future_words = future_state_words(pass.match);
  recorder.canonical_snapshot(state_hash, pass.match, pass.sides);
  if (rendered) draw_tick(pass, state_hash, future_words);
  recorder.units_after_render_boundary = observe_actors(pass, false);
  const std::string before = digest(recorder.units), after = digest(recorder.units_after_render_boundary);
  // Holds within a single pass: nothing between the two observations may move an actor, whether or
  // not a frame was drawn.
  require(before == after, "render boundary changed actor pose/contact observation at " + std::to_string(tick));
  const std::string events = recorder.finish_tick(state_hash, rendered, pass.fixture.limits_reviewed);
  return {state_hash, events, before, after, recorder.clearance_ok};
}

void require_same(const TickResult& drawn, const TickResult& undrawn, u32 tick) {
  require(drawn.state_hash == undrawn.state_hash && drawn.event_sha256 == undrawn.event_sha256,
          "rendered/disabled state/event divergence at " + std::to_string(tick));
  require(drawn.actor_sha256 == undrawn.actor_sha256 && drawn.actor_after_sha256 == undrawn.actor_after_sha256,
          "rendered/disabled actor pose/contact divergence at " + std::to_string(tick));
}

// A key that never occurred fails just like one that occurred too seldom. The counts belong to one
// pass's recorder, so each pass has to reach them by itself.
void require_events(const Node& document, const ContinuousMotionRecorder& recorder) {
  for (const Node& wanted : array(document, "required_event_counts")) {
    const std::string key = text(wanted, "key");
    const auto counted = recorder.event_counts.find(key);
    require(counted != recorder.event_counts.end() && counted->second >= whole<u32>(wanted, "minimum", 1, most_events),
            "required real event missing: " + key);
  }
}

// Without the results of the rendered pass, it is that pass.
std::vector<TickResult> play_pass(Runtime& runtime, const MotionFixture& fixture, std::span<const TickResult> drawn) {
  // Empty can only mean the first pass, since a finished pass has at least the result of tick 0.
  const bool rendered = drawn.empty();
  const fs::path folder = runtime.options.continuous_motion_output / (rendered ? "rendered" : "disabled");
  fs::create_directories(folder);
  ContinuousMotionRecorder recorder{folder, fixture.document};
  // Declared after the recorder and so destroyed before it, which takes the listener away while
  // the recorder it writes to still exists.
  Attachment attachment{runtime, recorder, rendered};
  start_match(runtime, fixture.document);
  place_map_camera(runtime, fixture.document);
  // Comes before `place_actors`, so that events raised by placing them are recorded too.
  attachment.hook_match();

  MotionPass pass{runtime, *runtime.match, fixture, folder, recorder};
  place_actors(pass);
  require(!pass.match.fault.set, "native fixture startup fault");
  // Compared once the actors stand and before the first tick, so a changed start is told apart
  // from a divergence during play.
  if (fixture.verifying)
    require(std::to_string(continuous_motion_state_digest(runtime)) == fixture.initial_world_hash,
            "calibrated initial world changed");

  std::vector<TickResult> results;
  for (u32 tick = 0; tick <= fixture.last_tick; ++tick) {
    results.push_back(play_tick(pass, tick, rendered));
    // Both passes run over the same `last_tick`, so `drawn` has an entry for each tick. Comparing
    // at once ends the run at the first tick that differs.
    if (!rendered) require_same(drawn[tick], results.back(), tick);
  }
  require_events(fixture.document, recorder);
  recorder.complete_evidence();
  // The next pass begins with clicks in the main menu, so this one has to return there.
  leave_for_main_menu(runtime);
  return results;
}

// What is always false here, this run does not establish.
Node verdict(const MotionFixture& fixture, bool clearance_ok) {
  using json::boolean, json::integer, json::string;
  // The pairing is not tested here but follows from the order of calls: when verifying, this is
  // reached only after the second pass has met all its comparisons.
  const bool paired = fixture.verifying;
  return json::object(
      {{"schema", integer(1)},
       {"fixture_sha256", string(digest(fixture.bytes))},
       {"phase", string(paired ? "verify" : "calibrate")},
       {"contiguous_ticks", integer(fixture.last_tick + 1)},
       {"paired_state_events_identical", boolean(paired)},
       {"paired_actor_observations_identical", boolean(paired)},
       {"render_boundary_actor_observations_unchanged", boolean(true)},
       {"clearance_limits_reviewed", boolean(fixture.limits_reviewed)},
       {"clearance_ok", boolean(clearance_ok)},
       {"clearance_evidence_format", string("gzip-jsonl-lossless")},
       {"native_process_identity_verified", boolean(false)},
       {"authoritative_state_coverage_reviewed", boolean(false)},
       {"simulation_equivalence_accepted", boolean(false)},
       {"native_acceptance", boolean(false)},
       {"status", string(paired ? "paired-trace-requires-owned-process-receipt" : "calibration-trace-only")}});
}

}  // namespace

void check_continuous_motion(Runtime& runtime) {
  Options& options = runtime.options;
  const MotionFixture fixture = admit_motion_fixture(file_bytes(options.continuous_motion_fixture),
                                                     options.continuous_motion_phase == "verify", runtime.assets);
  const fs::path& output = options.continuous_motion_output;
  // `symlink_status` does not follow links, so even a link that leads nowhere counts as existing
  // and stops the run.
  require(fs::symlink_status(output).type() == fs::file_type::not_found,
          "output directory exists; preserve prior evidence");
  fs::create_directories(output);
  // Written before play starts, so a run that fails later still shows which fixture it used.
  write_evidence(output / "fixture.json", {reinterpret_cast<const char*>(fixture.bytes.data()), fixture.bytes.size()},
                 "owned fixture evidence write failed");
  // Set before either pass, so that both matches start from the same seed.
  options.seed = fixture.seed;

  const std::vector<TickResult> drawn = play_pass(runtime, fixture, {});
  // The results are not needed: the comparison with `drawn` happens inside the pass.
  if (fixture.verifying) play_pass(runtime, fixture, drawn);
  require_pins_unchanged(fixture);
  const bool clear = std::ranges::all_of(drawn, &TickResult::clearance_ok);
  write_evidence(output / "result.json", json::compact_json(verdict(fixture, clear)) + '\n',
                 "owned result evidence write failed");
  // Comes after the result is written, so a clearance failure leaves its verdict behind. When
  // calibrating, the failure is only recorded and does not fail the check.
  require(clear || !fixture.verifying, "continuous geometry clearance failed");
}

}  // namespace zq::app
