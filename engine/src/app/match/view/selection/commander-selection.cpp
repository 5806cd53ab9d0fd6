/*
 * Selects the player's commander, on request or after a respawn, brings the view to it, and tells
 * a defeated player about watching on. The match reaches this code through listeners that
 * bind_respawn_view fills with plain functions and the Runtime as their user pointer, so the
 * Runtime must outlive them. Both the respawn and the watcher listeners also reset what the radar
 * has shown as explored.
 */
#include "app/match/view/selection/commander-selection.h"

#include <exception>

#include "app/core/runtime/runtime.h"
#include "app/match/console/chat-line.h"
#include "app/match/setup/match-content.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/screen-packages.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/screens/screen-registry.h"
#include "view/selection.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace selection = sim::selection;
using sim::match_runtime::WatchNotice;

constexpr i32 message_width = 500;

Runtime& of(void* user) { return *static_cast<Runtime*>(user); }

selection::Hooks view_hooks(Runtime& runtime) {
  selection::Hooks hooks;
  hooks.user = &runtime;
  hooks.stop_tracking = [](void* user) { stop_match_tracking(of(user)); };
  // The last argument is ignored, so the view is centred in the same way whatever it says.
  hooks.center_view = [](void* user, const FixedVec3& position, bool) { center_camera_on(of(user), position); };
  return hooks;
}

void select_side_commander(void* user) {
  Runtime& runtime = of(user);
  // Done before the selection changes, or a command armed for the units before would still be
  // armed for the commander.
  reset_match_command(runtime);
  selection::find_commander(*runtime.view, true, view_hooks(runtime));
  adopt_selected_units(runtime);
}

// A match may end while the question is open.
void answer_watching(Runtime& runtime, bool keep) {
  if (!runtime.match) return;
  // The match is told of either answer, but only a yes goes on to the extension as an event.
  choose_continue_watching(*runtime.match, keep);
  if (!keep) return;
  call_hook_or_report(runtime.extension, &Extension::match_event, hook_error_report(runtime), runtime,
                      MatchEvent::watching);
}

void tell_watcher(void* user, WatchNotice notice) {
  Runtime& runtime = of(user);
  // Done for every notice, even one without a text, and once more when a postponed question is
  // asked.
  reset_sight_presentation(runtime, true);
  if (notice == WatchNotice::ask) {
    if (chat_open(runtime)) {  // the next letters of the line would answer
      // Closing the line calls this function again from the start, so the question waits once more
      // if another line is open by then.
      runtime.chat->when_closed = [user] { tell_watcher(user, WatchNotice::ask); };
      return;
    }
    try {
      ui::frontend_dialogs::open_continue_watching(screen_context(runtime),
                                                   [&runtime](bool keep) { answer_watching(runtime, keep); });
    } catch (const std::exception& error) {
      // If the dialog cannot be opened, the reason goes to the status line and no answer is given
      // to the match.
      runtime.state.status_text = error.what();
    }
    return;
  }
  // Stays null for a notice that has no text of its own, and then no message is shown.
  const char* text = nullptr;
  if (notice == WatchNotice::host_stays) {
    text = "You have been defeated.  You stay in the game as a watcher so that it goes on for the other players.";
  } else if (notice == WatchNotice::computers_need_this_machine) {
    text =
        "You are placed in watch mode because you are hosting AI players which are still alive.  If you exit, they "
        "will be terminated.";
  }
  if (text) show_frontend_message(runtime, translate_ui(text), message_width);
}

}  // namespace

void select_local_commander(Runtime& runtime) {
  if (!runtime.match || local_player_watches(runtime)) return;
  World& world = runtime.match->world;
  for (Unit& unit : player_units(world, world.players[world.local_player])) {
    // The first living commander found is taken. The old selection is cleared only after that, so
    // a player without one keeps the units that were selected.
    if (!lives(unit) || !sim::match_runtime::side_commander(world, unit)) continue;
    selection::clear_selection(world, {});
    unit.state_flags |= unit_state::selected;
    // The panel is emptied and marked for a refresh along with the selection, so that it does not
    // go on showing the unit before.
    runtime.view->panel_unit = 0;
    runtime.view->hud_flags |= hud_flag::refresh;
    runtime.state.status_text = "commander selected";
    return;
  }
}

void select_and_follow_commander(Runtime& runtime, bool add) {
  if (!runtime.match) return;
  auto& categories = match_content(runtime).categories;
  const auto* mask = data::defs::category_registry_find_or_add(categories, "CTRL_C");
  if (!mask) return;
  World& world = runtime.match->world;
  selection::apply_type_mask_selection(*runtime.view, mask->words, add, selection_hooks(runtime));
  const MatchCamera& camera = match_camera(runtime);
  // The world is given the unit that the camera tracks now, or none, before follow_commander works
  // on it. The result is read back from the same field, and tracking begins only if it holds a
  // unit.
  world.followed_unit = camera.tracking ? UnitRef{camera.tracked_unit} : no_unit;
  selection::follow_commander(world, categories);
  if (world.followed_unit) begin_match_tracking(runtime, world.followed_unit.index);
}

void bind_respawn_view(Runtime& runtime) {
  // Needs a match, as the pointer is not tested. The hooks lie in that match's own listeners, so a
  // new match has to be bound again.
  runtime.match->listeners->respawn_hooks = {&runtime, select_side_commander,
                                             [](void* user) { reset_sight_presentation(of(user), true); }};
  runtime.match->listeners->watcher_hook = {&runtime, tell_watcher};
}

}  // namespace zq::app
