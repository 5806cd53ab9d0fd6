/*
 * Chooses the SDL scale mode for the layers of a frame, from the render policy, the window's
 * density and what the renderer has shown it can do. Layers that match the canvas go by painter
 * and density; whole frames go by the menu scaling and their enlargement. SDL's pixel art mode is
 * used for frames only after a verdict, which is reached once, kept in `OutputLayers`, and may
 * need a small test drawing.
 */
#include "app/drawing/output/pixels/layer-scaling.h"

#include <array>

#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/renderer/renderer-host.h"
#include "app/screens/settings/apply-settings.h"

namespace zq::app {
namespace {

// The probe draws on the card as the accelerated tiers do, so it runs only where they could.
bool pixelart_trusted(const RendererHost& host) {
  using namespace render_policy;
  const TierInputs& in = host.tier_inputs;
  // With the software renderer, or once a function test has been run, its result decides together
  // with the start inputs, and nothing is drawn here.
  if (host.facts.renderer == platform::render_probe::software_renderer ||
      in.function_test != FunctionTestState::not_run)
    return in.function_test == FunctionTestState::passed && host.start_inputs.pixelart;
  const bool doubted = in.memory < least_memory || host.start_inputs.before_vista ||
                       in.assessment != Assessment::capable || in.records_refuse_acceleration ||
                       in.running_failure != Drop::none;
  // Passing null makes the window the render target again after the probe, so the first question
  // about a renderer must not come while drawing into a texture.
  return !doubted && probe_pixelart(host.renderer.get(), nullptr);
}

}  // namespace

bool native_density_window(SDL_Window* window) {
  return window && (SDL_GetWindowFlags(window) & SDL_WINDOW_HIGH_PIXEL_DENSITY);
}

f64 match_display_density(const ui::display_layout::MatchLayout& layout, const SdlObjects& sdl) {
  int width = 0, height = 0;
  const bool dense = sdl.renderer && native_density_window(sdl.window);
  // The output size is asked only for a dense window with a canvas. An output 2880 wide over a
  // canvas of 1440 gives 2; whatever is unknown counts as 1.
  const bool known = dense && layout.canvas_width > 0 && SDL_GetRenderOutputSize(sdl.renderer, &width, &height);
  return known && width > 0 ? static_cast<f64>(width) / layout.canvas_width : 1;
}

SDL_ScaleMode one_to_one_scale_mode(Runtime& runtime) {
  if (flat_painter(runtime) == FramePainter::processor) return SDL_SCALEMODE_NEAREST;
  return direct_scale_mode(render_policy::chrome_filter(runtime.accelerated.get()->ladder,
                                                        match_display_density(runtime.layout, runtime.sdl)));
}

SDL_ScaleMode standard_frame_scale_mode(Runtime& runtime, i32 frame_width) {
  SDL_FRect area{};
  if (!runtime.sdl.renderer || frame_width <= 0 || !SDL_GetRenderLogicalPresentationRect(runtime.sdl.renderer, &area) ||
      area.w <= 0) {
    return SDL_SCALEMODE_NEAREST;
  }
  // Window area over frame width: a frame of 320 in an area 1280 wide is enlarged 4 times.
  const f64 scale = static_cast<f64>(area.w) / frame_width;
  const render_policy::MenuScaling scaling = menu_scaling(runtime.settings.get());
  // The policy is asked first, so that the probe behind `frame_pixelart_works` runs only when its
  // answer matters.
  const bool sharp = render_policy::frame_wants_pixelart(scaling, scale) &&
                     frame_pixelart_works(output_layers(runtime), runtime.render_run.get(), runtime.sdl.renderer);
  return direct_scale_mode(render_policy::frame_filter(
      scaling, nullptr, sharp ? render_policy::ScaleFilter::sharp : render_policy::ScaleFilter::nearest, scale));
}

bool frame_pixelart_works(OutputLayers& layers, const RenderRun* run, SDL_Renderer* renderer) {
  // This refusal is not stored: while a lost device is awaited the answer is no, but the verdict
  // stays open for later.
  if (!run || !renderer || run->device_lost_wait) return false;
  std::optional<bool>& verdict = layers.pixelart_verdict;
  if (!verdict) verdict = pixelart_trusted(*run->host);
  return *verdict;
}

bool probe_pixelart(SDL_Renderer* renderer, SDL_Texture* restore) {
  constexpr std::array<u32, 2> black_and_white{0xFF000000, 0xFFFFFFFF};
  constexpr int source_width = 2, target_width = 5;
  const TextureHandle source{
      SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_STATIC, source_width, 1)};
  const TextureHandle target{
      SDL_CreateTexture(renderer, SDL_PIXELFORMAT_ARGB8888, SDL_TEXTUREACCESS_TARGET, target_width, 1)};
  // The caller's draw colour is kept, because clearing the target needs black.
  std::array<u8, 4> colour{};
  if (!source || !target || !SDL_UpdateTexture(source.get(), nullptr, black_and_white.data(), 8) ||
      !SDL_SetTextureBlendMode(source.get(), SDL_BLENDMODE_NONE) ||
      !SDL_SetTextureScaleMode(source.get(), SDL_SCALEMODE_PIXELART) ||
      !SDL_GetRenderDrawColor(renderer, &colour[0], &colour[1], &colour[2], &colour[3])) {
    return false;
  }
  const SDL_FRect whole{0, 0, target_width, 1};
  SDL_Surface* pixels = nullptr;
  if (SDL_SetRenderTarget(renderer, target.get()) && SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255) &&
      SDL_RenderClear(renderer) && SDL_RenderTexture(renderer, source.get(), nullptr, &whole)) {
    pixels = SDL_RenderReadPixels(renderer, nullptr);
  }
  // Colour and target go back even when a drawing step failed, before anything is judged.
  SDL_SetRenderDrawColor(renderer, colour[0], colour[1], colour[2], colour[3]);
  SDL_SetRenderTarget(renderer, restore);

  // A failed read yields the value that fails its test below, so no pixels means no trust.
  const auto red_at = [pixels](int x, int otherwise) -> int {
    u8 red = 0, green = 0, blue = 0, alpha = 0;
    return pixels && SDL_ReadSurfacePixel(pixels, x, 0, &red, &green, &blue, &alpha) ? red : otherwise;
  };
  // Each source pixel covers 2.5 target pixels. Pixel 1 lies wholly in the black one and must be
  // 0; plain linear filtering would give about 25 there. Pixel 2 spans the border and must be
  // grey, where nearest gives 0 or 255.
  const int sharp = red_at(1, 255), seam = red_at(2, 0);
  if (pixels) SDL_DestroySurface(pixels);
  return sharp == 0 && seam > 0 && seam < 255;
}

}  // namespace zq::app
