/*
 * Notes a renderer's target, logical presentation, scale, clip, draw colour and blend mode, then
 * switches it to plain window pixels until the destructor sets the noted values again.
 */
#include "app/files/game-folder/chooser/renderer-scope.h"

namespace zq::app {

RendererScope::RendererScope(SDL_Renderer* renderer)
    : renderer_(renderer), target_(SDL_GetRenderTarget(renderer)), clipped_(SDL_RenderClipEnabled(renderer)) {
  // SDL keeps presentation, scale and clip for each render target, so they are read before
  // use_window_pixels changes the target. For the same reason the destructor sets the target
  // first.
  SDL_GetRenderLogicalPresentation(renderer, &logical_width_, &logical_height_, &logical_mode_);
  SDL_GetRenderScale(renderer, &scale_x_, &scale_y_);
  SDL_GetRenderClipRect(renderer, &clip_);
  SDL_GetRenderDrawColor(renderer, &red_, &green_, &blue_, &alpha_);
  SDL_GetRenderDrawBlendMode(renderer, &blend_mode_);
  use_window_pixels();
}

RendererScope::~RendererScope() {
  SDL_SetRenderTarget(renderer_, target_);
  SDL_SetRenderLogicalPresentation(renderer_, logical_width_, logical_height_, logical_mode_);
  SDL_SetRenderScale(renderer_, scale_x_, scale_y_);
  SDL_SetRenderViewport(renderer_, nullptr);
  // A null rectangle turns clipping off. Passing the stored one regardless would turn it on where
  // there was none.
  SDL_SetRenderClipRect(renderer_, clipped_ ? &clip_ : nullptr);
  SDL_SetRenderDrawColor(renderer_, red_, green_, blue_, alpha_);
  SDL_SetRenderDrawBlendMode(renderer_, blend_mode_);
}

void RendererScope::use_window_pixels() const {
  SDL_SetRenderTarget(renderer_, nullptr);
  SDL_SetRenderLogicalPresentation(renderer_, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED);
  SDL_SetRenderScale(renderer_, 1, 1);
  SDL_SetRenderViewport(renderer_, nullptr);
  SDL_SetRenderClipRect(renderer_, nullptr);
}

}  // namespace zq::app
