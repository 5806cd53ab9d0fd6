// Scenery: effects that are seen, and wrecks that are left.
#pragma once

#include <memory>
#include <vector>

#include "formats/pictures/gaf.h"
#include "sim/rules/effects/particles.h"

namespace zq::sim::match_runtime {

// What explosions do to the picture.
struct ScreenShake {
  bool active = false;
  i32 duration = 0, countdown = 0;  // ticks
  i32 magnitude_x = 0, magnitude_y = 0;
};

struct Scenery {
  std::unique_ptr<effect_particles::EffectWorld> effects;
  std::vector<formats::gaf::Sequence> explosion_sequences;  // flashes of three sizes
  bool effect_art_found = false;
  ScreenShake shake;
  struct Wreck {
    u16 feature = 0;
    FixedVec3 position;
    u16 pitch = 0, heading = 0, roll = 0;
    i32 column = 0, row = 0;
  };
  std::vector<Wreck> wrecks;  // as they fell, and only counted. What still lies there is a feature of the map
};

}  // namespace zq::sim::match_runtime
