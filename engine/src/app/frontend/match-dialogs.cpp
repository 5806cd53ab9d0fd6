#include "app/frontend/match-dialogs.h"

#include "ui/dialogs/dialog-composition.h"

namespace zq::app {

bool draw_match_dialogs(Runtime&, i32 width, i32 height, std::vector<u8>& pixels) {
  if (width <= 0 || height <= 0 || !ui::frontend_dialogs::dialog_top()) return false;
  pixels = ui::frontend_dialogs::dialog_layer(static_cast<u32>(width), static_cast<u32>(height));
  return true;
}

}  // namespace zq::app
