/*
 * Shows a match through the renderer, with the battlefield enlarged either by the card from the
 * scene's own pixels or beforehand by the processor. present_accelerated_match_layers leads each
 * frame: it makes the textures that the layout needs, decides who enlarges, uploads the pictures,
 * and then draws the HUD, the scene and what lies over it. The textures and prescale targets are
 * shared state in the accelerated output and last over many frames. They have to be ensured before
 * the decision and the card scales, which depend on what exists.
 */
#include "app/drawing/accelerated/accelerated-match.h"

#include <algorithm>
#include <cmath>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/accelerated/memory-watch.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/match/view/match-pictures.h"

namespace zq::app {
namespace {

using namespace render_policy;
using present::world_renderer::Surface;
using renderer_state::AcceleratedPath;

struct Size {
  u32 width = 0, height = 0;

  // Widened before multiplying, since the product of two 32-bit sides may not fit in 32 bits.
  u64 area() const { return u64{width} * height; }
};
Size size_of(const Surface& picture) { return {picture.width, picture.height}; }
Size size_of(const TileGrid& grid) { return {grid.width, grid.height}; }

Size largest_scene(Size view) {
  const SceneSize scene = largest_magnified_scene(static_cast<i32>(view.width), static_cast<i32>(view.height));
  return {static_cast<u32>(scene.width), static_cast<u32>(scene.height)};
}

// What may show of a scene, with the pixel that a view between two of them adds.
Size shown_scene(Size view, f32 zoom, Size scene) {
  return {std::min(magnified_span(view.width, zoom, scene.width, 0).count + 1, scene.width),
          std::min(magnified_span(view.height, zoom, scene.height, 0).count + 1, scene.height)};
}

f64 magnified_display_scale(Runtime& runtime) {
  return world_display_scale(accelerated_output(runtime).world_scaling, match_camera(runtime).zoom,
                             match_display_density(runtime.layout, runtime.sdl));
}

// It only grows: pages of the side column differ in height.
void ensure_chrome_target(Runtime& runtime) {
  AcceleratedOutput& output = accelerated_output(runtime);
  const Size hud = size_of(match_pictures(runtime).hud), held = size_of(output.chrome_target.grid);
  const f64 scale = hud_display_scale(runtime.layout, runtime.sdl);
  // Only the prescaled filter draws by way of this target, so the others cost no memory for it.
  if (chrome_filter(output.ladder, scale) != ScaleFilter::prescaled) return;
  const u32 factor = accelerated_prescale_factor(output, scale, hud.width, hud.height, 0);
  if (factor < 2 || output.chrome_target.holds(hud.width * factor, hud.height * factor)) return;
  // Each side grows by itself: a held 800 by 1200 and a needed 1000 by 900 make 1000 by 1200.
  // Pages that alternate thus don't cause a new target every time.
  make_prescale_target(runtime, output.chrome_target, std::max(held.width, hud.width * factor),
                       std::max(held.height, hud.height * factor));
}

bool ensure_scene_textures(Runtime& runtime, Size view) {
  AcceleratedOutput& output = accelerated_output(runtime);
  const u32 limit = render_texture_limit(runtime);
  // Textures that still fit the view are kept; the path is begun and memory asked for only when
  // new ones are due.
  if (output.overlay.fits(view.width, view.height, limit)) return true;
  const Size scene = largest_scene(view);
  // Counts the scene once and the view twice, at four bytes a pixel: a scene of 500 by 400 with a
  // view of 1000 by 800 asks for 7,200,000 bytes. After a refusal the overlay still doesn't fit,
  // so card_can_magnify leaves the enlarging to the processor.
  if (!accelerated_buffer_allowed(runtime, AcceleratedBuffer::magnified_world, (scene.area() + 2 * view.area()) * 4))
    return false;
  begin_accelerated_path(runtime, AcceleratedPath::magnify);
  // Made for the largest scene of this view, so the scene of the moment may fill only part of it.
  // That is why drawing passes the scene's size along.
  output.scene_texture.create(runtime.sdl.renderer, scene.width, scene.height, limit, SDL_BLENDMODE_NONE,
                              output.counts);
  output.overlay.create(runtime.sdl.renderer, view.width, view.height, limit, output.counts);
  return true;
}

// Large enough for any zoom, so that zooming makes no texture.
Size largest_prescaled_scene(Runtime& runtime, Size view, u64 pixels_used) {
  constexpr u32 steps = 960;
  const f64 density = match_display_density(runtime.layout, runtime.sdl);
  Size largest;
  // Tries 960 zooms, evenly spaced from just above 1 to the greatest, and keeps the largest width
  // and height separately. Zooms that need 1200 by 800 and 1000 by 900 give 1200 by 900, a size
  // that no single one asked for.
  for (u32 step = 1; step <= steps; ++step) {
    const f32 zoom = 1 + (MatchCamera::greatest_zoom - 1) * static_cast<f32>(step) / steps;
    const f64 scale = zoom * density;
    // A whole scale, such as zoom 1.5 at density 2, has no say in the size of the target.
    if (scale == std::floor(scale)) continue;
    const Size shown = shown_scene(view, zoom, largest_scene(view));
    const u32 factor =
        accelerated_prescale_factor(accelerated_output(runtime), scale, shown.width, shown.height, pixels_used);
    if (factor > 1)
      largest = {std::max(largest.width, shown.width * factor), std::max(largest.height, shown.height * factor)};
  }
  return largest;
}

void ensure_world_target(Runtime& runtime, Size view) {
  AcceleratedOutput& output = accelerated_output(runtime);
  const f64 scale = magnified_display_scale(runtime);
  // A target that exists is kept whatever the zoom is now, because its size was chosen over the
  // whole range of zooms.
  if (!output.world_target.tiles.empty() || world_filter(output.ladder, scale) != ScaleFilter::prescaled) return;
  // The HUD's target draws on the same budget, so ensure_chrome_target has to run first; otherwise
  // the battlefield would count on pixels that the HUD takes afterwards.
  const u64 used = size_of(output.chrome_target.grid).area();
  const Size shown = shown_scene(view, match_camera(runtime).zoom, largest_scene(view));
  if (accelerated_prescale_factor(output, scale, shown.width, shown.height, used) < 2) return;
  const Size size = largest_prescaled_scene(runtime, view, used);
  // The area is 0 when no zoom gave a factor above 1. The budget is checked again because width
  // and height may come from different zooms, and together they can exceed what each zoom was
  // allowed.
  if (size.area() && used + size.area() <= prescale_budget(output.ladder.card_filter))
    make_prescale_target(runtime, output.world_target, size.width, size.height);
}

// Else the battlefield shows as the processor has enlarged it.
bool card_can_magnify(Runtime& runtime) {
  const AcceleratedOutput& output = accelerated_output(runtime);
  const MatchPictures& pictures = match_pictures(runtime);
  const Surface &scene = pictures.scene, &view = pictures.battlefield;
  const WorldScaling& scaling = output.world_scaling;
  // The scene must have exactly the size that the scaling was worked out for, or it would be drawn
  // displaced. The last condition guards upload_magnified_world, which passes the reference on as
  // a bare pointer without its length.
  return scaling.kind == ScalingKind::magnified &&
         output.overlay.fits(view.width, view.height, render_texture_limit(runtime)) &&
         static_cast<i32>(scene.width) == scaling.scene_width &&
         static_cast<i32>(scene.height) == scaling.scene_height && scene.width <= output.scene_texture.grid.width &&
         scene.height <= output.scene_texture.grid.height && output.world_reference.size() == view.pixels.size();
}

// Call only after card_can_magnify has agreed for these pictures; nothing is checked here.
void upload_magnified_world(Runtime& runtime) {
  AcceleratedOutput& output = accelerated_output(runtime);
  const MatchPictures& pictures = match_pictures(runtime);
  const Surface& view = pictures.battlefield;
  const u8* gamma = display_gamma_table(runtime);
  output.scene_texture.upload_rgb24(pictures.scene, gamma, draw_pool(runtime));
  // The view's rows follow each other without padding, three bytes a pixel: 1000 pixels make a row
  // of 3000 bytes.
  convert_rgb24_overlay_argb({view.pixels.data(), std::size_t{view.width} * 3, view.width, view.height},
                             output.world_reference.data(), output.overlay.rows(), gamma, output.overlay.band_content,
                             draw_pool(runtime));
  output.overlay.upload();
}

void draw_magnified_world(Runtime& runtime) {
  AcceleratedOutput& output = accelerated_output(runtime);
  const MatchPictures& pictures = match_pictures(runtime);
  const Size view = size_of(pictures.battlefield), scene = size_of(pictures.scene);
  const f32 zoom = match_camera(runtime).zoom;
  // The spans use the phase of the current scene, whereas shown_scene works with phase 0 and adds
  // a pixel for it.
  const MagnifiedSpan across = magnified_span(view.width, zoom, scene.width, output.scene_phase.x),
                      down = magnified_span(view.height, zoom, scene.height, output.scene_phase.y);
  const MapPoint corner = battlefield_corner(runtime.layout);
  const SDL_FRect destination{static_cast<f32>(corner.x + across.offset), static_cast<f32>(corner.y + down.offset),
                              static_cast<f32>(across.extent), static_cast<f32>(down.extent)};
  // The destination follows the spans and not the view's edges, so it is the clip that holds the
  // drawing inside the battlefield and off the HUD, which is drawn earlier.
  const SDL_Rect clip{corner.x, corner.y, static_cast<int>(view.width), static_cast<int>(view.height)};
  const CardScale card = world_card_scale(runtime);
  note_path_drawn(runtime.render_run.get(), AcceleratedPath::magnify);
  note_card_scale_drawn(runtime.render_run.get(), card);
  draw_scaled_world({runtime.sdl.renderer, nullptr, card, output.world_target, output.counts}, output.scene_texture,
                    {scene.width, scene.height, across.count, down.count}, destination, clip);
}

}  // namespace

f64 hud_display_scale(const ui::display_layout::MatchLayout& layout, const SdlObjects& sdl) {
  // The region's own scale counts only when the layout is placed and that scale is positive;
  // otherwise the general one does. A region scale of 1.5 at density 2 gives 3.
  return (layout.placed && layout.region_scale > 0 ? layout.region_scale : layout.scale) *
         match_display_density(layout, sdl);
}

// Goes by the target as it is now, so ensure_chrome_target must have run for this layout.
CardScale hud_card_scale(Runtime& runtime) {
  const AcceleratedOutput& output = accelerated_output(runtime);
  const Size hud = size_of(match_pictures(runtime).hud);
  const f64 scale = hud_display_scale(runtime.layout, runtime.sdl);
  return accelerated_card_scale(chrome_filter(output.ladder, scale), scale, hud.width, hud.height,
                                output.chrome_target);
}

CardScale world_card_scale(Runtime& runtime) {
  const AcceleratedOutput& output = accelerated_output(runtime);
  const MatchPictures& pictures = match_pictures(runtime);
  // Uses the scene of this frame, while ensure_world_target reckons with the largest one. The part
  // shown is thus never larger than the scene that was drawn.
  const Size shown = shown_scene(size_of(pictures.battlefield), match_camera(runtime).zoom, size_of(pictures.scene));
  const f64 scale = magnified_display_scale(runtime);
  return accelerated_card_scale(world_filter(output.ladder, scale), scale, shown.width, shown.height,
                                output.world_target);
}

void ensure_accelerated_match_textures(Runtime& runtime) {
  AcceleratedOutput& output = accelerated_output(runtime);
  const LayoutKey key{runtime.layout.canvas_width, runtime.layout.canvas_height,
                      match_display_density(runtime.layout, runtime.sdl)};
  // The exchange stores the new key and compares the old one. A change of canvas size or density
  // frees the textures here, before anything below is measured against them.
  if (std::exchange(output.layout_key, key) != key) free_accelerated_layout_textures(output);
  const MapSize battlefield = battlefield_size(runtime.layout);
  if (battlefield.width < 1 || battlefield.height < 1) return;
  ensure_chrome_target(runtime);
  // The HUD's target is wanted even when the card doesn't magnify the battlefield, so this check
  // comes after it.
  if (!output.ladder.reach || output.world_scaling.kind != ScalingKind::magnified) return;
  const Size view{static_cast<u32>(battlefield.width), static_cast<u32>(battlefield.height)};
  if (ensure_scene_textures(runtime, view)) ensure_world_target(runtime, view);
}

void draw_accelerated_hud_strips(Runtime& runtime) {
  AcceleratedOutput& output = accelerated_output(runtime);
  TiledTexture& hud = output_layers(runtime).hud;
  // sharp_draw takes a single texture. A HUD that is split into several pieces, or has none, goes
  // through the ordinary drawing instead.
  if (hud.pieces.size() != 1) return draw_hud_strips(runtime);
  const std::vector<SharpPart> parts = begin_hud_strips(runtime);
  if (parts.empty()) return;
  const CardScale card = hud_card_scale(runtime);
  note_card_scale_drawn(runtime.render_run.get(), card);
  sharp_draw({runtime.sdl.renderer, nullptr, card, output.chrome_target, output.counts}, hud.pieces.front().get(),
             hud.grid.width, hud.grid.height, parts, match_pictures(runtime).generation);
}

void present_accelerated_match_layers(Runtime& runtime, bool dialogs) {
  AcceleratedOutput& output = accelerated_output(runtime);
  OutputLayers& layers = output_layers(runtime);
  const MatchPictures& pictures = match_pictures(runtime);
  output.screen_target.destroy();  // menus are not seen now
  ensure_accelerated_match_textures(runtime);
  // Decided once and kept for the frame, so that upload and drawing agree on which textures hold
  // the battlefield. It follows the ensuring, which may just have made the textures that it asks
  // about.
  const bool magnified = output.overlay_active = card_can_magnify(runtime);
  const u64 upload_began = frame_pacing::steady_now_ns();
  {
    const ProfileSpan profiled{frame_clock(runtime).profile.upload};
    upload_rgb24_frame(runtime, layers.hud, pictures.hud);
    magnified ? upload_magnified_world(runtime) : upload_rgb24_frame(runtime, layers.battlefield, pictures.battlefield);
  }
  const ProfileSpan profiled{frame_clock(runtime).profile.present};
  clear_match_frame(runtime.sdl.renderer);
  draw_accelerated_hud_strips(runtime);
  if (magnified) draw_magnified_world(runtime);
  const SDL_FRect place = battlefield_place(pictures, runtime.layout);
  // When the card magnifies, the overlay goes on top of the scene just drawn and has to come after
  // it. Otherwise this one picture is the whole battlefield, already enlarged.
  draw_one_to_one(runtime.sdl.renderer, magnified ? output.overlay.texture : layers.battlefield, nullptr, &place,
                  one_to_one_scale_mode(runtime));
  finish_match_layers(runtime, dialogs, upload_began);
}

}  // namespace zq::app
