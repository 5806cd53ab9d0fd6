// Dialog art: the tables, fonts and sprites that dialogs are drawn with, read once for each set of files.
#pragma once

#include <map>
#include <memory>
#include <string>

#include "ui/gadget-render/gadget-renderer.h"

namespace zq {
class AssetStore;
}

namespace zq::ui::frontend_dialogs {

struct DialogArt {
  const AssetStore* store = nullptr;
  std::map<std::string, std::unique_ptr<present::GafSprites>> files;  // by name; null for those that can't be read
  present::GafSprites font, label_font;
  present::GafSprites* common = nullptr;  // the sprites that all layouts share
  std::vector<u8> comix;                  // the font of gadgets that name none
  std::vector<u8> light, shade;           // 32 rows of 256 indices
  gadget_render::GadgetRenderer renderer;
};

// Null when the files have no fonts or sprites for dialogs. What is missing altogether throws.
DialogArt* dialog_art(const AssetStore& store);
DialogArt* current_dialog_art();  // null before the first dialog
void forget_dialog_art();

}  // namespace zq::ui::frontend_dialogs
