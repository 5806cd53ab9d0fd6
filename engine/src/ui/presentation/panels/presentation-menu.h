// Presentation menu: the main menu over a picture of high resolution.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "ui/frontend-renderer/screen-resources.h"
#include "ui/presentation/presentation-frame.h"
#include "ui/presentation/presentation-pack.h"

namespace zq::ui::frontend_renderer {

// Moves the menu's buttons to where this menu shows them. False, and nothing moved, for a menu with others.
bool place_presentation_menu(gui_layout::Layout& layout);

// Differs whenever the controls would look different.
std::string presentation_control_key(const gui_layout::Layout& layout, std::span<const ButtonPresentation> buttons);

class PresentationMenu {
 public:
  // Null with the reason in `message`.
  static std::unique_ptr<PresentationMenu> open(const std::filesystem::path& folder, std::string& message);
  // The same picture as long as nothing changes. Throws for a layout that wasn't placed.
  const Surface& draw(const ScreenResources& screen, std::span<const ButtonPresentation> buttons, OutputSize output);
  PresentationFrame& frame() { return frame_; }

 private:
  void draw_background(OutputSize output);

  PresentationPicture plate_;
  std::unique_ptr<FontStack> fonts_;
  PresentationFrame frame_;
  Surface background_;
  std::string control_key_, language_;  // of the picture that is kept
};

}  // namespace zq::ui::frontend_renderer
