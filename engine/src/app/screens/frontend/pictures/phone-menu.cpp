#include "app/screens/frontend/pictures/phone-menu.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <optional>

#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/campaign/kept-battlefield.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/menu-host.h"
#include "ui/campaign/score-drawing.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/screens/screen-registry.h"
#include "ui/touch/hud-controls.h"

namespace zq::app {
namespace {

using ui::display_layout::MenuPiece;
using ui::display_layout::MenuPoint;
using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;
namespace kinds = ui::gui_layout::kinds;

constexpr i32 frame_width = 640, frame_height = 480;

bool can_be_read(const ui::gui_layout::CommonFields& gadget) {
  return gadget.active && (gadget.id <= kinds::hot_surface || gadget.id == kinds::image) && gadget.width > 0 &&
         gadget.height > 0;
}

// Labels have more room than most texts need.
i32 width_of(const ui::gui_layout::Gadget& gadget) {
  constexpr i32 widest_letter = 9;
  const auto* label = std::get_if<ui::gui_layout::LabelFields>(&gadget.fields);
  if (label && label->text.empty()) return 0;
  if (!label || (gadget.common.attribs & (ui::gui_layout::attrib::centre | ui::gui_layout::attrib::right)) != 0)
    return gadget.common.width;
  return std::min<i32>(gadget.common.width, static_cast<i32>(label->text.size()) * widest_letter);
}

// Who did what in a match that is over is no gadget. Above it stand the columns' names.
void add_scores(Runtime& runtime, PhoneMenu& menu) {
  constexpr i32 names = 18;
  const EndgameState* endgame = runtime.endgame.get();
  if (runtime.state.screen != Screen::campaign_end || !endgame || endgame->scores.empty()) return;
  const auto& last_bar = endgame->scores.back().bars;
  const Rect32 first = ui::campaign::score_place(0, -1),
               last = ui::campaign::score_place(endgame->scores.size() - 1, static_cast<i32>(last_bar.size()) - 1);
  menu.gadgets.push_back({first.left, first.top - names, last.right - first.left, last.bottom - first.top + names});
}

PhoneMenu menu_of_screen(Runtime& runtime) {
  const auto& layout = frontend_view(runtime).resources.layout;
  const PanelOrigin origin = panel_origin(runtime);
  constexpr i32 room_of_names = 97;  // left of what a saved game's list tells
  PhoneMenu menu;
  i32 top = frame_height;
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const auto& gadget = layout[i].common;
    const i32 width = width_of(layout[i]);
    if (!can_be_read(gadget) || width == 0) continue;
    const bool named = runtime.state.screen == Screen::load_game && gadget.id == kinds::label;
    const i32 before = named ? room_of_names : 0;
    menu.gadgets.push_back({origin.x + gadget.xpos - before, origin.y + gadget.ypos, width + before, gadget.height});
    top = std::min(top, menu.gadgets.back().y);
  }
  add_scores(runtime, menu);
  constexpr i32 least_heading = 24, widest_heading = 400, highest_heading = 64;
  const bool picture = runtime.state.screen == Screen::main_menu;          // with the game's name
  const bool whole = picture || runtime.state.screen == Screen::briefing;  // whose heading has more lines
  const i32 height = whole ? top : std::min(top - origin.y, highest_heading);
  if (height >= least_heading) menu.heading = {origin.x, origin.y, picture ? frame_width : widest_heading, height};
  return menu;
}

// What covers a menu is shown alone.
std::optional<PhoneMenu> menu_of_cover(Runtime& runtime) {
  if (const auto* dialog = ui::frontend_dialogs::dialog_top()) {
    const auto& panel = dialog->root().common;
    return PhoneMenu{{{panel.xpos, panel.ypos, panel.width, panel.height}}, {}};
  }
  if (player_notice_shown(runtime)) return PhoneMenu{{{116, 40, 408, 400}}, {}};
  return settings_dialog_on_phone(runtime);
}

}  // namespace

std::vector<MenuPiece> phone_menu_pieces(Runtime& runtime) {
  const Screen screen = runtime.state.screen;
  int width = 0, height = 0;
  if (screen == Screen::match || screen == Screen::loading || !runtime.sdl.window || !runtime.sdl.renderer ||
      end_screen_battlefield_size(runtime) || !SDL_GetWindowSize(runtime.sdl.window, &width, &height) ||
      ui::touch_hud::classify_device(width, height) != ui::touch_hud::DeviceClass::phone) {
    return {};
  }
  if (const auto cover = menu_of_cover(runtime)) return arrange_phone_menu(*cover, width, height);
  if (frame_owned_by_package(runtime)) return {};
  if (width >= height) {  // most menus fill it as a whole then
    if (screen != Screen::map_selection) return {};
    const auto& panel = frontend_view(runtime).resources.layout.front().common;
    const PanelOrigin at = panel_origin(runtime);
    return arrange_phone_menu(PhoneMenu{{{at.x, at.y, panel.width, panel.height}}, {}}, width, height);
  }
  return arrange_phone_menu(menu_of_screen(runtime), width, height);
}

void point_into_phone_menu(Runtime& runtime, u32 event_type, f32& x, f32& y) {
  std::optional<MenuPiece>& held = frontend_view(runtime).held_piece;
  const auto pieces = phone_menu_pieces(runtime);
  int width = 0, height = 0;
  if (pieces.empty() || !SDL_GetWindowSize(runtime.sdl.window, &width, &height)) return held.reset();
  const MenuPoint at{x * static_cast<f32>(width) / frame_width, y * static_cast<f32>(height) / frame_height};
  const bool down = event_type == SDL_EVENT_FINGER_DOWN || event_type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  const bool up = event_type == SDL_EVENT_FINGER_UP || event_type == SDL_EVENT_MOUSE_BUTTON_UP;
  const MenuPiece piece = held && !down ? *held : *nearest_piece(pieces, at);
  const MenuPoint point = on_menu(piece, at);
  x = point.x, y = point.y;
  if (down) held = piece;
  if (up) held.reset();
}

void point_out_of_phone_menu(Runtime& runtime, f32& x, f32& y) {
  int width = 0, height = 0;
  for (const MenuPiece& piece : phone_menu_pieces(runtime)) {
    const auto& [source, window] = piece;
    const f32 in_x = (x - static_cast<f32>(source.x)) / static_cast<f32>(source.width),
              in_y = (y - static_cast<f32>(source.y)) / static_cast<f32>(source.height);
    if (in_x < 0 || in_y < 0 || in_x >= 1 || in_y >= 1 || !SDL_GetWindowSize(runtime.sdl.window, &width, &height))
      continue;
    x = (static_cast<f32>(window.x) + in_x * static_cast<f32>(window.width)) * frame_width / static_cast<f32>(width);
    y = (static_cast<f32>(window.y) + in_y * static_cast<f32>(window.height)) * frame_height / static_cast<f32>(height);
    return;
  }
}

}  // namespace zq::app
