// Applying: what other machines tell of their units happens to the mirrors here.
#include <algorithm>
#include <cmath>

#include "base/scoped-value.h"
#include "data/legacy-defs.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/helped-building.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::netgame::match {
namespace {

using sim::match_runtime::DeathKind;
using sim::match_runtime::KillOutcome;

// Refusals are for what a sender may not say. A record about a unit that is no longer living is
// mostly answered with `taken`, since it may have crossed with the news of the death.
constexpr Verdict not_its_unit{"the unit is not its own"}, out_of_range{"a number is out of range"};
constexpr u8 last_layer = unit_state::in_air;

u8 layer_of(const Unit& unit) { return unit.state_flags & unit_state::layer_mask; }

void bury(NetMatch& net, u16 slot, const KillOutcome& outcome, u16 attacker, u8 attacker_player) {
  // Marks the kill as that of a mirror while apply_kill() runs; the mark goes back to its old
  // value at the end of the scope.
  const base::ScopedValue burying{net.burying_mirror, true};
  Player& owner = net.match->world.players[net.match->world.units[slot].player_id];
  // Saved before the kill, because apply_kill() may count it. After a self-destruction both
  // numbers are put back; for other deaths they stay as the kill left them.
  const u16 losses = owner.losses, commander_losses = owner.commander_losses;
  apply_kill(*net.match, slot, outcome, attacker, attacker_player);
  if (outcome.kind != DeathKind::self_destruction) return;
  owner.losses = losses;  // whether it is one, its own machine tells
  owner.commander_losses = commander_losses;
}

// Machines share no number for a shot, so it is found by weapon and shooter, and among several
// such shots the nearest to the reported place is taken. Null when the weapon is unknown or no
// such shot is flying.
Projectile* find_projectile(const NetMatch& net, const ProjectileRef& ref) {
  World& world = net.match->world;
  const auto weapon = weapon_of(net, ref.weapon);
  if (!weapon) return nullptr;
  Projectile* nearest = nullptr;
  i64 least = 0;
  for (Projectile& shot : std::span{world.projectiles, static_cast<std::size_t>(world.projectile_count)}) {
    // Shots store their weapon counted from 1, while weapon_of() counts from 0.
    if ((shot.state & shot_state::retired) || shot.weapon != *weapon + 1 || shot.source_unit.index != ref.shooter) {
      continue;
    }
    // Compares whole units, without the 16 bits of fraction, and in 64 bits: a difference of
    // 65,535 squared is 4,294,836,225, too much for a signed 32-bit number.
    const auto square = [](i32 a, i32 b) { return (i64{a >> 16} - (b >> 16)) * (i64{a >> 16} - (b >> 16)); };
    const i64 distance = square(shot.position.x, ref.position.x) + square(shot.position.y, ref.position.y) +
                         square(shot.position.z, ref.position.z);
    if (nearest && distance >= least) continue;
    nearest = &shot;
    least = distance;
  }
  return nearest;
}

}  // namespace

void take_pose(Match& match, Unit& unit, const Pose& pose, u8 layer) {
  // A unit that has merely turned is not placed again; its angles are written directly.
  if (pose.place != FixedVec3{unit.x, unit.y, unit.z} || layer != layer_of(unit)) {
    place_unit(match, match.slots[unit.index], pose.place.x, pose.place.y, pose.place.z, layer);
  }
  unit.heading = pose.heading;
  unit.pitch = pose.pitch;
  unit.roll = pose.roll;
}

// --- Birth and death ---

Verdict apply(NetMatch& net, Sender sender, const UnitCreated& record) {
  Match& match = *net.match;
  const u16 slot = record.unit.slot;
  // Ownership comes before all else, as the slot is used as an index further down.
  if (!owns_slot(net, sender, slot)) return not_its_unit;
  if (!near_map(match.world, record.pose.place) || record.layer > last_layer || record.quarter_turns > 3) {
    return out_of_range;
  }
  // The record doesn't name an owner: the slot tells it. `owner_ref` counts from 1, so 1 is player
  // 0.
  const auto owner = static_cast<u8>(match.world.units[slot].owner_ref - 1);
  if (net.seats[owner].gone) return taken;
  if (!plays(net, owner)) return {"a watcher has no units"};
  const auto type = net.unit_types.find(record.type);
  // A type that maps to 0 is as good as unknown, because a `type_index` of 0 marks an empty slot.
  if (type == net.unit_types.end() || type->second == 0) {
    ++net.unknown_types;
    // A replay counts what it can't create and goes on; in a live match the record is refused.
    return net.replay() ? taken : Verdict{"its kind of unit is unknown"};
  }
  // A different life means that the slot's former unit has ended: with life 3 here and 4 in the
  // record, the old one is buried first. The same life told twice leaves the slot occupied and is
  // refused below.
  if (match.world.units[slot].type_index != 0 && net.lives[slot] != record.unit.life)
    bury(net, slot, {DeathKind::unnoticed}, 0, no_player);  // the word of that one's end was lost with a connection
  if (match.world.units[slot].type_index != 0) return {"its slot is taken"};

  net.lives[slot] = record.unit.life;
  // What was noted of the former unit's ride must not pass to the new one.
  net.rides[slot] = {};
  const auto* made = match.create({owner, type->second, record.pose.place, record.finished != 0, record.layer, slot,
                                   build_facing(match, type->second, record.quarter_turns)});
  if (!made) {
    ++net.refused_creations;
    return net.replay() ? taken : Verdict{"the match does not allow that unit"};
  }
  // Creation gets a facing in quarter turns only; the exact angles come from the pose afterwards.
  take_pose(match, made->legacy, record.pose, record.layer);
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const UnitFinished& record) {
  if (!owns_slot(net, sender, record.unit.slot)) return not_its_unit;
  // The builder's slot is checked before it becomes an index. Whose unit the builder is does not
  // matter here.
  if (!in_pool(net, record.builder)) return out_of_range;
  if (Unit* unit = living_unit(net, record.unit)) {
    link_built_unit(*net.match, net.match->slots[unit->index], net.match->slots[record.builder]);
  }
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const UnitFlags& record) {
  if (!owns_slot(net, sender, record.unit.slot)) return not_its_unit;
  if (!living_unit(net, record.unit)) return taken;
  auto& slot = net.match->slots[record.unit.slot];
  // The record carries the whole state, not a change: bits that are set are switched on, and then
  // all others off. For 0x05 the second call gets 0xFA.
  net.match->set_activation(slot, record.activation, true);
  net.match->set_activation(slot, static_cast<u8>(~record.activation), false);
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const UnitKilled& record) {
  constexpr u8 deepest_corpse = 15;
  if (!owns_slot(net, sender, record.unit.slot)) return not_its_unit;
  // These checks come before the look at whether the unit lives, so a record with bad numbers is
  // refused even when it is late.
  if (!near_map(net.match->world, record.pose.place) || !is_share(record.build_remaining) ||
      record.corpse_level > deepest_corpse || record.attacker >= net.lives.size()) {
    return out_of_range;
  }
  Unit* const unit = living_unit(net, record.unit);
  // A unit that is dead already, or a later one in the same slot, is left alone.
  if (!unit) return taken;
  // Pose and build share are set before the kill, so that it finds the unit as its owner last had
  // it.
  take_pose(*net.match, *unit, record.pose, layer_of(*unit));
  unit->build_remaining = record.build_remaining;
  bury(net, unit->index, {DeathKind{record.cause}, record.severity, record.corpse_level}, record.attacker,
       record.attacker_player);
  return taken;
}

// --- What is done to the units of this machine ---

// The target's next state says what came of a replayed hit. Only whoever watches the match is told of it now.
Verdict tell_replayed_hit(NetMatch& net, Sender sender, const Health& record) {
  const auto& hooks = net.match->listeners->event_hooks;
  if (!hooks.unit_damaged || record.captures() || !living_unit(net, record.target)) return taken;
  // A source that the sender doesn't own becomes 0: the hit is still told, but without naming who
  // did it.
  const u16 source = record.source != 0 && owns_slot(net, sender, record.source) ? record.source : u16{0};
  hooks.unit_damaged(hooks.user, net.match->world, record.target.slot, source, static_cast<i16>(record.amount),
                     record.cause);
  return taken;
}

// By what no machine can see otherwise.
bool can_capture(const World& world, const Unit& capturer, const Unit& unit) {
  // A unit that can itself capture can't be captured, and both must be finished.
  const auto captures = [&](const Unit& one) {
    return (world.unit_defs[one.type_index].ability_flags & unit_ability_capture) != 0;
  };
  return captures(capturer) && capturer.finished() && !captures(unit) && unit.finished();
}

// As far as this machine knows where they are. The other has seen the unit a second late, and its word took as long.
bool is_beside(const World& world, const Unit& builder, const Unit& unit) {
  // Grows with the diagonal of the footprint: 3 by 4 gives 8 x 5 = 40.
  const auto radius = [](const Unit& one) { return 8 * std::hypot(one.footprint_width, one.footprint_depth); };
  const i64 way = (way_unheard_of(world, builder) + 2 * way_unheard_of(world, unit)) >> 16;
  // With a build distance of 60 and two footprints of 2 by 2, about 22.6 each, the reach is some
  // 105, to which the unheard way is added. Heights are left out of the comparison.
  const f64 reach = world.unit_defs[builder.type_index].build_distance + radius(builder) + radius(unit);
  return std::hypot((builder.x >> 16) - (unit.x >> 16), (builder.z >> 16) - (unit.z >> 16)) <= reach + way;
}

Verdict give_to_capturer(Match& match, const Health& record) {
  auto &unit = match.slots[record.target.slot], &capturer = match.slots[record.source];
  // The capturer may have died while the record was on its way, so that is no reason to refuse.
  if (!lives(capturer.legacy)) return taken;
  if (!can_capture(match.world, capturer.legacy, unit.legacy)) return {"it can't capture that unit"};
  // Being too far away merely prevents the capture, without a refusal, since the two machines may
  // honestly disagree on places. Lacking the ability is not a matter of delay and is refused
  // above.
  if (is_beside(match.world, capturer.legacy, unit.legacy)) capture_unit(match, unit, capturer);
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const Health& record) {
  // A replay simulates no damage from these records; they serve just to tell listeners.
  if (net.replay()) return tell_replayed_hit(net, sender, record);
  // A unit's damage is worked out on the machine that simulates it, so a hit on a mirror has no
  // business here.
  if (!local_unit(net, record.target.slot)) return {"its target is not simulated here"};
  if (record.source != 0 && !owns_slot(net, sender, record.source)) return not_its_unit;
  if (!living_unit(net, record.target)) return taken;
  Match& match = *net.match;
  if (record.captures()) return give_to_capturer(match, record);
  // Source 0 means that no unit did it, and is passed on as null.
  apply_damage_event(match, match.slots[record.target.slot], record.source ? &match.slots[record.source] : nullptr,
                     static_cast<i16>(record.amount), record.cause, record.direction);
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const BuildHelp& record) {
  // In a replay the frame's progress is not worked out from help.
  if (net.replay()) return taken;
  if (!local_unit(net, record.frame.slot)) return {"its target is not simulated here"};
  if (!owns_slot(net, sender, record.builder)) return not_its_unit;
  if (!is_share(record.progress)) return out_of_range;
  // The frame may be gone by now; then the help is dropped without a refusal.
  if (living_unit(net, record.frame))
    take_building_help(*net.match, record.frame.slot, record.builder, record.progress);
  return taken;
}

// Nobody's units may be so many that the new owner has no place for his own: of what is free, half is left to him.
bool welcome(NetMatch& net, u8 giver, u8 owner) {
  const Player& player = net.match->world.players[owner];
  // Allies may give without limit, and their gifts aren't counted.
  if (player.allies[giver]) return true;
  u16& unasked = net.seats[owner].unasked_units;
  // Each accepted gift raises the count and, once transferred, the units owned, so the two sides
  // close in on each other. With room for 200 and 100 owned, 100 are free; after 50 gifts the
  // count is 50 and 200 - 150 is 50, and the next is refused.
  if (unasked >= net.match->world.units_per_player - player.units_owned) return false;
  ++unasked;
  return true;
}

void make_own(NetMatch& net, Unit& unit, const Transfer& record) {
  take_pose(*net.match, unit, record.pose, layer_of(unit));
  // Health is kept between 1 and the type's full value: 0 becomes 1, and 500 of 300 becomes 300.
  // The inner maximum matters for a type whose full value is 0, as std::clamp needs its upper
  // bound no lower than its lower one.
  const auto full = static_cast<i32>(net.match->world.unit_defs[unit.type_index].max_damage);
  const sim::match_runtime::TransferredUnit state{
      record.build_remaining,
      static_cast<u16>(std::clamp<i32>(record.health, 1, std::max(full, 1))),
      static_cast<u16>(record.pose.pitch),
      record.pose.heading,
      static_cast<u16>(record.pose.roll),
      record.stockpiles};
  transfer_unit(*net.match, unit.index, record.owner, &state);
}

// A unit given from here, for which its receiver has no room.
bool comes_back(const NetMatch& net, Sender sender, const Transfer& record) {
  // Three things must agree: the unit is still simulated here, the sender speaks for the named
  // owner, and that owner is the one to whom it was offered.
  return local_unit(net, record.unit.slot) && speaks_for(net, sender, record.owner) &&
         net.hand_overs[record.unit.slot].receiver == record.owner;
}

// The giver keeps his unit until the new owner has made his own. One that finds no room comes back as it went.
Verdict apply(NetMatch& net, Sender sender, const Transfer& record) {
  if (net.replay()) return taken;
  Unit* const unit = living_unit(net, record.unit);
  // Must precede the ownership check: the machine that returns a unit never owned its slot and
  // would be refused there.
  if (comes_back(net, sender, record)) {
    // The answer counts even if the unit has died meanwhile. The test keeps the 8-bit count from
    // wrapping from 0 to 255.
    if (u8& unanswered = net.hand_overs[record.unit.slot].unanswered; unanswered > 0) --unanswered;
    if (unit) unit->action_timer = 0;
    return taken;
  }
  if (!owns_slot(net, sender, record.unit.slot)) return not_its_unit;
  if (record.owner >= player_count || !near_map(net.match->world, record.pose.place) ||
      !is_share(record.build_remaining)) {
    return out_of_range;
  }
  // The transfer concerns the new owner's machine alone; elsewhere the record is taken and nothing
  // changes.
  if (!unit || !net.seats[record.owner].local || !plays(net, record.owner)) return taken;
  // Its new owner has made his own already: the giver had it back before he heard of that, and gave it again.
  if (unit->action_timer != 0) return taken;
  const u8 giver = unit->player_id;
  const Player& owner = net.match->world.players[record.owner];
  // `owner` is a reference, so comparing its count with this one later shows whether the transfer
  // took place.
  const auto units_before = owner.units_owned;
  // The entry is erased whatever follows, so it serves once. A captured unit was asked for here,
  // so it skips welcome() and is not counted as a gift.
  const bool captured = std::erase(net.captures, record.unit) != 0;
  if (captured || welcome(net, giver, record.owner)) make_own(net, *unit, record);
  // An unchanged count means that the unit was not taken in, for want of welcome or because the
  // transfer failed. The same record then goes back, and the giver knows it by comes_back().
  if (owner.units_owned == units_before) send_to_machine(net, sender.machine, encode(record));
  return taken;
}

// --- Weapons and scripts ---

Verdict apply(NetMatch& net, Sender sender, const Shot& record) {
  Match& match = *net.match;
  if (!near_map(match.world, record.position)) return out_of_range;
  const auto weapon = weapon_of(net, record.weapon);
  // Slot 0 stands for no shooter: the shot is a meteor, which only the judge may send.
  if (record.unit.slot == 0) {
    // The judge that is about to be may have noticed it first.
    if (!is_judge(net, sender)) return is_host(net, {net_match_judge(net)}) ? Verdict{"it is not the judge"} : taken;
    // For a meteor, `target` is held to a limit of speed; for a unit's shot, further down, it must
    // be a place near the map.
    if (!slow_enough(record.target)) return out_of_range;
    // launch_meteor() takes the weapon counted from 1, unlike the shot of a unit below. An unknown
    // weapon launches nothing.
    if (weapon) launch_meteor(match, *weapon + 1, record.position, record.target, false);
    return taken;
  }
  if (!owns_slot(net, sender, record.unit.slot)) return not_its_unit;
  // Both numbers are checked here, before they are handed on with the shot.
  if (!near_map(match.world, record.target) || record.weapon_slot >= weapon_slot_count ||
      record.target_unit >= net.lives.size()) {
    return out_of_range;
  }
  // A unit's shot stays its own, whatever weapon it names.
  if (!living_unit(net, record.unit)) return taken;
  // Weapon 0 stands in for an unknown weapon or a meteor, which a unit doesn't fire. The shot is
  // still applied, and an empty `weapon` is never read, because the first test decides alone.
  const bool falls = !weapon || (match.world.weapon_defs[*weapon].flags & weapon_flag_meteor);
  apply_shot(match, {record.position,
                     record.target,
                     falls ? u8{0} : *weapon,
                     record.interceptor,
                     record.heading,
                     record.pitch,
                     {record.target_unit},
                     {record.unit.slot},
                     record.weapon_slot});
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const Interception& record) {
  World& world = net.match->world;
  // Only the interceptor has to be the sender's; the shot it meets may be anyone's.
  if (!owns_slot(net, sender, record.interceptor.shooter)) return not_its_unit;
  const auto interceptor = weapon_of(net, record.interceptor.weapon);
  if (!interceptor) return taken;
  // Without this flag, any weapon's shot could be named to bring down another in flight.
  if (!(world.weapon_defs[*interceptor].flags & weapon_flag_interceptor)) return {"no such interceptor"};
  if (!near_map(world, record.interceptor.position) || !near_map(world, record.target.position)) return out_of_range;
  // Each shot is looked up when its turn comes, since detonating the first may change the list. If
  // one is not found here, the other still goes off.
  for (const ProjectileRef& ref : {record.interceptor, record.target}) {
    Projectile* const shot = find_projectile(net, ref);
    if (!shot) continue;
    // Moved before it goes off, so that the explosion is where the sender saw it.
    shot->position = ref.position;
    detonate(*net.match, *shot, nullptr);
  }
  return taken;
}

Verdict apply(NetMatch& net, Sender sender, const Script& record) {
  if (!owns_slot(net, sender, record.unit.slot)) return not_its_unit;
  // The count must not go past the array that travels with the record, because the script is
  // started with both.
  if (record.count > record.arguments.size()) return out_of_range;
  // Null when the unit is no longer living; then the script is passed over without a refusal.
  const auto* instance = living_unit(net, record.unit) ? net.match->instance(record.unit.slot) : nullptr;
  // A script that the unit lacks, or has no room for, is not started.
  if (instance && instance->script)
    instance->script->vm.start_parameterized(record.script, record.arguments, record.count);
  return taken;
}

}  // namespace zq::netgame::match
