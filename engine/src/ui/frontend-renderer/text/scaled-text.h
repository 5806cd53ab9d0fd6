// Scaled text: a line of a game's font in whole multiples of its size, as column, bars and messages write it.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "ui/frontend-renderer/text/game-text-drawing.h"

namespace zq::ui::frontend_renderer {

struct ScaledText {
  const formats::fnt::Font& font;
  std::string_view text;
  i32 scale = 1;
  std::optional<Rgb> ink = {};  // none: the font's own colours
  bool styled = true;           // outline fonts with their edge, shadow and background
  i32 most_percent = 100;       // of the font's size; outline fonts take the one that the player has chosen
};

// Colours of outline fonts keep to the palette. Answers where the pen stands.
i32 draw_scaled_text(present::world_renderer::Surface& surface, const ScaledText& line, i32 x, i32 y,
                     std::span<const u8> palette, const Rect32& clip);
i32 scaled_text_width(const ScaledText& line);

}  // namespace zq::ui::frontend_renderer
