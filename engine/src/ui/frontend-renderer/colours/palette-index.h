// Palette index: which colour of a palette is nearest to that of a pixel.
#pragma once

#include <vector>

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

// By the sum of differences, the first of equals. Remembers what it has found, until the palette changes.
class PaletteIndex {
 public:
  void use(const PaletteBytes& palette);
  u8 operator()(const u8* colour);
  const u8* colour(u8 index) const { return &palette_[index * std::size_t{4}]; }

 private:
  u8 nearest(const u8* colour) const;

  struct Slot {
    u32 key = 0;  // the colour and a bit that is always set
    u8 index = 0;
  };
  PaletteBytes palette_{};
  std::vector<Slot> slots_;
};

}  // namespace zq::ui::frontend_renderer
