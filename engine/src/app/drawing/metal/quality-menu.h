// "Graphics Quality" in the window menu: the player picks the preset of the 3D view, and it is kept in a file.
#pragma once

#include <filesystem>
#include <memory>

#include "platform/forms/forms.h"
#include "platform/storage/preferences.h"

namespace zq::app {

class QualityMenu {
 public:
  static constexpr int low_id = 0x1f00, standard_id = 0x1f10, high_id = 0x1f20, samples_id = 0x1f30;

  // Puts the stored preset in force. Null for a file that cannot be read, or is of a later format: it is left alone.
  static std::unique_ptr<QualityMenu> open(const std::filesystem::path& file);

  QualityMenu(std::filesystem::path file, platform::preferences::Map preferences);
  void refresh();  // before the form is shown
  platform::forms::Form& form() { return form_; }

 private:
  void pick(int id);

  std::filesystem::path file_;
  platform::preferences::Map preferences_;  // keys that we do not know are written back too
  platform::forms::Form form_;
};

void install_quality_menu();

}  // namespace zq::app
