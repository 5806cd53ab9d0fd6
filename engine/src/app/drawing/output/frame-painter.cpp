#include "app/drawing/output/frame-painter.h"

#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/native/native-view.h"

namespace zq::app {

FramePainter frame_painter(const Runtime& runtime) {
  if (metal_active(runtime)) return FramePainter::native_view;
  if (!accelerated_presentation(runtime)) return FramePainter::processor;
  return full_presentation(runtime) ? FramePainter::card : FramePainter::processor_and_card;
}

}  // namespace zq::app
