// Textures, each with a view of its own for when it is drawn into.
#include <algorithm>

#include "renderer.h"

using namespace layer;

// Wraps each SDL 2 texture in a Texture that also knows its renderer, scale mode, properties and
// view. The renderer lists its textures so that it can destroy those left over, and a texture
// takes itself off that list when it goes. Most other calls pass straight to SDL 2, with levels
// and modes translated where the two differ.
SDL_Texture* SDL_CreateTexture(SDL_Renderer* renderer, SDL_PixelFormat format, SDL_TextureAccess access, int w, int h) {
  sdl2::SDL_Texture* made = sdl2::SDL_CreateTexture(renderer->r, format, access, w, h);
  if (!made) return nullptr;
  auto* texture = new Texture;
  texture->format = format;
  texture->w = w;
  texture->h = h;
  texture->refcount = 1;
  texture->texture = made;
  texture->renderer = renderer;
  renderer->textures.push_back(texture);
  // Has to agree with the default of Texture::scale_mode, because the setter skips a mode that is
  // already stored.
  sdl2::SDL_SetTextureScaleMode(made, sdl2::SDL_ScaleModeLinear);
  // Only these formats start with blending; the others are copied as they are.
  const bool alpha = format == SDL_PIXELFORMAT_ARGB8888 || format == SDL_PIXELFORMAT_ABGR8888 ||
                     format == SDL_PIXELFORMAT_RGBA8888 || format == SDL_PIXELFORMAT_BGRA8888;
  sdl2::SDL_SetTextureBlendMode(made, alpha ? sdl2::SDL_BLENDMODE_BLEND : sdl2::SDL_BLENDMODE_NONE);
  return texture;
}
SDL_Texture* SDL_CreateTextureFromSurface(SDL_Renderer* renderer, SDL_Surface* surface) {
  // Takes size and format from the surface, whose pixels are then copied in whole; the surface
  // stays the caller's.
  SDL_Texture* texture = SDL_CreateTexture(renderer, surface->format, SDL_TEXTUREACCESS_STATIC, surface->w, surface->h);
  if (texture) SDL_UpdateTexture(texture, nullptr, surface->pixels, surface->pitch);
  return texture;
}
void SDL_DestroyTexture(SDL_Texture* texture) {
  if (!texture) return;
  Texture* mine = old(texture);
  SDL_Renderer* renderer = mine->renderer;
  // Leaves the texture as target first, which binds the window's picture again. Otherwise
  // renderer->target would point to freed memory.
  if (renderer->target == mine) SDL_SetRenderTarget(renderer, nullptr);
  // SDL_DestroyRenderer loops until this list is empty and relies on this line.
  std::erase(renderer->textures, mine);
  if (mine->properties) SDL_DestroyProperties(mine->properties);
  sdl2::SDL_DestroyTexture(mine->texture);
  delete mine;
}
SDL_PropertiesID SDL_GetTextureProperties(SDL_Texture* texture) {
  // Made at the first request and destroyed with the texture.
  if (!old(texture)->properties) old(texture)->properties = SDL_CreateProperties();
  return old(texture)->properties;
}
bool SDL_GetTextureSize(SDL_Texture* texture, float* w, float* h) {
  if (w) *w = float(texture->w);
  if (h) *h = float(texture->h);
  return true;
}
bool SDL_UpdateTexture(SDL_Texture* texture, const SDL_Rect* area, const void* pixels, int pitch) {
  return layer::ok(sdl2::SDL_UpdateTexture(old(texture)->texture, old(area), pixels, pitch));
}
bool SDL_LockTexture(SDL_Texture* texture, const SDL_Rect* area, void** pixels, int* pitch) {
  return layer::ok(sdl2::SDL_LockTexture(old(texture)->texture, old(area), pixels, pitch));
}
void SDL_UnlockTexture(SDL_Texture* texture) { sdl2::SDL_UnlockTexture(old(texture)->texture); }
bool SDL_SetTextureColorMod(SDL_Texture* texture, Uint8 r, Uint8 g, Uint8 b) {
  return layer::ok(sdl2::SDL_SetTextureColorMod(old(texture)->texture, r, g, b));
}
bool SDL_SetTextureAlphaMod(SDL_Texture* texture, Uint8 alpha) {
  return layer::ok(sdl2::SDL_SetTextureAlphaMod(old(texture)->texture, alpha));
}
bool SDL_SetTextureAlphaModFloat(SDL_Texture* texture, float alpha) {
  // Clamped and rounded to a byte: 0.5 becomes 128, and the getter then gives 128 / 255, about
  // 0.502.
  return SDL_SetTextureAlphaMod(texture, byte_of(alpha));
}
bool SDL_GetTextureAlphaModFloat(SDL_Texture* texture, float* alpha) {
  // If SDL 2 fails, the caller reads full alpha, 1.0, along with false.
  Uint8 value = 255;
  const bool known = layer::ok(sdl2::SDL_GetTextureAlphaMod(old(texture)->texture, &value));
  *alpha = float(value) / 255.0f;
  return known;
}
bool SDL_SetTextureBlendMode(SDL_Texture* texture, SDL_BlendMode mode) {
  return layer::ok(sdl2::SDL_SetTextureBlendMode(old(texture)->texture, old_blend(mode)));
}
bool SDL_GetTextureBlendMode(SDL_Texture* texture, SDL_BlendMode* mode) {
  sdl2::SDL_BlendMode found = sdl2::SDL_BLENDMODE_NONE;
  const bool known = layer::ok(sdl2::SDL_GetTextureBlendMode(old(texture)->texture, &found));
  *mode = found;
  return known;
}
bool SDL_SetTextureScaleMode(SDL_Texture* texture, SDL_ScaleMode mode) {
  Texture* mine = old(texture);
  // Only the software renderer takes this mode, and the check comes before anything is changed.
  if (mode == SDL_SCALEMODE_PIXELART && !mine->renderer->software)
    return layer::failed("this renderer cannot scale pixel art");
  if (mode == mine->scale_mode) return true;
  sdl2::SDL_RenderFlush(mine->renderer->r);  // what is queued was drawn with the old mode
  // Pixel art and nearest are both nearest to SDL 2; scale_mode keeps them apart for the getter.
  if (sdl2::SDL_SetTextureScaleMode(
          mine->texture, mode == SDL_SCALEMODE_LINEAR ? sdl2::SDL_ScaleModeLinear : sdl2::SDL_ScaleModeNearest) != 0)
    return false;
  // Stored only after SDL 2 has agreed, so a failed change can be tried again.
  mine->scale_mode = mode;
  return true;
}
bool SDL_GetTextureScaleMode(SDL_Texture* texture, SDL_ScaleMode* mode) {
  *mode = old(texture)->scale_mode;
  return true;
}
