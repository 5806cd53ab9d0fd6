/*
 * Hands out player colours with the host as the judge. A request made on the host is settled at
 * once in the setup record, while any other machine sends it to the host, who picks a colour and
 * sends the grant back to the requester.
 */
#include "ui/multiplayer/room/colours.h"

#include <algorithm>

#include "ui/multiplayer/room/messages.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using netgame::colour_count;

u8 free_colour_from(const Lobby& lobby, u32 requester, u32 colour) {
  if (colour >= colour_count) colour = 0;
  // Steps upwards and wraps at the end: if 3 and 4 are taken, a wish for 3 yields 5. The count of
  // tries ends the search when nothing is free, and the last colour reached is then returned
  // although it is taken.
  for (u32 tried = 1; tried < colour_count && !lobby_color_available(lobby, requester, colour); ++tried) {
    colour = (colour + 1) % colour_count;
  }
  return static_cast<u8>(colour);
}

}  // namespace

u8 lobby_next_free_color(const Lobby& lobby) {
  for (u8 colour = 0; colour < colour_count; ++colour) {
    const auto wears = [&](const Player& p) { return slot_active(p) && player_info(lobby, p).colour == colour; };
    if (std::ranges::none_of(seats(*lobby.game), wears)) return colour;
  }
  return 0;
}

bool lobby_color_available(const Lobby& lobby, u32 requester, u32 colour) {
  // The requester's own seat is left out, so a player can ask again for the colour he already has.
  return colour < colour_count && std::ranges::none_of(seats(*lobby.game), [&](const Player& p) {
           return p.controller != controller::none && id_of(p) != requester && player_info(lobby, p).colour == colour;
         });
}

void lobby_assign_free_color(Lobby& lobby, u32 requester, u32 colour) {
  const i32 seat = slot_for_player_id(lobby, requester);
  // An id that no active seat carries is ignored.
  if (seat < 0) return;
  const u8 granted = slot_info(lobby, seat).colour = free_colour_from(lobby, requester, colour);
  if (runs_here(slot_player(lobby, seat))) return;
  lobby_send(lobby, id_of(local_player(lobby)), requester,
             netgame::record_bytes(netgame::ColourRecord{netgame::lobby_kind::colour_granted, granted}));
  lobby_flush(lobby);
}

void lobby_request_color(Lobby& lobby, const Player& player, u32 colour) {
  if (local_seat_hosts(lobby)) return lobby_assign_free_color(lobby, id_of(player), colour);
  const i32 host = lobby_host_slot(lobby);
  // While no host is known here, the request goes to everybody.
  lobby_send(lobby, id_of(player), host == no_player ? everybody : id_of(slot_player(lobby, host)),
             netgame::record_bytes(netgame::ColourRecord{.colour = static_cast<u8>(colour)}));
  lobby_flush(lobby);
}

}  // namespace zq::ui::frontend_multiplayer
