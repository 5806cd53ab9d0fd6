/*
 * Withdraws readiness when what was agreed to has changed. Each call of lobby_watch_terms()
 * gathers the present terms from the host's info and the unit records, puts them in the lobby and
 * compares them with those of the call before. The host's machine clears the flag of players
 * elsewhere; any other machine clears its own player's flag and sends that out.
 */
#include "ui/multiplayer/room/agreement.h"

#include "ui/multiplayer/room/chat.h"
#include "ui/multiplayer/room/lobby.h"
#include "ui/multiplayer/room/messages.h"
#include "ui/multiplayer/room/room-screen.h"

namespace zq::ui::frontend_multiplayer {
namespace {

u32 digest_of_limits(const UnitSync& sync) {
  u32 digest = 0;
  for (const auto& [id, record] : sync.records) {
    // A disabled unit counts as one limited to 0, so going from one to the other changes nothing.
    const u32 limit = record.enabled ? static_cast<u32>(record.limit) : 0;
    digest = (digest ^ id ^ limit << 16) * 16'777'619u;
  }
  return digest;
}

Terms terms_of(const Lobby& lobby, const PlayerSetupInfo& host) {
  using namespace setup_option;
  // Other options, `ready` among them, are masked out: a player who declares himself ready doesn't
  // thereby change the terms.
  constexpr u16 rules =
      watchers_allowed | mapping | line_of_sight | altitude_sight | commander_mask | cheats | fixed_starts;
  return {.map = std::string{text_of(host.map_name)},
          .map_hash = host.map_hash,
          .options = static_cast<u16>(host.options & rules),
          .energy = host.energy,
          .metal = host.metal,
          .max_units = host.max_units,
          .unit_limits = digest_of_limits(lobby.sync)};
}

// Only the first difference is told: a new map that brings new limits is reported as a new map.
const char* news(const Terms& before, const Terms& now) {
  if (before.map != now.map || before.map_hash != now.map_hash) return "The map has changed: you are no longer ready.";
  if (before.unit_limits != now.unit_limits) return "The limits of units have changed: you are no longer ready.";
  return "The rules have changed: you are no longer ready.";
}

}  // namespace

void lobby_watch_terms(Lobby& lobby) {
  const PlayerSetupInfo* host = host_info(lobby);
  if (!host) return;
  // Stored before the comparison, so one change is acted on once. Without a host the old terms
  // stay for the next comparison.
  const Terms now = terms_of(lobby, *host), before = std::exchange(lobby.terms, now);
  if (before == now) return;
  if (local_seat_hosts(lobby)) {
    // They say so themselves, but he may press Start before he hears it.
    for (const Player& player : seats(*lobby.game)) {
      if (runs_elsewhere(player)) set_option(player_info(lobby, player), setup_option::ready, false);
    }
  } else if (has_option(local_info(lobby), setup_option::ready)) {
    set_option(local_info(lobby), setup_option::ready, false);
    lobby_share_readiness(lobby);
    lobby_post_chat(lobby, lobby_translate(lobby, news(before, now)));
    lobby_send_player_info(lobby);
  }
}

}  // namespace zq::ui::frontend_multiplayer
