// A renderer on SDL 2's. It keeps viewport, clip, scale and logical size, and gives SDL 2 plain pixels.
#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "layer.h"

namespace layer {

// How drawing places become pixels, kept for the window and for each target texture.
struct View {
  int logical_w = 0, logical_h = 0;
  SDL_RendererLogicalPresentation mode = SDL_LOGICAL_PRESENTATION_DISABLED;
  bool has_viewport = false, has_clip = false;
  SDL_Rect viewport{}, clip{};
  float scale_x = 1, scale_y = 1;
  // Computed:
  int output_w = 0, output_h = 0;      // the size that the rest was computed for
  float logical_x = 1, logical_y = 1;  // scale of the logical presentation
  float offset_x = 0, offset_y = 0, presented_w = 0, presented_h = 0;
};

struct Texture : SDL_Texture {
  sdl2::SDL_Texture* texture = nullptr;
  SDL_Renderer* renderer = nullptr;
  SDL_ScaleMode scale_mode = SDL_SCALEMODE_LINEAR;
  SDL_PropertiesID properties = 0;
  View view;
};

}  // namespace layer

struct SDL_Renderer {
  sdl2::SDL_Renderer* r = nullptr;
  SDL_Window* window = nullptr;
  std::string name;
  bool software = false;
  layer::View view;  // of the window
  layer::Texture* target = nullptr;
  sdl2::SDL_Texture* frame = nullptr;  // the window's picture until it is shown; not with software
  int frame_w = 0, frame_h = 0;
  int vsync = 0;
  SDL_FColor colour{0, 0, 0, 1};
  SDL_TextureAddressMode address_u = SDL_TEXTURE_ADDRESS_AUTO, address_v = SDL_TEXTURE_ADDRESS_AUTO;
  std::vector<layer::Texture*> textures;
  SDL_PropertiesID properties = 0;
};

namespace layer {

inline Texture* old(SDL_Texture* texture) { return static_cast<Texture*>(texture); }
inline const sdl2::SDL_Rect* old(const SDL_Rect* area) { return reinterpret_cast<const sdl2::SDL_Rect*>(area); }
sdl2::SDL_BlendMode old_blend(SDL_BlendMode mode);

inline View& view_of(SDL_Renderer* renderer) { return renderer->target ? renderer->target->view : renderer->view; }
// Gives SDL 2 the view in force.
void apply(SDL_Renderer* renderer);
// Binds what the window's picture is drawn into.
void bind_window(SDL_Renderer* renderer);
// Before every drawing, reading and asking: SDL 2 sets its viewport back by itself when a window is resized.
void refresh(SDL_Renderer* renderer);
void use_colour(SDL_Renderer* renderer);
void window_pixels(SDL_Renderer* renderer, int& w, int& h);
inline Uint8 byte_of(float part) { return Uint8(std::clamp(part, 0.0f, 1.0f) * 255.0f + 0.5f); }

}  // namespace layer
