// The layers of a match on their way to the window: column and bars, battlefield, panels, dialogs and pointer.
#include "app/frontend/match-dialogs.h"
#include "app/hud/hud-presentation.h"
#include "app/output/accelerated-tier.h"
#include "app/output/display-gamma.h"
#include "app/output/draw-jobs.h"
#include "app/output/frame-drawing.h"
#include "app/output/hud-strips.h"
#include "app/output/layer-scaling.h"
#include "app/output/output-layers.h"
#include "app/output/present-error.h"
#include "app/output/software-cursor.h"
#include "app/output/software-layers.h"
#include "app/pacing/frame-pacing.h"
#include "app/runtime/runtime.h"
#include "app/settings/match-host.h"
#include "base/float-precision.h"

namespace zq::app {
namespace {

using frame_pacing::FrameMeasure;
using frame_pacing::steady_now_ns;
using present::world_renderer::Surface;

SDL_FRect float_rect(const ui::display_layout::Rect& rect) {
  return {static_cast<f32>(rect.x), static_cast<f32>(rect.y), static_cast<f32>(rect.width),
          static_cast<f32>(rect.height)};
}

// The texture has to fit the picture's size and format before the pixels go in. Blending is off
// because the picture is opaque and replaces what lies under it. Gamma is applied on the way, from
// the table, so the picture in memory stays uncorrected.
void upload(Runtime& runtime, TiledTexture& layer, const Surface& picture) {
  layer.ensure(runtime.sdl.renderer, opaque_layer_format(runtime), static_cast<i32>(picture.width),
               static_cast<i32>(picture.height), render_texture_limit(runtime), SDL_BLENDMODE_NONE);
  layer.upload_rgb24(picture, display_gamma_table(runtime), draw_pool(runtime));
}

// False means that no dialog was drawn; the texture is then left alone, and the caller must pass
// the answer on so that an old one isn't shown.
bool upload_dialogs(Runtime& runtime) {
  OutputLayers& layers = output_layers(runtime);
  const i32 width = runtime.layout.canvas_width, height = runtime.layout.canvas_height;
  if (!draw_match_dialogs(runtime, width, height, layers.dialog_pixels)) return false;
  layers.dialogs.ensure(runtime.sdl.renderer, SDL_PIXELFORMAT_ABGR8888, width, height, render_texture_limit(runtime),
                        SDL_BLENDMODE_BLEND);
  // Gamma goes into a copy, because dialog_pixels is shared with the flat picture and has to stay
  // uncorrected. Without a table the copy stays empty and the original is uploaded directly.
  std::vector<u8> corrected;
  if (display_gamma_table(runtime)) {
    corrected = layers.dialog_pixels;
    apply_gamma_rgb(runtime, corrected.data(), corrected.size() / 4, 4);
  }
  const std::vector<u8>& pixels = corrected.empty() ? layers.dialog_pixels : corrected;
  layers.dialogs.update(pixels.data(), width * 4, 4, 0, static_cast<u32>(height));
  return true;
}

// Regions and textures are paired by position, so hud_regions needs at least as many textures as
// there are regions. False means there were none, and draw_hud then falls back to the strips.
bool draw_presentation_hud(Runtime& runtime) {
  const auto regions = match_hud_regions(runtime);
  auto layer = output_layers(runtime).hud_regions.begin();
  for (const auto& region : regions) {
    upload(runtime, *layer, region.surface);
    const SDL_FRect canvas{static_cast<f32>(region.target.x), static_cast<f32>(region.target.y),
                           static_cast<f32>(region.target.width), static_cast<f32>(region.target.height)};
    layer++->draw(runtime.sdl.renderer, nullptr, &canvas);
  }
  return !regions.empty();
}

// Tries the regions first, then the accelerated drawing of the strips, then the plain one. The
// last two share the same list of parts, each a piece of the HUD picture and its place on the
// canvas.
void draw_hud(Runtime& runtime) {
  if (runtime.layout.placed) return;  // its regions are layers of their own
  if (draw_presentation_hud(runtime)) return;
  TiledTexture& hud = output_layers(runtime).hud;
  std::vector<SharpPart> parts;
  for (const HudStrip& strip : match_hud_strips(runtime))
    if (strip.drawn()) parts.push_back({float_rect(strip.source), float_rect(strip.canvas)});
  // The accelerated path takes a single texture, so a HUD that had to be split into several pieces
  // goes the plain way.
  if (accelerated_presentation(runtime) && hud.pieces.size() == 1) {
    try {
      draw_accelerated_hud(runtime, hud.pieces.front().get(), hud.grid.width, hud.grid.height, parts);
      return;
    } catch (const AccelerationError& error) {
      // The error is handed over and control falls through to the plain drawing, so this frame
      // still gets its HUD.
      take_acceleration_error(runtime, error);
    }
  }
  for (const SharpPart& part : parts) hud.draw(runtime.sdl.renderer, &part.source, &part.destination);
}

void draw_battlefield(Runtime& runtime, const Surface& picture) {
  const SDL_FRect canvas{static_cast<f32>(runtime.layout.side_width), static_cast<f32>(runtime.layout.top_bar_height),
                         static_cast<f32>(picture.width), static_cast<f32>(picture.height)};
  output_layers(runtime).battlefield.draw(runtime.sdl.renderer, nullptr, &canvas);
}

// Uploads and draws in one step, and so runs inside the present measure that present_match_layers
// has open, not in the upload one.
void draw_panel(Runtime& runtime, SDL_ScaleMode mode) {
  const MatchPictures& pictures = match_pictures(runtime);
  if (!pictures.panel_shown || pictures.panel.pixels.empty()) return;
  TiledTexture& panel = output_layers(runtime).panel;
  upload(runtime, panel, pictures.panel);
  const SDL_FRect canvas{static_cast<f32>(pictures.panel_x), static_cast<f32>(pictures.panel_y),
                         static_cast<f32>(pictures.panel.width), static_cast<f32>(pictures.panel.height)};
  draw_one_to_one(runtime.sdl.renderer, panel, nullptr, &canvas, mode);
}

}  // namespace

MatchPictures& match_pictures(Runtime& runtime) { return runtime.pictures.make(); }

// Draws a match frame from the bottom up. Without a renderer or either main picture it returns
// before clearing, so nothing new is shown.
void present_match_layers(Runtime& runtime) {
  const MatchPictures& pictures = match_pictures(runtime);
  SDL_Renderer* renderer = runtime.sdl.renderer;
  if (!renderer || pictures.hud.pixels.empty() || pictures.battlefield.pixels.empty()) return;
  // The dialogs are drawn and uploaded before the clock is read, which keeps their cost out of the
  // upload time.
  const bool dialogs = upload_dialogs(runtime);
  const u64 upload_began = steady_now_ns();
  {
    const ProfileSpan profiled{frame_clock(runtime).profile.upload};
    upload(runtime, output_layers(runtime).hud, pictures.hud);
    upload(runtime, output_layers(runtime).battlefield, pictures.battlefield);
  }
  const ProfileSpan profiled{frame_clock(runtime).profile.present};
  if (!SDL_SetRenderDrawColor(renderer, 0, 0, 0, 255) || !SDL_RenderClear(renderer))
    throw_present_error("SDL_RenderClear");
  draw_hud(runtime);
  draw_battlefield(runtime, pictures.battlefield);
  finish_match_layers(runtime, dialogs, upload_began);
}

// The order here decides what covers what: panel, dialogs, settings, then the pointer on top. The
// HUD and the battlefield must already be in the render target.
void finish_match_layers(Runtime& runtime, bool dialogs, u64 upload_began_ns) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  const SDL_ScaleMode mode = one_to_one_scale_mode(runtime);
  draw_panel(runtime, mode);
  // Read before the dialogs, settings and pointer are drawn, so that this capture holds the match
  // without them.
  read_render_target(runtime, output_layers(runtime).capture_under_overlays);
  if (dialogs) draw_one_to_one(renderer, output_layers(runtime).dialogs, nullptr, nullptr, mode);
  present_engine_settings_layer(runtime);
  present_software_cursor(runtime);
  // The full frame has to be read before it is shown, since SDL doesn't keep the back buffer's
  // contents after a present.
  capture_render_target(runtime);
  show_frame(runtime, "SDL_RenderPresent", upload_began_ns);
}

}  // namespace zq::app
