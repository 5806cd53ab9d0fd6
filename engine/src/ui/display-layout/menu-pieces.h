// Menu pieces: a menu drawn for 640 by 480, cut up and put together again for a phone's window.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "ui/display-layout/match-layout.h"

namespace zq::ui::display_layout {

// What a finger needs, in points: the height of a button, and of a row among others in a list.
inline constexpr i32 finger_button = 44, finger_row = 32, finger_reach = 22;

// Both have the same proportions.
struct MenuPiece {
  Rect source;  // in the menu's picture
  Rect window;  // in points
};

struct PhoneMenu {
  std::vector<Rect> gadgets = {};    // what the player reads and presses
  std::optional<Rect> heading = {};  // above all else; it gets the room that is left
  std::optional<Rect> remark = {};   // of the heading, which sideways stands beside it, as large as it was
  bool captions = true;              // more may be written around the gadgets
  std::optional<Rect> names = {};    // one of the gadgets: those of a table's rows, which each part of it shows
  Rect panel = {0, 0, 640, 480};     // outside it lies something else
};

// Gadgets that touch or nearly touch stay together. All pieces have one scale, the largest with which they fit, except
// those that would be wider than the window.
std::vector<MenuPiece> arrange_phone_menu(const PhoneMenu& menu, i32 width, i32 height);

// From the window to the menu's picture, by the nearest piece.
struct MenuPoint {
  f32 x = 0, y = 0;
};
f32 distance_to(const MenuPiece& piece, MenuPoint on_window);  // 0 for a point on it
const MenuPiece* nearest_piece(std::span<const MenuPiece> pieces, MenuPoint on_window);
MenuPoint on_menu(const MenuPiece& piece, MenuPoint on_window);

}  // namespace zq::ui::display_layout
