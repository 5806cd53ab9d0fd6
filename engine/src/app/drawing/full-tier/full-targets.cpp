// The render targets of the full tier, as large as the card and the machine's memory allow.
#include "app/core/runtime/runtime.h"
#include "app/drawing/accelerated/memory-watch.h"
#include "app/drawing/full-tier/pages-and-targets.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/tiers/supersample-budget.h"
#include "app/screens/settings/apply-settings.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {
namespace {

using card::size_text;
using full_supersampling::target_side;
using std::to_string;

// The record is emptied as its handle is taken out, so no stale handle, size or byte count stays
// behind.
void destroy(FullPresentationState& full, FullTarget& target) {
  full.executor.destroy_target(std::exchange(target, {}).handle);
}

// Leaves out the factor, which the callers compare in their own ways.
bool same_size(const FullTarget& one, const FullTarget& other) {
  return one.width == other.width && one.height == other.height;
}

bool make_world_target(Runtime& runtime, FullPresentationState& full, FullTarget wanted) {
  const u32 factor = wanted.factor;
  const std::string what =
      "the world target of " + size_text(wanted.width, wanted.height) + " at factor " + to_string(factor);
  // Asked while the old target still stands, so a refusal for want of memory leaves that one
  // untouched. Four bytes are counted for each pixel of the target.
  if (!accelerated_buffer_fits(frame_clock(runtime), runtime.render_run.get(),
                               4 * render_policy::supersample_target_pixels(wanted.width, wanted.height, factor))) {
    log_graphics("full tier: " + what + " would leave too little memory");
    return false;
  }
  // The old target goes first so that the card never holds both. If the new one is then refused,
  // there is no world target at all.
  destroy(full, full.targets.world);
  // Read after the old target is gone: with 100 MiB freed and 200 made, a reading from before
  // would give the new one only 100.
  const u64 before = full.executor.texture_bytes();
  wanted.handle = full.executor.create_target(wanted.width, wanted.height, factor, true);
  if (!wanted.handle) {
    log_graphics("full tier: " + what + " could not be made (" + full.executor.error() + ")");
    return false;
  }
  wanted.bytes = full.executor.texture_bytes() - before;
  full.targets.world = wanted;
  log_graphics("full tier: anti-aliasing " + size_text(factor, factor) + " (" + to_string(factor * factor) +
               " samples a pixel): " + what + " and its half hold " + to_string(wanted.bytes >> 20) + " MiB");
  return true;
}

// The largest factor up to that of `wanted` for which there is a target afterwards.
u32 reach_world_target(Runtime& runtime, FullPresentationState& full, FullTarget wanted) {
  FullTargets& targets = full.targets;
  // Halves the factor until a target is had: from 8 it tries 4 and then 2. The target in place is
  // kept if it matches, which is the usual case from frame to frame.
  for (; wanted.factor > 1; wanted.factor /= 2) {
    if (same_size(targets.world, wanted) && targets.world.factor == wanted.factor) return wanted.factor;
    // What was refused at this size is not asked for again, nor is anything larger: after a
    // refusal at 4, both 8 and 4 are passed over and 2 is tried.
    if (same_size(targets.refused, wanted) && wanted.factor >= targets.refused.factor) continue;
    if (make_world_target(runtime, full, wanted)) return wanted.factor;
    targets.refused = wanted;
  }
  // At factor 1 the world is drawn without this target, so its memory is given back.
  destroy(full, targets.world);
  return 1;
}

}  // namespace

u32 supersample_asked(const ui::engine_settings::EngineSettings& settings) {
  return render_policy::supersample_factor(static_cast<u32>(settings.anti_aliasing));
}

void ensure_full_target(Runtime& runtime, u32 width, u32 height) {
  FullPresentationState& full = full_state(runtime);
  // Made once and kept until free_targets; a refusal is remembered just as long, so the card is
  // not asked again each frame.
  if (full.targets.zoom.handle || full.targets.zoom_failed || !width || !height) return;
  // Twice the view is enough above zoom 1: a view 800 wide at 1.25, drawn at 2, needs 800 / 1.25 *
  // 2 = 1280 texels.
  FullTarget target{0, target_side(2 * width), target_side(2 * height), 1};
  target.bytes = u64{4} * target.width * target.height;
  // Too little memory ends the tier by throwing, while a refusal by the card below only costs the
  // sharper ground.
  if (!full_buffer_allowed(runtime, target.bytes))
    throw full::CardError{"the full tier's zoom-in target: too little memory"};
  target.handle = full.executor.create_target(target.width, target.height, 1, false);
  if (target.handle) {
    full.targets.zoom = target;
    return;
  }
  full.targets.zoom_failed = true;
  log_graphics("the full tier's zoom-in target could not be made (" + full.executor.error() +
               "); the terrain between whole zooms is drawn LINEAR");
}

void ensure_full_world_target(Runtime& runtime, u32 asked, u32 width, u32 height) {
  FullPresentationState& full = full_state(runtime);
  FullTarget wanted{0, target_side(width), target_side(height)};
  // The factor is first cut to what the budget and the texture limit allow, so the card is only
  // asked for targets within both.
  wanted.factor = render_policy::fit_supersample_factor(asked, wanted.width, wanted.height, full.world_target_budget,
                                                        render_texture_limit(runtime));
  const u32 factor = reach_world_target(runtime, full, wanted);
  // Told only when something changed: asked for 4 and given 2, it logs once and then stays silent
  // while both numbers hold. The stored pair is therefore updated after this test.
  if (factor < asked && (factor != full.targets.factor || asked != full.targets.factor_asked)) {
    log_graphics("full tier: anti-aliasing " + (factor > 1 ? size_text(factor, factor) : "off") +
                 ": the Enhanced anti-aliasing row asks for " + size_text(asked, asked) +
                 ", but the renderer's texture limit and the memory allow no larger world target at " +
                 size_text(wanted.width, wanted.height));
  }
  full.targets.factor = factor;
  full.targets.factor_asked = asked;
}

// Forgets refusals as well and sets the factor back to 1, so the next frame tries everything
// afresh.
void free_targets(FullPresentationState& full) {
  destroy(full, full.targets.zoom);
  destroy(full, full.targets.world);
  full.targets = {};
}

}  // namespace zq::app
