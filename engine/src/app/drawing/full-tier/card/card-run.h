// Card run: one frame on its way through the executor, with what is known to be in force on the renderer.
#pragma once

#include "app/drawing/full-tier/card/card-executor.h"

namespace zq::app::card {

// Holds references to the executor and the frame and owns neither, so both must outlive it. What
// it remembers of the renderer's state holds only while nothing else changes that state during the
// run.
class Executor::Run {
 public:
  Run(Executor& executor, const CardFrame& frame, SDL_Texture* final)
      : executor_(executor), frame_(frame), final_(final), bound_(final) {}

  bool begin();
  bool run_batches();
  bool restore();

 private:
  bool run_draw(const Batch& batch, u32 count);
  bool run_clear(const Batch& batch);
  bool run_resolve(const Batch& batch);
  bool run_blend_reduce(const Batch& batch);
  // Leaves a half bound when it had to draw one, so callers bind their own target afterwards.
  bool halve(Target& target, u32 count);

  bool bind_texture(SDL_Texture* texture, const char* call);
  bool bind(TargetHandle target);  // to draw into it
  bool bind_clipped(const Batch& batch);
  bool set_clip(std::optional<Rect>& in_force, const std::optional<Rect>& clip, const char* call);
  bool set_texture_blend(Texture& texture, SDL_BlendMode mode);
  bool set_texture_sampling(Texture& texture, SDL_ScaleMode mode);
  bool set_draw_blend(SDL_BlendMode mode, const char* call);
  bool recolour_for_plain_blend(const Batch& batch, u32 count);

  Executor& executor_;
  const CardFrame& frame_;
  // This and `statistics_` are initialised from `executor_`, which must therefore stay declared
  // above them. Counts go straight into the executor's own statistics.
  SDL_Renderer* renderer_ = executor_.renderer_;
  Statistics& statistics_ = executor_.statistics_;
  SDL_Texture *final_, *bound_;

  std::optional<Rect> final_clip_, saved_clip_;
  Colour saved_colour_;
  bool colour_changed_ = false;
  SDL_BlendMode draw_blend_ = SDL_BLENDMODE_NONE, saved_blend_ = SDL_BLENDMODE_NONE;
};

}  // namespace zq::app::card
