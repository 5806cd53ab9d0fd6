// Wind of a match: how it blows now, and how it changes.
#pragma once

#include <memory>
#include <optional>

#include "base/numbers.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::sim::match_runtime {

class Match;

struct Weather {
  std::unique_ptr<world_environment::WindGenerator> wind_generator;
  struct WindSummary {
    bool changed = false;
    u16 heading = 0;
    f32 strength = 0;
  } wind_summary;
  world_environment::WindState wind;
  struct Environment {
    i32 max_wind_speed = 0;
    f32 tidal_strength = 0, wind_ratio = 0;
  };
  std::optional<Environment> environment;
};

void refresh_wind(Match& match);
void start_wind(Match& match);

}  // namespace zq::sim::match_runtime
