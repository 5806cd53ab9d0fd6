/*
 * Draws the form controls with FLTK and turns its events into edits, selections and callbacks.
 * Each widget reads its texts, style and selection from its Control. Edit, Text and List build on
 * FLTK's own widgets, while Choice and Tabs draw themselves and share pick(), which leaves the
 * requested item in `wanted` and calls back without changing the selection. Progress keeps its
 * moving bar going through a timer.
 */
#include "platform/forms/fltk-controls.h"

#include <FL/fl_draw.H>

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace zq::platform::forms::fltk {
namespace {

void draw_plain(const std::string& text, int x, int y, int w, int h, Fl_Align align = FL_ALIGN_LEFT) {
  // The last 0 turns off FLTK's symbols, so an "@" in the text is drawn as it is.
  fl_draw(text.c_str(), x, y, w, h, align | FL_ALIGN_CLIP, nullptr, 0);
}

Fl_Color ink_of(const Fl_Widget& widget) {
  // active_r also looks at the parents, so a control in a disabled group is drawn grey too.
  return widget.active_r() ? FL_FOREGROUND_COLOR : fl_inactive(FL_FOREGROUND_COLOR);
}

bool only_looks(int key) {
  // FLTK's key codes from Home to End also take in the arrows and the page keys.
  const bool moves = key >= FL_Home && key <= FL_End;
  return moves || (Fl::event_state(FL_CTRL) && (key == 'c' || key == 'a'));
}

}  // namespace

std::string without_symbols(const std::string& text) {
  std::string plain;
  // FLTK labels take "@" as the start of a symbol and a doubled one as the sign itself: "a@b"
  // becomes "a@@b".
  for (const char letter : text) plain.append(letter == '@' ? 2 : 1, letter);
  return plain;
}

Edit::Edit(const Control& control) : Fl_Input(0, 0, 1, 1), control_(control) {
  if (control.style & password) input_type(FL_SECRET_INPUT);
  if (control.style & read_only) readonly(1), color(FL_BACKGROUND_COLOR);
  if (control.style & fixed_font) textfont(FL_COURIER);
  // A limit of 0 leaves FLTK's own maximum in place.
  if (control.limit) maximum_size(static_cast<int>(control.limit));
  when(FL_WHEN_CHANGED);
}

void Edit::draw() {
  // FLTK may repaint only the part that changed, which would leave pieces of the cue behind; with
  // a cue the whole field is painted.
  if (!control_.cue.empty()) clear_damage(FL_DAMAGE_ALL);
  Fl_Input::draw();
  if (size() != 0) return;
  fl_color(FL_INACTIVE_COLOR);
  draw_plain(control_.cue, x() + 6, y(), w() - 10, h());
}

int Edit::handle(int event) {
  if (control_.style & digits && (event == FL_KEYBOARD || event == FL_PASTE)) {
    // Typed and pasted text are refused as a whole: pasting "12a" adds nothing, not "12".
    // Backspace and the like carry no printing character and pass on.
    const std::string_view text = Fl::event_text();
    const bool prints = !text.empty() && static_cast<unsigned char>(text[0]) >= ' ' && text[0] != '\x7F';
    if (prints && !Fl::event_state(FL_ALT) && text.find_first_not_of("0123456789") != text.npos) return 1;
  }
  return Fl_Input::handle(event);
}

Text::Text(const Control& control) : Fl_Text_Editor(0, 0, 100, 100), control_(control) {
  buffer(&buffer_);
  box(FL_DOWN_BOX);
  textsize(FL_NORMAL_SIZE);
  if (control.style & fixed_font) textfont(FL_COURIER);
  if (!(control.style & unwrapped)) wrap_mode(WRAP_AT_BOUNDS, 0);
  // A caret in the background's colour cannot be seen.
  if (control.style & read_only) cursor_color(color());
  when(FL_WHEN_CHANGED);
}

// The buffer is a member and is destroyed before the FLTK base class, whose destructor would still
// reach for it.
Text::~Text() { buffer(nullptr); }

// Tab leaves the text, Ctrl+Tab writes one.
int Text::handle(int event) {
  const bool writable = !(control_.style & read_only);
  // Reported as handled, so the paste ends here without changing the text.
  if (event == FL_PASTE && !writable) return 1;
  if (event != FL_KEYBOARD) return Fl_Text_Editor::handle(event);
  const int key = Fl::event_key();
  // Answering 0 hands the key back, so that Escape and keys of no use to a read-only text can
  // serve the rest of the form.
  if (key == FL_Escape || (!writable && !only_looks(key))) return 0;
  if (key == FL_Tab) return Fl::event_state(FL_CTRL) ? kf_default('\t', this) : 0;
  return Fl_Text_Editor::handle(event);
}

void Text::set(const std::string& text) {
  // Taken before the text is replaced, which loses them. The caret is then held within the new
  // length and moved to the start of a character, so it cannot land inside one of several bytes.
  const int caret = insert_position(), top = mTopLineNum, left = mHorizOffset;
  buffer_.text(text.c_str());
  insert_position(buffer_.utf8_align(std::min(caret, buffer_.length())));
  scroll(top, left);
}

std::string Text::get() const {
  // FLTK hands out a copy made with malloc, which the caller has to free.
  const std::unique_ptr<char, decltype(&std::free)> text{buffer_.text(), std::free};
  return text.get();
}

List::List(const Control& control) : Fl_Hold_Browser(0, 0, 1, 1), control_(control), widths_(control.columns) {
  // FLTK needs a 0 after the last width and keeps the pointer instead of copying, so `widths_`
  // must not be reallocated after this.
  widths_.push_back(0);
  column_widths(widths_.data());
  // Without a format character, items that begin with "@" are shown as they are.
  format_char(0);
  // Calls back on a release even if the selected row is the same as before.
  when(FL_WHEN_RELEASE_ALWAYS);
}

void List::draw() {
  Fl_Hold_Browser::draw();
  if (control_.heads.empty()) return;
  // The heads lie above the widget's own area, so the layout has to leave `head_height()` free
  // there.
  fl_rectf(x(), y() - head_height(), w(), head_height(), FL_BACKGROUND_COLOR);
  fl_font(FL_HELVETICA_BOLD, FL_NORMAL_SIZE);
  fl_color(ink_of(*this));
  int left = x() + 4;
  for (std::size_t i = 0; i < control_.heads.size() && i < control_.columns.size(); left += widths_[i++]) {
    draw_plain(control_.heads[i], left, y() - head_height(), widths_[i], head_height());
  }
}

void List::resize(int x, int y, int width, int height) {
  const int wanted = std::accumulate(control_.columns.begin(), control_.columns.end(), 0);
  const int room = std::max(width - Fl::scrollbar_size() - 4, 1);
  for (std::size_t i = 0; i < control_.columns.size(); ++i) {
    // Columns only shrink, in proportion: 300 and 200 in a room of 400 become 240 and 160. The
    // wanted widths stay in the Control, so a wider list gets them back.
    widths_[i] = wanted > room ? control_.columns[i] * room / wanted : control_.columns[i];
  }
  Fl_Hold_Browser::resize(x, y, width, height);
}

void List::fill() {
  while (size() > std::ssize(control_.items)) remove(size());
  int line = 0;
  // Rows are rewritten in place and only the difference is added or removed, as clearing the
  // browser would scroll it to the top. FLTK counts lines from 1.
  for (const std::string& item : control_.items) ++line > size() ? add(item.c_str()) : text(line, item.c_str());
  follow_selection();
}

void List::follow_selection() { control_.selection < 0 ? deselect() : select(control_.selection + 1); }

// Finds the item meant by a typed letter. The search starts after the selection, wraps round and
// ends at the selection itself; an empty list skips the loop and so the division by its size.
std::optional<int> typed_item(const std::vector<std::string>& items, int selection) {
  const int length = Fl::event_length(), count = static_cast<int>(items.size());
  const char* letter = Fl::event_text();
  if (length == 0 || static_cast<unsigned char>(*letter) <= ' ' || Fl::event_state(FL_CTRL | FL_ALT)) return {};
  const auto begins = [&](const std::string& item) { return fl_utf_strncasecmp(item.c_str(), letter, length) == 0; };
  // The first round wants an item that is the letter and nothing more. In "10", "1", "2" with
  // nothing selected, typing 1 gives "1", though "10" comes earlier.
  for (const bool alone : {true, false}) {
    for (int step = 1; step <= count; ++step) {
      const int item = (selection + step) % count;
      const std::string& text = items[static_cast<std::size_t>(item)];
      if (begins(text) && (!alone || static_cast<int>(text.size()) == length)) return item;
    }
  }
  return {};
}

int Picker::pick(int item) {
  // An arrow past either end, or the item already selected, is used up without a callback.
  if (item < 0 || item >= std::ssize(control_.items) || item == control_.selection) return 1;
  wanted = item;
  do_callback();
  return 1;
}

void Choice::draw() {
  draw_box(FL_UP_BOX, FL_BACKGROUND2_COLOR);
  fl_font(FL_HELVETICA, FL_NORMAL_SIZE);
  fl_color(ink_of(*this));
  if (control_.selection >= 0) draw_plain(control_.items[control_.selection], x() + 6, y(), w() - 28, h());
  const int middle = x() + w() - 13, top = y() + h() / 2 - 2;
  fl_polygon(middle - 4, top, middle + 4, top, middle, top + 5);
  if (Fl::focus() == this) draw_focus(FL_UP_BOX, x(), y(), w(), h());
}

int Choice::handle(int event) {
  if (event == FL_FOCUS || event == FL_UNFOCUS) return redraw(), 1;
  const int key = event == FL_KEYBOARD ? Fl::event_key() : 0;
  if (key == FL_Up || key == FL_Down) return pick(control_.selection + (key == FL_Up ? -1 : 1));
  // Spaces are not taken as letters by typed_item, so the space bar gets through to the lines
  // below.
  if (const auto item = key ? typed_item(control_.items, control_.selection) : std::nullopt) return pick(*item);
  if (event != FL_PUSH && key != ' ') return 0;
  take_focus();
  // Tells the callback that no item has been picked.
  wanted = -1;
  do_callback();
  return 1;
}

int Tabs::width_of(const std::string& item) const {
  fl_font(FL_HELVETICA, FL_NORMAL_SIZE);
  // No tab is wider than an equal share, so all of them fit. The font set here is also the one
  // that draw() then writes with.
  return std::min(static_cast<int>(fl_width(item.c_str())) + 24, w() / static_cast<int>(control_.items.size()));
}

void Tabs::draw() {
  fl_rectf(x(), y(), w(), h(), FL_BACKGROUND_COLOR);
  fl_rectf(x(), y() + h() - 1, w(), 1, FL_DARK3);
  int left = x(), index = 0;
  for (const std::string& item : control_.items) {
    const int width = width_of(item);
    if (index++ == control_.selection) {
      fl_rectf(left, y(), width, h() - 3, FL_BACKGROUND2_COLOR);
      fl_rectf(left, y() + h() - 3, width, 3, FL_SELECTION_COLOR);
      if (Fl::focus() == this) draw_focus(FL_FLAT_BOX, left + 2, y() + 2, width - 4, h() - 6);
    }
    fl_color(ink_of(*this));
    draw_plain(item, left, y(), width, h() - 2, FL_ALIGN_CENTER);
    left += width;
  }
}

int Tabs::handle(int event) {
  if (event == FL_FOCUS || event == FL_UNFOCUS) return redraw(), 1;
  const int key = event == FL_KEYBOARD ? Fl::event_key() : 0;
  if (key == FL_Left || key == FL_Right) return pick(control_.selection + (key == FL_Left ? -1 : 1));
  if (event != FL_PUSH) return 0;
  // Adds up the same widths as draw(). A click to the right of the last tab ends with an index
  // equal to the count, which pick() ignores.
  int right = x(), index = 0;
  while (index < std::ssize(control_.items) && (right += width_of(control_.items[index])) <= Fl::event_x()) ++index;
  return pick(index);
}

// The timer holds a plain pointer to this bar, so it has to go first.
Progress::~Progress() { Fl::remove_timeout(step, this); }

void Progress::step(void* self) {
  auto& bar = *static_cast<Progress*>(self);
  bar.phase_ += 8;
  // The next step is asked for by draw(), not here, so a bar that is no longer drawn stops its
  // timer.
  bar.redraw();
}

void Progress::draw() {
  draw_box(FL_DOWN_BOX, FL_BACKGROUND2_COLOR);
  const int room = std::max(w() - 4, 1);
  int from = 0, to = room * control_.range / full_range;
  if (control_.range == marquee) {
    // The block slides in from the left and out at the right. In a room of 100 it is 20 long: a
    // head at 10 fills 0 to 10, one at 110 fills 90 to 100.
    const int length = room / 5, head = phase_ % (room + length);
    from = std::max(head - length, 0), to = std::min(head, room);
    // The bar may be redrawn for other reasons, and a second timer would make it run faster.
    if (!Fl::has_timeout(step, this)) Fl::add_timeout(0.04, step, this);
  }
  fl_rectf(x() + 2 + from, y() + 2, to - from, h() - 4, FL_SELECTION_COLOR);
}

}  // namespace zq::platform::forms::fltk
