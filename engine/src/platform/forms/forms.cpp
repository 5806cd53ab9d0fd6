/*
 * Keeps the whole state of a form and passes changes on to a native window when there is one.
 * Setters go through `change`, which compares, stores and then tells the window what differs; the
 * calls that act for a user first test whether the control allows it, and add a notice. `show` and
 * `print` make the window when it is first needed, and `dock` throws it away for another parent,
 * so the state must be complete without it. Canvases are only queued here; the loop paints them.
 */
#include "platform/forms/forms.h"

#include <algorithm>
#include <stdexcept>

#include "platform/forms/loop.h"
#include "platform/forms/native-window.h"

namespace zq::platform::forms {
namespace {

std::string with_line_feeds(std::string_view text) {
  std::string plain;
  plain.reserve(text.size());
  for (const char letter : text) {
    // The carriage return is already copied when its line feed comes, so it is taken back:
    // "a\r\nb" becomes "a\nb". One without a line feed stays.
    if (letter == '\n' && plain.ends_with('\r')) plain.pop_back();
    plain += letter;
  }
  return plain;
}

bool can_be_typed(const Control& control, std::string_view text) {
  if ((control.kind != Kind::edit && control.kind != Kind::text) || control.style & read_only) return false;
  if (control.style & digits && text.find_first_not_of("0123456789") != text.npos) return false;
  // Every byte of a UTF-8 character after its first has the form 10xxxxxx, so "é", which is C3 A9,
  // counts once against the limit.
  const auto begins_character = [](char byte) { return (byte & 0xC0) != 0x80; };
  return !control.limit || static_cast<std::size_t>(std::ranges::count_if(text, begins_character)) <= control.limit;
}

bool offers(const std::vector<MenuItem>& items, int id) {
  return std::ranges::any_of(items, [id](const MenuItem& item) {
    // An item with a submenu can't be clicked itself, and when disabled it hides all below it.
    return item.enabled && (item.items.empty() ? item.id == id && !item.text.empty() : offers(item.items, id));
  });
}

}  // namespace

Form::Form(Setup setup) : setup_(std::move(setup)) { Loop::enter(*this); }

Form::~Form() {
  // Hiding comes first, while the loop still knows the form; after `leave` its steps stop touching
  // it.
  hide();
  Loop::leave(*this);
}

Control& Form::add(int id, Kind kind, Rect rect, std::string_view text, unsigned style) {
  if (find(id)) throw std::logic_error("the form has two controls " + std::to_string(id));
  // A deque keeps references to its elements valid as more are appended, so the caller may hold on
  // to this one.
  return controls_.emplace_back(Control{id, kind, rect, with_line_feeds(text), style});
}

const Control* Form::find(int id) const {
  const auto found = std::ranges::find(controls_, id, &Control::id);
  return found == controls_.end() ? nullptr : &*found;
}

const Control& Form::at(int id) const {
  const Control* control = find(id);
  if (!control) throw std::out_of_range("the form has no control " + std::to_string(id));
  return *control;
}

const Control* Form::usable(int id) const {
  const Control* control = find(id);
  return control && control->enabled ? control : nullptr;
}

template <class Value>
bool Form::change(int id, Value Control::*field, Value value, Aspect aspect) {
  Control& control = own(id);
  // An equal value ends here without update or notice, so a handler that sets the text it was just
  // told of doesn't call itself again.
  if (control.*field == value) return false;
  control.*field = std::move(value);
  // Checked after a change of any field: with three items left, a selection of 5 becomes -1, and
  // so does `select(id, 7)`.
  if (control.selection < 0 || control.selection >= std::ssize(control.items)) control.selection = -1;
  if (window_) window_->update(control, aspect);
  return true;
}

void Form::notify(int id, Notice notice) {
  if (on_command) on_command(id, notice);
}

void Form::set_text(int id, std::string_view text) {
  if (change(id, &Control::text, with_line_feeds(text), Aspect::text) && at(id).kind == Kind::edit) {
    notify(id, Notice::changed);
  }
}

void Form::set_items(int id, std::vector<std::string> items) {
  change(id, &Control::items, std::move(items), Aspect::items);
}
void Form::select(int id, int index) { change(id, &Control::selection, index, Aspect::selection); }
void Form::check(int id, bool checked) { change(id, &Control::checked, checked, Aspect::value); }
void Form::enable(int id, bool enabled) { change(id, &Control::enabled, enabled, Aspect::enabled); }

void Form::set_range(int id, int range) {
  // -5 becomes `marquee` and 1500 becomes 1000.
  change(id, &Control::range, std::clamp(range, marquee, full_range), Aspect::value);
}

void Form::reveal(int id, bool visible) {
  // The loop drops the request of a canvas that is hidden when its turn comes, so showing it must
  // ask anew.
  if (change(id, &Control::visible, visible, Aspect::visible)) repaint(id);
}

void Form::place(int id, Rect rect) {
  if (change(id, &Control::rect, rect, Aspect::rect)) repaint(id);
}

void Form::show_picture(int id, Picture picture) {
  // Negative sides are refused before the product, where they would turn into huge unsigned
  // numbers. A picture of 2 by 3 needs 24 bytes.
  if (picture.w < 0 || picture.h < 0 || picture.rgba.size() != std::size_t{4} * picture.w * picture.h) {
    throw std::invalid_argument("a picture's bytes do not fit its size");
  }
  // Pictures have no comparison, so this goes past `change`, and an equal one is sent to the
  // window again.
  own(id).picture = std::move(picture);
  if (window_) window_->update(at(id), Aspect::picture);
}

void Form::repaint(int id) {
  if (at(id).kind == Kind::canvas && !std::ranges::count(stale_canvases_, id)) stale_canvases_.push_back(id);
}

void Form::focus(int id) {
  // `at` throws for an unknown id before anything is kept. `show` applies the id later, and takes
  // 0 as none.
  first_focus_ = at(id).id;
  if (shown()) window_->focus(id);
}

void Form::set_menu(std::vector<MenuItem> menu) {
  menu_ = std::move(menu);
  if (window_) window_->update_menu();
}

void Form::title(std::string title) {
  if (title == setup_.title) return;
  setup_.title = std::move(title);
  if (window_) window_->update_title();
}

bool Form::show(std::uintptr_t owner, bool activate) {
  if (shown()) return true;
  // The handler can lay out the controls before the first window is made from them. It runs even
  // if no window can be made.
  if (on_size) on_size(setup_.w, setup_.h);
  if (!window_) window_ = make_window(*this);
  if (!window_) return false;
  owner_ = owner;
  if (placed_) window_->move({x_, y_, setup_.w, setup_.h});
  window_->show(owner, activate);
  if (first_focus_) window_->focus(first_focus_);
  for (const Control& control : controls_) repaint(control.id);
  return true;
}

void Form::hide() {
  if (!shown()) return;
  // Must precede the hiding, since `frame` asks the window only while it is shown. A docked form
  // keeps its place relative to the parent, which `frame` would give in screen coordinates.
  if (placed_ && !parent_) x_ = frame().x, y_ = frame().y;
  window_->hide();
}

bool Form::shown() const { return window_ && window_->shown(); }
bool Form::minimised() const { return window_ && window_->minimised(); }
std::uintptr_t Form::native() const { return shown() ? window_->handle() : 0; }

// A window that the desktop manages cannot be moved into another, so it is made anew.
void Form::dock(std::uintptr_t parent, Rect at) {
  // A floating form is moved even to the same place, because `x_` and `y_` don't follow the user's
  // dragging.
  if (parent && parent == parent_ && at == Rect{x_, y_, setup_.w, setup_.h}) return;
  const bool was_shown = shown();
  if (parent != parent_) {
    hide();
    window_.reset();
  }
  parent_ = parent;
  placed_ = true;
  x_ = at.x, y_ = at.y;
  if (window_) window_->move(at);
  take_size(at.w, at.h);
  // Does something only if the window was thrown away above; otherwise the form is still shown and
  // this returns at once.
  if (was_shown) show(owner_, false);
}

Rect Form::frame() const {
  if (shown()) return window_->frame();
  const Rect around = parent_ ? look_at_window(parent_).frame : Rect{};
  // With the parent at 100, 50 and the form at 10, 20 inside it, the answer is 110, 70.
  return {around.x + x_, around.y + y_, setup_.w, setup_.h};
}

Picture Form::print() {
  if (!window_) window_ = make_window(*this);
  return window_ ? window_->print() : Picture{};
}

void Form::post(std::function<void()> work) {
  {
    const std::lock_guard lock{posts_lock_};
    posts_.push_back(std::move(work));
  }
  // Comes after the work is queued, so that the woken loop finds it, and outside the lock, as
  // `wake` takes its own.
  Loop::wake();
}

void Form::every(int ms, std::function<bool()> work) {
  const std::chrono::milliseconds period{ms};
  // Shared, because the loop walks a copy of the list while the work may change it. The first run
  // is one period away.
  timers_.push_back(std::make_shared<Timer>(Timer{period, Clock::now() + period, std::move(work)}));
}

bool Form::click(int id) {
  const Control* control = usable(id);
  if (control && control->kind == Kind::check) {
    // Toggled before the notice, so the handler reads the new state. A menu item with the same id
    // still works while the control is disabled.
    check(id, !control->checked);
  } else if (!(control && control->kind == Kind::button) && !offers(menu_, id)) {
    return false;
  }
  notify(id, Notice::clicked);
  return true;
}

bool Form::type(int id, std::string_view whole_text) {
  const Control* control = usable(id);
  if (!control || !can_be_typed(*control, whole_text)) return false;
  // Not `set_text`, which would give an edit a second notice. Here one follows even when the text
  // is the same.
  change(id, &Control::text, with_line_feeds(whole_text), Aspect::text);
  notify(id, Notice::changed);
  return true;
}

bool Form::choose(int id, int index) {
  const Control* control = usable(id);
  if (!control || index < 0 || index >= std::ssize(control->items)) return false;
  select(id, index);
  notify(id, Notice::selected);
  return true;
}

// A gesture that has begun may always end.
bool Form::point(int id, const PointerEvent& event) {
  const bool ends = event.kind == Pointer::left_up || event.kind == Pointer::right_up || event.kind == Pointer::lost;
  const Control* control = ends ? find(id) : usable(id);
  return control && control->kind == Kind::canvas && on_pointer && on_pointer(id, event);
}

void Form::resize(int w, int h) {
  // Inside a parent the stored place holds; a floating window may have been dragged, so it is
  // asked.
  Rect at = parent_ ? Rect{x_, y_} : frame();
  at.w = std::max(w, setup_.min_w), at.h = std::max(h, setup_.min_h);
  if (window_) window_->move(at);
  take_size(at.w, at.h);
}

void Form::take_size(int w, int h) {
  // A size the window reports back after `resize` ends here, so `on_size` isn't called twice for
  // it.
  if (w == setup_.w && h == setup_.h) return;
  setup_.w = w, setup_.h = h;
  if (on_size) on_size(w, h);
}

bool Form::close() {
  if (on_close && !on_close()) return false;
  hide();
  return true;
}

}  // namespace zq::platform::forms
