// One frame of the full tier: column and bars, the card's battlefield, and over it what the processor has painted.
#include <cmath>

#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/accelerated/accelerated-match.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/full-tier/full-world.h"
#include "app/drawing/full-tier/pages-and-targets.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/window/present-timing.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/view/match-pictures.h"
#include "base/float-precision.h"

namespace zq::app {
namespace {

using frame_pacing::steady_now_ns;

// Else the view has changed since the canvas was painted.
bool canvas_fits(Runtime& runtime, const FullCanvas& canvas) {
  // Zoom is matched within 0.0001, so 1.00005 still passes for 1 while 1.25 does not. Size alone
  // would not tell, as a zoom can change while the picture keeps its width and height.
  const present::world_renderer::Surface& picture = match_pictures(runtime).battlefield;
  return std::abs(canvas.zoom - match_camera(runtime).zoom) <= 0.0001f &&
         canvas.layer.fits(picture.width, picture.height, render_texture_limit(runtime));
}

void upload_layers(Runtime& runtime, FullPresentationState& full) {
  const ProfileSpan profiled{frame_clock(runtime).profile.upload};
  const MatchPictures& pictures = match_pictures(runtime);
  upload_rgb24_frame(runtime, output_layers(runtime).hud, pictures.hud);
  const u64 began = steady_now_ns();
  const present::world_renderer::Surface& picture = pictures.battlefield;
  OverlayLayer& layer = full.canvas.layer;
  // Rows lie three bytes a pixel without padding, so a picture 640 wide has a stride of 1920. The
  // key must be the one the picture was painted with, or its key-coloured areas would cover the
  // world. This only fills the layer's rows in memory; the upload has to follow.
  convert_rgb24_keyed_overlay_argb(
      {picture.pixels.data(), std::size_t{picture.width} * 3, picture.width, picture.height}, full.canvas.key,
      layer.rows(), display_gamma_table(runtime), layer.band_content, draw_pool(runtime));
  layer.upload();
  full.facts.canvas_ns = steady_now_ns() - began;
}

// False when there is more to draw than a frame may hold.
bool draw_battlefield(Runtime& runtime, FullPresentationState& full) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  const card::Rect viewport{corner.x, corner.y, size.width, size.height};
  FullFrameFacts& facts = full.facts;
  const u64 began = steady_now_ns();
  // The frame is kept between calls and both appends below add to it, so it must be emptied first.
  // The quads come last, after ground, sprites and fog.
  full.frame.clear();
  append_full_world(runtime, viewport);
  facts.world_quads = append_world_quads(full.frame, full.world_quads, viewport);
  const u64 built = steady_now_ns();
  // The stage's time lies within this span and is taken out: 5 ms in all with 2 ms in the stage
  // leaves 3 ms of building.
  facts.build_ns = built - began - facts.stage_ns;
  if (overfull(full.frame)) return false;

  // Throws the same type as a real refusal, so a forced fault takes the same way out of the tier.
  if (render_fault_due(runtime.render_run.get(), RenderFaultPoint::card))
    throw full::CardError{"the card refused the frame: forced by --render-fault card"};
  const bool executed = full.executor.execute(full.frame, nullptr);
  // Comes before the result is looked at, so the float control is restored on the throwing path
  // too.
  base::float_precision::restore_program_float_control();
  if (!executed) throw full::CardError{"the card refused the frame: " + full.executor.error()};
  facts.execute_ns = steady_now_ns() - built;
  facts.drawn = true;
  facts.zoom = full.canvas.zoom;
  facts.batches = static_cast<u32>(full.frame.batches.size());
  ++full.frames_drawn;
  note_path_drawn(runtime.render_run.get(), renderer_state::AcceleratedPath::full);
  return true;
}

bool present_frame(Runtime& runtime, FullPresentationState& full, bool dialogs) {
  accelerated_output(runtime).screen_target.destroy();  // menus are not seen now
  ensure_accelerated_match_textures(runtime);
  ensure_full_match_textures(runtime);
  // Asked only after the textures are ensured, since that may just have made the layer anew for
  // the layout while the picture still has its old size.
  if (!canvas_fits(runtime, full.canvas)) return false;
  const u64 upload_began = steady_now_ns();
  upload_layers(runtime, full);

  const ProfileSpan profiled{frame_clock(runtime).profile.present};
  // From here on the order is that of the layers: strips, the card's world, then the canvas, whose
  // keyed areas let the world through.
  clear_match_frame(runtime.sdl.renderer);
  draw_accelerated_hud_strips(runtime);
  if (!draw_battlefield(runtime, full)) return false;  // no fault of the card's: the next frame may be smaller
  const SDL_FRect place = battlefield_place(match_pictures(runtime), runtime.layout);
  draw_one_to_one(runtime.sdl.renderer, full.canvas.layer.texture, nullptr, &place, one_to_one_scale_mode(runtime));
  finish_match_layers(runtime, dialogs, upload_began);
  return true;
}

}  // namespace

void note_full_canvas(Runtime& runtime, bool on, u32 origin_x, u32 origin_y, f32 zoom) {
  // Switching off must not create the state, so only switching on goes through full_state.
  FullPresentationState* full = on ? &full_state(runtime) : runtime.full_presentation.get();
  if (!full) return;
  full->canvas.on = on;
  if (!on) return;
  full->canvas.origin_x = origin_x;
  full->canvas.origin_y = origin_y;
  full->canvas.zoom = zoom;
  // A new drawing starts without the last one's quads and fog, so both have to be noted after this
  // call.
  full->world_quads.clear();
  full->fog.grid.tiles.clear();
}

// Tells whether the last noted drawing left the world to the card, not whether the card has drawn
// it; for that there is facts.drawn.
bool full_frame_drawn(const Runtime& runtime) {
  return runtime.full_presentation && runtime.full_presentation.get()->canvas.on;
}

std::array<u8, 3> full_overlay_key(Runtime& runtime) {
  FullCanvas& canvas = full_state(runtime).canvas;
  const MatchModels& models = match_models(runtime);
  // The remembered palette is empty at first and an empty optional equals no palette, so the first
  // call always picks a key. Later calls pick again only when the palette changes.
  if (canvas.key_palette != models.palette) {
    canvas.key_palette = models.palette;
    canvas.key = overlay_key_colour(models.palette_bytes);
  }
  return canvas.key;
}

void note_full_fog_grid(Runtime& runtime, full_fog::FogGrid grid, const present::world_renderer::FogShading& shading) {
  // The card gets these colours as they are, so the gamma table the canvas goes through is applied
  // here.
  const auto colour = [gamma = display_gamma_table(runtime)](Rgb rgb) {
    return full::flat_colour(rgb.red, rgb.green, rgb.blue, gamma);
  };
  full_state(runtime).fog = {std::move(grid), shading.dithered, colour(shading.unmapped_rgb),
                             colour(shading.dither_rgb)};
}

bool present_full_match_layers(Runtime& runtime, bool dialogs) {
  FullPresentationState& full = full_state(runtime);
  // Cleared before the early return, so a frame that another tier shows does not keep the facts of
  // an older one.
  full.facts = {};
  // begin_full_path stands last because it can drop the tier; it is not asked when there is
  // nothing for the card to draw.
  if (!full.canvas.on || !runtime.match || !begin_full_path(runtime)) return false;
  try {
    return present_frame(runtime, full, dialogs);
  } catch (const full::CardError& error) {
    // Only a CardError ends the full tier here; other exceptions pass on to the caller.
    take_full_failure(runtime, error.what());
    return false;
  }
}

}  // namespace zq::app
