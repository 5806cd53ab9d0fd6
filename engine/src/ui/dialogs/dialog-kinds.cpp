/*
 * Opens each kind of dialog and decides what its buttons do. The open functions push a layout file
 * onto the dialog stack, then fill in captions, labels and default buttons, and where the size or
 * contents change they place the dialog afterwards. `answer_dialog` receives the name of a pressed
 * button and picks the answer by the dialog's kind. Questions and notices close first and call
 * back afterwards, so a callback can open the next dialog; panels stay open until their opener
 * closes them. Captions set later go through `set_dialog_name`, which also renews the quick key.
 */
#include "ui/dialogs/dialog-kinds.h"

#include <algorithm>
#include <sstream>

#include "data/languages.h"
#include "present/text/bitmap-text.h"
#include "present/text/game-text.h"
#include "present/world/viewport.h"
#include "ui/dialogs/dialog-art.h"
#include "ui/dialogs/help-lines.h"
#include "ui/gadget-render/gadget-drawing.h"
#include "ui/gadgets/texts/quick-keys.h"
#include "ui/screens/screen-registry.h"

namespace zq::ui::frontend_dialogs {
namespace {

using gui_layout::ButtonFields;
using gui_layout::LabelFields;
using gui_layout::PanelFields;

constexpr u32 centred_text = gui_layout::attrib::centre;
constexpr u32 left_text = gui_layout::attrib::left;
constexpr std::size_t most_message = 254;
constexpr i32 message_line_height = 25;  // of the box's height, unless the letters need more
constexpr i16 help_top = 50, help_step = 18;

// Null both for an unknown name and for a gadget that isn't a button. The pointer leads into the
// layout, so don't keep it while gadgets are added or removed.
ButtonFields* button_named(Dialog& dialog, std::string_view name) {
  const i32 index = dialog_find(dialog, name);
  return index < 0 ? nullptr
                   : std::get_if<ButtonFields>(&dialog.resources.layout[static_cast<std::size_t>(index)].fields);
}

// Takes gadget names, not captions. `press_key` looks them up when Enter or Escape comes.
void set_default_buttons(Dialog& dialog, const char* enter, const char* escape) {
  auto* panel = std::get_if<PanelFields>(&dialog.root().fields);
  if (!panel) return;
  panel->crdefault = enter;
  panel->escdefault = escape;
}

// Without a frame, or with one that has an empty side, the dialog is placed as if on 640 by 480.
void place_on_frame(const app::ScreenContext& context, Dialog& dialog) {
  const auto* frame = context.frame;
  const bool sized = frame && frame->width && frame->height;
  dialog_place(dialog, sized ? static_cast<i32>(frame->width) : 640, sized ? static_cast<i32>(frame->height) : 480);
}

std::string quick_keys_of(const Dialog& dialog) {
  std::string keys;
  for (const gui_layout::Gadget& gadget : dialog.resources.layout) {
    const auto* button = std::get_if<ButtonFields>(&gadget.fields);
    if (button && button->quickkey) keys += static_cast<char>(button->quickkey);
  }
  return keys;
}

// The gadget must be a button, or `std::get` throws. With a source of `none` the key from the
// layout stays as it is.
void find_quick_key(Dialog& dialog, gui_layout::Gadget& gadget) {
  ButtonFields& button = std::get<ButtonFields>(gadget.fields);
  const auto source = gui_input::caption_quick_key(gadget.common.attribs, button.stages, button.text);
  if (source == gui_input::QuickKeySource::none) return;
  // Cleared before the other keys are gathered, or the button's old key would count as taken and
  // could not be chosen again.
  button.quickkey = 0;
  if (source == gui_input::QuickKeySource::own) return;  // what shows several captions has none
  button.quickkey = static_cast<u8>(gui_input::free_quick_key(button.text, quick_keys_of(dialog)));
}

void set_caption(Dialog& dialog, std::string_view name, const std::string& caption) {
  ButtonFields* button = button_named(dialog, name);
  if (!button) return;
  button->text = caption;
  find_quick_key(dialog, dialog.resources.layout[static_cast<std::size_t>(dialog_find(dialog, name))]);
}

// Of keys that go together each has a name in the player's language.
std::string key_text(const std::string& key) {
  // The whole name is tried first, and only an unknown one is split at its first plus.
  // "Ctrl+Shift+F1" becomes the names of "Ctrl", "Shift" and "F1" joined again. A plus at the very
  // start is the key itself, so "Ctrl++" ends with "+" instead of recursing on an empty name.
  const std::string whole = own_text(key);
  const std::size_t plus = key.find('+');
  if (whole != key || plus == key.npos || plus == 0) return whole;
  return own_text(key.substr(0, plus)) + "+" + key_text(key.substr(plus + 1));
}

void show_help_page(const app::ScreenContext& context, Dialog& dialog, i32 page) {
  // Everything from `help_base` on belongs to the page shown before. Stages are cut along with the
  // layout because both are indexed by gadget, and the page button below the base keeps its stage.
  dialog.resources.layout.resize(dialog.help_base);
  dialog.stages.resize(dialog.help_base);
  dialog.help_page = page;
  dialog_changed(dialog);
  i16 y = help_top;
  for (const HelpLine& line : help_lines(*context.assets, page)) {
    // The key column runs from 40 to 118 and the descriptions start at 125. Rows lie at 50, 68, 86
    // and so on.
    dialog_add_label(dialog, key_text(line.key), 40, y, 78, left_text);
    dialog_add_label(dialog, own_text(line.description), 125, y, 300, left_text);
    y = static_cast<i16>(y + help_step);
  }
}

void answer_help(const app::ScreenContext& context, Dialog& dialog, const std::string& button) {
  if (button != "Page" && button != "OK") return;
  dialog_play_sound("Options");
  if (button == "OK") return dialog_pop();
  const i32 page = dialog_find(dialog, "Page");
  // `activate` has already moved the button to its next stage, so the stage is the number of the
  // page to show now.
  show_help_page(context, dialog, dialog.stages[static_cast<std::size_t>(page)]);
}

void answer_question(Dialog& dialog, const std::string& button) {
  dialog_play_sound("BigButton");
  if (button != "CHOICE1" && button != "CHOICE2") return;
  // Moved out first, because closing the dialog may destroy the function it holds. The callback
  // then runs with the question gone and may open another one.
  const auto on_choice = std::move(dialog.on_choice);
  dialog_pop();
  if (on_choice) on_choice(button == "CHOICE1");
}

void answer_notice(Dialog& dialog, const std::string& button) {
  if (button != "OK" && button != "GotoWebsite") return;
  dialog_play_sound("BigButton");
  const auto on_notice = std::move(dialog.on_notice);
  dialog_pop();
  if (on_notice) on_notice(button == "OK" ? NoticeChoice::ok : NoticeChoice::action);
}

struct Line {
  std::string text;
  u32 attribs;
};

// Splits at line breaks, then wraps each paragraph to the width. A wrapped line is marked
// `goes_on` unless the line before it ended a sentence: after "Press any key" the line "to
// continue" is marked, but after "Game over." the next line counts as a new beginning. An empty
// message gives no lines.
std::vector<Line> lines_of(const Dialog& dialog, const std::string& message, i32 width, u32 attribs) {
  if (gadget_render::holds_path(message)) attribs |= gui_layout::attrib::as_written;  // it may go over several lines
  std::vector<Line> lines;
  std::istringstream paragraphs{message};
  for (std::string paragraph; std::getline(paragraphs, paragraph);) {
    bool begins = true;
    for (const std::string& line : dialog_wrap(dialog, paragraph, width)) {
      lines.push_back({line, begins ? attribs : attribs | gui_layout::attrib::goes_on});
      begins = line.ends_with('.') || line.ends_with('!') || line.ends_with('?');
    }
  }
  return lines;
}

}  // namespace

// The game's own translation wins whenever it changes the text. Otherwise the program's interface
// text is used, encoded the way the game's text settings ask for.
std::string own_text(const std::string& text) {
  const std::string of_game = dialog_translate(text);
  if (of_game != text) return of_game;
  return present::encode_game_text(data::languages::interface_text(text), present::game_text_settings().utf8);
}

bool open_message_box(const app::ScreenContext& context, const std::string& text, i32 wrap_width, bool with_button,
                      bool fit_width) {
  Dialog* dialog =
      dialog_push(context, DialogKind::message_box, "msgbox.gui", nullptr, flag::centred | flag::shades_below);
  if (!dialog) return false;
  // The code below relies on entry 0 being the panel and entry 1 its button, so a layout with
  // fewer entries is closed again.
  if (dialog->resources.layout.size() < 2) {
    dialog_pop();
    return false;
  }
  const i32 step = present::font_height(dialog_art(*context.assets)->comix.data()) + 5;
  i32 lines = 0, widest = 0;
  // The limit counts bytes of the translated text, not of the text passed in.
  const std::string message = dialog_translate(text).substr(0, most_message);
  // Blank lines are skipped without using up a row, so `lines` counts just the labels added.
  for (const auto& [line, attribs] : lines_of(*dialog, message, wrap_width, centred_text)) {
    if (line.empty()) continue;
    dialog_add_label(*dialog, line, 0, static_cast<i16>(20 + lines++ * step), to_the_edge, attribs);
    widest = std::max(widest, dialog_text_width(*dialog, line));
  }
  // Taken only after the labels have been added, since growing the layout may move its gadgets and
  // leave earlier references dangling.
  auto& panel = dialog->root().common;
  auto& button = dialog->resources.layout[1].common;
  // The button keeps at least 30 units of room beside it, even when the text is narrower.
  panel.width = static_cast<i16>(std::max(fit_width ? widest + 20 : wrap_width, button.width + 30));
  // Three lines with a step of 21 and a button 30 high give 3 * 25 + 30 + 40 = 145. The button's
  // height counts even when the button is hidden.
  panel.height = static_cast<i16>(lines * std::max(step, message_line_height) + button.height + 40);
  // The final width is known only now, so the labels are stretched to it and centred. The two
  // marks set by `lines_of` have to survive, while other attributes are replaced.
  for (gui_layout::Gadget& gadget : dialog->resources.layout) {
    if (!std::get_if<LabelFields>(&gadget.fields)) continue;
    gadget.common.width = panel.width;
    gadget.common.attribs =
        centred_text | (gadget.common.attribs & (gui_layout::attrib::as_written | gui_layout::attrib::goes_on));
  }
  if (with_button) {
    button.xpos = static_cast<i16>(panel.width - button.width - 15);
    button.ypos = static_cast<i16>(panel.height - button.height - 15);
    set_default_buttons(*dialog, "OK", "OK");
  } else {
    // An inactive button fails `can_be_pressed`, so neither clicks nor keys close the box.
    button.active = 0;
  }
  // Has to follow the sizing, because a centred dialog's position depends on its width and height.
  place_on_frame(context, *dialog);
  return true;
}

bool open_question(const app::ScreenContext& context, const std::string& text, std::function<void(bool yes)> on_choice,
                   bool enter_says_yes) {
  Dialog* dialog =
      dialog_push(context, DialogKind::question, "yesorno.gui", nullptr, flag::centred | flag::shades_below);
  if (!dialog) return false;
  dialog->on_choice = std::move(on_choice);
  set_dialog_text(*dialog, "CHOICE1", "Yes");
  set_dialog_text(*dialog, "CHOICE2", "No");
  set_dialog_text(*dialog, "TITLE", text);
  // Escape always means No; only Enter follows the caller's wish.
  set_default_buttons(*dialog, enter_says_yes ? "CHOICE1" : "CHOICE2", "CHOICE2");
  auto* panel = std::get_if<PanelFields>(&dialog->root().fields);
  // Moves the starting focus as well, so that the focused button and the one Enter presses are the
  // same.
  if (panel && !enter_says_yes) panel->defaultfocus = panel->crdefault;
  return true;
}

bool open_continue_watching(const app::ScreenContext& context, std::function<void(bool yes)> on_choice) {
  return open_question(context, "You're out!  Continue Watching?", std::move(on_choice));
}

bool open_notice(const app::ScreenContext& context, const std::string& message, const std::string& action,
                 std::function<void(NoticeChoice choice)> on_notice) {
  Dialog* dialog =
      dialog_push(context, DialogKind::notice, "demomsg.gui", "bitmaps/demotextbg.pcx", flag::centred | flag::bare);
  if (!dialog) return false;
  dialog->on_notice = std::move(on_notice);
  // An empty action keeps the caption from the layout. No quick key is sought, as `press_key`
  // offers those only to questions and panels.
  if (ButtonFields* button = button_named(*dialog, "GotoWebsite"); button && !action.empty()) button->text = action;
  i16 y = 105;
  for (const auto& [line, attribs] : lines_of(*dialog, dialog_translate(message), 540, left_text)) {
    if (!line.empty()) dialog_add_label(*dialog, line, 50, y, 540, attribs);
    // Blank lines move on too, unlike in a message box, so paragraphs stay apart: with a blank
    // second line, the third stands at 135.
    y += 15;
  }
  place_on_frame(context, *dialog);
  return true;
}

bool open_help(const app::ScreenContext& context) {
  Dialog* dialog = dialog_push(context, DialogKind::help, "help.gui", "bitmaps/dhelp.pcx",
                               flag::shades_below | flag::beside_column | flag::bare);
  if (!dialog) return false;
  // Must be noted before the first page adds its labels, because `show_help_page` cuts the layout
  // back to this size on each turn.
  dialog->help_base = dialog->resources.layout.size();
  show_help_page(context, *dialog, 0);
  place_on_frame(context, *dialog);
  return true;
}

// The pointer is good only while the dialog is open; the caller doesn't own it.
Dialog* open_panel(const app::ScreenContext& context, const char* layout, u32 flags,
                   std::function<void(const std::string& button)> on_button, const char* picture) {
  Dialog* dialog = dialog_push(context, DialogKind::panel, layout, picture, flags | (picture ? flag::bare : 0));
  if (!dialog) return nullptr;
  dialog->on_button = std::move(on_button);
  for (gui_layout::Gadget& gadget : dialog->resources.layout) {
    const auto* button = std::get_if<ButtonFields>(&gadget.fields);
    // Keys given by the layout are kept, and those of later buttons already count as taken.
    // Buttons without one choose in layout order, so an earlier button has the better choice.
    if (button && !button->quickkey) find_quick_key(*dialog, gadget);
  }
  return dialog;
}

void set_dialog_text(Dialog& dialog, std::string_view gadget, const std::string& text) {
  set_dialog_name(dialog, gadget, dialog_translate(text));
}

// An unknown gadget is ignored. A label takes just the text, while a button may also get a new
// quick key to suit its caption.
void set_dialog_name(Dialog& dialog, std::string_view gadget, const std::string& text) {
  const i32 index = dialog_find(dialog, gadget);
  if (index < 0) return;
  auto& fields = dialog.resources.layout[static_cast<std::size_t>(index)].fields;
  if (auto* label = std::get_if<LabelFields>(&fields)) label->text = text;
  if (std::get_if<ButtonFields>(&fields)) set_caption(dialog, gadget, text);
  dialog_changed(dialog);
}

void grey_dialog_button(Dialog& dialog, std::string_view gadget) {
  if (ButtonFields* button = button_named(dialog, gadget)) button->grayedout = true;
  dialog_changed(dialog);
}

void choose_dialog_button(Dialog& dialog, std::string_view gadget) {
  ButtonFields* chosen = button_named(dialog, gadget);
  if (!chosen) return;
  // Buttons with the same `assoc` form a group. Zero means no group, and then the other buttons
  // keep their status.
  const auto group = dialog.resources.layout[static_cast<std::size_t>(dialog_find(dialog, gadget))].common.assoc;
  for (gui_layout::Gadget& other : dialog.resources.layout) {
    auto* button = std::get_if<ButtonFields>(&other.fields);
    if (button && group && other.common.assoc == group) button->status = 0;
  }
  // Set after the loop, which has released this button along with the rest of its group.
  chosen->status = 1;
  dialog_changed(dialog);
}

// The dialog may be closed when this returns, so callers must not use the reference afterwards. In
// a message box any button closes it, whatever its name.
void answer_dialog(const app::ScreenContext& context, Dialog& dialog, const std::string& button) {
  switch (dialog.kind) {
    case DialogKind::message_box:
      return dialog_pop();
    case DialogKind::help:
      return answer_help(context, dialog, button);
    case DialogKind::question:
      return answer_question(dialog, button);
    case DialogKind::notice:
      return answer_notice(dialog, button);
    case DialogKind::panel: {
      // Copied, not moved as in the other answers: the panel may stay open and needs the function
      // for its next button.
      const auto on_button = dialog.on_button;  // which may close the dialog
      if (on_button) on_button(button);
      return;
    }
    case DialogKind::none:
      return;
  }
}

}  // namespace zq::ui::frontend_dialogs
