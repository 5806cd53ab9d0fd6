// Matches are played with gamepads and on moved keys; a mouse pays nothing for either.
#include <gmock/gmock.h>

#include "app/controls/input/dispatch.h"
#include "app/controls/input/match-hotkeys.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/select-sheet.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/window/sdl-start.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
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
#include "app/screens/frontend/frontend-session.h"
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
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/controls/keyboard-file.h"
#include "ui/dialogs/dialog-stack.h"
#include "windowed-game.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

namespace {

struct PluggedDeck : testing::Test {
  WindowedGame game;
  PadRun run{*game.runtime};

  PluggedDeck() {
    run.start_skirmish();
    start_gamepads();
    run.deck.attach();
    run.step(16, 3);
    run.begin_with(run.commander);
  }

  void place_tree(const FixedVec3& place, std::string_view name) {
    const World& world = run.match().world;
    const auto* const tree = std::find_if(world.feature_defs, world.feature_defs + world.feature_def_count,
                                          [&](const FeatureDef& one) { return one.name == name; });
    place_saved_feature(run.match(), static_cast<u32>((place.z >> 20) * world.width_cells + (place.x >> 20)),
                        static_cast<u16>(tree - world.feature_defs), nullptr, nullptr);
  }

  FramePoint hold_drill_over_the_only_ore() {
    run.begin_with(run.commander);
    activate_match_hud(run.runtime, run.build_button("ARMMEX"), true);
    const FramePoint ore = run.legal_site_point();
    const PendingBuildSite site = build_site_under(run.runtime, ore.x, ore.y).value();
    World& world = run.match().world;
    for (i32 plot = 0; plot < world.width_cells * world.height_cells; ++plot) world.plots[plot].metal = 0;
    for (i32 z = site.cell_z; z < site.cell_z + site.depth; ++z)
      for (i32 x = site.cell_x; x < site.cell_x + site.width; ++x) world.plots[z * world.width_cells + x].metal = 200;
    return ore;
  }

  u16 add_enemy_beside(u16 unit, i32 away) {
    const Unit& other = run.match().world.units[unit];
    return run.match()
        .create({.player = 1,
                 .type = run.type_of("ARMPW"),
                 .place = {other.x + away * 65536, other.y, other.z},
                 .finished = 1})
        ->index;
  }

  // Of what the commander is sent to reclaim from where the pointer is.
  i32 reclaimed_column() {
    run.type_key(SDLK_E);
    EXPECT_EQ(run.armed(), OrderCommand::reclaim);
    run.tap(PadButton::r2);
    const Queue orders = run.queue_of(run.commander);
    if (orders.size() != 1 || orders[0].kind != data::mission_types::reclaim) return -1;
    return orders[0].point.x >> 20;
  }
};

}  // namespace

TEST(Controls, NothingOfThemIsMadeForAMouse) {
  WindowedGame game;
  Runtime& runtime = *game.runtime;
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
  bool running = true;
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
    SDL_PushEvent(&event);
  };
  SDL_SetModState(SDL_KMOD_LCTRL);
  happens(SDL_EVENT_MOUSE_MOTION, 500, 300);
  happens(SDL_EVENT_MOUSE_BUTTON_DOWN, 500, 300);
  happens(SDL_EVENT_MOUSE_MOTION, 503, 300);
  for (int i = 0; i < 3; ++i) run_frame(runtime, running);
  EXPECT_EQ(view_camera(runtime), (MapPoint{320, 320})) << "it only begins";

  for (const f32 way : {2, 6, 12}) {
    f32 x = 0, y = 0;
    SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, runtime.state.pointer_x + way, runtime.state.pointer_y, &x, &y);
    happens(SDL_EVENT_MOUSE_MOTION, x, y);
  }
  run_frame(runtime, running);
  EXPECT_EQ(view_camera(runtime), (MapPoint{320 + 3 * 16, 320}));
  for (int i = 0; i < 10; ++i) run_frame(runtime, running);
  EXPECT_EQ(view_camera(runtime), (MapPoint{320 + 3 * 16, 320})) << "the hand rests";

  happens(SDL_EVENT_MOUSE_BUTTON_UP, runtime.state.pointer_x, runtime.state.pointer_y);
  run_frame(runtime, running);
  SDL_SetModState(SDL_KMOD_NONE);
  EXPECT_NEAR(runtime.state.pointer_x, 500, 1);
}

// The menus are drawn smaller than their window, and a match is as large as it.
TEST(Controls, ThePointerStaysInItsPlaceWhenTheMatchEnds) {
  WindowedGame game{1280, 960};
  Runtime& runtime = *game.runtime;
  const auto expect_pointer_at = [&](const MapPoint& place) {
    f32 x = 0, y = 0;
    SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, runtime.state.pointer_x, runtime.state.pointer_y, &x, &y);
    EXPECT_NEAR(x, place.x, 2);
    EXPECT_NEAR(y, place.y, 2);
  };
  start_benchmark_skirmish(runtime);
  show_match_pause_menu(runtime);
  for (const char* button : {"EXIT", "MAINMENU"}) press_panel_gadget(runtime, button);
  const MapPoint answer = middle_of(panel_gadget_rect(runtime, "CHOICE1"));
  press_panel_gadget(runtime, "CHOICE1");
  ASSERT_FALSE(runtime.match);
  expect_pointer_at(answer);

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
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  run.step(16, 3);
  const Screen first = run.runtime.state.screen;
  run.press(PadButton::south);
  EXPECT_EQ(run.runtime.state.screen, Screen::single_player);
  run.press(PadButton::east);
  EXPECT_EQ(run.runtime.state.screen, first);

  // After the pointer A means the button under it, not the one that has the focus. Quitting is asked about.
  const auto point_at = [&](std::string_view name) {
    const auto& layout = frontend_view(run.runtime).resources.layout;
    const auto& button = std::ranges::find(layout, name, [](const auto& one) { return one.common.name; })->common;
    pad_access::place_pointer(run.runtime,
                              frame_point({button.xpos + button.width / 2, button.ypos + button.height / 2}));
  };
  point_at("EXIT");
  run.press(PadButton::south);
  ASSERT_TRUE(ui::frontend_dialogs::dialog_top());
  run.press(PadButton::south);
  EXPECT_FALSE(ui::frontend_dialogs::dialog_top());
  EXPECT_FALSE(run.runtime.state.quit_requested);
  run.press(PadButton::dpad_down);
  point_at("SINGLE");
  run.press(PadButton::south);
  EXPECT_EQ(run.runtime.state.screen, Screen::single_player);
}

TEST(PadControls, AHeldButtonRaisesAnAmountOfTheSkirmishAndTheHelpTellsOfTheFrame) {
  WindowedGame game;
  PadRun run{*game.runtime};
  start_gamepads();
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  run.press(PadButton::south);
  run.type_key(SDLK_S);
  ASSERT_EQ(run.runtime.state.screen, Screen::skirmish);
  const auto place = [&](std::string_view name) {
    const auto& layout = frontend_view(run.runtime).resources.layout;
    return std::ranges::find(layout, name, [](const auto& one) { return one.common.name; }) - layout.begin();
  };
  const auto help = [&] { return frontend_view(run.runtime).resources.layout[place("HELPTEXT")]; };
  frontend_view(run.runtime).focus_index = static_cast<i32>(place("Energy0"));
  run.press(PadButton::dpad_left);
  ASSERT_EQ(frontend_focus(run.runtime), place("Metal0"));
  EXPECT_THAT(std::get<ui::gui_layout::LabelFields>(help().fields).text, testing::HasSubstr("metal"));

  const i32& metal = frontend_session(run.runtime).skirmish.slots[0].metal;
  run.down(PadButton::south);
  run.step(100, 40);
  run.up(PadButton::south);
  EXPECT_EQ(metal, 10'000) << "and no further";
  run.tap(PadButton::l2);
  EXPECT_EQ(metal, 9'500);
}

TEST_F(PluggedDeck, ItsRingsAndHintsAreNoSmallerOnAScreenOfMorePixels) {
  const auto scale = [&](i32 width, i32 height) {
    run.runtime.layout = ui::display_layout::make_match_layout(width, height, 2);
    return touch_viewport(run.runtime).scale;
  };
  const f32 usual = scale(1920, 1080);
  EXPECT_FLOAT_EQ(scale(3840, 2160), 2 * usual);
  EXPECT_FLOAT_EQ(scale(1280, 800), usual) << "a small screen is nearer";
}

TEST_F(PluggedDeck, APressesTheButtonOfTheMatchsMenuThatHasTheFocus) {
  const auto press = [&](std::initializer_list<PadButton> buttons) {
    for (const PadButton button : buttons) run.press(button);
  };
  press({PadButton::start, PadButton::dpad_up, PadButton::south});
  ASSERT_TRUE(match_menu_shown(run.runtime));
  EXPECT_EQ(run.runtime.menus.get()->level, MatchMenuLevel::exit_menu);
  press({PadButton::start});
  EXPECT_TRUE(match_menu_shown(run.runtime)) << "first what lies over it is closed";
  press({PadButton::start});
  EXPECT_FALSE(match_menu_shown(run.runtime)) << "by the button that opened it";
}

TEST_F(PluggedDeck, TheLineNamesTheOptionsWhereTheirButtonOpensThem) {
  const auto opens = [&] {
    const bool named = run.hud().menu_settings;
    run.press(PadButton::north);
    const bool opened = engine_settings_dialog(run.runtime) != nullptr;
    EXPECT_EQ(named, opened);
    return opened;
  };
  run.press(PadButton::start);
  EXPECT_TRUE(opens());
  run.press(PadButton::east);
  for (const PadButton button : {PadButton::dpad_up, PadButton::south}) run.press(button);
  ASSERT_EQ(run.runtime.menus.get()->level, MatchMenuLevel::exit_menu);
  EXPECT_FALSE(opens());
}

TEST_F(PluggedDeck, AButtonWhoseReleaseWasLostWhileAMissionWasLoadingWorksAtOnce) {
  run.hold(PadButton::dpad_left);
  ASSERT_EQ(run.hud().sheet, touch_hud::Sheet::select);
  run.deck.set(PadButton::dpad_left, false);
  SDL_PumpEvents();
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  run.step();
  run.press(PadButton::dpad_left);
  EXPECT_EQ(run.hud().sheet, touch_hud::Sheet::none);
}

TEST_F(PluggedDeck, APressWhoseReleaseWasLostKeepsNoOtherFromClicking) {
  run.xbox.attach();
  run.step(16, 3);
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
    EXPECT_TRUE(run.selected({run.troopers[0]}, {run.commander})) << other_pad_used;
  }
}

TEST_F(PluggedDeck, AStickAndATriggerThatWereLetGoWhileABattleWasLoadingRestInIt) {
  run.deck.set_stick(Side::left, {1, 0});
  run.down(PadButton::r2);
  run.deck.let_go();
  SDL_PumpEvents();
  SDL_FlushEvents(SDL_EVENT_FIRST, SDL_EVENT_LAST);
  leave_match(run.runtime);
  load(run.runtime, Screen::main_menu);
  start_benchmark_skirmish(run.runtime);
  run.step();
  const MapPoint before = run.camera();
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
  run.send_mouse(SDL_EVENT_MOUSE_MOTION, frame_point({radar.x + 10, radar.y + 10}));
  EXPECT_EQ(run.camera(), before);
}

TEST_F(PluggedDeck, AStickThatMovesTheMapWhenAMenuOpensStepsThroughItOnlyWhenItIsPushedAnew) {
  run.press(PadButton::start);
  const i32 usual = ui::frontend_dialogs::dialog_top()->focus;
  run.press(PadButton::start);
  run.deck.set_stick(Side::left, {0, 1});
  run.step(16, 3);
  run.press(PadButton::start);
  ASSERT_TRUE(match_menu_shown(run.runtime));
  EXPECT_EQ(ui::frontend_dialogs::dialog_top()->focus, usual);
  run.deck.set_stick(Side::left, {});
  run.step();
  run.push_stick(Side::left, {0, 1});
  EXPECT_NE(ui::frontend_dialogs::dialog_top()->focus, usual);
}

TEST_F(PluggedDeck, OnlyALongHoldDestroysAUnit) {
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

TEST_F(PluggedDeck, UnpluggedItLetsGoOfAllThatItHeld) {
  run.point_at(run.ground_beside(run.commander, 96, 0), "open ground");
  run.down(PadButton::r4);
  run.down(PadButton::r5);
  run.deck.set_stick(Side::left, {1, 0});
  run.step();
  ASSERT_TRUE(pad_force_held(run.runtime));
  run.deck.detach();
  run.step(16, 2);
  const MapPoint camera = run.camera();
  run.step(16, 5);
  EXPECT_EQ(run.camera(), camera);
  EXPECT_FALSE(pad_input_held(run.runtime.pad.get()));
  EXPECT_TRUE(run.modifiers_are_the_keyboards());
  EXPECT_TRUE(run.hud().pad.missed && !run.hud().pad.badges) << "nothing names its buttons";
  run.type_key(SDLK_F3);
  EXPECT_FALSE(run.hud().pad.hud) << "who has keys doesn't miss it";
}

TEST_F(PluggedDeck, UnpluggedItLeavesTheMouseNothingThatItHadSwitchedOn) {
  run.deck.detach();
  run.xbox.attach();
  run.pad = &run.xbox;
  run.step(16, 3);
  for (const PadButton tapped : {PadButton::r1, PadButton::l1}) run.press(tapped);
  ASSERT_FALSE(run.modifiers_are_the_keyboards());
  run.xbox.detach();
  run.step(16, 3);
  EXPECT_TRUE(run.modifiers_are_the_keyboards());
}

TEST_F(PluggedDeck, UnpluggedItPlacesNoBuildingThatItsButtonHeld) {
  run.begin_with(run.commander);
  const u16 solar = run.type_of("ARMSOLAR");
  activate_match_hud(run.runtime, run.build_button("ARMSOLAR"), true);
  run.point_at(run.legal_site_point(), "a legal building site");
  run.down(PadButton::south);
  run.deck.detach();
  run.step(16, 3);
  EXPECT_TRUE(run.builds_of(run.commander, solar).empty());
}

TEST_F(PluggedDeck, AnOreDrillGoesOntoTheOreBesideThePointer) {
  const FramePoint ore = hold_drill_over_the_only_ore();
  const auto site = build_site_under(run.runtime, ore.x, ore.y);
  // The farther one is as far from the ore as the drill is wide. Who points beyond means the bare ground.
  for (const f32 beside : {20.0f, 70.0f, 130.0f}) {
    activate_match_hud(run.runtime, run.build_button("ARMMEX"), true);
    run.point_at(ore + FramePoint{beside, 0}, "beside the ore");
    const auto shown = build_site_shown(run.runtime, run.pointer().x, run.pointer().y);
    EXPECT_EQ(shown->position.x == site->position.x, beside < 100) << "before it is pressed";
    run.tap(PadButton::r2);
    const Queue builds = run.builds_of(run.commander, run.type_of("ARMMEX"));
    ASSERT_EQ(builds.size(), 1u);
    EXPECT_EQ(builds[0].point.x == site->position.x && builds[0].point.z == site->position.z, beside < 100) << beside;
  }
}

TEST_F(PluggedDeck, AnOreDrillStaysAwayFromOreThatIsTaken) {
  const FramePoint ore = hold_drill_over_the_only_ore();
  const auto site = build_site_under(run.runtime, ore.x, ore.y);
  ASSERT_TRUE(spawn_finished_unit(run.runtime, run.type_of("ARMMEX"), site->position.x, site->position.z));
  const FramePoint beside = ore + FramePoint{70, 0};
  run.point_at(beside, "beside the ore");
  run.tap(PadButton::r2);
  EXPECT_NEAR(run.pointer().x, beside.x, 1);
}

TEST_F(PluggedDeck, ShortPushesOfTheStickTakeADrillAwayFromAnOre) {
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  const FramePoint ore = hold_drill_over_the_only_ore();
  pad_access::place_pointer(run.runtime, ore);
  run.push_stick(Side::right, {0.45f, 0});
  run.step(16, 3);
  EXPECT_GT(run.pointer().x, ore.x + 30);
}

TEST_F(PluggedDeck, AStickThatIsHeldOnAnotherPadLetsTheMapStandStillOnceTheButtonsOfThisOneArePressed) {
  run.xbox.attach();
  run.step(16, 3);
  run.xbox.set_stick(Side::left, {1, 0});
  const MapPoint start = run.camera();
  run.step(16, 5);
  ASSERT_NE(run.camera(), start);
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
  run.xbox.set_stick(Side::right,
                     wedge_direction(run.radial_slot(touch_hud::radial_item(touch_hud::Order::patrol)), 12));
  run.step(16, 3);
  run.up(PadButton::r1);
  ASSERT_FALSE(run.hud().radial_open);
  const auto at = run.pointer();
  run.step(16, 20);
  EXPECT_EQ(run.pointer(), at) << "the thumb is still there";
  run.xbox.set_stick(Side::right, {});
  run.step(16, 2);
  run.xbox.set_stick(Side::right, {1, 0});
  run.step(16, 5);
  EXPECT_GT(run.pointer().x, at.x);
}

TEST_F(PluggedDeck, UnpluggedInTheHandsOfALonePlayerItPausesTheMatch) {
  for (const bool typed_since : {true, false}) {
    run.press(PadButton::dpad_up);
    if (typed_since) run.type_key(SDLK_F3);
    run.deck.detach();
    run.step(16, 3);
    EXPECT_NE(match_menu_shown(run.runtime), typed_since);
    run.deck.attach();
    run.step(16, 3);
  }
  run.press(PadButton::start);
  EXPECT_FALSE(match_menu_shown(run.runtime)) << "it is back, and goes on";
}

TEST_F(PluggedDeck, UnpluggedInHisHandsItIsMissedThoughAnotherLiesBesideHim) {
  run.xbox.attach();
  run.step(16, 3);
  run.press(PadButton::dpad_up);
  run.deck.detach();
  run.step(16, 3);
  EXPECT_TRUE(match_menu_shown(run.runtime));
  EXPECT_FALSE(run.hud().pad.missed);
  run.xbox.detach();
  run.step(16, 3);
  EXPECT_TRUE(run.hud().pad.missed);
}

// Held, that button opens the ring of orders; tapped, it queues the next ones. Most players hold it as they hold Shift.
TEST_F(PluggedDeck, WhoClicksWhileHeHoldsTheRingsButtonQueuesHisOrders) {
  run.deck.detach();
  run.xbox.attach();
  run.pad = &run.xbox;
  run.step(16, 3);
  for (const bool ring : {false, true}) {
    run.begin_with(run.commander);
    stop_orders(run.match(), run.commander);
    const FramePoint right = run.ground_beside(run.commander, 96, 0), above = run.ground_beside(run.commander, 0, -96);
    const auto send = [&](FramePoint to) {
      pad_access::place_pointer(run.runtime, to);
      run.tap(PadButton::r2);
    };
    pad_access::place_pointer(run.runtime, right);
    run.down(PadButton::r1);
    if (ring) run.step(50, 9);
    ASSERT_EQ(run.hud().radial_open, ring);
    run.tap(PadButton::r2);
    send(above);
    run.up(PadButton::r1);
    EXPECT_EQ(run.queue_of(run.commander).size(), 2u) << ring;
    EXPECT_FALSE(run.hud().radial_open);
    send(right);
    EXPECT_EQ(run.queue_of(run.commander).size(), 1u) << "it holds only as long as the button";
  }
}

TEST_F(PluggedDeck, ABuildingThatIsQueuedStaysInTheHandWhenTheButtonForItIsLetGo) {
  run.deck.detach();
  run.xbox.attach();
  run.pad = &run.xbox;
  run.step(16, 3);
  const u16 solar = run.type_of("ARMSOLAR");
  run.begin_with(run.commander);
  pad_access::place_pointer(run.runtime, run.gadget_point(run.build_button("ARMSOLAR")));
  run.tap(PadButton::r2);
  std::optional<FramePoint> before;
  for (const bool last : {false, true}) {
    ASSERT_TRUE(placing_building(run.runtime));
    pad_access::place_pointer(run.runtime, *(before = run.legal_site_point(before)));
    run.step(16, 2);
    EXPECT_EQ(run.hud().tap_action, touch_hud::TapAction::build) << "the hint tells of it";
    if (!last) run.down(PadButton::r1);
    run.tap(PadButton::r2);
    if (!last) run.up(PadButton::r1);
    run.step(16, 20);
    EXPECT_EQ(run.builds_of(run.commander, solar).size(), last ? 2u : 1u) << "it goes behind the first";
    if (last) break;
    pad_access::place_pointer(run.runtime, *before);
    run.step(16, 2);
    EXPECT_EQ(build_site_shown(run.runtime, before->x, before->y)->planned, PlannedThere::the_same);
    EXPECT_TRUE(run.hud().takes_back) << "the hint tells of that, too";
  }
  EXPECT_FALSE(placing_building(run.runtime));
}

// In a fight, too, where an army is selected and an enemy stands close by.
TEST_F(PluggedDeck, APressDoesWhatAClickOfTheMouseDoesThere) {
  pad_state(run.runtime).forced_used = true;
  run.paused() = true;
  const u16 own = run.troopers[1], enemy = add_enemy_beside(own, 60);
  run.look_at_units({own, run.lab});
  const FramePoint at_own = run.unit_point(own), at_enemy = run.unit_point(enemy);
  const FramePoint places[] = {at_own,
                               run.unit_point(run.lab),
                               run.unit_point(run.commander),
                               at_enemy,
                               (at_own + at_enemy) * 0.5f,
                               run.ground_beside(own, 0, -26),
                               run.ground_beside(own, 0, -96)};
  for (const bool army : {true, false}) {
    for (const FramePoint& place : places) {
      std::vector<u16> selected[2];
      Queue orders[2];
      for (const bool pad : {true, false}) {
        stop_orders(run.match(), run.troopers[0]);
        run.select_alone(run.commander);
        if (army) touch_dispatch_access::select_item(run.runtime, 1);
        run.step(400);
        if (pad) {
          pad_access::place_pointer(run.runtime, place);
          run.step(16, 2);
          run.press(PadButton::r2);
        } else {
          run.mouse_click(place);
        }
        selected[pad] = selected_local_ids(run.runtime);
        orders[pad] = run.queue_of(army ? run.troopers[0] : run.commander);
      }
      const std::string where = std::to_string(&place - places) + (army ? " with an army" : " with the commander");
      EXPECT_EQ(selected[true], selected[false]) << where;
      EXPECT_TRUE(same_orders(orders[true], orders[false])) << where;
    }
  }
}

TEST_F(PluggedDeck, AnEnemyWhomTheLineHasJustNamedIsAttackedThoughHeDrivesOn) {
  pad_state(run.runtime).forced_used = true;
  run.paused() = true;  // or they would find each other by themselves
  const u16 enemy = add_enemy_beside(run.troopers[1], 60);
  Unit& driving = run.match().world.units[enemy];
  for (const u64 late : {80, 800}) {
    run.begin_with(run.troopers[0]);
    stop_orders(run.match(), run.troopers[0]);
    run.look_at_units({enemy});
    pad_access::place_pointer(run.runtime, run.unit_point(enemy));
    run.step(16, 2);
    EXPECT_EQ(run.hud().tap_action, touch_hud::tap_action(touch_hud::Order::attack));
    driving.z += 80 * 65536;
    step_match_simulation(run.runtime);  // and he is drawn there
    run.step(late / 8, 8);
    run.press(PadButton::r2);
    sim::match_runtime::OrderRecordView order[1];
    ASSERT_NE(queue_records(run.match(), run.troopers[0], false, order), 0u);
    EXPECT_EQ(order[0].target.index == enemy, late < 300) << late;
    driving.z -= 80 * 65536;
    run.step(400);
  }
}

TEST_F(PluggedDeck, AShortPressWhileTheStickStillMovesMeansWhatWasUnderThePointer) {
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  for (const bool on_unit : {true, false}) {
    run.begin_with(run.commander);
    stop_orders(run.match(), run.commander);
    run.look_at_units({run.commander, run.troopers[0]});
    pad_access::place_pointer(run.runtime,
                              on_unit ? run.unit_point(run.troopers[0]) : run.ground_beside(run.commander, 96, 0));
    run.xbox.set_stick(Side::right, {0, -1});
    run.down(PadButton::r2);
    run.step(16, 6);
    run.up(PadButton::r2);
    run.xbox.set_stick(Side::right, {});
    run.step(400);
    EXPECT_TRUE(on_unit ? run.selected({run.troopers[0]}, {run.commander})
                        : run.selected(run.commander) && run.queue_of(run.commander).size() == 1);
  }
}

TEST_F(PluggedDeck, AShortPressOfTheOtherTriggerPullsNoMapButOrdersWhereItDoesSo) {
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  run.begin_with(run.commander);
  run.runtime.view->interface_mode = 1;
  pad_access::place_pointer(run.runtime, run.ground_beside(run.commander, 96, 0));
  run.xbox.set_stick(Side::right, {0, -1});
  run.down(PadButton::l2);
  run.step(16, 6);
  run.up(PadButton::l2);
  EXPECT_EQ(run.queue_of(run.commander).size(), 1u);
}

TEST_F(PluggedDeck, AMapThatIsPulledLongIsNoClickThoughTheOtherTriggerGoesDownMeanwhile) {
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  run.begin_with(run.commander);
  pad_access::place_pointer(run.runtime, run.ground_beside(run.commander, 96, 0));
  run.down(PadButton::l2);
  run.xbox.set_stick(Side::right, {0, -1});
  run.step(16, 30);
  run.down(PadButton::r2);
  run.up(PadButton::l2);
  EXPECT_TRUE(run.selected(run.commander));
}

TEST_F(PluggedDeck, AClickIsOverWhenAnotherButtonSelectsOrMovesTheView) {
  set_unit_squad(run.match(), run.commander, 2);
  for (const auto& others :
       {std::vector{PadButton::dpad_up}, {PadButton::l3}, {PadButton::l5, PadButton::dpad_right}}) {
    run.begin_with(run.troopers[0]);
    stop_orders(run.match(), run.troopers[0]);
    stop_orders(run.match(), run.commander);
    pad_access::place_pointer(run.runtime, run.ground_beside(run.troopers[0], 0, -96));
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
  for (StandIn* pad : {&run.deck, &run.xbox}) {
    run.pad = pad;
    if (pad == &run.xbox) pad->attach();
    run.step(16, 3);
    const bool grips = pad == &run.deck;
    const auto click_with = [&](PadButton latch, FramePoint at) {
      pad_access::place_pointer(run.runtime, at);
      run.down(latch);
      if (grips) run.step(100, 5);
      if (!grips) pad->set_stick(Side::right, {0, -1});  // which is not at rest yet
      run.down(PadButton::r2);
      run.up(latch);
      run.up(PadButton::r2);
      pad->set_stick(Side::right, {});
      run.step(400);
    };
    run.begin_with(run.commander);
    pad_access::place_pointer(run.runtime, run.ground_beside(run.commander, 96, 0));
    run.press(PadButton::r2);
    click_with(grips ? PadButton::r4 : PadButton::r1, run.ground_beside(run.commander, 0, -96));
    EXPECT_EQ(run.queue_of(run.commander).size(), 2u) << grips;
    run.look_at_units({run.commander, run.troopers[0]});
    click_with(grips ? PadButton::l4 : PadButton::l1, run.unit_point(run.troopers[0]));
    EXPECT_TRUE(run.selected({run.commander, run.troopers[0]}, {})) << grips;
  }
}

TEST_F(PluggedDeck, AZoomAtItsBeginningLeavesABandAsItIs) {
  run.pad = &run.xbox;
  run.xbox.attach();
  run.step(16, 3);
  run.begin_with(run.commander);
  run.look_at_units({run.commander, run.troopers[0]});
  pad_access::place_pointer(run.runtime, run.unit_point(run.troopers[0]) - FramePoint{40, 40});
  run.down(PadButton::r2);
  run.tap(PadButton::dpad_down);
  run.step(100, 3);
  pad_access::place_pointer(run.runtime, run.unit_point(run.troopers[0]) + FramePoint{40, 40});
  run.up(PadButton::r2);
  EXPECT_TRUE(run.selected({run.troopers[0]}, {run.commander}));
}

TEST_F(PluggedDeck, ThePointerOfABattleIsGoneInItsMenu) {
  pad_access::place_pointer(run.runtime, run.ground_beside(run.commander, 96, 0));
  run.step();
  EXPECT_FALSE(pad_left_pointer(run.runtime));
  run.press(PadButton::start);
  ASSERT_TRUE(match_menu_shown(run.runtime));
  EXPECT_TRUE(pad_left_pointer(run.runtime));
  pad_access::place_pointer(run.runtime, run.pointer() + FramePoint{20, 0});
  EXPECT_FALSE(pad_left_pointer(run.runtime)) << "the stick brings it back";
  run.press(PadButton::start);
  ASSERT_FALSE(match_menu_shown(run.runtime));
  run.mouse_click(run.ground_beside(run.commander, 0, -96));
  run.type_key(SDLK_ESCAPE);
  ASSERT_TRUE(match_menu_shown(run.runtime));
  EXPECT_FALSE(pad_left_pointer(run.runtime)) << "nor does who plays with the mouse lose it";
}

// The pad chose the battle in the menus, by keys of its own making, and is gone before its first press there.
TEST_F(PluggedDeck, UnpluggedAfterItHasChosenInAMenuItPausesTheMatch) {
  run.press(PadButton::start);
  ASSERT_TRUE(match_menu_shown(run.runtime));
  run.press(PadButton::dpad_down);
  run.press(PadButton::east);
  ASSERT_FALSE(match_menu_shown(run.runtime));
  run.deck.detach();
  run.step(16, 3);
  EXPECT_TRUE(match_menu_shown(run.runtime));
}

TEST_F(PluggedDeck, TheArmyIsWhoFightsAndBuildersComeOneAfterTheOther) {
  constexpr u8 army = 1, builders = 2;
  const Unit& near = run.match().world.units[run.troopers[2]];
  const auto add = [&](i32 aside) {
    return spawn_finished_unit(run.runtime, run.type_of("FXAWRIT"), near.x + (aside << 16), near.z)->index;
  };
  const u16 busy = add(-64), idle = add(64);
  const FixedVec3 there{near.x, near.y, near.z};
  issue_or_cancel_order(run.match(), busy, data::mission_types::patrol, false, 0, &there, 0, 0);

  touch_dispatch_access::select_item(run.runtime, army);
  EXPECT_THAT(selected_local_ids(run.runtime), testing::UnorderedElementsAreArray(run.troopers));
  for (const u16 next : {idle, busy, run.commander, idle}) {
    touch_dispatch_access::select_item(run.runtime, builders);
    EXPECT_THAT(selected_local_ids(run.runtime), testing::ElementsAre(next));
  }
}

TEST_F(PluggedDeck, ThePagesOfBuildingsGoRoundAmongThemselves) {
  run.hold(PadButton::l1);
  for (const bool forward : {false, true}) {
    std::vector<i32> pages;
    for (i32 turn = 0; turn < 3; ++turn) {
      touch_dispatch_access::turn_build_ring_page(run.runtime, forward);
      run.step();
      EXPECT_FALSE(run.hud().build_ring.orders);
      pages.push_back(hud_page(run.runtime).build_page);
    }
    EXPECT_EQ(pages, forward ? (std::vector{2, 3, 1}) : (std::vector{3, 2, 1}));
  }
}

TEST_F(PluggedDeck, PagesWithNothingToBuildAreLeftOut) {
  World& world = run.match().world;
  open_match_build_page(run.runtime, 2);
  for (const u16 gadget : build_page_gadgets(run.runtime)) {  // as a mission leaves them out
    world.unit_defs[run.type_of(hud_gadgets(run.runtime)[gadget].common.name)].unit_name[0] = '\0';
  }
  run.hold(PadButton::l1);
  constexpr std::size_t east = 2;
  for (const i32 page : {1, 3, 1}) {
    EXPECT_EQ(hud_page(run.runtime).build_page, page);
    EXPECT_EQ(run.hud().build_ring.slots[east].words, page == 1 ? "2/2" : "1/2");
    touch_dispatch_access::turn_build_ring_page(run.runtime, true);
    run.step();
  }
}

TEST_F(PluggedDeck, FactoriesAreChosenOneKindAfterTheOther) {
  const u16 others = place_finished_structure(run.runtime, run.type_of("FXAVEHW"), run.lab)->index;
  constexpr u8 factories = 3;
  const auto chosen = [&] {
    touch_dispatch_access::select_item(run.runtime, factories);
    EXPECT_FALSE(primary_unit_build_pages(run.runtime).empty());
    return selected_local_ids(run.runtime);
  };
  const std::vector<u16> first = chosen(), second = chosen();
  EXPECT_THAT(first, testing::AnyOf(testing::ElementsAre(run.lab), testing::ElementsAre(others)));
  EXPECT_THAT(second, testing::AllOf(testing::SizeIs(1), testing::Ne(first)));
  EXPECT_EQ(chosen(), first);
}

TEST_F(PluggedDeck, TheButtonThatFollowsAUnitEndsItWithSeveralSelected) {
  run.type_key(SDLK_A, SDL_KMOD_LCTRL);
  ASSERT_GT(selected_local_ids(run.runtime).size(), 1u);
  for (const bool follows : {true, false, true}) {
    run.tap(PadButton::r3);
    EXPECT_EQ(match_camera(run.runtime).tracking, follows);
  }
}

TEST_F(PluggedDeck, AGroupWithABuilderGetsItsStandingOrdersInTheRing) {
  run.point_at(run.ground_beside(run.commander, 96, 0), "open ground");
  run.type_key(SDLK_A, SDL_KMOD_LCTRL);
  ASSERT_TRUE(run.selected({run.commander, run.troopers[0]}, {}));
  run.down(PadButton::l1);
  const auto give = [&](u32 wedge) {
    run.touch(Side::right, trackpad_centre + wedge_direction(wedge, 8) * 0.35f);
    run.step();
    run.press(PadButton::r2);
  };
  constexpr u32 fire_orders = 0, previous_page = 6;
  ASSERT_FALSE(run.hud().build_ring.orders);
  give(previous_page);
  ASSERT_TRUE(run.hud().build_ring.orders);
  const std::string before = run.hud().build_ring.slots[fire_orders].words;
  give(fire_orders);
  EXPECT_NE(run.hud().build_ring.slots[fire_orders].words, before);
}

TEST_F(PluggedDeck, ABuildingKeepsItsWedgeWhereAMissionLeavesOutAnother) {
  run.down(PadButton::l1);
  const auto& slots = run.hud().build_ring.slots;
  const i16 first = slots[0].gadget, second = slots[1].gadget;
  ASSERT_GT(second, 0);
  const std::string& left_out = hud_gadgets(run.runtime)[static_cast<std::size_t>(first)].common.name;
  run.match().world.unit_defs[run.type_of(left_out)].unit_name[0] = '-';
  run.step();
  EXPECT_EQ(slots[0].kind, touch_hud::BuildWedgeKind::empty);
  EXPECT_EQ(slots[1].gadget, second);
}

TEST_F(PluggedDeck, WithReclaimArmedATreeIsTakenByItsCrown) {
  const FramePoint foot = run.ground_beside(run.commander, 96, 0);
  const FixedVec3 place = run.ground_under(foot, "no ground beside the commander");
  place_tree(place, "FXTree1");
  run.point_at(foot - FramePoint{0, 36}, "the crown");
  EXPECT_EQ(reclaimed_column(), place.x >> 20);
}

TEST_F(PluggedDeck, WithReclaimArmedTheTreeInFrontIsTakenWhereItHidesItsNeighbour) {
  const FramePoint foot = run.ground_beside(run.commander, 96, 0);
  const FixedVec3 fir = run.ground_under(foot, "no ground beside the commander");
  place_tree(fir, "FXTree2");
  place_tree({fir.x - fixed_plot, fir.y, fir.z}, "FXTree1");
  render_match_surface(run.runtime);
  const auto to_middle = [](i32 fixed) { return static_cast<f32>(8 - (fixed >> 16 & 15)); };
  const FramePoint trunk = foot + FramePoint{to_middle(fir.x), to_middle(fir.z)};
  run.point_at(trunk - FramePoint{13, 12}, "the fir's left branches, before the round tree");
  EXPECT_EQ(reclaimed_column(), fir.x >> 20);
}

// Without grips a ring opens only once its button has been held.
TEST_F(PluggedDeck, ARingIsGoneOnceItsButtonIsLetGo) {
  run.deck.detach();
  run.xbox.attach();
  run.pad = &run.xbox;
  run.step(16, 3);
  run.down(PadButton::r1);
  run.step(10, 40);
  ASSERT_TRUE(run.hud().radial_open);
  run.up(PadButton::r1);
  EXPECT_FALSE(run.hud().radial_open);
}

TEST_F(PluggedDeck, ItRumblesOnceItHasRefusedAPulse) {
  run.tap(PadButton::west);
  run.deck.log = {.rumbles = {}, .effects = {}, .refuses_effects = true};
  play_pad_haptic(run.runtime, Haptic{});
  play_pad_haptic(run.runtime, Haptic{});
  EXPECT_EQ(run.deck.log.effects.size(), 1u);
  EXPECT_FALSE(run.deck.log.rumbles.empty());
}

TEST_F(PluggedDeck, AKeysPlaceCountsWhereThereAreNoLatinLetters) {
  const auto follows_after = [this](SDL_Keycode in_the_place_of_t) {
    stop_match_tracking(run.runtime);
    SDL_Event event = made_key_event(in_the_place_of_t, SDL_KMOD_NONE, true);
    event.key.scancode = SDL_SCANCODE_T;
    handle_match_hotkey(run.runtime, event.key);
    return match_camera(run.runtime).tracked_unit == run.commander;
  };
  EXPECT_TRUE(follows_after(U'\u0435')) << "as on a Russian keyboard";
  EXPECT_FALSE(follows_after(SDLK_G)) << "as on a Colemak one";
}

TEST_F(PluggedDeck, AClickOnAWorksThatBuildsMeansTheWorks) {
  sim::match_runtime::queue_factory_build(run.match(), run.lab, run.type_of("ARMPW"), 1);
  const auto frame = [&] {
    return std::ranges::find_if(run.match().state.units, [&](const Unit& unit) {
      return unit.type_index == run.type_of("ARMPW") && unit.build_remaining > 0;
    });
  };
  for (int tick = 0; tick < 300 && frame() == run.match().state.units.end(); ++tick) step_match_simulation(run.runtime);
  ASSERT_NE(frame(), run.match().state.units.end());
  run.look_at_units({run.lab});
  run.select_alone(run.commander);
  arm_match_command(run.runtime, "DEFEND", true);
  run.step();
  const FramePoint at = run.unit_point(frame()->index);
  run.mouse_click(at);
  sim::match_runtime::OrderRecordView orders[4];
  const u32 count = queue_records(run.match(), run.commander, false, orders);
  ASSERT_NE(count, 0u);
  EXPECT_EQ(orders[count - 1].target.index, run.lab) << "or he would follow the unit into battle";
  run.mouse_click(at);
  EXPECT_TRUE(run.selected({run.lab}, {run.commander}));
}

TEST_F(PluggedDeck, ABandTakesAllInIt) {
  run.look_at_units({run.troopers[0], run.lab});
  run.step();
  box_select_units(run.runtime, unit_canvas_point(run.runtime, run.lab),
                   unit_canvas_point(run.runtime, run.troopers[0]), false);
  EXPECT_TRUE(run.selected({run.troopers[0], run.lab}, {}));
}

TEST_F(PluggedDeck, TheViewFollowsACommanderCalledByKeyOrButton) {
  for (const bool key : {true, false}) {
    stop_match_tracking(run.runtime);
    run.select_alone(0);
    key ? run.type_key(SDLK_C, SDL_KMOD_LCTRL) : run.tap(PadButton::dpad_up);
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
  ASSERT_TRUE(save_profile(game.folder / keys::profile_file_name, moved, error));
  load_key_bindings(game.folder / "");
  const auto follows_after = [this](const auto& input) {
    stop_match_tracking(run.runtime);
    input();
    return match_camera(run.runtime).tracked_unit == run.commander;
  };
  EXPECT_TRUE(follows_after([this] { run.type_key(SDLK_Q); }));
  EXPECT_FALSE(follows_after([this] { run.type_key(SDLK_T); }));
  EXPECT_TRUE(follows_after([this] { run.tap(PadButton::r3); }));
  open_chat_line(run.runtime);
  EXPECT_FALSE(keys_remapped(run.runtime));
  set_profile(keys::defaults(), error);
}
