// Tick host: one movement step of a unit, and what its script and its surroundings hear of it.
#include <array>

#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/air/air.h"
#include "sim/orders/map/plots.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/units/mirrored-movement.h"
#include "sim/rules/environment/world-environment.h"
#include "sim/rules/weapons/ballistics.h"

namespace zq::sim::match_runtime {

namespace {

using ground_orders::GroundRuntime;

using ballistics::default_gravity;

// A gravity of zero in the world counts as not set and gives the default, so a world can't ask for
// weightlessness this way.
i32 gravity_of(const zq::World& world) { return world.gravity != 0 ? world.gravity : default_gravity; }

void update_sea_occupy(Match& match, zq::Unit& unit) {
  world_environment::SeaOccupyHost host;
  // The notify callback captures nothing, so the match travels through user_data and is cast back
  // there. A unit without a script instance is passed over.
  host.user_data = &match;
  host.notify = [](void* user, zq::Unit& told, i32 value) {
    ScriptInstance* const script = script_of(*static_cast<Match*>(user), told.index);
    if (script) script->call("setSFXoccupy", std::array{value}, true);
  };
  host.water_state_rules = match.rules_view()->units_water_state_rules.rules == 1;
  world_environment::update_sea_occupy(unit, match_unit_def(match, unit), static_cast<u8>(match.world.sea_level), host);
}

// Units of other machines go several steps at once, whenever these are heard. Who follows one needs to know its way.
FixedVec3 place_by_now(const Match& match, const zq::Unit& unit) {
  // Beyond this the guess stops growing. With the last move at tick 100, tick 104 adds 4 steps of
  // velocity, but tick 140 adds 15 and not 40, so a unit long unheard of doesn't run off across
  // the map.
  constexpr u32 longest_silence = 15;  // ticks
  const auto& runtime = match.movement->ground_runtimes.at(unit.index);
  // Units simulated here are where their record says, and so are carried ones, which ride puts at
  // their carrier. Only the rest are projected ahead.
  if (!runtime || !runtime->mirrored || unit.carried_by != no_unit) return unit.place();
  const unit_movement::Movement& motion = runtime->motion;
  const u32 silence = static_cast<u32>(match.world.game_tick) - motion.last_move_tick;
  const i32 steps = static_cast<i32>(std::min(silence, longest_silence));
  // Only x and z are projected; the height stays as last known.
  return {unit.x + motion.velocity.x * steps, unit.y, unit.z + motion.velocity.z * steps};
}

// Both have to go: plain_move_rate goes by speed, place_by_now by velocity.
void stand_still(unit_movement::Movement& motion) {
  motion.velocity = {};
  motion.speed = 0;
}

}  // namespace

// Index 0 means that nobody carries the unit; movement_tick relies on that.
u16 TickHost::carrier_of(const zq::Unit& unit) { return unit.carried_by.index; }

// Puts a carried unit at its carrier's piece, or at the carrier's own place if the piece is
// negative, and gives it the attitude and velocity that go with it. Whatever steering worked out
// earlier in the tick is overwritten.
void TickHost::ride(Slot& slot, GroundRuntime& runtime, u16 carrier_index) {
  const zq::Unit& unit = slot.legacy;
  Slot& carrier = base::at_or_first(match.slots, carrier_index);
  const i8 piece = unit.carried_piece;
  FixedVec3 place = piece >= 0 ? match.piece_world_position(carrier, piece) : carrier.legacy.place();
  if (const auto* const type = static_cast<const unit_spawn::Type*>(slot.unit.definition);
      type && type->unit_flags & unit_flag_floater) {
    // A floater rides no lower than it would float. The bound is in 16.16 fixed point: sea level
    // 80 and waterline 10 give 70 * 65536.
    place.y = std::max(place.y, (static_cast<u8>(match.world.sea_level) - type->waterline) * 65536);
  }
  stand_at(match, slot, place, runtime.motion.flags & unit_state::layer_mask);

  const UnitInstance* const instance = match.instance(carrier.index);
  // Without a piece the carrier's attitude is taken over. With one, the piece's own is used,
  // provided the carrier has an instance and the piece lies within its model; otherwise the unit
  // keeps the attitude it had.
  if (piece < 0) {
    slot.legacy.roll = carrier.legacy.roll;
    slot.legacy.heading = carrier.legacy.heading;
    slot.legacy.pitch = carrier.legacy.pitch;
  } else if (instance && static_cast<std::size_t>(piece) < instance->model.pieces.size()) {
    const auto words = instance->piece_attitude(static_cast<u32>(piece));
    slot.legacy.roll = static_cast<i16>(words.z);
    slot.legacy.heading = words.y;
    slot.legacy.pitch = static_cast<i16>(words.x);
  }

  // The carrier's velocity is copied so that those who read this unit's motion see it move along.
  // It doesn't start the unit's own movement scripts, as plain_move_rate gives 0 for anyone
  // carried.
  if (const auto& moving = match.movement->ground_runtimes.at(carrier_index)) {
    runtime.motion.velocity = moving->motion.velocity;
    runtime.motion.speed = moving->motion.speed;
  } else {
    stand_still(runtime.motion);
  }
  // Whatever the steps above did to this flag, a carried unit ends its step without it.
  slot.legacy.state_flags &= ~unit_state::moved;
}

// Steering comes first, by air driver or ground runtime, then the change of place, by riding or
// integrating, and last the news to the script. A unit without a runtime doesn't move at all.
void TickHost::movement_tick(zq::Unit& unit) {
  Slot& place = slot(unit_view(unit));
  GroundRuntime* const runtime = match.movement->ground_runtimes.at(place.index).get();
  if (!runtime) return;
  // Read before steering, so the choice between riding and integrating below goes by the carrier
  // at the start of the step.
  const u16 carrier = carrier_of(unit);
  air::AirDriver& driver = match.movement->air_drivers.at(place.index);
  // An air driver that has a unit is what makes the unit an aircraft here.
  const bool flies = driver.unit != nullptr;

  if (flies) {
    const air::AirHost air = air_host();
    // The driver has to be updated before the flight step, which asks it for its steering target.
    air::air_driver_update(driver, air, runtime->motion.flags & unit_state::layer_mask);
    if (const zq::UnitDef* const def = definition_of(match.world, unit)) {
      i16 roll = 0;
      air::air_flight_step(runtime->unit, runtime->motion, runtime->flight_words,
                           air::air_driver_steering_target(driver), *def, gravity_of(match.world),
                           air.off_map(match, unit), roll);
      // The layer is read again after the flight step. Off the air layer the computed roll is
      // dropped and the record keeps its own.
      if ((runtime->motion.flags & unit_state::layer_mask) == unit_state::in_air) unit.roll = roll;
    }
  } else {
    runtime->drive(place.unit, static_cast<u32>(match.world.game_tick), static_cast<u8>(match.world.sea_level), *this);
  }

  if (carrier != 0) {
    ride(place, *runtime, carrier);
  } else {
    unit_movement::integrate_unattached(runtime->unit, runtime->motion, static_cast<u32>(match.world.game_tick),
                                        simulation_state::locally_simulated(place.unit), *this);
  }
  // Comes after the move, so the rate told is that of the speed the unit ended with.
  tell_movement(place, plain_move_rate(place, runtime->motion));
}

// Gives 0 for standing, blocked or carried, else 1 to 3 by speed. With move_rate1 at 2 and
// move_rate2 at 4, a speed of 2 gives 1, 3 gives 2 and 5 gives 3. A unit that turns on the spot
// has speed 0 but a turn step, and gives 1.
u32 TickHost::plain_move_rate(Slot& slot, const unit_movement::Movement& motion) {
  const bool blocked = motion.flags & unit_movement::movement_blocked;
  if (blocked || slot.legacy.carried_by != no_unit || (motion.speed == 0 && motion.turn_step == 0)) return 0;
  const zq::UnitDef& def = match_unit_def(match, slot.legacy);
  return motion.speed <= def.move_rate1 ? 1 : motion.speed <= def.move_rate2 ? 2 : 3;
}

// The script hears only changes; the last rate is kept in the state flags. Going from 0 to 2 runs
// StartMoving and MoveRate2, from 1 to 3 only MoveRate3, and from 3 to 0 only StopMoving. The rate
// indexes the table and must lie within 0 to 3.
void TickHost::tell_movement(Slot& slot, u32 rate) {
  static constexpr const char* scripts[] = {"StopMoving", "MoveRate1", "MoveRate2", "MoveRate3"};
  u32& state = slot.legacy.state_flags;
  if (const u32 before = (state & unit_state::move_rate_mask) >> unit_state::move_rate_shift; rate != before) {
    if (before == 0) script(slot, "StartMoving");
    script(slot, scripts[rate]);
    state = (state & ~unit_state::move_rate_mask) | rate << unit_state::move_rate_shift;
  }
  // Done on every step, even if the rate is the same, since depth can change at a steady speed.
  update_sea_occupy(match, slot.legacy);
}

// --- The map of footprints ---

// On the very place, or a plot beside it.
bool TickHost::room_at(zq::Unit& unit, const FixedVec3& point) {
  const i32 x = first_plot(point.x, unit.footprint_width), z = first_plot(point.z, unit.footprint_depth);
  // Walks a square of three by three plots: i = 0 is one less in both directions, 4 the very
  // place, 8 one more in both.
  for (i32 i = 0; i < 9; ++i) {
    const auto column = static_cast<i16>(x + i % 3 - 1), row = static_cast<i16>(z + i / 3 - 1);
    if (can_occupy(unit, column, row, unit_state::on_ground)) return true;
  }
  return false;
}

// A third of the plots is enough: who comes to a place from all sides leaves gaps.
bool TickHost::place_taken(zq::Unit& unit, const FixedVec3& point) {
  const spatial_state::World& map = match.land->spatial_world;
  const i32 away = static_cast<i32>(base::game_math::distance(unit.x - point.x, unit.z - point.z) / fixed_plot);
  constexpr i32 widest_crowd = 40, few_steps = 6;
  // From farther off the question isn't asked, which also bounds the size of the scan below.
  if (away > widest_crowd) return false;
  // The disc round the point reaches about as far as the unit's own edge. Ten plots away with a
  // footprint of 4 by 3 gives 10 - 2 = 8.
  const i32 radius = away - std::max(unit.footprint_width, unit.footprint_depth) / 2;
  if (radius < 1) return true;  // it stands there itself, if not on the exact plot
  const i32 middle_x = point.x / fixed_plot, middle_z = point.z / fixed_plot;
  // Within six plots a free spot no longer settles it, and the count below decides.
  if (away > few_steps && room_at(unit, point)) return false;  // those who stand on the way there make room
  i32 taken = 0, all = 0;
  for (i32 z = middle_z - radius; z <= middle_z + radius; ++z) {
    for (i32 x = middle_x - radius; x <= middle_x + radius; ++x) {
      const i32 dx = x - middle_x, dz = z - middle_z;
      if (dx * dx + dz * dz > radius * radius) continue;
      ++all;
      const spatial_state::Plot* const plot = spatial_state::find_plot(map, x, z);
      // Plots that find_plot doesn't return count in all but not as taken, and neither do those
      // the unit itself stands on.
      taken += plot && (plot->blocking || (plot->ground_occupant && plot->ground_occupant.index != unit.index));
    }
  }
  // Compares without a division. A radius of 1 covers 5 plots: one taken gives 3, not enough; two
  // give 6, and the place is taken.
  return 3 * taken >= all;
}

bool TickHost::can_occupy(zq::Unit& unit, i16 origin_x, i16 origin_z, u8 layer) {
  Slot& place = movement_slot(unit);
  if (!match.land->has_collision_terrain || !match.fields(place).definition) {
    match.fault.raise("moving collision requires resolved type and terrain metadata");
    return false;
  }
  const auto answer = spatial_state::can_occupy(project_spatial(match, place), place.index, {origin_x, origin_z}, layer,
                                                match.land->spatial_world);
  // An answer that couldn't be judged counts as no room.
  return answer.judged && answer.allowed;
}

void TickHost::remove_occupancy(zq::Unit& unit) {
  Slot& place = movement_slot(unit);
  spatial_state::Unit& spatial = begin_spatial_change(match, place);
  const auto error = spatial_state::remove_occupancy(spatial, match.land->spatial_world, match.land->map_listeners);
  if (error != spatial_state::Error::none) match.fault.raise("moving occupancy removal rejected spatial state");
}

void TickHost::insert_occupancy(zq::Unit& unit) {
  Slot& place = movement_slot(unit);
  match.register_occupancy(place);
}

void TickHost::update_spatial_membership(zq::Unit& unit) {
  Slot& place = movement_slot(unit);
  update_moving_sight(match, place);
}

// --- What aircraft ask ---

auto TickHost::air_host() -> air::AirHost {
  // The callbacks capture nothing and get the match as an argument, so the host can be handed on
  // after this function returns, as long as the match lives.
  air::AirHost host;
  host.match = &match;
  host.world = &match.world;
  host.bucket_height = [](Match& m, const zq::Unit& unit) {
    spatial_state::World& map = m.land->spatial_world;
    const spatial_state::Unit* const spatial = base::find_at(map.units, unit.index);
    // A unit without a spatial record is answered from the bucket for units off the grid.
    return (spatial ? spatial_state::unit_bucket(map, *spatial) : map.off_grid).neighbourhood_height;
  };
  host.off_map = [](Match& m, const zq::Unit& unit) {
    const spatial_state::Unit* const spatial = base::find_at(m.land->spatial_world.units, unit.index);
    // A unit with no spatial record, or in no bucket, doesn't count as off the map.
    return spatial && spatial->in_bucket && !spatial->bucket_on_grid;
  };
  host.target_position = [](Match& m, const zq::Unit& unit, i16 piece) {
    // The range check has to stand before the slot is indexed. Without a piece or an instance the
    // answer is the unit's place, projected ahead for units of other machines.
    const bool has_piece = piece >= 0 && unit.index < m.slots.size() && m.instance(unit.index);
    return has_piece ? m.piece_world_position(m.slots[unit.index], piece) : place_by_now(m, unit);
  };
  host.terrain_height = [](Match& m, i32 x, i32 z) { return m.sample_terrain_height(x, z); };
  return host;
}

// --- Units that another machine simulates ---

void step_mirrored_movement(Match& match, u16 unit) {
  // Runs the same step as for local units. What differs follows from locally_simulated, which
  // movement_tick hands to the integration.
  if (!match.movement->ground_runtimes.at(unit)) return;
  TickHost(match).movement_tick(match.slots[unit].legacy);
}

void refresh_mirrored_height(Match& match, u16 unit) {
  if (!match.movement->ground_runtimes.at(unit)) return;
  TickHost host(match);
  simulation_state::update_height(match.world_view, match.slots[unit].legacy, host);
}

// Not called by the engine.
void set_mirrored_air_goal(Match& match, u16 unit, const air::AirGoal* goal) {
  air::AirDriver& driver = match.movement->air_drivers.at(unit);
  if (!driver.unit || driver.local) return;
  // The driver keeps only a pointer, so the copy lies in the match, one for each unit, where it
  // outlasts the caller's goal.
  air::AirGoal& kept = match.movement->air_goals.at(unit);
  kept = goal ? *goal : air::AirGoal{};
  driver.goal = goal ? &kept : nullptr;
}

void set_movement_layer(Match& match, u16 unit, u8 layer) {
  const auto& runtime = match.movement->ground_runtimes.at(unit);
  if (!runtime) return;
  set_movement_layer(match, match.slots[unit], *runtime, layer);
}

// Changes layer along with what belongs to it: activation goes off on the ground and on elsewhere,
// and a unit that comes down is stopped and has its roll worked out anew.
void set_movement_layer(Match& match, unit_spawn::Slot& slot, GroundRuntime& runtime, u8 layer) {
  // Without this, setting the ground layer again would stop a unit that is driving.
  if ((runtime.motion.flags & unit_state::layer_mask) == layer) return;
  if (layer == unit_state::on_ground) {
    stand_still(runtime.motion);
    const zq::UnitDef* const def = definition_of(match.world, slot.legacy);
    i16 roll = 0;
    air::air_attitude(runtime.unit, runtime.flight_words, {}, def ? def->bankscale : 0, def ? def->pitchscale : 0,
                      gravity_of(match.world), &roll);
    slot.legacy.roll = roll;
  }
  match.set_activation(slot, activation_bit::active, layer != unit_state::on_ground);
  // Only the layer bits are replaced; the other motion flags stay.
  runtime.motion.flags =
      static_cast<u8>((runtime.motion.flags & ~unit_state::layer_mask) | (layer & unit_state::layer_mask));
}

}  // namespace zq::sim::match_runtime
