/*
 * Runs the window around a form's controls and the single hidden browser that serves as the
 * drop-down list of its choices. drop_down fills and places the browser and takes the keyboard;
 * while it is visible, handle offers events to handle_list first. A chosen row closes the list and
 * then reaches the stored callback as an index from 0. finish must come before drop_down,
 * close_list or draw, since these use the browser unconditionally.
 */
#include "platform/forms/fltk-window.h"

#include <FL/fl_draw.H>

#include <algorithm>
#include <utility>

namespace zq::platform::forms::fltk {

void Frame::finish() {
  list_ = new Fl_Hold_Browser{0, 0, 1, 1};
  list_->format_char(0);
  list_->box(FL_BORDER_BOX);
  list_->has_scrollbar(Fl_Browser_::VERTICAL);
  list_->clear_visible_focus();
  list_->callback([](Fl_Widget*) {});
  list_->hide();
  end();
}

// Upwards when there is more room there.
void Frame::drop_down(const Control& control, const Fl_Widget& below, std::function<void(int)> chosen) {
  constexpr int most_rows = 16;
  if (control.items.empty()) return;
  chosen_ = std::move(chosen);
  items_ = control.items;
  list_->clear();
  fl_font(FL_HELVETICA, FL_NORMAL_SIZE);
  int width = below.w();
  for (const std::string& item : control.items) {
    list_->add(item.c_str());
    width = std::max(width, static_cast<int>(fl_width(item.c_str())) + 30);
  }
  width = std::min(width, w());
  const int wanted = std::min(list_->size(), most_rows) * fl_height() + 4;
  const int bottom = below.y() + below.h(), under = h() - bottom;
  // In a window 400 high, with a choice from 274 to 300 and 200 wanted, 100 lies below and 274
  // above, so the list goes up and starts at 74.
  const bool down = wanted <= under || under >= below.y();
  const int height = std::min(wanted, down ? under : below.y());
  list_->resize(std::min(below.x(), w() - width), down ? bottom : below.y() - height, width, height);
  if (control.selection >= 0) list_->select(control.selection + 1);
  list_->show();
  opener_ = Fl::focus();
  Fl::focus(this);  // the keys are the list's now
  redraw();
}

void Frame::close_list() {
  // Fl_Browser has a visible(int) of its own that hides the widget's, hence the qualified call.
  if (!list_->Fl_Widget::visible()) return;
  list_->hide();
  if (opener_ && contains(opener_)) opener_->take_focus();
  redraw();
}

void Frame::take_item() {
  // Closed first, so that the callback runs with the keyboard already handed back; the hidden
  // browser keeps its value.
  close_list();
  if (list_->value() > 0) chosen_(list_->value() - 1);
}

int Frame::handle_list(int event) {
  const int key = Fl::event_key();
  switch (event) {
    case FL_PUSH:
      if (!Fl::event_inside(list_)) return close_list(), 1;
      list_->handle(event);
      if (!list_->scrollbar.visible() || !Fl::event_inside(&list_->scrollbar)) take_item();
      return 1;
    case FL_KEYBOARD:
      if (key == FL_Up || key == FL_Down) {
        // With no row selected the value is 0, and both keys lead to row 1. drop_down refuses
        // empty lists, so the upper bound is at least 1.
        list_->select(std::clamp(list_->value() + (key == FL_Up ? -1 : 1), 1, list_->size()));
      }
      if (key == FL_Enter || key == FL_KP_Enter || key == ' ') take_item();
      if (key == FL_Escape || key == FL_Tab) close_list();
      if (const auto item = typed_item(items_, list_->value() - 1))
        list_->select(*item + 1), list_->middleline(*item + 1);
      return 1;
    case FL_MOUSEWHEEL:
      return list_->handle(event), 1;
    default:
      return event == FL_MOVE;
  }
}

int Frame::handle(int event) {
  const bool listed = list_ && list_->Fl_Widget::visible() && handle_list(event);
  if (event == FL_PUSH) list_pushed_ = listed;
  // The list closes when it is pushed, and FLTK would give the release to what lay below.
  if (listed || (event == FL_RELEASE && std::exchange(list_pushed_, false))) return 1;
  if (event == FL_FOCUS && keeps_keyboard) return 1;
  return Fl_Double_Window::handle(event);
}

void Frame::let_resize(int least_width, int least_height) {
  least_width_ = least_width, least_height_ = least_height;
  size_range(least_width, least_height);
}

// The form places the controls.
void Frame::resize(int x, int y, int width, int height) {
  const bool other_size = width != w() || height != h();
  Fl_Double_Window::resize(x, y, width, height);
  if (!other_size) return;
  if (least_width_) size_range(least_width_, least_height_);  // the toolkit has fixed a size that the program gave
  close_list();
  if (on_resize) on_resize();
}

// A control that drew only itself would paint over the list.
void Frame::draw() {
  // Given an argument, clear_damage sets these bits, so everything is drawn anew, the list last.
  if (list_->Fl_Widget::visible()) clear_damage(FL_DAMAGE_ALL);
  Fl_Double_Window::draw();
}

}  // namespace zq::platform::forms::fltk
