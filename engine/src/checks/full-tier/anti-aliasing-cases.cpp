// With anti-aliasing the frame is the world target made smaller, and that is as large as the budget allows.
#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/drawing/full-tier/card/card-test-picture.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/renderer/tiers/supersample-budget.h"
#include "app/drawing/scene/match-models.h"
#include "app/screens/settings/settings-state.h"
#include "base/scoped-value.h"
#include "checks/full-tier/full-check.h"

namespace zq::app {
namespace {

namespace world = present::world_renderer;
using full_supersampling::target_side;
using std::to_string;
using ui::engine_settings::AntiAliasing;

// The budget counts texels of four bytes: 16,777,216 of them would be 64 MiB. The multiplication
// binds tighter than the shift.
constexpr u64 budget = FullPresentationState::world_target_budget, budget_mib = budget * 4 >> 20;

// Reads the texture at its full size, which is the target's width and height times its factor. It
// holds what the last card frame left, so it has to be read before another frame is drawn.
FramePicture read_world_target(const FullCheck& check) {
  const FullTarget& target = check.full().targets.world;
  card::ReadBack read = card::read_back(check.runtime.sdl.renderer, check.full().executor.target_texture(target.handle),
                                        SDL_PIXELFORMAT_RGB24);
  // Tested first because the next test takes any failure, and the two name different SDL steps.
  if (read.failure == card::ReadBack::not_bound)
    fail_full_tier(std::string{"SDL_SetRenderTarget of the world target: "} + SDL_GetError());
  if (read.failure) fail_full_tier(std::string{"reading the world target back: "} + SDL_GetError());
  FramePicture picture{static_cast<u32>(read.width), static_cast<u32>(read.height), std::move(read.pixels)};
  if (picture.width != target.width * target.factor || picture.height != target.height * target.factor)
    fail_full_tier("the world target read back is not the texture's size");
  return picture;
}

// A view of the top left part without copying: the size shrinks, while the row length stays that
// of the whole picture. The picture has to outlive the view.
world::RgbSource corner_of(const FramePicture& picture, i32 width, i32 height) {
  return {picture.pixels.data(), static_cast<u32>(width), static_cast<u32>(height), picture.width};
}

// Stretches the source over a new picture of the given size with the card's linear filter, as the
// check's reference drawing does it.
FramePicture smoothed(const FullCheck& check, const world::RgbSource& source, i32 width, i32 height) {
  FramePicture picture = blank_picture(width, height);
  check.draw_card_reference(source, {render_policy::ScaleFilter::linear, 1}, whole_area(picture), picture);
  return picture;
}

// At exactly half the size a linear sample falls where four texels meet, so a pixel becomes the
// mean of a 2 by 2 block.
FramePicture halved(const FullCheck& check, const FramePicture& picture) {
  return smoothed(check, rgb_source(picture), static_cast<i32>(picture.width / 2),
                  static_cast<i32>(picture.height / 2));
}

// Blends a reduction of the target with one of its half, in the way that suits the renderer at
// hand. Only the part of the target that the plan names is used, scaled to the plan's destination.
FramePicture reduced_in_two_levels(const FullCheck& check, const FramePicture& target, const card::Rect& part,
                                   const card::Rect& size) {
  // Without the software renderer one function computes the blend directly. For the software
  // renderer the two draws and their blend in whole numbers are repeated below, so that the
  // rounding agrees as well.
  if (!check.software) {
    FramePicture picture = blank_picture(size.w, size.h);
    world::two_level_rgb24(corner_of(target, part.w, part.h),
                           {static_cast<f64>(size.w) / part.w, static_cast<f64>(size.h) / part.h}, rgb_target(picture));
    return picture;
  }
  // The half is a temporary that lives to the end of this statement, and the view into it is used
  // up by then. A view kept in a variable of its own would dangle.
  FramePicture picture = smoothed(check, corner_of(halved(check, target), part.w / 2, part.h / 2), size.w, size.h);
  // The weight of the full target, from 0 to 255. It is 255 at equal size and 0 when the part is
  // twice as wide as its destination. At 1.5 times, log2 is 0.585 and the weight is 0.415 * 255,
  // rounded to 106.
  const i64 share = std::lround((1 - std::clamp(std::log2(static_cast<f64>(part.w) / size.w), 0.0, 1.0)) * 255);
  // With no weight the full target could not change a pixel, so its draw is spared.
  if (!share) return picture;
  const FramePicture whole = smoothed(check, corner_of(target, part.w, part.h), size.w, size.h);
  for (std::size_t i = 0; i < picture.pixels.size(); ++i) {
    const i64 sum = share * whole.pixels[i] + (255 - share) * picture.pixels[i];
    // Divides by 255, rounding down, with shifts alone. For weight 106 and the values 200 and 100
    // the sum is 36100, and (36100 + 141 + 1) >> 8 = 141.
    picture.pixels[i] = static_cast<u8>((sum + ((sum + 1) >> 8) + 1) >> 8);
  }
  return picture;
}

// Repeats on the processor the reduction planned for the frame just drawn. Factor 4 takes two
// halvings and factor 2 one; factor 1 does not get here, since check_factor returns before.
FramePicture reduced(const FullCheck& check, const FramePicture& target) {
  const full_supersampling::WorldTargetPlan& plan = check.full().facts.world;
  if (plan.two_level) return reduced_in_two_levels(check, target, plan.source_part, plan.destination);
  return plan.factor == 4 ? halved(check, halved(check, target)) : halved(check, target);
}

FrameComparison compare_with_reduction(const FullCheck& check, const FramePicture& frame,
                                       const FramePicture& reduction) {
  Area field = check.field();
  // Starts as a copy of the frame, so that outside the battlefield the two cannot differ, and then
  // takes the reduction over the battlefield.
  FramePicture reference = frame;
  each_place(field, [&](i32 x, i32 y) {
    std::ranges::copy(pixel_of(reduction, x - field.x, y - field.y), pixel_at(reference, x, y));
  });
  FrameMask mask = check.empty_mask();
  check.mark_overlay(mask);
  // The quads are given relative to the battlefield, so its origin is added before they are
  // masked.
  for (const Area& quad : check.quad_areas()) mask.mark({field.x + quad.x, field.y + quad.y, quad.width, quad.height});
  // Leaves the last column and row out of the comparison. It has to follow the copying above,
  // which needs the full size.
  --field.width, --field.height;
  return check.compare_beside(frame, reference, field, mask);
}

// Makes sure that the picture really came through the world target. Otherwise a unit drawn finer
// by the processor, or an empty sprite stage, could pass the comparison without testing anything.
void expect_all_in_target(const FullCheck& check, f32 zoom) {
  const FullPresentationState& full = check.full();
  if (std::ranges::any_of(match_models(check.runtime).draws.models,
                          [](const ModelDraw& draw) { return draw.plan.level != 1; }))
    fail_full_tier("a unit was drawn finer on the processor in a full frame");
  if (!full.executor.target_alive(full.targets.world.handle) || full.targets.world.factor != full.facts.world.factor)
    fail_full_tier("the world target is not alive at the factor drawn");
  if (!full.facts.sprites.placed)
    fail_full_tier("the sprite stage drew nothing into the world target at zoom " + zoom_text(zoom));
}

// False when the budget allows no target at all.
bool check_factor(const FullCheck& check, u32 asked, f32 zoom) {
  check.set_zoom(zoom);
  const FramePicture frame = check.take_card_frame();
  const FullPresentationState& full = check.full();
  const Area field = check.field();
  const std::string what = "anti-aliasing " + to_string(asked) + "x", where = what + " at zoom " + zoom_text(zoom);
  // Worked out here from the budget, the texture limit and the sides of the battlefield, so that
  // the factor drawn is checked against a result of its own.
  const u32 factor = render_policy::fit_supersample_factor(asked, target_side(static_cast<u32>(field.width)),
                                                           target_side(static_cast<u32>(field.height)), budget,
                                                           render_texture_limit(check.runtime));
  if (full.targets.factor != factor || full.facts.world.factor != factor)
    fail_full_tier(what + " drew at factor " + to_string(full.facts.world.factor) + ", not the " + to_string(factor) +
                   " the budget allows");
  // Comes after the comparison of the factors, so that factor 1 is accepted as a reason to skip
  // just when the budget demands it.
  if (factor == 1) {
    tell_render_tiers("full tier ", what, ": the budget of ", budget_mib, " MiB allows no world target at ",
                      field.width, "x", field.height, "; the cases are skipped");
    return false;
  }
  expect_all_in_target(check, zoom);

  // The reduction is made from the texels read just before it, and both must belong to the frame
  // taken above.
  const FramePicture texels = read_world_target(check), reduction = reduced(check, texels);
  const FrameComparison found = compare_with_reduction(check, frame, reduction);
  const FullTarget& target = full.targets.world;
  const bool two_level = full.facts.world.two_level;
  tell_render_tiers("full tier ", where, ": factor ", factor, ", the world target of ", target.width, "x",
                    target.height, " (", texels.width, "x", texels.height, " texels) and its half hold ",
                    target.bytes >> 20, " MiB within the budget of ", budget_mib, " MiB; the battlefield of ",
                    found.pixels, " pixels against the target reduced ",
                    two_level ? "by the two-level blend" : "by halving", " on the processor: most ", found.most,
                    ", mean ", found.mean, "; ", check.frame_cost_text());
  const std::string name = "aa-" + to_string(asked) + "x-zoom-" + zoom_text(zoom);
  check.write(name, frame);
  if (target.bytes > budget * 4) fail_full_tier("the world target exceeds the budget");
  // At least one pixel must have been compared, or a mask over the whole battlefield would pass.
  // The mean may reach 1.0 for the two-level blend, but 0.5 for plain halving.
  if (found.pixels && found.most <= check.tolerance() && found.mean <= (two_level ? 1.0 : 0.5)) return true;
  check.write(name + "-reduced", reduction);
  fail_full_tier(where + " strays from the target reduced on the processor");
}

void check_factors(const FullCheck& check, AntiAliasing& setting) {
  for (const AntiAliasing asked : {AntiAliasing::x2, AntiAliasing::x4}) {
    // Holds for the zooms of this factor and is then put back to off, which the last part of
    // check_anti_aliasing relies on.
    const base::ScopedValue set{setting, asked};
    // A budget too small for this factor ends the remaining zooms and factors too.
    for (const f32 zoom : {0.5f, 0.75f, 1.0f, 1.37f, 2.0f})
      if (!check_factor(check, static_cast<u32>(asked), zoom)) return;
  }
}

}  // namespace

void check_anti_aliasing(const FullCheck& check) {
  AntiAliasing& setting = check.runtime.settings.get()->settings.anti_aliasing;
  // Covers the whole function, so the setting that the run came with returns at its end, also when
  // a case fails by throwing.
  const base::ScopedValue off{setting, AntiAliasing::off};
  check_factors(check, setting);
  check.set_zoom(1);
  // A new frame has to be drawn with the setting off before the target's handle and the factors
  // can show that it was given up.
  check.take_card_frame();
  const FullPresentationState& full = check.full();
  if (full.targets.world.handle || full.targets.factor != 1 || full.facts.world.factor != 1)
    fail_full_tier("the world target was kept with anti-aliasing off");
  tell_render_tiers("full tier: with anti-aliasing off again the world target is freed and the frame drawn straight");
}

}  // namespace zq::app
