#include "app/screens/settings/next-game.h"

#include "app/core/runtime/runtime.h"
#include "app/screens/settings/settings-state.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

u16& next_game_unit_limit(Runtime& runtime) {
  World* offered = call_hook_or_raise(runtime.extension, &Extension::frontend_game);
  return offered ? offered->units_per_player : engine_settings_state(runtime).unit_limit_of_run;
}

}  // namespace zq::app
