// Pictures of the single player menu for the check of its keys: as the game has it, and as a pack of pictures shows it.
#pragma once

#include "checks/front-end/screen-driver.h"
#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::app {

class MenuCaptures {
 public:
  explicit MenuCaptures(ScreenDriver& driver);

  Surface source() const;  // in the game's own art and letters, whatever is shown
  Surface modern() const;  // at the size of the window
  i32 control_index(const std::string& name) const;
  ui::display_layout::Rect source_rect(i32 index) const;
  ui::frontend_renderer::SourceRect modern_rect(i32 index, const Surface& picture) const;

  ScreenDriver& driver;
  const bool has_modern;
  const std::array<u8, 1024> palette;

 private:
  ui::gui_layout::Layout source_layout_;  // as its file has it
};

// The button has that quick key, underlined in its caption and as a badge in the pack's picture.
void check_quick_key(const MenuCaptures& captures, const std::string& name, char letter);

}  // namespace zq::app
