/*
 * Turns what is seen of the application's mode into the answer that closing the window gets. A
 * match once seen holds the recorded mode at 6 until close_handlers_match_ended.
 */
#include "app/outside/network/close-handlers.h"

namespace zq::app {
namespace {

constexpr i32 in_game = 6;  // the application's mode in a battle room or a match

CloseMode mode_for(i32 app_mode) { return app_mode == in_game ? CloseMode::ask : CloseMode::leave; }

}  // namespace

void close_handlers_observe(CloseHandlers& handlers, const CloseObservation& seen) {
  handlers.match_seen |= seen.match_running;
  const i32 app_mode = handlers.match_seen ? in_game : seen.app_mode;
  // An unchanged mode keeps the answer, so an ordinary one set by leave_game lasts until the mode
  // changes.
  if (app_mode == handlers.app_mode) return;
  handlers.app_mode = app_mode;
  handlers.mode = mode_for(app_mode);
}

void close_handlers_mode_set(CloseHandlers& handlers, i32 app_mode, const CloseObservation& seen) {
  handlers.match_seen |= seen.match_running;
  handlers.app_mode = handlers.match_seen ? in_game : app_mode;
  handlers.mode = mode_for(app_mode);
}

void close_handlers_match_ended(CloseHandlers& handlers) { handlers.match_seen = false; }

}  // namespace zq::app
