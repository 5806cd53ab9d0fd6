// Tiled texture: one picture on the graphics card, in as many textures as the renderer's limit asks for.
#pragma once

#include <SDL3/SDL.h>

#include <memory>
#include <span>
#include <vector>

#include "app/drawing/renderer/tile-grid.h"

namespace zq::present::world_renderer {
struct Surface;
}
namespace zq::platform::job_pool {
class Pool;
}

namespace zq::app {

struct TextureDeleter {
  void operator()(SDL_Texture* texture) const { SDL_DestroyTexture(texture); }
};
using TextureHandle = std::unique_ptr<SDL_Texture, TextureDeleter>;

// What the accelerated tiers make of textures.
struct ScaledWorldCounts {
  u64 made = 0, destroyed = 0, fills = 0;
};

struct TiledTexture {
  render_policy::TileGrid grid;
  std::vector<TextureHandle> pieces;  // row by row
  SDL_PixelFormat format = SDL_PIXELFORMAT_UNKNOWN;
  SDL_BlendMode blend = SDL_BLENDMODE_NONE;
  u32 limit = 0;
  ScaledWorldCounts* counts = nullptr;  // with counts, failures are AccelerationError, else PresentError

  // True when the textures were made anew; their pixels are undefined then.
  bool ensure(SDL_Renderer* renderer, SDL_PixelFormat pixel_format, i32 width, i32 height, u32 texture_limit,
              SDL_BlendMode blend_mode);
  void create(SDL_Renderer* renderer, u32 width, u32 height, u32 texture_limit, SDL_BlendMode blend_mode,
              ScaledWorldCounts& counted);
  void reset();
  bool set_scale_mode(SDL_ScaleMode mode);

  void update(const void* pixels, i32 pitch, i32 pixel_bytes, u32 first_row, u32 end_row);
  // A smaller picture goes to the upper left corner; `gamma` and `pool` may be null.
  void upload_rgb24(const present::world_renderer::Surface& picture, const u8* gamma, platform::job_pool::Pool* pool);

  // No source means the whole picture, no destination the whole target.
  void draw(SDL_Renderer* renderer, const SDL_FRect* source, const SDL_FRect* destination);
  [[noreturn]] void fail(const char* what) const;

 private:
  void make(SDL_Renderer* renderer);
};

// Draws the part `source` of a picture that lies in tiles. False when SDL refuses.
bool draw_tiles(SDL_Renderer* renderer, const render_policy::TileGrid& grid, std::span<const TextureHandle> tiles,
                const SDL_FRect& source, const SDL_FRect& destination);

}  // namespace zq::app
