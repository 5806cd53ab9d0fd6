/*
 * Works the controls of the multiplayer screens by name, as a user's hands would. Each action
 * looks its control up on the topmost panel, turns the control's place in that panel into a point
 * on the screen, and sends synthetic clicks, keys or drags there; wheel turns go straight to the
 * screens' event handler. No state is kept here: the panel is read afresh from the shared screen
 * host on each call, so an action that opens or closes a panel changes where the next name is
 * looked up.
 */
#include "checks/network/multiplayer-hands.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <stdexcept>

#include "base/enum-rows.h"
#include "checks/synthetic-clicks.h"
#include "ui/multiplayer/screen-input.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using namespace ui::frontend_multiplayer;

const Control& usable(std::string_view name) {
  const Control* control = multiplayer_showing() ? panel_control(multiplayer_top_panel(), name) : nullptr;
  if (control && control->active && !control->grayed) return *control;
  throw std::runtime_error(std::string{name} +
                           (!control          ? " is not"
                            : control->active ? " is grayed"
                                              : " is hidden") +
                           " on the screen " + std::string{multiplayer_screen_name()});
}

// Controls are placed relative to their panel. With the open side panel at (100, 50), a control at
// (20, 30) lies at (120, 80); the main panel's origin counts only when no side panel is open.
MapPoint on_screen(i32 x, i32 y) {
  const ScreenHost& host = multiplayer_host();
  const LoadedPanel& top = host.side == SidePanel::none ? host.main : host.over;
  return {top.x + x, top.y + y};
}

}  // namespace

std::string_view multiplayer_screen_name() {
  constexpr base::EnumRow<MultiplayerScreen, std::string_view> screens[] = {
      {MultiplayerScreen::none, ""},
      {MultiplayerScreen::providers, "providers"},
      {MultiplayerScreen::game_list, "game_list"},
      {MultiplayerScreen::new_game, "new_game"},
      {MultiplayerScreen::battle_room, "battle_room"}};
  static_assert(base::rows_in_order(screens));
  constexpr base::EnumRow<SidePanel, std::string_view> panels[] = {{SidePanel::none, ""},
                                                                   {SidePanel::address, "address"},
                                                                   {SidePanel::rejection, "rejection"},
                                                                   {SidePanel::exit, "exit"},
                                                                   {SidePanel::timeout, "timeout"},
                                                                   {SidePanel::map_view, "map_view"},
                                                                   {SidePanel::map_choice, "map_choice"},
                                                                   {SidePanel::restrictions, "restrictions"}};
  static_assert(base::rows_in_order(panels));
  const ScreenHost& host = multiplayer_host();
  // A side panel's name wins over that of the screen beneath: the map choice over the battle room
  // answers "map_choice".
  return host.side == SidePanel::none ? base::said_of(screens, host.screen) : base::said_of(panels, host.side);
}

void click_multiplayer_control(Runtime& runtime, std::string_view name, bool right_button) {
  const Control& control = usable(name);
  const MapPoint at = on_screen(control.x + control.width / 2, control.y + control.height / 2);
  click_check_point(runtime, at, right_button ? SDL_BUTTON_RIGHT : SDL_BUTTON_LEFT);
}

void fill_multiplayer_field(Runtime& runtime, std::string_view name, const std::string& text) {
  click_multiplayer_control(runtime, name);
  // The length is taken once, before the first Backspace, so the count holds while the text
  // shrinks.
  for (std::size_t left = usable(name).text.size(); left > 0; --left) tap_check_key(runtime, SDLK_BACKSPACE);
  type_check_text(runtime, text.c_str());
}

void click_multiplayer_row(Runtime& runtime, std::string_view name, std::string_view text) {
  const Control& list = usable(name);
  // The first item that begins with the text is taken, so a short prefix must tell its row from
  // those above it.
  const auto found = std::ranges::find_if(list.items, [&](const std::string& item) { return item.starts_with(text); });
  if (found == list.items.end()) throw std::runtime_error(std::string{name} + " has no row " + std::string{text});
  const i32 row = static_cast<i32>(found - list.items.begin()), rows = list.height / list.row_pitch;
  const MapPoint corner = on_screen(list.x + 4, list.y + 4);
  ScreenInput wheel;
  wheel.kind = ScreenInputKind::wheel;
  wheel.x = static_cast<f32>(corner.x), wheel.y = static_cast<f32>(corner.y);
  // The list is read again after each turn, as the wheel moves top_row. With 6 rows in view, row 8
  // shows once top_row reaches 3. The bound on turns ends the loop for a list that doesn't scroll.
  for (std::size_t turns = 0; turns < list.items.size() && (row < list.top_row || row >= list.top_row + rows);
       ++turns) {
    wheel.wheel = row < list.top_row ? 1 : -1;
    screen_event(multiplayer_host(), wheel);
  }
  click_check_point(runtime, {corner.x, corner.y + (row - list.top_row) * list.row_pitch});
}

void drag_multiplayer_knob(Runtime& runtime, std::string_view name, i32 percent) {
  const ui::gui_input::ScrollBar bar = usable(name).scroll_bar;
  const Rect32 knob = scroll_knob_rect(bar);
  const MapPoint from = on_screen((knob.left + knob.right) / 2, (knob.top + knob.bottom) / 2);
  // On a scaled screen the pointer may come a pixel short, so it goes past an end, where the knob stops by itself.
  const i32 past_end = percent == 100 ? 4 : percent == 0 ? -4 : 0;
  // The knob's way is counted in pixels from where it stands: with a range of 101, a knob at 10
  // and 25 percent, it goes 100 * 25 / 100 - 10 = 15.
  const i32 way = (bar.range - 1) * percent / 100 - bar.knob_pos + past_end;
  const MapPoint to = bar.horizontal() ? MapPoint{from.x + way, from.y} : MapPoint{from.x, from.y + way};
  drag_check_pointer(runtime, from, to);
}

}  // namespace zq::app
