// The window in which players put commands on other keys. It edits a draft, which counts once it is saved.
#pragma once

#include <filesystem>

#include "platform/forms/forms.h"
#include "ui/controls/keyboard-profile.h"

namespace kry::controls {

class KeyboardPanel {
 public:
  enum Id { save = 1, cancel, list = 101, chooser, assign_key, swap_keys, reset_all, explanation, status };

  // `pending`: what went wrong with the file. It is told at every opening, until a profile has been saved.
  KeyboardPanel(std::filesystem::path file, std::string pending);
  void begin();  // with the current profile; before the form is shown, and without effect while it is

  zq::platform::forms::Form& form() { return form_; }

 private:
  void lay_out(int w, int h);
  void command(int id);
  void refresh();
  void follow_selection();
  void choose(SDL_Scancode key);
  void change(bool swap);
  void apply();

  std::filesystem::path file_;
  std::string pending_;
  Profile draft_;
  zq::platform::forms::Form form_;
};

}  // namespace kry::controls
