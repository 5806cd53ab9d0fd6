// Focus glow: rings of light around the gadget that the keys operate.
#pragma once

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

// Six rings around a gadget, each fainter than the one inside it; nothing outside `panel`.
void draw_focus_glow(Surface& surface, const Rect32& gadget, const Rect32& panel, const PaletteBytes& palette,
                     std::span<const u8> light);

// On an enlarged picture the lines of a ring are of different thickness. This one is drawn over them, around `inside`,
// in the colour that the ring has above it.
struct LargePicture {
  std::span<u8> pixels;
  i32 width = 0, height = 0, channels = 3;
};
void draw_even_ring(const LargePicture& picture, const Rect32& inside, i32 thickness);

}  // namespace zq::ui::frontend_renderer
