/*
 * Keeps one picture in a grid of streaming textures and makes, fills and draws them as if they
 * were one. `ensure` or `create` plans the grid and makes the tiles, `update` or `upload_rgb24`
 * fills them, and `draw` puts them on the render target. `pieces` has the order in which
 * `for_each_tile` counts the tiles of `grid`, so the two must change together. A tile's `extent`
 * is what its texture holds, its `visible` part what is drawn from it. SDL failures end in `fail`,
 * which picks the exception by whether `counts` is set.
 */
#include "app/drawing/output/pixels/tiled-texture.h"

#include <algorithm>
#include <string>

#include "app/drawing/output/pixels/pixel-conversions.h"
#include "app/drawing/output/window/present-error.h"
#include "present/world/viewport.h"

namespace zq::app {
namespace {

using render_policy::Tile;
using render_policy::TileArea;

bool has_alpha(SDL_PixelFormat format) {
  return format == SDL_PIXELFORMAT_ARGB8888 || format == SDL_PIXELFORMAT_RGBA8888 ||
         format == SDL_PIXELFORMAT_ABGR8888 || format == SDL_PIXELFORMAT_BGRA8888;
}

// One side of what a tile shows of the source, and where that goes.
struct Stretch {
  f32 source = 0, source_length = 0, target = 0, target_length = 0;
};
// Cuts the wanted source range to the tile's visible part and maps the rest to the target. Source
// 0 to 200 at scale 2, with a tile visible from 100 for 100 pixels and a texture that begins at
// 99, gives texture position 1, length 100, target 200, length 200. A tile outside the range gives
// zeros, which `draw_tiles` skips by the length.
Stretch stretch(f32 source, f32 source_length, f32 target, f64 scale, u32 visible, u32 visible_length, u32 extent) {
  const f64 from = std::max<f64>(source, visible);
  const f64 to = std::min<f64>(static_cast<f64>(source) + source_length, static_cast<f64>(visible) + visible_length);
  if (from >= to) return {};
  // Both ends are rounded by themselves, so that neighbours meet without a gap.
  const f32 start = static_cast<f32>(target + (from - source) * scale);
  const f32 end = static_cast<f32>(target + (to - source) * scale);
  return {static_cast<f32>(from - extent), static_cast<f32>(to - from), start, end - start};
}

}  // namespace

// Cheap to call for each frame: with the same format, blend mode and grid it returns false and the
// pixels stay. A negative size is taken as zero, since the cast to unsigned would make it huge.
// When the size cannot be planned, the old textures are already gone by the time it throws.
bool TiledTexture::ensure(SDL_Renderer* renderer, SDL_PixelFormat pixel_format, i32 width, i32 height,
                          u32 texture_limit, SDL_BlendMode blend_mode) {
  const auto planned = render_policy::plan_tiles(static_cast<u32>(std::max(width, 0)),
                                                 static_cast<u32>(std::max(height, 0)), texture_limit);
  if (!pieces.empty() && format == pixel_format && blend == blend_mode && grid == planned) return false;
  reset();
  if (!planned.columns) {
    throw PresentError{"texture of " + std::to_string(width) + "x" + std::to_string(height) +
                       " beyond the renderer's limit of " + std::to_string(texture_limit)};
  }
  grid = planned;
  format = pixel_format;
  blend = blend_mode;
  limit = texture_limit;
  make(renderer);
  return true;
}

void TiledTexture::create(SDL_Renderer* renderer, u32 width, u32 height, u32 texture_limit, SDL_BlendMode blend_mode,
                          ScaledWorldCounts& counted) {
  // Comes before `counts` is replaced, so the old tiles are booked as destroyed in the counter
  // they were made under.
  reset();
  grid = render_policy::plan_tiles(width, height, texture_limit);
  if (!grid.columns) {
    grid = {};
    throw AccelerationError{"a texture cannot be split into tiles under the renderer's limit",
                            AccelerationFault::own_fault};
  }
  counts = &counted;
  format = SDL_PIXELFORMAT_ARGB8888;
  blend = blend_mode;
  limit = texture_limit;
  make(renderer);
}

// Either all tiles are made or none stay. The first failure is remembered and the remaining tiles
// are passed over, because the walk over the grid goes on after a callback returns.
void TiledTexture::make(SDL_Renderer* renderer) {
  const char* failed = nullptr;
  render_policy::for_each_tile(grid, [&](std::size_t, const Tile& tile) {
    if (failed) return;
    TextureHandle texture{SDL_CreateTexture(renderer, format, SDL_TEXTUREACCESS_STREAMING,
                                            static_cast<int>(tile.extent.width), static_cast<int>(tile.extent.height))};
    if (!texture) {
      failed = "SDL_CreateTexture";
      return;
    }
    if (counts) ++counts->made;
    // SDL gives a new texture with an alpha channel the blending mode by default, so for such
    // formats even "none" has to be set.
    if ((blend != SDL_BLENDMODE_NONE || has_alpha(format)) && !SDL_SetTextureBlendMode(texture.get(), blend)) {
      failed = "SDL texture blend";
    } else if (!SDL_SetTextureScaleMode(texture.get(), SDL_SCALEMODE_NEAREST)) {
      failed = "SDL texture scale";
    }
    // Kept even when a setting failed: it was counted as made, and `reset` counts as destroyed
    // just what is in `pieces`.
    pieces.push_back(std::move(texture));
  });
  if (!failed) return;
  const std::string reason = SDL_GetError();  // before the textures go, which may change it
  reset();
  // The reason goes through "%s" because a percent sign in it would otherwise be read as a format.
  SDL_SetError("%s", reason.c_str());
  fail(failed);
}

void TiledTexture::reset() {
  if (counts) counts->destroyed += pieces.size();
  pieces.clear();
  grid = {};
}

bool TiledTexture::set_scale_mode(SDL_ScaleMode mode) {
  bool taken = true;
  // The call stands before `&& taken`, so that a refusal by one tile does not keep the later ones
  // from being set.
  for (const TextureHandle& piece : pieces) taken = SDL_SetTextureScaleMode(piece.get(), mode) && taken;
  return taken;
}

// `pixels` points at row 0 of the whole picture, even when `first_row` is further down. Rows 90 to
// 110 with a tile that begins at 100 give that tile its own rows 0 to 9, read from picture row
// 100. The full extent is written, so pixels that two tiles both hold are renewed in both.
void TiledTexture::update(const void* pixels, i32 pitch, i32 pixel_bytes, u32 first_row, u32 end_row) {
  render_policy::for_each_tile(grid, [&](std::size_t index, const Tile& tile) {
    const TileArea& extent = tile.extent;
    const u32 first = std::max(first_row, extent.y), end = std::min(end_row, extent.y + extent.height);
    if (first >= end) return;
    const SDL_Rect area{0, static_cast<int>(first - extent.y), static_cast<int>(extent.width),
                        static_cast<int>(end - first)};
    const u8* from = static_cast<const u8*>(pixels) +
                     static_cast<std::size_t>(first) * static_cast<std::size_t>(pitch) +
                     static_cast<std::size_t>(extent.x) * static_cast<std::size_t>(pixel_bytes);
    if (!SDL_UpdateTexture(pieces[index].get(), &area, from, pitch)) fail("SDL_UpdateTexture");
  });
}

void TiledTexture::upload_rgb24(const present::world_renderer::Surface& picture, const u8* gamma,
                                platform::job_pool::Pool* pool) {
  // A picture larger than the grid in either direction is not uploaded at all, and the tiles keep
  // what they have.
  if (picture.pixels.empty() || picture.width > grid.width || picture.height > grid.height) return;
  const std::size_t pitch = std::size_t{picture.width} * 3;
  render_policy::for_each_tile(grid, [&](std::size_t index, const Tile& tile) {
    if (tile.extent.x >= picture.width || tile.extent.y >= picture.height) return;
    // The lock covers just the part of the tile that the picture reaches; texels to the right of
    // it and below are not written.
    const u32 width = std::min(tile.extent.width, picture.width - tile.extent.x),
              height = std::min(tile.extent.height, picture.height - tile.extent.y);
    const SDL_Rect area{0, 0, static_cast<int>(width), static_cast<int>(height)};
    void* out = nullptr;
    int out_pitch = 0;
    if (!SDL_LockTexture(pieces[index].get(), &area, &out, &out_pitch)) fail("SDL_LockTexture");
    const Rgb24Rows rows{picture.pixels.data() + tile.extent.y * pitch + std::size_t{tile.extent.x} * 3, pitch, width,
                         height};
    const TexelRows texels{static_cast<u8*>(out), static_cast<std::size_t>(out_pitch)};
    if (format == SDL_PIXELFORMAT_RGB565) {
      convert_rgb24_rgb565(rows, texels, gamma, pool);
    } else {
      convert_rgb24_xrgb(rows, texels, gamma, pool);
    }
    SDL_UnlockTexture(pieces[index].get());
  });
}

void TiledTexture::draw(SDL_Renderer* renderer, const SDL_FRect* source, const SDL_FRect* destination) {
  if (pieces.empty()) return;
  bool drawn = true;
  if (pieces.size() == 1) {
    drawn = SDL_RenderTexture(renderer, pieces.front().get(), source, destination);
  } else {
    // SDL takes null as "all" for a single texture, but the tiles need real numbers to be cut
    // against.
    const SDL_FRect whole{0, 0, static_cast<f32>(grid.width), static_cast<f32>(grid.height)};
    drawn = draw_tiles(renderer, grid, pieces, source ? *source : whole, destination ? *destination : whole);
  }
  if (!drawn) fail("SDL_RenderTexture");
}

void TiledTexture::fail(const char* what) const {
  if (counts) throw_acceleration_error(what);
  throw_present_error(what);
}

bool draw_tiles(SDL_Renderer* renderer, const render_policy::TileGrid& grid, std::span<const TextureHandle> tiles,
                const SDL_FRect& source, const SDL_FRect& destination) {
  // An empty source counts as drawn, and the divisions below would otherwise be by zero.
  if (source.w <= 0 || source.h <= 0) return true;
  const f64 scale_x = static_cast<f64>(destination.w) / source.w, scale_y = static_cast<f64>(destination.h) / source.h;
  bool drawn = true;
  render_policy::for_each_tile(grid, [&](std::size_t index, const Tile& tile) {
    const Stretch x =
        stretch(source.x, source.w, destination.x, scale_x, tile.visible.x, tile.visible.width, tile.extent.x);
    const Stretch y =
        stretch(source.y, source.h, destination.y, scale_y, tile.visible.y, tile.visible.height, tile.extent.y);
    // After the first refusal no further tile is drawn, so SDL's error is still the one of that
    // tile.
    if (!drawn || x.source_length <= 0 || y.source_length <= 0) return;
    const SDL_FRect from{x.source, y.source, x.source_length, y.source_length};
    const SDL_FRect to{x.target, y.target, x.target_length, y.target_length};
    drawn = SDL_RenderTexture(renderer, tiles[index].get(), &from, &to);
  });
  return drawn;
}

}  // namespace zq::app
