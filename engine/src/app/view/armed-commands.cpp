/*
 * Keeps the command armed for the next click. Once an order is issued the command falls back to
 * none, unless Shift is held in a match, so that further clicks can queue more.
 */
#include "app/view/armed-commands.h"

#include "app/runtime/runtime.h"
#include "app/view/match-pointer-state.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

CommandState& command_state(Runtime& runtime) { return runtime.command.make(); }

bool queueing(Runtime& runtime) { return runtime.match && (runtime.match->world.key_state & held_shift) != 0; }

void reset_match_command(Runtime& runtime) { command_state(runtime).armed = ArmedCommand::none; }

void finish_issued_command(Runtime& runtime) {
  if (!queueing(runtime)) reset_match_command(runtime);
}

}  // namespace zq::app
