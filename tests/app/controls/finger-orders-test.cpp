// Fingers on the battlefield: the map to its edges, its units, and orders to them.
#include <set>

#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/radial-orders.h"
#include "app/controls/touch/fingers/select-sheet.h"
#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/drawing/metal/main-camera.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "checks/frames/frame-comparison.h"
#include "data/mods/mod-profile.h"
#include "finger-game.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/sight/match-knowledge.h"
#include "ui/battle-panels/resource-panel.h"
#include "ui/battle-panels/shared-cameras.h"
#include "ui/display-layout/layout-mapping.h"
#include "view/messages.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::controls_check;

// So many pixels of the game's own picture from the resource panel's corner. On phones it lies below the line of help.
static FramePoint on_resource_panel(Runtime& runtime, i32 x, i32 y) {
  const auto& panel = runtime.resource_panel.make();
  // The panel's corner and the offset are both in pixels of the game's own picture, so they are
  // added before the layout scales and places the sum.
  FramePoint at = frame_point(source_to_canvas(runtime.layout, panel.x + x, panel.y + y));
  if (runtime.layout.placed) at.y += static_cast<f32>(overlay_area(runtime).y);
  return at;
}

TEST_P(FingersInAMatch, SendNobodyUnderTheCrossThatTheyTapTwice) {
  run.paused() = true;
  run.begin_with(run.commander);
  arm_match_command(runtime, "MOVE", true);
  run.step();
  // The point is kept for all three taps, because the first one disarms MOVE and there is then no
  // cross left to look up.
  const FramePoint cross = centre_of(run.frame().find(Control::cancel_order)->rect);
  run.tap(cross, 100);
  EXPECT_TRUE(run.nothing_armed());
  // Nothing is armed any more, so this tap meets what lay under the cross. Coming so soon after
  // the first, it must still order nothing.
  run.tap(cross, 100);
  EXPECT_TRUE(run.queue_of(run.commander).empty());
  run.tap(cross);
  // After that what lies there is meant: the ground, or a phone's line of help, which keeps fingers off it.
  EXPECT_EQ(run.queue_of(run.commander).size(), run.phone ? 0u : 1u);
}

TEST_P(FingersInAMatch, OnlyStopAMapThatGlides) {
  run.begin_with(run.commander);
  const FramePoint ground = run.ground_beside(run.commander, 0, 96);
  // Sets the speed directly instead of flicking the map. A touch that stops the map uses the glide
  // up, so each case below starts a new one.
  const auto glide = [&] { touch_state(runtime).inertia_velocity = {600 * run.density, 0}; };
  glide();
  run.tap(ground);
  EXPECT_TRUE(run.queue_of(run.commander).empty());
  glide();
  run.two_finger_tap(ground);
  EXPECT_TRUE(run.selected(run.commander));
  // A quick tap on a unit thereafter is the first, not the second, which would select all of its kind.
  const u16 walker = run.troopers[0], other = run.troopers[1];
  run.look_at_units({walker, other});
  run.step();
  glide();
  run.tap(run.unit_point(walker), 50);
  run.tap(run.unit_point(walker));
  EXPECT_TRUE(run.selected(walker) && !run.selected(other));
  run.begin_with(run.commander);
  // It has reached the map's edge.
  run.look_at({});
  glide();
  // At the edge the view cannot follow, so one step is enough to end this glide. The tap then has
  // nothing to stop and counts as an order to the commander.
  run.step();
  run.tap(run.open_ground(run.overlay_centre()));
  EXPECT_EQ(run.queue_of(run.commander).size(), 1u);
}

TEST_P(FingersInAMatch, FollowTheCommanderAndGoToWhoReported) {
  const World& world = run.match().world;
  const auto seen = [&](u16 unit) {
    const FramePoint at = run.unit_point(unit);
    return battlefield_contains(runtime, at.x, at.y);
  };
  const auto choose_from_afar = [&](u8 item, u16 unit) {
    // Positions have 16 bits of fraction, and the shift leaves whole map pixels. The view goes to
    // the side away from the unit: on a map 4000 wide, a unit at 1000 sends it to 4000, one at
    // 3000 to 0. Otherwise the unit might be in view before anything is chosen.
    run.look_at({(world.units[unit].x >> 16) < world.map_width / 2 ? world.map_width : 0, 0});
    run.step(16, 3);
    EXPECT_FALSE(seen(unit));
    run.tap(Control::select, "SELECT");
    run.tap(Control::menu_item, "an item of SELECT", item);
    run.step(16, 3);
    EXPECT_TRUE(seen(unit)) << int{item};
  };
  choose_from_afar(5, run.commander);
  EXPECT_TRUE(run.selected(run.commander));
  EXPECT_EQ(match_camera(runtime).tracked_unit, run.commander);
  // The camera still follows the commander here and would pull the view back to him when the next
  // case looks away.
  stop_match_tracking(runtime);

  const u16 walker = run.troopers[2];
  post_unit_report(runtime, walker, 0, "Under Attack");
  choose_from_afar(10, walker);
}

// A unit walks on while the player looks for the right wedge.
TEST_P(FingersInAMatch, GiveOrdersOfTheRingToTheUnitThatTheyHeldOrToItsPlaceThen) {
  const auto [guard, walker, other] = run.troopers;
  run.paused() = true;
  for (const touch_hud::Order order : {touch_hud::Order::defend, touch_hud::Order::move}) {
    run.select_alone(guard);
    run.look_at_units({guard, walker});
    run.step();
    // The order of the first round would otherwise still be in the queue, where exactly one is
    // expected.
    stop_orders(run.match(), guard);
    run.hold_release(run.unit_point(walker));
    ASSERT_TRUE(run.hud().radial_open);
    ASSERT_EQ(run.hud().radial.unit, walker);
    // Read anew in each round, since the line below moves the walker for good. The match is
    // paused, so the test has to move him itself while the ring is open.
    const i32 held = run.match().state.units[walker].z >> 16;
    run.match().state.units[walker].z += 48 << 16;
    run.step();
    run.tap(centre_of(run.hud().radial.slot_of(touch_hud::radial_item(order))->rect));
    sim::match_runtime::OrderRecordView given[1];
    ASSERT_EQ(queue_records(run.match(), guard, false, given), 1u);
    if (order == touch_hud::Order::defend) {
      EXPECT_EQ(given[0].target.index, walker);
    } else {
      // The tolerance of 16 is well below the 48 that the walker has gone on, so his present place
      // would fail.
      EXPECT_NEAR(given[0].point.z >> 16, held, 16);
    }
  }
}

TEST_P(FingersInAMatch, KeepASquadThatIsHeldWithNothingSelected) {
  const u16 walker = run.troopers[0];
  run.begin_with(walker);
  touch_dispatch_access::store_group(runtime, 3);
  // Selects nobody, since 0 is no unit here. Storing the squad again with an empty selection must
  // not take the walker out of it.
  run.select_alone(0);
  touch_dispatch_access::store_group(runtime, 3);
  EXPECT_EQ(run.match().world.units[walker].squad, 3);
}

TEST_P(FingersInAMatch, CloseTheChatWithTheButtonThatOpensIt) {
  for (const bool opens : {true, false}) {
    touch_dispatch_access::control_tap(runtime, {Control::chat}, 0);
    EXPECT_EQ(chat_open(runtime), opens);
  }
}

TEST_P(FingersInAMatch, GiveNoOrdersWhileAGameIsWaitingForItsConnection) {
  run.begin_with(run.troopers[0]);
  run.hold_release(run.ground_beside(run.troopers[0], 0, -96));
  ASSERT_TRUE(run.hud().radial_open);
  // The ring is already open when input is suspended, so it is the tap on its slot that has to be
  // refused, not the hold that opened it.
  runtime.extension.state = [](void*, const Runtime&) { return network_match | input_suspended; };
  run.tap(centre_of(run.hud().radial.slot_of(touch_hud::radial_item(touch_hud::Order::move))->rect));
  EXPECT_EQ(queue_text(run.queue_of(run.troopers[0])), "[]");
}

TEST_P(FingersInAMatch, ChooseInTheResourcePanelWhoseViewTheyWatch) {
  data::mod_profile::ModProfile profile;
  profile.ui.resource_panel.on = true;
  runtime.options.mod_profile = std::make_shared<data::mod_profile::ModProfile>(profile);
  load_profile_layers(runtime);
  World& world = run.match().world;
  world.setups[world.local_player].options |= setup_option::watching;
  render_match_surface(runtime);
  auto& panel = runtime.resource_panel.make();
  const FramePoint enemys_row = on_resource_panel(runtime, 130, 25);
  for (const i32 right_button_orders : {0, 1}) {
    runtime.view->interface_mode = right_button_orders;
    // The view is set back to the player's own, or the second round would pass on the result of
    // the first.
    world.viewing_player = world.local_player;
    // Everything in the panel but its place returns to its defaults, so no press is carried over
    // from the round before, while the point of the enemy's row stays right.
    panel = {.x = panel.x, .y = panel.y};
    run.step(1000);
    run.double_tap(enemys_row);
    EXPECT_EQ(world.viewing_player, 1) << right_button_orders;
  }
}

TEST_P(FingersInAMatch, LetGoOfTheResourcePanelWhenTheyBecomeTwo) {
  data::mod_profile::ModProfile profile;
  profile.ui.resource_panel.on = true;
  runtime.options.mod_profile = std::make_shared<data::mod_profile::ModProfile>(profile);
  load_profile_layers(runtime);
  runtime.shared_cameras.make().shown[1] = true;
  render_match_surface(runtime);
  const auto& panel = runtime.resource_panel.make();
  const FramePoint at = on_resource_panel(runtime, 60, 5);
  const u64 first = run.begin_drag(at, at + FramePoint{40, 10}, true);
  EXPECT_TRUE(panel.dragging);
  // The second finger must end the panel's drag. If it did not, the panel would still be dragging
  // after both have been lifted.
  const u64 second = run.put_down(at + FramePoint{100, 80});
  for (const u64 finger : {first, second}) run.lift(finger);
  EXPECT_FALSE(panel.dragging);
}

TEST_P(FingersInAMatch, PressTheButtonsThatLieOverTheResourcePanel) {
  data::mod_profile::ModProfile profile;
  profile.ui.resource_panel.on = true;
  runtime.options.mod_profile = std::make_shared<data::mod_profile::ModProfile>(profile);
  load_profile_layers(runtime);
  runtime.shared_cameras.make().shown[1] = true;
  run.begin_with(run.commander);
  if (run.phone) run.open_drawer();
  const FramePoint button = run.gadget_point(run.gadget_named("ARMSOLAR").value());
  auto& panel = runtime.resource_panel.make();
  const FramePoint now = on_resource_panel(runtime, 99, 15);
  // Moves the panel until its point (99, 15) lies under the button. The distance is in pixels of
  // the window and the panel's place in those of the game's picture, hence the division: 300
  // pixels at a scale of 2 move it by 150. The cast drops fractions, which leaves it less than one
  // such pixel off.
  panel.x += static_cast<i32>((button.x - now.x) / runtime.layout.scale);
  panel.y += static_cast<i32>((button.y - now.y) / runtime.layout.scale);
  render_match_surface(runtime);
  run.tap(button);
  EXPECT_TRUE(run.armed_building(run.type_of("ARMSOLAR")));
}

TEST_P(FingersInAMatch, ThatNobodySawLiftedAreForgottenWithTheFocus) {
  run.begin_with(run.troopers[0]);
  // This finger is not lifted, and its number is not kept. If it were still counted after the
  // focus is lost, the tap below would be a second finger beside it and no plain tap.
  run.put_down(run.ground_beside(run.troopers[0], 0, -96));
  SDL_Event lost{};
  lost.type = SDL_EVENT_WINDOW_FOCUS_LOST;
  run.dispatch(lost);
  EXPECT_EQ(touch_finger_count(runtime), 0);
  run.tap(run.ground_beside(run.troopers[0], 0, -96));
  EXPECT_NE(queue_text(run.queue_of(run.troopers[0])), "[]");
}

TEST_P(FingersInAMatch, DrawNoBoxAcrossTheScreenThatTurnsBelowThem) {
  run.begin_with(run.troopers[0]);
  const FramePoint ground = run.ground_beside(run.troopers[0], 0, -96);
  const u64 finger = run.put_down(ground);
  run.step(100, 4);
  SDL_Event turned{};
  // The event alone is sent, and the window keeps its size. The finger has been down for four
  // steps of 100 by then, so moving on would otherwise draw a box.
  turned.type = SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED;
  run.dispatch(turned);
  run.move(finger, ground + FramePoint{0, -40});
  run.lift(finger);
  EXPECT_TRUE(run.selected(run.troopers[0]));
}

TEST_P(FingersInAMatch, SeeTheSamePlaceOnAScreenThatTurns) {
  const auto [width, height] = GetParam();
  for (const bool zooms : {false, true}) {
    run.look_at({1500, 1500});
    if (zooms) handle_match_zoom(runtime, 4, 300, 200);
    run.step();
    const FinePoint before = map_view_centre(runtime);
    // A screen of 1180 by 820 becomes 820 by 1180, then 590 by 410, then itself again. Each size
    // is compared with the first view, so small errors that add up from turn to turn show too.
    for (const auto& [w, h] : {std::pair{height, width}, {width / 2, height / 2}, {width, height}}) {
      SDL_SetWindowSize(runtime.sdl.window, w, h);
      // SDL may carry out a new size later than it is asked for; this waits for it before the game
      // takes its steps.
      SDL_SyncWindow(runtime.sdl.window);
      run.step(16, 3);
      EXPECT_NEAR(map_view_centre(runtime).x, before.x, 2) << w << " zooms: " << zooms;
      EXPECT_NEAR(map_view_centre(runtime).y, before.y, 2) << h << " zooms: " << zooms;
    }
  }
}

// What was zoomed past the map's edge was never seen.
TEST_P(FingersInAMatch, SeeTheSamePlaceAtTheMapsEdgeOnAScreenThatTurns) {
  const auto [width, height] = GetParam();
  const MatchCamera& camera = match_camera(runtime);
  for (const bool pinched : {false, true}) {
    run.look_at({0, 1500});
    zoom_match_about(runtime, 4, 300, 200);
    scroll_match_view(runtime, -1, 0, 4000);
    // Both ways zoom out again with the view against the left edge. The pinch undoes the factor of
    // 4 at once with 0.25, while the other sets a target that the camera approaches over several
    // frames.
    pinched ? zoom_match_about(runtime, 0.25f, 300, 200) : handle_match_zoom(runtime, -10, 300, 200);
    // At least one frame runs even if the zoom has already reached its target, and 1000 end the
    // wait if it does not get there.
    for (int frames = 0; frames < 1000 && (frames == 0 || camera.zoom != camera.target_zoom); ++frames) run.step();
    const FinePoint before = map_view_centre(runtime);
    for (const auto& [w, h] : {std::pair{height, width}, {width, height}}) {
      SDL_SetWindowSize(runtime.sdl.window, w, h);
      SDL_SyncWindow(runtime.sdl.window);
      run.step(16, 3);
      // The view was pushed against the left edge, so x alone is compared.
      EXPECT_NEAR(map_view_centre(runtime).x, before.x, 2) << w << " pinched: " << pinched;
    }
  }
}

TEST_P(FingersInAMatch, SeeTheMapsCornerAgainOnAScreenThatTurnsToAndFroWhileItZooms) {
  const auto [width, height] = GetParam();
  run.look_at({0, 0});
  zoom_match_about(runtime, 4, 300, 200);
  scroll_match_view(runtime, -1, -1, 4000);
  handle_match_zoom(runtime, -4, 300, 200);
  // Three steps are meant to leave the zoom under way, so that the first turn comes in the middle
  // of it. The hundred steps after each turn give it time to end.
  run.step(16, 3);
  for (const auto& [w, h] : {std::pair{height, width}, {width, height}}) {
    SDL_SetWindowSize(runtime.sdl.window, w, h);
    SDL_SyncWindow(runtime.sdl.window);
    run.step(16, 100);
  }
  // No tolerance here: the view began in the corner and has to return to it exactly.
  EXPECT_EQ(view_camera(runtime), (MapPoint{0, 0}));
}
