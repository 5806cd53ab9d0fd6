/*
 * Translates between a player's slot in the game and his id, in both directions, by comparing the
 * ids of the occupied slots one after the other.
 */
#include "netgame/player-slots.h"

namespace zq::netgame {

u32 player_slot_id(const Game& game, u8 slot) {
  return slot < player_count && game.players[slot].controller != controller::none ? id_of(game.players[slot])
                                                                                  : no_player_id;
}

u8 player_slot_of(const Game& game, u32 id) {
  // Needed because empty slots answer with no_player_id too, and the first of them would match.
  if (id == no_player_id) return no_player;
  u8 slot = 0;
  while (slot < player_count && player_slot_id(game, slot) != id) ++slot;
  // A search without success ends at player_count. player_of_id depends on no_player being that
  // same value.
  return slot;
}

Player* player_of_id(Game& game, u32 id) {
  const u8 slot = player_slot_of(game, id);
  return slot == no_player ? nullptr : &game.players[slot];
}

const Player* player_of_id(const Game& game, u32 id) {
  const u8 slot = player_slot_of(game, id);
  return slot == no_player ? nullptr : &game.players[slot];
}

// Not called by the engine.
u32 first_local_player_id(const Game& game) {
  for (const Player& player : seats(game)) {
    if (player.controller == controller::human) return id_of(player);
  }
  return no_player_id;
}

// Not called by the engine.
u8 free_player_slot(const Game& game) {
  u8 slot = 0;
  while (slot < player_count && (game.players[slot].active || game.players[slot].controller == blocked_seat)) ++slot;
  return slot;
}

}  // namespace zq::netgame
