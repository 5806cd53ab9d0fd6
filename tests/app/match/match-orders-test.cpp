// Orders with the mouse: armed commands, the radar, and what the keys add to a click.
#include "../match-mouse.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/options/options.h"
#include "app/core/text/interface-language.h"
#include "app/match/battle-panels/status-line.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/mouse-look.h"
#include "app/match/view/commander-placement.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/pointer/map-orders.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/squads.h"
#include "app/program/frame-duties.h"
#include "checks/hud/finished-structure.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/features/feature-runtime.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

// Adds to the mouse fixture what the order tests share: reading the commander's first order,
// giving a command by a band and finding the view's frame on the radar.
struct MatchOrders : MatchMouse {
  // SDL keeps the modifier keys for the whole process, so a test that holds Ctrl or Shift would
  // otherwise hand them on to the next.
  ~MatchOrders() override { SDL_SetModState(SDL_KMOD_NONE); }

  u8 first_order() {
    sim::match_runtime::OrderRecordView order;
    // Room for a single record is enough, as only the first one matters. An empty queue gives 0,
    // which the tests read as "no order".
    return queue_records(*runtime->match, commander, false, {&order, 1}) ? order.kind : u8{0};
  }
  // The command is armed once the band is begun: with one armed already a press begins none.
  void order_in_band(const char* button, MapPoint from, MapPoint to) {
    // The motion comes first so that the pointer is already at the start of the band when the
    // button goes down.
    send(SDL_EVENT_MOUSE_MOTION, from, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, from, SDL_BUTTON_LEFT, 1);
    ASSERT_TRUE(arm_match_command(*runtime, button, false)) << button;
    send(SDL_EVENT_MOUSE_MOTION, to, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_UP, to, SDL_BUTTON_LEFT, 1);
  }
  // A point of the radar in the part that stands for the view, beside the unit in its middle.
  MapPoint on_radar_frame() {
    // Goes through the radar row by row until a point lies in the frame of the view, which is its
    // upper left corner. The few points added lead inside, away from the edge.
    const auto& radar = runtime->radar.make().canvas;
    for (i32 y = radar.y; y < radar.y + radar.height; ++y) {
      for (i32 x = radar.x; x < radar.x + radar.width; ++x) {
        if (radar_viewport_contains(*runtime, static_cast<f32>(x), static_cast<f32>(y))) return {x + 4, y + 3};
      }
    }
    // Marks the test as failed but lets it run on with the point 0, 0.
    ADD_FAILURE() << "the radar doesn't show the view";
    return {};
  }
};

TEST_F(MatchOrders, ArmedCommandsActAtTheGround) {
  const struct {
    const char* button;
    const char* text;
    u8 order;
  } cases[] = {{"MOVE", "Move", data::mission_types::move_ground},
               {"PATROL", "Patrol", data::mission_types::repair_patrol},
               {"ATTACK", "Attack ground", data::mission_types::suppress}};
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  for (const auto& c : cases) {
    // Leaves the queue empty, so that first_order can only find what this round's click gave.
    stop_orders(*runtime->match, commander);
    ASSERT_TRUE(arm_match_command(*runtime, c.button, false)) << c.button;
    click(on_canvas(unit(), 60, 40), SDL_BUTTON_LEFT);
    EXPECT_EQ(first_order(), c.order) << c.button;
    // Without Shift a command is good for one click.
    EXPECT_FALSE(command_armed(*runtime)) << c.button;
    EXPECT_EQ(runtime->state.status_text, c.text) << c.button;
  }
}

TEST_F(MatchOrders, ShiftKeepsACommandArmed) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  ASSERT_TRUE(arm_match_command(*runtime, "PATROL", false));
  // The second round starts with the command the first click left armed, and finds it still there
  // after Shift is let go. Only the click without Shift disarms it.
  for (const SDL_Keymod held : {SDL_KMOD_LSHIFT, SDL_KMOD_NONE}) {
    SDL_SetModState(held);
    idle_tick(*runtime);
    EXPECT_EQ(armed_command(*runtime), OrderCommand::patrol) << held;
    click(on_canvas(unit(), 60, 40), SDL_BUTTON_LEFT);
  }
  EXPECT_FALSE(command_armed(*runtime));
}

TEST_F(MatchOrders, BuildersPlaceOnlyWhatTheyBuild) {
  const auto place = [&](const char* name) {
    stop_orders(*runtime->match, commander);
    CommandState& command = command_state(*runtime);
    arm_command(*runtime, OrderCommand::build_site);
    command.build_type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, name);
    // 96 map points to the right of the commander, clear of its own place; the shift turns them
    // into fixed point.
    place_pending_build_at(*runtime, {unit().x + (96 << 16), unit().y, unit().z}, false);
    return first_order();
  };
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // The commander can build the first, so it gets a building order. The second is refused and the
  // queue stays empty.
  EXPECT_EQ(place("ARMSOLAR"), data::mission_types::mobile_build);
  EXPECT_EQ(place("FXCLAB"), 0) << "the other side's";
}

// All within one frame: what SDL says of the keys afterwards doesn't count.
TEST_F(MatchOrders, AClickCountsWithTheKeysHeldWhenItCame) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  const auto order_to = [&](MapPoint place) {
    // The events are only put into SDL's queue here. run_frame takes them out later, all in one
    // go.
    for (const auto type : {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_BUTTON_DOWN, SDL_EVENT_MOUSE_BUTTON_UP}) {
      SDL_Event event =
          made_mouse_event(type, 0, {static_cast<f32>(place.x), static_cast<f32>(place.y)}, SDL_BUTTON_LEFT, 1);
      SDL_PushEvent(&event);
    }
  };
  SDL_Event shift{};
  shift.type = SDL_EVENT_KEY_DOWN;
  shift.key.key = SDLK_LSHIFT;
  // The event itself carries the state of the keys. Pushing it doesn't change what SDL_GetModState
  // returns, so the program has to follow the events in their order.
  shift.key.mod = SDL_KMOD_LSHIFT;
  // Given without Shift, this becomes the first order; the next click comes after Shift went down
  // and is added behind it. If both were judged by the keys at the end of the frame, the second
  // would replace the first and leave one order instead of two.
  order_to(on_canvas(unit(), 60, 40));
  SDL_PushEvent(&shift);
  order_to(on_canvas(unit(), -60, 40));
  shift.type = SDL_EVENT_KEY_UP;
  shift.key.mod = SDL_KMOD_NONE;
  SDL_PushEvent(&shift);
  bool running = true;
  run_frame(*runtime, running);
  std::vector<sim::match_runtime::OrderRecordView> orders(8);
  EXPECT_EQ(queue_records(*runtime->match, commander, false, orders), 2u);
}

TEST_F(MatchOrders, KeysAndTheWheelEndARightClick) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // In this mode the right button gives the orders.
  view().interface_mode = 1;
  const MapPoint ground = on_canvas(unit(), 60, 40);
  // Presses and releases at the same spot, so that whatever happens in between is the only thing
  // that can keep it from being a click.
  const auto order_during = [&](const auto& what) {
    stop_orders(*runtime->match, commander);
    send(SDL_EVENT_MOUSE_MOTION, ground, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, ground, SDL_BUTTON_RIGHT, 1);
    what();
    send(SDL_EVENT_MOUSE_BUTTON_UP, ground, SDL_BUTTON_RIGHT, 1);
    return first_order();
  };
  // The plain case comes first: it shows that the click does give an order when nothing disturbs
  // it.
  EXPECT_EQ(order_during([] {}), data::mission_types::move_ground);
  EXPECT_EQ(order_during([&] { key(SDLK_UP, SDL_SCANCODE_UP, SDL_KMOD_NONE, true); }), 0);
  EXPECT_EQ(order_during([&] {
              SDL_Event wheel =
                  check_wheel_event(*runtime, static_cast<f32>(ground.x), static_cast<f32>(ground.y), 1, false);
              bool running = true;
              dispatch_event(*runtime, wheel, running);
            }),
            0);
}

TEST_F(MatchOrders, AClickOnAWreckRaisesIt) {
  const auto create = [&](const char* name, i32 dx) -> Unit& {
    const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, name);
    // The offset is in map points and becomes fixed point by the factor 65536.
    auto* slot = runtime->match->create(
        {.player = 0, .type = type, .place = {unit().x + dx * 65536, unit().y, unit().z}, .finished = 1});
    return world().units[slot->index];
  };
  // Both stand in one row to the right of the commander, 70 points from each other, so that a
  // click can tell them apart.
  const Unit &mender = create("FXAREVV", 60), &victim = create("ARMPW", 130);
  // Type, canvas point and place are copied while the victim lives, since its entry among the
  // units can't be relied on after its death.
  const u16 type = victim.type_index;
  ticks(30);
  const MapPoint grave = on_canvas(victim);
  const FixedVec3 place = victim.place();
  kill_unit(*runtime->match, victim.index, sim::match_runtime::DeathKind::left_wreck);
  // Gives the death time to run its course, until the count of troopers is back to zero.
  ticks(60);
  const auto troopers = [&] {
    // Goes through the whole table of units and compares types, so it doesn't matter which entry
    // the raised unit gets.
    return std::ranges::count_if(std::span{world().units, world().unit_count},
                                 [&](const Unit& other) { return other.type_index == type; });
  };
  ASSERT_EQ(troopers(), 0);
  click(on_canvas(mender), SDL_BUTTON_LEFT);
  ASSERT_EQ(selected_local_ids(*runtime), std::vector<u16>{mender.index});
  // The same place is ordered twice: here as on a small map, with no unit as its target, and then
  // by a click in the view. Only the click looks for the wreck.
  ASSERT_TRUE(issue_map_orders(*runtime, place, 0));
  EXPECT_EQ(runtime->state.status_text, "Move") << "on the small maps";
  click(grave, SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Resurrect");
  // Waits for at most 60 * 30 = 1800 ticks and stops as soon as the unit is back.
  for (int i = 0; i < 60 && troopers() == 0; ++i) ticks(30);
  EXPECT_EQ(troopers(), 1);
}

// On the radar and on the megamap.
TEST_F(MatchOrders, OnTheSmallMapsAllOthersAreAttacked) {
  // Entries of type 0 are passed over; the first unit of player 1 will do.
  const auto enemy = std::ranges::find_if(std::span{world().units, world().unit_count}, [](const Unit& other) {
    return other.type_index != 0 && other.player_id == 1;
  });
  const FixedVec3 there{enemy->x, enemy->y, enemy->z};
  for (const u8 allied : {u8{0}, u8{1}}) {
    stop_orders(*runtime->match, commander);
    world().players[0].allies[1] = allied;
    // The flag alone isn't enough: the match has to take over the changed alliance before the next
    // order is judged.
    follow_player_alliances(*runtime->match, 0);
    ASSERT_TRUE(issue_map_orders(*runtime, there, enemy->index));
    // An ally is attacked as well, but by another order than an enemy, while the status line says
    // the same for both.
    EXPECT_EQ(first_order(), allied ? data::mission_types::suppress : data::mission_types::attack_chase);
    EXPECT_EQ(runtime->state.status_text, "Attack");
  }
}

// Whatever lies under the pointer there: the lit command is the order.
TEST_F(MatchOrders, OnTheSmallMapsTheArmedCommandHolds) {
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMPW");
  const auto create = [&](u8 player, i32 dx) -> Unit& {
    auto* slot = runtime->match->create(
        {.player = player, .type = type, .place = {unit().x + dx * 65536, unit().y, unit().z}, .finished = 1});
    return world().units[slot->index];
  };
  Unit &friendly = create(0, 60), &enemy = create(1, 130);
  // A unit in full health gives REPAIR nothing to do, as the end of this test shows.
  friendly.health /= 2;
  ticks(5);
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // MOVE on an enemy turns into an attack, so the lit command isn't always carried out under its
  // own name.
  const struct {
    const char* button;
    const Unit& target;
    u8 order;
  } cases[] = {{"DEFEND", friendly, data::mission_types::follow_ground},
               {"REPAIR", friendly, data::mission_types::repair_unit},
               {"CAPTURE", enemy, data::mission_types::capture},
               {"MOVE", enemy, data::mission_types::attack_chase}};
  for (const auto& c : cases) {
    stop_orders(*runtime->match, commander);
    ASSERT_TRUE(arm_match_command(*runtime, c.button, false)) << c.button;
    issue_map_orders(*runtime, FixedVec3{c.target.x, c.target.y, c.target.z}, c.target.index);
    EXPECT_EQ(first_order(), c.order) << c.button;
    EXPECT_FALSE(command_armed(*runtime)) << c.button;
  }

  const std::span kinds{world().feature_defs, static_cast<std::size_t>(world().feature_def_count)};
  // The first kind of feature that yields energy serves as something to reclaim.
  const auto tree = std::ranges::find_if(kinds, [](const FeatureDef& def) { return def.energy > 0; });
  const FixedVec3 beside{unit().x - 60 * 65536, unit().y, unit().z};
  // A shift by 20 drops the 16 bits of fraction and divides by the plot size of 16. A unit at
  // point 1000 thus stands in column 62.
  sim::feature_runtime::place_feature(world(), feature_host(*runtime->match),
                                      static_cast<u32>((beside.z >> 20) * world().width_cells + (beside.x >> 20)),
                                      static_cast<u16>(tree - kinds.begin()), nullptr, nullptr, no_player);
  // Set in the view itself, because issue_map_orders is called directly and no mouse event brings
  // the keys along.
  view().key_state |= held_shift;
  const struct {
    const char* button;
    FixedVec3 place;
    u16 target;
    u8 order;
  } taken_back[] = {{"REPAIR", friendly.place(), friendly.index, data::mission_types::repair_unit},
                    {"RECLAIM", beside, 0, data::mission_types::reclaim}};
  for (const auto& c : taken_back) {
    stop_orders(*runtime->match, commander);
    ASSERT_TRUE(arm_match_command(*runtime, c.button, false)) << c.button;
    // With Shift held the command stays armed, so it's armed once for both clicks. The first gives
    // the order, the same one again removes it and leaves 0.
    for (const u8 order : {c.order, u8{0}}) {
      EXPECT_TRUE(issue_map_orders(*runtime, c.place, c.target)) << c.button << ": else the view would move there";
      EXPECT_EQ(first_order(), order) << c.button << ": the second click takes it back";
    }
  }
  // Brought back to full health, the unit is no longer a target for REPAIR, and the call reports
  // that it gave no order.
  friendly.health = static_cast<i32>(definition_of(world(), friendly)->max_damage);
  ASSERT_TRUE(arm_match_command(*runtime, "REPAIR", false));
  EXPECT_FALSE(issue_map_orders(*runtime, friendly.place(), friendly.index)) << "there is nothing to repair";
}

TEST_F(MatchOrders, ABandWithACommandIsForAllInIt) {
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMPW");
  // Two enemies, 30 points above and below the commander's row.
  for (const i32 dz : {-30, 30}) {
    runtime->match->create(
        {.player = 1, .type = type, .place = {unit().x + (130 << 16), unit().y, unit().z + dz * 65536}, .finished = 1});
  }
  ticks(5);
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // The band runs from 80 to 180 points on the right, so it holds both enemies at 130 but not the
  // commander at 0.
  order_in_band("ATTACK", on_canvas(unit(), 80, -80), on_canvas(unit(), 180, 80));
  EXPECT_EQ(runtime->state.status_text, "attack 2");
  std::vector<sim::match_runtime::OrderRecordView> orders(8);
  // Each enemy in the band gets an order of its own.
  EXPECT_EQ(queue_records(*runtime->match, commander, false, orders), 2u);
}

TEST_F(MatchOrders, ABandCountsThoseThatItsCommandIsFor) {
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMPW");
  // From top to bottom two units of the player and one of the enemy, all in the band used below.
  for (const auto& [player, dz] : {std::pair<u8, i32>{0, -50}, {0, 0}, {1, 50}}) {
    const FixedVec3 place{unit().x + (130 << 16), unit().y, unit().z + dz * 65536};
    runtime->match->create({.player = player, .type = type, .place = place, .finished = 1});
  }
  ticks(5);
  // REPAIR counts the player's two, RECLAIM all three, and the two attacking commands only the
  // enemy. BLAST is told as an attack too.
  for (const auto& [button, told] :
       {std::pair{"REPAIR", "repair 2"}, {"RECLAIM", "reclaim 3"}, {"ATTACK", "attack 1"}, {"BLAST", "attack 1"}}) {
    // Each round starts with the commander alone selected, so the two friendly units are targets
    // and not among those who get the order.
    click(on_canvas(unit()), SDL_BUTTON_LEFT);
    order_in_band(button, on_canvas(unit(), 80, -80), on_canvas(unit(), 180, 80));
    EXPECT_EQ(runtime->state.status_text, told);
  }
}

TEST_F(MatchOrders, ABandLeavesThoseAloneWhoCannotDoIt) {
  const auto type = [&](const char* name) {
    return sim::unit_spawn::find_type_index(match_content(*runtime).type_names, name);
  };
  const u16 runner = type("ARMPW");
  const auto* slot = spawn_finished_unit(*runtime, type("ARMLAB"), unit().x + (130 << 16), unit().z);
  // The works has something to do, so an order wrongly given to it would show in its queue.
  queue_factory_build(*runtime->match, slot->index, runner, 3);
  for (const char* button : {"REPAIR", "RECLAIM"}) {
    // Takes every unit that may be selected, here the commander and the works, which is why two
    // are expected.
    select_units_matching(*runtime, [](const Unit&, const UnitDef&) { return true; });
    ASSERT_EQ(selected_local_ids(*runtime).size(), 2u);
    // This band starts 60 points left of the commander and so holds both selected units as well.
    order_in_band(button, on_canvas(unit(), -60, -80), on_canvas(unit(), 180, 80));
    std::vector<sim::match_runtime::OrderRecordView> orders(8);
    // The three units ordered from the works stand in one record. It must neither be replaced nor
    // get company, and its count must stay at three.
    EXPECT_EQ(queue_records(*runtime->match, slot->index, false, orders), 1u) << button;
    EXPECT_EQ(queued_build_count(*runtime->match, slot->index, runner), 3) << button;
  }
}

TEST_F(MatchOrders, ControlAttacksWhateverIsThere) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  SDL_SetModState(SDL_KMOD_LCTRL);
  // Nothing stands at this spot; with Ctrl held the click is an attack all the same and not a
  // move.
  click(on_canvas(unit(), 60, 40), SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Force attack ground");
}

TEST_F(MatchOrders, MouseLookMovesTheViewWhileTheButtonIsHeld) {
  set_camera(*runtime, {320, 320});
  SDL_SetModState(SDL_KMOD_LCTRL);
  send(SDL_EVENT_MOUSE_MOTION, {300, 200}, 0, 0);
  send(SDL_EVENT_MOUSE_BUTTON_DOWN, {300, 200}, SDL_BUTTON_RIGHT, 1);
  // The press has moved the pointer away from 300, 200. Where it is now is the point from which
  // mouse look measures.
  const MapPoint centre{static_cast<i32>(runtime->state.pointer_x), static_cast<i32>(runtime->state.pointer_y)};
  // Called before any motion, so that the next call has only the 8 and -4 below to turn into
  // movement.
  follow_mouse_look(*runtime);
  send(SDL_EVENT_MOUSE_MOTION, {centre.x + 8, centre.y - 4}, 0, 0);
  follow_mouse_look(*runtime);
  // Each point the mouse moves shifts the view by four: 8 * 4 = 32 to the right and 4 * 4 = 16 up.
  EXPECT_EQ(view_camera(*runtime), (MapPoint{320 + 32, 320 - 16}));
  send(SDL_EVENT_MOUSE_BUTTON_UP, centre, SDL_BUTTON_RIGHT, 1);
  EXPECT_EQ(runtime->state.pointer_x, 300) << "the pointer is where it was";
  // The button is up again, so this motion must leave the camera where it was.
  send(SDL_EVENT_MOUSE_MOTION, {centre.x + 8, centre.y}, 0, 0);
  EXPECT_EQ(view_camera(*runtime), (MapPoint{320 + 32, 320 - 16}));
}

TEST_F(MatchOrders, CommandersArePlacedBeforeTheGameBegins) {
  auto& match = *runtime->match;
  begin_commander_placement(match);
  // Noted before the click, because unit() stands at the new place afterwards.
  const i32 x = unit().x >> 16, z = unit().z >> 16;
  // No unit is selected first: during the placement a click on the ground moves the commander
  // itself.
  click(on_canvas(unit(), 96, 0), SDL_BUTTON_LEFT);
  EXPECT_NEAR(unit().x >> 16, x + 96, 2);
  EXPECT_NEAR(unit().z >> 16, z, 8);
  EXPECT_EQ(first_order(), 0) << "it was put there, not sent";

  using Phase = sim::match_runtime::Match::CommanderPlacement;
  // A point on the button that ends the placement. It only counts if the mouse is pressed and let
  // go there.
  const MapPoint done{380, 140};
  drag(done, {200, 300}, SDL_BUTTON_LEFT);
  EXPECT_EQ(match.commander_placement, Phase::placing) << "let go beside the button";
  click(done, SDL_BUTTON_LEFT);
  EXPECT_EQ(match.commander_placement, Phase::placed);
}

TEST_F(MatchOrders, AreTracedWhenAskedFor) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // Switched on after the commander is selected, so the trace begins with the order.
  runtime->options.trace_input = true;
  testing::internal::CaptureStderr();
  click(on_canvas(unit(), 60, 40), SDL_BUTTON_LEFT);
  // M arms a command and F2 opens the menu, which leaves a trace of an armed command and of a
  // paused match.
  key(SDLK_M, SDL_SCANCODE_M);
  key(SDLK_F2, SDL_SCANCODE_F2);
  const std::string trace = testing::internal::GetCapturedStderr();
  EXPECT_NE(trace.find("input order resolution tick="), std::string::npos);
  EXPECT_NE(trace.find("index=0 count=1 unit=" + std::to_string(commander)), std::string::npos) << trace;
  EXPECT_NE(trace.find(" command=1 pending_build=0 "), std::string::npos) << trace;
  // The line break right after the number makes sure that the commander is the only one in the
  // list.
  EXPECT_NE(trace.find(" selected_local=1 selected_ids=" + std::to_string(commander) + "\n"), std::string::npos)
      << trace;
  EXPECT_NE(trace.find(" paused=1 finished=0 "), std::string::npos) << "below the menu: " << trace;
}

TEST_F(MatchOrders, AreGivenWhileTheMatchIsPausedButNotBelowItsMenu) {
  key(SDLK_PAUSE, SDL_SCANCODE_PAUSE);
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  click(on_canvas(unit(), 60, 40), SDL_BUTTON_LEFT);
  EXPECT_EQ(first_order(), data::mission_types::move_ground);
  drag({300, 200}, {250, 180}, SDL_BUTTON_RIGHT);
  // Taken after the first drag, which may move the view during a plain pause. The second drag has
  // to leave it at this value.
  const MapPoint view = view_camera(*runtime);

  key(SDLK_F2, SDL_SCANCODE_F2);
  // Takes away the move given during the pause, so that an order found at the end could only come
  // from below the menu.
  stop_orders(*runtime->match, commander);
  drag({300, 200}, {250, 180}, SDL_BUTTON_RIGHT);
  click(on_canvas(unit(), 60, 40), SDL_BUTTON_LEFT);
  EXPECT_EQ(view_camera(*runtime), view);
  EXPECT_EQ(first_order(), 0);
}

TEST_F(MatchOrders, AreNotForThoseWhoOnlyWatch) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // Set while the commander is still selected: the next click has someone to send, yet must not
  // give an order.
  match_content(*runtime).local_watches = true;
  click(on_canvas(unit(), 60, 40), SDL_BUTTON_LEFT);
  EXPECT_EQ(first_order(), 0);
  // A click on the unit itself doesn't select it either, and this also ends the selection made
  // before.
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_FALSE(unit().state_flags & unit_state::selected) << "not even a frame shows around it";
  EXPECT_EQ(pointer_state(*runtime).primary_unit, 0);
}

TEST_F(MatchOrders, ThePointerTellsWhatAClickWouldDo) {
  // The cursor is read after an idle tick, because the motion alone doesn't settle which one is
  // shown.
  const auto cursor_at = [this](MapPoint at) {
    send(SDL_EVENT_MOUSE_MOTION, at, 0, 0);
    idle_tick(*runtime);
    return game_cursors(*runtime).current;
  };
  // The numbers of the cursors as game_cursors reports them.
  constexpr i32 move = 14, find_site = 16, hand = 22;
  const MapPoint ground = on_canvas(unit(), 90, 60);
  EXPECT_EQ(cursor_at(ground), move);
  CommandState& command = command_state(*runtime);
  arm_command(*runtime, OrderCommand::build_site);
  // With a building to place, the same ground that showed the move cursor asks for a site.
  command.builder_type = unit().type_index;
  EXPECT_EQ(cursor_at(ground), find_site);
  reset_match_command(*runtime);

  const MapPoint frame = on_radar_frame();
  EXPECT_EQ(cursor_at(frame), hand) << "it can pull the view along";

  // Back on the ground the move cursor returns, so the change below comes from the menu and not
  // from the radar.
  EXPECT_EQ(cursor_at(ground), move);
  show_match_pause_menu(*runtime);
  EXPECT_EQ(cursor_at(ground), normal_cursor) << "no order can be given";
}

TEST_F(MatchOrders, OnTheRadarAPressOnTheViewPullsItAlong) {
  // Tried with both buttons in both modes, since the mode decides which button gives orders; on
  // the frame neither of them may.
  for (const i32 interface_mode : {0, 1}) {
    view().interface_mode = interface_mode;
    for (const u8 button : {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT}) {
      // Every round starts from the same view with the commander selected and idle, so an order
      // given by the drag would be found.
      center_camera_on_unit(*runtime, commander);
      click(on_canvas(unit()), SDL_BUTTON_LEFT);
      stop_orders(*runtime->match, commander);
      idle_tick(*runtime);
      // The frame moves with the view, so its place on the radar is looked up anew each round.
      const MapPoint at = on_radar_frame(), view = view_camera(*runtime);
      drag(at, {at.x + 12, at.y + 6}, button);
      EXPECT_EQ(first_order(), 0) << interface_mode << " " << int{button};
      EXPECT_NE(view_camera(*runtime), view) << interface_mode << " " << int{button};
    }
  }
}

TEST_F(MatchOrders, WhatCameOfAKeyOrAClickIsToldForSomeSeconds) {
  const auto told_after = [&](SDL_Keycode code, SDL_Scancode place, SDL_Keymod held = SDL_KMOD_NONE) {
    // The match runs at 30 ticks a second, so 150 ticks let the last message run out. Moving the
    // tick by hand spares the test from playing them.
    match_clock(*runtime).timing.tick += 150;  // 5 seconds
    EXPECT_EQ(shown_status(*runtime), "");
    key(code, place, held);
    return shown_status(*runtime);
  };
  shown_status(*runtime);
  // The second time the status text is the same as before, yet it has to be told again.
  for (const char* again : {"", "again"})
    EXPECT_EQ(told_after(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_ALT), "Squad 3 empty") << again;
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // With no message from a key, the line names the selected unit and its health.
  EXPECT_EQ(shown_status(*runtime), "ARM Marshal 3000/3000");
  EXPECT_EQ(told_after(SDLK_M, SDL_SCANCODE_M), "Move: click the battlefield");
  // The message already on show changes its language too, so it's translated when shown and not
  // when it is set.
  set_language_choice(*runtime, "de");
  EXPECT_EQ(shown_status(*runtime), "Gehen: klicke aufs Schlachtfeld");
  EXPECT_EQ(told_after(SDLK_T, SDL_SCANCODE_T), "Der Blick folgt: ARM Marshal");
  EXPECT_EQ(told_after(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_ALT), "Trupp 3 ist leer");
  // \xDF is the letter ß as a single Latin-1 byte, while the file name is UTF-8. Both stand in one
  // text, and both have to come out as UTF-8.
  runtime->state.status_text = "Ma\xDF in Größe.SAV";  // a unit's name, and a file's
  EXPECT_EQ(shown_status(*runtime), "Maß in Größe.SAV");
  // The file name holds a space and a number of its own. Only the words around it are translated,
  // and the tick is still found at the end.
  runtime->state.status_text = "Loaded Größe 2.SAV at tick 1000";
  EXPECT_EQ(shown_status(*runtime), "Geladen: Größe 2.SAV bei Takt 1000");
}

TEST_F(MatchOrders, WhatIsSaidAgainStandsAsLongAnew) {
  // Less than the five seconds a message stands, but twice this is more.
  constexpr u32 three_seconds = 90;
  for (int times = 0; times < 3; ++times) {
    key(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_ALT);
    EXPECT_EQ(shown_status(*runtime), "Squad 3 empty") << times;
    // If the time ran from the first press, the text would be gone in the second round, after 180
    // ticks. Each press starts it anew.
    match_clock(*runtime).timing.tick += three_seconds;
    EXPECT_EQ(shown_status(*runtime), "Squad 3 empty") << times;
  }
  // Now no key is pressed in between: 180 ticks after the last press the message is over.
  match_clock(*runtime).timing.tick += three_seconds;
  EXPECT_EQ(shown_status(*runtime), "");
}

TEST_F(MatchOrders, OnesOwnChatStandsInTheLogAlone) {
  // The length makes no difference: the player's own words don't appear in the status line.
  for (const std::size_t length : {20, 90, 200}) {
    say_in_match(*runtime, std::string(length, 'a'));
    EXPECT_EQ(shown_status(*runtime), "") << length;
  }
}

TEST_F(MatchOrders, TheNextUnitIsNamedWhoeverIsSelected) {
  // With nobody selected the line can't take the name from the selection.
  clear_local_selection(*runtime);
  key(SDLK_N, SDL_SCANCODE_N);
  EXPECT_EQ(shown_status(*runtime), "Next ARM Marshal");
}

TEST_F(MatchOrders, OnlyMoveTellsAWorksWhereToSendWhatItBuilds) {
  const u16 type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMLAB");
  const auto* slot = runtime->match->create(
      {.player = 0, .type = type, .place = {unit().x + (130 << 16), unit().y, unit().z}, .finished = 1});
  ticks(5);
  const Unit& works = world().units[slot->index];
  click(on_canvas(works), SDL_BUTTON_LEFT);
  ASSERT_EQ(selected_local_ids(*runtime), std::vector<u16>{works.index});
  std::vector<sim::match_runtime::OrderRecordView> orders(8);
  // Unlike a commander, a works isn't given an order by a plain click on the ground, and it stays
  // selected.
  click(on_canvas(works, 0, 90), SDL_BUTTON_LEFT);
  EXPECT_EQ(queue_records(*runtime->match, works.index, false, orders), 0u);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{works.index});
  // MOVE is armed anew for each point, as a click without Shift uses it up.
  for (const i32 dz : {90, 120}) {
    arm_match_command(*runtime, "MOVE", false);
    click(on_canvas(works, 0, dz), SDL_BUTTON_LEFT);
  }
  ASSERT_EQ(queue_records(*runtime->match, works.index, false, orders), 1u)
      << "the second point takes the first's place";
  EXPECT_EQ(orders[0].kind, data::mission_types::queued_move);
  EXPECT_NEAR(orders[0].point.z >> 16, (works.z >> 16) + 120, 40);
}

TEST_F(MatchOrders, AWorksBuildsAlsoWhatIsNamedLikeAnOrder) {
  // A reference, because the names are changed below in the match's own list.
  auto& names = match_content(*runtime).type_names;
  const u16 type = sim::unit_spawn::find_type_index(names, "ARMLAB"),
            built = sim::unit_spawn::find_type_index(names, "ARMPW");
  const auto* slot = runtime->match->create(
      {.player = 0, .type = type, .place = {unit().x + (130 << 16), unit().y, unit().z}, .finished = 1});
  ticks(5);
  click(on_canvas(world().units[slot->index]), SDL_BUTTON_LEFT);
  auto& gadgets = hud_page(*runtime).resources.layout;
  // The works' page has a button with the name of the unit it builds; its index is needed later.
  const auto button = std::ranges::find(gadgets, names[built], [](const auto& gadget) { return gadget.common.name; });
  ASSERT_NE(button, gadgets.end());
  // Button and type are renamed together, so they still belong to each other. The new name has the
  // word LOAD in it, like an order's button.
  button->common.name = names[built] = "ARMLOADER";
  toggle_order_button(*runtime, "FIREORD");  // greys the buttons of all orders that a works doesn't take
  // Presses the button by its index in the layout. Had it been taken for an order and greyed,
  // nothing would be queued.
  activate_match_hud(*runtime, static_cast<std::size_t>(button - gadgets.begin()), true);
  EXPECT_EQ(queued_build_count(*runtime->match, slot->index, built), 1);

  // The same with MOVE in the name: arming MOVE must find the order and not this button.
  button->common.name = names[built] = "ARMMOVER";
  EXPECT_TRUE(arm_match_command(*runtime, "MOVE", true));
  EXPECT_EQ(armed_command(*runtime), OrderCommand::move) << "and the order is still given";
  // The sheet for touch lists its orders by their index in the layout, and the building button
  // must not be among them.
  const auto fingers_orders = more_sheet_gadgets(*runtime).orders;
  EXPECT_EQ(std::ranges::count(fingers_orders, button - gadgets.begin()), 0);
}

TEST_F(MatchOrders, AFailedTickIsToldInTheMatch) {
  // The report also writes to stderr; it's caught and dropped to keep it out of the test's output.
  testing::internal::CaptureStderr();
  report_match_tick_error(*runtime, "out of paths");
  testing::internal::GetCapturedStderr();
  const auto lines = match_message_lines(*runtime);
  ASSERT_FALSE(lines.empty());
  // Only a part is looked for, since the line may say more than the error itself.
  EXPECT_NE(lines.back().find("out of paths"), std::string::npos) << lines.back();
}
