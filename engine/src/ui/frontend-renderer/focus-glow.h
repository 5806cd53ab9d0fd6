// Focus glow: rings of light around the gadget that the keys operate.
#pragma once

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

// Six rings around a gadget, each fainter than the one inside it; nothing outside `panel`.
void draw_focus_glow(Surface& surface, const Rect32& gadget, const Rect32& panel, const PaletteBytes& palette,
                     std::span<const u8> light);

}  // namespace zq::ui::frontend_renderer
