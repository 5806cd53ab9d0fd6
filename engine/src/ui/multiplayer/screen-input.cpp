/*
 * Turns pointer, wheel, key and text events into presses, scrolls and edits on the topmost panel.
 * screen_event is the way in, and an answerable message takes the events before any panel does. A
 * press is set in the panel and then given to multiplayer_handle_press, which may replace that
 * panel, so its controls must not be used afterwards. host.hold and host.held_control carry a
 * press from button down to button up, while tick_held_slider keeps a held slider working between
 * events.
 */
#include "ui/multiplayer/screen-input.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "base/ascii.h"
#include "present/text/game-text.h"
#include "ui/screens/screen-registry.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using app::ScreenInput, app::ScreenInputKind;

// Exactly 400 apart is already too slow.
constexpr u32 double_click_ms = 400;

// Ask again after a press, as the topmost panel may have changed.
LoadedPanel& top(ScreenHost& host) { return host.side == SidePanel::none ? host.main : host.over; }

// Null unless the focus is on an active control of that kind. type_text and erase_letter use the
// focus unchecked and rely on this test in their callers.
Control* focused(Panel& panel, ControlType kind) {
  Control* control = panel_at(panel, panel.focus);
  return control && control->active && control->kind == kind ? control : nullptr;
}

// The panel may be another afterwards.
bool press(ScreenHost& host, i32 index, u8 value = left_button) {
  // A refused press never reaches the screen's handler.
  if (!panel_press(top(host).panel, index, value)) return false;
  multiplayer_handle_press(host);
  return true;
}

void list_changed(ScreenHost& host) {
  Panel& panel = top(host).panel;
  if (host.side == SidePanel::map_choice) mapselect_preview(host.lobby, host.map_choice, panel);
  if (host.side == SidePanel::restrictions) restrict_follow_list(host.lobby, host.restrictions, panel);
  if (host.side == SidePanel::none && host.screen == MultiplayerScreen::game_list)
    game_list_refresh_join(host.lobby, host.connect, panel);
}

void notify_slider(ScreenHost& host, i32 index) {
  Panel& panel = top(host).panel;
  const Control* bar = panel_at(panel, index);
  // Slider calls pass their result on unchecked; one that names no control ends here.
  if (!bar) return;
  // The group is brought into step before anyone is told of the change. A callback goes before
  // press_on_change, and only one of them runs.
  panel_sync_group(panel, index);
  if (bar->on_change) return bar->on_change(panel, host.lobby);
  if (bar->press_on_change) press(host, index);
}

// The index must be valid, which click has checked. Clicks at 1000 and 1300 on a new row first
// select it, then press the list, as 300 is below 400. A single click on a row already selected
// does nothing more.
void click_list(ScreenHost& host, i32 index, i32 y, bool again) {
  Panel& panel = top(host).panel;
  if (panel_at(panel, index)->name == "OUTPUT") return;  // the chat keeps the keyboard
  const ListPress result = panel_press_list(panel, index, y);
  if (result == ListPress::other_row) list_changed(host);
  if (result == ListPress::same_row && again) press(host, index);
}

bool click(ScreenHost& host, i32 index, i32 y, u8 value) {
  Panel& panel = top(host).panel;
  const Control* control = panel_at(panel, index);
  const u32 now = milliseconds(host.lobby);
  // Both values are replaced before the control is checked, so a refused click counts as the last
  // one too. The unsigned difference survives a wrap of the clock: 100 after 4294967196 gives 200.
  const bool same = std::exchange(host.last_pressed, index) == index;
  const bool soon = now - std::exchange(host.last_press_ms, now) < double_click_ms;
  if (!control || control->grayed || !control->active) return false;
  switch (control->kind) {
    case ControlType::list:
      click_list(host, index, y, same && soon);
      return true;
    case ControlType::text_box:
      panel.focus = index;
      return true;
    case ControlType::scroll_bar:
    // Scroll bars are served on button down through slider_press, so the release is no click.
    case ControlType::label:
      return false;
    default:
      return press(host, index, value);
  }
}

void turn_wheel(ScreenHost& host, i32 index, i32 rows) {
  Panel& panel = top(host).panel;
  // In the restrictions panel the wheel turns DESCLIST wherever the pointer is.
  Control* control = panel_at(panel, host.side == SidePanel::restrictions ? panel_find(panel, "DESCLIST") : index);
  if (!control) return;
  // The control may not be the one under the pointer, so its index is worked out from its place in
  // the array.
  index = static_cast<i32>(control - panel.controls.data());
  // Over a scroll bar that shares a group with a list, the wheel scrolls the list. A bar without
  // one is stepped itself.
  const i32 list = control->kind == ControlType::list ? index : panel_group_member(panel, index, ControlType::list);
  if (list >= 0) {
    if (panel_scroll_list(panel, list, rows) && host.side == SidePanel::restrictions) list_changed(host);
  } else if (control->kind == ControlType::scroll_bar && !control->grayed &&
             scroll_step(slider_bar(*control), rows < 0)) {
    notify_slider(host, index);
  }
}

void pointer_event(ScreenHost& host, const ScreenInput& input) {
  Panel& panel = top(host).panel;
  // Panel coordinates: x 300 on a panel placed at 100 becomes 200.
  const i32 x = trunc_i32(input.x, 0) - top(host).x, y = trunc_i32(input.y, 0) - top(host).y,
            hit = panel_hit(panel, x, y);
  if (input.kind == ScreenInputKind::motion) return scroll_move(host.hold, x, y);
  if (input.kind == ScreenInputKind::wheel)
    return input.wheel != 0 ? turn_wheel(host, hit, input.wheel > 0 ? -1 : 1) : void();
  if (input.kind == ScreenInputKind::button_down) {
    // Remembered so that the release counts as a click only over the same control. A change of
    // panel in between clears it.
    host.held_control = hit;
    return notify_slider(host, slider_press(panel, host.hold, hit, x, y, lobby_now(host.lobby)));
  }
  const i32 held = std::exchange(host.held_control, -1);
  // A held slider takes the whole release. While dragging, the final position is applied before it
  // is let go, and no click follows.
  if (host.hold.holder >= 0) {
    scroll_move(host.hold, x, y);
    if (host.hold.dragging) tick_held_slider(host);
    return notify_slider(host, slider_release(panel, host.hold, x, y));
  }
  if (hit == held) click(host, hit, y, input.button == SDL_BUTTON_RIGHT ? right_button : left_button);
}

void type_text(Panel& panel, std::string_view utf8) {
  Control& box = *panel_at(panel, panel.focus);
  const std::string text = present::encode_game_text(utf8, present::game_text_settings().utf8);
  // A positive value of the box is its limit, though never above max_control_text; otherwise that
  // maximum alone holds.
  const std::size_t longest =
      box.value > 0 ? std::min<std::size_t>(static_cast<std::size_t>(box.value), max_control_text) : max_control_text;
  // One control character rejects the whole text. The cast keeps bytes above 127 from counting as
  // negative: 233 would be -23 where char is signed.
  if (std::ranges::any_of(text, [](char c) { return static_cast<u8>(c) < ' '; })) return;
  // The joined text is cut, so the limit covers what was there before.
  box.text = netgame::cut_chat(box.text + text, longest);
}

void erase_letter(Panel& panel) {
  std::string& text = panel_at(panel, panel.focus)->text;
  if (text.empty()) return;
  // A UTF-8 letter can take several bytes and goes as a whole; otherwise a letter is one byte.
  text.resize(present::game_text_settings().utf8 ? present::last_character_start(text) : text.size() - 1);
}

void step_list(ScreenHost& host, bool down) {
  Panel& panel = top(host).panel;
  if (focused(panel, ControlType::list) && panel_step_list(panel, panel.focus, down)) list_changed(host);
}

void press_quick_key(ScreenHost& host, i32 key) {
  Panel& panel = top(host).panel;
  // Control 0 is not tried. An inactive or grayed button is passed over, so a later one with the
  // same key can still answer.
  for (i32 index = 1; const Control* control = panel_at(panel, index); ++index) {
    const bool answers =
        control->kind == ControlType::button && control->quick_key && base::lower(control->quick_key) == key;
    if (!answers || !control->active || control->grayed) continue;
    // Set before the press, which may open a screen with a focused text box; the same key's text
    // event would otherwise be typed there. The next key down or key up clears it.
    host.swallow_text = true;
    press(host, index);
    return;
  }
}

void key_event(ScreenHost& host, const ScreenInput& input) {
  Panel& panel = top(host).panel;
  const Control* box = focused(panel, ControlType::text_box);
  switch (static_cast<SDL_Keycode>(input.key)) {
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
      press(host, panel.focus);
      return;
    case SDLK_ESCAPE:
      // The first name found in this order is pressed, and the rest are not tried even if it
      // refuses.
      for (const char* name : {"PREVMENU", "PREV", "CANCEL", "CHOICE2", "OK"}) {
        if (const i32 index = panel_find(panel, name); index >= 0) return void(press(host, index));
      }
      return;
    case SDLK_BACKSPACE:
      return box ? erase_letter(panel) : void();
    case SDLK_UP:
    case SDLK_DOWN:
      return step_list(host, input.key == static_cast<i32>(SDLK_DOWN));
    default:
      // No quick keys while a text box has the focus, or with Ctrl, Alt or the system key held.
      // Shift doesn't prevent them.
      if (!box && !(input.modifiers & (SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI))) press_quick_key(host, input.key);
  }
}

// The button's release answers, not its press, so no release is left over for the panel beneath.
bool answers_message(const ScreenInput& input) {
  const auto key = static_cast<SDL_Keycode>(input.key);
  return input.kind == ScreenInputKind::button_up ||
         (input.kind == ScreenInputKind::key_down &&
          (key == SDLK_RETURN || key == SDLK_KP_ENTER || key == SDLK_ESCAPE));
}

}  // namespace

i32 control_at(const ScreenHost& host, i32 x, i32 y) {
  const LoadedPanel& panel = host.side == SidePanel::none ? host.main : host.over;
  return panel_hit(panel.panel, x - panel.x, y - panel.y);
}

void screen_event(ScreenHost& host, const ScreenInput& input) {
  if (!multiplayer_showing(host)) return;
  // A message that tells of a wait doesn't hold events back; they go on to the panel.
  if (!host.message.empty() && !multiplayer_waits(host)) {
    if (answers_message(input)) host.message.clear();
    // Whatever was held is dropped, so a slider doesn't go on moving under the message.
    host.held_control = -1;
    return scroll_let_go(host.hold);
  }
  switch (input.kind) {
    case ScreenInputKind::key_down:
      host.swallow_text = false;
      return key_event(host, input);
    case ScreenInputKind::key_up:
      host.swallow_text = false;
      return;
    case ScreenInputKind::text:
      if (Panel& panel = top(host).panel; focused(panel, ControlType::text_box) && input.text && !host.swallow_text)
        type_text(panel, input.text);
      return;
    default:
      return pointer_event(host, input);
  }
}

void tick_held_slider(ScreenHost& host) {
  if (host.hold.holder >= 0) notify_slider(host, slider_hold_tick(top(host).panel, host.hold, lobby_now(host.lobby)));
}

bool multiplayer_click(std::string_view name, u8 press_value, ScreenHost& host) {
  if (!multiplayer_showing(host)) return false;
  // Unlike a real click, this one clears an answerable message and still reaches the control.
  if (!multiplayer_waits(host)) host.message.clear();
  const Control* control = panel_control(top(host).panel, name);
  // Only lists use the y, which lies two below the control's top edge. Two quick calls count as a
  // double click.
  return control && click(host, panel_find(top(host).panel, name), control->y + 2, press_value);
}

}  // namespace zq::ui::frontend_multiplayer
