// The model of a unit in the colours of its side.
#pragma once

#include <string>

#include "game-files.h"
#include "units/model.h"

namespace fixture {

Livery livery_of(const std::string& side);
Model unit_model(const Game& game, const Block& unit);

}  // namespace fixture
