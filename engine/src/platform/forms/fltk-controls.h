// The controls that FLTK lacks, or has in a way that does not serve.
#pragma once

#include "platform/forms/forms.h"

// X11's macros come after our own names.
#include <FL/Fl.H>
#include <FL/Fl_Button.H>
#include <FL/Fl_Hold_Browser.H>
#include <FL/Fl_Input.H>
#include <FL/Fl_Text_Editor.H>

namespace zq::platform::forms::fltk {

inline constexpr int row_height = 26;  // of a closed choice, of tabs and of the menu bar

// FLTK draws a symbol for "@".
std::string without_symbols(const std::string& text);

// A widget that draws what its control says.
class Mirror : public Fl_Widget {
 public:
  explicit Mirror(const Control& control) : Fl_Widget(0, 0, 1, 1), control_(control) {}

 protected:
  const Control& control_;
};

class Edit final : public Fl_Input {
 public:
  explicit Edit(const Control& control);
  void draw() override;
  int handle(int event) override;

 private:
  const Control& control_;
};

class Text final : public Fl_Text_Editor {
 public:
  explicit Text(const Control& control);
  ~Text() override;
  int handle(int event) override;
  void set(const std::string& text);  // caret and scroll position stay where they can
  std::string get() const;

 private:
  const Control& control_;
  Fl_Text_Buffer buffer_;
};

class List final : public Fl_Hold_Browser {
 public:
  explicit List(const Control& control);
  void draw() override;
  void resize(int x, int y, int w, int h) override;
  void fill();
  void follow_selection();
  int head_height() const { return control_.heads.empty() ? 0 : 22; }  // it lies above the widget

 private:
  const Control& control_;
  std::vector<int> widths_;  // of the columns, which get narrower where the list is too small for them
};

// The next item that begins with the letter typed, sooner one that is nothing else; none for other keys.
std::optional<int> typed_item(const std::vector<std::string>& items, int selection);

// Its callback comes with the item that is wanted, or with none to have the list opened.
class Picker : public Mirror {
 public:
  using Mirror::Mirror;
  int wanted = -1;

 protected:
  int pick(int item);
};

// FLTK's own runs a loop until its list is closed, and the game would stand still.
class Choice final : public Picker {
 public:
  using Picker::Picker;
  void draw() override;
  int handle(int event) override;
};

class Tabs final : public Picker {
 public:
  using Picker::Picker;
  void draw() override;
  int handle(int event) override;

 private:
  int width_of(const std::string& item) const;
};

class Progress final : public Mirror {
 public:
  using Mirror::Mirror;
  ~Progress() override;
  void draw() override;

 private:
  static void step(void* self);
  int phase_ = 0;
};

class Canvas final : public Mirror {
 public:
  Canvas(const Control& control, std::function<void(PointerEvent)> send) : Mirror(control), send_(std::move(send)) {}
  void draw() override;
  int handle(int event) override;
  void lose_pointer();

 private:
  void send(Pointer kind, float notches = 0);
  std::function<void(PointerEvent)> send_;
  PointerEvent last_;
  bool held_ = false;
};

}  // namespace zq::platform::forms::fltk
