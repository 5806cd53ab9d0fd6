/*
 * Draws a unit at a multiple of the screen's resolution and mixes the result down into the frame.
 * Planning picks a level that the visible area and the unit's own size allow, refreshes the finer
 * pictures kept in the unit's state, and records what to draw. Drawing then opens a sampled
 * region, runs the ordinary model drawing into it with the renderer's scale and origin changed for
 * that time, and mixes it back. At level 1 both steps take the plain way over the bridge's canvas.
 * A plan refers to the state's finer model, so it has to be drawn before that is dropped.
 */
#include "present/model/supersampled-units.h"

#include <algorithm>

#include "present/model/model-changes.h"
#include "present/model/shadows/model-shadows.h"
#include "present/polygon-scan.h"

namespace zq::present::model {
namespace {

constexpr i32 margin = 2;

// Edges are inclusive. Whatever does not overlap becomes the same empty rectangle, whose right and
// bottom lie before its left and top.
Rect32 common_part(const Rect32& a, const Rect32& b) {
  const Rect32 part{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                    std::min(a.bottom, b.bottom)};
  return empty(part) ? Rect32{0, 0, -1, -1} : part;
}

FinerModel& finer_of(ModelState& state) {
  if (!state.finer) state.finer = std::make_unique<FinerModel>();
  return *state.finer;
}

// The renderer at another resolution, until this goes.
class FinerRenderer {
 public:
  // Moves the origin so that the screen pixel (left, top) lands on (0, 0) of the finer surface.
  // With origin 10, left 4 and level 4 the new origin is (10 - 4) * 4 = 24. A negative corner
  // counts as 0.
  FinerRenderer(ModelRenderer& renderer, u32 level, i32 left, i32 top)
      : renderer_(renderer),
        scale_(renderer.scale),
        origin_x_(renderer.origin_x),
        origin_y_(renderer.origin_y),
        host_{renderer.host, renderer.ground_height, renderer.carried_model} {
    const i32 factor = static_cast<i32>(level);
    renderer.scale = level;
    renderer.origin_x = (origin_x_ - std::max(left, 0)) * factor;
    renderer.origin_y = (origin_y_ - std::max(top, 0)) * factor;
    // The callbacks are plain function pointers and cannot capture, so the original host and
    // callbacks travel in host_, and the renderer points into this object. That is why it cannot
    // be copied.
    renderer.host = &host_;
    if (host_.ground_height)
      renderer.ground_height = [](void* host, const FixedVec3& position) {
        const Host& own = *static_cast<Host*>(host);
        return own.ground_height(own.host, position);
      };
    if (host_.carried_model)
      renderer.carried_model = [](void* host, const Unit& unit) {
        const Host& own = *static_cast<Host*>(host);
        ModelRef ref = own.carried_model(own.host, unit);
        if (ref.state) {
          FinerModel& finer = finer_of(*ref.state);
          // No finer image has level 0, so a later refresh of this unit by itself rebuilds its
          // image instead of taking one made while it was carried.
          finer.level = 0;
          ref.state = &finer;
        }
        return ref;
      };
  }
  ~FinerRenderer() {
    renderer_.scale = scale_;
    renderer_.origin_x = origin_x_;
    renderer_.origin_y = origin_y_;
    renderer_.host = host_.host;
    renderer_.ground_height = host_.ground_height;
    renderer_.carried_model = host_.carried_model;
  }
  FinerRenderer(const FinerRenderer&) = delete;
  FinerRenderer& operator=(const FinerRenderer&) = delete;

 private:
  struct Host {
    void* host;
    i32 (*ground_height)(void*, const FixedVec3&);
    ModelRef (*carried_model)(void*, const Unit&);
  };
  ModelRenderer& renderer_;
  u32 scale_;
  i32 origin_x_, origin_y_;
  Host host_;
};

// Everything on the screen that drawing the unit may touch.
Rect32 unit_rect(const ModelRenderer& renderer, const ModelRef& ref) {
  const Unit& unit = *ref.unit;
  // Positions have 16 fraction bits. The camera is widened to 64 bits before it is multiplied, and
  // the shift rounds down on the negative side too.
  const i32 x = static_cast<i32>((unit.x - i64{renderer.camera_x} * 65'536) >> 16) + renderer.origin_x;
  const i32 y = static_cast<i32>((unit.z - i64{renderer.camera_y} * 65'536) >> 16) + renderer.origin_y;
  const i32 ground = renderer.ground_height ? renderer.ground_height(renderer.host, {unit.x, unit.y, unit.z}) : 0;
  // The height is halved on the screen: 20 units up are 20 * 65536 >> 17 = 10 pixels.
  const ScreenPoint at{x, y - (unit.y >> 17)}, shadow{x + shadow_shift, y - ground / 2};
  Rect32 rect{at.x, at.y, at.x, at.y};
  const auto include = [&rect](i32 left, i32 top, i32 right, i32 bottom) {
    rect = {std::min(rect.left, left), std::min(rect.top, top), std::max(rect.right, right),
            std::max(rect.bottom, bottom)};
  };
  const auto include_frame = [&](const SpriteFrame& frame, const ScreenPoint& place) {
    const i32 left = place.x - frame.origin_x, top = place.y - frame.origin_y;
    include(left, top, left + frame.width, top + frame.height);
  };
  include(shadow.x, shadow.y, shadow.x, shadow.y);
  // Both the measured shape and any picture already built count, at the unit's own place and at
  // its shadow's, so the rectangle may be too large but leaves none of them out.
  for (const ScreenPoint& place : {at, shadow}) {
    include_frame(measure_model_bounds(*ref.instance, nullptr), place);
    for (const SpriteBuffer* picture : {&ref.state->image, &ref.state->shadow})
      if (picture->sprite.pixels) include_frame(frame_of(picture->sprite), place);
  }
  include_frame(measure_shadow_bounds(*ref.instance), shadow);
  if (renderer.carried_model) {
    ModelBounds bounds;
    each_carried(renderer.world, unit, [&](const Unit& other) {
      const ModelRef carried = renderer.carried_model(renderer.host, other);
      if (carried.instance)
        expand_model_bounds(bounds, *carried.instance, other.x - unit.x, other.y - unit.y, other.z - unit.z);
      return true;
    });
    include(at.x + bounds.x_min, at.y + bounds.y_min, at.x + bounds.x_max, at.y + bounds.y_max);
  }
  return {rect.left - margin, rect.top - margin, rect.right + margin, rect.bottom + margin};
}

// Of a unit that is partly off the screen all of it is drawn. A face has only so many rows, and a picture only so many
// pixels.
u32 level_for_unit(const Rect32& rect, u32 level) {
  // The edges are inclusive, hence the 1. The sums are 64 bits wide, because width * height *
  // level * level can pass 32.
  const i64 width = i64{rect.right} - rect.left + 1, height = i64{rect.bottom} - rect.top + 1;
  while (level > 1 && (height * level > max_polygon_rows || width * height * level * level > max_sprite_pixels)) {
    level /= 2;
  }
  return level;
}

// Builds the finer image only when the plain one or the level has changed.
void refresh_finer_image(ModelRenderer& renderer, const ModelRef& finer_ref, const ModelState& plain, u32 level) {
  FinerModel& finer = static_cast<FinerModel&>(*finer_ref.state);
  // Without a plain image there is nothing to refine, and finer pictures from earlier would be out
  // of date.
  if (!plain.image.sprite.pixels) {
    free_image(finer.image);
    free_image(finer.shadow);
    return;
  }
  // The generation tells whether the plain image was built anew since, which its pixel pointer
  // alone could not show.
  if (finer.image.sprite.pixels && finer.level == level && finer.source_generation == plain.image_generation) return;
  free_image(finer.shadow);
  free_image(finer.image);
  prepare_model_image(renderer, finer_ref, false, PieceChoice::cached);
  // Noted after the build, so that the next call can compare with what the image was made from.
  finer.level = level;
  finer.source_generation = plain.image_generation;
}

}  // namespace

// An unknown factor such as 3 gives the default: factor 0, not set.
UnitSupersampling unit_supersampling_from_factor(u32 factor) {
  for (const u32 valid : {1u, 2u, 4u, 8u, 16u})
    if (factor == valid) return {static_cast<u8>(factor), true};
  return {};
}

// Takes the first level, from 16 down, that is within the setting and whose pixels fit. A factor
// of 0 or 1 reaches none of them and gives 1.
u32 fitting_supersampling(const Rect32& rect, UnitSupersampling setting) {
  if (empty(rect)) return 1;
  const i64 pixels = (i64{rect.right} - rect.left + 1) * (i64{rect.bottom} - rect.top + 1);
  for (const u32 level : {16u, 8u, 4u, 2u})
    if (setting.factor >= level && pixels * level * level <= max_sprite_pixels) return level;
  return 1;
}

void plan_unit_supersampled(ModelRenderer& renderer, const RgbBridge& bridge, const ModelRef& ref, const Rect32& clip,
                            bool frozen_default, UnitSupersampling setting, SupersampledUnitPlan& plan) {
  const Rect32 visible = common_part(clip, {0, 0, bridge.canvas.width - 1, bridge.canvas.height - 1});
  plan.clip = clip;
  plan.unit_rect = {0, 0, -1, -1};
  plan.level = static_cast<u8>(fitting_supersampling(visible, setting));
  // A plan may be used again for another unit, so what the last one left is cleared before the
  // early return.
  plan.model.carried.clear();
  plan.model.has_image = false;
  // Decided with the plain state while the renderer still has its own scale; the finer image is
  // compared with that state afterwards.
  const DrawDecision decision = prepare_linked_draw(renderer, ref, frozen_default);
  plan.drawn = decision.draw;
  plan.frozen = decision.frozen;
  if (!decision.draw) return;
  // Measured before the renderer is changed, as the result is in screen pixels. At level 1 it is
  // not needed.
  const Rect32 whole = plan.level == 1 ? Rect32{} : unit_rect(renderer, ref);
  plan.level = static_cast<u8>(level_for_unit(whole, plan.level));
  if (plan.level == 1) {
    // The finer pictures are given up as soon as the unit is drawn plainly, and drawing at level 1
    // uses the caller's reference instead.
    ref.state->finer.reset();
    return plan_model_draw(renderer, ref, plan.model);
  }

  // The whole unit limited the level, but only its visible part is sampled.
  plan.unit_rect = common_part(whole, visible);
  plan.finer = ref;
  plan.finer.state = &finer_of(*ref.state);
  // Has to live until the end of the function, so that both the image and the plan are made at the
  // finer scale.
  const FinerRenderer finer{renderer, plan.level, plan.unit_rect.left, plan.unit_rect.top};
  refresh_finer_image(renderer, plan.finer, *ref.state, plan.level);
  plan_model_draw(renderer, plan.finer, plan.model);
}

void draw_planned_unit(ModelRenderer& renderer, RgbBridge& bridge, BridgeBand* band, SupersampleScratch& scratch,
                       const ModelRef& ref, const SupersampledUnitPlan& plan, bool& bridge_is_open) {
  const i32 camera_x = renderer.camera_x * 65'536, camera_y = renderer.camera_y * 65'536;
  if (plan.level == 1) {
    // Opened even for a unit that is not drawn, so that at level 1 the flag is true in either
    // case.
    band ? bridge_open(bridge, *band, plan.clip) : bridge_open(bridge, plan.clip);
    bridge_is_open = true;
    if (plan.drawn)
      draw_planned_model(renderer, band ? &band->canvas : &bridge.canvas, ref, camera_x, camera_y, plan.frozen,
                         plan.model);
    return;
  }
  if (!plan.drawn) return;
  // Sampling mixes straight into the frame. What is still waiting in the canvas has to reach the
  // frame first, or it would be missing below this unit and be written over it later.
  if (bridge_is_open) band ? bridge_end(bridge, *band) : bridge_end(bridge);
  bridge_is_open = false;
  band ? bridge_open_sampled(bridge, *band, scratch, plan.unit_rect, plan.level)
       : bridge_open_sampled(bridge, scratch, plan.unit_rect, plan.level);
  // The region has no pixels when no part of the rectangle lies on the canvas.
  if (!scratch.surface.pixels) return;
  {
    // Takes the factor and corner that the region really got, so the drawing matches its surface.
    const FinerRenderer finer{renderer, scratch.factor, scratch.x0, scratch.y0};
    draw_planned_model(renderer, &scratch.surface, plan.finer, camera_x, camera_y, plan.frozen, plan.model);
  }
  band ? bridge_end_sampled(bridge, *band, scratch) : bridge_end_sampled(bridge, scratch);
}

// Not called by the engine.
void draw_unit_supersampled(ModelRenderer& renderer, RgbBridge& bridge, SupersampleScratch& scratch,
                            const ModelRef& ref, const Rect32& clip, bool frozen_default, UnitSupersampling setting,
                            bool& bridge_is_open) {
  SupersampledUnitPlan plan;
  plan_unit_supersampled(renderer, bridge, ref, clip, frozen_default, setting, plan);
  draw_planned_unit(renderer, bridge, nullptr, scratch, ref, plan, bridge_is_open);
}

}  // namespace zq::present::model
