// A network match that waits for its connection takes no orders.
#include "app/match/view/suspended-input.h"

#include "app/match/console/chat-line.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "menu-match.h"
#include "sim/match-runtime/orders/queues.h"

using namespace zq;
using namespace zq::app;

namespace {

// The match begins with the bit for suspended input set, and `recover` clears it; some tests set
// it again to break off in the middle of something. They give input through mouse, keys and chat
// and look at what it left behind: an order in the commander's queue, a band, a selection or a
// line of chat.
struct SuspendedInput : MenuMatch {
  SuspendedInput() { session = network_session | network_match | input_suspended; }
  void recover() { session &= ~input_suspended; }
  bool has_order() {
    sim::match_runtime::OrderRecordView order;
    // One record is room enough, as the count matters here and not the order itself.
    return queue_records(*runtime->match, commander, false, {&order, 1}) != 0;
  }
};

}  // namespace

TEST_F(SuspendedInput, ThePointerMovesButOrdersNothing) {
  const MapPoint ground = on_canvas(unit(), 80, 60);
  click(ground, SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.pointer_x, static_cast<f32>(ground.x));
  EXPECT_FALSE(has_order());
  recover();
  // The same click as before now gives an order, so it was not the spot that prevented it.
  click(ground, SDL_BUTTON_LEFT);
  EXPECT_TRUE(has_order());
}

TEST_F(SuspendedInput, ABandThatWasBegunIsDropped) {
  recover();
  send(SDL_EVENT_MOUSE_BUTTON_DOWN, on_canvas(unit(), 80, 60), SDL_BUTTON_LEFT, 1);
  ASSERT_TRUE(pointer_state(*runtime).left.active);
  session |= input_suspended;
  // The button is still down; the first movement after the break must drop the band.
  send(SDL_EVENT_MOUSE_MOTION, on_canvas(unit(), 180, 160), 0, 0);
  EXPECT_FALSE(pointer_state(*runtime).left.active);
}

TEST_F(SuspendedInput, OnlyTheMenuAndTheViewTakeKeys) {
  clear_local_selection(*runtime);
  key(SDLK_A, SDL_SCANCODE_A, SDL_KMOD_LCTRL);
  EXPECT_TRUE(selected_local_ids(*runtime).empty());
  tap(SDLK_RETURN);
  EXPECT_FALSE(chat_open(*runtime));
  key(SDLK_HOME, SDL_SCANCODE_HOME);
  EXPECT_EQ(status(), "Center");

  tap(SDLK_F2);
  press({"EXIT", "MAINMENU", "CHOICE1"});
  EXPECT_FALSE(runtime->match) << "nobody has to wait for ever";
}

TEST_F(SuspendedInput, ALineOfChatWaits) {
  recover();
  tap(SDLK_RETURN);
  runtime->chat.make().text = "still there?";
  session |= input_suspended;
  submit_chat_line(*runtime);
  EXPECT_EQ(status(), "Connection recovery in progress");
  EXPECT_EQ(runtime->chat.make().text, "still there?");
}
