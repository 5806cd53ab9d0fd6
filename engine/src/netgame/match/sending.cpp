// Sending: what happens to the units of this machine becomes records for the others.
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::netgame::match {
namespace {

using sim::match_runtime::KillOutcome;
using sim::match_runtime::ShotEvent;

NetMatch& of(void* user) { return *static_cast<NetMatch*>(user); }
Unit& unit_of(const NetMatch& net, u16 slot) { return net.match->world.units[slot]; }

// Only the owner's machine announces a unit. Units that are mirrored here on behalf of others stop
// at the first check, or they would be sent back as new ones.
void unit_created(void* user, u16 slot) {
  NetMatch& net = of(user);
  if (!local_unit(net, slot)) return;
  const Unit& unit = unit_of(net, slot);
  // The life must go up before unit_life reads it below, so that the record names the new unit and
  // not the last one in that slot. It is a u8 and starts again at 0 after 255.
  ++net.lives[slot];
  // A hand-over promised for the former unit must not bind the new one.
  net.hand_overs[slot] = {};
  net.told[slot].due = true;  // who made it may not be done with it
  broadcast(net, encode(UnitCreated{unit_life(net, slot), net.unit_ids[unit.type_index], pose_of(unit),
                                    static_cast<u8>(unit.state_flags & unit_state::layer_mask),
                                    unit_build_facing(*net.match, unit), unit.build_remaining == 0}));
}

void unit_finished(void* user, u16 slot, u16 builder) {
  broadcast(of(user), encode(UnitFinished{unit_life(of(user), slot), builder}));
}

void unit_flags_changed(void* user, u16 slot, u8 flags) {
  broadcast(of(user), encode(UnitFlags{unit_life(of(user), slot), flags}));
}

// Pose, attacker and remaining build are read from the unit itself, so this has to run while the
// slot still holds the dead unit's data.
void unit_killed(void* user, u16 slot, const KillOutcome& outcome) {
  NetMatch& net = of(user);
  const Unit& unit = unit_of(net, slot);
  broadcast(net, encode(UnitKilled{unit_life(net, slot), static_cast<u8>(outcome.kind), outcome.severity,
                                   outcome.corpse_level, unit.last_attacker.index, unit.last_attacker_player,
                                   pose_of(unit), unit.build_remaining}));
}

// Damage to a unit of another machine is not settled here but sent to that machine alone. While a
// mirror is being buried nothing is sent.
void health_shared(void* user, u64, const sim::unit_health::HealthEvent& event) {
  NetMatch& net = of(user);
  if (net.burying_mirror || !in_pool(net, event.target.index)) return;
  // Passengers are hurt in the name of whoever destroyed their carrier; their own machine knows who that was.
  const u16 source = local_unit(net, event.source.index) ? event.source.index : u16{0};
  // A source that is not ours travels as 0. As captures() needs a source, such a record never
  // counts as a capture.
  const Health record{unit_life(net, event.target.index), source, event.amount, event.direction, event.kind};
  // Remembers which life was asked for, as the target's machine decides who gets it.
  if (record.captures()) net.captures.push_back(record.target);
  send_to_machine(net, machine_of(net, event.target.index), encode(record));
}

void build_helped(void* user, u16 frame, u16 builder, f32 progress) {
  NetMatch& net = of(user);
  send_to_machine(net, machine_of(net, frame), encode(BuildHelp{unit_life(net, frame), builder, progress}));
}

// Only `count` arguments are coded, and at most four: a script with two sends two numbers and
// leaves the rest out.
void script_started(void* user, u16 slot, i32 script, u8 count, const std::array<i32, 4>& arguments) {
  NetMatch& net = of(user);
  // A negative script number has to stop here, because the cast to u16 would turn -1 into 65535.
  if (script < 0 || !local_unit(net, slot)) return;
  broadcast(net, encode(Script{unit_life(net, slot), static_cast<u16>(script), count, arguments}));
}

// The weapon's local index is exchanged for its name id, which the receiver looks up in its own
// table with weapon_of.
void shot_fired(void* user, const ShotEvent& shot) {
  NetMatch& net = of(user);
  broadcast(net, encode(Shot{unit_life(net, shot.unit.index), shot.position, shot.target, net.weapon_ids[shot.weapon],
                             shot.slot, shot.interceptor, shot.heading, shot.pitch, shot.target_unit.index}));
}

// A projectile counts its weapon from 1, unlike a ShotEvent, so weapon 1 is entry 0 of weapon_ids.
// The position goes along to tell apart several shots of one shooter and weapon.
ProjectileRef projectile_ref(const NetMatch& net, const Projectile& shot) {
  return {shot.source_unit.index, net.weapon_ids[static_cast<u8>(shot.weapon - 1)], shot.position};
}

void shot_intercepted(void* user, Projectile& interceptor, Projectile& target) {
  NetMatch& net = of(user);
  const Interception record{projectile_ref(net, interceptor), projectile_ref(net, target)};
  // Only the machine that owns the interceptor's shooter tells of it, so the others do not hear of
  // one interception several times.
  if (local_unit(net, record.interceptor.shooter)) broadcast(net, encode(record));
}

// Both would have it, once that one's machine has woken up.
bool unit_promised(void* user, u16 slot, u8 owner) {
  const NetMatch& net = of(user);
  const HandOver& last = net.hand_overs[slot];
  // With one offer to seat 2 unanswered, a transfer to seat 3 is held back, but one more to seat 2
  // is not. If seat 2 stops playing, the promise lapses.
  return last.unanswered > 0 && last.receiver != owner && plays(net, last.receiver);
}

// Records the offer before telling the others, so that unit_promised can hold the unit for its
// receiver until the answer comes.
void unit_transferred(void* user, u16 slot, u8 owner) {
  NetMatch& net = of(user);
  const Unit& unit = unit_of(net, slot);
  const auto& weapons = unit.weapons;
  HandOver& last = net.hand_overs[slot];
  // Counts offers in a row to the same receiver: seats 3, 3 and 5 give 1, 2 and 1. The right side
  // is worked out in full before `last` is overwritten, so it still sees the former receiver.
  last = {owner, static_cast<u8>(last.receiver == owner ? last.unanswered + 1 : 1)};
  broadcast(net, encode(Transfer{unit_life(net, slot),
                                 owner,
                                 pose_of(unit),
                                 unit.health,
                                 unit.build_remaining,
                                 {weapons[0].stockpile, weapons[1].stockpile, weapons[2].stockpile}}));
}

void commander_placed(void* user) {
  NetMatch& net = of(user);
  // A recording already holds this record, and no seat here is played by this machine.
  if (net.replay()) return;
  net.seats[net.own_machine].commander_placed = true;
  broadcast(net, encode(CommanderPlaced{}));
}

}  // namespace

Pose pose_of(const Unit& unit) { return {{unit.x, unit.y, unit.z}, unit.heading, unit.pitch, unit.roll}; }

// Connects the simulation's events to the functions above. The hooks keep a bare pointer to `net`,
// which must therefore stay at its address while they are bound, and net.match must exist before
// the call. Feature changes are cast straight to Feature::Change, so the two enums have to keep
// the same numbers. The initializers must follow the order in which the hooks are declared.
void bind_replication_hooks(NetMatch& net) {
  net.match->listeners->replication_hooks = {
      .user = &net,
      .local_player_ticked = [](void*, Player&) {},  // its news go out when the whole tick is over
      .unit_created = unit_created,
      .unit_flags_changed = unit_flags_changed,
      .player_status_changed = [](void* user) { net_match_send_player_status(of(user)); },
      .health_route = [](void* user, u16) -> u64 { return of(user).own_machine; },
      .health_shared = health_shared,
      .script_started = script_started,
      .shot_fired = shot_fired,
      .unit_killed = unit_killed,
      .feature_hit = [](void* user, u8 weapon, i32 column,
                        i32 row) { return share_feature_hit(of(user), weapon, column, row); },
      .feature_changed = [](void* user, sim::feature_runtime::FeatureChange change, i32 column, i32 row,
                            u16) { share_feature_change(of(user), static_cast<Feature::Change>(change), column, row); },
      .shot_intercepted = shot_intercepted,
      .carry_link_changed = [](void* user, u16 slot, u16 carrier, i8 piece,
                               u8 mode) { tell_ride(of(user), slot, carrier, piece, mode); },
      .unit_finished = unit_finished,
      .unit_transferred = unit_transferred,
      .unit_promised = unit_promised,
      .commander_placed = commander_placed,
      .build_helped = build_helped};
}

}  // namespace zq::netgame::match
