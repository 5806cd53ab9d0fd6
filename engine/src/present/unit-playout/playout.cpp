/*
 * Keeps a clock for each player elsewhere and, for each of their unit slots, a track of places
 * stamped with that player's ticks. After a step, observe works out what the last frame showed,
 * moves the clocks, records new places, plans ahead and stores the difference as a correction.
 * unit_pose then reads the track at the clock's position and adds what is left of the correction.
 * It also notes the frame's time, on which the next observe depends.
 */
#include "present/unit-playout/playout.h"

#include <algorithm>
#include <cmath>
#include <exception>

#include "data/legacy-defs.h"

namespace zq::present::unit_playout {
namespace {

constexpr u32 longest_step = 64;  // ticks that one observation may count
constexpr i32 largest_step_back = 30;
constexpr i64 longest_slide = 48 << 16;  // 16.16 world units; what is farther away is jumped to
constexpr f64 fade_time = 491'520;       // 7.5 ticks

UnitPose pose_of(const Unit& unit) {
  return {{unit.x, unit.y, unit.z}, unit.heading, static_cast<u16>(unit.pitch), static_cast<u16>(unit.roll)};
}

const UnitDef* def_of(const World& world, const Unit& unit) {
  return world.unit_defs && unit.def_index >= 1 && unit.def_index <= world.unit_def_count
             ? &world.unit_defs[unit.def_index - 1]
             : nullptr;
}

}  // namespace

void Playout::reset() { *this = {}; }

void Playout::forget_player(u8 player) {
  clocks_[player] = {};
  for (Track& track : tracks_)
    if (track.active && track.owner == player) track = {};
}

void Playout::make_tracks(const World& world) {
  // observe is noexcept, so a failed allocation must end here. The empty table does not match the
  // unit count, so a later pass tries again.
  try {
    tracks_.clear();
    tracks_.resize(world.unit_count);
  } catch (const std::exception&) {
    tracks_ = {};  // then the units are drawn as they are
  }
}

void Playout::observe(const World& world, const std::array<i32, player_count>& player_ticks,
                      const Hooks& hooks) noexcept {
  const u32 now = static_cast<u32>(world.game_tick);
  u32 elapsed = 0;
  if (observed_) {
    // With another world, another number of slots or a game tick that went back, the old tracks no
    // longer fit.
    if (world_ != &world || slots_ != world.unit_count || now < observed_at_) {
      reset();
    } else {
      elapsed = std::min(now - observed_at_, longest_step);
      if (frame_seen_)
        for (Clock& clock : clocks_) {
          if (!clock.active) continue;
          // Taken before run_clock moves the clock, since this is the position that the last frame
          // showed.
          clock.frame_position = position_at(clock, latest_frame_, observed_at_);
          clock.frame_time = latest_frame_;
        }
    }
  }
  world_ = &world;
  slots_ = world.unit_count;
  observed_at_ = now;
  observed_ = true;

  for (u8 player = 0; player < player_count; ++player) {
    const Player& record = world.players[player];
    Clock& clock = clocks_[player];
    if (!record.active || record.controller == controller::human || record.controller == controller::computer) {
      if (clock.active) forget_player(player);
      continue;
    }
    const auto units = player_units(world, record);
    if (tracks_.size() != world.unit_count &&
        std::any_of(units.begin(), units.end(), [](const Unit& unit) { return unit.type_index != 0; }))
      make_tracks(world);
    const i32 tick = player_ticks[player];
    // A tick up to 30 lower leaves the clock running, and run_clock does not take it over: at 100,
    // 70 runs on and 69 starts anew.
    const bool runs_on = clock.active && i64{tick} + largest_step_back >= clock.tick;
    runs_on ? run_clock(clock, tick, now, elapsed) : start_clock(clock, tick, now);
    if (tracks_.size() == world.unit_count) record_units(world, hooks, player, !runs_on);
  }
  // The next question then sets latest_frame_ even if its time is earlier.
  frame_seen_ = false;
}

void Playout::record_units(const World& world, const Hooks& hooks, u8 player, bool started) {
  const Clock& clock = clocks_[player];
  for (const Unit& unit : player_units(world, world.players[player])) {
    const u32 slot = static_cast<u32>(&unit - world.units);
    Track& track = tracks_[slot];
    const bool had = track.active && !started && !track.places.empty();
    Correction shown;
    if (had) {
      // What the last frame showed, read from the old places, plan and correction before
      // record_unit and plan_ahead replace them.
      const FixedVec3 at = track_pose(track, clock.previous_tick, clock.frame_position).position;
      const f64 weight = fade(track, clock.frame_time);
      shown = {at.x + track.correction.x * weight, at.y + track.correction.y * weight,
               at.z + track.correction.z * weight};
    }
    const u32 generation = unit.type_index && hooks.slot_generation ? hooks.slot_generation(hooks.context, slot) : 0;
    const bool restarted = record_unit(world, unit, generation, track, clock, player, started);
    if (!track.active) continue;

    Motion motion;
    if (hooks.unit_motion) hooks.unit_motion(hooks.context, slot, motion);
    f64 drift_x = 0, drift_z = 0;
    if (const u32 count = track.places.count(); count >= 2) {
      const Place &to = track.places.newest(), &from = track.places[count - 2];
      // Drift counts only if the newest place is as new as the clock's tick and no jump; otherwise
      // it stays zero. Moving 3 world units in 2 ticks gives 1.5.
      if (to.tick >= clock.tick && !to.cut) {
        const f64 length = 65'536.0 * std::max(to.tick - from.tick, 1);
        drift_x = (f64{static_cast<f64>(to.pose.position.x)} - from.pose.position.x) / length;
        drift_z = (f64{static_cast<f64>(to.pose.position.z)} - from.pose.position.z) / length;
      }
    }
    track.plan = plan_ahead(unit, def_of(world, unit), motion, drift_x, drift_z);

    track.correction = {};
    track.correction_time = clock.frame_time;
    if (!had || restarted) continue;
    // A jump newer than the previous tick must show as one and not be smoothed over.
    bool cut = false;
    for (u32 i = 0; i < track.places.count(); ++i)
      cut = cut || (track.places[i].cut && track.places[i].tick > clock.previous_tick);
    if (cut) continue;
    // The same clock position with the new places: shown at x = 10 and now at 12 gives -2, which
    // holds the unit at 10 and then fades.
    const FixedVec3 now = track_pose(track, clock.tick, clock.frame_position).position;
    if (std::hypot(shown.x - now.x, shown.z - now.z) <= longest_slide)
      track.correction = {shown.x - now.x, shown.y - now.y, shown.z - now.z};
  }
}

bool Playout::jumps(const Place& from, const Place& to, i64 speed) {
  if (from.carried != to.carried) return true;
  const FixedVec3 &a = from.pose.position, &b = to.pose.position;
  const i64 distance = std::max({std::abs(i64{b.x} - a.x), std::abs(i64{b.y} - a.y), std::abs(i64{b.z} - a.z)});
  // Speed 2 over 3 ticks covers 6, and 4 more are let pass: 10 is a move, 11 a jump. At speed 0
  // any move is a jump.
  return distance - std::max(to.tick - from.tick, 1) * speed > std::min(2 * speed, longest_slide);
}

// True when the track began anew or ended.
bool Playout::record_unit(const World& world, const Unit& unit, u32 generation, Track& track, const Clock& clock,
                          u8 player, bool started) {
  if (!unit.type_index) {
    track = {};
    return true;
  }
  Place place{clock.tick, pose_of(unit), false, unit.carried_by != no_unit};
  // Another type, owner or generation in the slot means another unit, whose way must not join the
  // old one.
  const bool goes_on = !started && track.active && !track.places.empty() && track.type == unit.type_index &&
                       track.owner == player && track.generation == generation;
  if (!goes_on) {
    track = {};
    track.active = true;
    track.generation = generation;
    track.type = unit.type_index;
    track.owner = player;
    place.cut = true;
    track.places.push(place);
    return true;
  }
  const Unit* carrier = unit_of(world, unit.carried_by);
  const UnitDef* def = def_of(world, carrier ? *carrier : unit);
  const i64 speed = def ? std::max(def->max_velocity, 0) : 0;

  Place& newest = track.places.newest();
  // Only changes are stored, so a unit at rest does not push its older places out of the ring.
  if (newest.pose == place.pose && newest.carried == place.carried) return false;
  if (newest.tick == place.tick) {
    const u32 count = track.places.count();
    // The place of the same tick gets replaced, so the jump is measured from the one before it; a
    // cut already noted for this tick stays.
    place.cut = newest.cut || (count > 1 && jumps(track.places[count - 2], place, speed));
    newest = place;
    return false;
  }
  // With the last place at tick 10, advanced_tick 40 and news at 42, a copy at 40 lets the unit
  // move from 40 to 42 instead of creeping since 10.
  if (newest.tick < clock.advanced_tick && clock.advanced_tick < place.tick) {
    // It stood still until then.
    Place still = newest;
    still.tick = clock.advanced_tick;
    still.cut = false;
    track.places.push(still);
  }
  // Measured from the still place if one was added, so a long rest does not widen the allowance.
  place.cut = jumps(track.places.newest(), place, speed);
  track.places.push(place);
  return false;
}

// Needs at least one place. Past `tick` it reads the plan, between the newest place and `tick` the
// unit stands, and earlier it moves evenly from one place to the next.
UnitPose Playout::track_pose(const Track& track, i32 tick, i64 position) {
  const Place& newest = track.places.newest();
  if (const i64 ahead = position - tick * one_tick; ahead > 0) {
    const i64 way = std::min(ahead, longest_lead);
    const auto step = static_cast<std::size_t>(way >> 16);
    const f64 part = static_cast<f64>(way & 0xFFFF) / 65'536;
    // At the full 12 ticks `step` is 12 and `part` 0: `from` is the last point, and the min keeps
    // `to` inside the plan.
    const PlanPoint &from = track.plan[step], &to = track.plan[std::min<std::size_t>(step, planned_ticks - 1) + 1];
    const auto fixed = [part](f64 a, f64 b) { return trunc_i32(std::round((a + (b - a) * part) * 65'536)); };
    UnitPose pose = newest.pose;
    pose.position.x = fixed(from.x, to.x);
    pose.position.z = fixed(from.z, to.z);
    // The cast takes the shorter way round: from 65000 to 500 is 1036, not -64500.
    const i16 turn = static_cast<i16>(trunc_i64(to.heading - from.heading));
    pose.heading = static_cast<u16>(trunc_i64(from.heading + turn * part));
    return pose;
  }
  if (position >= newest.tick * one_tick) return newest.pose;
  for (u32 i = track.places.count() - 1; i-- > 0;) {
    const Place &from = track.places[i], &to = track.places[i + 1];
    if (from.tick * one_tick > position) continue;
    // Until the tick of a jump the unit waits at the old place.
    if (to.cut) return from.pose;
    i64 all = std::max(i64{to.tick} - from.tick, i64{1}) * one_tick, way = position - from.tick * one_tick;
    // Halving both nearly keeps their ratio, and a 32-bit difference times less than 2^30 fits in
    // 64 bits.
    for (; all >= i64{1} << 30; all /= 2) way /= 2;
    const auto place = [&](i32 a, i32 b) { return static_cast<i32>(a + (i64{b} - a) * way / all); };
    const auto angle = [&](u16 a, u16 b) { return static_cast<u16>(a + static_cast<i16>(b - a) * way / all); };
    const UnitPose &a = from.pose, &b = to.pose;
    return {{place(a.position.x, b.position.x), place(a.position.y, b.position.y), place(a.position.z, b.position.z)},
            angle(a.heading, b.heading),
            angle(a.pitch, b.pitch),
            angle(a.roll, b.roll)};
  }
  return track.places.oldest().pose;
}

f64 Playout::fade(const Track& track, i64 time) {
  const f64 part = static_cast<f64>(time - track.correction_time) / fade_time;
  if (part <= 0) return 1;
  // Starts and ends gently: after 3.75 of the 7.5 ticks half of the correction is left.
  return part >= 1 ? 0 : 1 - (3 - 2 * part) * part * part;
}

std::optional<UnitPose> Playout::unit_pose(u32 unit, FrameTime frame) const {
  const i64 time = local_time(frame);
  // Keeps the latest time asked for, which observe takes as what was on the screen. Further
  // questions about the same frame write nothing.
  if (!frame_seen_ || time > latest_frame_) {
    latest_frame_ = time;
    frame_seen_ = true;
  }
  if (unit >= tracks_.size()) return {};
  const Track& track = tracks_[unit];
  if (!track.active || track.places.empty()) return {};
  const Clock& clock = clocks_[track.owner];
  if (!clock.active) return track.places.newest().pose;
  UnitPose pose = track_pose(track, clock.tick, position_at(clock, time, observed_at_));
  if (const f64 weight = fade(track, time); weight > 0) {
    const auto add = [weight](i32& to, f64 correction) { to += trunc_i32(std::round(correction * weight), 0); };
    add(pose.position.x, track.correction.x);
    add(pose.position.y, track.correction.y);
    add(pose.position.z, track.correction.z);
  }
  return pose;
}

OwnerClock Playout::owner(u32 player) const {
  if (player >= clocks_.size() || !clocks_[player].active) return {};
  const Clock& clock = clocks_[player];
  // The lead is positive while the clock shows more than has arrived.
  return {true,
          clock.tick,
          clock.position,
          clock.rate,
          clock.estimate,
          clock.target_offset,
          clock.position - clock.tick * one_tick,
          clock.restarts};
}

}  // namespace zq::present::unit_playout
