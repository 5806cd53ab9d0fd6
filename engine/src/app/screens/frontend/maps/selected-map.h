// The selected map: its terrain, its description and where players start.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "formats/ota.h"
#include "formats/tdf.h"
#include "formats/tnt.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::app {

class Runtime;

struct SelectedMap {
  std::string name;  // without folder and extension
  std::optional<formats::ota::MapMetadata> metadata;
  std::optional<formats::tdf::OwnedDocument> scenario;  // the same description, with all its keys
  std::optional<formats::tnt::Map> terrain;
  // As last asked for by `map_player_capacity`: how many are to play, and where the section for them lets them start.
  u32 players = 0;
  std::vector<sim::unit_spawn::StartMarker> start_markers;
  std::string schema_name;  // of the description's section that the match is played by, such as "Schema 3"
  bool fresh = false;       // a screen has just read it, and the match that it starts need not do so again
};

SelectedMap& selected_map(Runtime&);

// False when the map lacks its terrain, its description or places for several players: then none is selected.
// Throws for a map that can't be read.
bool select_map(Runtime&, const std::string& name);

// How many players find a place, when `wanted` of them are to play.
i32 map_player_capacity(Runtime&, u32 wanted);

// The description's header. A text longer than the game can keep throws.
i32 scenario_integer(Runtime&, const char* key, i32 fallback);
std::optional<std::string> scenario_value(Runtime&, const char* key);
std::string scenario_text(Runtime&, const char* key);  // empty when it has none

// The same of the section that the match is played by; null without one.
const formats::tdf::Block* schema_section(Runtime&);
i32 schema_integer(Runtime&, const char* key, i32 fallback);

}  // namespace zq::app
