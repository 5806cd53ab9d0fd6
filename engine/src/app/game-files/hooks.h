// Game-files hooks: ways of a device to bring the game's files in. A desktop fills none, and looks for a folder
// instead.
#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/numbers.h"

namespace zq::app {

struct GameFilesHooks {
  std::function<u8()> capabilities;
  // Where the imported files are, or are to be.
  std::function<std::optional<std::string>()> game_folder;
};

const GameFilesHooks& game_files_hooks();
void set_game_files_hooks(GameFilesHooks hooks);
bool game_files_import_offered(const GameFilesHooks& hooks);

}  // namespace zq::app
