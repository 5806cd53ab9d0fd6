// A frame of the metal view ends: column and bars, the rendered scene, and over it what the processor has painted.
#include "app/core/clocks/frame-clock.h"
#include "app/core/clocks/loading-phase.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/full-tier/full-presentation.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/view/match-pictures.h"
#include "base/scoped-value.h"
#include "render/scene/quality.h"

namespace zq::app {
namespace {

// Turns a failed SDL call into an exception; compose runs inside the try block of
// present_metal_layers, so a failure there ends in the classic painter.
void require_sdl(bool done) {
  if (!done) throw std::runtime_error(SDL_GetError());
}

// A device that is still busy gets no further frame: the last picture shows once more.
void render_scene(MetalState& state, bool capturing) {
  FrameTarget& target = state.target;
  // When this upload reports false, nothing new is rendered and compose goes on to draw the scene
  // texture as it stands. Capturing and recording pass true here.
  if (!upload_native_frame(target, capturing || state.motion_recorder)) return;  // a recorder must see every frame
  LoadingPhase rendering{"native-frame.render", !target.presented};
  if (std::string error; !state.renderer->render_to_texture(target.render_target, state.scene, state.view.camera, error,
                                                            kry::render::Completion::flush))
    throw std::runtime_error(error);
  // Ends this phase before the next one starts, so that rendering and transfer are timed apart.
  // Both are marked as loading only until a first frame has been presented.
  rendering.finish();
  const LoadingPhase transfer{"native-frame.transfer", !target.presented};
  queue_native_frame(target);
  // Normally the frame just queued is left to the upload at the top of the next call. While none
  // has been uploaded there would be nothing to show, and a capture needs this very frame, so both
  // upload it at once.
  if (!target.frame_uploaded || capturing) upload_native_frame(target, true);
}

void upload_layers(Runtime& runtime, FrameTarget& target) {
  const ProfileSpan profiled{frame_clock(runtime).profile.upload};
  const MatchPictures& pictures = match_pictures(runtime);
  upload_rgb24_frame(runtime, output_layers(runtime).hud, pictures.hud);
  const present::world_renderer::Surface& picture = pictures.battlefield;
  OverlayLayer& overlay = target.overlay;
  // The overlay is made anew only when the picture no longer fits; this has to come before the
  // conversion below, which writes straight into its rows.
  if (const u32 limit = render_texture_limit(runtime); !overlay.fits(picture.width, picture.height, limit))
    overlay.create(target.compositor, picture.width, picture.height, limit, target.overlay_counts);
  // The source has three bytes to a pixel and no padding: a width of 640 gives rows of 1920 bytes.
  // The conversion also fills band_content, from which draw_overlay learns which bands to draw.
  convert_rgb24_keyed_overlay_argb(
      {picture.pixels.data(), std::size_t{picture.width} * 3, picture.width, picture.height}, full_overlay_key(runtime),
      overlay.rows(), display_gamma_table(runtime), overlay.band_content, draw_pool(runtime));
  overlay.upload();
}

// Most of it is empty, and a compositor without a graphics card would blend that too.
void draw_overlay(FrameTarget& target, const SDL_FRect& place) {
  const std::vector<u8>& shows = target.overlay.band_content;
  // Joins neighbouring bands with content into one draw. Flags 0 1 1 0 1 give two draws, one for
  // bands 1 and 2 and one for band 4; if no flag is set, nothing is drawn.
  for (auto first = shows.begin(); (first = std::find_if(first, shows.end(), std::identity{})) != shows.end();) {
    const auto end = std::find(first, shows.end(), 0);
    const auto row = [&](auto band) {
      // The last band may reach past the lower edge, so its end is cut to the height of the place.
      return std::min(static_cast<f32>((band - shows.begin()) * conversion_band_rows), place.h);
    };
    const SDL_FRect rows{0, row(first), place.w, row(end) - row(first)},
        shown{place.x, place.y + rows.y, rows.w, rows.h};
    target.overlay.texture.draw(target.compositor, &rows, &shown);
    first = end;
  }
}

void compose(Runtime& runtime, MetalState& state) {
  FrameTarget& target = state.target;
  const SDL_FRect place = battlefield_place(match_pictures(runtime), runtime.layout);
  LoadingPhase preparing{"native-frame.target.prepare", !target.presented};
  prepare_target(target, *state.renderer, static_cast<i32>(place.w), static_cast<i32>(place.h));
  // SDL batches its drawing; what is queued has to go out before the scene renderer issues
  // commands of its own.
  require_sdl(SDL_FlushRenderer(target.compositor));
  preparing.finish();
  upload_layers(runtime, target);

  const ProfileSpan profiled{frame_clock(runtime).profile.present};
  // The capture target is a pointer, and any that is not null counts as capturing.
  render_scene(state, output_layers(runtime).capture_target);
  const auto& statistics = state.renderer->statistics();
  kry::render::report_sample_count(statistics.requested_samples, statistics.active_samples);
  clear_match_frame(runtime.sdl.renderer);
  draw_hud_strips(runtime);
  // The order from here on is the stacking order: the scene covers the strips where they meet, the
  // world quads lie on the scene, and the painted overlay comes last.
  require_sdl(SDL_RenderTexture(target.compositor, target.scene_texture, nullptr, &place));
  present_world_overlay_quads(runtime);
  draw_overlay(target, place);
}

}  // namespace

// False means that the metal view did not show this frame. Without a live state nothing has been
// drawn; after an exception the classic surface has already been rendered here.
bool present_metal_layers(Runtime& runtime, bool dialogs) {
  MetalState* state = live_metal_state(runtime);
  if (!state) return false;
  const u64 began = frame_pacing::steady_now_ns();
  const LoadingPhase phase{"native-frame.first-present", !state->target.presented};
  try {
    compose(runtime, *state);
    const ProfileSpan profiled{frame_clock(runtime).profile.present};
    finish_match_layers(runtime, dialogs, began);
  } catch (const std::exception& error) {
    fall_back_to_classic(runtime, "3D presentation", error);
    render_match_surface(runtime);
    return false;
  }
  // Set only after everything has succeeded, so a first frame that fails does not end the loading
  // measurements.
  state->target.presented = true;
  return true;
}

// Runs the ordinary render with the capture target set, which makes render_scene upload the new
// frame before it is composed.
void capture_metal_frame(Runtime& runtime, present::world_renderer::Surface& picture) {
  const base::ScopedValue target{output_layers(runtime).capture_target, &picture};
  app::render(runtime);
}

// Every call throws; the arguments only choose the message. The first needs the metal view as
// painter and a finite interval above zero, so 0 or NaN gets the second.
void begin_metal_display_measurement(Runtime& runtime, f64 seconds) {
  throw std::runtime_error(frame_painter(runtime) == FramePainter::metal_view && std::isfinite(seconds) && seconds > 0
                               ? "Native display-clock measurement is unavailable on this backend"
                               : "native display interval cannot be started");
}

}  // namespace zq::app
