/*
 * Remembers the shots and debris of the last two observations and blends between them for a frame.
 * `observe_shots` moves the current list to the previous one and pairs the shots of both, and
 * `presented_shot` uses those pairs to place a shot at a fraction of the way.
 * `projectile_draw_motion` derives a shot's way per tick from the same data. Debris needs no
 * pairing, since a piece is compared with the one in the same slot before. Observation has to come
 * before drawing, or the live pose is shown.
 */
#include "app/drawing/scene/motion/shot-interpolation.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <tuple>

#include "app/drawing/scene/motion/unit-interpolation.h"

namespace zq::app {
namespace {

using sim::effect_particles::DebrisPiece;

// Holds the same three fields as `may_be`, so shots with equal keys are exactly those that may be
// the same.
auto key(const ShotPose& shot) {
  return std::tuple{static_cast<u32>(shot.weapon), shot.source_unit.index, static_cast<u32>(shot.created_tick)};
}

u32 distance(const FixedVec3& a, const FixedVec3& b) {
  const auto way = [](i32 from, i32 to) {
    // Unsigned arithmetic wraps, and the smaller of the difference and its negative is the
    // distance: from 10 to 7 gives 4,294,967,293 and 3, hence 3. The largest of the three axes
    // counts.
    const u32 difference = static_cast<u32>(to) - static_cast<u32>(from);
    return std::min(difference, 0 - difference);
  };
  return std::max({way(a.x, b.x), way(a.y, b.y), way(a.z, b.z)});
}

// After one tick each shot says where in the list it stood before.
void match_by_number(ShotFlight& flight, std::span<const Projectile> shots) {
  for (std::size_t i = 0; i < shots.size(); ++i) {
    const u16 before = shots[i].number;
    // The number alone isn't enough: it must lie in the old list and the shot there must be alike,
    // or the match stays -1.
    if (before < flight.previous.size() && flight.previous[before].may_be(flight.current[i]))
      flight.matches[i] = before;
  }
}

// After several, shots that may be the same are paired by their distance.
void match_by_distance(ShotFlight& flight) {
  std::vector<u32> order(flight.previous.size());
  std::iota(order.begin(), order.end(), 0u);
  const auto key_of = [&flight](u32 index) { return key(flight.previous[index]); };
  // Sorting indices by key lets `equal_range` below find the alike shots of a burst without moving
  // the poses themselves.
  std::ranges::stable_sort(order, {}, key_of);
  std::vector<bool> used(order.size());
  for (std::size_t i = 0; i < flight.current.size(); ++i) {
    const ShotPose& shot = flight.current[i];
    i32& best = flight.matches[i];
    for (const u32 candidate : std::ranges::equal_range(order, key(shot), {}, key_of)) {
      // An old shot is given away once, in the order of the current list. With old shots at 0 and
      // 100, new ones at 90 and 10 take 100 and 0. On a tie the earlier candidate stays.
      if (used[candidate]) continue;
      const auto away = [&](u32 index) { return distance(shot.position, flight.previous[index].position); };
      if (best < 0 || away(candidate) < away(static_cast<u32>(best))) best = static_cast<i32>(candidate);
    }
    if (best >= 0) used[static_cast<u32>(best)] = true;
  }
}

bool same_piece(const DebrisPiece& a, const DebrisPiece& b) {
  return a.in_use == 1 && b.in_use &&
         std::tie(a.unit, a.piece, a.model, a.object) == std::tie(b.unit, b.piece, b.model, b.object);
}

}  // namespace

ShotPose shot_pose(const Projectile& shot) {
  return {shot.position, shot.origin, shot.heading, shot.pitch, shot.weapon, shot.source_unit, shot.created_tick};
}

void observe_shots(ShotFlight& flight, u32 tick, std::span<const Projectile> shots) {
  if (flight.observed && flight.tick == tick) return;
  // A gap of more than 5 ticks, or a step backwards, gives 0: then the old list is left alone and
  // all matches stay -1.
  const u32 step = flight.observed ? batch_ticks(flight.tick, tick) : 0;
  flight.adjacent = step != 0;
  if (flight.adjacent) {
    // The swap must come before `current` is refilled, and it reuses the storage of both lists.
    std::swap(flight.previous, flight.current);
    flight.previous_tick = flight.tick;
  }
  flight.current.resize(shots.size());
  std::ranges::transform(shots, flight.current.begin(), shot_pose);
  flight.tick = tick;
  flight.observed = true;
  flight.matches.assign(shots.size(), -1);
  if (step == 1) match_by_number(flight, shots);
  if (step > 1) match_by_distance(flight);
}

ShotPose presented_shot(const ShotFlight& flight, std::size_t index, const Projectile& shot, u32 fraction) {
  ShotPose shown = shot_pose(shot);
  if (fraction >= whole_tick || !flight.observed) return shown;
  if (flight.adjacent && index < flight.matches.size() && flight.matches[index] >= 0) {
    const ShotPose& before = flight.previous[static_cast<std::size_t>(flight.matches[index])];
    // Checked again against the live shot, because the caller's list may no longer hold the
    // observed shot at this index.
    if (before.may_be(shown)) {
      shown.position = blend_point(before.position, shown.position, fraction);
      shown.origin = blend_point(before.origin, shown.origin, fraction);
      shown.heading = blend_angle(before.heading, shown.heading, fraction);
      shown.pitch = blend_angle(before.pitch, shown.pitch, fraction);
      return shown;
    }
  }
  // Fired since the frame's older tick: it comes out of the muzzle.
  const u32 since = flight.adjacent ? flight.previous_tick : flight.tick - 1,
            created = static_cast<u32>(shot.created_tick);
  // Holds for shots created after `since` and no later than the flight's tick: with 100 and 103,
  // one created at 102 starts at its origin, one from 100 stays in place. Signed differences keep
  // this right when ticks wrap.
  if (static_cast<i32>(flight.tick - created) >= 0 && static_cast<i32>(created - since) > 0)
    shown.position = blend_point(shown.origin, shown.position, fraction);
  return shown;
}

FixedVec3 projectile_draw_motion(const ShotFlight& flight, std::size_t index, const Projectile& shot, u32 fraction) {
  if (fraction >= whole_tick) return shot.velocity;
  // Fraction 0 gives the start of the way, which is the matched older position or the muzzle.
  const FixedVec3 from = presented_shot(flight, index, shot, 0).position, &to = shot.position;
  if (from == to) return shot.velocity;  // nobody knows where it was
  // An adjacent flight spans 1 to 5 ticks, so the divisor isn't 0. A way of 300 over 3 ticks
  // becomes 100.
  const i32 ticks = flight.adjacent ? static_cast<i32>(flight.tick - flight.previous_tick) : 1;
  return {(to.x - from.x) / ticks, (to.y - from.y) / ticks, (to.z - from.z) / ticks};
}

void observe_debris(DebrisFall& fall, u32 tick, std::span<const DebrisPiece> pieces) {
  if (fall.observed && fall.tick == tick) return;
  fall.adjacent = fall.observed && batch_ticks(fall.tick, tick);
  if (fall.adjacent) fall.previous = fall.current;
  const std::size_t count = std::min(pieces.size(), fall.current.size());
  std::copy_n(pieces.begin(), count, fall.current.begin());
  // Clears the slots past the given pieces, so that old debris doesn't linger there. Pieces beyond
  // the capacity are dropped.
  std::fill(fall.current.begin() + static_cast<std::ptrdiff_t>(count), fall.current.end(), DebrisPiece{});
  fall.tick = tick;
  fall.observed = true;
}

DebrisPiece presented_debris(const DebrisFall& fall, std::size_t slot, const DebrisPiece& piece, u32 fraction) {
  DebrisPiece shown = piece;
  if (slot >= fall.previous.size() || fraction >= whole_tick || !fall.adjacent) return shown;
  const DebrisPiece& before = fall.previous[slot];
  // A slot may have been reused for another piece, which must not be blended with its predecessor.
  if (!same_piece(before, fall.current[slot])) return shown;
  shown.position = blend_point(before.position, piece.position, fraction);
  const auto turn = [fraction](i16 from, i16 to) {
    return static_cast<i16>(blend_angle(static_cast<u16>(from), static_cast<u16>(to), fraction));
  };
  shown.angle_a = turn(before.angle_a, piece.angle_a);
  shown.angle_b = turn(before.angle_b, piece.angle_b);
  shown.angle_c = blend_angle(before.angle_c, piece.angle_c, fraction);
  return shown;
}

}  // namespace zq::app
