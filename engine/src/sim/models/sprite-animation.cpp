/*
 * Moves a cursor through the frames of a GAF sequence as time passes. After initialize, tick takes
 * one unit of time per call, while advance_elapsed_bounded takes a span at once and may cross
 * several frames. Both step through next_frame, which wraps a looping sequence and reports the end
 * of others. A cursor that ends drops its sequence and shows no frame until it is initialized
 * again.
 */
#include "sim/models/sprite-animation.h"

#include "formats/pictures/gaf.h"

namespace zq::sim::sprite_animation {
namespace {

i16 duration(const formats::gaf::Sequence& sequence, std::size_t frame) {
  return frame < sequence.frames.size() ? sequence.frames[frame].duration : i16{0};
}

// False when the sequence is over.
bool next_frame(const Cursor& cursor, std::size_t& frame) {
  if (++frame < cursor.sequence->frames.size()) return true;
  if (!cursor.loops) return false;
  frame = 0;
  return true;
}

void end(Cursor& cursor) { cursor.sequence = nullptr; }

}  // namespace

u8 initialize(Cursor& cursor, const formats::gaf::Sequence* sequence, u16 start_frame) {
  cursor = {0, -1, 0, sequence};
  if (!sequence) return 0;
  // A start past the last frame falls back to frame 0.
  if (start_frame < sequence->frames.size()) cursor.frame = start_frame;
  cursor.time_left = duration(*sequence, cursor.frame);
  cursor.loops = static_cast<u8>(sequence->flags);
  return cursor.loops;
}

// Not called by the engine.
i32 frame_duration(const Cursor& cursor) { return cursor.sequence ? duration(*cursor.sequence, cursor.frame) : -1; }

const formats::gaf::Frame* current_frame(const Cursor& cursor) {
  return cursor.sequence && cursor.frame < cursor.sequence->frames.size() ? &cursor.sequence->frames[cursor.frame]
                                                                          : nullptr;
}

bool tick(Cursor& cursor) {
  if (!cursor.sequence) return false;
  // A duration of 3 lasts three ticks: 3, 2, 1, then the change. Durations 0 and 1 both last one.
  if (cursor.time_left >= 2) {
    --cursor.time_left;
    return false;
  }
  std::size_t frame = cursor.frame;
  const bool goes_on = next_frame(cursor, frame);
  cursor.frame = static_cast<u16>(frame);
  cursor.time_left = duration(*cursor.sequence, frame);
  if (!goes_on) end(cursor);
  return true;
}

Advance advance_elapsed_bounded(Cursor& cursor, i16 elapsed, u64 step_limit) {
  // A sequence of one frame stays put here, whereas tick can end it.
  if (!cursor.sequence || cursor.sequence->frames.size() <= 1) return Advance::same_frame;
  i16 left = static_cast<i16>(cursor.time_left - elapsed);
  if (left >= 1) {
    cursor.time_left = left;
    return Advance::same_frame;
  }
  std::size_t frame = cursor.frame;
  Advance result = Advance::step_limit;
  // With 3 left, 10 elapsed and frames of 4, left runs -7, -3, 1: two frames on. The limit stops
  // loops whose durations never make up the time; the debt stays in time_left.
  for (u64 step = 0; step < step_limit && result == Advance::step_limit; ++step) {
    if (!next_frame(cursor, frame)) {
      result = Advance::ended;
      break;
    }
    left = static_cast<i16>(left + duration(*cursor.sequence, frame));
    if (left > 0) result = Advance::new_frame;
  }
  cursor.frame = static_cast<u16>(frame);
  cursor.time_left = left;
  if (result == Advance::ended) end(cursor);
  return result;
}

// Not called by the engine.
void advance_elapsed_unbounded(Cursor& cursor, i16 elapsed) { advance_elapsed_bounded(cursor, elapsed, UINT64_MAX); }

}  // namespace zq::sim::sprite_animation
