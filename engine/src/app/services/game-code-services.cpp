/*
 * Quitting only sets a flag in the run state, which the running program has to look at; an empty
 * message keeps the earlier status text.
 */
#include "app/services/game-code-services.h"

#include "app/runtime/run-state.h"
#include "app/runtime/runtime.h"

namespace zq::app {

void note_window_activation(Runtime&, const SDL_Event&) {}
bool keeps_running_inactive(Runtime&) { return false; }
void quit_application(Runtime& runtime, const std::string& message) {
  runtime.state.quit = true;
  if (!message.empty()) runtime.state.status_text = message;
}

}  // namespace zq::app
