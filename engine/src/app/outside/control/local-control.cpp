/*
 * Runs the control channel from two places. Each pass of the main loop answers requests, carries
 * out queued lifecycle commands and then rejects gameplay orders that no tick will reach; each
 * tick carries out gameplay orders just before it runs. Both bring the channel up to date with the
 * current match first, so a changed match raises the epoch and orders for the old one go stale.
 * Whether carried out or refused, a command leaves its queue through finish_oldest, which stores
 * the result for its receipt.
 */
#include "app/outside/control/local-control.h"

#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/quitting.h"
#include "app/match/menus/outcome.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/seating.h"
#include "app/outside/control/control-state.h"
#include "app/outside/control/parameters.h"
#include "app/screens/text/game-text.h"
#include "platform/storage/file-types.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace local_control;

// The rest waits: with 40 orders queued, three ticks take 16, 16 and 8.
constexpr u32 commands_per_turn = 16;  // of a tick, and of a pass of the main loop

// Turns an exception into a failed result, so that the command is still finished and doesn't block
// those behind it.
template <class Operation>
Result attempt(Operation operation) {
  try {
    return operation();
  } catch (const std::exception& error) {
    return failure("operation_failed", as_utf8(error.what()));
  }
}

void finish_oldest(LocalControlState& control, Lane lane, u64 tick, Result result) {
  // The id is read first and the result is moved last, because the lines between need both.
  const u64 id = control.commands.oldest(lane)->id;
  control.adapter.note_command(id, tick, result);
  // A failed quit is forgotten, and handle_local_control accepts new work again.
  if (id == control.quit.command_id && result.failed()) control.quit = {};
  control.commands.finish_oldest(lane, tick, control.epoch, std::move(result));
}

bool session_takes(Runtime& runtime, const LocalControlState& control, const QueuedCommand& command) {
  return command.request.epoch == control.epoch && runtime.match && !outcome_title_shown(runtime);
}

Result session_gone() { return failure("stale_epoch", "the ordered session ended or changed"); }

void run_lifecycle_commands(Runtime& runtime, LocalControlState& control) {
  for (u32 done = 0; done < commands_per_turn; ++done) {
    const QueuedCommand* command = control.commands.oldest(Lane::lifecycle);
    if (!command) return;
    const Request& request = command->request;
    // A quit is exempt from the epoch check. If session.return is queued ahead of it, that command
    // raises the epoch, and the quit would otherwise go stale while every new request is being
    // refused.
    Result result = request.epoch == control.epoch || command->id == control.quit.command_id
                        ? attempt([&] { return local_control_lifecycle(runtime, request); })
                        : failure("stale_epoch", "the session changed after admission");
    // The operation may have changed the match, so the receipt gets the epoch and tick that hold
    // after it.
    sync_local_control_match(runtime);
    finish_oldest(control, Lane::lifecycle, local_control_tick(runtime), std::move(result));
  }
}

// Commands for which no tick will come any more.
void reject_stranded_commands(Runtime& runtime, LocalControlState& control) {
  while (const QueuedCommand* command = control.commands.oldest(Lane::gameplay)) {
    // Stops at the first order that can still run and leaves it for the next tick. After a quit
    // there is no such order, and the whole lane is emptied.
    if (!control.quit.quitting && session_takes(runtime, control, *command)) return;
    finish_oldest(control, Lane::gameplay, local_control_tick(runtime),
                  control.quit.quitting ? shutting_down() : session_gone());
  }
}

bool may_leave(const LocalControlState& control) {
  // A receipt that has been read may still be on its way out, so pending output has to drain
  // first. The deadline ends the wait in any case.
  return (control.quit.receipt_read && !control.server.pending_output()) ||
         std::chrono::steady_clock::now() >= control.quit.deadline;
}

}  // namespace

void start_local_control(Runtime& runtime) {
  const Options& options = runtime.options;
  if (!options.local_control || runtime.local_control) return;
  Server& server = runtime.local_control.make().server;
  server.configure(
      {true, options.control_socket, platform::file_types::running_executable().value_or(""), options.workbench});
  if (std::string error; !server.open(error)) {
    // The other functions take an existing state as a sign that the channel is open, so it mustn't
    // outlive a failed start.
    runtime.local_control.reset();
    throw std::runtime_error("local game control: " + error);
  }
  sync_local_control_match(runtime);
}

void sync_local_control_match(Runtime& runtime) {
  LocalControlState* control = runtime.local_control.get();
  if (!control) return;
  // Matches are told apart by address alone, which is why forget_local_control_match must be
  // called before one is destroyed.
  if (runtime.match.get() != control->attached_match) {
    control->adapter.detach();
    control->attached_match = runtime.match.get();
    ++control->epoch;
  }
  if (runtime.match) {
    MatchAdapter& adapter = control->adapter;
    // Repeated at each sync, not just for a new match, so that the adapter follows changes of
    // player, units and texts.
    adapter.attach(runtime.match.get(), runtime.match->world.local_player, control->epoch);
    adapter.bind_catalog(&match_content(runtime).units);
    adapter.set_spectator(local_player_watches(runtime));
    adapter.set_texts_utf8(game_text_utf8(runtime));
  }
  control->server.set_context(control->epoch, local_control_tick(runtime));
}

void forget_local_control_match(const sim::match_runtime::Match* match, LocalControlState* control) {
  if (!control) return;
  control->adapter.detach();
  // The pointer is cleared in any case, so a new match at the same address still counts as new. If
  // a match ends in epoch 3, the epoch becomes 4, and 5 when the next one is synced.
  if (std::exchange(control->attached_match, nullptr) || match) ++control->epoch;
}

sim::match_runtime::EventHooks* local_control_downstream_hooks(Runtime& runtime) {
  LocalControlState* control = runtime.local_control.get();
  // Without an attached adapter the match's own hooks are used, so a match must be loaded.
  return control && control->adapter.attached() ? control->adapter.downstream_hooks()
                                                : &runtime.match->listeners->event_hooks;
}

void answer_local_control(Runtime& runtime) {
  LocalControlState* control = runtime.local_control.get();
  if (!control) return;
  sync_local_control_match(runtime);
  control->server.poll([&runtime](const Request& request) { return handle_local_control(runtime, request); });
}

void poll_local_control(Runtime& runtime) {
  LocalControlState* control = runtime.local_control.get();
  if (!control) return;
  // Read before the commands run: a quit carried out in this pass can end the program in the next
  // one at the earliest.
  const bool quit_seen = control->quit.quitting;  // clients get one pass at least to ask for its receipt
  answer_local_control(runtime);
  run_lifecycle_commands(runtime, *control);
  reject_stranded_commands(runtime, *control);
  if (quit_seen && may_leave(*control)) quit_application(runtime.state, runtime.sdl.window, {});
}

void apply_local_control_orders(Runtime& runtime, u64 tick) {
  LocalControlState* control = runtime.local_control.get();
  if (!control) return;
  sync_local_control_match(runtime);
  for (u32 done = 0; done < commands_per_turn; ++done) {
    const QueuedCommand* command = control->commands.oldest(Lane::gameplay);
    if (!command) break;
    finish_oldest(*control, Lane::gameplay, tick,
                  session_takes(runtime, *control, *command)
                      ? attempt([&] { return control->adapter.apply(command->request.params); })
                      : session_gone());
  }
  // The sync above gave the server the clock's tick; this gives it the one that the orders were
  // applied for.
  control->server.set_context(control->epoch, tick);
}

}  // namespace zq::app
