/*
 * Turns screen input into presses of the top dialog's gadgets. `dialog_event` sorts the events:
 * pointer events and some keys pass through the dialog's live panel, which answers with the index
 * of an activated gadget, while Enter, Escape and quick keys can find a button in the layout
 * themselves. Both ways end in `activate`, which advances the button's stage and hands its name to
 * `answer_dialog`. An answer may close the dialog, so nothing here touches the dialog after
 * `activate`. While a dialog is open, events are reported as handled even when no gadget reacted.
 */
#include "ui/dialogs/dialog-input.h"

#include <SDL3/SDL.h>

#include "base/ascii.h"
#include "ui/dialogs/dialog-composition.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/gadgets/layout-input.h"
#include "ui/gadgets/panel-input.h"
#include "ui/gadgets/typed-keys.h"
#include "ui/screens/screen-registry.h"
#include "ui/services/clipboard.h"

namespace zq::ui::frontend_dialogs {
namespace {

using app::ScreenInput;
using app::ScreenInputKind;
using gui_layout::ButtonFields;

constexpr u16 shift_keys = 0x3, command_keys = 0xFC0;
using typed_key::enter, typed_key::escape, typed_key::space, typed_key::tab;
constexpr u8 left_button = 1;

// The character of the quick key that has just pressed a button must not reach a field of text.
char pressed_quick_key = 0;

// Entry 0 of the layout is the root, and -1 stands for no gadget, so both are refused. Gadgets
// that aren't buttons pass only in a panel, whose opener answers by name.
bool can_be_pressed(const Dialog& dialog, i32 index) {
  const auto& layout = dialog.resources.layout;
  if (index <= 0 || static_cast<std::size_t>(index) >= layout.size()) return false;
  const gui_layout::Gadget& gadget = layout[static_cast<std::size_t>(index)];
  const auto* button = std::get_if<ButtonFields>(&gadget.fields);
  return gadget.common.active && (button ? !button->grayedout : dialog.kind == DialogKind::panel);
}

void activate(const app::ScreenContext& context, Dialog& dialog, i32 index) {
  if (!can_be_pressed(dialog, index)) return;
  const gui_layout::Gadget& gadget = dialog.resources.layout[static_cast<std::size_t>(index)];
  // The stage is advanced before the answer because the answer may read it: the help dialog takes
  // its page number from the new stage of "Page".
  u8& stage = dialog.stages[static_cast<std::size_t>(index)];
  stage = static_cast<u8>(gui_input::released_button_stage(gadget, stage));
  const std::string name = gadget.common.name;  // the dialog may be gone afterwards
  answer_dialog(context, dialog, name);
}

// Where accented letters have their codes, gadgets have arrows and the like.
bool is_gadgets_own(i32 key) { return key >= 128 && key < 256; }

// As gadgets know it.
i32 gadget_key(i32 key, u16 modifiers) {
  using gui_input::ControlKey;
  using typed_key::delete_forward, typed_key::end, typed_key::home;
  // Asked before the switch, since the key of a paste combination would otherwise go on as an
  // ordinary letter.
  if (services::pastes(key, modifiers)) return gui_input::paste_key;
  switch (static_cast<SDL_Keycode>(key)) {
    case SDLK_LEFT:
      return static_cast<i32>(ControlKey::left);
    case SDLK_RIGHT:
      return static_cast<i32>(ControlKey::right);
    case SDLK_UP:
      return static_cast<i32>(ControlKey::up);
    case SDLK_DOWN:
      return static_cast<i32>(ControlKey::down);
    case SDLK_HOME:
      return home;
    case SDLK_END:
      return end;
    case SDLK_DELETE:
      return delete_forward;
    case SDLK_KP_ENTER:
      return enter;
    default:
      // A raw 233 becomes 0 here, which the panel's `take_key` also gives for an empty queue, so
      // it can't be mistaken for one of the gadgets' own codes.
      return is_gadgets_own(key) ? 0 : key;
  }
}

void point(const app::ScreenContext& context, Dialog& dialog, const ScreenInput& input) {
  const DialogHost& host = dialog_host();
  // Gadgets are laid out in unscaled units: at a scale of 2, a click at 300, 100 reaches the panel
  // as 150, 50.
  const f64 scale = host.layer_scale ? host.layer_scale(host.user, dialog) : 1.0;
  gui_input::PointerEvent event{trunc_i32(input.x / scale), trunc_i32(input.y / scale), 0, 0};
  if (input.kind == ScreenInputKind::button_down) {
    // Kept in the dialog between events, so that later motion still counts as dragging and
    // `dialog_tick` goes on updating the panel until the release.
    dialog.held = true;
    dialog.clicks = input.clicks;
    event.message = input.clicks > 1 ? gui_input::message::left_double_click : gui_input::message::left_press;
  }
  if (input.kind == ScreenInputKind::button_up) dialog.held = false;
  event.buttons = dialog.held;
  activate(context, dialog, send_panel_pointer(dialog, event));
}

// The first button in layout order wins, whatever the case of either letter. Hidden and greyed
// buttons are passed over, so a later one with the same key can still be reached.
bool press_quick_key(const app::ScreenContext& context, Dialog& dialog, char key) {
  const auto& layout = dialog.resources.layout;
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const auto* button = std::get_if<ButtonFields>(&layout[i].fields);
    if (!button || !layout[i].common.active || button->grayedout) continue;
    if (!button->quickkey || base::lower(static_cast<char>(button->quickkey)) != base::lower(key)) continue;
    // Noted before the press, as the answer may close this dialog or open one with a text field
    // before the matching text event arrives.
    pressed_quick_key = base::lower(key);
    activate(context, dialog, static_cast<i32>(i));
    return true;
  }
  return false;
}

void press_key(const app::ScreenContext& context, Dialog& dialog, const ScreenInput& input) {
  const bool shift = input.modifiers & shift_keys, typing = player_types(dialog);
  // Panels get every key in the gadgets' codes. Other dialogs keep the raw key, except that the
  // keypad's Enter counts as Enter everywhere.
  const bool translated = dialog.kind == DialogKind::panel || input.key == static_cast<i32>(SDLK_KP_ENTER);
  const i32 key = translated ? gadget_key(input.key, input.modifiers) : input.key;
  const bool letter = key >= space && key < 127, leaves = key == enter || key == escape;
  // Without this, a letter typed into a field would be entered twice, once for the key and once
  // for the text event.
  if (typing && letter) return;                         // it comes as text, too
  const bool moves = key != input.key && key != enter;  // arrows and the like
  // A field being typed in gets all keys but Enter and Escape. Otherwise the panel gets just Tab,
  // Space and translated keys, and the rest go on to the default buttons and quick keys.
  if (typing ? !leaves : key == tab || key == space || moves) {
    return activate(context, dialog, send_panel_key(dialog, key, shift));
  }
  const auto* panel = std::get_if<gui_layout::PanelFields>(&dialog.root().fields);
  const bool escapes = input.key == escape;
  // The root names its default buttons. A question opened with `enter_says_yes` false has
  // "CHOICE2" as `crdefault`, so Enter presses No. An empty or unknown name gives no valid index,
  // and the key falls through to the steps below.
  const std::string usual = !panel ? "" : escapes ? panel->escdefault : key == enter ? panel->crdefault : "";
  const i32 button = usual.empty() ? -1 : dialog_find(dialog, usual);
  if (can_be_pressed(dialog, button)) return activate(context, dialog, button);
  if (key == enter && dialog.kind == DialogKind::panel && !typing) {  // the focused button stands in
    return activate(context, dialog, send_panel_key(dialog, key, shift));
  }
  const bool question = dialog.kind == DialogKind::question || dialog.kind == DialogKind::panel;
  // Key combinations with a command modifier aren't quick keys, and the range keeps the cast to
  // `char` lossless.
  if (question && !(input.modifiers & command_keys) && input.key > 0 && input.key < 128) {
    press_quick_key(context, dialog, static_cast<char>(input.key));
  }
}

// A key press clears the note, and any text event uses it up, so only the first text after the
// press can be swallowed. After "y" has pressed Yes, a text of "y" or "Y" is dropped, but "yes"
// isn't.
bool echo_of_quick_key(const ScreenInput& input) {
  if (input.kind == ScreenInputKind::key_down) pressed_quick_key = 0;
  if (input.kind != ScreenInputKind::text) return false;
  const char key = std::exchange(pressed_quick_key, char{0});
  return key && input.text && base::lower(input.text[0]) == key && !input.text[1];
}

i32 dialog_event(const app::ScreenContext& context, void*) {
  if (!context.input) return 0;
  const ScreenInput& input = *context.input;
  // Comes before the look at the top dialog: the press may have closed the last one, and the
  // letter would then go on to whatever takes input below.
  if (echo_of_quick_key(input)) return 1;
  Dialog* dialog = dialog_top();
  if (!dialog) return 0;
  const bool typed = input.kind == ScreenInputKind::key_down || input.kind == ScreenInputKind::text;
  if (typed && dialog->on_typing && dialog->on_typing(input)) return 1;
  if (dialog->live) dialog->focus = dialog->live->panel.owner->focus;  // the program may have moved it
  switch (input.kind) {
    case ScreenInputKind::key_down:
      press_key(context, *dialog, input);
      break;
    case ScreenInputKind::text:
      // Asked again for each letter, because a key sent to the panel may end the typing. Bytes
      // from 128 up are left out, as they would collide with the gadgets' own codes.
      for (const char* letter = input.text; player_types(*dialog) && letter && *letter; ++letter) {
        const u8 key = static_cast<u8>(*letter);
        if (!is_gadgets_own(key)) send_panel_key(*dialog, key, false);
      }
      break;
    case ScreenInputKind::motion:
      point(context, *dialog, input);
      break;
    case ScreenInputKind::button_down:
    case ScreenInputKind::button_up:
      if (input.button == left_button) point(context, *dialog, input);
      break;
    default:
      break;
  }
  return 1;
}

// A held arrow goes on, and so does a list that is dragged past its edge.
void dialog_tick(const app::ScreenContext& context, void*) {
  Dialog* dialog = dialog_top();
  if (dialog && dialog->held) activate(context, *dialog, tick_panel(*dialog));
}

void dialog_draw(const app::ScreenContext& context, void*) {
  const DialogHost& host = dialog_host();
  // A host that draws the layer itself takes over here, and composing the stack as well would draw
  // the dialogs twice.
  if (context.frame && !(host.draws_layer && host.draws_layer(host.user))) compose_stack(*context.frame);
}

}  // namespace

void register_frontend_dialog_screens(app::ScreenRegistry& registry) {
  constexpr i16 above_all = 30'000;
  app::OverlayDesc dialogs;
  dialogs.name = "frontend dialogs";
  dialogs.order = above_all;
  dialogs.input = dialog_event;
  dialogs.tick = dialog_tick;
  dialogs.draw = dialog_draw;
  overlay_register(registry, dialogs);
}

std::size_t dialog_count() { return open_dialogs().size(); }
DialogKind dialog_kind() { return dialog_top() ? dialog_top()->kind : DialogKind::none; }

// True means that the gadget exists, not that it was pressed: `activate` still refuses a greyed or
// inactive button.
bool dialog_click(const app::ScreenContext& context, std::string_view gadget) {
  Dialog* dialog = dialog_top();
  const i32 index = dialog ? dialog_find(*dialog, gadget) : -1;
  if (index < 0) return false;
  activate(context, *dialog, index);
  return true;
}

}  // namespace zq::ui::frontend_dialogs
