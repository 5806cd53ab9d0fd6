/*
 * Gives access to the runtime's one front-end session, and exchanges the player's skirmish
 * settings with those of another game.
 */
#include "app/screens/frontend/frontend-session.h"

#include <utility>

#include "app/core/runtime/runtime.h"

namespace zq::app {

FrontendSession& frontend_session(Runtime& runtime) { return runtime.frontend.make(); }

void keep_player_skirmish_settings(FrontendSession& session) {
  const auto& preferences = session.preferences;
  // A later call must not overwrite the first copy, because the current settings may be another
  // game's by then.
  if (session.kept_skirmish) return;
  session.kept_skirmish = {session.skirmish, preferences.skirmish_rules, preferences.skirmish_location};
}

void swap_kept_skirmish(FrontendSession& session) {
  if (!session.kept_skirmish) return;
  std::swap(session.skirmish, session.kept_skirmish->settings);
  std::swap(session.preferences.skirmish_rules, session.kept_skirmish->rules);
  std::swap(session.preferences.skirmish_location, session.kept_skirmish->location);
}

}  // namespace zq::app
