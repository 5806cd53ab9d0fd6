// Forms: windows of the desktop with numbered controls. The state is kept here; a toolkit only mirrors it.
//
// Everything but `post` belongs to one thread. Handlers are called from `wait` (loop.h), never from inside the toolkit.
#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace zq::platform::forms {

struct Rect {
  int x = 0, y = 0, w = 1, h = 1;
  bool operator==(const Rect&) const = default;
};

// `edit` has one line, `text` many. A `choice` and `tabs` take only the top row of their rectangle.
enum class Kind : std::uint8_t { label, button, check, edit, text, list, choice, tabs, progress, canvas };
enum Style : unsigned {
  default_button = 1,  // Enter clicks it
  read_only = 2,
  password = 4,
  digits = 8,
  title_font = 16,
  fixed_font = 32,
  unwrapped = 64,  // long lines of a text are scrolled to
};
enum class Notice : std::uint8_t { clicked, changed, selected, activated };  // the last: a double click in a list
inline constexpr int cancel_id = 2;                                          // Escape clicks it
inline constexpr int full_range = 1000, marquee = -1;                        // of a progress bar

// A canvas keeps the pointer from press to release; `lost` comes when its window goes meanwhile.
enum class Pointer : std::uint8_t { left_down, left_up, right_down, right_up, move, wheel, lost };
struct PointerEvent {
  Pointer kind = Pointer::move;
  int x = 0, y = 0;   // in the canvas
  float notches = 0;  // of the wheel; positive away from the user
  bool alt = false;   // or Ctrl, since desktops take Alt with a drag for themselves
};

struct Picture {
  int w = 0, h = 0;
  std::vector<std::uint8_t> rgba = {};
};

struct MenuItem {
  int id = 0;
  std::string text;  // a dividing line when empty
  std::vector<MenuItem> items = {};
  bool checked = false, enabled = true;
};

// Read freely, change through the form. Texts are UTF-8 with line feeds; "&" marks an access key on buttons only.
struct Control {
  int id = 0;
  Kind kind = Kind::label;
  Rect rect;
  std::string text;
  unsigned style = 0;
  std::string cue = {};                 // shown in an empty edit
  std::size_t limit = 0;                // of the characters that a user can type; 0 for none
  std::vector<std::string> items = {};  // a row of a list joins its columns with tabs
  std::vector<int> columns = {};        // their widths, and their heads
  std::vector<std::string> heads = {};
  int selection = -1;
  int range = 0;  // 0 to `full_range`, or `marquee`
  bool checked = false, enabled = true, visible = true;
  Picture picture = {};  // one of another size is fitted into the canvas, on black
};

struct Setup {
  std::string title;
  int w = 0, h = 0;           // inside the frame and below the menu bar
  int min_w = 0, min_h = 0;   // without them the size is fixed
  bool only_shrinks = false;  // to them on a small screen; its user can't resize it
  bool no_focus = false;      // it never takes the keyboard
  bool modal = false;         // while it is shown the other forms take no input
};

class NativeWindow;
enum class Aspect : std::uint8_t;

// One that isn't shown needs no display.
class Form {
 public:
  explicit Form(Setup setup);
  Form(const Form&) = delete;
  Form& operator=(const Form&) = delete;
  ~Form();

  Control& add(int id, Kind kind, Rect rect, std::string_view text = {}, unsigned style = 0);  // before it is shown
  const Control* find(int id) const;
  const Control& at(int id) const;  // throws std::out_of_range, as do all that change a control
  const std::string& text(int id) const { return at(id).text; }
  const std::deque<Control>& controls() const { return controls_; }
  const std::vector<MenuItem>& menu() const { return menu_; }
  const Setup& setup() const { return setup_; }  // with the title and the size as they are now

  // These give no notice, but for a new text of an edit, which is `changed` at once.
  void set_text(int id, std::string_view text);
  void set_items(int id, std::vector<std::string> items);  // the selection stays where it can
  void select(int id, int index);
  void check(int id, bool checked);
  void set_range(int id, int range);
  void enable(int id, bool enabled);  // a control that loses the keyboard by this gets it back
  void reveal(int id, bool visible);
  void place(int id, Rect rect);
  void show_picture(int id, Picture picture);
  void repaint(int id);                       // any number of them give one `on_paint`, if the canvas can be seen
  void focus(int id);                         // with all of an edit's text selected
  void set_menu(std::vector<MenuItem> menu);  // the first time before it is shown
  void title(std::string title);

  // Above the system's window `owner`. False without a display. It calls `on_size`.
  bool show(std::uintptr_t owner = 0, bool activate = true);
  void hide();
  bool shown() const;
  bool minimised() const;
  // Inside the system's window `parent`, which keeps the keyboard; with 0 it floats at that place of the screen.
  void dock(std::uintptr_t parent, Rect at);
  std::uintptr_t parent() const { return parent_; }
  Rect frame() const;             // on the screen
  std::uintptr_t native() const;  // 0 while it is hidden
  Picture print();                // as it is painted, also while hidden; empty without a display

  // Both end with the form, and wait while a dialog is open.
  void post(std::function<void()> work);           // from any thread
  void every(int ms, std::function<bool()> work);  // until it answers false; a late one runs once

  // What a user does; false when it is refused. `click` also takes the items of the menu.
  bool click(int id);
  bool type(int id, std::string_view whole_text);
  bool choose(int id, int index);
  bool point(int id, const PointerEvent& event);
  void resize(int w, int h);
  bool close();

  std::function<void(int id, Notice notice)> on_command;
  std::function<bool(int id, const PointerEvent& event)> on_pointer;
  std::function<void(int w, int h)> on_size;
  std::function<void(int id)> on_paint;                   // a canvas wants a new picture
  std::function<bool()> on_close;                         // false keeps the window
  std::function<void(const std::string& what)> on_error;  // what a handler threw; without it that leaves `wait`

 private:
  friend class NativeWindow;
  friend struct Loop;
  using Clock = std::chrono::steady_clock;
  struct Timer {
    std::chrono::milliseconds period;
    Clock::time_point due;
    std::function<bool()> work;
  };

  Control& own(int id) { return const_cast<Control&>(at(id)); }
  const Control* usable(int id) const;
  template <class Value>
  bool change(int id, Value Control::*field, Value value, Aspect aspect);
  void notify(int id, Notice notice);
  void take_size(int w, int h);

  Setup setup_;
  std::deque<Control> controls_;
  std::vector<MenuItem> menu_;
  std::uintptr_t owner_ = 0, parent_ = 0;
  bool placed_ = false;  // else it appears in the middle of the screen
  int x_ = 0, y_ = 0;
  int first_focus_ = 0;

  std::deque<std::function<void()>> events_;
  std::vector<int> stale_canvases_;
  std::vector<std::shared_ptr<Timer>> timers_;
  std::mutex posts_lock_;
  std::deque<std::function<void()>> posts_;
  std::unique_ptr<NativeWindow> window_;
};

// Of a window that is not ours, such as the game's.
struct ForeignWindow {
  bool exists = false, viewable = false;
  Rect frame;  // on the screen
};
ForeignWindow look_at_window(std::uintptr_t window);
void use_dark_colours();    // of every form, if none was shown yet
Rect work_area(Rect near);  // of the monitor that shows most of it; 0 by 0 without a display

}  // namespace zq::platform::forms
