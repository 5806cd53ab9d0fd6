// A gamepad points, clicks and moves the camera.
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "checks/pad/pad-run.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::controls_check {
namespace {

using enum PadButton;

// From `from`, in `count` steps of `by`, after which the thumb is lifted.
void slide(PadRun& run, Side side, f32 from, f32 by, i32 count, pad_controls::PadPointer* model = nullptr,
           f32* modelled = nullptr) {
  // The thumb stays at mid height, so the slide is purely sideways.
  Vec2 thumb{from, 0.5f};
  run.touch(side, thumb);
  // The model is fed the same thumb places on the run's own clock, each after the game has had its
  // frame. A caller that passes model must pass modelled too, since the sum is written without a
  // test.
  if (model) model->touch_down(thumb, run.now_ns);
  run.step();
  for (i32 i = 0; i < count; ++i) {
    thumb.x += by;
    run.touch(side, thumb);
    if (model) *modelled += model->touch_move(thumb, run.now_ns).delta.x;
  }
  // The thumb leaves the pad where the slide ended, so no jump back to the centre is added to the
  // travel.
  run.lift(side, thumb);
}

// Runs a second PadPointer beside the game with the same settings and canvas, then compares the
// two distances. This shows that the pointer motion really passes through the dispatcher
// undistorted. Starting in the middle of the battlefield keeps the screen's edges from cutting the
// travel short.
void check_pointer_follows_model(PadRun& run) {
  run.point_at(run.overlay_centre(), "the battlefield's middle");
  expect(pointer_state(run.runtime).mouse,
         "the pad pointer's motion left match_pointer_known_ false (synthetic mouse events)");
  pad_controls::PadPointer model;
  const auto& layout = run.runtime.layout;
  model.configure(pad_settings(run.runtime), frame_point({layout.canvas_width, layout.canvas_height}), {});
  const f32 before = run.pointer().x;
  f32 modelled = 0;
  // Ten steps of 0.01 take the thumb from 0.3 to 0.4, a tenth of the pad.
  slide(run, Side::right, 0.3f, 0.01f, 10, &model, &modelled);
  const f32 travel = run.pointer().x - before;
  expect(travel > 0, "a slide to the right on the right trackpad did not move the pointer right");
  // The larger of 15 percent and 3 px is allowed: for 100 px modelled that is 15 px, for 10 px it
  // is 3.
  expect(std::abs(travel - modelled) <= std::max(0.15f * modelled, 3.f),
         "the right trackpad moved the pointer " + number_text(travel) + " px where the pad model moves it " +
             number_text(modelled) + " px");
}

// The camera is centred first so that it has room to scroll right. The pointer is brought to the
// last column and then pushed on by another 0.2 of the pad; on a canvas 1280 wide it must still
// rest at 1279.
void check_right_edge(PadRun& run) {
  run.centre_on_map();
  const i32 last_column = run.runtime.layout.canvas_width - 1;
  run.point_at({static_cast<f32>(last_column), run.overlay_centre().y}, "the screen's right edge");
  slide(run, Side::right, 0.5f, 0.02f, 10);
  expect(
      floored(run.pointer()).x == last_column,
      "the pad pointer pushed past the right edge does not rest on its outermost pixel, where the edge scroll reads it "
      "(at " +
          number_text(run.pointer().x) + ")");
  constexpr SDL_WindowFlags focus = SDL_WINDOW_INPUT_FOCUS | SDL_WINDOW_MOUSE_FOCUS;
  // Both kinds of focus are needed for the scroll to be run. If either is missing, the check ends
  // here with a note and not with a failure.
  if ((SDL_GetWindowFlags(run.runtime.sdl.window) & focus) != focus) {
    return run.notes.push_back(
        "K1: the window has no mouse focus under this video driver, so the edge's scroll was read from the pointer's "
        "place, not run");
  }
  expect(run.edge_scrolls(), "the pad pointer resting at the screen's right edge does not scroll the camera");
}

// Measures and does not judge: the distance goes into the notes. Six frames of 16 ms make the 96
// ms named there, and the turn is sent anew before each of them.
void note_gyro(PadRun& run) {
  run.set_pad_settings(ui::engine_settings::GyroPointer::always);
  run.point_at(run.overlay_centre(), "the battlefield's middle");
  const f32 before = run.pointer().x;
  for (i32 i = 0; i < 6; ++i) {
    run.deck.turn(0, 1);
    run.step();
  }
  run.notes.push_back("K1: with Gyro pointer Always, a turn to the left of 1.0 rad/s for 96 ms moved the pointer " +
                      number_text(run.pointer().x - before) + " px across" +
                      (run.deck.log.sensors_on ? "" : "; the game never turned the sensors on"));
}

}  // namespace

// The edge check comes after the hover check because it moves the camera, and the gyro comes last
// because it leaves Gyro pointer on Always.
void case_pointer(PadRun& run) {
  check_pointer_follows_model(run);
  run.point_at(run.unit_point(run.commander), "the commander");
  expect(pointer_state(run.runtime).cursor_unit == run.commander,
         "the pad pointer resting on the commander does not hover it");
  expect(!run.selected(run.commander), "the pad pointer selected the commander with no click");
  check_right_edge(run);
  note_gyro(run);
}

void case_click(PadRun& run) {
  const std::pair<PadButton, std::string> buttons[] = {
      {r2, "R2 with the pointer"}, {south, "A with the pointer"}, {right_trackpad, "a press of the right trackpad"}};
  for (const auto& [button, name] : buttons) {
    // Cleared on each round, or the commander selected by one button would let the next one pass.
    run.select_alone(0);
    run.point_at(run.unit_point(run.commander), "the commander");
    // A press of the trackpad needs a thumb resting on it, and point_at() has lifted the thumb by
    // now.
    if (button == right_trackpad) run.touch(Side::right, trackpad_centre);
    run.press(button);
    run.lift(Side::right);
    expect(run.selected(run.commander), name + " on the commander did not select it");
  }
  const auto [one, two, three] = run.troopers;
  // All three have to be in view before the double press that is to select them together.
  run.look_at_units({one, two, three});
  run.select_alone(0);
  run.step();
  run.point_at(run.unit_point(one), "a Trooper");
  // tap() and 60 ms, not press(), whose wait of 400 ms would turn the two presses into single
  // clicks.
  run.tap(r2);
  run.step(60);
  run.press(r2);
  expect(run.selected({one, two, three}, {run.commander}),
         "two R2 presses on a Trooper did not select every Trooper (a click of 2)");
}

void case_pad_box(PadRun& run) {
  const auto [one, two, three] = run.troopers;
  run.look_at_units({one, two, three});
  run.step();
  // Worked out after the camera has moved and a frame has passed, since the corners are places on
  // the screen.
  const auto [from, to] = run.box_around({one, two});
  run.point_at(from, "a box's first corner");
  // R2 stays down while point_at() lifts the thumb and sets it down again on a long way, so the
  // box has to outlast those lifts.
  run.down(r2);
  run.point_at(to, "a box's far corner");
  run.up(r2);
  run.step();
  expect(run.selected({one, two}, {three, run.commander}),
         "R2 held while the pointer crossed two Troopers did not box both alone");
}

// L2 means something else in each part: it clears the selection, takes back an armed command while
// keeping the selection, and removes one unit from a factory's queue when the pointer is on a
// build button.
void case_right_button(PadRun& run) {
  run.select_alone(run.commander);
  run.point_at(run.ground_beside(run.commander, 0, -96), "open ground");
  run.press(l2);
  expect(!run.any_selected(), "L2 on the battlefield did not clear the selection (left-click interface)");

  run.select_alone(run.troopers[0]);
  run.require(arm_match_command(run.runtime, "MOVE", false), "MOVE could not be armed");
  run.press(l2);
  expect(run.armed() == OrderCommand::click && run.selected(run.troopers[0]),
         "L2 did not take back the armed MOVE alone");

  run.begin_with_empty_lab();
  // Queued through the HUD directly, so L2 is the one pad button this part depends on. From two
  // Troopers one must be left, which tells "take one off" from "clear the queue".
  for (i32 i = 0; i < 2; ++i) activate_match_hud(run.runtime, run.build_button("ARMPW"), true);
  run.require(run.queued_troopers() == 2, "the lab did not queue two Troopers");
  run.point_at_button("ARMPW");
  run.press(l2);
  expect(run.queued_troopers() == 1, "L2 on the ARMPW build button did not take one off the lab's queue");
  run.empty_lab();
}

// Gives one Trooper three moves by pad, then the same three by mouse, and compares the queues. The
// match is paused so that the orders do not run off in between.
void case_pad_same_as_mouse(PadRun& run) {
  const u16 trooper = run.begin_paused_with_trooper();
  FramePoint points[] = {run.ground_beside(trooper, 0, -96), run.ground_beside(trooper, -96, -96),
                         run.ground_beside(trooper, -96, 96)};
  const char* names[] = {"a ground point", "a second ground point", "a third ground point"};
  for (FramePoint& point : points) {
    run.click_at(point, names[&point - points]);
    // point_at() may stop up to 1.5 px short of its target. Keeping the place really clicked makes
    // the mouse click on the same spot.
    point = run.pointer();
    // R4 goes down after the first click, so that one replaces the orders and the later ones are
    // queued, like the plain click and the Shift clicks below.
    run.down(r4);
  }
  run.up(r4);
  const Queue by_pad = run.queue_of(trooper);
  const auto selection = selected_local_ids(run.runtime);

  // The pad's orders are removed and the Trooper is selected afresh, so both rounds start alike.
  // The pad's queue and selection have been copied by now.
  stop_orders(run.match(), trooper);
  run.begin_with(trooper);
  for (const FramePoint& point : points) run.mouse_click(point, &point == points ? SDL_KMOD_NONE : SDL_KMOD_LSHIFT);
  const Queue by_mouse = run.queue_of(trooper);
  // The mouse is the measure here, so its own result has to be right before the two are compared.
  run.require(by_mouse.size() == 3, "the mouse's clicks did not queue three moves");
  expect(same_orders(by_pad, by_mouse),
         "R2 and R4 gave " + queue_text(by_pad) + " where the same mouse clicks give " + queue_text(by_mouse));
  expect(selection == selected_local_ids(run.runtime),
         "the pad's clicks left another selection than the same mouse clicks");
}

void case_camera(PadRun& run) {
  run.centre_on_map();
  MapPoint before = run.camera();
  run.push_stick(Side::left, {0.9f, 0});
  expect(run.camera().x > before.x, "the left stick pushed right did not pan the camera right");
  run.push_stick(Side::right, {0, -0.9f});
  expect(match_camera(run.runtime).target_zoom > run.start_zoom, "the right stick pushed up did not zoom in");

  // Undoes the zoom of the stick check, and the camera is centred and read again before each of
  // the following moves.
  run.set_zoom(run.start_zoom);
  run.centre_on_map();
  before = run.camera();
  // The thumb goes from 0.3 to 0.7. The map follows it to the right, so the camera itself moves
  // left.
  slide(run, Side::left, 0.3f, 0.05f, 8);
  expect(run.camera().x < before.x, "a slide right on the left trackpad did not drag the map with the thumb");

  run.centre_on_map();
  before = run.camera();
  // The place touched matters, not a movement: the lower right of the pad stands for the lower
  // right of the minimap.
  run.touch(Side::left, {0.85f, 0.85f});
  run.hold(left_trackpad);
  expect(run.camera().x > before.x && run.camera().y > before.y,
         "a held press of the left trackpad's lower right did not put the camera on the minimap's lower right");
}

}  // namespace zq::app::controls_check
