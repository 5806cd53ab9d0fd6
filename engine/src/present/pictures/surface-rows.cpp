/*
 * Stores a surface as its two sizes and its rows, closed up without the gaps of the pitch, and
 * rebuilds one from them; both directions start by seeking to position 0.
 */
#include "present/pictures/surface-rows.h"

namespace zq::present {

// Not called by the engine.
bool write_surface_rows(const ByteStream& stream, const Surface& surface) {
  if (!seek_to(stream, 0)) return false;
  const i32 size[]{surface.width, surface.height};
  bool written = write_bytes(stream, size, sizeof size);
  for (i32 y = 0; y < surface.height; ++y)
    written &= write_bytes(stream, surface.pixels + std::ptrdiff_t{y} * surface.pitch, surface.width);
  return written;
}

bool read_surface_rows(const ByteStream& stream, SurfaceBuffer& surface) {
  i32 size[2];
  if (!seek_to(stream, 0) || !read_bytes(stream, size, sizeof size)) return false;
  const auto [width, height] = size;
  // The product is taken in 64 bits, as two large i32 sizes could overflow. A refused header
  // leaves the caller's surface as it was.
  if (width < 0 || height < 0 || i64{width} * height > max_sprite_pixels) return false;
  surface = {};
  if (!width || !height) return true;
  surface = create_surface(width, height);
  for (i32 y = 0; y < height; ++y) {
    if (read_bytes(stream, surface.storage.data() + std::ptrdiff_t{y} * width, width)) continue;
    surface = {};
    return false;
  }
  return true;
}

}  // namespace zq::present
