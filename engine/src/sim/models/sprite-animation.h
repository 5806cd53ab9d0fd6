// Sprite animation: which frame of a GAF sequence shows now.
#pragma once

#include "base/numbers.h"

namespace zq::formats::gaf {
struct Frame;
struct Sequence;
}  // namespace zq::formats::gaf

namespace zq::sim::sprite_animation {

struct Cursor {
  u16 frame = 0;
  i16 time_left = 0;  // of the frame, in the caller's units
  u8 loops = 0;
  const formats::gaf::Sequence* sequence = nullptr;  // none once it has ended
};

// Answers whether the sequence loops.
u8 initialize(Cursor& cursor, const formats::gaf::Sequence* sequence, u16 start_frame);
// -1 without a sequence, 0 past its frames.
i32 frame_duration(const Cursor& cursor);
const formats::gaf::Frame* current_frame(const Cursor& cursor);
// True when the frame changed or the cursor ended.
bool tick(Cursor& cursor);

enum class Advance : u8 { same_frame, new_frame, ended, step_limit };
Advance advance_elapsed_bounded(Cursor& cursor, i16 elapsed, u64 step_limit);
void advance_elapsed_unbounded(Cursor& cursor, i16 elapsed);

}  // namespace zq::sim::sprite_animation
