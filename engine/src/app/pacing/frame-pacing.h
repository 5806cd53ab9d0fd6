// The pace of frames: their times, the match's ticks among them, and the wait for the next.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void begin_loop_frame(Runtime&);
void take_frame_time(Runtime&);
void note_input_activity(Runtime&, const SDL_Event&);
void step_match_frame(Runtime&);
void pace_next_frame(Runtime&, bool& running);

}  // namespace zq::app
