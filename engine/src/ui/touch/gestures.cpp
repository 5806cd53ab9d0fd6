/*
 * Turns finger samples into gestures through a small state machine. One finger goes from pressed
 * to a tap, a hold or a drag; a second one makes a pair that can pan and pinch at once, and what
 * is left of a pair stays silent until it lifts. Each call updates the clock and the finger's slot
 * first, as the later steps read both, and returns its gestures in a batch. Since a resting finger
 * sends no samples, `advance` has to be called for its hold to come in time.
 */
#include "ui/touch/gestures.h"

#include <algorithm>
#include <cmath>

#include "base/measures.h"

namespace zq::ui::touch_gestures {
namespace {

constexpr u64 fling_window_ns = 100 * ns_in_ms;
// Samples that waited for the same frame come at once, and their times say nothing about the fingers' speed.
constexpr u64 shortest_fling_ns = 30 * ns_in_ms;

f32 distance(const auto& a, const auto& b) { return std::hypot(a.x - b.x, a.y - b.y); }
bool within(u64 earlier, u64 later, u32 ms) { return later >= earlier && later - earlier <= ms * ns_in_ms; }

}  // namespace

GestureBatch Recogniser::finger(FingerPhase phase, const FingerSample& sample) {
  GestureBatch batch;
  std::size_t slot = 0;
  while (slot < fingers_down_ && slots_[slot].id != sample.id) ++slot;
  const bool tracked = slot < fingers_down_;
  // A landing needs a new id and a free slot; the other phases need a finger that is tracked.
  if (phase == FingerPhase::down ? tracked || fingers_down_ == slots_.size() : !tracked) return batch;

  // The first finger starts the clock afresh, even at an earlier time. After that, late samples
  // count as `now_`.
  now_ = fingers_down_ ? std::max(now_, sample.time_ns) : sample.time_ns;
  switch (phase) {
    case FingerPhase::down:
      land(sample, batch);
      break;
    case FingerPhase::move:
      slots_[slot].at = {sample.x, sample.y};
      if (state_ == TrackState::pair) {
        move_pair(batch);
      } else if (state_ != TrackState::pair_ending) {
        move_single(batch);
      }
      break;
    case FingerPhase::up:
      slots_[slot].at = {sample.x, sample.y};
      lift(slot, batch);
      break;
    case FingerPhase::cancel:
      // The gesture comes before the reset, which clears the slot and the clock. The other finger
      // is forgotten too and is ignored until it lands again.
      batch.push(gesture(GestureKind::cancel, slots_[slot].at));
      reset();
      break;
  }
  return batch;
}

GestureBatch Recogniser::advance(u64 now_ns) {
  GestureBatch batch;
  if (!fingers_down_) return batch;
  now_ = std::max(now_, now_ns);
  fire_hold_if_due(batch);
  return batch;
}

void Recogniser::reset() {
  const Thresholds kept = pending_;
  *this = {};
  // Thresholds outlive a reset, including those that were still waiting for the next landing.
  pending_ = active_ = kept;
}

bool Recogniser::dragging(DragRole* role) const {
  if (state_ != TrackState::dragging) return false;
  if (role) *role = drag_role_;
  return true;
}

void Recogniser::land(const FingerSample& sample, GestureBatch& batch) {
  active_ = pending_;
  const Place at{sample.x, sample.y};
  // Must run before the second finger is stored: a first finger that has rested long enough yields
  // a hold, then a cancel, and the pair can't become a tap.
  fire_hold_if_due(batch);
  slots_[fingers_down_++] = {sample.id, at, at, now_};
  if (fingers_down_ == 1) {
    state_ = TrackState::pressed;
    reported_ = at;
    return batch.push(gesture(GestureKind::down, at));
  }
  if (state_ == TrackState::held || state_ == TrackState::dragging) {
    batch.push(gesture(GestureKind::cancel, slots_[0].at));
  }
  start_pair(state_ == TrackState::pressed);
}

void Recogniser::lift(std::size_t slot, GestureBatch& batch) {
  // Without an `advance` in between, a long press is noticed only now; it then gives a hold and
  // its release instead of a tap.
  fire_hold_if_due(batch);
  switch (state_) {
    case TrackState::pressed:
      lift_tap(batch);
      break;
    case TrackState::held:
      batch.push(gesture(GestureKind::hold_release, slots_[0].at));
      break;
    case TrackState::dragging:
      batch.push(drag(GestureKind::drag_end, reported_));
      break;
    case TrackState::pair:
      break_pair(batch);
      break;
    case TrackState::pair_ending:
      // Both fingers must be up within this time of the pair's forming, so the last lift decides.
      if (pair_.tap_candidate && within(pair_.formed.time_ns, now_, active_.two_finger_tap_ms)) {
        batch.push(gesture(GestureKind::two_finger_tap, pair_.ended));
      }
      break;
    case TrackState::idle:
      break;
  }
  // The remaining finger moves to the first slot, where a new landing expects it. This has to
  // follow `break_pair`, which needs both places.
  if (slot == 0) slots_[0] = slots_[1];
  state_ = --fingers_down_ ? TrackState::pair_ending : TrackState::idle;
}

// --- One finger ---

void Recogniser::fire_hold_if_due(GestureBatch& batch) {
  if (state_ != TrackState::pressed || now_ < slots_[0].down_ns + active_.hold_ms * ns_in_ms) return;
  state_ = TrackState::held;
  tap_pending_ = false;
  batch.push(gesture(GestureKind::hold, slots_[0].at));
}

void Recogniser::move_single(GestureBatch& batch) {
  // If the finger rested and then jumps, the hold comes first and the drag counts as one from a
  // hold.
  fire_hold_if_due(batch);
  const Slot& finger = slots_[0];
  if (state_ == TrackState::dragging) {
    if (finger.at != reported_) batch.push(drag(GestureKind::drag_move, reported_));
  } else if (distance(finger.at, finger.start) > pixels(active_.drag_slop)) {
    const bool held = state_ == TrackState::held;
    // After a hold the drag draws a box even where one finger scrolls.
    drag_role_ = active_.one_finger_scroll && !held ? DragRole::scroll : DragRole::box;
    state_ = TrackState::dragging;
    tap_pending_ = false;
    Gesture start = drag(GestureKind::drag_start, finger.at);
    start.from_hold = held;
    batch.push(start);
    // The start reports no movement; this move catches up from the landing place. From 100 to 112
    // with a slop of 10, the start has dx 0 and the move 12, so the sum matches the finger's path.
    batch.push(drag(GestureKind::drag_move, finger.start));
  } else if (finger.at != reported_) {
    batch.push(gesture(GestureKind::move, finger.at));
  }
  reported_ = finger.at;
}

void Recogniser::lift_tap(GestureBatch& batch) {
  const Slot& finger = slots_[0];
  // The pause runs from the last lift to this landing, while the distance is between the two
  // lifts.
  const bool second = tap_pending_ && within(last_tap_.time_ns, finger.down_ns, active_.double_tap_ms) &&
                      distance(last_tap_.at, finger.at) <= pixels(active_.double_tap_slop);
  Gesture tap = gesture(GestureKind::tap, finger.at);
  tap.taps = second ? 2 : 1;
  batch.push(tap);
  // A double tap uses up the pending one, so quick taps count 1, 2, 1, 2.
  tap_pending_ = !second;
  last_tap_ = {finger.at, now_};
}

// --- Two fingers ---

void Recogniser::start_pair(bool tap_candidate) {
  state_ = TrackState::pair;
  tap_pending_ = false;
  // Cleared before `note_centroid`, which writes the first entry of the new history.
  pair_ = {};
  pair_.panned = note_centroid();
  pair_.formed = {pair_.panned, now_};
  pair_.first_spread = pair_.last_spread = spread();
  pair_.tap_candidate = tap_candidate;
}

void Recogniser::move_pair(GestureBatch& batch) {
  const Place centre = note_centroid();
  if (!pair_.panning && distance(centre, pair_.formed.at) > pixels(active_.drag_slop)) {
    pair_.panning = true;
    batch.push(gesture(GestureKind::pan_start, centre));
  }
  // `panned` still holds the place of forming at first, so the first pan includes the slop. One
  // move can give `pan_start`, `pan`, `pinch_start` and `pinch`, which fills the batch.
  if (pair_.panning && centre != pair_.panned) {
    Gesture pan = gesture(GestureKind::pan, centre);
    pan.dx = centre.x - pair_.panned.x;
    pan.dy = centre.y - pair_.panned.y;
    batch.push(pan);
    pair_.panned = centre;
  }

  // Fingers report one after the other. If two that are 100 apart both move 10 along their line,
  // the spread goes to 90 and back to 100; looking after the second move sees no pinch.
  pair_.one_moved = !pair_.one_moved;
  if (pair_.one_moved) return;
  if (!pair_.pinching && std::abs(spread() - pair_.first_spread) >= pixels(active_.pinch_slop)) {
    pair_.pinching = true;
    batch.push(gesture(GestureKind::pinch_start, centre));
  }
  report_pinch(batch);
}

void Recogniser::report_pinch(GestureBatch& batch) {
  if (!pair_.pinching || spread() == pair_.last_spread) return;
  Gesture pinch = gesture(GestureKind::pinch, centroid());
  // Scales multiply to the whole change: from 100 to 120 and then 150 gives 1.2 and 1.25, together
  // 1.5. The lower bound avoids a division by zero when the fingers meet.
  pinch.scale = spread() / std::max(pair_.last_spread, 1.0f);
  batch.push(pinch);
  pair_.last_spread = spread();
}

void Recogniser::break_pair(GestureBatch& batch) {
  // Notes the lift as the newest moment, from which `pan_velocity` measures back.
  pair_.ended = note_centroid();
  if (pair_.panning) {
    Gesture end = gesture(GestureKind::pan_end, pair_.ended);
    const Place velocity = pan_velocity();
    end.vx = velocity.x;
    end.vy = velocity.y;
    batch.push(end);
  }
  // Delivers a change of spread that was still waiting for the second move, before the pinch ends.
  report_pinch(batch);
  if (pair_.pinching) batch.push(gesture(GestureKind::pinch_end, pair_.ended));
  if (pair_.panning || pair_.pinching) pair_.tap_candidate = false;
}

Recogniser::Place Recogniser::note_centroid() {
  // The ring keeps the last eight moments; `noted` goes on counting, and its remainder is the slot
  // to overwrite.
  pair_.history[pair_.noted++ % pair_.history.size()] = {centroid(), now_};
  return centroid();
}

Recogniser::Place Recogniser::pan_velocity() const {
  const u32 size = static_cast<u32>(pair_.history.size());
  const Moment& newest = pair_.history[(pair_.noted - 1) % size];
  // Goes from the oldest kept moment on and takes the first one within the window. Fingers that
  // rested for more than 100 ms before the lift find none and end with no speed. As the clock
  // doesn't run back, the unsigned span can't wrap.
  for (u32 i = pair_.noted - std::min(pair_.noted, size); i < pair_.noted; ++i) {
    const Moment& oldest = pair_.history[i % size];
    const u64 span = newest.time_ns - oldest.time_ns;
    if (span == 0 || span > fling_window_ns) continue;
    // 10 pixels in 5 ms count as 10 in 30 ms, about 333 pixels a second instead of 2000.
    const f64 seconds = static_cast<f64>(std::max(span, shortest_fling_ns)) / 1e9;
    return {static_cast<f32>((newest.at.x - oldest.at.x) / seconds),
            static_cast<f32>((newest.at.y - oldest.at.y) / seconds)};
  }
  return {};
}

Recogniser::Place Recogniser::centroid() const {
  return {(slots_[0].at.x + slots_[1].at.x) / 2, (slots_[0].at.y + slots_[1].at.y) / 2};
}
f32 Recogniser::spread() const { return distance(slots_[0].at, slots_[1].at); }
// 10 points at 3 pixels each are 30; with a scale of 0 or less, points count as pixels.
f32 Recogniser::pixels(f32 points) const { return active_.px_per_point > 0 ? points * active_.px_per_point : points; }

Gesture Recogniser::gesture(GestureKind kind, Place at) const {
  return {.kind = kind, .x = at.x, .y = at.y, .time_ns = now_};
}

Gesture Recogniser::drag(GestureKind kind, Place from) const {
  const Slot& finger = slots_[0];
  Gesture result = gesture(kind, finger.at);
  result.start_x = finger.start.x;
  result.start_y = finger.start.y;
  result.dx = finger.at.x - from.x;
  result.dy = finger.at.y - from.y;
  result.role = drag_role_;
  return result;
}

}  // namespace zq::ui::touch_gestures
