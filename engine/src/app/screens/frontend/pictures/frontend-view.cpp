/*
 * Makes the front end's view on demand, darkens its frame and tells its time in ticks.
 */
#include "app/screens/frontend/pictures/frontend-view.h"

#include <SDL3/SDL.h>

#include "app/core/runtime/runtime.h"
#include "base/measures.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::app {

FrontendView& frontend_view(Runtime& runtime) { return runtime.screen_view.make(); }

void dim_frontend(FrontendView& view) {
  constexpr ui::frontend_renderer::Colour almost_black{5, 6, 4};
  constexpr u32 weight = 159;
  const ui::frontend_renderer::SourceRect all{0, 0, static_cast<i32>(view.frame.width),
                                              static_cast<i32>(view.frame.height)};
  ui::frontend_renderer::blend_source_rect(view.frame, {}, all, almost_black, weight);
}

u32 frontend_tick(const Runtime& runtime) {
  const FrontendView* view = runtime.screen_view.get();
  if (view && view->held_clock) return *view->held_clock;
  // Multiplying before dividing keeps the parts of a second: 1500 milliseconds are 45 ticks, where
  // dividing first would give 30.
  return static_cast<u32>(SDL_GetTicks() * ticks_a_second / 1000);
}

}  // namespace zq::app
