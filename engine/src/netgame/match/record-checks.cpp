/*
 * Decides whether the sender of a record may speak for a seat or a unit slot, and whether the
 * places and speeds it tells can be real. Ownership goes from the slot to its unit's owner, and
 * from that seat to the machine that speaks for it. Slots from a record must pass in_pool first,
 * since 0 means no unit and larger ones would run past the tables.
 */
#include "netgame/match/record-checks.h"

#include <cstdlib>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::netgame::match {

bool speaks_for(const NetMatch& net, Sender sender, u8 player) {
  return player < player_count && net.seats[player].machine == sender.machine;
}

// Owners count from 1, so a unit without one wraps from 0 to 255 and gets no_machine. The slot
// itself is not checked here.
u8 machine_of(const NetMatch& net, u16 slot) {
  const auto player = static_cast<u8>(net.match->world.units[slot].owner_ref - 1);
  return player < player_count ? net.seats[player].machine : no_machine;
}

bool owns_slot(const NetMatch& net, Sender sender, u16 slot) {
  return in_pool(net, slot) && machine_of(net, slot) == sender.machine;
}

bool is_judge(const NetMatch& net, Sender sender) { return sender.machine == net_match_judge(net); }
bool is_host(const NetMatch& net, Sender sender) { return sender.machine == net.host_machine; }

bool plays(const NetMatch& net, u8 player) {
  if (player >= player_count || net.seats[player].machine == no_machine || net.seats[player].gone) return false;
  // Until the match exists nobody can be known to watch, so being seated is enough.
  return !net.match || !sim::scenario::watches(net.match->world, net.match->world.players[player]);
}

bool in_pool(const NetMatch& net, u16 slot) { return slot != 0 && slot < net.lives.size(); }
bool local_unit(const NetMatch& net, u16 slot) { return !net.replay() && owns_slot(net, {net.own_machine}, slot); }
UnitLife unit_life(const NetMatch& net, u16 slot) {
  return in_pool(net, slot) ? UnitLife{slot, net.lives[slot]} : UnitLife{};
}

// A slot that was used again has another life number, so late news of the former unit finds
// nothing.
Unit* living_unit(const NetMatch& net, UnitLife ref) {
  if (!in_pool(net, ref.slot) || net.lives[ref.slot] != ref.life) return nullptr;
  Unit& unit = net.match->world.units[ref.slot];
  return unit.state_flags & unit_state::in_play ? &unit : nullptr;
}

std::optional<u8> weapon_of(const NetMatch& net, u32 name) {
  const auto found = net.weapon_types.find(name);
  return found != net.weapon_types.end() ? std::optional{static_cast<u8>(found->second)} : std::nullopt;
}

i64 way_unheard_of(const World& world, const Unit& unit) {
  const UnitDef& type = world.unit_defs[unit.type_index];
  const bool landed = (type.unit_flags & unit_flag_can_fly) && !unit.in_air();
  return landed ? 0 : i64{type.max_velocity} * ticks_a_second;
}

// On a map 2048 wide, x may run from -4096 to 6144. Height has no map size, so the margin stands
// in and y may run from -4096 to 8192.
bool near_map(const World& world, const FixedVec3& point) {
  constexpr i32 margin = 4096;  // world units
  const auto within = [](i32 value, i32 size) { return value >> 16 >= -margin && value >> 16 <= size + margin; };
  return within(point.x, world.map_width) && within(point.y, margin) && within(point.z, world.map_height);
}

// Each axis is held to the limit by itself. Widening comes before std::abs because the lowest i32
// has no positive counterpart.
bool slow_enough(const FixedVec3& velocity) {
  constexpr i64 fastest = 256 << 16;  // a tick
  return std::abs(i64{velocity.x}) <= fastest && std::abs(i64{velocity.y}) <= fastest &&
         std::abs(i64{velocity.z}) <= fastest;
}

}  // namespace zq::netgame::match
