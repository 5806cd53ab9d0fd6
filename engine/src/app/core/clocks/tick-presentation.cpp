/*
 * Works out the blend between the last two ticks for a frame from the time since the match clock
 * was read. Frames that can't be blended smoothly hold at 1, and the hold lasts until a tick is
 * stepped on time.
 */
#include "app/core/clocks/tick-presentation.h"

#include <algorithm>

#include "base/game-loop.h"
#include "base/measures.h"

namespace zq::app::frame_pacing {
namespace {

constexpr u32 clock_rate = ticks_a_second;

f32 hold(TickPresentation& shown) {
  shown.held = true;
  return shown.alpha = 1;
}

// Units of the match's clock since it was last read.
f64 units_since_update(const base::game_loop::Timing& timing, u64 now_ns, bool whole_units) {
  const u32 thousandths = static_cast<u32>(now_ns / ns_in_ms * clock_rate);
  const u32 units = thousandths / 1000 - timing.last_clock;
  // The subtraction is unsigned, so a last_clock ahead of now gives a huge number and also ends
  // here.
  if (units > clock_rate) return 0;
  const f64 below_ms = static_cast<f64>(now_ns % ns_in_ms) / ns_in_ms * clock_rate;
  // Pacing at thirty adds a whole unit, so at normal speed the clamp below gives 1, the tick
  // itself.
  return units + (whole_units ? 1.0 : (below_ms + thousandths % 1000) / 1000);
}

}  // namespace

f32 next_presentation_alpha(TickPresentation& shown, const base::game_loop::Timing& timing, const FrameTicks& ticks,
                            u64 now_ns) {
  if (ticks.show_settled) return hold(shown);
  if (ticks.stepped_ticks) {
    // Catching up and falling behind show the settled state.
    const u32 usual = std::max(1u, (timing.speed + u32{normal_speed} - 1) / normal_speed);
    // With 3 ticks due and 2 stepped, the match is behind; a negative due count never reads as
    // missed.
    const bool missed = ticks.due_ticks >= 0 && ticks.stepped_ticks < static_cast<u32>(ticks.due_ticks);
    if (ticks.stepped_ticks > usual || missed) return hold(shown);
    shown.held = false;
  } else if (ticks.due_ticks > 0 || shown.held) {
    return hold(shown);
  }
  f64 value = units_since_update(timing, now_ns, ticks.paced_at_thirty);
  // Below normal speed a clock unit is worth less than a tick, so the units are scaled and added
  // to the part of a tick already gathered.
  if (timing.speed < normal_speed) value = value * timing.speed * 0.1 + timing.fraction;
  value = std::clamp(value, 0.0, 1.0);
  // Without a new tick the last alpha is the floor; after one, the value may start low again.
  if (!ticks.stepped_ticks) value = std::max<f64>(shown.alpha, value);
  return shown.alpha = static_cast<f32>(value);
}

}  // namespace zq::app::frame_pacing
