// Matches are played with gamepads and on moved keys; a mouse pays nothing for either.
#include <gmock/gmock.h>

#include <set>

#include "app/controls/input/dispatch.h"
#include "app/controls/input/match-hotkeys.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/radial-orders.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/window/sdl-start.h"
#include "app/drawing/output/render.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/program/frame.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/settings/dialog-actions.h"
#include "base/measures.h"
#include "checks/headless/headless-match.h"
#include "checks/hud/finished-structure.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "checks/pad/pad-run.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/orders/queues.h"
#include "support/hand.h"
#include "support/virtual-display.h"
#include "ui/controls/keyboard-file.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/touch/hud-texts.h"
#include "windowed-game.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

namespace {

// Plays skirmishes in a window with made-up mouse, key and gamepad input, and checks what the
// player would see: camera, pointer, selection, orders and menus. PadRun drives it all: its pads
// put events into SDL's queue, and step() lets frames pass in which the game reads them. The
// fixture starts a skirmish, plugs in the deck and selects the commander; tests that need another
// pad attach it and set run.pad, which is the one that press(), down() and up() use. Many tests
// flush the queue on purpose, as loading does, so that the game must notice a lost release by
// itself.
struct PluggedDeck : testing::Test {
  WindowedGame game;
  // Declared after the game because it holds on to the game's runtime.
  PadRun run{*game.runtime};

  PluggedDeck() {
    run.start_skirmish();
    start_gamepads();
    run.deck.attach();
    // Three steps of 16 ms, in which the game takes notice of the new pad before anything is
    // pressed.
    run.step(16, 3);
    run.begin_with(run.commander);
  }
};

}  // namespace

TEST(Controls, NothingOfThemIsMadeForAMouse) {
  WindowedGame game;
  Runtime& runtime = *game.runtime;
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
  bool running = true;
  // A whole click. The states of touch and pad are made on first use, so they must still be
  // missing afterwards.
  for (const u32 type : {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
    SDL_Event event = made_mouse_event(type, 0, {400, 300}, SDL_BUTTON_LEFT, 1);
    dispatch_event(runtime, event, running);
    idle_tick(runtime);
  }
  EXPECT_FALSE(runtime.touch);
  EXPECT_FALSE(runtime.pad);
}

// Each warp of the pointer tells of a motion, which must wait for the next frame.
TEST(Controls, MouseLookPullsTheViewWhileTheGameGoesOn) {
  WindowedGame game;
  Runtime& runtime = *game.runtime;
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
  set_camera(runtime, {320, 320});
  bool running = true;
  const auto happens = [&](u32 type, f32 x, f32 y) {
    SDL_Event event = made_mouse_event(type, 0, {x, y}, SDL_BUTTON_RIGHT, 1);
    // Queued and not dispatched at once, so that a frame finds it together with the motions that
    // the warps cause.
    SDL_PushEvent(&event);
  };
  SDL_SetModState(SDL_KMOD_LCTRL);
  happens(SDL_EVENT_MOUSE_MOTION, 500, 300);
  happens(SDL_EVENT_MOUSE_BUTTON_DOWN, 500, 300);
  // Three pixels are too little to pull the view.
  happens(SDL_EVENT_MOUSE_MOTION, 503, 300);
  for (int i = 0; i < 3; ++i) run_frame(runtime, running);
  EXPECT_EQ(view_camera(runtime), (MapPoint{320, 320})) << "it only begins";

  // No frame runs in between, so all three ways are measured from the same pointer: the last lies
  // 12 to the right of it, not 2 + 6 + 12 = 20. The view moves by 3 * 16 = 48.
  for (const f32 way : {2, 6, 12}) {
    f32 x = 0, y = 0;
    // The pointer is kept in the renderer's coordinates, while mouse events carry those of the
    // window.
    SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, runtime.state.pointer_x + way, runtime.state.pointer_y, &x, &y);
    happens(SDL_EVENT_MOUSE_MOTION, x, y);
  }
  run_frame(runtime, running);
  EXPECT_EQ(view_camera(runtime), (MapPoint{320 + 3 * 16, 320}));
  // The motions told by the warps arrive in these frames and must not move the view a second time.
  for (int i = 0; i < 10; ++i) run_frame(runtime, running);
  EXPECT_EQ(view_camera(runtime), (MapPoint{320 + 3 * 16, 320})) << "the hand rests";

  happens(SDL_EVENT_MOUSE_BUTTON_UP, runtime.state.pointer_x, runtime.state.pointer_y);
  run_frame(runtime, running);
  // The modifiers are SDL's own state for the whole process, so they would stay for the tests that
  // follow.
  SDL_SetModState(SDL_KMOD_NONE);
  EXPECT_NEAR(runtime.state.pointer_x, 500, 1);
}

TEST(Controls, MouseLookCanMoveThePointerOfAFullScreen) {
  const std::string display = test::display_of_this_process().name();
  test::HiddenWindow full{400, 300, "x11"};
  test::Hand hand{display, SDL_PumpEvents};
  hand.await("test");
  hand.move(300, 200);
  // The grab comes before the warp, which has to move the real pointer all the same.
  SDL_SetWindowMouseGrab(full.window, true);
  SDL_WarpMouseInWindow(full.window, 50, 60);
  int left = 0, top = 0;
  f32 x = 0, y = 0;
  SDL_GetWindowPosition(full.window, &left, &top);
  SDL_GetGlobalMouseState(&x, &y);
  // The global position counts from the corner of the desktop, so the window's own place is taken
  // off first.
  EXPECT_EQ(x - static_cast<f32>(left), 50);
  EXPECT_EQ(y - static_cast<f32>(top), 60);
}

// The menus are drawn smaller than their window, and a match is as large as it.
TEST(Controls, ThePointerStaysInItsPlaceWhenTheMatchEnds) {
  WindowedGame game{1280, 960};
  Runtime& runtime = *game.runtime;
  const auto expect_pointer_at = [&](const MapPoint& place) {
    f32 x = 0, y = 0;
    // Compared in pixels of the window, as the renderer's scale changes between menu and match.
    // Two pixels are allowed for rounding.
    SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, runtime.state.pointer_x, runtime.state.pointer_y, &x, &y);
    EXPECT_NEAR(x, place.x, 2);
    EXPECT_NEAR(y, place.y, 2);
  };
  start_benchmark_skirmish(runtime);
  show_match_pause_menu(runtime);
  for (const char* button : {"EXIT", "MAINMENU"}) press_panel_gadget(runtime, button);
  // Read before the press, because the panel goes away together with the match.
  const MapPoint answer = middle_of(panel_gadget_rect(runtime, "CHOICE1"));
  press_panel_gadget(runtime, "CHOICE1");
  ASSERT_FALSE(runtime.match);
  expect_pointer_at(answer);

  // The second way out goes through the scores. In the match the frame is as large as the window,
  // so 700 and 500 are the window's pixels too.
  start_benchmark_skirmish(runtime);
  update_pointer(runtime, 700, 500);
  keep_finished_match(runtime);
  set_endgame_state(runtime, static_cast<i32>(EndgameStep::scores));
  expect_pointer_at({700, 500});
}

// The menus throw away the events that wait, and with them the news of a pad.
TEST(PadControls, APlainPadThatWasThereFromTheStartWalksTheMenus) {
  WindowedGame game;
  PadRun run{*game.runtime};
  start_gamepads();
  run.pad = &run.xbox;
  run.xbox.attach();
  SDL_PumpEvents();
  // Throws away the news that the pad was attached, so the steps below have to find it without an
  // event.
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  run.step(16, 3);
  const Screen first = run.runtime.state.screen;
  run.press(PadButton::south);
  EXPECT_EQ(run.runtime.state.screen, Screen::single_player);
  run.press(PadButton::east);
  EXPECT_EQ(run.runtime.state.screen, first);

  // Where Enter loads a game, A still presses the button in the frame.
  load(run.runtime, Screen::load_game);
  const auto& layout = frontend_view(run.runtime).resources.layout;
  // Moves the focus on at least once and stops at CANCEL, so that button has to be in the round.
  do run.press(PadButton::r1);
  while (layout.at(static_cast<std::size_t>(frontend_focus(run.runtime))).common.name != "CANCEL");
  run.press(PadButton::south);
  EXPECT_EQ(run.runtime.state.screen, Screen::single_player);
}

// Not to the lists, texts and pictures between them.
TEST(PadControls, TheDPadLeadsRoundTheButtonsOfAMenu) {
  WindowedGame game;
  PadRun run{*game.runtime};
  start_gamepads();
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  for (const auto& [screen, buttons] :
       {std::pair{Screen::briefing, 3u}, {Screen::load_game, 2u}, {Screen::map_selection, 2u}}) {
    load(run.runtime, screen);
    for (const PadButton way :
         {PadButton::dpad_up, PadButton::dpad_right, PadButton::dpad_down, PadButton::dpad_left}) {
      std::set<std::string> reached;
      // As many presses as there are buttons. With three buttons, three presses must give three
      // names; a stop on another gadget or a button met twice leaves the set too small.
      for (u32 i = 0; i < buttons; ++i) {
        run.press(way);
        const i32 focus = frontend_focus(run.runtime);
        const auto& gadget = frontend_view(run.runtime).resources.layout.at(static_cast<std::size_t>(focus)).common;
        if (gadget.id == ui::gui_layout::kinds::button) reached.insert(gadget.name);
      }
      EXPECT_EQ(reached.size(), buttons) << "screen " << static_cast<int>(screen) << " with " << static_cast<int>(way);
    }
  }
}

TEST_F(PluggedDeck, APressesTheButtonOfTheMatchsMenuThatHasTheFocus) {
  const auto press = [&](std::initializer_list<PadButton> buttons) {
    for (const PadButton button : buttons) run.press(button);
  };
  // Start opens the menu, Up leads to the entry for leaving and A presses it, which the level
  // below proves.
  press({PadButton::start, PadButton::dpad_up, PadButton::south});
  ASSERT_TRUE(match_menu_shown(run.runtime));
  EXPECT_EQ(run.runtime.menus.get()->level, MatchMenuLevel::exit_menu);
}

TEST_F(PluggedDeck, BClosesTheUnitInformationBeforeItClearsAnything) {
  Runtime& runtime = run.runtime;
  touch_dispatch_access::show_unit_info(runtime);
  // The menu now lies over the unit information. Each B takes away one layer: the menu, the
  // information, the armed command and at last the selection.
  run.press(PadButton::start);
  run.press(PadButton::east);
  EXPECT_TRUE(unit_info_open(runtime) && !match_menu_shown(runtime)) << "the menu lay over it";
  arm_match_command(runtime, "MOVE", false);
  run.press(PadButton::east);
  EXPECT_TRUE(!unit_info_open(runtime) && command_armed(runtime));
  run.press(PadButton::east);
  EXPECT_TRUE(!command_armed(runtime) && run.selected(run.commander));
  run.press(PadButton::east);
  EXPECT_FALSE(run.any_selected());
}

TEST_F(PluggedDeck, AButtonWhoseReleaseWasLostWhileAMissionWasLoadingWorksAtOnce) {
  run.hold(PadButton::dpad_left);
  ASSERT_EQ(run.hud().sheet, touch_hud::Sheet::select);
  run.deck.set(PadButton::dpad_left, false);
  SDL_PumpEvents();
  // The release was pumped into the queue and is dropped here unread. The game believes the button
  // is down until the next step compares it with the pad.
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  run.step();
  run.press(PadButton::dpad_left);
  EXPECT_EQ(run.hud().sheet, touch_hud::Sheet::none);
}

TEST_F(PluggedDeck, APressWhoseReleaseWasLostKeepsNoOtherFromClicking) {
  run.xbox.attach();
  run.step(16, 3);
  // The release is lost in two ways: in the first round its event is flushed, and in the second
  // the other pad has come into use before it arrives.
  for (const bool other_pad_used : {false, true}) {
    run.look_at_units({run.commander, run.troopers[0]});
    run.select_alone(run.commander);
    pad_access::place_pointer(run.runtime, run.unit_point(run.troopers[0]));
    run.down(PadButton::south);
    if (other_pad_used) run.xbox.set_stick(Side::left, {0.5f, 0});
    run.deck.set(PadButton::south, false);
    if (!other_pad_used) {
      SDL_PumpEvents();
      SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
    }
    run.step();
    run.xbox.set_stick(Side::left, {});
    run.step(400);
    pad_access::place_pointer(run.runtime, run.unit_point(run.troopers[0]));
    run.press(PadButton::south);
    // A click that works selects the trooper and lets go of the commander; a button still thought
    // to be held would leave the selection as it was.
    EXPECT_TRUE(run.selected({run.troopers[0]}, {run.commander})) << other_pad_used;
  }
}

TEST_F(PluggedDeck, AStickAndATriggerThatWereLetGoWhileABattleWasLoadingRestInIt) {
  run.deck.set_stick(Side::left, {1, 0});
  run.down(PadButton::r2);
  run.deck.let_go();
  SDL_PumpEvents();
  // Nothing tells the game that stick and trigger were let go, and the new match must not start
  // with the old values.
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  leave_match(run.runtime);
  load(run.runtime, Screen::main_menu);
  start_benchmark_skirmish(run.runtime);
  run.step();
  const MapPoint before = run.camera();
  // Half a second, in which a stick still believed to be tilted would move the map.
  run.step(100, 5);
  EXPECT_EQ(run.camera(), before);
  EXPECT_EQ(pad_state(run.runtime).mouse.left_held, 0) << "no other button would click";
}

TEST_F(PluggedDeck, APressOnTheRadarWhoseReleaseWasLostLetsGoOfTheView) {
  run.runtime.view->interface_mode = 1;  // where the left button pulls it along
  const touch_hud::Rect radar = run.runtime.radar.get()->canvas;
  pad_access::place_pointer(run.runtime, centre_of(radar));
  run.down(PadButton::south);
  run.deck.set(PadButton::south, false);
  SDL_PumpEvents();
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  run.step();
  const MapPoint before = run.camera();
  // This motion would pull the view along if the press on the radar were still going on.
  run.send_mouse(SDL_EVENT_MOUSE_MOTION, frame_point({radar.x + 10, radar.y + 10}));
  EXPECT_EQ(run.camera(), before);
}

TEST_F(PluggedDeck, AnswersTheQuestionOfTheWindowButNotWithTheStickThatMovesTheMap) {
  const auto close = [&] {
    bool running = true;
    SDL_Event event{};
    event.type = SDL_EVENT_WINDOW_CLOSE_REQUESTED;
    dispatch_event(run.runtime, event, running);
    ASSERT_TRUE(match_question_open(run.runtime));
  };
  // Tilted before the question appears, so it is still moving the map. It must not lead to the
  // other answer, and A then takes the one that keeps the game running.
  run.deck.set_stick(Side::left, {1, 0});
  run.step(16, 3);
  close();
  run.step(16, 3);
  run.press(PadButton::south);
  EXPECT_FALSE(match_question_open(run.runtime));
  EXPECT_FALSE(run.runtime.state.quit);
  run.deck.set_stick(Side::left, {});
  run.step();

  close();
  // The D-pad does change the answer, and the same A now quits.
  run.press(PadButton::dpad_right);
  run.press(PadButton::south);
  EXPECT_TRUE(run.runtime.state.quit);
}

TEST_F(PluggedDeck, OnlyALongHoldDestroysAUnit) {
  // Tenths of a second: the unit outlives a hold of 0.8 s and is gone after one of 1.1 s.
  for (const i32 tenths : {8, 11}) {
    run.begin_with(run.troopers[0]);
    run.down(PadButton::r5);
    run.down(PadButton::west);
    run.step(100, tenths);
    run.up(PadButton::west);
    run.up(PadButton::r5);
    EXPECT_EQ(game.lives_on(run.troopers[0]), tenths < 10);
  }
}

TEST_F(PluggedDeck, AThumbThatRestsInTheRingDestroysNobody) {
  constexpr u32 south = 4;
  // The stick rests on the same wedge for 1.2 s in both rounds. Without the trigger the unit
  // lives; with it the hold counts.
  for (const bool presses : {false, true}) {
    run.begin_with(run.troopers[0]);
    run.hold(PadButton::l1);
    run.deck.set_stick(Side::right, wedge_direction(south, 8));
    run.step();
    if (presses) run.down(PadButton::r2);
    run.step(100, 12);
    if (presses) run.up(PadButton::r2);
    run.up(PadButton::l1);
    run.deck.set_stick(Side::right, {});
    EXPECT_EQ(game.lives_on(run.troopers[0]), !presses);
  }
}

TEST_F(PluggedDeck, TheRingTurnsAllPagesOfABuilderAlsoInAGroup) {
  for (const bool group : {false, true}) {
    // The flag is set directly in the world, so adopt_selected_units() has to take the changed
    // selection over.
    if (group) run.match().world.units[run.troopers[0]].state_flags |= unit_state::selected;
    adopt_selected_units(run.runtime);
    run.hold(PadButton::l1);
    std::vector<i32> pages;
    for (i32 turn = 0; turn < 3; ++turn) {
      touch_dispatch_access::turn_build_ring_page(run.runtime, true);
      run.step();
      pages.push_back(hud_page(run.runtime).build_page);
    }
    // After the third page the first comes again, for the builder alone as well as with a trooper
    // beside it.
    EXPECT_EQ(pages, (std::vector{2, 3, 1})) << group;
    run.up(PadButton::l1);
  }
}

TEST_F(PluggedDeck, PromisesOnlyWhatAWorksDoes) {
  run.begin_with(run.lab);
  run.point_at(run.ground_beside(run.lab, 0, -96), "open ground");
  // A click on the ground gives this building no order, so the hint must speak of selecting and
  // not of moving.
  EXPECT_EQ(run.hud().tap_action, touch_hud::TapAction::select);
  run.hold(PadButton::l1);
  EXPECT_EQ(hint_words(ring_hint(true, run.hud().pad), ui::pad_controls::GlyphStyle::xbox), "RT GIVE · B CLOSE");
}

TEST_F(PluggedDeck, UnpluggedItLetsGoOfAllThatItHeld) {
  run.point_at(run.ground_beside(run.commander, 96, 0), "open ground");
  run.down(PadButton::r4);
  run.down(PadButton::r5);
  run.deck.set_stick(Side::left, {1, 0});
  run.step();
  ASSERT_TRUE(pad_force_held(run.runtime));
  run.deck.detach();
  run.step(16, 2);
  // Taken after the two steps in which the unplugging is noticed; from here on the held stick must
  // move nothing.
  const MapPoint camera = run.camera();
  run.step(16, 5);
  EXPECT_EQ(run.camera(), camera);
  EXPECT_FALSE(pad_input_held(run.runtime.pad.get()));
  EXPECT_TRUE(run.modifiers_are_the_keyboards());
}

TEST_F(PluggedDeck, UnpluggedItPlacesNoBuildingThatItsButtonHeld) {
  run.begin_with(run.commander);
  const u16 solar = run.type_of("ARMSOLAR");
  activate_match_hud(run.runtime, run.build_button("ARMSOLAR"), true);
  run.point_at(run.legal_site_point(), "a legal building site");
  run.down(PadButton::south);
  // The button is still down with a building in hand. Losing the pad must not count as letting go,
  // which would place it.
  run.deck.detach();
  run.step(16, 3);
  EXPECT_TRUE(run.builds_of(run.commander, solar).empty());
}

TEST_F(PluggedDeck, AStickThatIsHeldOnAnotherPadLetsTheMapStandStillOnceTheButtonsOfThisOneArePressed) {
  run.xbox.attach();
  run.step(16, 3);
  run.xbox.set_stick(Side::left, {1, 0});
  const MapPoint start = run.camera();
  run.step(16, 5);
  // Shows that the stick did move the map, without which standing still below would prove nothing.
  ASSERT_NE(run.camera(), start);
  // The deck's button comes while the other pad's stick is still tilted, and the map must not go
  // on with that tilt.
  run.press(PadButton::west);
  const MapPoint before = run.camera();
  run.xbox.set_stick(Side::left, {});
  run.step(16, 10);
  EXPECT_EQ(run.camera(), before);
}

TEST_F(PluggedDeck, AStickThatHasChosenFromARingIsThePointerAgainOnceItHasComeBack) {
  run.deck.detach();
  run.xbox.attach();
  run.pad = &run.xbox;
  run.step(16, 3);
  run.begin_with(run.troopers[0]);
  run.hold(PadButton::r1);
  run.step(500);
  // Tilts the stick towards the patrol order; letting go of R1 then chooses it and closes the
  // ring.
  run.xbox.set_stick(Side::right,
                     wedge_direction(run.radial_slot(touch_hud::radial_item(touch_hud::Order::patrol)), 12));
  run.step(16, 3);
  run.up(PadButton::r1);
  ASSERT_FALSE(run.hud().radial_open);
  const auto at = run.pointer();
  run.step(16, 20);
  EXPECT_EQ(run.pointer(), at) << "the thumb is still there";
  // Back in the middle for two steps, after which a new tilt moves the pointer again.
  run.xbox.set_stick(Side::right, {});
  run.step(16, 2);
  run.xbox.set_stick(Side::right, {1, 0});
  run.step(16, 5);
  EXPECT_GT(run.pointer().x, at.x);
}

TEST_F(PluggedDeck, AMapThatIsPulledLongIsNoClickThoughTheOtherTriggerGoesDownMeanwhile) {
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  run.begin_with(run.commander);
  pad_access::place_pointer(run.runtime, run.ground_beside(run.commander, 96, 0));
  run.down(PadButton::l2);
  run.xbox.set_stick(Side::right, {0, -1});
  // Thirty steps of 16 ms pull the map for about half a second, long enough that letting go of L2
  // is no click. A click would have taken the selection away.
  run.step(16, 30);
  run.down(PadButton::r2);
  run.up(PadButton::l2);
  EXPECT_TRUE(run.selected(run.commander));
}

TEST_F(PluggedDeck, AClickIsOverWhenAnotherButtonSelectsOrMovesTheView) {
  set_unit_squad(run.match(), run.commander, 2);
  // Pressed while R2 is down, each of these selects something else or moves the view. The click
  // must still give its order to the trooper, and just once.
  for (const auto& others :
       {std::vector{PadButton::dpad_up}, {PadButton::l3}, {PadButton::l5, PadButton::dpad_right}}) {
    run.begin_with(run.troopers[0]);
    // Orders left from the round before would spoil the count of one below.
    stop_orders(run.match(), run.troopers[0]);
    stop_orders(run.match(), run.commander);
    pad_access::place_pointer(run.runtime, run.ground_beside(run.troopers[0], 0, -96));
    // Worked out while the view stands still, as the same point of the screen may lie over other
    // ground once it has moved.
    const auto there = match_world_point(run.runtime, run.pointer().x, run.pointer().y);
    run.down(PadButton::r2);
    for (const PadButton other : others) run.down(other);
    for (const PadButton other : others) run.up(other);
    run.up(PadButton::r2);
    const Queue orders = run.queue_of(run.troopers[0]);
    ASSERT_EQ(orders.size(), 1u);
    EXPECT_TRUE(there && same_place(orders[0].point, *there));
    EXPECT_TRUE(run.queue_of(run.commander).empty());
  }
}

TEST_F(PluggedDeck, QueueAndAddCountThoughTheyAreLetGoBeforeTheClick) {
  // The latch goes up while R2 is still down, so what counts is that it was held when the click
  // began.
  const auto click_with = [&](PadButton latch, FramePoint at) {
    pad_access::place_pointer(run.runtime, at);
    run.down(latch);
    run.step(100, 5);
    run.down(PadButton::r2);
    run.up(latch);
    run.up(PadButton::r2);
    run.step(400);
  };
  pad_access::place_pointer(run.runtime, run.ground_beside(run.commander, 96, 0));
  run.press(PadButton::r2);
  click_with(PadButton::r4, run.ground_beside(run.commander, 0, -96));
  // The plain click gave the first order and the latched one is added to it; without the latch it
  // would have taken its place and left one.
  EXPECT_EQ(run.queue_of(run.commander).size(), 2u);
  run.look_at_units({run.commander, run.troopers[0]});
  click_with(PadButton::l4, run.unit_point(run.troopers[0]));
  EXPECT_TRUE(run.selected({run.commander, run.troopers[0]}, {}));
}

TEST_F(PluggedDeck, AZoomAtItsBeginningLeavesABandAsItIs) {
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  run.begin_with(run.commander);
  run.look_at_units({run.commander, run.troopers[0]});
  // The band runs from 40 above and left of the trooper to 40 below and right of it. The zoom that
  // begins in between must not change whom it takes.
  pad_access::place_pointer(run.runtime, run.unit_point(run.troopers[0]) - FramePoint{40, 40});
  run.down(PadButton::r2);
  run.tap(PadButton::dpad_down);
  run.step(100, 3);
  pad_access::place_pointer(run.runtime, run.unit_point(run.troopers[0]) + FramePoint{40, 40});
  run.up(PadButton::r2);
  EXPECT_TRUE(run.selected({run.troopers[0]}, {run.commander}));
}

// Without grips a ring opens only once its button has been held.
TEST_F(PluggedDeck, ARingIsGoneOnceItsButtonIsLetGo) {
  run.deck.detach();
  run.xbox.attach();
  run.pad = &run.xbox;
  run.step(16, 3);
  run.down(PadButton::r1);
  // Forty steps of 10 ms hold the button for 0.4 s, after which the ring is open.
  run.step(10, 40);
  ASSERT_TRUE(run.hud().radial_open);
  run.up(PadButton::r1);
  EXPECT_FALSE(run.hud().radial_open);
}

TEST_F(PluggedDeck, ItRumblesOnceItHasRefusedAPulse) {
  run.tap(PadButton::west);
  // Starts with an empty log and a pad that turns effects down.
  run.deck.log = {.rumbles = {}, .effects = {}, .refuses_effects = true};
  play_pad_haptic(run.runtime, Haptic{});
  play_pad_haptic(run.runtime, Haptic{});
  // The first pulse is tried as an effect and refused; the second goes to the rumble motors
  // without asking again, so one try is logged.
  EXPECT_EQ(run.deck.log.effects.size(), 1u);
  EXPECT_FALSE(run.deck.log.rumbles.empty());
}

TEST_F(PluggedDeck, AKeysPlaceCountsWhereThereAreNoLatinLetters) {
  const auto follows_after = [this](SDL_Keycode in_the_place_of_t) {
    stop_match_tracking(run.runtime);
    SDL_Event event = made_key_event(in_the_place_of_t, SDL_KMOD_NONE, true);
    // The scancode names T's place whatever letter the layout has there. A Cyrillic letter can't
    // match a Latin key, so the place decides; a Latin G counts as G.
    event.key.scancode = SDL_SCANCODE_T;
    handle_match_hotkey(run.runtime, event.key);
    return match_camera(run.runtime).tracked_unit == run.commander;
  };
  EXPECT_TRUE(follows_after(U'\u0435')) << "as on a Russian keyboard";
  EXPECT_FALSE(follows_after(SDLK_G)) << "as on a Colemak one";
}

TEST_F(PluggedDeck, ABandTakesAllInIt) {
  run.look_at_units({run.troopers[0], run.lab});
  run.step();
  // The units themselves are the two corners, so the edge of the band has to count as inside.
  box_select_units(run.runtime, unit_canvas_point(run.runtime, run.lab),
                   unit_canvas_point(run.runtime, run.troopers[0]), false);
  EXPECT_TRUE(run.selected({run.troopers[0], run.lab}, {}));
}

TEST_F(PluggedDeck, TheViewFollowsACommanderCalledByKeyOrButton) {
  for (const bool key : {true, false}) {
    stop_match_tracking(run.runtime);
    // Selects nothing, so the key or button has to find the commander by itself.
    run.select_alone(0);
    key ? run.type_key(SDLK_C, SDL_KMOD_LCTRL) : run.tap(PadButton::dpad_up);
    // An order given by mouse must not end the following.
    run.mouse_click(run.ground_beside(run.commander, 96, 0));
    EXPECT_TRUE(run.selected(run.commander));
    EXPECT_EQ(match_camera(run.runtime).tracked_unit, run.commander);
    EXPECT_TRUE(match_camera(run.runtime).tracking);
  }
}

// A pad's buttons stand for commands, not for keys; and what is written stays as it is typed.
TEST_F(PluggedDeck, MovedKeysCountOnTheBattlefieldAlone) {
  namespace keys = kry::controls;
  keys::Profile moved = keys::defaults();
  std::string error;
  ASSERT_TRUE(assign(moved, *assigned_to(moved, SDL_SCANCODE_T), SDL_SCANCODE_Q, true, error));
  // Goes through the file, so that writing the profile and reading it back are tested along with
  // the keys.
  ASSERT_TRUE(save_profile(game.folder / keys::profile_file_name, moved, error));
  load_key_bindings(game.folder / "");
  const auto follows_after = [this](const auto& input) {
    // Following is stopped before the input, or the result of the case before would count as a
    // success.
    stop_match_tracking(run.runtime);
    input();
    return match_camera(run.runtime).tracked_unit == run.commander;
  };
  EXPECT_TRUE(follows_after([this] { run.type_key(SDLK_Q); }));
  EXPECT_FALSE(follows_after([this] { run.type_key(SDLK_T); }));
  // The stick's button still follows, although the key for the same command has moved.
  EXPECT_TRUE(follows_after([this] { run.tap(PadButton::r3); }));
  open_chat_line(run.runtime);
  EXPECT_FALSE(keys_remapped(run.runtime));
  // The profile isn't part of this game's runtime, so it has to be put back for the tests that
  // follow.
  set_profile(keys::defaults(), error);
}
