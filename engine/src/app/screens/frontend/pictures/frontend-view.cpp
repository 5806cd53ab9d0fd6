#include "app/screens/frontend/pictures/frontend-view.h"

#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "base/measures.h"
#include "ui/presentation/presentation-frame.h"

namespace zq::app {

FrontendView& frontend_view(Runtime& runtime) { return runtime.screen_view.make(); }

void dim_frontend(FrontendView& view) {
  ui::frontend_renderer::dim_behind_dialog(view.frame);
  view.dimmed = true;
}

u32 frontend_tick(const Runtime& runtime) {
  const FrontendView* view = runtime.screen_view.get();
  if (view && view->held_clock) return *view->held_clock;
  return static_cast<u32>(SDL_GetTicks() * ticks_a_second / 1000);
}

}  // namespace zq::app
