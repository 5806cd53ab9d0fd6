/*
 * Puts one event at a time into SDL's queue, lets the waiting window handle it and reads from the
 * connection whether the wait was given up.
 */
#include "app/outside/network/screens/waiting-window.h"

#include "../checked-program.h"
#include "app/outside/network/network-play.h"
#include "netgame/session/session-lobby.h"

using namespace zq;
using namespace zq::app;

// Whoever has pressed JOIN twice still wants to join.
TEST_F(CheckedProgram, AKeyEndsAWaitAndAClickDoesNot) {
  NetworkPlay& play = NetworkPlay::of(*runtime);
  netgame::match::SessionLobbyConfig config;
  play.connection = netgame::match::net_connection_create(config);
  ASSERT_NE(play.connection, nullptr);
  // The click comes first: nothing resets `wait_given_up` between the rounds, so an earlier key
  // would spoil its check.
  for (const bool key : {false, true}) {
    SDL_Event event{};
    event.type = key ? SDL_EVENT_KEY_DOWN : SDL_EVENT_MOUSE_BUTTON_UP;
    if (key) event.key.key = SDLK_ESCAPE;
    SDL_PushEvent(&event);
    play.waiting_drawn = {};
    keep_waiting_window(play);
    EXPECT_EQ(play.connection->wait_given_up, key);
  }
  NetworkPlay::free_for(*runtime);
}
