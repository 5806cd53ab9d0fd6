// Dispatch: which handler answers a control request, and what must hold before it may.
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/menus/outcome.h"
#include "app/outside/control/control-state.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using namespace local_control;

// Works out whose receipt is wanted from the id and the client together, so one client's id finds
// nothing for another. A missing or non-integer command_id becomes 0 and gets the same refusal as
// a negative one.
Result look_up_receipt(LocalControlState& control, const Request& request) {
  const i64 id = integer_value(find(request.params, "command_id")).value_or(0);
  if (id <= 0) return failure("invalid_params", "command_id must be positive");
  const QueuedCommand* command = control.commands.find(static_cast<u64>(id), request.client_id);
  if (!command) return failure("unknown_command", "no retained command receipt for this client");
  // Reading the receipt counts only once the quit has been carried out. A read while the quit is
  // still queued doesn't let may_leave end the program early.
  if (command->id == control.quit.command_id && control.quit.quitting) control.quit.receipt_read = true;
  return success(command->receipt);
}

// Nothing is carried out here: the command is queued, and the client gets a receipt to ask for
// later. run_lifecycle_commands or apply_local_control_orders does the work.
Result admit(Runtime& runtime, LocalControlState& control, Lane lane, const Request& request) {
  if (current_extension_state(runtime) & (network_match | replaying)) {
    return failure("unsupported_session", "local mutation is unavailable in a shared game or recording");
  }
  const bool gameplay = lane == Lane::gameplay;
  if (gameplay && (!runtime.match || outcome_title_shown(runtime))) {
    return failure("no_session", "no unfinished local match accepts gameplay orders");
  }
  // The request's epoch has already been compared with control.epoch by handle_local_control. It
  // is compared again when the command runs, because the match may change in between.
  const QueuedCommand* command = control.commands.admit(lane, request, local_control_tick(runtime), control.epoch);
  if (!command) {
    return failure("queue_full", gameplay ? "gameplay command limit reached" : "lifecycle command limit reached");
  }
  // From now on handle_local_control refuses new work. finish_oldest clears the id again if the
  // quit fails.
  if (request.method == "instance.quit") control.quit.command_id = command->id;
  return success(command->receipt);
}

Result observe(Runtime& runtime, LocalControlState& control, const Request& request) {
  if (!runtime.match) return failure("no_session", "this observation requires a loaded match");
  // While another player is being viewed, no observation is answered, not even one about the local
  // player.
  if (runtime.match->world.viewing_player != runtime.match->world.local_player) {
    return failure("unsupported_viewpoint", "observations require the actual local player's viewpoint");
  }
  return control.adapter.query(request.method, request.params);
}

}  // namespace

Result shutting_down() { return failure("shutting_down", "the instance is finishing its accepted quit request"); }

Result handle_local_control(Runtime& runtime, const Request& request) {
  LocalControlState& control = runtime.local_control.make();
  const std::string& method = request.method;
  // These three are answered before the checks on quit and epoch. A client needs them to read its
  // quit receipt, and to learn the current epoch after a stale_epoch refusal.
  if (method == "commands.get") return look_up_receipt(control, request);
  if (method == "session.state") return success(local_control_session(runtime));
  if (method == "instance.hello") return success(local_control_hello(runtime));
  if (control.quit.command_id != 0) return shutting_down();

  if (method == "catalog.maps" || method == "catalog.campaigns") return local_control_catalog(runtime, request);
  if (method == "catalog.units") {
    return runtime.match ? control.adapter.query(method, request.params)
                         : failure("no_session", "unit definitions are available after a match loads");
  }
  // If a match ends while a client still holds epoch 4, the epoch is 5 by the time it asks, and
  // the request is refused before it can touch the new session.
  if (request.epoch != control.epoch) {
    return failure("stale_epoch", "refresh instance.hello or session.state before requesting this session");
  }

  if (workbench_method(method)) {
    return runtime.options.workbench
               ? local_control_workbench(runtime, request)
               : failure("unsupported_mode", "workbench requests need an instance started with --workbench");
  }
  if (method == "commands.submit") return admit(runtime, control, Lane::gameplay, request);
  if (lifecycle_method(method)) return admit(runtime, control, Lane::lifecycle, request);
  // A method that matched nothing above ends up here, so without a match even an unknown name is
  // answered with no_session.
  return observe(runtime, control, request);
}

}  // namespace zq::app
