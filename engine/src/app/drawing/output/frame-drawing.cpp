/*
 * Draws finished pictures onto the SDL renderer, with a scale filter borrowed for a single
 * drawing. A smoothed drawing sets its mode through a guard object, renders, lets
 * settle_scale_mode flush where the SDL release needs it, and leaves it to the guard to put
 * nearest back. The draw_frame pair falls back to nearest when the mode is refused, while the
 * draw_one_to_one pair throws. without_logical_size lifts the logical presentation around a piece
 * of work, and draw_native_frame builds on it.
 */
#include "app/drawing/output/frame-drawing.h"

#include "app/drawing/output/pixels/tiled-texture.h"
#include "app/drawing/output/window/present-error.h"

namespace zq::app {
namespace {

// SDL packs its version as major * 1000000 + minor * 1000 + patch, so this stands for 3.2.9.
constexpr int last_version_with_late_modes = 3'002'009;

// Puts a tiled texture back to nearest, whatever happens to its drawing.
struct SmoothTiles {
  TiledTexture& texture;
  bool taken;

  SmoothTiles(TiledTexture& tiles, SDL_ScaleMode mode) : texture(tiles), taken(tiles.set_scale_mode(mode)) {}
  SmoothTiles(const SmoothTiles&) = delete;
  SmoothTiles& operator=(const SmoothTiles&) = delete;
  // Resets even when the mode was refused, unlike SmoothTexture, which touches its texture again
  // only if the change was taken.
  ~SmoothTiles() { texture.set_scale_mode(SDL_SCALEMODE_NEAREST); }
};

struct SmoothTexture {
  SDL_Texture* texture;
  bool taken;

  // A request for nearest makes no SDL call and leaves taken false, so callers that flush on taken
  // skip the flush as well.
  SmoothTexture(SDL_Texture* one, SDL_ScaleMode mode)
      : texture(one), taken(mode != SDL_SCALEMODE_NEAREST && SDL_SetTextureScaleMode(one, mode)) {}
  SmoothTexture(const SmoothTexture&) = delete;
  SmoothTexture& operator=(const SmoothTexture&) = delete;
  ~SmoothTexture() {
    if (taken) SDL_SetTextureScaleMode(texture, SDL_SCALEMODE_NEAREST);
  }
};

struct LogicalPresentation {
  int width = 0, height = 0;
  SDL_RendererLogicalPresentation mode = SDL_LOGICAL_PRESENTATION_DISABLED;
};

}  // namespace

SDL_ScaleMode direct_scale_mode(render_policy::ScaleFilter filter) {
  switch (filter) {
    case render_policy::ScaleFilter::sharp:
      return SDL_SCALEMODE_PIXELART;
    case render_policy::ScaleFilter::prescaled:
    case render_policy::ScaleFilter::linear:
      return SDL_SCALEMODE_LINEAR;
    case render_policy::ScaleFilter::nearest:
      break;
  }
  return SDL_SCALEMODE_NEAREST;
}

bool set_frame_presentation(SDL_Renderer* renderer, render_policy::MenuScaling scaling, i32 width, i32 height) {
  int output_width = 0, output_height = 0;
  if (!SDL_GetRenderOutputSize(renderer, &output_width, &output_height)) return false;
  // Whole steps keep source pixels equally large at the cost of wider borders: 640x480 in a
  // 1920x1080 window is shown at 2 times, 1280x960, where letterbox would reach 2.25 times,
  // 1440x1080.
  const bool whole_steps = render_policy::frame_fit(scaling, output_width, output_height, width, height);
  return SDL_SetRenderLogicalPresentation(
      renderer, width, height,
      whole_steps ? SDL_LOGICAL_PRESENTATION_INTEGER_SCALE : SDL_LOGICAL_PRESENTATION_LETTERBOX);
}

bool settle_scale_mode(SDL_Renderer* renderer) {
  // The version can't change while the program runs, so it is asked once. Newer releases report
  // success here without a flush.
  static const bool late = SDL_GetVersion() <= last_version_with_late_modes;
  return !late || SDL_FlushRenderer(renderer);
}

void draw_frame(SDL_Renderer* renderer, SDL_Texture* texture, SDL_ScaleMode mode) {
  const SmoothTexture smooth{texture, mode};
  if (!SDL_RenderTexture(renderer, texture, nullptr, nullptr)) throw_present_error("SDL_RenderTexture");
  // Has to come while smooth is alive: its destructor sets nearest, and a late release would then
  // draw the queued picture with that mode.
  if (smooth.taken && !settle_scale_mode(renderer)) throw_present_error("SDL_FlushRenderer");
}

void draw_frame(SDL_Renderer* renderer, TiledTexture& texture, SDL_ScaleMode mode, const SDL_FRect* destination) {
  if (mode != SDL_SCALEMODE_NEAREST) {
    // The guard's scope ends before the drawing below, so after a refusal the texture is set to
    // nearest again before the fallback runs.
    const SmoothTiles smooth{texture, mode};
    if (smooth.taken) {
      texture.draw(renderer, nullptr, destination);
      if (!settle_scale_mode(renderer)) throw_present_error("SDL_FlushRenderer");
      return;
    }
  }
  texture.draw(renderer, nullptr, destination);
}

void without_logical_size(SDL_Renderer* renderer, const std::function<void()>& work) {
  LogicalPresentation kept;
  if (!SDL_GetRenderLogicalPresentation(renderer, &kept.width, &kept.height, &kept.mode))
    throw_present_error("SDL_GetRenderLogicalPresentation");
  const auto restore = [&] { return SDL_SetRenderLogicalPresentation(renderer, kept.width, kept.height, kept.mode); };
  try {
    if (!SDL_SetRenderLogicalPresentation(renderer, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED))
      throw_present_error("SDL_SetRenderLogicalPresentation");
    work();
  } catch (...) {
    // The result is ignored here so that the error already on its way is the one the caller sees.
    restore();
    throw;
  }
  if (!restore()) throw_present_error("SDL_SetRenderLogicalPresentation");
}

void draw_native_frame(SDL_Renderer* renderer, TiledTexture& texture, SDL_ScaleMode mode) {
  without_logical_size(renderer, [&] {
    int width = 0, height = 0;
    if (!SDL_GetRenderOutputSize(renderer, &width, &height)) throw_present_error("SDL_GetRenderOutputSize");
    const SDL_FRect whole{0, 0, static_cast<f32>(width), static_cast<f32>(height)};
    draw_frame(renderer, texture, mode, &whole);
    if (!SDL_FlushRenderer(renderer)) throw_present_error("SDL_FlushRenderer");
  });
}

void draw_one_to_one(SDL_Renderer* renderer, SDL_Texture* texture, const SDL_FRect& destination, SDL_ScaleMode mode) {
  const SmoothTexture smooth{texture, mode};
  // taken is also false for nearest, which is no failure, so the mode has to be checked too.
  if (mode != SDL_SCALEMODE_NEAREST && !smooth.taken) throw_acceleration_error("SDL_SetTextureScaleMode");
  if (!SDL_RenderTexture(renderer, texture, nullptr, &destination)) throw_present_error("SDL_RenderTexture");
  if (smooth.taken && !settle_scale_mode(renderer)) throw_acceleration_error("SDL_FlushRenderer");
}

void draw_one_to_one(SDL_Renderer* renderer, TiledTexture& texture, const SDL_FRect* source,
                     const SDL_FRect* destination, SDL_ScaleMode mode) {
  if (mode == SDL_SCALEMODE_NEAREST) {
    texture.draw(renderer, source, destination);
    return;
  }
  const SmoothTiles smooth{texture, mode};
  if (!smooth.taken) throw_acceleration_error("SDL_SetTextureScaleMode");
  texture.draw(renderer, source, destination);
  if (!settle_scale_mode(renderer)) throw_acceleration_error("SDL_FlushRenderer");
}

}  // namespace zq::app
