// Menu sparks: points of light that run along the bright lines of the main menu's picture.
#pragma once

#include <array>
#include <vector>

#include "formats/pictures/pcx.h"
#include "present/world/viewport.h"

namespace zq::ui::frontend_renderer {

struct MenuSparks {
  struct Spark {
    u32 position = 0;  // x + 640 y
    u16 x = 0, y = 0;
    bool alive = false;
    i8 dx = 0, dy = 0;
    u8 life = 0, turn = 0;  // steps that are left, in all and before the next corner
  };
  std::array<Spark, 100> sparks{};
  std::vector<u8> canvas;  // the picture's indices, with the sparks on it
  u32 random = 1;
};

void reset_menu_sparks(MenuSparks& sparks, const Image& picture);
// Moves them by a frame and draws them.
void step_menu_sparks(MenuSparks& sparks, present::world_renderer::Surface& surface, const Image& picture);

}  // namespace zq::ui::frontend_renderer
