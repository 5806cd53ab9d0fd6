// The camera of a motion pass stands where the fixture says, whether or not the pass is drawn.
#include "app/drawing/metal/main-camera.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "checks/motion/motion-pass.h"

namespace zq::app {
namespace {

using namespace motion_document;
namespace json = local_control;
using kry::render::Vec3;

// Allowed pitch for a fixed eye that asks to be horizontal. Curves get no such margin:
// stand_on_curve() demands exactly 0.
constexpr f32 level_within = 1e-6f;

f32 single(const Node& node) { return static_cast<f32>(number(node)); }

Node scaled(Vec3 point) {
  Node list = json::array();
  for (const f32 coordinate : {point.x, point.y, point.z}) json::append(list, json::millionths(coordinate));
  return list;
}

Vec3 eye_of(const CameraCurveSample& sample) { return {sample.eye[0], sample.eye[1], sample.eye[2]}; }

// Reads a curve that starts at the current tick. The caller has already moved next_view past this
// curve's own view, so views[next_view] is the one that follows.
HorizontalCameraCurve read_curve(const MotionPass& pass, const Node& view, const Node& given) {
  require(text(view, "kind") == "ground", "camera curve requires ground view");
  HorizontalCameraCurve curve{.start_tick = pass.recorder.tick};
  // The end lies at least one tick after the start and before the last tick, which leaves room for
  // the view that must follow.
  curve.end_tick = whole<u32>(given, "end_tick", curve.start_tick + 1, pass.fixture.last_tick - 1);
  const auto& points = array(given, "control_points");
  require(points.size() == 4, "camera curve requires four control points");
  for (std::size_t k = 0; k < 4; ++k) {
    require(points[k].items.size() == 3, "camera curve control point unresolved");
    for (std::size_t axis = 0; axis < 3; ++axis) curve.control_points[k][axis] = number(points[k].items[axis]);
  }
  curve.first_yaw = number(given, "first_yaw");
  curve.last_yaw = number(given, "last_yaw");
  curve.maximum_horizontal_speed_per_tick = number(given, "maximum_horizontal_speed_per_tick");
  curve.maximum_yaw_speed_per_tick = number(given, "maximum_yaw_speed_per_tick");
  curve.validate();

  const auto& views = array(pass.fixture.document, "views");
  // A curve from tick 100 to 160 needs an ordinary view at tick 161. That view replaces the curve,
  // so it is not sampled beyond its end.
  require(pass.next_view < views.size() && pass.fixture.tick_of(views[pass.next_view]) == curve.end_tick + 1 &&
              text(views[pass.next_view], "kind") == "ordinary",
          "camera curve requires immediate ordinary restoration");
  return curve;
}

void stand_at_eye(Runtime& runtime, const Node& view) {
  const auto& eye = array(view, "eye");
  require(eye.size() == 3, "ground eye unresolved");
  const Vec3 point{single(eye[0]), single(eye[1]), single(eye[2])};
  const f32 yaw = single(need(view, "yaw")), pitch = single(need(view, "pitch"));
  require(place_metal_ground_camera(runtime, point, yaw, pitch), "ground camera placement refused");
  // "horizontal" may be left out, but if it is there it must hold a boolean, or boolean() refuses
  // it.
  if (json::find(view, "horizontal") && boolean(view, "horizontal"))
    require(std::abs(metal_ground_pitch(runtime)) <= level_within, "requested horizontal ground camera tilted");
}

void stand_on_curve(Runtime& runtime, const CameraCurveSample& sample) {
  require(place_metal_ground_camera(runtime, eye_of(sample), sample.yaw, 0),
          "horizontal curved camera placement refused");
  // Rounding may leave the eye just too low.
  if (metal_ground_clearance(runtime).value_or(eye_clearance) < eye_clearance) {
    // Raises the eye by one f32 step, about 0.0000076 at a height of 100, and places it again.
    // Only one step is tried; an eye that is still too low fails in record_camera(). A missing
    // clearance reading skips this repair and is refused there too.
    auto eye = metal_ground_eye(runtime);
    require(eye.has_value(), "curved camera eye missing");
    eye->y = std::nextafter(eye->y, std::numeric_limits<f32>::infinity());
    require(place_metal_ground_camera(runtime, *eye, sample.yaw, 0), "curved camera clearance rounding repair refused");
  }
  require(metal_ground_pitch(runtime) == 0, "horizontal curved camera tilted");
}

// Logs the requested camera beside the one really in place, as an event of slot 0, and so must run
// after the camera has been placed.
void record_camera(const MotionPass& pass, std::string_view kind, const Node& view) {
  const Runtime& runtime = pass.runtime;
  Node record = pass.recorder.event(kind, 0);
  if (pass.curve) {
    const CameraCurveSample sample = pass.curve->sample(pass.recorder.tick);
    json::put(record, "requested_curve_eye", scaled(eye_of(sample)));
    json::put(record, "requested_curve_yaw", json::millionths(sample.yaw));
    json::put(record, "requested_curve_pitch", json::millionths(sample.pitch));
  }
  json::put(record, "requested_view", view);
  json::put(record, "ground", json::boolean(metal_ground_view(runtime)));
  // With no ground eye, the "actual_" fields are left out and the clearance is not tested.
  if (const auto eye = metal_ground_eye(runtime)) {
    json::put(record, "actual_eye", scaled(*eye));
    json::put(record, "actual_pitch", json::millionths(metal_ground_pitch(runtime)));
    json::put(record, "actual_vertical_fov", json::millionths(metal_ground_fov(runtime)));
    const auto clearance = metal_ground_clearance(runtime);
    // This is also the only clearance test for an eye placed by stand_at_eye(). The finite test
    // refuses an infinite reading, which would pass the comparison.
    require(clearance && std::isfinite(*clearance) && *clearance >= eye_clearance,
            "ground camera terrain clearance missing");
    json::put(record, "actual_terrain_clearance", json::millionths(*clearance));
  }
  pass.recorder.observe(std::move(record));
}

}  // namespace

void apply_view(MotionPass& pass) {
  const auto& views = array(pass.fixture.document, "views");
  const u32 tick = pass.recorder.tick;
  // Views start on an exact match of their tick, so they must be listed in tick order and this
  // must run on every tick. A view whose tick is skipped would never start and would hold back
  // those after it.
  const bool begins = pass.next_view < views.size() && pass.fixture.tick_of(views[pass.next_view]) == tick;
  // A view without a curve is applied once, on its first tick; a curve moves the camera on each
  // tick until the next view begins.
  if (!begins && !pass.curve) return;
  pass.next_view += begins;
  // The index cannot fall below zero: either a view has just begun, or a curve is active, and a
  // curve is set only once a view has begun.
  const Node& view = views[pass.next_view - 1];
  if (begins) {
    const Node* curve = motion_document::present(view, "curve");
    // A view with no curve, or a null one, ends the curve before it.
    pass.curve = curve ? std::optional{read_curve(pass, view, *curve)} : std::nullopt;
  }

  prepare_metal_frame(pass.runtime);
  require(frame_painter(pass.runtime) == FramePainter::metal_view, "native Metal route unavailable");
  const bool ground = text(view, "kind") == "ground";
  // The camera mode is switched before an eye is placed, and the record comes last so that it
  // reads the final state.
  require(set_metal_ground_view(pass.runtime, ground), "native camera transition refused");
  if (pass.curve)
    stand_on_curve(pass.runtime, pass.curve->sample(tick));
  else if (ground)
    stand_at_eye(pass.runtime, view);
  record_camera(pass, begins ? "camera-transition" : "camera-curve-sample", view);
}

}  // namespace zq::app
