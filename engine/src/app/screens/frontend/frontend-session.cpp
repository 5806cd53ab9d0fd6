#include "app/screens/frontend/frontend-session.h"

#include "app/core/runtime/runtime.h"

namespace zq::app {

FrontendSession& frontend_session(Runtime& runtime) { return runtime.frontend.make(); }

void keep_player_skirmish_settings(Runtime& runtime) {
  FrontendSession& session = frontend_session(runtime);
  if (!session.kept_skirmish) session.kept_skirmish = session.skirmish;
}

}  // namespace zq::app
