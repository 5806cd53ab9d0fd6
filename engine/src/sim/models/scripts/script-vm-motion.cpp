// Script VM: pieces that move, turn and spin, and the clocks they go by.
#include <algorithm>
#include <cstdlib>
#include <utility>

#include "sim/models/scripts/script-vm.h"

namespace zq::sim::script_vm {

namespace {

// Moves pieces toward their targets as ticks pass, and keeps a second clock, paced by the host,
// that marked scripts and axes count by. advance_motions walks the pieces flagged dirty, reads
// position and angle from the host, adds speed times elapsed ticks and writes the result back;
// axes the host owns are left to it. An axis with its gait flag set gets its elapsed time from
// gait_elapsed, which keeps the remainder in that axis's clock. The other methods mark scripts for
// the gait clock, put contexts and axes back on plain ticks, and save or restore clocks and return
// callbacks.
constexpr u32 spins_on = 0xFFFFFFFF;
constexpr u32 fraction_limit = 0xFFFF;

// restore_clock_state applies this to each saved axis. gait_elapsed leaves remainders of at most
// 16 bits, and set_gait_scripts gives no release mark without a gait mark.
bool sound(const MotionClock& clock) {
  return clock.move_fraction <= fraction_limit && clock.turn_fraction <= fraction_limit &&
         (!clock.move_release || clock.move_gait) && (!clock.turn_release || clock.turn_gait);
}

// Adds the acceleration once per call, however many ticks elapsed. From speed 0 with acceleration
// 10 and target 25, the speed goes 10, 20, then 30 is cut to 25 and the acceleration is cleared,
// which ends the change.
void gather_speed(Vm::AxisMotion& motion) {
  motion.turn_speed += motion.spin_acceleration;
  const bool reached = motion.spin_acceleration > 0 ? motion.turn_speed >= motion.spin_target_speed
                                                    : motion.turn_speed <= motion.spin_target_speed;
  if (!reached) return;
  motion.turn_speed = motion.spin_target_speed;
  motion.spin_acceleration = 0;
}

}  // namespace

// How far the gait clock goes while `elapsed` ticks pass.
u32 Vm::gait_elapsed(u32& fraction, i32 elapsed) const {
  // With a scale of 0x18000 (1.5) and remainder 0, one tick sums to 98304: 1 is returned and 32768
  // kept. The next tick sums to 131072: 2 is returned and 0 kept.
  const u64 sum = fraction + u64{host_->gait_clock_scale()} * static_cast<u64>(elapsed);
  fraction = static_cast<u32>(sum & fraction_limit);
  return static_cast<u32>(sum >> 16);
}

void Vm::advance_motions(i32 elapsed) {
  if (!host_ || elapsed == 0 || !any_piece_dirty_) return;
  // Cleared first and rebuilt from the pieces that still have something to do, so a unit at rest
  // costs one test per tick.
  any_piece_dirty_ = 0;
  for (u32 piece = 0; piece < piece_dirty_.size(); ++piece) {
    if (!piece_dirty_[piece]) continue;
    bool goes_on = false;
    for (u32 axis = 0; axis < 3; ++axis) {
      if (host_->owns_piece_motion(piece, axis)) continue;
      AxisMotion& motion = motions_[3 * piece + axis];
      MotionClock& clock = motion.clock;
      const i32 move_elapsed =
          clock.move_gait == 1 ? static_cast<i32>(gait_elapsed(clock.move_fraction, elapsed)) : elapsed;
      const i32 turn_elapsed =
          clock.turn_gait == 1 ? static_cast<i32>(gait_elapsed(clock.turn_fraction, elapsed)) : elapsed;

      if (motion.move_speed != 0) {
        i32 position = host_->piece_position(piece, axis) + move_elapsed * motion.move_speed;
        // Reaching or passing the target snaps to it and zeroes the speed, which is what
        // tick_context looks for when a context waits for the move.
        if (motion.move_speed > 0 ? position < motion.move_target : position > motion.move_target) {
          goes_on = true;
        } else {
          position = motion.move_target;
          motion.move_speed = 0;
        }
        host_->set_piece_position(piece, axis, position);
      }

      if (turn_elapsed != 0 && motion.spin_acceleration != 0) gather_speed(motion);
      goes_on |= motion.spin_acceleration != 0;  // also where the speed just passes through 0
      if (motion.turn_speed == 0) continue;
      const i32 angle = host_->piece_angle(piece, axis), step = turn_elapsed * motion.turn_speed;
      u32 next = static_cast<u32>(angle + step) & 0xFFFF;
      if (motion.turn_target == spins_on) {
        goes_on = true;
      } else {
        const i32 way = static_cast<i32>(motion.turn_target) - angle;
        // Distance still to go in the direction of travel, across the wrap at 65536. From angle
        // 65000 to target 200 at positive speed, way is -64800 and left is 736; a step of 500 goes
        // on, a step of 800 lands on the target.
        const i32 left = ((motion.turn_speed > 0 ? way : -way) + 65536) % 65536;
        if (left > std::abs(i64{step})) {
          goes_on = true;
        } else {
          next = motion.turn_target;
          motion.turn_speed = 0;
        }
      }
      host_->set_piece_angle(piece, axis, next);
    }
    piece_dirty_[piece] = goes_on;
    any_piece_dirty_ |= goes_on;
  }
}

// --- Gait clocks ---

void Vm::set_gait_scripts(std::span<const u32> gait, std::span<const u32> release) {
  gait_marks_.assign(program_.entries.size(), 0);
  release_marks_.assign(program_.entries.size(), 0);
  for (const u32 script : gait) {
    if (script < gait_marks_.size()) gait_marks_[script] = 1;
  }
  for (const u32 script : release) {
    // A release mark needs a gait mark, so scripts named only in `release` are ignored, as are
    // indexes past the entry table.
    if (script < gait_marks_.size() && gait_marks_[script]) release_marks_[script] = 1;
  }
}

void Vm::release_gait(bool all) {
  // With no release mark on any script nothing changes, even when `all` is true.
  if (std::find(release_marks_.begin(), release_marks_.end(), 1) == release_marks_.end()) return;
  for (StoredContext& c : contexts_) {
    if (c.state == idle || !c.gait || !(all || c.release)) continue;
    c.gait = c.release = 0;
    // The sleep count itself stays; what is left of it runs down in plain ticks from here.
    c.clock_fraction = 0;
  }
  for (u32 i = 0; i < motions_.size(); ++i) {
    MotionClock& clock = motions_[i].clock;
    const bool move = clock.move_gait && (all || clock.move_release);
    const bool turn = clock.turn_gait && (all || clock.turn_release);
    if (move) {
      clock.move_gait = clock.move_release = 0;
      clock.move_fraction = 0;
    }
    if (turn) {
      clock.turn_gait = clock.turn_release = 0;
      clock.turn_fraction = 0;
    }
    if ((move || turn) && host_) host_->release_gait_motion(i / 3, i % 3, move, turn);
  }
}

ClockState Vm::clock_state() const {
  ClockState state;
  for (std::size_t k = 0; k < context_count; ++k) {
    state.context_gait[k] = contexts_[k].gait;
    state.context_release[k] = contexts_[k].release;
    state.context_fraction[k] = contexts_[k].clock_fraction;
  }
  state.axes.reserve(motions_.size());
  for (const AxisMotion& motion : motions_) state.axes.push_back(motion.clock);
  return state;
}

bool Vm::restore_clock_state(const ClockState& state) {
  // All checks come before the first write, so a refused state leaves the VM as it was.
  for (std::size_t k = 0; k < context_count; ++k) {
    if (state.context_release[k] && !state.context_gait[k]) return false;
    if (state.context_fraction[k] > fraction_limit) return false;
  }
  if (!state.axes.empty() && state.axes.size() != motions_.size()) return false;
  if (!std::all_of(state.axes.begin(), state.axes.end(), sound)) return false;
  for (std::size_t k = 0; k < context_count; ++k) {
    contexts_[k].gait = state.context_gait[k];
    contexts_[k].release = state.context_release[k];
    contexts_[k].clock_fraction = state.context_fraction[k];
  }
  // A state without axes puts every axis back on plain ticks with no remainder.
  for (std::size_t i = 0; i < motions_.size(); ++i)
    motions_[i].clock = state.axes.empty() ? MotionClock{} : state.axes[i];
  return true;
}

// --- Who hears what a script returns ---

std::array<ReturnBinding, context_count> Vm::return_callback_bindings() const {
  std::array<ReturnBinding, context_count> bindings{};
  for (std::size_t k = 0; k < context_count; ++k) {
    // A function cannot be written to a saved game, so only its presence and tag go out;
    // restore_return_callback takes a new function for the same context.
    bindings[k] = {static_cast<u8>(contexts_[k].on_return != nullptr), contexts_[k].callback_tag};
  }
  return bindings;
}

bool Vm::restore_return_callback(u64 context, u32 tag, ReturnCallback on_return) {
  // Tag 0 stands for no name, and a callback already in place is not replaced.
  if (context >= context_count || tag == 0 || !on_return || contexts_[context].on_return) return false;
  contexts_[context].on_return = std::move(on_return);
  contexts_[context].callback_tag = tag;
  return true;
}

}  // namespace zq::sim::script_vm
