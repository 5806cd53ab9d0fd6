// Gestures: what one or two fingers mean by the way they land, move and lift.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::ui::touch_gestures {

// Places are in pixels, times in nanoseconds.
struct FingerId {
  u64 device = 0, finger = 0;
  bool operator==(const FingerId&) const = default;
};
struct FingerSample {
  FingerId id;
  f32 x = 0, y = 0;
  u64 time_ns = 0;
};
enum class FingerPhase : u8 { down, move, up, cancel };

// Distances are in points.
struct Thresholds {
  f32 px_per_point = 1;
  f32 drag_slop = 10;
  u32 double_tap_ms = 300;  // from one tap's lift to the next one's landing
  f32 double_tap_slop = 24;
  u32 hold_ms = 350;
  u32 two_finger_tap_ms = 250;
  f32 pinch_slop = 8;
  bool one_finger_scroll = false;  // else it draws a box
};

enum class DragRole : u8 { box, scroll };
enum class GestureKind : u8 {
  down,
  move,  // too little for a drag
  tap,
  hold,
  hold_release,
  drag_start,
  drag_move,
  drag_end,
  pan_start,
  pan,
  pan_end,
  pinch_start,
  pinch,
  pinch_end,
  two_finger_tap,
  cancel
};

struct Gesture {
  GestureKind kind = GestureKind::down;
  f32 x = 0, y = 0;              // of the finger, or between two
  f32 start_x = 0, start_y = 0;  // of a drag
  f32 dx = 0, dy = 0;            // since the last report
  f32 scale = 1;                 // the same
  f32 vx = 0, vy = 0;            // of `pan_end`, in pixels a second
  u8 taps = 0;
  DragRole role = DragRole::box;
  bool from_hold = false;
  u64 time_ns = 0;
};

struct GestureBatch {
  std::array<Gesture, 4> gestures{};
  u8 count = 0;
  void push(const Gesture& gesture) {
    if (count < gestures.size()) gestures[count++] = gesture;
  }
  const Gesture* begin() const { return gestures.data(); }
  const Gesture* end() const { return gestures.data() + count; }
};

class Recogniser {
 public:
  void set_thresholds(const Thresholds& thresholds) { pending_ = thresholds; }  // from the next landing on
  const Thresholds& thresholds() const { return pending_; }

  GestureBatch finger(FingerPhase phase, const FingerSample& sample);  // a third finger is ignored
  GestureBatch advance(u64 now_ns);                                    // a resting finger may become a hold
  void reset();

  u8 fingers_down() const { return fingers_down_; }
  bool dragging(DragRole* role = nullptr) const;

 private:
  enum class TrackState : u8 { idle, pressed, held, dragging, pair, pair_ending };
  struct Place {
    f32 x = 0, y = 0;
    bool operator==(const Place&) const = default;
  };
  struct Slot {
    FingerId id;
    Place at, start;
    u64 down_ns = 0;
  };
  struct Moment {
    Place at;
    u64 time_ns = 0;
  };
  struct Pair {
    Moment formed;
    f32 first_spread = 0, last_spread = 0;
    Place panned, ended;
    bool panning = false, pinching = false, tap_candidate = false;
    bool one_moved = false;  // a pinch is reported every second move, when both fingers have had their turn
    std::array<Moment, 8> history{};
    u32 noted = 0;
  };

  void land(const FingerSample& sample, GestureBatch& batch);
  void lift(std::size_t slot, GestureBatch& batch);
  void fire_hold_if_due(GestureBatch& batch);
  void move_single(GestureBatch& batch);
  void move_pair(GestureBatch& batch);
  void lift_tap(GestureBatch& batch);
  void break_pair(GestureBatch& batch);
  void start_pair(bool tap_candidate);
  void report_pinch(GestureBatch& batch);
  Place note_centroid();
  Place pan_velocity() const;
  Place centroid() const;
  f32 spread() const;
  f32 pixels(f32 points) const;
  Gesture gesture(GestureKind kind, Place at) const;
  Gesture drag(GestureKind kind, Place from) const;

  Thresholds pending_, active_;
  std::array<Slot, 2> slots_{};  // in the order of landing
  u8 fingers_down_ = 0;
  TrackState state_ = TrackState::idle;
  u64 now_ = 0;     // never runs backwards while a finger is down
  Place reported_;  // last, of a single finger
  DragRole drag_role_ = DragRole::box;
  bool tap_pending_ = false;  // the last tap may become a double one
  Moment last_tap_;
  Pair pair_;
};

}  // namespace zq::ui::touch_gestures
