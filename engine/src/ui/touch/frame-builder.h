// Frame builder: the pieces that the arrangements of the touch controls are made of.
#pragma once

#include "ui/touch/hud-layout.h"

namespace zq::ui::touch_hud {

// How a control fares when the frame is mirrored, and when a sheet or a ring opens over it.
enum class Anchor : u8 { free, fixed, banner, placement, sheet, ring };

// All is placed for a right-handed player.
struct FrameBuilder {
  const Viewport& view;
  const HudState& hud;
  Frame frame = {};
  std::array<Anchor, most_controls> anchors{};

  i32 pt(f32 points) const { return view.pt(points); }
  void add(Control control, const Rect& rect, Anchor anchor = Anchor::free, i32 item = 0);
  Rect share_of(const Rect& row, i32 index, i32 count) const;  // with gaps between them
  Rect bounds_of_overlapping(const Rect& rect) const;          // of the controls; empty when there are none

  // A chip for each group that has units, as many as fit from `row.x` in `row.width`. Answers where the next would be.
  i32 add_group_chips(const Rect& row, f32 chip_points, f32 gap_points);
  void add_banner(const Rect& rect);
  void add_placement(i32 x0, i32 x1, i32 x_max, i32 y_bottom);
  void set_overlay(i32 x0, i32 y0, i32 x1, i32 y1);  // and above the placement's button

  // Of the open sheet, if that is a menu: its size, with as many columns as the height of the room asks for.
  Rect menu_panel(i32 width, i32 height) const;
  void add_menu(Rect panel, i32 y_min, i32 y_max);
};

void arrange_phone(FrameBuilder& builder);
void arrange_tablet(FrameBuilder& builder);
void arrange_gamepad(FrameBuilder& builder);

}  // namespace zq::ui::touch_hud
