// Playtest: what the game is told so that it starts in the mission of an exported package.
#pragma once

#include <algorithm>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "editor/document/document.h"

namespace kry::editor::native {

// Whatever a map for skirmishes holds, there the commanders begin at the starts.
inline void place_commanders(Document& document, int n) {
  const Node* units = document.schema(n).find("units");
  if (units && !units->children.empty() && !for_skirmishes(document.schema(n))) return;
  for (const int player : {1, 2}) {
    const Node* start = start_of(document.schema(n), player);
    if (!start) continue;
    const auto [x, z] = place_of("specials", *start);
    document.place_unit(n, commander_of(document.faction, player), player, static_cast<int>(x), static_cast<int>(z));
  }
}

// A mission has two players, so what a map for skirmishes gives to others or to nobody is the computer's.
inline void gather_units(Node& schema) {
  Node* units = for_skirmishes(schema) ? schema.find("units") : nullptr;
  if (!units) return;
  for (Node& unit : units->children) {
    if (player_of(unit) > mission_players) unit.set("Player", std::to_string(mission_players));
  }
}

// The game picks a schema by the player's last difficulty. In this copy every difficulty holds the one that is shown.
inline Document playtest_copy(Document document, int shown_schema) {
  if (!document.find_schema(shown_schema)) return document;
  place_commanders(document, shown_schema);
  gather_units(document.schema(shown_schema));
  const Node shown = document.schema(shown_schema);
  const auto is_difficulty = [](const Node& section) {
    return begins_with(section.name, "Schema ") && !for_skirmishes(section);
  };
  if (std::ranges::none_of(document.header().children, is_difficulty)) document.schema(0).set("Type", "Easy");
  for (Node& section : document.header().children) {
    if (!is_difficulty(section)) continue;
    const std::string type = section.get("Type");
    section = {section.name, shown.values, shown.children};
    section.set("Type", type);
  }
  return document;
}

// Absolute paths, since the game starts in a folder of its own.
inline std::vector<std::string> playtest_arguments(const std::filesystem::path& game_data,
                                                   const std::filesystem::path& package, std::string_view map_id) {
  if (!valid_identifier(map_id)) throw std::runtime_error("Invalid playtest map ID");
  return {"--game-dir",  absolute(game_data).string(), "--content-overlay", absolute(package).string(),
          "--campaign",  std::string{map_id},          "--mission",         "0",
          "--skip-intro"};
}

}  // namespace kry::editor::native
