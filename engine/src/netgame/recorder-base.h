// Recorder base: the buildings with which every player starts when the host asks for a quick base.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::netgame {

struct RecorderBase {
  // Stand in place of a unit's name for the cheapest building of that use that the player's commander can build.
  static constexpr std::string_view any_energy = "*energy", any_metal = "*metal", any_factory = "*factory";

  struct Building {
    std::string unit;
    i16 x = 0, z = 0;  // world units from the commander
    bool operator==(const Building&) const = default;
  };
  std::vector<Building> buildings;
};

// A line "NAME X Z" for each building; ";" begins a comment. Answers 0, or what is wrong, and then leaves `base` alone.
int recorder_read_base(std::string_view text, RecorderBase& base);
const char* recorder_base_read_text(int status);
void recorder_standard_base(RecorderBase& base);

}  // namespace zq::netgame
