// Viewport: what the touch controls know of the window, and the lines along which they are placed.
#pragma once

#include "ui/touch/hud-controls.h"

namespace zq::ui::touch_hud {

// In pixels of the canvas.
struct Viewport {
  i32 width = 0, height = 0;
  f32 scale = 1;  // pixels to a point, with the size that the player wants for controls
  display_layout::Insets insets = {};
  bool phone = false, left_handed = false;
  // The game's own panels.
  i32 side_width = 0, top_bar_height = 0, bottom_bar_height = 0;
  i32 picture_right = 0;
  bool operator==(const Viewport&) const = default;

  f32 unit() const;  // `scale`, or what leaves room for all controls of a phone, and elsewhere for a ring
  i32 pt(f32 points) const;
  i32 centred(i32 from, i32 to, i32 size) const;  // where it begins; on whole points
  Rect safe_area() const;
  Rect field() const;  // the same beside the game's panels
  // Left becomes right, within the part of the window that the controls use. Nothing for right-handed players.
  Rect handed(const Rect& rect) const;
};
Viewport viewport_of(const display_layout::MatchLayout& layout, f32 control_scale, bool phone, bool left_handed);

// Of a phone, for right-handed players.
struct PhoneGeometry {
  i32 column_x = 0, column_right = 0;
  Rect pause, menu;
  i32 rail_x = 0, rail_top = 0;
  i32 strip_bottom = 0, below_banner = 0, bottom_row = 0;
};
PhoneGeometry phone_geometry(const Viewport& view, bool banner);

u8 rail_capacity(const Viewport& view);
Rect radial_area(const Viewport& view);  // where rings may lie

}  // namespace zq::ui::touch_hud
