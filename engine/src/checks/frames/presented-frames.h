// Presented frames: what reaches the window, read back and held against what the processor composes.
#pragma once

#include <string_view>

#include "checks/frames/frame-comparison.h"

namespace zq::app {

class Runtime;

FramePicture presented_frame(Runtime&);  // draws one
FramePicture composed_frame(Runtime&);   // of the last drawing of the match

Area battlefield_area(const Runtime&);
Area pointer_square(const Runtime&);  // no comparison looks where the cursor may be
void move_check_pointer(Runtime&, f32 x, f32 y);
void park_pointer(Runtime&);  // in the canvas's last pixel

bool resize_check_window(Runtime&, i32 width, i32 height);  // false, with SDL's error, when it is refused
void set_check_zoom(Runtime&, f32 zoom);                    // at once
u16 first_local_unit(Runtime&);                             // 0: the player has none
present::world_renderer::ScreenPoint unit_on_canvas(Runtime&, u16 unit);

// Draws a frame. Throws std::runtime_error when it differs, and leaves both pictures in the folder; their names begin
// with `stem`, or else with the label.
FramePicture expect_presented_equals_composed(Runtime&, const std::filesystem::path& folder, std::string_view label,
                                              std::string_view stem = {});

}  // namespace zq::app
