#include "platform/forms/forms.h"

#include <algorithm>
#include <stdexcept>

#include "platform/forms/native-window.h"

namespace zq::platform::forms {

Form::Form(Setup setup) : setup_(std::move(setup)) {}
Form::~Form() = default;

Control& Form::add(int id, Kind kind, Rect rect, std::string text, unsigned style) {
  return controls_.emplace_back(Control{id, kind, rect, std::move(text), style});
}

const Control& Form::at(int id) const {
  const auto found = std::ranges::find(controls_, id, &Control::id);
  if (found == controls_.end()) throw std::out_of_range("the form has no control " + std::to_string(id));
  return *found;
}

Control* Form::find(int id) {
  const auto found = std::ranges::find(controls_, id, &Control::id);
  return found == controls_.end() ? nullptr : &*found;
}

void Form::change(int id, const std::function<void(Control&)>& edit) {
  Control& control = *find(at(id).id);
  edit(control);
  if (control.selection < 0 || control.selection >= std::ssize(control.items)) control.selection = -1;
  if (window_) window_->update(control);
}

void Form::set_text(int id, std::string text) {
  change(id, [&](Control& control) { control.text = std::move(text); });
}

void Form::set_items(int id, std::vector<std::string> items) {
  change(id, [&](Control& control) { control.items = std::move(items); });
}

void Form::select(int id, int index) {
  change(id, [index](Control& control) { control.selection = index; });
}

bool Form::show(std::uintptr_t owner) {
  if (!shown()) window_ = open_window(*this, owner);
  return shown();
}

void Form::hide() {
  if (window_) window_->hide();
}

bool Form::shown() const { return window_ && window_->shown(); }

bool Form::click(int id) {
  const Control* control = find(id);
  if (!control || control->kind != Kind::button) return false;
  if (on_command) on_command(id, Notice::clicked);
  return true;
}

bool Form::choose(int id, int index) {
  const Control* control = find(id);
  if (!control || index < 0 || index >= std::ssize(control->items)) return false;
  select(id, index);
  if (on_command) on_command(id, Notice::selected);
  return true;
}

void run_modal(Form& form, const std::function<bool()>& idle) {
  if (!form.shown()) return;
  while (form.shown() && idle()) platform_wait(16);
  form.hide();
  platform_wait(0);  // or the window would stay on the screen
}

}  // namespace zq::platform::forms
