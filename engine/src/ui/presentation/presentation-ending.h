// Ending: the end of a match in high resolution, with its score or a short word on the mission.
#pragma once

#include <array>
#include <span>
#include <string>
#include <string_view>

#include "ui/campaign/score-screen.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/presentation-style.h"

namespace zq::ui::frontend_renderer {

// Rectangles are those of the 640 x 480 screen.
struct EndingScoreCell {
  SourceRect rect;
  i32 value = 0, maximum = 0;
  bool shown = false;
};

struct EndingScore {
  SourceRect rect;
  std::string name;
  u32 mark = 0;  // the player's, see `draw_player_mark`
  std::array<EndingScoreCell, campaign::score_columns> cells;
};

struct EndingPresentation {
  bool victory = false, campaign_complete = false;
  bool watched = false;          // and so neither won nor lost
  bool mission_summary = false;  // in place of the score
  u32 side = 0;
  std::string_view mission_name;
  std::span<const EndingScore> scores;  // ten at most
};

// `scrolls` may be null. Throws for sizes that can't be shown.
Surface render_presentation_end(const ScreenResources& screen, FontStack& fonts, const EndingPresentation& ending,
                                OutputSize output, std::span<const ButtonPresentation> buttons,
                                std::span<const ListPresentation> lists, const LayoutScrolls* scrolls);

}  // namespace zq::ui::frontend_renderer
