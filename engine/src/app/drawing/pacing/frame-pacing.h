// The pace of frames: the match's ticks among them, and the wait for the next.
#pragma once

#include "app/core/clocks/frame-clock.h"

union SDL_Event;

namespace zq::app {

class Runtime;
struct Options;

void begin_loop_frame(FrameClock&, const Options&);
void take_frame_time(Runtime&);
void note_input_activity(FrameClock&, const SDL_Event&);

void step_match_frame(Runtime&);
// For callers that ran the match's clock themselves: places the frame between its ticks.
f32 present_frame_between_ticks(Runtime&, bool stepped, u32 ticks_before);

void pace_next_frame(Runtime&, bool& running);

frame_pacing::FrameStatsNotes frame_stats_notes(Runtime&);
frame_pacing::FrameStatsRenderer frame_stats_renderer(Runtime&);  // its texts stay the program's

}  // namespace zq::app
