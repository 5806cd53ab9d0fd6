/*
 * Paints that blend with the battlefield are recorded here as quads when the card draws the view,
 * so that the card can apply them to its own picture. `paint` is the gate: it adds the quad to
 * `world_quads` of the full presentation state and at once applies the same blend to what already
 * stands on the canvas. The recorded quads can become card batches, be drawn with SDL, or be
 * worked out on the processor by `replay_world_quads`. Their order must be kept, since each quad
 * blends with the outcome of those before it.
 */
#include "app/drawing/full-tier/world-quads.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/drawing/full-tier/full-presentation.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/output/window/present-error.h"
#include "app/match/view/match-pictures.h"
#include "present/text/modern-text.h"

namespace zq::app {
namespace {

using card::Blend;
using present::world_renderer::Surface;

// Works on one channel: `tint` and `below` run from 0 to 255, `alpha` from 0 to 1. With
// Blend::alpha, a tint of 200 at 0.25 over 100 gives 50 + 75 = 125.
u8 blended(Blend blend, f32 tint, f32 alpha, f32 below) {
  // The clamp comes before the half is added: 255.5 still truncates to 255 and fits the byte.
  const auto rounded = [](f32 value) { return static_cast<u8>(std::clamp(value, 0.0f, 255.0f) + 0.5f); };
  switch (blend) {
    case Blend::none:
      return rounded(tint);
    case Blend::alpha:
      return rounded(tint * alpha + below * (1 - alpha));
    // The tint already holds its share of alpha, so only what lies below is scaled.
    case Blend::premultiplied_alpha:
      return rounded(tint + below * (1 - alpha));
    case Blend::additive:
      return rounded(below + tint * alpha);
    case Blend::modulate:
      return rounded(below * tint / 255);
    case Blend::darken:
      return rounded(below * (1 - alpha));
    case Blend::minimum:
      return rounded(std::min(tint, below));
  }
  return rounded(below);
}

// Calls visit(number of the pixel, its channels) for all of the area that lies on the picture.
template <class Visit>
void each_pixel(Surface& picture, const card::Rect& area, Visit&& visit) {
  // Three bytes to the pixel; a picture whose buffer is too short for its size is not visited at
  // all.
  if (picture.pixels.size() < std::size_t{picture.width} * picture.height * 3) return;
  // Summed in 64 bits, so that a far or very wide area can't overflow before it is cut to the
  // picture.
  const i64 right = std::min<i64>(i64{area.x} + area.w, picture.width);
  const i64 bottom = std::min<i64>(i64{area.y} + area.h, picture.height);
  for (i64 y = std::max(area.y, 0); y < bottom; ++y)
    for (i64 x = std::max(area.x, 0); x < right; ++x) {
      const auto number = static_cast<std::size_t>(y * picture.width + x);
      visit(number, &picture.pixels[number * 3]);
    }
}

void blend_pixel(u8* pixel, Blend blend, const std::array<f32, 3>& tint, f32 alpha) {
  for (std::size_t i = 0; i < 3; ++i) pixel[i] = blended(blend, tint[i], alpha, pixel[i]);
}

bool paint(Runtime& runtime, const Surface& target, const FullWorldQuad& quad, Rgb tint) {
  if (!paints_full_canvas(runtime, target) || quad.area.w <= 0 || quad.area.h <= 0) return false;
  // A quad with no alpha counts as painted: the caller must not fall back to its own way, and
  // nothing is recorded.
  if (quad.colour.a <= 0) return true;
  FullPresentationState& full = full_state(runtime);
  full.world_quads.push_back(quad);
  // The canvas gets `tint`, which has not been through the gamma table, while the card's quad
  // carries its own colour; only blend, area and alpha are shared.
  cover_canvas_paint(match_pictures(runtime).battlefield, full.canvas.key, quad, tint);
  return true;
}

card::Colour card_colour(Runtime& runtime, Rgb colour, f32 alpha) {
  card::Colour result = full::flat_colour(colour.red, colour.green, colour.blue, display_gamma_table(runtime));
  result.a = alpha;
  return result;
}

}  // namespace

bool paints_full_canvas(Runtime& runtime, const Surface& target) {
  // The target is known by its address, so another picture of the same size and content is
  // refused.
  return frame_painter(runtime) >= FramePainter::card && full_frame_drawn(runtime) &&
         &target == &match_pictures(runtime).battlefield;
}

bool paint_world_level(Runtime& runtime, const Surface& target, const card::Rect& area, i32 level) {
  const auto [colour, blend] = full_fog::level_quad(level);
  // The quad's red only decides whether the canvas is drawn towards white or towards black.
  return paint(runtime, target, {area, colour, blend}, colour.r > 0 ? Rgb{255, 255, 255} : Rgb{});
}

bool paint_world_blend(Runtime& runtime, const Surface& target, const card::Rect& area, Rgb colour, u32 alpha) {
  // 256 is opaque: 64 gives 0.25, and whatever exceeds 256 is held at 1.
  const f32 share = std::min(static_cast<f32>(alpha) / 256, 1.0f);
  return paint(runtime, target, {area, card_colour(runtime, colour, share), Blend::alpha}, colour);
}

bool paint_world_minimum(Runtime& runtime, const Surface& target, const card::Rect& area, Rgb colour) {
  // The alpha of 1 carries the quad past the check for transparent ones in `paint`, and makes it
  // opaque where minimum is replaced by plain alpha.
  return paint(runtime, target, {area, card_colour(runtime, colour, 1), Blend::minimum}, colour);
}

void paint_world_text(Runtime& runtime, const present::TextWorldRun& run) {
  using Run = present::TextWorldRun;
  const Surface& canvas = match_pictures(runtime).battlefield;
  // A run is one pixel high.
  const card::Rect area{run.x, run.y, run.length, 1};
  if (run.kind == Run::shadow) paint_world_blend(runtime, canvas, area, {}, 129);
  // A renderer that can't keep the darker colour would put a grey glow around letters on dark ground.
  const bool darkens =
      frame_painter(runtime) == FramePainter::card && full_state(runtime).executor.capabilities().has_minimum_blend;
  // Black comes out the same either way: min(0, below) is 0, and so is opaque black laid over it.
  const Rgb edge = darkens ? Rgb{43, 43, 43} : Rgb{};
  if (run.kind == Run::outline) paint_world_minimum(runtime, canvas, area, edge);
  // Stretches coverage from 0..255 to 0..256, rounded: 255 becomes 256, 128 becomes 129, and 0
  // stays 0, which `paint` then drops.
  if (run.kind == Run::glyph) paint_world_blend(runtime, canvas, area, run.colour, (run.coverage * 256u + 127) / 255);
}

void cover_canvas_paint(Surface& canvas, std::array<u8, 3> key, const FullWorldQuad& quad, Rgb tint) {
  const std::array<f32, 3> channels{static_cast<f32>(tint.red), static_cast<f32>(tint.green),
                                    static_cast<f32>(tint.blue)};
  const auto is_key = [&key](const u8* pixel) { return std::equal(key.begin(), key.end(), pixel); };
  each_pixel(canvas, quad.area, [&](std::size_t, u8* pixel) {
    // A pixel in the key colour holds no paint, so it must stay the key.
    if (is_key(pixel)) return;
    blend_pixel(pixel, quad.blend, channels, quad.colour.a);
    if (is_key(pixel)) pixel[2] ^= 1;  // the key is nearly black, and so is much that was darkened
  });
}

// Each quad gets a batch of its own, which keeps their order and lets neighbours differ in blend.
// Answers how many quads were added.
u32 append_world_quads(card::CardFrame& frame, std::span<const FullWorldQuad> quads, const card::Rect& viewport) {
  for (const auto& [area, colour, blend] : quads) {
    // Taken before the quad is appended, so that `count_draw` learns where its indices begin.
    const u32 first = frame.index_count();
    append_quad(frame, static_cast<f32>(viewport.x + area.x), static_cast<f32>(viewport.y + area.y),
                static_cast<f32>(area.w), static_cast<f32>(area.h), 0, 0, 0, 0, colour);
    count_draw(frame, draw_batch({0, viewport}, 0, blend), first);
  }
  return static_cast<u32>(quads.size());
}

void present_world_overlay_quads(Runtime& runtime) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  const SDL_FRect field = battlefield_place(match_pictures(runtime), runtime.layout);
  for (const auto& [area, colour, blend] : full_state(runtime).world_quads) {
    // Cuts the quad to the field: x = -10 with a width of 30 leaves left = 0 and a width of 20.
    const f32 left = std::max(static_cast<f32>(area.x), 0.0f), top = std::max(static_cast<f32>(area.y), 0.0f);
    const SDL_FRect place{field.x + left, field.y + top, std::min(static_cast<f32>(area.x + area.w), field.w) - left,
                          std::min(static_cast<f32>(area.y + area.h), field.h) - top};
    if (place.w <= 0 || place.h <= 0) continue;
    // Additive has its own mode here; the other blends are all drawn as plain alpha.
    if (!SDL_SetRenderDrawBlendMode(renderer, blend == Blend::additive ? SDL_BLENDMODE_ADD : SDL_BLENDMODE_BLEND) ||
        !SDL_SetRenderDrawColorFloat(renderer, colour.r, colour.g, colour.b, colour.a) ||
        !SDL_RenderFillRect(renderer, &place))
      throw_present_error("SDL_RenderFillRect");
  }
  SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_NONE);
}

std::vector<u8> replay_world_quads(std::span<const FullWorldQuad> quads, bool has_minimum_blend, Surface& picture,
                                   i32 x, i32 y) {
  std::vector<u8> counts(std::size_t{picture.width} * picture.height);
  for (const FullWorldQuad& quad : quads) {
    const Blend blend = quad.blend == Blend::minimum && !has_minimum_blend ? Blend::alpha : quad.blend;
    const card::Colour& colour = quad.colour;
    each_pixel(picture, {x + quad.area.x, y + quad.area.y, quad.area.w, quad.area.h},
               [&](std::size_t number, u8* pixel) {
                 // Adds nothing once the count is 255, so it stays there instead of wrapping to 0.
                 counts[number] += counts[number] < 255;
                 blend_pixel(pixel, blend, {colour.r * 255, colour.g * 255, colour.b * 255}, colour.a);
               });
  }
  return counts;
}

}  // namespace zq::app
