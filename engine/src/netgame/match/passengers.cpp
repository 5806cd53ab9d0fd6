// Passengers: who rides on whom. A transport's own machine asks for them, that of the passenger's owner agrees or
// declines, and all others follow its word.
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::netgame::match {
namespace {

bool is_pad(const Unit& carrier) { return carrier.state_flags & unit_state::air_base; }

// By what no machine can see otherwise, for a record is refused by all or by none.
bool is_possible(const NetMatch& net, Sender sender, const Unit& unit, const Unit& carrier) {
  const bool own = owns_slot(net, sender, unit.index), owns_carrier = owns_slot(net, sender, carrier.index);
  if (is_pad(carrier) || (own && owns_carrier)) return true;
  const UnitDef& type = net.match->world.unit_defs[carrier.type_index];
  return (own || owns_carrier) && (type.ability_flags & unit_ability_load);
}

// A crane reaches some way, and both may have moved for a second since the other was last heard of.
bool are_beside(const World& world, const Unit& carrier, const Unit& unit) {
  constexpr i64 crane_reach = 200;
  const auto way = [&](const Unit& one) { return i64{world.unit_defs[one.type_index].max_velocity} * ticks_a_second; };
  const i64 reach = crane_reach + ((way(carrier) + way(unit)) >> 16);
  const i64 x = (i64{carrier.x} - unit.x) >> 16, z = (i64{carrier.z} - unit.z) >> 16;
  return x * x + z * z <= reach * reach;
}

bool may_lift(const World& world, const Unit& carrier, const Unit& unit) {
  return sim::gameplay_input::can_load_unit(world, carrier, unit) && are_beside(world, carrier, unit);
}

// Whoever flies lands on anybody's pad, or leaves there what he carries.
bool may_land(const World& world, const Unit& carrier, const Unit& unit) {
  const bool flies = world.unit_defs[unit.type_index].unit_flags & unit_flag_can_fly;
  return is_pad(carrier) && (flies || unit.carried_by != no_unit) && are_beside(world, carrier, unit);
}

// What is on board may be moved about there, set down, and left on a pad.
bool may_take(const NetMatch& net, Sender sender, const Unit& unit, const Unit* carrier) {
  const World& world = net.match->world;
  const UnitRef now = unit.carried_by;
  if (now == no_unit) return carrier && owns_slot(net, sender, carrier->index) && may_lift(world, *carrier, unit);
  if (!owns_slot(net, sender, now.index)) return false;
  return !carrier || now.index == carrier->index || (is_pad(*carrier) && are_beside(world, *carrier, unit));
}

}  // namespace

Verdict apply(NetMatch& net, Sender sender, const CarryLink& record) {
  const bool set_down = record.carrier.slot == 0;
  if (!in_pool(net, record.unit.slot) || (!set_down && !in_pool(net, record.carrier.slot)) ||
      (record.mode & ~CarryLink::declined) > unit_state::layer_mask) {
    return {"a number is out of range"};
  }
  Match& match = *net.match;
  const Unit *unit = living_unit(net, record.unit), *carrier = living_unit(net, record.carrier);
  if (!unit || (!set_down && !carrier)) return taken;
  if (carrier && !is_possible(net, sender, *unit, *carrier)) return {"it can't carry that unit"};
  const auto* posed = carrier ? match.instance(carrier->index) : nullptr;
  const bool has_piece = posed && record.piece >= 0 && record.piece < std::ssize(posed->model.pieces);
  const i8 piece = has_piece ? record.piece : i8{-1};

  const u8 layer = record.mode & unit_state::layer_mask;
  const Unit* const now = unit->carried_by == no_unit ? nullptr : unit_of(match.world, unit->carried_by);
  const auto announce = [&](const Unit* rides_on, u8 mark) {
    const u8 mode = (unit->state_flags & unit_state::layer_mask) | mark;
    const UnitLife ride = rides_on ? unit_life(net, rides_on->index) : UnitLife{};
    broadcast(net, encode(CarryLink{record.unit, ride, unit->carried_piece, mode}));
  };

  if (owns_slot(net, sender, unit->index)) {
    // A transport of this machine has on board whom it has lifted and not set down, unless its passenger declined.
    const auto is_ours = [&](const Unit* one) {
      return one && local_unit(net, one->index) && !may_land(match.world, *one, *unit);
    };
    const bool stays = is_ours(now) && !(record.mode & CarryLink::declined);
    if (is_ours(carrier)) {
      if (now != carrier) announce(is_ours(now) ? now : nullptr, 0);
    } else if ((carrier || now) && !stays) {
      apply_carry_link(match, unit->index, record.carrier.slot, piece, layer);
    }
    return taken;
  }
  // Somebody's transport asks. Everybody hears from here what came of it, even if nothing did: others may have been
  // told something else.
  if (!local_unit(net, unit->index) && !net.replay()) return taken;
  if (may_take(net, sender, *unit, carrier)) {
    set_carry_link(match, unit->index, record.carrier.slot, piece, layer);
  } else {
    announce(now, carrier ? CarryLink::declined : u8{0});
  }
  return taken;
}

}  // namespace zq::netgame::match
