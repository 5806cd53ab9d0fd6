/*
 * Finds the nearest palette colour through a direct-mapped cache of 4096 slots; `use` has to run
 * before the first lookup, as it allocates the slots.
 */
#include "ui/frontend-renderer/colours/palette-index.h"

#include <cstdlib>

namespace zq::ui::frontend_renderer {

void PaletteIndex::use(const PaletteBytes& palette) {
  if (!slots_.empty() && palette_ == palette) return;
  palette_ = palette;
  slots_.assign(4096, {});
}

u8 PaletteIndex::operator()(const u8* colour) {
  const u32 key = 1u << 24 | static_cast<u32>(colour[0] << 16 | colour[1] << 8 | colour[2]);
  // The top 12 bits of the product choose the slot. Colours that share one replace each other,
  // which costs another search but can't return the wrong index.
  Slot& slot = slots_[key * 0x9E3779B1u >> 20];
  if (slot.key != key) slot = {key, nearest(colour)};
  return slot.index;
}

u8 PaletteIndex::nearest(const u8* colour) const {
  i32 least = INT32_MAX;
  std::size_t found = 0;
  for (std::size_t i = 0; i < 256 && least; ++i) {
    const u8* entry = &palette_[i * 4];
    const i32 difference =
        std::abs(entry[0] - colour[0]) + std::abs(entry[1] - colour[1]) + std::abs(entry[2] - colour[2]);
    if (difference < least) least = difference, found = i;
  }
  return static_cast<u8>(found);
}

}  // namespace zq::ui::frontend_renderer
