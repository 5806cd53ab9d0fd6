#include "app/outside/network/screens/waiting-window.h"

#include "../checked-program.h"
#include "app/outside/network/network-play.h"
#include "netgame/session/session-lobby.h"
#include "ui/multiplayer/screen-host.h"

using namespace zq;
using namespace zq::app;

// Whoever has pressed JOIN twice still wants to join.
TEST_F(CheckedProgram, AClickEndsAWaitOnlyWhereItsMessageHasAButton) {
  namespace room = ui::frontend_multiplayer;
  NetworkPlay& play = NetworkPlay::of(*runtime);
  netgame::match::SessionLobbyConfig config;
  play.connection = netgame::match::net_connection_create(config);
  ASSERT_NE(play.connection, nullptr);
  room::multiplayer_host().message = "Waiting for host...";
  for (const bool waits : {true, false}) {
    room::multiplayer_connect().waiting = waits;
    SDL_Event click{};
    click.type = SDL_EVENT_MOUSE_BUTTON_UP;
    SDL_PushEvent(&click);
    play.waiting_drawn = {};
    keep_waiting_window(play);
    EXPECT_EQ(play.connection->wait_given_up, !waits);
  }
  room::multiplayer_reset();
  NetworkPlay::free_for(*runtime);
}
