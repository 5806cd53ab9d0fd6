// Card references: what the card's filters should show, worked out by the processor.
#include <algorithm>
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-match.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/pixels/software-linear.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/match/hud/hud-strips.h"
#include "checks/render-tiers/tier-check.h"

namespace zq::app {
namespace {

namespace world = present::world_renderer;
using render_policy::ScaleFilter;

// A view and not a copy: it points at the part's first pixel, three bytes to a pixel, and keeps
// the full picture's width as the step between rows. In a picture 10 wide, a part at 2,1 starts at
// byte 36. Nothing is clipped, so the part must lie inside the picture, and the picture must
// outlive the view.
world::RgbSource source_of(const FramePicture& picture, const Area& part) {
  return {picture.pixels.data() + (part.y * i64{picture.width} + part.x) * 3, static_cast<u32>(part.width),
          static_cast<u32>(part.height), picture.width};
}

world::RgbTarget target_of(FramePicture& picture, const Area& part) {
  return {picture.pixels.data() + (part.y * i64{picture.width} + part.x) * 3, static_cast<u32>(part.width),
          static_cast<u32>(part.height), picture.width};
}

Area area_of(const ui::display_layout::Rect& rect) { return {rect.x, rect.y, rect.width, rect.height}; }

// All that was drawn over the processor's own enlargement.
void lay_overlay_on(Runtime& runtime, FramePicture& frame) {
  const FramePicture& view = match_pictures(runtime).battlefield;
  // One 32-bit word for each pixel of the battlefield picture, filled by the conversion and then
  // laid over the frame. The conversion is given the display's gamma table, so the frame beneath
  // must have had its gamma applied already, as check_magnified() sees to.
  std::vector<u32> words(std::size_t{view.width} * view.height);
  std::vector<u8> bands(conversion_bands(view.height));
  convert_rgb24_overlay_argb({view.pixels.data(), std::size_t{view.width} * 3, view.width, view.height},
                             accelerated_output(runtime).world_reference.data(),
                             {reinterpret_cast<u8*>(words.data()), std::size_t{view.width} * 4},
                             display_gamma_table(runtime), bands, nullptr);
  world::overlay_rgb24(target_of(frame, battlefield_area(runtime)), words.data(), view.width);
}

}  // namespace

void TierCheck::draw_card_reference(const world::RgbSource& source, const CardScale& scale, const Area& place,
                                    FramePicture& target) const {
  const bool smooth = scale.filter == ScaleFilter::prescaled || scale.filter == ScaleFilter::linear;
  // This routine gets the full place and the whole target, while those below get a target already
  // cut to the frame.
  if (software && smooth) {
    return software_linear_rgb24(source, scale.factor, {place.x, place.y, place.width, place.height},
                                 target_of(target, whole_area(target)));
  }
  // The ratio comes from the place before it is clipped. A source 100 wide on a place 150 wide
  // stays at 1.5 even if the frame cuts it to 120; taken after clipping, it would shrink to 1.2.
  const world::ScenePlacement placement{static_cast<f64>(place.width) / source.width,
                                        static_cast<f64>(place.height) / source.height};
  const world::RgbTarget part = target_of(target, place.within(target.width, target.height));
  if (smooth) return sharp_bilinear_rgb24(source, placement, scale.factor, part);
  // Software rendering has no pixel-art filter here, so sharp falls to nearest there, as do the
  // remaining filters.
  scale.filter == ScaleFilter::sharp && !software ? pixelart_rgb24(source, placement, part)
                                                  : nearest_rgb24(source, placement, part);
}

bool TierCheck::within_tolerance(const FrameComparison& found, f64 scale) const {
  // At a whole scale the match must be exact. At 1.5, a largest difference of 3 fails in software,
  // where the limit is 2, but passes otherwise if the mean is at most 0.5. A comparison that
  // covered no pixels fails, so an empty area can't pass for a match.
  const u32 limit = scale == std::floor(scale) ? 0 : software ? 2 : 4;
  return found.pixels && found.most <= limit && found.mean <= 0.5;
}

// Works on its own copy, so the runtime's pictures keep their values.
FramePicture TierCheck::through_gamma(FramePicture picture) const {
  apply_gamma_rgb(runtime, picture.pixels.data(), picture.pixels.size() / 3, 3);
  return picture;
}

void TierCheck::check_magnified(f32 zoom, const FramePicture& presented, const std::string& what) const {
  const AcceleratedOutput& output = accelerated_output(runtime);
  const std::string name = what + " at zoom " + zoom_text(zoom);
  // Tested first, since the reference below is built as a magnified scene with an overlay on top.
  if (output.world_scaling.kind != ScalingKind::magnified || !output.overlay_active)
    fail_render_tiers(name + " was not magnified");
  const FramePicture scene = through_gamma(match_pictures(runtime).scene);
  Area field = battlefield_area(runtime);
  // The scene pixels needed to cover the field, rounded up and held to what the scene has: 640 at
  // zoom 1.5 needs 427. Magnified again that is 641, so the reference may run a pixel past the
  // field, where nothing is compared.
  const auto shown = [zoom](i32 pixels, u32 most) {
    return std::min(static_cast<i32>(most), static_cast<i32>(std::ceil(pixels / f64{zoom})));
  };
  const auto magnified = [zoom](i32 pixels) { return static_cast<i32>(std::lround(pixels * f64{zoom})); };
  const Area part{0, 0, shown(field.width, scene.width), shown(field.height, scene.height)};
  const CardScale scale = world_card_scale(runtime);
  // Starting from the presented frame leaves everything outside the redrawn part equal, so a saved
  // reference shows the whole screen.
  FramePicture reference = presented;
  draw_card_reference(source_of(scene, part), scale, {field.x, field.y, magnified(part.width), magnified(part.height)},
                      reference);
  // The overlay goes on after the scene, which would otherwise cover it.
  lay_overlay_on(runtime, reference);

  // Only the comparison shrinks; the reference is already drawn for the full field.
  --field.width, --field.height;  // there the card sees a pixel more of the scene
  const FrameComparison found = compare(presented, reference, field, pointer_square(runtime));
  tell_render_tiers(name, " by filter ", scale, ": most ", found.most, ", mean ", found.mean);
  if (!within_tolerance(found, zoom))
    fail_with("zoom-" + zoom_text(zoom), presented, "reference", reference, name + " strays from the card's reference");
}

void TierCheck::check_hud_strips(const FramePicture& presented, const std::string& what) const {
  const f64 chrome = hud_display_scale(runtime.layout, runtime.sdl);
  const CardScale scale = hud_card_scale(runtime);
  // At a fractional chrome scale without pixel art, only the prescaled filter is accepted. This is
  // tested apart because the reference follows whatever filter is set and so could not reveal a
  // wrong one.
  if (chrome != std::floor(chrome) && !pixel_art && scale.filter != ScaleFilter::prescaled)
    fail_render_tiers(what + ": the HUD strips are not drawn sharp-bilinear from the prescale target");
  const FramePicture hud = through_gamma(match_pictures(runtime).hud);
  FramePicture reference = presented;
  FrameComparison found;
  for (const HudStrip& strip : match_hud_strips(runtime)) {
    if (!strip.drawn()) continue;
    draw_card_reference(source_of(hud, area_of(strip.source)), scale, area_of(strip.canvas), reference);
    // The outer pixel of each strip is left out. The results are summed, and the tolerance is
    // judged once over all the drawn strips.
    found.add(compare(presented, reference, area_of(strip.canvas).grown(-1), pointer_square(runtime)));
  }
  tell_render_tiers(what, ": the HUD strips at chrome scale ", chrome, " by filter ", scale, " over ", found.pixels,
                    " pixels: most ", found.most, ", mean ", found.mean);
  if (!within_tolerance(found, chrome))
    fail_with("hud", presented, "reference", reference, what + ": the HUD strips stray from the chrome's filter");
}

}  // namespace zq::app
