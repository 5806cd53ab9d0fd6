// What a toolkit does for a form.
#pragma once

#include "platform/forms/forms.h"

namespace zq::platform::forms {

class NativeWindow {
 public:
  virtual ~NativeWindow() = default;
  virtual void update(const Control& control) = 0;
  virtual void hide() = 0;  // may be called while one of its own events is handled
  virtual bool shown() const = 0;
};

std::unique_ptr<NativeWindow> open_window(Form& form, std::uintptr_t owner);  // null without a display
void platform_wait(int ms);                                                   // handles the windows' events

}  // namespace zq::platform::forms
