// The toolkit's window, with the one list that its choices drop down.
#pragma once

#include "platform/forms/fltk-controls.h"

// X11's macros come after our own names.
#include <FL/Fl_Double_Window.H>

namespace zq::platform::forms::fltk {

class Frame final : public Fl_Double_Window {
 public:
  Frame(int w, int h) : Fl_Double_Window(w, h) {}
  void finish();  // after the last control
  void let_resize(int least_width, int least_height);

  void drop_down(const Control& control, const Fl_Widget& below, std::function<void(int item)> chosen);
  void close_list();

  void resize(int x, int y, int w, int h) override;
  int handle(int event) override;
  std::function<void()> on_resize;
  bool keeps_keyboard = false;  // it is not passed on to the first control

 private:
  void draw() override;
  int handle_list(int event);
  void take_item();

  Fl_Hold_Browser* list_ = nullptr;
  std::function<void(int)> chosen_;
  std::vector<std::string> items_;  // of the list
  Fl_Widget* opener_ = nullptr;
  bool list_pushed_ = false;                // and not released yet
  int least_width_ = 0, least_height_ = 0;  // without them its user can't resize it
};

}  // namespace zq::platform::forms::fltk
