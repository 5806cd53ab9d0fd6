// Colour map: what the tables of a palette make of every colour of a picture.
#pragma once

#include <vector>

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

// Keeps what it has found: pictures have few colours, and screens ask for the same ones frame after frame.
class ColourMap {
 public:
  using Indices = std::array<u8, 256>;

  void use(const PaletteBytes& palette, const Indices& indices);  // forgets only when something has changed
  void apply(Surface& surface, const Rect32& rect);

 private:
  const u8* changed(const u8* colour);

  struct Slot {
    u32 key = 0;  // the colour and a bit that is always set
    u8 index = 0;
  };
  PaletteBytes palette_{};
  Indices indices_{};
  std::vector<Slot> slots_;
};

}  // namespace zq::ui::frontend_renderer
