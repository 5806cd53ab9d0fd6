/*
 * Describes the end of a match as parts of a phone menu, in coordinates of the 640 by 480 canvas.
 * add_scores and head_with_outcome add to a menu that the caller has built, while
 * menu_of_won_mission starts its own and has head_with_outcome give it the heading.
 */
#include "app/screens/frontend/pictures/phone-end.h"

#include <algorithm>

#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "ui/campaign/score-drawing.h"

namespace zq::app {

using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;

void add_scores(const EndgameState& endgame, PhoneMenu& menu) {
  constexpr i32 names = 18;
  if (endgame.scores.empty()) return;
  const i32 columns = static_cast<i32>(endgame.scores.back().bars.size());
  // Column -1 stands before the bars, and its rectangle is also kept as the menu's names. Each
  // column reaches from 18 above the first row to the foot of the last.
  for (i32 column = -1; column < columns; ++column) {
    const Rect32 first = ui::campaign::score_place(0, column),
                 last = ui::campaign::score_place(endgame.scores.size() - 1, column);
    menu.gadgets.push_back({first.left, first.top - names, last.right - first.left, last.bottom - first.top + names});
    if (column < 0) menu.names = menu.gadgets.back();
  }
}

void head_with_outcome(const EndgameState* endgame, bool presented, bool upright, PhoneMenu& menu) {
  constexpr i32 line_above = 10, title_foot = 54, foot = 72, margin = 20;
  if (!endgame || !presented) {  // the game's own title stands in the middle
    menu.heading = {canvas_width / 4, 0, canvas_width / 2, foot};
    return;
  }
  // A title that ends at 300 gives 320, one that ends at 630 stops at the canvas's 640. Upright,
  // the heading is never narrower than 400.
  const i32 width = std::min(endgame->presentation.title_end + margin, canvas_width);
  if (upright) {
    menu.heading = {0, 0, std::max(width, 400), foot};
  } else {
    menu.heading = {0, line_above, width, title_foot - line_above};
    menu.remark = {68, 50, 420, 20};
  }
}

PhoneMenu menu_of_won_mission(const EndgameState* endgame, bool presented, bool upright) {
  constexpr Rect sign{248, 112, 144, 144}, lines{155, 280, 330, 54}, go_on{155, 416, 330, 18};
  PhoneMenu menu;
  if (upright) {
    menu.gadgets = {sign, lines, go_on};
  } else {
    // Sideways the three become one part, from the sign's top at 112 to the last line's foot at
    // 434, so 322 high.
    menu.gadgets = {{lines.x, sign.y, lines.width, go_on.y + go_on.height - sign.y}};
  }
  head_with_outcome(endgame, presented, upright, menu);
  return menu;
}

}  // namespace zq::app
