// Engine players: the session engine's table of players, and how its parts speak to the machines in it.
#pragma once

#include "netgame/session/engine.h"

namespace zq::netgame::dplay {

inline bool is_system_player(const EnginePlayer& player) { return player.flags & system_player_flag; }
AnnouncedPlayer announcement_of(const EnginePlayer& player);
// The humans and computers.
u32 count_players(const Engine& engine);

// None when the table is full, the id is taken, or a player's machine is unknown. A player has its machine's addresses.
EnginePlayer* enter_player(Engine& engine, const AnnouncedPlayer& announced);
// A system player takes the players of its machine along.
void strike_player(Engine& engine, u32 id);
void tell_created(Engine& engine, const EnginePlayer& player);
// Dropped when nobody has been taking events for too long; the session is then lost.
void push_event(Engine& engine, EngineEvent event);

// The first words to a machine. Only an open stream tells when the other end has died.
void greet(Engine& engine, u32 machine);
bool send_message(Engine& engine, const Address& to, Message message);
// But for those behind the host, who tells them himself.
void send_to_others(Engine& engine, const Message& message, u32 except_machine = 0);

// The host's part, in engine-hosting.cpp.
void answer_search(Engine& engine, const Address& from);
void answer_player_request(Engine& engine, const Address& from, const Message& message);
PendingRequest add_player_as_host(Engine& engine, u32 machine, const std::string& name);
void expel_machine(Engine& engine, u32 machine);
void tell_who_is_apart(Engine& engine);

}  // namespace zq::netgame::dplay
