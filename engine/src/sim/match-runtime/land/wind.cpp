// The match's wind, and what its generators make of it.
#include <algorithm>
#include <cstring>
#include <tuple>

#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/unit-instance.h"

namespace zq::sim::match_runtime {

namespace {

using world_environment::WindGenerator;

struct MatchWindRandom final : world_environment::WindRandomHost {
  explicit MatchWindRandom(Match& owner) : match(owner) {}
  u32 lcg_rand_15() override {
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
  std::memcpy(&saved, bytes.data(), sizeof saved);
  if (!world_environment::wind_generator_valid(saved)) return false;
  *static_cast<WindGenerator*>(generator) = saved;
  return true;
}

// Looking for the host is left out once the generator runs.
u32 wind_seed(const Match& match) {
  return match.wind_generator->seeded ? 0 : world_environment::shared_wind_seed(match.world, match.inputs.seed);
}

}  // namespace

void Match::keep_wind_generator(const data::match_rules::EconomyDeterministicWind& rule) {
  if (!rule.on || rule.rng != 1) return;
  wind_generator = std::make_unique<WindGenerator>();
  const RuleStateTable entry{"wind-generator", wind_generator.get(), wind_generator_bytes, restore_wind_generator};
  if (!add_rule_state(rule_state, entry)) fault.raise("the wind generator's rule state cannot be kept");
}

void Match::note_wind(world_environment::WindRefresh result) {
  if (result == world_environment::WindRefresh::zero_divisor) fault.raise("wind-strength divisor is zero");
  if (result == world_environment::WindRefresh::bad_random) fault.raise("wind rand() value above 32767");
}

void Match::start_wind() {
  std::tie(wind.min_speed, wind.max_speed) = std::minmax(inputs.min_wind_speed, inputs.max_wind_speed);
  world.min_wind_speed = wind.min_speed;
  world.max_wind_speed = wind.max_speed;
  keep_wind_generator(inputs.rules.economy_deterministic_wind);
  MatchWindRandom local(*this);
  note_wind(wind_generator ? world_environment::initialize_shared_wind(wind, *wind_generator, wind_seed(*this))
                           : world_environment::initialize_wind(wind, local));
  publish_wind();
}

void Match::refresh_wind() {
  wind.now = static_cast<u32>(world.game_tick);
  MatchWindRandom local(*this);
  note_wind(wind_generator ? world_environment::refresh_shared_wind(wind, *wind_generator, wind_seed(*this))
                           : world_environment::refresh_wind(wind, local));
  world_environment::store_wind_state(world, wind);
  publish_wind();
}

void Match::publish_wind() {
  wind_summary = {wind.changed != 0, wind.heading, wind.strength};
  environment = {wind.max_speed, inputs.tidal_strength, wind.strength};
}

// A generator turns into the wind and spins with it.
void TickHost::update_wind_generator(zq::Unit& unit) {
  if (!match.wind_summary.changed || match_unit_def(match, unit).wind_generator <= 0) return;
  UnitInstance* instance = match.instance(unit.index);
  if (!instance || !instance->script) return match.fault.raise("wind generator has no script");
  instance->script->call("SetDirection", std::array<i32, 1>{match.wind.heading}, false);
  instance->script->call("SetSpeed", std::array<i32, 1>{match.wind.speed * 16}, false);
}

}  // namespace zq::sim::match_runtime
