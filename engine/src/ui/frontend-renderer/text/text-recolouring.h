// Text recolouring: outline text that will be laid anew changes its colours with the picture that it stands on.
#pragma once

#include "present/text/modern-text.h"
#include "present/world/viewport.h"

namespace zq::ui::frontend_renderer {

// Before the pixels of `area` change. `recolour` makes a colour of a colour.
template <class Recolour>
void recolour_text(present::world_renderer::Surface& surface, Rect32 area, Recolour recolour) {
  const present::GameTextHooks& hooks = present::game_text_hooks();
  if (!hooks.transform_text) return;
  const auto canvas =
      present::rgb_canvas(surface.pixels, static_cast<i32>(surface.width), static_cast<i32>(surface.height), {});
  hooks.transform_text(hooks.context, canvas, area, &recolour,
                       [](void* user, Rgb colour) { return (*static_cast<Recolour*>(user))(colour); });
}

inline Rgb rgb_of(const u8* colour) { return {colour[0], colour[1], colour[2]}; }

}  // namespace zq::ui::frontend_renderer
