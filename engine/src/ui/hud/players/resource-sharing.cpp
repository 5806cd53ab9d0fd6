/*
 * Moves metal, energy and units between players and runs the panel on which such gifts are chosen.
 * The panel is a snapshot of possible receivers and of the local stock; a click on OK looks the
 * receiver up again by network id and passes the amounts to one shared transfer routine. That
 * routine takes from the sender's stock at once but credits the receiver's staging block. The rest
 * reads the chat command for taking units and finds a fallen commander that stands in its way.
 */
#include "ui/hud/players/resource-sharing.h"

#include <algorithm>

#include "base/ascii.h"
#include "data/definitions/categories.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/scenario/player-setups.h"
#include "ui/battle-panels/kill-board.h"
#include "ui/hud/panel-hosts.h"
#include "ui/hud/players/team-panels.h"

namespace zq::ui::hud {
namespace {

using sim::scenario::watches;

// Member pointers let transfer serve both resources with one body: the stock, the staging block's
// part and the host function to tell.
struct Resource {
  f32 Player::*stored;
  ResourceBlock EconomyRecord::*block;
  void (*ShareHost::*moved)(void*, u8, u8, f32);
};
constexpr Resource energy{&Player::energy, &EconomyRecord::energy, &ShareHost::energy_moved},
    metal{&Player::metal, &EconomyRecord::metal, &ShareHost::metal_moved};

ResourceBlock* block_of(World& world, const Player& player, const Resource& resource) {
  // Staging blocks count from 1; 0 wraps around and fails the range check.
  const u32 place = player.staging_block - 1;
  return place < std::size(world.staging_blocks) ? &(world.staging_blocks[place].*resource.block) : nullptr;
}

void transfer(World& world, const Resource& resource, u8 from, u8 to, f32 amount, bool take, const ShareHost& host) {
  if (from >= player_count || to >= player_count) return;
  Player &sender = world.players[from], &receiver = world.players[to];
  // The stock is the limit: with 300 stored, a gift of 500 becomes 300. It is applied before the
  // test below, so an empty stock ends the transfer.
  if (take) amount = std::min(amount, sender.*resource.stored);
  if (!(amount > 0)) return;  // less than nothing would be theft
  if (take) {
    sender.*resource.stored -= amount;
    if (ResourceBlock* given = block_of(world, sender, resource)) given->requested += amount;
  }
  if (ResourceBlock* received = block_of(world, receiver, resource)) {
    // Energy passes through here too, whatever the function's name. The receiver's controller and
    // the difficulty go along because a computer player gets less.
    sim::unit_health::credit_metal(received->produced, amount, receiver.active, receiver.controller,
                                   world.ai_difficulty);
  }
  // Only a gift paid for here is reported; one that came from another machine is not passed on
  // again.
  if (take) tell(host.*resource.moved, host.user_data, from, to, amount);
}

// Players may have left since the list was made.
u8 receiver_of(const World& world, const SharePanel& panel, i32 row) {
  // The cast turns row -1, nothing chosen, into a huge number, which fails this check as well.
  if (static_cast<std::size_t>(row) >= panel.rows.size()) return no_player;
  const i32 id = panel.rows[static_cast<std::size_t>(row)].id;
  for (u8 i = 0; i < player_count && id != -1; ++i) {
    const Player& player = world.players[i];
    if (player.network_id == id) return player_participating(player) && !watches(world, player) ? i : no_player;
  }
  return no_player;
}

bool may_be_given(const Unit& unit, const data::defs::CategoryMask* spared) {
  // Without a mask no kind is spared.
  return !(spared && category_mask_contains(*spared, unit.type_index)) &&
         (unit.state_flags & unit_state::layer_mask) != unit_state::in_air && unit.carried_by == no_unit &&
         unit.first_carried == no_unit;
}

}  // namespace

void transfer_energy(World& world, u8 from, u8 to, f32 amount, bool take_from_sender, const ShareHost& host) {
  transfer(world, energy, from, to, amount, take_from_sender, host);
}

void transfer_metal(World& world, u8 from, u8 to, f32 amount, bool take_from_sender, const ShareHost& host) {
  transfer(world, metal, from, to, amount, take_from_sender, host);
}

std::optional<SharePanel> open_share_panel(const World& world) {
  if (world.local_player >= player_count) return {};
  const Player& own = world.players[world.local_player];
  if (watches(world, own)) return {};
  SharePanel panel{{}, trunc_i32(own.metal), trunc_i32(own.energy)};
  for (u8 i = 0; i < player_count; ++i) {
    const Player& player = world.players[i];
    // Leaves remote and computer players as receivers, since a human controller means a player at
    // this machine.
    if (player.controller == controller::human || !player_participating(player) || watches(world, player)) continue;
    panel.rows.push_back({i, player.network_id});
  }
  return panel;
}

i32 slider_amount(i16 position, i16 steps, i32 maximum) {
  // The last position, steps - 1, stands for the whole: position 50 of 101 steps with a maximum of
  // 333 gives 166. Fewer than two steps would divide by zero.
  return steps < 2 ? 0 : trunc_i32(maximum * (static_cast<f64>(position) / (steps - 1)));
}

bool share_panel_click(World& world, const SharePanel& panel, std::string_view gadget, const ShareChoice& choice,
                       const HudEvents& events, const ShareHost& host) {
  if (gadget == "CANCEL") {
    tell(events.play, events.user_data, "Previous");
    return true;
  }
  if (gadget == "OK" || gadget == "MAPINFO" || gadget == "SHARUNIT") tell(events.play, events.user_data, "Options");
  if (gadget != "OK") return false;
  const u8 from = world.local_player, to = receiver_of(world, panel, choice.row);
  // The panel closes even when the receiver is gone, and nothing is moved.
  if (to == no_player) return true;
  // The stock may have shrunk since the panel opened; transfer cuts the amounts to what is there
  // now.
  transfer_metal(world, from, to, static_cast<f32>(choice.metal), true, host);
  transfer_energy(world, from, to, static_cast<f32>(choice.energy), true, host);
  if (choice.units) tell(host.give_units, host.user_data, from, to);
  if (choice.map) tell(host.share_map, host.user_data, from, to);
  return true;
}

void give_selected_units(World& world, u8 to, const data::defs::CategoryMask* spared, const UnitTransfer& transfer) {
  if (to >= player_count || world.local_player >= player_count || !transfer.give) return;
  std::vector<Unit*> selected;  // first: giving one away changes the selection
  for (Unit& unit : player_units(world, world.players[world.local_player])) {
    if (unit.type_index && (unit.state_flags & unit_state::selected)) selected.push_back(&unit);
  }
  for (Unit* unit : selected) {
    // Tested right before each gift, so that changes made by earlier gifts count.
    if (may_be_given(*unit, spared)) transfer.give(transfer.user_data, *unit, world.players[to]);
  }
}

bool is_take_command(std::string_view text) {
  // For text of blanks only, the minimum removes everything, and the next line's npos + 1 becomes
  // 0, so the result is empty. " .take\r\n" becomes ".take".
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  text = text.substr(0, text.find_last_not_of(" \t\r\n") + 1);
  return base::same_letters(text, ".take") || base::same_letters(text, ".takecmd");
}

u8 commander_destroyed_elsewhere(const World& world, u8 player, const data::defs::CategoryMask* commanders) {
  if (!commanders || world.commander_rule == 0) return no_player;
  const auto fallen = [&](const Unit& unit) {
    // A commander counts as fallen while its unit is still in play with health below 1. Once the
    // unit has left play it is no longer found here.
    return unit.type_index && category_mask_contains(*commanders, unit.type_index) &&
           (unit.state_flags & unit_state::in_play) && unit.health < 1;
  };
  for (u8 i = 0; i < player_count; ++i) {
    const Player& other = world.players[i];
    if (i != player && other.active && std::ranges::any_of(player_units(world, other), fallen)) return i;
  }
  return no_player;
}

std::string format_take_refusal(const Player& player) {
  const std::string name = player_name(player);
  return "Cannot take " + (name.empty() ? "that player" : name) + ": their commander has been destroyed.";
}

}  // namespace zq::ui::hud
