// The match's wind, and what its generators make of it.
#include "sim/match-runtime/land/wind.h"

#include <algorithm>
#include <cstring>
#include <tuple>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/match-runtime/units/script-instance.h"

namespace zq::sim::match_runtime {

namespace {

using world_environment::WindGenerator;

// Lets the wind rules draw from the match's own random states. Each draw advances them, so an
// extra or missing one changes what later users of the same state get.
struct MatchWindRandom final : world_environment::WindRandomHost {
  explicit MatchWindRandom(Match& owner) : match(owner) {}
  u32 lcg_rand_15() override {
    // The state is stepped before it is read, and bits 16 to 30 are the result, from 0 to 32767. A
    // state of 1 becomes 2745024 and gives 41.
    match.random_lcg = match.random_lcg * 214013 + 2531011;
    return match.random_lcg >> 16 & 0x7FFF;
  }
  u32 shared_random(u32 bound) override { return match.random.bounded(bound); }

  Match& match;
};

std::span<const u8> wind_generator_bytes(void* generator) {
  return {static_cast<const u8*>(generator), sizeof(WindGenerator)};
}

bool restore_wind_generator(void* generator, std::span<const u8> bytes) {
  WindGenerator saved;
  if (bytes.size() != sizeof saved) return false;
  // The bytes go into a local copy first, so a wrong size or an invalid state returns false and
  // leaves the running generator as it was.
  std::memcpy(&saved, bytes.data(), sizeof saved);
  if (!world_environment::wind_generator_valid(saved)) return false;
  *static_cast<WindGenerator*>(generator) = saved;
  return true;
}

// Looking for the host is left out once the generator runs.
u32 wind_seed(const Match& match) {
  return match.weather->wind_generator->seeded ? 0
                                               : world_environment::shared_wind_seed(match.world, match.inputs.seed);
}

void keep_wind_generator(Match& match, const data::match_rules::EconomyDeterministicWind& rule) {
  // With another rng value no generator is made, and the null pointer sends start_wind and
  // refresh_wind to the local random source.
  if (rule.rng != 1) return;
  match.weather->wind_generator = std::make_unique<WindGenerator>();
  // The entry keeps a raw pointer to the generator, so the generator must stay in place for as
  // long as the rule state is used.
  const RuleStateTable entry{"wind-generator", match.weather->wind_generator.get(), wind_generator_bytes,
                             restore_wind_generator};
  if (!add_rule_state(match.rule_memory->rule_state, entry))
    match.fault.raise("the wind generator's rule state cannot be kept");
}

void note_wind(Match& match, world_environment::WindRefresh result) {
  if (result == world_environment::WindRefresh::zero_divisor) match.fault.raise("wind-strength divisor is zero");
  if (result == world_environment::WindRefresh::bad_random) match.fault.raise("wind rand() value above 32767");
}

}  // namespace

void start_wind(Match& match) {
  // The limits may come in either order: 900 and 200 become a minimum of 200 and a maximum of 900.
  std::tie(match.weather->wind.min_speed, match.weather->wind.max_speed) =
      std::minmax(match.inputs.min_wind_speed, match.inputs.max_wind_speed);
  match.world.min_wind_speed = match.weather->wind.min_speed;
  match.world.max_wind_speed = match.weather->wind.max_speed;
  // Has to come before the choice below, which depends on whether a generator exists.
  keep_wind_generator(match, match.rules_view()->economy_deterministic_wind);
  MatchWindRandom local(match);
  note_wind(match, match.weather->wind_generator
                       ? world_environment::initialize_shared_wind(match.weather->wind, *match.weather->wind_generator,
                                                                   wind_seed(match))
                       : world_environment::initialize_wind(match.weather->wind, local));
}

void refresh_wind(Match& match) {
  // The wind rules read the time from the wind state, so the tick is set before the refresh; the
  // result is copied to the world afterwards, even when note_wind has raised a fault.
  match.weather->wind.now = static_cast<u32>(match.world.game_tick);
  MatchWindRandom local(match);
  note_wind(match, match.weather->wind_generator
                       ? world_environment::refresh_shared_wind(match.weather->wind, *match.weather->wind_generator,
                                                                wind_seed(match))
                       : world_environment::refresh_wind(match.weather->wind, local));
  world_environment::store_wind_state(match.world, match.weather->wind);
}

// A generator turns into the wind and spins with it.
void TickHost::update_wind_generator(zq::Unit& unit) {
  // Scripts are called only when the wind has changed, and only for types with a positive
  // wind_generator value.
  if (!match.weather->wind.changed || match_unit_def(match, unit).wind_generator <= 0) return;
  ScriptInstance* const script = script_of(match, unit.index);
  if (!script) return;
  script->call("SetDirection", std::array<i32, 1>{match.weather->wind.heading}, false);
  // The script gets 16 times the wind speed: 1000 is passed as 16000.
  script->call("SetSpeed", std::array<i32, 1>{match.weather->wind.speed * 16}, false);
}

}  // namespace zq::sim::match_runtime
