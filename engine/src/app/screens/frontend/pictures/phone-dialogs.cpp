/*
 * Turns dialogs into pieces, each a source rectangle in the drawn picture and a window rectangle
 * where the phone shows it. menu_of_dialog finds the parts of a dialog, and arrange_settings
 * places those of the settings when the phone is upright. match_dialog_pieces joins the two over a
 * match: it takes the settings before any other dialog, arranges them in points, and then scales
 * sources to the frame and windows to pixels.
 */
#include "app/screens/frontend/pictures/phone-dialogs.h"

#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/phone-panel.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/match-placement.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/engine-settings/dialog/dialog-geometry.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::app {

using ui::display_layout::MenuPiece;
using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;
namespace kinds = ui::gui_layout::kinds;

PhoneMenu menu_of_dialog(const ui::frontend_dialogs::Dialog& dialog) {
  const auto& resources = dialog.resources;
  const auto& panel = dialog.root().common;
  // A dialog that is not cut up becomes a single part, its whole panel.
  if (!cut_up_on_phones(dialog)) return menu_of_panel({panel.xpos, panel.ypos, panel.width, panel.height});
  const auto* live = dialog.live ? &dialog.live->panel : nullptr;
  auto layout = resources.layout;
  // Entry 0 is the panel itself. The live records share the layout's indices, and the sizes change
  // in a local copy.
  for (std::size_t i = 1; live && i < layout.size(); ++i) {  // buttons are as large as their pictures
    auto& at = layout[i].common;
    if (at.id == kinds::button) at.width = live->owner->records[i].width, at.height = live->owner->records[i].height;
  }
  for (auto& [at, fields] : layout)
    if (at.name == "RADAR") ++at.width, ++at.height;  // a saved map is a pixel smaller than its place
  PhoneMenu menu = menu_of(layout, {.font = resources.label_font, .panel = live}, {panel.xpos, panel.ypos},
                           {.screen = Screen::none,
                            .heading_width = panel.width,
                            .heading_height = 40,
                            .captions = 4,
                            .written_later = true});
  keep_inside(menu, {panel.xpos, panel.ypos, panel.width, panel.height});
  return menu;
}

std::vector<MenuPiece> arrange_settings(const ui::engine_settings::Dialog& dialog, const PhoneMenu& parts, i32 width,
                                        i32 height) {
  constexpr std::size_t all_parts = 5;  // the list, the page and three buttons; a question stands alone
  // The code below takes the parts by position, 0 to 4, so any other number of them goes to the
  // general arrangement, as does a phone held sideways.
  if (width >= height || parts.gadgets.size() != all_parts) return arrange_phone_menu(parts, width, height);
  constexpr i32 gap = 6, list_left = 7, list_top = 30, button_height = 36;
  const Rect &list = parts.gadgets[0], &page = parts.gadgets[1], &heading = *parts.heading;
  // Pixels of the picture per unit of the dialog's own geometry: a list 240 wide whose items
  // measure 120 gives 2.
  const f64 unit = f64{1.0 * list.width} / ui::engine_settings::dialog_list_item(dialog, dialog.page).width;
  const auto scaled = [](i32 length, f64 scale) { return static_cast<i32>(std::lround(length * scale)); };
  std::vector<MenuPiece> pieces;
  i32 y = 0;
  // Places a piece at the current y, keeps its proportions and returns its height: a source of 200
  // by 40 shown 100 wide is 20 high.
  const auto put = [&](const Rect& source, i32 x, i32 own_width) {
    const i32 own_height = source.height * own_width / source.width;
    pieces.push_back({source, {x, y, own_width, own_height}});
    return own_height;
  };
  y = put(heading, 0, std::min(width, heading.width));

  const auto pages = dialog_pages(dialog);
  // Rows are rounded up, so 7 pages need 4. What is free is the height without the heading, the
  // page at full width and two button rows of 42 each.
  const i32 buttons = 2 * (button_height + gap), rows = static_cast<i32>(pages.size() + 1) / 2,
            free = height - y - page.height * width / page.width - buttons, column = (width - 3 * gap) / 2;
  // Dividing by one row more leaves something for the three gaps: 200 free and 4 rows give rows of
  // 40, if finger_button allows it, and gaps of 13. When nothing is free, rows shrink to 1 and the
  // gaps to 0.
  const i32 row_height = std::clamp(free / (rows + 1), 1, ui::display_layout::finger_button),
            rest = std::max(0, free - rows * row_height) / 3;
  const i32 list_begins = y += rest;
  for (std::size_t i = 0; i < pages.size(); ++i) {
    const auto item = ui::engine_settings::dialog_list_item(dialog, pages[i]);
    const i32 place = static_cast<i32>(i);
    // The first column fills before the second: with 4 rows, page index 5 stands in row 1 of
    // column 1.
    y = list_begins + place % rows * row_height;
    put({list.x + scaled(item.x - list_left, unit), list.y + scaled(item.y - list_top, unit), list.width,
         scaled(item.height, unit)},
        gap + place / rows * (column + gap), column);
  }
  // Counted from the list's start, because the loop leaves y at the last item, which may stand
  // higher in the second column.
  y = list_begins + rows * row_height + rest;
  put(page, 0, width);

  // To restore all is nothing to hit by mistake: it has a row of its own.
  const auto width_of = [&](const Rect& button) {
    // As wide as a height of 36 makes it. A button that would be too wide is capped, and put then
    // makes it lower.
    return std::min(width - 2 * gap, button.width * button_height / button.height);
  };
  const Rect &restore = parts.gadgets[2], &cancel = parts.gadgets[3], &ok = parts.gadgets[4];
  // The buttons hang from the bottom edge, whatever the list and the page above them took.
  y = height - buttons;
  put(restore, gap, width_of(restore));
  y = height - buttons / 2;
  put(cancel, gap, width_of(cancel));
  put(ok, width - gap - width_of(ok), width_of(ok));
  return pieces;
}

std::vector<MenuPiece> match_dialog_pieces(Runtime& runtime) {
  const auto& layout = runtime.layout;
  if (runtime.state.screen != Screen::match || !layout.placed) return {};
  const std::optional<PhoneMenu> settings = settings_over_match_on_phone(runtime);
  std::optional<PhoneMenu> menu = settings;
  // The dereference needs a dialog to be open whenever match_dialogs_cut_up says yes.
  if (!menu && match_dialogs_cut_up(layout)) menu = menu_of_dialog(*ui::frontend_dialogs::dialog_top());
  if (!menu) return {};
  const Rect room = safe_area(layout);
  const auto scaled = [](i32 length, f64 scale) { return static_cast<i32>(std::lround(length * scale)); };
  // Arranging in points keeps sizes meant for fingers the same on every density: 1080 pixels at
  // density 3 are 360 points.
  const auto in_points = [&](i32 pixels) { return trunc_i32(pixels / layout.density); };
  const i32 width = in_points(room.width), height = in_points(room.height);
  auto pieces = settings ? arrange_settings(*engine_settings_dialog(runtime), *menu, width, height)
                         : arrange_phone_menu(*menu, width, height);
  for (auto& [source, window] : pieces) {
    const f64 finer = cut_up_frame_scale(layout), density = layout.density;
    source = {scaled(source.x, finer), scaled(source.y, finer), scaled(source.width, finer),
              scaled(source.height, finer)};
    // Back to pixels, and into the safe area: at density 3, a piece at point 10 begins 30 pixels
    // right of the room's edge.
    window = {room.x + scaled(window.x, density), room.y + scaled(window.y, density), scaled(window.width, density),
              scaled(window.height, density)};
  }
  return pieces;
}

}  // namespace zq::app
