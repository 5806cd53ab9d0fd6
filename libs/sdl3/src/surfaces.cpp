// Pictures in memory.
#include "renderer.h"

// Makes, converts, reads and frees pictures in memory, with SDL 2 doing the pixel conversion. Bit
// 1 of the flags decides who owns the pixels: set, they are the caller's and stay; clear, they
// came from SDL 2's allocator and go with the last reference.
const char* SDL_GetPixelFormatName(SDL_PixelFormat format) { return sdl2::SDL_GetPixelFormatName(format); }

SDL_Surface* SDL_CreateSurfaceFrom(int width, int height, SDL_PixelFormat format, void* pixels, int pitch) {
  if (width < 0 || height < 0) {
    layer::failed("Parameter 'width' is invalid");
    return nullptr;
  }
  return new SDL_Surface{1, format, width, height, pitch, pixels, 1, nullptr};  // flag 1: pixels are the caller's
}
SDL_Surface* SDL_CreateSurface(int width, int height, SDL_PixelFormat format) {
  // Rows are rounded up to 4 bytes: 5 pixels of 3 bytes are 15, which gives a pitch of 16.
  const int pitch = (width * SDL_BYTESPERPIXEL(format) + 3) & ~3;
  SDL_Surface* surface = SDL_CreateSurfaceFrom(width, height, format, nullptr, pitch);
  if (!surface) return nullptr;
  // From here the surface owns its pixels, unlike what SDL_CreateSurfaceFrom made.
  surface->flags = 0;
  // The extra byte keeps an empty picture from asking for nothing, so null means only that memory
  // ran out.
  surface->pixels = sdl2::SDL_calloc(std::size_t(pitch) * std::size_t(height) + 1, 1);
  if (surface->pixels) return surface;
  delete surface;
  layer::failed("Out of memory");
  return nullptr;
}
SDL_Surface* SDL_ConvertSurface(SDL_Surface* surface, SDL_PixelFormat format) {
  SDL_Surface* result = SDL_CreateSurface(surface->w, surface->h, format);
  if (result && !SDL_ConvertPixels(surface->w, surface->h, surface->format, surface->pixels, surface->pitch, format,
                                   result->pixels, result->pitch)) {
    SDL_DestroySurface(result);
    return nullptr;
  }
  return result;
}
bool SDL_ConvertPixels(int width, int height, SDL_PixelFormat from_format, const void* from, int from_pitch,
                       SDL_PixelFormat to_format, void* to, int to_pitch) {
  return layer::ok(sdl2::SDL_ConvertPixels(width, height, from_format, from, from_pitch, to_format, to, to_pitch));
}
bool SDL_ReadSurfacePixel(SDL_Surface* surface, int x, int y, Uint8* r, Uint8* g, Uint8* b, Uint8* a) {
  if (!surface || x < 0 || y < 0 || x >= surface->w || y >= surface->h)
    return layer::failed("Parameter 'x' is invalid");
  const int bytes = SDL_BYTESPERPIXEL(surface->format);
  const auto* place = static_cast<const Uint8*>(surface->pixels) + std::size_t(y) * std::size_t(surface->pitch) +
                      std::size_t(x) * std::size_t(bytes);
  // The single pixel is converted to bytes in the order r, g, b, a, whatever the surface's format.
  Uint8 pixel[4];
  if (!SDL_ConvertPixels(1, 1, surface->format, place, bytes, SDL_PIXELFORMAT_RGBA32, pixel, 4)) return false;
  if (r) *r = pixel[0];
  if (g) *g = pixel[1];
  if (b) *b = pixel[2];
  if (a) *a = pixel[3];
  return true;
}
void SDL_DestroySurface(SDL_Surface* surface) {
  // Other holders remain until the count reaches 0.
  if (!surface || --surface->refcount > 0) return;
  if (!(surface->flags & 1)) sdl2::SDL_free(surface->pixels);
  delete surface;
}
