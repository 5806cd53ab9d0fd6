// Fingers on the battlefield: the map to its edges, its units, and orders to them.
#include <set>

#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/fingers/radial-orders.h"
#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/battle-panels/message-log.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/settings/profile-layers.h"
#include "app/screens/settings/settings-state.h"
#include "checks/frames/frame-comparison.h"
#include "data/legacy-defs.h"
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

TEST_P(FingersInAMatch, MeanTheMapBesideAControl) {
  if (!run.phone) return;
  run.paused() = true;
  run.begin_with(run.commander);
  const Rect order = run.frame().find(Control::rail_order)->rect;
  const FramePoint beside{static_cast<f32>(order.x - 3), centre_of(order).y}, farther = beside - FramePoint{9, 0};
  run.tap(beside);
  EXPECT_FALSE(run.nothing_armed()) << "a finger may miss a button by that much";
  run.tap(Control::clear, "CLEAR");
  run.tap(farther);
  EXPECT_TRUE(run.nothing_armed()) << "the ground that can be seen there is meant";

  Unit& walker = run.match().state.units[run.troopers[0]];
  const FramePoint way = (beside - run.unit_point(run.troopers[0])) * (65536 / match_camera(runtime).zoom);
  walker.x += static_cast<i32>(way.x);
  walker.z += static_cast<i32>(way.y);
  run.step();
  run.tap(beside);
  EXPECT_TRUE(run.selected(run.troopers[0]));
  EXPECT_TRUE(run.nothing_armed());
}

TEST_P(FingersInAMatch, ReachTheGroundBehindTheLineThatTellsWhatATapDoesAndAroundItsCross) {
  run.paused() = true;
  const auto ordered = [&](auto place) {
    run.begin_with(run.commander);
    stop_orders(run.match(), run.commander);
    arm_match_command(runtime, "MOVE", true);
    run.step();
    run.tap(place(run.frame().banner, run.frame().find(Control::cancel_order)->rect), 1000);
    EXPECT_TRUE(run.nothing_armed());
    return run.queue_of(run.commander).size();
  };
  const auto at = [](i32 x, i32 y) { return frame_point({x, y}); };
  using touch_hud::bottom;
  EXPECT_EQ(ordered([&](Rect line, Rect) { return at(line.x + 20, line.y + line.height / 2); }), 1u);
  EXPECT_EQ(ordered([&](Rect line, Rect cross) { return at(cross.x - 3, line.y + line.height / 2); }), 1u);
  EXPECT_EQ(ordered([&](Rect, Rect cross) { return at(cross.x + cross.width / 2, bottom(cross) + 3); }), 1u);
  EXPECT_EQ(ordered([&](Rect, Rect cross) { return at(cross.x + 3, bottom(cross) - 3); }), 0u);
}

TEST_P(FingersInAMatch, ReadWhatCameOfATapWhileTheOrderStillWaits) {
  run.paused() = true;
  run.begin_with(run.commander);
  arm_match_command(runtime, "RECLAIM", true);
  run.step();
  const auto line = [&] { return touch_draw_access::refresh_layer(runtime)->canvas.pixels; };
  const auto before = line();
  run.tap(run.ground_beside(run.commander, 0, -64), 1000);
  EXPECT_EQ(runtime.state.status_text, "Nothing to reclaim.");
  EXPECT_NE(line(), before);
  runtime.state.status_text.clear();
  EXPECT_EQ(line(), before);
}

TEST_P(FingersInAMatch, SendNobodyUnderTheCrossThatTheyTapTwice) {
  run.paused() = true;
  for (const u64 between_ms : {100, 550}) {
    run.begin_with(run.commander);
    stop_orders(run.match(), run.commander);
    arm_match_command(runtime, "MOVE", true);
    run.step();
    const FramePoint cross = centre_of(run.frame().find(Control::cancel_order)->rect);
    run.tap(cross, between_ms);
    EXPECT_TRUE(run.nothing_armed());
    run.tap(cross, 1000);
    EXPECT_TRUE(run.queue_of(run.commander).empty()) << between_ms;
    run.tap(cross);
    EXPECT_EQ(run.queue_of(run.commander).size(), 1u) << "later the ground is meant";
  }
}

TEST_P(FingersInAMatch, SeeSomethingWhereverTheyTapTheMinimap) {
  run.paused() = true;
  auto& match = run.match();
  match.world.sight_rules |= sight_flag::mapping;
  auto& grid = match.knowledge->sight_grid;
  std::ranges::fill(grid.mapped, u16{0});
  const i32 column = grid.width / 2, row = grid.height / 2;
  grid.mapped[static_cast<std::size_t>(row * grid.width + column)] = static_cast<u16>(1 << grid.owner);
  const Rect map = run.frame().minimap;
  if (!run.phone) return;
  for (const FramePoint way : {FramePoint{-0.4f, -0.4f}, {0.4f, -0.4f}, {0.4f, 0.4f}, {-0.4f, 0.4f}}) {
    const auto size = frame_point({map.width, map.height});
    run.tap(centre_of(map) + FramePoint{way.x * size.x, way.y * size.y});
    const MapSize view = visible_map_size(runtime);
    const i32 x = column * 32 + 16 - run.camera().x, y = row * 32 + 16 - run.camera().y;
    EXPECT_TRUE(x > 0 && x < view.width && y > 0 && y < view.height) << x << ' ' << y;
  }
}

TEST_P(FingersInAMatch, FollowTheCommanderAndGoToWhoReported) {
  const World& world = run.match().world;
  const auto seen = [&](u16 unit) {
    const FramePoint at = run.unit_point(unit);
    return battlefield_contains(runtime, at.x, at.y);
  };
  const auto choose_from_afar = [&](u8 item, u16 unit) {
    run.look_at({(world.units[unit].x >> 16) < world.map_width / 2 ? world.map_width : 0, 0});
    run.step(16, 3);
    EXPECT_FALSE(seen(unit));
    run.tap(Control::select, "SELECT");
    run.tap(Control::menu_item, "an item of SELECT", item);
    run.step(16, 3);
    EXPECT_TRUE(seen(unit)) << int{item};
  };
  choose_from_afar(6, run.commander);
  EXPECT_TRUE(run.selected(run.commander));
  EXPECT_EQ(match_camera(runtime).tracked_unit, run.commander);
  stop_match_tracking(runtime);

  const u16 walker = run.troopers[2];
  post_unit_report(runtime, walker, "Under Attack");
  choose_from_afar(11, walker);
  kill_unit(run.match(), walker, sim::match_runtime::DeathKind::weapon);
  ASSERT_FALSE(game.lives_on(walker));
}

TEST_P(FingersInAMatch, TapWhatAUnitReportsToSeeItAndSendNobodyThere) {
  const World& world = run.match().world;
  const u16 walker = run.troopers[2];
  run.begin_with(run.commander);
  sim::messages::clear_messages(*run.runtime.view);
  post_unit_report(runtime, walker, "Under Attack");
  run.look_at({(world.units[walker].x >> 16) < world.map_width / 2 ? world.map_width : 0, 0});
  run.step(16, 3);
  const auto ordered = [&] {
    sim::match_runtime::OrderRecordView first[1];
    return queue_records(run.match(), run.commander, false, first) ? first[0].issue_tick : 0;
  };
  const u32 before = ordered();
  const Rect line = message_log_rect(runtime, 1);
  const FramePoint message{static_cast<f32>(line.x) + 10, static_cast<f32>(line.y) + static_cast<f32>(line.height) / 2};
  run.tap(message);
  run.step(16, 3);
  EXPECT_EQ(ordered(), before);
  const MapPoint shown = run.camera();
  center_camera_on_unit(runtime, walker);
  EXPECT_EQ(run.camera(), shown);

  arm_match_command(runtime, "MOVE", false);
  run.tap(message);
  run.step(16, 3);
  EXPECT_GT(ordered(), before) << "who aims means the ground behind it";
}

// A unit walks on while the player looks for the right wedge.
TEST_P(FingersInAMatch, GiveOrdersOfTheRingToTheUnitThatTheyHeld) {
  const auto [guard, walker, other] = run.troopers;
  run.paused() = true;
  run.select_alone(guard);
  run.look_at_units({guard, walker});
  run.step();
  run.hold_release(run.unit_point(walker));
  ASSERT_TRUE(run.hud().radial_open);
  ASSERT_EQ(run.hud().radial.unit, walker);
  run.match().state.units[walker].z += 48 << 16;
  run.step();
  run.tap(centre_of(run.hud().radial.slot_of(touch_hud::radial_item(touch_hud::Order::defend))->rect));
  sim::match_runtime::OrderRecordView order[1];
  ASSERT_EQ(queue_records(run.match(), guard, false, order), 1u);
  EXPECT_EQ(order[0].target.index, walker);
}

TEST_P(FingersInAMatch, GiveNoOrdersWhileAGameIsWaitingForItsConnection) {
  run.begin_with(run.troopers[0]);
  run.hold_release(run.ground_beside(run.troopers[0], 0, -96));
  ASSERT_TRUE(run.hud().radial_open);
  runtime.extension.state = [](void*, const Runtime&) { return network_match | input_suspended; };
  run.tap(centre_of(run.hud().radial.slot_of(touch_hud::radial_item(touch_hud::Order::move))->rect));
  EXPECT_EQ(queue_text(run.queue_of(run.troopers[0])), "[]");
}

TEST_P(FingersInAMatch, AreAskedForTheTargetOfAnAttackOnBareGround) {
  run.begin_with(run.troopers[0]);
  run.hold_release(run.ground_beside(run.troopers[0], 0, -96));
  ASSERT_TRUE(run.hud().radial_open);
  run.tap(centre_of(run.hud().radial.slot_of(touch_hud::radial_item(touch_hud::Order::attack))->rect));
  EXPECT_EQ(queue_text(run.queue_of(run.troopers[0])), "[]");
  EXPECT_EQ(run.armed(), sim::gameplay_input::OrderCommand::attack);
}

TEST_P(FingersInAMatch, QueueAnAttackWhoseTargetTheyNameAfterTheRing) {
  run.paused() = true;
  const u16 soldier = run.troopers[0];
  const Unit& own = run.match().state.units[soldier];
  const u16 enemy =
      run.match()
          .create(
              {.player = 1, .type = run.type_of("ARMPW"), .place = {own.x - (64 << 16), own.y, own.z}, .finished = 1})
          ->index;
  run.begin_with(soldier);
  run.tap(run.ground_beside(soldier, 0, -64));
  ASSERT_EQ(run.queue_of(soldier).size(), 1u);
  const auto pick_attack = [&](FramePoint at, bool queued) {
    run.hold_release(at);
    ASSERT_TRUE(run.hud().radial_open);
    if (queued) run.tap(Control::radial_hub, "QUEUE");
    run.tap(centre_of(run.hud().radial.slot_of(touch_hud::radial_item(touch_hud::Order::attack))->rect));
  };
  pick_attack(run.ground_beside(soldier, 0, -96), true);
  for (const std::size_t orders : {2u, 1u}) {
    run.tap(run.unit_point(enemy));
    EXPECT_EQ(run.queue_of(soldier).size(), orders) << "it holds for this one alone";
  }
  pick_attack(run.ground_beside(soldier, 0, -96), true);
  pick_attack(run.unit_point(enemy), false);
  EXPECT_EQ(run.queue_of(soldier).size(), 1u) << "that takes the same order back";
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
  const auto enemys_row = source_to_canvas(runtime.layout, panel.x + 130, panel.y + 25);
  for (const i32 right_button_orders : {0, 1}) {
    runtime.view->interface_mode = right_button_orders;
    world.viewing_player = world.local_player;
    panel = {.x = panel.x, .y = panel.y};
    run.step(1000);
    run.double_tap(frame_point(enemys_row));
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
  const FramePoint at = frame_point(source_to_canvas(runtime.layout, panel.x + 60, panel.y + 5));
  const u64 first = run.begin_drag(at, at + FramePoint{40, 10}, true);
  EXPECT_EQ(panel.dragging, !run.phone);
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
  panel.x =
      128 + static_cast<i32>((button.x - static_cast<f32>(runtime.layout.side_width)) / runtime.layout.scale) - 99;
  panel.y =
      32 + static_cast<i32>((button.y - static_cast<f32>(runtime.layout.top_bar_height)) / runtime.layout.scale) - 15;
  render_match_surface(runtime);
  run.tap(button);
  EXPECT_TRUE(run.armed_building(run.type_of("ARMSOLAR")));
}

TEST_P(FingersInAMatch, ThatNobodySawLiftedAreForgottenWithTheFocus) {
  run.begin_with(run.troopers[0]);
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
  turned.type = SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED;
  run.dispatch(turned);
  run.move(finger, ground + FramePoint{0, -40});
  run.lift(finger);
  EXPECT_TRUE(run.selected(run.troopers[0]));
}

// With nobody selected a finger finds a small unit from further off.
TEST_P(FingersInAMatch, SendUnitsBesideOthersOfTheirPlayer) {
  run.paused() = true;
  const u16 other = run.troopers[2];
  run.look_at_units({run.commander, other});
  run.step(16, 2);
  const FramePoint middle = run.unit_point(other);
  const auto alone = [&](FramePoint at) {
    for (const FramePoint aside : {FramePoint{0, 0}, {12, 0}, {-12, 0}, {0, 12}, {0, -12}}) {
      const u16 unit = run.unit_at(at + aside * run.density);
      if (unit && unit != other) return false;
    }
    return run.clear_ground(at, false);
  };
  i32 sides = 0;
  for (const FramePoint way : {FramePoint{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
    f32 edge = 0;
    while (run.unit_at(middle + way * edge) == other) ++edge;
    if (!alone(middle + way * (edge + 9 * run.density))) continue;
    ++sides;
    const struct {
      std::optional<f32> beyond;  // points from its edge; none for its middle
      bool sends, taken;
    } cases[] = {{{}, true, true}, {9, true, false}, {{}, false, true}, {9, false, true}};
    for (const auto& [beyond, sends, taken] : cases) {
      const f32 away = beyond ? edge + *beyond * run.density : 0;
      stop_orders(run.match(), run.commander);
      run.select_alone(sends ? run.commander : u16{0});
      run.step(400);
      run.tap(middle + way * away, 1000);
      EXPECT_EQ(run.selected(other), taken) << away << sends;
      EXPECT_EQ(run.queue_of(run.commander).empty(), taken) << away << sends;
    }
  }
  EXPECT_GT(sides, 0);
}

TEST_P(FingersInAMatch, AttackAnEnemyThatStandsBesideAnOwnUnit) {
  run.paused() = true;
  const u16 own = run.troopers[2];
  const Unit& beside = run.match().world.units[own];
  const auto* const enemy = run.match().create(
      {.player = 1, .type = run.type_of("ARMPW"), .place = {beside.x + (40 << 16), beside.y, beside.z}});
  ASSERT_TRUE(enemy);
  for (const f32 way : {0.6f, 0.8f, 1.0f}) {
    run.begin_with(run.commander);
    stop_orders(run.match(), run.commander);
    run.look_at_units({run.commander, own, enemy->index});
    run.step(400);
    const FramePoint from = run.unit_point(own), to = run.unit_point(enemy->index);
    run.tap(from + (to - from) * way, 1000);
    const Queue orders = run.queue_of(run.commander);
    ASSERT_EQ(orders.size(), 1u) << way;
    EXPECT_NE(orders[0].kind, ground_move) << way;
  }
}

TEST_P(FingersInAMatch, TakeAUnitThatStandsAtTheWallOfABuilding) {
  run.paused() = true;
  auto& units = run.match().state.units;
  Unit &lab = units[run.lab], &walker = units[run.troopers[2]];
  walker.x = lab.x + definition_of(run.match().world, lab)->footprint_x * half_plot + (8 << 16);
  walker.z = lab.z;
  const auto tap_wall = [&](u16 selected) {
    run.select_alone(selected);
    run.look_at_units({run.lab, walker.index});
    run.step(400);
    const FramePoint middle = run.unit_point(walker.index);
    f32 wall = 0;
    while (run.unit_at(middle - FramePoint{wall, 0}) != run.lab && wall < 100) ++wall;
    run.tap(middle - FramePoint{wall + 4 * run.density, 0}, 1000);
  };
  for (const f32 unbuilt : {0.0f, 0.5f}) {
    lab.build_remaining = unbuilt;
    tap_wall(0);
    EXPECT_TRUE(run.selected(walker.index)) << unbuilt;
    run.tap(run.unit_point(run.lab), 1000);
    EXPECT_EQ(run.selected(run.lab), unbuilt == 0);
  }
  stop_orders(run.match(), run.commander);
  tap_wall(run.commander);
  EXPECT_TRUE(run.selected(run.commander));
  EXPECT_EQ(run.queue_of(run.commander).size(), 1u) << "he helps to build it";
}

TEST_P(FingersInAMatch, AreToldWhenTheSamePlaceTakesAQueuedOrderBack) {
  run.paused() = true;
  run.begin_with(run.troopers[0]);
  const FramePoint one = run.ground_beside(run.troopers[0], 0, -64),
                   other = run.ground_beside(run.troopers[0], 0, -128);
  const auto planned = [&] { return run.queue_of(run.troopers[0]).size(); };
  EXPECT_FALSE(run.hud().takes_back);
  run.tap(one, 1000);
  EXPECT_FALSE(run.hud().takes_back) << "without Queue it is ordered anew";
  run.tap(Control::queue, "QUEUE");
  for (const FramePoint at : {other, other, other, one, one}) {
    const std::size_t before = planned();
    run.tap(at, 1000);
    EXPECT_EQ(run.hud().takes_back, planned() > before);
  }
  EXPECT_EQ(planned(), 2u);
}
