// The colour and the way in which a renderer paints.
#include "renderer.h"

namespace layer {

// SDL 2 takes the draw colour as bytes, so the stored floats are narrowed here. Run it after each
// change of renderer->colour, or SDL 2 goes on painting with the earlier one.
void use_colour(SDL_Renderer* renderer) {
  const SDL_FColor& c = renderer->colour;
  sdl2::SDL_SetRenderDrawColor(renderer->r, byte_of(c.r), byte_of(c.g), byte_of(c.b), byte_of(c.a));
}

sdl2::SDL_BlendMode old_blend(SDL_BlendMode mode) {
  if (mode == SDL_BLENDMODE_BLEND_PREMULTIPLIED)
    return sdl2::SDL_ComposeCustomBlendMode(sdl2::SDL_BLENDFACTOR_ONE, sdl2::SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA,
                                            sdl2::SDL_BLENDOPERATION_ADD, sdl2::SDL_BLENDFACTOR_ONE,
                                            sdl2::SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, sdl2::SDL_BLENDOPERATION_ADD);
  // The number goes on unchanged, so a mode made by SDL_ComposeCustomBlendMode returns to SDL 2
  // just as SDL 2 gave it.
  return sdl2::SDL_BlendMode(mode);
}

}  // namespace layer

using namespace layer;

// The float colour is the only one stored: 255 becomes 1.0 and 128 about 0.502.
bool SDL_SetRenderDrawColor(SDL_Renderer* renderer, Uint8 r, Uint8 g, Uint8 b, Uint8 a) {
  return SDL_SetRenderDrawColorFloat(renderer, float(r) / 255, float(g) / 255, float(b) / 255, float(a) / 255);
}
bool SDL_GetRenderDrawColor(SDL_Renderer* renderer, Uint8* r, Uint8* g, Uint8* b, Uint8* a) {
  if (r) *r = byte_of(renderer->colour.r);
  if (g) *g = byte_of(renderer->colour.g);
  if (b) *b = byte_of(renderer->colour.b);
  if (a) *a = byte_of(renderer->colour.a);
  return true;
}
// Nothing is clamped in the store, so SDL_GetRenderDrawColorFloat gives back exactly what was set,
// even 1.5.
bool SDL_SetRenderDrawColorFloat(SDL_Renderer* renderer, float r, float g, float b, float a) {
  renderer->colour = {r, g, b, a};
  use_colour(renderer);
  return true;
}
bool SDL_GetRenderDrawColorFloat(SDL_Renderer* renderer, float* r, float* g, float* b, float* a) {
  if (r) *r = renderer->colour.r;
  if (g) *g = renderer->colour.g;
  if (b) *b = renderer->colour.b;
  if (a) *a = renderer->colour.a;
  return true;
}
bool SDL_SetRenderDrawBlendMode(SDL_Renderer* renderer, SDL_BlendMode mode) {
  return layer::ok(sdl2::SDL_SetRenderDrawBlendMode(renderer->r, old_blend(mode)));
}
bool SDL_GetRenderDrawBlendMode(SDL_Renderer* renderer, SDL_BlendMode* mode) {
  // The starting value is the answer if SDL 2 fails to write one.
  sdl2::SDL_BlendMode found = sdl2::SDL_BLENDMODE_NONE;
  sdl2::SDL_GetRenderDrawBlendMode(renderer->r, &found);
  *mode = found;
  return true;
}
SDL_BlendMode SDL_ComposeCustomBlendMode(SDL_BlendFactor source_colour, SDL_BlendFactor target_colour,
                                         SDL_BlendOperation colour, SDL_BlendFactor source_alpha,
                                         SDL_BlendFactor target_alpha, SDL_BlendOperation alpha) {
  return sdl2::SDL_ComposeCustomBlendMode(sdl2::SDL_BlendFactor(source_colour), sdl2::SDL_BlendFactor(target_colour),
                                          sdl2::SDL_BlendOperation(colour), sdl2::SDL_BlendFactor(source_alpha),
                                          sdl2::SDL_BlendFactor(target_alpha), sdl2::SDL_BlendOperation(alpha));
}
// The check comes before both stores, so a refused call leaves the earlier pair of modes in place.
bool SDL_SetRenderTextureAddressMode(SDL_Renderer* renderer, SDL_TextureAddressMode u, SDL_TextureAddressMode v) {
  if (u == SDL_TEXTURE_ADDRESS_WRAP || v == SDL_TEXTURE_ADDRESS_WRAP)
    return layer::failed("this renderer cannot repeat textures");
  renderer->address_u = u;
  renderer->address_v = v;
  return true;
}
bool SDL_GetRenderTextureAddressMode(SDL_Renderer* renderer, SDL_TextureAddressMode* u, SDL_TextureAddressMode* v) {
  if (u) *u = renderer->address_u;
  if (v) *v = renderer->address_v;
  return true;
}
