// Shadows fade as the view is zoomed out, whoever draws them.
#include "app/drawing/scene/match-models.h"
#include "checks/full-tier/full-check.h"

namespace zq::app {

// Steps two tiers through falling zooms and holds the shadow level that each frame used against
// the level present::model gives for that zoom. The models are read through a reference after the
// frame is drawn, so the frame must come first. With the card off, a shadow table must be set at
// 0.5 and missing at 1.
void check_shadow_levels(const FullCheck& check) {
  const MatchModels& models = match_models(check.runtime);
  check.set_acceleration(FullCheck::Tier::off);
  for (const f32 zoom : {1.0f, 0.5f}) {
    check.set_zoom(zoom);
    const FramePicture frame = check.card_frame();
    const bool weakened = models.renderer.shadow_table != nullptr;
    if (models.draws.shadow_level != present::model::shadow_level(zoom) || weakened == (zoom == 1))
      fail_full_tier("the standard tier at zoom " + zoom_text(zoom) + " did not draw shadows at its level");
    check.write_picture("off-shadows-" + zoom_text(zoom), frame);
  }

  check.set_acceleration(FullCheck::Tier::full);
  for (const f32 zoom : {1.0f, 0.5f, 1.0f / 3, 0.25f, 1.0f / 6}) {
    const std::string text = zoom_text(zoom);
    check.set_zoom(zoom);
    // The stage's count runs on from frame to frame, so the shadows of one frame are the
    // difference across it.
    const u64 before = check.full().model_stage.counts().shadows;
    const FramePicture frame = check.take_card_frame();
    const u64 cast = check.full().model_stage.counts().shadows - before;
    const i32 level = present::model::shadow_level(zoom);
    const auto listed = std::ranges::count_if(models.draws.sprites, &SpriteDraw::shadow);
    if (models.draws.shadow_level != level)
      fail_full_tier("the frame at zoom " + text + " drew shadows at another level");
    // Level 0 must leave neither shadows cast on the card nor shadow sprites in the list. The
    // opposite is asked only at zoom 1, where at least one must be cast.
    if (!level && (cast || listed)) fail_full_tier("the frame at zoom " + text + " drew shadows");
    if (zoom == 1 && !cast) fail_full_tier("the frame at zoom 1 cast no shadow");
    check.write("shadows-" + text, frame);
    tell_render_tiers("full tier: at zoom ", text, " shadows at level ", level, " of 64, ", cast, " cast on the card, ",
                      listed, " shadow sprites listed");
  }
}

}  // namespace zq::app
