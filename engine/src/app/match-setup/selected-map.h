// The selected map: its terrain, its description and where players start.
#pragma once

#include <optional>
#include <string>

#include "formats/ota.h"
#include "formats/tdf.h"
#include "formats/tnt.h"

namespace zq::app {

class Runtime;

struct SelectedMap {
  std::string name;  // without folder and extension
  std::optional<formats::ota::MapMetadata> metadata;
  std::optional<formats::tdf::OwnedDocument> scenario;  // the same description, with all its keys
  std::optional<formats::tnt::Map> terrain;
};

SelectedMap& selected_map(Runtime&);

// False when the map lacks its terrain, its description or places for several players: then none is selected.
// Throws for a map that can't be read.
bool select_map(Runtime&, const std::string& name);

// How many players find a place, when `wanted` of them are to play.
i32 map_player_capacity(Runtime&, u32 wanted);

// A text of the description's header; empty when it has none.
std::string scenario_text(Runtime&, const char* key);

}  // namespace zq::app
