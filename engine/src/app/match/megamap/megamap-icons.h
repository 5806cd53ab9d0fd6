// Icons of the megamap: one for each category of units.
#pragma once

#include <memory>
#include <vector>

#include "data/definitions/categories.h"
#include "ui/battle-panels/icon-config.h"

namespace zq::app {

class Runtime;

struct MegamapIcon {
  i32 width = 0, height = 0;
  std::vector<u8> pixels;  // palette indices; none: a plain square stands for it
};

struct MegamapIcons {
  bool prepared = false;
  ui::hud::IconConfig config;
  std::vector<MegamapIcon> icons;                      // by their masks
  std::vector<const data::defs::CategoryMask*> masks;  // in order; the first that has a unit counts
  MegamapIcon unknown, nothing;
  std::vector<std::unique_ptr<data::defs::CategoryMaskStorage>> own_storage;
  std::vector<data::defs::CategoryMask> own_masks;
};

void prepare_megamap_icons(Runtime&, MegamapIcons& icons);  // once for each match

}  // namespace zq::app
