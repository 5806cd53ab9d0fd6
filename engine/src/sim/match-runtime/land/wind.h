// Wind of a match: how it blows now, and how it changes.
#pragma once

#include <memory>

#include "base/numbers.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::sim::match_runtime {

class Match;

struct Weather {
  std::unique_ptr<world_environment::WindGenerator> wind_generator;
  world_environment::WindState wind;
};

void refresh_wind(Match& match);
void start_wind(Match& match);

}  // namespace zq::sim::match_runtime
