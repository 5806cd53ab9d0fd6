// The rows of the score screen: a player's colour and name, and the bars.
#pragma once

#include "ui/campaign/score-screen.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::campaign {

struct ScoreArt {
  const formats::fnt::Font& font;
  const frontend_renderer::PaletteBytes& palette;
  const formats::gaf::Sequence* logos = nullptr;  // a frame for each colour
};

void draw_score_rows(frontend_renderer::Surface& frame, const ScoreLayout& layout, const ScoreArt& art);

}  // namespace zq::ui::campaign
