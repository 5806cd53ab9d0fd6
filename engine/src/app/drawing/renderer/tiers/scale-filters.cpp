/*
 * Chooses how a scaled picture is filtered, from its scale and the rung of the tier ladder. A
 * frame's choice passes from the menu setting through the interface's rule to that of the
 * battlefield, which turns the rung's card filter into a scale filter. Whole scales end as nearest
 * on each of these ways.
 */
#include "app/drawing/renderer/tiers/scale-filters.h"

#include <cmath>

#include "app/drawing/renderer/tiers/tier-ladder.h"
#include "ui/engine-settings/menu-scaling.h"

namespace zq::app::render_policy {
namespace {

bool whole(f64 scale) { return scale == std::floor(scale); }

// Both budgets give the same filter; they differ only in the pixels that prescale_budget grants.
ScaleFilter filter_of(CardFilter filter) {
  switch (filter) {
    case CardFilter::linear:
      return ScaleFilter::linear;
    case CardFilter::quarter_budget:
    case CardFilter::full_budget:
      return ScaleFilter::prescaled;
    case CardFilter::pixel_art:
      return ScaleFilter::sharp;
  }
  return ScaleFilter::nearest;
}

}  // namespace

ScaleFilter chrome_filter(const LadderState& rung, f64 scale) {
  return rung.interface ? world_filter(rung, scale) : ScaleFilter::nearest;
}

// Scale 2 is nearest on any rung, while 1.5 takes the card's filter unless the processor draws
// everything.
ScaleFilter world_filter(const LadderState& rung, f64 scale) {
  return whole(scale) || rung.processor_only ? ScaleFilter::nearest : filter_of(rung.card_filter);
}

ScaleFilter frame_filter(MenuScaling scaling, const LadderState* rung, ScaleFilter otherwise, f64 scale) {
  if (!frame_wants_pixelart(scaling, scale)) return ScaleFilter::nearest;
  return rung ? chrome_filter(*rung, scale) : otherwise;
}

// A frame of 640 by 480 fits a window of 800 by 600, but not one 639 wide: there not even the
// factor 1 has room.
bool frame_fit(MenuScaling scaling, i32 width, i32 height, i32 frame_width, i32 frame_height) {
  return scaling == MenuScaling::whole_steps && frame_width > 0 && frame_height > 0 && width >= frame_width &&
         height >= frame_height;
}

bool frame_wants_pixelart(MenuScaling scaling, f64 scale) {
  // A scale of 0, below 0 or NaN fails the middle test and so stays unfiltered. Reductions such as
  // 0.5 pass.
  return scaling != MenuScaling::unfiltered && scale > 0 && !whole(scale);
}

}  // namespace zq::app::render_policy
