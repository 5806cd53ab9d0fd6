// Side pages: where the gadgets of a page lie in the side column, and how much room the longest page needs.
#pragma once

#include "formats/gui-layout.h"
#include "ui/display-layout/match-layout.h"

namespace zq::ui::hud {

inline constexpr i32 plain_column_rows = 480;

// The gadget from which the others of a page are measured; null when there is none.
const gui_layout::Gadget* page_origin(const gui_layout::Layout& layout);
void place_in_side_panel(gui_layout::Layout& layout);  // from there to places in the column
i32 page_bottom_row(const gui_layout::Layout& layout, bool hidden_too);

// Draws the column smaller where its longest page would leave the window. Bars and battlefield stay.
void narrow_side_column(display_layout::MatchLayout& layout, i32 rows);

}  // namespace zq::ui::hud
