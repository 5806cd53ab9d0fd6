/*
 * Keeps the overlay's pixels in main memory and sends its texture just the bands of rows that show
 * something now or did at the last upload. After creation, each round fills the pixels and the
 * band marks first and then uploads, which remembers the marks for the next comparison.
 */
#include "app/drawing/accelerated/overlay-layer.h"

#include <algorithm>

namespace zq::app {

void OverlayLayer::create(SDL_Renderer* renderer, u32 width, u32 height, u32 texture_limit, ScaledWorldCounts& counts) {
  texture.create(renderer, width, height, texture_limit, SDL_BLENDMODE_BLEND, counts);
  pixels.assign(std::size_t{width} * height * 4, 0);
  band_content.assign(conversion_bands(height), 0);
  previous_band_content = band_content;
  // Makes the first upload send all bands, empty ones included, as the new texture holds no
  // earlier overlay.
  uploaded = false;
}

void OverlayLayer::reset() {
  texture.reset();  // which counts them
  *this = {};
}

bool OverlayLayer::fits(u32 width, u32 height, u32 texture_limit) const {
  return !texture.pieces.empty() && texture.grid.width == width && texture.grid.height == height &&
         texture.limit == texture_limit;
}

void OverlayLayer::upload() {
  // A band that has just become empty goes too: that wipes it.
  const auto changed = [this](u32 band) { return !uploaded || band_content[band] || previous_band_content[band]; };
  const u32 bands = static_cast<u32>(band_content.size());
  // Neighbouring changed bands travel in one update. With bands 1 and 2 of 5 changed, the run is 1
  // up to 3, and the search goes on at 4, because 3 has already been found unchanged.
  for (u32 first = 0, end = 0; first < bands; first = end + 1) {
    for (end = first; end < bands && changed(end);) ++end;
    if (end == first) continue;
    // The last band may be cut short by the height, hence the minimum.
    texture.update(pixels.data(), static_cast<i32>(texture.grid.width * 4), 4, first * conversion_band_rows,
                   std::min(end * conversion_band_rows, texture.grid.height));
  }
  previous_band_content = band_content;
  uploaded = true;
}

}  // namespace zq::app
