// Resolving: a supersampled render target is brought down to the screen, never by more than a half at a time.
#include <algorithm>
#include <bit>
#include <cmath>

#include "app/drawing/full-tier/card/card-run.h"

namespace zq::app::card {
namespace {

SDL_FRect float_rect(const Rect& rect, f32 scale = 1) {
  const auto scaled = [scale](i32 value) { return static_cast<f32>(value) * scale; };
  return {scaled(rect.x), scaled(rect.y), scaled(rect.w), scaled(rect.h)};
}

}  // namespace

// Draws the missing halves up to `count`, each from the picture before it. `halves_ready` counts
// only under the serial of the current frame, so a later call in the same frame adds what is
// missing and a new frame starts at none.
bool Executor::Run::halve(Target& target, u32 count) {
  if (std::exchange(target.halves_serial, executor_.frame_serial_) != executor_.frame_serial_) target.halves_ready = 0;
  for (; target.halves_ready < count; ++target.halves_ready) {
    Texture& whole = target.pictures[target.halves_ready];
    if (!bind_texture(target.pictures[target.halves_ready + 1].get(),
                      "SDL_SetRenderTarget of a render target's half") ||
        !set_texture_blend(whole, SDL_BLENDMODE_NONE))
      return false;
    if (!SDL_RenderTexture(renderer_, whole.get(), nullptr, nullptr))
      return executor_.fail("SDL_RenderTexture halving a render target");
    ++statistics_.halvings;
  }
  return true;
}

bool Executor::Run::run_resolve(const Batch& batch) {
  Target& source = *executor_.targets_.find(batch.source);
  // The last step down is left to the final draw, which may itself halve: factors 1 and 2 need no
  // half, 4 needs one and 8 needs two. With 8, `pictures[2]` is still twice the logical size.
  const u32 halves = static_cast<u32>(std::max(std::countr_zero(source.factor) - 1, 0));
  Texture& picture = source.pictures[halves];
  // Halving goes first because it binds the halves as render targets; binding the batch's target
  // before it would send the draw to the wrong texture.
  if (!halve(source, halves) || !bind_clipped(batch) || !set_texture_blend(picture, executor_.blend_mode(batch.blend)))
    return false;
  const SDL_FRect destination = float_rect(batch.destination);
  if (!SDL_RenderTexture(renderer_, picture.get(), nullptr, &destination))
    return executor_.fail("SDL_RenderTexture of a render target");
  ++statistics_.resolves;
  return true;
}

bool Executor::Run::run_blend_reduce(const Batch& batch) {
  Target& source = *executor_.targets_.find(batch.source);
  Texture &whole = source.pictures[0], &half = source.pictures[1];
  // The half has half as many texels each way, so a part at x 10, 30 wide, lies there at x 5, 15
  // wide.
  const SDL_FRect part = float_rect(batch.source_part), half_part = float_rect(batch.source_part, 0.5f);
  const SDL_FRect destination = float_rect(batch.destination);
  if (!halve(source, 1) || !bind_clipped(batch) || !set_texture_blend(half, SDL_BLENDMODE_NONE)) return false;
  if (!SDL_RenderTexture(renderer_, half.get(), &half_part, &destination))
    return executor_.fail("SDL_RenderTexture of a render target's half");

  // 0 at full size and 1 at one half. A part 300 wide drawn 200 wide gives log2(1.5), about 0.58,
  // so the whole picture goes over the opaque half at alpha 0.42. At exactly one half the second
  // draw is left out.
  const f64 share_of_half = std::clamp(std::log2(f64{part.w} / destination.w), 0.0, 1.0);
  if (share_of_half < 1) {
    if (!set_texture_blend(whole, SDL_BLENDMODE_BLEND)) return false;
    if (!SDL_SetTextureAlphaModFloat(whole.get(), static_cast<f32>(1 - share_of_half)))
      return executor_.fail("SDL_SetTextureAlphaModFloat of a render target");
    const bool drawn = SDL_RenderTexture(renderer_, whole.get(), &part, &destination) ||
                       executor_.fail("SDL_RenderTexture of a render target over its half");
    // The alpha belongs to the texture and outlasts this draw, so it is put back even when the
    // draw failed; later draws of the picture would be faint otherwise.
    const bool opaque_again = SDL_SetTextureAlphaModFloat(whole.get(), 1);
    if (!drawn) return false;
    if (!opaque_again) return executor_.fail("SDL_SetTextureAlphaModFloat putting back a render target's alpha");
  }
  ++statistics_.reductions;
  return true;
}

}  // namespace zq::app::card
