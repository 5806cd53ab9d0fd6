// Where the settings' button and dialog lie on the canvas of a match.
#pragma once

#include "ui/display-layout/layout-mapping.h"

namespace zq::app {

inline constexpr i32 settings_button_size = 24;  // of the game's own picture
// Below "Resume" in the menu's column.
inline constexpr ui::display_layout::Rect settings_button{100, 455, settings_button_size, settings_button_size};

ui::display_layout::Rect safe_area(const ui::display_layout::MatchLayout& layout);  // the canvas without its insets

// A layout that is placed by regions has no column to keep clear of, but the rim of a phone's display.
ui::display_layout::Rect settings_button_rect(const ui::display_layout::MatchLayout& layout);
ui::display_layout::Rect settings_dialog_rect(const ui::display_layout::MatchLayout& layout);

// From where the dialog lies.
ui::display_layout::Point settings_dialog_point(const ui::display_layout::Rect& dialog, f32 x, f32 y);

}  // namespace zq::app
