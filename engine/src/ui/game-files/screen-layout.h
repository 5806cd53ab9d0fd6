// Screen layout: where everything of the game-files screen stands in a window.
#pragma once

#include <span>

#include "ui/game-files/screen-model.h"
#include "ui/game-files/sheet-layout.h"

namespace zq::ui::game_files {

struct ScreenLayout {
  Layout sheet;
  std::vector<Control> focus_order;  // controls that can be used
};

ScreenLayout lay_out(const Model& model, const Viewport& viewport, const TextMeasure& measure);

// The items that take part: those over the last scrim.
std::span<const Item> open_items(const Layout& layout);

}  // namespace zq::ui::game_files
