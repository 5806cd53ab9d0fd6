// Sheet layout: what a full-window sheet shows before the game's own pictures are there, as a list of things to paint.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "ui/display-layout/layout-mapping.h"
#include "ui/display-layout/match-layout.h"
#include "ui/game-files/control.h"

namespace zq::ui::game_files {

using display_layout::Point;
using display_layout::Rect;

struct Viewport {
  i32 width = 0, height = 0;  // pixels
  f32 scale = 1;              // pixels to a point, in which sizes are given
  // Pixels at the edges that bars of the system or round corners may hide.
  i32 inset_left = 0, inset_top = 0, inset_right = 0, inset_bottom = 0;

  bool operator==(const Viewport&) const = default;
};

struct Colour {
  u8 red = 0, green = 0, blue = 0;

  bool operator==(const Colour&) const = default;
};

namespace colour {
inline constexpr Colour line{0x3A, 0x40, 0x37}, row{0x23, 0x27, 0x21};
inline constexpr Colour light{0xE8, 0xEA, 0xE4}, muted{0x9A, 0xA0, 0x94}, soft{0xC9, 0xCD, 0xBF};
inline constexpr Colour green{0x9C, 0xCC, 0x3C}, amber{0xE8, 0xB4, 0x4C}, red{0xE0, 0x6C, 0x5C};
inline constexpr Colour on_primary{0x10, 0x12, 0x0D};
}  // namespace colour

enum class Glyph : u8 {
  none,
  folder,
  device,
  disk,
  clock,
  warning,
  check,
  cross,
  minus,
  info,
  stop,
  play,
  bin,
  again,
  plus,
  file,
  mark  // of the program
};

enum class ItemRole : u8 {
  header,
  mark,
  header_text,
  version,
  title,
  text,
  panel,
  icon,
  banner,
  row,
  divider,
  toggle,
  primary_button,
  secondary_button,
  danger_button,
  progress_track,
  progress_fill,
  progress_busy,
  scrim,  // darkens what lies below
  sheet
};

struct Item {
  ItemRole role = ItemRole::text;
  Rect rect;
  std::vector<std::string> lines{};  // fitted and wrapped
  i32 text_size = 0;                 // pixels
  bool bold = false;
  Colour colour{};
  Glyph glyph = Glyph::none;
  i32 glyph_size = 0;  // pixels; 0: that of the text
  Control control{};   // what it is for, on the game-files screen
  bool enabled = true;
  bool on = false;  // toggles; icons with a frame
  bool focused = false, pressed = false;
  Rect clip{};  // where it may show; empty: everywhere
};

struct Layout {
  std::vector<Item> items;  // in painting order
  Rect scroll_view;         // empty when nothing scrolls
  i32 max_scroll = 0;       // points
  f32 scale = 1;
};

// How the text will be drawn. Without fonts it is estimated.
struct TextMeasure {
  std::function<i32(std::string_view text, i32 size, bool bold)> width;
  std::function<i32(i32 size, bool bold)> line_height;
};

}  // namespace zq::ui::game_files
