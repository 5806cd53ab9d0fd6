// The rows of the score screen: a player's colour and name, and the bars.
#pragma once

#include "ui/campaign/score-screen.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::campaign {

struct ScoreArt {
  const formats::fnt::Font& font;
  const frontend_renderer::PaletteBytes& palette;
  std::span<const u8> interface_colours;  // their indices in it
  frontend_renderer::ColourRow name_colours;
  const formats::gaf::Sequence* logos = nullptr;  // a frame for each colour
};

// Where they lie on a screen of 640 x 480, the name in column -1.
Rect32 score_place(std::size_t row, i32 column);

void draw_score_rows(frontend_renderer::Surface& frame, const ScoreLayout& layout, const ScoreArt& art);

}  // namespace zq::ui::campaign
