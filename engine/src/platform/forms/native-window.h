// What a toolkit does for a form.
#pragma once

#include "platform/forms/forms.h"

namespace zq::platform::forms {

// What has changed of a control.
enum class Aspect : std::uint8_t { text, items, selection, value, enabled, visible, rect, picture };

class NativeWindow {
 public:
  explicit NativeWindow(Form& form) : form_(form) {}
  virtual ~NativeWindow() = default;

  virtual void show(std::uintptr_t owner, bool activate) = 0;
  virtual void hide() = 0;
  virtual bool shown() const = 0;
  virtual bool minimised() const = 0;
  virtual void move(Rect at) = 0;  // on the screen, or in the form's parent
  virtual Rect frame() const = 0;
  virtual std::uintptr_t handle() const = 0;
  virtual Picture print() = 0;

  virtual void update(const Control& control, Aspect aspect) = 0;
  virtual void update_title() = 0;
  virtual void update_menu() = 0;
  virtual void focus(int id) = 0;

 protected:
  // What the user did enters the form's state at once; its handler runs when the toolkit has returned.
  Control& state(int id) { return form_.own(id); }
  void later(std::function<void()> event) { form_.events_.push_back(std::move(event)); }
  void notify(int id, Notice notice) {
    later([&form = form_, id, notice] { form.notify(id, notice); });
  }
  void resized(int w, int h) {
    later([&form = form_, w, h] { form.take_size(w, h); });
  }

  Form& form_;
};

std::unique_ptr<NativeWindow> make_window(Form& form);  // not yet shown; null without a display
void platform_wait(int ms);                             // handles the windows' events
bool platform_holds_input();                            // that came behind an event whose handler has yet to run
void platform_wake();                                   // ends that wait, from any thread

}  // namespace zq::platform::forms
