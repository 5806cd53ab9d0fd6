/*
 * Holds the rules for moving between rungs, which say how much of the drawing the graphics card
 * does. A machine's facts give a starting rung and a ceiling; step_up climbs towards that ceiling
 * one change at a time, and rung_without goes down when a buffer is refused. The functions work on
 * copies and keep no state, so the caller has to store the rung it gets back. The prescale
 * functions turn a rung's card filter into a pixel budget and a whole enlargement.
 */
#include "app/drawing/renderer/tiers/tier-ladder.h"

#include <algorithm>
#include <cmath>

namespace zq::app::render_policy {

u32 start_budget(const StartInputs& inputs) {
  if (inputs.untried_arm || inputs.before_vista || inputs.processors < 3 || !inputs.direct3d11) return 0;
  return 1;
}

// Without a start budget the rung has neither smoothing nor reach, but the card still smooths the
// interface. Blending is only allowed here, not switched on, and needs more than the limit: a
// machine with exactly that much memory doesn't get it.
LadderState start_rung(const StartInputs& inputs) {
  constexpr u64 memory_for_blending = 4'294'967'296;
  const u32 budget = start_budget(inputs);
  const bool small = inputs.light_machine || inputs.raspberry_pi;
  LadderState rung;
  rung.smoothing = static_cast<u8>(budget);
  rung.reach = budget && !inputs.before_vista;
  rung.blend_allowed = inputs.memory > memory_for_blending && inputs.blend_capable;
  rung.interface = true;
  rung.card_filter = inputs.pixelart ? CardFilter::pixel_art
                     : small         ? CardFilter::quarter_budget
                                     : CardFilter::full_budget;
  return rung;
}

LadderState start_ceiling(const StartInputs& inputs) {
  LadderState ceiling = start_rung(inputs);
  // The ceiling differs from the start only in smoothing, 2 instead of 1, and only where the card
  // may magnify the battlefield.
  if (ceiling.reach) ceiling.smoothing = 2;
  return ceiling;
}

// Makes one change per call, in the order card filter, interface, reach, smoothing. The filter
// comes first only if the card magnifies or smooths something that would use it. When nothing is
// left to raise, the step switches blending off.
LadderState step_up(LadderState rung, const LadderState& ceiling) {
  if ((rung.reach || rung.interface) && rung.card_filter < ceiling.card_filter) {
    // From linear the way to full_budget leads over quarter_budget. A ceiling of pixel_art is
    // reached at once, since the budgets in between are for renderers that don't scale pixel art
    // themselves.
    const bool one_step = rung.card_filter == CardFilter::linear && ceiling.card_filter != CardFilter::pixel_art;
    rung.card_filter = one_step ? CardFilter::quarter_budget : ceiling.card_filter;
  } else if (!rung.interface && ceiling.interface) {
    rung.interface = true;
  } else if (!rung.reach && ceiling.reach) {
    rung.reach = true;
  } else if (rung.smoothing < ceiling.smoothing) {
    ++rung.smoothing;
  } else {
    rung.blend = false;
  }
  return rung;
}

// Not called by the engine.
LadderState resume_rung(const StartInputs& inputs, LadderState rung, u32 times_before) {
  // The old rung is first cut down to what the ceiling bears, then raised by one step: with
  // times_before 59 it still climbs, with 60 it stays.
  constexpr u32 climbs = 60;
  const LadderState ceiling = start_ceiling(inputs);
  rung.blend = rung.blend && ceiling.blend_allowed;
  rung.blend_allowed = ceiling.blend_allowed;
  rung.smoothing = std::min(rung.smoothing, ceiling.smoothing);
  rung.reach = rung.reach && ceiling.reach;
  rung.interface = rung.interface && ceiling.interface;
  const bool scales_pixel_art = ceiling.card_filter == CardFilter::pixel_art;
  // Has to come before the minimum, which goes by the order of the enum and would let a budget
  // filter stand below pixel_art.
  if (scales_pixel_art && rung.card_filter != CardFilter::pixel_art) rung.card_filter = CardFilter::linear;
  rung.card_filter = std::min(rung.card_filter, ceiling.card_filter);
  rung.processor_only = false;
  return times_before < climbs ? step_up(rung, ceiling) : rung;
}

// Refusing the prescale copy lowers the filter by one step, and linear and pixel_art stay as they
// are, having no budget to lose.
LadderState rung_without(LadderState rung, AcceleratedBuffer buffer) {
  switch (buffer) {
    case AcceleratedBuffer::magnified_world:
      rung.reach = false;
      break;
    case AcceleratedBuffer::prescale:
      // The quarter is tested before the full budget; the other way round, one refusal would take
      // full_budget down to linear.
      if (rung.card_filter == CardFilter::quarter_budget) rung.card_filter = CardFilter::linear;
      if (rung.card_filter == CardFilter::full_budget) rung.card_filter = CardFilter::quarter_budget;
      break;
  }
  return rung;
}

// Names one change, the first found in this order, save that smoothing and reach lost together
// share a text. Smoothing, reach and interface are worded as losses, so `after` should be the
// lower rung.
std::string_view describe_step(const LadderState& before, const LadderState& after) {
  if (after.processor_only && !before.processor_only) return "the processor draws everything for the rest of the run";
  const bool smoothing_lost = before.smoothing && !after.smoothing, reach_lost = before.reach && !after.reach;
  if (smoothing_lost && reach_lost)
    return "the zoomed-out view is no longer smoothed and the graphics card no longer magnifies the battlefield";
  if (before.blend != after.blend) return "the graphics card blends the zoomed-out view";
  if (before.smoothing != after.smoothing)
    return after.smoothing ? "the zoomed-out view is smoothed less" : "the zoomed-out view is no longer smoothed";
  if (before.reach != after.reach) return "the graphics card no longer magnifies the battlefield";
  if (before.interface != after.interface) return "the interface is scaled without filtering";
  if (before.card_filter != after.card_filter) {
    return after.card_filter == CardFilter::linear ? "the graphics card magnifies by plain linear filtering"
                                                   : "the graphics card magnifies within a quarter of its budget";
  }
  return "nothing changed";
}

// Full gives 8'388'608 pixels and a quarter 2'097'152. The other filters get 0, with which
// prescale_factor answers 1.
u64 prescale_budget(CardFilter filter) {
  constexpr u64 whole = 8'388'608;
  return filter == CardFilter::full_budget ? whole : filter == CardFilter::quarter_budget ? whole / 4 : 0;
}

// Rounds the scale up, then limits it to what the free pixels pay for, as the cost grows with the
// square of the factor. With 2'097'152 free and a picture of 320 by 200, the quotient is 32 and
// its root allows 5: scale 2.5 gets 3, scale 7.2 gets 5 instead of 8.
u32 prescale_factor(u64 free_pixels, u32 width, u32 height, f64 scale) {
  constexpr f64 largest = 65'535;
  const u64 pixels = u64{width} * height;
  // Written as a negation so that NaN is caught too; an empty picture would divide by zero below.
  if (!pixels || !(scale > 0)) return 1;
  // Capped before the cast, since a scale too large for the integer type would make the conversion
  // undefined.
  const auto wanted = static_cast<u64>(std::min(std::ceil(scale), largest));
  const auto affordable = static_cast<u64>(std::sqrt(static_cast<f64>(free_pixels / pixels)));
  return static_cast<u32>(std::max<u64>(std::min(wanted, affordable), 1));
}

}  // namespace zq::app::render_policy
