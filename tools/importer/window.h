// The importer's window: buttons for the model, and its state in the controls.
#pragma once

#include "importer/model.h"
#include "platform/forms/dialogs.h"

namespace kry::importer {

inline constexpr const char* program_title = "Game Data Importer";

namespace id {
enum : int {
  source_folder = 101,
  archive,
  change,
  inspect,
  import_files,
  cancel,
  launch,
  verify,

  title = 200,
  introduction,
  source_label,
  source,
  destination_label,
  destination,
  progress,
  status,
  report,
};
}  // namespace id

class Window {
 public:
  Window(std::filesystem::path destination, Services services);

  Model model;
  zq::platform::forms::Form form;

 private:
  void create_controls();
  void layout(int w, int h);
  void update();
  void command(int control);
  zq::platform::forms::ChosenPath choose(bool folder, bool destination);
  void launch();

  std::string notice_;  // stands in the status line in place of the model's text
};

}  // namespace kry::importer
