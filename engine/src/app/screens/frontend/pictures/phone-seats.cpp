/*
 * Fits the screens on which players, seats or limits of units stand in rows to a phone.
 * heighten_skirmish changes the layout itself, so rectangles have to be read from it afterwards.
 * keep_players_together and keep_rows_of_units add to a menu that the caller has, and
 * menu_of_seats builds one from the layout alone. Gadgets are recognised by their names, directly
 * or through row_binding and seat_column.
 */
#include "app/screens/frontend/pictures/phone-seats.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "app/screens/frontend/pictures/panel-placement.h"
#include "ui/multiplayer/room/room-screen.h"
#include "ui/presentation/panels/panel-layouts.h"

namespace zq::app {
namespace {

using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;

bool of_player(const ui::gui_layout::Gadget& gadget) {
  return ui::frontend_renderer::row_binding(gadget.common.name).binding != ui::frontend_renderer::SkirmishBinding::none;
}

// Above the next gadget below it.
i32 room_below(const ui::gui_layout::Layout& layout, const ui::gui_layout::CommonFields& gadget) {
  const i32 foot = gadget.ypos + gadget.height;
  // With nothing below, the room reaches to the foot of the canvas. A gadget that begins above
  // this one's foot isn't counted, even if it reaches further down.
  i32 next = canvas_height;
  for (const auto& [at, fields] : layout) {
    const bool below = at.ypos >= foot && at.xpos < gadget.xpos + gadget.width && gadget.xpos < at.xpos + at.width;
    if (below) next = std::min<i32>(next, at.ypos);
  }
  return next - foot;
}

}  // namespace

// Has to run when the menu already holds its gadgets, since it replaces those beside the list by
// two large rectangles. Without a DESCLIST the menu stays as it is.
void keep_rows_of_units(const ui::gui_layout::Layout& layout, PhoneMenu& menu) {
  constexpr i32 longest_name = 134, line = 8;
  const auto list = std::ranges::find(layout, "DESCLIST", [](const auto& gadget) { return gadget.common.name; });
  if (list == layout.end()) return;
  const auto& names = list->common;
  const i32 top = names.ypos, foot = top + names.height, names_end = names.xpos + longest_name;
  i32 left = names.xpos, from = canvas_width, to = 0;
  // One pass both removes and measures. With names from 20 on, names_end is 154: a gadget at 160
  // widens the right part, one at 10 moves the left part's edge to 10. What only touches the
  // list's top or foot stays in the menu.
  std::erase_if(menu.gadgets, [&](const Rect& gadget) {
    if (gadget.y + gadget.height <= top || gadget.y >= foot) return false;
    const bool behind = gadget.x >= names_end;
    if (behind) from = std::min(from, gadget.x), to = std::max(to, gadget.x + gadget.width);
    if (!behind) left = std::min(left, gadget.x);
    return true;
  });
  menu.heading = {0, 0, 400, top - line};
  menu.gadgets.push_back({left, top, names_end - left, foot - top});
  menu.gadgets.push_back({from, top, to - from, foot - top});
  constexpr i32 caption = 12;  // close above what a unit costs, and wider than a small figure
  for (const ui::gui_layout::Gadget& gadget : layout) {
    const auto& at = gadget.common;
    if (at.name == "METALTEXT" || at.name == "ENERGYTEXT")
      menu.gadgets.push_back({at.xpos, at.ypos - caption, at.width, at.height + caption});
  }
}

// Gadgets whose left edges are less than 10 apart make up one column, and those for PING, MEM and
// RES are passed over. Without any seats the menu is empty.
PhoneMenu menu_of_seats(const ui::gui_layout::Layout& layout, bool upright) {
  constexpr i32 gap = 10, short_name = 70;
  std::vector<Rect> columns;
  Rect back;
  for (const ui::gui_layout::Gadget& gadget : layout) {
    const auto& at = gadget.common;
    if (at.name == "PREVMENU") back = {at.xpos, at.ypos, at.width, at.height};
    const auto name = ui::frontend_multiplayer::seat_column(at.name);
    if (name.empty() || name == "PING" || name == "MEM" || name == "RES") continue;
    const auto column =
        std::ranges::find_if(columns, [&](const Rect& other) { return std::abs(other.x - at.xpos) < gap; });
    if (column == columns.end()) {
      columns.push_back({at.xpos, at.ypos, at.width, at.height});
    } else {
      column->x = std::min<i32>(column->x, at.xpos);
      // The last gadget met sets the foot, so the layout has to name a column's rows from top to
      // bottom.
      column->height = at.ypos + at.height - column->y;
    }
  }
  if (columns.empty()) return {};
  // Nothing between them is to part them.
  std::ranges::sort(columns, {}, &Rect::x);
  // Columns at 20 and 150 make the first one 120 wide, which leaves the gap of 10. This needs them
  // sorted. All take top and height from the leftmost, and the last keeps its own width.
  for (std::size_t i = 1; i < columns.size(); ++i) {
    columns[i - 1].width = columns[i].x - gap - columns[i - 1].x;
    columns[i].y = columns[0].y, columns[i].height = columns[0].height;
  }
  PhoneMenu menu{.gadgets = columns};
  if (upright) menu.names = {columns[0].x, columns[0].y, short_name, columns[0].height};
  menu.gadgets.push_back(back);
  return menu;
}

void heighten_skirmish(ui::gui_layout::Layout& layout) {
  constexpr const char* buttons[] = {"Difficulty",    "Mapping",     "CommanderDeath",
                                     "StartLocation", "LineOfSight", "SelectMap"};
  for (auto& [at, fields] : layout) {
    constexpr i32 gap = 4, most = 9;
    if (std::ranges::find(buttons, at.name) == std::end(buttons)) continue;
    // Grows downwards only: 30 free pixels give 9 more, 10 give 6, and 4 or fewer give none.
    at.height = static_cast<i16>(at.height + std::clamp(room_below(layout, at) - gap, 0, most));
  }
  constexpr i32 gap = 10, most = 12;
  // The distance between two rows is taken from the first two players, and Player0 has to come
  // before Player1 in the layout. If Player1 is missing, the pitch is 0 and no row grows.
  i32 pitch = 0, first = 0;
  for (const auto& [at, fields] : layout) {
    if (at.name == "Player0") first = at.ypos;
    if (at.name == "Player1") pitch = at.ypos - first;
  }
  for (auto& gadget : layout) {
    auto& at = gadget.common;
    // With a pitch of 40, a gadget 20 high gets 10 more and starts 5 higher, so its middle stays
    // on the row.
    const i32 more = of_player(gadget) ? std::clamp(pitch - at.height - gap, 0, most) : 0;
    at.ypos = static_cast<i16>(at.ypos - more / 2), at.height = static_cast<i16>(at.height + more);
  }
}

// One rectangle around all gadgets of players. Whether they are active isn't asked, so it doesn't
// change with who plays.
void keep_players_together(const ui::gui_layout::Layout& layout, PhoneMenu& menu) {
  i32 left = canvas_width, top = canvas_height, right = 0, foot = 0;
  for (const auto& gadget : layout) {
    const auto& at = gadget.common;
    if (!of_player(gadget)) continue;
    left = std::min<i32>(left, at.xpos), right = std::max(right, at.xpos + at.width);
    top = std::min<i32>(top, at.ypos), foot = std::max(foot, at.ypos + at.height);
  }
  menu.gadgets.push_back({left, top, right - left, foot - top});
}

}  // namespace zq::app
