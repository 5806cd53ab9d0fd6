// Passengers: who rides on whom. A unit is on board of another player's while the last words of both machines say so,
// and every machine keeps them. The one whose unit lifts or lands goes on while it waits for the other's answer.
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::netgame::match {
namespace {

constexpr i32 longest_wait = 10 * ticks_a_second;  // for an answer

bool is_pad(const Unit& carrier) { return carrier.state_flags & unit_state::air_base; }
bool flies(const World& world, const Unit& unit) {
  return world.unit_defs[unit.type_index].unit_flags & unit_flag_can_fly;
}

// By what no machine can see otherwise, for a record is refused by all or by none.
bool is_possible(const NetMatch& net, Sender sender, const Unit& unit, const Unit& carrier, u8 layer) {
  const bool own = owns_slot(net, sender, unit.index), owns_carrier = owns_slot(net, sender, carrier.index);
  if (own && owns_carrier) return true;
  if (layer == unit_state::in_air) return false;
  const UnitDef& type = net.match->world.unit_defs[carrier.type_index];
  return is_pad(carrier) || ((own || owns_carrier) && (type.ability_flags & unit_ability_load));
}

// A crane reaches some way, and aircraft hover above.
bool reaches(const World& world, const Unit& carrier, const Unit& unit, const FixedVec3& place) {
  constexpr i64 crane_reach = 200, hover_reach = 48;
  const i64 way = (way_unheard_of(world, carrier) + way_unheard_of(world, unit)) >> 16;
  const i64 reach = (flies(world, carrier) ? hover_reach : crane_reach) + way;
  const i64 x = (i64{carrier.x} - place.x) >> 16, z = (i64{carrier.z} - place.z) >> 16;
  return x * x + z * z <= reach * reach;
}

// --- The words ---

// What that machine said last of where the unit rides, unless one of the two has died since.
CarryLink last_word(const NetMatch& net, u8 machine, const Unit& unit) {
  const UnitLife life = unit_life(net, unit.index);
  if (machine >= player_count) return {life, {}};
  const CarryLink& link = net.rides[unit.index][machine].link;
  return link.unit == life && living_unit(net, link.carrier) ? link : CarryLink{life, {}};
}

void say(NetMatch& net, const CarryLink& link, bool awaits_answer) {
  net.rides[link.unit.slot][net.own_machine] = {link, awaits_answer ? net.match->world.game_tick + longest_wait : 0};
  net.told[link.unit.slot].due = true;
  broadcast(net, encode(link));
}

CarryLink ride_of(const NetMatch& net, const Unit& unit) {
  if (!net.replay() && net.rides[unit.index][net.own_machine].awaits_until > net.match->world.game_tick) {
    return last_word(net, net.own_machine, unit);
  }
  const CarryLink by_owner = last_word(net, machine_of(net, unit.index), unit);
  if (by_owner.carrier.slot == 0) return by_owner;
  const CarryLink by_carrier = last_word(net, machine_of(net, by_owner.carrier.slot), unit);
  return by_carrier.carrier == by_owner.carrier ? by_carrier : CarryLink{by_owner.unit, {}};
}

// Who is carried carries nobody, whatever order the words came in.
void settle_ride(NetMatch& net, const Unit& unit) {
  Match& match = *net.match;
  const CarryLink ride = ride_of(net, unit);
  const u16 carrier = ride.carrier.slot;
  if (carrier == 0 || ride_of(net, match.world.units[carrier]).carrier.slot != 0) {
    if (unit.carried_by != no_unit) set_down(match, unit.index);
    return;
  }
  const auto* const posed = match.instance(carrier);
  const bool has_piece = posed && ride.piece >= 0 && ride.piece < std::ssize(posed->model.pieces);
  const i8 piece = has_piece ? ride.piece : i8{-1};
  if (unit.carried_by.index == carrier && unit.carried_piece == piece) return;
  apply_carry_link(match, unit.index, carrier, piece, ride.mode);
}

// Only the carrier's machine has seen how far its crane reached out. Here somebody may have come to stand there since.
void stand_where_put(NetMatch& net, const Unit& unit, const Unit& carrier, const FixedVec3& place) {
  Match& match = *net.match;
  if (unit.carried_by != no_unit || flies(match.world, unit) || !reaches(match.world, carrier, unit, place)) return;
  if (const auto free = place_to_set_down(match, unit, place))
    place_unit(match, match.slots[unit.index], free->x, free->y, free->z, unit_state::on_ground);
}

// --- Asked by the other machine, whose carrier or unit it is ---

// By whoever has carried it until now, and says so, too.
bool is_brought(const NetMatch& net, const Unit& unit) {
  const u16 carrier = last_word(net, machine_of(net, unit.index), unit).carrier.slot;
  return carrier != 0 && last_word(net, machine_of(net, carrier), unit).carrier.slot != 0;
}

bool may_ride(const NetMatch& net, Sender sender, const Unit& unit, const Unit& carrier) {
  const World& world = net.match->world;
  if (!reaches(world, carrier, unit, unit.place()) || !carry_link_accepted(*net.match, unit.index, carrier.index))
    return false;
  if (!local_unit(net, unit.index)) return is_pad(carrier) && (flies(world, unit) || is_brought(net, unit));
  if (unit.carried_by != no_unit) return is_pad(carrier) && owns_slot(net, sender, unit.carried_by.index);
  return owns_slot(net, sender, carrier.index) && sim::gameplay_input::can_load_unit(world, carrier, unit);
}

void answer(NetMatch& net, Sender sender, CarryLink asked, const Unit& unit, bool agrees) {
  if (last_word(net, net.own_machine, unit).carrier == asked.carrier) return;
  if (agrees) return say(net, asked, !owns_slot(net, sender, asked.carrier.slot));
  asked.mode |= CarryLink::declined;
  broadcast(net, encode(asked));
}

}  // namespace

// Told before the link changes. What becomes of mirrors alone is nobody's news.
void tell_ride(NetMatch& net, u16 slot, u16 carrier, i8 piece, u8 mode) {
  const auto is_ours = [&](u16 one) { return local_unit(net, one); };
  const bool concerns_us = is_ours(slot) || is_ours(carrier) || is_ours(net.match->world.units[slot].carried_by.index);
  if (net.burying_mirror || !concerns_us) return;
  const FixedVec3 place = net.match->world.units[slot].place();
  say(net, {unit_life(net, slot), unit_life(net, carrier), piece, mode, place}, carrier != 0);
}

// Of those, too, whose answer never came, or whose words came in another order than to the others.
void settle_rides(NetMatch& net) {
  for (const Unit& unit : std::span{net.match->world.units, net.match->world.unit_count}) {
    if (unit.state_flags & unit_state::in_play) settle_ride(net, unit);
  }
}

Verdict apply(NetMatch& net, Sender sender, const CarryLink& record) {
  const bool set_down = record.carrier.slot == 0, declined = record.mode & CarryLink::declined;
  const u8 layer = record.mode & ~CarryLink::declined;
  if (!in_pool(net, record.unit.slot) || (!set_down && !in_pool(net, record.carrier.slot)) ||
      layer > unit_state::in_air || !near_map(net.match->world, record.place)) {
    return {"a number is out of range"};
  }
  const Unit *unit = living_unit(net, record.unit), *carrier = living_unit(net, record.carrier);
  if (!unit || (!set_down && !carrier)) return taken;
  if (carrier && !is_possible(net, sender, *unit, *carrier, layer)) return {"it can't carry that unit"};

  const bool by_owner = owns_slot(net, sender, unit->index);
  auto& rides = net.rides[unit->index];
  if (declined) {
    if (rides[sender.machine].link.carrier == record.carrier) rides[sender.machine] = {};
    const bool answers = !net.replay() && (by_owner || owns_slot(net, sender, record.carrier.slot));
    if (answers && rides[net.own_machine].link.carrier == record.carrier) rides[net.own_machine].awaits_until = 0;
  } else {
    const bool asks_us = carrier && local_unit(net, by_owner ? carrier->index : unit->index);
    const bool agrees = asks_us && may_ride(net, sender, *unit, *carrier);
    rides[sender.machine] = {record};
    if (asks_us) answer(net, sender, record, *unit, agrees);
  }
  const u16 left = unit->carried_by.index;
  settle_ride(net, *unit);
  if (set_down && local_unit(net, unit->index) && owns_slot(net, sender, left))
    stand_where_put(net, *unit, net.match->world.units[left], record.place);
  return taken;
}

}  // namespace zq::netgame::match
