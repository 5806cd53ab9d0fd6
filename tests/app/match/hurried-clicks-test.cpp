// Clicks of players who press the next key or button before the last one is up.
#include "../match-mouse.h"
#include "app/controls/touch/made-input.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

struct HurriedClicks : MatchMouse {
  static constexpr u8 left = SDL_BUTTON_LEFT, right = SDL_BUTTON_RIGHT;
  u16 trooper = 0;  // the second squad

  // Puts the trooper 90 units to the left of the commander and into squad 2, so that a band can
  // catch him alone and Alt+2 can select him.
  HurriedClicks() {
    const u16 type = data::defs::unit_defs_type_id(world().unit_defs, world().unit_def_count, "ARMPW");
    trooper =
        runtime->match
            ->create({.player = 0, .type = type, .place = {unit().x - (90 << 16), unit().y, unit().z}, .finished = 1})
            ->index;
    set_unit_squad(*runtime->match, trooper, 2);
    ticks(5);
  }
  ~HurriedClicks() override { SDL_SetModState(SDL_KMOD_NONE); }

  void select_commander() {
    // Every round begins here, so nothing may be left from the one before. The camera moves first
    // because on_canvas depends on it, and the orders are cleared last, so that later counts begin
    // at zero.
    center_camera_on_unit(*runtime, commander);
    reset_match_command(*runtime);
    clear_local_selection(*runtime);
    click(on_canvas(unit()), left);
    ASSERT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
    for (const u16 one : {commander, trooper}) stop_orders(*runtime->match, one);
  }
  std::size_t orders_of_commander() {
    std::vector<sim::match_runtime::OrderRecordView> orders(8);
    return queue_records(*runtime->match, commander, false, orders);
  }
  u8 order_of(u16 one) {
    // Room for one record is enough to read the first order; 0 means that the queue is empty.
    sim::match_runtime::OrderRecordView order;
    return queue_records(*runtime->match, one, false, {&order, 1}) ? order.kind : u8{0};
  }

  // What comes within one frame.
  void put(u32 type, MapPoint at, u8 button = 0) {
    // Events wait in SDL's queue until take_all, so a press, a key and a release can all arrive
    // within the same frame.
    SDL_Event event = made_mouse_event(type, 0, {static_cast<f32>(at.x), static_cast<f32>(at.y)}, button, 1);
    SDL_PushEvent(&event);
  }
  void press(MapPoint at, u8 button) {
    put(SDL_EVENT_MOUSE_MOTION, at);
    put(SDL_EVENT_MOUSE_BUTTON_DOWN, at, button);
  }
  void let_go(MapPoint at, u8 button) { put(SDL_EVENT_MOUSE_BUTTON_UP, at, button); }
  void tap(SDL_Keycode code, SDL_Keymod held = SDL_KMOD_NONE) {
    for (const bool down : {true, false}) {
      SDL_Event event = made_key_event(code, held, down);
      SDL_PushEvent(&event);
    }
  }
  void shift(bool down) {
    // The event carries the modifiers as they are after the key has moved: Shift when it goes
    // down, none when it comes up.
    SDL_Event event = made_key_event(SDLK_LSHIFT, down ? SDL_KMOD_LSHIFT : SDL_KMOD_NONE, down);
    SDL_PushEvent(&event);
  }
  void take_all() {
    bool running = true;
    dispatch_events(*runtime, running);
  }
};

TEST_F(HurriedClicks, CountWithWhatWasHeldArmedAndSelectedAtTheirPress) {
  // The last two columns tell what the key itself must do once the click is over. The click
  // belongs to the moment of its press: with Alt+2 the trooper ends up selected, yet it is the
  // commander who gets the move.
  const struct {
    SDL_Keycode key;
    SDL_Keymod held;
    u16 selected;
    OrderCommand armed;
  } cases[] = {{SDLK_LCTRL, SDL_KMOD_LCTRL, commander, OrderCommand::click},
               {SDLK_LSHIFT, SDL_KMOD_LSHIFT, commander, OrderCommand::click},
               {SDLK_UP, SDL_KMOD_NONE, commander, OrderCommand::click},
               {SDLK_A, SDL_KMOD_NONE, commander, OrderCommand::attack},
               {SDLK_2, SDL_KMOD_LALT, trooper, OrderCommand::click}};
  for (const u8 button : {left, right}) {
    // With this mode on, the right button gives the orders instead of the left.
    view().interface_mode = button == right;
    for (const auto& c : cases) {
      select_commander();
      const MapPoint ground = on_canvas(unit(), 90, 60);
      press(ground, button);
      tap(c.key, c.held);
      let_go(ground, button);
      take_all();
      const std::string which = SDL_GetKeyName(c.key) + std::string{button == left ? " left" : " right"};
      EXPECT_EQ(order_of(commander), data::mission_types::move_ground) << which;
      EXPECT_EQ(order_of(trooper), 0) << which;
      EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{c.selected}) << which;
      EXPECT_EQ(armed_command(*runtime), c.armed) << which;
    }
  }
}

TEST_F(HurriedClicks, QueueThoughShiftComesUpEarlyOrGoesDownLate) {
  for (const u8 button : {left, right}) {
    view().interface_mode = button == right;
    // Shift is down either at the press or at the release, and one of the two is enough to queue.
    // The order from the click before stays, which makes two.
    for (const bool late : {false, true}) {
      select_commander();
      click(on_canvas(unit(), -90, 60), button);
      const MapPoint ground = on_canvas(unit(), 90, 60);
      shift(!late);
      press(ground, button);
      shift(late);
      let_go(ground, button);
      shift(false);
      take_all();
      EXPECT_EQ(orders_of_commander(), 2u) << int{button} << late;
    }
  }
}

TEST_F(HurriedClicks, SelectWhomTheNextKeyIsFor) {
  select_commander();
  const MapPoint at = on_canvas(world().units[trooper]);
  // The press on the trooper has to select him before the key is heard, so that the attack is
  // armed for him. The release must then not count as a target for the command that was armed
  // after its press.
  press(at, left);
  tap(SDLK_A);
  let_go(at, left);
  take_all();
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{trooper});
  EXPECT_EQ(armed_command(*runtime), OrderCommand::attack);
  EXPECT_EQ(order_of(commander), 0) << "he shells no friend";
}

TEST_F(HurriedClicks, AreOverWhenTheOtherButtonGoesDown) {
  select_commander();
  // The trooper stands at -90, 0 from the commander. A band from (-50, 40) to (-130, -40) encloses
  // him and leaves the commander out.
  const MapPoint ground = on_canvas(unit(), -50, 40), end = on_canvas(unit(), -130, -40), view = view_camera(*runtime);
  press(ground, left);
  // The second button completes the click of the first as an order. Its own click then clears the
  // selection.
  press(ground, right);
  let_go(ground, left);
  let_go(ground, right);
  take_all();
  EXPECT_EQ(order_of(commander), data::mission_types::move_ground);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{}) << "sent, and then let go";

  select_commander();
  // The member has to be named through this, because the local camera position hides it.
  this->view().interface_mode = 1;
  press(ground, right);
  press(ground, left);
  let_go(ground, right);
  put(SDL_EVENT_MOUSE_MOTION, end);
  let_go(end, left);
  take_all();
  EXPECT_EQ(order_of(commander), data::mission_types::move_ground);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{trooper})
      << "a band, which began with the right button down";
  // The right button was down while the mouse moved, but its click was already over, so the view
  // must not have scrolled.
  EXPECT_EQ(view_camera(*runtime), view);
}

TEST_F(HurriedClicks, AreTakenBackWithTheirCommand) {
  select_commander();
  click(on_canvas(unit(), -90, 60), left);
  ASSERT_TRUE(arm_match_command(*runtime, "PATROL", false));
  const MapPoint ground = on_canvas(unit(), 90, 60);
  press(ground, left);
  // The right button drops the armed command together with the click that was under way. The order
  // given before has to survive, and it is known by its point, left of the commander.
  press(ground, right);
  let_go(ground, right);
  let_go(ground, left);
  take_all();
  EXPECT_FALSE(command_armed(*runtime));
  std::vector<sim::match_runtime::OrderRecordView> orders(8);
  ASSERT_EQ(queue_records(*runtime->match, commander, false, orders), 1u);
  EXPECT_EQ(orders[0].kind, data::mission_types::move_ground);
  EXPECT_LT(orders[0].point.x, unit().x) << "still the first order";
}

TEST_F(HurriedClicks, GiveTheOrderOfTheirCommandThoughTheySlip) {
  for (const char* command : {"MOVE", "ATTACK"}) {
    select_commander();
    ASSERT_TRUE(arm_match_command(*runtime, command, false));
    // The mouse slips 40 units between press and release. Without an armed command that could
    // become a band; with one it still has to give the order.
    const MapPoint end = on_canvas(unit(), 130, 60);
    press(on_canvas(unit(), 90, 60), left);
    put(SDL_EVENT_MOUSE_MOTION, end);
    let_go(end, left);
    take_all();
    EXPECT_NE(order_of(commander), 0) << command;
  }
}

TEST_F(HurriedClicks, LeaveBandsAsTheyAre) {
  select_commander();
  const MapPoint at = on_canvas(world().units[trooper]), corner{at.x - 40, at.y - 40}, end{at.x + 40, at.y + 40};
  press(corner, left);
  // Ctrl+3 comes while the band is open and takes the selection of that moment, so the commander
  // joins squad 3. The band goes on and selects the trooper.
  tap(SDLK_3, SDL_KMOD_LCTRL);
  put(SDL_EVENT_MOUSE_MOTION, end);
  let_go(end, left);
  take_all();
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{trooper});
  EXPECT_EQ(unit().squad, 3);
  EXPECT_EQ(order_of(commander), 0);
}

TEST_F(HurriedClicks, BecomeBandsThatSelectWithTheShiftOfTheirEndAndOrderWithThatOfEither) {
  for (const bool orders : {true, false}) {
    for (const bool late : {false, true}) {
      select_commander();
      const MapPoint at = on_canvas(world().units[trooper]), corner{at.x - 40, at.y - 40}, end{at.x + 40, at.y + 40};
      // Gives the commander one order to begin with, so that a queued second one shows as 2.
      click(on_canvas(unit(), 90, 60), left);
      shift(!late);
      press(corner, left);
      put(SDL_EVENT_MOUSE_MOTION, end);
      // The command is armed by a direct call and not by an event, so the waiting press and motion
      // have to be handled before it.
      take_all();
      ASSERT_TRUE(!orders || arm_match_command(*runtime, "RECLAIM", false));
      shift(late);
      let_go(end, left);
      shift(false);
      take_all();
      // An order by band is queued when Shift was down at either end, so both rounds give 2. For a
      // selection the end decides: with a late Shift the trooper joins the commander, which makes
      // 2, and otherwise he replaces him.
      EXPECT_EQ(orders_of_commander(), orders ? 2u : 1u) << late;
      EXPECT_EQ(selected_local_ids(*runtime).size(), !orders && late ? 2u : 1u) << orders << late;
    }
  }
}
