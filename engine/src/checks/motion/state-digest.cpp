/*
 * Folds the match into one running 64-bit hash, so that two playings can be compared by a single
 * number. It starts from the world digest and adds the trace sections, projectiles, unit scripts
 * with their ground navigation, the wind and the remaining future state. Each fold takes the
 * previous hash as its input, so changing the order or the set of folded words changes every
 * digest.
 */
#include "checks/motion/state-digest.h"

#include <bit>

#include "app/core/runtime/runtime.h"
#include "app/match/setup/meteors.h"
#include "app/screens/saves/save-match.h"
#include "sim/match-runtime/digests/future-state.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/land/wind.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::app {

u64 continuous_motion_state_digest(Runtime& runtime) {
  namespace trace = sim::trace;
  const sim::match_runtime::Match& match = *runtime.match;
  u64 hash = match_world_digest(runtime);
  // Words are cut to 32 bits and folded left to right, so a wider value has to be passed in parts.
  // The section value 0x100000002 below goes in as 2, then as 1 from the shift.
  const auto fold = [&](auto... words) { ((hash = trace::digest_fold(hash, static_cast<u32>(words))), ...); };
  const auto fold_all = [&](const std::vector<u32>& words) {
    for (const u32 word : words) fold(word);
  };

  std::vector<trace::UnitSide> sides(match.slots.size());
  for (const trace::SectionDigest& section : match_tick_digest(match, sides).sections)
    fold(section.value, section.value >> 32, section.count);
  for (i32 k = 0; k < match.world.projectile_count; ++k)
    hash = trace::digest_bytes(
        hash, std::bit_cast<std::array<u8, sizeof(ProjectileImage)>>(encode_projectile(match.world.projectiles[k])));
  for (u32 slot = 1; slot < match.world.unit_count; ++slot) {
    const sim::match_runtime::UnitInstance* instance = match.instance(static_cast<u16>(slot));
    if (!instance || !instance->script) continue;
    // The slot number goes in ahead of its words, so the same script state in another slot gives a
    // different input. Slots with no instance or no script add nothing.
    fold(slot);
    fold_all(instance->script->vm.future_state_words());
    if (const auto& ground = match.movement->ground_runtimes.at(slot))
      fold_all(future_navigation_words(ground->navigation, ground->mirrored_navigation, ground->mirrored != 0));
  }
  const sim::world_environment::WindState& wind = match.weather->wind;
  // The strength is folded by its bits because the cast in fold() would drop its fraction, making
  // 0.25 and 0.5 both 0.
  fold(wind.x, wind.y, wind.z, wind.next_change, wind.strength_divisor, wind.heading, wind.speed,
       std::bit_cast<u32>(wind.strength), wind.changed, wind.min_speed, wind.max_speed, wind.now);
  fold_all(future_state_words(match));
  return hash;
}

void reset_continuous_motion_environment(Runtime& runtime) { match_meteors(runtime) = {}; }

}  // namespace zq::app
