/*
 * Keeps the clock and the players' resources and scores in a save bank. The account "Players"
 * holds the local player and the clock, and each player in use has an account of its own besides.
 * visit_player lists the shared fields once, and writing, checking and reading each pass it their
 * own callbacks. The check changes nothing but the bank's selected account, while reading fills
 * the world and the clock in place.
 */
#include "saves/saved-players.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <stdexcept>
#include <string>

#include "base/game-loop.h"
#include "data/persist/bank.h"
#include "data/persist/byte-stream.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::data::persist {
namespace {

using base::game_loop::Timing;

// Must equal the summed widths of the fields in clock_image. saved_clock refuses other lengths, so
// a new field there needs a new number here.
constexpr std::size_t clock_bytes = 28;

// Calls `real`, `whole` for each value under its name, in the order of the file.
template <class AnyPlayer, class Real, class Whole>
void visit_player(AnyPlayer& p, Real real, Whole whole) {
  // The names are the keys in the bank. A key that is missing reads as 0, so renaming one loses
  // that value from games saved before.
  real("Energy", p.energy);
  real("Metal", p.metal);
  real("TotalEnergyProduced", p.energy_produced_total);
  real("TotalMetalProduced", p.metal_produced_total);
  real("TotalEnergyConsumed", p.energy_requested_total);
  real("TotalMetalConsumed", p.metal_requested_total);
  real("EnergyWasted", p.energy_wasted_total);
  real("MetalWasted", p.metal_wasted_total);
  real("PlayerEnergyStorage", p.start_energy_storage);
  real("PlayerMetalStorage", p.start_metal_storage);
  whole("AddPlayerStorage", p.start_storage_granted);
  whole("Kills", p.kills);
  whole("Losses", p.losses);
  whole("UpdateTime", p.next_settlement_tick);
  whole("WinLoseTime", p.win_lose_tick);
  whole("DisplayTimer", p.display_timer);
}

// A template so that a const world gives a const setup and a writable world one that can be
// changed.
template <class AnyWorld>
auto* setup_of(AnyWorld& world, const Player& player) {
  // setup_index counts from 1. For 0 the subtraction turns into a huge unsigned value in the
  // comparison, and the result is null.
  return player.setup_index - 1 < std::size(world.setups) ? &world.setups[player.setup_index - 1] : nullptr;
}

std::string account_of(u32 player) { return "Player" + std::to_string(player); }

std::vector<u8> clock_image(const Timing& t) {
  RuntimeBytesWriter out;
  out.add(t.last_clock, t.due_ticks, t.elapsed, t.fraction, t.tick, t.chosen_speed, t.speed, t.pace_counter, t.flags);
  return std::move(out.bytes);
}

// Nothing when there is none.
std::optional<Timing> saved_clock(const Bank& bank, Timing t) {
  // `t` is a copy: what the file doesn't hold keeps the caller's value, and a refused clock leaves
  // the caller's own untouched.
  const auto clock = bank_find_blob(bank, "GameTime");
  if (!clock || clock->size() != clock_bytes) return {};
  RuntimeBytesReader in{*clock, ""};
  in.read(t.last_clock, t.due_ticks, t.elapsed, t.fraction, t.tick, t.chosen_speed, t.speed, t.pace_counter, t.flags);
  return t;
}

}  // namespace

void save_write_players(const World& world, const Timing& timing, Bank& bank) {
  bank_open_account(bank, "Players");
  bank_set_int(bank, "Human Player", world.local_player);
  bank_put_blob(bank, "GameTime", clock_image(timing));
  for (u32 i = 0; i < player_count; ++i) {
    const Player& player = world.players[i];
    // No account is written for an empty seat, and the reader takes a missing account for just
    // that.
    if (player.controller == controller::none) continue;
    // Values go to the account opened last, so those of "Players" had to be written before this
    // loop.
    bank_open_account(bank, account_of(i));
    visit_player(
        player, [&](const char* name, f64 value) { bank_set_real(bank, name, value); },
        [&](const char* name, i32 value) { bank_set_int(bank, name, value); });
    const PlayerSetupInfo* setup = setup_of(world, player);
    // Who has left the game to the computer gets it back as a human: without one it can't be loaded.
    bank_set_int(bank, "Controller", i == world.local_player ? controller::human : player.controller);
    bank_set_int(bank, "Logo", setup ? setup->colour : 0);
    bank_set_int(bank, "Side", setup ? setup->side : 0);
    bank_put_blob(bank, "Alliances", player.allies);
  }
}

void save_check_players(Bank& bank) {
  if (!bank_select_account(bank, "Players")) return;
  constexpr f32 most_ticks_carried = 1000;  // an honest clock carries less than one
  const Timing clock = saved_clock(bank, {}).value_or(Timing{});
  // Written as a negation so that NaN fails too, since a comparison with NaN is false.
  if (!(std::abs(clock.fraction) <= most_ticks_carried) || clock.tick > INT32_MAX) {
    throw std::runtime_error("the saved clock is invalid");
  }
  for (u32 i = 0; i < player_count; ++i) {
    if (!bank_select_account(bank, account_of(i))) continue;
    Player player;
    const auto check = [&](const char* name, const auto&) {
      // Tested as f32, the narrower type: 1e39 is finite as a double, but not after the cast.
      if (std::isfinite(static_cast<f32>(bank_get_real(bank, name, 0)))) return;
      throw std::runtime_error("the saved player " + std::to_string(i) + " is invalid");
    };
    // The player is a blank one that only supplies the list of names. Whole numbers need no such
    // test, so their callback is empty.
    visit_player(player, check, [](const char*, const auto&) {});
  }
}

bool save_read_players(World& world, Timing& t, Bank& bank) {
  if (!bank_select_account(bank, "Players")) return false;
  const i32 local = bank_get_int(bank, "Human Player", no_player);
  // Clamped before the cast, so that a number out of range can't wrap round to some other player.
  // Without a saved one it becomes no_player.
  world.local_player = world.viewing_player = static_cast<u8>(std::clamp<i32>(local, 0, no_player));
  const auto clock = saved_clock(bank, t);
  // The return comes before the loop, so the players stay as they were.
  if (!clock) return false;
  t = *clock;

  for (u32 i = 0; i < player_count; ++i) {
    Player& player = world.players[i];
    if (!bank_select_account(bank, account_of(i))) {
      player.controller = controller::none;
      continue;
    }
    visit_player(
        player,
        [&](const char* name, auto& value) {
          // Each value is cast to the type of its own field, so the fields may differ in width.
          value = static_cast<std::remove_reference_t<decltype(value)>>(bank_get_real(bank, name, 0));
        },
        [&](const char* name, auto& value) {
          value = static_cast<std::remove_reference_t<decltype(value)>>(bank_get_int(bank, name, 0));
        });
    // Until the next settlement adds what the units store.
    player.energy_storage = player.start_energy_storage;
    player.metal_storage = player.start_metal_storage;
    // The setup is found through the index already in the world, which isn't read from the bank,
    // so the setups must be in place before this call.
    if (PlayerSetupInfo* setup = setup_of(world, player)) {
      setup->colour = static_cast<u8>(bank_get_int(bank, "Logo", 0));
      setup->side = static_cast<u8>(bank_get_int(bank, "Side", 0));
    }
    const auto allies = bank_find_blob(bank, "Alliances");
    if (allies && allies->size() == std::size(player.allies)) std::ranges::copy(*allies, player.allies);
    // Set after the copy, so that a player is their own ally whatever the file says.
    player.allies[i] = 1;
  }
  return true;
}

}  // namespace zq::data::persist
