// Textured quads: a picture stretched over four corners, flat or with depth and shade.
#pragma once

#include "present/polygons.h"

namespace zq::present::model {

inline constexpr std::size_t textured_corners = 4;  // faces with more or fewer have one colour

struct TexturePoint {  // whole pixels of the texture
  i32 u = 0, v = 0;
};

// The corners run clockwise on the screen, from the texture's upper left one on; else nothing shows. `points` gives
// other places on the texture, four or null. Transparent pixels of a texture are drawn, too.

// Keeps to the clip rectangle and the band. Without a surface it draws on the thread's display.
void texture_quad(const Surface* surface, const Sprite* texture, const PolygonVertex* corners,
                  const TexturePoint* points = nullptr);
// Only what is nearer than the target's second plane, or as near. The target's last row and column stay free.
void texture_depth_quad(const Sprite& target, const Sprite* texture, const DepthVertex* corners,
                        const TexturePoint* points = nullptr);
// Darkens through the display's shade table as well.
void texture_shaded_depth_quad(const Sprite& target, const Sprite* texture, const ShadedVertex* corners,
                               const TexturePoint* points = nullptr);

}  // namespace zq::present::model
