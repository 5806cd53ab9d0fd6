/*
 * Decides which units follow the played-out course of remote players and works out their pose for
 * a frame. `observe_unit_playout` lets the playout kept in the runtime read the world, with two
 * callbacks that fetch slot generations and motion from the match. For drawing, `playout_moment`
 * turns the presentation's tick, steps and fraction into a frame time, and `mirrored_pose` asks
 * the playout for the pose at that time. An empty result means that there is no played-out pose
 * for the unit.
 */
#include "app/drawing/scene/motion/mirrored-units.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/air/air.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::app {
namespace {

using present::unit_playout::FrameTime;
using present::unit_playout::Motion;
using present::unit_playout::Playout;
using sim::match_runtime::Match;

// A unit number beyond the runtimes takes the generation of slot 0, and an empty list gives 0, so
// the index stays inside the list.
u32 slot_generation(void* match, u32 unit) {
  const auto& runtimes = static_cast<Match*>(match)->spawn->runtimes;
  return runtimes.empty() ? 0 : runtimes[unit < runtimes.size() ? unit : 0].generation;
}

void unit_motion(void* context, u32 unit, Motion& motion) {
  const Match& match = *static_cast<Match*>(context);
  // Without a ground runtime `motion` stays as the caller made it, and the air part below isn't
  // reached either.
  if (unit >= match.movement->ground_runtimes.size() || !match.movement->ground_runtimes[unit]) return;
  const sim::ground_orders::GroundRuntime& ground = *match.movement->ground_runtimes[unit];
  motion.ground = true;
  motion.speed = ground.motion.speed;
  motion.velocity = ground.motion.velocity;
  motion.layer = ground.motion.flags & unit_state::layer_mask;
  motion.blocked = ground.motion.flags & sim::unit_movement::movement_blocked;
  const auto& route = ground.mirrored_navigation;
  // The count is held between 0 and the size of the array, while the loop copies all points, also
  // those past the count.
  motion.waypoint_count = static_cast<u8>(std::clamp(route.count, 0, static_cast<i32>(route.points.size())));
  for (std::size_t i = 0; i < route.points.size(); ++i) motion.waypoints[i] = {route.points[i].x, route.points[i].z};

  if (unit >= match.movement->air_drivers.size() || !match.movement->air_drivers[unit].unit) return;
  const sim::air::AirDriver& air = match.movement->air_drivers[unit];
  motion.air = true;
  motion.goal_position = {air.target_x, air.target_y, air.target_z};
  motion.goal_velocity = {air.target_dx, air.target_dy, air.target_dz};
  motion.goal_heading = air.target_heading;
  if (!air.goal || air.goal->kind != sim::air::moving_point) return;
  motion.goal_is_seek = true;
  motion.seek_velocity = {air.goal->velocity_x, air.goal->velocity_y, air.goal->velocity_z};
}

bool mirrored(const World& world, const Unit& unit) {
  if (!(unit.state_flags & unit_state::in_play) || unit.player_id >= player_count) return false;
  const Player& owner = world.players[unit.player_id];
  return owner.active && owner.controller == controller::remote;
}

}  // namespace

PlayoutState& unit_playout(Runtime& runtime) { return runtime.playout.make(); }

void observe_unit_playout(Match* match, PlayoutState& state) {
  if (!match) return;
  state.playout.observe(match->world, state.player_ticks, {match, slot_generation, unit_motion});
}

FrameTime playout_moment(const MatchPresentation& presentation, u32 fraction) {
  constexpr u32 most_steps = 7;
  const u32 steps = presentation.steps;
  if (steps < 1 || steps > most_steps) return {presentation.tick, 0};
  // Example: tick 100, 2 steps and fraction 49,152 give a way of 98,304, one and a half ticks, so
  // the moment is tick 99 plus 32,768. A full fraction ends exactly at the presentation's tick.
  const u32 way = std::min(fraction, whole_tick) * steps;
  return {presentation.tick + (way >> 16) - steps, way & 0xFFFF};
}

std::optional<PlayoutPose> mirrored_pose(const MatchModels& models, const Unit& unit, FrameTime moment) {
  const Playout* playout = models.presentation.playout;
  const World& world = *models.match->state.world;
  if (!playout || !models.presentation.observed || !mirrored(world, unit)) return std::nullopt;
  const Unit* const carried_by = unit_of(world, unit.carried_by);
  if (!carried_by) return playout->unit_pose(unit.index, moment);

  // What is carried keeps its place on its carrier.
  const Unit& carrier = *carried_by;
  // A carrier that isn't mirrored gives no pose, even when its passenger is mirrored.
  const auto pose = mirrored(world, carrier) ? playout->unit_pose(carrier.index, moment) : std::nullopt;
  if (!pose) return std::nullopt;
  // The live offset is added to the carrier's shown place: a carrier at 1,000 shown at 940 puts a
  // passenger at 1,010 on 950.
  return PlayoutPose{{unit.x - carrier.x + pose->position.x, unit.y - carrier.y + pose->position.y,
                      unit.z - carrier.z + pose->position.z},
                     unit.heading,
                     static_cast<u16>(unit.pitch),
                     static_cast<u16>(unit.roll)};
}

std::optional<PlayoutPose> mirrored_pose(const MatchModels& models, const Unit& unit) {
  return mirrored_pose(models, unit, playout_moment(models.presentation, models.presentation.fraction));
}

std::optional<PlayoutPose> mirrored_pose(const Match* match, const MatchModels* drawn, const Unit& unit) {
  return drawn && drawn->match == match ? mirrored_pose(*drawn, unit) : std::nullopt;
}

}  // namespace zq::app
