// Map descriptions: a map's name and text, and where players start.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace zq::formats::ota {

struct StartPosition {
  i32 number = 0;  // from 0
  i16 x = 0, z = 0;
};

struct Schema {
  u32 index = 0;     // as in its section's name
  std::string type;  // "Easy", "Network 1" …
  std::vector<StartPosition> starts;
};

// Texts are in the game's code page.
struct MapMetadata {
  std::string mission_name, mission_description;
  std::vector<Schema> schemas;
};

using ParseResult = base::bytes::Decoded<MapMetadata>;
ParseResult parse(std::string_view text);

// The schema that fits so many players best, any number with 0; null when none is for several players.
const Schema* select_multiplayer_schema(const MapMetadata& map, u32 players);

}  // namespace zq::formats::ota
