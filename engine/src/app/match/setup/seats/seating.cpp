/*
 * Turns the skirmish roster into the players of a match. bind_player_records writes their setups,
 * bind_alliances says who stands with whom, and start_commanders deals out start positions and
 * gives each enabled slot its map units or a commander. A slot keeps the same number in the
 * roster, the setups and the world's players throughout. The match's content carries what the
 * steps share: the local slot, the seed for random locations and whether sight is blocked.
 */
#include "app/match/setup/seats/seating.h"

#include <algorithm>
#include <cstdio>
#include <random>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/bootstrap.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/match-sight.h"
#include "app/match/setup/match-source-hosts.h"
#include "app/match/setup/seats/side-table.h"
#include "app/screens/campaign/mission-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/next-game.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/players/player-slots.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;
using ui::frontend_state::game_entry::SkirmishSettings;
using ui::frontend_state::game_entry::SkirmishSlot;
namespace controller = ui::frontend_state::game_entry::controller;

constexpr u32 offered_memory = 1u << 28;  // bytes; what every machine told the others when that was much
constexpr i32 start_view_width = 512, start_view_height = 416;
constexpr u8 nobody = 11;
constexpr u16 local_seat = 0x10;

SkirmishSettings& roster_of(Runtime& runtime) { return frontend_session(runtime).skirmish; }

sim::match_runtime::AllianceRow allies_of(const SkirmishSettings& roster, std::size_t index) {
  sim::match_runtime::AllianceRow row{};
  const SkirmishSlot& own = roster.slots[index];
  for (std::size_t i = 0; i < row.size(); ++i) {
    const SkirmishSlot& other = roster.slots[i];
    // Slots without an alliance share the same group value, so it has to be ruled out or they
    // would all be allies. A player always counts as its own ally, even then.
    const bool allied = other.enabled() && other.ally_group == own.ally_group &&
                        own.ally_group != ui::frontend_state::game_entry::no_alliance;
    row[i] = i == index || allied;
  }
  return row;
}

// The fault is known only by its exact wording. If these texts and the thrown ones part ways,
// start_commanders lets the exception through and the match does not start.
bool lacks_sight_data(std::string_view fault) {
  return fault == "altitude sight data is required" ||
         fault == "the alternate altitude sight algorithm is not implemented";
}

sim::unit_spawn::PlayerSetup setup_of(const SkirmishSlot& seat) {
  return {static_cast<u8>(seat.side), static_cast<u8>(seat.color), seat.metal, seat.energy};
}

bool random_locations(Runtime& runtime) { return frontend_session(runtime).preferences.skirmish_location == 0; }

void deal_anew(StartPositions& positions, u32 seed) {
  std::mt19937 random{seed};
  std::vector<i32*> dealt;
  for (i32& position : positions) {
    if (position < 0) continue;
    dealt.push_back(&position);
    // Each taken seat swaps with a random one among those dealt so far, itself included. From 0,
    // -1, 1 the third seat either keeps 1 or swaps to give 1, -1, 0; empty seats stay -1. The
    // generator's numbers are fixed by the C++ standard and no library distribution is used, so a
    // seed gives the same deal everywhere.
    std::swap(position, *dealt[random() % dealt.size()]);
  }
}

}  // namespace

void start_commander(Runtime& runtime, u8 slot, const sim::unit_spawn::PlayerSetup& setup, i32 start) {
  Match& match = *runtime.match;
  const auto started = match.start_player(slot, setup, selected_map(runtime).start_markers, start, start_view_width,
                                          start_view_height, match_source_hosts(runtime));
  // The match's own fault gets its chance before the general error below can hide it.
  raise_match_fault(match);
  if (!started.first || !started.second) throw std::runtime_error("offline commander start failed");
}

void apply_skirmish_players(Runtime& runtime) { start_skirmish(runtime, run_unit_limit(runtime)); }

u8 choose_local_slot(const SkirmishSettings& roster, bool spectator) {
  const auto& slots = roster.slots;
  if (spectator) {
    // A spectator looks through the first computer's eyes; a roster without one answers the value
    // for nobody.
    const auto first = std::ranges::find(slots, controller::computer, &SkirmishSlot::controller);
    return first == slots.end() ? nobody : static_cast<u8>(first - slots.begin());
  }
  // Counts down, so humans in slots 0 and 3 give 3. Slot 0 is the answer when no other human is
  // found, whatever it holds.
  for (std::size_t i = slots.size() - 1; i > 0; --i) {
    if (slots[i].controller == controller::human) return static_cast<u8>(i);
  }
  return 0;
}

void bind_player_records(Runtime& runtime) {
  World& world = runtime.match->world;
  const auto& sides = side_table(runtime);
  std::ranges::copy(sides.sides, world.sides);
  world.side_count = sides.count;
  const auto& slots = roster_of(runtime).slots;
  for (u32 i = 0; i < std::size(world.setups); ++i) {
    PlayerSetupInfo& setup = world.setups[i] = {};
    setup.colour = static_cast<u8>(i);
    // Stored from 1, as the readers of setup_index expect; they subtract 1 again.
    world.players[i].setup_index = i + 1;
    // An empty slot, or a setup past the last player, keeps a cleared record with its own number
    // as the colour.
    if (i >= player_count || !slots[i].enabled()) continue;
    setup.state = static_cast<u8>(slots[i].controller);
    setup.side = static_cast<u8>(slots[i].side);
    setup.colour = static_cast<u8>(slots[i].color);
  }
  // Has to follow the loop, which clears the options of every setup.
  world.setups[match_content(runtime).local_slot].options |= local_seat;
}

void seat_roster(World& world, const SkirmishSettings& roster, bool mission) {
  ui::hud::init_player_slots_from_roster(world, std::span{roster.slots}.first(roster.slot_count),
                                         mission ? ui::hud::SessionKind::campaign : ui::hud::SessionKind::skirmish,
                                         offered_memory);
}

void declare_allies(Match& match, u8 player, const sim::match_runtime::AllianceRow& allies) {
  configure_player_alliances(match, player, allies);
  // The other direction, kept with each other player. Neither side is made to return the alliance
  // here.
  for (u8 other = 0; other < player_count; ++other) match.world.players[other].allied_by[player] = allies[other];
}

void bind_alliances(Runtime& runtime, const MatchBootstrap& request, bool spectator) {
  const SkirmishSettings& roster = roster_of(runtime);
  // All slots are checked before the match is touched, so a bad roster leaves its outcomes and
  // alliances as they were.
  for (const SkirmishSlot& slot : roster.slots) {
    if (slot.controller < 0 || slot.controller > controller::computer) {
      throw std::runtime_error("skirmish player has invalid controller state");
    }
  }
  Match& match = *runtime.match;
  const u8 local = match_content(runtime).local_slot;
  configure_outcomes(match, local, allies_of(roster, local), request.local_plays && !spectator, request.mission,
                     request.network);
  if (spectator) disable_scenario(match);
  for (u8 i = 0; i < player_count; ++i) {
    if (roster.slots[i].enabled()) declare_allies(match, i, allies_of(roster, i));
  }
}

u32 seats_to_last(const SkirmishSettings& roster) {
  const auto& slots = roster.slots;
  // Searching from the back, the distance to the front is the last taken slot's number plus 1.
  // Slots 0 and 3 give 4, and an empty roster gives 0.
  return static_cast<u32>(slots.rend() - std::ranges::find_if(slots.rbegin(), slots.rend(), &SkirmishSlot::enabled));
}

StartPositions start_positions(Runtime& runtime) {
  const SkirmishSettings& roster = roster_of(runtime);
  const bool gaps =
      seats_to_last(roster) <= sim::unit_spawn::count_start_positions(selected_map(runtime).start_markers);
  StartPositions positions;
  i32 next = 0;
  for (u8 slot = 0; slot < player_count; ++slot) {
    // With slots 0 and 2 taken, a map of three positions leaves them at 0 and 2. A map of two is
    // too small for the gap, so they are packed to 0 and 1.
    positions[slot] = !roster.slots[slot].enabled() ? -1 : gaps ? slot : next++;
  }
  if (const auto seed = match_content(runtime).location_seed) deal_anew(positions, *seed);
  // After the deal, which would otherwise undo the exchange.
  if (random_locations(runtime)) let_a_computer_start_last(runtime, positions);
  return positions;
}

u32 start_commanders(Runtime& runtime) {
  const SkirmishSettings& roster = roster_of(runtime);
  // Stored before start_positions reads it, and kept in the content so that a later call can
  // repeat the same deal.
  if (random_locations(runtime)) match_content(runtime).location_seed = runtime.match->inputs.seed;
  const StartPositions positions = start_positions(runtime);
  u32 started = 0;
  try {
    for (u8 slot = 0; slot < player_count; ++slot) {
      if (!roster.slots[slot].enabled()) continue;
      if (!place_map_units(runtime, slot, positions))
        start_commander(runtime, slot, setup_of(roster.slots[slot]), positions[slot]);
      ++started;
    }
  } catch (const std::exception& error) {
    if (!lacks_sight_data(error.what())) throw;
    // Set before the sight reset below, which then does nothing. The match goes on without sight,
    // but the exception has ended the loop, so this seat and those after it are not counted.
    match_content(runtime).sight_blocked = true;
    std::fprintf(stderr, "unsupported operation: %s\n", error.what());
  }
  ui::hud::set_starting_resources(runtime.match->world, ui::hud::SessionKind::skirmish, nullptr, roster.slots);
  reset_match_sight(runtime, true);
  return started;
}

bool local_player_watches(const Runtime& runtime) {
  if (!runtime.match) return false;
  const World& world = runtime.match->world;
  // The content is taken to exist whenever there is a match. Either mark is enough: the content's
  // own or the option in the local player's setup.
  return runtime.content.get()->local_watches || (world.setups[world.local_player].options & setup_option::watching);
}

}  // namespace zq::app
