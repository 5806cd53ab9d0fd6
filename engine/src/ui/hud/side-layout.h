// Side layout: where a side's column and bars show amounts and texts, in pixels of the 640 by 480 picture.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::ui::hud {

struct HudRect {
  i32 x = 0, y = 0, w = 0, h = 0;
  bool operator==(const HudRect&) const = default;
};

// As the game has it where its side data says nothing.
struct SideLayout {
  u8 metal_colour = 224, energy_colour = 208;
  HudRect metal_bar, energy_bar;
  HudRect metal_number{278, 18}, metal_maximum{341, 1}, metal_zero{215, 1};
  HudRect metal_produced{358, 5}, metal_consumed{358, 17};
  HudRect energy_number{529, 18}, energy_maximum{595, 1}, energy_zero{468, 1};
  HudRect energy_produced{609, 5}, energy_consumed{609, 17};
  HudRect unit_name{245, 452, 0, 8}, damage_bar{200, 463, 90, 2};
  HudRect unit_metal_make{350, 458, 0, 8}, unit_metal_use{350, 468, 0, 8};
  HudRect unit_energy_make{400, 458, 0, 8}, unit_energy_use{400, 468, 0, 8};
  HudRect logo{132, 455, 21, 21}, mission_text{385, 449, 16, 2};
  HudRect second_unit_name{555, 452, 1, 9}, second_damage_bar{510, 463, 91, 3};
  HudRect name{132, 452, 11, 9}, description{132, 465, 11, 8};
};

// Reads what the side data file says of a side. False when it doesn't know it; then the layout stays as it was.
bool parse_side_layout(std::string_view side_data, u32 side, SideLayout& layout);

// The columns of a bar: filled up to the amount, with a mark at a level below `marker_limit`.
struct TroughColumns {
  bool filled = false;
  i32 fill_end = 0;
  bool marked = false;
  i32 marker = 0;
};
TroughColumns trough_columns(f64 amount, f64 maximum, f64 marker, f64 marker_limit, i32 first, i32 last);

// The next of the numbers that glide towards `target`.
i64 ease_toward(i64 target, i64 current);

}  // namespace zq::ui::hud
