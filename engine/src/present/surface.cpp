/*
 * Makes, clips, copies and converts 8-bit pictures through views that do not own their pixels.
 * Copying is layered: the rectangle copies move rows without checks, the surface copies first cut
 * the source to what overlaps the target, and the blits pick the target and lock the thread's
 * display when they get none. The clip rectangle and the band live in the surface but take effect
 * only through trim_to_surface; the copies here either refuse a banded target or don't look at the
 * band.
 */
#include "present/surface.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "platform/error-reports.h"
#include "present/band-refusal.h"
#include "present/display-context.h"

namespace zq::present {

// `what` needs a subject and its verb, such as "tile copies do", because the message goes on with
// "not honour". It ends the program, so code after a failed band check never runs.
void refuse_band(const char* what) {
  platform::log_message("present: %s not honour a surface's band\n", what);
  std::abort();
}

namespace {

// These bits describe the view and are dropped whenever it is placed anew. The banded flag, 4, is
// among them, so a reused surface does not keep its old band; higher bits survive.
constexpr u32 view_flags = 7;  // bits 0 to 2

// Leaves the origin alone: init_surface sets it to 0, surface_from_sprite takes the sprite's.
void place_view(Surface& surface, i32 width, i32 height, i32 pitch, u8* pixels) {
  surface.width = width;
  surface.height = height;
  surface.pitch = pitch;
  surface.pixels = pixels;
  surface.flags = (surface.flags & ~view_flags) | initialised_surface;
  // Must follow the new width and height, since the clip is worked out from them.
  reset_clip(surface);
}

// The part of `from` that lands inside `to` when its first pixel lies at (x, y).
struct Overlap {
  // Both have inclusive edges and, unless empty, one size: `from` counts in the source's pixels,
  // `to` in the target's.
  Rect32 from, to;
  bool empty = false;
};
// A source 10 wide at x = -3 covers columns -3 to 6; trimming leaves 0 to 6 of the target and 3 to
// 9 of the source. At x = 100 on a target 100 wide, the right edge is pulled to 99, left of the
// left edge, which counts as empty.
Overlap overlap(const Surface& to, const Surface& from, i32 x, i32 y) {
  Overlap result{{0, 0, from.width - 1, from.height - 1}, {x, y, x + from.width - 1, y + from.height - 1}};
  trim_to_clip(result.from, result.to, {0, 0, to.width - 1, to.height - 1});
  result.empty = empty(result.from) || empty(result.to);
  return result;
}

// The row is widened before it is multiplied, so that large pictures don't overflow 32 bits.
// Nothing checks that (x, y) is inside.
const u8* pixel(const Surface& surface, i32 x, i32 y) {
  return surface.pixels + static_cast<std::ptrdiff_t>(y) * surface.pitch + x;
}
// A const Surface fixes the view, not the pixels behind it; the cast only takes off the const that
// pixel() added.
u8* writable(const Surface& surface, i32 x, i32 y) { return const_cast<u8*>(pixel(surface, x, y)); }

// Draws on `to`, or without it on what the thread's display shows.
template <class Draw>
void on_target(const Surface* to, Draw&& draw) {
  if (to) return draw(*to);
  Surface display;
  // If the display can't be locked, nothing is drawn and nothing needs unlocking.
  if (!lock_display_surface(display)) return;
  draw(display);
  unlock_display_surface();
}

}  // namespace

void init_surface(Surface& surface, i32 width, i32 height, i32 pitch, u8* pixels) {
  place_view(surface, width, height, pitch, pixels);
  surface.origin_x = surface.origin_y = 0;
}

SurfaceBuffer create_surface(i32 width, i32 height) {
  SurfaceBuffer buffer;
  // Negative sizes count as 0 here, while the surface keeps them as given; its clip is then empty
  // and its pixels are null.
  buffer.storage.resize(static_cast<std::size_t>(std::max(width, 0)) * static_cast<std::size_t>(std::max(height, 0)));
  init_surface(buffer.surface, width, height, width, buffer.storage.empty() ? nullptr : buffer.storage.data());
  // Moving a vector hands over its heap block, so the view's pointer stays right in the caller's
  // copy.
  return buffer;
}

// Not called by the engine.
SpriteBuffer create_sprite(u16 width, u16 height) {
  SpriteBuffer buffer;
  buffer.storage.resize(std::size_t{width} * height);
  buffer.sprite.width = width;
  buffer.sprite.height = height;
  buffer.sprite.pixels = buffer.storage.data();
  return buffer;
}

SpriteBuffer create_two_plane_sprite(i32 width, i32 height) {
  // Tested before the casts below, which would cut larger sizes down to 16 bits without notice.
  if (width < 0 || height < 0 || width > UINT16_MAX || height > UINT16_MAX) return {};
  const std::size_t size = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
  // 4096 x 4096 is just allowed; 65535 x 65535 passes the test above but fails here.
  if (size > max_sprite_pixels) return {};
  SpriteBuffer buffer;
  // One block holds both planes, the second right behind the first, so they share one lifetime.
  buffer.storage.resize(2 * size);
  buffer.sprite.width = static_cast<u16>(width);
  buffer.sprite.height = static_cast<u16>(height);
  buffer.sprite.pixels = buffer.storage.data();
  buffer.sprite.plane = buffer.storage.data() + size;
  return buffer;
}

// The sprite must hold plain pixels. Its key is not carried over, so a keyed copy has to be told
// it again.
void surface_from_sprite(Surface& surface, const Sprite& sprite) {
  place_view(surface, sprite.width, sprite.height, sprite.width, sprite.pixels);
  surface.origin_x = sprite.origin_x;
  surface.origin_y = sprite.origin_y;
}

void sprite_from_surface(Sprite& sprite, const Surface& surface) { sprite_from_surface_keyed(sprite, surface, 255); }

// Pitch and height must fit 16 bits. The sprite's `plane` and `frame_word` stay as they were.
void sprite_from_surface_keyed(Sprite& sprite, const Surface& surface, u8 key) {
  sprite.width = static_cast<u16>(surface.pitch);
  sprite.height = static_cast<u16>(surface.height);
  sprite.pixels = surface.pixels;
  sprite.origin_x = surface.origin_x;
  sprite.origin_y = surface.origin_y;
  sprite.key = key;
  sprite.compressed = sprite.child_count = sprite.blend_child = 0;
  sprite.children = nullptr;
}

void clear_sprite(const Sprite& sprite, u8 index) {
  // Filling run-length coded data would destroy its structure, and its length is not width times
  // height. A sprite that only has children is left alone, as are the children.
  if (sprite.compressed || !sprite.pixels) return;
  const std::size_t size = std::size_t{sprite.width} * sprite.height;
  std::memset(sprite.pixels, index, size);
  if (sprite.plane) std::memset(sprite.plane, 0, size);
}

void reset_clip(Surface& surface) { surface.clip = {0, 0, surface.width - 1, surface.height - 1}; }

// The limits for no band are so wide that trim_to_surface needs no case of its own for it.
std::pair<i32, i32> surface_band(const Surface& surface) {
  if (!(surface.flags & banded_surface)) return {INT32_MIN, INT32_MAX};
  return {surface.band_first, surface.band_end};
}

// The end is exclusive, unlike the clip's edges: 100 rows split in two are (0, 50) and (50, 100).
void set_surface_band(Surface& surface, i32 first, i32 end) {
  surface.band_first = first;
  surface.band_end = end;
  surface.flags |= banded_surface;
}

// Not called by the engine.
void clear_surface_band(Surface& surface) { surface.flags &= ~banded_surface; }

// Each edge moves by a pixel distance without scaling, so both rectangles must start with one
// size. One that misses the clip comes out inverted, which callers have to test with empty().
void trim_to_clip(Rect32& source, Rect32& destination, const Rect32& clip) {
  const auto pull = [](i32& from, i32& to, i32 edge) {
    from += edge - to;
    to = edge;
  };
  if (destination.left < clip.left) pull(source.left, destination.left, clip.left);
  if (destination.right > clip.right) pull(source.right, destination.right, clip.right);
  if (destination.top < clip.top) pull(source.top, destination.top, clip.top);
  if (destination.bottom > clip.bottom) pull(source.bottom, destination.bottom, clip.bottom);
}

void trim_to_surface(Rect32& source, Rect32& destination, const Surface& surface) {
  trim_to_clip(source, destination, surface.clip);
  const auto [first, end] = surface_band(surface);
  if (destination.top < first) {
    source.top += first - destination.top;
    destination.top = first;
  }
  if (destination.bottom >= end) {
    // The last row allowed is end - 1: with an end of 50 and a bottom of 60, both bottoms move up
    // by 11.
    source.bottom += end - 1 - destination.bottom;
    destination.bottom = end - 1;
  }
}

void copy_rect(const Surface& to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect) {
  // An inverted rectangle could otherwise give a negative width, which turns into a huge size.
  if (empty(from_rect)) return;
  const std::size_t width = static_cast<std::size_t>(from_rect.right - from_rect.left + 1);
  // memmove lets source and target share a row. Rows go from top to bottom, so within one surface
  // an overlapping block can move up but not down.
  for (i32 y = from_rect.top; y <= from_rect.bottom; ++y)
    std::memmove(writable(to, to_rect.left, to_rect.top + y - from_rect.top), pixel(from, from_rect.left, y), width);
}

void copy_rect_keyed(const Surface& to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect, u8 key) {
  if (empty(from_rect)) return;
  const i32 width = from_rect.right - from_rect.left + 1;
  for (i32 y = from_rect.top; y <= from_rect.bottom; ++y) {
    const u8* s = pixel(from, from_rect.left, y);
    u8* t = writable(to, to_rect.left, to_rect.top + y - from_rect.top);
    // Where the key lies, the target's own value is written back, so transparent pixels count as
    // writes, too.
    for (i32 x = 0; x < width; ++x) t[x] = s[x] != key ? s[x] : t[x];
  }
}

void copy_surface_clipped(const Surface& to, const Surface& from, i32 x, i32 y) {
  require_no_band(to, "surface copies do");
  const Overlap part = overlap(to, from, x, y);
  if (!part.empty) copy_rect(to, from, part.from, part.to);
}

void copy_surface_keyed(const Surface& to, const Surface& from, i32 x, i32 y, u8 key) {
  require_no_band(to, "surface copies do");
  const Overlap part = overlap(to, from, x, y);
  if (!part.empty) copy_rect_keyed(to, from, part.from, part.to, key);
}

// `tile` is 1024 bytes, row after row. Nothing is clipped, so the whole square must lie inside the
// target.
void copy_tile(const Surface& to, i32 x, i32 y, const u8* tile) {
  require_no_band(to, "tile copies do");
  for (i32 row = 0; row < 32; ++row) std::memcpy(writable(to, x, y + row), tile + row * 32, 32);
}

// With a source it draws on `to` or the display. Without one it works the other way round and
// copies the display into `to`, with no origin subtracted. With neither it does nothing.
void blit_surface(const Surface* to, const Surface* from, i32 x, i32 y) {
  if (from) {
    on_target(to, [&](const Surface& target) {
      copy_surface_clipped(target, *from, x - from->origin_x, y - from->origin_y);
    });
  } else if (to) {
    on_target(nullptr, [&](const Surface& display) { copy_surface_clipped(*to, display, x, y); });
  }
}

// Not called by the engine.
void blit_surface_keyed(const Surface* to, const Surface& from, i32 x, i32 y, u8 key) {
  on_target(
      to, [&](const Surface& target) { copy_surface_keyed(target, from, x - from.origin_x, y - from.origin_y, key); });
}

// Not called by the engine.
void blit_rect(const Surface* to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect) {
  on_target(to, [&](const Surface& target) { copy_rect(target, from, from_rect, to_rect); });
}

// Not called by the engine.
void blit_rect_keyed(const Surface* to, const Surface& from, const Rect32& from_rect, const Rect32& to_rect, u8 key) {
  on_target(to, [&](const Surface& target) { copy_rect_keyed(target, from, from_rect, to_rect, key); });
}

// Not called by the engine.
void blit_tile(const Surface* to, i32 x, i32 y, const u8* tile) {
  on_target(to, [&](const Surface& target) { copy_tile(target, x, y, tile); });
}

Palette palette_from_bytes(std::span<const u8> bytes) {
  Palette palette{};
  static_assert(sizeof palette == 1024);
  // Takes whole entries only, and at most 256: 10 bytes give two colours.
  std::memcpy(palette.data(), bytes.data(), std::min<std::size_t>(bytes.size() / 4, 256) * 4);
  return palette;
}

// `out` needs three bytes a pixel in each row, and rows start `out_pitch` bytes apart. The fourth
// byte of a palette entry is left out.
void expand_to_rgb(const Surface& surface, const Palette& palette, u8* out, std::size_t out_pitch) {
  if (!out || !surface.pixels) return;
  for (i32 y = 0; y < surface.height; ++y) {
    const u8* s = pixel(surface, 0, y);
    u8* t = out + static_cast<std::size_t>(y) * out_pitch;
    for (i32 x = 0; x < surface.width; ++x, t += 3) std::memcpy(t, &palette[s[x]], 3);
  }
}

// A surface with a size but no pixels gives a black picture, since expand_to_rgb then leaves the
// zeros.
std::vector<u8> to_rgb(const Surface& surface, const Palette& palette) {
  if (surface.width < 1 || surface.height < 1) return {};
  const std::size_t pitch = static_cast<std::size_t>(surface.width) * 3;
  std::vector<u8> rgb(pitch * static_cast<std::size_t>(surface.height));
  expand_to_rgb(surface, palette, rgb.data(), pitch);
  return rgb;
}

}  // namespace zq::present
