#include "app/screens/frontend/pictures/phone-dialogs.h"

#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/phone-panel.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/match-placement.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/gadgets/gadget-kinds.h"

namespace zq::app {

using ui::display_layout::MenuPiece;
using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;
namespace kinds = ui::gui_layout::kinds;

PhoneMenu menu_of_dialog(const ui::frontend_dialogs::Dialog& dialog) {
  const auto& resources = dialog.resources;
  const auto& panel = dialog.root().common;
  if (!cut_up_on_phones(dialog)) return menu_of_panel({panel.xpos, panel.ypos, panel.width, panel.height});
  const auto* live = dialog.live ? &dialog.live->panel : nullptr;
  auto layout = resources.layout;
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

std::vector<MenuPiece> match_dialog_pieces(Runtime& runtime) {
  const auto& layout = runtime.layout;
  if (runtime.state.screen != Screen::match || !layout.placed) return {};
  std::optional<PhoneMenu> menu = settings_over_match_on_phone(runtime);
  if (!menu && match_dialogs_cut_up(layout)) menu = menu_of_dialog(*ui::frontend_dialogs::dialog_top());
  if (!menu) return {};
  const Rect room = safe_area(layout);
  const auto scaled = [](i32 length, f64 scale) { return static_cast<i32>(std::lround(length * scale)); };
  const auto in_points = [&](i32 pixels) { return trunc_i32(pixels / layout.density); };
  auto pieces = arrange_phone_menu(*menu, in_points(room.width), in_points(room.height));
  for (auto& [source, window] : pieces) {
    const f64 finer = cut_up_frame_scale(layout), density = layout.density;
    source = {scaled(source.x, finer), scaled(source.y, finer), scaled(source.width, finer),
              scaled(source.height, finer)};
    window = {room.x + scaled(window.x, density), room.y + scaled(window.y, density), scaled(window.width, density),
              scaled(window.height, density)};
  }
  return pieces;
}

}  // namespace zq::app
