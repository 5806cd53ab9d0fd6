// Inboxes: what other machines have told waits here until a frame has time for it, so that none of them can hold it up.
#pragma once

#include "netgame/match/net-match.h"
#include "netgame/session/connection.h"

namespace zq::netgame::match {

struct Inboxes {
  struct Inbox {
    std::deque<Arrival> waiting;
    std::size_t bytes = 0;
  };
  std::map<u8, Inbox> machines;
  u8 last_heard = 0;
  u32 last_frame_ms = 0;
  bool session_lost = false;  // told once all else has been heard
  bool behind = false;        // something that has arrived waits for the next frame
};

// Of a machine that tells more than can ever be heard, all that waits is forgotten; the judge also gives it up.
void inboxes_put(Inboxes&, NetMatch&, Arrival arrival);
// Hears the machines in turn for as long as a frame may take.
void inboxes_hear(Inboxes&, NetMatch&);

// Once a frame: both, for all that the connection has.
void inboxes_receive(Inboxes&, NetMatch&, NetConnection&);

}  // namespace zq::netgame::match
