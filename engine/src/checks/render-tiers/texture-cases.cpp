// The card's textures are made and filled no more often than they have to be.
#include "app/drawing/accelerated/accelerated-tier.h"
#include "app/drawing/output/match-layers.h"
#include "app/drawing/output/render.h"
#include "checks/render-tiers/tier-cases.h"
#include "checks/render-tiers/tier-check.h"

namespace zq::app {
namespace {

using std::to_string;

// Only tells the state after the last frame, so a frame has to be drawn at the new size or zoom
// before asking.
bool hud_has_target(const TierCheck& check) { return !accelerated_output(check.runtime).chrome_target.tiles.empty(); }

// All the way in, and out again.
std::vector<f32> ease_zooms() {
  // The zooms run 0.5, 0.545, 0.595 and so on. The loop stops short of the greatest zoom, which is
  // added by itself so that it is met exactly, and the way back begins with it, so it comes twice
  // in a row.
  std::vector<f32> inwards;
  for (f32 zoom = 0.5f; zoom < MatchCamera::greatest_zoom; zoom *= 1.0905f) inwards.push_back(zoom);
  inwards.push_back(MatchCamera::greatest_zoom);
  std::vector<f32> zooms = inwards;
  zooms.insert(zooms.end(), inwards.rbegin(), inwards.rend());
  return zooms;
}

}  // namespace

void check_zoom_ease(const TierCheck& check) {
  Runtime& runtime = check.runtime;
  check.set_zoom(0.5f);
  render(runtime);
  if (hud_has_target(check)) fail_render_tiers("the HUD has a prescale target at a whole-number chrome scale");

  // The reference belongs to counts alone: it follows the live counters, while before is a copy
  // that stays as it was. The frame drawn above comes before the copy, so textures made for it do
  // not count.
  const ScaledWorldCounts &counts = accelerated_output(runtime).counts, before = counts;
  const std::vector<f32> zooms = ease_zooms();
  for (const f32 zoom : zooms) {
    // This sets the zoom without centring the camera on the unit each time, as check.set_zoom
    // would.
    set_check_zoom(runtime, zoom);
    render(runtime);
  }
  if (counts.made != before.made || counts.destroyed != before.destroyed) {
    fail_render_tiers("a zoom ease made " + to_string(counts.made - before.made) + " and destroyed " +
                      to_string(counts.destroyed - before.destroyed) + " textures");
  }
  check.set_zoom(2);
  const u64 draws = check.prescale_draws();
  render(runtime);
  if (check.prescale_draws() != draws) fail_render_tiers("zoom 2 drew a prescale target");
  tell_render_tiers("a zoom ease of ", zooms.size(), " frames made and destroyed no texture");
}

void check_scaled_hud(const TierCheck& check) {
  check.set_accelerated(true);
  check.resize_window(1024, 768);
  check.set_zoom(1);
  const FramePicture presented = check.card_frame();
  if (!hud_has_target(check) && !check.pixel_art)
    fail_render_tiers("the HUD has no prescale target at a chrome scale of 1.6");
  check.check_hud_strips(presented, "the basic tier at a chrome scale of 1.6");

  constexpr u64 frames = 3;
  // Each drawn frame may fill the HUD's target once, and pixel art fills none, so the counter has
  // to rise by exactly 3 or by 0.
  const u64 before = check.prescale_draws(), expected = before + (check.pixel_art ? 0 : frames);
  for (u64 frame = 0; frame < frames; ++frame) render(check.runtime);
  if (check.prescale_draws() != expected) {
    fail_render_tiers("the HUD was drawn into its prescale target " + to_string(check.prescale_draws() - before) +
                      " times over " + to_string(frames) + " frames");
  }
  // Presenting the layers again without drawing a new frame must reuse the filled target, so the
  // counter stays where the three frames left it.
  present_match_layers(check.runtime);
  if (check.prescale_draws() != expected)
    fail_render_tiers("the HUD was drawn into its prescale target with its layer unchanged");
}

}  // namespace zq::app
