/*
 * Keeps the touch controls as a picture of their own and lays it over the match. Both ways out
 * begin with refresh_layer, which repaints only when something the picture depends on has changed
 * and answers null when there is nothing to show. compose_touch_layer then blends the picture into
 * a frame of RGB bytes, while present_touch_layer uploads it as a texture and has the renderer
 * draw it. The box painted last limits clearing, upload and drawing. Display gamma is applied on
 * the way out, so the canvas itself stays uncorrected.
 */
#include "app/controls/touch/layer/touch-layer.h"

#include <algorithm>

#include "app/controls/touch/layer/paint-controls.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/interface-language.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/pixels/layer-scaling.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/settings/match-host.h"
#include "data/languages.h"

namespace zq::app {
namespace {

using namespace touch_paint;

// Pixels of the layer to one of the canvas.
Spot fineness(const TouchLayer& layer) {
  // Needs the subject to be set and its viewport not to be empty, which refresh_layer sees to. A
  // canvas 1600 wide for a view of 800 gives 2.
  const Viewport& view = layer.painted->viewport;
  return {static_cast<f32>(layer.canvas.width) / static_cast<f32>(view.width),
          static_cast<f32>(layer.canvas.height) / static_cast<f32>(view.height)};
}

void repaint(Runtime& runtime, const TouchState& touch, TouchLayer& layer) {
  const Point size = layer.painted->size;
  if (!layer.fonts) layer.fonts = FontStack::open(platform::text_font::bundled_font_directory());
  if (layer.canvas.width != size.x || layer.canvas.height != size.y) {
    layer.canvas = make_canvas(size.x, size.y);
  } else {
    // Old pixels can only lie in the box painted last. They must go before painting starts, or
    // see-through faces would blend with their former selves.
    Painter{layer.canvas}.clear_box(layer.painted_box);
  }
  Painter painter{layer.canvas};
  const Spot scale = fineness(layer);
  // The unit goes from points to the canvas by the viewport and from there to the layer by the
  // scale.
  PaintContext context{painter,     layer.fonts->get(), scale,      scale.x * touch.viewport.unit(),
                       touch_words, touch.hud,          touch.frame};
  if (touch.hud.build_ring_open) {
    context.interface = &match_pictures(runtime).hud;
    context.pictures = build_ring_pictures(runtime, touch.hud.build_ring);
  }
  paint_controls(context);
  layer.painted_box = painter.painted();
  // upload() compares this count to tell whether the texture still shows the current picture.
  ++layer.paints;
}

// Of the layer's pixels that fall on one of the canvas, each counted by how opaque it is.
Rgba mean_pixel(const Canvas& canvas, Spot scale, i32 x, i32 y) {
  const auto edge = [](i32 at, f32 by) { return trunc_i32(static_cast<f32>(at) * by); };
  const i32 left = edge(x, scale.x), top = edge(y, scale.y);
  u32 count = 0, alpha = 0, sums[3] = {};
  // Covers at least one row even when the layer is coarser than the canvas. With a scale of 1.5,
  // pixel 0 takes row 0 and pixel 1 takes rows 1 and 2.
  for (i32 row = top; row < std::max(top + 1, edge(y + 1, scale.y)); ++row) {
    for (i32 column = left; column < std::max(left + 1, edge(x + 1, scale.x)); ++column, ++count) {
      const Rgba pixel = pixel_at(canvas, column, row);
      alpha += pixel.a;
      // Weighted by alpha so that clear pixels do not darken the edges. An opaque red of 200
      // beside a clear pixel stays 200, with an alpha of 128.
      sums[0] += pixel.r * pixel.a;
      sums[1] += pixel.g * pixel.a;
      sums[2] += pixel.b * pixel.a;
    }
  }
  // Nothing visible here, and the means below would divide by 0.
  if (alpha == 0) return {};
  // Adding half the divisor rounds to the nearest whole number.
  const auto mean = [](u32 sum, u32 of) { return static_cast<u8>((sum + of / 2) / of); };
  return {mean(sums[0], alpha), mean(sums[1], alpha), mean(sums[2], alpha), mean(alpha, count)};
}

void upload(Runtime& runtime, TouchLayer& layer) {
  const Canvas& canvas = layer.canvas;
  const u8* gamma = display_gamma_table(runtime);
  // All that decides what the texture must hold: the paint count, the renderer resets handled and
  // the gamma table. If these match the last upload, the texture can stay.
  TouchLayer::Upload wanted{layer.paints, runtime.render_run ? runtime.render_run.get()->resets_handled : 0};
  if (gamma) std::copy_n(gamma, wanted.gamma.size(), wanted.gamma.begin());
  // Has to come before the comparison, since a texture just made needs its pixels even if nothing
  // else has changed.
  const bool made = layer.texture.ensure(runtime.sdl.renderer, SDL_PIXELFORMAT_ABGR8888, canvas.width, canvas.height,
                                         render_texture_limit(runtime), SDL_BLENDMODE_BLEND);
  if (!made && layer.uploaded == wanted) return;

  // Only the painted rows are uploaded. The others may hold anything, because present_touch_layer
  // draws from the painted box alone.
  const u32 first = static_cast<u32>(layer.painted_box.y), rows = static_cast<u32>(layer.painted_box.height);
  const std::size_t width = static_cast<std::size_t>(canvas.width);
  std::vector<u8> corrected;
  if (gamma) {
    // Corrects a copy; working on the canvas would apply the gamma again at the next upload.
    corrected = canvas.pixels;
    apply_gamma_rgb(runtime, &corrected[first * width * 4], rows * width, 4);
  }
  layer.texture.update((gamma ? corrected : canvas.pixels).data(), canvas.width * 4, 4, first, first + rows);
  layer.uploaded = wanted;
}

}  // namespace

std::string touch_words(const std::string& english) {
  // The whole text is looked up first, and only one that neither source changes is taken apart. A
  // translation equal to the English counts as not found.
  if (std::string own = translate_ui(english); own != english) return own;
  if (const std::string_view own = data::languages::interface_text(english); own != english) return std::string{own};
  constexpr std::string_view pad = " On the pad: ";
  if (const std::size_t at = english.find(pad); at != english.npos) {
    // Leaves out the last character, taken to be the full stop that is put back below. "Stop. On
    // the pad: A." gives "Stop.", "On the pad" and "A".
    const std::string chord = english.substr(at + pad.size(), english.size() - at - pad.size() - 1);
    return touch_words(english.substr(0, at)) + " " + touch_words("On the pad") + ": " + touch_words(chord) + ".";
  }
  // Splits at the first place of the first separator found and translates both halves the same
  // way. "Attack: A + B" becomes "Attack" and "A + B", then "A" and "B". The halves are always
  // shorter, so this ends.
  for (const std::string_view between : {" · ", ": ", " + "}) {
    const std::size_t at = english.find(between);
    if (at == english.npos) continue;
    return touch_words(english.substr(0, at)).append(between) + touch_words(english.substr(at + between.size()));
  }
  return english;
}

TouchLayer* touch_draw_access::refresh_layer(Runtime& runtime) {
  TouchState* touch = runtime.touch.get();
  if (!touch || !touch->frame_valid || runtime.state.screen != Screen::match) return nullptr;
  const Viewport& view = touch->viewport;
  if (!(touch_controls_active(runtime) || touch->hud.pad.hud) || view.width <= 0 || view.height <= 0) return nullptr;

  const f64 reported = runtime.sdl.renderer ? match_display_density(runtime.layout, runtime.sdl) : 1;
  // A density that is zero, negative, infinite or not a number counts as 1, so the canvas size
  // stays usable.
  const f64 density = std::isfinite(reported) && reported > 0 ? reported : 1;
  const auto fine = [density](i32 length) { return std::max(1, trunc_i32(std::round(length * density))); };
  // Whatever the picture depends on must be in here or raise the revision, or an outdated picture
  // stays up. The language is told apart by its address.
  const TouchLayer::Subject subject{
      touch->revision, view, touch->frame, {fine(view.width), fine(view.height)}, &shown_language(runtime)};
  TouchLayer& layer = touch->layer.make();
  if (layer.painted != subject) {
    // Set before repainting, because repaint() reads size and viewport from it.
    layer.painted = subject;
    repaint(runtime, *touch, layer);
  }
  return layer.painted_box.empty() ? nullptr : &layer;
}

void touch_draw_access::forget_textures(const TouchState* touch) {
  // Only the texture goes. The canvas stays, so the next upload can fill a new texture without
  // repainting.
  if (TouchLayer* layer = touch ? touch->layer.get() : nullptr) layer->texture.reset();
}

void compose_touch_layer(Runtime& runtime, present::world_renderer::Surface& frame) {
  const TouchLayer* layer = touch_draw_access::refresh_layer(runtime);
  if (!layer) return;
  const Viewport& view = layer->painted->viewport;
  // The frame must match the viewport and hold three bytes for each pixel, otherwise it is left as
  // it was. The width is widened before multiplying so the product cannot overflow 32 bits.
  if (std::cmp_not_equal(frame.width, view.width) || std::cmp_not_equal(frame.height, view.height) ||
      frame.pixels.size() < std::size_t{frame.width} * frame.height * 3) {
    return;
  }
  const Spot scale = fineness(*layer);
  const Box& box = layer->painted_box;
  const u8* gamma = display_gamma_table(runtime);
  const auto coarse = [](i32 at, f32 by) { return trunc_i32(static_cast<f32>(at) / by); };
  // One more column, since dividing truncates and would lose a pixel covered in part. A box ending
  // at 5 with a scale of 2 gives 2, and columns up to 2 are needed.
  const i32 right = std::min(view.width, coarse(box.x + box.width, scale.x) + 1);
  const i32 bottom = std::min(view.height, coarse(box.y + box.height, scale.y) + 1);
  for (i32 y = coarse(box.y, scale.y); y < bottom; ++y) {
    for (i32 x = coarse(box.x, scale.x); x < right; ++x) {
      const Rgba above = mean_pixel(layer->canvas, scale, x, y);
      u8* below = &frame.pixels[(static_cast<std::size_t>(y) * frame.width + static_cast<u32>(x)) * 3];
      // Gamma is applied to the layer's colour only; the frame's bytes are taken as they are. A
      // channel of 200 at alpha 128 over 100 gives 38300 / 255 = 150.
      for (const u8 channel : {above.r, above.g, above.b}) {
        *below = static_cast<u8>((above.a * (gamma ? gamma[channel] : channel) + (255 - above.a) * *below) / 255);
        ++below;
      }
    }
  }
}

void present_touch_layer(Runtime& runtime) {
  TouchLayer* layer = runtime.sdl.renderer ? touch_draw_access::refresh_layer(runtime) : nullptr;
  if (!layer) return;
  const Box& box = layer->painted_box;
  upload(runtime, *layer);
  const Spot scale = fineness(*layer);
  const SDL_FRect source{static_cast<f32>(box.x), static_cast<f32>(box.y), static_cast<f32>(box.width),
                         static_cast<f32>(box.height)};
  // The same box in canvas units: the source counts layer pixels, so dividing by the scale puts it
  // back where the layout placed it.
  const SDL_FRect target{source.x / scale.x, source.y / scale.y, source.w / scale.x, source.h / scale.y};
  draw_one_to_one(runtime.sdl.renderer, layer->texture, &source, &target, one_to_one_scale_mode(runtime));
}

}  // namespace zq::app
