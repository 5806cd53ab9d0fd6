// The battlefield at each kind of zoom: reduced by the area pass, as it is, and magnified by the card.
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/render.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/view/match-pictures.h"
#include "checks/render-tiers/tier-cases.h"
#include "checks/render-tiers/tier-check.h"

namespace zq::app {
namespace {

namespace world = present::world_renderer;

// Zooms of 0.5 to 0.75 have to come out as reduced, 1.37 to 4 go to check_magnified.
// kept_picture_zooms holds one zoom on each side of 1 and must not hold 1 itself, because
// check_kept_picture fails when the frame was drawn as at_zoom.
constexpr f32 picture_zooms[] = {0.5f, 1, 2.5f}, area_zooms[] = {0.5f, 0.6f, 0.75f}, magnified_zooms[] = {1.37f, 2, 4},
              first_frame_zooms[] = {1.37f, 2.5f}, kept_picture_zooms[] = {0.5f, 2};

// Tells how the latest accelerated frame was drawn, so the cases ask after a render or a capture.
// Asked right after set_zoom, it could still describe the frame before.
const WorldScaling& drawn_scaling(const TierCheck& check) { return accelerated_output(check.runtime).world_scaling; }

// The standard tier has drawn that view, and the next frame is the first accelerated one.
void draw_standard_view(const TierCheck& check, f32 zoom) {
  check.set_accelerated(false);
  check.set_zoom(zoom);
  render(check.runtime);
}

// Compares nothing: it leaves three zooms in two tiers, six pictures, to be looked at. It ends
// accelerated at zoom 2.5, so the case that follows sets its own tier and zoom.
void write_pictures(const TierCheck& check) {
  for (const f32 zoom : picture_zooms) {
    for (const bool on : {false, true}) {
      check.set_accelerated(on);
      check.set_zoom(zoom);
      check.write_picture((on ? "accelerated-zoom-" : "standard-zoom-") + zoom_text(zoom), check.card_frame());
    }
  }
}

// Both tiers keep their terrain in the same surface: the standard tier already halved, the
// accelerated tier at one pixel per map pixel. The case halves the second with the area filter and
// expects the bytes of the first.
void check_halved_terrain(const TierCheck& check) {
  draw_standard_view(check, 0.5f);
  // This has to be a copy. The accelerated render below draws the same surface again at the finer
  // scale, and a reference would then compare the new terrain with itself.
  const FramePicture boxed = match_pictures(check.runtime).terrain.surface;
  check.set_accelerated(true);
  render(check.runtime);
  // A draw scale of 1 is what makes the terrain a fit source for a reduction by one half. At
  // another scale the filter below would be fed a picture of the wrong size.
  if (drawn_scaling(check).kind != ScalingKind::reduced || drawn_scaling(check).draw_scale != 1)
    fail_render_tiers("zoom 0.5 was not drawn at one pixel per map pixel");

  // One half with 16 fraction bits: 0x8000 / 0x10000 = 0.5, the zoom of this case.
  constexpr u32 half = 0x8000;
  const FramePicture& fine = match_pictures(check.runtime).terrain.surface;
  std::vector<u8> reduced(boxed.pixels.size());
  world::AreaPlan plan;
  // The filter runs only if the plan was accepted, and a refusal by either ends the check here.
  // Otherwise the zero-filled buffer would go on to be reported as a difference between the
  // filters.
  if (plan_area_filter(plan, half, boxed.width, boxed.height, 0, 0) != world::AreaError::none ||
      area_filter_rgb24(plan, {fine.pixels.data(), fine.width, fine.height, fine.width},
                        {reduced.data(), boxed.width, boxed.height, boxed.width}, nullptr) != world::AreaError::none) {
    fail_render_tiers("the area pass refused the terrain at zoom 0.5");
  }
  if (reduced != boxed.pixels)
    fail_render_tiers("the area pass of the terrain at zoom 0.5 differs from the box filter's");
  tell_render_tiers("at zoom 0.5 the area pass of the terrain equals the box filter's, ", boxed.width, "x",
                    boxed.height);
}

// Nothing is scaled at zoom 1, so the card's battlefield has to equal the composed one exactly,
// while the canvas comparison lets `most` reach 1.
void check_zoom_one(const TierCheck& check) {
  check.set_accelerated(true);
  check.set_zoom(1);
  const FramePicture presented = check.card_frame(), composed = check.standard_frame();
  if (drawn_scaling(check).kind != ScalingKind::at_zoom) fail_render_tiers("zoom 1 was split from the world layer");
  if (check.compare_battlefield(presented, composed).most || check.compare_canvas(presented, composed).most > 1)
    check.fail_with("zoom-1", presented, "composed", composed, "zoom 1 differs from compose_match_frame");
}

// Relies on the caller for the accelerated tier. The reduction is done before the card shows the
// frame, so unlike a magnified frame it is held to the standard composition with no tolerance.
void check_area_pass(const TierCheck& check, f32 zoom) {
  const std::string name = "zoom " + zoom_text(zoom);
  check.set_zoom(zoom);
  const FramePicture presented = check.card_frame(), composed = check.standard_frame();
  if (drawn_scaling(check).kind != ScalingKind::reduced) fail_render_tiers(name + " was not reduced by the area pass");
  const u32 most = check.compare_battlefield(presented, composed).most;
  // Told before the test, so that the figure is in the report of a failing run too.
  tell_render_tiers(name, " by the area pass at draw scale ", drawn_scaling(check).draw_scale, ": most ", most);
  if (most)
    check.fail_with("zoom-" + zoom_text(zoom), presented, "composed", composed,
                    name + " differs from the area pass's composition");
}

void check_magnified_zoom(const TierCheck& check, f32 zoom) {
  check.set_zoom(zoom);
  const FramePicture presented = check.card_frame();
  check.check_magnified(zoom, presented, "a magnified frame");
  int width = 0, height = 0;
  // Asks for pixels, not window coordinates: on a high-density display the two differ, and the
  // capture is measured in pixels.
  SDL_GetWindowSizeInPixels(check.runtime.sdl.window, &width, &height);
  if (static_cast<int>(presented.width) != width || static_cast<int>(presented.height) != height)
    fail_render_tiers("the capture at zoom " + zoom_text(zoom) + " is not the window's size");
}

// Captures straight after the change, with no frame drawn in between, since a warm-up frame could
// hide textures or sizes left from the state before.
void check_first_frames(const TierCheck& check) {
  for (const f32 zoom : first_frame_zooms) {
    draw_standard_view(check, zoom);
    check.set_accelerated(true);
    check.check_magnified(zoom, check.card_frame(), "the first frame after the tier was switched on");
  }
  for (const f32 zoom : first_frame_zooms) {
    // The sizes alternate over both zooms, 1024, 1280, 1024, 1280, so each step after the first is
    // a real change of size. The zoom is set after the resize because that also centres the view.
    for (const auto& [width, height] : {std::pair{1024, 768}, {1280, 960}}) {
      check.resize_window(width, height);
      check.set_zoom(zoom);
      check.check_magnified(zoom, check.card_frame(),
                            "the first frame at " + std::to_string(width) + "x" + std::to_string(height));
    }
  }
}

// Screenshots and saved games get the standard tier's picture, and the frames around them don't notice.
void check_kept_picture(const TierCheck& check, f32 zoom) {
  Runtime& runtime = check.runtime;
  const std::string name = "zoom " + zoom_text(zoom);
  draw_standard_view(check, zoom);
  const FramePicture standard = check.standard_frame();
  check.set_accelerated(true);
  render(runtime);
  // At that scaling both tiers draw alike, and the comparison below would prove nothing about the
  // kept picture.
  if (drawn_scaling(check).kind == ScalingKind::at_zoom)
    fail_render_tiers(name + " was drawn as the standard tier draws it");

  const FrameClock& clock = frame_clock(runtime);
  // The counts and the readout are copied while `clock` stays a reference, so the tests further
  // down compare the values from before the extra drawing with the live ones.
  const std::pair counts{clock.units_drawn, clock.units_between_ticks};
  const ui::hud::ResourceReadout readout = hud_look(runtime).readout;
  ensure_screen_world(runtime);
  const FramePicture kept = check.standard_frame();
  const FrameComparison found = check.compare_battlefield(kept, standard);
  // No pixels compared would also give a `most` of 0, so an empty comparison counts as a failure.
  if (!found.pixels || found.most) {
    check.write_picture("kept-zoom-" + zoom_text(zoom), kept);
    check.write_picture("standard-kept-zoom-" + zoom_text(zoom), standard);
    fail_render_tiers("the picture kept at " + name + " is not the standard tier's battlefield");
  }
  if (counts != std::pair{clock.units_drawn, clock.units_between_ticks})
    fail_render_tiers("drawing the kept picture changed the frame's counts of units drawn");
  if (readout != hud_look(runtime).readout)
    fail_render_tiers("drawing the kept picture eased the HUD's resource readout");
  tell_render_tiers("the picture kept at ", name, " is the standard tier's");
}

// Draws a whole-tick frame, three frames between ticks and the whole-tick frame again. The middle
// pictures are thrown away: they are drawn for what they might leave behind in state that the
// renderer keeps. The tick alpha ends at 1.
void check_frames_between_ticks(const TierCheck& check) {
  const auto frame_at = [&check](f32 alpha) {
    check.runtime.state.tick_alpha = alpha;
    return check.card_frame();
  };
  check.set_zoom(1.37f);
  const FramePicture before = frame_at(1);
  for (const f32 alpha : {0.25f, 0.5f, 0.75f}) frame_at(alpha);
  const FramePicture after = frame_at(1);
  if (!check.compare_battlefield(before, after).most) return;
  check.write_picture("history-before", before);
  check.write_picture("history-after", after);
  fail_render_tiers("a whole-tick frame's battlefield differs after frames between ticks");
}

}  // namespace

void check_unscaled_zooms(const TierCheck& check) {
  write_pictures(check);
  check_halved_terrain(check);
  check_zoom_one(check);
}

// The area and magnified cases don't choose a tier, so it is switched on first. The first-frame
// and kept-picture cases switch it off and on again themselves and end accelerated, which the last
// case relies on.
void check_scaled_zooms(const TierCheck& check) {
  check.set_accelerated(true);
  for (const f32 zoom : area_zooms) check_area_pass(check, zoom);
  for (const f32 zoom : magnified_zooms) check_magnified_zoom(check, zoom);
  check_first_frames(check);
  for (const f32 zoom : kept_picture_zooms) check_kept_picture(check, zoom);
  check_frames_between_ticks(check);
}

}  // namespace zq::app
