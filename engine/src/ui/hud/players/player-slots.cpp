/*
 * Seats the players of a match and gives them their first metal and energy. A roster is taken seat
 * by seat: colour and side go into the player's setup, the slot is reset, and then its alliances
 * are entered. Starting resources come from the mission, the roster or a network setup, depending
 * on the kind of session. Setups are found through the player's own setup number, so that must be
 * in place beforehand.
 */
#include "ui/hud/players/player-slots.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "data/data-layout.h"
#include "data/languages.h"
#include "netgame/lobby-records.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {
namespace {

namespace kinds = frontend_state::game_entry::controller;

constexpr u8 spare_slot = player_count, host_flag = setup_flag::host;
constexpr f32 least_storage = 200, resource_unit = 100;

PlayerSetupInfo* setup_of(World& world, const Player& player) {
  // Setup numbers count from 1. For 0 the subtraction turns into a huge unsigned value in the
  // comparison, so it yields null just like a number past the end.
  return player.setup_index - 1 < std::size(world.setups) ? &world.setups[player.setup_index - 1] : nullptr;
}

bool takes_part(const SkirmishSlot& slot) {
  return slot.controller == kinds::human || slot.controller == kinds::computer;
}

void copy_name(char (&out)[30], std::string_view name) {
  // Clearing all 30 bytes and copying at most 29 leaves no rest of a longer name and keeps the
  // terminator.
  std::memset(out, 0, sizeof out);
  name.copy(out, sizeof out - 1);
}

std::string seat_name(u8 controller, const PlayerSetupInfo* setup) {
  if (controller == controller::human) return "Player";
  // An empty answer makes init_player_slot keep the name that the player already has.
  if (controller != controller::computer || !setup) return {};
  const std::string side{data::defs::side_name(setup->side ? 1 : 0)};
  const char* translated = data::languages::installed_translation(nullptr, side.c_str());
  return translated ? translated : side;
}

void start_with(Player& player, f32 metal, f32 energy) {
  player.metal = metal;
  player.energy = energy;
}

// Whose setting counts in a network game.
const PlayerSetupInfo* host_setup(World& world) {
  for (Player& player : std::span{world.players}.first(player_count)) {
    const PlayerSetupInfo* setup = setup_of(world, player);
    if (player.controller != controller::none && setup && (setup->flags & host_flag)) return setup;
  }
  return nullptr;
}

}  // namespace

void init_player_slot(World& world, u8 slot, u8 kind, SessionKind session, u32 memory) {
  if (slot > spare_slot) return;
  Player& player = world.players[slot];
  std::ranges::fill(player.allies, u8{0});
  std::ranges::fill(player.allied_by, u8{0});
  // A player counts as its own ally in both directions.
  player.allies[slot] = player.allied_by[slot] = 1;
  player.active = 1;
  player.controller = kind;
  player.player_id = slot;
  player.network_id = slot;
  player.team = netgame::no_team;

  PlayerSetupInfo* setup = setup_of(world, player);
  if (setup) {
    constexpr u32 megabyte = 1 << 20;
    // A remote player keeps its state: the team panels read there whether a computer plays at the
    // other end.
    if (kind != controller::remote) setup->state = kind;
    setup->flags &= static_cast<u8>(~setup_flag::shares_mapping);
    if (kind == controller::human || kind == controller::computer) {
      // Whole megabytes plus one: 268435456 bytes are stored as 257.
      setup->memory = static_cast<u16>(memory / megabyte + 1);
    }
  }
  if (session != SessionKind::campaign && session != SessionKind::skirmish) return;
  if (const std::string name = seat_name(kind, setup); !name.empty()) copy_name(player.name, name);
  std::memcpy(player.chat_name, player.name, sizeof player.name);
}

i32 next_roster_ally(std::span<const SkirmishSlot> roster, i32 index, i32 from) {
  const i32 count = static_cast<i32>(roster.size());
  if (index < 0 || from < 0 || index >= count) return -1;
  const SkirmishSlot& own = roster[static_cast<std::size_t>(index)];
  for (i32 place = from; place < count; ++place) {
    const SkirmishSlot& other = roster[static_cast<std::size_t>(place)];
    const bool allied = own.ally_group != frontend_state::game_entry::no_alliance &&
                        other.ally_group == own.ally_group && other.enabled();
    // The place itself counts even without an alliance. If places 0 and 2 share a group, index 0
    // yields 0 from 0, 2 from 1 and -1 from 3.
    if (place == index || allied) return place;
  }
  return -1;
}

void init_player_slots_from_roster(World& world, std::span<const SkirmishSlot> roster, SessionKind kind, u32 memory) {
  const auto seats = roster.first(std::min<std::size_t>(roster.size(), spare_slot + 1));
  for (u8 i = 0; i < seats.size(); ++i) {
    const SkirmishSlot& slot = seats[i];
    Player& player = world.players[i];
    // Must precede init_player_slot, which names a computer player after the side in its setup.
    if (PlayerSetupInfo* setup = setup_of(world, player); setup && takes_part(slot)) {
      setup->colour = static_cast<u8>(slot.color);
      setup->side = static_cast<u8>(slot.side);
    }
    init_player_slot(world, i, takes_part(slot) ? static_cast<u8>(slot.controller) : u8{0}, kind, memory);
    if (slot.controller == kinds::human) world.local_player = world.viewing_player = i;
    if (!takes_part(slot)) continue;
    // Must follow init_player_slot, which clears the alliances. Searching on from ally + 1 visits
    // each ally once and ends at -1.
    for (i32 ally = next_roster_ally(seats, i, 0); ally >= 0; ally = next_roster_ally(seats, i, ally + 1)) {
      player.allies[ally] = 1;
    }
  }
}

void set_starting_resources(World& world, SessionKind kind, const MissionResources* resources,
                            std::span<const SkirmishSlot> roster) {
  const PlayerSetupInfo* host = kind == SessionKind::multiplayer ? host_setup(world) : nullptr;
  for (u32 i = 0; i < player_count; ++i) {
    Player& player = world.players[i];
    if (kind == SessionKind::campaign && resources) {
      player.start_storage_granted |= 1;
      start_with(player, resources->metal[i], resources->energy[i]);
      // Storage holds the whole part of the starting amount but at least 200: 1000.7 gives 1000,
      // and 50 gives 200.
      player.start_energy_storage = std::max(least_storage, static_cast<f32>(trunc_i32(resources->energy[i])));
      player.start_metal_storage = std::max(least_storage, static_cast<f32>(trunc_i32(resources->metal[i])));
      player.energy_storage = player.start_energy_storage;  // until the first settlement
      player.metal_storage = player.start_metal_storage;
    } else if (kind == SessionKind::skirmish && i < roster.size()) {
      // Roster amounts are taken as they are. A player beyond the end of the roster keeps what it
      // had.
      start_with(player, static_cast<f32>(roster[i].metal), static_cast<f32>(roster[i].energy));
    } else if (kind == SessionKind::multiplayer) {
      // Without a host's setup each player falls back on its own. Amounts there count in hundreds,
      // so 10 means 1000.
      const PlayerSetupInfo* source = host ? host : setup_of(world, player);
      if (source) start_with(player, source->metal * resource_unit, source->energy * resource_unit);
    }
  }
}

}  // namespace zq::ui::hud
