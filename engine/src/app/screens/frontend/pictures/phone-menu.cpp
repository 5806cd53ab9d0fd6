/*
 * Cuts the menus' frame into pieces that a phone can show larger, and carries pointer positions
 * between the window and that frame. phone_menu_pieces decides: something that covers the menu
 * comes first, and otherwise menu_of_screen gathers the parts, which are then arranged for the
 * window's size. The two point functions ask for the pieces anew on each call, so they agree with
 * the current state. Between press and release, the view's held_piece keeps a drag on the piece
 * where it began.
 */
#include "app/screens/frontend/pictures/phone-menu.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

#include "app/core/runtime/runtime.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/screens/campaign/end-presentation.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/panel-placement.h"
#include "app/screens/frontend/pictures/phone-dialogs.h"
#include "app/screens/frontend/pictures/phone-end.h"
#include "app/screens/frontend/pictures/phone-panel.h"
#include "app/screens/frontend/pictures/phone-seats.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/menu-host.h"
#include "ui/campaign/presentation-briefing.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/display-layout/menu-in-line.h"
#include "ui/engine-settings/notices/notices.h"
#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/gadgets/gadget-kinds.h"
#include "ui/multiplayer/screen-drawing.h"
#include "ui/screens/screen-registry.h"
#include "ui/touch/hud-controls.h"

namespace zq::app {
namespace {

using ui::display_layout::MenuPiece;
using ui::display_layout::MenuPoint;
using ui::display_layout::PhoneMenu;
using ui::display_layout::Rect;
namespace kinds = ui::gui_layout::kinds;
namespace multiplayer = ui::frontend_multiplayer;

// Searched from the top. The row with Screen::none fits whatever came before it did not, so it has
// to stay last: a row below it would never be found.
constexpr DrawnPanel drawn[] = {
    {.screen = Screen::main_menu, .heading_width = 640, .heading_height = 480, .captions = 0},
    {.screen = Screen::single_player, .captions = 0},
    {.screen = Screen::briefing,
     .heading_height = 104,
     .sideways_heading = Rect{0, 38, 400, 48},
     .parted_sideways = true,
     .written_label = "MOREBAR"},
    {.screen = Screen::map_selection, .written_label = "DESCRIPTION"},
    {.screen = Screen::new_campaign, .parted_sideways = true, .in_line = true},
    {.screen = Screen::any_mission, .parted_sideways = true, .in_line = true},
    {.screen = Screen::skirmish,
     .heading_height = 56,
     .parted_sideways = true,
     .in_line = true,
     .written_label = "MapName"},
    {.screen = Screen::campaign_end, .parted_sideways = true},
    {.screen = Screen::load_game, .heading_width = 480, .captions = 4, .before_labels = 97, .parted_sideways = true},
    {.screen = multiplayer_screen, .heading_height = 50, .above_lists = 6, .parted_sideways = true},
    {.screen = Screen::none}};  // all others

const DrawnPanel& drawn_on(Screen screen) {
  // The result can be dereferenced unchecked because the last row matches any screen.
  return *std::ranges::find_if(
      drawn, [&](const DrawnPanel& row) { return row.screen == screen || row.screen == Screen::none; });
}

// Those of a scroll bar are no gadgets.
void add_arrows(Runtime& runtime, PhoneMenu& menu) {
  // The arrows come from the scroll bars instead of the layout, so they need the panel's origin
  // added here. A bar that is not active gets none.
  const auto* scrolls = frontend_scrolls(runtime);
  if (!scrolls) return;
  const auto origin = panel_origin(runtime);
  for (const auto& [gadget, bar] : scrolls->bars) {
    for (const auto& arrow : {bar.back, bar.forward}) {
      if (bar.active) menu.gadgets.push_back({origin.x + arrow.x, origin.y + arrow.y, arrow.width, arrow.height});
    }
  }
}

// A briefing's text and what turns its pages lie in one frame.
void keep_text_together(Runtime& runtime, bool upright, PhoneMenu& menu) {
  const auto& layout = frontend_view(runtime).resources.layout;
  const auto place = [&](std::string_view name) {
    const auto gadget = std::ranges::find(layout, name, [](const auto& g) { return g.common.name; });
    return gadget == layout.end() ? nullptr : &gadget->common;
  };
  // Both gadgets are needed; without either, the menu stays as it was.
  const auto *text = place("TextRegion"), *more = place("MOREBAR");
  if (!text || !more) return;
  if (shown_presentation(runtime)) {
    const auto frame = ui::campaign::presentation_briefing_frame(text->xpos, upright);
    menu.gadgets.push_back({frame.x, frame.y, frame.width, frame.height});
    menu.captions = false;  // they lie in the frame
    // The heading ends where the frame begins, or the same strip would be shown twice.
    if (menu.heading) menu.heading->height = std::min(menu.heading->height, frame.y);
  } else if (const i32 height = more->ypos + more->height - text->ypos; height > 0) {
    menu.gadgets.push_back({text->xpos, text->ypos, text->width, height});
  }
}

bool multiplayer_shown(Runtime& runtime) {
  return runtime.state.screen == multiplayer_screen && multiplayer::multiplayer_showing();
}

PhoneMenu menu_of_screen(Runtime& runtime, bool upright) {
  const DrawnPanel& screen = drawn_on(runtime.state.screen);
  if (multiplayer_shown(runtime)) {
    const auto& host = multiplayer::multiplayer_host();
    const auto layout = multiplayer::multiplayer_layout(host);
    const bool in_room =
        host.screen == multiplayer::MultiplayerScreen::battle_room && host.side == multiplayer::SidePanel::none;
    // Enlarged seats replace the battle room's whole menu, but only while no side panel is open.
    if (in_room && frontend_view(runtime).seats_enlarged) return menu_of_seats(layout, upright);
    // The multiplayer layout starts at the frame's corner, hence the empty origin.
    PhoneMenu menu = menu_of(layout, {host.main.resources.label_font}, {}, screen);
    if (host.side == multiplayer::SidePanel::restrictions) keep_rows_of_units(layout, menu);
    return menu;
  }
  const auto& resources = frontend_view(runtime).resources;
  const bool of_pack = shown_presentation(runtime) && runtime.state.screen != Screen::map_selection;
  const PanelLetters letters{resources.label_font, of_pack};
  // The steps below change this copy; the gadgets of the view keep their sizes.
  auto layout = phone_menu_layout(runtime);
  // A list has room for its bar while all of its rows fit, too, or everything would move with the rows.
  for (auto& [at, fields] : layout) {
    if (runtime.state.screen == Screen::load_game && at.name == "CAMPAIGN") at.active = 1;  // a skirmish has none
    if (at.id != kinds::list_box) continue;
    const Rect32 list = list_with_bar(frontend_scrolls(runtime), at);
    // The right and bottom edges belong to the list, hence the 1: from 100 to 219 it is 120 wide.
    at.width = static_cast<i16>(list.right + 1 - at.xpos), at.height = static_cast<i16>(list.bottom + 1 - at.ypos);
  }
  PhoneMenu menu = menu_of(layout, letters, panel_origin(runtime), screen);
  // On map selection plain_phone_menu has a value in each of its cases that can apply, so it is
  // dereferenced unchecked.
  if (runtime.state.screen == Screen::map_selection) keep_inside(menu, *plain_phone_menu(runtime));
  add_arrows(runtime, menu);
  if (const EndgameState* endgame = runtime.endgame.get(); endgame && runtime.state.screen == Screen::campaign_end)
    add_scores(*endgame, menu);
  if (runtime.state.screen == Screen::briefing) keep_text_together(runtime, upright, menu);
  if (runtime.state.screen == Screen::skirmish) keep_players_together(layout, menu);
  return menu;
}

bool shows_won_mission(Runtime& runtime) {
  const EndgameState* endgame = runtime.endgame.get();
  return runtime.state.screen == Screen::campaign_end && endgame && endgame->match &&
         endgame->step == EndgameStep::glamour;
}

// What covers a menu is shown alone.
std::optional<std::vector<MenuPiece>> pieces_of_cover(Runtime& runtime, i32 width, i32 height) {
  // The first cover found wins, so the order of the checks is the order of precedence: dialog,
  // notice, settings, won mission, multiplayer cover. No value means that nothing covers the menu
  // and the screen itself is to be parted.
  const auto arranged = [&](const PhoneMenu& menu) { return arrange_phone_menu(menu, width, height); };
  if (const auto* dialog = ui::frontend_dialogs::dialog_top()) return arranged(menu_of_dialog(*dialog));
  if (player_notice_shown(runtime.player_notices.get())) {
    // The notice is cut out of the middle of the canvas by size alone, with a margin of 4 on
    // either side.
    constexpr i32 notice_width = ui::engine_settings::notice_width + 8, notice_height = 400;
    return arranged(
        {{{(canvas_width - notice_width) / 2, (canvas_height - notice_height) / 2, notice_width, notice_height}}, {}});
  }
  if (const auto settings = settings_dialog_on_phone(runtime))
    return arrange_settings(*engine_settings_dialog(runtime), *settings, width, height);
  if (shows_won_mission(runtime))
    return arranged(menu_of_won_mission(runtime.endgame.get(), end_presentation_shown(runtime), width < height));
  if (!multiplayer_shown(runtime)) return std::nullopt;
  const auto cover = multiplayer::multiplayer_cover(multiplayer::multiplayer_host());
  return cover ? std::optional{arranged(menu_of_panel(*cover))} : std::nullopt;
}

// Who points close beside a piece means its edge. In the frame something else may lie there.
MenuPiece moved_under(MenuPiece piece, MenuPoint at) {
  // Shifts the window just far enough to contain the point: a piece from 100 with length 50,
  // pointed at 160.4, moves to 111 and ends at 161. The length must be at least 1, or the clamp's
  // bounds would cross.
  const auto reach = [](i32& start, i32 length, f32 to) {
    start = std::clamp(start, static_cast<i32>(std::ceil(to)) - length, static_cast<i32>(to));
  };
  reach(piece.window.x, piece.window.width, at.x);
  reach(piece.window.y, piece.window.height, at.y);
  return piece;
}

// A phone may show a gadget higher than it is.
MenuPoint on_gadget(Runtime& runtime, MenuPoint at) {
  if (runtime.state.screen != Screen::skirmish) return at;
  const auto shown = phone_menu_layout(runtime);
  const auto& layout = frontend_view(runtime).resources.layout;
  // Entry 0, the panel, is skipped, as it would catch each point. Both layouts have to keep the
  // same order, because they are paired by index.
  for (std::size_t i = 1; i < shown.size(); ++i) {
    const auto &high = shown[i].common, &real = layout[i].common;
    const auto inside = [](f32 value, i32 start, i32 length) {
      return value >= static_cast<f32>(start) && value < static_cast<f32>(start + length);
    };
    if (!high.active || !inside(at.x, high.xpos, high.width) || !inside(at.y, high.ypos, high.height)) continue;
    // Pulls the point into the real gadget: if that lies at 100 and is 16 high, a touch at 118 on
    // its taller picture becomes 115.
    return {at.x, std::clamp(at.y, static_cast<f32>(real.ypos), static_cast<f32>(real.ypos + real.height - 1))};
  }
  return at;
}

}  // namespace

bool phone_held_upright(SDL_Window* window) {
  // A missing window, or one whose size cannot be read, counts as not upright.
  int width = 0, height = 0;
  return window && SDL_GetWindowSize(window, &width, &height) && width < height &&
         ui::touch_hud::classify_device(width, height) == ui::touch_hud::DeviceClass::phone;
}

std::vector<MenuPiece> phone_menu_pieces(Runtime& runtime) {
  const Screen screen = runtime.state.screen;
  int width = 0, height = 0;
  // The order matters: SDL_GetWindowSize fills width and height before classify_device reads them,
  // and it is reached only with a window. An empty result means that the menu is not parted, and
  // the point functions then leave positions as they are.
  if (screen == Screen::match || screen == Screen::loading || !runtime.sdl.window || !runtime.sdl.renderer ||
      end_screen_battlefield_size(runtime.endgame.get(), runtime.state) ||
      !SDL_GetWindowSize(runtime.sdl.window, &width, &height) ||
      ui::touch_hud::classify_device(width, height) != ui::touch_hud::DeviceClass::phone) {
    return {};
  }
  // Has to come before the covers, which would otherwise cut up the won mission's screen.
  if (shows_won_mission(runtime) && !end_presentation_enabled(runtime)) return {};  // the campaign's own picture
  if (auto cover = pieces_of_cover(runtime, width, height)) return *std::move(cover);
  if (frame_owned_by_package(runtime) && !multiplayer_shown(runtime)) return {};
  // Sideways, a screen is parted only if its row says so. Map selection is the exception: its
  // panel is enlarged as one piece.
  if (width >= height && !drawn_on(screen).parted_sideways) {
    if (screen != Screen::map_selection) return {};
    const auto& panel = frontend_view(runtime).resources.layout.front().common;
    const auto at = panel_origin(runtime);
    return arrange_phone_menu(menu_of_panel({at.x, at.y, panel.width, panel.height}), width, height);
  }
  PhoneMenu menu = menu_of_screen(runtime, width < height);
  if (const auto& heading = drawn_on(screen).sideways_heading; heading && width >= height) menu.heading = heading;
  // Runs after menu_of_screen, because it replaces the heading found there.
  if (screen == Screen::campaign_end)
    head_with_outcome(runtime.endgame.get(), end_presentation_shown(runtime), width < height, menu);
  if (width < height && drawn_on(screen).in_line) return arrange_in_line(menu, width, height);
  auto pieces = arrange_phone_menu(menu, width, height);
  // Sideways, a crowded screen gains nothing by being parted.
  const bool small = !pieces.empty() && pieces[0].window.width < pieces[0].source.width * 19 / 20;
  // The first piece is the measure: a source 400 wide has to be shown at least 380 wide, or the
  // screen stays whole.
  if (width >= height && small) return {};
  return pieces;
}

std::optional<Rect> plain_phone_menu(Runtime& runtime) {
  // Asked in the order in which things cover each other, so the topmost decides. Without a dialog,
  // map panel or multiplayer cover, there is a value only if a presentation is shown whose frame
  // is plain.
  if (const auto* dialog = ui::frontend_dialogs::dialog_top()) {
    const auto& panel = dialog->root().common;
    return Rect{panel.xpos, panel.ypos, panel.width, panel.height};
  }
  if (runtime.state.screen == Screen::map_selection) {
    const auto& panel = frontend_view(runtime).resources.layout.front().common;
    const auto at = panel_origin(runtime);
    return Rect{at.x, at.y, panel.width, panel.height};
  }
  if (multiplayer_shown(runtime)) {
    if (const auto cover = multiplayer::multiplayer_cover(multiplayer::multiplayer_host())) return cover;
  }
  const auto* frame = shown_presentation(runtime);
  if (!frame || !frame->size().plain) return std::nullopt;
  const i32 top = runtime.state.screen == Screen::main_menu ? 300 : 0;  // above it is the title's picture
  // For the main menu this is the strip from 300 down, 180 high.
  return Rect{0, top, canvas_width, canvas_height - top};
}

ui::gui_layout::Layout phone_menu_layout(Runtime& runtime) {
  // Works on a copy. on_gadget pairs the result with the view's layout by index, so entries may
  // change here but must not be added, removed or reordered.
  auto layout = frontend_view(runtime).resources.layout;
  if (!presentation_panel_shown(runtime)) return layout;
  const Screen screen = runtime.state.screen;
  if (screen == Screen::skirmish) heighten_skirmish(layout);
  if (screen != Screen::new_campaign && screen != Screen::any_mission) return layout;
  for (auto& gadget : layout) {
    const bool below_its_picture = gadget.common.name == "Arm" || gadget.common.name == "Core";
    if (below_its_picture) gadget.common.active = 0;
  }
  return layout;
}

// Takes x and y in canvas units spread over the whole window and turns them into the place on the
// menu's frame that is shown there. Without pieces they stay unchanged and a held piece is
// forgotten.
void point_into_phone_menu(Runtime& runtime, u32 event_type, f32& x, f32& y) {
  std::optional<MenuPiece>& held = frontend_view(runtime).held_piece;
  const bool in_match = runtime.state.screen == Screen::match;
  const auto pieces = in_match ? match_dialog_pieces(runtime) : phone_menu_pieces(runtime);
  int width = canvas_width, height = canvas_height;
  if (pieces.empty() || (!in_match && !SDL_GetWindowSize(runtime.sdl.window, &width, &height))) return held.reset();
  // In a window 390 wide, x = 320 is at 195. In a match the pieces already lie on the canvas, so
  // width and height keep its size and the point stays as it is.
  const MenuPoint at{x * static_cast<f32>(width) / canvas_width, y * static_cast<f32>(height) / canvas_height};
  const bool down = event_type == SDL_EVENT_FINGER_DOWN || event_type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  const bool up = event_type == SDL_EVENT_FINGER_UP || event_type == SDL_EVENT_MOUSE_BUTTON_UP;
  const MenuPiece& nearest = *nearest_piece(pieces, at);
  // The windows of match pieces are in pixels, so the reach grows with the density there.
  const f64 reach = ui::display_layout::finger_reach * (in_match ? runtime.layout.density : 1);
  // A new press, or a pointer that holds nothing, must be close to a piece. Otherwise the point
  // goes far outside the frame, where it hits no gadget. A drag under way skips this test and may
  // stray.
  if ((!held || down) && distance_to(nearest, at) > reach) {
    constexpr f32 on_nothing = -10000;
    x = y = on_nothing;
    return held.reset();
  }
  // A drag stays with the piece it began on, even when it passes over others. The piece is kept as
  // moved at the press, so the point does not jump on the next motion.
  const MenuPiece piece = held && !down ? *held : moved_under(nearest, at);
  const MenuPoint point = in_match ? on_menu(piece, at) : on_gadget(runtime, on_menu(piece, at));
  x = point.x, y = point.y;
  // Stored by value, since the list of pieces ends with this call. A release is still translated
  // with the held piece before that is dropped.
  if (down) held = piece;
  if (up) held.reset();
}

// The way back, from the frame to canvas units over the window. The first piece whose source holds
// the point decides, and a point in none of them stays unchanged.
void point_out_of_phone_menu(Runtime& runtime, f32& x, f32& y) {
  const bool in_match = runtime.state.screen == Screen::match;
  int width = canvas_width, height = canvas_height;
  for (const MenuPiece& piece : in_match ? match_dialog_pieces(runtime) : phone_menu_pieces(runtime)) {
    const auto& [source, window] = piece;
    const f32 in_x = (x - static_cast<f32>(source.x)) / static_cast<f32>(source.width),
              in_y = (y - static_cast<f32>(source.y)) / static_cast<f32>(source.height);
    if (in_x < 0 || in_y < 0 || in_x >= 1 || in_y >= 1) continue;
    if (!in_match && !SDL_GetWindowSize(runtime.sdl.window, &width, &height)) continue;
    // With a source from 100, 200 wide, x = 150 is a quarter in. A window piece from 20, 320 wide,
    // puts that at 100, which in a window 400 wide is 160 on the canvas.
    x = (static_cast<f32>(window.x) + in_x * static_cast<f32>(window.width)) * canvas_width / static_cast<f32>(width);
    y = (static_cast<f32>(window.y) + in_y * static_cast<f32>(window.height)) * canvas_height /
        static_cast<f32>(height);
    return;
  }
}

}  // namespace zq::app
