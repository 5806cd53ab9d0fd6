// Shot interpolation: shots and flying pieces between two ticks of the match, however their lists were reordered.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "sim/match-runtime/legacy-records.h"
#include "sim/rules/effects/particles.h"

namespace zq::app {

struct ShotPose {
  FixedVec3 position, origin;  // of a beam its head and its tail
  u16 heading = 0, pitch = 0;
  i32 weapon = 0;
  UnitRef source_unit{};
  i32 created_tick = 0;

  // Two shots of a burst that left in the same tick are alike.
  bool may_be(const ShotPose& other) const {
    return weapon == other.weapon && source_unit == other.source_unit && created_tick == other.created_tick;
  }
};
ShotPose shot_pose(const Projectile& shot);

struct ShotFlight {
  u32 tick = 0, previous_tick = 0;
  bool observed = false;
  bool adjacent = false;  // the observation before is near enough to draw between the two
  std::vector<ShotPose> previous, current;
  std::vector<i32> matches;  // of each shot now, the same one before, or -1
};
void observe_shots(ShotFlight& flight, u32 tick, std::span<const Projectile> shots);
// Fractions as of `blend_fixed`.
ShotPose presented_shot(const ShotFlight& flight, std::size_t index, const Projectile& shot, u32 fraction);
// The way that it goes in a tick.
FixedVec3 projectile_draw_motion(const ShotFlight& flight, std::size_t index, const Projectile& shot, u32 fraction);

struct DebrisFall {
  using Pieces = std::array<sim::effect_particles::DebrisPiece, sim::effect_particles::EffectWorld::debris_capacity>;
  u32 tick = 0;
  bool observed = false, adjacent = false;
  Pieces previous, current;
};
void observe_debris(DebrisFall& fall, u32 tick, std::span<const sim::effect_particles::DebrisPiece> pieces);
sim::effect_particles::DebrisPiece presented_debris(const DebrisFall& fall, std::size_t slot,
                                                    const sim::effect_particles::DebrisPiece& piece, u32 fraction);

}  // namespace zq::app
