// Who presses twice where once was enough meant nothing that the first press has brought.
#include "app/controls/touch/made-input.h"
#include "app/core/window/sdl-start.h"
#include "app/files/user-folder/player-folder.h"
#include "app/program/frame.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/saves/save-match.h"
#include "base/measures.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/pad/pad-run.h"
#include "checks/synthetic-clicks.h"
#include "checks/touch/touch-run.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/frontend/save-paths.h"
#include "windowed-game.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

namespace {

// The order counts: the first test takes everything from pad onwards as a press that goes to the
// focused button, and tabs to it first.
enum class Press { mouse, finger, pad, space };

// Mouse events carry window coordinates, while the menus are laid out on the renderer's canvas.
FramePoint on_window(Runtime& runtime, FramePoint at) {
  SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, at.x, at.y, &at.x, &at.y);
  return at;
}

// Looks the button up on the screen that is there now. The throw ends the test at once if an
// earlier click has led to a screen without it.
FramePoint middle_of_button(Runtime& runtime, const char* name) {
  const auto* button = widget(runtime, name);
  if (!button) throw std::runtime_error(std::string{"no button "} + name);
  const auto& place = button->common;
  return on_window(runtime, frame_point({place.xpos + place.width / 2, place.ypos + place.height / 2}));
}

// Moves, presses and releases with the given click count. The sink decides whether the events are
// handled at once or wait in SDL's queue.
void send_click(Runtime& runtime, FramePoint at, u8 clicks, const std::function<void(SDL_Event)>& sink) {
  for (const u32 type : {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
    SDL_Event event = made_mouse_event(type, 0, at, SDL_BUTTON_LEFT, clicks);
    // SDL's motion and button events have the window's id at the same place, so this serves all
    // three types.
    event.button.windowID = SDL_GetWindowID(runtime.sdl.window);
    sink(event);
  }
}

// Both clicks go to the same point, counted 1 and 2 as the system would count them. The 60 ms
// after the first let the next screen or dialog come up under the second.
void double_click(ControlsRun& run, FramePoint at) {
  for (const u8 clicks : {u8{1}, u8{2}}) {
    send_click(run.runtime, at, clicks, [&](const SDL_Event& event) { run.dispatch(event); });
    run.step(60);
  }
}

std::string panels() {
  std::string names;
  for (const auto& dialog : ui::frontend_dialogs::open_dialogs()) names += dialog.name + " ";
  return names;
}

// Counts the units of player 0 whose first order is a move over ground, which is what a stray
// click in a match would give them. The order is read only once queue_records has returned
// something other than zero.
auto sent_off(Runtime& runtime) {
  return std::ranges::count_if(runtime.match->state.units, [&](const Unit& unit) {
    sim::match_runtime::OrderRecordView order;
    return unit.type_index && unit.player_id == 0 && queue_records(*runtime.match, unit.index, false, {&order, 1}) &&
           order.kind == data::mission_types::move_ground;
  });
}

}  // namespace

TEST(SecondPresses, MeanNothingInWhatTheFirstHasBrought) {
  // Each row names a button, the way it is pressed twice and the dialogs that must be open
  // afterwards. With EXIT the question has to stay unanswered above the menu, and with OK nothing
  // may be left.
  const struct {
    const char* button;
    Press press;
    const char* panels;
  } cases[] = {{"OK", Press::mouse, ""},
               {"OK", Press::finger, ""},
               {"OK", Press::pad, ""},
               {"EXIT", Press::pad, "ARMOPT EXITMENU "},
               {"SAVEGAME", Press::pad, "ARMOPT loadgame "},
               {"LOADGAME", Press::pad, "ARMOPT loadgame "},
               {"LOADGAME", Press::space, "ARMOPT loadgame "}};
  for (const auto& c : cases) {
    SCOPED_TRACE(std::string{c.button} + " " + std::to_string(static_cast<int>(c.press)));
    WindowedGame game{1180, 820};
    Runtime& runtime = *game.runtime;
    TouchRun fingers{runtime};
    PadRun pad{runtime};
    // Both runs drive the same runtime. The mouse and the keyboard go through the pad's run, as
    // only the finger needs the other.
    ControlsRun& run = c.press == Press::finger ? static_cast<ControlsRun&>(fingers) : pad;
    run.start_skirmish();
    start_gamepads();
    pad.deck.attach();
    run.step(16, 3);
    const auto saves = save_roots(runtime).saves;
    std::filesystem::create_directories(saves);
    // Gives the second press something to load or write over. The folder must still hold exactly
    // one entry at the end.
    ASSERT_TRUE(save_match_game(runtime, saves / "Evening.sav", "Evening", 0));

    const u16 trooper = run.troopers[0];
    run.begin_with(trooper);
    run.paused() = true;
    const Unit& unit = run.match().world.units[trooper];
    // Two moves go to the trooper, so that a press falling through to the match would show in the
    // length of its queue. The shift by 16 bits brings the distance to the fixed-point scale of
    // the unit's position.
    for (const i32 way : {100, 200}) {
      const FixedVec3 there{unit.x, unit.y, unit.z + (way << 16)};
      issue_or_cancel_order(run.match(), trooper, data::mission_types::move_ground, way > 100, 0, &there, 0, 0);
    }
    const auto orders = run.queue_of(trooper).size();

    run.type_key(SDLK_F2);
    run.step(400);
    const MapPoint at = middle_of(panel_gadget_rect(runtime, c.button));
    const auto& menu = *ui::frontend_dialogs::dialog_top();
    const i32 button = dialog_find(menu, c.button);
    // Pad and space act on the focus, so it is moved to the button first. The limit of 20 ends the
    // search if the focus never gets there.
    for (int tabs = 0; c.press >= Press::pad && menu.focus != button && tabs < 20; ++tabs) run.type_key(SDLK_TAB);
    const FramePoint point = frame_point({at.x, at.y});
    if (c.press == Press::mouse) double_click(run, on_window(runtime, point));
    if (c.press == Press::finger) fingers.double_tap(point);
    // For mouse and finger, whose two presses are already done, this only lets time pass.
    for (int i = 0; i < 2; ++i) {
      if (c.press == Press::pad) pad.tap(PadButton::south);
      if (c.press == Press::space) run.type_key(SDLK_SPACE);
      run.step(60);
    }
    EXPECT_EQ(panels(), c.panels);
    EXPECT_EQ(run.queue_of(trooper).size(), orders);
    EXPECT_TRUE(run.nothing_armed());
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator{saves}, {}), 1);
    // The open dialogs are not kept in the runtime, so they would still be there for the next
    // case's new game.
    ui::frontend_dialogs::reset_dialogs();
  }
}

TEST(SecondPresses, MeanNothingOnTheNextScreen) {
  const std::pair<const char*, Screen> ways[] = {{"Skirmish", Screen::match}, {"NewCamp", Screen::briefing}};
  for (const auto& [way, last] : ways) {
    WindowedGame game;
    Runtime& runtime = *game.runtime;
    PadRun run{runtime};
    load(runtime, Screen::main_menu);
    // The second click on each button lands on the screen that the first has opened. Had it
    // pressed something there, the next button would be missing or the last screen would be
    // another.
    for (const char* button : {"SINGLE", way, "Start"}) double_click(run, middle_of_button(runtime, button));
    ASSERT_EQ(runtime.state.screen, last);
    // A briefing has no match yet, and so no units to count.
    EXPECT_EQ(runtime.match ? sent_off(runtime) : 0, 0);
  }
}

TEST(SecondPresses, AreMeantWhenThePlayerHasGoneToAnotherButton) {
  WindowedGame game;
  Runtime& runtime = *game.runtime;
  PadRun pad{runtime};
  start_gamepads();
  pad.deck.attach();
  load(runtime, Screen::main_menu);
  pad.step(400);
  pad.tap(PadButton::south);
  pad.step(60);
  ASSERT_EQ(runtime.state.screen, Screen::single_player);
  // The second press comes about as soon after the first as in a double press. Only the move to
  // another button between them makes it count.
  pad.tap(PadButton::dpad_down);
  pad.step(60);
  pad.tap(PadButton::south);
  pad.step(60);
  EXPECT_NE(runtime.state.screen, Screen::single_player);
}

// The system goes on counting clicks at one place, where one screen after another has its button for the way back.
TEST(SecondPresses, OnlyCountInMenusWhenThePlayerGoesOn) {
  WindowedGame game;
  Runtime& runtime = *game.runtime;
  PadRun run{runtime};
  // Waits a second so that earlier clicks are out of the way, then takes the point once. All
  // further clicks go there, whatever screen has come up meanwhile.
  const auto click_on_and_on = [&](const char* button, u8 times, u32 pause_ms) {
    run.step(1000);
    const FramePoint at = middle_of_button(runtime, button);
    for (u8 clicks = 1; clicks <= times; ++clicks) {
      send_click(runtime, at, clicks, [&](const SDL_Event& event) { run.dispatch(event); });
      run.step(pause_ms);
    }
  };
  // Three clicks 200 ms apart and two 350 ms apart must both go back by one screen only, from the
  // briefing to single_player.
  for (const auto& [times, pause_ms] : {std::pair<u8, u32>{3, 200}, {2, 350}}) {
    load(runtime, Screen::main_menu);
    for (const char* button : {"SINGLE", "NewCamp", "Start"}) exercise_click(runtime, button);
    ASSERT_EQ(runtime.state.screen, Screen::briefing);
    click_on_and_on("PrevMenu", times, pause_ms);
    ASSERT_EQ(runtime.state.screen, Screen::single_player) << pause_ms;
  }
  exercise_click(runtime, "Skirmish");
  // The first click starts the match, and the other three fall into it without sending anyone off.
  click_on_and_on("Start", 4, 200);
  ASSERT_EQ(runtime.state.screen, Screen::match);
  EXPECT_EQ(sent_off(runtime), 0);
}

// The system counts a click anew that has waited for the first frame.
TEST(SecondPresses, MeanNothingInAMatchThatIsLongInTheMaking) {
  WindowedGame game;
  Runtime& runtime = *game.runtime;
  load(runtime, Screen::main_menu);
  for (const char* button : {"SINGLE", "Skirmish"}) exercise_click(runtime, button);
  // What the frame callback is to do next: how far to move the clock and whether to click. It is
  // reached through a plain pointer, so it has to live as long as frames are run.
  struct Hand {
    FramePoint at;
    u64 frame_ns, clicks;
  } hand{middle_of_button(runtime, "Start"), 0, 1};
  touch_state(runtime).clock_ns = SDL_GetTicksNS();
  runtime.extension.user_data = &hand;
  runtime.extension.frame = [](void* user, Runtime& program, FrameStage stage) {
    Hand& one = *static_cast<Hand*>(user);
    // Acts at one stage only. The exchanges clear both wishes, so each is carried out just once,
    // in the next frame that is run.
    if (stage != FrameStage::network) return;
    *touch_state(program).clock_ns += std::exchange(one.frame_ns, 0);
    // Goes into SDL's queue instead of being dispatched, so that it waits there while the match is
    // being made. Its count is 1, so the count does not show it to be a second click.
    if (std::exchange(one.clicks, 0)) send_click(program, one.at, 1, [](SDL_Event event) { SDL_PushEvent(&event); });
  };
  bool running = true;
  run_frame(runtime, running);
  // Makes the frame in which the match is built seem two seconds long, with another click on the
  // same spot. The frame after that must not take it for an order.
  hand = {hand.at, 2'000 * ns_in_ms, 1};
  run_frame(runtime, running);
  ASSERT_TRUE(runtime.match);
  run_frame(runtime, running);
  EXPECT_EQ(sent_off(runtime), 0);
  // A click 400 ms later is meant, and sends one unit off. The second frame is there for a click
  // that the first has only queued.
  hand = {hand.at, 400 * ns_in_ms, 1};
  for (int i = 0; i < 2; ++i) run_frame(runtime, running);
  EXPECT_EQ(sent_off(runtime), 1);
}
