// Smooth panning: the accelerated view glides between the map's pixels, and pointer and zoom keep to what is drawn.
#include <algorithm>
#include <cmath>
#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/render.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "checks/frames/picture-shift.h"
#include "checks/render-tiers/tier-cases.h"
#include "checks/render-tiers/tier-check.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// Room for floating-point error when places on the map are compared; it is far below anything that
// could be seen on screen.
constexpr f64 rounding = 1e-9;
constexpr i32 run_steps = 25;  // of which the first is not measured

// The text is put together before the call even when the condition holds, so whatever it reads,
// such as run.largest(), must be valid in both cases.
void expect(bool holds, const std::string& text) {
  if (!holds) fail_render_tiers("smooth panning: " + text);
}

// One scroll as measured. The motions are taken from the pictures, the drawn error from the view's
// own numbers. A run without room has direction 0 and no motions, and must not be asked for
// largest or spread, since the maximum of an empty range is undefined.
struct ScrollRun {
  i32 direction = 0;         // 0: the map has no room for it
  std::vector<f64> motions;  // of each frame, in screen pixels
  f64 total = 0;
  i32 camera = 0;       // whole map pixels
  f64 drawn_error = 0;  // of any step, in map pixels
  bool overshoot = false;

  // The largest motion counts either way: for motions of -2 and 1 this is 2, while the spread is
  // 3.
  f64 largest() const { return std::max(std::ranges::max(motions), -std::ranges::min(motions)); }
  f64 spread() const { return std::ranges::max(motions) - std::ranges::min(motions); }
  // Two decimals each with a space between, such as "0.50 0.75".
  std::string motions_text() const {
    std::string text;
    for (const f64 motion : motions) {
      char number[32];
      std::snprintf(number, sizeof number, "%s%.2f", text.empty() ? "" : " ", motion);
      text += number;
    }
    return text;
  }
};

// The cases of smooth panning, all working on the one match behind the check. The object holds no
// state of its own: camera, offset and pointer live in the runtime, so each case begins with
// start_at, directly or through scroll_run. Being const does not keep a method from moving the
// view.
class Panning {
 public:
  explicit Panning(const TierCheck& check) : check_(check), runtime_(check.runtime) {}

  // At zoom 2.5 a frame's 0.575 screen pixels are 0.23 map pixels. The accelerated view has to
  // glide by that much, while the standard one stands still and then jumps a whole map pixel, 2.5
  // on screen, hence the demand for a motion of at least 2. Over 25 steps both cameras go 5.75 map
  // pixels, cut to 5.
  void magnified_scroll() const {
    constexpr f32 zoom = 2.5f;
    constexpr f64 speed = 0.575;
    if (!accelerated_scroll(zoom, speed, ScalingKind::magnified, 3.5).direction) return;
    const ScrollRun run = standard_scroll(zoom, speed);
    expect(run.largest() >= 2, "the standard tier's scroll at zoom 2.5 did not step whole map pixels");
    expect(run.camera == camera_steps(zoom, speed),
           "the standard tier's camera at zoom 2.5 did not keep the scroll's rate");
  }

  // At zoom 0.5 a frame's 0.25 screen pixels are half a map pixel, and the camera goes 12 of the
  // 12.5 map pixels in 25 steps. The standard run at the end is only reported, not judged.
  void reduced_scroll() const {
    const ScrollRun run = accelerated_scroll(0.5f, 0.25, ScalingKind::reduced, 1.5);
    if (!run.direction) return;
    expect(run.spread() <= 0.25, "the frames at zoom 0.5 did not move evenly");
    standard_scroll(0.5f, 0.25);
  }

  // The view scrolls sideways for two frames, then downwards as well. The y axis joins while the
  // shared scroll is already partway through a map pixel, so it may lag at first, but must neither
  // jump nor run backwards. It depends on the accelerated tier being on already.
  void second_axis() const {
    constexpr f64 zoom = 2.5, speed = 0.575;
    constexpr i32 room = 7, lead = 2;
    start_at(zoom);
    ScrollRun run;
    run.direction = direction_with_room(room);
    // The second axis only goes down, so room is needed below and on one side. The 18 frames cover
    // 18 * 0.23 = 4.14 map pixels, well within the 7 asked for.
    if (!run.direction ||
        view_camera(runtime_).y + visible_map_size(runtime_).height + room > shown_map_size(runtime_).height)
      return tell_render_tiers("the map leaves no room to join a scroll at zoom 2.5");
    render(runtime_);
    for (i32 frame = 0; frame < lead; ++frame) scroll(run.direction, 0, speed);
    const MapPoint first = view_camera(runtime_);
    bool joined = false;
    for (i32 frame = 0; frame < 16; ++frame) {
      const f64 before = drawn_position().y;
      scroll(run.direction, 1, speed);
      const f64 step = drawn_position().y - before;
      run.motions.push_back(zoom * step);
      run.overshoot |= step < -rounding;
      // The error is measured only after the y camera has stepped. As joined is updated below this
      // line, the frame with the step itself is left out, and from the next one on each step must
      // be 0.23 map pixels.
      if (joined) run.drawn_error = std::max(run.drawn_error, std::abs(step - speed / zoom));
      joined = view_camera(runtime_).y != first.y;
    }
    tell_render_tiers("a second axis joining the scroll at zoom 2.5 after ", lead, " frames: largest ", run.largest(),
                      ", then within ", run.drawn_error, " map pixels of the scroll's place; ", run.motions_text());
    expect(run.largest() <= 1 && !run.overshoot, "a second axis joining the scroll at zoom 2.5 moved " +
                                                     std::to_string(run.largest()) + " screen pixels in a frame");
    expect(joined && run.drawn_error <= rounding,
           "the joining axis did not follow the scroll's place from its camera's step");
    // The y camera always moves down, while x may go left. Multiplying by the direction makes the
    // two comparable: 4 to the left and 4 down gives -4 * -1 = 4.
    const MapPoint last = view_camera(runtime_);
    expect(last.y - first.y == (last.x - first.x) * run.direction,
           "the cameras of a scroll on both axes did not step together");
  }

  // A view moved by a fraction of a map pixel must take the pointer along. The picture's shift and
  // the pointer's first hit on the unit are measured before and after the same small scroll, and
  // both have to come to 3 screen pixels.
  void pointer_between_pixels() const {
    start_at(4);
    // The unit chosen when the match cases began may have died in the fight, so another local one
    // can take its place.
    const u16 unit = match_unit_present(runtime_, check_.unit) ? check_.unit : first_local_unit(runtime_);
    expect(unit, "the match has no local unit left to pick");
    center_camera_on_unit(runtime_, unit);
    const LumaPicture before = picture();
    expect(output().world_scaling.kind == ScalingKind::magnified, "zoom 4 was not magnified by the card");
    const MapPoint camera = view_camera(runtime_);
    const auto at = unit_on_canvas(runtime_, unit);
    const std::optional<i32> first = first_pick(unit, at);
    expect(first.has_value(), "the pointer found the unit nowhere near where it is drawn");
    const MapPoint reach = game_view_reach();

    // Three screen pixels at zoom 4 are 0.75 map pixels. That is less than one, so the camera
    // stays put and the offset carries it all.
    scroll_match_view(runtime_, 1, 0, 3);
    expect(view_camera(runtime_) == camera && view_offset(runtime_).x == 0.75,
           "a scroll of three quarters of a map pixel did not move the view between map pixels");
    const LumaPicture after = picture();
    expect(output().scene_phase.x == 0.75, "the frame did not draw the view between map pixels");
    const f64 shift = shift_of(after, before, 4, 0);
    // Both picks scan the same columns around the same place, so their difference is how far left
    // the unit has moved for the pointer.
    const i32 sooner = *first - first_pick(unit, at).value_or(0);
    tell_render_tiers("at zoom 4 a view 0.75 map pixels on is drawn ", shift,
                      " screen pixels left, and the pointer first finds the unit ", sooner, " pixels left");
    expect(std::abs(shift - 3) <= 0.5, "the view between map pixels was not drawn where it lies");
    expect(sooner == 3, "the pointer does not pick the unit where it is drawn");
    expect(game_view_reach() == reach, "the pointer does not find the game view up to the battlefield's edge");
    // Forty points from (131, 34) to (248, 112) go from the game's screen to the canvas and back
    // while the view still stands between map pixels.
    for (i32 k = 0; k < 40; ++k) {
      const MapPoint point{131 + 3 * k, 34 + 2 * k};
      expect(game_point(game_screen_canvas(runtime_, point)) == point,
             "the game's screen and the canvas do not map back to each other");
    }
  }

  // A zoom to the zoom that the view already has.
  void zoom_anchor(f64 offset, bool wheel) const {
    constexpr f32 zoom = 4;
    const std::string mode = wheel ? "the wheel" : "the ease about the centre";
    start_at(zoom);
    render(runtime_);
    const MapPoint camera = view_camera(runtime_);
    // The y axis joins in only if the camera's place allows an offset that large there; the
    // comparison yields 1 or 0 as the direction. For an offset of 0.3 the distance is 4 * 0.3 =
    // 1.2 screen pixels.
    scroll(1, most_view_offsets(runtime_, camera).y >= offset, zoom * offset);
    expect(view_camera(runtime_) == camera && view_offset(runtime_).x == offset,
           "a scroll of under a map pixel did not move the view between map pixels");

    const FinePoint before = drawn_position();
    const Area field = battlefield_area(runtime_);
    if (wheel) {
      // The anchor lies near the middle of the battlefield, and always one pixel past a multiple
      // of 4 from its edge. A width of 1000 gives 1000 / 8 * 4 = 500, and | 1 makes it 501.
      handle_match_zoom(runtime_, 1, static_cast<f32>(field.x + (field.width / 8 * 4 | 1)),
                        static_cast<f32>(field.y + (field.height / 8 * 4 | 1)));
    } else {
      zoom_about_centre(runtime_, zoom);
    }
    step_match_zoom(runtime_);
    render(runtime_);
    expect(match_camera(runtime_).zoom == zoom, "a zoom to the zoom it was at changed the zoom");
    // The zoom is unchanged, so a shift of the drawn view is also the shift of the point under the
    // anchor, here turned into screen pixels.
    const FinePoint moved{zoom * (drawn_position().x - before.x), zoom * (drawn_position().y - before.y)};
    tell_render_tiers("at zoom 4 with the view ", offset, " map pixels on, ", mode,
                      " moved the point under its anchor ", moved.x, ", ", moved.y, " screen pixels");
    const MapPoint now = view_camera(runtime_);
    // Each axis is judged alone: where the camera kept its place, the drawn point may move by one
    // screen pixel at most. The wheel has to leave the camera alone on both axes, so for it the
    // limit holds on both.
    expect((now.x != camera.x || std::abs(moved.x) <= 1) && (now.y != camera.y || std::abs(moved.y) <= 1),
           mode + " moved the point drawn under its anchor");
    expect(!wheel || now == camera, mode + " at the nearest zoom moved the camera");
  }

 private:
  const AcceleratedOutput& output() const { return accelerated_output(runtime_); }
  LumaPicture picture() const { return luma_of(check_.card_frame()); }
  // The cast drops the fraction, as the camera only steps once a whole map pixel has been
  // gathered.
  static i32 camera_steps(f32 zoom, f64 speed) { return static_cast<i32>(run_steps * speed / zoom); }

  // The camera is read as it is now, but the phase is that of the last frame drawn, so a frame has
  // to be drawn after a scroll before this is asked.
  FinePoint drawn_position() const {
    const MapPoint camera = view_camera(runtime_);
    return {camera.x + output().scene_phase.x, camera.y + output().scene_phase.y};
  }

  // Setting the zoom also centres the camera on the unit. What an earlier scroll left over is
  // cleared, or the first step would come too soon and the counts of camera steps would be off. No
  // frame is drawn here.
  void start_at(f32 zoom) const {
    check_.set_zoom(zoom);
    match_camera(runtime_).scroll_remainder = 0;
    match_camera(runtime_).offset = {};
  }

  void scroll(i32 dx, i32 dy, f64 distance) const {
    scroll_match_view(runtime_, dx, dy, distance);
    render(runtime_);
  }

  // Right is preferred. With the camera at 100, 512 visible and a room of 8, a shown width of 640
  // gives 1, since 620 fits; with 616 it does not, but there are 100 to the left, so -1.
  i32 direction_with_room(i32 room) const {
    const i32 x = view_camera(runtime_).x;
    if (x + visible_map_size(runtime_).width + room <= shown_map_size(runtime_).width) return 1;
    return x >= room ? -1 : 0;
  }

  // The way is the shift expected at most. The border cut from the battlefield is wider than the
  // way + 5 handed on as the search range: at zoom 2.5 with no way it is 5 + 9 = 14 against 5.
  f64 shift_of(const LumaPicture& now, const LumaPicture& before, f32 zoom, i32 way) const {
    const i32 inset = way + static_cast<i32>(std::ceil(2 * zoom)) + 9;
    return picture_shift(now, before, battlefield_area(runtime_).grown(-inset), pointer_square(runtime_), way + 5);
  }

  // The first scroll only sets the starting picture, so 24 motions come out of 25 steps. Room is
  // asked for the whole run and 2 map pixels more: at zoom 2.5 that is 6 + 2 = 8. Without it the
  // run comes back empty.
  ScrollRun scroll_run(f32 zoom, f64 speed) const {
    start_at(zoom);
    ScrollRun run;
    run.direction = direction_with_room(static_cast<i32>(std::ceil(run_steps * speed / zoom)) + 2);
    if (!run.direction) return run;
    const i32 first_camera = view_camera(runtime_).x;
    render(runtime_);
    scroll_match_view(runtime_, run.direction, 0, speed);
    const LumaPicture first = picture();
    LumaPicture last = first;
    for (i32 step = 1; step < run_steps; ++step) {
      const f64 before = drawn_position().x;
      scroll_match_view(runtime_, run.direction, 0, speed);
      LumaPicture now = picture();
      const f64 drawn = run.direction * (drawn_position().x - before);
      run.drawn_error = std::max(run.drawn_error, std::abs(drawn - speed / zoom));
      run.overshoot |= drawn > speed / zoom + rounding || drawn < -rounding;
      // Multiplied by the direction, a motion is positive when the view goes the way of the
      // scroll, to the left as well.
      run.motions.push_back(run.direction * shift_of(now, last, zoom, 0));
      last = std::move(now);
    }
    // The first and last pictures are compared directly, so that small errors of the single
    // motions do not add up. The total covers 24 steps, but the camera's count below covers all
    // 25, as its start was read before the first scroll.
    run.total = run.direction * shift_of(last, first, zoom, static_cast<i32>(std::ceil(run_steps * speed)));
    run.camera = run.direction * (view_camera(runtime_).x - first_camera);
    return run;
  }

  static void tell_run(const ScrollRun& run, f32 zoom, f64 speed, const char* tier) {
    tell_render_tiers("a scroll of ", speed, " screen pixels a frame at zoom ", zoom, ", ", tier, ": largest ",
                      run.largest(), ", spread ", run.spread(), ", over the run ", run.total, " of ",
                      (run_steps - 1) * speed, ", the camera ", run.camera, " map pixels, the drawn view within ",
                      run.drawn_error, " map pixels of the scroll's place; ", run.motions_text());
  }

  // Going left the view first has to catch up with the camera, which stands left of it.
  ScrollRun accelerated_scroll(f32 zoom, f64 speed, ScalingKind kind, f64 leftward_slack) const {
    const std::string at = "at zoom " + zoom_text(zoom);
    check_.set_accelerated(true);
    const ScrollRun run = scroll_run(zoom, speed);
    if (!run.direction) {
      tell_render_tiers("the map leaves no room to scroll ", at);
      return run;
    }
    // A magnified view must have its overlay active, and a reduced one must not.
    const bool magnified = kind == ScalingKind::magnified, rightwards = run.direction > 0;
    expect(output().world_scaling.kind == kind && output().overlay_active == magnified,
           "zoom " + zoom_text(zoom) +
               (magnified ? " was not magnified by the card" : " was not reduced by the area pass"));
    tell_run(run, zoom, speed, "accelerated");
    expect(run.largest() <= 1, "a frame " + at + " moved " + std::to_string(run.largest()) + " screen pixels");
    expect(!run.overshoot && (!rightwards || run.drawn_error <= rounding),
           "the view drawn " + at + " did not follow the scroll's exact place");
    // At zoom 2.5 the 24 measured steps should come to 13.8 screen pixels. Rightwards 1 may be
    // missing; leftwards the slack adds one map pixel as it shows on screen, so 2.5 + 1 = 3.5 here
    // and 0.5 + 1 = 1.5 at zoom 0.5.
    expect(std::abs(run.total - (run_steps - 1) * speed) <= (rightwards ? 1 : leftward_slack),
           "the view " + at + " did not keep the scroll's rate");
    expect(run.camera == camera_steps(zoom, speed),
           "the camera " + at + " did not step whole map pixels at the scroll's rate");
    return run;
  }

  // Call this only after accelerated_scroll has found room at the same zoom and speed, because
  // tell_run takes the maximum of the motions. The accelerated tier is on again afterwards, which
  // second_axis and the later cases count on.
  ScrollRun standard_scroll(f32 zoom, f64 speed) const {
    check_.set_accelerated(false);
    const ScrollRun run = scroll_run(zoom, speed);
    tell_run(run, zoom, speed, "standard");
    check_.set_accelerated(true);
    return run;
  }

  // Coming from the left.
  std::optional<i32> first_pick(u16 unit, present::world_renderer::ScreenPoint at) const {
    // The pointer goes column by column from 96 left of the place to 96 right of it and stops at
    // the first hit. It is parked again in either case, so that it does not stay over the unit for
    // the next picture.
    std::optional<i32> found;
    for (i32 x = at.x - 96; x <= at.x + 96 && !found; ++x) {
      move_check_pointer(runtime_, static_cast<f32>(x), static_cast<f32>(at.y));
      if (pointer_state(runtime_).cursor_unit == unit) found = x;
    }
    park_pointer(runtime_);
    return found;
  }

  MapPoint game_point(MapPoint canvas) const {
    return game_screen_point(runtime_, static_cast<f32>(canvas.x), static_cast<f32>(canvas.y));
  }

  // The battlefield's columns and rows from which the pointer reaches into the game's own view.
  MapPoint game_view_reach() const {
    // The view has to be bound before its rectangle is read. Columns are then counted along the
    // middle row and rows along the middle column, each comparison adding 1 or 0.
    bind_match_view(runtime_);
    const auto& view = runtime_.view->view_rect;
    const Area field = battlefield_area(runtime_);
    MapPoint reach;
    for (i32 x = 0; x < field.width; ++x) reach.x += game_point({field.x + x, field.y + field.height / 2}).x <= view[2];
    for (i32 y = 0; y < field.height; ++y) reach.y += game_point({field.x + field.width / 2, field.y + y}).y <= view[3];
    return reach;
  }

  // Held by reference, so the check has to outlive this object.
  const TierCheck& check_;
  Runtime& runtime_;
};

}  // namespace

// The pointer is parked before any picture is taken. The magnified scroll comes first and leaves
// the accelerated tier on, which the second axis case needs and does not see to itself.
void check_smooth_panning(const TierCheck& check) {
  expect(check.runtime.match != nullptr, "needs a match");
  park_pointer(check.runtime);
  const Panning panning{check};
  panning.magnified_scroll();
  panning.second_axis();
  panning.reduced_scroll();
  panning.pointer_between_pixels();
  for (const f64 offset : {0.3, 0.9})
    for (const bool wheel : {true, false}) panning.zoom_anchor(offset, wheel);
  tell_render_tiers(
      "the accelerated tier's view moves at most a pixel a frame between map pixels, the pointer picks what is drawn, "
      "and a zoom holds what is drawn under its anchor");
}

}  // namespace zq::app
