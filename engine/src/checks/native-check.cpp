/*
 * Tells on standard output how far a start has come: the frame's size, the loaded gadgets and
 * sounds, the open screen with the dialogs over it, and whether movies are offered.
 */
#include "checks/native-check.h"

#include <cstdio>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/program/frame.h"
#include "app/screens/campaign/glamour.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/sound/sounds.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {

void report_native_check(Runtime& runtime) {
  const FrontendView& view = frontend_view(runtime);
  const Options& options = runtime.options;
  // Needs both options: without `skip_intro`, a snapshot path alone writes no picture here.
  if (options.skip_intro && !options.snapshot.empty()) write_ppm(options.snapshot, view.frame);
  std::printf("native check: %ux%u, %zu GUI gadgets, %zu registered sounds\n", view.frame.width, view.frame.height,
              view.resources.layout.size(), sounds(runtime).registry.size());
  std::printf("native check: %s open, %zu dialogs over it\n", std::string{screen_label(runtime.state.screen)}.c_str(),
              ui::frontend_dialogs::open_dialogs().size());
  std::printf("native check: the game offers %smovies\n", offers_movies() ? "" : "no ");
  // Standard output to a pipe or file is usually buffered in full, so flushing hands the lines
  // over at once.
  std::fflush(stdout);
}

}  // namespace zq::app
