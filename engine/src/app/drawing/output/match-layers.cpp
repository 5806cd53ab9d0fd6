/*
 * Puts the layers of a match on the window. present_match_layers composes the dialogs, then tries
 * the metal view, the accelerated ways and last the standard drawing from the processor's
 * pictures, stopping at the first that reports the frame as shown. The standard way uploads,
 * clears, draws HUD and battlefield, and ends in finish_match_layers, which adds the upper layers,
 * captures and presents. The functions share the textures in the output layers, which must be
 * uploaded before they are drawn.
 */
#include "app/drawing/output/match-layers.h"

#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/accelerated/accelerated-match.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-tier.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/frame-end.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/pixels/software-cursor.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/present-error.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/hud-strips.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/settings/match-host.h"

namespace zq::app {
namespace {

using frame_pacing::steady_now_ns;
using present::world_renderer::Surface;

SDL_FRect float_rect(const ui::display_layout::Rect& rect) {
  return {static_cast<f32>(rect.x), static_cast<f32>(rect.y), static_cast<f32>(rect.width),
          static_cast<f32>(rect.height)};
}

bool compose_match_dialog_layer(Runtime& runtime) {
  OutputLayers& layers = output_layers(runtime);
  const i32 width = runtime.layout.canvas_width, height = runtime.layout.canvas_height;
  // No dialog drawn means no texture work. The caller passes the false on, so that the dialogs
  // layer, which may hold an older picture, isn't drawn.
  if (!draw_match_dialogs(runtime, width, height, layers.dialog_pixels)) return false;
  layers.dialogs.ensure(runtime.sdl.renderer, SDL_PIXELFORMAT_ABGR8888, width, height, render_texture_limit(runtime),
                        SDL_BLENDMODE_BLEND);
  std::vector<u8> corrected;
  // The gamma goes into a copy, so dialog_pixels keeps the plain colours; an empty copy below
  // means there is nothing corrected to use.
  if (display_gamma_table(runtime)) {
    corrected = layers.dialog_pixels;
    apply_gamma_rgb(runtime, corrected.data(), corrected.size() / 4, 4);
  }
  const std::vector<u8>& pixels = corrected.empty() ? layers.dialog_pixels : corrected;
  layers.dialogs.update(pixels.data(), width * 4, 4, 0, static_cast<u32>(height));
  return true;
}

bool draw_presentation_hud(Runtime& runtime) {
  const auto regions = match_hud_regions(runtime);
  // Regions and layers are paired in order, so hud_regions needs at least as many layers as there
  // are regions.
  auto layer = output_layers(runtime).hud_regions.begin();
  for (const auto& region : regions) {
    upload_rgb24_frame(runtime, *layer, region.surface);
    const SDL_FRect canvas{static_cast<f32>(region.target.x), static_cast<f32>(region.target.y),
                           static_cast<f32>(region.target.width), static_cast<f32>(region.target.height)};
    layer++->draw(runtime.sdl.renderer, nullptr, &canvas);
  }
  return !regions.empty();
}

void present_standard_layers(Runtime& runtime, bool dialogs) {
  const MatchPictures& pictures = match_pictures(runtime);
  OutputLayers& layers = output_layers(runtime);
  // Taken before the upload and handed on to show_frame, so the measured present time covers
  // upload and drawing as well.
  const u64 upload_began = steady_now_ns();
  {
    const ProfileSpan profiled{frame_clock(runtime).profile.upload};
    upload_rgb24_frame(runtime, layers.hud, pictures.hud);
    upload_rgb24_frame(runtime, layers.battlefield, pictures.battlefield);
  }
  const ProfileSpan profiled{frame_clock(runtime).profile.present};
  clear_match_frame(runtime.sdl.renderer);
  draw_hud_strips(runtime);
  const SDL_FRect place = battlefield_place(pictures, runtime.layout);
  layers.battlefield.draw(runtime.sdl.renderer, nullptr, &place);
  finish_match_layers(runtime, dialogs, upload_began);
}

// False when the frame is still to be shown.
bool present_with_acceleration(Runtime& runtime, bool dialogs) {
  if (flat_painter(runtime) == FramePainter::processor) return false;
  try {
    // When the full tier declines the frame, the same frame goes on to the accelerated layers.
    if (flat_painter(runtime) == FramePainter::card && present_full_match_layers(runtime, dialogs)) return true;
    // full_frame_drawn also means that apply_match_fog left the processor's surface without fog,
    // so ensure_screen_world has to run before a way that shows the processor's picture.
    if (full_frame_drawn(runtime)) ensure_screen_world(runtime);
    present_accelerated_match_layers(runtime, dialogs);
    return true;
  } catch (const AccelerationError& error) {
    // Returning false lets present_match_layers show this same frame the standard way.
    take_acceleration_error(runtime, error);
    return false;
  }
}

}  // namespace

void upload_rgb24_frame(Runtime& runtime, TiledTexture& layer, const Surface& picture) {
  layer.ensure(runtime.sdl.renderer, opaque_layer_format(runtime), static_cast<i32>(picture.width),
               static_cast<i32>(picture.height), render_texture_limit(runtime), SDL_BLENDMODE_NONE);
  layer.upload_rgb24(picture, display_gamma_table(runtime), draw_pool(runtime));
}

void clear_match_frame(SDL_Renderer* renderer) {
  if (!SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255) || !SDL_RenderClear(renderer))
    throw_present_error("SDL_RenderClear");
}

SDL_FRect battlefield_place(const MatchPictures& pictures, const ui::display_layout::MatchLayout& layout) {
  const Surface& picture = pictures.battlefield;
  // The picture keeps its own size: with a side width of 128 and a top bar of 32, a 1024x700
  // picture covers 128 to 1152 across and 32 to 732 down.
  return float_rect(
      {layout.side_width, layout.top_bar_height, static_cast<i32>(picture.width), static_cast<i32>(picture.height)});
}

std::vector<SharpPart> begin_hud_strips(Runtime& runtime) {
  if (runtime.layout.placed) return {};  // its regions are layers of their own
  // This call draws, so the function does more than list parts: an empty result can mean that the
  // HUD is already on the frame. Clear the frame before calling it, not after.
  if (draw_presentation_hud(runtime)) return {};
  std::vector<SharpPart> parts;
  for (const HudStrip& strip : match_hud_strips(runtime))
    if (strip.drawn()) parts.push_back({float_rect(strip.source), float_rect(strip.canvas)});
  return parts;
}

void draw_hud_strips(Runtime& runtime) {
  for (const SharpPart& part : begin_hud_strips(runtime))
    output_layers(runtime).hud.draw(runtime.sdl.renderer, &part.source, &part.destination);
}

void present_match_layers(Runtime& runtime) {
  const MatchPictures& pictures = match_pictures(runtime);
  // Without a renderer, or with either picture empty, nothing is drawn or presented.
  if (!runtime.sdl.renderer || pictures.hud.pixels.empty() || pictures.battlefield.pixels.empty()) return;
  const bool dialogs = compose_match_dialog_layer(runtime);
  if (present_metal_layers(runtime, dialogs) || present_with_acceleration(runtime, dialogs)) return;
  if (full_frame_drawn(runtime)) ensure_screen_world(runtime);
  present_standard_layers(runtime, dialogs);
}

void finish_match_layers(Runtime& runtime, bool dialogs, u64 upload_began_ns) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  const SDL_ScaleMode mode = one_to_one_scale_mode(runtime);
  // The place of each read decides what it holds: this one lacks touch layer, placed HUD regions,
  // dialogs, settings and cursor, the next lacks settings and cursor, and the capture at the end
  // has them all.
  read_render_target(output_layers(runtime), runtime.render_run.get(), renderer,
                     output_layers(runtime).capture_under_overlays);
  present_touch_layer(runtime);
  present_placed_hud_regions(runtime);
  if (dialogs) draw_one_to_one(renderer, output_layers(runtime).dialogs, nullptr, nullptr, mode);
  read_render_target(output_layers(runtime), runtime.render_run.get(), renderer,
                     output_layers(runtime).capture_under_settings);
  present_engine_settings_layer(runtime);
  present_software_cursor(runtime);
  capture_render_target(runtime);
  show_frame(runtime, "SDL_RenderPresent", upload_began_ns);
}

}  // namespace zq::app
