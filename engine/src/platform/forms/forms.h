// Forms: small windows of the desktop with numbered controls. The state is kept here; a toolkit only mirrors it.
#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace zq::platform::forms {

struct Rect {
  int x = 0, y = 0, w = 1, h = 1;
};
enum class Kind : std::uint8_t { label, button, list, choice };
enum Style : unsigned { default_button = 1 };  // Enter clicks it
enum class Notice : std::uint8_t { clicked, selected };
inline constexpr int cancel_id = 2;  // Escape clicks it

// Read freely, change through the form.
struct Control {
  int id = 0;
  Kind kind = Kind::label;
  Rect rect;
  std::string text;
  unsigned style = 0;
  std::vector<std::string> items = {};  // a row of a list joins its columns with tabs
  std::vector<int> columns = {};        // their widths, and their heads
  std::vector<std::string> heads = {};
  int selection = -1;
};

struct Setup {
  std::string title;
  int w = 0, h = 0;  // inside the frame
};

class NativeWindow;

// One that isn't shown needs no display.
class Form {
 public:
  explicit Form(Setup setup);
  Form(const Form&) = delete;
  Form& operator=(const Form&) = delete;
  ~Form();

  Control& add(int id, Kind kind, Rect rect, std::string text = {}, unsigned style = 0);  // before it is shown
  const Control& at(int id) const;                                                        // throws std::out_of_range
  const std::deque<Control>& controls() const { return controls_; }
  const Setup& setup() const { return setup_; }

  // These give no notice.
  void set_text(int id, std::string text);
  void set_items(int id, std::vector<std::string> items);  // the selection stays where it can
  void select(int id, int index);

  bool show(std::uintptr_t owner = 0);  // above that window of the system; false without a display
  void hide();
  bool shown() const;

  // What a user does; false when there is no such button or item.
  bool click(int id);
  bool choose(int id, int index);

  std::function<void(int id, Notice notice)> on_command;

 private:
  Control* find(int id);
  void change(int id, const std::function<void(Control&)>& edit);

  Setup setup_;
  std::deque<Control> controls_;
  std::unique_ptr<NativeWindow> window_;
};

// Until the form is hidden or closed. `idle` is called many times a second, and ends it by answering false.
void run_modal(Form& form, const std::function<bool()>& idle);

}  // namespace zq::platform::forms
