// HUD layout: where the touch controls lie on a phone, on a tablet, and for a gamepad.
#pragma once

#include <span>

#include "ui/touch/hud-state.h"

namespace zq::ui::touch_hud {

inline constexpr std::size_t most_controls = 96, most_cells = 12;

// Where the game's own buttons are shown in a sheet.
struct Cells {
  std::array<Rect, most_cells> rects{};
  u8 count = 0;
  std::span<const Rect> all() const { return {rects.data(), count}; }
  bool operator==(const Cells&) const = default;
};

// What an arrangement doesn't have is empty.
struct Frame {
  std::array<ControlRect, most_controls> controls{};  // later ones lie on top
  u8 count = 0;
  Rect minimap, top_bar;  // for the game's own
  Rect hint, banner, tip, sheet, placement;
  Rect drawer_area;
  Cells drawer_cells, more_cells;
  Rect inner;    // for the game's panels
  Rect overlay;  // what is left for its messages

  std::span<const ControlRect> all() const { return {controls.data(), count}; }
  const ControlRect* find(Control control, u8 item = 0) const;
  bool operator==(const Frame&) const = default;
};

Frame lay_out(const Viewport& view, const HudState& hud);

// The control at the point, or the nearest within `slop` pixels. Outside an open sheet or ring that is `dismiss`.
std::optional<ControlRect> hit(const Frame& frame, Point point, i32 slop);
bool covers(const Frame& frame, Point point);  // what lies there is not the battlefield

}  // namespace zq::ui::touch_hud
