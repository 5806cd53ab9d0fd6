/*
 * Seats a match from a start agreed on elsewhere instead of from the roster. The players' records
 * come first, then alliances, then units, since starting units reads the controllers and options
 * written into the world. A seat plays if it is active and not watching; the rules and starting
 * resources come from the host's setup. Remote players are seated like the others, but their units
 * are not made here.
 */
#include "app/match/setup/seats/shared-seating.h"

#include <algorithm>
#include <cstring>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-sight.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/players/player-slots.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;

// The host's amounts are in hundreds: a metal of 10 starts a player with 1000.
constexpr i32 resource_unit = 100;

bool plays(const SharedStart& start, u32 seat) {
  return start.seats[seat].active && !(start.setups[seat].options & setup_option::watching);
}

u32 playing_count(const SharedStart& start) {
  u32 count = 0;
  for (u32 i = 0; i < player_count; ++i) count += plays(start, i);
  return count;
}

sim::match_runtime::AllianceRow allies_of(const SharedStart& start, u8 seat) {
  sim::match_runtime::AllianceRow row{};
  // A seat that is no longer active drops out of the row, even if the alliance is still marked.
  for (u8 i = 0; i < player_count; ++i) row[i] = i == seat || (start.seats[i].active && start.seats[seat].allies[i]);
  return row;
}

}  // namespace

const PlayerSetupInfo& host_setup(const SharedStart& start) {
  for (u32 i = 0; i < player_count; ++i) {
    if (start.seats[i].active && (start.setups[i].flags & setup_flag::host)) return start.setups[i];
  }
  // If no active seat is marked as host, the local seat's setup stands in, so there are always
  // rules to read.
  return start.setups[start.local_seat];
}

// There are no gaps between them. Older recordings have only those of the seats that were taken.
u32 dealt_positions(const SharedStart& start) { return static_cast<u32>(std::ranges::max(start.start_positions) + 1); }

bool local_seat_watches(const SharedStart& start) { return !plays(start, start.local_seat); }

ui::frontend_state::initialization::Rules shared_rules(const SharedStart& start) {
  const u16 options = host_setup(start).options;
  return {(options & setup_option::commander_mask) >> setup_option::commander_shift,
          (options & setup_option::mapping) != 0, (options & setup_option::line_of_sight) != 0,
          (options & setup_option::altitude_sight) != 0};
}

void seat_shared_players(World& world, const SharedStart& start) {
  for (u8 i = 0; i < player_count; ++i) {
    const Player& seat = start.seats[i];
    Player& player = world.players[i];
    // The slot is initialised first, and the shared values are written over it afterwards.
    ui::hud::init_player_slot(world, i, seat.active ? seat.controller : zq::controller::none,
                              ui::hud::SessionKind::multiplayer, 0);
    world.setups[i] = seat.active ? start.setups[i] : PlayerSetupInfo{.colour = i};
    player.active = seat.active;
    player.network_id = seat.active ? seat.network_id : -1;
    if (!seat.active) continue;
    std::memcpy(player.name, seat.name, sizeof player.name);
    // A player without a chat name is called by the ordinary one.
    std::memcpy(player.chat_name, seat.chat_name[0] ? seat.chat_name : seat.name, sizeof player.chat_name);
    player.team = seat.team;
    player.link = seat.link;
  }
  world.local_player = world.viewing_player = start.local_seat;
}

void bind_shared_alliances(Match& match, const SharedStart& start, bool replay) {
  // In a replay the local seat does not play and the match is not a network one.
  configure_outcomes(match, start.local_seat, allies_of(start, start.local_seat), !replay, false, !replay);
  if (replay) disable_scenario(match);
  for (u8 i = 0; i < player_count; ++i) {
    if (start.seats[i].active) declare_allies(match, i, allies_of(start, i));
  }
}

u32 start_shared_commanders(Runtime& runtime, const SharedStart& start) {
  const PlayerSetupInfo& host = host_setup(start);
  const auto& markers = selected_map(runtime).start_markers;
  StartPositions positions;
  std::ranges::copy(start.start_positions, positions.begin());
  for (u8 i = 0; i < player_count; ++i) {
    // Map units are tried before remote seats are skipped. For a remote seat this places nothing,
    // but it notes who owns the start position, which timed and neutral units depend on later.
    if (!plays(start, i) || place_map_units(runtime, i, positions)) continue;
    if (start.seats[i].controller == zq::controller::remote) continue;  // its own machine starts it
    const PlayerSetupInfo& setup = start.setups[i];
    // Side and colour are the player's own, but metal and energy are the host's, the same for
    // everyone.
    start_commander(runtime, i, {setup.side, setup.colour, host.metal * resource_unit, host.energy * resource_unit},
                    positions[i]);
  }
  ui::hud::set_starting_resources(runtime.match->world, ui::hud::SessionKind::multiplayer, nullptr, {});
  reset_match_sight(runtime, true);

  // Who has no commander here looks at where one will be.
  const Player& own = runtime.match->world.players[start.local_seat];
  FixedVec3 place;
  if (own.units_owned == 0 &&
      sim::unit_spawn::start_position(markers, std::max(positions[start.local_seat], 0), place)) {
    const MapSize visible = visible_map_size(runtime);
    // Positions keep 16 bits of fraction, which the shift drops. Half the visible size is taken
    // off to centre the place: x 1000 in a view 640 wide puts the left edge at 680.
    set_camera(runtime, {(place.x >> 16) - visible.width / 2, (place.z >> 16) - visible.height / 2});
  }
  // Counts remote players too, not just those started here.
  return playing_count(start);
}

}  // namespace zq::app
