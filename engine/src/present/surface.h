// Surface: the 8-bit pictures that everything draws on, and the sprites drawn on them.
#pragma once

#include <array>
#include <span>
#include <utility>
#include <vector>

#include "base/geometry.h"

namespace zq {

struct Rgb {
  u8 red = 0, green = 0, blue = 0;

  bool operator==(const Rgb&) const = default;
};

struct PaletteEntry {
  u8 red = 0, green = 0, blue = 0, spare = 0;

  bool operator==(const PaletteEntry&) const = default;
};
using Palette = std::array<PaletteEntry, 256>;

// A view of pixels that somebody else owns.
struct Surface {
  i32 width = 0, height = 0;
  i32 pitch = 0;  // bytes from one row to the next
  u8* pixels = nullptr;
  i16 origin_x = 0, origin_y = 0;    // blits of this surface subtract it from the position
  Rect32 clip;                       // what clipped drawing may touch
  u32 flags = 0;                     // bit 0: initialised; bit 2: banded
  i32 band_first = 0, band_end = 0;  // rows that a banded drawing may touch: from the first to before the end
};

// A view, too. A sprite with children has no pixels of its own: they are drawn in its place.
struct Sprite {
  u16 width = 0, height = 0;       // rows of pixels follow one another without gaps
  i16 origin_x = 0, origin_y = 0;  // the pixel that lies on the drawing point
  u8 key = 0;                      // the index that is not drawn
  u8 compressed = 0;               // pixels holds run-length coded rows
  u8 child_count = 0;
  u8 blend_child = 0;  // a child that is drawn through the alpha table
  u32 frame_word = 0;  // from the GAF frame; not interpreted
  u8* pixels = nullptr;
  const Sprite* const* children = nullptr;
  u8* plane = nullptr;  // second plane of the same size: depth, or room for what lies behind a lens
};

namespace present {

inline constexpr u32 initialised_surface = 1, banded_surface = 4;  // in Surface::flags
inline constexpr u32 max_sprite_pixels = 16'777'216;

struct SurfaceBuffer {
  Surface surface;  // a view of `storage`; moving keeps it good
  std::vector<u8> storage;

  SurfaceBuffer() = default;
  SurfaceBuffer(SurfaceBuffer&&) = default;
  SurfaceBuffer& operator=(SurfaceBuffer&&) = default;
};

struct SpriteBuffer {
  Sprite sprite;
  std::vector<u8> storage;

  SpriteBuffer() = default;
  SpriteBuffer(SpriteBuffer&&) = default;
  SpriteBuffer& operator=(SpriteBuffer&&) = default;
};

// The clip becomes the whole surface, and the band goes.
void init_surface(Surface& surface, i32 width, i32 height, i32 pitch, u8* pixels);
SurfaceBuffer create_surface(i32 width, i32 height);          // zeros; without pixels when a size is below 1
SpriteBuffer create_sprite(u16 width, u16 height);            // zeros, with key 0
SpriteBuffer create_two_plane_sprite(i32 width, i32 height);  // empty above `max_sprite_pixels`

void surface_from_sprite(Surface& surface, const Sprite& sprite);
// As wide as the surface's pitch, so that its rows line up.
void sprite_from_surface(Sprite& sprite, const Surface& surface);  // with key 255
void sprite_from_surface_keyed(Sprite& sprite, const Surface& surface, u8 key);

inline u16 sprite_width(const Sprite& sprite) { return sprite.width; }
inline std::span<const Sprite* const> sprite_children(const Sprite& sprite) {
  return {sprite.children, sprite.children ? sprite.child_count : 0u};
}
void clear_sprite(const Sprite& sprite, u8 index);  // and its second plane to 0; compressed ones stay

void reset_clip(Surface& surface);
inline Rect32 surface_clip(const Surface& surface) { return surface.clip; }
inline void set_surface_clip(Surface& surface, const Rect32& clip) { surface.clip = clip; }

// Bands let several threads draw slices of one surface. Without one: (INT32_MIN, INT32_MAX).
std::pair<i32, i32> surface_band(const Surface& surface);
void set_surface_band(Surface& surface, i32 first, i32 end);
void clear_surface_band(Surface& surface);

inline bool empty(const Rect32& rect) { return rect.right < rect.left || rect.bottom < rect.top; }
// Move the edges of `destination` inside, and those of `source` by as much.
void trim_to_clip(Rect32& source, Rect32& destination, const Rect32& clip);
void trim_to_surface(Rect32& source, Rect32& destination, const Surface& surface);

// Copies that clip to the destination's size, not to its clip rectangle. A banded destination ends the program.
void copy_surface_clipped(const Surface& to, const Surface& from, i32 x, i32 y);
void copy_surface_keyed(const Surface& to, const Surface& from, i32 x, i32 y, u8 key);
// Copies that trust their caller: both rectangles are inside, and of one size.
void copy_rect(const Surface& to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect);
void copy_rect_keyed(const Surface& to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect, u8 key);
void copy_tile(const Surface& to, i32 x, i32 y, const u8* tile);  // 32 x 32 pixels

// The same, where no surface means the display of the calling thread. The origin of `from` is subtracted.
void blit_surface(const Surface* to, const Surface* from, i32 x, i32 y);
void blit_surface_keyed(const Surface* to, const Surface& from, i32 x, i32 y, u8 key);
void blit_rect(const Surface* to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect);
void blit_rect_keyed(const Surface* to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect, u8 key);
void blit_tile(const Surface* to, i32 x, i32 y, const u8* tile);

Palette palette_from_bytes(std::span<const u8> bytes);  // 4 a colour; what is missing is black
void expand_to_rgb(const Surface& surface, const Palette& palette, u8* out, std::size_t out_pitch);
std::vector<u8> to_rgb(const Surface& surface, const Palette& palette);

}  // namespace present
}  // namespace zq
