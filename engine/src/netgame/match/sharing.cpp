// Sharing between machines: gifts of metal and energy, and what a player has seen of the map.
#include <algorithm>

#include "data/match-rules.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"

namespace zq::netgame::match {
namespace {

// Holds pointers to members of Player, so that one piece of code serves both metal and energy.
struct SharedResource {
  bool metal;
  u8 flag;
  f32 Player::*stored, Player::*storage, Player::*threshold;
  f64 Player::*produced, Player::*wasted;
};
// The order counts: resource_of takes the first row for metal and the second for energy.
constexpr SharedResource resources[] = {
    {true, setup_flag::shares_metal, &Player::metal, &Player::metal_storage, &Player::metal_share_threshold,
     &Player::metal_produced_total, &Player::metal_wasted_total},
    {false, setup_flag::shares_energy, &Player::energy, &Player::energy_storage, &Player::energy_share_threshold,
     &Player::energy_produced_total, &Player::energy_wasted_total}};
const SharedResource& resource_of(const Gift& gift) { return resources[gift.metal() ? 0 : 1]; }

// Amounts under least_gift are neither shared as surplus nor sent back after a settlement.
// greatest_gift bounds the records that come in.
constexpr f32 least_gift = 1, greatest_gift = 1e9f;

// Goes by the giver's own list of allies, whether or not they have allied with him in turn.
// Players without units are left out, since apply would give back whatever reached them.
std::vector<u8> allies_of(const NetMatch& net, u8 player) {
  const World& world = net.match->world;
  std::vector<u8> allies;
  for (u8 i = 0; i < player_count; ++i) {
    if (i != player && world.players[player].allies[i] && plays(net, i) && world.players[i].units_owned != 0) {
      allies.push_back(i);
    }
  }
  return allies;
}

// What lies above the threshold goes in equal parts to those who have room for it.
void share_surplus(NetMatch& net, u8 from, std::vector<u8> allies, const SharedResource& resource) {
  const World& world = net.match->world;
  const auto room = [&](u8 i) { return world.players[i].*resource.storage - world.players[i].*resource.stored; };
  // Those who are full go before the division, so that the others' parts grow. If nobody is left,
  // the loop below does not run and nothing is divided by zero.
  std::erase_if(allies, [&](u8 i) { return room(i) < least_gift; });
  // Below the threshold this is negative, every part falls under least_gift, and nothing is sent.
  const f32 surplus = world.players[from].*resource.stored - world.players[from].*resource.threshold;
  // While this is up, net_match_send_give marks gifts as surplus, and only such gifts are noted
  // for a possible return.
  net.shares_surplus = true;
  for (const u8 to : allies) {
    // A surplus of 300 among three allies makes 100 each. One with room for 40 gets 40, and the
    // other 60 stay with the giver instead of going round again.
    const f32 amount = std::min(surplus / static_cast<f32>(allies.size()), room(to));
    if (amount >= least_gift) tell(net.host.give, from, to, resource.metal, amount, false);
  }
  net.shares_surplus = false;
}

void note_surplus(NetMatch& net, const Gift& gift) {
  if (!(gift.flags & Gift::is_surplus)) return;
  const Player& receiver = net.match->world.players[gift.to];
  // Keeps the receiver's waste total and next settlement tick as they stand now.
  // return_gifts_without_room later measures against both.
  net.gifts.push_back({gift, receiver.next_settlement_tick, receiver.*resource_of(gift).wasted});
}

// To the giver's machine alone.
void give_back(NetMatch& net, const Gift& gift) {
  // The record goes back with from and to unchanged. The giver's machine knows it for a return
  // because the receiver's machine sent it.
  if (!net.seats[gift.from].local) return send_to_machine(net, net.seats[gift.from].machine, encode(gift));
  net.match->world.players[gift.from].*resource_of(gift).stored += gift.amount;
}

Verdict take_back(NetMatch& net, const Gift& record) {
  // The account is kept by receiver and resource, and net_match_send_give fills it. After a gift
  // of 100, a return of 60 leaves 40, and a further return of 50 is refused.
  f64& given = net.seats[record.to].given[record.metal()];
  if (record.amount > given) return {"it was not given that much"};
  given -= record.amount;
  give_back(net, record);
  return taken;
}

bool may_share(const NetMatch& net, u8 from, u8 to) {
  return net.match && from < player_count && to < player_count && net.seats[from].local &&
         net.phase != NetMatch::Phase::ended;
}

}  // namespace

void share_with_allies(NetMatch& net) {
  for (u8 from = 0; from < player_count; ++from) {
    const u8 flags = setup_of(net, from).flags;
    if (!net.seats[from].local || !plays(net, from)) continue;
    const std::vector<u8> allies = allies_of(net, from);
    for (const SharedResource& resource : resources) {
      if (flags & resource.flag) share_surplus(net, from, allies, resource);
    }
    if (!(flags & setup_flag::shares_mapping)) continue;
    for (const u8 to : allies) {
      // The sight record only tells the other machines, so the area has to be shared here as well.
      share_mapped_area(*net.match, from, to);
      net_match_share_sight(net, from, to);
    }
  }
}

// Several may give at once, and each before he has heard of the others' gifts, or of his own last one.
void return_gifts_without_room(NetMatch& net) {
  // The list is emptied first, so gifts still waiting can be put back while the old ones are gone
  // through.
  for (const GiftInHand& given : std::exchange(net.gifts, {})) {
    Player& receiver = net.match->world.players[given.gift.to];
    if (receiver.next_settlement_tick == given.settlement_tick) {  // it has not been counted yet
      net.gifts.push_back(given);
      continue;
    }
    const SharedResource& resource = resource_of(given.gift);
    Gift rest = given.gift;
    // Two gifts of 50 are noted at a waste of 0, and the settlement wastes 60. The first returns
    // 50 and lowers the waste to 10, so the second returns 10.
    rest.amount = std::min(rest.amount, static_cast<f32>(receiver.*resource.wasted - given.wasted_before));
    if (rest.amount < least_gift) continue;
    receiver.*resource.wasted -= rest.amount;
    if (!net.match->rules_view()->economy_stats_exclude_shared_income.on) receiver.*resource.produced -= rest.amount;
    give_back(net, rest);
  }
}

bool net_match_send_give(NetMatch& net, u8 from, u8 to, bool metal, f32 amount) {
  if (!may_share(net, from, to)) return false;
  const u8 flags = (metal ? Gift::is_metal : 0) | (net.shares_surplus ? Gift::is_surplus : 0);
  const Gift gift{from, to, flags, amount};
  net.seats[to].given[metal] += amount;
  // A receiver on another machine is noted there, when the record arrives in apply.
  if (net.seats[to].local) note_surplus(net, gift);
  broadcast(net, encode(gift));
  return true;
}

Verdict apply(NetMatch& net, Sender sender, const Gift& record) {
  if (net.replay()) return taken;
  if (record.from >= player_count || record.to >= player_count || record.amount < 0 || record.amount > greatest_gift)
    return {"a number is out of range"};
  // One kind of record serves both ways: from the receiver's machine it is a return, from the
  // giver's a gift. The return must be tried first, as its sender does not speak for the giver.
  if (net.seats[record.from].local && speaks_for(net, sender, record.to)) return take_back(net, record);
  if (!speaks_for(net, sender, record.from)) return {"the player is not its own"};
  // Gifts are broadcast, so machines that do not hold the receiver have nothing to do.
  if (!net.seats[record.to].local) return taken;
  if (net.match->world.players[record.to].units_owned == 0) {
    give_back(net, record);
  } else {
    // Noted before the host hears of the gift, so that the waste is measured from before its
    // arrival.
    note_surplus(net, record);
    tell(net.host.give, record.from, record.to, record.metal(), record.amount, true);
  }
  return taken;
}

bool net_match_share_sight(NetMatch& net, u8 from, u8 to) {
  if (!may_share(net, from, to)) return false;
  broadcast(net, encode(Sight{from, to}));
  return true;
}

// Every machine maps for every player, so the cells themselves need not travel.
Verdict apply(NetMatch& net, Sender sender, const Sight& record) {
  if (!speaks_for(net, sender, record.from)) return {"the player is not its own"};
  if (record.to >= player_count) return {"a number is out of range"};
  share_mapped_area(*net.match, record.from, record.to);
  return taken;
}

}  // namespace zq::netgame::match
