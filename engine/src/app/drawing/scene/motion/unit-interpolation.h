// Unit interpolation: units as they stand between two ticks of the match.
//
// Fractions are 65,536ths of the way from the older tick to the newer one; from 65,536 on it is the newer one.
#pragma once

#include <memory>
#include <vector>

#include "present/model/model-renderer.h"

namespace zq::app {

inline constexpr u32 whole_tick = 0x10000;

u32 tick_fraction(f32 alpha);
u32 batch_ticks(u32 before, u32 tick);  // 1 to 5, or 0 when the ticks aren't that close
i32 blend_fixed(i32 from, i32 to, u32 fraction);
u16 blend_angle(u16 from, u16 to, u32 fraction);  // the short way round
FixedVec3 blend_point(const FixedVec3& from, const FixedVec3& to, u32 fraction);
// What moves or turns by `step` every tick, on its way through the last `steps` ticks.
FixedVec3 point_along_step(const FixedVec3& position, const FixedVec3& step, u32 steps, u32 fraction);
u16 angle_along_step(u16 angle, u16 step, u32 steps, u32 fraction);

struct PiecePose {
  formats::objects3d::FixedVector3 move;
  sim::model_runtime::RotationWords turn;
};
struct UnitPose {
  FixedVec3 position;
  u16 heading = 0;
  i16 pitch = 0, roll = 0;
  UnitRef carried_by{};
  std::vector<PiecePose> pieces;
};

// The unit as it is drawn, made at most once in a frame.
struct ShownUnit {
  Unit unit;
  sim::model_runtime::Instance instance;
  present::model::ModelState state;
  u64 frame = 0;

  ShownUnit() { state.transforms_dirty = true; }
};

// One for each slot of the unit pool.
struct UnitMotion {
  u32 generation = 0;  // of the slot
  u32 tick = 0;        // last looked at
  bool observed = false;
  bool moving = false;         // from `previous` to `current` without a jump
  bool pieces_moving = false;  // the same of its pieces
  UnitPose previous, current;
  std::unique_ptr<ShownUnit> shown;  // from when it is first drawn
};

void observe_unit(UnitMotion& motion, u32 tick, u32 generation, const Unit& unit,
                  const sim::model_runtime::Instance& instance);
void blend_unit_position(const UnitMotion& motion, u32 fraction, Unit& unit);
// Poses a copy of the unit's model. True when a piece of the copy changed. The pieces of a unit that has jumped
// jump too, unless it is `played_out`: then it is shown on its way.
bool pose_pieces(const UnitMotion& motion, u32 fraction, bool played_out, const sim::model_runtime::Instance& live,
                 sim::model_runtime::Instance& shown);

}  // namespace zq::app
