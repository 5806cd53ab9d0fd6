// Player slots: which of the ten seats a network id sits in, and who sits there.
#pragma once

#include <span>

#include "sim/match-runtime/legacy-records.h"

namespace zq::netgame {

constexpr u32 no_player_id = 0xFFFFFFFF;

// Values of `Player::controller` that only battle rooms know.
constexpr u8 blocked_seat = 4, other_remote = 255;

inline std::span<Player, player_count> seats(Game& game) { return std::span{game.players}.first<player_count>(); }
inline std::span<const Player, player_count> seats(const Game& game) {
  return std::span{game.players}.first<player_count>();
}

inline u32 id_of(const Player& player) { return static_cast<u32>(player.network_id); }
inline bool runs_here(const Player& player) {
  return player.active && (player.controller == controller::human || player.controller == controller::computer);
}
inline bool runs_elsewhere(const Player& player) {
  return player.active && (player.controller == controller::remote || player.controller == other_remote);
}
// In use and in one of the ten playing positions.
inline bool slot_active(const Player& player) {
  return player.active && player.controller >= controller::human && player.controller <= controller::remote &&
         player.player_id != no_player;
}
// Seated, and not yet out of the match.
inline bool slot_participating(const Player& player) {
  return slot_active(player) && (player.units_owned != 0 || player.units_created == 0);
}

u32 player_slot_id(const Game& game, u8 slot);  // else `no_player_id`
u8 player_slot_of(const Game& game, u32 id);    // else `no_player`
Player* player_of_id(Game& game, u32 id);
const Player* player_of_id(const Game& game, u32 id);
u32 first_local_player_id(const Game& game);
u8 free_player_slot(const Game& game);

}  // namespace zq::netgame
