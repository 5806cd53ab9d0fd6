// Workbench requests: the frame rate, the camera and the selection of a game that is shown in a window.
#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/squads.h"
#include "app/outside/control/control-state.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace local_control;

// These names must agree with the branches of `local_control_workbench`. Its last line answers any
// name it does not test for as "camera.get", so a method added here needs a branch there too.
constexpr std::string_view methods[] = {"camera.get", "camera.set", "perf.sample", "selection.get", "selection.set"};

Node milliseconds(double nanoseconds) { return millionths(nanoseconds / 1e6); }

// The least and the most are passed with one sample and so stay undivided, while the mean is the
// total over the count: 6,000,000 ns in 3 samples give 2 ms. With no samples the three times are
// null, which also avoids a division by zero.
Node measure_record(const frame_pacing::MeasureStats& stats) {
  const auto time = [&](u64 nanoseconds, u32 samples) {
    return stats.count ? milliseconds(static_cast<double>(nanoseconds) / samples) : null();
  };
  return object({{"count", integer(stats.count)},
                 {"least_ms", time(stats.least_ns, 1)},
                 {"mean_ms", time(stats.total_ns, stats.count)},
                 {"most_ms", time(stats.most_ns, 1)}});
}

// Of the last complete second.
Node performance_sample(Runtime& runtime) {
  const frame_pacing::FrameStatsWindow& window = frame_clock(runtime).stats;
  const frame_pacing::FrameStatsNotes notes = frame_stats_notes(runtime);
  Node measures = object();
  // The enum value is the index into the window's `last` array, and the paired name becomes the
  // key in the answer.
  for (const auto& [measure, name] : frame_pacing::measure_names) {
    put(measures, name, measure_record(window.last[static_cast<std::size_t>(measure)]));
  }
  // The time that really passed is given, as the window need not be exactly 1000 ms long.
  return object({{"second_ms", milliseconds(static_cast<double>(window.last_elapsed_ns))},
                 {"measures", std::move(measures)},
                 {"units_drawn", integer(notes.units_drawn)},
                 {"paced_frames_per_second", integer(notes.rate)},
                 {"max_frames_per_second", integer(notes.limit)}});
}

Node world_point(i32 x, i32 z) { return object({{"x", integer(x)}, {"z", integer(z)}}); }

// The camera is kept as the corner of the view, and the center is derived from it. With an origin
// of x 100 and a visible width of 641, integer division gives a center of 420.
Result camera_document(Runtime& runtime) {
  const MapPoint origin = view_camera(runtime);
  const MapSize visible = visible_map_size(runtime);
  return success(object({{"center", world_point(origin.x + visible.width / 2, origin.y + visible.height / 2)},
                         {"origin", world_point(origin.x, origin.y)},
                         {"visible", object({{"width", integer(visible.width)}, {"height", integer(visible.height)}})},
                         {"zoom", millionths(match_camera(runtime).zoom)}}));
}

Result move_camera(Runtime& runtime, const Node& params) {
  const World& world = runtime.match->world;
  const Node* centre = find(params, "center");
  const auto coordinate = [&](std::string_view key) {
    // A missing center, a missing key and a value that is no integer all become -1, so the range
    // check below refuses them together with real negatives.
    return centre ? integer_value(find(*centre, key)).value_or(-1) : -1;
  };
  const i64 x = coordinate("x"), z = coordinate("z");
  // Both edges are allowed: on a map 4096 wide, x may be 0 or 4096. The check is made in 64 bits,
  // before the values are narrowed.
  if (x < 0 || x > world.map_width || z < 0 || z > world.map_height) {
    return failure("invalid_params", "center needs integer world x and z inside the map");
  }
  const MapSize visible = visible_map_size(runtime);
  // Tracking ends before the camera is placed, so that following a unit does not carry it off
  // again.
  stop_match_tracking(runtime);
  set_camera(runtime, {static_cast<i32>(x) - visible.width / 2, static_cast<i32>(z) - visible.height / 2});
  // Read back from the camera and not echoed from the request, so the client sees the position
  // that was really taken.
  return camera_document(runtime);
}

Result set_selection(Runtime& runtime, MatchAdapter& adapter, const Node& params) {
  const Node *handles = find(params, "handles"), *type_id = find(params, "type_id"), *focus = find(params, "focus");
  // The two negations are equal when both ways of choosing are given or neither is. For `focus`
  // the test is whether a boolean could be read, so an explicit false passes.
  if (!handles == !type_id || (focus && !bool_value(focus))) {
    return failure("invalid_params", "give either handles or type_id, and focus as a boolean");
  }
  std::vector<u16> slots;
  if (Result error; handles && !adapter.owned_units(handles, slots, error)) return error;
  // A `type_id` that is no integer becomes 0 and is refused below, as types are accepted from 1.
  // When handles are given instead, this 0 is not used.
  const i64 type = integer_value(type_id).value_or(0);
  if (type_id && (type < 1 || type >= runtime.match->world.unit_def_count)) {
    return failure("invalid_params", "type_id names no unit definition of this match");
  }
  select_units_matching(runtime, [&](const Unit& unit, const UnitDef&) {
    return handles ? std::ranges::count(slots, unit.index) > 0 : unit.type_index == type;
  });
  // Read after the selection has changed, so it is the new lead unit. Zero means there is none,
  // and then `focus` moves nothing.
  const u16 lead = pointer_state(runtime).primary_unit;
  if (bool_value(focus) == true && lead != 0) {
    stop_match_tracking(runtime);
    center_camera_on_unit(runtime, lead);
  }
  return adapter.query("selection.get", object());
}

}  // namespace

bool workbench_method(std::string_view method) { return std::ranges::count(methods, method); }

Result local_control_workbench(Runtime& runtime, const Request& request) {
  // Answered before the match is asked for, so frame times can be sampled in the menus too.
  if (request.method == "perf.sample") return success(performance_sample(runtime));
  if (!runtime.match) return failure("no_session", "camera and selection requests require a loaded match");
  if (runtime.match->world.viewing_player != runtime.match->world.local_player) {
    return failure("unsupported_viewpoint", "camera and selection requests require the local player's viewpoint");
  }
  MatchAdapter& adapter = runtime.local_control.make().adapter;
  if (request.method == "selection.get") return adapter.query(request.method, request.params);
  if (request.method == "selection.set") return set_selection(runtime, adapter, request.params);
  return request.method == "camera.set" ? move_camera(runtime, request.params) : camera_document(runtime);
}

}  // namespace zq::app
