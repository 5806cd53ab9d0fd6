/*
 * Advances the match to the clock's current milliseconds when its clock steps; the other calls of
 * the frame do nothing.
 */
#include "app/pacing/frame-pacing.h"

#include "app/runtime/match-clock.h"

namespace zq::app {

void begin_loop_frame(Runtime&) {}
void take_frame_time(Runtime&) {}
void note_input_activity(Runtime&, const SDL_Event&) {}
void step_match_frame(Runtime& runtime) {
  if (match_clock_steps(runtime)) advance_match_clock(runtime, clock_milliseconds(runtime));
}
void pace_next_frame(Runtime&, bool&) {}

}  // namespace zq::app
