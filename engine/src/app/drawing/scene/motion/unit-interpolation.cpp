/*
 * Blends units and the pieces of their models between two observed ticks, with integer arithmetic
 * that wraps instead of overflowing. `observe_unit` stores the last two poses of a slot and
 * decides whether the way between them is continuous. `blend_unit_position` and `pose_pieces` then
 * read those poses to place a drawn copy, while the live unit stays untouched by them. The blend
 * functions at the bottom of this are shared with other moving things. A slot has to be observed
 * before its flags and poses mean anything.
 */
#include "app/drawing/scene/motion/unit-interpolation.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace zq::app {
namespace {

constexpr u32 longest_batch = 5;
constexpr i32 longest_step = 64 << 16;  // a unit that went further in a tick has jumped

// These helpers add and subtract as unsigned numbers, since signed overflow would be undefined.
i32 wrapped(u32 value) { return static_cast<i32>(value); }
i32 difference(i32 to, i32 from) { return wrapped(static_cast<u32>(to) - static_cast<u32>(from)); }
i32 sum(i32 a, i32 b) { return wrapped(static_cast<u32>(a) + static_cast<u32>(b)); }
// The product needs 64 bits. The shift rounds down, also below zero: half of 3 is 1, half of -3 is
// -2.
i32 part(i32 value, u32 fraction) { return static_cast<i32>((i64{value} * fraction) >> 16); }

void capture(UnitPose& pose, const Unit& unit, const sim::model_runtime::Instance& instance) {
  pose.position = {unit.x, unit.y, unit.z};
  pose.heading = unit.heading;
  pose.pitch = unit.pitch;
  pose.roll = unit.roll;
  pose.carried_by = unit.carried_by;
  pose.pieces.resize(instance.pieces.size());
  for (std::size_t i = 0; i < pose.pieces.size(); ++i)
    pose.pieces[i] = {instance.pieces[i].move, instance.pieces[i].turn};
}

bool same(const PiecePose& a, const PiecePose& b) {
  return a.move.x == b.move.x && a.move.y == b.move.y && a.move.z == b.move.z && a.turn == b.turn;
}
PiecePose blend_piece(const PiecePose& a, const PiecePose& b, u32 fraction) {
  if (same(a, b)) return b;
  return {{blend_fixed(a.move.x, b.move.x, fraction), blend_fixed(a.move.y, b.move.y, fraction),
           blend_fixed(a.move.z, b.move.z, fraction)},
          {blend_angle(a.turn.z, b.turn.z, fraction), blend_angle(a.turn.y, b.turn.y, fraction),
           blend_angle(a.turn.x, b.turn.x, fraction)}};
}
bool pieces_differ(const UnitPose& a, const UnitPose& b) {
  // Unequal counts give false, so `pieces_moving` also promises that both poses have the same
  // number of pieces. `pose_pieces` relies on this when it indexes the older one.
  return a.pieces.size() == b.pieces.size() && !std::ranges::equal(a.pieces, b.pieces, same);
}
bool stands_alike(const UnitPose& a, const UnitPose& b) {
  return a.position == b.position && a.heading == b.heading && a.pitch == b.pitch && a.roll == b.roll;
}
// Boarding or leaving a carrier counts as a jump, as does a changed number of pieces. The distance
// limit applies to each axis over the whole way between the observations, not to a single tick of
// it.
bool continues(const UnitPose& from, const UnitPose& to) {
  const auto near = [](i32 a, i32 b) {
    const i32 way = difference(b, a);
    return way >= -longest_step && way <= longest_step;
  };
  return from.carried_by == to.carried_by && from.pieces.size() == to.pieces.size() &&
         near(from.position.x, to.position.x) && near(from.position.y, to.position.y) &&
         near(from.position.z, to.position.z);
}

}  // namespace

u32 tick_fraction(f32 alpha) {
  // Written as a negation so that NaN also ends up at the newer tick. Otherwise 0.25 becomes
  // 16,384.
  if (!(alpha < 1)) return whole_tick;
  return alpha < 0 ? 0 : static_cast<u32>(std::lround(f64{alpha} * whole_tick));
}

// From tick 100, tick 103 gives 3 and tick 106 gives 0. An older tick wraps to a huge difference
// and gives 0 too.
u32 batch_ticks(u32 before, u32 tick) { return tick - before <= longest_batch ? tick - before : 0; }

i32 blend_fixed(i32 from, i32 to, u32 fraction) {
  return fraction >= whole_tick ? to : sum(from, part(difference(to, from), fraction));
}

u16 blend_angle(u16 from, u16 to, u32 fraction) {
  if (fraction >= whole_tick) return to;
  // The cast to 16 bits picks the short way: from 65,000 to 500 is +1,036, so halfway lies 65,518.
  // Exactly half a circle turns backwards.
  return static_cast<u16>(from + part(static_cast<i16>(to - from), fraction));
}

FixedVec3 blend_point(const FixedVec3& from, const FixedVec3& to, u32 fraction) {
  return {blend_fixed(from.x, to.x, fraction), blend_fixed(from.y, to.y, fraction),
          blend_fixed(from.z, to.z, fraction)};
}

FixedVec3 point_along_step(const FixedVec3& position, const FixedVec3& step, u32 steps, u32 fraction) {
  if (fraction >= whole_tick) return position;
  const auto along = [&](i32 value, i32 each) {
    const i32 way = wrapped(static_cast<u32>(each) * steps);
    // Goes back the whole way and then forward by the fraction: position 1,000 with step 100 over
    // 3 ticks starts at 700 and is at 850 halfway.
    return sum(difference(value, way), part(way, fraction));
  };
  return {along(position.x, step.x), along(position.y, step.y), along(position.z, step.z)};
}

u16 angle_along_step(u16 angle, u16 step, u32 steps, u32 fraction) {
  if (fraction >= whole_tick) return angle;
  // The whole turn is cut to a signed 16-bit number, so it must stay below half a circle, or it
  // comes out the other way round.
  const i32 way = static_cast<i16>(step * steps);
  return static_cast<u16>(angle - way + part(way, fraction));
}

void observe_unit(UnitMotion& motion, u32 tick, u32 generation, const Unit& unit,
                  const sim::model_runtime::Instance& instance) {
  // A new generation means that another unit has the slot. The drawn copy is dropped and both
  // flags are cleared, so nothing blends from the former unit's pose.
  if (!motion.observed || motion.generation != generation) {
    motion.shown.reset();
    motion.generation = generation;
    motion.tick = tick;
    motion.observed = true;
    motion.moving = motion.pieces_moving = false;
    capture(motion.current, unit, instance);
    return;
  }
  if (motion.tick == tick) return;
  const bool adjacent = batch_ticks(motion.tick, tick) != 0;
  // Swapped before the capture, which would otherwise overwrite the older pose. After a larger gap
  // `previous` keeps outdated data, but both flags turn false.
  if (adjacent) std::swap(motion.previous, motion.current);
  capture(motion.current, unit, instance);
  motion.tick = tick;
  // Set first, because `moving` below depends on it: a unit that stands still but turns a piece
  // counts as moving.
  motion.pieces_moving = adjacent && pieces_differ(motion.previous, motion.current);
  motion.moving = adjacent && continues(motion.previous, motion.current) &&
                  (motion.pieces_moving || !stands_alike(motion.previous, motion.current));
}

// Doesn't look at `moving` itself, so the caller must know that `previous` is a fit starting
// point. Only position and angles of `unit` are written.
void blend_unit_position(const UnitMotion& motion, u32 fraction, Unit& unit) {
  const UnitPose &from = motion.previous, &to = motion.current;
  const FixedVec3 position = blend_point(from.position, to.position, fraction);
  unit.x = position.x;
  unit.y = position.y;
  unit.z = position.z;
  const auto angle = [fraction](i16 a, i16 b) {
    return static_cast<i16>(blend_angle(static_cast<u16>(a), static_cast<u16>(b), fraction));
  };
  unit.heading = blend_angle(from.heading, to.heading, fraction);
  unit.pitch = angle(from.pitch, to.pitch);
  unit.roll = angle(from.roll, to.roll);
}

bool pose_pieces(const UnitMotion& motion, u32 fraction, bool played_out, const sim::model_runtime::Instance& live,
                 sim::model_runtime::Instance& shown) {
  const UnitPose &from = motion.previous, &to = motion.current;
  // The observed poses are used only if their count still fits the live model; otherwise the live
  // pose is copied. `shown` must have at least as many pieces as `live`.
  const bool blended = (motion.moving || played_out) && motion.pieces_moving && to.pieces.size() == live.pieces.size();
  bool changed = false;
  for (std::size_t i = 0; i < live.pieces.size(); ++i) {
    const auto& own = live.pieces[i];
    const PiecePose pose =
        blended ? blend_piece(from.pieces[i], to.pieces[i], fraction) : PiecePose{own.move, own.turn};
    auto& piece = shown.pieces[i];
    // Compares with what the copy already holds, so that unchanged pieces keep their `pose_mark`
    // and a resting unit reports no change.
    if (same(pose, {piece.move, piece.turn}) && piece.flags == own.flags) continue;
    piece.move = pose.move;
    piece.turn = pose.turn;
    piece.flags = own.flags;
    piece.pose_mark = 0;
    changed = true;
  }
  return changed;
}

}  // namespace zq::app
