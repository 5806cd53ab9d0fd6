#include "app/hud/build-tool.h"

#include "app/runtime/runtime.h"
#include "app/view/armed-commands.h"
#include "app/view/match-pointer-state.h"
#include "app/view/selected-units.h"
#include "sim/match-runtime/match.h"

namespace zq::app {

void place_pending_build(Runtime& runtime, f32 x, f32 y) {
  const u16 type = command_state(runtime).build_type;
  const auto ground = match_world_point(runtime, x, y);
  if (!runtime.match || type == 0 || !ground) return;
  for (const u16 unit : selected_local_ids(runtime)) {
    runtime.match->issue_mobile_build(unit, type, *ground, queueing(runtime), 0);
  }
  finish_issued_command(runtime);
}

}  // namespace zq::app
