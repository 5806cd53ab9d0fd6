/*
 * Decides who draws a frame, from the runtime's present state and without changing it.
 * frame_painter asks for the metal view first and otherwise takes flat_painter's answer, which
 * moves from processor to card as acceleration is on and its tier is full.
 */
#include "app/drawing/output/frame-painter.h"

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"

namespace zq::app {

FramePainter frame_painter(const Runtime& runtime) {
  return metal_active(runtime) ? FramePainter::metal_view : flat_painter(runtime);
}

FramePainter flat_painter(const Runtime& runtime) {
  if (!accelerated_presentation(runtime)) return FramePainter::processor;
  return full_presentation(runtime) ? FramePainter::card : FramePainter::processor_and_card;
}

// A director or a set flat_drawings rules the metal view out even when its renderer is valid.
bool metal_active(const Runtime& runtime) {
  const MetalViewState* view = runtime.metal_view.get();
  if (!view || view->disabled || view->flat_drawings || runtime.director) return false;
  return view->state && view->state->renderer && view->state->renderer->valid();
}

bool accelerated_presentation(const Runtime& runtime) {
  const AcceleratedOutput* output = runtime.accelerated.get();
  return output && output->on() && !output->suspended && runtime.sdl.renderer && !runtime.options.headless_check;
}

bool full_presentation(const Runtime& runtime) {
  return accelerated_presentation(runtime) && runtime.accelerated.get()->tier == render_policy::RenderTier::full;
}

}  // namespace zq::app
