// Renderer scope: lends a renderer to a screen of its own, and puts back how it was set.
#pragma once

#include <SDL3/SDL.h>

namespace zq::app {

class RendererScope {
 public:
  explicit RendererScope(SDL_Renderer* renderer);
  ~RendererScope();
  RendererScope(const RendererScope&) = delete;
  RendererScope& operator=(const RendererScope&) = delete;

  void use_window_pixels() const;  // draws straight into the window, pixel for pixel

 private:
  SDL_Renderer* renderer_;
  SDL_Texture* target_;
  int logical_width_ = 0, logical_height_ = 0;
  SDL_RendererLogicalPresentation logical_mode_{};
  float scale_x_ = 1, scale_y_ = 1;
  SDL_Rect clip_{};
  bool clipped_;
  Uint8 red_ = 0, green_ = 0, blue_ = 0, alpha_ = 0;
  SDL_BlendMode blend_mode_{};
};

}  // namespace zq::app
