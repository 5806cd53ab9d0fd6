/*
 * Breaks text into lines by measured width, and switches words between two looks by the panel's
 * clock. Wrapping builds a new string, while the blink functions share `blink_words` and
 * `blink_font_record` in the panel, so an update does nothing until words have been allotted and
 * filled. A font record other than -1 is applied before measuring or drawing, and the former font
 * isn't put back.
 */
#include "ui/gadgets/texts/panel-text.h"

#include <algorithm>

namespace zq::ui::gui_input {
namespace {

// The length has to be given, since a view made from the bare literal would end at its leading
// zero.
constexpr std::string_view text_ends{"\0\xFF", 2}, breaks{" -"}, measured_before{" -\n"};

}  // namespace

std::string wrap_text(GadgetPanel& panel, std::string_view text, i32 width, i32 font_record) {
  if (font_record != -1) apply_gadget_font(panel, font_record);
  text = text.substr(0, text.find_first_of(text_ends));
  std::string lines;
  std::size_t line = 0;  // where it begins in `lines`
  for (std::size_t i = 0; i < text.size(); ++i) {
    lines += text[i];
    if (text[i] == '\n') line = lines.size();
    if (i + 1 == text.size() || measured_before.find(text[i + 1]) == measured_before.npos) continue;
    if (panel_text_width(panel, std::string_view{lines}.substr(line)) < width) continue;
    const std::size_t last = lines.find_last_of(breaks);
    if (last == lines.npos || last < line) continue;
    // Goes back to the break so that the word behind it is copied again. With letters 1 wide and
    // width 6, "ab cd ef gh" is too wide at "ab cd ef": `i` falls from 7 to 5, and the next line
    // begins with "ef".
    i -= lines.size() - 1 - last;
    lines.resize(last);
    lines += "\r\n";
    line = lines.size();
  }
  return lines;
}

// Not called by the engine.
void alloc_blink_words(GadgetPanel& panel, i32 count) {
  panel.blink_words.assign(static_cast<std::size_t>(std::max(count, 0)), {});
  panel.blink_font_record = -1;
}
// Not called by the engine.
void free_blink_words(GadgetPanel& panel) { panel.blink_words = {}; }
// Not called by the engine.
void set_blink_font_record(GadgetPanel& panel, i32 record) { panel.blink_font_record = record; }
// Not called by the engine.
void clear_blink_words(GadgetPanel& panel) {
  for (BlinkWord& word : panel.blink_words) word.word.clear();
}

// Not called by the engine.
void update_blink_words(GadgetPanel& panel) {
  if (panel.blink_words.empty()) return;
  const auto clock = static_cast<f32>(panel_clock(panel));
  const f32 scale = panel.hooks.blink_scale ? panel.hooks.blink_scale(panel.hooks.host) : 0;
  if (panel.blink_font_record != -1) apply_gadget_font(panel, panel.blink_font_record);
  for (BlinkWord& word : panel.blink_words) {
    if (word.word.empty()) continue;
    if (clock > word.next_switch) {
      word.phase = !word.phase;
      word.next_switch = clock + (word.phase ? word.time_b : word.time_a) * scale;
    }
    if (panel.hooks.draw_blink_word) {
      panel.hooks.draw_blink_word(panel.hooks.host, panel, word, word.phase ? word.colour_b : word.colour_a);
    }
  }
}

}  // namespace zq::ui::gui_input
