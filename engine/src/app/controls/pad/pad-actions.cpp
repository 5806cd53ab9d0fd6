#include "app/controls/pad/pad-actions.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/game-code-services.h"
#include "app/controls/input/frontend-pointer.h"
#include "app/controls/input/match-hotkeys.h"
#include "app/controls/pad/pad-motion.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/pad/pad-rings.h"
#include "app/controls/pad/quit-question.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/fingers/select-sheet.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/frontend/widgets/menu-widget-host.h"
#include "app/screens/settings/dialog-actions.h"
#include "base/scoped-value.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/multiplayer/screen-input.h"
#include "ui/touch/hud-texts.h"

namespace zq::app::pad_access {
namespace {

namespace touch = touch_dispatch_access;
using touch_hud::ActionClass;
using touch_hud::Latch;
using touch_hud::Sheet;

struct KeyAction {
  Action action;
  SDL_Keycode key;
  SDL_Keymod modifiers = SDL_KMOD_NONE;
};
constexpr KeyAction match_keys[] = {{Action::centre, SDLK_SPACE},
                                    {Action::stop, SDLK_S},
                                    {Action::next_unit, SDLK_N},
                                    {Action::reported_unit, SDLK_F3},
                                    {Action::game_menu, SDLK_F2},
                                    {Action::page_previous, SDLK_COMMA},
                                    {Action::page_next, SDLK_PERIOD},
                                    {Action::resources, SDLK_F4},
                                    {Action::pause, SDLK_PAUSE},
                                    {Action::console_key, SDLK_GRAVE},
                                    {Action::faster, SDLK_PLUS},
                                    {Action::slower, SDLK_MINUS},
                                    {Action::clear_messages, SDLK_F12},
                                    {Action::tab_key, SDLK_TAB},
                                    {Action::screenshot, SDLK_F9, SDL_KMOD_LCTRL},
                                    {Action::fire_orders, SDLK_F},
                                    {Action::move_orders, SDLK_V},
                                    {Action::cloak, SDLK_K},
                                    {Action::on_off, SDLK_X},
                                    {Action::self_destruct, SDLK_D, SDL_KMOD_LCTRL}};
constexpr KeyAction menu_keys[] = {{Action::menu_up, SDLK_UP},
                                   {Action::menu_down, SDLK_DOWN},
                                   {Action::menu_left, SDLK_LEFT},
                                   {Action::menu_right, SDLK_RIGHT},
                                   {Action::menu_next_field, SDLK_TAB},
                                   {Action::menu_previous_field, SDLK_TAB, SDL_KMOD_LSHIFT},
                                   {Action::menu_back, SDLK_ESCAPE},
                                   {Action::menu_enter, SDLK_RETURN},
                                   {Action::menu_settings, SDLK_COMMA, SDL_KMOD_LCTRL}};

void send_key(Runtime& runtime, SDL_Keycode key, SDL_Keymod modifiers = SDL_KMOD_NONE) {
  const base::ScopedValue held{touch_state(runtime).virtual_modifiers, u16{modifiers}};
  for (const bool down : {true, false}) {
    SDL_Event event = made_key_event(key, modifiers, down);
    event.key.which = pad_input_id;
    event.key.windowID = runtime.sdl.window ? SDL_GetWindowID(runtime.sdl.window) : 0;
    dispatch_made_event(runtime, event, pad_state(runtime).running);
  }
}

void press_key_of(Runtime& runtime, Action action) {
  for (const KeyAction& row : match_keys) {
    if (row.action == action) press_match_key(runtime, row.key, row.modifiers);
  }
  for (const KeyAction& row : menu_keys) {
    if (row.action == action) send_key(runtime, row.key, row.modifiers);
  }
}

// The grip of QUEUE is Shift for these keys.
void press_with_queue_grip(Runtime& runtime, SDL_Keycode key) {
  const bool shift = action_held(pad_state(runtime), Action::queue_latch);
  press_match_key(runtime, key, shift ? SDL_KMOD_LSHIFT : SDL_KMOD_NONE);
  if (shift) use_latch(runtime, ActionClass::order);
}

void clear(Runtime& runtime) {
  if (chat_open(runtime) || (runtime.sdl.window && SDL_TextInputActive(runtime.sdl.window))) {
    return send_key(runtime, SDLK_ESCAPE);
  }
  if (unit_info_open(runtime)) return press_unit_info_done(runtime);
  clear_or_cancel_match_command(runtime);
}

void select_same_type(Runtime& runtime) {
  const FramePoint at = sync_pointer(runtime);
  touch::move_pointer(runtime, at);
  const World& world = runtime.match->world;
  const u16 unit = pointer_state(runtime).cursor_unit;
  if (unit == 0 || world.units[unit].player_id != world.local_player) {
    return press_match_key(runtime, SDLK_Z, SDL_KMOD_LCTRL);
  }
  select_match_unit(runtime, at.x, at.y, 2);
  use_latch(runtime, ActionClass::selection);
}

// Where the list has several columns.
std::optional<u8> item_beside(Runtime& runtime, u8 focus, bool to_the_right) {
  const touch_hud::Frame& frame = touch_state(runtime).frame;
  const auto* from = frame.find(touch_hud::Control::menu_item, focus);
  std::optional<u8> beside;
  std::array<i32, 2> nearest{};
  for (const auto& item : frame.all()) {
    const i32 ahead = from ? (to_the_right ? 1 : -1) * (item.rect.x - from->rect.x) : 0;
    if (item.control != touch_hud::Control::menu_item || ahead <= 0) continue;
    const std::array way{ahead, std::abs(item.rect.y - from->rect.y)};
    if (beside && way >= nearest) continue;
    nearest = way;
    beside = item.item;
  }
  return beside;
}

// Round its column.
u8 item_along(Runtime& runtime, u8 focus, bool down) {
  const touch_hud::Frame& frame = touch_state(runtime).frame;
  const auto* from = frame.find(touch_hud::Control::menu_item, focus);
  constexpr i32 round = 100'000;
  u8 next = focus;
  i32 nearest = 2 * round;
  for (const auto& item : frame.all()) {
    if (item.control != touch_hud::Control::menu_item || !from || item.rect.x != from->rect.x) continue;
    const i32 ahead = (down ? 1 : -1) * (item.rect.y - from->rect.y), way = ahead > 0 ? ahead : ahead + round;
    if (ahead == 0 || way >= nearest) continue;
    nearest = way;
    next = item.item;
  }
  return next;
}

void sheet_action(Runtime& runtime, Action action) {
  touch_hud::HudState& hud = touch_state(runtime).hud;
  const auto focus = std::exchange(hud.sheet_focus, std::nullopt);
  if (hud.sheet != Sheet::select) {
    if (action != Action::select_sheet) return;
    touch::open_sheet(runtime, Sheet::select);
    hud.sheet_focus = u8{0};  // always, so that thumbs learn the way from there
  } else if (action == Action::sheet_previous || action == Action::sheet_next) {
    hud.sheet_focus = focus ? item_along(runtime, *focus, action == Action::sheet_next) : u8{0};
  } else if (action == Action::sheet_left || action == Action::sheet_right) {
    const auto beside = item_beside(runtime, focus.value_or(0), action == Action::sheet_right);
    if (!beside && action == Action::sheet_left) return touch::close_sheet(runtime, true);  // as it was opened
    hud.sheet_focus = beside ? beside : focus;
  } else if (action != Action::sheet_choose) {
    touch::close_sheet(runtime, true);
  } else if (focus) {
    touch::select_item(runtime, *focus);
  }
}

// Enter presses the usual button of a dialog or a screen wherever the focus is, and Space the one that has it.
bool space_confirms(Runtime& runtime) {
  if (const auto* settings = engine_settings_dialog(runtime)) {
    return settings->focused != ui::engine_settings::control::none;
  }
  const auto* dialog = ui::frontend_dialogs::dialog_top();
  if (dialog ? dialog->on_typing != nullptr : !frontend_has_keyboard(runtime)) return false;
  const auto& layout = dialog ? dialog->resources.layout : frontend_view(runtime).resources.layout;
  const i32 focus = dialog ? dialog->focus : frontend_focus(runtime);
  return focus >= 0 && focus < std::ssize(layout) &&
         layout[static_cast<std::size_t>(focus)].common.id == ui::gui_layout::kinds::button;
}

void turn_wheel(Runtime& runtime, i32 step) {
  const FramePoint at = sync_pointer(runtime);
  SDL_Event event{};
  event.type = SDL_EVENT_MOUSE_WHEEL;
  event.wheel.timestamp = SDL_GetTicksNS();
  event.wheel.which = pad_input_id;
  event.wheel.y = static_cast<f32>(step);
  event.wheel.integer_y = step;
  event.wheel.mouse_x = at.x;
  event.wheel.mouse_y = at.y;
  dispatch_made_event(runtime, event, pad_state(runtime).running);
}

void act_in_match(Runtime& runtime, PadButton button, Action action) {
  switch (action) {
    case Action::queue_latch:
    case Action::add_latch:
    case Action::queue_toggle:
    case Action::add_toggle:
      return press_latch(runtime, button, action);
    case Action::order_ring:
      return open_order_ring(runtime, button);
    case Action::build_ring:
      return open_build_ring(runtime, button);
    case Action::ring_arm:
    case Action::ring_give:
      return give_ring(runtime, action == Action::ring_arm, false);
    case Action::ring_close:
      return close_ring(runtime);
    case Action::ring_reduce:
      return reduce_ring(runtime);
    case Action::follow:
      if (!action_held(pad_state(runtime), Action::queue_latch)) return touch::switch_following(runtime);
      return press_with_queue_grip(runtime, SDLK_T);
    case Action::info:
      return press_with_queue_grip(runtime, SDLK_F1);
    case Action::clear:
      return clear(runtime);
    case Action::same_type:
      return select_same_type(runtime);
    case Action::commander:
      return touch::select_commander(runtime);
    case Action::select_sheet:
    case Action::sheet_choose:
    case Action::sheet_close:
    case Action::sheet_left:
    case Action::sheet_right:
      return sheet_action(runtime, action);
    case Action::chat:
      return press_chat(runtime);
    case Action::centre:
      return place_pointer(runtime, touch::battlefield_centre(runtime.layout));  // on whom the view comes to
    case Action::h_or_back_tab:
      return keeps_running_inactive(runtime) ? press_match_key(runtime, SDLK_H)
                                             : press_match_key(runtime, SDLK_TAB, SDL_KMOD_LSHIFT);
    case Action::self_destruct:
      return play_haptic(runtime, Haptic::tap);
    case Action::minimap:
      return minimap(runtime, true);
    default:
      return;
  }
}

bool briefing_has_pages(Runtime& runtime) {
  return runtime.state.screen == Screen::briefing && frontend_has_keyboard(runtime) &&
         campaign_state(runtime).briefing.pager.more() != ui::campaign::MoreLabel::none;
}

// Its button only goes forward, and round.
void turn_help_page(Runtime& runtime, bool back) {
  constexpr i32 pages = 3;
  for (i32 turns = back ? pages - 1 : 1; turns > 0; --turns) {
    ui::frontend_dialogs::dialog_click(screen_context(runtime), "Page");
  }
}

bool turn_menu_page(Runtime& runtime, Action action) {
  const bool back = action == Action::menu_previous_field;
  if (!back && action != Action::menu_next_field) return false;
  // Without a second page a briefing keeps its frame where it is, on what begins the mission.
  if (!menu_has_pages(runtime)) return runtime.state.screen == Screen::briefing && frontend_has_keyboard(runtime);
  leave_pointer(runtime);
  if (help_shown()) {
    turn_help_page(runtime, back);
  } else if (!engine_settings_dialog(runtime)) {
    turn_briefing_page(runtime, back);
  } else {
    send_key(runtime, SDLK_TAB, back ? SDL_KMOD_LCTRL | SDL_KMOD_LSHIFT : SDL_KMOD_LCTRL);
  }
  return true;
}

// The right button of the mouse on the button in the frame: it steps back what the left one steps on.
bool order_click_in_frame(Runtime& runtime) {
  if (pad_state(runtime).pointed || !frontend_has_keyboard(runtime) || touch::dialog_takes_input(runtime)) return false;
  const auto focus = static_cast<std::size_t>(std::max(frontend_focus(runtime), 0));
  if (focus > 0 && frontend_gadget_pressable(runtime, focus)) press_frontend_button(runtime, focus, true);
  return true;
}

// On a player's metal or energy in the skirmish's setup, A and LT go on while they are held.
bool steps_amount(Runtime& runtime, Action action) {
  if ((action != Action::menu_confirm && action != Action::order_click) || pad_state(runtime).pointed ||
      runtime.state.screen != Screen::skirmish || !frontend_has_keyboard(runtime) ||
      touch::dialog_takes_input(runtime)) {
    return false;
  }
  const i32 focus = frontend_focus(runtime);
  if (focus < 0) return false;
  const std::string& name = frontend_view(runtime).resources.layout[static_cast<std::size_t>(focus)].common.name;
  return name.starts_with("Metal") || name.starts_with("Energy");
}

bool repeats(Action action) {
  return action == Action::sheet_previous || action == Action::sheet_next ||
         (action >= Action::menu_up && action <= Action::menu_right);
}

void step_while_held(Runtime& runtime, PadButton button, Action action) {
  menu_step(runtime, action);
  pad_state(runtime).menu_repeat.press(now_ms(runtime));  // the time that the step took does not count
  pad_state(runtime).repeat_button = button;
}

// In a match the briefing has no such button, and the others begin nothing.
bool begins_mission(Runtime& runtime, Action action) {
  if (runtime.state.screen != Screen::briefing || !frontend_has_keyboard(runtime)) return false;
  const auto* start = widget(runtime, "Start");
  if (!start || action == Action::menu_enter) return start != nullptr;
  const FrontendView& view = frontend_view(runtime);
  const std::size_t none = 0, focus = static_cast<std::size_t>(std::max(frontend_focus(runtime), 0)),
                    pressed = action == Action::click ? view.hovered_gadget.value_or(none) : focus;
  return pressed == none || &view.resources.layout[pressed] == start;
}

// Who presses on and on since the last battle doesn't mean to begin a mission that he has not read of. Whoever stops
// for a moment, or still presses after a while, has seen where he is.
bool presses_on(const PadState& state, u64 before, u64 now) {
  constexpr u64 pause = 2000, a_while = 6000;
  const bool loaded_meanwhile = state.screen != Screen::briefing;
  return loaded_meanwhile || now < std::min(std::max(before, state.screen_since) + pause, state.screen_since + a_while);
}

bool restrictions_open() {
  const auto& host = ui::frontend_multiplayer::multiplayer_host();
  return multiplayer_showing(host) && host.side == ui::frontend_multiplayer::SidePanel::restrictions;
}

}  // namespace

void act_press(Runtime& runtime, PadButton button, Action action) {
  if (match_suspended(runtime)) return;
  if (steps_amount(runtime, action)) return step_while_held(runtime, button, action);
  const bool confirms = action == Action::click || action == Action::menu_confirm;
  const bool goes_on = confirms || action == Action::menu_enter;
  const u64 now = now_ms(runtime), before = std::exchange(pad_state(runtime).confirmed_at, goes_on ? now : 0);
  if (goes_on && begins_mission(runtime, action) && presses_on(pad_state(runtime), before, now)) return;
  if (confirms && ask_before_quitting(runtime)) return;
  if (action == Action::click && chat_open(runtime)) return press_chat(runtime);
  if (action == Action::order_click && order_click_in_frame(runtime)) return;
  if (action == Action::click || action == Action::order_click) {
    return pointer_button(runtime, action == Action::click, true);
  }
  if (action == Action::menu_confirm) {
    leave_pointer(runtime);
    return send_key(runtime, space_confirms(runtime) ? SDLK_SPACE : SDLK_RETURN);
  }
  if (turn_menu_page(runtime, action)) return;
  if (action == Action::menu_enter && restrictions_open())
    return static_cast<void>(ui::frontend_multiplayer::multiplayer_click("OK"));
  // The button that opened the match's menu closes it, and what lies over it first.
  if (action == Action::menu_enter && match_menu_shown(runtime) && !engine_settings_dialog(runtime))
    action = ingame_menu_column_shown(runtime) ? Action::game_menu : Action::menu_back;
  if (in_match(runtime)) act_in_match(runtime, button, action);
  repeats(action) ? step_while_held(runtime, button, action) : menu_step(runtime, action);
}

void act_release(Runtime& runtime, PadButton button, Action action) {
  if (match_suspended(runtime)) close_ring(runtime);
  if (action == Action::click || action == Action::order_click) pointer_button(runtime, action == Action::click, false);
  if (action == Action::order_ring || action == Action::build_ring) release_ring(runtime, button);
  if (action == Action::minimap) minimap(runtime, false);
}

void press_latch(Runtime& runtime, PadButton button, Action action) {
  const bool adds = action == Action::add_latch || action == Action::add_toggle;
  const Latch latch = adds ? Latch::add : pointer_on_build_button(runtime) ? Latch::times_five : Latch::queue;
  touch_hud::Latches& latches = touch_state(runtime).hud.latches;
  const u64 now = now_ms(runtime);
  latches.press(latch, now);
  if (action == Action::add_toggle || action == Action::queue_toggle) {
    latches.release(latch, now, pad_settings(runtime).hold_ms);
  } else {
    pad_state(runtime)[button].latch = latch;
  }
  refresh_pointer_modifiers(runtime);
}

void leave_pointer(Runtime& runtime) {
  pad_state(runtime).pointed = false;
  runtime.state.leave_pointer();
}

void menu_step(Runtime& runtime, Action action) {
  if (steps_amount(runtime, action))
    return press_frontend_button(runtime, static_cast<std::size_t>(frontend_focus(runtime)),
                                 action == Action::order_click);
  if (action == Action::sheet_previous || action == Action::sheet_next) return sheet_action(runtime, action);
  if (action == Action::scroll_up || action == Action::scroll_down) {
    return turn_wheel(runtime, action == Action::scroll_up ? 1 : -1);
  }
  if ((action >= Action::menu_up && action <= Action::menu_previous_field) || action == Action::menu_settings)
    leave_pointer(runtime);
  press_key_of(runtime, action);
}

bool menu_has_pages(Runtime& runtime) {
  return help_shown() || engine_settings_dialog(runtime) || briefing_has_pages(runtime);
}

bool menu_keeps_changes(Runtime& runtime) { return engine_settings_dialog(runtime) || restrictions_open(); }

bool menu_steps_sideways(Runtime& runtime) {
  const auto* settings = engine_settings_dialog(runtime);
  return settings && !confirms_by_click(runtime) && ui::engine_settings::steps_sideways_only(*settings);
}

bool stands_behind_list(Runtime& runtime) {
  namespace multiplayer = ui::frontend_multiplayer;
  if (engine_settings_dialog(runtime)) return false;
  if (multiplayer::multiplayer_showing()) {
    multiplayer::Panel& panel = multiplayer::multiplayer_top_panel();
    const auto* focus = panel_at(panel, panel.focus);
    return focus && focus->kind == multiplayer::ControlType::button &&
           std::ranges::any_of(panel.controls, [](const multiplayer::Control& control) {
             return control.kind == multiplayer::ControlType::list && control.active && control.name != "OUTPUT";
           });
  }
  namespace kinds = ui::gui_layout::kinds;
  const auto* dialog = ui::frontend_dialogs::dialog_top();
  if (!dialog && !frontend_has_keyboard(runtime)) return false;
  const auto& layout = dialog ? dialog->resources.layout : frontend_view(runtime).resources.layout;
  const i32 focus = dialog ? dialog->focus : frontend_focus(runtime);
  return focus > 0 && focus < std::ssize(layout) &&
         layout[static_cast<std::size_t>(focus)].common.id == kinds::button &&
         std::ranges::any_of(
             layout, [](const auto& gadget) { return gadget.common.id == kinds::list_box && gadget.common.active; });
}

bool confirms_by_click(Runtime& runtime) {
  if (!pad_state(runtime).pointed) return false;
  if (const auto* settings = engine_settings_dialog(runtime)) {
    return settings->hovered != ui::engine_settings::control::none;
  }
  if (const auto* dialog = ui::frontend_dialogs::dialog_top()) return dialog->live && dialog->live->panel.hovered >= 0;
  namespace multiplayer = ui::frontend_multiplayer;
  if (multiplayer::multiplayer_showing())
    return multiplayer::control_at(multiplayer::multiplayer_host(), trunc_i32(runtime.state.pointer_x),
                                   trunc_i32(runtime.state.pointer_y)) >= 0;
  return runtime.match ? hud_page(runtime).hovered.has_value() : frontend_view(runtime).hovered_gadget.has_value();
}

bool match_suspended(Runtime& runtime) { return in_match(runtime) && net_input_suspended(runtime); }

}  // namespace zq::app::pad_access
