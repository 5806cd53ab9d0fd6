// Fingers move and zoom the camera.
#include "app/core/options/options.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/view/radar.h"
#include "base/scoped-value.h"
#include "checks/touch/touch-run.h"

namespace zq::app::controls_check {
namespace {

// Takes the camera's map position with its fractional offset, then adds the point's distance from
// the battlefield's corner divided by the zoom. At zoom 2, a point 100 canvas pixels right of the
// corner lies 50 map pixels right of the view's left edge. The pinch cases call it before and
// during a gesture and compare the two answers.
FramePoint map_point_under(TouchRun& run, FramePoint point) {
  const MapPoint view = view_camera(run.runtime), corner = battlefield_corner(run.runtime.layout);
  const FinePoint offset = view_offset(run.runtime);
  return FramePoint{static_cast<f32>(view.x + offset.x), static_cast<f32>(view.y + offset.y)} +
         (point - frame_point({corner.x, corner.y})) * (1 / match_camera(run.runtime).zoom);
}

// Two fingers 80 points apart travel and spread; `look` is called while they are still down.
void move_pair(TouchRun& run, FramePoint centre, FramePoint travel, f32 spread, const std::function<void()>& look) {
  // Half the gap between the fingers, in canvas pixels: at density 2 each finger lies 80 pixels
  // from the centre.
  const FramePoint half{40 * run.density, 0};
  const u64 left = run.put_down(centre - half), right = run.put_down(centre + half);
  run.step();
  for (i32 i = 1; i <= 8; ++i) {
    // Runs from 1/8 to exactly 1, so the last move ends on the full travel and spread. With a
    // spread of 2 each finger goes from 40 to 80 points from the middle, a gap of 160.
    const f32 part = static_cast<f32>(i) / 8;
    const FramePoint middle = centre + travel * part, apart = half * (1 + (spread - 1) * part);
    const bool left_first = i % 2 == 0;  // whichever the system reports first
    if (left_first) run.move(left, middle - apart);
    run.move(right, middle + apart);
    if (!left_first) run.move(left, middle - apart);
    const MatchCamera& camera = match_camera(run.runtime);
    // Compared exactly, and only once both fingers have moved, because between the two moves the
    // pair is half updated.
    expect(camera.zoom == camera.target_zoom, "a pinch eased the zoom: the zoom and its target moved apart in a frame");
    run.step();
  }
  look();
  run.step(400);  // or they would fling the map
  run.lift(left);
  run.lift(right);
  run.step();
}

// Removes the other reasons for drawing, asks the pacing for its next wait and tells whether that
// wait is for events. The writes to last_input and view_moved stay in place after the return.
bool frame_idles(TouchRun& run) {
  // Nothing but the finger is to keep it busy.
  const base::ScopedValue attended{run.runtime.options.unattended, false};
  const base::ScopedValue paused{run.paused(), true};
  frame_clock(run.runtime).last_input = 0;
  run.runtime.state.view_moved = false;
  pace_next_frame(run.runtime, run.running);
  return frame_clock(run.runtime).wait == frame_pacing::FrameWait::events;
}

// Asks the pacing twice, with the finger down and again after the lift. The second answer is the
// baseline: if the pacing does not idle even without a finger, the first answer proves nothing,
// and a note says so.
void check_resting_finger(TouchRun& run) {
  const auto& layout = run.runtime.layout;
  FramePoint edge = frame_point({layout.canvas_width - 1, layout.top_bar_height + 4});
  // Goes down the last pixel column in steps of 4 until no control is in the way. The requirement
  // inside bounds the search at the canvas's bottom.
  for (; !run.clear_ground(edge, false); edge.y += 4) {
    run.require(edge.y < static_cast<f32>(layout.canvas_height),
                "found no point on the right edge clear of the controls");
  }
  const u64 finger = run.put_down(edge);
  run.step();
  expect(touch_finger_count(run.runtime) == 1, "a resting finger is not counted (touch_finger_count)");
  expect(!run.edge_scrolls(), "a finger resting at the window's edge edge-scrolled");
  const bool idled = frame_idles(run);
  run.lift(finger);
  run.step();
  if (!frame_idles(run)) {
    run.notes.push_back("case 12: the frame pacing never idles here; the resting finger's rate was not compared");
  }
  expect(!idled, "the frame pacing let a frame idle while a finger rested");
  expect(touch_finger_count(run.runtime) == 0, "a lifted finger is still counted");
}

}  // namespace

void case_pinch_and_pan(TouchRun& run) {
  // A reference, so the checks inside the lambdas read the zoom as it is at that moment.
  const f32& zoom = match_camera(run.runtime).zoom;
  run.set_zoom(1);
  run.centre_on_map();
  const FramePoint centre = run.open_ground(run.overlay_centre());
  FramePoint under = map_point_under(run, centre);
  move_pair(run, centre, {}, 2, [&] {
    expect(zoom > 1.2f, "pinching out did not zoom in");
    expect(near(map_point_under(run, centre), under, 1),
           "the map pixel under the pinch's centre moved more than one map pixel");
  });

  // The zoom is left as the first pinch made it, which is why the next check has to multiply by
  // it.
  run.centre_on_map();
  const MapPoint before = run.camera();
  move_pair(run, centre, FramePoint{-120, -60} * run.density, 1, [&] {
    // Turns the camera's way from map pixels into canvas pixels and then into parts of 120 points.
    // Fingers going 120 points left and 60 up should give 1 and 0.5, since the camera goes the
    // opposite way; the check asks for more than 0.6 and 0.3.
    const FramePoint moved =
        frame_point({run.camera().x - before.x, run.camera().y - before.y}) * (zoom / (120 * run.density));
    expect(moved.x > 0.6f && moved.y > 0.3f, "a two-finger drag did not pan the camera with the fingers");
  });

  run.set_zoom(1);
  run.centre_on_map();
  under = map_point_under(run, centre);
  const FramePoint travel = FramePoint{60, 40} * run.density;
  move_pair(run, centre, travel, 1.5f, [&] {
    expect(near(map_point_under(run, centre + travel), under, 2),
           "a pinch with a pan did not keep the map pixel under the first centroid under the last");
  });
}

void case_minimap(TouchRun& run) {
  run.begin_with(run.commander);
  const Rect radar = run.runtime.radar.make().canvas;
  expect(radar.width > 8 && radar.height > 8, "the minimap is not drawn", lane::phone);
  // Gives a point on the minimap's diagonal, count quarters of the way, at a pixel's middle. With
  // x 10 and width 100, quarters(1) has x 35.5 and quarters(3) has 85.5.
  const auto quarters = [&radar](i32 count) {
    return frame_point({radar.x + radar.width * count / 4, radar.y + radar.height * count / 4}) +
           FramePoint{0.5f, 0.5f};
  };
  run.centre_on_map();
  const MapPoint before = run.camera();
  run.tap(quarters(1));
  expect(run.camera() != before, "a tap on the minimap did not move the camera");
  expect(run.queue_of(run.commander).empty() && run.selected(run.commander),
         "a tap on the minimap with no order armed gave an order");

  run.require(arm_match_command(run.runtime, "MOVE", false) && run.armed() == OrderCommand::move,
              "MOVE could not be armed for the commander");
  // Worked out before the tap, so the expected place cannot depend on what the tap does to the
  // view.
  const FixedVec3 wanted = run.ground_under(quarters(3), "the minimap has no map point under the test point");
  run.tap(quarters(3));
  const Queue queue = run.queue_of(run.commander);
  expect(!queue.empty() && queue[0].kind == ground_move && same_place(queue[0].point, wanted),
         "a tap on the minimap with MOVE armed did not move the commander there");
}

void case_edges(TouchRun& run) {
  run.centre_on_map();
  check_resting_finger(run);
  const auto& layout = run.runtime.layout;
  const FramePoint from = run.open_ground(run.overlay_centre());
  // Starts 16 points above the bottom bar: a canvas 1000 high with a bar of 30 at density 2 gives
  // y 938. The loop then goes right by 8 until no control covers the point.
  FramePoint band{from.x, static_cast<f32>(layout.canvas_height - layout.bottom_bar_height) - 16 * run.density};
  for (; covers(run.frame(), floored(band)); band.x += 8) {
    run.require(band.x + 16 < static_cast<f32>(layout.canvas_width), "found no point in the bottom edge band");
  }
  const i32 before = run.camera().y;
  run.begin_drag(from, band);
  run.step(50, 10);
  expect(run.camera().y > before, "a box dragged into the bottom edge band did not scroll the camera down");
}

void case_phone_zoom(TouchRun& run) {
  // The target is watched rather than the zoom itself, which may still be on its way there. As a
  // reference it shows the new value after each tap, while before and closer are copies to compare
  // with.
  const f32& target = match_camera(run.runtime).target_zoom;
  const f32 before = target;
  run.tap(Control::zoom_in, "zoom +");
  const f32 closer = target;
  expect(closer > before, "zoom + did not raise the zoom target");
  run.tap(Control::zoom_out, "zoom -");
  expect(target < closer, "zoom - did not lower the zoom target");
}

}  // namespace zq::app::controls_check
