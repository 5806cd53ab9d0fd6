// Unit states: where the units of a player are and how they fare, five times a second and without a receipt.
// Told is a unit whose way, health or building has changed, and a fifth of the others in turn, so that a lost record
// is made good within a second. Between two of its states a mirror goes on along the way that it was told.
#include <algorithm>

#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/units/mirrored-movement.h"

namespace zq::netgame::match {
namespace {

using sim::ground_orders::GroundRuntime;
using sim::ground_orders::Waypoint;

// In how many rounds an unchanged unit has its turn; a moving aircraft comes round sooner.
constexpr u32 rounds_for_all = 5, rounds_in_flight = 3;
constexpr i32 most_steps_at_once = 30, latest_tick = 1 << 30;
constexpr u32 coarse_shift = 8;  // speeds travel in 256ths of a world unit

struct CoarseVector {
  i16 x = 0, y = 0, z = 0;
  void fields(auto& code) { code(x, y, z); }
};

// Cuts to what an i16 holds, equally far on both sides. With a shift of 8, a value of 1000 travels
// as 3 and comes back from fine as 768.
CoarseVector coarse(const FixedVec3& v, u32 shift) {
  const auto cut = [shift](i32 value) { return static_cast<i16>(std::clamp(value >> shift, -32767, 32767)); };
  return {cut(v.x), cut(v.y), cut(v.z)};
}
FixedVec3 fine(const CoarseVector& v, u32 shift) {
  return {v.x * (1 << shift), v.y * (1 << shift), v.z * (1 << shift)};
}

// One state as it travels. The bits of has name the optional fields that follow, and its lowest
// two carry the movement layer. Fields that are not sent keep their defaults in the reader, so a
// missing speed means 0 and a missing frame means that nothing is left to build.
struct UnitState {
  enum Has : u8 { layer_bits = 3, tilt = 4, frame = 8, speed = 16, flight = 32, route = 64, third_point = 128 };

  UnitLife unit;
  u8 has = 0;
  Pose pose;
  i16 health = 0;
  f32 build_remaining = 0;
  u16 coarse_speed = 0;
  std::array<Waypoint, 3> points{};
  CoarseVector velocity, goal;  // of an aircraft in the air; the goal in whole world units
  u16 goal_heading = 0;

  u32 point_count() const { return has & route ? (has & third_point ? 3 : 2) : 0; }

  // Writer and reader both run through this, so the order here is the format of the record. has
  // must come before whatever depends on it, or the reader would not know what follows.
  void fields(auto& code) {
    code(unit, has, pose.place, pose.heading, health);
    if (has & tilt) code(pose.pitch, pose.roll);
    if (has & frame) code(build_remaining);
    if (has & speed) code(coarse_speed);
    if (has & flight) code(velocity, goal, goal_heading);
    for (u32 i = 0; i < point_count(); ++i) code(points[i].x, points[i].z);
  }
};

// --- Telling ---

void describe_motion(const Match& match, const GroundRuntime& ground, UnitState& state) {
  // A blocked unit tells no speed, and on the ground no way either, so that its mirror stands
  // instead of walking on.
  const bool blocked = ground.motion.flags & sim::unit_movement::movement_blocked;
  state.coarse_speed = blocked ? u16{0} : static_cast<u16>(std::min(ground.motion.speed >> coarse_shift, 0xFFFF));
  // Tested after the shift: a speed below 256 has become 0 and is not sent.
  if (state.coarse_speed != 0) state.has |= UnitState::speed;

  if (const auto& air = match.movement->air_drivers[state.unit.slot]; air.unit) {
    // An aircraft that is not in the air tells neither flight nor a ground route.
    if ((ground.motion.flags & UnitState::layer_bits) != unit_state::in_air) return;
    state.has |= UnitState::flight;
    state.velocity = coarse(ground.motion.velocity, coarse_shift);
    const auto near_map = [](i32 goal, i32 size) {  // the others refuse what is farther away
      constexpr i64 margin = 4000;
      // On a map 1000 wide, the goal is held between -4000 and 5000 world units. The margin is an
      // i64, so the product cannot overflow before the clamp.
      return static_cast<i32>(std::clamp<i64>(goal, -margin * whole, (size + margin) * whole));
    };
    const World& world = match.world;
    state.goal =
        coarse({near_map(air.target_x, world.map_width), air.target_y, near_map(air.target_z, world.map_height)}, 16);
    state.goal_heading = air.target_heading;
    return;
  }
  const auto& way = ground.navigation;
  const bool valid = (way.nav_flags & sim::ground_orders::route_valid) && way.point_count <= way.points.size();
  // A way needs two points to have a direction.
  if (blocked || !valid || way.point_count < 2) return;
  // The third point is sent only if there is one. Farther points are left out, and since the
  // points are part of the summary, a change in them gets the unit told anew.
  state.has |= UnitState::route | (way.point_count > 2 ? UnitState::third_point : 0);
  std::copy_n(way.points.begin(), state.point_count(), state.points.begin());
}

UnitState state_of(const NetMatch& net, const Unit& unit) {
  UnitState state;
  state.unit = unit_life(net, unit.index);
  state.has = unit.state_flags & unit_state::layer_mask;
  state.pose = pose_of(unit);
  state.health = unit.health;
  state.build_remaining = unit.build_remaining;
  if (unit.pitch != 0 || unit.roll != 0) state.has |= UnitState::tilt;
  if (unit.build_remaining != 0) state.has |= UnitState::frame;
  const auto& ground = net.match->movement->ground_runtimes[unit.index];
  // A carried unit tells no motion of its own, only its pose, health and building.
  if (ground && unit.carried_by == no_unit) describe_motion(*net.match, *ground, state);
  return state;
}

// Of all that a mirror cannot foresee.
u64 summary_of(const UnitState& state) {
  constexpr f32 build_steps = 16;
  constexpr i32 goal_step = 7;  // a goal has changed when it has left a square of 128 world units
  u64 sum = 0;
  const auto add = [&sum](auto... values) { ((sum = (sum ^ static_cast<u32>(values)) * 0x100000001B3), ...); };
  // Place, heading, tilt and the exact speed are left out, as they change all along the way. Only
  // whether there is any speed counts, through its bit in has.
  add(state.has & ~UnitState::tilt);
  // A frame under work has news in every round. It is enough to see it grow.
  add(state.has & UnitState::frame ? static_cast<i32>(state.build_remaining * build_steps) : state.health);
  for (const Waypoint& point : state.points) add(point.x, point.z);
  // A goal moving from 100 to 127 is no news, one moving on to 128 is.
  add(state.goal.x >> goal_step, state.goal.z >> goal_step);
  return sum;
}

// Also stores the summary and clears told.due, so it may be asked only once for each unit in a
// round. A second call would find nothing new.
bool due(NetMatch& net, const UnitState& state) {
  ToldState& told = net.told[state.unit.slot];
  const u64 summary = summary_of(state);
  const u32 turns = state.has & UnitState::flight && state.coarse_speed ? rounds_in_flight : rounds_for_all;
  // With five rounds, the unit in slot 7 has its turn in rounds 3, 8 and 13. Adding the slot
  // spreads the units over the rounds.
  const bool result = told.due || told.summary != summary || (state.unit.slot + net.state_round) % turns == 0;
  told = {summary, false};
  return result;
}

void send_states_of(NetMatch& net, u8 player) {
  constexpr std::size_t longest_state = 64;
  const World& world = net.match->world;
  RecordWriter writer;
  writer.bytes.reserve(longest_record);
  writer.number(Kind::unit_states);
  writer.number(player);
  writer.number(world.game_tick);
  // The head stays in the buffer when a full record has gone out, so that each part of a round
  // names its kind, player and tick.
  const std::size_t head = writer.bytes.size();
  for (const Unit& unit : player_units(world, world.players[player])) {
    if (!(unit.state_flags & unit_state::in_play)) continue;
    UnitState state = state_of(net, unit);
    if (!due(net, state)) continue;
    // Checked before writing, with longest_state as the upper bound. It must be raised if
    // UnitState ever takes more bytes than that.
    if (writer.bytes.size() + longest_state > longest_record) {
      broadcast(net, writer.bytes, false);
      writer.bytes.resize(head);
    }
    state.fields(writer);
  }
  broadcast(net, writer.bytes, false);  // even without a unit: its tick moves the mirrors on
}

// --- Mirroring ---

bool at_rest(const Match& match, const Unit& unit, const GroundRuntime& ground) {
  // An aircraft in the air is never at rest, even without speed.
  const bool flies = match.movement->air_drivers[unit.index].unit &&
                     (ground.motion.flags & unit_state::layer_mask) == unit_state::in_air;
  return !flies && unit.carried_by == no_unit && ground.motion.speed == 0 && ground.motion.turn_step == 0 &&
         ground.mirrored_navigation.count < 2 && !(unit.state_flags & unit_state::move_rate_mask);
}

// Whatever ticks a machine names, its units move no further than time has gone by here.
i32 steps_granted(const World& world, NetSeat& seat, i32 wanted) {
  // At tick 1000 with moved_until at 990, a wish for 20 steps gets 10. Had it stood at 900, the
  // count would begin at 970, so at most 30 steps are made up.
  const i32 earliest = std::max(seat.moved_until, world.game_tick - most_steps_at_once);
  // wanted must not be negative, or the bounds of the clamp would cross. apply_unit_states sees to
  // that by dropping older ticks first.
  const i32 steps = std::clamp(world.game_tick - earliest, 0, wanted);
  // Time that was not asked for stays open for the next record, within the same limit.
  seat.moved_until = earliest + steps;
  return steps;
}

// This also starts and stops the scripts by which they walk.
void step_mirrors(Match& match, u8 player, i32 steps) {
  if (steps == 0) return;
  for (Unit& unit : player_units(match.world, match.world.players[player])) {
    const auto& ground = match.movement->ground_runtimes[unit.index];
    if (!ground || !lives(unit) || at_rest(match, unit, *ground)) continue;
    for (i32 step = 0; step < steps; ++step) step_mirrored_movement(match, unit.index);
    // Once after the last step, not after each.
    refresh_mirrored_height(match, unit.index);
  }
}

void take_flight(Match& match, GroundRuntime& ground, const UnitState& state) {
  const bool flies = state.has & UnitState::flight;
  // Set for an aircraft on the ground too, so that landing takes the mirror out of the air layer.
  set_movement_layer(match, state.unit.slot, flies ? unit_state::in_air : unit_state::on_ground);
  if (!flies) return;
  auto& air = match.movement->air_drivers[state.unit.slot];
  const FixedVec3 goal = fine(state.goal, 16);
  air.target_x = goal.x;
  air.target_y = goal.y;
  air.target_z = goal.z;
  air.target_heading = state.goal_heading;
  ground.motion.velocity = fine(state.velocity, coarse_shift);
}

void take_state(Match& match, Unit& unit, const UnitState& state) {
  // May be null. Such a unit still takes pose, health and building.
  GroundRuntime* const ground = match.movement->ground_runtimes[unit.index].get();
  if (ground && unit.carried_by == no_unit) {
    if (match.movement->air_drivers[unit.index].unit) take_flight(match, *ground, state);
    ground->motion.speed = state.coarse_speed << coarse_shift;
    // Comes after take_flight, so an aircraft told without speed loses the velocity that was just
    // set.
    if (state.coarse_speed == 0) ground->motion.velocity = {};
    ground->mirrored_navigation.count = static_cast<i32>(state.point_count());
    // All three points are copied, but count says how many of them are meant.
    ground->mirrored_navigation.points = state.points;
  }
  take_pose(match, unit, state.pose, state.has & UnitState::layer_bits);
  unit.health = state.health;
  unit.build_remaining = state.build_remaining;
}

bool sensible(const World& world, const UnitState& state) {
  const auto near = [&](const Waypoint& point) { return near_map(world, {point.x * 65536, 0, point.z * 65536}); };
  // The layer has to be checked because its two bits can hold more values than there are layers up
  // to in_air.
  return near_map(world, state.pose.place) && near_map(world, fine(state.goal, 16)) &&
         std::ranges::all_of(state.points, near) && is_share(state.build_remaining) &&
         (state.has & UnitState::layer_bits) <= unit_state::in_air;
}

}  // namespace

void send_unit_states(NetMatch& net) {
  // Advanced once for all players, since due reckons the turns from it.
  ++net.state_round;
  net.last_round_ms = net.now();
  // Whoever has none speaks, too: a shut firewall lets in only what answers.
  for (u8 i = 0; i < player_count; ++i) {
    if (i == net.own_machine || (net.seats[i].local && net.match->world.players[i].units_owned != 0))
      send_states_of(net, i);
  }
}

Verdict apply_unit_states(NetMatch& net, Sender sender, Bytes record) {
  Match& match = *net.match;
  // Skips the byte for the kind, which the record must have.
  RecordReader reader{record.subspan(1)};
  u8 player = 0;
  i32 tick = 0;
  reader(player, tick);
  // Between 0 and latest_tick, the difference of two accepted ticks fits an i32.
  if (reader.failed || tick < 0 || tick > latest_tick) return {"it is malformed"};
  if (!speaks_for(net, sender, player)) return {"the player is not its own"};

  const Player& owner = match.world.players[player];
  // All states are read and checked before a single unit is touched, so a bad one at the end
  // leaves no half-applied record.
  std::vector<UnitState> states;
  while (!reader.rest.empty()) {
    UnitState& state = states.emplace_back();
    state.fields(reader);
    if (reader.failed) return {"it is malformed"};
    if (state.unit.slot < owner.first_unit || state.unit.slot > owner.last_unit) return {"the unit is not its own"};
    if (!sensible(match.world, state)) return {"a number is out of range"};
  }

  NetSeat& seat = net.seats[player];
  // A record overtaken by a newer one is dropped without complaint. An equal tick must pass,
  // because a long round is split into several records with the same tick; the later ones bring no
  // further steps.
  if (tick < seat.units_tick) return taken;
  // First the mirrors go on along their old way to the tick of the record, the units it does not
  // name as well. Then the told states are laid over them, which fit that very tick.
  step_mirrors(match, player, steps_granted(match.world, seat, tick - seat.units_tick));
  seat.units_tick = tick;
  for (const UnitState& state : states) {
    // A unit that has died here in the meantime is passed over, and the rest of the record still
    // counts.
    if (Unit* unit = living_unit(net, state.unit)) take_state(match, *unit, state);
  }
  return taken;
}

}  // namespace zq::netgame::match
