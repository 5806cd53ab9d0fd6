// Playtest: what the game is told so that it starts in the mission of an exported package.
#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "editor/document/document.h"

namespace kry::editor::native {

// The game picks a schema by the player's last difficulty. In this copy every difficulty holds the one that is shown.
inline Document playtest_copy(Document document, int shown_schema) {
  const auto is_difficulty = [](const Node& section) {
    return begins_with(section.name, "Schema ") && !begins_with(section.get("Type"), "Network");
  };
  const Node* found = document.find_schema(shown_schema);
  if (!found || !is_difficulty(*found)) return document;
  const Node shown = *found;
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
