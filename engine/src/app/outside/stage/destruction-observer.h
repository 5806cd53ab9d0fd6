// The destruction observer: proof, in a file, that a unit of one type was destroyed in the battle showcase.
#pragma once

#include <filesystem>
#include <optional>
#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;

struct DestructionObserver {
  struct Watched {
    u16 unit = 0;
    u8 player = 0;
    FixedVec3 position;
  };

  std::filesystem::path receipt;
  u16 type = 0;
  std::optional<u16> victim;   // then no other unit counts
  std::vector<Watched> alive;  // after the last tick
  bool written = false;
};

// As KRY_DESTRUCTION_RECEIPT and KRY_DESTRUCTION_TYPE ask. Throws std::runtime_error when they ask amiss.
std::optional<DestructionObserver> begin_destruction_observation(Runtime&);

void observe_victim(Runtime&, u16 unit);        // the unit whose end is awaited, if one is
void observe_stage_tick(Runtime&);              // after a tick
void finish_destruction_observation(Runtime&);  // fails the run when a receipt was asked for and none was written

}  // namespace zq::app
