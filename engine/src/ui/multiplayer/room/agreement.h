// What a player agrees to when he says that he is ready: the map, the host's rules, and how many of each unit.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::ui::frontend_multiplayer {

struct Lobby;

struct Terms {
  std::string map;
  u32 map_hash = 0;
  u16 options = 0;  // those that are rules
  u16 energy = 0, metal = 0, max_units = 0;
  u32 unit_limits = 0;  // a digest
  bool operator==(const Terms&) const = default;
};

// After a change nobody but the host is ready any more, and who was reads why.
void lobby_watch_terms(Lobby& lobby);

}  // namespace zq::ui::frontend_multiplayer
