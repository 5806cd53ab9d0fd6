/*
 * Resets the match's sight buffers first and then what is presented of them, with the same choice
 * about explored ground for both.
 */
#include "app/match/setup/match-sight.h"

#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/radar.h"
#include "sim/match-runtime/land/sight.h"

namespace zq::app {

void reset_match_sight(Runtime& runtime, bool clear_explored) {
  if (!runtime.match || match_content(runtime).sight_blocked) return;
  reset_sight_buffers(*runtime.match, clear_explored);
  reset_sight_presentation(runtime, clear_explored);
}

}  // namespace zq::app
