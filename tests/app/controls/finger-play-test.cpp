// Fingers find their way through menus, panels and the controls made for them.
#include "app/controls/touch/fingers/radial-orders.h"
#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/options/options.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/settings/profile-layers.h"
#include "checks/frames/presented-frames.h"
#include "checks/synthetic-clicks.h"
#include "checks/touch/touch-check.h"
#include "data/mods/mod-profile.h"
#include "finger-game.h"
#include "present/world/radar-picture.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/display-layout/layout-mapping.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/touch/hud-texts.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

namespace {

// As in the flat picture that the check looks at; but the renderer rounds otherwise when it blends and stretches.
void expect_controls_on_the_window(TouchRun& run, Runtime& runtime) {
  park_pointer(runtime);
  // One picture is what the window shows, the other what was composed for it. The pointer is
  // parked before both are taken, and its square is left out of the comparison.
  const FramePicture presented = presented_frame(runtime), composed = composed_frame(runtime);
  const auto difference = [&](const Rect& rect) {
    return compare(presented, composed, {rect.x, rect.y, rect.width, rect.height}, pointer_square(runtime)).mean;
  };
  for (const auto& control : run.frame().all()) {
    if (control.control != Control::dismiss) {
      EXPECT_LT(difference(control.rect), 2) << rect_text(control.rect);
    }
  }
  // The regions of the game's picture may differ by up to 20, against 2 for controls, since they
  // are stretched. A layout without regions checks nothing here.
  for (u8 i = 0; i < runtime.layout.region_count; ++i) EXPECT_LT(difference(runtime.layout.regions[i].canvas), 20);
}

touch_hud::Point middle_of(const std::vector<ui::gui_layout::Gadget>& layout, std::string_view name) {
  const auto gadget = std::ranges::find(layout, name, [](const auto& one) { return one.common.name; });
  // A wrong name ends the test with that name in the message, instead of reading past the end of
  // the layout.
  if (gadget == layout.end()) throw std::runtime_error("no gadget " + std::string{name});
  return touch_hud::middle({gadget->common.xpos, gadget->common.ypos, gadget->common.width, gadget->common.height});
}

// Of the dialog on top.
FramePoint dialog_button(Runtime& runtime, std::string_view name) {
  const auto& dialog = *ui::frontend_dialogs::dialog_top();
  const auto& panel = dialog.root().common;
  const touch_hud::Point at = middle_of(dialog.resources.layout, name);
  // The panel's corner and the button's middle are both in the dialog's own units, so the sum is
  // scaled once: a corner at 100 and a middle at 40 give 280 at a scale of 2. There has to be a
  // dialog on the stack.
  return frame_point({panel.xpos + at.x, panel.ypos + at.y}) * static_cast<f32>(match_dialog_scale(runtime, dialog));
}

std::vector<u8> bar_below(TouchRun& run) {
  // Has the frame drawn first, so that the pixels read below belong to the present state.
  run.picture();
  const auto& hud = match_pictures(run.runtime).hud;
  // Copies the last 32 rows at three bytes a pixel, which is 61440 bytes for a picture 640 wide.
  // As a copy it can be compared with the bar of later frames.
  return {hud.pixels.end() - std::ptrdiff_t{32} * hud.width * 3, hud.pixels.end()};
}

// A tablet and a phone, both held sideways. The heights lie on either side of the 400 below which
// the tests here expect the placed layout.
const auto screens = testing::Values(std::pair{1180, 820}, std::pair{844, 390});

}  // namespace

INSTANTIATE_TEST_SUITE_P(TabletAndPhone, Fingers, screens);
// Covers the whole suite in the program, so the tests that other files add to FingersInAMatch run
// at both sizes as well.
INSTANTIATE_TEST_SUITE_P(TabletAndPhone, FingersInAMatch, screens);

TEST_P(Fingers, PassTheirCheckWithAModsMegamap) {
  data::mod_profile::ModProfile profile;
  profile.ui.megamap.on = true;
  runtime.options.mod_profile = std::make_shared<data::mod_profile::ModProfile>(profile);
  // The layers are loaded from the options, so the profile has to be in place there before this
  // call.
  load_profile_layers(runtime);
  check_touch_controls(runtime);
}

TEST_P(Fingers, WalkTheMenusIntoASkirmish) {
  TouchRun run{runtime};
  run.step(16, 3);
  for (const char* button : {"SINGLE", "Skirmish", "Start"}) {
    // Each button leads to another screen, so the layout is read anew in every round. Its places
    // are relative to the panel, whose origin is added for the tap.
    const touch_hud::Point at = middle_of(frontend_view(runtime).resources.layout, button);
    run.tap(frame_point({panel_origin(runtime).x + at.x, panel_origin(runtime).y + at.y}));
    run.step(16, 3);
  }
  // The match takes a number of frames to load; 500 of them bound the wait.
  for (int frame = 0; frame < 500 && runtime.state.screen != Screen::match; ++frame) run.step();
  ASSERT_EQ(runtime.state.screen, Screen::match);
  run.step();
  EXPECT_TRUE(run.frame().find(Control::menu));
  EXPECT_EQ(runtime.layout.placed, GetParam().second < 400);
}

TEST_P(Fingers, PressTheButtonBesideThemButNoneBelowAnExtensionsScreen) {
  TouchRun run{runtime};
  run.step(16, 3);
  load(runtime, Screen::single_player);
  const auto& layout = frontend_view(runtime).resources.layout;
  const auto skirmish = std::ranges::find(layout, "Skirmish", [](const auto& one) { return one.common.name; });
  ASSERT_NE(skirmish, layout.end());
  // Three units to the left of the button's edge, so the finger lands outside it but near enough
  // to be meant for it.
  const FramePoint beside = frame_point({skirmish->common.xpos - 3, middle_of(layout, "Skirmish").y});
  // The picture and its layout stay the same, and just the number of the screen changes, so any
  // difference comes from whose screen it is.
  for (const Screen screen : {Screen::single_player, multiplayer_screen}) {
    runtime.state.screen = screen;
    const u64 finger = run.put_down(beside);
    const ClaimedFinger& claimed = touch_state(runtime).fingers.front();
    // Where the button is found, the press is moved from the landing point onto it. On the
    // extension's screen the two points have to stay equal.
    EXPECT_EQ(claimed.press_point == claimed.landing_point, screen == multiplayer_screen);
    // Cancelled instead of lifted, so the button is not pressed and its screen is still there for
    // the next round.
    run.lift(finger, SDL_EVENT_FINGER_CANCELED);
  }
}

TEST_P(Fingers, TakeTheRowOfAListThatTheyTap) {
  TouchRun run{runtime};
  run.step(16, 3);
  for (const Screen screen : {Screen::single_player, Screen::skirmish, Screen::map_selection}) load(runtime, screen);
  fill_frontend_list(runtime, "MAPNAMES", 50);
  // The last one that shows, too.
  const auto& scrolls = *frontend_scrolls(runtime);
  const auto& shown = scrolls.lists.front().list;
  // A row counts as long as its line of text fits, even if the full pitch does not. With a height
  // of 96, a pitch of 20 and a line of 16, row 4 has exactly 16 left and is still tried; row 5 is
  // not.
  for (i32 row = 0; shown.height - row * shown.pitch >= scrolls.line; ++row) {
    const i32 y = panel_origin(runtime).y + shown.y + 2 + row * shown.pitch + scrolls.line / 2;
    EXPECT_EQ(frontend_list_row_at(runtime, "MAPNAMES", static_cast<f32>(y)), static_cast<std::size_t>(row));
  }
}

TEST_P(Fingers, BringTheirControlsIntoAMatchThatAMouseBegan) {
  TouchRun run{runtime};
  // Without this the touch controls would be there from the start, and the assertion below would
  // fail.
  touch_state(runtime).touch_forced = false;
  run.start_skirmish();
  run.reset();
  ASSERT_FALSE(touch_controls_active(runtime) || runtime.layout.placed);
  run.tap(run.ground_beside(run.commander, 0, -96));
  EXPECT_EQ(runtime.layout.placed, GetParam().second < 400);
  // The commander's place is asked for after the first tap, since the layout that this tap brings
  // in may show him elsewhere on the screen.
  run.tap(run.unit_point(run.commander));
  EXPECT_TRUE(run.selected(run.commander));
  run.tap(Control::clear, "CLEAR");
  EXPECT_FALSE(run.any_selected());
}

TEST_P(FingersInAMatch, TapAControlUnlessTheyMoveFarBesideIt) {
  // Measured from the button's lower edge and scaled by the density: a finger that lifts 20 below
  // it still presses, one that lifts 26 below it does not.
  for (const auto& [beside, pauses] : {std::pair{20.0f, true}, {26.0f, false}}) {
    run.paused() = false;
    const Rect button = run.frame().find(Control::pause)->rect;
    const FramePoint at = centre_of(button);
    run.drag(at, {at.x, static_cast<f32>(touch_hud::bottom(button)) + beside * run.density});
    EXPECT_EQ(run.paused(), pauses) << beside;
  }
}

TEST_P(FingersInAMatch, SeeControlsThatArePaintedOnlyWhenTheyChange) {
  run.begin_with(run.lab);
  if (run.phone) run.open_drawer();
  expect_controls_on_the_window(run, runtime);
  // A reference, so it follows the layer's own count, while the line below keeps the value from
  // before the idle steps.
  const u32& paints = touch_state(runtime).layer.make().paints;
  const u32 before = paints;
  run.step(16, 5);
  EXPECT_EQ(paints, before);
  run.tap(Control::times_five, "x5");
  EXPECT_GT(paints, before);
  expect_controls_on_the_window(run, runtime);
}

TEST_P(FingersInAMatch, SeeTheWholeFrameOfTheViewOnTheRadar) {
  // Palette entries are four bytes apart. The comparison below uses the first three, as many as a
  // pixel of the picture has.
  const u8* colour = &hud_look(runtime).palette[runtime.view->interface_colours[14] * std::size_t{4}];
  // Map pixels to one pixel of the radar, rounded up by the added one: a map 4000 wide on a radar
  // 100 wide would give 41. Each step therefore moves the frame by at least one radar pixel, and
  // ten of them try ten different roundings.
  const i32 side = present::world_renderer::radar_side, pixel = run.match().world.map_width / side + 1;
  for (i32 step = 0; step < 10; ++step) {
    run.look_at({800 + step * pixel, 800 + step * pixel});
    const auto picture = run.picture();
    const Rect radar = ui::display_layout::source_rect_to_canvas(runtime.layout, 0, 0, side, side);
    const Rect32& view = runtime.view->radar.view;
    const touch_hud::Point middle = ui::display_layout::source_to_canvas(runtime.layout, (view.left + view.right) / 2,
                                                                         (view.top + view.bottom) / 2);
    // Walks over the radar from one edge and counts runs of the frame's colour, not pixels, so a
    // line that scaling has made thicker still counts as one. The walk ends where the radar does.
    const auto lines_across = [&](touch_hud::Point at, touch_hud::Point next) {
      i32 lines = 0;
      for (bool before = false; touch_hud::holds(radar, {at.x, at.y, 1, 1}); at = {at.x + next.x, at.y + next.y}) {
        const bool line = std::equal(colour, colour + 3, &picture.pixels[(at.y * picture.width + at.x) * 3]);
        lines += line && !before;
        before = line;
      }
      return lines;
    };
    // A row through the middle of the frame crosses its left and its right side. A count of one
    // would mean that a side got lost in scaling or was cut off.
    EXPECT_EQ(lines_across({radar.x, middle.y}, {1, 0}), 2) << "left and right, step " << step;
    EXPECT_EQ(lines_across({middle.x, radar.y}, {0, 1}), 2) << "above and below, step " << step;
  }
}

TEST_P(FingersInAMatch, LeaveAMouseNoOrdersBelowTheirPanels) {
  for (const char* command : {"MOVE", "PATROL"}) {
    run.reset();
    run.begin_with(run.commander);
    run.tap(Control::select, "SELECT");
    arm_match_command(runtime, command, true);
    run.step();
    const Rect panel = run.frame().sheet;
    ASSERT_FALSE(touch_hud::empty(panel));
    const OrderCommand armed = run.armed();
    // Just inside the sheet's corner, over a map on which the armed command would otherwise be
    // carried out.
    run.mouse_click(frame_point({panel.x + 3, panel.y + 3}));
    EXPECT_EQ(run.armed(), armed);
    EXPECT_EQ(queue_text(run.queue_of(run.commander)), "[]");
    // The second tap on SELECT closes the sheet. The click on open ground then shows that the
    // armed command was still good and that the sheet alone kept the mouse off.
    run.tap(Control::select, "SELECT");
    run.mouse_click(run.ground_beside(run.commander, 0, 96));
    EXPECT_NE(queue_text(run.queue_of(run.commander)), "[]");
  }
}

TEST_P(FingersInAMatch, LeaveAMouseNothingOfABandThatTheyBrokeOff) {
  run.paused() = true;
  run.begin_with(run.commander);
  const FramePoint ground = run.ground_beside(run.commander, 0, 96);
  const u64 first = run.begin_drag(ground, ground + FramePoint{50, 0} * run.density, true);
  ASSERT_TRUE(run.drawing_box());
  // The second finger breaks the box off. Both are lifted before the mouse comes, so that nothing
  // but a remnant of the box could affect its click.
  const u64 second = run.put_down(ground);
  run.step();
  ASSERT_FALSE(run.drawing_box());
  for (const u64 finger : {first, second}) run.lift(finger);
  run.step();
  ASSERT_TRUE(run.selected(run.commander));
  // Clicks where the box began. A band that was still remembered could turn this into an order to
  // the commander.
  click_check_point(runtime, {static_cast<i32>(ground.x), static_cast<i32>(ground.y)}, SDL_BUTTON_RIGHT);
  EXPECT_EQ(queue_text(run.queue_of(run.commander)), "[]");
}

TEST_P(FingersInAMatch, DestroyAUnitOnlyByALongHold) {
  // The finger stays down for 1, 8 or 11 steps of 100, and the unit may be lost in the last case
  // alone. Each round starts from a reset match, as the hold before may have been long enough.
  for (const i32 tenths : {1, 8, 11}) {
    run.reset();
    run.begin_with(run.troopers[0]);
    if (run.phone) run.tap(Control::more, "MORE");
    const u64 finger = run.put_down(run.phone ? run.control_point(Control::more_action, "SELF-DESTRUCT", 1)
                                              : run.gadget_point(run.gadget_named("SELFD").value()));
    run.step(100, tenths);
    run.lift(finger);
    EXPECT_EQ(game.lives_on(run.troopers[0]), tenths < 10) << tenths;
  }
}

TEST_P(FingersInAMatch, OpenAndCloseTheMenu) {
  if (run.phone) run.impose_safe_area();
  for (const bool wanted : {true, false, true}) {
    run.tap(Control::menu, "MENU");
    // On a phone MENU first opens a sheet, whose first item leads to the game's menu. To close the
    // menu, MENU is enough on both.
    if (run.phone && wanted) run.tap(Control::menu_item, "the game's menu", 0);
    ASSERT_EQ(match_menu_shown(runtime), wanted);
  }
  const auto& dialog = *ui::frontend_dialogs::dialog_top();
  // The dialog's left edge is scaled to the window before it is compared with the inset, which on
  // a phone is the one imposed above.
  EXPECT_GE(dialog.root().common.xpos * match_dialog_scale(runtime), runtime.layout.insets.left);
  run.tap(dialog_button(runtime, "OK"));
  EXPECT_FALSE(match_menu_shown(runtime));
}

TEST_P(FingersInAMatch, PressTheMenusButtonThatTheyLandBeside) {
  show_match_pause_menu(runtime);
  run.step();
  const auto& menu = *ui::frontend_dialogs::dialog_top();
  const auto& button = menu.resources.layout[static_cast<std::size_t>(dialog_find(menu, "OK"))].common;
  const f64 half = match_dialog_scale(runtime, menu) * button.height / 2;
  const FramePoint centre = dialog_button(runtime, "OK");
  // Lands 8 pixels below the button's lower edge. A button 20 high at a scale of 2 has a half of
  // 20, so the tap falls 28 below its centre.
  run.tap(centre + FramePoint{0, static_cast<f32>(half + 8)});
  EXPECT_FALSE(match_menu_shown(runtime));
}

TEST_P(FingersInAMatch, OnlyMoveTheViewAndTheClockBesideTheMenu) {
  run.begin_with(run.troopers[0]);
  show_match_pause_menu(runtime);
  run.step();
  const FramePoint at = frame_point({runtime.layout.canvas_width * 13 / 20, runtime.layout.canvas_height * 3 / 5});
  const f32 zoom = match_camera(runtime).zoom;
  const u64 fingers[] = {run.put_down(at), run.put_down(at + FramePoint{60, 0})};
  // The fingers land 60 apart and spread to 90 and then 120, which has to zoom in although the
  // menu is shown.
  for (const f32 apart : {90.0f, 120.0f}) run.move(fingers[1], at + FramePoint{apart, 0});
  for (const u64 finger : fingers) run.lift(finger);
  EXPECT_GT(match_camera(runtime).zoom, zoom);
  run.tap(Control::pause, "PAUSE");
  EXPECT_TRUE(run.paused());

  // Each of these would do something without the menu: give an order, open the ring or let go of
  // the unit. They run in a row, and the checks after them show whether any got through.
  run.tap(at);
  run.hold_release(at);
  run.two_finger_tap(at);
  run.tap(Control::clear, "CLEAR");
  run.mouse_click(run.control_point(Control::clear, "CLEAR"));
  EXPECT_TRUE(match_menu_shown(runtime) && run.selected(run.troopers[0]) && !run.hud().radial_open);
  EXPECT_EQ(queue_text(run.queue_of(run.troopers[0])), "[]");
}

TEST_P(FingersInAMatch, PressNothingInTheMenuWhenTheyPinch) {
  show_match_pause_menu(runtime);
  run.step();
  const FramePoint button = dialog_button(runtime, "OK"), beside = button + FramePoint{200, 0} * run.density;
  const FramePoint step = FramePoint{12, 0} * run.density;
  // The button lies under the first finger, under the second, or under both. Each case is tried
  // with both fingers moving apart and with the second lying still, since either finger could be
  // mistaken for a tap.
  for (const auto& [first, second] : {std::pair{button, beside}, {beside, button}, {button, button}}) {
    for (const bool both_move : {true, false}) {
      const u64 fingers[] = {run.put_down(first), run.put_down(second)};
      run.move(fingers[0], first - step);
      if (both_move) run.move(fingers[1], second + step);
      for (const u64 finger : fingers) run.lift(finger);
      // Ends the test at once, because the later rounds would prove nothing with the menu gone.
      ASSERT_TRUE(match_menu_shown(runtime));
    }
  }
}

TEST_P(FingersInAMatch, OnlyCloseASheetOrRingWhenTheyPinchBesideIt) {
  run.paused() = true;
  for (const bool ring : {false, true}) {
    for (const bool both_move : {true, false}) {
      run.begin_with(run.commander);
      ring ? run.hold_release(run.ground_beside(run.commander, 0, -96)) : run.tap(Control::select, "SELECT");
      ASSERT_TRUE(ring_or_sheet_open(runtime));
      // For the ring the middle of the pinch is 240 to the side, so that neither finger comes down
      // on one of its slots.
      const FramePoint at = run.overlay_centre() + FramePoint{ring ? 240.0f : 0.0f, 0} * run.density;
      const FramePoint step = FramePoint{20, 0} * run.density;
      const u64 fingers[] = {run.put_down(at - step), run.put_down(at + step)};
      run.step();
      // The fingers land 40 apart. They end 80 apart if both move, 60 if this one moves alone.
      run.move(fingers[0], at - step * 2);
      if (both_move) run.move(fingers[1], at + step * 2);
      run.step();
      for (const u64 finger : fingers) run.lift(finger);
      EXPECT_FALSE(ring_or_sheet_open(runtime));
      EXPECT_TRUE(run.selected(run.commander)) << "ring: " << ring << ", both move: " << both_move;
      EXPECT_EQ(queue_text(run.queue_of(run.commander)), "[]") << "ring: " << ring << ", both move: " << both_move;
    }
  }
}

TEST_P(FingersInAMatch, PressTheMenuWhileAnotherRestsOnTheMap) {
  for (const bool moved_the_map : {false, true}) {
    show_match_pause_menu(runtime);
    run.step();
    const FramePoint button = dialog_button(runtime, "OK"), beside = button + FramePoint{200, 0} * run.density;
    const u64 resting = run.put_down(beside);
    // In the second round the resting finger has gone 30 before the other lands, far enough to
    // have moved the map. The button must answer in both cases.
    const FramePoint place = beside + FramePoint{moved_the_map ? 30.0f : 0.0f, 0} * run.density;
    run.move(resting, place);
    const u64 tapping = run.put_down(button);
    run.move(resting, place + FramePoint{1, 0} * run.density);  // no finger lies quite still
    run.lift(tapping);
    EXPECT_FALSE(match_menu_shown(runtime)) << moved_the_map;
    // Lifted last, so the tap has ended while this finger was still down, and the next round
    // starts with none.
    run.lift(resting);
  }
}

TEST_P(FingersInAMatch, ReachTheMenuThatHasComeOverTheirRing) {
  run.begin_with(run.troopers[0]);
  run.hold_release(run.ground_beside(run.troopers[0], 0, -96));
  ASSERT_TRUE(run.hud().radial_open);
  show_match_pause_menu(runtime);  // as when another app was in front
  run.step();
  // The ring is still open below the menu. The tap has to reach the menu, and the empty queue
  // shows that no slot of the ring took it.
  run.tap(dialog_button(runtime, "OK"));
  EXPECT_FALSE(match_menu_shown(runtime));
  EXPECT_EQ(queue_text(run.queue_of(run.troopers[0])), "[]");
}

TEST_P(FingersInAMatch, PressNothingInAMenuThatOpensUnderThem) {
  if (!run.phone) return;
  show_match_pause_menu(runtime);
  run.step();
  // The menu is shown once just to learn where EXIT lies, then closed again, so that the finger
  // can come down there while the map is still in front.
  const FramePoint exit = dialog_button(runtime, "EXIT");
  resume_match_pause(runtime);
  run.step();
  const u64 finger = run.put_down(exit);
  run.step(60);
  show_match_pause_menu(runtime);
  run.step(60);
  run.lift(finger);
  // The finger was lifted over EXIT but did not land on it. Had it pressed the button, the menu
  // would have left its first level.
  EXPECT_EQ(runtime.menus.get()->level, MatchMenuLevel::pause);
}

TEST_P(FingersInAMatch, LeaveTheMenusButtonToAMouseToo) {
  const auto click = [&](const FramePoint& at) {
    run.mouse_click(at);
    run.step(16, 2);
  };
  click(run.control_point(Control::menu, "MENU"));
  if (run.phone) click(run.control_point(Control::menu_item, "the game's menu", 0));
  EXPECT_TRUE(match_menu_shown(runtime));
  click(run.control_point(Control::menu, "MENU"));
  EXPECT_FALSE(match_menu_shown(runtime));
}

TEST_P(FingersInAMatch, FindTheUnitInformationAgainBelowTheMenu) {
  run.begin_with(run.commander);
  touch_dispatch_access::show_unit_info(runtime);
  ASSERT_TRUE(unit_info_open(runtime));
  run.type_key(SDLK_F2);
  EXPECT_TRUE(match_menu_shown(runtime));
  // Two things are open now, and one press of Escape closes the menu alone. The information below
  // it has to survive.
  run.type_key(SDLK_ESCAPE);
  EXPECT_FALSE(match_menu_shown(runtime));
  EXPECT_TRUE(unit_info_open(runtime));
  run.type_key(SDLK_ESCAPE);
  EXPECT_FALSE(unit_info_open(runtime));
  // The second Escape is used up by closing the information and must not go on to open the menu.
  EXPECT_FALSE(match_menu_shown(runtime));
}

TEST_P(FingersInAMatch, SeeAUnitsInformationAndCloseIt) {
  run.begin_with(run.troopers[0]);
  const auto before = run.picture();
  if (run.phone) run.tap(Control::more, "MORE");
  run.tap(run.phone ? Control::more_action : Control::info, "INFO", 0);
  ASSERT_TRUE(unit_info_open(runtime));
  const UnitInfoPanel& panel = *runtime.unit_info.get();
  const touch_hud::Point done = middle_of(panel.resources.layout, "DONE");
  const Rect sheet = place_between_controls(runtime, panel.place.w, panel.place.h);
  // On a phone the panel is stretched to the sheet between the controls, so the button's place is
  // scaled with it: 100 in a panel 200 wide lies at 150 on a sheet 300 wide. Multiplying first
  // keeps the integers from rounding to nothing. On a tablet the layout's own mapping is enough.
  const touch_hud::Point at = run.phone
                                  ? touch_hud::Point{sheet.x + done.x * sheet.width / panel.place.w,
                                                     sheet.y + done.y * sheet.height / panel.place.h}
                                  : source_to_canvas(runtime.layout, panel.place.x + done.x, panel.place.y + done.y);
  const auto colour = [&at](const auto& picture) {
    const u8* pixel = &picture.pixels[(at.y * picture.width + at.x) * 3];
    return std::tuple{pixel[0], pixel[1], pixel[2]};
  };
  // A changed colour at the button's place shows that the panel is really drawn there and not just
  // open, so the tap below falls on what the player sees.
  EXPECT_NE(colour(run.picture()), colour(before));
  run.tap(frame_point(at));
  EXPECT_FALSE(unit_info_open(runtime));
}

TEST_P(FingersInAMatch, ReadNothingInTheBarBelowOfWhomTheyLetGo) {
  run.begin_with(run.commander);
  run.tap(run.open_ground(run.overlay_centre()));
  run.tap(Control::clear, "CLEAR");
  // The bar as it looks after letting go, against which the later ones are compared. The tap
  // before it gave the commander something to do that could have been left standing in the bar.
  const auto empty = bar_below(run);
  run.tap(run.unit_point(run.troopers[0]));
  EXPECT_TRUE(bar_below(run) != empty);
  run.tap(Control::clear, "CLEAR");
  EXPECT_TRUE(bar_below(run) == empty);
}

TEST_P(FingersInAMatch, ReadInTheBarBelowOnlyWhomTheyHaveTapped) {
  run.paused() = true;
  run.look_at_units({run.troopers[0]});
  run.step();
  const auto empty = bar_below(run);
  Unit& unit = run.match().world.units[run.troopers[0]];
  const FramePoint at = run.unit_point(unit.index);
  // Moves the unit by hand, as the match is paused. Its position has 16 bits of fraction, hence
  // the factor of 65536, and the step lets the bar catch up.
  const auto walk = [&](i32 pixels) {
    unit.z += pixels * 65536;
    run.step();
  };
  const struct {
    const char* whom;
    u8 player;
    f32 build_remaining;
  } cases[] = {{"an enemy", 1, 0}, {"his own that is being built", 0, 0.5f}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.whom);
    unit.player_id = c.player;
    unit.build_remaining = c.build_remaining;
    // The unit is sent away first, so the tap falls on bare ground. When it comes back, it stands
    // where a finger once was without having been tapped.
    walk(96);
    run.tap(at);
    walk(-96);
    EXPECT_TRUE(bar_below(run) == empty) << "comes to where the finger was";
    const u64 finger = run.put_down(run.control_point(Control::pause, "PAUSE"));
    run.step();
    EXPECT_TRUE(bar_below(run) == empty) << "and is there while a control is pressed";
    // Cancelled, so the control is not pressed and the match stays paused.
    run.lift(finger, SDL_EVENT_FINGER_CANCELED);

    run.tap(at);
    const auto read = bar_below(run);
    EXPECT_TRUE(read != empty);
    walk(96);
    // What is read belongs to the unit and not to the place, so it stays the same when the unit
    // walks away from the finger's point.
    EXPECT_TRUE(bar_below(run) == read) << "goes on";
    run.two_finger_tap(at);
    EXPECT_TRUE(bar_below(run) == empty) << "is let go of";
    // Brings the unit back to the tapped point, from which the next case starts.
    walk(-96);
  }
  unit.player_id = 1;
  run.tap(at);
  // Cloaked for a single step and then visible again. Losing sight of him once has to end the
  // reading for good, until he is touched anew.
  unit.activation |= activation_bit::cloaked;
  run.step();
  unit.activation = 0;
  run.step();
  EXPECT_TRUE(bar_below(run) == empty) << "an enemy has been out of sight";
  run.hold_release(at);
  EXPECT_TRUE(bar_below(run) != empty) << "the ring is for him";
}

TEST_P(FingersInAMatch, OpenTheRingOnTheUnitThatTheyCameDownOn) {
  const u16 walker = run.troopers[1];
  run.paused() = true;
  run.begin_with(run.troopers[0]);
  run.look_at_units({run.troopers[0], walker});
  run.step();
  const u64 finger = run.put_down(run.unit_point(walker));
  // The unit walks 48 away while the finger is still waiting to become a hold. If the ring looked
  // for its unit when it opens, it would find bare ground there.
  run.match().state.units[walker].z += 48 << 16;
  run.step(100, 4);
  run.lift(finger);
  ASSERT_TRUE(run.hud().radial_open);
  EXPECT_EQ(run.hud().radial.unit, walker);
}
