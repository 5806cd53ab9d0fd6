// What closing the window means while the multiplayer screens or their match are open.
#pragma once

#include "base/numbers.h"

namespace zq::app {

enum class CloseMode : u8 { ordinary, ask, leave };

struct CloseHandlers {
  CloseMode mode = CloseMode::ordinary;
  i32 app_mode = 0;  // as last observed
  bool match_seen = false;
};

struct CloseObservation {
  i32 app_mode = 0;  // of the multiplayer game record
  bool match_running = false;
};

void close_handlers_observe(CloseHandlers&, const CloseObservation&);
void close_handlers_mode_set(CloseHandlers&, i32 app_mode, const CloseObservation&);
void close_handlers_match_ended(CloseHandlers&);

}  // namespace zq::app
