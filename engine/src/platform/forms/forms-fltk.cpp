// Forms on X11, as windows of FLTK.
#ifndef _WIN32
#include "platform/forms/native-window.h"

// X11's macros come after our own names.
#include <FL/Fl.H>
#include <FL/Fl_Box.H>
#include <FL/Fl_Choice.H>
#include <FL/Fl_Double_Window.H>
#include <FL/Fl_Hold_Browser.H>
#include <FL/Fl_Return_Button.H>
#include <FL/x.H>

#include <map>

namespace zq::platform::forms {
namespace {

constexpr int text_size = 13, head_height = 22;

// FLTK would end the process without one.
bool display_exists() {
  Display* display = XOpenDisplay(nullptr);
  if (display) XCloseDisplay(display);
  return display != nullptr;
}

// FLTK draws a symbol for "@".
void set_label(Fl_Widget& widget, const std::string& text) {
  std::string plain;
  for (const char letter : text) plain.append(letter == '@' ? 2 : 1, letter);
  widget.copy_label(plain.c_str());
}

void fill_list(Fl_Hold_Browser& list, const Control& control) {
  while (list.size() > std::ssize(control.items)) list.remove(list.size());
  int line = 0;
  for (const std::string& item : control.items) {
    ++line > list.size() ? list.add(item.c_str()) : list.text(line, item.c_str());
  }
  control.selection < 0 ? list.deselect() : list.select(control.selection + 1);
}

void fill_choice(Fl_Choice& choice, const Control& control) {
  choice.clear();
  // `add` would read a slash as a submenu, and join items of one name.
  for (const std::string& item : control.items) choice.replace(choice.add("\n"), item.c_str());
  if (control.selection >= 0) choice.value(control.selection);
}

class FltkWindow final : public NativeWindow {
 public:
  FltkWindow(Form& form, std::uintptr_t owner) : form_(form), window_(form.setup().w, form.setup().h) {
    window_.copy_label(form.setup().title.c_str());
    window_.callback(closing, this);
    for (const Control& control : form.controls()) {
      Fl_Widget* widget = widgets_[control.id] = make(control);
      widget->callback(used, this);
      update(control);
    }
    window_.end();
    window_.position((Fl::w() - window_.w()) / 2, (Fl::h() - window_.h()) / 2);
    window_.show();
    if (owner) XSetTransientForHint(fl_display, fl_xid(&window_), owner);
  }

  void update(const Control& control) override {
    Fl_Widget& widget = *widgets_.at(control.id);
    if (control.kind == Kind::list) fill_list(static_cast<Fl_Hold_Browser&>(widget), control);
    if (control.kind == Kind::choice) fill_choice(static_cast<Fl_Choice&>(widget), control);
    set_label(widget, control.text);
    window_.redraw();
  }
  void hide() override { window_.hide(); }
  bool shown() const override { return const_cast<Fl_Double_Window&>(window_).shown(); }

 private:
  // The window owns what is made while it is open for it.
  Fl_Widget* make(const Control& control) {
    const auto [x, y, w, h] = control.rect;
    switch (control.kind) {
      case Kind::button:
        return control.style & default_button ? new Fl_Return_Button{x, y, w, h} : new Fl_Button{x, y, w, h};
      case Kind::choice:
        return new Fl_Choice{x, y, w, h};
      case Kind::list:
        return make_list(control);
      default:
        return make_label(control.rect, FL_ALIGN_TOP | FL_ALIGN_WRAP);
    }
  }

  static Fl_Box* make_label(const Rect& rect, Fl_Align align) {
    auto* label = new Fl_Box{rect.x, rect.y, rect.w, rect.h};
    label->align(FL_ALIGN_INSIDE | FL_ALIGN_LEFT | align);
    return label;
  }

  Fl_Widget* make_list(const Control& control) {
    const auto [x, y, w, h] = control.rect;
    int left = x;
    for (std::size_t i = 0; i < control.heads.size() && i < control.columns.size(); left += control.columns[i++]) {
      Fl_Box* head = make_label({left, y, control.columns[i], head_height}, FL_ALIGN_CLIP);
      head->labelfont(FL_BOLD);
      set_label(*head, control.heads[i]);
    }
    const int above = control.heads.empty() ? 0 : head_height;
    auto* list = new Fl_Hold_Browser{x, y + above, w, h - above};
    std::vector<int>& widths = column_widths_.emplace_back(control.columns);
    widths.push_back(0);
    list->column_widths(widths.data());
    list->format_char(0);
    return list;
  }

  static void used(Fl_Widget* widget, void* user) {
    auto& self = *static_cast<FltkWindow*>(user);
    for (const auto& [id, one] : self.widgets_) {
      if (one != widget) continue;
      const Control& control = self.form_.at(id);
      if (control.kind == Kind::button) self.form_.click(id);
      if (control.kind == Kind::choice) self.form_.choose(id, static_cast<Fl_Choice*>(widget)->value());
      // A click below the last row leaves the selection where it was.
      if (control.kind == Kind::list && !self.form_.choose(id, static_cast<Fl_Hold_Browser*>(widget)->value() - 1)) {
        self.update(control);
      }
    }
  }

  static void closing(Fl_Widget*, void* user) {
    auto& self = *static_cast<FltkWindow*>(user);
    if (Fl::event() == FL_CLOSE) return self.hide();
    self.form_.click(cancel_id);
  }

  Form& form_;
  std::deque<std::vector<int>> column_widths_;  // FLTK keeps pointers to them
  Fl_Double_Window window_;
  std::map<int, Fl_Widget*> widgets_;
};

}  // namespace

std::unique_ptr<NativeWindow> open_window(Form& form, std::uintptr_t owner) {
  if (!display_exists()) return nullptr;
  Fl::scheme("gtk+");
  Fl::set_font(FL_HELVETICA, " DejaVu Sans");
  Fl::set_font(FL_HELVETICA_BOLD, "BDejaVu Sans");
  FL_NORMAL_SIZE = text_size;
  return std::make_unique<FltkWindow>(form, owner);
}

void platform_wait(int ms) {
  Fl::wait(ms / 1000.0);
  Fl::flush();
}

}  // namespace zq::platform::forms
#endif
