// Forms on X11, as windows of FLTK.
#include "platform/forms/fltk-window.h"
#include "platform/forms/native-window.h"

// X11's macros come after our own names.
#include <FL/Fl_Box.H>
#include <FL/Fl_Check_Button.H>
#include <FL/Fl_Image_Surface.H>
#include <FL/Fl_Menu_Bar.H>
#include <FL/Fl_Return_Button.H>
#include <FL/fl_draw.H>
#include <FL/x.H>
#include <X11/Xatom.h>

#include <algorithm>
#include <map>

namespace zq::platform::forms {
namespace {

using namespace fltk;

constexpr int text_size = 13, title_size = 20;

// Without the toolkit's arrow, of which this background leaves only a few lines.
struct DefaultButton : Fl_Return_Button {
  using Fl_Return_Button::Fl_Return_Button;
  // Just the drawing changes; Enter still presses it through the base class.
  void draw() override { Fl_Button::draw(); }
};

// A handler may show, hide or disable the control that the next click or key is meant for. So input waits for it.
struct Input {
  // Set when a callback has queued work for the program, cleared by platform_wait.
  bool handler_due = false;
  std::vector<XEvent> held;
} input;

// FLTK calls this with raw X events before it handles them itself; 1 means that the event is
// taken.
int hold_input(void* event, void*) {
  const XEvent& raw = *static_cast<XEvent*>(event);
  // X numbers keys, buttons, motion, enter, leave and focus in this one range. Exposures and size
  // changes lie outside it and still pass, so windows go on being painted while input waits.
  const bool of_user = raw.type >= KeyPress && raw.type <= FocusOut;
  if (!input.handler_due || !of_user) return 0;
  input.held.push_back(raw);
  return 1;
}

bool dark = false;

// Flat faces with a thin edge, in the colours of the game's own settings.
void darken_toolkit() {
  const auto box = [](int x, int y, int w, int h, Fl_Color face) {
    fl_rectf(x, y, w, h, face);
    fl_color(fl_rgb_color(80, 95, 104));
    fl_rect(x, y, w, h);
  };
  // The last four numbers tell FLTK what the edge takes from the inside: one pixel at the left and
  // top, two from the width and height.
  for (const Fl_Boxtype type : {FL_UP_BOX, FL_DOWN_BOX, FL_THIN_UP_BOX, FL_THIN_DOWN_BOX, FL_BORDER_BOX})
    Fl::set_boxtype(type, box, 1, 1, 2, 2);
  Fl::background(22, 29, 35);
  Fl::background2(12, 18, 23);
  Fl::foreground(222, 226, 224);
  Fl::set_color(FL_SELECTION_COLOR, 184, 146, 82);
}

// FLTK would end the process without a display.
bool start_toolkit() {
  // Later calls end here, so colours and fonts are set up once.
  if (fl_display) return true;
  Display* display = XOpenDisplay(nullptr);
  if (!display) return false;
  fl_open_display();
  XCloseDisplay(display);  // only now: a server whose last client has gone starts anew
  Fl::lock();              // or nothing could wake it
  Fl::add_system_handler(hold_input, nullptr);
  if (dark) {
    darken_toolkit();
  } else {
    Fl::scheme("gtk+");
    Fl::background(236, 237, 240);
    Fl::set_color(FL_SELECTION_COLOR, 48, 108, 190);
  }
  // FLTK reads the first character of a font name as its style: a blank is plain, B is bold.
  Fl::set_font(FL_HELVETICA, " DejaVu Sans Condensed");
  Fl::set_font(FL_HELVETICA_BOLD, "BDejaVu Sans Condensed");
  Fl::set_font(FL_COURIER, " DejaVu Sans Mono");
  FL_NORMAL_SIZE = text_size;
  return true;
}

// Ties one form to its widgets. Changes in the form arrive through update, which carries them over
// to the widget; what the user does arrives through the static callbacks, which write it into the
// control's state and then notify the form or queue a call to it.
class FltkWindow final : public NativeWindow {
 public:
  explicit FltkWindow(Form& form)
      : NativeWindow(form), top_(form.menu().empty() ? 0 : row_height), window_(form.setup().w, form.setup().h + top_) {
    if (top_) menu_bar_ = new Fl_Menu_Bar{0, 0, window_.w(), top_};
    // The window is the current group from its construction until finish ends it, so the menu bar
    // and the controls made here become its children.
    for (const Control& control : form.controls()) add(control);
    window_.finish();
    window_.callback(closing, this);
    window_.on_resize = [this] { follow_size(); };
    const Setup& setup = form.setup();
    // Without this call the window keeps the size it was given. Form sizes leave out the menu bar,
    // so its height is added here.
    if (setup.min_w && !setup.only_shrinks && !form.parent()) window_.let_resize(setup.min_w, setup.min_h + top_);
    if (setup.modal) window_.set_modal();
    window_.position(std::max((Fl::w() - window_.w()) / 2, 0), std::max((Fl::h() - window_.h()) / 2, 0));
    update_title();
    update_menu();
  }

  void show(std::uintptr_t owner, bool activate) override {
    if (form_.parent()) return show_docked();
    if (form_.setup().min_w && !shown()) fit_screen();
    // A window manager reads the hints once, as soon as it learns of the window.
    XGrabServer(fl_display);
    window_.show();
    if (owner) XSetTransientForHint(fl_display, handle(), owner);
    if (!activate) {
      // By the desktop's window hints, a user time of 0 asks the window manager not to give the
      // window the focus when it appears.
      const unsigned long never = 0;
      XChangeProperty(fl_display, handle(), XInternAtom(fl_display, "_NET_WM_USER_TIME", False), XA_CARDINAL, 32,
                      PropModeReplace, reinterpret_cast<const unsigned char*>(&never), 1);
    }
    if (form_.setup().no_focus) {
      // The input field stays False, which together with InputHint says that the window doesn't
      // want the keyboard.
      XWMHints hints{};
      hints.flags = InputHint;
      XSetWMHints(fl_display, handle(), &hints);
    }
    XUngrabServer(fl_display);
    // Sends the ungrab now; while it sat in the buffer, other clients could be kept waiting.
    XFlush(fl_display);
  }

  void hide() override {
    window_.close_list();
    window_.hide();
    XFlush(fl_display);  // or it would stay on the screen until the next wait
  }

  bool shown() const override { return handle() != 0; }
  // An iconified window keeps its X window although FLTK counts it as not visible; a hidden one
  // has no handle at all.
  bool minimised() const override { return shown() && !window_.visible(); }
  std::uintptr_t handle() const override { return fl_xid(&window_); }
  // Asks the server, since a docked window is moved past FLTK and its coordinates there would not
  // fit the screen.
  Rect frame() const override { return look_at_window(handle()).frame; }

  // Inside a parent the toolkit must not place it: it counts from the screen's corner.
  void move(Rect at) override {
    // Kept for show_docked, as a docked window has no X window to move before it is shown.
    at_ = at;
    if (!form_.parent() || !shown()) return window_.resize(at.x, at.y, at.w, at.h + top_);
    // X refuses a width or height of 0.
    XMoveResizeWindow(fl_display, handle(), at.x, at.y, std::max(at.w, 1), std::max(at.h + top_, 1));
  }

  // Drawing a hidden window as a whole gives black.
  Picture print() override {
    // Draws the children one by one into an offscreen surface and reads the pixels back, leaving
    // out the menu bar's rows at the top.
    Fl_Image_Surface surface{window_.w(), window_.h()};
    surface.set_current();
    fl_rectf(0, 0, window_.w(), window_.h(), FL_BACKGROUND_COLOR);
    for (int i = 0; i < window_.children(); ++i) {
      Fl_Widget* child = window_.child(i);
      child->clear_damage(FL_DAMAGE_ALL);
      // Asks for the child's own flag, which does not depend on whether the window is shown.
      if (child->visible()) child->draw();
      child->clear_damage();
    }
    Picture picture{window_.w(), window_.h() - top_};
    // The size_t comes first so that the whole product is computed in that type; four bytes a
    // pixel, with 255 as alpha.
    picture.rgba.resize(std::size_t{4} * picture.w * picture.h);
    fl_read_image(picture.rgba.data(), 0, top_, picture.w, picture.h, 255);
    // Drawing must go back to the screen. The children's damage has been cleared above, so the
    // window is marked to be painted again.
    Fl_Display_Device::display_device()->set_current();
    window_.redraw();
    return picture;
  }

  void update(const Control& control, Aspect aspect) override {
    Fl_Widget& widget = *widgets_.at(control.id);
    switch (aspect) {
      case Aspect::text:
        set_text(widget, control);
        break;
      case Aspect::items:
        if (control.kind == Kind::list) static_cast<List&>(widget).fill();
        // The open list shows a copy of the old items, and a row picked from it could mean another
        // item by now.
        if (control.kind == Kind::choice && control.id == dropped_) window_.close_list();
        break;
      case Aspect::selection:
        if (control.kind == Kind::list) static_cast<List&>(widget).follow_selection();
        break;
      case Aspect::value:
        if (control.kind == Kind::check) static_cast<Fl_Button&>(widget).value(control.checked);
        if (control.kind == Kind::button) widget.labelfont(control.checked ? FL_HELVETICA_BOLD : FL_HELVETICA);
        break;
      case Aspect::enabled:
        // Only a real change may go on, because both functions also move the keyboard focus.
        if (widget.active() != control.enabled) control.enabled ? enable(widget) : disable(widget);
        break;
      case Aspect::visible:
        control.visible ? widget.show() : widget.hide();
        // What lay beneath the control has to be painted too, so the whole window is redrawn; the
        // same goes for a changed place.
        return window_.redraw();
      case Aspect::rect:
        place(widget, control);
        return window_.redraw();
      case Aspect::picture:
        break;
    }
    widget.redraw();
  }

  void update_title() override { window_.copy_label(form_.setup().title.c_str()); }

  void update_menu() override {
    if (!menu_bar_) return;
    menu_bar_->clear();
    add_menu_items(form_.menu(), "");
    menu_bar_->redraw();
  }

  void focus(int id) override {
    Fl_Widget* widget = widgets_.at(id);
    widget->take_focus();
    // The caret goes to the end and the mark to 0, which selects the whole text.
    if (auto* edit = dynamic_cast<Edit*>(widget)) edit->position(edit->size(), 0);
  }

 private:
  // The window owns what is made while it is open for it.
  void add(const Control& control) {
    Fl_Widget* widget = widgets_[control.id] = make(control);
    widget->callback(used, this);
    for (const Aspect aspect : {Aspect::rect, Aspect::text, Aspect::value}) update(control, aspect);
    // A list widget keeps rows of its own, which have to be filled once.
    if (control.kind == Kind::list) update(control, Aspect::items);
    // Sets the bare flag, without the focus handling in disable.
    if (!control.enabled) widget->clear_active();
    if (!control.visible) widget->clear_visible();
  }

  Fl_Widget* make(const Control& control) {
    switch (control.kind) {
      case Kind::button:
        return control.style & default_button ? new DefaultButton{0, 0, 1, 1} : new Fl_Button{0, 0, 1, 1};
      case Kind::check:
        return new Fl_Check_Button{0, 0, 1, 1};
      case Kind::edit:
        return new Edit{control};
      case Kind::text:
        return new Text{control};
      case Kind::list:
        return new List{control};
      case Kind::choice:
        return new Choice{control};
      case Kind::tabs:
        return new Tabs{control};
      case Kind::progress:
        return new Progress{control};
      case Kind::canvas:
        return new Canvas{control, [this, id = control.id](PointerEvent event) {
                            // Mere movement doesn't hold back the input that follows; presses and
                            // other kinds do.
                            input.handler_due |= event.kind != Pointer::move;
                            // The event is copied, as the form gets it after this callback has
                            // returned.
                            later([&form = form_, id, event] { form.point(id, event); });
                          }};
      default:
        return make_label(control);
    }
  }

  static Fl_Box* make_label(const Control& control) {
    auto* label = new Fl_Box{FL_FLAT_BOX, 0, 0, 1, 1, nullptr};
    label->align(FL_ALIGN_INSIDE | FL_ALIGN_TOP_LEFT | FL_ALIGN_WRAP | FL_ALIGN_CLIP);
    if (control.style & title_font) label->labelfont(FL_HELVETICA_BOLD), label->labelsize(title_size);
    if (control.style & fixed_font) label->labelfont(FL_COURIER);
    return label;
  }

  static void set_text(Fl_Widget& widget, const Control& control) {
    if (control.kind == Kind::edit) {
      static_cast<Edit&>(widget).value(control.text.c_str());
    } else if (control.kind == Kind::text) {
      static_cast<Text&>(widget).set(control.text);
    } else if (control.kind == Kind::label || control.kind == Kind::button || control.kind == Kind::check) {
      // FLTK stores plain labels as pointers; copy_label makes a copy that outlives the temporary
      // string.
      widget.copy_label(without_symbols(control.text).c_str());
    }
  }

  void place(Fl_Widget& widget, const Control& control) const {
    auto [x, y, w, h] = control.rect;
    if (control.kind == Kind::choice || control.kind == Kind::tabs) h = row_height;
    const int heads = control.kind == Kind::list ? static_cast<List&>(widget).head_height() : 0;
    // The column heads lie above the list widget and come out of its height. A list at y 10 with
    // height 200, below a menu bar of 26 and with heads of 22, gets y 58 and height 178.
    widget.resize(x, y + top_ + heads, std::max(w, 1), std::max(h - heads, 1));
  }

  // FLTK would hand the keyboard to the first button, and the next blank that is typed would press it.
  void disable(Fl_Widget& widget) {
    if (widgets_.contains(dropped_) && widgets_.at(dropped_) == &widget) window_.close_list();
    // Must come before deactivate, which makes FLTK throw the focus away. The window itself takes
    // it instead, and keeps_keyboard stops it from passing it on to a child until enable gives it
    // back.
    if (widget.contains(Fl::focus())) {
      Fl::focus(&window_);
      window_.keeps_keyboard = true;
      awaits_keyboard_ = &widget;
    }
    widget.deactivate();
  }

  void enable(Fl_Widget& widget) {
    widget.activate();
    if (&widget != awaits_keyboard_) return;
    awaits_keyboard_ = nullptr;
    window_.keeps_keyboard = false;
    if (Fl::focus() && Fl::focus() != &window_) return;  // the user has put it elsewhere
    auto* edit = dynamic_cast<Edit*>(&widget);
    // On getting the focus, FLTK may move the caret according to the last key; after Tab it would
    // select everything. So caret and mark are put back as the user left them.
    const int caret = edit ? edit->position() : 0, mark = edit ? edit->mark() : 0;
    widget.take_focus();
    if (edit) edit->position(caret, mark);
  }

  void add_menu_items(const std::vector<MenuItem>& items, const std::string& path) {
    for (std::size_t i = 0; i < items.size(); ++i) {
      const MenuItem& item = items[i];
      // An empty text stands for a separating line, which FLTK draws as a flag on the item before
      // it.
      if (item.text.empty()) continue;
      std::string name = path;
      for (const char letter : without_symbols(item.text)) {
        // FLTK splits a menu path at slashes, so those within a text are escaped: "Load/Save"
        // under "File/" becomes "File/Load\/Save".
        if (letter == '/' || letter == '\\') name += '\\';
        name += letter;
      }
      if (!item.items.empty()) {
        add_menu_items(item.items, name + '/');
        continue;
      }
      const bool line_follows = i + 1 < items.size() && items[i + 1].text.empty();
      const int flags = (item.enabled ? 0 : FL_MENU_INACTIVE) | (item.checked ? FL_MENU_TOGGLE | FL_MENU_VALUE : 0) |
                        (line_follows ? FL_MENU_DIVIDER : 0);
      // The id travels inside the pointer itself, so nothing has to be allocated or freed;
      // menu_chosen turns it back.
      menu_bar_->add(name.c_str(), 0, menu_chosen, reinterpret_cast<void*>(std::intptr_t{item.id}), flags);
    }
    menu_bar_->user_data(this);
  }

  void show_docked() {
    window_.border(0);
    window_.set_override();  // the desktop never sees it
    window_.show();
    // Needs the X window, which exists only after show.
    XReparentWindow(fl_display, handle(), form_.parent(), at_.x, at_.y);
    XMapWindow(fl_display, handle());
    // Keys that are pressed over it are the parent's, and the parent's hidden cursor is not its own.
    XWindowAttributes attributes{};
    XGetWindowAttributes(fl_display, handle(), &attributes);
    XSelectInput(fl_display, handle(), attributes.your_event_mask & ~(KeyPressMask | KeyReleaseMask));
    window_.cursor(FL_CURSOR_ARROW);
  }

  // The size that a form begins with may be more than a small screen has.
  void fit_screen() {
    constexpr int title_bar = 36;
    Rect area;
    Fl::screen_work_area(area.x, area.y, area.w, area.h, window_.x(), window_.y());
    area.y += title_bar, area.h -= title_bar;
    // The least size wins over the screen. A form of 1280 by 960 with a minimum of 800 by 600 and
    // no menu, on a work area of 1024 by 768, becomes 1024 by 732 and starts at y 36.
    const int w = std::min(window_.w(), std::max(area.w, form_.setup().min_w));
    const int h = std::min(window_.h(), std::max(area.h, form_.setup().min_h + top_));
    if (w == window_.w() && h == window_.h()) return;
    window_.resize(area.x + std::max((area.w - w) / 2, 0), area.y + std::max((area.h - h) / 2, 0), w, h);
  }

  void follow_size() {
    if (menu_bar_) menu_bar_->size(window_.w(), top_);
    // The form hears of its size without the menu bar; a docked window reports none.
    if (!form_.parent()) resized(window_.w(), window_.h() - top_);
  }

  void click_later(int id) {
    later([&form = form_, id] { form.click(id); });
  }

  void pick(int id, int item) {
    // Needed here as well, since a row of the drop-down list arrives through the frame and not
    // through used.
    input.handler_due = true;
    // Written before the notice, so that a handler finds the new selection.
    state(id).selection = item;
    widgets_.at(id)->redraw();
    notify(id, Notice::selected);
  }

  void take_row(List& list, const Control& control) {
    // Browser rows count from 1, with 0 for none; selections in the form count from 0.
    const int row = list.value() - 1;
    if (row < 0) return list.follow_selection();  // a click below the last row
    // The first click has already selected the row, so a double click counts only if it hits that
    // same row again.
    const bool twice = Fl::event() == FL_RELEASE && Fl::event_clicks() > 0 && row == control.selection;
    if (!twice) return pick(control.id, row);
    // FLTK counts the next quick click up from here to 0, so a third click starts a new pair
    // instead of activating again.
    Fl::event_clicks(-1);
    notify(control.id, Notice::activated);
  }

  void take_use(Fl_Widget& widget, Control& control) {
    switch (control.kind) {
      case Kind::button:
        return click_later(control.id);
      case Kind::check:
        control.checked = static_cast<Fl_Button&>(widget).value();
        return notify(control.id, Notice::clicked);
      case Kind::edit:
        control.text = static_cast<Edit&>(widget).value();
        return notify(control.id, Notice::changed);
      case Kind::text:
        control.text = static_cast<Text&>(widget).get();
        return notify(control.id, Notice::changed);
      case Kind::list:
        return take_row(static_cast<List&>(widget), control);
      case Kind::choice:
      case Kind::tabs:
        // A picker that leaves wanted at -1 asks for its list to be opened.
        if (const int item = static_cast<Picker&>(widget).wanted; item >= 0) return pick(control.id, item);
        // Read again when a row is chosen, and by update and disable to tell whose list to close.
        // One value is enough because the frame has one list.
        dropped_ = control.id;
        return window_.drop_down(control, widget, [this](int item) { pick(dropped_, item); });
      default:
        return;
    }
  }

  static void used(Fl_Widget* widget, void* user) {
    auto& self = *static_cast<FltkWindow*>(user);
    input.handler_due = true;
    // The callback's user data is the window, so the id is found by comparing widget pointers.
    for (const auto& [id, one] : self.widgets_) {
      if (one == widget) return self.take_use(*widget, self.state(id));
    }
  }

  static void menu_chosen(Fl_Widget* bar, void* id) {
    static_cast<FltkWindow*>(bar->user_data())->click_later(static_cast<int>(reinterpret_cast<std::intptr_t>(id)));
  }

  // Escape comes this way too.
  static void closing(Fl_Widget*, void* user) {
    auto& self = *static_cast<FltkWindow*>(user);
    input.handler_due = true;
    // FL_CLOSE comes from the window manager and closes the form; otherwise this acts as a click
    // on the cancel control. The window is not hidden here, as FLTK's default callback would do.
    if (Fl::event() != FL_CLOSE) return self.click_later(cancel_id);
    self.later([&form = self.form_] { form.close(); });
  }

  // Must stay declared before window_, whose height is initialised from it.
  const int top_;  // what the menu bar takes
  Frame window_;
  Fl_Menu_Bar* menu_bar_ = nullptr;
  // Borrowed pointers by control id; window_ owns the widgets as its children.
  std::map<int, Fl_Widget*> widgets_;
  // The control that lost the keyboard when it was disabled, or null; only compared, and cleared
  // once that control is enabled.
  Fl_Widget* awaits_keyboard_ = nullptr;
  int dropped_ = 0;  // the choice whose list was opened last
  Rect at_;
};

}  // namespace

// Gives null when there is no display to connect to.
std::unique_ptr<NativeWindow> make_window(Form& form) {
  return start_toolkit() ? std::make_unique<FltkWindow>(form) : nullptr;
}

bool platform_holds_input() { return !input.held.empty(); }

void platform_wait(int ms) {
  // Held input is work to do at once, so there must be no sleep.
  if (!input.held.empty()) ms = 0;
  // XPutBackEvent puts an event at the head of the queue, so the last goes first: of A and B held,
  // B is put back, then A, and A is read first.
  for (; !input.held.empty(); input.held.pop_back()) XPutBackEvent(fl_display, &input.held.back());
  // Must be cleared before the wait, or hold_input would take the same events again.
  input.handler_due = false;
  // FLTK counts in seconds: 250 becomes 0.25.
  Fl::wait(ms / 1000.0);
  Fl::flush();
}

// Meant to end a wait from another thread, which relies on the Fl::lock in start_toolkit.
void platform_wake() { Fl::awake(); }

// Read once, when the toolkit starts, so it has to be called before the first window is made or
// looked at.
void use_dark_colours() { dark = true; }

ForeignWindow look_at_window(std::uintptr_t window) {
  if (!window || !start_toolkit()) return {};
  // Lets errors of earlier requests reach the usual handler before it is replaced.
  XSync(fl_display, False);
  const auto handler = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });  // it may be gone
  XWindowAttributes attributes{};
  ForeignWindow seen;
  if (XGetWindowAttributes(fl_display, window, &attributes)) {
    seen = {true, attributes.map_state == IsViewable, {0, 0, attributes.width, attributes.height}};
    // The attributes give a place relative to the window's parent; translating its corner to the
    // root gives the place on the screen.
    Window child;
    XTranslateCoordinates(fl_display, window, attributes.root, 0, 0, &seen.frame.x, &seen.frame.y, &child);
  }
  // Both calls above wait for the server's answer, so their errors have arrived by now.
  XSetErrorHandler(handler);
  return seen;
}

// Takes the screen that the given rectangle overlaps most; without a display the result is all
// zeros.
Rect work_area(Rect near) {
  Rect area{0, 0, 0, 0};
  if (start_toolkit())
    Fl::screen_work_area(area.x, area.y, area.w, area.h, Fl::screen_num(near.x, near.y, near.w, near.h));
  return area;
}

}  // namespace zq::platform::forms
