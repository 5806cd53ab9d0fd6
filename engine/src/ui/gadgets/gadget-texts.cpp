// What gadgets say: their texts, the captions of their stages, and the quick keys that come from them.
#include <algorithm>

#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/texts/quick-keys.h"

namespace zq::ui::gui_input {
namespace {

namespace attrib = gui_layout::attrib;
namespace kinds = gui_layout::kinds;
using gui_layout::record_string;
using gui_layout::text_position;

// The text field has 128 bytes, 182 to 309. A label gets one character less, so that a NUL still
// fits before `link` at 310.
constexpr std::size_t longest_text = 128, longest_label = 127, last_caption = 345;

// The hook takes a text with a NUL, which a view may lack, hence the copy. Without a hook, or when
// it answers null, the text stays as it is. The result is a string of its own, so the hook's
// buffer isn't needed afterwards.
std::string translated(const GadgetPanel& panel, std::string_view text) {
  std::string own{text};
  const char* other = panel.hooks.translate ? panel.hooks.translate(panel.hooks.host, own.c_str()) : nullptr;
  return other ? other : own;
}

void write_text(GadgetRecord& gadget, std::string_view text) {
  const std::size_t most = gadget.kind == kinds::label ? longest_label : longest_text;
  // The rest of the 128 bytes is filled with NULs, so no captions of an earlier, longer text
  // remain behind the new one.
  gui_layout::set_record_string(gadget, text_position, text.substr(0, most), longest_text);
}

bool has_text(const GadgetRecord& gadget) {
  return gadget.kind == kinds::button || gadget.kind == kinds::text_box || gadget.kind == kinds::label;
}

void write_text_box(GadgetPanel& panel, i32 index, std::string_view text) {
  GadgetRecord& box = gadget_at(panel, index);
  write_text(box, text);
  // While the player types in this box, the caret would otherwise stay where the old text had it,
  // perhaps beyond the end of a shorter one.
  if (panel.captured == index) panel.caret = static_cast<i32>(gadget_text(box).size());
}

void write_caption(GadgetPanel& panel, i32 index, std::string_view text) {
  GadgetRecord& button = gadget_at(panel, index);
  write_text(button, text);
  // For a button with stages this at most sets the key to 0. It needs the text still whole: after
  // the split, an empty first caption would pass for an empty text and the old key would stay.
  assign_quick_key(panel, index);
  if (!button.button.stages) return;
  // "On|Off" becomes two texts with a NUL between them, the form that `staged_text` and
  // `split_stage_captions` walk through.
  std::ranges::replace(button.button.caption, '|', '\0');
  split_stage_captions(panel, index);
}

// Of all buttons and labels, one after the other.
std::string keys_in_use(GadgetPanel& panel) {
  std::string keys;
  for (i32 i = 0; i <= last_gadget(panel); ++i) {
    const GadgetRecord& gadget = gadget_at(panel, i);
    const u8 key = gadget.kind == kinds::button  ? gadget.button.quick_key
                   : gadget.kind == kinds::label ? gadget.label.quick_key
                                                 : u8{0};
    if (key) keys += static_cast<char>(key);
  }
  return keys;
}

}  // namespace

std::string_view gadget_text(const GadgetRecord& gadget) {
  // A text of 128 characters has no NUL, and `record_string` would read on into the fields behind
  // it, such as a button's `stages` at 310.
  return record_string(gadget, text_position).substr(0, longest_text);
}

std::string_view staged_text(const GadgetRecord& button) {
  std::size_t position = text_position;
  // Steps over one caption and its NUL for each stage: with "On" and "Off" the first is at 182,
  // the second at 182 + 2 + 1 = 185. Without stages the loop doesn't run and the first text is
  // answered.
  for (i32 stage = 0; button.button.stages && stage < button.button.stage; ++stage) {
    const std::size_t next = position + record_string(button, position).size() + 1;
    if (next > last_caption) break;
    position = next;
  }
  const std::size_t end = text_position + longest_text;
  // From 310 on there are no captions, so a position there gives an empty text, and a caption that
  // starts earlier is cut there.
  return position < end ? record_string(button, position).substr(0, end - position) : std::string_view{};
}

std::optional<std::string_view> gadget_text_by_name(GadgetPanel& panel, std::string_view name) {
  const GadgetRecord* gadget = panel.owner ? gui_layout::find_gadget_record(panel.owner->records, name) : nullptr;
  // Other kinds may keep numbers in these bytes, as lists do, so they answer nothing. The view
  // answered below points into the record and holds only until its text is next written.
  if (!gadget || !has_text(*gadget)) return std::nullopt;
  return gadget_text(*gadget);
}

void set_gadget_text(GadgetPanel& panel, i32 index, std::string_view text, i16 max) {
  if (index == -1 || !panel.owner) return;
  GadgetRecord& gadget = gadget_at(panel, index);
  const std::string shown = translated(panel, text);
  if (gadget.kind == kinds::label) {
    write_text(gadget, shown);
    assign_quick_key(panel, index);
  } else if (gadget.kind == kinds::text_box) {
    write_text_box(panel, index, shown);
    if (max) gadget.text_box.max_chars = max;
  } else if (gadget.kind == kinds::button) {
    write_caption(panel, index, shown);
  }
  panel.dirty = true;
}

void set_gadget_text_by_name(GadgetPanel& panel, std::string_view name, std::string_view text, i16 max) {
  // A name that isn't found gives -1, which `set_gadget_text` ignores.
  if (panel.owner) set_gadget_text(panel, gui_layout::find_gadget(panel.owner->records, name), text, max);
}

// Not called by the engine.
void set_text_assign_quick_key(GadgetPanel& panel, std::string_view name, std::string_view text) {
  const i32 index = gui_layout::find_gadget(panel.owner->records, name);
  if (index < 0) return;
  // Captions aren't split here: a '|' stays in the text.
  write_text(gadget_at(panel, index), text);
  assign_quick_key(panel, index);
  panel.dirty = true;
}

void set_text_box_text(GadgetPanel& panel, i32 index, std::string_view text) { write_text_box(panel, index, text); }

// Not called by the engine.
void set_parent_gadget_text(GadgetPanel& panel, std::string_view name, std::string_view text) {
  if (!panel.owner || !panel.owner->parent) return;
  GadgetRecord* gadget = gui_layout::find_gadget_record(panel.owner->parent->records, name);
  if (gadget && has_text(*gadget)) write_text(*gadget, text);
  panel.dirty = true;
}

void split_stage_captions(GadgetPanel& panel, i32 index) {
  GadgetRecord& button = gadget_at(panel, index);
  // The new captions are collected apart from the record, because a longer translation would
  // overwrite the next caption before it is read: with "Ein" for "On" the second one moves from
  // 185 to 186.
  std::string captions;
  std::size_t position = text_position;
  for (i32 stage = 0; stage < button.button.stages; ++stage) {
    // Stops when the field is read to its end or 127 bytes are filled. The cut below brings the
    // text to 127 at most and the NUL makes 128, so the resize after the loop only adds NULs and
    // the copy fits the field exactly.
    if (position >= text_position + longest_text || captions.size() >= longest_label) break;
    const std::string_view caption = record_string(button, position).substr(0, text_position + longest_text - position);
    position += caption.size() + 1;
    captions += translated(panel, caption).substr(0, longest_label - captions.size());
    captions += '\0';
  }
  captions.resize(longest_text);
  std::ranges::copy(captions, button.button.caption);
}

void fit_text_to_width(GadgetPanel& panel, i32 index) {
  constexpr i32 margin = 6;
  GadgetRecord& gadget = gadget_at(panel, index);
  if (has_text(gadget)) {
    // The font is selected before the loop below measures the text.
    if (gadget.kind == kinds::label || (gadget.attribs & attrib::alternate_font)) {
      select_gaf_font(panel, GadgetPanel::alternate_font);
    }
    std::string text{gadget_text(gadget)};
    // Characters go from the end until the text is no wider than the gadget less the margin: 94
    // pixels for a width of 100.
    const std::size_t length = text.size();
    while (!text.empty() && panel_text_width(panel, text) > gadget.width - margin) text.pop_back();
    // What follows the text belongs to other stages.
    if (text.size() < length)
      gui_layout::set_record_string(gadget, text_position + text.size(), "", length - text.size());
  }
  // Gadgets without a text get here too, so the normal font is selected on return in either case.
  select_gaf_font(panel, GadgetPanel::normal_font);
}

void assign_quick_key(GadgetPanel& panel, i32 index) {
  if (index == -1) return;
  GadgetRecord& gadget = gadget_at(panel, index);
  const std::string text{gadget_text(gadget)};
  if (gadget.kind == kinds::label) {
    // Without a linked gadget a label's key stays as it is.
    if (!gadget.label.link[0]) return;
    // The label's old key must go first, or `keys_in_use` would count it as taken by another
    // gadget. The same holds for buttons below.
    gadget.label.quick_key = 0;
    gadget.label.quick_key = static_cast<u8>(free_quick_key(text, keys_in_use(panel)));
  } else if (gadget.kind == kinds::button) {
    // Both cases leave the present key untouched, while a button with stages goes on and ends with
    // 0.
    if (text.empty() || (gadget.attribs & attrib::no_quick_key)) return;
    gadget.button.quick_key = 0;
    if (!gadget.button.stages) gadget.button.quick_key = static_cast<u8>(free_quick_key(text, keys_in_use(panel)));
  }
}

}  // namespace zq::ui::gui_input
