// Overlay layer: a mostly transparent picture over the battlefield, of which only the rows that show travel to the
// card.
#pragma once

#include <vector>

#include "app/drawing/output/pixels/pixel-conversions.h"
#include "app/drawing/output/pixels/tiled-texture.h"

namespace zq::app {

struct OverlayLayer {
  TiledTexture texture;
  std::vector<u8> pixels;                               // words of alpha, red, green and blue
  std::vector<u8> band_content, previous_band_content;  // for each band of rows: it has a pixel that shows
  bool uploaded = false;                                // the texture holds a whole earlier overlay

  void create(SDL_Renderer* renderer, u32 width, u32 height, u32 texture_limit, ScaledWorldCounts& counts);
  void reset();
  bool fits(u32 width, u32 height, u32 texture_limit) const;

  // A conversion fills these rows and `band_content`; then `upload` sends what has changed.
  TexelRows rows() { return {pixels.data(), std::size_t{texture.grid.width} * 4}; }
  void upload();
};

}  // namespace zq::app
