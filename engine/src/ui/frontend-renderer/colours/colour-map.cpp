/*
 * Replaces each colour in an area by the palette colour that a table names for its nearest palette
 * entry. `use` has to come before `apply`, because it makes the slots in which `changed` keeps its
 * answers.
 */
#include "ui/frontend-renderer/colours/colour-map.h"

#include <algorithm>

#include "ui/frontend-renderer/text/text-recolouring.h"

namespace zq::ui::frontend_renderer {

void ColourMap::use(const PaletteBytes& palette, const Indices& indices) {
  if (!slots_.empty() && palette_ == palette && indices_ == indices) return;
  palette_ = palette;
  indices_ = indices;
  slots_.assign(4096, {});
}

void ColourMap::apply(Surface& surface, const Rect32& rect) {
  const Rect32 area = clip_to(surface, rect);
  // `changed` reads three bytes from here, so red, green and blue must lie side by side.
  recolour_text(surface, area, [this](Rgb colour) { return rgb_of(changed(&colour.red)); });
  for (i32 y = area.top; y <= area.bottom; ++y) {
    u8* row = &surface.pixels[static_cast<std::size_t>(y) * surface.width * 3];
    for (i32 x = area.left; x <= area.right; ++x) std::copy_n(changed(row + x * 3), 3, row + x * 3);
  }
}

const u8* ColourMap::changed(const u8* colour) {
  const u32 key = 1u << 24 | static_cast<u32>(colour[0] << 16 | colour[1] << 8 | colour[2]);
  // The top 12 bits of the product pick one of the 4096 slots. Two colours that share a slot
  // replace each other, which costs a new search but never gives a wrong answer.
  Slot& slot = slots_[key * 0x9E3779B1u >> 20];
  if (slot.key != key) slot = {key, indices_[nearest_index(palette_, colour)]};
  return &palette_[slot.index * std::size_t{4}];
}

}  // namespace zq::ui::frontend_renderer
