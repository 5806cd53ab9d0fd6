#include "sim/match-runtime/match-inputs.h"

#include <string>

#include "base/game-math.h"

namespace zq::sim::match_runtime {

void MatchFault::raise(std::string_view what) {
  if (set) return;
  set = true;
  text[what.copy(text, sizeof text - 1)] = 0;
}

void MatchFault::raise(std::string_view what, std::string_view detail) {
  if (set) return;
  // A separator without a detail behind it helps nobody.
  if (detail.empty() || what.size() + 2 >= sizeof text - 1) return raise(what);
  raise(std::string(what).append(": ").append(detail));
}

SharedRandom SharedRandom::seeded(u32 seed) {
  SharedRandom random;
  base::game_math::seed_random(random.word, seed);
  // From these words every further draw would repeat the last, so they start as 1 does. Peers and recordings rely on
  // that.
  if (static_cast<i32>(random.word) % 2147483647 == 0) random.word = 1;
  return random;
}

u32 SharedRandom::bounded(u32 bound) { return base::game_math::random_bounded(word, bound); }

}  // namespace zq::sim::match_runtime
