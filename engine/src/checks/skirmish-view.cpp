/*
 * Starts a skirmish, lays it out at the resolution of the options and sets its zoom, in that
 * order, and can leave it again.
 */
#include "checks/skirmish-view.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/headless/headless-match.h"

namespace zq::app {

void start_skirmish_view(Runtime& runtime) {
  start_benchmark_skirmish(runtime);
  lay_out_match(runtime, runtime.options.resolution_width, runtime.options.resolution_height);
  set_match_zoom_from_options(runtime);
}

void leave_for_main_menu(Runtime& runtime) {
  // Called without a match, this only loads the menu.
  if (runtime.match) leave_match(runtime);
  load(runtime, Screen::main_menu);
}

}  // namespace zq::app
