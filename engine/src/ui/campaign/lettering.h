// Lettering of briefings and of the end of a match: which font, and in which colours.
#pragma once

#include <algorithm>

#include "ui/frontend-renderer/screen-resources.h"

namespace zq::ui::frontend_renderer {

inline std::array<u8, 256> one_colour(u8 colour) {  // in the place of all that a font has
  std::array<u8, 256> row;
  row.fill(colour);
  return row;
}

// The usual one where the game has no small one.
inline const formats::fnt::Font& small_font(const ScreenResources& screen) {
  const bool loaded =
      std::ranges::any_of(screen.label_font.glyphs, [](const auto& glyph) { return glyph.has_value(); });
  return loaded ? screen.label_font : screen.font;
}

}  // namespace zq::ui::frontend_renderer
