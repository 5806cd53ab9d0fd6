#include "app/pacing/frame-pacing.h"

namespace zq::app {

void begin_loop_frame(Runtime&) {}
void take_frame_time(Runtime&) {}
void note_input_activity(Runtime&, const SDL_Event&) {}
void step_match_frame(Runtime&) {}
void pace_next_frame(Runtime&, bool&) {}

}  // namespace zq::app
