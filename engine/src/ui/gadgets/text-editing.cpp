// What the player types into a text box.
#include <algorithm>
#include <cctype>

#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/panel-focus.h"
#include "ui/gadgets/panel-input.h"
#include "ui/gadgets/typed-keys.h"

namespace zq::ui::gui_input {
namespace {

using namespace typed_key;
// Both ends count as letters. The command keys for editing lie outside this range, so one switch
// can tell them from text.
constexpr i32 first_letter = 32, last_letter = 127;
constexpr i32 other_paste_key = 238;
constexpr i32 caret_room = 4;
constexpr std::size_t longest_entry = 128;

// The cast matters: std::isalnum is undefined for a negative char, which letters above 127 can be.
bool accepts(const GadgetRecord& box, char letter) {
  if (!(box.attribs & gui_layout::attrib::plain_letters)) return true;
  return std::isalnum(static_cast<u8>(letter)) || letter == ' ' || letter == '\'' || letter == '_';
}

// A letter that doesn't fit or isn't accepted is dropped without a sign. The caret must already
// lie within the text, which apply_key sees to.
void insert(GadgetPanel& panel, const GadgetRecord& box, std::string& text, char letter) {
  if (static_cast<i32>(text.size()) >= box.text_box.max_chars || text.size() >= longest_entry ||
      !accepts(box, letter)) {
    return;
  }
  // The room for the caret stays free: in a box 100 wide, text of 90 takes a letter of 6 but not
  // one of 7.
  if (panel_text_width(panel, text) + panel_text_width(panel, {&letter, 1}) > box.width - caret_room) return;
  text.insert(text.begin() + panel.caret++, letter);
}

// Replaces the whole text, not just what is at the caret. Without a clipboard hook the text stays
// as it is.
void take_clipboard(GadgetPanel& panel, const GadgetRecord& box, std::string& text) {
  if (!panel.hooks.clipboard_text) return;
  std::string copied = panel.hooks.clipboard_text(panel.hooks.host);
  // Keeps the first line. Without a line break the search answers npos, which min turns into the
  // full size.
  copied.resize(std::min(copied.find_first_of("\r\n"), copied.size()));
  std::erase_if(copied, [&](char letter) {
    return static_cast<u8>(letter) < first_letter || static_cast<u8>(letter) > last_letter || !accepts(box, letter);
  });
  text = std::move(copied);
  // The max with 0 comes before the cast, since a negative number would become a huge size.
  const auto most = static_cast<std::size_t>(std::max(box.text_box.max_chars - 1, 0));
  text.resize(std::min({text.size(), most, longest_entry}));
  while (!text.empty() && panel_text_width(panel, text) > box.width) text.pop_back();
  panel.caret = std::min(panel.caret, static_cast<i32>(text.size()));
}

// The caret belongs to the panel and not to the text, so it is clamped before each key; the cases
// below rely on that. Escape and enter have no case and change nothing here.
void apply_key(GadgetPanel& panel, const GadgetRecord& box, std::string& text, i32 key) {
  const auto length = static_cast<i32>(text.size());
  panel.caret = std::clamp(panel.caret, 0, length);
  switch (key) {
    case backspace:
      if (panel.caret > 0) text.erase(static_cast<std::size_t>(--panel.caret), 1);
      break;
    case delete_forward:
      if (panel.caret < length) text.erase(static_cast<std::size_t>(panel.caret), 1);
      break;
    case home:
      panel.caret = 0;
      break;
    case end:
      panel.caret = length;
      break;
    case static_cast<i32>(ControlKey::left):
      panel.caret = std::max(panel.caret - 1, 0);
      break;
    case static_cast<i32>(ControlKey::right):
      panel.caret = std::min(panel.caret + 1, length);
      break;
    case paste_key:
    case other_paste_key:
      take_clipboard(panel, box, text);
      break;
    default:
      if (key >= first_letter && key <= last_letter) insert(panel, box, text, static_cast<char>(key));
  }
}

}  // namespace

// With `keys_from_queue` set, `key` is the first one applied; otherwise it is ignored and the
// first comes from take_key, as the later ones do in both cases. Without a first key the box is
// neither written nor drawn.
i32 edit_keystroke(GadgetPanel& panel, i32 index, i32 key) {
  if (!panel.owner->keys_from_queue) key = take_key(panel);
  if (!key) return 0;
  GadgetRecord& box = gadget_at(panel, index);
  // All keys work on this copy, so the record is written and drawn once, however many were
  // waiting.
  std::string text{gadget_text(box)};
  i32 last = 0;
  while (key) {
    apply_key(panel, box, text, key);
    last = key;
    // Escape and enter end the loop at once, so keys typed behind them stay where take_key finds
    // them next.
    key = last == escape || last == enter ? 0 : take_key(panel);
  }
  gui_layout::copy_record_cstring(box, gui_layout::text_position, text);
  draw_gadget(panel, GadgetDraw::text_box, index);
  return last;
}

// The font is applied first because editing measures text in the current one. Keys are taken just
// while this box is the captured gadget, which a click may have made it a moment earlier.
bool text_box_pointer(GadgetPanel& panel, i32 index, i32 key) {
  apply_gadget_font(panel, index);
  if (pointer_inside(panel, gadget_at(panel, index))) {
    panel.hovered = index;
    const bool left = is_button_message(panel, left_button);
    if (left || is_button_message(panel, right_button)) {
      focus_text_box(panel, index);
      set_last_message(panel, left ? 1 : 2);
    }
  }
  if (panel.captured != index) return false;
  const i32 last = edit_keystroke(panel, index, key);
  if (last == escape || last == enter) {
    // edit_keystroke has already stored the edited text, so escape has to empty the box
    // afterwards.
    if (last == escape) set_text_box_text(panel, index, "");
    panel.captured = -1;
    return true;
  }
  panel.owner->redraw = true;
  return false;
}

void progress_tick(GadgetPanel& panel, i32 index) {
  gui_layout::ProgressPart& bar = gadget_at(panel, index).progress;
  if (!bar.running || bar.value >= bar.maximum) return;
  const i32 clock = panel_clock(panel);
  if (clock > bar.next_time) {
    bar.value += trunc_i32(bar.step);
    // Counted from now and not from the former time, so a late tick adds one step and doesn't
    // catch up.
    bar.next_time = clock + bar.interval;
    // From 95 of 100, a step of 10 gives 105, which is cut to 100 and stops the bar. A bar that
    // lands on 100 exactly is held by the test at the top instead.
    if (bar.value > bar.maximum) {
      bar.value = bar.maximum;
      bar.running = 0;
    }
  }
  draw_gadget(panel, GadgetDraw::progress_bar, index);
}

}  // namespace zq::ui::gui_input
