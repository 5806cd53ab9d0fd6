// Frame drawing: a picture on the window, smoothed for this one drawing only.
#pragma once

#include <SDL3/SDL.h>

#include <functional>

#include "app/drawing/renderer/tiers/scale-filters.h"

namespace zq::app {

struct TiledTexture;

SDL_ScaleMode direct_scale_mode(render_policy::ScaleFilter filter);

// Fits a frame of the front end into the window. False when the renderer refuses.
bool set_frame_presentation(SDL_Renderer* renderer, render_policy::MenuScaling scaling, i32 width, i32 height);

// Textures are nearest before and after. Frames that can't be smoothed are drawn nearest.
void draw_frame(SDL_Renderer* renderer, SDL_Texture* texture, SDL_ScaleMode mode);
void draw_frame(SDL_Renderer* renderer, TiledTexture& texture, SDL_ScaleMode mode,
                const SDL_FRect* destination = nullptr);
// Over the whole window, whatever its logical size.
void without_logical_size(SDL_Renderer* renderer, const std::function<void()>& work);
void draw_native_frame(SDL_Renderer* renderer, TiledTexture& texture, SDL_ScaleMode mode);

// Layers that can't be smoothed end the acceleration that asked for it.
void draw_one_to_one(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect& destination, SDL_ScaleMode mode);
void draw_one_to_one(SDL_Renderer* renderer, TiledTexture& texture, const SDL_FRect* source,
                     const SDL_FRect* destination, SDL_ScaleMode mode);

// Ends a smoothed drawing: older releases of SDL look at the mode only when they draw what was asked.
bool settle_scale_mode(SDL_Renderer* renderer);

}  // namespace zq::app
