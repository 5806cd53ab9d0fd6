// Unit movement: how a unit stands on the ground, turns, speeds up and steps across the map.
#pragma once

#include <array>
#include <optional>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::formats::tnt {
struct Map;
}
namespace zq::formats::objects3d {
struct Model;
}

namespace zq::sim::unit_movement {

inline constexpr u8 movement_blocked = 1u << 2;

// Speeds are 16.16 world units per tick, angles 65,536 to the turn, heading 0 is north.
struct Movement {
  FixedVec3 velocity{};
  i32 speed = 0;  // never negative
  i16 turn_step = 0;
  u32 last_move_tick = 0;
  u8 flags = 1;  // bits 0-1: layer (1 ground, 2 air); bit 2: blocked by the last step

  // What the unit's type allows.
  i32 max_speed = 0;
  u16 turn_rate = 0;  // largest heading change in one tick
  u32 type_flags = 0;
};

// The grid of heights of the loaded map. The map must outlive it; an unusable map makes it empty.
struct Terrain {
  explicit Terrain(const formats::tnt::Map* map = nullptr);
  u32 sea_level() const;
  u32 height(i32 x, i32 z) const;  // all ones where there is none

  const formats::tnt::Map* map = nullptr;
};

bool terrain_grid_valid(const formats::tnt::Map& map);
u32 surface_height(const Terrain& terrain, i32 x, i32 z);  // ground or water, whichever is higher

struct QuadCorner {
  i32 x = 0, z = 0;
};
using GroundQuad = std::optional<std::array<QuadCorner, 4>>;

struct GroundPose {
  i32 x = 0, y = 0, z = 0;
  u16 heading = 0;
  i16 pitch = 0, roll = 0;
  u16 bob_phase = 0;
  u32 state_flags = 0, type_flags = 0;
  i32 max_speed = 0;
};

struct GroundClock {
  u32 now = 0;
  std::array<u32, 4> corners{};
};

GroundQuad ground_quad(const formats::objects3d::Model& model);
u32 scaled_bob_tick(u32 reading, u32 per_mille);
// On false nothing of the pose was written.
bool fit_ground(const Terrain& terrain, const GroundQuad& quad, GroundPose& pose, const Movement& movement,
                const GroundClock& clock);

// Who tells whether a footprint is free, and keeps the map of footprints.
struct Host {
  virtual ~Host() = default;
  virtual bool can_occupy(Unit&, i16 origin_x, i16 origin_z, u8 layer) = 0;
  virtual void remove_occupancy(Unit&) = 0;
  virtual void insert_occupancy(Unit&) = 0;
  virtual void update_spatial_membership(Unit&) = 0;
};

i32 sine_scaled(u16 angle, i32 value);
i32 cosine_scaled(u16 angle, i32 value);
FixedVec3 aim_velocity(u16 heading, u16 elevation, i32 speed);
void turn(Unit& unit, Movement& movement, i16 delta);
i32 speed_limit(const Unit& unit, const Movement& movement, u8 water_level);
void accelerate(Unit& unit, Movement& movement, i32 delta, u8 water_level);
// Whether a unit at (x1, z1) with this heading moves toward (x0, z0).
bool facing_toward(i32 x0, i32 z0, i32 x1, i32 z1, u16 heading);
u32 aim_angles(const FixedVec3& from, const FixedVec3& to);  // heading below, elevation above 16 bits
std::optional<i64> braking_distance(i32 speed, i32 deceleration);
void integrate_unattached(Unit& unit, Movement& movement, u32 tick, bool check_occupancy, Host& host);
void write_position(Unit& unit, Movement& movement, const FixedVec3& position, u8 layer, Host& host);

}  // namespace zq::sim::unit_movement
